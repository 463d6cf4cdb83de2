/*
 * Drives push buttons, repeaters, colour buttons and check boxes with simulated mouse, keys and
 * clock, then compares click counts, bound variables, draw states and pixels. A test adds its
 * controls to the fixture's window, binds values or handlers, and calls Show before it sends
 * input. Clicks are counted in one shared number, while changes of value are read through
 * TakeNotified, which starts again from zero after each reading. Time passes only when a test
 * advances it, so repeat intervals can be checked to the millisecond.
 */
#include "core/base/exception.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/color_button.h"
#include "tests/gui/widgets/widget_test.h"
#include "tests/support/gui/test_display.h"

namespace {

class Buttons : public WidgetTest {
 protected:
  // Buttons added this way all add to the same counter. The counting handler is registered first,
  // before handlers a test adds to the button itself.
  template <class T = ZButton>
  T& AddCounted() {
    auto& button = Add<T>("Button");
    button.OnClicked.AddHandler(&window, [this](auto&) { ++clicks; });
    return button;
  }
  int clicks = 0;
};
using CheckBoxes = WidgetTest;

TEST_F(Buttons, ClickOnlyWhenReleasedInside) {
  auto& button = AddCounted();
  Show();
  const ZColor idle = GetPixel({button, {5, 5}});
  Press(button);
  EXPECT_EQ(clicks, 0);
  // The same pixel is compared before and during the press, so a difference can only come from the
  // pressed look.
  EXPECT_NE(GetPixel({button, {5, 5}}), idle);
  Release();
  EXPECT_EQ(clicks, 1);
  // The release lands 100 pixels below the press, outside the button, so the count stays at 1 and
  // the pressed state has to be gone.
  Drag(button, {0, 100});
  EXPECT_EQ(clicks, 1);
  EXPECT_FALSE(button.GetDrawState() & ZDrawState::Clicked);
  // Both halves of a double click count: 1 + 2 = 3.
  DoubleClick(button);
  EXPECT_EQ(clicks, 3);
}

TEST_F(Buttons, ModifiersMayBeLetGoBeforeTheButton) {
  auto& button = AddCounted();
  Show();
  // Shift goes with the press only and the release carries no modifier, so ClickKeys must have
  // been taken at the press.
  Press(button, ZKeys::Shift);
  Release();
  EXPECT_EQ(button.ClickKeys, ZKeys::Shift);
  // A plain click has to overwrite the Shift left by the one before.
  Click(button);
  EXPECT_EQ(button.ClickKeys, 0);
  KeyDown(ZKeyCode::Enter, ZKeys::Shift);
  KeyUp(ZKeyCode::Enter);
  EXPECT_EQ(button.ClickKeys, ZKeys::Shift);
}

TEST_F(Buttons, DefaultButtonNeedsBothPressAndReleaseOfEnter) {
  auto& other = Add<ZControl>();
  auto& button = AddCounted();
  button.SetDefault();
  Show();
  other.SetFocus();
  KeyDown(ZKeyCode::Enter, 0, true);  // held since before the window opened
  KeyUp(ZKeyCode::Enter);
  // Space belongs to the focused control; the default button answers Enter alone.
  Key(ZKeyCode::Space);
  EXPECT_EQ(clicks, 0);
  // The first press arms the button, the repeat adds nothing, and the release makes the one click.
  KeyDown(ZKeyCode::Enter);
  KeyDown(ZKeyCode::Enter, 0, true);
  KeyUp(ZKeyCode::Enter);
  EXPECT_EQ(clicks, 1);
  KeyDown(ZKeyCode::Enter);
  // The window loses activation while Enter is down. The pending click is dropped, so the KeyUp
  // that follows must not raise the count.
  ClickOutside();
  EXPECT_FALSE(button.GetDrawState() & ZDrawState::Clicked) << "the release goes to another window";
  KeyUp(ZKeyCode::Enter);
  window.TopLevel.ActivateWindow();
  button.SetEnabled(false);
  Key(ZKeyCode::Enter);
  EXPECT_EQ(clicks, 1);
}

TEST_F(Buttons, StandardButtonEndsTheDialogWithItsResult) {
  Show();
  // The result need not have the name of the button: Close ends the dialog with Cancel.
  for (auto [kind, result] : {std::pair{ZStdButton::Ok, ZResult::Ok}, std::pair{ZStdButton::Close, ZResult::Cancel},
                              std::pair{ZStdButton::No, ZResult::No}}) {
    ZWindow dialog;
    dialog.TopLevel.InitializeWindow(&window, "Dialog");
    auto& button = dialog.AddLayout<ZLayoutTop>().Add<ZButton>("button", kind);
    // The click must be arranged beforehand, because ShowModal returns only once the dialog has
    // ended.
    InModal([&](ZControl&) { Click(button); });
    EXPECT_EQ(dialog.TopLevel.ShowModal(&window), result);
  }
}

TEST_F(Buttons, SwitchTogglesItsBoundFlagAndShowsItsSecondContent) {
  ZRelaxed<bool> flag;
  auto& button = Add<ZButton>("Off");
  button.Switchable = true;
  button.BindSwitchState(&flag);
  button.SetSwitchedContent("On");
  Show();
  Click(button);
  EXPECT_TRUE(flag);
  EXPECT_EQ(TakeNotified(), 1);
  EXPECT_EQ(button.GetContent()->GetText(), "On");

  // The state is saved while the switch is on and loaded after it went off, so loading has to
  // change the flag, the content or both back.
  ZXMLItem state;
  EXPECT_TRUE(button.SaveState(state));
  Click(button);
  EXPECT_EQ(button.GetContent()->GetText(), "Off");
  button.LoadState(state);
  EXPECT_TRUE(flag);
  // This one notification comes from the second click; a loading that notified would make it 2.
  EXPECT_EQ(TakeNotified(), 1) << "loading is silent";
}

TEST_F(Buttons, GroupSharesOneNumberAndSurvivesDeletedMembers) {
  // The number 0 makes the first button the switched one from the start.
  int mode = 0;
  auto group = std::make_shared<ZButtonGroup>(&mode);
  ZButton* buttons[] = {&Add<ZButton>("A"), &Add<ZButton>("B"), &Add<ZButton>("C")};
  for (int i = 0; i < 3; ++i) buttons[i]->JoinGroup(group, i);
  Show();
  // The deleted button is still known to the group by its number 2, so the clicks that follow
  // would reach a dangling pointer if it had not left the group.
  delete buttons[2];
  const ZColor switched = GetPixel({*buttons[0], {5, 5}});
  Click(*buttons[1]);
  EXPECT_EQ(mode, 1);
  EXPECT_NE(GetPixel({*buttons[0], {5, 5}}), switched) << "the former member is repainted";
  Click(*buttons[1]);
  EXPECT_EQ(mode, 1);
  // Without this flag a click on the switched member changes nothing. With it the member goes off,
  // and -1 stands for no member.
  buttons[1]->Unswitchable = true;
  Click(*buttons[1]);
  EXPECT_EQ(mode, -1);
}

TEST_F(Buttons, RepeaterAccelerates) {
  auto& button = AddCounted<ZRepeaterButton>();
  Show();
  Press(button);
  // Each interval is nine tenths of the last, rounded down, but not below 40: 162 gives 145, and
  // 43 would give 38 and so becomes 40.
  for (int interval : {200, 180, 162, 145, 130, 117, 105, 94, 84, 75, 67, 60, 54, 48, 43, 40, 40}) {
    const int before = clicks;
    Advance(interval - 1);
    EXPECT_EQ(clicks, before) << interval;
    Advance(1);
    EXPECT_EQ(clicks, before + 1) << interval;
  }
  Release();
  Advance(1000);
  // The press itself makes one click and the 17 intervals one each. The second after the release
  // adds none.
  EXPECT_EQ(clicks, 18);
}

TEST_F(Buttons, RepeaterStepsOnceForAShortClickOnWhatTakesLong) {
  auto& button = AddCounted<ZRepeaterButton>();
  // The handler moves the clock on by a second, as a slow action would, so the first repeat is
  // overdue before the button is released.
  button.OnClicked.AddHandler(&window, [this](auto&) { GetDisplay().now += 1000; });
  Show();
  Click(button);
  Advance(1000);
  EXPECT_EQ(clicks, 1);
}

TEST_F(Buttons, RepeaterStopsWhenNoReleaseWillCome) {
  auto& button = AddCounted<ZRepeaterButton>();
  ZWindow box;
  const std::pair<const char*, std::function<void()>> interruptions[] = {
      {"disabled", [&] { button.SetEnabled(false); }},
      {"hidden", [&] { button.SetVisible(false); }},
      {"window hidden", [&] { window.TopLevel.HideWindow(); }},
      {"box opened",
       [&] {
         box.TopLevel.InitializeWindow(&window, "Box");
         box.TopLevel.ShowModeless(&window);
       }},
  };
  // The loop undoes the first three interruptions before each round but never closes the box. A
  // press clicks at once, so exactly 1 is left if neither the timer nor the late release adds
  // another.
  for (const auto& [name, interrupt] : interruptions) {
    button.SetEnabled(true);
    button.SetVisible(true);
    Show();
    clicks = 0;
    Press(button);
    interrupt();
    Advance(1000);
    EXPECT_FALSE(button.GetDrawState() & ZDrawState::Clicked) << name;
    Release();
    EXPECT_EQ(clicks, 1) << name;
  }
}

TEST_F(Buttons, ColorButtonShowsAndStoresItsBoundColor) {
  ZColor color(255, 128, 0);
  auto& button = Add<ZColorButton>(&color);
  Show();
  ZXMLItem state;
  button.SaveState(state);
  // The text holds red, green, blue and alpha as two hexadecimal digits each: 255, 128, 0 and full
  // opacity give FF, 80, 00, FF.
  EXPECT_EQ(state.GetAttribute("color").ToUpper(), "FF8000FF");
  // Six digits without alpha give an opaque colour, and a state without the attribute leaves the
  // colour as it is.
  button.LoadState(Item({{"color", "00ff00"}}));
  button.LoadState(Item({}));
  Settle();
  EXPECT_EQ(color, ZColor(0, 255, 0));
  EXPECT_GT(GetPixel(button).green, 250);
  EXPECT_LT(GetPixel(button).red, 5);
}

TEST_F(CheckBoxes, ToggleOnThePress) {
  int state = 0;
  auto& box = Add<ZCheckBox>("Box", &state);
  Show();
  Press(box);
  EXPECT_EQ(state, 1);
  Release();
  // Check boxes toggle when the key goes down, so the state falls from 1 to 0 here, and the repeat
  // must not bring it back to 1.
  KeyDown(ZKeyCode::Enter);
  KeyDown(ZKeyCode::Enter, 0, true);
  KeyUp(ZKeyCode::Enter);
  EXPECT_EQ(state, 0);
  box.ThreeState = true;
  for (int expected : {1, 2, 0}) {
    Click(box);
    EXPECT_EQ(state, expected);
  }
  // One for the mouse press, one for Enter and three for the clicks; repeat and releases add none.
  EXPECT_EQ(TakeNotified(), 5);
}

TEST_F(CheckBoxes, StatesOutOfRangeAreClampedAndStillPaint) {
  int state = 7;
  auto& box = Add<ZCheckBox>("Box", &state);
  // Binding already corrects the variable: 7 becomes 2, the highest state. This corrected value is
  // also what a state without the attribute restores below.
  EXPECT_EQ(state, 2);
  box.LoadState(Item({{"check", "-4"}}));
  EXPECT_EQ(state, 0);
  box.LoadState(Item({}));
  EXPECT_EQ(state, 2) << "the initial state is the default";
  // Writing to the variable directly bypasses the clamping, so painting and GetState have to cope
  // with 99 themselves.
  state = 99;
  Show();
  EXPECT_EQ(box.GetState(), ZCheckBoxState::Grayed);
  EXPECT_THROW(box.GetStateImage(ZCheckBoxState(3)), ZException);
}

TEST_F(CheckBoxes, RadioGroupKeepsExactlyOneChecked) {
  ZCheckBoxGroup group;
  auto &first = Add<ZCheckBox>("A", true), &second = Add<ZCheckBox>("B", true), &third = Add<ZCheckBox>("C");
  // The first checked box to join stays checked, and a second checked one is unchecked as it
  // joins.
  for (ZCheckBox* box : {&first, &second, &third}) group.Add(*box);
  EXPECT_FALSE(second.IsChecked());
  Show();
  delete &second;
  Click(third);
  Click(third);
  EXPECT_FALSE(first.IsChecked());
  EXPECT_EQ(group.GetCurrent(), &third);
  EXPECT_EQ(TakeNotified(), 2);

  // Checking the first box takes the mark from the third. Loading "0" into the third afterwards
  // must not clear the group's current box.
  first.LoadState(Item({{"check", "1"}}));
  third.LoadState(Item({{"check", "0"}}));
  EXPECT_EQ(group.GetCurrent(), &first);
}

}  // namespace
