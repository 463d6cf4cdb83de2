/*
 * Holds one complete plug-in and a looped sound for the benchmarks to play. The constructor makes
 * it ready for processing; after that, bands and modulators can be switched on, and each Play
 * sends the next block through.
 */
#pragma once

#include <memory>

#include "bench/plugin/sounds.h"
#include "plugin/adapter/effect_adapter.h"
#include "product/product.h"

/// The whole plug-in at 48 kHz, stereo with its side-chain, and a sound to play.
class Session {
 public:
  static constexpr double Rate = 48000;

  // The sound is one block longer than the loop, so a block that starts at its last position still
  // finds enough samples.
  explicit Session(int frames, std::vector<float> (*makeSound)(int count) = MakeNoise)
      : object(CreatePluginObject()),
        plugin(dynamic_cast<ZAudioEffectPluginToAudioPluginAdapter&>(*object)),
        frames(frames),
        samples(makeSound(Length + frames)),
        left(frames),
        right(frames) {
    plugin.SetHostSampleRate(Rate);
    plugin.SetMaxBlockSize(frames);
    plugin.InitProcessing();
  }

  // Band 3 and "Gain" give "Equalizer band 3 - Gain 3".
  int Find(const char* setting, int band) const {
    const ZString number = ZString::FromInteger(band);
    return plugin.FindParameterByIdentifier("Equalizer band " + number + " - " + setting + " " + number);
  }

  // Sets up all seven bands alike, but enables only the first `count`; those above it are switched
  // off.
  void SwitchDynamicBandsOn(int count = 7) {
    for (int band = 1; band <= 7; band++) {
      plugin.SetParameter(Find("Enable", band), band <= count);
      plugin.SetParameter(Find("Type", band), 0);
      plugin.SetParameter(Find("Gain", band), 0.6);
      plugin.SetParameter(Find("Dynamics", band), 0.3);
    }
  }

  /// It moves four parameters: the gain, frequency and width of one band, and the gain of another.
  void SwitchModulatorOn(int index, ZLFOMode mode = ZLFOMode::Normal) {
    // The index may be 0 to 3, since index + 4 has to be a band. Index 0 also moves the gain of
    // band 4, which index 3 moves as its own.
    SwitchModulatorOn(
        index, mode,
        {Find("Gain", index + 1), Find("Frequency", index + 1), Find("Q", index + 1), Find("Gain", index + 4)});
  }

  void SwitchModulatorOn(int index, ZLFOMode mode, const std::array<int, 4>& targets) {
    ZLFO& modulator = plugin.Modulators[index];
    modulator.Mode = mode;
    modulator.Frequency.value = 0.5 + index * 0.1;
    modulator.ChooseParameter(0, targets[0]);
    for (int i = 1; i < 4; i++) modulator.AddParameter(i - 1, targets[i]);
    for (const auto& entry : modulator.GetParameters()) entry->ParameterEnabled = true;
    modulator.SwitchOn();
  }

  void Play() {
    const float* const sound = samples.data() + position;
    const float* inputs[ZAudioPlugin::SlotCount] = {sound, sound};
    inputs[8] = inputs[9] = sound;
    float* const outputs[ZAudioPlugin::BusStride] = {left.data(), right.data()};
    plugin.ProcessHostBlock(inputs, outputs, frames);
    // With 512 frames, block 188 starts at 95744 and the next one at 255, not at 0.
    position = (position + frames) % Length;
  }

 private:
  static constexpr int Length = 96001;  // a prime: blocks start at ever new places

  std::unique_ptr<ZAudioPlugin> object;

 public:
  // Refers to the plug-in that `object` owns. It has to stay declared after it, because members
  // are initialized in the order of declaration.
  ZAudioEffectPluginToAudioPluginAdapter& plugin;

 private:
  int frames, position = 0;
  std::vector<float> samples, left, right;
};
