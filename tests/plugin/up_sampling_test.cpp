/*
 * Sends a tone in host blocks through the plug-in base, mostly up-sampled, and checks delay,
 * level, limit and tail of what comes out. The effect function of TestPlugin sees the internal
 * blocks, and its fields keep what the base told it. Play joins the output blocks, so a position
 * in the result matches one in the input, shifted by GetLatencySamples. Where a test sets a host
 * rate, InitProcessing follows the settings and precedes the audio.
 */
#include <gtest/gtest.h>

#include "tests/plugin/test_plugin.h"

namespace {

constexpr double Rate = 48000;

/// A tone through the plug-in, in host blocks of an awkward size.
std::vector<float> Play(TestPlugin& plugin, int frames, const std::vector<float>& left,
                        std::vector<float>* right = nullptr) {
  std::vector<float> result;
  // A rest shorter than a block is dropped: 48000 samples in blocks of 2048 give 47104 samples of
  // result.
  for (size_t done = 0; done + frames <= left.size(); done += frames) {
    TestBlock in(frames), out(frames);
    for (int channel : {0, 1}) std::copy_n(left.begin() + done, frames, in[channel].begin());
    // Indexing a slot gives it memory and sets its pointer; without this the plug-in would get
    // null pointers to write to.
    out[0], out[1];
    plugin.ProcessHostBlock(in, out, frames);
    result.insert(result.end(), out[0].begin(), out[0].end());
    if (right) right->insert(right->end(), out[1].begin(), out[1].end());
  }
  return result;
}

std::vector<float> Tone(int frames, double gain = 0.5) {
  std::vector<float> tone(frames);
  for (int i = 0; i < frames; i++) tone[i] = static_cast<float>(gain * std::sin(i * 997 * 2 * M_PI / Rate));
  return tone;
}

}  // namespace

TEST(UpSampling, DelayEqualsReportedLatency) {
  // effectLatency counts internal samples, latency counts host samples. At factor 2 an effect
  // latency of 1001 is 500.5 host samples, expected as 500, and the up-sampling adds 768.
  struct {
    int factor;
    double rate;
    bool highQuality;
    int effectLatency, latency;
  } cases[] = {
      {2, 48000, true, 0, 768},          {3, 48000, true, 0, 512}, {4, 96000, true, 0, 1536},
      {2, 48000, true, 1001, 500 + 768}, {1, 48000, true, 64, 64},
  };
  for (auto& c : cases) {
    for (ZChannelMode mode : {ZChannelMode::LeftRight, ZChannelMode::Left, ZChannelMode::Stereo}) {
      TestPlugin plugin;
      // The effect is as late as it says.
      std::array<std::vector<float>, 2> held;
      // Each queue starts with effectLatency zeros. A call appends a block and takes as many
      // samples from the front, so the length stays the same and the output is late by exactly
      // that number.
      for (auto& samples : held) samples.assign(c.effectLatency, 0.f);
      plugin.effect = [&](const float* const* in, float* const* out, int frames) {
        for (int channel = 0; channel < plugin.channels; channel++) {
          auto& samples = held[channel];
          samples.insert(samples.end(), in[channel], in[channel] + frames);
          std::copy_n(samples.begin(), frames, out[channel]);
          samples.erase(samples.begin(), samples.begin() + frames);
        }
      };
      plugin.effectLatency = c.effectLatency;
      plugin.channelMode = mode;
      plugin.SetHostSampleRate(c.rate);
      plugin.SetMaxBlockSize(333);
      plugin.SetUpsamplingFactor(c.factor);
      plugin.InitProcessing();
      EXPECT_EQ(plugin.GetLatencySamples(), c.latency);
      EXPECT_EQ(plugin.preparedRate, c.rate * c.factor);
      EXPECT_EQ(plugin.maximumBlock, 333 * c.factor);

      const auto tone = Tone(333 * 20);
      std::vector<float> right;
      const auto result = Play(plugin, 333, tone, &right);
      EXPECT_EQ(plugin.blocks[0], 333 * c.factor);
      // Half an internal frame can be lost in the host's count.
      for (size_t i = c.latency + 1000; i < result.size(); i++) {
        // The tone changes by at most 0.5 * 2 * pi * 997 / 48000 = 0.065 per sample, so half a
        // sample of lost delay costs up to 0.033, which 0.04 allows.
        ASSERT_NEAR(result[i], tone[i - c.latency], c.effectLatency == 1001 ? 0.04 : 1e-3) << c.factor << " at " << i;
        ASSERT_NEAR(right[i], result[i], 1e-4) << "what passes the effect by comes at the same time";
      }
    }
  }
}

