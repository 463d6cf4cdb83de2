// Applies a gain parameter to samples without zipper noise: a change becomes a linear ramp across the block.
// The record's unit tells what its value is: VolumeUnit a factor, VolumeSqrUnit the root of one, anything else dB.
// Audio thread.
#pragma once

#include <span>

struct ZParameterRecord;

/// The gain factors at both ends of a block.
struct ZGainRamp {
  double start = 1, end = 1;

  bool Moves() const { return start != end; }
  bool IsUnity() const { return start == 1 && end == 1; }
  /// Raises each end to a power: the part of the gain, in dB, that is applied.
  ZGainRamp Partly(double startAmount, double endAmount) const;
  /// outputs = inputs * gain, or with `add` outputs += inputs * gain. They may be the same buffers.
  void Apply(const float* const* inputs, std::span<float* const> outputs, int frames, bool add = false) const;
};

/// The factor of the current value. `amount` is the part of the gain, in dB, that is applied.
double GetGainFactor(const ZParameterRecord& record, double amount = 1);

/// From where the last ramp ended to the current value, times `scale`. The next ramp starts at this one's end, unless
/// the block has no frames.
ZGainRamp GetGainParameterRamp(ZParameterRecord& record, int frames, double scale = 1);

void ApplyGainParameter(ZParameterRecord& record, const float* const* inputs, std::span<float* const> outputs,
                        int frames, double scale = 1, bool add = false);
void ApplyGainParameterInPlace(ZParameterRecord& record, std::span<float* const> channels, int frames, double scale = 1,
                               double amount = 1);
