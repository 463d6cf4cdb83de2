/*
 * Turns mouse and key events into steps, positions and resets of the value that the base class
 * holds. A press starts a drag at once or, where it asks for text entry, waits: the release opens
 * the dialog, unless the pointer has pulled the number far enough to start a drag after all. The
 * `drag` member is the shared state: moves, cursor choice and the restoring keys depend on it, and
 * it remembers the starting positions and whether the limits have changed places.
 */
#include "gui/widgets/dragged_value.h"

#include "core/values/relative_edit.h"
#include "gui/base/unsteady_hand.h"
#include "gui/widgets/widget_support.h"

ZDraggedValue::ZDraggedValue(ZControl* parent, const ZString& name, ZControlType type, const Rules& rules,
                             ZValueHolder value, ZValueHolder maxValue)
    : ZControlValue(parent, name, std::move(value), std::move(maxValue)), rules(rules) {
  ShowsPressed = true;
  LayoutRatio.y = 0;
  InitializeControlType(*this, type);
}

int ZDraggedValue::LimitTextWidth(int width) const {
  constexpr int WidestNumber = 100;  // pixels at 100 %
  // At 100 % a text 150 wide asks for 100, but for its full 150 in an interval, where the cap is
  // 200.
  return std::min(width, ScaleX(GetMaxValue() ? 2 * WidestNumber : WidestNumber));
}

ZPoint ZDraggedValue::GetMinimalContentSize() {
  const ZPoint size = ZControlValue::GetMinimalContentSize();
  return {LimitTextWidth(size.x), size.y};
}

bool ZDraggedValue::ProcessInput(const ZSystemEvent& event) {
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      if (!PressText(event)) BeginDrag(Button::Left, event);
      return true;
    case ZSystemEvent::LeftUp:
      // EndDrag comes first: a release that ends a drag must not also count as a click.
      if (!EndDrag(Button::Left) && event.Press.button == ZKeys::LeftButton && EndsClick(event)) EditValueAsText();
      return true;
    case ZSystemEvent::MiddleDown:
      BeginDrag(Button::Middle, event);
      return true;
    case ZSystemEvent::MiddleUp:
      EndDrag(Button::Middle);
      return true;
    case ZSystemEvent::RightDown:
      SetDefaultValue();
      return true;
    case ZSystemEvent::MouseMove:
      // DragsText is asked only without a drag and creates one when it agrees, so the next line
      // can rely on `drag`.
      if (!drag && !DragsText(event)) break;
      if (!KeepsRestoredValue(event)) DragTo(event);
      return true;
    case ZSystemEvent::MouseWheel:
      StepValue(rules.stepsPerNotch * GetWheelSteps(event), LimitFor(event));
      return true;
    default:
      if (ProcessKey(event)) return true;
  }
  return ZControlValue::ProcessInput(event);
}

bool ZDraggedValue::ProcessKey(const ZSystemEvent& event) {
  using namespace ZKeyCode;
  const bool restores = drag && rules.escapeRestores && IsKeyStroke(event, {Backspace, Escape});
  const uint32_t key = event.KeyCode;
  if (!restores) {
    if (!IsKeyStroke(event, {Home, End, Left, Down, Right, Up})) return false;
    // Hosts use these keys too, and nobody who has clicked a value expects "go to start" to turn it down.
    if (event.Ctrl() || (event.Alt() && !GetMaxValue())) return false;
    if ((key == Home || key == End) && !TopLevel.WorksByKeyboard()) return false;
  }
  // The release of a handled key is claimed too, but does nothing.
  if (event.Type == ZSystemEvent::KeyUp) return true;

  if (restores)
    RestoreDragStart(ToControl(event));
  else if (key == Home || key == End)
    SetNormalizedValue(key == End ? 1 : 0, LimitFor(event));
  else
    StepValue(key == Right || key == Up ? 1 : -1, LimitFor(event));
  return true;
}

bool ZDraggedValue::AsksForTextEntry(ZPoint at, uint8_t keys) const {
  return TextEntryEnabled && (keys & ZKeys::Shift || IsOnValueText(at));
}

ZControlValue::Limit ZDraggedValue::LimitFor(const ZSystemEvent& event) const {
  return GetMaxValue() && event.Alt() ? Limit::Top : Limit::Bottom;
}

void ZDraggedValue::BeginDrag(Button button, const ZSystemEvent& event, bool absolute) {
  const ZRelativeEdit edit;
  const int steps = rules.stepsPerPixel;
  // One axis gets 0 steps, so movement across the drag direction has no effect. A drag already
  // running is replaced.
  drag = Drag{button, absolute, ToControl(event), GetStyledRange(),
              DragsHorizontally() ? ZPoint{steps, 0} : ZPoint{0, steps}};
}

