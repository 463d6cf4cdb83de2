/*
 * Compares the pitch analysis, block by block, with a plain version of the same method, and checks
 * tones around the limits of the search. The plain version windows and transforms a block, chooses
 * the bin of the fundamental from the magnitudes, and refines its frequency with the change of
 * phase since the block before. It remembers the phases and the loudest magnitude, so it has to
 * see every block once and in order.
 */
#include "dsp/analysis/pitch_fft.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <complex>
#include <utility>

#include "dsp/math/signal_window.h"
#include "tests/dsp/signals.h"

namespace {

constexpr int Size = ZPitchFFTBase::Size, Bins = Size / 2;

/// The analysis without shortcuts: every phase, and a walk down the slopes of every peak.
class PlainAnalysis {
 public:
  // The search covers the bins from 50 to 2000 Hz, without the upper end. At low rates the last
  // bin is the limit.
  PlainAnalysis(double rate, int step)
      : rate(rate), step(step), lowest(int(Size * 50 / rate)), highest(std::min(Bins - 1, int(Size * 2000 / rate))) {
    GenerateSignalWindow(window, Size, ZSignalWindowType::Hann);
  }

  ZPitchFFTBase::Block Analyse(const float* samples) {
    std::vector<float> spectrum(Size), magnitudes(Bins);
    for (int i = 0; i < Size; i++) spectrum[i] = samples[i] * window.values[i];
    transform.forward(spectrum.data());
    std::vector<double> frequencies(Bins);
    for (int k = 0; k < Bins; k++) {
      // The tiny addition keeps magnitudes above 0 in silence, because the next block divides by
      // the loudest one.
      const std::complex<double> term(spectrum[2 * k] + 1e-15, spectrum[2 * k + 1] + 1e-15);
      magnitudes[k] = float(std::abs(term));
      // How far the phase has moved, in turns. The first block is measured against phases of 0.
      const double turns = (std::arg(term) - std::exchange(phases[k], std::arg(term))) / (2 * M_PI);
      // A tone in the centre of bin k makes k * step / Size turns in a step. What is left, wrapped
      // to half a turn either way, tells how far off the centre it lies: with a step of half a
      // block, 0.1 turns are 0.2 bins.
      if (k >= lowest && k < highest)
        frequencies[k] = (k + std::remainder(turns - double(k) * step / Size, 1) * Size / step) * rate / Size;
    }
    const int bin = FindFundamental(magnitudes);
    // Has to follow the search, which still needs the value of the block before.
    previousLoudest = std::ranges::max(magnitudes);
    return {std::ranges::max(magnitudes) / Bins, bin < 1 ? 0 : frequencies[bin]};
  }

 private:
  static void IsolatePeaks(std::vector<float>& work) {
    const float floor = std::ranges::min(work);
    // Walks down from a peak and levels the slope to the floor. Each value is kept for the next
    // comparison before it is overwritten. Returns the first bin that is not lower, or one past
    // the end.
    const auto lower = [&](int peak, int direction) {
      float last = work[peak];
      int i = peak + direction;
      for (; i >= 1 && i < Bins && work[i] < last; i += direction) last = std::exchange(work[i], floor);
      return i;
    };
    for (int i = 1; i < Bins - 1;) {
      const bool isPeak = work[i] > work[i - 1] && work[i] > work[i + 1];
      if (isPeak) lower(i, -1);
      // Goes on behind the slope just levelled. With a floor of 1, the values 1 3 5 2 1 4 2 become
      // 1 1 5 1 1 4 1.
      i = isPeak ? lower(i, 1) : i + 1;
    }
  }

  int FindFundamental(const std::vector<float>& magnitudes) const {
    std::vector<float> work = magnitudes;
    // The end is exclusive, and the first of equal bins wins.
    const auto largest = [&](int from, int to) { return int(std::max_element(&work[from], &work[to]) - work.data()); };
    const float loudest = std::ranges::max(work);
    // Nothing to find if the whole block is quiet, or if the searched range holds less than a
    // hundredth of the loudest bin. That demand stops growing at 1.
    if (loudest < 1 || work[largest(lowest, highest)] < std::min(0.01f * loudest, 1.f)) return -1;
    const float change = std::max(loudest / previousLoudest, previousLoudest / loudest);
    // The loudest sound lies outside the range and its level is changing, so what the range holds
    // may be leakage from its beginning or end. With a step of half a block, a factor of 2 either
    // way is enough.
    if (loudest > work[largest(lowest, highest)] && change >= 1 + 2 * float(step) / Size) return -1;
    IsolatePeaks(work);
    const int peak = largest(lowest, highest);
    // Once slopes are levelled, a tone outside the range no longer counts with its foot inside it;
    // a peak of its own is needed.
    if (work[peak] < 0.01f * loudest) return -1;
    const float audible = 0.01f * work[peak];
    int first = lowest;
    // Something audible lies below the strongest peak, which may then be a harmonic. The search
    // starts over on the full magnitudes, from the lowest audible bin.
    if (peak - 1 > lowest && work[largest(lowest, peak - 1)] >= audible) {
      work = magnitudes;
      first = peak;
      for (int i = peak - 1; i >= lowest; i--) {
        if (work[i] >= audible) first = i;
        if (work[i] < audible) work[i] = 0;
      }
      // Multiplies each bin by those at two, three and four times its frequency, so a fundamental
      // at bin 10 gains from 20, 30 and 40. Bins whose fourth multiple lies past the end drop out.
      for (int i = first; i < Bins; i++)
        work[i] = 4 * i < Bins ? work[i] * magnitudes[2 * i] * magnitudes[3 * i] * magnitudes[4 * i] : 0;
    }
    const int bin = largest(first, highest);
    if (bin < 2 * lowest) return bin;
    // Prefers the octave below if it has at least a tenth of the strength. Half of an odd bin is
    // cut off, 21 to 10, so both neighbours are tried as well.
    for (const int half : {bin / 2, bin / 2 + 1, bin / 2 - 1})
      if (half >= 0 && work[half] >= 0.1f * work[bin]) return half;
    return bin;
  }

