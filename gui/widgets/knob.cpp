/*
 * Supplies the looks and the help texts of two round controls, while ZDraggedValue holds the value
 * and handles the dragging. ZKnob measures and paints through the same GetShownLabel and
 * GetShownValue, so the space it asks for matches the fonts it draws with.
 */
#include "gui/widgets/knob.h"

#include "gui/widgets/usage_help.h"
#include "gui/widgets/value_help.h"
#include "gui/widgets/widget_support.h"

namespace {

void WriteKnobHelp(ZXMLItem& item, const char* textEntryLine) {
  using namespace ZValueHelp;
  WriteUsageHelp(item, "Knob", "Knob is an alternative to trackers, which simulates physical knobs.",
                 {Change, Reset, FineSteps, Ends, UndoDrag, textEntryLine});
}

}  // namespace

ZRotator::ZRotator(ZControl* parent, const ZString& name, ZValueHolder value)
    : ZDraggedValue(parent, name, ZControlType::Rotator, {.escapeRestores = true}, std::move(value)) {
  LayoutRatio.x = 0;
}

void ZRotator::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteKnobHelp(item, IfTextEntry(ZValueHelp::TextEntry));
}

ZKnob::ZKnob(ZControl* parent, const ZString& name, ZValueHolder value)
    : ZDraggedValue(parent, name, ZControlType::Knob, {.escapeRestores = true}, std::move(value)) {}

void ZKnob::SetLabel(const ZSharedContent& content) {
  label = content;
  // Set after the copy, so the label is one centred line whatever flags the caller gave.
  label.Edit().textFlags = CenteredLine;
  Invalidate();
}

ZContentData ZKnob::GetShownLabel() const {
  // A copy, so the fading never reaches the stored label.
  ZContentData shown = *label;
  if (IsEnabledInTree()) shown.textAlpha = 185;  // a contrast of 5.9 to 1
  return shown;
}

ZContentData ZKnob::GetShownValue() const {
  ZContentData shown = *Content;
  // Bold only where neither the content nor the control has chosen a font.
  if (!shown.font && GetStandardFont() == ZStdFont::Normal) shown.font = ZStdFont::Bold;
  return shown;
}

ZPoint ZKnob::GetMinimalContentSize() {
  Actualise();
  ZDrawer drawer = CreateDrawer();
  const ZPoint ofValue = GetShownValue().ComputeSize(drawer), ofLabel = GetShownLabel().ComputeSize(drawer);
  // Only the value's width is limited, since Paint can shorten a value but not the label.
  return {std::max(LimitTextWidth(ofValue.x), ofLabel.x), std::max(ofValue.y, ofLabel.y)};
}

void ZKnob::Paint(ZDrawer& drawer) {
  const ZRect area = GetStyle().OffsetContentRect(*this, BorderRect);
  const int middle = (area.top + area.bottom) / 2;
  GetShownLabel().Draw(drawer, {area.left, area.top, area.right, middle});
  ZContentData value = GetShownValue();
  value.border = {0, GetMetric(ZStyleMetric::YBorderInZContent)};  // a text may need all the width
  // Measured without side borders; only a text too wide even then gets them, before it is
  // shortened.
  if (value.ComputeSize(drawer).x > area.Width()) value.border->x = ScaleX(3);
  value.DrawShortened(drawer, {area.left, middle, area.right, area.bottom});
}

bool ZKnob::IsOnValueText(ZPoint at) const {
  // The knob fills a square as wide as the control is high: at 120 x 40, the texts begin at x =
  // 41.
  return at.x > GetSize().y && ClientRect.Contains(at.x, at.y);
}

void ZKnob::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteKnobHelp(item, IfTextEntry(ZValueHelp::NumberEntry));
}
