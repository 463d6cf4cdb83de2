#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// Resampling of arrays. The rules of dsp/math/vector_ops.h apply.
namespace vec {

/// Cubic interpolation of n values from `position` on (in samples), `step` apart. Reads one sample before the position
/// and two after it; beyond `last` the last segment is extrapolated.
void resampleCubic(float* d, const float* s, double position, double step, int n, int last);
/// The same from 16-bit samples: full scale is 1.
void resampleCubic(float* d, const int16_t* s, double position, double step, int n, int last);

/// Resamples the source to the destination's length by linear interpolation, keeping both end values.
void resampleArrayLinear(std::span<float> destination, std::span<const float> source);
/// Gives an array a new size in the same way. An empty one is filled with 0, a new size below 2 keeps the beginning.
void resizeLinear(std::vector<float>& values, int size);

/// Moves and scales the values so that the lowest is 0 and the highest 1. Does nothing when all are equal.
void normalizeToUnitRange(float* d, const float* s, int n);

}  // namespace vec
