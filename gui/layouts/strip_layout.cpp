/*
 * Lines up controls in a row or column and shares the free length by their ratios. To compute
 * sizes, GetThickness finds the extent across the strip, Measure adds up the lengths at that
 * thickness, and GetLength turns them into the length needed. ArrangeStrip calls Measure again for
 * the real strip, because Measure also writes the lengths of plastic controls, which are then read
 * back. Edge strips return the area beside them, while ZLayoutClient leaves nothing.
 */
#include "gui/layouts/strip_layout.h"

#include "gui/layouts/axis.h"

void ZLayoutSideBase::MoveToFront(ZControl& control) {
  std::ranges::stable_partition(Controls, [&](const ZControl* member) { return member == &control; });
}

void ZLayoutSideBase::LoadControlAttributes(ZControl& control, const ZXMLItem& item) {
  control.LayoutSpace = ReadLength(item, "space", control.LayoutSpace);
}

int ZLayoutSideBase::GetWeight(const ZControl& control) const {
  // A collapsed control in a column gets no share of the height, but in a row it keeps its share
  // of the width. Negative ratios count as 0.
  return vertical && control.IsCollapsed() ? 0 : std::max(control.LayoutRatio.*ZLayoutAxis(vertical).of, 0);
}

int ZLayoutSideBase::GetThickness(SizeComputer computer) const {
  // Starting at -1 lets callers tell a strip without visible controls from a row of collapsed
  // ones, whose minimal thickness is 0.
  int thickness = -1;
  for (ZControl* control : Controls)
    if (control->IsVisible()) thickness = std::max({thickness, computer(*control).*ZLayoutAxis(!vertical).of, 0});
  return thickness;
}

ZLayoutSideBase::Totals ZLayoutSideBase::Measure(int thickness, SizeComputer computer) {
  const auto along = ZLayoutAxis(vertical).of, across = ZLayoutAxis(!vertical).of;
  const int spacing = GetSpacing();
  Totals totals;
  for (ZControl* control : Controls) {
    if (!control->IsVisible()) continue;
    const int weight = GetWeight(*control);
    totals.weights += weight;
    // Spacing is counted once per visible control, which is one gap too many; GetLength and
    // ArrangeStrip take it off again.
    totals.fixed += control->LayoutSpace + spacing;
    if (control->Plastic) {
      control->Size.*along =
          control->ComputePlasticSizeWithBorder(!vertical, thickness - 2 * control->LayoutBorder.*across);
      (weight != 0 ? totals.plasticGrowing : totals.fixed) += control->Size.*along + 2 * control->LayoutBorder.*along;
    } else if (weight == 0) {
      totals.fixed += computer(*control).*along;
    }
  }
  return totals;
}

int ZLayoutSideBase::GetLength(int fixed, int weights, SizeComputer computer) const {
  int shared = 0;
  for (ZControl* control : Controls) {
    if (!control->IsVisible() || control->Plastic) continue;
    const int size = computer(*control).*ZLayoutAxis(vertical).of, weight = GetWeight(*control);
    // Finds the total length whose share for this control is its size. For size 10 and weight 3 of
    // 4, 40 / 3 gives 13, whose share is 9, so the total becomes 14 with a share of 10.
    int length = GetShare(size, weights, weight);
    // Shares are rounded down, and one pixel too few makes a text wrap.
    if (weight > 0 && GetShare(length, weight, weights) < size) length++;
    shared = std::max(shared, length);
  }
  return std::max(fixed + shared - GetSpacing(), 0);
}

void ZLayoutSideBase::ArrangeStrip(const ZRect& strip) {
  const ZLayoutAxis axis(vertical);
  const int spacing = GetSpacing();
  Totals totals = Measure(axis.Other().Length(strip), GetCurrentSize);
  // `plasticGrowing` is not subtracted: a plastic control with a weight gets a share here instead
  // of its measured length.
  int free = std::max(axis.Length(strip) - totals.fixed + spacing, 0);
  ZRect cell = strip;
  for (ZControl* control : Controls) {
    if (!control->IsVisible()) continue;
    int length = control->GetSize().*axis.of + 2 * control->LayoutBorder.*axis.of;
    if (const int weight = GetWeight(*control)) {
      // Taking share and weight out of the remainder loses no pixels: 100 for three weights of 1
      // gives 33, 33 and 34.
      length = GetShare(free, weight, totals.weights);  // the last one gets what rounding left over
      free -= length;
      totals.weights -= weight;
    }
    cell.*axis.last = cell.*axis.first + length - 1;
    control->PlaceInRect(cell);
    cell.*axis.first += length + control->LayoutSpace + spacing;
  }
}

