/*
 * Builds the Processing that blocks play with and exchanges it for the old one. A new up-sampling
 * factor or channel count rebuilds it at once, while sample rate and block length wait for the
 * next InitProcessing. PrepareProcessing builds under processingLock and then takes
 * channelCountLock as well for the swap. After that GoOnFrom takes over the filters, delays and
 * loudness that still fit, and a seam hides the step if the sound cannot go on. The host hears of
 * a new latency once both locks are free.
 */
#include "platform/memory.h"
#include "plugin/base/audio_plugin_processing.h"
#include "plugin/base/guarded.h"

void ZAudioPlugin::SetProcessingFormat(int inputs, int outputs) {
  hostInputs = inputs;
  hostOutputs = outputs;
  bool stale;
  {
    // Let go before InitProcessing, which takes processingLock first: holding this one there would
    // turn the order round and could deadlock with a block. Another number of inputs alone needs
    // no rebuild, as ReadInputs maps the channels anew for each piece.
    ZSynchronizerGuard hold(channelCountLock);
    stale = processing && processing->hostChannels != GetHostChannels();
    if (processing) processing->hostInputs = inputs;
  }
  if (stale) InitProcessing();
}

void ZAudioPlugin::SetHostSampleRate(double rate) {
  constexpr double HighestRate = 1e7;  // above all converters; the lengths of buffers follow from it
  if (std::isfinite(rate) && rate > 0) hostSampleRate = std::min(rate, HighestRate);
}

void ZAudioPlugin::SetMaxBlockSize(int frames) {
  // Hosts that announce less than they send would get their blocks in many small pieces.
  constexpr int ShortestBlock = 64;
  maximumBlock = std::clamp(frames, ShortestBlock, LongestBlock);
}

void ZAudioPlugin::SetUpsamplingFactor(int factor) {
  const int before = upsamplingFactor;
  WishUpsamplingFactor(factor);
  if (upsamplingFactor != before) InitProcessing();
}

void ZAudioPlugin::SetOffline(bool next) {
  // An offline render starts at its own parameter values, without a ramp from the earlier ones.
  if (next && !offline) ResetInterpolation();
  offline = next;
}

int ZAudioPlugin::GetHostChannels() const {
  const int channels = std::max(hostInputs, hostOutputs);
  // Two negative counts stand for the plug-in's own number. Otherwise 1 input and 2 outputs give
  // 2, and 0 of both give 1.
  return channels < 0 ? channelsPerBus : std::clamp(channels, 1, channelsPerBus);
}

int ZAudioPlugin::GetTailSamples() const {
  // Low bands ring on for longer than their effect says, and hosts cut off what follows the tail.
  constexpr double ShortestTail = 0.5;
  const int tail = GetTailLength(), factor = upsamplingFactor;
  if (tail < 0) return -1;
  // The tail counts frames at the effect's rate: 96000 at factor 2 make 48000 for the host, and
  // 64384 with the filters. A tail of 0 stays 0 only without up-sampling.
  const int frames = tail / factor + (factor > 1 ? 16384 : 0);  // the filters of the up-sampling ring on
  return frames > 0 ? std::max(frames, static_cast<int>(ShortestTail * hostSampleRate)) : 0;
}

bool ZAudioPlugin::InitProcessing() {
  LoadOwnCode();
  const bool ready = PrepareProcessing();
  TellHostOfLatency();
  return ready;
}

void ZAudioPlugin::BeginSound() {
  seam.BeginSound();
}

void ZAudioPlugin::ForgetSound() {
  ZSynchronizerGuard hold(channelCountLock);
  ResetEffect(false);
}

bool ZAudioPlugin::PrepareProcessing() {
  if (offline) ResetInterpolation();  // the next file
  std::unique_ptr<Processing> next;   // the old one dies after the locks
  ZSynchronizerGuard holdProcessing(processingLock);
  // Under this lock, as a host may play on while it activates: a block between the reset and Prepare would overshoot.
  if (seam.IsNewSound()) ForgetSound();
  // Their frames were planned with the old factor and inputDelay and would be wrong for the new
  // processing.
  TakeTimedParameters();
  ForgetNotes();
  Guarded([&] { next = Prepare(); });
  ZSynchronizerGuard holdChannels(channelCountLock);
  // If Prepare failed, next is empty and processing becomes so too, which makes the blocks silent.
  // After the swap next holds the old one, which GoOnFrom needs.
  processing.swap(next);
  if (processing) {
    latency = processing->latency;
    OnProcessingPrepared();
  }
  if (seam.IsNewSound()) return processing != nullptr;
  if (!processing || !next || !processing->GoOnFrom(*next)) seam.Hide();
  return processing != nullptr;
}

