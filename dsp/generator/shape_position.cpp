/*
 * Translates a shape position to text and back. The whole part picks a shape and the fraction is
 * the share of the next one; text holds whole percents, so finer fractions are lost on the way.
 */
#include "dsp/generator/shape_position.h"

#include <algorithm>

#include "core/base/rounding.h"
#include "core/text/formatter.h"

ZString FormatSignalGeneratorShape(double position) {
  const auto name = [](int shape) { return EnumText(static_cast<ZSignalGeneratorShape>(shape)); };
  const double held = position > 0 ? std::min(position, 15.0) : 0;
  // Stops at 14 so that shape + 1 still has a name: 15 becomes shape 14 with 100 percent, which
  // prints as the last name alone.
  const int shape = std::min(static_cast<int>(held), 14);
  const int percents = RoundHalfUp((held - shape) * 100);
  if (percents == 0) return name(shape);
  if (percents == 100) return name(shape + 1);
  return Format("{0}% {1}, {2}% {3}", 100 - percents, name(shape), percents, name(shape + 1));
}

std::optional<double> ReadSignalGeneratorShape(const ZString& text) {
  const std::optional<double> number = ReadNumber(text);
  const int percentSign = text.FindChar('%');
  if (number && percentSign < 0) return number;
  // "Sine", or "75% Sine, 25% Harmonics", where the first share is enough.
  ZString name = text.Mid(percentSign + 1);
  if (const int comma = name.FindChar(','); comma >= 0) name = name.Mid(0, comma);
  name.Trim();
  const int shape = NamesOf(ZSignalGeneratorShape()).Find(name);
  if (shape < 0) return std::nullopt;
  // "75% Sine" gives 5 + 25 * 0.01 = 5.25; a name without a number counts as 100%.
  return shape + (100 - std::clamp(number.value_or(100), 0.0, 100.0)) * 0.01;
}