bool ZDraggedValue::PressText(const ZSystemEvent& event) {
  const ZPoint at = ToControl(event);
  // Shift + click beside the number asks for the text entry too, but leaves no `textPress` and so
  // cannot become a drag.
  textPress = IsOnValueText(at) ? std::optional(at) : std::nullopt;
  return AsksForTextEntry(at, event.Keys);
}

bool ZDraggedValue::DragsText(const ZSystemEvent& event) {
  constexpr int StepsPerPixel = 4;
  if (!textPress || !LeftPressed || IsUnsteady(ToControl(event) - *textPress)) return false;
  BeginDrag(Button::Left, event);
  // Anchoring at the press, not at the present point, counts the distance already covered.
  drag->anchor = *std::exchange(textPress, std::nullopt);
  drag->stepsPerPixel = {StepsPerPixel, StepsPerPixel};
  return true;
}

bool ZDraggedValue::EndsClick(const ZSystemEvent& event) const {
  return LeftPressed && !drag && StyleHitTest(event.Pos());
}

bool ZDraggedValue::EndDrag(Button button) {
  if (!drag || drag->button != button) return false;
  drag.reset();
  return true;
}

bool ZDraggedValue::IsUnsteady(ZPoint moved) const {
  return ::IsUnsteady(moved, ScaleX(UnsteadyHand));
}

bool ZDraggedValue::KeepsRestoredValue(const ZSystemEvent& event) {
  if (!drag->restoredAt) return false;
  if (IsUnsteady(ToControl(event) - *drag->restoredAt)) return true;
  // The pause ends here; further moves are measured from the anchor again.
  drag->restoredAt.reset();
  return false;
}

void ZDraggedValue::CancelPress() {
  drag.reset();
  textPress.reset();
  ZControlValue::CancelPress();
}

void ZDraggedValue::DragTo(const ZSystemEvent& event) {
  const ZPoint at = ToControl(event), anchor = drag->anchor;
  // Nothing has moved, as when the pointer has just been put back on the anchor.
  if (at == anchor) return;
  // In tablet mode the pointer cannot be put back: the next move is then measured from here.
  if (!SetCursorPosition(anchor)) drag->anchor = at;

  ZPoint steps = drag->stepsPerPixel;
  // The minimum leaves a 0 at 0, so a fine drag keeps its direction.
  if (event.Ctrl() || MiddlePressed) steps = {std::min(steps.x, 1), std::min(steps.y, 1)};
  // Screen y grows downwards, hence the reversed difference. With 4 steps on both axes, 3 pixels
  // right and 6 up give 12 + 24 = 36 steps.
  StepValue((at.x - anchor.x) * steps.x + (anchor.y - at.y) * steps.y, HeldLimit(LimitFor(event)));
}

ZControlValue::Limit ZDraggedValue::HeldLimit(Limit limit) const {
  // Follows the limit under the pointer past the other one. Dragging the bottom from 0.4 to 0.65
  // past a top of 0.6 makes Actualise store 0.6 and 0.65; the moved limit is now the top, so
  // Bottom yields Top until they cross back.
  return (limit == Limit::Top) != drag->limitsExchanged ? Limit::Top : Limit::Bottom;
}

void ZDraggedValue::OnLimitsExchanged() {
  if (drag) drag->limitsExchanged = !drag->limitsExchanged;
}

void ZDraggedValue::RestoreDragStart(ZPoint pointer) {
  const auto restore = [](ZValue* value, double position) {
    if (value && value->GetNormalized() != position) value->SetNormalized(position);
  };
  // Sets both values directly and leaves Actualise to OnValueChanged at the end. Going through
  // SetNormalizedValue could exchange the limits while only one of them was restored.
  restore(GetValue(), GetMaxValue() ? drag->start.start : drag->start.end);
  restore(GetMaxValue(), drag->start.end);
  drag->limitsExchanged = false;
  drag->restoredAt = pointer;
  OnValueChanged();
}

ZCursorChoice ZDraggedValue::GetCursor(ZPoint at) {
  if (drag) return drag->absolute ? ZStdCursor::Arrow : ZStdCursor::Hollow;
  if (AsksForTextEntry(at, GetModifierKeys())) return ZStdCursor::Link;
  return GetIdleCursor(at);
}

ZCursorChoice ZDraggedValue::GetIdleCursor(ZPoint) {
  return DragsHorizontally() ? ZStdCursor::ArrowLR : ZStdCursor::ArrowUD;
}
