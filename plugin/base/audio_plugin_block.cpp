// Signal flow of a host block:
//
//     host -> copies -> [up-sampling] -> channel mode -> sub-blocks of the effect -> mode undone -> [down-sampling]
//          -> loudness compensation -> fade from or to a bypass -> seam -> host
//
// A seam hides the step where the effect begins anew or blocks stayed silent. What the host sends for a frame, notes
// and switches, waits until the up-sampling has brought that frame to the effect.
//
// Everything happens in buffers of our own: hosts may pass the same buffer as input and output, or one for two
// channels.

#include <chrono>
#include <thread>

#include "dsp/math/flush_denormals.h"
#include "dsp/math/sanitize.h"
#include "dsp/math/vector_ops.h"
#include "plugin/base/audio_plugin_processing.h"
#include "plugin/base/guarded.h"

namespace {

/// How far the song goes on within a frame, in quarter notes. 0 while it stands.
double GetQuartersPerFrame(const ZHostTime& time, double sampleRate) {
  return time.valid ? time.tempo / (sampleRate * 60) : 0;
}

}  // namespace

// Returns with processingLock held, if possible just after a block has ended, which leaves the
// most time until the next one needs it. A block leaves its thread in lastBlockThread; the
// constructor clears that mark and polls until a new block has set it or the time is over.
ZAudioPlugin::BlockGap::BlockGap(ZAudioPlugin& plugin, bool awaitsBlock) : plugin(plugin) {
  using namespace std::chrono_literals;
  const std::thread::id none, player = plugin.lastBlockThread.exchange(none);
  // A caller on the playing thread must not wait, since the next block cannot come before it
  // returns.
  if (awaitsBlock && player != none && player != std::this_thread::get_id() && !plugin.offline) {
    const auto end = std::chrono::steady_clock::now() + 50ms;  // longer than most blocks; the host may have stopped
    while (plugin.lastBlockThread == none && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(50us);
  }
  plugin.processingLock.Lock();
  // With the mark cleared again, a second gap before the next block finds no player and takes the
  // lock without waiting for one.
  plugin.lastBlockThread = none;
}

// The caller must hold processingLock. It is open while CompleteRequests runs, so
// PrepareProcessing may exchange processing meanwhile, and pointers into it have to be fetched
// again afterwards.
void ZAudioPlugin::CatchUp() {
  if (!offline) return;
  processingLock.Unlock();
  Guarded([this] { CompleteRequests(); });
  processingLock.Lock();
}

void ZAudioPlugin::ProcessHostBlock(const float* const* inputs, float* const* outputs, int frames, bool replacing) {
  const bool isLocked = LockForBlock();
  ProcessBlock(inputs, outputs, frames, replacing, isLocked);
  if (isLocked) processingLock.Unlock();
}

void ZAudioPlugin::ProcessBlock(const float* const* inputs, float* const* outputs, int frames, bool replacing,
                                bool isLocked) {
  if (!outputs || !outputs[0] || frames < 0) return;
  const FlushDenormals flush;
  int done = 0;
  if (isLocked && processing) {
    // Taken after processingLock, as in PrepareProcessing; the opposite order could deadlock.
    ZSynchronizerGuard hold(channelCountLock);
    keptHostValues.clear();
    const double position = time.position;
    // The effect hears the input inputDelay frames late, counted at its own rate, so its song
    // position starts that much earlier. Sub-blocks move it on from there, and the host's position
    // is put back after the block.
    time.position -= inputDelay * GetQuartersPerFrame(time, sampleRate);
    Guarded([&] { timedParameters.BeginBlock(frames * processing->factor, SetterOfParameters()); });
    isInBlock = true;
    // After a failure the rest is silent.
    Guarded([&] {
      // Blocks of 0 frames are processed too: hosts send them to flush parameter changes.
      do {
        Processing& p = *processing;
        // Pieces end at bypassFrame, so the switch falls exactly on its frame: with pieces of up
        // to 256 frames and a bypass at 100, the first has 100 frames and the second starts the
        // fade.
        if (bypassFrame >= 0 && bypassFrame <= done) {
          bypass = nextBypass;
          bypassFrame = -1;
        }
        // A negative share marks a Processing that has not played yet; it starts fully on one
        // side, without a fade.
        if (p.effectShare < 0) p.effectShare = p.isRunning = !bypass;
        if (!bypass && !p.isRunning) EndBypass();
        // A piece ends where another sound comes.
        int count = std::min(frames - done, p.maximumBlock);
        if (bypassFrame > done) count = std::min(count, bypassFrame - done);
        // The end of settling also ends a piece, so that one decision about silence holds for all
        // its frames. 600 frames with 100 left to settle and a maximum of 256 give 100, 256 and
        // 244.
        if (p.settlingFrames > 0) count = std::min(count, p.settlingFrames);
        ProcessPiece(inputs, outputs, done, count, replacing);
        done += count;
      } while (done < frames);
    });
    isInBlock = false;
    time.position = position;
    // BlockGap polls for this. processingLock is still held here, so the waiting thread gets it
    // once ProcessHostBlock lets go.
    lastBlockThread.store(std::this_thread::get_id(), std::memory_order_relaxed);
  }
  if (replacing && done < frames) ProcessSilence(outputs, done, frames - done);
}

void ZAudioPlugin::ProcessSilence(float* const* outputs, int offset, int frames) {
  for (int channel = 0; channel < channelsPerBus; channel++)
    if (outputs[channel]) vec::zero(outputs[channel] + offset, frames);
  if (!std::exchange(wasSilenced, true)) seam.Hide();
  seam.Process(outputs, offset, frames, hostSampleRate);
}

void ZAudioPlugin::ProcessPiece(const float* const* inputs, float* const* outputs, int offset, int frames,
                                bool replacing) {
  Processing& p = *processing;
  const bool isRunning = p.isRunning;
  const bool isBypassed = bypass || !isRunning;  // another thread may just have ended the bypass
  const bool hearsBypassed = isBypassed || p.effectShare < 1;
  const bool isAnalysed = !isRunning && !p.processedChannels.empty() && IsSoundAnalysed();
  p.ReadInputs(inputs, offset, frames, channelsPerBus, isRunning || isAnalysed, hearsBypassed);
  if (isRunning) {
    ProcessSound(frames);
  } else {
    // The effect rests, but the song position and the timed parameters go on, so that they are up
    // to date when the bypass ends.
    SkipSubBlocks(frames * p.factor);
    if (isAnalysed) {
      PrepareEffectInputs(frames);
      AnalyseBypassedSound(p.effectBlock.inputs.data(), frames * p.factor);
    }
  }
  const bool isSettling = p.settlingFrames > 0;
  p.settlingFrames = std::max(p.settlingFrames - frames, 0);
  // While the filters fill up after a new start, silence replaces the effect. With a share of 0
  // the bypassed sound is heard instead and stays until the effect has settled; then the fade
  // begins.
  const bool isSilent = isSettling && p.effectShare > 0;
  const bool isStep = isSilent != p.wasSilent || wasSilenced;
  p.wasSilent = isSilent;
  // Cleared after ProcessSound, because PrepareEffectInputs still has to read it.
  wasSilenced = false;

  std::array<const float*, BusStride> results{};
  for (int channel = 0; channel < channelsPerBus; channel++) {
    results[channel] = p.bypassed[channel];
    if (!isRunning || channel >= p.channels) continue;
    // What is too loud to be let out must not be heard as it fades.
    if (hearsBypassed) vec::sanitize(p.outputs[channel], p.outputs[channel], frames);
    results[channel] = isSilent ? p.silence : p.outputs[channel];
  }
  if (hearsBypassed) p.MixWithBypassed(results, frames, isBypassed || (isSettling && p.effectShare == 0));
  // The effect runs on during the fade to the bypass and stops once its share is 0.
  p.isRunning = !isBypassed || p.effectShare > 0;

  for (int channel = 0; channel < channelsPerBus; channel++) {
    if (!outputs[channel]) continue;
    if (replacing)
      vec::sanitize(outputs[channel] + offset, results[channel], frames);
    else
      vec::addSanitized(outputs[channel] + offset, results[channel], frames);
  }
  // When adding, the buffer already holds other sounds, which the seam must not change.
  if (!replacing) return;
  if (isStep) seam.Hide();
  seam.Process(outputs, offset, frames, hostSampleRate);
}

void ZAudioPlugin::Processing::MixWithBypassed(std::array<const float*, BusStride>& results, int frames,
                                               bool towardsBypassed) {
  // A fade of 480 frames would move the share by 1/480 a frame, up or down. effectShare itself
  // stays linear, and ShareOf is applied at the mix alone, so a fade can turn round halfway
  // without a jump.
  const auto step = static_cast<float>((towardsBypassed ? -1 : 1) / (ZOutputSeam::FadeSeconds * hostSampleRate));
  const float start = effectShare;
  const auto shareAt = [&](int frame) { return std::clamp(start + step * static_cast<float>(frame), 0.f, 1.f); };
  for (int channel = 0; channel < channels; channel++) {
    float* const mixed = bypassed[channel];
    if (results[channel] == mixed) continue;
    for (int i = 0; i < frames; i++) mixed[i] += (results[channel][i] - mixed[i]) * ZOutputSeam::ShareOf(shareAt(i));
    results[channel] = mixed;
  }
  effectShare = shareAt(frames);
}

// No sound from before the bypass comes back.
void ZAudioPlugin::EndBypass() {
  Processing& p = *processing;
  p.isRunning = true;
  for (ZProcessingState& upSampler : p.upSamplers) upSampler.Reset();
  if (p.innerSeams) {
    p.innerSeams->input.BeginSound();
    p.innerSeams->effect.BeginSound();
  }
  ResetInterpolation();  // what was set meanwhile
  ResetEffect(true);
  p.settlingFrames = p.settlingTime;
}

void ZAudioPlugin::ProcessSound(int frames) {
  Processing& p = *processing;
  PreProcess(frames);
  // Measured before the channel mode is applied, which without up-sampling turns these same
  // buffers into mid and side.
  if (p.compensatesGain && hasInput) p.loudness.MeasureInput(p.inputs.data(), frames, p.channels);

  if (p.factor == 1)
    for (int channel = 0; channel < p.channels; channel++) vec::zero(p.outputs[channel], frames);
  PrepareEffectInputs(frames);
  ProcessInternal(frames * p.factor);
  if (p.factor > 1) {
    p.innerSeams->effect.Process(p.internalOutputs.data(), 0, frames * p.factor, sampleRate);
    const auto limit = static_cast<float>(GetOutputLimit());
    for (int channel = 0; channel < p.channels; channel++) {
      p.UpSampler(0, channel).DownSample(p.outputs[channel], frames, false);
      // The down-sampling filters can overshoot peaks that the effect kept within the limit. A
      // negative limit means that there is none.
      if (limit >= 0) vec::clamp(p.outputs[channel], -limit, limit, frames);
    }
  }

  if (p.compensatesGain) p.loudness.ProcessOutput(p.outputs.data(), frames, p.channels);
  compensationGain = p.compensatesGain ? p.loudness.Gain() : 1;
  PostProcess(p.inputs.data(), p.outputs.data(), frames);
}

void ZAudioPlugin::PrepareEffectInputs(int frames) {
  Processing& p = *processing;
  if (p.factor > 1) {
    if (wasSilenced) p.innerSeams->input.Hide();  // it has missed the sound in between
    p.innerSeams->input.Process(p.inputs.data(), 0, frames, hostSampleRate);
    for (int bus = 0; bus < p.buses; bus++)
      for (int channel = 0; channel < p.CountChannels(bus); channel++)
        p.UpSampler(bus, channel).UpSample(p.inputs[bus * BusStride + channel], frames);
  }
  if (!p.midSide && !p.invertRight) return;
  const int count = frames * p.factor;
  for (int bus = 0; bus < (p.hearsBothSides ? 1 : p.buses); bus++) {
    float* const left = p.internalInputs[bus * BusStride];
    float* const right = p.internalInputs[bus * BusStride + 1];
    // Left 0.8 and right 0.2 become mid 0.5 and side 0.3; ProcessInternal gets them back as 0.5 +
    // 0.3 and 0.5 - 0.3.
    if (p.midSide) vec::stereoMatrix(left, right, left, right, {0.5f, 0.5f, 0.5f, -0.5f}, count);
    if (p.invertRight) vec::scale(right, -1, count);
  }
}

void ZAudioPlugin::Processing::ReadInputs(const float* const* source, int offset, int frames, int channelsPerBus,
                                          bool isNeeded, bool hearsBypassed) {
  const int filled = hostInputs < 1 ? channelsPerBus : std::min(hostInputs, channelsPerBus);
  // A stereo plug-in repeats a mono input on the right; one with more channels leaves the rest
  // silent: with 6 channels a bus and 2 from the host, channel 3 gets silence.
  const int audible = channelsPerBus == 2 ? 2 : filled;
  const auto findChannel = [&](int first, int channel) {
    if (!source || !source[first] || channel >= audible) return silence;
    // A channel that the host left out sounds as the one before it; so does the right one of a mono input.
    // Side-chains have channels of their own.
    int slot = first + std::min(channel, (first > 0 && channelsPerBus == 2 ? 2 : filled) - 1);
    while (!source[slot]) slot--;
    return source[slot] + offset;
  };
  for (int first = 0, end = buses * BusStride; first < end; first += BusStride)
    for (int channel = 0; isNeeded && channel < CountChannels(first / BusStride); channel++)
      vec::sanitize(inputs[first + channel], findChannel(first, channel), frames);
  // With latency the delays must be fed even while the effect alone is heard, or a bypass would
  // begin with old sound from them. Without latency, the channels beyond those of the effect are
  // enough.
  for (int channel = hearsBypassed || latency > 0 ? 0 : channels; channel < channelsPerBus; channel++) {
    vec::sanitize(bypassed[channel], findChannel(0, channel), frames);
    bypassDelays[channel].Process(bypassed[channel], bypassed[channel], frames);
  }
}

void ZAudioPlugin::ProcessInternal(int frames) {
  Processing& p = *processing;
  const auto& inputs = p.internalInputs;
  const auto& outputs = p.internalOutputs;
  PrepareForProcessingOnce(frames);

  if (p.processedChannels.empty())
    SkipSubBlocks(frames);
  else
    ProcessSubBlocks(frames);
  // Channels that the effect leaves alone wait as long as its own latency. Otherwise mid and side
  // would be out of line when they are put together below.
  for (int channel : p.passedChannels) p.passedDelays[channel].Process(inputs[channel], outputs[channel], frames);

  if (p.midSide) vec::stereoMatrix(outputs[0], outputs[1], outputs[0], outputs[1], {1, 1, 1, -1}, frames);
}

// Turns a frame of the host's block into one on the effect's time line: frame 100 at factor 2 with
// an inputDelay of 80 gives 280. Without processing the result is 0, which makes SetParameterAt
// act at once.
int ZAudioPlugin::PlanChange(int frame) {
  if (timedParameters.IsFull()) TakeTimedParameters();  // too early, but the newest values stay the last
  return processing ? frame * processing->factor + inputDelay : 0;
}

void ZAudioPlugin::ControlParameterAt(int frame, int identifier, double value) {
  timedParameters.AddJump(PlanChange(frame), identifier, value, true);
}

void ZAudioPlugin::SetParameterAt(int frame, int identifier, double value) {
  const Parameter* const parameter = FindParameter(identifier);
  if (!parameter) return;
  keptHostValues.clear();  // the block has come
  const int due = PlanChange(frame);
  // What is due now is set directly, and a parameter without a ramp jumps at its frame unless it
  // leads others. At frame 0 a ramp is added; a later frame ends a line from the start of the
  // block, so with the numbers of PlanChange it runs from 80 to 280.
  if (due <= 0)
    SetParameterFromHost(identifier, value);
  else if (parameter->ramp < 0 && !LeadsOthers(identifier))
    timedParameters.AddJump(due, identifier, value);
  else if (frame == 0)
    timedParameters.AddRamp(due, identifier, value);
  else
    timedParameters.AddLine(inputDelay, due, identifier, GetParameterForHost(identifier), value);
}

void ZAudioPlugin::SetBypassAt(int frame, bool next) {
  // A frame above 0 waits for ProcessBlock; any other switches at once and drops a switch that was
  // still waiting.
  bypassFrame = frame > 0 ? frame : -1;
  nextBypass = next;
  if (frame <= 0) bypass = next;
}

void ZAudioPlugin::TakeTimedParameters() {
  ZSynchronizerGuard hold(channelCountLock);
  timedParameters.TakeAll(SetterOfParameters());
}

void ZAudioPlugin::SkipSubBlocks(int frames) {
  timedParameters.TakeUntil(frames, SetterOfParameters());
  timedParameters.EndBlock(frames);
  time.position += frames * GetQuartersPerFrame(time, sampleRate);
  PassTime(frames);
}

void ZAudioPlugin::ProcessSubBlocks(int frames) {
  Processing& p = *processing;
  int longest = SubBlockLength(maximumSubBlock);
  const bool ramped = InterpolationPrepare(frames);
  if (ramped) longest = std::min(longest, SubBlockLength(interpolationBlock));

  const double quartersPerFrame = GetQuartersPerFrame(time, sampleRate);
  // The work is in a destructor so that FinishProcessing and EndBlock also run when Process
  // throws.
  const struct Finisher {
    ~Finisher() {
      plugin.FinishProcessing(block.inputs.data(), block.outputs.data(), frames);
      plugin.timedParameters.EndBlock(frames);
    }
    ZAudioPlugin& plugin;
    const Processing::EffectSlots& block;
    int frames;
  } finisher{*this, p.effectBlock, frames};
  int done = 0;
  do {
    if (!timedParameters.IsEmpty()) {
      timedParameters.TakeUntil(done, SetterOfParameters());
      PreProcess((frames - done) / p.factor);  // a modulator that was switched on needs short steps from here on
      longest = std::min(longest, SubBlockLength(maximumSubBlock));
    }
    // A sub-block ends at the next multiple of longest, at a timed change or with the block. With
    // a longest of 64, a start at 100 leads to 128, or to 110 if a change waits there. A block of
    // 0 frames still passes once, with a count of 0.
    const int end = std::min({frames, (done / longest + 1) * longest, timedParameters.GetNextFrame(done)});
    const int count = end - done;
    const Processing::EffectSlots& slots = done == 0 ? p.effectBlock : p.GetSubBlock(done);
    Process(slots.inputs.data(), slots.outputs.data(), count);
    time.position += count * quartersPerFrame;
    done = end;
    if (ramped && done < frames) InterpolationProcess(count);
  } while (done < frames);
  timedParameters.TakeUntil(frames, SetterOfParameters());
  if (ramped) InterpolationFinish();
}

// Returns the same subBlock with moved pointers, so a result holds until the next call.
// Side-chains have two slots if the effect hears both sides, otherwise as many as it has channels.
const ZAudioPlugin::Processing::EffectSlots& ZAudioPlugin::Processing::GetSubBlock(int firstFrame) {
  const int count = static_cast<int>(processedChannels.size());
  for (int first = 0; first < buses * BusStride; first += BusStride)
    for (int slot = first; slot < first + (first > 0 && hearsBothSides ? 2 : count); slot++)
      subBlock.inputs[slot] = effectBlock.inputs[slot] + firstFrame;
  for (int channel = 0; channel < count; channel++)
    subBlock.outputs[channel] = effectBlock.outputs[channel] + firstFrame;
  return subBlock;
}
