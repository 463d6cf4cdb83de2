/*
 * Maps a view onto a continuous range to a scroll bar that counts in integers, and back. The
 * setters, the zoom methods and the loaders compute a wished-for view and pass it through SetRange
 * to UpdateScrollBar, which clamps it and brings the bar, buttons and bound variables in line. In
 * the other direction, a move of the bar comes in through FollowScrollBar and takes the same path.
 * The doubles held here are the true view; the bar has just a rounded copy.
 */
#include "gui/widgets/zoomer.h"

#include <cmath>

#include "core/base/rounding.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

namespace {

/// The scroll bar counts in whole numbers: the zoomer's range is mapped onto this many of them.
constexpr int BarUnits = 0x3FFFFFFF;

}  // namespace

// Starts with the whole range in view. The bar must exist before the buttons, which are placed by
// its orientation, and the buttons before UpdateScrollBar, which enables or disables them.
ZZoomer::ZZoomer(ZControl* parent, const ZString& name, ZOrientation orientation, double minimum, double maximum,
                 uint8_t buttons, double minimalPageSize)
    : ZControl(parent, name),
      minimum(minimum),
      maximum(maximum),
      minimalPageSize(minimalPageSize),
      position(minimum),
      pageSize(maximum - minimum),
      scrollBar(Add<ZScrollBar>("ScrollBar", orientation)) {
  TabStop = false;
  SetControlType(ZControlType::Empty);
  SetClientControl(&scrollBar);
  scrollBar.WheelSteps = 1;  // a step is a good part of the page
  scrollBar.OnNotify.AddHandler(this, [this](auto&) { FollowScrollBar(true); });
  CreateButtons(buttons);
  UpdateScrollBar();
}

ZZoomer::ZZoomer(ZControl* parent, const ZString& name)
    : ZZoomer(parent, name, ZOrientation::Vertical, 0, 1, ZZoomerButtons::None, 0.1) {}

// Skips buttons that exist already, so a later call adds just the missing ones.
void ZZoomer::CreateButtons(uint8_t buttons) {
  if (buttons & ZZoomerButtons::ZoomDefault && !defaultButton)
    defaultButton = &AddButton("ZoomDefault", ZStdIcon::ZoomDefault, &ZZoomer::ZoomDefault);
  if (buttons & ZZoomerButtons::ZoomOut && !zoomOutButton)
    zoomOutButton = &AddButton("ZoomOut", ZStdIcon::ZoomOut, &ZZoomer::ZoomOut);
  if (buttons & ZZoomerButtons::ZoomIn && !zoomInButton)
    zoomInButton = &AddButton("ZoomIn", ZStdIcon::ZoomIn, &ZZoomer::ZoomIn);
}

// The side is chosen once, from the bar's orientation at this moment; turning the bar later does
// not move the button.
ZButton& ZZoomer::AddButton(const ZString& name, ZStdIcon icon, void (ZZoomer::*action)(bool)) {
  auto& side = AddLayout<ZLayoutSide>(scrollBar.IsHorizontal() ? ZLayoutSide::Side::Right : ZLayoutSide::Side::Bottom);
  auto& button = side.Add<ZButton>(name, ZContentData{.image = icon, .imageAlpha = 130});
  button.OnClicked.AddHandler(this, [this, action](auto&) { (this->*action)(true); });
  button.SetControlType(ZControlType::NoBackground);
  button.UseParentHelp = true;
  button.TabStop = false;
  button.LayoutPlacement = ZAlignment::CenterCenter;
  return button;
}

void ZZoomer::UpdateScrollBar(bool notify) {
  const double range = maximum - minimum;
  // The page is clamped first because the limit of the position depends on it. In a range of 0 to
  // 1, position 0.9 with page 0.3 ends up at 0.7.
  pageSize = std::max(minimalPageSize, std::min(pageSize, range));
  position = std::max(minimum, std::min(position, maximum - pageSize));

  // An empty range would divide by zero.
  const double scale = std::abs(range) < 1e-50 ? 1 : 1 / range;
  const double pageUnits = pageSize * scale * BarUnits;
  // In a range of 0 to 1, a page of 0.5 takes about half of BarUnits. A tiny page still gets one
  // unit.
  scrollBar.SetRange(0, BarUnits - 1, ToInteger<int>((position - minimum) * scale * BarUnits),
                     RoundHalfUp(std::max(1.0, pageUnits)));
  scrollBar.LineStep = ToInteger<int>(LineFraction * pageUnits);

  if (zoomInButton) zoomInButton->SetEnabled(pageSize > minimalPageSize);
  for (ZButton* button : {zoomOutButton, defaultButton})
    if (button) button->SetEnabled(pageSize < range);
  // Written before the notification is posted, and also without one, so that handlers find the new
  // ends here.
  if (BoundStart) *BoundStart = position;
  if (BoundEnd) *BoundEnd = position + pageSize;

  if (!notify) return;
  PostNotify();
  if (RepaintTarget) RepaintTarget->Invalidate();
}

// The inverse of the mapping in UpdateScrollBar. The page is taken from the field and not from the
// bar, so scrolling does not change it by rounding.
void ZZoomer::FollowScrollBar(bool notify) {
  SetView(minimum + (maximum - minimum) * (static_cast<double>(scrollBar.Position) / BarUnits), pageSize, notify);
}

