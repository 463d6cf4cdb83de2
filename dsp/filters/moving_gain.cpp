// The moving form of dsp/filters/moving_section.h, with coefficients that follow from the gain at once. A sound that
// stands still has the state y = low x, h = 0, where `low` is the gain at 0 Hz. So x1 has the coefficients
//
//     yFromX1 = low (1 - yFromY) - yFromX        hFromX1 = -low turn - hFromX

#include "dsp/filters/moving_gain.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/filters/moving_section.h"
#include "dsp/filters/to_sample.h"
#include "dsp/math/clones.h"
#include "dsp/math/lanes.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

namespace ZAudioFilters {

namespace {

constexpr int BlockSize = 64;

/// The coefficients of every sample of a block.
struct MovingCoefficients {
  // `turn` serves both rows of the recursion: it takes the slope out of y and puts y into the
  // slope. The other names say which value goes into which.
  double yFromY[BlockSize], turn[BlockSize], hFromH[BlockSize];
  double yFromX[BlockSize], yFromX1[BlockSize], hFromX[BlockSize], hFromX1[BlockSize];
};

/// The tuning of every sample of a block lies on a line.
struct TuningLine {
  // The zero step is the case without a glide: At then gives the same tuning for every sample.
  Tuning start, step{0, 0, 0, 0};

  /// From sample `done` of a glide on.
  static TuningLine Between(const Tuning& from, const Tuning& to, int done, int length) {
    // Sample `done` is already one step on its way, so that the last sample of the glide arrives.
    // With length 100, sample 0 lies at 1/100 and sample 99 at 100/100.
    const double part = 1.0 / length;
    return {from.Mixed(to, (done + 1) * part),
            {(to.cosine - from.cosine) * part, (to.sine - from.sine) * part, (to.alpha - from.alpha) * part,
             (to.lift - from.lift) * part}};
  }

  // Computed from the index instead of summed up, so no sample depends on the one before it.
  [[gnu::always_inline]] Tuning At(int i) const {
    return {start.cosine + i * step.cosine, start.sine + i * step.sine, start.alpha + i * step.alpha,
            start.lift + i * step.lift};
  }
};

/// `amplitudes` holds 10^(dB / 40) of each sample.
template <FilterType type>
[[gnu::always_inline]] inline void DesignAs(const TuningLine& line, const float* amplitudes, int count,
                                            MovingCoefficients& m) {
  for (int i = 0; i < count; ++i) {
    const Tuning t = line.At(i);
    // At 0 dB, A is 1 and `more` is 0. Then yFromX is 1 and hFromX is 0 in both branches, and a
    // section at rest passes its input unchanged.
    const double A = amplitudes[i], c = t.cosine, more = A * A - 1;
    double low = 1;
    if constexpr (type == FilterType::Peak) {
      const double scale = 1 / (A + t.alpha);
      m.yFromY[i] = scale * (c * A + t.alpha);
      m.turn[i] = scale * t.sine * A;
      m.hFromH[i] = scale * (c * A - t.alpha);
      m.yFromX[i] = 1 + scale * t.alpha * more;
      m.hFromX[i] = -scale * t.lift * more;
    } else {
      constexpr bool isHigh = type == FilterType::HighShelf;
      constexpr double sign = isHigh ? 1 : -1;
      const double root = std::sqrt(A), slope = 2 * t.alpha * root;
      // The high shelf is the low shelf with the sign of the cosine turned, which swaps these two.
      const double below = isHigh ? 1 + c : 1 - c, above = isHigh ? 1 - c : 1 + c;
      const double scale = 1 / (above * A + below + slope), tilt = sign * (below - above * A);
      // Only the low shelf changes the gain at 0 Hz. At +12 dB, A is about 2 and `low` about 4;
      // the two lines after the branches need it to hold a constant input still.
      if (!isHigh) low = A * A;
      m.yFromY[i] = scale * (tilt + slope);
      m.turn[i] = scale * 2 * t.sine * root;
      m.hFromH[i] = scale * (tilt - slope);
      m.yFromX[i] = scale * A * (below * A + above + slope);
      m.hFromX[i] = scale * sign * (more * t.sine * root + (A * A - A) * 2 * t.lift);
    }
    m.yFromX1[i] = low * (1 - m.yFromY[i]) - m.yFromX[i];
    m.hFromX1[i] = -low * m.turn[i] - m.hFromX[i];
  }
}

// Picks the type once per block, so that the loop over the samples has no branch on it. Whatever
// is neither Peak nor LowShelf is designed as a high shelf, so sections without gain have to be
// sorted out before.
BRENVIK_CLONES void DesignMoving(FilterType type, const TuningLine& line, const float* amplitudes, int count,
                                 MovingCoefficients& coefficients) {
  switch (type) {
    case FilterType::Peak:
      return DesignAs<FilterType::Peak>(line, amplitudes, count, coefficients);
    case FilterType::LowShelf:
      return DesignAs<FilterType::LowShelf>(line, amplitudes, count, coefficients);
    default:
      return DesignAs<FilterType::HighShelf>(line, amplitudes, count, coefficients);
  }
}

/// A value holds one channel or two, which take no longer.
template <class Value>
struct MovingState {
  Value x, y, slope;

