/*
 * Shows a position within a range as a percentage, while the style draws the bar from
 * GetStyledRange. Only the bar is clamped: position 150 in 0 to 100 gives a full bar with the text
 * "150%". SetPosition repaints as little as it can, since a long operation may call it very often.
 */
#include "gui/widgets/progress_bar.h"

#include <cmath>

#include "core/base/rounding.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

namespace {

int Percentage(double relative) {
  // Rounds, so 0.996 already reads 100%.
  return RoundHalfUp(100 * relative);
}

ZSharedContent PercentageText(double relative) {
  return {ZString::FromInteger(Percentage(relative)) + "%", CenteredLine};
}

}  // namespace

ZProgressBar::ZProgressBar(ZControl* parent, const ZString& name, double minimum, double maximum)
    : ZControl(parent, name), minimum(minimum), maximum(maximum), position(minimum) {
  TabStop = false;
  Transparent = true;
  LayoutRatio.y = 0;
  InitializeControlType(*this, ZControlType::ProgressBar);
}

double ZProgressBar::GetRelativePosition(double of) const {
  // Also works for a falling range: from 100 to 0, position 25 gives 0.75. Equal ends would divide
  // by zero and count as complete.
  return maximum == minimum ? 1 : (of - minimum) / (maximum - minimum);
}

ZStyledValue::Range ZProgressBar::GetStyledRange() const {
  return {0, std::clamp(GetRelativeValue(), 0.0, 1.0)};
}

void ZProgressBar::SetPosition(double newPosition) {
  if (newPosition == position || !std::isfinite(newPosition)) return;
  // The exchange stores the new position while handing out the old one, so `after` must be
  // computed second.
  const double before = GetRelativePosition(std::exchange(position, newPosition)), after = GetRelativeValue();
  if (Percentage(before) != Percentage(after)) return Invalidate();

  // The text stays the same: only the end of the bar has moved.
  const ZPoint size = GetSize();
  const auto column = [&](double relative) { return ToInteger<int>((size.x - 1) * relative); };
  // From 41.2 to 41.4 in 0 to 100 the text stays "41%", and a bar 1001 pixels wide repaints only
  // about columns 412 to 414.
  InvalidateRectangle({column(std::min(before, after)), 0, column(std::max(before, after)), size.y - 1});
}

void ZProgressBar::SetRange(double newMinimum, double newMaximum, double newPosition) {
  if (!std::isfinite(newMinimum) || !std::isfinite(newMaximum) || !std::isfinite(newPosition)) return;
  minimum = newMinimum;
  maximum = newMaximum;
  position = newPosition;
  Invalidate();
}

ZPoint ZProgressBar::GetMinimalContentSize() {
  ZDrawer drawer = CreateDrawer();
  // Measured at 100%, so the size does not change as digits are added on the way.
  return PercentageText(1)->ComputeSize(drawer);
}

void ZProgressBar::Paint(ZDrawer& drawer) {
  PercentageText(GetRelativeValue())->Draw(drawer, BorderRect);
}

void ZProgressBar::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  minimum = ReadNumber(item, "mmin", minimum);
  maximum = ReadNumber(item, "mmax", maximum);
  position = ReadNumber(item, "value", position);
}

void ZProgressBar::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Progress-bar",
                 "Progressbar shows state during a time consuming operation. The operation shall finish when the "
                 "percentage reaches 100%.");
}
