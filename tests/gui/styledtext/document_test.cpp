/*
 * Checks how styled markup is parsed, measured and drawn on a small canvas. Draw renders a text
 * and hands out the pixels, Measure returns the width used and the height, and LookTheSame
 * compares two texts by their pictures, so most parsing rules are tested without looking into the
 * document. Exercise runs a text through parsing, measuring and drawing and tells whether it was
 * accepted. The last two tests feed it extreme and randomly damaged markup.
 */
#include "gui/styledtext/document.h"

#include <gtest/gtest.h>

#include <random>

#include "core/base/exception.h"
#include "tests/support/plain_style.h"

namespace {

std::string Repeat(const std::string& text, int count) {
  std::string result;
  while (count-- > 0) result += text;
  return result;
}

struct StyledText : testing::Test, PlainCanvas {
  const std::vector<ZColor>& Draw(const ZString& markup, bool selected = false) {
    Clear();
    ZSTML(markup).Draw(drawer, bitmap.GetBounds(), selected, -1, {});
    return bitmap.GetPixels();
  }
  bool LookTheSame(const ZString& a, const ZString& b) {
    // Has to be a copy: Draw returns a reference to the pixels of the shared bitmap, which the
    // second call overwrites.
    const std::vector<ZColor> first = Draw(a);
    return first == Draw(b);
  }
  /// The width used and the height.
  ZPoint Measure(const ZString& markup, int width = 200) {
    ZPoint size;
    size.y = ZSTML(markup).HeightForWidth(drawer, width, -1, &size.x);
    return size;
  }

