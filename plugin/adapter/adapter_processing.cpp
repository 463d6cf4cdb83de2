// The adapter's part of a block, all with the channel-count lock held:
//
//     PreProcess                 how long the pieces may be
//     PrepareForProcessingOnce   shapes that the worker is to draw
//     Process, for each piece    modulators 1 to 4, multiparameters with a switch, then the effect
//     FinishProcessing           preset triggers, the effect's last samples, peaks for the meters
//     PostProcess                the meters' display
//
// During a bypass there are only PassTime and, while somebody looks at it, AnalyseBypassedSound.
//
// What moves parameters does so once a piece, before the effect hears it.

#include <utility>

#include "core/threads/assert_held.h"
#include "dsp/math/vector_ops.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"

void ZAudioEffectPluginToAudioPluginAdapter::PrepareEffect(double rate, int channelCount, int maximumBlock) {
  AssertHeld(processingLock);
  ZSynchronizerGuard hold(channelCountLock);
  channels = channelCount;
  processingRate = rate;
  MIDIControllers.Reset();
  notes.Clear();
  notes.SetClock(GetUpsamplingFactor(), inputDelay);
  if (!effect) return;
  UpdateMaxBufferSize();
  // Pieces stay within this length even if effectBlockLimit grows later. PreProcess takes the
  // smaller of the two again, so a limit that shrinks counts from the next block: prepared with
  // 512, a limit of 128 gives 128, and one of 1024 still gives 512.
  preparedBlock = std::min(maximumBlock, effectBlockLimit.Get());
  // The factor goes back to 1 first, so that nothing stays from an earlier channel mode; with
  // other than two channels it remains 1.
  effect->secondInMix = 1;
  if (channels == 2 && channelMode == ZChannelMode::MonoStereo) effect->secondInMix = 0;
  if (channels == 2 && channelMode == ZChannelMode::LeftRightNegative) effect->secondInMix = -1;
  effect->SetProcessing(rate, channels, preparedBlock);
  effect->Update();
  effect->CommitParameterValues();
  sharedModulation.pitches.Prepare(rate, preparedBlock);
  for (ZLFO& modulator : Modulators) modulator.InitProcessing(rate);
}

bool ZAudioEffectPluginToAudioPluginAdapter::WillEffectGoOn(double rate, int channelCount) const {
  return effect && effect->WillGoOn(rate, channelCount);
}

void ZAudioEffectPluginToAudioPluginAdapter::OnProcessingPrepared() {
  if (!effect || !view) return;
  // Rate and count are copied, since the call runs later on the event thread, when the members may
  // already have changed.
  view.Post([this, rate = processingRate, count = channels](ZAdapterView& editor) {
    effect->InitProcessingGUI();
    editor.ProcessingInitialized(rate, count);
  });
}

void ZAudioEffectPluginToAudioPluginAdapter::PreProcess(int frames) {
  AssertHeld(channelCountLock);
  if (!effect) return;
  isModulating = false;
  if (ModulatorsEnabled)
    for (const ZLFO& modulator : Modulators) isModulating |= modulator.IsRunning();
  // The operator |= does not stop at the first yes, so CheckSwitch is called for every
  // multiparameter. Switches count even with ModulatorsEnabled off.
  for (ZMultiParameter& multiParameter : MultiParameters) isModulating |= multiParameter.CheckSwitch();
  const int longest = std::min(preparedBlock, effectBlockLimit.Get());
  // If longest is 256 and SubBlockLength gives 64, pieces have at most 64 frames with modulation
  // and 256 without. Shorter pieces let parameters move more often.
  maximumSubBlock = isModulating ? std::min(longest, SubBlockLength(MaxLFOBlockSize)) : longest;
  interpolationBlock = MaxLFOBlockSize;
}

// Steps once for each rise. A trigger that goes up finds its flag false, sets it and steps; while
// it stays up, the exchange returns true and nothing happens. FinishProcessing clears the flag
// once the trigger is down. Loading a state sets both flags, so a trigger still up then must first
// be seen down at the end of a block.
void ZAudioEffectPluginToAudioPluginAdapter::StepForRaisedTriggers() {
  if (IsUp(presetTriggerPrevious) && !std::exchange(wasPreviousUp, true)) SwitchPreset(-1);
  if (IsUp(presetTriggerNext) && !std::exchange(wasNextUp, true)) SwitchPreset(1);
}

void ZAudioEffectPluginToAudioPluginAdapter::CompleteRequests() {
  StepForRaisedTriggers();
  worker.Complete(presetStepRequest);
  worker.Complete(renderRequest);
}

void ZAudioEffectPluginToAudioPluginAdapter::PrepareForProcessingOnce(int frames) {
  AssertHeld(channelCountLock);
  if (effect) {
    effect->isOffline = IsOffline();
    effect->BeginBlock(frames);
  }
  if (!ModulatorsEnabled) return;
  for (ZLFO& modulator : Modulators) {
    if (!modulator.HasWork()) continue;
    // Offline, the shape is ready before the first piece; otherwise the worker draws it and this
    // block does not wait.
    if (IsOffline())
      modulator.DoWork();  // takes no lock but the block's own
    else
      worker.Request(renderRequest);
  }
}

