/*
 * Feeds noise, sines and broken samples through the spectral analyzer and checks the spectra that
 * come out. The usual path is Setup, then ConfigureBlockProcessorSet, then AddSamples, then
 * GetSpectrum for one kind of result. The set holds what was heard, so one analyzer can serve
 * several sets, and tests reset, clear or reconfigure a set to see what survives. One test
 * compares with a slow reference written here; the others rely on known levels and frequencies.
 * The interpolator that turns transform lines into display bins is also tested alone.
 */
#include "dsp/analysis/spectral_analyzer.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "tests/dsp/signals.h"
#include "tests/support/process_use.h"

namespace {

using std::numbers::pi;

// Half of full scale gives -6.02. Zero gives minus infinity, which still passes the checks for an
// upper limit.
double Decibels(double magnitude) {
  return 20 * std::log10(magnitude);
}

// The flags in wanted follow the order of BlockProcessorKind; a kind that is not wanted reads as
// zeros.
BlockProcessorConfiguration Everything(bool multiLevel = false) {
  return {.averageLength = 10, .multiLevel = multiLevel, .wanted = {true, true, true, true}};
}

// The display spans three decades from 20 Hz to 20 kHz on a logarithmic scale: 2000 Hz is two
// decades up, so it lies at 2/3 of the bins. This holds only while the analyzer's highest
// frequency is 20 kHz.
int BinOf(double frequency) {
  return int(std::log10(frequency / 20) / 3 * SpectrumBins);
}

// The same analysis once more, written plainly: one transform after the other, straight from the definition.
Spectrum PlainAverage(const std::vector<float>& samples, int size, int hop, double sampleRate, bool ofPowers) {
  std::vector<double> window(size), sums(size / 2);
  double total = 0;
  // Dividing by the sum of the window makes a constant 1 read as 1, and a sine of amplitude 1 as
  // 0.5, since half of it belongs to the negative frequencies. The window is symmetric, hence size
  // - 1.
  for (int i = 0; i < size; i++) total += window[i] = 0.5 - 0.5 * std::cos(2 * pi * i / (size - 1));
  int blocks = 0;
  // A block counts only when it is full; samples left at the end are ignored.
  for (int start = 0; start + size <= int(samples.size()); start += hop, blocks++)
    for (int k = 0; k < size / 2; k++) {
      double re = 0, im = 0;
      for (int i = 0; i < size; i++) {
        // Whole turns do not change the angle, so i * k is reduced to less than one turn, which
        // keeps the sine and cosine exact for high products. For example 1023 * 511 % 1024 is 513.
        const double x = samples[start + i] * window[i], angle = 2 * pi * (int64_t(i) * k % size) / size;
        re += x * std::cos(angle);
        im -= x * std::sin(angle);
      }
      const double level = std::hypot(re, im) / total;
      // The floor keeps silent blocks from ruining the mean of logarithms: a single log(0) would
      // pull the whole result to zero.
      sums[k] += ofPowers ? level * level : std::log(std::max(level, 1e-10));
    }
  // Powers give the root of the mean square, logarithms the geometric mean.
  const auto magnitude = [&](int k) { return ofPowers ? std::sqrt(sums[k] / blocks) : std::exp(sums[k] / blocks); };

  // Turns a place on the display into a fractional line of the transform. With 1024 samples at
  // 48000 Hz, 20 Hz lies at 0.43 and 20 kHz at 426.7.
  const auto getPosition = [&](double bin) { return 20 * std::pow(1000, bin / SpectrumBins) * size / sampleRate; };
  Spectrum spectrum;
  int next = 0;  // the first magnitude above the bins so far
  for (int i = 0; i < SpectrumBins; i++) {
    const double position = getPosition(i + 0.5);
    // The spacing grows with frequency. Where bins lie at most one line apart, each is
    // interpolated between two lines; above that, a bin covers several lines and takes their
    // largest.
    if (i == 0 || position - getPosition(i - 0.5) <= 1) {
      const int k = int(position);
      spectrum[i] = float(std::pow(magnitude(k + 1), position - k) * std::pow(magnitude(k), 1 - position + k));
      next = k + 1;
    } else {
      double most = 0;
      // Since next carries on from bin to bin, no line is skipped or used twice, even at the
      // change from interpolating to taking the largest.
      for (; next < getPosition(i + 1); next++) most = std::max(most, magnitude(next));
      spectrum[i] = float(most);
    }
  }
  return spectrum;
}

}  // namespace

