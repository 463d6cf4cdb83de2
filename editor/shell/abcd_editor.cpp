/*
 * Turns the place of a marker on a square pad into a blend of four presets. A press or a drag goes
 * through ProcessInput to MoveMarkerTo, which keeps the place as two fractions, applies them to
 * the morph at once and then updates the owner's layout. Painting and hit tests derive the
 * marker's pixels from the same fractions, so the marker keeps its relative place when the window
 * is resized. ShowABCDMorphing creates the morph, keeps it alive until the dialog has closed, and
 * settles then whether the blend is taken back, stays or moves to slot E.
 */
#include "editor/shell/abcd_editor.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/shell/shell_editor.h"
#include "gfx/drawer.h"
#include "gfx/span_ops.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/button_rows.h"
#include "gui/dialogs/message_box.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/styledtext/document.h"
#include "plugin/shell/effect_shell.h"

namespace {

// The index is the slot number, and in PaintCorners its bits choose the corner, so the order must
// stay.
constexpr const char* CornerNames[] = {"A", "B", "C", "D"};
constexpr ZColorOp Blend = ZColorOp::Alphablend;

// `activeSlot` indexes CornerNames without a check, so the caller must rule out slots from 4 on.
bool AskForSlotE(ZControl& editor, int activeSlot) {
  const ZString question =
      Format(Translate("Preset {0} is currently selected, which means that the changes you have made using ABCD "
                       "morphing will replace it. ABCD morphing uses presets A,B,C and D, so next time you use it you "
                       "would be morphing different presets, because you are going to change one of "
                       "them.<p><p><b>Would you like to select preset E, so that the ABCD settings will be preserved?"),
             CornerNames[activeSlot]);
  return ZMessageDialogWindow::ShowQuestion(StyledContent(question), &editor, true);
}

}  // namespace

ZABCDEditor::ZABCDEditor(ZControl& owner, ZSettingsMorph& morph)
    : ZWindow("ABCDEditor"), morph(morph), position{morph.GetStartX(), morph.GetStartY()} {
  TopLevel.InitializeWindow(&owner, Translate("ABCD morphing"));
  TopLevel.CloseOnDeactivate = false;
  SetHelp(
      Translate("<name>ABCD morphing</name> blends the settings of the presets A, B, C and D. Drag the marker between "
                "the corners that stand for them: the nearer it is to a corner, the more that preset counts. "
                "<reference>Cancel</reference> restores the settings. A song that is saved before "
                "<reference>Ok</reference> holds the blend in place of the selected preset."));
  CreateOkCancelButtons(*this, true);
}

ZPoint ZABCDEditor::GetMinimalContentSize() {
  return {ScaleX(300), ScaleY(300)};
}

// The client area less the marker's radius, so that the whole circle stays visible at the
// extremes. With a radius of 8 and a client area from 0 to 300, the marker's centre runs from 8 to
// 292.
ZRect ZABCDEditor::GetPad() const {
  return ClientRect.Grown(-GetMarkerRadius());
}

// The inverse of MoveMarkerTo, rounded down to whole pixels. With a pad that starts at 8 and is
// 284 wide, a position of 0.25 gives 8 + 71 = 79.
ZPoint ZABCDEditor::GetMarker() const {
  const ZRect pad = GetPad();
  return {pad.left + static_cast<int>(pad.Width() * position.x), pad.top + static_cast<int>(pad.Height() * position.y)};
}

// The larger of the two distances counts, so the sensitive area is a square around the circle:
// with a radius of 8, an offset of (8, 8) still hits.
bool ZABCDEditor::IsOnMarker(ZPoint point) const {
  const ZPoint offset = point - GetMarker();
  return std::max(std::abs(offset.x), std::abs(offset.y)) <= GetMarkerRadius();
}

// Points beyond the pad are clamped to its edge, so the morph gets values from 0 to 1 for them
// too. The distance is taken as a double to avoid an integer division, which would leave little
// but 0 and 1.
void ZABCDEditor::MoveMarkerTo(ZPoint point) {
  const ZRect pad = GetPad();
  const auto fraction = [](double distance, int length) { return std::clamp(distance / length, 0.0, 1.0); };
  position = {fraction(point.x - pad.left, pad.Width()), fraction(point.y - pad.top, pad.Height())};
  Invalidate();
  morph.Apply(position.x, position.y);
  // Comes after Apply, so that the owner is laid out with the blended settings.
  if (ZControl* const owner = TopLevel.GetOwner()) owner->UpdateLayout();
}

