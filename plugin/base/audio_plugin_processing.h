#pragma once

#include <array>
#include <span>
#include <vector>

#include "dsp/filters/delay_line.h"
#include "dsp/filters/up_sampler.h"
#include "dsp/levels/gain_compensation.h"
#include "plugin/base/audio_plugin.h"

/// The buffers, delay lines and oversamplers of one configuration. InitProcessing builds it; blocks only use it.
///
/// Of the channels that the mode covers, some go through the effect; the others bypass it, delayed by its latency. In
/// mid/side modes both lists name mid and side in place of left and right.
struct ZAudioPlugin::Processing {
  double hostSampleRate = 0;
  int maximumBlock = 0;  // host frames
  int factor = 1;        // internal frames for each of the host's
  bool highQuality = false;
  int buses = 1;
  int hostInputs = 0;  // channels that the host fills in each bus; -1: all
  int hostChannels = 0;
  int internalLatency = 0;      // of the effect, in internal frames
  int latency = 0;              // host frames
  int channels = 0;             // covered by the mode; those behind them are passed on as they came
  bool hearsBothSides = false;  // of the side-chains, though the effect processes one channel alone
  int sideChannels = 0;         // covered of each side-chain

  std::vector<int> processedChannels;
  std::vector<int> passedChannels;
  bool midSide = false;
  bool invertRight = false;

  std::vector<float> samples;                // of all buffers below
  std::array<float*, SlotCount> inputs{};    // copies of the host's
  std::array<float*, BusStride> bypassed{};  // the main inputs, delayed by the latency
  std::array<float*, BusStride> outputs{};
  std::array<float*, SlotCount> internalInputs{};  // the same buffers without up-sampling
  std::array<float*, BusStride> internalOutputs{};
  const float* silence = nullptr;  // in place of channels that the host does not give

  /// The internal buffers as the effect sees them: the processed channels side by side, all other slots null. With one
  /// processed channel a side-chain has its left and right side, whatever the mode.
  struct EffectSlots {
    std::array<const float*, SlotCount> inputs{};
    std::array<float*, BusStride> outputs{};
  };
  EffectSlots effectBlock, subBlock;
  /// `effectBlock` from a later frame on. Valid until the next call.
  const EffectSlots& GetSubBlock(int firstFrame);

  std::array<ZAudioFilters::Delay, BusStride>
      bypassDelays;  // fed with every block, so that a bypass begins with fresh sound
  std::array<ZAudioFilters::Delay, BusStride> passedDelays;  // of the passed channels, at the internal rate

  int CountChannels(int bus) const { return bus == 0 ? channels : sideChannels; }
  std::vector<ZProcessingState> upSamplers;  // of the main bus, then of the side-chains; none at factor 1
  ZProcessingState& UpSampler(int bus, int channel) {
    return upSamplers[(bus > 0 ? channels + (bus - 1) * sideChannels : 0) + channel];
  }
  /// With up-sampling, a step is hidden where it arises: the filters bring it to the output only later.
  struct InnerSeams {
    ZOutputSeam input;   // at the host's rate
    ZOutputSeam effect;  // its output, at the internal rate
  };
  std::unique_ptr<InnerSeams> innerSeams;  // null at factor 1
  bool effectGoesOn = false;               // from its sound before, without a step

  // While the filters of the up-sampling fill up, the effect's sound is not heard: a bypass lasts that much longer, and
  // another format begins with silence.
  int settlingTime = 0;    // host frames
  int settlingFrames = 0;  // that are left of it
  bool wasSilent = false;
  // A bypass fades over from the effect's sound to the bypassed one, and back.
  float effectShare = -1;  // 0 to 1, where the fade has come to; negative until the first block
  bool isRunning = true;   // the effect: it rests as soon as nothing of it is heard

  bool compensatesGain = false;
  ZAutomaticGainCompensation loudness;

  // The steps of its making, in this order. The fields before `internalLatency` are there from the start, the latencies
  // and `settlingTime` before the buffers.

  /// Those that the mode covers, and which of them the effect processes.
  void ChooseChannels(ZChannelMode mode, std::span<const ZRelaxed<bool>> surroundChannels);
  /// Whether the effect has as many channels as before, but with other sounds: middle and side for left and right.
  bool HasOtherSounds(const Processing& old) const;
  /// With the delay lines that bring what passes the effect by level with it.
  void CreateBuffers(int channelsPerBus);
  void CreateUpSamplers();
  /// Finds the internal buffers, and fills `effectBlock`.
  void ConnectEffect();
  /// Takes over whatever of the sound still fits: settings are replaced while it plays. False when the output may step.
  bool GoOnFrom(Processing& old);

  /// Copies a piece of the host's block: the covered channels of each bus to `inputs` if they are needed, and the main
  /// input to `bypassed` as far as it is heard or has a delay line to feed.
  void ReadInputs(const float* const* source, int offset, int frames, int channelsPerBus, bool isNeeded,
                  bool hearsBypassed);
  /// Mixes the effect's channels in `results` with the bypassed ones, while `effectShare` moves.
  void MixWithBypassed(std::array<const float*, BusStride>& results, int frames, bool towardsBypassed);
};