TEST(SpectralAnalyzer, EqualsThePlainAnalysis) {
  ZSpectralAnalyzer analyzer;
  BlockProcessorSet set;
  analyzer.Setup({.sampleRate = 48000, .blockSize = 1024});
  analyzer.ConfigureBlockProcessorSet(set, Everything());
  std::vector<float> noise = Noise(1024 + 256 * 5);
  // The last five blocks hold nothing but zeros, so the analyzer must use the same floor of 1e-10
  // as the plain version to agree with it.
  noise.resize(noise.size() + 2048);  // the song has stopped
  analyzer.AddSamples(set, noise.data(), int(noise.size()));
  for (const auto kind : {BlockProcessorKind::Average, BlockProcessorKind::AverageInfinite}) {
    Spectrum spectrum;
    analyzer.GetSpectrum(set, spectrum, kind);
    // Both kinds must cover all (4352 - 1024) / 256 + 1 = 14 blocks. Average is a mean of
    // logarithms, AverageInfinite one of powers. The hop of 256 relies on a default overlap of
    // three quarters.
    const Spectrum expected = PlainAverage(noise, 1024, 256, 48000, kind == BlockProcessorKind::AverageInfinite);
    // The ratio is compared, not the difference, so that quiet bins count as much as loud ones.
    for (int i = 0; i < SpectrumBins; i++) ASSERT_NEAR(spectrum[i] / expected[i], 1, 1e-4) << i;
  }
}

TEST(SpectralAnalyzer, SineReadsHalfAtItsFrequency) {
  for (double sampleRate : {22050.0, 44100.0, 96000.0, 192000.0, 384000.0})
    for (double frequency : {100.0, 1000.0, 9000.0}) {
      ZSpectralAnalyzer analyzer;
      BlockProcessorSet set;
      analyzer.Setup({.sampleRate = sampleRate, .blockSize = 8192});
      analyzer.ConfigureBlockProcessorSet(set, Everything());
      const std::vector<float> sine = Sine(frequency, sampleRate, int(sampleRate));
      analyzer.AddSamples(set, sine.data(), int(sine.size()));
      Spectrum spectrum;
      analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Maximum);
      const int peak = int(std::max_element(spectrum.begin(), spectrum.end()) - spectrum.begin());
      const testing::Message where = testing::Message() << frequency << " at " << sampleRate;
      // A tone between two bins of the transform reads up to 1.5 dB less.
      EXPECT_NEAR(Decibels(spectrum[peak]), -6.02 - 0.7, 0.9) << where;
      // Within half a bin of the display, and half a bin of the transform.
      EXPECT_NEAR(analyzer.GetFrequency(peak), frequency, 0.0034 * frequency + 0.5 * std::min(sampleRate, 1e5) / 8192)
          << where;
      EXPECT_LT(Decibels(spectrum[BinOf(frequency / 3)]), -50) << where;
    }
}

TEST(SpectralAnalyzer, LevelsOfResolutionFindTheSameTone) {
  ZSpectralAnalyzer analyzer;
  BlockProcessorSet set;
  analyzer.Setup({.sampleRate = 44100, .blockSize = 2048});
  analyzer.ConfigureBlockProcessorSet(set, Everything(true));
  // Steps of 13 percent bring about 53 tones, so that some fall inside each level and some where
  // two levels meet.
  for (double frequency = 30; frequency < 19000; frequency *= 1.13) {
    analyzer.ResetBlockProcessorSet(set);
    const std::vector<float> sine = Sine(frequency, 44100, 3 * 44100);
    // The first part is what the last tone leaves in the blocks.
    analyzer.AddSamples(set, sine.data(), 44100);
    // A reset drops the results but not the samples already waiting in the blocks. So one second
    // of the new tone pushes out the old one, a second reset forgets that transition, and only the
    // remaining two seconds are measured.
    analyzer.ResetBlockProcessorSet(set);
    analyzer.AddSamples(set, sine.data() + 44100, 2 * 44100);
    Spectrum spectrum;
    analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::AverageInfinite);
    const int peak = int(std::max_element(spectrum.begin(), spectrum.end()) - spectrum.begin());
    EXPECT_NEAR(analyzer.GetFrequency(peak) / frequency, 1, 0.015) << frequency;
    // Two levels may put it on neighbouring bins; where one fades into the other it then reads less.
    EXPECT_NEAR(Decibels(spectrum[peak]), -10, 4) << frequency;
    EXPECT_LT(Decibels(spectrum[BinOf(frequency * 0.8)]), -40) << frequency;
  }
}