// A drag lasts as long as `grabOffset` holds a value. Moves and releases outside a drag, and
// presses outside the client area, go to the base class.
bool ZABCDEditor::ProcessInput(const ZSystemEvent& event) {
  const ZPoint pointer = ToControl(event);
  if (event.Type == ZSystemEvent::LeftDown && ClientRect.Contains(pointer.x, pointer.y)) {
    // A press on the marker leaves it where it is, so that merely grabbing it does not alter the
    // blend.
    if (!IsOnMarker(pointer)) MoveMarkerTo(pointer);
    // Measured after the jump, against where the marker really went. If it is at 100 and is
    // grabbed at 105, the offset is 5, and a pointer at 125 takes it to 120. A press at 2 beside a
    // pad that starts at 8 gives -6.
    grabOffset = pointer - GetMarker();
  } else if (event.Type == ZSystemEvent::MouseMove && grabOffset) {
    MoveMarkerTo(pointer - *grabOffset);
  } else if (event.Type == ZSystemEvent::LeftUp && grabOffset) {
    grabOffset.reset();
  } else {
    return ZWindow::ProcessInput(event);
  }
  return true;
}

void ZABCDEditor::CancelPress() {
  // Without this, later mouse moves would go on dragging the marker. The blend reached so far
  // stays applied.
  grabOffset.reset();
  ZWindow::CancelPress();
}

ZCursorChoice ZABCDEditor::GetCursor(ZPoint point) {
  // During a drag the pointer can leave the marker, which stops at the edge of the pad, so the
  // cursor must not depend on the hit test then.
  if (grabOffset) return ZStdCursor::Hollow;
  return IsOnMarker(point) ? ZStdCursor::Move : ZWindow::GetCursor(point);
}

// The marker is drawn last, so that it stays on top of the guide lines and the corner boxes.
void ZABCDEditor::Paint(ZDrawer& drawer) {
  const auto [left, top, right, bottom] = ClientRect;
  const ZPoint center{(left + right) / 2, (top + bottom) / 2};
  const ZColor blue = AdaptToGround(drawer, GetColor(ZStdColor::Blue)), shape = GetColor(ZStdColor::Shape);
  const std::pair<ZPoint, ZPoint> lines[] = {{{left, top}, {right, bottom}},
                                             {{left, bottom}, {right, top}},
                                             {{center.x, top}, {center.x, bottom}},
                                             {{left, center.y}, {right, center.y}}};
  for (const auto& [from, to] : lines) {
    drawer.MoveTo(from);
    drawer.LineTo(to, Faded(blue, 80), Blend);
  }
  drawer.FillCircle(center, ScaleY(3), blue, Blend);
  PaintCorners(drawer);

  const ZPoint marker = GetMarker();
  drawer.FillCircle(marker, GetMarkerRadius(), Faded(shape, 60), Blend);
  drawer.Circle(marker, GetMarkerRadius(), shape, Blend);
  drawer.FillCircle(marker, ScaleY(2), shape, Blend);
}

void ZABCDEditor::PaintCorners(ZDrawer& drawer) const {
  const int size = 2 * GetMarkerRadius();
  for (int corner = 0; corner < std::ssize(CornerNames); corner++) {
    // Bit 0 selects the right side and bit 1 the bottom, so index 2, "C", is at the bottom left.
    // The added 1 makes the last column of the box fall on ClientRect.right: with right = 299 and
    // a size of 16 it covers 284 to 299.
    const int left = corner & 1 ? ClientRect.right - size + 1 : ClientRect.left;
    const int top = corner & 2 ? ClientRect.bottom - size + 1 : ClientRect.top;
    const ZRect box = ZRect::FromSize({left, top}, {size, size});
    // At full strength the blue would hide the letter and the marker.
    drawer.FillRectangle(box, Faded(GetColor(ZStdColor::Blue), 96), Blend);
    drawer.AlignedTextOut(GetFont(), box, CornerNames[corner],
                          ZTextFlags::Center | ZTextFlags::Middle | ZTextFlags::SingleLine, GetColor(ZStdColor::Text),
                          Blend);
  }
}

void ShowABCDMorphing(ZShellEditor& editor, std::function<void()> onClosed) {
  // Shared because std::function needs copyable captures. The closing handler holds a reference
  // too, so the morph that the window refers to lives until the result has been dealt with.
  const auto morph = std::make_shared<ZSettingsMorph>(editor.Shell);
  const auto finish = [&editor, morph](int result) {
    if (result != ZResult::Ok) return morph->Cancel();
    const int active = editor.Shell.GetActiveSlot();
    // Slots from "E" on are not sources of the blend, so it can stay there without a question.
    // Without a host window nothing is asked either, and the blend stays in the active slot.
    if (active < std::ssize(CornerNames) && editor.GetHostWindow() && AskForSlotE(editor, active)) morph->MoveToSlotE();
  };
  ShowDialog(editor, std::make_unique<ZABCDEditor>(editor, *morph),
             [finish, onClosed = std::move(onClosed)](int result) {
               // The morph is settled first, so that `onClosed` finds the slot that is active in
               // the end.
               finish(result);
               onClosed();
             });
}
