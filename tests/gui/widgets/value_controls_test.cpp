/*
 * Drives knobs, sliders, trackers, buttons and switchers by simulated mouse, wheel and keyboard
 * input and checks the values behind them. Many of the controls share the fixture's value, top or
 * level, so a gesture on a control can be read there, and TakeNotified gives the notifications
 * since it was last asked. Text entries and menus are windows of their own, reached through
 * GetActiveWindow. Gestures need Show first, because their places depend on the layout.
 */
#include "gui/widgets/value_controls.h"

#include "core/values/relative_edit.h"
#include "core/values/value_list.h"
#include "core/values/value_units.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/menu.h"
#include "gui/dialogs/text_entry.h"
#include "gui/widgets/arrow_slider.h"
#include "gui/widgets/button.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/value_button.h"
#include "gui/widgets/value_menu.h"
#include "tests/gui/widgets/widget_test.h"

namespace {

constexpr const char* Levels[] = {"Low", "Mid", "High"};

/// The values outlive the window and its controls.
struct Values {
  ZValueNumber<double> value{500, 0, 1000}, top{800, 0, 1000};  // a fine step is 1
  ZValueList level{0, ZEnumNames(Levels)};
  ZStringList shapeNames;
};

// Values has to stay the first base: bases are destroyed in reverse order, so the controls in the
// inherited window go before the values they refer to.
class ValueControls : protected Values, public WidgetTest {
 protected:
  /// The place of a value on a tracker's bar.
  static Spot At(ZTracker& tracker, double number) {
    // Searches from the left for the first pixel whose normalized value reaches the number, so 250
    // is sought as 0.25. The pixel rarely hits the number exactly, hence the tolerances in the
    // tests. The number must lie within 0 to 1000, as reaching it is the only way out of the loop.
    int x = 0;
    while (tracker.GetStyle().GetTrackerValueAt(tracker, x) < number / 1000) ++x;
    return {tracker, {x, 5}};
  }
  /// A place on the control that is not on its value text.
  static Spot Grip(ZControl& control) { return {control, {8, control.Size.y / 2}}; }
  static ZEditTextDialog* TextEntry() { return dynamic_cast<ZEditTextDialog*>(GetActiveWindow()); }
  void Confirm(const ZString& text) {
    // A failed assertion leaves only this function, and the calling test goes on.
    ASSERT_TRUE(TextEntry());
    TextEntry()->GetEdit().SetText(text);
    Key(ZKeyCode::Enter);
  }
};

TEST_F(ValueControls, GesturesMoveByTheirRates) {
  // Expected changes of a value in 0 to 1000. A plain drag moves it by 4 a pixel, so 10 pixels
  // give 40, and a fine one by 1 a pixel, which gives 10. The arrow slider counts the 5 pixels to
  // the right instead, hence 20 and 5. NAN marks the tracker, whose plain drag follows the pointer
  // and has no rate.
  const struct {
    ZControlValue& control;
    double drag, fineDrag, middleDrag, wheel;  // for 10 pixels up, and for one notch
  } cases[] = {
      {Add<ZKnob>(value), 40, 10, 10, 1},
      {Add<ZRotator>(value), 40, 10, 10, 1},
      {Add<ZValueButton>(value), 40, 10, 10, 1},
      {Add<ZArrowSlider>(value), 20, 5, 5, 1},  // horizontal: the drags also go 5 pixels to the right
      {Add<ZTracker>(value), NAN, 10, 10, 4},
  };
  Show();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.control.Name.ToUTF8());
    // Starts each gesture from 300 and returns how far it moved the value, and checks that a
    // notification came exactly if the value changed. As 300 is not the default of 500, a reset
    // shows up as 200.
    const auto change = [&](const std::function<void()>& gesture) {
      value.Set(300);
      gesture();
      EXPECT_EQ(TakeNotified() > 0, value.Get() != 300);
      return value.Get() - 300;
    };
    const Spot grip = Grip(c.control);
    const auto drag = [&](uint8_t keys) { return change([&] { Drag(grip, {5, -10}, keys, 5); }); };
    // The right click comes while the left button is still down. If it reset the value to 500
    // before the move, the change would be 240 and not 40.
    const auto dragWithBothButtons = [&] {
      Press(grip);
      RightClick(grip);
      MoveBy({5, -10});
      Release();
    };
    if (!std::isnan(c.drag)) {
      EXPECT_NEAR(drag(0), c.drag, 1e-9);
      EXPECT_NEAR(change(dragWithBothButtons), c.drag, 1e-9) << "a tense hand resets nothing";
    }
    EXPECT_NEAR(drag(ZKeys::Ctrl), c.fineDrag, 1e-9);
    EXPECT_NEAR(drag(ZKeys::MiddleButton), c.middleDrag, 1e-9);
    EXPECT_NEAR(change([&] { Wheel(grip, -1); }), -c.wheel, 1e-9);
    EXPECT_EQ(change([&] { RightClick(grip); }), 200);
    window.TopLevel.SetWorksByKeyboard(true);
    // Home and End go to the ends of the range, so from 300 they change the value by -300 and 700.
    // The copy key = key is there because a structured binding cannot be captured like a variable
    // before C++20.
    for (auto [key, expected] : std::initializer_list<std::pair<uint32_t, double>>{{ZKeyCode::Up, 1},
                                                                                   {ZKeyCode::Right, 1},
                                                                                   {ZKeyCode::Down, -1},
                                                                                   {ZKeyCode::Left, -1},
                                                                                   {ZKeyCode::Home, -300},
                                                                                   {ZKeyCode::End, 700}})
      EXPECT_NEAR(change([&, key = key] { Key(key); }), expected, 1e-9) << key;
    EXPECT_EQ(c.control.GetContent()->GetText(), value.GetDisplayText());
  }
}

