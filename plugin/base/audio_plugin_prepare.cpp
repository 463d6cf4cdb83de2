#include "platform/memory.h"
#include "plugin/base/audio_plugin_processing.h"
#include "plugin/base/guarded.h"

void ZAudioPlugin::SetProcessingFormat(int inputs, int outputs) {
  hostInputs = inputs;
  hostOutputs = outputs;
  bool stale;
  {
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
  return channels < 0 ? channelsPerBus : std::clamp(channels, 1, channelsPerBus);
}

int ZAudioPlugin::GetTailSamples() const {
  const int tail = GetTailLength(), factor = upsamplingFactor;
  if (tail < 0) return -1;
  return tail / factor + (factor > 1 ? 16384 : 0);  // the filters of the up-sampling ring on
}

bool ZAudioPlugin::InitProcessing() {
  LoadOwnCode();
  const bool ready = PrepareProcessing();
  TellHostOfLatency();
  return ready;
}

void ZAudioPlugin::BeginSound() {
  ZSynchronizerGuard hold(channelCountLock);
  ResetEffect(false);
  seam.BeginSound();
}

bool ZAudioPlugin::PrepareProcessing() {
  if (offline) ResetInterpolation();  // the next file
  std::unique_ptr<Processing> next;   // the old one dies after the locks
  ZSynchronizerGuard holdProcessing(processingLock);
  Guarded([&] { next = Prepare(); });
  ZSynchronizerGuard holdChannels(channelCountLock);
  processing.swap(next);
  seam.Hide();
  if (!processing) return false;
  latency = processing->latency;
  if (seam.IsNewSound()) return true;
  processing->settlingFrames = processing->settlingTime;
  // Keep the contents of the latency compensation, so that a bypassed signal has no dropout.
  if (next && next->latency == processing->latency) processing->bypassDelays.swap(next->bypassDelays);
  return true;
}

void ZAudioPlugin::TellHostOfLatency() {
  const int samples = latency;
  if (reportedLatency.exchange(samples) != samples && host) host->ReportLatency(samples);
}

std::unique_ptr<ZAudioPlugin::Processing> ZAudioPlugin::Prepare() {
  auto result = std::make_unique<Processing>();
  Processing& p = *result;
  p.maximumBlock = maximumBlock;
  p.factor = upsamplingFactor;
  p.buses = GetInputBuses();
  p.hostInputs = hostInputs;
  p.hostChannels = GetHostChannels();
  p.ChooseChannels(channelMode, surroundChannels);
  sampleRate = p.factor * hostSampleRate;

  PrepareEffect(sampleRate, static_cast<int>(p.processedChannels.size()), p.maximumBlock * p.factor);
  const int internalLatency = std::max(GetProcessingLatency(), 0);
  const bool highQuality = highQualityUpsampling;
  p.latency = internalLatency / p.factor + ZProcessingState::Latency(p.factor, hostSampleRate, highQuality);
  p.settlingTime = internalLatency / p.factor + ZProcessingState::SettlingTime(p.factor, hostSampleRate, highQuality);

  p.CreateBuffers(channelsPerBus, internalLatency);
  if (p.factor > 1) p.CreateUpSamplers(hostSampleRate, highQuality);
  p.ConnectEffect();

  p.compensatesGain = gainCompensation;
  if (p.compensatesGain) p.loudness.Setup(hostSampleRate, p.channels, p.latency);
  if (!hasInput) p.loudness.AssumeInputPower(0.05);
  return result;
}

void ZAudioPlugin::Processing::ChooseChannels(ZChannelMode mode, std::span<const ZRelaxed<bool>> surroundChannels) {
  using enum ZChannelMode;
  channels = std::min(hostChannels, mode == Surround ? BusStride : 2);
  const bool isStereo = channels == 2 && mode != Surround;
  midSide = isStereo && (mode == Mono || mode == Stereo || mode == MonoStereo);
  invertRight = isStereo && mode == LeftRightNegative;
  for (int channel = 0; channel < channels; channel++) {
    bool processed = true;
    if (mode == Surround) processed = surroundChannels[channel];
    if (isStereo && (mode == Left || mode == Mono)) processed = channel == 0;
    if (isStereo && (mode == Right || mode == Stereo)) processed = channel == 1;
    (processed ? processedChannels : passedChannels).push_back(channel);
  }
}

void ZAudioPlugin::Processing::CreateBuffers(int channelsPerBus, int internalLatency) {
  // Each begins on a cache line, so that no SIMD access straddles two.
  constexpr size_t Line = 64 / sizeof(float);
  const size_t stride = (maximumBlock + Line - 1) / Line * Line;
  const int bufferCount = buses * channelsPerBus + 2 * channelsPerBus + 1;
  samples.resize(bufferCount * stride + Line);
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
  internalInputs = inputs;
  internalOutputs = outputs;
}

void ZAudioPlugin::Processing::CreateUpSamplers(double hostSampleRate, bool highQuality) {
  upSamplers.resize(buses * channels);
  for (ZProcessingState& upSampler : upSamplers) upSampler.Setup(factor, hostSampleRate, highQuality, maximumBlock);
  for (int channel = 0; channel < channels; channel++) {
    for (int bus = 0; bus < buses; bus++) internalInputs[bus * BusStride + channel] = UpSampler(bus, channel).Input();
    internalOutputs[channel] = UpSampler(0, channel).Output();
  }
}

void ZAudioPlugin::Processing::ConnectEffect() {
  for (size_t i = 0; i < processedChannels.size(); i++) {
    const int channel = processedChannels[i];
    for (int bus = 0; bus < buses; bus++)
      effectBlock.inputs[bus * BusStride + i] = internalInputs[bus * BusStride + channel];
    effectBlock.outputs[i] = internalOutputs[channel];
  }
}
