/*
 * Turns mouse and Enter input into clicks, and keeps the on/off state of switch buttons. A press
 * only sets a flag and calls a hook; the matching release clears the flag and calls another, which
 * in ZButton leads to Click. Click toggles, posts the events and closes the window, in that order.
 * The switched state lives in the button's own flag or, for a member of a group, in the number
 * that the group shares, so members never need to be switched off one by one. The repeater reuses
 * the same hooks but clicks on the press and on timer ticks.
 */
#include "gui/widgets/button.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "core/xml/xml_item.h"
#include "gfx/drawer.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/widget_support.h"

namespace {

struct StandardButton {
  const char* text;
  ZStdIcon icon;
  int result;
};
// Indexed by the value of ZStdButton, so the rows must keep the order of that enum. Process has no
// result and therefore leaves the window open.
constexpr StandardButton StandardButtons[] = {
    {"Ok", ZStdIcon::Ok, ZResult::Ok},
    {"Cancel", ZStdIcon::Cancel, ZResult::Cancel},
    {"Close", ZStdIcon::Cancel, ZResult::Cancel},
    {"Yes", ZStdIcon::Ok, ZResult::Yes},
    {"No", ZStdIcon::Cancel, ZResult::No},
    {"Process", ZStdIcon::Process, ZResult::None},
};

}  // namespace

void ZButtonGroup::Set(int value) {
  const int old = number.Get();
  if (old == value) return;
  number.Set(value);
  // Only members that go off or on need repainting: when the number changes from 0 to 2, a member
  // with the value 1 is left alone. Entries can be null.
  for (ZButton* member : members)
    if (member && (member->SwitchedValue == old || member->SwitchedValue == value)) member->Invalidate();
}

ZButton::ZButton(ZControl* parent, const ZString& name, const ZSharedContent& content) : ZControlContent(parent, name) {
  SetPushButtonMode();
  ReplaceContent(content);
}

ZButton::ZButton(ZControl* parent, const ZString& name, ZStdButton kind) : ZButton(parent, name) {
  // A kind outside the table leaves a plain button without content.
  if (static_cast<size_t>(kind) >= std::size(StandardButtons)) return;
  const StandardButton& standard = StandardButtons[static_cast<size_t>(kind)];
  ZSharedContent content(Translate(standard.text));
  content.Edit().image = standard.icon;
  SetContent(content);
  ModalValue = standard.result;
}

// The constructor relies on this for its defaults, so a new switch setting should be reset here as
// well.
void ZButton::SetPushButtonMode() {
  Switchable = Unswitchable = IdleHighlight = NoOverlay = false;
  pressedByMouse = pressedByEnter = false;
  switchedContent.reset();
  switchState.Set(false);
  group.reset();
  SwitchedValue = 0;
  UnswitchedValue = -1;
  BackgroundColor = ZStdColor::Shape;
  ModalValue = ZResult::None;
  ShowsPressed = true;
  SetControlType(ZControlType::Button);
}

void ZButton::SetDefault() {
  SetFont(ZStdFont::Bold);
  RegisterDefaultButton();
}

bool ZButton::IsSwitched() const {
  return group ? group->Get() == SwitchedValue : switchState.Get();
}

void ZButton::SetSwitched(bool on) {
  // In a group, switching on writes the member's number. Switching off does nothing unless the
  // member is Unswitchable and on; with the default UnswitchedValue the number then becomes -1.
  if (!group)
    BindSwitchState(on);
  else if (on)
    group->Set(SwitchedValue);
  else if (Unswitchable && IsSwitched())
    group->Set(UnswitchedValue);
}

void ZButton::BindSwitchState(const ZValueStorage<bool>& state) {
  if (switchState.Assign(state)) Invalidate();
}

void ZButton::JoinGroup(std::shared_ptr<ZButtonGroup> newGroup, int switchedValue) {
  group = std::move(newGroup);
  // Removes null entries and an earlier entry of this button, so that joining the same group twice
  // lists it once. The group is dereferenced here and must not be null.
  std::erase_if(group->members, [this](ZButton* member) { return !member || member == this; });
  group->members.push_back(this);
  SwitchedValue = switchedValue;
  Switchable = true;
  Invalidate();
}