TEST_F(ValueControls, DragCountsEachPixelOnceWithAndWithoutHoldingThePointer) {
  auto& knob = Add<ZKnob>(value);
  Show();
  for (bool tablet : {false, true}) {
    TabletMode = tablet;
    value.Set(500);
    Press(Grip(knob));
    const ZPoint start = knob.GetCursorPosition();
    // Ten moves of 5 pixels at 4 a pixel make 200, so 500 becomes 700. A pixel lost or counted
    // twice when the pointer is put back would show here.
    for (int i = 0; i < 10; ++i) MoveBy({0, -5});  // far beyond the window's edge
    EXPECT_EQ(knob.GetCursorPosition() == start, !tablet);
    Release();
    EXPECT_NEAR(value.Get(), 700, 1e-9) << tablet;
  }
}

TEST_F(ValueControls, EscapeRestoresTheValueAndTheDragGoesOn) {
  auto& knob = Add<ZKnob>(value);
  Show();
  Press(Grip(knob));
  MoveBy({0, -10});
  Key(ZKeyCode::Escape);
  EXPECT_NEAR(value.Get(), 500, 1e-9);
  EXPECT_TRUE(window.TopLevel.IsShown());
  MoveBy({1, 2});
  EXPECT_NEAR(value.Get(), 500, 1e-9) << "the hand trembles until the button is up";
  // The 2 pixels held back as trembling are not lost: with these 8 they make 10 pixels down from
  // where Escape was pressed, so 500 drops by 40 to 460.
  MoveBy({0, 8});
  EXPECT_NEAR(value.Get(), 460, 1e-9);
  Release();

  auto& tracker = Add<ZTracker>(value);
  Show();
  Press(At(tracker, 250));
  Key(ZKeyCode::Escape);
  MoveBy({-1, 1});
  EXPECT_NEAR(value.Get(), 460, 1e-9);
  MoveTo(At(tracker, 700));
  EXPECT_NEAR(value.Get(), 700, 10);
}