void ZZoomer::SetView(double newPosition, double newPageSize, bool notify) {
  SetRange(minimum, maximum, newPosition, newPageSize, notify);
}

void ZZoomer::SetRange(double newMinimum, double newMaximum, double newPosition, double newPageSize, bool notify) {
  // The difference of the bounds is infinite or NaN if either of them is, and also when two finite
  // bounds lie too far apart. One bad argument rejects the whole call, leaving the old view
  // complete.
  if (!std::isfinite(newMaximum - newMinimum) || !std::isfinite(newPosition) || !std::isfinite(newPageSize)) return;
  minimum = newMinimum;
  maximum = newMaximum;
  position = newPosition;
  pageSize = newPageSize;
  UpdateScrollBar(notify);
}

void ZZoomer::SetPosition(double newPosition, bool notify) {
  // An unchanged position ends here, without an update or a notification.
  if (newPosition != position) SetView(newPosition, pageSize, notify);
}

void ZZoomer::SetPageSize(double newPageSize, bool notify) {
  // The start of the view stays and its end moves, unless the clamp has to shift it.
  if (newPageSize != pageSize) SetView(position, newPageSize, notify);
}

void ZZoomer::SetMinimalPageSize(double size) {
  // A size that is not finite keeps the old one. A larger minimum may widen the current page at
  // once, without a notification.
  if (std::isfinite(size)) minimalPageSize = size;
  UpdateScrollBar();
}

// In a range of 0 to 10, the view 2 to 6 with ratio 0.2 gets a page of 2 and becomes 3 to 5, still
// centred on 4.
void ZZoomer::SetZoomRatio(double ratio, bool notify) {
  const double page = (maximum - minimum) * ratio;
  SetView(position + pageSize / 2 - page / 2, page, notify);
}

void ZZoomer::ZoomIn(bool notify) {
  ZoomInAt(position + pageSize / 2, notify);
}

void ZZoomer::ZoomOut(bool notify) {
  ZoomOutAt(position + pageSize / 2, notify);
}

void ZZoomer::ZoomInAt(double coordinate, bool notify) {
  // The distance from the start shrinks by the same factor as the page. With the view 0 to 10 and
  // coordinate 2, the new view is 0.4 to 8.4, and 2 still lies a fifth of the way in.
  SetView(coordinate - (coordinate - position) * ZoomFactor, pageSize * ZoomFactor, notify);
}

void ZZoomer::ZoomOutAt(double coordinate, bool notify) {
  // Undoes ZoomInAt by dividing. Near an end of the range the clamp shifts the view, and the
  // coordinate then moves within it.
  SetView(coordinate - (coordinate - position) / ZoomFactor, pageSize / ZoomFactor, notify);
}

void ZZoomer::ZoomDefault(bool notify) {
  SetView(minimum, maximum - minimum, notify);
}

void ZZoomer::LineStepBack(bool notify) {
  // The bar moves by its LineStep, which UpdateScrollBar derives from the page, and the view is
  // then read back from it.
  scrollBar.LineBack();
  FollowScrollBar(notify);
}

void ZZoomer::LineStepForward(bool notify) {
  scrollBar.LineForward();
  FollowScrollBar(notify);
}

void ZZoomer::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  // Comes before CreateButtons, which places the buttons by the orientation. The minimal page is
  // likewise read before ReadRange, whose clamp uses it and whose update sets the state of the new
  // buttons.
  scrollBar.SetOrientation(ReadFlag(item, "vertical", true) ? ZOrientation::Vertical : ZOrientation::Horizontal);
  CreateButtons(ZZoomerButtons::All);
  minimalPageSize = ReadNumber(item, "minpagesize", minimalPageSize);
  ReadRange(item, "position");
}

// The minimal page size is not part of the state. The names must match those in ReadRange and
// LoadState; a definition calls the position "position", a state "pos".
bool ZZoomer::SaveState(ZXMLItem& item) {
  ZControl::SaveState(item);
  item.SetAttribute("mmin", minimum);
  item.SetAttribute("mmax", maximum);
  item.SetAttribute("pos", position);
  item.SetAttribute("pagesize", pageSize);
  return true;
}

void ZZoomer::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  ReadRange(item, "pos");
}

// Missing attributes keep their current values: a new zoomer given just mmax = 100 still has a
// page of 1. The four numbers are set in one call, so the position is clamped to the new range and
// not to the old one.
void ZZoomer::ReadRange(const ZXMLItem& item, const char* positionName) {
  SetRange(ReadNumber(item, "mmin", minimum), ReadNumber(item, "mmax", maximum),
           ReadNumber(item, positionName, position), ReadNumber(item, "pagesize", pageSize));
}

void ZZoomer::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Zoomer", "Zoomer provides a simple way to zoom and move in an enlargeable view. ",
                 {"<control><img icon=zoomin> button</control> zooms-in.",
                  "<control><img icon=zoomout> button</control> zooms-out.",
                  "<control><img icon=zoomdefault> button</control> zooms to default ratio, which typically means full "
                  "zoom-out."});
}
