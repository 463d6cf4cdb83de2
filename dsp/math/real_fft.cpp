#include "dsp/math/real_fft.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <utility>

#include "dsp/math/lanes.h"
#include "dsp/math/vector_ops.h"

// N real samples are read as M = N / 2 complex ones, even samples as real parts and odd ones as imaginary parts. Their
// transform Z gives the spectrum of the samples: X[k] = E + w^k O, where E and O are the parts of Z[k] and Z[M - k]
// that belong to the even and the odd samples.
//
// With vectors of W lanes, the first pass splits the complex transform into W shorter ones, one for each lane:
//
//   row[p][k] = w^(pk) sum_j in[p + j M/W] W_W^(jk)        p < M / W, k < W
//   Z[W q + k] = the transform of row[.][k], at q
//
// Its vectors run over p, and a transposition turns them into rows. All further passes work on whole rows and in place:
// each joins 8 (or 4) transforms that lie one behind the other into a longer one. The first pass has put the rows
// where these need them, so the last one leaves everything in order. Real and imaginary parts lie in separate arrays.

namespace vec {

using namespace lanes;

namespace {

constexpr int Smallest = 128;  // smaller sizes don't fill the vectors of the first pass

#define INLINE [[gnu::always_inline]] inline
#define UNROLLED _Pragma("GCC unroll 16")  // so that small arrays become registers

template <class V>
INLINE V reversed(const V& v) {
  return shuffle<[](int i) { return widthOf<V> - 1 - i; }>(v, v);
}

/// In each square of twice the given size, the upper right and the lower left quarter change places; then the same with
/// larger squares.
template <int Size = 1, class V, int W>
INLINE void transpose(V (&rows)[W]) {
  UNROLLED for (int r = 0; r < W; ++r) {
    if (r & Size) continue;
    const V upper = rows[r], lower = rows[r + Size];
    rows[r] = shuffle<[](int i) { return i & Size ? W + i - Size : i; }>(upper, lower);
    rows[r + Size] = shuffle<[](int i) { return i & Size ? W + i : i + Size; }>(upper, lower);
  }
  if constexpr (2 * Size < W) transpose<2 * Size>(rows);
}

template <class V>
struct Complex {
  V re, im;

  INLINE Complex operator+(const Complex& b) const { return {re + b.re, im + b.im}; }
  INLINE Complex operator-(const Complex& b) const { return {re - b.re, im - b.im}; }
  template <class Factor>
  INLINE Complex times(const Factor& c, const Factor& s) const {
    return {re * c - im * s, re * s + im * c};
  }
};

/// From two vectors in which real and imaginary parts take turns.
template <class V>
INLINE Complex<V> fromPairs(const V& a, const V& b) {
  return {shuffle<[](int i) { return 2 * i; }>(a, b), shuffle<[](int i) { return 2 * i + 1; }>(a, b)};
}
template <class V>
INLINE Complex<V> loadPairs(const float* s) {
  return fromPairs(load<V>(s), load<V>(s + widthOf<V>));
}
template <class V>
INLINE void storePairs(float* d, const V& first, const V& second) {
  constexpr int W = widthOf<V>;
  store(d, shuffle<[](int i) { return i / 2 + i % 2 * W; }>(first, second));
  store(d + W, shuffle<[](int i) { return (W + i) / 2 + i % 2 * W; }>(first, second));
}

/// Turned back by 0 to 7 sixteenths of a circle.
template <class V>
INLINE Complex<V> turned(const Complex<V>& value, int sixteenths) {
  constexpr float h = std::numbers::sqrt2_v<float> / 2, c = 0.92387953f, s = 0.38268343f;
  const Complex<V> a = sixteenths < 4 ? value : Complex<V>{value.im, -value.re};
  if (sixteenths % 4 == 1) return a.times(c, -s);
  if (sixteenths % 4 == 2) return {(a.re + a.im) * h, (a.im - a.re) * h};
  if (sixteenths % 4 == 3) return a.times(s, -c);
  return a;
}

/// The transform of up to 16 values.
template <class V, int N>
INLINE void butterfly(Complex<V> (&v)[N]) {
  if constexpr (N > 1) {
    Complex<V> even[N / 2], odd[N / 2];
    UNROLLED for (int k = 0; k < N / 2; ++k) even[k] = v[2 * k], odd[k] = v[2 * k + 1];
    butterfly(even);
    butterfly(odd);
    UNROLLED for (int k = 0; k < N / 2; ++k) {
      const Complex<V> other = turned(odd[k], 16 * k / N);
      v[k] = even[k] + other;
      v[k + N / 2] = even[k] - other;
    }
  }
}

/// The work space. Its two arrays lie apart by more than their length, as equal low address bits slow them down.
struct Split {
  static constexpr int Gap = 32;