TEST_F(ValueControls, InterruptedDragKeepsItsValueAndEnds) {
  auto& tracker = Add<ZTracker>(value);
  const std::function<void()> interruptions[] = {
      [&] { window.OnMouseLeave(); },
      [&] { tracker.SetEnabled(false); },
      [&] { window.TopLevel.HideWindow(); },
  };
  Show();
  for (const auto& interrupt : interruptions) {
    Press(At(tracker, 250));
    const double reached = value.Get();
    interrupt();
    // Enabling and showing again makes sure that the move below could reach the tracker. The value
    // then stays only if the interruption has really ended the drag.
    tracker.SetEnabled(true);
    Show();
    MoveTo(At(tracker, 900));
    Release();
    EXPECT_EQ(value.Get(), reached);
  }
}

TEST_F(ValueControls, TrackerFollowsThePointerBeyondItsEnds) {
  auto& tracker = Add<ZTracker>(value);
  Show();
  Press(At(tracker, 250));
  EXPECT_NEAR(value.Get(), 250, 5);
  MoveBy({1000, 50});
  EXPECT_EQ(value.Get(), 1000);
  MoveBy({-2000, 0});
  EXPECT_EQ(value.Get(), 0);
  // Comparisons with NaN are false, so limiting to a range by comparing may let it through. The
  // value has to stay at 0.
  tracker.SetNormalizedValue(NAN);
  EXPECT_EQ(value.Get(), 0);
}

TEST_F(ValueControls, IntervalLimitDraggedPastTheOtherTakesItsPlace) {
  value.Set(200);
  auto& tracker = Add<ZTracker>(value, top);
  Show();
  // The press at 300 takes the lower limit, which is 200. Dragged past 800, that limit stays at
  // 800 and the pointer carries the top one on to 950. Escape must then restore both, as the one
  // drag has changed both.
  Press(At(tracker, 300));
  for (int number : {850, 900, 950}) MoveTo(At(tracker, number));
  EXPECT_NEAR(value.Get(), 800, 1e-6);
  EXPECT_NEAR(top.Get(), 950, 5);
  EXPECT_EQ(tracker.GetContent()->GetText(), value.GetDisplayText() + " .. " + top.GetDisplayText());
  Key(ZKeyCode::Escape);
  Release();
  EXPECT_NEAR(value.Get(), 200, 1e-6);
  EXPECT_NEAR(top.Get(), 800, 1e-6);
}

TEST_F(ValueControls, RightButtonAndAltEditTheTopLimit) {
  auto& tracker = Add<ZTracker>(value, top);
  Show();
  // 600 is nearer to the lower limit at 500 than to the top one at 800, so it is the button that
  // selects the top limit here.
  Press(At(tracker, 600), ZKeys::RightButton);
  EXPECT_NEAR(top.Get(), 600, 5);
  Key(ZKeyCode::Backspace);
  Release(ZKeys::RightButton);
  EXPECT_NEAR(top.Get(), 800, 1e-6);
  window.TopLevel.SetWorksByKeyboard(true);
  Key(ZKeyCode::End, ZKeys::Alt);
  EXPECT_EQ(top.Get(), 1000);
  Press(At(tracker, 600), ZKeys::Shift | ZKeys::RightButton);
  Release(ZKeys::RightButton);
  Confirm("750");
  EXPECT_EQ(top.Get(), 750);
  EXPECT_EQ(value.Get(), 500);
}

