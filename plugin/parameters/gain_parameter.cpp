/*
 * Converts a gain parameter's value into a linear factor and applies it as a ramp from the last
 * committed value to the current one. Taking a ramp commits its end, so each block starts where
 * the previous one stopped; a ramp should therefore be taken once per block.
 */
#include "plugin/parameters/gain_parameter.h"

#include <cmath>

#include "core/values/unit_text.h"
#include "dsp/math/vector_ops.h"
#include "plugin/parameters/parameter_record.h"

namespace {

double GetFactor(const ZParameterRecord& record, double value) {
  if (record.unit == &VolumeUnit) return value;
  if (record.unit == &VolumeSqrUnit) return value * value;
  // Other units count as decibels: 20 gives 10, -20 gives 0.1, and 0 gives exactly 1 without
  // calling pow.
  return value == 0 ? 1 : std::pow(10, value / 20);
}

double Raise(double factor, double amount) {
  return amount == 1 || factor == 1 ? factor : std::pow(factor, amount);
}

}  // namespace

ZGainRamp ZGainRamp::Partly(double startAmount, double endAmount) const {
  const double first = Raise(start, startAmount);
  // A constant gain reuses `first`, which saves a second pow and keeps both ends identical.
  return {first, !Moves() && startAmount == endAmount ? first : Raise(end, endAmount)};
}

void ZGainRamp::Apply(const float* const* inputs, std::span<float* const> outputs, int frames, bool add) const {
  if (frames <= 0) return;
  // The end itself is left to the next block: from 0 to 1 in 4 frames, the factors are 0, 0.25,
  // 0.5 and 0.75.
  const auto first = static_cast<float>(start), step = static_cast<float>((end - start) / frames);
  for (size_t c = 0; c < outputs.size(); c++) {
    if (add)
      for (int i = 0; i < frames; i++) outputs[c][i] += inputs[c][i] * (first + step * static_cast<float>(i));
    else if (IsUnity())
      vec::copy(outputs[c], inputs[c], frames);
    else
      vec::ramp(outputs[c], inputs[c], first, step, frames);
  }
}

// Reads the current factor without committing it, so a pending ramp is not disturbed.
double GetGainFactor(const ZParameterRecord& record, double amount) {
  return Raise(GetFactor(record, record.Current()), amount);
}

ZGainRamp GetGainParameterRamp(ZParameterRecord& record, int frames, double scale) {
  // An empty block keeps the last value, leaving a pending change for the next block that has
  // frames to ramp over.
  const double last = record.committedValue, next = frames > 0 ? record.Current() : last;
  const double start = GetFactor(record, last) * scale;
  record.committedValue = next;
  return {start, next == last ? start : GetFactor(record, next) * scale};
}

void ApplyGainParameter(ZParameterRecord& record, const float* const* inputs, std::span<float* const> outputs,
                        int frames, double scale, bool add) {
  GetGainParameterRamp(record, frames, scale).Apply(inputs, outputs, frames, add);
}

void ApplyGainParameterInPlace(ZParameterRecord& record, std::span<float* const> channels, int frames, double scale,
                               double amount) {
  // Taken even if nothing is applied, because it commits the value. Unity raised to any amount
  // stays unity, so the samples can then be left alone.
  const ZGainRamp ramp = GetGainParameterRamp(record, frames, scale);
  if (!ramp.IsUnity()) ramp.Partly(amount, amount).Apply(channels.data(), channels, frames);
}
