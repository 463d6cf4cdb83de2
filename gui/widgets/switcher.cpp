/*
 * Steps a value by arrow buttons, wheel or keys, and offers its choices in a menu. Clicks on the
 * two child buttons and the up and down keys meet in Switch, which reports a change through
 * OnValueChanged; the wheel goes through StepValue. The menu opens on release of the left button
 * or on Enter, provided HasItemMenu allows it. Events of other kinds go on to ZControlValue.
 */
#include "gui/widgets/switcher.h"

#include "core/values/relative_edit.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

ZSwitcher::ZSwitcher(ZControl* parent, const ZString& name, ZValueHolder value)
    : ZControlValue(parent, name, std::move(value)) {
  ShowsPressed = true;
  LayoutRatio.y = 0;
  InitializeControlType(*this, ZControlType::Switcher);
  AddArrow("Up", ZStdIcon::Right, 1);
  AddArrow("Down", ZStdIcon::Left, -1);
}

void ZSwitcher::AddArrow(const ZString& name, ZStdIcon icon, int direction) {
  auto& arrow = AddLayout<ZLayoutRight>().Add<ZRepeaterButton>(name, icon);
  arrow.SetControlType(ZControlType::NoBackground);
  arrow.UseParentHelp = true;
  arrow.TabStop = false;  // the arrow keys do the same
  arrow.OnClicked.AddHandler(this, [this, direction](auto&) { Switch(direction); });
}

void ZSwitcher::Switch(int direction) {
  // The lambda ends the life of the edit object before OnValueChanged runs.
  const auto step = [&] {
    const ZRelativeEdit edit;
    return GetValue()->Step(direction);
  };
  if (GetValue() && step()) OnValueChanged();
}

bool ZSwitcher::ProcessInput(const ZSystemEvent& event) {
  const ZPoint at = ToControl(event);
  const bool keyDown = event.Type == ZSystemEvent::KeyDown;
  // The press must have begun here and end inside, so dragging off the control cancels the click.
  if (event.Type == ZSystemEvent::LeftUp && LeftPressed && ClientRect.Contains(at.x, at.y) && HasItemMenu()) {
    ShowValueMenu();
  } else if (event.Type == ZSystemEvent::MouseWheel) {
    StepValue(GetWheelSteps(event));
  } else if (IsKeyStroke(event, {ZKeyCode::Enter}) && HasItemMenu() && TopLevel.WorksByKeyboard()) {
    // After a choice by mouse, Enter goes to the default button.
    if (keyDown && !event.Repeat) ShowValueMenu();
  } else if (IsKeyStroke(event, {ZKeyCode::Up, ZKeyCode::Down})) {
    if (event.Ctrl() || event.Alt()) return false;
    // The release is consumed as well, and key repeats go on stepping.
    if (keyDown) Switch(event.KeyCode == ZKeyCode::Up ? 1 : -1);
  } else {
    return ZControlValue::ProcessInput(event);
  }
  return true;
}

// A press on an arrow brings the focus here, since the arrows can't take it.
bool ZSwitcher::PreviewInput(ZControl* child, const ZSystemEvent& event) {
  // SetFocus can run handlers that delete this control. The reference is then null, and the base
  // class must not be called.
  const ZControlRef<> self = this;
  if (child && event.IsPress()) SetFocus();
  return !self || ZControlValue::PreviewInput(child, event);
}

ZCursorChoice ZSwitcher::GetCursor(ZPoint at) {
  return HasItemMenu() ? ZStdCursor::Link : ZControlValue::GetCursor(at);
}

void ZSwitcher::GetUsageHelp(ZXMLItem& item) const {
  // This calls ZControl directly, so nothing from ZControlValue is added to the text.
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Switcher",
                 "Switcher is an alternative to tracker or knob controls, but it has only a limited set of values.",
                 {"<control>Left mouse button</control> shows a menu with list of all possible values. This function "
                  "might be unavailable in certain cases when the number of possible values is too high.",
                  "<control>Buttons</control> in the control, <control>mouse-wheel</control> and, after "
                  "<control>Tab</control>, <control>up</control> and <control>down</control> arrow keys increase or "
                  "decrease the value."});
}