TEST(UpSampling, HasNoLatencyInNormalQuality) {
  for (int factor : {2, 3, 4}) {
    TestPlugin plugin;
    plugin.highQualityUpsampling = false;
    plugin.SetUpsamplingFactor(factor);
    EXPECT_EQ(plugin.GetLatencySamples(), 0);
    const auto result = Play(plugin, 256, Tone(4096));
    double power = 0;
    // A sine of amplitude 0.5 has a mean square of 0.125, and the root of twice that is 0.5 again.
    // Unlike a comparison of samples, this does not depend on phase.
    for (size_t i = 2048; i < 4096; i++) power += result[i] * result[i] / 2048;
    EXPECT_NEAR(std::sqrt(power * 2), 0.5, 0.01) << factor;
  }
}

TEST(UpSampling, LimitsTheOutput) {
  TestPlugin plugin;
  plugin.limit = 0.25;
  plugin.SetUpsamplingFactor(2);
  // Tails are given in internal samples and expected in host samples: 100000 / 2 + 16384, but
  // 22050 where 1000 / 2 would be far less. A tail of -1 is passed on as it is.
  for (const auto& [tail, samples] : {std::pair(100000, 50000 + 16384), {1000, 22050}, {-1, -1}}) {
    plugin.tail = tail;
    EXPECT_EQ(plugin.GetTailSamples(), samples);
  }
  const auto result = Play(plugin, 256, Tone(4096));
  EXPECT_EQ(*std::max_element(result.begin(), result.end()), 0.25f);
  EXPECT_EQ(*std::min_element(result.begin(), result.end()), -0.25f);
}

TEST(GainCompensation, MakesTheOutputAsLoudAsTheInput) {
  for (int factor : {1, 2}) {
    TestPlugin plugin;
    plugin.effect = [&](const float* const* in, float* const* out, int frames) {
      for (int channel = 0; channel < 2; channel++)
        for (int i = 0; i < frames; i++) out[channel][i] = in[channel][i] * 0.1f;
    };
    plugin.SetHostSampleRate(Rate);
    plugin.gainCompensation = true;
    plugin.SetUpsamplingFactor(factor);
    plugin.InitProcessing();
    const auto result = Play(plugin, 480, Tone(5 * 48000));
    EXPECT_LE(*std::max_element(result.begin(), result.begin() + 19000), 0.051f) << "not amplified at first";
    // A window of 4800 samples holds almost 100 periods, so its maximum is the peak of the tone.
    // The effect leaves 0.05 of 0.5, so a gain of 10 has to restore it.
    for (auto second = result.begin() + 36000; second < result.end() - 4800; second += 4800)
      EXPECT_NEAR(*std::max_element(second, second + 4800), 0.5, 0.01);
    EXPECT_NEAR(plugin.GetCompensationGain(), 10, 0.2);
  }
}

TEST(GainCompensation, LeavesTheFirstHitAlone) {
  for (int factor : {1, 2})
    for (int frames : {64, 2048}) {
      TestPlugin plugin;
      plugin.SetHostSampleRate(Rate);
      plugin.SetMaxBlockSize(frames);
      plugin.gainCompensation = true;
      plugin.SetUpsamplingFactor(factor);
      plugin.InitProcessing();
      // The filters of the up-sampling ring ahead of it.
      auto hits = Tone(48000);
      // The tone sounds for 4800 samples at each end. The effect copies its input, so a gain that
      // crept up during the silence would show as a second hit above 0.5.
      std::fill(hits.begin() + 4800, hits.begin() + 43200, 0.f);
      const auto result = Play(plugin, frames, hits);
      for (int hit : {0, 43200}) {
        // 48 samples are nearly one period of the tone, enough to hold its positive peak at both
        // hits.
        const auto begin = result.begin() + plugin.GetLatencySamples() + hit;
        EXPECT_NEAR(*std::max_element(begin, begin + 48), 0.5, 0.02) << factor << "x, blocks of " << frames;
      }
    }
}