  double rate;
  int step, lowest, highest;
  // Makes the change infinite in the first block, so a sound outside the range gives no pitch
  // there.
  float previousLoudest = 0;
  ZSignalWindow window;
  vec::RealFFT transform{Size};
  std::vector<double> phases = std::vector<double>(Bins);
};

// One after the other: a rising voice, silence, noise, a tone on a constant, and a tone above the searched ones.
std::vector<float> Sounds(double rate) {
  constexpr int Each = 12000;
  std::vector<float> samples = Noise(5 * Each);
  for (int i = 0; i < std::ssize(samples); i++) {
    // The phase grows with the square of the time, so the voice rises twice as fast as the factor:
    // from 70 Hz to 550 Hz over its 12000 samples. The noise is read here before its place is
    // overwritten.
    const double turn = 2 * M_PI * i / rate, voice = turn * (70 + i * 0.02), noise = samples[i];
    const double sounds[] = {0.1 * std::sin(voice) + 0.5 * std::sin(2 * voice) + 0.2 * std::sin(3 * voice), 0, noise,
                             0.5 + 0.02 * std::sin(333 * turn), std::sin(2100 * turn)};
    samples[i] = float(sounds[i / Each] * (1 + 0.001 * noise));
  }
  return samples;
}

TEST(PitchFFT, MatchesTheReferenceAnalysis) {
  const struct {
    double rate;
    int step;
  } cases[] = {{48000, 69}, {44100, 2048}, {44100, 4096}, {192000, 300}, {8000, 513}};
  for (const auto& c : cases) {
    const std::vector<float> sound = Sounds(c.rate);
    ZPitchFFTBase analysis;
    analysis.SetSampleRate(c.rate);
    analysis.SetOverlap(1 - double(c.step) / Size);
    PlainAnalysis plain(c.rate, c.step);
    const float* next = sound.data();
    int blocks = 0;
    for (int count = int(sound.size()); count > 0;) {
      ZPitchFFTBase::Block found;
      if (!analysis.Read(next, count, found)) continue;
      // Read moves the pointer and the count itself and stops right behind a finished block. The
      // first one needs a full block of samples, the others one step more each, so the samples for
      // the plain version begin Size before the pointer.
      ASSERT_EQ(next - sound.data(), Size + blocks * c.step);
      const ZPitchFFTBase::Block expected = plain.Analyse(next - Size);
      ASSERT_NEAR(found.level, expected.level, 1e-6) << c.rate << ", block " << blocks;
      ASSERT_NEAR(found.frequency, expected.frequency, 0.01) << c.rate << ", block " << blocks;
      blocks++;
    }
    EXPECT_EQ(blocks, (std::ssize(sound) - Size) / c.step + 1);
  }
}

/// What the last blocks of a tone are taken for, in Hz.
std::vector<double> FindPitches(double hertz, double rate) {
  std::vector<float> sound(30000);
  for (int i = 0; i < std::ssize(sound); i++) sound[i] = float(0.5 * std::sin(2 * M_PI * hertz * i / rate));
  ZPitchFFTBase analysis;
  analysis.SetSampleRate(rate);
  std::vector<double> pitches;
  const float* next = sound.data();
  ZPitchFFTBase::Block found;
  for (int count = int(sound.size()); count > 0;)
    if (analysis.Read(next, count, found)) pitches.push_back(found.frequency);
  // The first block has no earlier phase to compare with, so its frequency means nothing yet.
  pitches.erase(pitches.begin(), pitches.begin() + 2);
  return pitches;
}

// A tone near the searched range leaves a slope in it.
TEST(PitchFFT, ATonePassesTheLimitsWithoutFalling) {
  // Tones below 50 Hz, within the range and around 2000 Hz. Either no pitch or nearly the right
  // one is accepted: 37 Hz taken for 50 would be off by 35 percent.
  for (const double rate : {44100, 48000, 96000})
    for (const double hertz : {24.0, 30.0, 34.0, 37.0, 100.0, 440.0, 1950.0, 1985.0, 2000.0, 2020.0, 2060.0, 2100.0})
      for (const double pitch : FindPitches(hertz, rate))
        EXPECT_TRUE(pitch == 0 || std::abs(pitch / hertz - 1) < 0.02) << hertz << " reads as " << pitch << ", " << rate;
}

}  // namespace
