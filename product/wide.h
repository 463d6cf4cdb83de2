#pragma once

#include <bit>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "dsp/math/lanes.h"

/// Eight doubles, aligned for SIMD loads and stores.
struct Column {
  static constexpr int Width = 8;
  alignas(64) double values[Width]{};

  double& operator[](int lane) { return values[lane]; }
  double operator[](int lane) const { return values[lane]; }
};

/// The native SIMD register types: four doubles for AVX2, eight for AVX-512.
struct InFours {
  using Doubles = double __attribute__((vector_size(32)));
  using Bits = uint64_t __attribute__((vector_size(32)));
};
struct InEights {
  using Doubles = double __attribute__((vector_size(64)));
  using Bits = uint64_t __attribute__((vector_size(64)));
};

/// A SIMD vector of eight doubles: one AVX-512 register, or two of AVX2. A function is written once, as a template, and
/// compiled for both. Include only from source files.
template <class Vectors>
class Wide {
 public:
  using Native = typename Vectors::Doubles;
  using Bits = typename Vectors::Bits;
  static constexpr int Size = sizeof(Native) / sizeof(double), Parts = Column::Width / Size;
  using Truth = decltype(Native() < Native());

  /// The result of a comparison, lane by lane.
  struct Mask {
    Truth part[Parts];

    [[gnu::always_inline]] friend Mask operator&(const Mask& a, const Mask& b) {
      Mask result;
      for (int i = 0; i < Parts; i++) result.part[i] = a.part[i] & b.part[i];
      return result;
    }
  };

  [[gnu::always_inline]] Wide(double value = 0) {
    for (Native& p : part) p = Native{} + value;
  }
  // Register by register: the compiler would copy larger objects through memory, in pieces that are too small.
  [[gnu::always_inline]] Wide(const Wide& other) { *this = other; }
  [[gnu::always_inline]] Wide& operator=(const Wide& other) {
    for (int i = 0; i < Parts; i++) part[i] = other.part[i];
    return *this;
  }
  [[gnu::always_inline]] Wide(const Column& column) {
    for (int i = 0; i < Parts; i++) part[i] = lanes::load<Native>(column.values + i * Size);
  }
  [[gnu::always_inline]] void Store(Column& column) const {
    for (int i = 0; i < Parts; i++) lanes::store(column.values + i * Size, part[i]);
  }
  [[gnu::always_inline]] double Last() const { return part[Parts - 1][Size - 1]; }

  [[gnu::always_inline]] friend Wide operator+(const Wide& a, const Wide& b) {
    return Each(a, b, [](Native& x, const Native& y) { x += y; });
  }
  [[gnu::always_inline]] friend Wide operator-(const Wide& a, const Wide& b) {
    return Each(a, b, [](Native& x, const Native& y) { x -= y; });
  }
  [[gnu::always_inline]] friend Wide operator*(const Wide& a, const Wide& b) {
    return Each(a, b, [](Native& x, const Native& y) { x *= y; });
  }
  [[gnu::always_inline]] friend Wide operator/(const Wide& a, const Wide& b) {
    return Each(a, b, [](Native& x, const Native& y) { x /= y; });
  }
  [[gnu::always_inline]] friend Mask operator<(const Wide& a, const Wide& b) {
    Mask result;
    for (int i = 0; i < Parts; i++) {
      // With AVX-512 the compiler scalarizes a comparison whose result is stored. The sign of the difference gives the
      // same mask.
      if constexpr (Size == 8)
        result.part[i] = std::bit_cast<Truth>(a.part[i] - b.part[i]) >> 63;
      else
        result.part[i] = a.part[i] < b.part[i];
    }
    return result;
  }
  [[gnu::always_inline]] friend Wide Select(const Mask& mask, const Wide& yes, const Wide& no) {
    Wide result;
    for (int i = 0; i < Parts; i++) result.part[i] = mask.part[i] ? yes.part[i] : no.part[i];
    return result;
  }
  [[gnu::always_inline]] friend Wide Minimum(const Wide& a, const Wide& b) {
    return Each(a, b, [](Native& x, const Native& y) { x = x < y ? x : y; });
  }
  [[gnu::always_inline]] friend Wide Maximum(const Wide& a, const Wide& b) {
    return Each(a, b, [](Native& x, const Native& y) { x = x < y ? y : x; });
  }

  /// Shifts the values up by one lane; the first lane keeps its own.
  [[gnu::always_inline]] friend Wide HandOn(const Wide& a) {
    Wide result;
    for (int i = 0; i < Parts; i++) {
      const Native& before = a.part[i > 0 ? i - 1 : 0];
      if constexpr (Size == 8)
        result.part[i] = __builtin_shufflevector(before, a.part[i], 0, 8, 9, 10, 11, 12, 13, 14);
      else
        result.part[i] = __builtin_shufflevector(before, a.part[i], 3, 4, 5, 6);
    }
    return result;
  }

