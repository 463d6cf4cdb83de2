/*
 * Runs a small value control in one of two modes: a left click opens a menu of the values, or the
 * base class drags the value and a double click opens the text entry. ProcessInput notes the
 * value's position around each click before passing events on, so that a double click can take
 * back what its first click moved. Painting adds a line that shows the value, unless the control
 * has no background.
 */
#include "gui/widgets/value_button.h"

#include "core/values/relative_edit.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/value_help.h"
#include "gui/widgets/widget_support.h"

ZValueButton::ZValueButton(ZControl* parent, const ZString& name, ZValueHolder value)
    : ZDraggedValue(parent, name, ZControlType::Edit, {}, std::move(value)),
      ItemMenuMode(HasItemMenu() && GetValue()->GetStepCount() < 20) {
  // Copied only once: changing ItemMenuMode later leaves TextEntryEnabled as it is.
  TextEntryEnabled = !ItemMenuMode;
}

bool ZValueButton::ProcessInput(const ZSystemEvent& event) {
  const double position = [this] {
    const ZRelativeEdit edit;  // what a modulator moves is no drag
    return GetValue() ? GetValue()->GetNormalized() : 0;
  }();
  if (event.Type == ZSystemEvent::LeftDown) beforeClick.Store(event, position);
  if (event.Type == ZSystemEvent::LeftUp) clickEnd = position;
  if (event.Type == ZSystemEvent::LeftDoubleClick && TextEntryEnabled) {
    // If the first click slips from 0.50 to 0.52, the release stores 0.52 and the double click
    // restores 0.50 before the text entry opens. A position that differs from the one at release
    // was changed by something else and is kept.
    if (const double* before = beforeClick.Find(event); before && *before != position && position == clickEnd)
      SetNormalizedValue(*before);
    EditValueAsText();
    return true;
  }
  if (ItemMenuMode) {
    // Swallowing the press keeps the base class from starting a drag. The menu waits for the
    // release, while the wheel, keys and other buttons still reach the base class.
    if (event.Type == ZSystemEvent::LeftDown) return true;
    if (event.Type == ZSystemEvent::LeftUp) {
      if (EndsClick(event)) ShowValueMenu();
      return true;
    }
  }
  return ZDraggedValue::ProcessInput(event);
}

ZCursorChoice ZValueButton::GetCursor(ZPoint at) {
  return ItemMenuMode ? ZStdCursor::Link : ZDraggedValue::GetCursor(at);
}

void ZValueButton::PaintBackground(ZDrawer& drawer) {
  if (GetControlType() != ZControlType::NoBackground) return ZDraggedValue::PaintBackground(drawer);
  PaintOverlay(*this, drawer, drawer.GetStyleColor(ZStdColor::Shape), GetDrawState() & ~ZDrawState::Clicked);
}

void ZValueButton::Paint(ZDrawer& drawer) {
  if (GetControlType() != ZControlType::NoBackground && GetValue()) PaintLine(drawer);
  ZDraggedValue::Paint(drawer);
}

void ZValueButton::PaintLine(ZDrawer& drawer) const {
  const Range range = GetStyledRange();
  // With a height of 20 and a line of 2 pixels, bottom is 17 and the line fills rows 16 and 17.
  const int height = ScaleY(2), inset = ScaleX(4), bottom = GetSize().y - 1 - height;  // inside the frame
  const auto draw = [&](double from, double to, ZColor color) {
    const int first = inset, last = GetSize().x - 1 - inset;
    const ZRect line = {PixelAt(from, first, last), bottom - height + 1, PixelAt(to, first, last), bottom};
    if (line.left < line.right) drawer.FillRoundRectangle(line, 1, color, ZColorOp::Alphablend);
  };
  const ZColor shape = drawer.GetStyleColor(ZStdColor::Shape);
  // Sorting the ends lets the line run either way from the neutral point: neutral 0.5 and value
  // 0.2 give 0.2 to 0.5. At the neutral point both ends meet and only the faint full line shows.
  // minmax returns references, so its arguments must be variables that outlive this statement, as
  // the members of range do.
  const auto [from, to] = std::minmax(range.neutral, range.end);
  draw(0, 1, Faded(shape, 20));
  draw(from, to, IsEnabledInTree() ? drawer.GetStyleColor(ZStdColor::Highlight) : Faded(shape, 60));
}

void ZValueButton::GetUsageHelp(ZXMLItem& item) const {
  using namespace ZValueHelp;
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Value button",
                 "Value button is an alternative to the tracker and its main advantage is that it is very small. In "
                 "some cases the button simply serves as a clickable item and a menu is shown when clicked. However "
                 "mouse wheel and other controls still do work.",
                 {ItemMenuMode ? "<control>Left mouse button</control> shows a menu of the values." : Change, Reset,
                  FineSteps, Ends,
                  IfTextEntry("<control>Shift + left mouse button</control> or <control>double-click using left mouse "
                              "button</control> lets you edit the value as text.")});
}
