#include "product/band_lanes.h"

#include <random>

namespace {

// Processors differ in the version that they run; the sound must not.
TEST(BandLanes, SoundTheSameOnAllProcessors) {
  constexpr int Frames = 700;
  std::vector<std::vector<float>> results;
  for (BandLanes::Version run : BandLanes::GetVersions()) {
    std::vector<BandRecord> records(5);
    std::vector<BandState> states(10);
    std::vector<BandLanes::Lane> lanes;
    ZEnvelopeComputer curve;
    for (int i = 0; i < 5; i++) {
      BandSettings settings;
      settings.enabled = true;
      settings.kind = i == 1 ? FilterKind::LowShelf : i == 3 ? FilterKind::HighShelf : FilterKind::Peak;
      settings.sampleRate = 48000;
      settings.frequency = 100 << i;
      settings.width = DefaultWidth;
      settings.gain = 3;
      settings.depth = i % 2 ? 9 : -9;
      settings.release = i % 3 ? 0.01 : 0;
      settings.Build(records[i], settings.GetSeries(), curve);
      ASSERT_TRUE(BandLanes::Fits(records[i]));
      for (int c = 0; c < 2; c++) records[i].dynamics.follower.AttachStateToSettings(states[2 * i + c].follower);
      lanes.push_back({&records[i], &states[2 * i], &states[2 * i + 1]});
    }
    std::mt19937 random(1);
    std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
    std::vector<float> sound(2 * Frames);
    for (float& sample : sound) sample = noise(random);
    for (int at = 0, count; at < Frames; at += count) {
      count = std::min(at + 3, Frames - at);
      run(lanes, sound.data() + at, sound.data() + Frames + at, count);
    }
    results.push_back(sound);
  }
  for (size_t i = 1; i < results.size(); i++)
    for (int k = 0; k < 2 * Frames; k++) ASSERT_NEAR(results[i][k], results[0][k], 1e-6) << i << ' ' << k;
}

}  // namespace
