/*
 * Lets several controls take turns in one place. ShowOnly picks the visible one and Arrange places
 * it, while sizes and expand flags are collected from hidden controls too, so that the place suits
 * whichever is shown.
 */
#include "gui/layouts/switch_layout.h"

#include "gui/layouts/axis.h"

void ZLayoutSwitch::ShowOnly(ZControl* control, bool relayout) {
  if (Controls.empty()) return;
  {
    // The inner block ends the suspension before UpdateLayout runs. A null `control` equals no
    // member, so all of them are hidden.
    const ZSuspendLayout suspended(Owner);
    for (ZControl* member : Controls) member->SetVisible(member == control);
  }
  if (relayout) Owner.Window->UpdateLayout();
}

ZRect ZLayoutSwitch::Arrange(ZRect rect) {
  const auto found = std::ranges::find_if(Controls, &ZControl::IsVisible);
  if (found == Controls.end()) return rect;
  ZControl& shown = **found;
  ZRect cell = rect;
  for (const ZLayoutAxis axis : {ZLayoutAxis(false), ZLayoutAxis(true)}) {
    if (shown.LayoutRatio.*axis.of != 0) continue;
    const int last = rect.*axis.first + shown.GetSize().*axis.of - 1;
    cell.*axis.last = std::min(rect.*axis.last, last);
    rect.*axis.first = std::min(rect.*axis.last, last + GetSpacing());
  }
  shown.PlaceInRect(cell);
  return shown.LayoutRatio.x > 0 && shown.LayoutRatio.y > 0 ? ZRect() : rect;
}

void ZLayoutSwitch::ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) {
  int height = 0;
  // The height comes first, because the width of a plastic control is computed from it.
  for (ZControl* control : Controls) height = std::max(height, computer(*control).y);
  for (ZControl* control : Controls)
    sizes.rest.x = std::max(
        sizes.rest.x, control->Plastic ? control->ComputePlasticSizeWithBorder(true, height) : computer(*control).x);
  sizes.rest.y = std::max(sizes.rest.y, height);
  // The strips before this layout now have something after them, so their spacing is needed.
  sizes.spare = {};
}

uint8_t ZLayoutSwitch::GetExpandFlags() const {
  uint8_t flags = 0;
  for (ZControl* control : Controls) flags |= control->GetExpandFlags();
  return flags;
}
