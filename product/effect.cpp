/*
 * Runs the sound through gain, bands, limiter and saturation, and connects the parameters, stored
 * settings and analysis to them. Process does the first half of a sub-block, up to the bands, and
 * notes the rest in `waiting`, because the bands may still hold its last samples. FinishPiece does
 * the second half once the next ProcessBands call or FinishBlock has pushed them out. Settings
 * that arrive during a sound keep the processing state and fade, while a new rate or channel count
 * rebuilds it.
 */
#include "product/effect.h"

#include "core/values/store_fields.h"
#include "core/xml/xml_item.h"
#include "dsp/math/sanitize.h"
#include "dsp/math/vector_ops.h"
#include "plugin/equalizer/band_parameters.h"

namespace {

// The side-chain's channels begin here among the inputs, behind up to 8 main ones.
constexpr int SideChainSlot = 8;
constexpr double LongestRinging = 0.3;  // seconds

}  // namespace

ZDynamicEqAudioEffectPlugin::ZDynamicEqAudioEffectPlugin(std::initializer_list<GlobalControl> absent)
    : equalizer(*this), automaticEqualizer(equalizer) {
  int present = 0, last = GlobalControlCount;
  for (int i = 0; i < GlobalControlCount; i++) {
    const auto control = static_cast<GlobalControl>(i);
    // Present controls fill the array from the front and absent ones from the back, so the
    // parameters are one unbroken span at its start. With two absent, the first gets the last
    // place and the second the one before. The place must be set before GetControl is called,
    // which looks it up.
    places[i] = std::ranges::count(absent, control) > 0 ? --last : present++;
    GetControl(control) = MakeGlobalControl(control);
  }
  specialRecords[0].adapter = &equalizer.GetParameters();
  ::CommitParameterValues(controls);
  information.parameters = std::span(controls).first(present);
  information.specialRecords = specialRecords;
  information.inputBuses = 2;
  information.panel.fill = true;

  equalizer.lock = &GetLock();
  // GetControlIndex compares with the size of information.parameters, so this can't move above its
  // assignment. An absent control isn't bound.
  if (GetControlIndex(GlobalControl::HighPass) >= 0)
    equalizer.BindHighPassFrequency(GetControl(GlobalControl::HighPass));
  if (GetControlIndex(GlobalControl::LowPass) >= 0) equalizer.BindLowPassFrequency(GetControl(GlobalControl::LowPass));
  saturator.evenHarmonics = 0.5f;
}

// The body runs while all members still exist, so events are detached before anything they could
// reach is destroyed.
ZDynamicEqAudioEffectPlugin::~ZDynamicEqAudioEffectPlugin() {
  DetachEvents();
}

int ZDynamicEqAudioEffectPlugin::GetControlIndex(GlobalControl control) const {
  const int place = places[static_cast<int>(control)];
  return place < std::ssize(information.parameters) ? place : -1;
}

// The equalizer keeps its own pointer to the lock. Without the second step it would go on using
// the previous one.
void ZDynamicEqAudioEffectPlugin::SetLock(ZSynchronizer& next) {
  ZPlugin::SetLock(next);
  equalizer.lock = &next;
}

void ZDynamicEqAudioEffectPlugin::SetParameter(int index) {
  // The analyzer's settings hold it too, and may be saved before the next block.
  if (index == GetControlIndex(GlobalControl::Smoothness))
    automaticEqualizer.SetSmoothness(GetControl(GlobalControl::Smoothness).Get());
}

void ZDynamicEqAudioEffectPlugin::Update() {
  NotifyHost(ZEffectHostOpcode::Updating);
  // Nothing here mixes in the dry signal: the control acts as the equalizer's amount, and again in
  // GetOutputFactor.
  equalizer.amount = GetControl(GlobalControl::DryWet).Current();
  equalizer.UpdateFilters();
  automaticEqualizer.SetSmoothness(GetControl(GlobalControl::Smoothness).Current());
}

void ZDynamicEqAudioEffectPlugin::RandomizeParameters(double amount) {
  equalizer.RandomizeBands(amount);
  ZPlugin::RandomizeParameters(amount);
}

// One path serves both directions, chosen by record.saving. Saving creates the sub-items, while
// loading reads a missing one from `none`, so that settings without it still load.
void ZDynamicEqAudioEffectPlugin::Store(ZStoreRecord& record) {
  equalizer.Serialize(record);
  ZXMLItem none;  // an item that is missing loads as an empty one
  const auto storeBelow = [&](const char* name, const auto& store) {
    ZXMLItem* const item = record.saving ? &record.item.GetOrAddSubItem(name) : record.item.FindSubItem(name);
    store({record.saving, item ? *item : none});
  };
  storeBelow("Analyzer", [&](const ZStoreRecord& below) { automaticEqualizer.analyzer.SerializeSettings(below); });
  storeBelow("AutoEqualizer", [&](const ZStoreRecord& below) { automaticEqualizer.Serialize(below); });
  if (!record.saving) automaticEqualizer.RequestUpdate();
  StoreKept(record, "BandsPanelCollapsed", bandsPanelCollapsed);
  StoreKept(record, "AutoEqPanelCollapsed", autoEqPanelCollapsed);
}

