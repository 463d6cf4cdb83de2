/*
 * Draws a table of widgets, one row per sample and one column per state, by running real controls
 * in small windows and capturing them. DrawWidgetSheet first sets up a scaled style and a test
 * display, which the windows need, then has DrawCell build, lay out and capture a new window for
 * each cell. Enter brings the control into its state between layout and capture. The finished
 * bitmaps wait in a list with their positions, because the height of the sheet is known only after
 * the last row.
 */
#include "tools/sheet/widget_sheet.h"

#include "core/values/value_list.h"
#include "core/values/value_units.h"
#include "core/xml/xml_item.h"
#include "gui/base/style.h"
#include "gui/base/window.h"
#include "gui/base/windows.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/arrow_slider.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/color_button.h"
#include "gui/widgets/combo_edit.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/splitter.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tab_set.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/value_button.h"
#include "gui/widgets/vector_editor.h"
#include "gui/widgets/zoomer.h"
#include "tests/support/gui/test_display.h"

namespace {

// The order gives the columns and has to match StateNames. StateCount stays last, since it serves
// as the number of columns.
enum State { Normal, Hovered, Pressed, Focused, Disabled, StateCount };
constexpr const char* StateNames[] = {"Normal", "Under the pointer", "Pressed", "Focused", "Disabled"};
// Sizes at 100 %; they go through ScaleX before use.
constexpr int TitleWidth = 140, CellWidth = 240;

// The function is called once per state, so it must add a new control to the given layout each
// time. The returned reference is good only as long as that control's window lives.
struct Sample {
  const char* title;
  std::function<ZControl&(ZLayout&)> create;
};

std::unique_ptr<ZValue> Percents(double value) {
  return std::make_unique<ZValuePercents>(value);
}

std::unique_ptr<ZValue> Channels() {
  // Static, so the names outlive the call and a value may go on referring to them.
  static constexpr const char* names[] = {"Left", "Both", "Right"};
  return std::make_unique<ZValueList>(2, ZEnumNames(names));
}

/// A sample that is complete as constructed.
template <class Control, class... Arguments>
auto Plain(Arguments... arguments) {
  // The arguments are captured by copy because the function runs long after this call, and several
  // times. They must therefore be copyable; a unique_ptr is not, which is why the interval tracker
  // has a lambda of its own.
  return [=](ZLayout& place) -> ZControl& { return place.Add<Control>("", arguments...); };
}

/// A sample that `setUp` completes.
template <class Control, class... Arguments>
auto SetUp(void (*setUp)(Control&), Arguments... arguments) {
  return [=](ZLayout& place) -> ZControl& {
    auto& control = place.Add<Control>("", arguments...);
    // Runs when the control is already in its layout. As a plain function pointer, setUp accepts
    // only lambdas without captures.
    setUp(control);
    return control;
  };
}

void AddTabs(ZTabSet& tabs, std::initializer_list<const char*> titles) {
  for (const char* title : titles) tabs.AddTab(title);
  // Touches tab 1 unconditionally, so the list of titles must be long enough for that index to
  // exist.
  tabs.GetTab(1).Check = true;
}

void FillList(ZStringListBox& list) {
  list.ItemChecks = true;
  list.MinVisibleRows = 3;
  for (const char* text : {"Frequency", "Gain", "Dynamics", "Attack", "Release"}) list.Emplace(text);
  // Must follow the loop, since item 0 does not exist before.
  list.SetItemCheck(0, ZCheckBoxState::On, false);
}

void FillSplitter(ZSplitter& splitter) {
  splitter.SetGrid(2, 1);
  // The grid has to be set first, so that both columns exist. Each panel is a child of the
  // splitter and is then assigned to its cell.
  for (int column : {0, 1}) splitter.SetCellControl(column, 0, &splitter.Add<ZPanel>(""));
  splitter.MinClientSize.y = 24;
}

std::vector<Sample> GetSamples() {
  constexpr auto Horizontal = ZOrientation::Horizontal;
  return {
      {"Button", Plain<ZButton>("Settings")},
      {"Default button", SetUp<ZButton>([](auto& c) { c.SetDefault(); }, ZStdButton::Ok)},
      {"Switched button", SetUp<ZButton>([](auto& c) { c.SetSwitched(true); }, "Bypass")},
      {"Flat button", SetUp<ZButton>([](auto& c) { c.SetButtonLook(false); }, "Analyzer")},
      {"Button with info", Plain<ZButtonWithInfo>("Help", "Opens the manual.", ZStdIcon::Help)},
      {"Colour button", Plain<ZColorButton>(ZColor(70, 130, 220))},
      {"Check box", Plain<ZCheckBox>("Invert")},
      {"Checked", Plain<ZCheckBox>("Invert", true)},
      {"Grayed", Plain<ZCheckBox>("Invert", ZCheckBoxState::Grayed)},
      {"Radio button", SetUp<ZCheckBox>([](auto& c) { ZCheckBoxGroup().Add(c); }, "Hue", true)},
      {"Check box with info", Plain<ZCheckBoxWithInfo>("Tablet mode", "For pen input.")},
      {"Tracker", SetUp<ZTracker>([](auto& c) { c.SetValue(Percents(0.4)); })},
      {"Interval tracker", [](ZLayout& p) -> ZControl& { return p.Add<ZTracker>("", Percents(0.2), Percents(1)); }},
      {"Knob", SetUp<ZKnob>([](auto& c) {
         c.SetValue(Percents(0.7));
         c.SetLabel("Dry/wet");
       })},
      {"Rotator", SetUp<ZRotator>([](auto& c) { c.SetValue(Percents(0.25)); })},
      {"Value button", SetUp<ZValueButton>([](auto& c) { c.SetValue(Percents(0.6)); })},
      {"Arrow slider", SetUp<ZArrowSlider>([](auto& c) { c.SetValue(Percents(0.3)); })},
      {"Switcher", SetUp<ZSwitcher>([](auto& c) { c.SetValue(Channels()); })},
      {"Selector", SetUp<ZSelector>([](auto& c) { c.SetValue(Channels()); })},
      {"Progress bar", SetUp<ZProgressBar>([](auto& c) { c.SetPosition(42); })},
      {"Tab set", SetUp<ZTabSet>([](auto& c) {
         AddTabs(c, {"LFO", "Pitch", "Follower", "Random"});
       })},
      {"Fitted tab set", SetUp<ZTabSet>(
                             [](auto& c) {
                               AddTabs(c, {"Main", "Meters", "Grid"});
                             },
                             true)},
      {"Scroll bar", Plain<ZScrollBar>(Horizontal, 0, 99, 30, 40)},
      {"Zoomer", SetUp<ZZoomer>([](auto& c) { c.SetZoomRatio(0.5); }, Horizontal, 0, 1, ZZoomerButtons::All, 0.01)},
      {"Edit", Plain<ZEdit>("Warm vocals")},
      {"Combo edit", SetUp<ZComboEdit>([](auto& c) { c.SetText("48000"); })},
      {"List box", SetUp<ZStringListBox>(FillList)},
      {"Splitter", SetUp<ZSplitter>(FillSplitter)},
      {"Vector editor", Plain<ZVector2DEditor>(ZVector2DEditor::Vector{0.6, -0.8})},
  };
}

/// Puts the control into the state as input in its middle would.
void Enter(State state, ZControl& sample) {
  if (state == Normal) return;
  // Disables the sample as a whole, whereas the states below act on the child that the pointer
  // would hit.
  if (state == Disabled) return sample.SetEnabled(false);
  // Needs the final layout. A control at (10, 4) with a size of 100 x 20 gets its input at (60,
  // 14).
  const ZPoint middle = sample.AbsPos + ZPoint{sample.Size.x / 2, sample.Size.y / 2};
  ZControl& control = *sample.FindDeepestChildAt(middle);
  // Pressed builds on the other states: it takes the focus here, then the hover and the move, and
  // finally the button. Hovered alone leaves the focus where it is.
  if (state != Hovered) control.SetFocus();
  if (state == Focused) return sample.TopLevel.SetWorksByKeyboard(true);  // else the focus stays unseen
  // The events go straight to the control, so the flags that belong to them are set by hand, each
  // before its event.
  control.Hovered = true;
  control.ProcessInput({.Type = ZSystemEvent::MouseMove, .X = middle.x, .Y = middle.y});
  if (state != Pressed) return;
  control.LeftPressed = true;
  // No release follows, so the control is still held down when the window is captured.
  control.ProcessInput({.Type = ZSystemEvent::LeftDown, .X = middle.x, .Y = middle.y});
}

/// Each cell is a window of its own, because a window has only one focus.
struct Cell : ZWindow {
  void PaintBackground(ZDrawer& drawer) override {
    drawer.FillRectangle(VisibleRect, ZColor(0xF3, 0xF4, 0xF6), ZColorOp::Copy);
  }
};

ZBitmap DrawCell(const Sample& sample, State state, ZPoint leastSize) {
  Cell window;
  window.SetControlType(ZControlType::Panel);
  window.TopLevel.AutoSaveState = window.TopLevel.MoveToScreenCenter = false;
  window.TopLevel.KeepWindowSize = true;
  window.Size = leastSize;
  ZControl& control = sample.create(window.AddLayout<ZLayoutTop>());
  // Enter looks up the control by position, so the layout has to be done before it, and the
  // capture comes last to show the result.
  window.TopLevel.PrepareForDisplay();
  Enter(state, control);
  return window.CaptureImage();
}

}  // namespace