TEST_F(ValueControls, EachGestureOpensTheTextEntryWithoutMovingTheValue) {
  auto& tracker = Add<ZTracker>(value);
  auto& knob = Add<ZKnob>(value);
  auto& button = Add<ZValueButton>(value);
  auto& rotator = Add<ZRotator>(value);
  Show();
  const std::function<void()> gestures[] = {
      [&] {
        Click({tracker, {tracker.Size.x - 10, 5}});
      },
      [&] { Click(knob); },
      [&] { DoubleClick(knob); },  // its second press closes the entry that the first click has opened
      [&] { DoubleClick(button); },
      [&] { Click(rotator, ZKeys::Shift); },
      [&] {
        Press(rotator, ZKeys::Shift);
        Release();
      },
  };
  for (const auto& gesture : gestures) {
    value.Set(500);
    gesture();
    EXPECT_EQ(value.Get(), 500);
    Confirm("123");
    EXPECT_EQ(value.Get(), 123);
    EXPECT_EQ(TakeNotified(), 1);
    // Lets time pass so that the next click is not taken as the second half of a double click.
    Advance(1000);
  }
  Press(rotator, ZKeys::Shift);
  MoveTo(tracker);
  Release();
  EXPECT_FALSE(TextEntry()) << "a press is given up outside";
  rotator.TextEntryEnabled = false;
  Click(rotator, ZKeys::Shift);
  EXPECT_FALSE(TextEntry());
}

TEST_F(ValueControls, AnUnsteadyDoubleClickLeavesTheValueAsItIs) {
  auto& button = Add<ZValueButton>(value);
  Show();
  Press(button);
  MoveBy({1, -2});
  Release();
  EXPECT_NE(value.Get(), 500);
  // The move of 2 pixels has already changed the value. This press turns the whole into a double
  // click, which must put back 500 before the entry opens.
  PressAgain();
  EXPECT_TRUE(TextEntry());
  EXPECT_NEAR(value.Get(), 500, 1e-9);
  Key(ZKeyCode::Escape);

  Drag(button, {0, -20});
  const double dragged = value.Get();
  PressAgain(true);
  EXPECT_EQ(value.Get(), dragged) << "the first click has closed another text entry";
}

TEST_F(ValueControls, ADoubleClickTakesWhatAModulatorMovesForNoDrag) {
  // Reads as its set value while a relative edit is running and as the modulated one otherwise.
  // Between press and release the reading goes from 600 to 700 with the pointer at rest, and the
  // second press must not take this for a drag and write a modulated reading into set.
  struct Modulated {
    explicit Modulated(double set) : set(set) {}
    operator double() const { return ZRelativeEdit::IsRunning() ? set : moved; }
    double set, moved = 600;
  } modulated(500);
  auto& button = Add<ZValueButton>(std::make_unique<ZValueNumber<double>>(&modulated, 0, 1000));
  Show();
  Press(button);
  modulated.moved = 700;
  Release();
  PressAgain();
  EXPECT_EQ(modulated.set, 500);
}

TEST_F(ValueControls, TypedTextStaysInRangeAndNoneOrTheOldOneChangesNothing) {
  auto& knob = Add<ZKnob>(std::make_unique<ZValueFrequency>(1234.56789));
  const auto& frequency = static_cast<ZValueFrequency&>(*knob.GetValue());
  Show();
  // The order matters: the empty and blank texts expect the value of the case before them, and the
  // last two move it to the ends of its range. The comparison is exact, so a value read back from
  // a rounded display text would fail.
  const std::pair<ZString, double> cases[] = {
      {frequency.GetDisplayText(), 1234.56789}, {"", 1234.56789}, {"  ", 1234.56789}, {"1e9", 20000}, {"-5", 20}};
  for (const auto& [text, hertz] : cases) {
    knob.EditValueAsText();
    Confirm(text);
    EXPECT_EQ(frequency.Get(), hertz) << text.ToUTF8();
  }
  knob.EditValueAsText();
  Type("77");
  Key(ZKeyCode::Escape);
  EXPECT_EQ(frequency.Get(), 20);

  knob.EditValueAsText();
  // The entry is still open and must close with its knob. The reference frequency is not used from
  // here on, as its value was handed to the knob.
  delete &knob;
  Settle();
  EXPECT_FALSE(TextEntry());
}

