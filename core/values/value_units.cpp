/*
 * Gives numbers with units their increments, scales and texts. Increments are set in the
 * constructor bodies, after ZValueNumber has stored the range that SetIncrements reads. Other
 * classes override single hooks of ZValueNumber: the frequency maps positions by logarithm, the
 * power of two converts its texts, and the grid value rounds in Held.
 */
#include "core/values/value_units.h"

#include <algorithm>
#include <cmath>

#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"
#include "core/xml/xml_item.h"

namespace {

/// Sets the increments, finer where they would be coarser than a hundredth of the range.
void SetIncrements(ZValueNumber<double>& value, double increment, double maximumIncrement) {
  // Pitch over 0.25 to 4 asks for 0.1 but gets 0.0375, a hundredth of 3.75, and 0.375 instead of 1
  // as the largest step.
  const double finest = (value.maximum - value.minimum) * 0.01;
  value.increment = std::min(increment, finest);
  value.maximumIncrement = increment > finest ? finest * 10 : maximumIncrement;
}

// The floor keeps the logarithm finite for 0 and negative numbers.
double LogOfFrequency(double hertz) {
  return std::log10(std::max(hertz, 0.001));
}

}  // namespace

ZValueFrequency::ZValueFrequency(ZValueStorage<double> storage, double minimum, double maximum)
    : ZValueNumber(storage, minimum, maximum, &FrequencyUnit) {
  SetIncrements(*this, 1, 100);
}

double ZValueFrequency::GetNormalized() const {
  const double low = LogOfFrequency(minimum), range = LogOfFrequency(maximum) - low;
  // From 20 to 20000, 200 Hz lies at (2.301 - 1.301) / 3, a third of the way. The clamp is for
  // bound variables, which may lie outside the range.
  return range != 0 ? std::clamp((LogOfFrequency(Get()) - low) / range, 0.0, 1.0) : 1;
}

double ZValueFrequency::NumberAt(double position) const {
  const double low = LogOfFrequency(minimum);
  // The inverse of GetNormalized: 0.5 between 20 and 20000 gives about 632 Hz.
  return std::pow(10.0, low + (LogOfFrequency(maximum) - low) * position);
}

bool ZValueFrequency::Increment(int notches) {
  // Each notch is an equal ratio, not an equal number of hertz: about 0.7% between 20 and 20000.
  return SetNormalized(std::clamp(GetNormalized() + notches * 0.001, 0.0, 1.0));
}

ZValueVolume::ZValueVolume(ZValueStorage<double> storage, double minimum, double maximum, const ZUnit* unit)
    : ZValueNumber(storage, minimum, maximum, unit) {
  SetIncrements(*this, 0.0004f, 0.1f);
}

ZValueTimeMS::ZValueTimeMS(ZValueStorage<double> storage, double minimum, double maximum)
    : ZValueNumber(storage, minimum, maximum, &TimeMSUnit) {
  increment = 0.001f;
  maximumIncrement = 0.01f;
}

ZString ZValue2Pow::FormatNumber(int exponent) const {
  // 62 is the highest exponent whose power fits a signed 64-bit number.
  const int64_t power = int64_t{1} << std::clamp(exponent, 0, 62);
  return format.IsEmpty() ? ZString::FromInteger(power) : Format(format, power);
}

std::optional<int> ZValue2Pow::ReadNumber(const ZString& text) const {
  const double number = ::ReadNumber(text).value_or(0);
  // 1000 gives 9, which is shown as 512. Unreadable text and numbers up to 1 give exponent 0,
  // never an empty result.
  return number > 1 ? std::ilogb(number) : 0;
}

ZValuePan::ZValuePan(ZValueStorage<double> storage, double minimum, double maximum)
    : ZValueNumber(storage, minimum, maximum, &PanUnit) {
  SetIncrements(*this, 0.01f, 0.1f);
}

ZValuePitch::ZValuePitch(ZValueStorage<double> storage, double minimum, double maximum)
    : ZValueNumber(storage, minimum, maximum) {
  SetIncrements(*this, 0.1f, 1);
  format = "{0;+.02}";
}

ZValueStepDouble::ZValueStepDouble(ZValueStorage<double> storage, double minimum, double maximum, double stepSize,
                                   const ZUnit* unit)
    : ZValueNumber(storage, minimum, maximum, unit), stepSize(stepSize) {}

void ZValueStepDouble::LoadDefinition(const ZXMLItem& item) {
  ZValueNumber::LoadDefinition(item);
  if (const ZString* step = item.FindAttribute("step")) stepSize = StringToDouble(*step);
}

bool ZValueStepDouble::Step(int count, int level) {
  // The grid move follows only when the ordinary step reports no change.
  return ZValueNumber::Step(count, level) || MoveToNextPoint(count);
}

bool ZValueStepDouble::Increment(int notches) {
  return ZValueNumber::Increment(notches) || MoveToNextPoint(notches);
}

bool ZValueStepDouble::MoveToNextPoint(int direction) {
  // Only the sign of `direction` counts: five notches still move by one grid step. Zero is
  // excluded because copysign would treat it as upwards.
  return direction != 0 && Set(Get() + std::copysign(stepSize, direction));
}

double ZValueStepDouble::Held(double value) const {
  // With a step of 0.25, 0.6 becomes 2.4 steps, rounded to 2, so 0.5.
  if (stepSize > 0) value = RoundedHalfUp(value * (1 / stepSize)) * stepSize;
  return ZValueNumber::Held(value);
}

ZValueStepPercents::ZValueStepPercents(ZValueStorage<double> storage, double minimum, double maximum, double stepSize)
    : ZValueStepDouble(storage, minimum, maximum, stepSize, &PercentsUnit) {
  SetIncrements(*this, 0.1f, 1);
}
