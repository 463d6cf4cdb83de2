/*
 * Tests what a style paints and how it answers questions about geometry, colours and input. Most
 * tests put a Subject, a control that can take on any type and state, through PaintWith and
 * compare single pixels of the bitmap it returns. They use the default style or a changed
 * definition loaded through Edited, which refills one shared style object. Elements and
 * nine-patches are also drawn on their own, without a control. The caption tests work on a real
 * window instead: they change its button descriptions, update the layout and click the controls
 * that result.
 */
#include <climits>
#include <random>

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "gui/base/caption_button.h"
#include "gui/base/styled_controls.h"
#include "gui/base/window_system.h"
#include "gui/graphs/graph.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/styles/definition.h"
#include "gui/widgets/button.h"
#include "gui/widgets/panel.h"
#include "gui/widgets/zoomer.h"
#include "tests/gui/styles/edited_style.h"
#include "tests/support/gui/gui_test.h"

namespace {

using namespace ZDrawState;

/// A control of any type, in any state.
struct Subject : ZControl, ZStyledValue, ZStyledCheckBox, ZStyledScrollBar {
  // Positions run from 0 to 99 with 10 of them visible at a time, so the last one that SetPosition
  // lets through is 99 - 10 + 1 = 90.
  Subject(ZControlType type, ZPoint size) : ZControl(nullptr) {
    SetControlType(type);
    Size = size;
    Maximum = 99;
    Page = 10;
  }
  uint8_t GetDrawState() const override { return state; }
  Range GetStyledRange() const override { return range; }
  bool ShowsValueButton() const override { return true; }
  Mark GetStyledMark() const override { return {ZCheckBoxState::On}; }
  void SetPosition(int position, bool) override { Position = std::clamp(position, Minimum, Maximum - Page + 1); }

  // Paints on a fresh, nearly white ground, so two pictures differ only through the style, the
  // subject's type, size and state. The state is passed to the drawer as well as being reported by
  // GetDrawState, and both have to agree.
  ZBitmap PaintWith(ZStyle& style) {
    ZBitmap bitmap(Size.x, Size.y);
    bitmap.Fill({0xF3, 0xF4, 0xF6});
    ZDrawer drawer(bitmap, style, this, 0, state);
    style.PaintControl(*this, drawer);
    return bitmap;
  }

