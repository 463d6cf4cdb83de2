/*
 * Reads a size text by its first character: a digit starts a number, anything else names a metric.
 */
#include "gui/styledtext/size_text.h"

#include <algorithm>

#include "core/text/number_text.h"

ZSizeText ZSizeText::Parse(const ZString& text) {
  if (text.IsEmpty()) return {};
  if (text[0] < u'0' || text[0] > u'9') return {Kind::Metric, 0, ParseEnum<ZStyleMetric>(text)};
  // Clamped so that the cast fits: 3000000000 becomes 2147483647.
  const auto value = std::clamp<int64_t>(StringToInteger(text), 0, 0x7FFFFFFF);
  return {text.FindChar(u'%') >= 0 ? Kind::Percents : Kind::Pixels, static_cast<int>(value)};
}
