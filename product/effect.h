#pragma once

#include "core/module/module.h"
#include "plugin/effect/effect.h"
#include "plugin/parameters/gain_parameter.h"
#include "product/auto_eq.h"
#include "product/dynamic_eq.h"
#include "product/glide.h"
#include "product/global_controls.h"
#include "product/limiter.h"
#include "product/saturator.h"

/// The product's effect. Signal flow: input gain, pass filters, seven dynamic bands, a limiter for their transients,
/// saturation, output gain. It also feeds the spectrum analyzer and the automatic equalizer. Zero latency.
class ZDynamicEqAudioEffectPlugin final : public ZPlugin {
 public:
  /// The `absent` controls are no parameters of this effect, and stay at their neutral defaults.
  explicit ZDynamicEqAudioEffectPlugin(std::initializer_list<GlobalControl> absent = {});
  ~ZDynamicEqAudioEffectPlugin() override;

  ZDynamicEqProcessor& GetEqualizer() { return equalizer; }
  FelquistCore& GetAutomaticEqualizer() { return automaticEqualizer; }
  ZParameterRecord& GetControl(GlobalControl control) { return controls[places[static_cast<int>(control)]]; }
  /// Among the parameter records; -1 for an absent control.
  int GetControlIndex(GlobalControl control) const;

  void SetLock(ZSynchronizer& next) override;
  void SetWorker(ZWorker& next) override { automaticEqualizer.SetWorker(next); }
  void SetParameter(int index) override;
  void Update() override;
  void RandomizeParameters(double amount) override;
  void Store(ZStoreRecord& record) override;
  void RemoveAutomatedSettings(ZXMLItem& item) const override;
  void EndWork() override { automaticEqualizer.EndWork(); }

  void SetProcessing(double rate, int channels, int maximumBlock) override;
  bool WillGoOn(double rate, int channels) const override { return equalizer.GoesOn(rate, channels); }
  void Process(const ZEffectHostData& data, const float* const* inputs, float* const* outputs, int frames) override;
  void BeginBlock(int frames) override { equalizer.BeginBlock(frames); }
  void FinishBlock() override;
  void AnalyseBypassedSound(const float* const* inputs, int frames) override;
  bool IsSoundAnalysed() const override { return automaticEqualizer.analyzer.IsFollowing(); }
  void Reset(bool goesOn) override;
  int GetTailLength() const override { return 1024 * (equalizer.GetRecordCount() + 1); }
  void ProcessUpdate() override;
  int64_t Dispatch(int opcode, ZEffectArguments& arguments) override;

  // Which panels of the editor are collapsed. Saved with the settings.
  ZRelaxed<bool> bandsPanelCollapsed{false};
  ZRelaxed<bool> autoEqPanelCollapsed{true};

 private:
  /// The processor, which defers its updates to the effect.
  class Equalizer final : public ZDynamicEqProcessor {
   public:
    explicit Equalizer(ZDynamicEqAudioEffectPlugin& effect) : effect(effect) {}
    void RequestUpdate() override { effect.RequestUpdate(); }

   private:
    ZDynamicEqAudioEffectPlugin& effect;
  };

  /// The post-processing of a sub-block whose last samples are still in the bands' SIMD pipeline.
  struct Piece {
    float* outputs[ZDynamicEqProcessor::MaximumChannels];
    const float* sideChain[ZDynamicEqProcessor::MaximumChannels];
    int frames = 0;
    bool isMoving;
    double loudestInput;  // of the bands
    double saturation, outputGain;
  };
  void FinishPiece();
  /// While the old filters run on. Their sound keeps the gains that it had.
  void JumpToGains(double oldInput, double oldOutput);
  /// What the gains now are set to, before and behind the bands.
  double GetInputFactor();
  double GetOutputFactor();
  /// A gain factor that glides. True while it does.
  static bool ApplyGain(GlidingNumber& level, double factor, float* const* channels, int channelCount, int frames);

  ZModuleUser module;                                         // a host may hold the effect without a plug-in around it
  std::array<ZParameterRecord, GlobalControlCount> controls;  // absent ones last
  std::array<int, GlobalControlCount> places;                 // in `controls`, by GlobalControl
  std::array<ZSpecialRecord, 1> specialRecords;
  Equalizer equalizer;
  SoftSaturator saturator;
  GlidingNumber inputLevel, outputLevel, saturation;
  Limiter limiter;
  int ringingFrames = 0;            // for so long, a sound from before the loaded settings may ring on
  Piece waiting;                    // until the next one has pushed it out of the bands
  FelquistCore automaticEqualizer;  // the last member: its jobs end first
};
