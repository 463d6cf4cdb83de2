/*
 * Checks how text is split into lines and where these are placed, without any real font. Letters
 * supplies elements of fixed sizes, ZTextLayout breaks them, and Break writes the lines as a
 * string to compare. Rectangles include their right and bottom edges, so a width is right - left +
 * 1.
 */
#include "gfx/line_breaker.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

/// Every character is 10 pixels wide; "@" is an object of 25 x 40 pixels.
struct Letters final : ZTextElements {
  explicit Letters(std::string text) : text(std::move(text)) {}
  int Count() override { return int(text.size()); }
  ZTextElement At(int i) override {
    // Code -1 marks an object. Control characters other than the tab take no room.
    if (text[i] == '@') return {-1, 25, 40, 0};
    return {text[i], text[i] >= ' ' || text[i] == '\t' ? 10 : 0, 12, 9};
  }
  std::string text;
};

/// "x,y:text" for each line, with what a justified one adds.
std::string Break(const std::string& text, const ZRect& rect, int flags) {
  Letters letters(text);
  std::ostringstream result;
  // `lines` is a member of the temporary layout, so binding it in the loop keeps the whole layout
  // alive.
  for (const ZTextLine& line : ZTextLayout(letters, rect, flags).lines) {
    result << line.x << ',' << line.y << ':' << text.substr(line.first, line.drawn);
    if (line.step || line.remainder) result << '+' << line.step << '+' << line.remainder;
    result << '|';
  }
  return result.str();
}

TEST(LineBreaker, BreaksAtBlanksAndPlacesLines) {
  using enum ZTextFlags::Values;
  // Centring rounds halves up: "one two" is 70 wide, (85 - 70) / 2 = 7.5, so x is 108. Justify
  // splits the same 15 pixels into 7 gaps of 2 and a remainder of 1, and leaves the last line
  // alone.
  const ZRect wide = {100, 0, 184, 49};  // 85 x 50
  const struct {
    const char* text;
    ZRect rect;
    int flags;
    const char* expected;
  } cases[] = {
      {"", wide, 0, ""},
      {"one two six", wide, 0, "100,0:one two|100,12:six|"},
      {"one two six", wide, Center, "108,0:one two|128,12:six|"},
      {"one two six", wide, Right, "115,0:one two|155,12:six|"},
      {"one two six", wide, Justify, "100,0:one two+2+1|100,12:six|"},
      {"one two ", {100, 0, 169, 49}, Justify, "100,0:one two|"},
      {"one two six", wide, Middle, "100,13:one two|100,25:six|"},
      {"one two six", wide, Bottom, "100,26:one two|100,38:six|"},
      {"one two six", {0, 7, 84, 9}, Bottom, "0,7:one two|0,19:six|"},
      {"a\n\nb\n", wide, Justify, "100,0:a|100,12:|100,24:b|"},
      {"abcdefghijkl m", wide, 0, "100,0:abcdefgh|100,12:ijkl m|"},
      {"ab\tcd\x01"
       "efg",
       {0, 0, 59, 9},
       0,
       "0,0:ab\tcd|0,12:efg|"},
      {"abc", {0, 0, 8, 99}, 0, ""},
      {"one two six ten", wide, SingleLine, "100,0:one two six ten|"},
      {"one two six ten", wide, SingleLine + Center + Middle, "68,19:one two six ten|"},
      {"one two \nsix", wide, SingleLine + Right, "105,0:one two |"},
      {"one ", wide, SingleLine + Right, "145,0:one|"},
  };
  for (const auto& c : cases) EXPECT_EQ(Break(c.text, c.rect, c.flags), c.expected) << c.text;
}

TEST(LineBreaker, SpreadsWhatIsLeftOverTheBlanks) {
  Letters text("a bc de fghijklmn");
  ZTextLayout layout(text, {0, 0, 87, 99}, ZTextFlags::Justify);
  // A copy, because TakeBlankSpace uses up the remainder.
  ZTextLine line = layout.lines[0];
  // 7 elements are drawn and 8 taken, 88 - 70 = 18 pixels are left: 2 for each of 7 gaps, 4 for two blanks.
  EXPECT_EQ(line.step, 2);
  EXPECT_EQ(line.TakeBlankSpace(), 2);
  EXPECT_EQ(line.TakeBlankSpace(), 2);
  EXPECT_EQ(line.TakeBlankSpace(), 0);
}

TEST(LineBreaker, MakesRoomForObjects) {
  Letters text("a@b @@");
  // "a@b" takes 45 of 50 pixels, and "@@" fills the second line exactly.
  const ZTextLayout layout(text, {0, 0, 49, 99}, 0);
  ASSERT_EQ(layout.lines.size(), 2u);
  EXPECT_EQ(layout.lines[0].height, 40);
  EXPECT_EQ(layout.lines[0].ascent, 9);
  // A line with letters keeps their ascent; one with objects alone gets its height less one.
  EXPECT_EQ(layout.lines[1].ascent, 39);
  EXPECT_EQ(layout.totalHeight, 80);
  EXPECT_EQ(layout.widestLine, 50);
  EXPECT_EQ(GetWidestWord(text), 50);
}

}  // namespace