  /// Accurate to 1e-11, for arguments between -700 and 700.
  [[gnu::always_inline]] friend Wide Exp(const Wide& x) {
    const Wide sum = x * std::numbers::log2e + 0x1.8p52;  // its last bits are the nearest whole number
    const Wide r = x - (sum - 0x1.8p52) * std::numbers::ln2, r2 = r * r, r4 = r2 * r2;
    const Wide low = (1 + r) + r2 * (1.0 / 2 + r * (1.0 / 6));
    const Wide middle = (1.0 / 24 + r * (1.0 / 120)) + r2 * (1.0 / 720 + r * (1.0 / 5040));
    Wide result = low + r4 * (middle + r4 * (1.0 / 40320 + r * (1.0 / 362880)));
    for (int i = 0; i < Parts; i++)
      result.part[i] =
          std::bit_cast<Native>(std::bit_cast<Bits>(result.part[i]) + (std::bit_cast<Bits>(sum.part[i]) << 52));
    return result;
  }

  /// Accurate to 1e-11, for arguments above 1e-300.
  [[gnu::always_inline]] friend Wide Log(const Wide& x) {
    Wide s, whole;
    Split(x, s, whole);
    const Wide s2 = s * s, s4 = s2 * s2;
    const Wide series = (2 + s2 * (2.0 / 3)) + s4 * ((2.0 / 5 + s2 * (2.0 / 7)) + s4 * (2.0 / 9 + s2 * (2.0 / 11)));
    return whole + s * series;
  }

  // To the precision of a float. In doubles nonetheless: conversions would take longer than they save.

  [[gnu::always_inline]] friend Wide QuickExp(const Wide& x) {
    const Wide sum = x * std::numbers::log2e + 0x1.8p52;
    const Wide r = x - (sum - 0x1.8p52) * std::numbers::ln2, r2 = r * r;
    Wide result = (1 + r) + r2 * ((1.0 / 2 + r * (1.0 / 6)) + r2 * (1.0 / 24 + r * (1.0 / 120) + r2 * (1.0 / 720)));
    for (int i = 0; i < Parts; i++)
      result.part[i] =
          std::bit_cast<Native>(std::bit_cast<Bits>(result.part[i]) + (std::bit_cast<Bits>(sum.part[i]) << 52));
    return result;
  }

  [[gnu::always_inline]] friend Wide QuickLog(const Wide& x) {
    Wide s, whole;
    Split(x, s, whole);
    const Wide s2 = s * s;
    return whole + s * ((2 + s2 * (2.0 / 3)) + s2 * s2 * (2.0 / 5 + s2 * (2.0 / 7)));
  }

  [[gnu::always_inline]] friend Wide SquareRoot(const Wide& x) {
    Wide result;
    for (int i = 0; i < Parts; i++) {
      Native values = x.part[i];
      for (int lane = 0; lane < Size; lane++) values[lane] = std::sqrt(values[lane]);
      result.part[i] = values;
    }
    return result;
  }

 private:
  /// For logarithms. With x = 2^k m and m from 1 to 2, log x is `whole`, the logarithm of 2^k sqrt(2), and an odd
  /// series in s = (m - sqrt(2)) / (m + sqrt(2)).
  [[gnu::always_inline]] static void Split(const Wide& x, Wide& s, Wide& whole) {
    // AVX2 can't convert 64-bit integers: the exponent is placed in the low mantissa bits of a double.
    constexpr uint64_t one = std::bit_cast<uint64_t>(1.0), large = std::bit_cast<uint64_t>(0x1p52);
    constexpr uint64_t mantissa = (uint64_t{1} << 52) - 1;
    Wide m, exponent;
    for (int i = 0; i < Parts; i++) {
      const Bits bits = std::bit_cast<Bits>(x.part[i]);
      m.part[i] = std::bit_cast<Native>((bits & mantissa) | one);
      exponent.part[i] = std::bit_cast<Native>((bits >> 52) | large);
    }
    s = (m - std::numbers::sqrt2) / (m + std::numbers::sqrt2);
    whole = (exponent - 0x1p52) * std::numbers::ln2 - 1022.5 * std::numbers::ln2;
  }

  template <class Operation>
  [[gnu::always_inline]] static Wide Each(const Wide& a, const Wide& b, Operation operation) {
    Wide result = a;
    for (int i = 0; i < Parts; i++) operation(result.part[i], b.part[i]);
    return result;
  }

  Native part[Parts];
};