ZBitmap DrawWidgetSheet(double scale) {
  // Declared first, so it outlives everything else in this function.
  const ZEventThreadHere guiThread;
  std::unique_ptr<ZStyle> style = CreateDefaultStyle();
  ZXMLItem configuration;
  configuration.SetAttribute("ResizeX", scale);
  configuration.SetAttribute("ResizeY", scale);
  // The scale has to be in the style before the style is handed over. After the move `style` is
  // empty, and `loaded` refers to the one in use.
  style->ReadConfiguration(configuration);
  ZStyle& loaded = *ZWindows::Create(std::move(style), std::make_unique<TestDisplay>())->DefaultStyle;

  const int titleWidth = loaded.ScaleX(TitleWidth), cellWidth = loaded.ScaleX(CellWidth);
  std::vector<std::pair<ZPoint, ZBitmap>> cells;
  int y = 0;
  // Draws one row at the current y and moves y below it. The sample is asked for per state, so
  // that the heading can show a different text in each column.
  const auto addRow = [&](const char* title, const std::function<Sample(State)>& sampleFor) {
    int height = 0;
    for (int state = 0; state < StateCount; ++state) {
      ZBitmap cell = DrawCell(sampleFor(State(state)), State(state), {cellWidth, loaded.ScaleY(28)});
      height = std::max(height, cell.GetSize().y);
      cells.emplace_back(ZPoint{titleWidth + state * cellWidth, y}, std::move(cell));
    }
    // The title comes after the cells because it takes the height of the tallest: with cells of 28
    // and 40 it asks for 40, and y moves on by 40.
    cells.emplace_back(ZPoint{0, y}, DrawCell({title, Plain<ZStatic>(title)}, Normal, {titleWidth, height}));
    y += height;
  };
  // The headings pass through the same states as the samples, so "Disabled" is itself drawn
  // disabled.
  addRow("", [](State state) { return Sample{"", Plain<ZStatic>(StateNames[state])}; });
  for (const Sample& sample : GetSamples()) addRow(sample.title, [&](State) { return sample; });

  // At 100 % the width is 140 + 5 * 240 = 1340.
  ZBitmap sheet(titleWidth + StateCount * cellWidth, y);
  // White remains visible below cells that are shorter than their row.
  sheet.Fill(ZColor(255, 255, 255));
  ZDrawer drawer(sheet);
  for (const auto& [at, cell] : cells) drawer.BitBlt(cell.GetBounds().Moved(at.x, at.y), cell, {}, 255, ZColorOp::Copy);
  return sheet;
}
