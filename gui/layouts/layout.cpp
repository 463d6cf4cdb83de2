/*
 * Keeps the books and does the size arithmetic that the layout classes build on. A control enters
 * through PrepareControl and AddControl, and its OwnerLayout must agree with the Controls list
 * that holds it. When sizes are computed, GetCurrentSize or GetMinimalSize measures one control,
 * and AddStrip folds a finished strip into the ZLayoutSizes that the layouts of an owner add to in
 * turn.
 */
#include "gui/layouts/layout.h"

#include "core/base/exception.h"
#include "core/xml/xml_item.h"
#include "gui/layouts/axis.h"

namespace {

void Release(ZControl& control) {
  control.PlacedByParent = false;
  control.OwnerLayout = nullptr;
}

ZPoint AddBorder(ZPoint size, const ZControl& control) {
  return size + control.LayoutBorder + control.LayoutBorder;
}

}  // namespace

ZLayout::~ZLayout() {
  for (ZControl* control : Controls) Release(*control);
}

void ZLayout::AddControl(ZControl& control) {
  // Leaving the old layout first keeps the control in one list. If the old layout is this one, the
  // control moves to the end.
  if (control.OwnerLayout) control.OwnerLayout->RemoveControl(control);
  Controls.push_back(&control);
  control.OwnerLayout = this;
  control.PlacedByParent = true;
  if (DefaultBorder.x >= 0) control.LayoutBorder.x = DefaultBorder.x;
  if (DefaultBorder.y >= 0) control.LayoutBorder.y = DefaultBorder.y;
}

void ZLayout::PrepareControl(ZControl& control) {
  AddControl(control);
  control.LayoutSpace = 0;
}

void ZLayout::RemoveControl(ZControl& control) {
  // The check comes before Release, so a control held by another layout keeps its link to it.
  if (std::erase(Controls, &control) == 0) throw ZException(Translate("Index out of range."));
  Release(control);
}

int ZLayout::ReadLength(const ZXMLItem& item, const char* name, int missing) {
  return static_cast<int>(item.GetInteger(name, missing, INT16_MIN, INT16_MAX));
}

void ZLayout::LoadFromXml(const ZXMLItem& item) {
  Space = ReadLength(item, "layoutspace", Space);
  DefaultBorder = {ReadLength(item, "deflayoutborderx", DefaultBorder.x),
                   ReadLength(item, "deflayoutbordery", DefaultBorder.y)};
}

int ZLayout::GetSpacing() const {
  return Controls.empty() ? 0 : Owner.GetMetric(ZStyleMetric::DefLayoutSpace) + Space;
}

ZPoint ZLayout::GetCurrentSize(const ZControl& control) {
  return AddBorder(control.Plastic ? control.MinSize : control.GetSize(), control);
}

ZPoint ZLayout::GetMinimalSize(const ZControl& control) {
  ZPoint size = control.MinSize;
  // With ratio 0 the present size is also the minimum: MinSize.x 50, width 80 and a border of 4 on
  // both sides need 88.
  if (!control.Plastic) {
    if (control.LayoutRatio.x == 0) size.x = std::max(size.x, control.GetSize().x);
    if (control.LayoutRatio.y == 0) size.y = std::max(size.y, control.Size.y);
  }
  size = AddBorder(size, control);
  return {size.x, control.IsCollapsed() ? 0 : size.y};
}

void ZLayout::AddStrip(ZLayoutSizes& sizes, bool column, int thickness, int length) const {
  const auto along = ZLayoutAxis(column).of, across = ZLayoutAxis(!column).of;
  const int spacing = GetSpacing();
  sizes.sum.*across += thickness + spacing;
  sizes.rest.*across -= thickness + spacing;
  // With spacing 5, a strip 20 thick takes 25 out of `rest`. If `rest` was 22, 3 pixels of the
  // spacing are spare; if it was 30, 5 remain there and none are spare.
  sizes.spare.*across = std::max(std::min(-(sizes.rest.*across), spacing), 0);
  sizes.spare.*along = 0;
  sizes.rest.*across = std::max(sizes.rest.*across, 0);
  sizes.rest.*along = std::max(sizes.rest.*along, length);
}

uint8_t ZLayout::GetWeightedExpandFlags(ZControl& control) {
  return control.GetExpandFlags() &
         ((control.LayoutRatio.x > 0 ? ZExpand::X : 0) | (control.LayoutRatio.y > 0 ? ZExpand::Y : 0));
}