TEST_F(ValueControls, EntryTakesUnitsAndWordsButShowsOnlyTheNumberPad) {
  auto& frequency = Add<ZKnob>(std::make_unique<ZValueFrequency>(440.0));
  auto& pan = Add<ZKnob>(std::make_unique<ZValuePan>(0.5));
  Show();
  const std::tuple<ZKnob&, ZString, ZString> cases[] = {{frequency, "1k", "1000 Hz"},
                                                        {frequency, "12.5 kHz", "12.5 kHz"},
                                                        {pan, "30% left", "30% left"},
                                                        {pan, "center", "center"}};
  for (const auto& [knob, typed, shown] : cases) {
    knob.EditValueAsText();
    Settle();
    EXPECT_FALSE(TextEntry()->FindControl("Letters"));
    Type(typed);
    Key(ZKeyCode::Enter);
    EXPECT_EQ(knob.GetContent()->GetText(), shown);
  }
}

TEST_F(ValueControls, AClickElsewhereKeepsWhatWasTypedAndWorksWhatItHits) {
  auto &knob = Add<ZKnob>(value), &next = Add<ZKnob>(top);
  ZWindow otherEditor;
  auto& far = otherEditor.AddLayout<ZLayoutTop>().Add<ZKnob>("far", top);
  TestGui::Show(otherEditor);
  Show();
  for (ZKnob* const hit : {&next, &far}) {
    // A number is kept when the press elsewhere closes the entry, but "m" is none and leaves 500.
    // The same press must also start the drag on the control it hits, which takes top from 300 to
    // 340.
    for (const auto& [typed, kept] : {std::pair{"123", 123}, {"m", 500}}) {
      SCOPED_TRACE(typed + hit->Name.ToUTF8());
      value.Set(500);
      top.Set(300);
      knob.EditValueAsText();
      Settle();
      Type(typed);
      Drag(Grip(*hit), {0, -10});
      EXPECT_FALSE(TextEntry());
      EXPECT_EQ(value.Get(), kept) << "a stray letter was meant for the host";
      EXPECT_NEAR(top.Get(), 340, 1e-9);
    }
  }
}

TEST_F(ValueControls, OnScreenEnterConfirmsTheEntry) {
  auto& knob = Add<ZKnob>(value);
  Show();
  Click(knob);
  for (const char* key : {"7", "2", "Enter"}) Click(Find(Find(*TextEntry(), "Keyboard"), key));
  EXPECT_FALSE(TextEntry());
  EXPECT_EQ(value.Get(), 72);
}

TEST_F(ValueControls, ItemMenuHasTheColumnsThatTheValueAsksFor) {
  struct InColumns : ZValueNumber<int> {
    using ZValueNumber::ZValueNumber;
    int GetMenuColumns() const override { return 3; }
  };
  auto& switcher = Add<ZSwitcher>(std::make_unique<InColumns>(1, 1, 9));
  Show();
  Click(Grip(switcher));
  EXPECT_EQ(dynamic_cast<ZMenu&>(*GetActiveWindow()).GetColumnCount(), 3);
}

TEST_F(ValueControls, SwitcherStepsWithoutWrapping) {
  auto& switcher = Add<ZSwitcher>(level);
  Show();
  // The third click finds the last item already chosen. It changes nothing and notifies nobody, so
  // only two notifications are counted below.
  for (int expected : {1, 2, 2}) {
    Click(Find(switcher, "Up"));
    EXPECT_EQ(level.Get(), expected);
  }
  EXPECT_EQ(TakeNotified(), 2);
  EXPECT_LT(Find(switcher, "Down").Pos.x, Find(switcher, "Up").Pos.x);
  Wheel(Grip(switcher), -1);
  EXPECT_TRUE(switcher.HasFocus()) << "the clicks on its arrow brought it";
  Key(ZKeyCode::Down);
  EXPECT_EQ(level.Get(), 0);
  switcher.StepBy(-1);
  EXPECT_EQ(level.Get(), 2) << "only StepBy wraps";
}

