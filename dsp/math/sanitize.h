// Keeps NaN, infinity and absurd levels out of the filters. The rules of vector_ops.h hold here too.
#pragma once

namespace vec {

/// Far above any sound, and low enough that no filter overflows.
constexpr float LoudestSample = 1e9f;

/// Copies samples; NaN, infinity and magnitudes above LoudestSample become 0.
void sanitize(float* d, const float* s, int n);
/// The same, added to the destination.
void addSanitized(float* d, const float* s, int n);
/// False when a sample is NaN or has a magnitude above `limit`.
bool isWithin(const float* s, float limit, int n);

}  // namespace vec