void ZAudioEffectPluginToAudioPluginAdapter::Process(const float* const* inputs, float* const* outputs, int frames) {
  AssertHeld(channelCountLock);
  if (!effect) return;
  ZEffectHostData data;
  data.tempo = time.tempo;
  if (time.valid) {
    data.position = time.position;
    data.barStart = time.barStart;
    data.timeSignatureNumerator = time.timeSignatureNumerator;
    data.timeSignatureDenominator = time.timeSignatureDenominator;
  }
  RunModulation(data, inputs, frames);
  // Follows the modulators, so that the parameters they moved take effect in this same piece.
  effect->ApplyPendingUpdate();
  // ResetEffect put this reset off. The exchange clears the mark, so only the first piece does it,
  // once modulation and the pending update have been applied.
  if (std::exchange(beginsWithinSound, false)) effect->Reset(true);
  effect->Process(data, inputs, outputs, frames);
}

void ZAudioEffectPluginToAudioPluginAdapter::FinishProcessing(const float* const* inputs, float* const* outputs,
                                                              int frames) {
  // Catches triggers that the modulators raised in this block. Storing the flags first would mark
  // such a rise as seen, and the step would be lost.
  StepForRaisedTriggers();
  // Triggers count as let down only here, after the modulators: between blocks RunUnmodulated lets down for a moment
  // what a modulator holds up.
  wasPreviousUp = IsUp(presetTriggerPrevious);
  wasNextUp = IsUp(presetTriggerNext);
  if (effect) effect->FinishBlock();
  if (meters) FeedMeters(inputs, outputs, frames, false);
}

bool ZAudioEffectPluginToAudioPluginAdapter::IsSoundAnalysed() const {
  return effect && (meters || effect->IsSoundAnalysed());
}

// Needs an effect, which IsSoundAnalysed checks for; ask that first.
void ZAudioEffectPluginToAudioPluginAdapter::AnalyseBypassedSound(const float* const* inputs, int frames) {
  effect->isOffline = IsOffline();
  effect->AnalyseBypassedSound(inputs, frames);
  if (!meters) return;
  FeedMeters(inputs, inputs, frames, true);
  meters->UpdateDisplay();
}

// Keeps notes and running modulators moving through a bypass, so that they don't resume from where
// it began.
void ZAudioEffectPluginToAudioPluginAdapter::PassTime(int frames) {
  notes.Advance(frames);
  if (!ModulatorsEnabled) return;
  sharedModulation.BeginRound();
  for (ZLFO& modulator : Modulators)
    if (modulator.IsRunning()) modulator.PassTime(time.tempo, frames, sharedModulation);
}

void ZAudioEffectPluginToAudioPluginAdapter::RunModulation(const ZEffectHostData& data, const float* const* inputs,
                                                           int frames) {
  // Stands before the return, because the time of the notes has to run on even when nothing
  // modulates.
  notes.Advance(frames);
  if (!isModulating) return;
  if (ModulatorsEnabled) {
    sharedModulation.BeginRound();
    for (ZLFO& modulator : Modulators)
      if (modulator.IsRunning()) modulator.ProcessBlock(data, inputs, frames, channels, sharedModulation);
  }
  for (ZMultiParameter& multiParameter : MultiParameters)
    if (multiParameter.CheckSwitch()) multiParameter.AdvanceSwitch(frames, sampleRate);
}

void ZAudioEffectPluginToAudioPluginAdapter::FeedMeters(const float* const* inputs, const float* const* outputs,
                                                        int frames, bool isBypassed) {
  const auto feed = [&](ZMeterSink::Meter meter, int channel, const float* samples) {
    meters->AddPeak(meter, channel, vec::maxAbs(samples, frames), frames);
  };
  const bool hasSideChain = GetInputBuses() == 2;
  for (int channel = 0; channel < channels; channel++) {
    feed(ZMeterSink::Input, channel, inputs[channel]);
    // The side chain's channels start at BusStride, so its second channel is inputs[BusStride +
    // 1].
    if (hasSideChain) feed(ZMeterSink::SideChain, channel, inputs[BusStride + channel]);
    feed(ZMeterSink::Output, channel, outputs[channel]);
    if (effect->GetInformation().reportsGainReduction)
      meters->AddPeak(ZMeterSink::GainReduction, channel, isBypassed ? 1 : effect->channelGains[channel], frames);
  }
}

void ZAudioEffectPluginToAudioPluginAdapter::PostProcess(const float* const* inputs, const float* const* outputs,
                                                         int frames) {
  if (meters) meters->UpdateDisplay();
}

void ZAudioEffectPluginToAudioPluginAdapter::OnParametersInterpolated() {
  if (effect) effect->RequestUpdate();
}

// With goesOn, the reset waits for the next Process; without it, the effect is reset now and a
// waiting reset is dropped.
void ZAudioEffectPluginToAudioPluginAdapter::ResetEffect(bool goesOn) {
  beginsWithinSound = goesOn;
  if (effect && !goesOn) effect->Reset(false);
}

int ZAudioEffectPluginToAudioPluginAdapter::GetProcessingLatency() const {
  return effect ? effect->GetLatency() : 0;
}

int ZAudioEffectPluginToAudioPluginAdapter::GetTailLength() const {
  return effect ? effect->GetTailLength() : 0;
}