// Edits the item in place and skips sub-items that are missing. Of each band, only the first
// ItemCount fields go, and the others stay.
void ZDynamicEqAudioEffectPlugin::RemoveAutomatedSettings(ZXMLItem& item) const {
  for (const char* const name : {"HighPassF", "LowPassF", "BandsPanelCollapsed", "AutoEqPanelCollapsed"})
    item.RemoveAttribute(name);
  if (ZXMLItem* const analyzer = item.FindSubItem("Analyzer")) analyzer->RemoveAttribute("Smoothness");
  if (const ZXMLItem* const graph = item.FindSubItem("Graph"))
    for (ZXMLItem& band : ZXMLItemsNamed(*graph, "point"))
      for (const BandFieldInfo& field : GetBandFields(true).first(BandParameters::ItemCount))
        band.RemoveAttribute(field.key);
}

void ZDynamicEqAudioEffectPlugin::SetProcessing(double rate, int channels, int) {
  // Settings that are loaded while a sound plays don't cut it.
  const bool goesOn = equalizer.GoesOn(rate, channels);
  // Rebuilding the levels and the limiter would lose their present state, so it happens only when
  // the sound can't go on.
  if (!goesOn) {
    equalizer.SetProcessing(rate, channels);
    inputLevel = outputLevel = saturation = GlidingNumber(rate);
    limiter = Limiter(rate);
  }
  automaticEqualizer.analyzer.secondInMix = secondInMix;
  automaticEqualizer.SetSampleRate(rate);
  Update();
  // At 48 kHz this is 14400 frames, which FinishPiece counts down.
  ringingFrames = goesOn ? static_cast<int>(LongestRinging * rate) : 0;
  if (goesOn && equalizer.FadeToSettings()) JumpToGains(inputLevel.Get(), outputLevel.Get());
}

// Divides the new gains out of the old sound in advance, because they are applied to it as well.
// If the input gain goes from 1 to 2, the old sound is scaled by 0.5 and comes out as before. With
// that done, the levels can jump instead of gliding.
void ZDynamicEqAudioEffectPlugin::JumpToGains(double oldInput, double oldOutput) {
  const double input = GetInputFactor(), output = GetOutputFactor();
  equalizer.ScaleOldSound(oldInput / input, oldOutput / output);
  inputLevel.Jump(input);
  outputLevel.Jump(output);
}

void ZDynamicEqAudioEffectPlugin::ProcessUpdate() {
  // Without blocks, settings take effect here: the editor shows their curves.
  ZSynchronizerGuard hold(GetLock());
  ApplyPendingUpdate();
}

// Answers two opcodes itself and passes the others on. The tail length is returned without taking
// the lock, while feeding silence holds it.
int64_t ZDynamicEqAudioEffectPlugin::Dispatch(int opcode, ZEffectArguments& arguments) {
  constexpr int FeedSilence = 104, TailLength = 105;
  if (opcode == TailLength) return GetTailLength();
  if (opcode != FeedSilence) return ZPlugin::Dispatch(opcode, arguments);
  ZSynchronizerGuard hold(GetLock());
  automaticEqualizer.FeedSilence(static_cast<int>(arguments.slots[0].value));
  return 0;
}

void ZDynamicEqAudioEffectPlugin::Process(const ZEffectHostData&, const float* const* inputs, float* const* outputs,
                                          int frames) {
  if (frames <= 0) return;
  const int channels = equalizer.GetChannelCount();
  automaticEqualizer.SetOffline(isOffline);
  equalizer.bandsOn = !automaticEqualizer.IsListening();
  // Comes before the outputs are written, so it gets the input as it arrived even if a host passes
  // the same buffers for both.
  automaticEqualizer.FeedInput(inputs, frames, channels);
  for (int c = 0; c < channels; c++) vec::sanitize(outputs[c], inputs[c], frames);
  const bool isGliding = ApplyGain(inputLevel, GetInputFactor(), outputs, channels, frames);
  const bool isMoving = isGliding || equalizer.IsMoving();
  // Must be measured before ProcessBands, which works in place on the outputs. When nothing moves
  // and the limiter sleeps, the scan is spared.
  const double loudestInput = isMoving || limiter.IsAwake() ? Limiter::GetPeak(outputs, channels, frames) : 0;
  equalizer.ProcessBands(inputs + SideChainSlot, outputs, frames);

  // ProcessBands has just pushed the previous piece out, and its notes must be used before the
  // lines below overwrite them.
  if (waiting.frames > 0) FinishPiece();
  std::copy_n(outputs, channels, waiting.outputs);
  // Only pointers are kept, so the buffers must stay valid until FinishPiece, at the latest in
  // FinishBlock. Even a mono sound keeps two side-chain channels.
  std::copy_n(inputs + SideChainSlot, std::max(channels, 2), waiting.sideChain);
  waiting.frames = frames;
  waiting.isMoving = isMoving;
  waiting.loudestInput = loudestInput;
  // Saturation and output gain are noted now, so the piece is finished with the values of its own
  // time even if the controls move on.
  waiting.saturation = GetControl(GlobalControl::SoftSaturation).Current();
  waiting.outputGain = GetOutputFactor();
  if (!equalizer.IsWaiting()) FinishPiece();
}

