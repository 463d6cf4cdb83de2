/*
 * Turns mouse input into values for a slider with one value or an interval, and keeps the text
 * boxes of trackers in a column equally wide. A press without Ctrl starts an absolute drag, in
 * which MoveToPointer sets the value from the pointer on the press and on each move. Ctrl drags
 * and events not handled here go to ZDraggedValue. The state of a drag lives in the base class's
 * drag, which BeginDrag must set before MoveToPointer reads it.
 */
#include "gui/widgets/tracker.h"

#include "gfx/drawer.h"
#include "gui/base/style.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/value_help.h"

ZTracker::ZTracker(ZControl* parent, const ZString& name, ZValueHolder value, ZValueHolder maxValue)
    : ZDraggedValue(parent, name, ZControlType::Tracker,
                    {.stepsPerPixel = 1, .stepsPerNotch = 4, .escapeRestores = true}, std::move(value),
                    std::move(maxValue)) {}

bool ZTracker::IsOnValueText(ZPoint at) const {
  return GetStyle().GetTrackerValueButtonRect(*this).Contains(at.x, at.y);
}

// Keeps the order of Children, so all trackers of a column agree on which is first. The caller
// must have EnableValueButton set: a tracker without it is filtered out itself, and the result
// could be empty.
std::vector<const ZTracker*> ZTracker::GetColumn() const {
  if (!Parent) return {this};
  std::vector<const ZTracker*> column;
  // A hidden tracker is skipped by the others but still finds itself. Single values and intervals
  // form separate columns even at the same position.
  for (const ZControl* sibling : Parent->Children)
    if (const auto* tracker = dynamic_cast<const ZTracker*>(sibling);
        tracker && (tracker->IsVisible() || tracker == this) && tracker->EnableValueButton &&
        tracker->ShowsInterval() == ShowsInterval() && tracker->AbsPos.x == AbsPos.x && tracker->Size.x == Size.x)
      column.push_back(tracker);
  return column;
}

void ZTracker::UpdatePlacement() {
  if (EnableValueButton) {
    // The boxes of a column line up. Its first tracker is placed first, and measures for all.
    const std::vector<const ZTracker*> column = GetColumn();
    // If the texts of a column need 30, 42 and 36 pixels, the first tracker stores 42 and the
    // others copy it. This happens before the base class places the control, so code there that
    // asks GetValueTextWidth gets the new width.
    if (column.front() != this) {
      valueTextWidth = column.front()->valueTextWidth;
    } else {
      valueTextWidth = 0;
      for (const ZTracker* tracker : column) valueTextWidth = std::max(valueTextWidth, tracker->MeasureValueText());
    }
  }
  ZDraggedValue::UpdatePlacement();
}

int ZTracker::MeasureValueText() const {
  if (!GetValue()) return 0;
  // Measured at fixed positions, so that the track keeps its length during a drag: enough to meet each of 17 names.
  constexpr int Steps = 16;
  ZDrawer drawer = CreateDrawer();
  int width = 0;
  for (int step = 0; step <= Steps; step++) {
    // The division has to be done in double: step 4 stands for 0.25, where integers would give 0
    // for all steps but the last.
    const ZContentData text{.text = GetValue()->GetDisplayTextOf(step / double{Steps}),
                            .border = ZPoint{ScaleX(GetMetric(ZStyleMetric::ValueBorderX) ? 5 : 3), 0}};
    width = std::max(width, text.ComputeSize(drawer).x);
  }
  return width;
}

bool ZTracker::ProcessInput(const ZSystemEvent& event) {
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      Press(Button::Left, event);
      return true;
    case ZSystemEvent::RightDown:
      Press(Button::Right, event);
      return true;
    case ZSystemEvent::RightUp: {
      // Read before EndDrag, which finishes the drag it looks at. A right drag that has moved the
      // top limit must not open the text entry on release.
      const bool positioned = drag && drag->absolute;
      EndDrag(Button::Right);
      if (!RightPressed || !GetMaxValue()) break;
      if (!positioned && AsksForTextEntry(ToControl(event), event.ClickKeys())) EditValueAsText(Limit::Top);
      return true;
    }
    case ZSystemEvent::MouseMove:
      // Fine drags are not absolute and are left to the base class.
      if (!drag || !drag->absolute) break;
      // While a restored value is being kept, the move is swallowed without setting anything,
      // otherwise the next movement would undo the restoring.
      if (!KeepsRestoredValue(event)) MoveToPointer(event);
      return true;
    default:
      break;
  }
  return ZDraggedValue::ProcessInput(event);
}

// The order of the tests matters. Ctrl comes first, so a fine drag can start anywhere, even with
// the right button on a single value. PressText then gets its chance before the value jumps to the
// pointer.
void ZTracker::Press(Button button, const ZSystemEvent& event) {
  if (event.Ctrl()) return BeginDrag(button, event);
  if (button == Button::Right && !GetMaxValue()) return SetDefaultValue();  // on its number, too
  if (PressText(event)) return;
  BeginDrag(button, event, true);
  MoveToPointer(event);
}

// Reads drag without a check, so it may only be called during a drag. The button that started the
// drag decides which limit moves.
void ZTracker::MoveToPointer(const ZSystemEvent& event) {
  SetNormalizedValue(GetStyle().GetTrackerValueAt(*this, ToControl(event).x),
                     HeldLimit(drag->button == Button::Right ? Limit::Top : Limit::Bottom));
}

void ZTracker::GetUsageHelp(ZXMLItem& item) const {
  using namespace ZValueHelp;
  ZControl::GetUsageHelp(item);
  const char* description =
      "Tracker (also known as a slider) is an alternative to common knob control. However the tracker is typically "
      "quite small, easy to use and capable of quite high precision and in most cases provides immediate text or "
      "similar representation of value you are editing.";
  // Only a single value lists Reset, because in an interval the right button moves the top limit.
  if (!GetMaxValue())
    return WriteUsageHelp(item, "Tracker", description,
                          {"<control>Click/drag using left mouse button</control> to change the value.", Reset,
                           FineSteps, Ends, UndoDrag, IfTextEntry(NumberEntry)});
  WriteUsageHelp(
      item, "Interval tracker", description,
      {"<control>Click/drag using left mouse button</control> to change the bottom limit.",
       IfTextEntry("<control>Shift + left mouse button</control> lets you edit the bottom value as text."),
       "<control>Click/drag using right mouse button</control> to change the top limit.",
       IfTextEntry("<control>Shift + right mouse button</control> lets you edit the top value as text."),
       "<control>Mouse wheel</control>, <control>arrow keys</control> and vertical drag using <control>middle mouse "
       "button</control> or using <control>left mouse button while holding Ctrl</control> modifies the bottom limit "
       "more accurately.",
       UndoDrag,
       "After <control>Tab</control>, <control>Home key</control> configures minimal possible value, conversely "
       "<control>End key</control> sets the maximal one to the bottom limit. Hold <control>Alt key</control> to apply "
       "remarked tasks to the top limit."});
}