TEST_F(ValueControls, ClickOpensTheItemMenu) {
  ZControlValue* controls[] = {&Add<ZSwitcher>(level), &Add<ZValueButton>(level)};
  Show();
  for (ZControlValue* control : controls) {
    level.Set(1);
    // Escape comes first because it must leave the level at 1, which the second round expects as
    // the current item. Enter then takes item 2 and notifies once, as true compares equal to 1.
    for (uint32_t key : {ZKeyCode::Escape, ZKeyCode::Enter}) {
      Click(Grip(*control));
      auto* menu = dynamic_cast<ZMenu*>(GetActiveWindow());
      ASSERT_TRUE(menu);
      EXPECT_EQ(menu->GetCurrentIndex(), 1);
      menu->SetSelected(2, false);
      Key(key);
      EXPECT_EQ(TakeNotified(), key == ZKeyCode::Enter);
      Advance(1000);
    }
    EXPECT_EQ(control->GetContent()->GetText(), "High");
    Press(Grip(*control));
    MoveBy({0, 100});
    Release();
    EXPECT_EQ(GetActiveWindow(), &window) << "a press is given up outside";
  }
}

TEST_F(ValueControls, EnterAfterAChoiceByMouseWorksTheDefaultButton) {
  auto& switcher = Add<ZSwitcher>(level);
  auto& go = Add<ZButton>(ZString("Go"));
  go.SetDefault();
  int clicks = 0;
  go.OnClicked.AddHandler(&window, [&](auto&) { clicks++; });
  Show();
  Click(Grip(switcher));
  GetActiveWindow()->TopLevel.Close(0);
  Advance(1000);
  EXPECT_TRUE(switcher.HasFocus());
  // The switcher has the focus, but the window is not being worked by keyboard yet, so Enter goes
  // to the default button. After SetWorksByKeyboard the same key opens the switcher's menu.
  Key(ZKeyCode::Enter);
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(GetActiveWindow(), &window);

  window.TopLevel.SetWorksByKeyboard(true);
  Key(ZKeyCode::Enter);
  EXPECT_TRUE(dynamic_cast<ZMenu*>(GetActiveWindow()));
}

TEST_F(ValueControls, ManyGroupedItemsAreOfferedAsRowsOfButtons) {
  for (const char* shape : {"Sine ", "Saw ", "Square "})
    for (int i = 1; i <= 8; ++i) shapeNames.Add(shape + ZString::FromInteger(i));
  auto& switcher = Add<ZSwitcher>(std::make_unique<ZValueList>(0, shapeNames));
  Show();
  InModal([&](ZControl& menu) {
    EXPECT_EQ(menu.Layouts.size(), 3u);
    // The buttons are named by item index, counted from 0 across the rows: 0 to 7 are Sine, so 10
    // is the third of Saw.
    Click(Find(menu, "10"));
  });
  Click(Grip(switcher));
  EXPECT_EQ(switcher.GetContent()->GetText(), "Saw 3");
}

// An empty result means that the items are not grouped, as with a single run, no words or five
// runs of four. Otherwise it lists the first index of each row. In the fourth case the a's fill 0
// to 4, the single x, y and z share the row at 5, the b's run from 8 to 18 and q starts at 19.
TEST(ValueMenu, RowsFollowRunsOfEqualFirstWords) {
  // One character an item: letters are first words, in either case; digits have none.
  const std::pair<const char*, std::vector<int>> cases[] = {
      {"aaaaaaaaaaaaaaaaaaa", {}},         {"111111111111111111111", {}},
      {"aaaabbbbccccddddeeee", {}},        {"aAaAaxyzbbbbbbbbbbbq", {0, 5, 8, 19}},
      {"xyzaaaaaaaaaaaaaaaaa", {0, 1, 3}},
  };
  for (const auto& [words, rowStarts] : cases) {
    std::vector<ZString> texts;
    for (const char* c = words; *c; ++c) texts.push_back(ZString::FromChar(*c) + " " + ZString::FromInteger(c - words));
    EXPECT_EQ(GroupValueMenuRows(texts), rowStarts) << words;
  }
}