  uint8_t state = ZDrawState::Enabled;
  Range range{0, 0.5};
};

// The definition gets an empty container, so the XML given here has to do without pictures from
// resources.
ZElementStates ReadElement(const std::string& xml) {
  return {ParseXml(xml), ZStyleDefinition(std::make_shared<ZResourceContainer>())};
}

// Reads the centre of a 9 x 9 area, well away from borders and corners. The bitmap starts out
// without a ground, so the result is the element's own colour.
ZColor PaintMiddle(const ZElementStates& element, uint8_t state) {
  ZBitmap bitmap(9, 9);
  ZDrawer drawer(bitmap);
  element.Draw(drawer, bitmap.GetBounds(), state);
  return bitmap.GetRow(4)[4];
}

TEST(StyleElement, StatesFallBackButAlphasDoNot) {
  const ZElementStates element = ReadElement(
      R"(<e op="Copy" Gradient="0" color="010000" ClickedHLalpha="127" Disabledalpha="300">
           <normal color=""/><HL color="020000"/><focused color="030000"/><clicked color="040000"/></e>)");
  // The red value tells which state's colour was used. Clicked goes before focused, and focused
  // before highlighted; the empty colour of "normal" gives way to the element's own, which is 1.
  // Clicked and highlighted together have no colour of their own and take the 4 of clicked, but
  // with their own alpha of 127. Without Enabled the other flags do not matter: the colour is 1
  // again, and the alpha of 300 keeps its low eight bits, 300 - 256 = 44.
  const std::tuple<int, int, int> cases[] = {{Enabled, 1, 255},
                                             {Enabled | Highlighted, 2, 255},
                                             {Enabled | Focused | Highlighted, 3, 255},
                                             {Enabled | Focused | Clicked, 4, 255},
                                             {Enabled | Clicked | Highlighted, 4, 127},
                                             {Clicked | Highlighted, 1, 44}};
  for (const auto& [state, red, alpha] : cases)
    EXPECT_EQ(PaintMiddle(element, state), ZColor(red, 0, 0, alpha)) << state;
}

TEST(StyleElement, GradientDarkensTheMiddleOfALightFill) {
  // C86432 is (200, 100, 50), and the middle is expected 8 percent darker: 200 * 0.92 = 184, 100 *
  // 0.92 = 92 and 50 * 0.92 = 46.
  const ZColor band = PaintMiddle(ReadElement(R"(<e op="Copy" color="C86432"><normal/></e>)"), Enabled);
  EXPECT_NEAR(band.red, 184, 1);
  EXPECT_NEAR(band.green, 92, 1);
  EXPECT_NEAR(band.blue, 46, 1);
}

TEST(StyleElement, NinePatchKeepsCornersAndFillsTheRest) {
  ZBitmap image(6, 6), target(20, 10);
  // Makes nine blocks of 2 x 2 pixels, with 0, 100 or 200 in red by column and in green by row, so
  // a pixel's colour tells which block it came from.
  for (int y = 0; y < 6; ++y)
    for (int x = 0; x < 6; ++x) image.GetRow(y)[x] = ZColor(x / 2 * 100, y / 2 * 100, 0);
  ZDrawer drawer(target);
  for (const ZBitmapFill fill : {ZBitmapFill::Stretch, ZBitmapFill::HPattern, ZBitmapFill::Pattern}) {
    target.Fill({});
    DrawNinePatch(drawer, target.GetBounds(), image, {0, 0, 2, 2, fill, fill, fill}, 255, ZColorOp::Alphablend);
    // Gives the block expected at a place: with a width of 20, columns 0 and 1 belong to the left
    // border, 2 to 17 to the middle, and 18 and 19 to the right border. As each block is of one
    // colour, stretching and tiling must give the same picture.
    const auto third = [](int at, int size) { return at < 2 ? 0 : at < size - 2 ? 100 : 200; };
    for (int y = 0; y < 10; ++y)
      for (int x = 0; x < 20; ++x) ASSERT_EQ(target.GetRow(y)[x], ZColor(third(x, 20), third(y, 10), 0)) << x << y;
  }
}

class Style : public GuiTest {
 protected:
  // Returns the same object on each call, so a reference from an earlier call shows the newest
  // definition from then on.
  ZStyle& Edited(const DefinitionEdit& edit) {
    LoadStyleFile(edited, MakeStyleFile(edit));
    return edited;
  }
  ZTexturedStyle edited;
};

TEST_F(Style, EveryControlThatReactsShowsEachState) {
  using enum ZControlType;
  for (const ZControlType type : {Button, CaptionButton, CheckBox, Tracker, Rotator, Knob, HScrollBar, Edit}) {
    Subject subject(type, {120, 44});
    // The subject starts out enabled and nothing more, and this picture is what the other states
    // are compared with. State 0 stands for a disabled control.
    const ZBitmap normal = subject.PaintWith(DefaultStyle());
    for (const int state : {0, Enabled | Focused, Enabled | Highlighted, Enabled | Clicked}) {
      subject.state = static_cast<uint8_t>(state);
      EXPECT_NE(subject.PaintWith(DefaultStyle()).GetPixels(), normal.GetPixels())
          << EnumText(type).ToUTF8() << " in state " << state;
    }
  }
}

TEST_F(Style, MainColorsGiveTheIntendedLookAndEachChangesIt) {
  // Returns one pixel that shows the main colour of the given index: the filled part of a slider,
  // a panel's caption, a plain control's ground, or a selected list item. For index 3 the
  // remainder picks the tracker again, but the list item is then drawn over it.
  const auto sample = [](ZStyle& style, int index) {
    const ZControlType types[] = {ZControlType::Tracker, ZControlType::Panel, ZControlType::Control};
    Subject subject(types[index % 3], {200, 40});
    if (index == 1) subject.SetCaptionType(ZCaptionType::Normal);
    ZBitmap bitmap = subject.PaintWith(style);
    ZDrawer drawer(bitmap);
    if (index == 3) style.DrawListItem(subject, drawer, bitmap.GetBounds(), {.selected = true});
    return bitmap.GetRow(index == 0 ? 38 : 10)[20];  // a slider's line runs along its lower edge
  };
  const auto distance = [](ZColor a, ZColor b) {
    return std::abs(a.red - b.red) + std::abs(a.green - b.green) + std::abs(a.blue - b.blue);
  };
  const ZColor intended[] = {{0xF9, 0xA0, 0x02}, {0xD9, 0xDC, 0xE2}, {0xD3, 0xD9, 0xE2}, {0xC3, 0xF2, 0xBB}};
  for (int i = 0; i < 4; ++i) {
    // The distance adds up the differences of the three channels. Up to 8 in total passes for the
    // intended colour, and a changed main colour has to move the pixel by more than 40.
    EXPECT_LE(distance(sample(DefaultStyle(), i), intended[i]), 8) << i;
    ZStyle& blue = Edited([i](ZXMLItem& root) { root.SetAttribute(GetMainColorKey(i), "2060FF"); });
    EXPECT_GT(distance(sample(blue, i), intended[i]), 40) << i;
  }
}

TEST_F(Style, TextCanBeReadOnAnyMainColor) {
  for (const char* color : {"F9A002", "1030C0", "C01020", "000000", "FFFFFF"}) {
    ZStyle& style = Edited([color](ZXMLItem& root) { root.SetAttribute(GetMainColorKey(0), color); });
    using enum ZControlType;
    // Both heights are needed, since a button that is on gets another fill once it is higher than
    // 30 pixels.
    for (const auto& [type, height] : {std::pair(Button, 20), {TabSet, 20}, {Button, 40}, {TabSet, 40}}) {
      Subject subject(type, {80, height});
      subject.state = Enabled | Clicked;
      ZBitmap bitmap = subject.PaintWith(style);
      // This drawer knows the subject and its state, so the text colour it returns is the one
      // meant for the fill just painted.
      ZDrawer drawer(bitmap, style, &subject, 0, Enabled | Clicked);
      if (type == TabSet) style.DrawTabItem(subject, drawer, bitmap.GetBounds(), true);
      // Text and ground must lie on opposite sides of IsLight. The ground is read at row 10,
      // column 10, inside the fill at either height.
      EXPECT_NE(IsLight(drawer.GetStyleColor(ZStdColor::Text)), IsLight(bitmap.GetRow(10)[10])) << color;
    }
  }
}

TEST_F(Style, AHighButtonThatIsOnIsPale) {
  // Blue tells the two looks apart: the orange main colour F9A002 has hardly any of it, while a
  // pale fill has a lot. The change comes between 30 and 31 pixels.
  const auto blueOf = [](int height) {
    Subject button(ZControlType::Button, {80, height});
    button.state = Enabled | Clicked;
    return button.PaintWith(DefaultStyle()).GetRow(height / 2)[40].blue;
  };
  EXPECT_LT(blueOf(30), 10);
  EXPECT_GT(blueOf(31), 170);
}

TEST_F(Style, ColorsFollowStateAndInversion) {
  // With the inverted colours removed, the style has to derive them from the normal ones.
  ZStyle& style = Edited([](ZXMLItem& root) {
    root.RemoveSubItems("invertedcolors");
    Replace(root, R"(<colors text="1E1E1E" shape="0" highlight="0" light="0" dark="0" red="F00000" green="0" blue="0"
                             disabledalpha="0.5"/>)");
  });
  Subject subject(ZControlType::Button, {});
  EXPECT_EQ(style.GetColor(ZStdColor::Red, nullptr, 0), ZColor(240, 0, 0));
  // A disabled control gets its colours with the alpha from disabledalpha: 0.5 * 255 = 127.5, cut
  // to 127.
  EXPECT_EQ(style.GetColor(ZStdColor::Text, &subject, 0), ZColor(30, 30, 30, 127));
  // On a control, red is mixed with a third of the text colour: 240 * 2 / 3 = 160, plus 30 / 3 =
  // 10. On an inverted ground the text is 255 - 30 = 225, which adds 75 instead.
  EXPECT_EQ(style.GetColor(ZStdColor::Red, &subject, Enabled).red, 160 + 10);
  subject.InvertedBackground = true;
  EXPECT_EQ(style.GetColor(ZStdColor::Text, &subject, Enabled), ZColor(225, 225, 225));
  EXPECT_EQ(style.GetColor(ZStdColor::Red, &subject, Enabled).red, 160 + 75);
  // The two inversions cancel each other out, so the text is dark again.
  subject.InvertedContent = true;
  EXPECT_EQ(style.GetColor(ZStdColor::Text, &subject, Enabled), ZColor(30, 30, 30));
}

TEST_F(Style, ContentIsLightOnDarkGrounds) {
  LoadStyleFile(DefaultStyle(), MakeStyleFile([](ZXMLItem& root) {
                  root.SetAttribute(GetMainColorKey(0), "2060FFFF");
                  root.FindSubItem("panel")->FindSubItem("image")->SetAttribute("color", "202428");
                }));
  ZWindow window;
  auto& button = window.Add<ZPanel>("panel").Add<ZButton>("button", "Delete");
  EXPECT_FALSE(IsLight(button.GetColor(ZStdColor::Text)));
  // Now the dark panel shows through the button, and the text has to suit what is seen rather than
  // the fill's own colour.
  button.SetEnabled(false);  // its fill is translucent then
  EXPECT_TRUE(IsLight(button.GetColor(ZStdColor::Text)));

  button.InvertedContent = true;
  const ZColor highlight = button.GetColor(ZStdColor::Highlight);
  EXPECT_GT(highlight.blue, highlight.red) << "follows the main colour";
  const ZDrawer drawer = button.CreateDrawer();
  const ZColor yellow(255, 240, 0);
  // Yellow stands out from the dark ground already and must come back unchanged.
  EXPECT_EQ(AdaptToGround(drawer, yellow), yellow);

  // Lines need a contrast of 3 to 1, half faded ones, too.
  const auto getBrightness = [](ZColor color) {
    const auto part = [](int value, double weight) { return weight * std::pow(value / 255.0, 2.2); };
    return part(color.red, 0.2126) + part(color.green, 0.7152) + part(color.blue, 0.0722) + 0.05;
  };
  ZGraph curve;
  curve.Opacity = 0.5;
  for (const ZColor color : {ZColor(0, 0, 172), ZColor(172, 0, 172), ZColor(0, 0x40, 0xAC), ZColor(0xAC, 0x40, 0)}) {
    curve.OwnColor = color;
    // The line is mixed with the ground by its alpha first, since that is what the eye gets to
    // see. The ground's brightness is about 0.063, so the mixed line needs about 0.19.
    const ZColor ground(0x20, 0x24, 0x28), line = curve.GetColor(drawer);
    EXPECT_GE(getBrightness(Mix(ground, line, line.alpha)) / getBrightness(ground), 3);
  }
}

TEST_F(Style, TrackerGeometry) {
  ZStyle& style = Edited([](ZXMLItem& root) {
    Replace(root, R"(<tracker enablevaluebutton="1" bordersize="2"><image><normal/></image>
                       <selector><normal/></selector><valuebutton width="20"><normal/></valuebutton></tracker>)");
  });
  Subject wide(ZControlType::Tracker, {100, 18}), narrow(ZControlType::Tracker, {25, 18});
  // Rectangles include their last pixel: the button of 20 takes columns 80 to 99. With a border of
  // 2 on the left and right, the slider is left with columns 2 to 77, which stand for 0 and 1.
  EXPECT_EQ(style.GetTrackerValueButtonRect(wide), (ZRect{80, 0, 99, 17}));
  EXPECT_EQ(style.UpdateControlRects(wide).client, (ZRect{80, 0, 99, 17}));
  EXPECT_EQ(style.GetTrackerValueAt(wide, 2), 0);
  EXPECT_EQ(style.GetTrackerValueAt(wide, 77), 1);
  // A width of 25 has no room for a button of 20 beside a slider, so the button is dropped and the
  // slider gets the whole width.
  EXPECT_TRUE(style.GetTrackerValueButtonRect(narrow).IsEmpty());
  EXPECT_EQ(style.GetTrackerValueAt(narrow, 23), 1);
  // Two borders of 2 use up all 4 pixels. The slider has no length to divide by, and the value is
  // 0.
  narrow.Size.x = 4;  // nothing but borders
  EXPECT_EQ(style.GetTrackerValueAt(narrow, 2), 0);

  // A line below the number is as long as the slider.
  wide.range.end = 1;
  const ZBitmap line = wide.PaintWith(DefaultStyle());
  // Row 17 is the lowest one. At the full value its line must look the same under the number, at
  // column 94, as at column 20.
  EXPECT_EQ(line.GetRow(17)[94], line.GetRow(17)[20]);
  EXPECT_EQ(DefaultStyle().GetTrackerValueAt(wide, 96), 1);
  EXPECT_FALSE(DefaultStyle().GetTrackerValueButtonRect(wide).IsEmpty());
}

TEST_F(Style, KnobPointerSweepsFromLowerLeftToLowerRight) {
  // Each point lies on the pointer at that value. The two ends mirror each other around x = 23, 6
  // pixels to either side, and the middle value points straight up.
  const std::pair<double, ZPoint> cases[] = {{0, {17, 27}}, {0.5, {23, 15}}, {1, {29, 27}}};
  for (const auto& [position, at] : cases) {
    Subject knob(ZControlType::Knob, {120, 44});
    knob.range.end = position;
    EXPECT_GT(knob.PaintWith(DefaultStyle()).GetRow(at.y)[at.x].red, 200) << position;
  }
}

TEST_F(Style, KnobStaysRoundWhenTheEditorIsWidened) {
  Subject knob(ZControlType::Knob, {120, 44});
  const ZBitmap usual = knob.PaintWith(DefaultStyle());
  // Only the horizontal factor changes. If the knob followed it, it would turn into an ellipse,
  // and the pixels in the left part would differ.
  const ZBitmap wide = knob.PaintWith(Edited([](ZXMLItem& root) { root.SetAttribute("ResizeX", 2.0); }));
  for (const int y : {5, 14, 22, 30, 38})
    for (int x = 5; x < 60; ++x) EXPECT_EQ(wide.GetRow(y)[x], usual.GetRow(y)[x]) << x << ", " << y;
}

TEST_F(Style, ScrollBarWithNothingToScrollIsInvisible) {
  ZWindow window;
  auto& zoomer = window.Add<ZZoomer>("zoomer", ZOrientation::Horizontal, 0, 1, ZZoomerButtons::None, 0.1);
  Subject bar(ZControlType::HScrollBar, {420, 10});
  const auto isBlank = [&] {
    // The state is fetched on each call, so the change made by ZoomIn reaches the next picture. A
    // blank picture is one whose pixels all equal the first.
    bar.state = zoomer.GetScrollBar().GetDrawState();
    const ZBitmap picture = bar.PaintWith(DefaultStyle());
    return std::ranges::all_of(picture.GetPixels(), [&](ZColor pixel) { return pixel == picture.GetPixels()[0]; });
  };
  EXPECT_TRUE(isBlank());
  zoomer.ZoomIn(false);
  EXPECT_FALSE(isBlank());
}

TEST_F(Style, SlidersAndKnobsAreFilledFromZero) {
  // The fill runs between the neutral value and the position. With neutral 0.5 and position 0.1 it
  // covers 0.1 to 0.5, so the quarter point is filled and the three-quarter point is not; with
  // both at 0.5 there is nothing to fill.
  const struct {
    double neutral, position;
    bool left, right;  // filled at a quarter and at three quarters of the range
  } cases[] = {{0, 0.5, true, false}, {0.5, 0.5, false, false}, {0.5, 0.1, true, false}, {0.5, 0.9, false, true}};
  // The orange fill has far more red than blue, while the greys around it have about the same of
  // both.
  const auto isFilled = [](ZColor color) { return color.red > color.blue + 60; };
  for (const auto& [neutral, position, left, right] : cases) {
    Subject tracker(ZControlType::Tracker, {120, 18}), knob(ZControlType::Knob, {120, 44});
    tracker.range = knob.range = {0, position, neutral};
    const auto bar = tracker.PaintWith(DefaultStyle()), dial = knob.PaintWith(DefaultStyle());
    EXPECT_EQ(isFilled(bar.GetRow(17)[30]), left) << neutral << ", " << position;
    EXPECT_EQ(isFilled(bar.GetRow(17)[90]), right) << neutral << ", " << position;
    EXPECT_EQ(isFilled(dial.GetRow(16)[7]), left) << neutral << ", " << position;
    EXPECT_EQ(isFilled(dial.GetRow(16)[38]), right) << neutral << ", " << position;
  }
  Subject tracker(ZControlType::Tracker, {99, 18});  // 90 pixels are a whole number of thirtieths
  for (int i = 1; i < 30; i++) {
    // The position is rounded to a float and the neutral value is not, so the two differ slightly
    // although they mean the same. That difference must not leave a filled pixel anywhere in the
    // line.
    tracker.range = {0, static_cast<float>(i / 30.0), i / 30.0};  // hosts keep 32 bits
    const ZBitmap bar = tracker.PaintWith(DefaultStyle());
    EXPECT_TRUE(std::none_of(bar.GetRow(17), bar.GetRow(17) + 99, isFilled)) << i;
  }
}

TEST_F(Style, ScrollBarStepsPagesAndDrags) {
  ZStyle& style = Edited([](ZXMLItem& root) { root.FindSubItem("hscrollbar")->SetAttribute("arrowsize", 10); });
  Subject bar(ZControlType::HScrollBar, {420, 10});
  const auto send = [&](ZSystemEvent::Kind type, int x) {
    style.ProcessScrollBarInput(bar, {.Type = type, .X = x});
    return bar.Position;
  };
  // The arrows take 10 pixels at each end and leave 400 for 100 positions, 4 pixels each. The
  // press on the right arrow moves by one, and so does the release. A press at 300, to the right
  // of the locator, moves a page of 10, from 2 to 12. The locator then starts at 10 + 12 * 4 = 58
  // and is 10 * 4 = 40 long.
  EXPECT_EQ(send(ZSystemEvent::LeftDown, 415), 1);
  EXPECT_EQ(send(ZSystemEvent::LeftUp, 415), 2);
  EXPECT_EQ(send(ZSystemEvent::LeftDown, 300), 12);
  EXPECT_EQ(send(ZSystemEvent::LeftDown, 70), 12);  // the locator lies from 58 to 98
  EXPECT_EQ(style.GetScrollBarCursor(bar, {0, 0}), ZStdCursor::Move);
  // The locator was gripped at 70, and 80 pixels further on are 20 positions: 12 + 20 = 32. A move
  // far beyond the end stops at 90.
  EXPECT_EQ(send(ZSystemEvent::MouseMove, 150), 32);
  EXPECT_EQ(send(ZSystemEvent::MouseMove, 9999), 90);
  bar.Size.x = 20;  // nothing but arrows
  EXPECT_EQ(send(ZSystemEvent::MouseMove, 10), 0);
  // The release ends the drag, which had kept the Move cursor wherever the mouse was.
  send(ZSystemEvent::LeftUp, 10);
  EXPECT_EQ(style.GetScrollBarCursor(bar, {0, 0}), ZStdCursor::Link);

  bar.Size.x = 420;
  // Maximum + 1 no longer fits in an int here, and a locator in true proportion would be far
  // shorter than a pixel. It keeps a length of 20, from 10 to 29.
  bar.Maximum = INT_MAX;
  bar.PaintWith(style);
  EXPECT_EQ(std::pair(bar.LocatorStart, bar.LocatorEnd), std::pair(10, 29));  // its least length
}

/// Whatever a definition says, the style either refuses it or paints every control.
TEST_F(Style, MutatedDefinitionsNeverCrash) {
  const char* const values[] = {"",     "0",   "-1",         "1",    "7",       "-9999",   "99999999999",
                                "1e38", "nan", "2147483647", "knob", "Pattern", "Overlay", "FFFFFF00"};
  const char* const keys[] = {"hcorner",    "vcorner",          "minw",           "width", "height",
                              "cornersize", "Gradient",         "density",        "fill",  "op",
                              "bordersize", "rectangleborderx", "changecontrast", "offset"};
  // The number of rounds can be raised from outside for a longer run; without the variable there
  // are 40.
  const char* const rounds = getenv("BRENVIK_FUZZ_ROUNDS");
  // The fixed seed lets a failing round turn up again when the same build is run once more.
  std::mt19937 random(16);
  // The remainder needs a list that is not empty. It returns a reference to the entry, so nothing
  // is copied.
  const auto pick = [&](const auto& list) -> auto& {
    return list[random() % std::size(list)];
  };
  int accepted = 0, refused = 0;
  for (int round = rounds ? atoi(rounds) : 40; round > 0; --round) {
    try {
      Edited([&](ZXMLItem& root) {
        // The root goes in twenty times so that its attributes are hit often in spite of the many
        // items below it. Of the resource entries about one in thirty is taken, or they would
        // crowd out the rest.
        std::vector<ZXMLItem*> items(20, &root);
        for (ZXMLItemTreeIterator walk(root); ZXMLItem* item = walk.Next();)
          if (item->name != "resource" || random() % 30 == 0) items.push_back(item);
        for (int i = 0; i < 12; ++i) {
          ZXMLItem& item = *pick(items);
          // Half of the changes go to an attribute the item already has, which is more likely to
          // be read than a random key. The check for an empty list protects pick.
          const bool own = random() % 2 && !item.GetAttributes().empty();
          item.SetAttribute(own ? ZString(pick(item.GetAttributes()).name) : pick(keys), pick(values));
        }
        // Deletion comes last, because the list would otherwise hold a pointer to an item that is
        // gone. The root is spared.
        if (ZXMLItem* item = pick(items); item != &root && random() % 4 == 0) item->Delete();
      });
      accepted++;
    } catch (const ZException&) {
      refused++;
    }
    // A refused definition leaves the last accepted one in force, and that one is painted again.
    // Until one has been accepted there is no name and nothing to paint.
    if (!edited.GetStyleName().IsEmpty()) {
      for (int type = 0; type < NamesOf(ZControlType()).Count(); ++type) {
        Subject subject(ZControlType(type),
                        {1 + static_cast<int>(random() % 150), 1 + static_cast<int>(random() % 60)});
        subject.Style = &edited;
        subject.state = random() % 16;
        subject.SetCaption("Title");
        subject.SetCaptionType(ZCaptionType(random() % 4));
        // PrepareControl and ReleaseControl go together. The subject is destroyed at the end of
        // this turn, so it has to be released before that.
        edited.PrepareControl(subject);
        subject.PaintWith(edited);
        EXPECT_TRUE(std::isfinite(edited.GetTrackerValueAt(subject, 5)));
        edited.ReleaseControl(subject);
      }
    }
  }
  // If one of the counts stayed at 0, the changes would be too harsh or too mild to test both
  // outcomes.
  EXPECT_GT(accepted, 0);
  EXPECT_GT(refused, 0);
}

/// The names of the caption's visible buttons, from the left.
std::string ListButtons(ZControl& control) {
  // A copy of the children, so that sorting does not change their order in the control. It stays
  // empty when there is no visible caption.
  std::vector<ZControl*> buttons;
  for (ZControl* child : control.Children)
    if (child->Name == "CaptionPanel" && child->IsVisible()) buttons = child->Children;
  std::ranges::sort(buttons, {}, [](ZControl* button) { return button->Pos.x; });
  std::string names;
  // A space follows each name, the last one too, which is why the expected lists end in one.
  for (ZControl* button : buttons)
    if (button->IsVisible()) names += button->Name.ToUTF8() + " ";
  return names;
}

class Caption : public GuiTest {
 protected:
  Caption() {
    window.Help = "Some help";
    window.MinClientSize = {400, 200};
  }
  // Leads from a description to the control that the style made for it. The tests call it after
  // Show, when the caption has been laid out.
  ZControl& ButtonOf(const ZCaptionButton& description) { return *DefaultStyle().GetCaptionButtonControl(description); }
  ZWindow window;
};

TEST_F(Caption, ButtonsFollowTheControlAndAreMadeOnce) {
  auto& first = window.AddCaptionButton("first", "First");
  auto& second = window.AddCaptionButton("second", "Second");
  first.GapBefore = true;
  Show(window);
  window.TopLevel.ResizableX = window.TopLevel.ResizableY = true;
  window.UpdateLayout();
  EXPECT_EQ(ListButtons(window), "Button0 Button1 Help Minimize Maximize Close ");
  // The gap that belongs to "first" shows up on its right, between it and "second", and is 8
  // pixels wider than the next one.
  const auto gapAfter = [](ZControl& left, ZControl& right) { return right.Pos.x - left.Pos.x - left.Size.x; };
  EXPECT_EQ(gapAfter(ButtonOf(first), ButtonOf(second)), gapAfter(ButtonOf(second), Find(window, "Help")) + 8);

  const int width = ButtonOf(second).Size.x;
  second.Content = "A much longer text";
  // Hides the first button and takes away the horizontal resizing, which removes Maximize but
  // leaves Minimize. The second button is still called Button1, so the names do not move up.
  first.Visible = window.TopLevel.ResizableX = false;
  window.SetShowHelp(window.GetHelpFlags() & ~ZCaptionFlags::Help);
  window.UpdateLayout();
  EXPECT_EQ(ListButtons(window), "Button1 Minimize Close ");
  EXPECT_GT(ButtonOf(second).Size.x, width);

  // This destroys the description behind "second", so the reference must not be used from here on.
  window.CaptionButtons.pop_back();
  window.UpdateLayout();
  EXPECT_EQ(ListButtons(window), "Minimize Close ");
  Click(Find(window, "Close"));
  EXPECT_FALSE(window.TopLevel.IsShown());
}

TEST_F(Caption, SwitchStoresItsStateBeforeItReports) {
  bool bound = false;
  // One switch holds its own state, which starts as true, and the other works on the variable
  // through its pointer.
  auto& own = window.AddCaptionButton("own", "Own", true, true);
  auto& outside = window.AddCaptionButton("outside", "Outside", true, &bound);
  std::vector<bool> seen;
  for (ZCaptionButton* button : {&own, &outside}) {
    button->OnClick.AddHandler(&window, [&](auto& params) {
      EXPECT_EQ(params.sender, &window);
      seen.push_back(params.item->SwitchState.Get());
      // Updating the layout from within the handler checks that the button survives this while its
      // click is still being handled.
      window.UpdateLayout();
    });
  }
  Show(window);
  for (ZCaptionButton* button : {&own, &outside, &own}) Click(ButtonOf(*button));
  // The clicks turn "own" from true to false, "outside" from false to true, and "own" back to
  // true. Handlers that ran before the state was stored would see the opposite values.
  EXPECT_EQ(seen, (std::vector{false, true, true}));
  EXPECT_TRUE(bound);
}

TEST_F(Caption, EnableSwitchAndCollapsing) {
  auto& panel = window.Add<ZPanel>("panel");
  window.SetClientControl(&panel);
  auto& inside = panel.Add<ZButton>("inside", "Inside");
  panel.SetClientControl(&inside);
  panel.SetCaption("Dynamics");
  panel.Collapsable = true;
  // The switch starts as false, so what the panel contains is disabled until the first click.
  auto& enable = panel.AddCaptionButton<ZCaptionButtonEnable>(false, &panel);
  Show(window);
  EXPECT_FALSE(inside.IsEnabledInTree());
  Click(ButtonOf(enable));
  EXPECT_TRUE(inside.IsEnabledInTree());

  EXPECT_TRUE(Find(window, "Close").InvertedContent);  // only the window's bar is dark
  EXPECT_FALSE(ButtonOf(enable).InvertedContent);
  Click(Find(panel, "Collapse"));
  EXPECT_TRUE(panel.IsCollapsed());
  // The point lies in the caption, which stays visible while the panel is collapsed, so a double
  // click there opens it again.
  DoubleClick({panel, {30, 10}});
  EXPECT_FALSE(panel.IsCollapsed());
}

TEST_F(Caption, NarrowWindowWidensForItsTitleAndButtons) {
  // Without a least size, the title and the buttons alone decide how wide the window gets.
  window.MinClientSize = {};
  window.TopLevel.InitializeWindow(nullptr, "Band 4 advanced settings");
  auto& leftmost = window.AddCaptionButton("presets", "Presets");
  window.AddCaptionButton("copy", ZStdIcon::ClipboardCopy).GapBefore = true;
  Show(window);
  ZDrawer drawer = window.CreateDrawer();
  const ZContentData title{.text = window.GetCaption(), .font = ZStdFont::Large1, .border = ZPoint()};
  EXPECT_GE(ButtonOf(leftmost).Pos.x, title.ComputeSize(drawer).x);
  EXPECT_LE(ButtonOf(leftmost).Pos.x, title.ComputeSize(drawer).x + 70);  // room for buttons that were then left out
}

TEST_F(Caption, FollowsTheScaleBothWays) {
  auto& button = window.AddCaptionButton("b", "Settings");
  Show(window);
  const ZPoint size = ButtonOf(button).Size;
  // This SetScale takes nothing but the scale and is not the one that edits a definition. Heights
  // double exactly, while widths depend on the measured text and may be off by up to 8 pixels.
  SetScale(2);
  EXPECT_EQ(ButtonOf(button).Size.y, 2 * size.y);
  EXPECT_NEAR(ButtonOf(button).Size.x, 2 * size.x, 8);
  SetScale(1);
  // Back at scale 1 the size must match exactly, so no rounding is carried over from one change to
  // the next.
  EXPECT_EQ(ButtonOf(button).Size, size);
}

TEST_F(Caption, RightClickOnHelpWithAllModifiersSavesASnapshot) {
  Show(window);
  // A plain right click comes first, while the folder is still without a snapshot, to show that
  // the modifiers are needed.
  RightClick(Find(window, "Help"));
  EXPECT_FALSE(ZFile::PathExists(GetHome().GetPath("Tarnwell00.png")));
  RightClick(Find(window, "Help"), ZKeys::Modifiers);
  EXPECT_TRUE(ZFile::PathExists(GetHome().GetPath("Tarnwell00.png")));
  // The cursor override has to be back at -1 once the picture has been saved.
  EXPECT_EQ(WindowSystem().GetCursorOverride(), -1);
}

}  // namespace
