// The road of a host's block:
//
//     host -> copies -> [up-sampling] -> channel mode -> sub-blocks of the effect -> mode undone -> [down-sampling]
//          -> loudness compensation -> host
//
// Everything happens in buffers of our own: hosts may pass the same buffer as input and output, or one for two
// channels.

#include "dsp/math/flush_denormals.h"
#include "dsp/math/vector_ops.h"
#include "plugin/base/audio_plugin_processing.h"
#include "plugin/base/guarded.h"

namespace {

/// Far above any sound, and low enough that no filter behind it reaches the end of the numbers.
constexpr float Loudest = 1e9f;

/// What is not a number, or beyond all sound, becomes silence.
void CopySound(float* destination, const float* source, int frames) {
  for (int i = 0; i < frames; i++) destination[i] = std::abs(source[i]) <= Loudest ? source[i] : 0;
}

void AddSound(float* destination, const float* source, int frames) {
  for (int i = 0; i < frames; i++) destination[i] += std::abs(source[i]) <= Loudest ? source[i] : 0;
}

}  // namespace

void ZAudioPlugin::CatchUp() {
  if (!offline) return;
  processingLock.Unlock();
  Guarded([this] { CompleteRequests(); });
  processingLock.Lock();
}

void ZAudioPlugin::ProcessHostBlock(const float* const* inputs, float* const* outputs, int frames, bool replacing) {
  if (!outputs || !outputs[0] || frames < 0) return;
  const FlushDenormals flush;
  int done = 0;
  if (LockForBlock()) {
    channelCountLock.Lock();
    const double position = time.position;
    isInBlock = true;
    // After a failure the rest is silent.
    Guarded([&] {
      if (!processing) return;
      // A block without frames goes the road as well: hosts send them to have parameters taken.
      do {
        const int count = std::min(frames - done, processing->maximumBlock);
        ProcessPiece(inputs, outputs, done, count, replacing);
        done += count;
      } while (done < frames);
    });
    isInBlock = false;
    time.position = position;
    channelCountLock.Unlock();
    processingLock.Unlock();
  }
  if (replacing)
    for (int channel = 0; channel < channelsPerBus; channel++)
      if (outputs[channel]) vec::zero(outputs[channel] + done, frames - done);
}

void ZAudioPlugin::ProcessPiece(const float* const* inputs, float* const* outputs, int offset, int frames,
                                bool replacing) {
  Processing& p = *processing;
  p.ReadInputs(inputs, offset, frames, channelsPerBus);
  for (int channel = 0; channel < channelsPerBus; channel++)
    p.bypassDelays[channel].Process(p.inputs[channel], p.bypassed[channel], frames);

  const bool bypassed = bypass;
  if (!bypassed) ProcessSound(frames);

  for (int channel = 0; channel < channelsPerBus; channel++) {
    if (!outputs[channel]) continue;
    const bool passed = bypassed || channel >= p.channels;
    const float* result = passed ? p.bypassed[channel] : p.outputs[channel];
    (replacing ? CopySound : AddSound)(outputs[channel] + offset, result, frames);
  }
}

void ZAudioPlugin::ProcessSound(int frames) {
  Processing& p = *processing;
  for (int bus = 0; bus < p.buses; bus++)
    for (int channel = 0; channel < p.channels; channel++)
      vec::addConstant(p.inputs[bus * BusStride + channel], 1e-15f, frames);
  PreProcess(frames);
  if (p.compensatesGain && hasInput) p.loudness.MeasureInput(p.inputs.data(), frames, p.channels);

  if (p.factor > 1) {
    for (int bus = 0; bus < p.buses; bus++)
      for (int channel = 0; channel < p.channels; channel++)
        p.UpSampler(bus, channel).UpSample(p.inputs[bus * BusStride + channel], frames);
  } else {
    for (int channel = 0; channel < p.channels; channel++) vec::zero(p.outputs[channel], frames);
  }
  ProcessInternal(p.internalInputs.data(), p.internalOutputs.data(), frames * p.factor);
  if (p.factor > 1) {
    const auto limit = static_cast<float>(GetOutputLimit());
    for (int channel = 0; channel < p.channels; channel++) {
      p.UpSampler(0, channel).DownSample(p.outputs[channel], frames, false);
      if (limit >= 0) vec::clamp(p.outputs[channel], -limit, limit, frames);
    }
  }

  if (p.compensatesGain) p.loudness.ProcessOutput(p.outputs.data(), frames, p.channels);
  compensationGain = p.compensatesGain ? p.loudness.Gain() : 1;
  PostProcess(p.inputs.data(), p.outputs.data(), frames);
}

