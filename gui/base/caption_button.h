// Buttons in the caption bar of a control.
#pragma once

#include "core/threads/event.h"
#include "core/values/value.h"
#include "gfx/content.h"
#include "gui/base/control_ref.h"

/// The description of a button, not a control: the control that adopts it shows it, through its style.
///
///     auto button = std::make_unique<ZCaptionButton>("Bypass", ZSharedContent("Bypass"), true, &bypassed);
///     button->OnClick.AddHandler(this, [this](auto&) { Update(); });
///
/// Changes of the fields show when the control is next placed (UpdateLayout).
class ZCaptionButton : public ZEventTarget {
 public:
  /// `switchState` is a value of the button's own, or points to a variable that outlives it.
  ZCaptionButton(ZString name, const ZSharedContent& content, bool isSwitch = false,
                 ZValueStorage<bool> switchState = false)
      : Name(std::move(name)), Content(content), Switch(isSwitch), SwitchState(switchState) {}
  /// Deletes the button that shows it.
  ~ZCaptionButton() override;

  ZString Name;  // a switch is saved under it in the window's state
  ZString Help;
  ZSharedContent Content;
  ZSharedContent SwitchedContent;  // shown while switched on, with HasSwitchedContent
  bool HasSwitchedContent = false;
  bool Visible = true;
  bool Enabled = true;
  bool Switch;               // a click toggles SwitchState
  bool Unswitchable = true;  // a click may switch it off again
  bool GapBefore = false;    // set apart from the buttons to its right
  ZValueStorage<bool> SwitchState;
  ZPoint MinClientSize;

  /// The sender is the control that carries the caption bar. SwitchState has its new value already.
  ZEvent<ZOnItemParams<ZCaptionButton*>> OnClick;
  uint8_t ClickKeys = 0;  // the modifiers (ZKeys) of the last click

  /// The button that shows this description, a child of the caption bar. Kept by the style.
  ZControlRef<> Button;
};

/// The switch "Enable", which enables and disables the children of a control.
class ZCaptionButtonEnable : public ZCaptionButton {
 public:
  /// `target` may be null, else it outlives the button.
  ZCaptionButtonEnable(ZValueStorage<bool> switchState, ZControl* target);

  ZControl* const Target;
};