TEST_F(ValueControls, StateHoldsBothLimitsAndLoadingCallsBackAtOnce) {
  auto& tracker = Add<ZTracker>(value, top);
  int callbacks = 0;
  tracker.NotifyCallback.AddHandler(&window, [&](auto&) { ++callbacks; });
  ZXMLItem state;
  value.Set(100);
  top.Set(150);
  EXPECT_TRUE(tracker.SaveState(state));
  tracker.SetDefaultValue();
  EXPECT_EQ(TakeNotified(), 1);
  tracker.LoadState(state);
  // Read straight after LoadState, with no events run in between. One call in total also means
  // that SetDefaultValue had not called back by then.
  EXPECT_EQ(callbacks, 1);
  EXPECT_EQ(value.Get(), 100);
  EXPECT_EQ(top.Get(), 150);
  EXPECT_EQ(TakeNotified(), 0);
}

TEST_F(ValueControls, NumberIsDraggedOrClicked) {
  auto& tracker = Add<ZTracker>(value);
  Show();
  const Spot number{tracker, {tracker.GetSize().x - 10, tracker.GetSize().y / 2}};
  // On the number the tracker is dragged by a rate, like a knob, while on its bar the value would
  // jump to the pointer.
  Drag(number, {0, -10}, 0, 10);
  EXPECT_EQ(TextEntry(), nullptr);
  EXPECT_NEAR(value.Get(), 500 + 4 * 10, 1e-9);
  Drag(number, {-10, 0}, 0, 10);
  EXPECT_NEAR(value.Get(), 500, 1e-9) << "sideways, as its line goes";
  Drag(number, {1, -3});
  EXPECT_TRUE(TextEntry()) << "an unsteady click";
  Confirm("100");
  EXPECT_EQ(value.Get(), 100);
  RightClick(number);
  EXPECT_EQ(value.Get(), 500) << "a right click resets, wherever it is";
}

TEST_F(ValueControls, TrackerHasRoomForEachNameOfItsValue) {
  // One long name wanders through all 17 places. The set ends with a single width only if the long
  // name counts wherever it stands; measuring just some of the names would give a second one.
  std::set<int> widths;
  for (int place = 0; place < 17; place++) {
    const char* names[17];
    std::ranges::fill(names, "On");
    names[place] = "High-pass (resonant)";
    auto& tracker = Add<ZTracker>(std::make_unique<ZValueList>(0, ZEnumNames(names)));
    Show();
    widths.insert(tracker.GetValueTextWidth());
    window.DeleteChildren();
  }
  EXPECT_EQ(widths.size(), 1u);
}

TEST_F(ValueControls, WithoutAValueInputIsIgnoredUntilADefinitionBringsOne) {
  auto& tracker = Add<ZTracker>();
  Show();
  Drag(Grip(tracker), {30, 0});
  RightClick(Grip(tracker));
  Click(Grip(tracker), ZKeys::Shift);
  EXPECT_EQ(TakeNotified(), 0);

  ZXMLItem definition;
  definition.AddSubItem(Item({{"type", "int"}, {"value", "7"}})).name = "Value";
  tracker.LoadFromXml(definition);
  EXPECT_EQ(tracker.GetContent()->GetText(), "7");
}

TEST_F(ValueControls, CreatedKnobTakesAWholeRowOfTheGrid) {
  const auto* knob = CreateValueControl(window, ZValueControlKind::Knob, "Mix", "knob", value);
  const auto* tracker = CreateTrackerOrValueButton(window, ZValueControlKind::Knob, "Depth", "tracker", value);
  EXPECT_FALSE(CreateValueControl(window, ZValueControlKind(3), "None", "none", value));
  Show();
  ASSERT_TRUE(dynamic_cast<const ZTracker*>(tracker));
  EXPECT_GE(tracker->Pos.y, knob->Pos.y + knob->Size.y);
  // The tracker's label starts where the knob does and the right edges agree, so the knob spans
  // both the label column and the control column.
  EXPECT_EQ(tracker->LinkedControl->Pos.x, knob->Pos.x);
  EXPECT_EQ(tracker->GetRectInParent().right, knob->GetRectInParent().right);
}

}  // namespace
