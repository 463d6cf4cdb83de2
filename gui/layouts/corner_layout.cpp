#include "gui/layouts/corner_layout.h"

#include "core/xml/xml_item.h"

namespace {

bool IsRight(int corner) {
  return corner & 1;
}
bool IsBottom(int corner) {
  return corner & 2;
}

ZLayoutSizes Measure(ZLayout& strip) {
  ZLayoutSizes sizes;
  strip.ComputeMinimalSize(sizes);
  return sizes;
}

}  // namespace

void ZLayoutCorner::Place(ZControl& control, ZLayoutCornerTarget target) {
  switch (target) {
    case ZLayoutCornerTarget::Left:
      return leftStrip.PrepareControl(control);
    case ZLayoutCornerTarget::Top:
      return topStrip.PrepareControl(control);
    case ZLayoutCornerTarget::Right:
      return rightStrip.PrepareControl(control);
    case ZLayoutCornerTarget::Bottom:
      return bottomStrip.PrepareControl(control);
    default:
      ZControl*& corner = corners.at(static_cast<size_t>(target));
      if (corner) RemoveControl(*corner);
      AddControl(control);
      control.LayoutPlacement = ZAlignment::CenterCenter;
      corner = &control;
  }
}

void ZLayoutCorner::RemoveControl(ZControl& control) {
  ZLayout::RemoveControl(control);
  std::ranges::replace(corners, &control, nullptr);
}

void ZLayoutCorner::LoadControlAttributes(ZControl& control, const ZXMLItem& item) {
  Place(control, ParseEnum<ZLayoutCornerTarget>(item.GetRequiredAttribute("target")));
  if (control.OwnerLayout != this) control.OwnerLayout->LoadControlAttributes(control, item);
}

ZLayoutCorner::Frame ZLayoutCorner::MeasureFrame() {
  const ZLayoutSizes left = Measure(leftStrip), top = Measure(topStrip);
  const ZLayoutSizes right = Measure(rightStrip), bottom = Measure(bottomStrip);
  Frame frame{left.sum.x,
              top.sum.y,
              right.sum.x,
              bottom.sum.y,
              {std::max(top.rest.x, bottom.rest.x), std::max(left.rest.y, right.rest.y)}};
  for (int i = 0; i < 4; ++i) {
    if (!corners[i]) continue;
    int& width = IsRight(i) ? frame.right : frame.left;
    int& height = IsBottom(i) ? frame.bottom : frame.top;
    width = std::max(width, corners[i]->MinSize.x);
    height = std::max(height, corners[i]->MinSize.y);
  }
  return frame;
}

ZRect ZLayoutCorner::Arrange(ZRect rect) {
  const int spacing = Owner.GetMetric(ZStyleMetric::DefLayoutSpace) + Space;
  const Frame frame = MeasureFrame();
  const ZRect inner{rect.left + frame.left, rect.top + frame.top, rect.right - frame.right, rect.bottom - frame.bottom};
  ZRect left{rect.left, inner.top, inner.left - 1, inner.bottom},
      right{inner.right + 1, inner.top, rect.right, inner.bottom};
  ZRect top{inner.left, rect.top, inner.right, inner.top - 1},
      bottom{inner.left, inner.bottom + 1, inner.right, rect.bottom};
  for (int i = 0; i < 4; ++i) {
    if (!corners[i]) continue;
    ZRect& column = IsRight(i) ? right : left;
    ZRect& row = IsBottom(i) ? bottom : top;
    corners[i]->PlaceInRect({column.left, row.top, column.right, row.bottom});
    IsRight(i) ? row.right -= spacing : row.left += spacing;
    IsBottom(i) ? column.bottom -= spacing : column.top += spacing;
  }
  leftStrip.Arrange(left);
  topStrip.Arrange(top);
  rightStrip.Arrange(right);
  bottomStrip.Arrange(bottom);
  const auto gap = [spacing](int thickness) { return thickness > 0 ? spacing : 0; };
  return {inner.left + gap(frame.left), inner.top + gap(frame.top), inner.right - gap(frame.right),
          inner.bottom - gap(frame.bottom)};
}

void ZLayoutCorner::ComputeSize(ZLayoutSizes& sizes, SizeComputer) {
  const Frame frame = MeasureFrame();
  const auto count = [this](int a, int b) { return (corners[a] ? 1 : 0) + (corners[b] ? 1 : 0); };
  const ZPoint taken{frame.left + frame.right + std::max(count(0, 2), count(1, 3)) * GetSpacing(),
                     frame.top + frame.bottom + std::max(count(0, 1), count(2, 3)) * GetSpacing()};
  const ZPoint rest = sizes.rest - taken;
  sizes = {.sum = sizes.sum + taken, .rest = {std::max(rest.x, frame.length.x), std::max(rest.y, frame.length.y)}};
}

uint8_t ZLayoutCorner::GetExpandFlags() const {
  return leftStrip.GetExpandFlags() | topStrip.GetExpandFlags() | rightStrip.GetExpandFlags() |
         bottomStrip.GetExpandFlags();
}