// Finds changes that the number of channels does not show: from Left to Right there is still one
// processed channel, but it holds the other side.
bool ZAudioPlugin::Processing::HasOtherSounds(const Processing& old) const {
  return processedChannels.size() == old.processedChannels.size() &&
         (midSide != old.midSide || invertRight != old.invertRight || processedChannels != old.processedChannels);
}

bool ZAudioPlugin::Processing::GoOnFrom(Processing& old) {
  // The fade of a bypass ends here: its other half would be of other settings.
  const bool wasFading = old.effectShare > 0 && old.effectShare < 1;
  // A broken fade ends at the bypassed sound. If the bypass is off, the next block calls EndBypass
  // and fades in anew.
  effectShare = wasFading ? 0 : old.effectShare;
  isRunning = old.isRunning && !wasFading;
  for (int channel = 0; channel < BusStride; channel++) bypassDelays[channel].GoOnFrom(old.bypassDelays[channel]);

  const bool isSameFormat = hostSampleRate == old.hostSampleRate && channels == old.channels && latency == old.latency;
  if (isSameFormat && compensatesGain && old.compensatesGain) std::swap(loudness, old.loudness);

  settlingFrames = settlingTime;
  // With an internal latency the new passedDelays start empty, so settling has to run in full.
  const bool keepsFilters = isSameFormat && factor == old.factor && highQuality == old.highQuality &&
                            buses == old.buses && maximumBlock == old.maximumBlock && internalLatency == 0;
  if (keepsFilters) {
    upSamplers.swap(old.upSamplers);
    innerSeams.swap(old.innerSeams);
    if (innerSeams && !effectGoesOn) innerSeams->effect.Hide();
    // The swapped up-samplers bring their own buffers, so the pointers into them have to be set
    // again.
    ConnectEffect();
    settlingFrames = old.settlingFrames;
    wasSilent = old.wasSilent;
  }
  // Nothing changes for a signal that is bypassed.
  if (effectShare == 0) return latency == old.latency && !wasFading;
  // True means that no step is left for the outer seam: the effect goes on, or the inner seam
  // hides its step before the down-sampling.
  return keepsFilters && (innerSeams || effectGoesOn) && compensatesGain == old.compensatesGain;
}

void ZAudioPlugin::TellHostOfLatency() {
  const int samples = latency;
  if (reportedLatency.exchange(samples) != samples && host) host->ReportLatency(samples);
}

std::unique_ptr<ZAudioPlugin::Processing> ZAudioPlugin::Prepare() {
  auto result = std::make_unique<Processing>();
  Processing& p = *result;
  p.hostSampleRate = hostSampleRate;
  p.maximumBlock = maximumBlock;
  p.factor = upsamplingFactor;
  p.highQuality = highQualityUpsampling;
  p.buses = GetInputBuses();
  p.hostInputs = hostInputs;
  p.hostChannels = GetHostChannels();
  p.ChooseChannels(channelMode, surroundChannels);
  sampleRate = p.factor * p.hostSampleRate;

  const int filterLatency = ZProcessingState::Latency(p.factor, p.hostSampleRate, p.highQuality);
  // Half of the latency lies in the up-sampling, and the factor turns it into frames of the
  // effect: 60 host frames at factor 4 give 120.
  inputDelay = filterLatency * p.factor / 2;
  const int effectBlock = p.maximumBlock * p.factor;
  // With as many channels as before, the effect would go on from their sound.
  if (processing && p.HasOtherSounds(*processing)) ForgetSound();
  const int effectChannels = static_cast<int>(p.processedChannels.size());
  p.effectGoesOn = WillEffectGoOn(sampleRate, effectChannels);
  PrepareEffect(sampleRate, effectChannels, effectBlock);
  p.internalLatency = std::max(GetProcessingLatency(), 0);
  const int effectLatency = p.internalLatency / p.factor;
  // An internal latency of 512 at factor 2 adds 256 host frames to that of the filters.
  p.latency = effectLatency + filterLatency;
  p.settlingTime = effectLatency + ZProcessingState::SettlingTime(p.factor, p.hostSampleRate, p.highQuality);

  p.CreateBuffers(channelsPerBus);
  if (p.factor > 1) p.CreateUpSamplers();
  p.ConnectEffect();

  p.compensatesGain = gainCompensation || measuresGain;
  const int ringing = filterLatency / 3;  // half the length of both filters
  if (p.compensatesGain) p.loudness.Setup(p.hostSampleRate, p.channels, p.latency, ringing);
  if (!hasInput) p.loudness.AssumeInputPower(0.05);
  return result;
}