uint8_t ZLayoutSideBase::CollectExpandFlags() const {
  uint8_t flags = 0;
  for (ZControl* control : Controls)
    if (control->IsVisible()) flags |= GetWeightedExpandFlags(*control);
  return flags;
}

ZLayoutSide::ZLayoutSide(ZControl& owner, Side side)
    : ZLayoutSideBase(owner, side == Side::Left || side == Side::Right),
      atEnd(side == Side::Right || side == Side::Bottom) {}

// Must run before GetThickness, which reads the MinSize of a plastic control. Hidden controls
// count as well, so a second control in the list turns this off even when it is not shown.
void ZLayoutSide::FitLonePlasticControl(int length) {
  if (Controls.size() != 1) return;
  if (ZControl& control = *Controls.front(); control.Plastic && control.IsVisible())
    control.MinSize.*ZLayoutAxis(!vertical).of = control.ComputePlasticSizeWithBorder(vertical, length);
}

ZRect ZLayoutSide::Arrange(ZRect rect) {
  const ZLayoutAxis across(!vertical);
  FitLonePlasticControl(across.Other().Length(rect));
  const int thickness = GetThickness(GetCurrentSize);
  // Without any thickness no control is placed, and the area is passed on without losing the
  // spacing.
  if (thickness < 1) return rect;
  ZRect strip = rect;
  if (atEnd) {
    // For a bottom strip 20 thick with spacing 5 in an area from 0 to 99, the strip is 80 to 99
    // and the rest ends at 74.
    strip.*across.first = rect.*across.last - thickness + 1;
    rect.*across.last -= thickness + GetSpacing();
  } else {
    strip.*across.last = rect.*across.first + thickness - 1;
    rect.*across.first += thickness + GetSpacing();
  }
  ArrangeStrip(strip);
  return rect;
}

void ZLayoutSide::ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) {
  const int thickness = GetThickness(computer);
  if (thickness < 0) return;
  const Totals totals = Measure(thickness, computer);
  const int length = GetLength(totals.fixed, totals.weights, computer);
  if (thickness > 0) return AddStrip(sizes, vertical, thickness, length);
  // Collapsed controls take no height, but may be opened at any time: their width is kept for them.
  const auto along = ZLayoutAxis(vertical).of;
  sizes.rest.*along = std::max(sizes.rest.*along, length);
}

void ZLayoutSide::ComputeMinimalSize(ZLayoutSizes& sizes) {
  // There is no rectangle in this pass, so the owner's minimal client size serves as the strip's
  // length.
  FitLonePlasticControl(vertical ? Owner.ScaleY(Owner.MinClientSize.y) : Owner.ScaleX(Owner.MinClientSize.x));
  ZLayout::ComputeMinimalSize(sizes);
}

uint8_t ZLayoutSide::GetExpandFlags() const {
  return CollectExpandFlags() & (vertical ? ZExpand::Y : ZExpand::X);
}

ZRect ZLayoutClient::Arrange(ZRect rect) {
  ArrangeStrip(rect);
  return {};
}

void ZLayoutClient::ComputeSize(ZLayoutSizes& sizes, SizeComputer computer) {
  const int thickness = GetThickness(computer);
  if (thickness < 0) return;
  const Totals totals = Measure(thickness, computer);
  // Plastic controls with a weight count with their measured length here, whereas ZLayoutSide
  // leaves it out.
  AddStrip(sizes, vertical, thickness, GetLength(totals.fixed + totals.plasticGrowing, totals.weights, computer));
  sizes.spare = {};
}