  /// Does all that a control does with a text. False when the markup is refused.
  bool Exercise(const std::string& markup) {
    ZSTML document;
    bool accepted = true;
    try {
      document.SetText(ZString::FromUTF8(markup));
    } catch (const ZException&) {
      // The calls below run for refused markup too, so parsing must leave a usable document behind
      // when it throws.
      accepted = false;  // what came before the error can still be drawn
    }
    document.RegisterObject(0, &icon);
    const int height = document.HeightForWidth(drawer, 150, -1);
    EXPECT_GE(document.WidthForHeight(drawer, height, -1), document.MinWidth(drawer, -1)) << markup;
    document.CanWrap();
    document.Draw(drawer, bitmap.GetBounds(), false, -1, {});
    // The rectangle is empty, its right edge before its left one, which drawing has to cope with.
    document.Draw(drawer, {5, 5, 4, 4}, true, 1, Red);
    return accepted;
  }
};

TEST_F(StyledText, EquivalentMarkupLooksTheSame) {
  // The pairs fix the parsing rules: closing tags without a partner are ignored, a tag set can't
  // replace a built-in tag, but may use another tag set, text of a row outside its cells is
  // dropped, and of two equal attributes the last one counts.
  const char* cases[][2] = {
      {"<B>x</B>", "<b>x"},
      {"<b><i>x</b>y", "<i>x<b>y"},  // a closing tag pops the innermost font
      {"</b></cred></alpha></li></tr></td>x", "x"},
      {"<tagset name=h><b><cred></tagset><H>x</h>y", "<b><cred>x</cred></b>y"},
      {"<tagset name=b><cred></tagset><b>x", "<b>x"},
      {"<tagset name=a><b></tagset><tagset name=c><a><cred></tagset><c>x</c>y", "<b><cred>x</cred></b>y"},
      {"<p>   x \n  y", "x y"},
      {"<center>x</center>y", "<center>x<center>y"},
      {"x&#10;y", "x<p>y"},
      {"<tr>dropped<td>x</td>dropped</tr>", "<tr><td>x"},
      {"x<rectangle>y", "xy<rectangle>"},
      {"<unknown a=1>x<img><img number=7><img bitmap=yes>", "x"},
      {"<alpha value=0>x<hline alpha=0>", ""},
      {"<p fill=ff0000 fill=0000ff>x", "<p fill=0000ff>x"},
  };
  for (const auto& [markup, plain] : cases) EXPECT_TRUE(LookTheSame(markup, plain)) << markup;
  // Shows that these tags do have an effect; otherwise the pairs above could match because both
  // sides ignore them.
  for (const char* markup : {"<b>x", "<i>x", "<cred>x", "<ci>x", "<alpha value=99>x", "<right>x", "<l1>x", "<li>x"})
    EXPECT_FALSE(LookTheSame(markup, "x")) << markup;
}

TEST_F(StyledText, EscapedNamesAreShownAsTyped) {
  const ZString name = "a<b> &lt; <";
  EXPECT_THROW(ZSTML{name}, ZException);
  // Each of the 11 characters takes one place, so none was read as markup, not even the entity in
  // the name.
  EXPECT_EQ(Measure(EscapeMarkup(name)), (ZPoint{name.Length() * CharWidth(), LineHeight()}));
}

TEST_F(StyledText, MeasuresParagraphsAndTables) {
  // A change of font inside a word is no place to wrap: "aaa bbb" fills 7 characters and only c
  // moves down. A word too long for the width is cut, 5 characters at 2 per line making 3 lines. A
  // cell of 25% that needs 2 * x + 4 makes the whole table four times as wide.
  const int x = CharWidth(), line = LineHeight();
  const struct {
    const char* markup;
    int width;
    ZPoint size;
  } cases[] = {
      {"", 200, {0, 0}},
      {"<p/>", 200, {0, line}},
      {"aaa bb<b>b</b> c", 7 * x, {7 * x, 2 * line}},
      {"aaaaa", 2 * x, {2 * x, 3 * line}},
      {"<p singleline=1>aaa bbb&#10;c", x, {7 * x, line}},
      {"a<img icon=ok>", 200, {x + 10, 20}},
      {"<hline>", 200, {13, 13}},
      {"<tr><td width=25%>ab<td>c", 200, {4 * (2 * x + 4), line + 4}},
      {"<tr padding=1 border=2 cellspaces=7><td width=30><td width=MaxStdIconSizeX>", 200, {6 + 7 + 34 + 20, 10}},
      {"<tr height=50><td>a", 200, {x + 4, 50}},
      {"<li>a</li><li size=1>b</li>", 200, {18 + x + 4, 48}},
      {"<rectangle height=30 width=50><p>x", 200, {50, 30 + line}},
      {"<hline height=30><p>x", 200, {13, 30 + line}},
      {"<tr height=8><td>x</td></tr><p>y", 200, {x + 4, 2 * line + 4}},
  };
  for (const auto& c : cases) {
    const ZPoint size = Measure(c.markup, c.width);
    EXPECT_EQ(size.x, c.size.x) << c.markup;
    EXPECT_EQ(size.y, c.size.y) << c.markup;
  }
}

TEST_F(StyledText, MinimalHeightHasALineForEachParagraph) {
  const int line = LineHeight();
  // Wrapping doesn't count here: three words and a second paragraph need two lines. In the table,
  // the cell with two paragraphs decides.
  const std::pair<const char*, int> cases[] = {
      {"one two three<p>four", 2 * line},
      {"<hline height=30>", 13},
      {"<tr padding=1 border=2><td>a<p>b<td>c", 2 * line + 4 + 6},
      {"<tr height=50><td>a", 50},
  };
  for (const auto& [markup, height] : cases) EXPECT_EQ(ZSTML(markup).MinHeight(drawer, -1), height) << markup;
}

TEST_F(StyledText, WidthForHeightIsTheNarrowestThatFits) {
  const ZSTML document("one three two");
  // No width brings the text down to a height of 1, so the result is that of a single line, 13
  // characters. Two lines need 9 for "one three", and with height to spare the longest word sets
  // the limit, 5.
  EXPECT_EQ(document.WidthForHeight(drawer, 1, -1), 13 * CharWidth());
  EXPECT_EQ(document.WidthForHeight(drawer, 2 * LineHeight(), -1), 9 * CharWidth());
  EXPECT_EQ(document.WidthForHeight(drawer, 1000, -1), 5 * CharWidth());
}

TEST_F(StyledText, NaturalSizeOfContentIncludesImagesAndLineFeeds) {
  // The icon measures 10 by 20 in a text; as content it gets 6 more in width and 4 in height.
  EXPECT_EQ(StyledContent("<img icon=ok>")->ComputeSize(drawer), (ZPoint{16, 24}));
  EXPECT_EQ(StyledContent("a&#10;b")->ComputeSize(drawer).y, 2 * LineHeight() + 4);

  ZContentData content{.text = "old", .textFlags = ZTextFlags::SingleLine};
  SetControlSTMLText(content, "a b");
  EXPECT_FALSE(content.text);
  EXPECT_FALSE(content.CanWrap());
}

TEST_F(StyledText, PlacesObjectsAndCells) {
  // The cells have no padding, so the red rectangle shows where they lie. Three columns of 200
  // pixels get 66, 66 and the remaining 68, hence 132 to 199. Centered in a row of 21, a height of
  // 5 starts at (21 - 5) / 2 = 8.
  const struct {
    const char* markup;
    ZRect red;
  } cases[] = {
      {"<hline color=red alpha=255>", {6, 5, 193, 5}},
      {"<rectangle width=50% height=10 align=right>", {100, 0, 199, 9}},
      {"<rectangle width=999 height=10 bordercolor=000000>", {1, 1, 198, 8}},
      {"<tr><td><td><td padding=0><rectangle width=100% height=5>", {132, 0, 199, 4}},
      {"<tr cellspaces=20><td><td padding=0><rectangle width=100% height=5>", {110, 0, 199, 4}},
      {"<tr height=50%><td padding=0 valign=bottom><rectangle width=4 height=5>", {0, 45, 3, 49}},
      {"<tr height=21><td padding=0 valign=center><rectangle width=4 height=5>", {0, 8, 3, 12}},
  };
  for (const auto& c : cases) {
    Draw(c.markup);
    EXPECT_EQ(Find(Red), c.red) << c.markup;
  }
}

TEST_F(StyledText, IndicatorRunsFromTheMiddleToTheClampedValue) {
  // The border is transparent, so Find sees the bar alone. It runs from the middle, 50, to the
  // left end, because -5 is clamped to the minimum. An empty range draws no bar.
  const ZString indicator = "<indicator width=101 height=9 bordercolor=00000000 ";
  Draw(indicator + "min=-1 value=-5>");
  EXPECT_EQ(Find(), (ZRect{0, 1, 50, 7}));
  Draw(indicator + "min=1 max=1>");
  EXPECT_TRUE(Find().IsEmpty());
}

TEST_F(StyledText, JustifiesAllLinesOfWideColumnsButTheLast) {
  /// The end of a first line that leaves some room, in a column that ends with the canvas.
  const auto drawLine = [&](int width, const char* rest) {
    Clear();
    // Leaves about 8 characters for the space and the icon, too few for the 12 letters that may
    // follow, so those wrap. Only a line with another after it is stretched, which pushes the icon
    // to the right edge.
    const ZString line = ZString::FromUTF8(Repeat("a", width / CharWidth() - 8)) + " <img icon=ok>";
    ZSTML(line + rest).Draw(drawer, {200 - width, 0, 199, 99}, false, -1, {});
    return Find(Green).right;
  };
  EXPECT_GT(drawLine(600, " bbbbbbbbbbbb"), 195);
  EXPECT_LT(drawLine(600, ""), 180);
  EXPECT_LT(drawLine(200, " bbbbbbbbbbbb"), 180) << "in a narrow column the words would drift apart";
}

TEST_F(StyledText, FontsOfOneLineShareTheBaseline) {
  Draw("<l1>H");
  const int baseline = Find().bottom;
  // The large letter is invisible but still sets the baseline, so the small one must end at the
  // same height.
  Draw("<l1><alpha value=0>H</alpha></l1>H");
  EXPECT_EQ(Find().bottom, baseline);
}

TEST_F(StyledText, InversionAndSelectionCancelEachOther) {
  const auto corner = [&](const char* markup, bool selected) {
    return Draw(markup, selected)[0].red > 128 ? White : Black;
  };
  EXPECT_EQ(corner("<p invert=1>x", false), Black);
  EXPECT_EQ(corner("<p invert=1>x", true), White);
  EXPECT_EQ(corner("<ci>x", false), Black);
  EXPECT_EQ(corner("<p fill=ffffff>x", true), Black);
  const auto isDark = [](ZColor pixel) { return pixel.red < 128; };
  EXPECT_TRUE(std::ranges::any_of(Draw("H"), isDark));
  // The selected letter is light and nothing dark is drawn around it, so the background of a
  // selection is left to the caller.
  EXPECT_TRUE(std::ranges::none_of(Draw("H", true), isDark));
}

TEST_F(StyledText, HostileMarkupEndsQuickly) {
  // The first tag set uses itself 20 times, so without a limit three levels would already give
  // 8000 icons. The others pile up nested tables, list items and fonts, or use numbers at the end
  // of their range. All have to be accepted, and a runaway would show as a test that doesn't end.
  const std::string cases[] = {
      "<tagset name=a>" + Repeat("<a><img icon=ok>", 20) + "</tagset><a>x</a>",
      Repeat("<tagset name=a></tagset>", 5000) + Repeat("<a>", 5000),
      Repeat("<tr><td autosize=1>x", 5000),
      Repeat("<tr><td width=1%>x", 5000) + Repeat("</tr>", 6000),
      Repeat("<li>x", 50000),
      Repeat("<b><cred><ci>", 50000) + "x",
      Repeat("<tr border=32767 padding=-32768 height=2147483647%><td width=2147483647% fill=ff0000>x", 100),
      Repeat("<hline size=99999999999 vspace=99999999999><rectangle height=2147483647>", 2000),
      "<indicator min=-1e308 max=1e308 value=1e308 middle=1e300 width=100% height=9>",
  };
  for (const std::string& markup : cases) EXPECT_TRUE(Exercise(markup));
}

// Run with --gtest_shuffle --gtest_repeat=N for other seeds.
TEST_F(StyledText, MutatedMarkupIsShownOrRefused) {
  const std::string sample =
      "<tagset name=n><b><cred><n></tagset><center invert=1 singleline=1><l2>Title</l2></center>some <n>text</n> "
      "<img icon=pencil width=20 height=50%><tr height=30 cellspaces=2 border=1><td autosize=1 fillalpha=32 "
      "valign=center><img number=0><td width=40% padding=3 fill=\"ff000080\"><li size=1>a&#10;b</li><td><hline size=2 "
      "hspace=1><ci><alpha value=9>c</ci></tr><rectangle width=9 bordercolor=00ff00><indicator min=0 max=2 value=1>";
  const char* pieces[] = {"<",          ">",      "/",    "=",     "\"",   "%",     "-",    "&",     "0",
                          "2147483647", "-32768", "<tr>", "</tr>", "<td>", "</td>", "<li>", "</li>", "<tagset name=td>",
                          "<n>",        "<!--",   "\xFF", "1e308"};
  // Without shuffling the seed is fixed, so a failing round comes back in the next run.
  std::mt19937 random(GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 1);
  int accepted = 0;
  constexpr int Rounds = 3000;
  for (int round = 0; round < Rounds; ++round) {
    std::string markup = sample;
    for (unsigned edits = 1 + random() % 6; edits > 0; --edits) {
      // The text can't become empty, which would make this a division by zero: six edits erase at
      // most 66 characters, far fewer than the sample has.
      size_t at = random() % markup.size();
      switch (random() % 4) {
        case 0:
          markup.erase(at, random() % 12);
          break;
        case 1:
          markup.insert(at, sample, random() % sample.size(), random() % 80);
          break;
        case 2:  // at the start of a value
          // Without an equals sign from here on, find returns npos, and the minimum turns that
          // into the end of the text, where the piece is appended.
          at = std::min(markup.find('=', at), markup.size() - 1) + 1;
          [[fallthrough]];
        default:
          markup.insert(at, pieces[random() % std::size(pieces)]);
      }
    }
    accepted += Exercise(markup);
  }
  // Both outcomes have to occur. If nearly all rounds were refused, measuring and drawing would
  // see little intact markup; if none were, the damage would be too mild.
  EXPECT_GT(accepted, Rounds / 10);
  EXPECT_LT(accepted, Rounds);
}

}  // namespace
