/*
 * Runs tones through the up and down sampling around an effect and measures what should and should
 * not be there. UpSample fills Input() at the raised rate, the test plays the effect by writing
 * Output(), and DownSample brings that back to the host's rate. The channel keeps filter state
 * between calls, so blocks must follow one another in order.
 */
#include "dsp/filters/up_sampler.h"

#include <gtest/gtest.h>

#include "tests/dsp/signals.h"

namespace {

/// The level of a tone at the end of a signal, in dB. A Blackman window keeps other tones out.
double Level(const std::vector<float>& x, double hertz, double rate) {
  // Only the end is measured, at most 16384 samples, so that the filters have settled.
  const int n = std::min<int>(int(x.size()), 16384), start = int(x.size()) - n;
  double re = 0, im = 0, sum = 0;
  for (int i = 0; i < n; ++i) {
    const double t = 2 * M_PI * i / n,
                 window = 0.35875 - 0.48829 * std::cos(t) + 0.14128 * std::cos(2 * t) - 0.01168 * std::cos(3 * t);
    re += x[start + i] * window * std::cos(2 * M_PI * hertz / rate * i);
    im += x[start + i] * window * std::sin(2 * M_PI * hertz / rate * i);
    sum += window;
  }
  // Twice the sum over the window's own sum makes a sine of amplitude 1 read 0 dB; the small term
  // limits silence to -400 dB.
  return 20 * std::log10(2 * std::hypot(re, im) / sum + 1e-20);
}

// The rate is the host's, and the latency is counted in samples at that rate.
struct Way {
  int factor;
  double rate;
  bool highQuality;
  int latency;
};
const Way Ways[] = {{2, 44100, true, 768}, {3, 44100, true, 512}, {4, 48000, true, 384}, {4, 96000, true, 1536},
                    {2, 44100, false, 0},  {3, 48000, false, 0},  {4, 44100, false, 0}};

TEST(UpSampler, SuppressesImages) {
  for (const Way& way : Ways) {
    const int n = 32768;
    const double up = way.rate * way.factor;
    for (const double hertz : {1000.0, 10000.0, 0.42 * way.rate}) {
      ZProcessingState channel;
      channel.Setup(way.factor, way.rate, way.highQuality, n);
      channel.UpSample(Sine(hertz, way.rate, n).data(), n);
      const std::vector<float> x(channel.Input(), channel.Input() + n * way.factor);
      EXPECT_NEAR(Level(x, hertz, up), 0, way.highQuality ? 0.001 : 0.2) << way.factor << " " << hertz;
      for (int k = 1; k < way.factor; ++k) {
        // The closer to half the host's rate, the less the recursive filter has fallen at the image.
        const double most = way.highQuality ? -130 : hertz > 15000 ? -35 : -80;
        // A tone of 10000 Hz at 44100 is mirrored to 34100. With a factor of 3, k = 2 gives 78200,
        // beyond half the raised rate of 132300, which is the same as the image at 54100.
        EXPECT_LT(Level(x, k * way.rate - hertz, up), most) << way.factor << " " << hertz;
      }
    }
  }
}

TEST(UpSampler, SuppressesAliasing) {
  for (const Way& way : Ways) {
    const int n = 16384;
    const double up = way.rate * way.factor;
    const double hertz = 0.7 * way.rate;  // made by the effect; would be heard at 0.3 times the rate
    ZProcessingState channel;
    channel.Setup(way.factor, way.rate, way.highQuality, n);
    std::vector<float> silence(n), out(n);
    channel.UpSample(silence.data(), n);
    const std::vector<float> tone = Sine(hertz, up, n * way.factor);
    // At 44100 the tone is 30870 Hz, which fits the raised rate but would fold down to 13230 Hz if
    // the filter let it through.
    std::copy(tone.begin(), tone.end(), channel.Output());
    channel.DownSample(out.data(), n, false);
    // Drops the first half, where the filter is still settling.
    out.erase(out.begin(), out.begin() + n / 2);
    EXPECT_LT(Level(out, way.rate - hertz, way.rate), way.highQuality ? -130 : -75) << way.factor;
  }
}

TEST(UpSampler, DelaysByItsLatencyInBlocksOfAnyLength) {
  for (const Way& way : Ways) {
    const int n = 20000;
    EXPECT_EQ(ZProcessingState::Latency(way.factor, way.rate, way.highQuality), way.latency);
    const std::vector<float> in = Sine(1000, way.rate, n);
    std::vector<float> out(n, 1.0f);
    ZProcessingState channel;
    channel.Setup(way.factor, way.rate, way.highQuality, 64);
    // The lengths run 1, 6, 31, 156, 115 and so on, beyond the 64 given to Setup, and the last is
    // cut to what remains.
    for (int start = 0, block = 1; start < n; start += block, block = std::min(block * 5 % 333 + 1, n - start)) {
      channel.UpSample(in.data() + start, block);
      std::copy_n(channel.Input(), block * way.factor, channel.Output());
      // With true the result is added to what is there: out began at 1, hence the 1 taken off
      // below.
      channel.DownSample(out.data() + start, block, true);
    }
    // The recursive filter has no latency to report, but it shifts phases, so its samples cannot
    // be compared one by one.
    if (!way.highQuality) continue;
    for (int i = 10000; i < n; ++i) ASSERT_NEAR(out[i] - 1, in[i - way.latency], 2e-6) << way.factor << " " << i;
  }
  EXPECT_EQ(ZProcessingState::Latency(1, 44100, true), 0);
}

TEST(UpSampler, RecoversFromNonFiniteSamples) {
  for (const bool highQuality : {true, false}) {
    ZProcessingState channel;
    channel.Setup(2, 44100, highQuality, 512);
    std::vector<float> x = Noise(512);
    // The last value is finite, but close enough to the largest float for sums in a filter to
    // overflow.
    x[3] = NAN, x[4] = INFINITY, x[5] = 3e38f;
    for (int block = 0; block < 200; ++block) {
      channel.UpSample(x.data(), 512);
      std::copy_n(channel.Input(), 1024, channel.Output());
      channel.DownSample(x.data(), 512, false);
      for (const float sample : x) ASSERT_TRUE(std::isfinite(sample)) << block;
      // Silence follows, so a NaN in later blocks could come only from the filters' own state.
      x = std::vector<float>(512);
    }
  }
}

}  // namespace