  Split(ZAlignedFloats& work, int m) : re(work.data()), im(re + m + Gap) {}

  float *re, *im;
};

/// How many of so many transforms the next pass joins: 8 as long as no single factor of 2 is left over.
int nextRadix(int count) {
  return count == 4 || count == 16 ? 4 : 8;
}

/// All that a transform of m complex values needs to know.
struct Plan {
  Plan(int m, int width);

  int m, width;
  std::vector<int> places;  // of the rows after the first pass
  ZAlignedFloats twiddles;  // in the order in which the passes read them
  ZAlignedFloats turns;     // w^k for k from 1 to m / 2: real parts, then imaginary parts
};

Plan::Plan(int m, int width) : m(m), width(width), turns(m) {
  const auto angle = [](double k, double n) { return -2 * std::numbers::pi * k / n; };
  const int rows = m / width;
  for (int p = 0; p < rows; p += width)
    for (int k = 1; k < width; ++k)
      for (const bool imaginary : {false, true})
        for (int lane = 0; lane < width; ++lane) {
          const double a = angle(double(k) * (p + lane), m);
          twiddles.push_back(float(imaginary ? std::sin(a) : std::cos(a)));
        }

  places.assign(1, 0);
  for (int length = 1; length < rows;) {
    const int radix = nextRadix(rows / length);
    for (int p = 0; p < length; ++p)
      for (int k = 1; k < radix; ++k) {
        twiddles.push_back(float(std::cos(angle(double(k) * p, length * radix))));
        twiddles.push_back(float(std::sin(angle(double(k) * p, length * radix))));
      }
    // The k-th of the transforms that this pass joins is that of every radix-th row from k on.
    std::vector<int> longer;
    for (const int place : places)
      for (int k = 0; k < radix; ++k) longer.push_back(place + k * length * width);
    places = std::move(longer);
    length *= radix;
  }

  for (int k = 0; k < m / 2; ++k) {
    turns[k] = float(std::cos(angle(k + 1, 2.0 * m)));
    turns[m / 2 + k] = float(std::sin(angle(k + 1, 2.0 * m)));
  }
}

/// `read(i)` gives a vector of the input, in which real and imaginary parts take turns.
template <class V, class Read>
INLINE void firstPass(const Plan& plan, const Read& read, Split z) {
  constexpr int W = widthOf<V>;
  const int rows = plan.m / W;
  const float* twiddles = plan.twiddles.data();
  const int* const places = plan.places.data();
  for (int p = 0; p < rows; p += W) {
    Complex<V> v[W];
    UNROLLED for (int k = 0; k < W; ++k) v[k] = fromPairs(read(2 * (p + k * rows)), read(2 * (p + k * rows) + W));
    butterfly(v);
    UNROLLED for (int k = 1; k < W; ++k, twiddles += 2 * W) v[k] = v[k].times(load<V>(twiddles), load<V>(twiddles + W));
    V re[W], im[W];
    UNROLLED for (int k = 0; k < W; ++k) re[k] = v[k].re, im[k] = v[k].im;
    transpose(re);
    UNROLLED for (int k = 0; k < W; ++k) store(z.re + places[p + k], re[k]);
    transpose(im);
    UNROLLED for (int k = 0; k < W; ++k) store(z.im + places[p + k], im[k]);
  }
}

/// Joins transforms that take up `size` values each.
template <class V, int Radix>
INLINE void pass(Split z, int m, int size, const float* twiddles) {
  for (int start = 0; start < m; start += Radix * size) {
    const float* w = twiddles;
    for (int i = start; i < start + size; i += widthOf<V>, w += 2 * (Radix - 1)) {
      Complex<V> v[Radix];
      UNROLLED for (int k = 0; k < Radix; ++k) v[k] = {load<V>(z.re + i + k * size), load<V>(z.im + i + k * size)};
      if (i > start) {
        UNROLLED for (int k = 1; k < Radix; ++k) v[k] = v[k].times(w[2 * k - 2], w[2 * k - 1]);
      }
      butterfly(v);
      UNROLLED for (int k = 0; k < Radix; ++k) {
        store(z.re + i + k * size, v[k].re);
        store(z.im + i + k * size, v[k].im);
      }
    }
  }
}

template <class V>
INLINE void transformPairs(const Plan& plan, const float* pairs, const float* window, Split z) {
  constexpr int W = widthOf<V>;
  const auto plain = [=](int i) BRENVIK_INLINED { return load<V>(pairs + i); };
  const auto windowed = [=](int i) BRENVIK_INLINED { return load<V>(pairs + i) * load<V>(window + i); };
  window ? firstPass<V>(plan, windowed, z) : firstPass<V>(plan, plain, z);
  const float* twiddles = plan.twiddles.data() + 2 * (W - 1) * (plan.m / W);
  for (int size = W; size < plan.m;) {
    const int radix = nextRadix(plan.m / size);
    radix == 8 ? pass<V, 8>(z, plan.m, size, twiddles) : pass<V, 4>(z, plan.m, size, twiddles);
    twiddles += 2 * (radix - 1) * (size / W);
    size *= radix;
  }
}

/// The transform of the samples from that of their pairs.
template <class V>
INLINE void separate(const Plan& plan, Split z, float* x) {
  constexpr int W = widthOf<V>;
  const int m = plan.m;
  const float* const turns = plan.turns.data();
  x[0] = z.re[0] + z.im[0];
  x[1] = z.re[0] - z.im[0];
  for (int k = 1; k < m / 2; k += W) {
    const int mirror = m - k - (W - 1);
    const V re = load<V>(z.re + k), im = load<V>(z.im + k);
    const V mirrorRe = reversed(load<V>(z.re + mirror)), mirrorIm = reversed(load<V>(z.im + mirror));
    const Complex<V> even = {(re + mirrorRe) * 0.5f, (im - mirrorIm) * 0.5f};
    const Complex<V> odd = Complex<V>{(im + mirrorIm) * 0.5f, (mirrorRe - re) * 0.5f}.times(
        load<V>(turns + k - 1), load<V>(turns + m / 2 + k - 1));
    storePairs(x + 2 * k, even.re + odd.re, even.im + odd.im);
    storePairs(x + 2 * mirror, reversed(even.re - odd.re), reversed(odd.im - even.im));
  }
}

/// The opposite of separate, times 2 and in place. Real and imaginary parts change places: transformed forward, such
/// pairs give the inverse transform, with the parts exchanged as well.
template <class V>
INLINE void join(const Plan& plan, float* x) {
  constexpr int W = widthOf<V>;
  const int m = plan.m;
  const float* const turns = plan.turns.data();
  const float constant = x[0], highest = x[1];
  x[0] = constant - highest;
  x[1] = constant + highest;
  for (int k = 1; k < m / 2; k += W) {
    const int mirror = m - k - (W - 1);
    const Complex<V> a = loadPairs<V>(x + 2 * k), c = loadPairs<V>(x + 2 * mirror);
    const V mirrorRe = reversed(c.re), mirrorIm = reversed(c.im);
    const Complex<V> even = {a.re + mirrorRe, a.im - mirrorIm};
    const Complex<V> odd =
        Complex<V>{a.re - mirrorRe, a.im + mirrorIm}.times(load<V>(turns + k - 1), -load<V>(turns + m / 2 + k - 1));
    storePairs(x + 2 * k, even.im + odd.re, even.re - odd.im);
    storePairs(x + 2 * mirror, reversed(odd.re - even.im), reversed(even.re + odd.im));
  }
}

template <class V>
INLINE void writeExchanged(Split z, float* x, int m, float scale) {
  for (int k = 0; k < m; k += widthOf<V>) storePairs(x + 2 * k, load<V>(z.im + k) * scale, load<V>(z.re + k) * scale);
}

/// Small sizes: the sums as they are defined.
void transformSmall(float* x, int n, bool inverse, float scale) {
  double in[Smallest], out[Smallest], cosines[Smallest];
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

struct RealFFT::Tables : Plan {
  using Plan::Plan;
};

RealFFT::RealFFT(int size, bool divideInverse, float gain, int widest)
    : length(size < 2 ? 0 : int(std::bit_floor(unsigned(size)))) {
  if (length == 0) return;
  inverseScale = gain / (divideInverse ? float(length) : 1);
  if (length < Smallest) return;
  int width = lanes::widest();
  while (width > 4 && (width > widest || width * width > length / 2)) width /= 2;
  tables = std::make_shared<Tables>(length / 2, width);
  work.resize(length + Split::Gap);
}

void RealFFT::forward(const float* samples, const float* window, float* spectrum) {
  if (length < Smallest) {
    window ? multiply(spectrum, samples, window, length) : copy(spectrum, samples, length);
    return length ? transformSmall(spectrum, length, false, 1) : void();
  }
  const Split z(work, tables->m);
  runInWidth(tables->width, [&]<class V>() BRENVIK_INLINED {
    transformPairs<V>(*tables, samples, window, z);
    separate<V>(*tables, z, spectrum);
  });
}

void RealFFT::inverse(float* spectrum) {
  if (length < Smallest) return length ? transformSmall(spectrum, length, true, inverseScale) : void();
  const Split z(work, tables->m);
  runInWidth(tables->width, [&]<class V>() BRENVIK_INLINED {
    join<V>(*tables, spectrum);
    transformPairs<V>(*tables, spectrum, nullptr, z);
    writeExchanged<V>(z, spectrum, tables->m, inverseScale);
  });
}

}  // namespace vec
