#include "core/xml_item.h"
#include "plugin/audio_plugin.h"
#include "plugin/effect.h"
#include "plugin/effect_host.h"
#include "plugin/parameter_adapters.h"
#include "product/product.h"

namespace {

/// The effect as a plug-in: parameters, state and sound.
class ZBrenvikPlugin final : public ZAudioPlugin {
 public:
  ZBrenvikPlugin() : effectHost("Brenvik", &ZDynamicEqAudioEffectPluginInterface), effect(effectHost.GetPlugin()) {
    name = "Brenvik";
    acceptsMIDIInput = true;
    effect.SetLock(channelCountLock);
    CreatePinNames(effect.GetInformation().inputBuses, false);
    CreateParameterAutomationAdapters(*this, effect);
    UpdateAutomationAdapters();
  }

  void Store(ZStoreRecord& record) override {
    if (record.saving)
      effect.WriteParameters(record.item);
    else
      effect.ReadParameters(record.item);
  }

 protected:
  void PrepareEffect(double rate, int channels, int maximumBlock) override {
    effect.SetProcessing(rate, channels, maximumBlock);
    effect.CommitParameterValues();
  }
  void OnParametersInterpolated() override { effect.RequestUpdate(); }
  void Process(const float* const* inputs, float* const* outputs, int frames) override {
    effect.ApplyPendingUpdate();
    effect.Process({}, inputs, outputs, frames);
  }
  int GetTailLength() const override { return effect.GetTailLength(); }

 private:
  ZAudioEffectPluginHost effectHost;
  ZPlugin& effect;
};

}  // namespace

std::unique_ptr<ZAudioPlugin> CreatePluginObject() {
  return std::make_unique<ZBrenvikPlugin>();
}
