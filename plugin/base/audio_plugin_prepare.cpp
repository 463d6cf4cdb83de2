#include "platform/library.h"
#include "plugin/base/audio_plugin_processing.h"
#include "plugin/base/guarded.h"

namespace {

/// Channels that a mode covers.
int CoveredChannels(ZChannelMode mode) {
  return mode == ZChannelMode::Surround ? ZAudioPlugin::BusStride : 2;
}

}  // namespace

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
  if (std::isfinite(rate) && rate > 0) hostSampleRate = rate;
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
  sampleRate = p.factor * hostSampleRate;

  // The channel mode: which channels are processed, and which bypass the effect.
  const ZChannelMode mode = channelMode;
  p.channels = std::min(p.hostChannels, CoveredChannels(mode));
  const bool isStereo = p.channels == 2 && mode != ZChannelMode::Surround;
  p.midSide =
      isStereo && (mode == ZChannelMode::Mono || mode == ZChannelMode::Stereo || mode == ZChannelMode::MonoStereo);
  p.invertRight = isStereo && mode == ZChannelMode::LeftRightNegative;
  for (int channel = 0; channel < p.channels; channel++) {
    bool processed = true;
    if (mode == ZChannelMode::Surround) processed = surroundChannels[channel];
    if (isStereo && (mode == ZChannelMode::Left || mode == ZChannelMode::Mono)) processed = channel == 0;
    if (isStereo && (mode == ZChannelMode::Right || mode == ZChannelMode::Stereo)) processed = channel == 1;
    (processed ? p.processedChannels : p.passedChannels).push_back(channel);
  }

  PrepareEffect(sampleRate, static_cast<int>(p.processedChannels.size()), p.maximumBlock * p.factor);
  const int internalLatency = std::max(GetProcessingLatency(), 0);
  const bool highQuality = highQualityUpsampling;
  p.latency = internalLatency / p.factor + ZProcessingState::Latency(p.factor, hostSampleRate, highQuality);
  p.settlingTime = internalLatency / p.factor + ZProcessingState::SettlingTime(p.factor, hostSampleRate, highQuality);

  // Buffers. Each begins on a cache line, so that no SIMD access straddles two.
  constexpr size_t Line = 64 / sizeof(float);
  const size_t stride = (p.maximumBlock + Line - 1) / Line * Line;
  const int bufferCount = p.buses * channelsPerBus + 2 * channelsPerBus + 1;
  p.samples.resize(bufferCount * stride + Line);
  float* next = p.samples.data() + Line - reinterpret_cast<uintptr_t>(p.samples.data()) / sizeof(float) % Line;
  const auto take = [&](float*& buffer) {
    buffer = next;
    next += stride;
  };
  for (int channel = 0; channel < channelsPerBus; channel++) {
    for (int bus = 0; bus < p.buses; bus++) take(p.inputs[bus * BusStride + channel]);
    take(p.bypassed[channel]);
    take(p.outputs[channel]);
    if (p.latency > 0) p.bypassDelays[channel].SetLength(p.latency);
  }
  p.silence = next;
  if (internalLatency > 0)
    for (int channel : p.passedChannels) p.passedDelays[channel].SetLength(internalLatency);

  p.internalInputs = p.inputs;
  p.internalOutputs = p.outputs;
  if (p.factor > 1) {
    p.upSamplers.resize(p.buses * p.channels);
    for (ZProcessingState& upSampler : p.upSamplers)
      upSampler.Setup(p.factor, hostSampleRate, highQuality, p.maximumBlock);
    for (int channel = 0; channel < p.channels; channel++) {
      for (int bus = 0; bus < p.buses; bus++)
        p.internalInputs[bus * BusStride + channel] = p.UpSampler(bus, channel).Input();
      p.internalOutputs[channel] = p.UpSampler(0, channel).Output();
    }
  }
  for (size_t i = 0; i < p.processedChannels.size(); i++) {
    const int channel = p.processedChannels[i];
    for (int bus = 0; bus < p.buses; bus++)
      p.effectBlock.inputs[bus * BusStride + i] = p.internalInputs[bus * BusStride + channel];
    p.effectBlock.outputs[i] = p.internalOutputs[channel];
  }

  p.compensatesGain = gainCompensation;
  if (p.compensatesGain) p.loudness.Setup(hostSampleRate, p.channels, p.latency);
  if (!hasInput) p.loudness.AssumeInputPower(0.05);
  return result;
}
