#pragma once

#include <vector>

#include "core/values/enum_catalogue.h"

enum class ZSignalWindowType { Rectangular, Hamming, Hann, Blackman, Cosine, Lanczos, Bartlett, Gauss, Kaiser };
const ZEnumNames& NamesOf(ZSignalWindowType);

/// A window function: the weights applied to a block of samples before its FFT.
struct ZSignalWindow {
  std::vector<float> values;
  ZSignalWindowType type = ZSignalWindowType::Rectangular;
  float sum = 0;
  float energy = 0;                // the sum of the squares
  double kaiserAttenuation = 170;  // dB; only for the Kaiser window
};

/// Fills the window with `length` values. Windows of 1 or 2 samples are all ones, but for the Kaiser window.
/// Throws "Unknown signal window type.".
void GenerateSignalWindow(ZSignalWindow& window, int length, ZSignalWindowType type);

/// The modified Bessel function of the first kind, of order 0.
double BesselI0(double x);
