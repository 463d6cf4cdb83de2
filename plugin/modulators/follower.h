#pragma once

#include <array>

#include "dsp/levels/level_follower.h"
#include "dsp/levels/side_chain_filter.h"
#include "plugin/equalizer/six_band.h"
#include "plugin/modulators/cached_function.h"
#include "plugin/modulators/detector_options.h"
#include "plugin/modulators/modulator.h"

struct ZStoreRecord;

/// The envelope follower of a modulator: side-chain filters, a level detector, then a mapping of the level range to
/// 0..1. It also holds what users find under "Advanced settings". Guarded by the plug-in's channelCountLock.
class ZModulatorFollower {
 public:
  using Settings = ZLFO::FollowerSettings;

  explicit ZModulatorFollower(ZSynchronizer& lock);

  // Call Update after changes.

  ZDynamicsProcessorFollower::Settings Detector;  // but for the rate and the four times that Settings has
  ZDynamicsProcessorFollower::CustomShapes CustomShapes;
  ZSideChainFilter SideChain;  // but for the pass filters, which follow Settings
  ZEqualizerProcessor SideChainEq;

  /// Resets the settings to their defaults. The equalizer keeps its bands.
  void ResetSettings();
  /// Into and from the item "Advanced", without which the settings are reset. Update after loading.
  void Store(const ZStoreRecord& record);
  /// Clears the filter and detector states. Allocates, as Update may.
  void Prepare(double sampleRate);
  void Update(const Settings& settings);
  /// Forgets what was heard, and allocates nothing.
  void BeginSound() {
    ZDynamicsProcessorFollower::ResetState(state);
    follower.AttachStateToSettings(state);  // it holds the release time
    level = 0;
  }

  // For editors. These two take the lock by themselves.

  ZDetectorOptions GetOptions() const;
  /// Also updates. Nothing when the options are no longer `expected`: an edit never undoes a load.
  void ReplaceOptions(const ZDetectorOptions& expected, const ZDetectorOptions& next, const Settings& settings);

  // Audio thread.

  /// 0 to 1, after the last block.
  double GetLevel() const { return level; }
  void Process(const Settings& settings, const float* const* channels, int channelCount, int frames);

 private:
  /// The equalizer with its filter states for each channel.
  class Equalizer final : public ZSideChainEqualizer {
   public:
    explicit Equalizer(ZEqualizerProcessor& bands) : bands(bands) {}
    void SetSampleRate(double sampleRate) override;
    void ResetChannels() override { states = {}; }
    void ProcessChannel(int channel, const float* source, float* destination, int frames) override;

   private:
    ZEqualizerProcessor& bands;
    std::array<ZEqualizerProcessor::ChannelState, ZSideChainFilter::ChannelCount> states;
  };
  using Times = std::array<double, 4>;

  void StoreDetector(const ZStoreRecord& advanced);
  static Times GetTimes(const Settings& settings);
  void SetupFollower(const Times& next);
  void FollowBandPass(const Settings& settings);
  static double FromDecibels(double decibels);
  /// Where an amplitude lies in the range that the settings give, 0 to 1.
  double Normalize(const Settings& settings, double amplitude);

  Equalizer equalizer{SideChainEq};
  ZDynamicsProcessorFollower follower;
  ZDynamicsProcessorFollower::State state;
  Times times{};  // attack, release, RMS length, hold: what the follower was set up with
  double bandPassMin = 0, bandPassMax = 0, bandPassQ = 0;  // what the filters were designed for
  ZCachedFunction<FromDecibels> lowestAmplitude, highestAmplitude;
  double sampleRate = 44100;
  double level = 0;
};