TEST(SpectralAnalyzer, ResultIsIndependentOfInputBlockSize) {
  const std::vector<float> noise = Noise(40000);
  for (bool multiLevel : {false, true}) {
    Spectrum whole;
    // The run in one piece must come first, because it sets the reference for the others. Pieces
    // of 4097 exceed the block size and do not divide 40000, so the last one has 3127 samples.
    for (int piece : {40000, 1, 3, 100, 4097}) {
      ZSpectralAnalyzer analyzer;
      BlockProcessorSet set;
      analyzer.Setup({.sampleRate = 192000, .blockSize = 1024});
      analyzer.ConfigureBlockProcessorSet(set, Everything(multiLevel));
      for (int i = 0; i < 40000; i += piece) analyzer.AddSamples(set, noise.data() + i, std::min(piece, 40000 - i));
      Spectrum spectrum;
      analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::AverageInfinite);
      if (piece == 40000) whole = spectrum;
      for (int i = 0; i < SpectrumBins; i++) ASSERT_NEAR(spectrum[i], whole[i], 1e-5 * whole[i]) << piece;
    }
    // Without this, a spectrum of zeros would agree with itself and pass.
    EXPECT_GT(whole[500], 1e-4);
  }
}

TEST(SpectralAnalyzer, RemovesHarmonicsAndWhatLiesBetweenPeaks) {
  // Tones are given in lines of the transform, about 10.77 Hz apart. With the first at 160, the
  // second harmonic is sought at 1 + 159 * 2 = 319, the third at 478 and the fourth at 637.
  constexpr double BinWidth = 44100 / 4096.0;
  // Harmonics are looked for at 1 + (bin - 1) * number.
  const double tones[] = {160, 319, 478, 637, 900.5};  // the last one lies between two lines
  std::vector<float> sound = Noise(44100);
  // The noise gives the places between the tones a level that can be seen to fall.
  for (float& sample : sound) sample *= 1e-3f;
  for (double tone : tones) {
    const std::vector<float> sine = Sine(tone * BinWidth, 44100, int(sound.size()));
    for (size_t i = 0; i < sound.size(); i++) sound[i] += sine[i] / 4;
  }
  // Each call uses a new analyzer and set, so the three spectra differ by the two settings alone.
  // peakDetection is set before the set is configured, while deharmonize is an argument of
  // GetSpectrum.
  const auto analyse = [&](double peaks, double deharmonize) {
    ZSpectralAnalyzer analyzer;
    BlockProcessorSet set;
    analyzer.Setup({.sampleRate = 44100, .blockSize = 4096});
    analyzer.peakDetection = peaks;
    analyzer.ConfigureBlockProcessorSet(set, Everything());
    analyzer.AddSamples(set, sound.data(), int(sound.size()));
    Spectrum spectrum;
    analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::AverageInfinite, deharmonize);
    return spectrum;
  };
  const auto level = [](const Spectrum& spectrum, double bin) {
    // The loudest of five bins around the place is taken, as rounding may put a tone on a
    // neighbouring bin.
    const int centre = BinOf(bin * BinWidth);
    return Decibels(*std::max_element(&spectrum[centre - 2], &spectrum[centre + 3]));
  };
  const Spectrum plain = analyse(0, 0), peaks = analyse(0.5, 0), fundamentals = analyse(0, 1);
  // At 900.5 two lines share the top equally; they must still count as a peak and keep their
  // level.
  for (double tone : tones) EXPECT_NEAR(level(peaks, tone), level(plain, tone), 0.01) << tone;
  EXPECT_NEAR(level(peaks, 240), level(plain, 240) - 60, 0.01);  // 10^-6 to the power of 0.5
  EXPECT_NEAR(level(fundamentals, tones[0]), level(plain, tones[0]), 0.1);
  // The harmonics must fall by more than 50 dB while the fundamental stays within 0.1 dB.
  for (int i : {1, 2, 3}) EXPECT_LT(level(fundamentals, tones[i]), level(plain, tones[i]) - 50) << i;
}

TEST(SpectralAnalyzer, AnUnconfiguredSetIsEmptyAndIgnoresInput) {
  ZSpectralAnalyzer analyzer;
  BlockProcessorSet set;
  const std::vector<float> noise = Noise(10000);
  Spectrum spectrum;
  // Filled with ones so that GetSpectrum has to write the zeros itself; a call that left the
  // spectrum alone would fail.
  spectrum.fill(1);
  analyzer.AddSamples(set, noise.data(), 10000);
  analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Average);
  EXPECT_EQ(spectrum, Spectrum());

  analyzer.Setup({});
  analyzer.ConfigureBlockProcessorSet(set, {.wanted = {true}});
  analyzer.AddSamples(set, noise.data(), 10000);
  analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Average);
  EXPECT_GT(spectrum[500], 0);
  analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Maximum);
  EXPECT_EQ(spectrum, Spectrum());

  // A new Setup makes the old configuration invalid. Until the set is configured again it must
  // ignore input and give zeros, as its blocks were made for another size.
  analyzer.Setup({.blockSize = 1024});
  analyzer.AddSamples(set, noise.data(), 10000);
  analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Average);
  EXPECT_EQ(spectrum, Spectrum());
}

