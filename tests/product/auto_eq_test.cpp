#include "product/auto_eq.h"

#include <random>

#include "dsp/envelope_computer.h"
#include "plugin/equalizer/response_curve.h"
#include "product/effect.h"

namespace {

using Analysis = FelquistCore::Analysis;
constexpr double Rate = 48000;
constexpr int Block = 512;

struct Band {
  const char* type;
  double hertz, gain, Q;
};

/// White noise through a row of low-passes: about 3 dB less with each octave.
std::vector<float> PinkNoise(int count) {
  std::mt19937 random(5);
  std::uniform_real_distribution<float> white(-1, 1);
  std::vector<float> samples(count);
  const double poles[] = {0.99765, 0.96300, 0.57000}, gains[] = {0.0990460, 0.2965164, 1.0526913};
  double states[3] = {};
  for (float& sample : samples) {
    const double next = white(random);
    double sum = 0.1848 * next;
    for (int i = 0; i < 3; i++) sum += states[i] = poles[i] * states[i] + gains[i] * next;
    sample = float(sum * 0.05);
  }
  return samples;
}

class View final : public AutoEqualizerView {
 public:
  void AutoEqualizerChanged() override { changes++; }
  void ShowInformation(const ZString& text) override { information = text; }
  void ShowError(const ZString& text) override { error = text; }
  std::atomic<int> changes = 0;
  ZString information, error;
};

class AutoEqualizer : public testing::Test {
 protected:
  AutoEqualizer() {
    core.view = &view;
    core.analyzer.displayAttached = true;
    effect.SetProcessing(Rate, 2, Block);
    effect.CommitParameterValues();
  }
  ~AutoEqualizer() override {
    std::atomic<bool> done = false;
    GlobalEventProcessor.Post([&] {
      core.view = nullptr;
      done = true;
    });
    while (!done) std::this_thread::yield();
  }
  void SetBands(const std::vector<Band>& wanted) {
    for (BandPoint& band : equalizer.GetBands()) band.Enabled = false;
    for (size_t i = 0; i < wanted.size(); i++) {
      BandPoint& band = equalizer.GetBands()[i];
      band.Enabled = true;
      band.Type = equalizer.types.names.Find(wanted[i].type);
      band.Frequency = std::log10(wanted[i].hertz);
      band.Gain = wanted[i].gain;
      band.Q = WidthFromQ(wanted[i].Q);
    }
    effect.RequestUpdate();
  }
  std::vector<float> Play(const std::vector<float>& sound) {
    std::vector<float> left(sound.size()), right(sound.size());
    for (size_t done = 0; done < sound.size(); done += Block) {
      const float* inputs[16] = {sound.data() + done, sound.data() + done};
      float* outputs[8] = {left.data() + done, right.data() + done};
      ZSynchronizerGuard hold(effect.GetLock());
      effect.ApplyPendingUpdate();
      effect.Process({}, inputs, outputs, int(std::min<size_t>(Block, sound.size() - done)));
    }
    return left;
  }
  void Capture(const std::vector<float>& sound, Analysis which) {
    core.ToggleAnalysis(which);
    Play(sound);
    core.ToggleAnalysis(which);
  }
  void WaitForJob() {
    while (core.GetProgress() >= 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  /// In dB, at each bin's middle.
  std::vector<double> GetResponse() {
    effect.ProcessUpdate();
    ResponseCurve curve;
    curve.Take(equalizer, 0);
    std::vector<double> levels(SpectrumBins);
    for (int i = 0; i < SpectrumBins; i++) levels[i] = curve.GetLevel(std::log10(20) + 3 * (i + 0.5) / SpectrumBins);
    return levels;
  }

  ZDynamicEqAudioEffectPlugin effect;
  ZDynamicEqProcessor& equalizer = effect.GetEqualizer();
  FelquistCore& core = effect.GetAutomaticEqualizer();
  View view;
};

/// Around the mean: a difference in level is none in sound.
double Deviation(const std::vector<double>& levels) {
  double sum = 0, squares = 0;
  for (double level : levels) sum += level, squares += level * level;
  const double mean = sum / levels.size();
  return std::sqrt(std::max(squares / levels.size() - mean * mean, 0.0));
}

TEST_F(AutoEqualizer, FindsTheBandsThatMadeTheDifference) {
  const std::vector<Band> curves[] = {
      {{"Peak", 1000, 9, 1}},
      {{"Peak", 3000, -12, 0.7}},
      {{"LowShelf", 200, 8, 0.7}},
      {{"HighShelf", 4000, -9, 0.7}},
      {{"Peak", 150, 8, 1}, {"Peak", 2500, -8, 1}},
      {{"LowShelf", 120, -10, 0.7}, {"HighShelf", 6000, 7, 0.7}},
      {{"Peak", 400, -9, 0.8}, {"HighShelf", 5000, 6, 0.7}},
      {{"LowShelf", 150, 6, 0.7}, {"Peak", 800, -6, 1}, {"Peak", 5000, 8, 1}},
      {{"Peak", 100, 7, 1}, {"Peak", 700, -8, 1}, {"Peak", 5000, 7, 1}},
      {{"LowShelf", 100, 9, 0.7}, {"Peak", 500, -7, 1}, {"Peak", 2000, 6, 1}, {"HighShelf", 7000, -8, 0.7}},
  };
  const std::vector<float> noise = PinkNoise(10 * int(Rate));
  Capture(noise, Analysis::Target);
  int good = 0;
  for (const std::vector<Band>& curve : curves) {
    SetBands(curve);
    std::vector<double> wanted = GetResponse();
    Capture(Play(noise), Analysis::Source);
    ASSERT_TRUE(core.CanEqualize());
    core.Equalize(false);
    WaitForJob();
    const std::vector<double> found = GetResponse();
    const double whole = Deviation(wanted);
    for (int i = 0; i < SpectrumBins; i++) wanted[i] -= found[i];
    const double left = Deviation(wanted) / whole;
    good += left <= 0.3;
  }
  EXPECT_GE(good, 9);
}

}  // namespace
