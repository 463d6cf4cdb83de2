// Keys that hosts use too, such as "go to start". They belong to the host until the user works by keyboard.

#include "core/values/value_number.h"
#include "gui/dialogs/button_rows.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/button.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/tab_set.h"
#include "gui/widgets/tracker.h"
#include "tests/gui/widgets/widget_test.h"
#include "tests/support/gui/test_display.h"

namespace {

/// They outlive the window and its controls.
struct Limits {
  // The values start away from both ends of their range, so that a key has room to move them
  // either way.
  ZValueNumber<double> value{500, 0, 1000}, low{200, 0, 1000}, high{800, 0, 1000};
};

// Base classes are destroyed in reverse order. Limits has to stay first, or the trackers in the
// window would outlive the numbers they refer to.
class HostKeys : protected Limits, public WidgetTest {
 protected:
  /// Whether the window used the key, which a host would get otherwise.
  bool Uses(uint32_t key, uint8_t keys = 0) {
    // Keys left over from earlier input are dropped first, so the list afterwards speaks for this
    // key alone.
    GetDisplay().unusedKeys.clear();
    Key(key, keys);
    return GetDisplay().unusedKeys.empty();
  }
  /// As the Tab key does, wherever the focus was before.
  void TabTo(ZControl& control) {
    // Going one control back and pressing a real Tab does more than SetFocus could: it also marks
    // the user as working by keyboard.
    control.FindPreviousFocusControl()->SetFocus();
    Key(ZKeyCode::Tab);
    // A failed assertion leaves only this function, so the calling test goes on.
    ASSERT_TRUE(control.HasFocus());
  }
  static bool ShowsFocus(const ZControl& control) { return control.GetDrawState() & ZDrawState::Focused; }
};

TEST_F(HostKeys, ActOnControlsOnlyAfterTab) {
  using namespace ZKeyCode;
  auto& slider = Add<ZTracker>(value);
  auto& interval = Add<ZTracker>(low, high);
  auto& selector = Add<ZSelector>();
  auto& tabs = Add<ZTabSet>();
  for (const char* text : {"One", "Two", "Three"}) {
    selector.AddItem(ZString(text));
    tabs.AddTab(ZString(text), nullptr);
  }
  auto& button = Add<ZButton>(ZString("Button"));
  Show();
  // Arrow keys change a tracker even after a click, while Home and End wait for Tab. Combinations
  // with Ctrl go to the host in both modes. Alt works only on the interval, where it picks the
  // upper limit; a single value passes it on.
  const struct {
    ZControl& control;
    uint32_t key;
    uint8_t keys;
    bool afterClick, afterTab;
  } cases[] = {
      {slider, Home, 0, false, true},
      {slider, End, 0, false, true},
      {slider, Left, 0, true, true},  // a small step
      {slider, Up, 0, true, true},
      {slider, Left, ZKeys::Ctrl, false, false},
      {slider, Home, ZKeys::Ctrl, false, false},
      {slider, Up, ZKeys::Alt, false, false},
      {interval, Home, ZKeys::Alt, false, true},  // the upper limit
      {interval, Up, ZKeys::Alt, true, true},
      {selector, Right, 0, false, true},
      {selector, Left, ZKeys::Ctrl, false, false},
      {tabs, Right, 0, false, true},
      {button, Right, 0, false, true},  // moves the focus
      {button, Down, ZKeys::Ctrl, false, false},
      {button, Home, 0, false, false},
  };
  for (const auto& c : cases) {
    // The distance from the start of the array is the index of the case, which then appears in
    // failure messages.
    SCOPED_TRACE(&c - cases);
    // The click has to come first in each round, as it ends the keyboard mode that TabTo switched
    // on in the round before.
    Click({c.control, {3, c.control.Size.y / 2}});
    EXPECT_EQ(Uses(c.key, c.keys), c.afterClick);
    TabTo(c.control);
    EXPECT_EQ(Uses(c.key, c.keys), c.afterTab);
  }
}

TEST_F(HostKeys, TheFocusIsShownWhileTheUserWorksByKeyboard) {
  auto &button = Add<ZButton>(ZString("Button")), &other = Add<ZButton>(ZString("Other"));
  auto& edit = Add<ZEdit>();
  auto& list = Add<ZListBox>();
  Show();
  Click(button);
  EXPECT_TRUE(button.HasFocus());
  EXPECT_FALSE(ShowsFocus(button));
  Key(ZKeyCode::Tab);
  EXPECT_TRUE(ShowsFocus(other));
  // The button keeps the focus but stops showing it, since a click means the user is back at the
  // mouse.
  Click(other);
  EXPECT_FALSE(ShowsFocus(other));
  // The casts give both elements one type, which the braced list needs.
  for (ZControl* control : {static_cast<ZControl*>(&edit), static_cast<ZControl*>(&list)}) {
    Click(*control);
    EXPECT_TRUE(ShowsFocus(*control)) << "it must be seen where keys go";
  }
  TabTo(button);
  // Leaving the window ends the keyboard mode that TabTo began.
  ClickOutside();
  EXPECT_FALSE(window.TopLevel.WorksByKeyboard()) << "a host that passes its keys on means itself";
}

TEST_F(HostKeys, WhatIsTypedStaysInADialogButSpaceAndKeypadGoOn) {
  Show();
  ZWindow tool, dialog;
  TestGui::Show(tool);
  // An ordinary window passes a letter on when no control wants it.
  EXPECT_FALSE(Uses('M'));
  dialog.TopLevel.InitializeWindow(&tool, "Dialog", false, {}, {200, 100});
  dialog.TopLevel.ShowModeless(&tool);
  // In the dialog the same letter is kept although no field has the focus. With Ctrl it goes on,
  // as do Space and the keypad.
  EXPECT_TRUE(Uses('M'));
  EXPECT_FALSE(Uses('M', ZKeys::Ctrl));
  EXPECT_FALSE(Uses(ZKeyCode::Space));
  for (const uint32_t key : {ZKeyCode::Keypad0, ZKeyCode::Divide}) EXPECT_FALSE(Uses(key)) << key;

  auto& edit = dialog.Add<ZEdit>();
  // Focus decides: the keypad digit that went to the host just before is now typed into the field.
  edit.SetFocus();
  EXPECT_TRUE(Uses(ZKeyCode::Keypad0));
  EXPECT_EQ(edit.GetText(), "0") << "a field keeps what it uses";
}

TEST_F(HostKeys, ADialogTakesArrowsAndBeginsAsItWasOpened) {
  auto& opener = Add<ZButton>(ZString("Open"));
  ZWindow dialog;
  dialog.TopLevel.InitializeWindow(&window, "Dialog", false, {}, {200, 100});
  const ZButtonRow row = CreateOkCancelButtons(dialog, true);
  opener.OnClicked.AddHandler(&window, [&](auto&) { dialog.TopLevel.ShowModeless(&window); });
  Show();
  // The same dialog is opened by mouse and then by key, so a mode left over from the first round
  // would show in the second.
  for (const bool byKey : {false, true}) {
    // This first opening leaves the focus on the opener, where Enter can then press it.
    Click(opener);
    dialog.TopLevel.HideWindow();
    Settle();
    Advance(200);
    if (byKey)
      Key(ZKeyCode::Enter);
    else
      Click(opener);
    ASSERT_TRUE(dialog.TopLevel.IsActive());
    // The dialog takes over the mode of the input that opened it, not the one it had when it was
    // last hidden.
    EXPECT_EQ(dialog.TopLevel.WorksByKeyboard(), byKey);
    EXPECT_TRUE(ShowsFocus(*row.first)) << "Enter works it";
    // Arrows move between the buttons even after opening by mouse, unlike in an ordinary window,
    // where they first need Tab.
    EXPECT_TRUE(Uses(ZKeyCode::Right));
    EXPECT_TRUE(ShowsFocus(*row.second));
    // The window is used again, so the focus goes back to where the next round expects it.
    row.first->SetFocus();
    dialog.TopLevel.HideWindow();
    Advance(200);
  }
}

}  // namespace
