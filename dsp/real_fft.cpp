#include "dsp/real_fft.h"

#include <bit>
#include <cmath>
#include <numbers>

#include "dsp/clones.h"
#include "dsp/lanes.h"

// N real samples are read as M = N / 2 complex ones, even samples as real parts and odd ones as imaginary parts. Their
// transform Z gives the spectrum of the samples: X[k] = E + w^k O, where E and O are the parts of Z[k] and Z[M - k]
// that belong to the even and the odd samples.
//
// The complex transform is Stockham's: each pass reads groups of 8 (or 4) values that lie far apart and writes them
// side by side, so that the last pass leaves everything in order. With s values side by side already and n = M / s:
//
//   out[q + s(8p + k)] = w^(pk) sum_j in[q + s(p + j n/8)] W8^(jk)       p < n / 8, q < s
//
// Real and imaginary parts lie in separate arrays, eight values of q in one vector. The first pass has s = 1: there the
// vector runs over p, and an 8 x 8 transposition puts the results side by side.

namespace vec {

using namespace lanes;

namespace {

constexpr int smallest = 128;  // smaller sizes don't fill the vectors of the first pass

struct Complex8 {
  Float8 re, im;
};

#define INLINE [[gnu::always_inline]] inline

INLINE Complex8 operator+(const Complex8& a, const Complex8& b) {
  return {a.re + b.re, a.im + b.im};
}
INLINE Complex8 operator-(const Complex8& a, const Complex8& b) {
  return {a.re - b.re, a.im - b.im};
}
INLINE Complex8 timesMinusI(const Complex8& a) {
  return {a.im, -a.re};
}
INLINE Complex8 times(const Complex8& a, const Float8& re, const Float8& im) {
  return {a.re * re - a.im * im, a.re * im + a.im * re};
}
INLINE Complex8 times(const Complex8& a, float re, float im) {
  return {a.re * re - a.im * im, a.re * im + a.im * re};
}

INLINE void butterfly(Complex8 (&v)[4]) {
  const Complex8 s02 = v[0] + v[2], d02 = v[0] - v[2], s13 = v[1] + v[3], d13 = timesMinusI(v[1] - v[3]);
  v[0] = s02 + s13;
  v[1] = d02 + d13;
  v[2] = s02 - s13;
  v[3] = d02 - d13;
}

INLINE void butterfly(Complex8 (&v)[8]) {
  constexpr float h = std::numbers::sqrt2_v<float> / 2;
  Complex8 even[4] = {v[0] + v[4], v[1] + v[5], v[2] + v[6], v[3] + v[7]};
  const Complex8 d1 = v[1] - v[5], d3 = v[3] - v[7];
  const Complex8 t1 = {(d1.re + d1.im) * h, (d1.im - d1.re) * h};   // times W8
  const Complex8 t3 = {(d3.im - d3.re) * h, (d3.re + d3.im) * -h};  // times W8 cubed
  Complex8 odd[4] = {v[0] - v[4], t1, timesMinusI(v[2] - v[6]), t3};
  butterfly(even);
  butterfly(odd);
  for (int k = 0; k < 4; ++k) {
    v[2 * k] = even[k];
    v[2 * k + 1] = odd[k];
  }
}

INLINE void transpose(Float8 (&r)[8]) {
  Float8 a[8], b[8];
  for (int i = 0; i < 8; i += 2) {
    a[i] = __builtin_shufflevector(r[i], r[i + 1], 0, 8, 2, 10, 4, 12, 6, 14);
    a[i + 1] = __builtin_shufflevector(r[i], r[i + 1], 1, 9, 3, 11, 5, 13, 7, 15);
  }
  for (int i = 0; i < 8; i += 4)
    for (int k = 0; k < 2; ++k) {
      b[i + k] = __builtin_shufflevector(a[i + k], a[i + k + 2], 0, 1, 8, 9, 4, 5, 12, 13);
      b[i + k + 2] = __builtin_shufflevector(a[i + k], a[i + k + 2], 2, 3, 10, 11, 6, 7, 14, 15);
    }
  for (int k = 0; k < 4; ++k) {
    r[k] = __builtin_shufflevector(b[k], b[k + 4], 0, 1, 2, 3, 8, 9, 10, 11);
    r[k + 4] = __builtin_shufflevector(b[k], b[k + 4], 4, 5, 6, 7, 12, 13, 14, 15);
  }
}

INLINE Float8 reversed(const Float8& v) {
  return __builtin_shufflevector(v, v, 7, 6, 5, 4, 3, 2, 1, 0);
}

/// Eight pairs from memory.
INLINE Complex8 loadPairs(const float* s) {
  const Float8 a = load<Float8>(s), b = load<Float8>(s + 8);
  return {__builtin_shufflevector(a, b, 0, 2, 4, 6, 8, 10, 12, 14),
          __builtin_shufflevector(a, b, 1, 3, 5, 7, 9, 11, 13, 15)};
}
INLINE void storePairs(float* d, const Float8& first, const Float8& second) {
  store(d, __builtin_shufflevector(first, second, 0, 8, 1, 9, 2, 10, 3, 11));
  store(d + 8, __builtin_shufflevector(first, second, 4, 12, 5, 13, 6, 14, 7, 15));
}

struct Split {
  float *re, *im;
};

INLINE void firstPass(const float* pairs, Split out, int m, const float* twiddles) {
  const int step = m / 8;
  for (int p = 0; p < step; p += 8) {
    Complex8 v[8];
    for (int k = 0; k < 8; ++k) v[k] = loadPairs(pairs + 2 * (p + k * step));
    butterfly(v);
    for (int k = 1; k < 8; ++k, twiddles += 16) v[k] = times(v[k], load<Float8>(twiddles), load<Float8>(twiddles + 8));
    Float8 re[8], im[8];
    for (int k = 0; k < 8; ++k) re[k] = v[k].re, im[k] = v[k].im;
    transpose(re);
    transpose(im);
    for (int k = 0; k < 8; ++k) {
      store(out.re + 8 * (p + k), re[k]);
      store(out.im + 8 * (p + k), im[k]);
    }
  }
}

template <int Radix>
INLINE void pass(Split in, Split out, int n, int s, const float* twiddles) {
  const int step = n / Radix;
  for (int p = 0; p < step; ++p, twiddles += 2 * (Radix - 1))
    for (int q = 0; q < s; q += 8) {
      Complex8 v[Radix];
      for (int k = 0; k < Radix; ++k) {
        const int from = q + s * (p + k * step);
        v[k] = {load<Float8>(in.re + from), load<Float8>(in.im + from)};
      }
      butterfly(v);
      if (p > 0)
        for (int k = 1; k < Radix; ++k) v[k] = times(v[k], twiddles[2 * k - 2], twiddles[2 * k - 1]);
      for (int k = 0; k < Radix; ++k) {
        const int to = q + s * (Radix * p + k);
        store(out.re + to, v[k].re);
        store(out.im + to, v[k].im);
      }
    }
}

/// What the passes after the first one take: 8 as long as no single factor of 2 is left over.
int nextRadix(int n) {
  return n == 4 || n == 16 ? 4 : 8;
}

/// Transforms m complex values. Gives the one of the two work arrays that holds the result.
BRENVIK_CLONES Split transformPairs(const float* pairs, int m, Split a, Split b, const float* twiddles) {
  firstPass(pairs, a, m, twiddles);
  twiddles += 14 * (m / 8);
  for (int s = 8; s < m;) {
    const int n = m / s, radix = nextRadix(n);
    radix == 8 ? pass<8>(a, b, n, s, twiddles) : pass<4>(a, b, n, s, twiddles);
    twiddles += 2 * (radix - 1) * (n / radix);
    s *= radix;
    std::swap(a, b);
  }
  return a;
}

/// The transform of the samples from that of their pairs.
BRENVIK_CLONES void separate(Split z, float* x, int m, const float* turns) {
  x[0] = z.re[0] + z.im[0];
  x[1] = z.re[0] - z.im[0];
  x[m] = z.re[m / 2];
  x[m + 1] = -z.im[m / 2];
  // The last group may repeat values of the one before.
  for (int k = 1; k < m / 2; k += 8) {
    k = std::min(k, m / 2 - 8);
    const int mirror = m - k - 7;
    const Float8 re = load<Float8>(z.re + k), im = load<Float8>(z.im + k);
    const Float8 mirrorRe = reversed(load<Float8>(z.re + mirror)), mirrorIm = reversed(load<Float8>(z.im + mirror));
    const Complex8 even = {(re + mirrorRe) * 0.5f, (im - mirrorIm) * 0.5f};
    const Complex8 odd = times({(im + mirrorIm) * 0.5f, (mirrorRe - re) * 0.5f}, load<Float8>(turns + k),
                               load<Float8>(turns + m / 2 + k));
    storePairs(x + 2 * k, even.re + odd.re, even.im + odd.im);
    storePairs(x + 2 * mirror, reversed(even.re - odd.re), reversed(odd.im - even.im));
  }
}

/// The opposite of separate, times 2. Real and imaginary parts change places: transformed forward, such pairs give the
/// inverse transform, with the parts exchanged as well.
BRENVIK_CLONES void join(const float* x, float* z, int m, const float* turns) {
  z[0] = x[0] - x[1];
  z[1] = x[0] + x[1];
  z[m] = -2 * x[m + 1];
  z[m + 1] = 2 * x[m];
  for (int k = 1; k < m / 2; k += 8) {
    k = std::min(k, m / 2 - 8);
    const int mirror = m - k - 7;
    const Complex8 a = loadPairs(x + 2 * k), c = loadPairs(x + 2 * mirror);
    const Float8 mirrorRe = reversed(c.re), mirrorIm = reversed(c.im);
    const Complex8 even = {a.re + mirrorRe, a.im - mirrorIm};
    const Complex8 odd =
        times({a.re - mirrorRe, a.im + mirrorIm}, load<Float8>(turns + k), -load<Float8>(turns + m / 2 + k));
    storePairs(z + 2 * k, even.im + odd.re, even.re - odd.im);
    storePairs(z + 2 * mirror, reversed(odd.re - even.im), reversed(even.re + odd.im));
  }
}

BRENVIK_CLONES void writePairs(Split z, float* x, int m, float scale) {
  for (int k = 0; k < m; k += 8) storePairs(x + 2 * k, load<Float8>(z.im + k) * scale, load<Float8>(z.re + k) * scale);
}

/// Small sizes: the sums as they are defined.
void transformSmall(float* x, int n, bool inverse, float scale) {
  double in[smallest], out[smallest], cosines[smallest];
  for (int i = 0; i < n; ++i) {
    in[i] = x[i];
    cosines[i] = std::cos(2 * std::numbers::pi * i / n);
  }
  const auto cosine = [&](int i) { return cosines[i & (n - 1)]; };
  const auto sine = [&](int i) { return n >= 4 ? cosines[(i + 3 * n / 4) & (n - 1)] : 0; };
  if (inverse) {
    for (int i = 0; i < n; ++i) {
      out[i] = in[0] + (i & 1 ? -in[1] : in[1]);
      for (int k = 1; k < n / 2; ++k) out[i] += 2 * (in[2 * k] * cosine(i * k) - in[2 * k + 1] * sine(i * k));
    }
  } else {
    for (int k = 0; k <= n / 2; ++k) {
      double re = 0, im = 0;
      for (int i = 0; i < n; ++i) re += in[i] * cosine(i * k), im -= in[i] * sine(i * k);
      out[k == n / 2 ? 1 : 2 * k] = re;
      if (k > 0 && k < n / 2) out[2 * k + 1] = im;
    }
  }
  for (int i = 0; i < n; ++i) x[i] = float(out[i] * scale);
}

}  // namespace

struct RealFFT::Tables {
  std::vector<float> twiddles;  // in the order in which the passes read them
  std::vector<float> turns;     // w^k for k < m / 2: real parts, then imaginary parts