void ZButton::SetUnswitchedValue(int value) {
  UnswitchedValue = value;
  Invalidate();
}

void ZButton::SetSwitchedContent(const std::optional<ZSharedContent>& content) {
  switchedContent = content;
  if (switchedContent) OnContentChanged(*switchedContent);
  Invalidate();
}

ZSharedContent ZButton::GetContent() const {
  return switchedContent && switchState.Get() ? *switchedContent : Content;
}

void ZButton::OnContentChanged(ZSharedContent& content) {
  content.Edit().alignment = ZAlignment::CenterCenter;
}

void ZButton::Click(ZPoint at) {
  if (Switchable) {
    // The state changes before the events are posted, so handlers see the new one. The
    // notification is posted even if SetSwitched had no effect, as for a group member that is on
    // and not Unswitchable.
    SetSwitched(!IsSwitched());
    PostNotify();
  }
  OnClicked.Post(GlobalEventProcessor, {{nullptr, this}, at.x, at.y});
  if (ModalValue != ZResult::None) TopLevel.Close(ModalValue);
}

void ZButton::OnMouseReleased(ZPoint at) {
  // Releasing outside the button's shape is no click, though the press has ended by then.
  if (StyleHitTest(at)) Click(at);
}

bool ZButton::ProcessInput(const ZSystemEvent& event) {
  if (event.IsPress() || event.IsRelease()) ClickKeys = event.ClickKeys();
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      pressedByMouse = true;
      Invalidate();
      OnMousePressed(event.Pos());
      return true;
    case ZSystemEvent::LeftUp:
      // The release of a press that was cancelled, or that began elsewhere, is no click.
      if (!std::exchange(pressedByMouse, false)) return true;
      Invalidate();
      OnMouseReleased(event.Pos());
      return true;
    default:
      return ProcessEnter(event) || ZControlContent::ProcessInput(event);
  }
}

bool ZButton::ProcessUnhandledInput(const ZSystemEvent& event) {
  // Here the button gets Enter without handling it as direct input, as a default button does, so
  // it must check for itself that it is enabled.
  return (IsEnabledInTree() && ProcessEnter(event)) || ZControlContent::ProcessUnhandledInput(event);
}

// The flag must differ from the key's direction for anything to happen: a second key-down while
// pressed and a key-up without a press are both ignored. Such strokes still return true, so Enter
// goes no further.
bool ZButton::ProcessEnter(const ZSystemEvent& event) {
  if (!IsKeyStroke(event, {ZKeyCode::Enter})) return false;
  const bool down = event.Type == ZSystemEvent::KeyDown;
  // A key that was already held when it reached this button, as after opening a dialog with Enter, does nothing.
  if (down == pressedByEnter || (down && event.Repeat)) return true;
  pressedByEnter = down;
  ClickKeys = event.ClickKeys();
  Invalidate();
  if (down)
    OnKeyPressed(event.Pos());
  else
    OnKeyReleased(event.Pos());
  return true;
}

void ZButton::CancelPress() {
  if (pressedByMouse || pressedByEnter) Invalidate();
  // With the flags cleared, a later release finds no press and does not click.
  pressedByMouse = pressedByEnter = false;
  ZControlContent::CancelPress();
}

uint8_t ZButton::GetDrawState() const {
  const bool pressed = pressedByMouse || pressedByEnter || IsSwitched();
  // The base's Clicked bit is replaced by the button's own, so a switched button looks pressed
  // even when nothing is held.
  return (ZControlContent::GetDrawState() & ~ZDrawState::Clicked) | (pressed ? ZDrawState::Clicked : 0);
}

