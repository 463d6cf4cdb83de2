#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// Stretching arrays, under the rules of dsp/math/vector_ops.h.
namespace vec {

/// n values from `position` on (in samples), `step` apart, on the cubic curve through the samples around each. Reads
/// one sample before the position and two after it; beyond `last` the last piece of curve goes on.
void resampleCubic(float* d, const float* s, double position, double step, int n, int last);
/// The same from 16-bit samples: full scale is 1.
void resampleCubic(float* d, const int16_t* s, double position, double step, int n, int last);

/// Fills the destination with the source, stretched or squeezed in straight lines. The ends stay the ends.
void resampleArrayLinear(std::span<float> destination, std::span<const float> source);
/// Gives an array a new size in the same way. An empty one is filled with 0, a new size below 2 keeps the beginning.
void resizeLinear(std::vector<float>& values, int size);

/// Moves and scales the values so that the lowest is 0 and the highest 1. Does nothing when all are equal.
void normalizeToUnitRange(float* d, const float* s, int n);

}  // namespace vec