  explicit Tables(int m) {
    const auto angle = [](double k, double n) { return -2 * std::numbers::pi * k / n; };
    for (int p = 0; p < m / 8; p += 8)
      for (int k = 1; k < 8; ++k)
        for (const bool imaginary : {false, true})
          for (int lane = 0; lane < 8; ++lane) {
            const double a = angle(double(k) * (p + lane), m);
            twiddles.push_back(float(imaginary ? std::sin(a) : std::cos(a)));
          }
    for (int n = m / 8; n > 1;) {
      const int radix = nextRadix(n);
      for (int p = 0; p < n / radix; ++p)
        for (int k = 1; k < radix; ++k) {
          twiddles.push_back(float(std::cos(angle(double(k) * p, n))));
          twiddles.push_back(float(std::sin(angle(double(k) * p, n))));
        }
      n /= radix;
    }
    turns.resize(m);
    for (int k = 0; k < m / 2; ++k) {
      turns[k] = float(std::cos(angle(k, 2.0 * m)));
      turns[m / 2 + k] = float(std::sin(angle(k, 2.0 * m)));
    }
  }
};

RealFFT::RealFFT(int size, bool divideInverse, float gain)
    : length(size < 2 ? 0 : int(std::bit_floor(unsigned(size)))) {
  if (length == 0) return;
  inverseScale = gain / (divideInverse ? float(length) : 1);
  if (length < smallest) return;
  tables = std::make_shared<Tables>(length / 2);
  // The four arrays lie apart by more than their length, as equal low address bits slow them down.
  work.resize(2 * length + 4 * 32);
}

void RealFFT::forward(float* samples) {
  if (length < smallest) return length ? transformSmall(samples, length, false, 1) : void();
  const int m = length / 2, apart = m + 32;
  float* w = work.data();
  const Split z = transformPairs(samples, m, {w, w + apart}, {w + 2 * apart, w + 3 * apart}, tables->twiddles.data());
  separate(z, samples, m, tables->turns.data());
}

void RealFFT::inverse(float* spectrum) {
  if (length < smallest) return length ? transformSmall(spectrum, length, true, inverseScale) : void();
  const int m = length / 2, apart = m + 32;
  float* w = work.data();
  join(spectrum, w + 2 * apart, m, tables->turns.data());
  const Split z =
      transformPairs(w + 2 * apart, m, {w, w + apart}, {w + 2 * apart, w + 3 * apart}, tables->twiddles.data());
  writePairs(z, spectrum, m, inverseScale);
}

}  // namespace vec
