#pragma once

/// Vectorized (SIMD) math on whole arrays. The rules of dsp/math/vector_ops.h apply. No result is NaN or infinite,
/// whatever the input.
namespace vec {

/// Natural logarithm. From 1e-38 down, of 0 and of negative numbers: -87.3.
void log(float* d, int n);
/// Below -87.3: nearly 0 (1.2e-38). Above 88.7: the largest number.
void exp(float* d, int n);
/// Numbers below 0 count as 0.
void power(float* d, float exponent, int n);

/// Magnitude and phase (-pi to pi) of n interleaved complex numbers. The destination must not overlap them.
void magnitudes(float* d, const float* pairs, int n);
void phases(float* d, const float* pairs, int n);

/// The product of two packed spectra (dsp/math/real_fft.h) of `size` values, in place.
void multiplySpectra(float* d, const float* s, int size);

}  // namespace vec