double ZDynamicEqAudioEffectPlugin::GetInputFactor() {
  return GetGainFactor(GetControl(GlobalControl::InputGain));
}

double ZDynamicEqAudioEffectPlugin::GetOutputFactor() {
  return GetGainFactor(GetControl(GlobalControl::OutputGain), GetControl(GlobalControl::DryWet).Current());
}

// The level hands over stretches that either glide, and are multiplied sample by sample, or are
// level, and are scaled as a whole. A level factor of 1 leaves the samples untouched.
bool ZDynamicEqAudioEffectPlugin::ApplyGain(GlidingNumber& level, double factor, float* const* channels,
                                            int channelCount, int frames) {
  bool isMoving = false;
  level.Run(factor, frames, [&](int first, int count, const GlidingNumber::Curve& curve) {
    isMoving |= !curve.IsLevel();
    for (int c = 0; c < channelCount; c++) {
      float* const samples = channels[c] + first;
      if (!curve.IsLevel())
        for (int i = 0; i < count; i++) samples[i] = static_cast<float>(samples[i] * curve.At(i));
      else if (factor != 1)
        vec::scale(samples, static_cast<float>(factor), count);
    }
  });
  return isMoving;
}

void ZDynamicEqAudioEffectPlugin::FinishBlock() {
  // The bands finish first, since the waiting piece may lack its last samples until then.
  equalizer.FinishBlock();
  if (waiting.frames > 0) FinishPiece();
}

// The input stands in for the output too, so the analysis goes on with the sound that is really
// heard.
void ZDynamicEqAudioEffectPlugin::AnalyseBypassedSound(const float* const* inputs, int frames) {
  const int channels = equalizer.GetChannelCount();
  automaticEqualizer.SetOffline(isOffline);
  automaticEqualizer.FeedInput(inputs, frames, channels);
  automaticEqualizer.FeedOutput(inputs, inputs + SideChainSlot, frames, channels);
}

void ZDynamicEqAudioEffectPlugin::Reset(bool goesOn) {
  limiter = Limiter(equalizer.sampleRate);
  if (goesOn) {
    equalizer.BeginWithinSound();
    // With an input gain of 2, the old sound is scaled by 0.5 to make up for it.
    return JumpToGains(1, 1);  // the bypassed sound had none
  }
  equalizer.BeginSound();
  for (GlidingNumber* number : {&inputLevel, &outputLevel, &saturation}) number->Restart();
  ringingFrames = 0;
  for (int c = 0; c < equalizer.GetChannelCount(); c++) equalizer.ResetChannel(c);
}

void ZDynamicEqAudioEffectPlugin::FinishPiece() {
  // Setting the frames to 0 marks the piece as done, so FinishBlock doesn't process it twice.
  const int channels = equalizer.GetChannelCount(), frames = std::exchange(waiting.frames, 0);
  float* const* const outputs = waiting.outputs;
  if (waiting.isMoving) limiter.Wake();
  // A detector that is monitored may play a side-chain, which can be far louder than the input.
  if (!equalizer.IsMonitoring() && !limiter.Process(outputs, channels, frames, waiting.loudestInput))
    for (int c = 0; c < channels; c++) equalizer.ResetChannel(c);

  // Saturation goes after the old sound, which may be far louder without it.
  const auto isLoud = [=](const float* samples) { return !vec::isWithin(samples, 1, frames); };
  // While old sound may ring and a sample exceeds 1, saturation can rise but not fall below its
  // present level.
  if (ringingFrames > 0 && std::any_of(outputs, outputs + channels, isLoud))
    waiting.saturation = std::max(waiting.saturation, saturation.Get());
  ringingFrames = std::max(ringingFrames - frames, 0);
  saturation.Run(waiting.saturation, frames, [&](int first, int count, const GlidingNumber::Curve& curve) {
    const double wet = curve.At(0);
    if (wet == 0 && curve.IsLevel()) return;
    saturator.wet = static_cast<float>(wet);
    // The wet share moves in a straight line through the stretch: from 0.2 to 0.6 in 100 samples,
    // the step is 0.004.
    saturator.wetStep = static_cast<float>((curve.At(count) - wet) / count);
    for (int c = 0; c < channels; c++) saturator.Process(outputs[c] + first, count);
  });
  ApplyGain(outputLevel, waiting.outputGain, outputs, channels, frames);

  // Comes last, so the analysis gets the sound with its output gain, beside the side-chain of the
  // same piece.
  automaticEqualizer.FeedOutput(outputs, waiting.sideChain, frames, channels);
}
