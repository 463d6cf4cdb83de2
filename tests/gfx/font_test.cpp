/*
 * Checks how fonts are found, loaded, measured and drawn, using fonts installed on the machine,
 * such as DejaVu Sans, Inter and Liberation Sans. A font is loaded first and sized second; until
 * it has a size its line height is 0. Failures are compared as text, with MessageOf turning a
 * thrown ZException into a string. Drawing is judged by how many pixels are no longer transparent.
 * The case without fonts changes the environment and therefore runs in a child process.
 */
#include "gfx/font.h"

#include <gtest/gtest.h>

#include <fstream>

#include "core/base/exception.h"
#include "gfx/drawer.h"
#include "gfx/text_layout.h"
#include "platform/fonts.h"

namespace {

// An empty result means that nothing was thrown. The suffix " (256)" is added for the StreamData
// code, so one string comparison checks both message and code. Exceptions of other types pass
// through and fail the test.
template <class Action>
std::string MessageOf(Action&& action) {
  try {
    action();
  } catch (const ZException& exception) {
    return exception.message.ToUTF8() + (exception.code == ZErrorCode::StreamData ? " (256)" : "");
  }
  return "";
}

// A file that cannot be opened gives an empty vector instead of an error, so the caller has to
// check for that.
std::vector<uint8_t> ReadFile(const ZString& path) {
  std::ifstream file(path.ToUTF8(), std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

int CountPainted(const ZBitmap& bitmap) {
  return int(
      std::count_if(bitmap.GetPixels().begin(), bitmap.GetPixels().end(), [](ZColor c) { return c.alpha != 0; }));
}

TEST(SystemFonts, AreFoundByFamilyAndStyle) {
  // Book, bold and oblique say nothing about the family and are dropped in any case of letters,
  // while a width such as Condensed stays in the name.
  EXPECT_EQ(MakeFaceName("DejaVu Sans", "Book"), "DejaVu Sans");
  EXPECT_EQ(MakeFaceName("DejaVu Sans", "BOLD Oblique"), "DejaVu Sans");
  EXPECT_EQ(MakeFaceName("DejaVu Sans", "Condensed"), "DejaVu Sans Condensed");
  EXPECT_EQ(MakeFaceName("Arial", ""), "Arial");

  // The third value is italic and the fourth bold: a search for bold without italic has to give
  // "2". The list starts out of order and is sorted before any search.
  std::vector<ZFontDescriptor> fonts = {{"4", "Mono", true, true},   {"2", "mono", false, true},
                                        {"9", "Sans", true, false},  {"5", "Sans SemiBold", false, false},
                                        {"1", "Mono", false, false}, {"0", "Aria", false, false}};
  SortFontDescriptors(fonts);
  const auto find = [&](const char* name, bool bold, bool italic, bool others) {
    std::string found;
    // When FindFont throws, `found` stays empty, so the lambda returns either a file name or a
    // message.
    const std::string error = MessageOf([&] { found = FindFont(fonts, name, bold, italic, others).fileName.ToUTF8(); });
    return found + error;
  };
  EXPECT_EQ(find("MONO", true, true, false), "4");
  EXPECT_EQ(find("Mono", true, false, false), "2");
  // Mono has no face that is italic but not bold. With `others` set, the plain face "1" stands in;
  // without it the same search fails further down.
  EXPECT_EQ(find("mono", false, true, true), "1");
  EXPECT_EQ(find("aria", false, false, false), "0");
  // Blanks inside a name do not matter, but a mere beginning such as "Mon" does not match "Mono".
  EXPECT_EQ(find("Sans Semi Bold", false, false, false), "5");
  EXPECT_EQ(find("mono", false, true, false), "Font mono was not found in the system with correct styles.");
  EXPECT_EQ(find("Mon", false, false, true), "Font Mon was not found in the system.");
}

TEST(Font, MeasuresAndImitatesStyles) {
  ZFont font;
  font.LoadSystemFont("DejaVu Sans", false, false, false);
  EXPECT_EQ(font.GetLineHeight(), 0);
  font.SetSize(12);
  EXPECT_EQ(font.GetAscent(), 12);
  EXPECT_EQ(font.GetDescent(), 3);
  EXPECT_EQ(font.GetLineHeight(), 15);
  const double width = font.FindGlyph('m').advance;
  EXPECT_GT(width, 6);
  EXPECT_TRUE(font.FindGlyph(' ').mask.IsEmpty());
  EXPECT_EQ(font.FindGlyph('\t').advance, font.FindGlyph(' ').advance);

  // The loaded face is the regular one, so the styles are imitated, and the imitated bold makes
  // letters wider.
  font.SetStyle(true, true);
  EXPECT_TRUE(font.GetDescriptor().bold && font.GetDescriptor().italic);
  EXPECT_GT(font.FindGlyph('m').advance, width);
  font.SetSize(-24, -24);
  EXPECT_GT(font.GetLineHeight(), 25);
  const int height = font.GetLineHeight();
  // A refused size must leave the former one in force, which the unchanged line height shows
  // afterwards.
  for (const double bad : {1e9, -1e9, double(NAN)})
    EXPECT_EQ(MessageOf([&] { font.SetSize(bad); }), "Unable to accept required font size.") << bad;
  EXPECT_EQ(font.GetLineHeight(), height);

  ZFont bold;
  bold.LoadSystemFont("dejavu sans", true, false, false);
  EXPECT_TRUE(bold.GetDescriptor().bold);
  // The name was asked for in small letters; the descriptor carries the spelling of the font
  // itself.
  EXPECT_EQ(bold.GetDescriptor().faceName, "DejaVu Sans");
}

TEST(Font, LoadsFromMemoryAndRefusesOtherFiles) {
  ZFont font;
  font.LoadSystemFont("monospace", false, false, true);
  std::vector<uint8_t> file = ReadFile(font.GetDescriptor().fileName);
  ASSERT_FALSE(file.empty());
  font.LoadFromMemory(file);
  std::fill(file.begin(), file.end(), uint8_t{0xAA});  // the font has its own copy
  font.SetSize(20);
  EXPECT_FALSE(font.FindGlyph('g').mask.IsEmpty());

  // The buffer now holds only 0xAA bytes. The failed load also takes away the face loaded before,
  // so text measures 0 although a size was set.
  const std::string refusal = MessageOf([&] { font.LoadFromMemory(file); });
  EXPECT_TRUE(refusal.ends_with(" font file format. (256)")) << refusal;  // unknown, or to FreeType 2.14 invalid
  EXPECT_EQ(MeasureText(font, "text").x, 0);
  EXPECT_NE(MessageOf([&] { font.LoadFromMemory({}); }), "");
  EXPECT_EQ(MessageOf([&] { font.LoadFromFile("/nowhere"); }),
            "Invalid file contents. Invalid font file format. (256)");
}

TEST(Font, LoadsFromAPathWithBackslashes) {
  const auto file = MatchFont("sans-serif", false, false);
  ASSERT_TRUE(file);
  ZString path = ZString::FromUTF8(file->path);
  path.ReplaceChar('/', "\\");
  ZFont font;
  EXPECT_EQ(MessageOf([&] { font.LoadFromFile(path); }), "");
  // The descriptor keeps the path as it was given, backslashes included, even though the file was
  // opened through it.
  EXPECT_EQ(font.GetDescriptor().fileName, path);
}

TEST(Font, SetsTextsInAllFacesOfAFamily) {
  for (const FontFile& file : InstalledFonts()) {
    if (!file.family.starts_with("DejaVu")) continue;
    ZFont font;
    font.LoadFromFile(ZString::FromUTF8(file.path));
    font.SetSize(14);
    EXPECT_GT(MeasureText(font, "Text 1").x, 20) << file.path;
    EXPECT_GE(font.GetLineHeight(), font.GetAscent() + font.GetDescent());
    // They are listed under the names that the faces give themselves.
    const ZString name = MakeFaceName(ZString::FromUTF8(file.family), ZString::FromUTF8(file.style));
    EXPECT_EQ(font.GetDescriptor().faceName.ToUTF8(), name.ToUTF8());
    EXPECT_EQ(font.GetDescriptor().bold, file.bold) << file.path;
    EXPECT_EQ(font.GetDescriptor().italic, file.italic) << file.path;
  }
}

TEST(Font, NumbersStandStillWhenTheyChange) {
  ZFont font;
  font.LoadSystemFont("Inter", false, false, false);
  font.SetSize(13);
  // With equal advances a counter keeps its width while its digits change.
  for (char32_t digit = '1'; digit <= '9'; ++digit)
    EXPECT_EQ(font.GetAdvance(digit), font.GetAdvance('0')) << static_cast<int>(digit);
  const double exact = 8 * font.GetAdvance('i');
  EXPECT_EQ(MeasureText(font, "iiiiiiii").x, std::lround(exact));  // rounded once, not letter by letter
}

/// Liberation has no mathematical operators, DejaVu has.
TEST(Font, TakesMissingCharactersFromOtherFonts) {
  ZFont font;
  font.LoadSystemFont("Liberation Sans", false, false, false);
  font.SetSize(20);
  const int lineHeight = font.GetLineHeight();
  // `missing` and `found` are read only before `font` gets another size. `expected` belongs to
  // `other`, which stays at size 20, so it can still be used after that.
  const ZGlyph& missing = font.FindGlyph(0x10FFFF);  // no font has this one
  const ZGlyph& found = font.FindGlyph(0x2A00);
  ZFont other;
  other.LoadSystemFont("DejaVu Sans", false, false, false);
  other.SetSize(20);
  const ZGlyph& expected = other.FindGlyph(0x2A00);
  EXPECT_NE(found.mask.GetWidth(), missing.mask.GetWidth());
  EXPECT_EQ(found.advance, expected.advance);
  EXPECT_EQ(found.top - font.GetAscent(), expected.top - other.GetAscent());  // on one baseline
  EXPECT_EQ(font.GetLineHeight(), lineHeight);
  const int boxWidth = font.FindGlyph(U'□').mask.GetWidth();
  EXPECT_EQ(missing.mask.GetWidth(), boxWidth);
  EXPECT_EQ(font.FindGlyph(0x85).mask.GetWidth(), boxWidth);  // a control character

  font.SetSize(40);  // the other font follows
  // The height at size 20 was already rounded to whole pixels, so doubling it may miss the height
  // at 40 by a little.
  EXPECT_NEAR(font.FindGlyph(0x2A00).mask.GetHeight(), 2 * expected.mask.GetHeight(), 2);
}

TEST(Text, IsMeasuredByItsLines) {
  ZFont font;
  font.LoadSystemFont("DejaVu Sans", false, false, false);
  font.SetSize(12);
  const auto width = [&](const char* text) { return MeasureText(font, text).x; };
  EXPECT_EQ(MeasureText(font, ""), (ZPoint{0, 0}));
  // A line feed ends a line and does not open another: "\n" is one line of 15 pixels, not two.
  EXPECT_EQ(MeasureText(font, "\n"), (ZPoint{0, 15}));
  EXPECT_EQ(MeasureText(font, "ab\nabc"), (ZPoint{width("abc"), 30}));
  EXPECT_GT(width("ab "), width("ab"));
  // A mark stands on the letter before it, without room of its own.
  EXPECT_EQ(MeasureText(font, ZString::FromUTF8("a\u0301b")).x, width("ab"));
  font.SpaceBetweenChars = 2;
  // The space is added after each letter, the last one included, so the widths of single letters
  // add up exactly.
  EXPECT_EQ(width("ab"), MeasureText(font, "a").x + MeasureText(font, "b").x);
  font.SpaceBetweenChars = 0;

  const char* text = "one two three four five";
  EXPECT_EQ(GetTextMinWidth(font, text, 0), width("three"));
  EXPECT_EQ(GetTextMinWidth(font, text, ZTextFlags::SingleLine), width(text));
  // A height of 30 has room for two lines of 15. The narrowest split is "one two three" over "four
  // five"; anything narrower would need a third line.
  EXPECT_EQ(GetTextBalancedWidth(font, text, 30, 0), width("one two three"));
}

TEST(Text, IsDrawnWithAShadowFromElevenPixelsOn) {
  ZFont font;
  font.LoadSystemFont("DejaVu Sans", false, false, false);
  // Each call sets the size itself and draws on a fresh bitmap, so the counts do not depend on
  // earlier calls.
  const auto draw = [&](int size, int shadow, ZColor color, const ZRect& rect = {5, 5, 90, 40}) {
    font.SetSize(size);
    ZBitmap bitmap(100, 60);
    ZDrawer drawer(bitmap);
    drawer.SetTextShadowAlpha(shadow);
    drawer.AlignedTextOut(font, rect, "Text\nmore", 0, color, ZColorOp::Overlay);
    return bitmap;
  };
  const ZColor white(255, 255, 255);
  EXPECT_EQ(font.GetLineHeight(), 0);
  const int plain = CountPainted(draw(12, 0, white));
  EXPECT_GT(plain, 100);
  EXPECT_GT(CountPainted(draw(12, 255, white)), plain);
  // At size 8 the shadow is left out, whatever its alpha.
  EXPECT_EQ(CountPainted(draw(8, 0, white)), CountPainted(draw(8, 255, white)));
  // The shadow follows the alpha of the text, so invisible text casts none.
  EXPECT_EQ(CountPainted(draw(12, 255, ZColor(255, 255, 255, 0))), 0);
  // A line that begins below the rectangle is left out, one that begins inside is whole.
  EXPECT_LT(CountPainted(draw(12, 0, white, {5, 5, 90, 19})), plain);
  EXPECT_EQ(CountPainted(draw(12, 0, white, {5, 5, 90, 20})), plain);
}

// The variable has to be set before the first font is looked up in the process. The generic
// "sans-serif" loads without an exception and yields text of no size, while a named font is
// refused. The result is a bool because the child reports only through its exit code.
bool SeesNoFonts(const std::string& settings) {
  setenv("FONTCONFIG_FILE", settings.c_str(), 1);
  ZFont font;
  font.LoadSystemFont("sans-serif", true, false, true);
  font.SetSize(12);
  ZBitmap bitmap(50, 20);
  ZDrawer(bitmap).AlignedTextOut(font, bitmap.GetBounds(), "Text", 24, ZColor(1, 2, 3), ZColorOp::Copy);
  const std::string refused = MessageOf([&] { font.LoadSystemFont("DejaVu Sans", false, false, true); });
  return MeasureText(font, "Text") == ZPoint() && CountPainted(bitmap) == 0 && !refused.empty();
}

/// In a process of its own, which has not listed the fonts yet.
TEST(TextDeathTest, HasNoSizeOnASystemWithoutFonts) {
  // This style starts the test program anew for the child instead of only forking, so no font list
  // is inherited.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const std::string settings = testing::TempDir() + "/no_fonts.conf";
  std::ofstream(settings) << "<?xml version=\"1.0\"?><fontconfig></fontconfig>";
  EXPECT_EXIT(exit(SeesNoFonts(settings) ? 0 : 1), testing::ExitedWithCode(0), "");
}

}  // namespace
