// The product with one band of its seven: a peak filter between the host interfaces and the framework's effect base.

#include "core/unit_text.h"
#include "core/xml_item.h"
#include "dsp/biquad_design.h"
#include "plugin/audio_plugin.h"
#include "plugin/effect.h"
#include "plugin/effect_host.h"
#include "plugin/parameter_adapters.h"
#include "product/product.h"

namespace {

// Runs one peak filter over each channel, each with its own state. The records hold the parameter
// values. Update turns them and the rate into coefficients, and Process only applies these, so a
// new gain isn't heard before Update has run.
class ZSingleBand final : public ZPlugin {
 public:
  ZSingleBand() {
    records[Frequency] = MakeNumberParameter("Frequency 4", "Frequency4", "", 20, 20000, 632, "", &FrequencyUnit);
    records[Frequency].curve = ZParameterCurve::FourthPower;
    records[Gain] = MakeNumberParameter("Gain 4", "Gain4", "", -24, 24, 0, "{+0.2} dB");
    information.parameters = records;
    information.inputBuses = 2;
  }

  void Update() override {
    filter = ZAudioFilters::DesignBandFilter(ZAudioFilters::FilterType::Peak, records[Gain].Current(),
                                             records[Frequency].Current(), rate, 0.7);
  }
  // The coefficients depend on the rate, so they have to be designed again when it changes. The
  // states go on as they are. There are 8 of them, one a channel, so `nextChannels` must not be
  // larger.
  void SetProcessing(double nextRate, int nextChannels, int) override {
    rate = nextRate;
    channels = nextChannels;
    Update();
  }
  void Process(const ZEffectHostData&, const float* const* inputs, float* const* outputs, int frames) override {
    for (int i = 0; i < channels; i++)
      ZAudioFilters::RunBiquadCascade({&filter, 1}, {&states[i], 1}, inputs[i], outputs[i], frames);
  }

 private:
  enum { Frequency, Gain, RecordCount };

  ZParameterRecord records[RecordCount];
  ZAudioFilters::Filter filter;
  ZAudioFilters::FilterState states[8];
  double rate = 44100;
  int channels = 2;
};

class ZSingleBandPlugin final : public ZAudioPlugin {
 public:
  ZSingleBandPlugin() : effectHost("Brenvik", &ZDynamicEqAudioEffectPluginInterface), effect(effectHost.GetPlugin()) {
    name = "Brenvik";
    acceptsMIDIInput = true;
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
  }
  void Process(const float* const* inputs, float* const* outputs, int frames) override {
    // Comes first, so that what is pending already counts for this block.
    effect.ApplyPendingUpdate();
    effect.Process({}, inputs, outputs, frames);
  }
  int GetTailLength() const override { return effect.GetTailLength(); }

 private:
  // Must be declared before `effect`: members are initialized in this order, and the reference is
  // taken from the host.
  ZAudioEffectPluginHost effectHost;
  ZPlugin& effect;
};

}  // namespace

// A null `effect` stands for a new object. GetObject answers with its address as an integer, for
// later calls to pass back as `effect`. This has to be the address of the ZPlugin base, because a
// static_cast from void* can't adjust it.
int64_t ZDynamicEqAudioEffectPluginInterface(void* effect, int opcode, ZEffectArguments* arguments) {
  auto* plugin = static_cast<ZPlugin*>(effect);
  if (!plugin) plugin = new ZSingleBand;
  if (static_cast<ZEffectOpcode>(opcode) == ZEffectOpcode::GetObject) return reinterpret_cast<int64_t>(plugin);
  // Stands in for absent arguments, as a null pointer must not be dereferenced.
  ZEffectArguments none;
  return plugin->Dispatch(opcode, arguments ? *arguments : none);
}

std::unique_ptr<ZAudioPlugin> CreatePluginObject() {
  return std::make_unique<ZSingleBandPlugin>();
}