TEST(SpectralAnalyzer, ClearDiscardsThePreviousSignal) {
  const std::vector<float> noise = Noise(30000), sine = Sine(500, 192000, 30000);
  for (bool multiLevel : {false, true}) {
    ZSpectralAnalyzer analyzer;
    BlockProcessorSet fresh, used;
    analyzer.Setup({.sampleRate = 192000, .blockSize = 1024});
    for (BlockProcessorSet* set : {&fresh, &used}) analyzer.ConfigureBlockProcessorSet(*set, Everything(multiLevel));
    // An odd count leaves a block partly filled, so clearing has to drop waiting samples as well
    // as finished results.
    analyzer.AddSamples(used, noise.data(), 29999);
    analyzer.ClearBlockProcessorSet(used);
    Spectrum spectra[2];
    for (int i = 0; i < 2; i++) {
      BlockProcessorSet& set = i ? used : fresh;
      analyzer.AddSamples(set, sine.data(), 30000);
      analyzer.GetSpectrum(set, spectra[i], BlockProcessorKind::AverageInfinite);
    }
    // Exact equality is meant: after a clear, the set must go through the very same arithmetic as
    // one that has heard nothing.
    EXPECT_EQ(spectra[0], spectra[1]);
  }
}

TEST(SpectralAnalyzer, HoldsNoToneAtAnotherFrequencyAfterTheRateHasChanged) {
  ZSpectralAnalyzer analyzer;
  BlockProcessorSet set;
  const auto play = [&](double frequency, double sampleRate) {
    analyzer.Setup({.sampleRate = sampleRate});
    analyzer.ConfigureBlockProcessorSet(set, Everything());
    const std::vector<float> sine = Sine(frequency, sampleRate, 8192);
    analyzer.AddSamples(set, sine.data(), int(sine.size()));
  };
  play(1000, 44100);
  // The same line of the transform means twice the frequency at twice the rate. A result kept from
  // the first call would therefore show the 1000 Hz tone at 2000 Hz.
  play(5000, 88200);
  // These kinds forget nothing by themselves, so an old tone would stay in them.
  for (const auto kind : {BlockProcessorKind::AverageInfinite, BlockProcessorKind::MaximumInfinite}) {
    Spectrum spectrum;
    analyzer.GetSpectrum(set, spectrum, kind);
    EXPECT_LT(Decibels(spectrum[BinOf(2000)]), -80);
    EXPECT_GT(Decibels(spectrum[BinOf(5000)]), -10);
  }
}

TEST(SpectralAnalyzer, RecoversFromNaNInput) {
  ZSpectralAnalyzer analyzer;
  BlockProcessorSet set;
  analyzer.Setup({.sampleRate = 192000, .blockSize = 1024});
  analyzer.ConfigureBlockProcessorSet(set, Everything(true));
  std::vector<float> noise = Noise(100000);
  noise[5] = NAN;
  noise[70] = -INFINITY;
  analyzer.AddSamples(set, noise.data(), int(noise.size()));
  Spectrum spectrum;
  for (int kind = 0; kind < BlockProcessorKinds; kind++) {
    analyzer.GetSpectrum(set, spectrum, BlockProcessorKind(kind));
    // A NaN fails the first comparison and an infinity the second.
    for (float value : spectrum) ASSERT_TRUE(value >= 0 && value < 10) << kind;
  }
}

TEST(SpectralAnalyzer, ALinearSetAveragesMagnitudesAndTellsAllListeners) {
  struct Counter final : BlockProcessorSet::Listener {
    void OnSpectrum(BlockProcessorSet&) override { count++; }
    int count = 0;
  } first, second;
  ZSpectralAnalyzer analyzer;
  analyzer.Setup({.blockSize = 1024});
  BlockProcessorSet set;
  // Without overlap, each 1024 samples complete exactly one block, so each AddSamples below causes
  // one call per listener.
  analyzer.ConfigureBlockProcessorSet(set, {.overlap = 0, .wanted = {false, true}, .scale = SpectrumScale::Magnitudes});
  analyzer.AddListener(set, first);
  analyzer.AddListener(set, second);
  const auto loudest = [&] {
    Spectrum spectrum;
    analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::AverageInfinite);
    return std::ranges::max(spectrum, {}, [](float value) { return std::abs(value); });
  };
  EXPECT_LT(std::abs(loudest()), 1e-30);
  // Exactly 200 periods fit the block, so the tone lies on a line and reads 0.5. The silent block
  // that follows makes the mean (0.5 + 0) / 2 = 0.25; a mean of powers would give 0.35.
  analyzer.AddSamples(set, Sine(200 * 44100.0 / 1024, 44100, 1024).data(), 1024);
  analyzer.RemoveListener(set, &first);
  analyzer.AddSamples(set, std::vector<float>(1024).data(), 1024);
  EXPECT_NEAR(loudest(), 0.25, 0.01);  // the mean of logarithms would be next to nothing
  EXPECT_EQ(first.count, 1);
  EXPECT_EQ(second.count, 2);
}