void ZAudioPlugin::Processing::ReadInputs(const float* const* source, int offset, int frames, int channelsPerBus) {
  const int filled = hostInputs < 1 ? channelsPerBus : std::min(hostInputs, channelsPerBus);
  for (int bus = 0; bus < buses; bus++) {
    const float* const* slots = source ? source + bus * BusStride : nullptr;
    const float* last = slots ? slots[0] : nullptr;
    const bool isConnected = last != nullptr;
    for (int channel = 0; channel < channelsPerBus; channel++) {
      // A channel that the host left out sounds as the one before it; so does the right one of a mono input.
      if (isConnected && channel < filled && slots[channel]) last = slots[channel];
      const bool sounds = isConnected && (channel < filled || (filled == 1 && channelsPerBus == 2));
      float* const copy = inputs[bus * BusStride + channel];
      if (sounds)
        CopySound(copy, last + offset, frames);
      else
        vec::zero(copy, frames);
    }
  }
}

void ZAudioPlugin::ProcessInternal(float* const* inputs, float* const* outputs, int frames) {
  Processing& p = *processing;
  PrepareForProcessingOnce(frames);

  for (int bus = 0; bus < p.buses; bus++) {
    float* const left = inputs[bus * BusStride];
    float* const right = inputs[bus * BusStride + 1];
    if (p.midSide) vec::stereoMatrix(left, right, left, right, {0.5f, 0.5f, 0.5f, -0.5f}, frames);
    if (p.invertRight) vec::scale(right, -1, frames);
  }

  // The effect sees the processed channels side by side.
  const float* effectInputs[SlotCount] = {};
  float* effectOutputs[BusStride] = {};
  for (size_t i = 0; i < p.processedChannels.size(); i++) {
    const int channel = p.processedChannels[i];
    for (int bus = 0; bus < p.buses; bus++) effectInputs[bus * BusStride + i] = inputs[bus * BusStride + channel];
    effectOutputs[i] = outputs[channel];
  }
  if (!p.processedChannels.empty()) ProcessSubBlocks(effectInputs, effectOutputs, frames);
  for (int channel : p.passedChannels) p.passedDelays[channel].Process(inputs[channel], outputs[channel], frames);

  if (p.midSide) vec::stereoMatrix(outputs[0], outputs[1], outputs[0], outputs[1], {1, 1, 1, -1}, frames);
}

void ZAudioPlugin::ProcessSubBlocks(const float* const* inputs, float* const* outputs, int frames) {
  int longest = SubBlockLength(maximumSubBlock);
  const bool ramped = InterpolationPrepare(frames);
  if (ramped) longest = std::min(longest, SubBlockLength(interpolationBlock));

  const int channels = static_cast<int>(processing->processedChannels.size());
  const double quartersPerFrame = time.valid ? time.tempo / (sampleRate * 60) : 0;
  const struct Finisher {
    ~Finisher() { plugin.FinishProcessing(inputs, outputs, frames); }
    ZAudioPlugin& plugin;
    const float* const* inputs;
    float* const* outputs;
    int frames;
  } finisher{*this, inputs, outputs, frames};
  const float* in[SlotCount] = {};
  float* out[BusStride] = {};
  int done = 0;
  do {
    const int count = std::min(frames - done, longest);
    for (int channel = 0; channel < channels; channel++) {
      for (int slot = channel; slot < processing->buses * BusStride; slot += BusStride) in[slot] = inputs[slot] + done;
      out[channel] = outputs[channel] + done;
    }
    Process(in, out, count);
    time.position += count * quartersPerFrame;
    done += count;
    if (ramped && done < frames) InterpolationProcess(count);
  } while (done < frames);
  if (ramped) InterpolationFinish();
}