void ZButton::PaintBackground(ZDrawer& drawer) {
  if (GetControlType() != ZControlType::NoBackground) return ZControlContent::PaintBackground(drawer);

  // With `NoOverlay` the content alone shows that the button is on. It still reacts to the pointer and the focus.
  const uint8_t state = GetDrawState() & ~(NoOverlay ? ZDrawState::Clicked : 0);
  // With InvertedBackground the style inverts the colours of the content, and so the overlay must be inverted back.
  InvertedBackground = state & ZDrawState::Clicked;
  ZColor color = drawer.GetStyleColor(BackgroundColor);
  if (InvertedBackground) color = Inverted(color);
  PaintOverlay(*this, drawer, color, state, IdleHighlight);
}

void ZButton::LoadFromXml(const ZXMLItem& item) {
  ZControlContent::LoadFromXml(item);
  Switchable = ReadFlag(item, "switchable", Switchable);
  // Read before the switched state, because SetSwitched consults it when a group member is to go
  // off.
  Unswitchable = ReadFlag(item, "unswitchable", Unswitchable);
  SetSwitched(ReadFlag(item, "switched", IsSwitched()));
  SwitchedValue = ReadInt(item, "switchedvalue", SwitchedValue);
  SetUnswitchedValue(ReadInt(item, "unswitchedvalue", UnswitchedValue));
  if (const ZString* name = item.FindAttribute("modalvalue"))
    ModalValue = static_cast<int>(ParseEnum<ZModalValue>(*name));
  if (item.HasAttribute("showbackground")) SetButtonLook(ReadFlag(item, "showbackground", true));
}

bool ZButton::SaveState(ZXMLItem& item) {
  const bool saved = ZControlContent::SaveState(item);
  if (!group && !Switchable) return saved;
  item.SetAttribute("switched", IsSwitched());
  return true;
}

void ZButton::LoadState(const ZXMLItem& item) {
  ZControlContent::LoadState(item);
  if (group) {
    // Only the member saved as on writes the shared number. If members saved as off were applied
    // too, an Unswitchable one that is on now could overwrite the number with its UnswitchedValue.
    if (ReadFlag(item, "switched", false)) SetSwitched(true);
  } else if (Switchable) {
    SetSwitched(ReadFlag(item, "switched", IsSwitched()));
  }
}

void ZRepeaterButton::StartRepeating(ZPoint at) {
  // Both flags are set only when mouse and Enter are held together. The repetition is then running
  // already and must not start afresh.
  if (pressedByMouse && pressedByEnter) return;
  SetTimer(intervalMs = InitialDelayMs);
  Click(at);
}

void ZRepeaterButton::Refresh() {
  // While nothing repeats, this is an ordinary refresh and no tick.
  if (intervalMs == 0) return ZButton::Refresh();
  // Each tick shortens the interval by a tenth, rounded down: 200, 180, 162, 145 and so on until
  // MinimalIntervalMs. The timer is set before the click, so that a CancelPress during the click
  // is not undone.
  SetTimer(intervalMs = std::max(intervalMs * 9 / 10, MinimalIntervalMs));
  Click(GetCursorPosition());
}

void ZRepeaterButton::StopRepeating() {
  if (std::exchange(intervalMs, 0) != 0) SetTimer(0);
}

void ZRepeaterButton::CancelPress() {
  StopRepeating();
  ZButton::CancelPress();
}

ZButtonWithInfo::ZButtonWithInfo(ZControl* parent, const ZString& name, const ZString& title, const ZString& info,
                                 std::optional<ZStdIcon> icon)
    : ZButton(parent, name) {
  // Without an icon the image text is empty, but its table cell remains and the title keeps its
  // place.
  const ZString image = icon ? Format("<img icon={0} align=center valign=center>", EnumText(*icon)) : ZString();
  SetContent(StyledContent(
      Format("<tr padding=0 cellspaces=0 height=100%><td valign=center width=MaxStdIconSizeX padding=3>{0}</td>"
             "<td valign=center autosize=1><p><b>{1}</b><p>{2}</td></tr>",
             image, title, info)));
  // Set after SetContent, because OnContentChanged centres the content of a button.
  Content.Edit().alignment = ZAlignment::LeftCenter;
}