TEST(SpectralAnalyzer, BinsEndAtTheHighestFrequency) {
  ZSpectralAnalyzer analyzer;
  // A highest frequency of 30000 is cut to half the rate, 22050. On the logarithmic scale the
  // middle bin lies at the geometric mean of both ends: for 5000 Hz that is 316 Hz.
  for (const auto& [highest, rate, expected] : {std::array{5000.0, 44100.0, 5000.0}, {30000, 44100, 22050}}) {
    analyzer.Setup({.sampleRate = rate, .highestFrequency = highest});
    EXPECT_NEAR(analyzer.GetHighestFrequency(), expected, 1e-6);
    EXPECT_NEAR(analyzer.GetFrequency(SpectrumBins / 2), std::sqrt(20 * expected), 0.004 * std::sqrt(20 * expected));
  }
}

TEST(SpectrumInterpolator, EveryMagnitudeReachesTheNearestBin) {
  SpectrumInterpolator interpolator;
  interpolator.Setup(4096, 44100, 20, 20000, SpectrumBins);
  for (int k = 3; k < 1850; k++) {
    std::vector<float> magnitudes(2048, 1e-6f);
    magnitudes[k] = 1;
    Spectrum bins;
    interpolator.Apply(magnitudes.data(), bins.data());
    const int peak = int(std::ranges::max_element(bins) - bins.begin());
    const double frequency = k * 44100.0 / 4096;
    // A bin half a line away from the peak reads 1e-6 to the power of 0.5, or 1e-3, so the limit
    // leaves a little room below the worst place.
    EXPECT_GT(bins[peak], 5e-4) << k;
    EXPECT_NEAR(std::log(interpolator.GetFrequency(peak) / frequency), 0, 0.0068) << k;
  }
}

TEST(SpectrumInterpolator, TakesTheLargestOrTheMeanOfSeveralMagnitudes) {
  std::vector<float> magnitudes(32768, 1);
  for (size_t i = 0; i < magnitudes.size(); i += 2) magnitudes[i] = 3;
  SpectrumInterpolator interpolator;
  interpolator.Setup(65536, 48000, 20, 20000, SpectrumBins);
  Spectrum bins;
  interpolator.Apply(magnitudes.data(), bins.data());
  // So high up a bin covers many lines, alternately 3 and 1. The largest is exactly 3; the mean
  // may miss 2 slightly when the number of lines is odd.
  EXPECT_EQ(bins[1000], 3);
  interpolator.Apply(magnitudes.data(), bins.data(), SpectrumInterpolator::Aggregation::Mean);
  EXPECT_NEAR(bins[1000], 2, 0.02);
}

TEST(SpectralAnalyzer, KeepsNoMemoryOfLargerBlocks) {
  ZSpectralAnalyzer analyzer;
  BlockProcessorSet set;
  const auto use = [&](int blockSize, double overlap) {
    analyzer.Setup({.blockSize = blockSize});
    BlockProcessorConfiguration configuration = Everything();
    configuration.overlap = overlap;
    analyzer.ConfigureBlockProcessorSet(set, configuration);
    const std::vector<float> noise = Noise(2 * blockSize);
    analyzer.AddSamples(set, noise.data(), int(noise.size()));
    Spectrum spectrum;
    // Harmonics are removed here too, so that any buffers this needs are part of the count.
    analyzer.GetSpectrum(set, spectrum, BlockProcessorKind::Average, 1);
  };
  use(4096, 0.75);
  const size_t before = CountHeapBytes();
  // The blocks start about 2621 samples apart. Holding 100 overlapping blocks of 262144 floats
  // would take some 105 MB, far above the limit.
  use(1 << 18, 0.99);
  EXPECT_LT(CountHeapBytes(), before + 20'000'000);
  use(4096, 0.75);
  EXPECT_LT(CountHeapBytes(), before + 50'000);
}