  [[gnu::always_inline]] Value Step(const MovingCoefficients& m, int i, const Value& next) {
    // What comes from the input waits for nothing.
    const Value nextY = (m.yFromX[i] * next + m.yFromX1[i] * x - m.turn[i] * slope) + m.yFromY[i] * y;
    // Needs the old x and y, as nextY needed the old slope. That is why x and y are replaced only
    // after this line.
    slope = (m.hFromX[i] * next + m.hFromX1[i] * x + m.hFromH[i] * slope) + m.turn[i] * y;
    x = next;
    y = nextY;
    return y;
  }
};

// Expects the slope of y in z1, as BeginMovingGain leaves it, and stores it there again, so the
// next block goes on seamlessly.
[[gnu::always_inline]] inline void RunMoving(const MovingCoefficients& coefficients, FilterState& state, float* samples,
                                             int count) {
  MovingState<double> running{state.x, state.y, state.z1};
  for (int i = 0; i < count; ++i) samples[i] = ToSample(running.Step(coefficients, i, samples[i]));
  state = {running.slope, 0, running.x, running.y};
}

// Both channels share the coefficients, because gain and tuning are the same for them; only their
// states differ.
[[gnu::always_inline]] inline void RunMovingPair(const MovingCoefficients& coefficients, FilterState& leftState,
                                                 FilterState& rightState, float* left, float* right, int count) {
  using lanes::Double2;
  MovingState<Double2> running{Double2{leftState.x, rightState.x}, Double2{leftState.y, rightState.y},
                               Double2{leftState.z1, rightState.z1}};
  for (int i = 0; i < count; ++i)
    ToSamples(running.Step(coefficients, i, Double2{left[i], right[i]}), left[i], right[i]);
  leftState = {running.slope[0], 0, running.x[0], running.y[0]};
  rightState = {running.slope[1], 0, running.x[1], running.y[1]};
}

}  // namespace

Tuning Tuning::Mixed(const Tuning& other, double part) const {
  return {std::lerp(cosine, other.cosine, part), std::lerp(sine, other.sine, part), std::lerp(alpha, other.alpha, part),
          std::lerp(lift, other.lift, part)};
}

Tuning GetTuning(const Filter& section) {
  // As alpha is sine / (2 Q), the sine is 2 Q alpha. Cosine 0.8, Q 0.5 and alpha 0.6 give sine 0.6
  // and lift 1.8. Q must not be 0.
  return {section.cosine, 2 * section.Q * section.alpha, section.alpha, (1 + section.cosine) / (2 * section.Q)};
}

// Call this before the first ProcessChainSections and EndMovingGain after the last. x and y mean
// the same in both forms; only z1 changes its meaning, and z2 is not used while the gain moves.
void BeginMovingGain(const Filter& section, FilterState& state) {
  if (!HasGain(section.type)) return;
  state.z1 = MovingSection(section.taps).GetSlope(state);
  state.z2 = 0;
}

void EndMovingGain(const Filter& section, FilterState& state) {
  if (!HasGain(section.type)) return;
  // Reads z1 as the slope and rebuilds the state that belongs to these taps. On a state that was
  // not converted by BeginMovingGain, it would take something else for the slope.
  state = MovingSection::MakeState(MovingSection(section.taps), section.taps, state.x, state.y, state.z1);
}

// Takes a block through the whole cascade before the next block begins. Each section works in
// place on what the one before it left in the channels, so the order of the sections is the order
// of the sound.
BRENVIK_CLONES void ProcessChainSections(std::span<const Filter> sections, std::span<const double> shares,
                                         const TuningGlide& glide, std::span<FilterState* const> states,
                                         float* const* channels, const float* gain, int count) {
  // exp(dB * ln 10 / 40) is 10^(dB / 40): 12 dB gives exp(0.69), about 2.
  constexpr float ToAmplitude = std::numbers::ln10_v<float> / 40;
  const int channelCount = int(states.size());
  for (int start = 0; start < count; start += BlockSize) {
    const int now = std::min(BlockSize, count - start);
    float amplitudes[BlockSize];
    // Ones are the amplitudes for a share of 0, so this agrees with `lastShare` below, and such
    // sections need no exponential. Both start anew with each block, since the gain has moved on.
    std::fill_n(amplitudes, BlockSize, 1.0f);
    double lastShare = 0;  // most sections have the same one as that before them
    MovingCoefficients coefficients;
    for (size_t s = 0; s < sections.size(); ++s) {
      if (!HasGain(sections[s].type)) {
        // These keep the ordinary biquad state, which BeginMovingGain left alone.
        for (int c = 0; c < channelCount; ++c) {
          float* samples = channels[c] + start;
          RunBiquadCascade(sections.subspan(s, 1), {states[c] + s, 1}, samples, samples, now);
        }
        continue;
      }
      if (const double share = shares[s]; glide.length > 0 && glide.shares[s] != share) {
        // The share takes the same steps as the tuning in TuningLine::Between. From 0 to 1 in 200
        // samples, the first sample of the second block has the share 65 / 200 = 0.325.
        const double first = glide.shares[s], step = (share - first) / glide.length;
        for (int i = 0; i < now; ++i)
          amplitudes[i] = gain[start + i] * ToAmplitude * float(first + (start + i + 1) * step);
        vec::exp(amplitudes, now);
        // NAN differs from every share, so the next section can't reuse amplitudes that were made
        // with a moving one.
        lastShare = NAN;
      } else if (share != lastShare) {
        vec::scaleCopy(amplitudes, gain + start, float(share) * ToAmplitude, now);
        vec::exp(amplitudes, now);
        lastShare = share;
      }
      // The section itself is the end of the glide, and glide.tunings[s] is where it stood when
      // this call began.
      const Tuning tuning = GetTuning(sections[s]);
      const TuningLine line =
          glide.length > 0 ? TuningLine::Between(glide.tunings[s], tuning, start, glide.length) : TuningLine{tuning};
      DesignMoving(sections[s].type, line, amplitudes, now, coefficients);
      int c = 0;
      // Two channels at a time, then the one left over: of three channels, 0 and 1 run as a pair
      // and 2 alone.
      for (; c + 2 <= channelCount; c += 2)
        RunMovingPair(coefficients, states[c][s], states[c + 1][s], channels[c] + start, channels[c + 1] + start, now);
      if (c < channelCount) RunMoving(coefficients, states[c][s], channels[c] + start, now);
    }
  }
}

}  // namespace ZAudioFilters