void ZAudioPlugin::Processing::ChooseChannels(ZChannelMode mode, std::span<const ZRelaxed<bool>> surroundChannels) {
  using enum ZChannelMode;
  channels = std::min(hostChannels, mode == Surround ? BusStride : 2);
  const bool isStereo = channels == 2 && mode != Surround;
  // In these modes channel 0 carries the mid and channel 1 the side, so Mono processes the mid
  // alone and Stereo the side alone.
  midSide = isStereo && (mode == Mono || mode == Stereo || mode == MonoStereo);
  invertRight = isStereo && mode == LeftRightNegative;
  for (int channel = 0; channel < channels; channel++) {
    bool processed = true;
    if (mode == Surround) processed = surroundChannels[channel];
    if (isStereo && (mode == Left || mode == Mono)) processed = channel == 0;
    if (isStereo && (mode == Right || mode == Stereo)) processed = channel == 1;
    (processed ? processedChannels : passedChannels).push_back(channel);
  }
  hearsBothSides = processedChannels.size() == 1 && mode != Surround;
  sideChannels = hearsBothSides ? 2 : channels;
}

void ZAudioPlugin::Processing::CreateBuffers(int channelsPerBus) {
  // Each begins on a cache line, so that no SIMD access straddles two.
  constexpr size_t Line = 64 / sizeof(float);
  // Rounded up to whole lines of 16 floats: 100 frames take 112, which keeps the following buffer
  // on a line too.
  const size_t stride = (maximumBlock + Line - 1) / Line * Line;
  const int bufferCount = buses * channelsPerBus + 2 * channelsPerBus + 1;
  samples.resize(bufferCount * stride + Line);
  // If samples begins 4 floats past a line, next moves on by 12; if it begins on one, by 16. The
  // spare Line in the allocation makes room for this.
  float* next = samples.data() + Line - reinterpret_cast<uintptr_t>(samples.data()) / sizeof(float) % Line;
  const auto take = [&] { return std::exchange(next, next + stride); };
  for (int channel = 0; channel < channelsPerBus; channel++) {
    for (int bus = 0; bus < buses; bus++) inputs[bus * BusStride + channel] = take();
    bypassed[channel] = take();
    outputs[channel] = take();
    if (latency > 0) bypassDelays[channel].SetLength(latency);
  }
  silence = take();
  if (internalLatency > 0)
    for (int channel : passedChannels) passedDelays[channel].SetLength(internalLatency);
}

void ZAudioPlugin::Processing::CreateUpSamplers() {
  upSamplers.resize(channels + (buses - 1) * sideChannels);
  for (ZProcessingState& upSampler : upSamplers) upSampler.Setup(factor, hostSampleRate, highQuality, maximumBlock);
  innerSeams = std::make_unique<InnerSeams>();
  innerSeams->input.SetChannels(channels);
  innerSeams->effect.SetChannels(channels);
}

void ZAudioPlugin::Processing::ConnectEffect() {
  internalInputs = inputs;
  internalOutputs = outputs;
  if (!upSamplers.empty()) {
    for (int bus = 0; bus < buses; bus++)
      for (int channel = 0; channel < CountChannels(bus); channel++)
        internalInputs[bus * BusStride + channel] = UpSampler(bus, channel).Input();
    for (int channel = 0; channel < channels; channel++) internalOutputs[channel] = UpSampler(0, channel).Output();
  }
  // Packs the processed channels from slot 0 on: if channel 1 alone is processed, slot 0 points to
  // it.
  for (size_t i = 0; i < processedChannels.size(); i++) {
    const int channel = processedChannels[i];
    for (int bus = 0; bus < buses; bus++)
      effectBlock.inputs[bus * BusStride + i] = internalInputs[bus * BusStride + channel];
    effectBlock.outputs[i] = internalOutputs[channel];
  }
  // A one-channel effect gets left and right of its side-chains, in place of the single channel
  // set above.
  if (hearsBothSides)
    for (int slot = BusStride; slot < buses * BusStride; slot += BusStride)
      for (int side : {0, 1}) effectBlock.inputs[slot + side] = internalInputs[slot + side];
}
