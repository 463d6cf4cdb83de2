/*
 * Checks that content paints in the size it asks for, and how it breaks lines, shortens text and
 * places its image. A plain canvas supplies the drawer, an icon and the text metrics, and its Find
 * returns the area painted in a colour. Clear has to come between two drawings, or the second
 * would be judged together with the first.
 */
#include <gtest/gtest.h>

#include "gfx/content.h"
#include "tests/support/plain_style.h"

namespace {

using Position = ZContentData::ImagePosition;

TEST(ContentDrawing, ImageAndTextFitTheSizeTheyAskFor) {
  PlainCanvas canvas;
  const int text = 5 * canvas.CharWidth(), line = canvas.LineHeight();
  const struct {
    // The icon is 10 by 20, the border 3 at the sides and 2 above and below. Beside the text there
    // is a gap of 5, so 10 + 5 + 6 joins the text width; above or below it, the gap is 4.
    Position position;
    ZPoint size, icon;
  } cases[] = {
      {Position::Left, {text + 15 + 6, 24}, {3, 2}},
      {Position::Right, {text + 15 + 6, 24}, {3 + text + 5, 2}},
      {Position::Above, {text + 6, line + 24 + 4}, {3 + (text - 10) / 2, 2}},
      {Position::Below, {text + 6, line + 24 + 4}, {3 + (text - 10) / 2, 2 + line + 4}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.position));
    const ZContentData content{.text = "ab cd", .image = ZStdIcon::Ok, .imagePosition = c.position};
    ASSERT_EQ(content.ComputeSize(canvas.drawer), c.size);
    int used = 0;
    EXPECT_EQ(content.ComputeHeight(canvas.drawer, c.size.x + 50, &used), c.size.y);
    EXPECT_EQ(used, c.size.x);
    EXPECT_EQ(content.ComputeWidth(canvas.drawer, c.size.y), c.size.x);
    EXPECT_EQ(content.ComputeMaximalHeight(canvas.drawer), c.size.y);
    canvas.Clear();
    content.Draw(canvas.drawer, {0, 0, c.size.x - 1, c.size.y - 1});
    const ZRect icon = canvas.Find(PlainCanvas::Green);
    EXPECT_NEAR(icon.left, c.icon.x, 1);
    EXPECT_EQ(icon.top, c.icon.y);
    EXPECT_EQ((ZPoint{icon.Width(), icon.Height()}), canvas.icon.GetSize());
  }
}

TEST(ContentDrawing, TextWrapsUnlessSingleLine) {
  PlainCanvas canvas;
  const int x = canvas.CharWidth(), line = canvas.LineHeight();
  ZContentData content{.text = "one three two", .border = ZPoint{}};
  EXPECT_TRUE(content.CanWrap());
  // Words are not broken, so the longest one, "three", sets the least width. Two lines need 9
  // characters, for "one three" or "three two".
  EXPECT_EQ(content.ComputeMinimalWidth(canvas.drawer), 5 * x);
  EXPECT_EQ(content.ComputeHeight(canvas.drawer, 5 * x), 3 * line);
  EXPECT_EQ(content.ComputeWidth(canvas.drawer, 2 * line), 9 * x);
  content.textFlags |= ZTextFlags::SingleLine;
  EXPECT_FALSE(content.CanWrap());
  EXPECT_EQ(content.ComputeMinimalWidth(canvas.drawer), 13 * x);
  EXPECT_EQ(content.ComputeHeight(canvas.drawer, 5 * x), line);
}

TEST(ContentDrawing, LongNamesAreShortened) {
  PlainCanvas canvas;
  // The clef needs more than one unit in UTF-8 and in UTF-16, so the cut must not leave half of it
  // behind.
  const ZString clef = ZString::FromUTF8("𝄞");
  const struct {
    ZString text;
    const char* shown;
  } cases[] = {{"abcde", "abcde"}, {"abcdefgh", "abcd…"}, {"abcd" + clef + "efg", "abcd…"}};
  const ZRect rect{0, 0, 5 * canvas.CharWidth() - 1, 29};
  for (const auto& c : cases) {
    const auto make = [](const ZString& text) {
      return ZContentData{.text = text, .textFlags = ZTextFlags::SingleLine, .border = ZPoint{}};
    };
    canvas.Clear();
    make(ZString::FromUTF8(c.shown)).Draw(canvas.drawer, rect);
    const ZBitmap expected = canvas.bitmap;
    canvas.Clear();
    make(c.text).DrawShortened(canvas.drawer, rect);
    EXPECT_TRUE(std::ranges::equal(canvas.bitmap.GetPixels(), expected.GetPixels())) << c.shown;
  }
}

TEST(ContentDrawing, EmptyTextKeepsItsLineAndMissingImageItsAbsence) {
  PlainCanvas canvas;
  EXPECT_EQ(ZContentData{.text = ""}.ComputeSize(canvas.drawer), (ZPoint{0, canvas.LineHeight() + 4}));
  EXPECT_EQ(ZContentData{}.ComputeSize(canvas.drawer), (ZPoint{0, 4}));
  EXPECT_EQ(ZContentData{.image = ZStdBitmap::Yes}.ComputeSize(canvas.drawer), (ZPoint{0, 4}));
}

TEST(ContentDrawing, AlignsTintsAndClips) {
  PlainCanvas canvas;
  ZContentData content{.image = ZContentData::TintedImage{&canvas.icon, ZStdColor::Red},
                       .alignment = ZAlignment::RightBottom};
  // From the corner {99, 49} the border takes 3 and 2, so the 10 by 20 icon ends at {96, 47} and
  // starts at {87, 28}.
  content.Draw(canvas.drawer, {0, 0, 99, 49});
  EXPECT_EQ(canvas.Find(PlainCanvas::Red), (ZRect{87, 28, 96, 47}));

  canvas.Clear();
  ZRect given;
  content.customDraw = [&](ZDrawer& drawer, const ZRect& rect) {
    given = rect;
    drawer.FillRectangle({-500, -500, 500, 500}, PlainCanvas::Red, ZColorOp::Copy);
  };
  // The callback gets the area inside the border, but painting is clipped to the whole one, and
  // the old clip rectangle is back afterwards.
  content.Draw(canvas.drawer, {10, 10, 29, 29});
  EXPECT_EQ(given, (ZRect{13, 12, 26, 27}));
  EXPECT_EQ(canvas.Find(), (ZRect{10, 10, 29, 29}));
  EXPECT_EQ(canvas.drawer.GetClipRect(), canvas.bitmap.GetBounds());
}

}  // namespace
