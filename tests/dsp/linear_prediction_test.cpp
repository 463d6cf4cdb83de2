/*
 * Lets a predictor learn a stretch of sound and compares what it continues with, once against the
 * true continuation and once against the loudest sample it has heard. Learning comes first; after
 * it, each call gives one more sample.
 */
#include "dsp/levels/linear_prediction.h"

#include <gtest/gtest.h>

#include "tests/dsp/signals.h"

namespace {

std::vector<float> Foretell(const std::vector<float>& heard, int count) {
  ZLinearPrediction prediction;
  prediction.Learn(heard.data(), static_cast<int>(heard.size()));
  std::vector<float> next(count);
  for (float& sample : next) sample = prediction.Next();
  return next;
}

TEST(LinearPrediction, ContinuesTonesAndChords) {
  for (const double rate : {44100., 192000.})
    for (const std::vector<double>& chord : {std::vector<double>{60}, {1000}, {10000}, {440, 3000, 7000}}) {
      std::vector<float> sound(static_cast<int>(rate / 40));
      for (size_t i = 0; i < sound.size(); i++)
        for (const double hertz : chord) sound[i] += float(0.5 / chord.size() * std::sin(2 * M_PI * hertz / rate * i));
      // Learns from 20 ms and leaves 5 ms to compare with. At 60 Hz that is just 1.2 periods.
      const int heard = static_cast<int>(rate / 50);
      const std::vector<float> next = Foretell({sound.begin(), sound.begin() + heard}, 10);
      for (size_t i = 0; i < next.size(); i++)
        ASSERT_NEAR(next[i], sound[heard + i], 0.1) << rate << ", " << chord[0] << " Hz, at " << i;
    }
}

TEST(LinearPrediction, NeverRisesAboveTheSoundItLearnedFrom) {
  std::vector<float> growing(960), click(960);
  for (int i = 0; i < 960; i++) growing[i] = std::exp(0.01f * (i - 960)) * std::sin(0.3f * i);
  click[959] = 1;
  // Continued as it is, the growing tone would gain a factor of exp(40) in 4000 samples. For
  // silence the loudest sample is 0, so the prediction must be exactly 0.
  for (const auto& sound : {growing, click, Noise(960), Noise(4096), Noise(3), std::vector<float>(960)}) {
    const std::vector<float> next = Foretell(sound, 4000);
    const auto louder = [](float a, float b) { return std::abs(a) < std::abs(b); };
    const float loudest = std::abs(*std::ranges::max_element(sound, louder));
    EXPECT_LE(std::abs(*std::ranges::max_element(next, louder)), loudest);
  }
}

}  // namespace
