/*
 * Drives a whole plug-in block by block, so that a test can send it audio and MIDI notes and see
 * where a modulator has put a parameter. Run fills the input from the functions main and sideChain
 * at the running time, processes the block in place and moves the time on. Output then reads the
 * parameter as the last block left it. Sine and Constant make functions to assign to main or
 * sideChain.
 */
#pragma once

#include <numbers>

#include "tests/plugin/adapter/test_adapter.h"

/// A plug-in at 48 kHz whose first modulator moves "First" over its whole range.
class ModulatedAdapter final : public ZAudioEffectPluginToAudioPluginAdapter {
 public:
  static constexpr int Rate = 48000;

  ModulatedAdapter() {
    EXPECT_TRUE(Initialize("Test", "Tarnwell", ServeEffectInterface<TestEffect>));
    SetHostSampleRate(Rate);
    // One Run can cover up to a second, 48000 frames.
    SetMaxBlockSize(Rate);
    Prepare();
    Move(0, "First");
    time.valid = false;
    time.playing = true;
  }
  ~ModulatedAdapter() override { Finish(); }

  ZLFO& modulator = Modulators[0];
  /// What comes in at a time in seconds.
  std::function<double(double)> main = [](double) { return 0.0; }, sideChain = main;
  double seconds = 0;

  void Prepare() { EXPECT_TRUE(InitProcessing()); }
  void Move(int index, const char* parameter) {
    Aim(Modulators[index], FindParameterByIdentifier(parameter));
    Modulators[index].SwitchOn();
  }
  void Run(int frames) {
    TestBlock block(frames);
    // Slots 0 and 1 take main, 8 and 9 sideChain. The time goes on from the block before, so a
    // sine has no jump between two calls.
    for (int slot : {0, 1, 8, 9})
      for (int i = 0; i < frames; i++)
        block[slot][static_cast<size_t>(i)] =
            static_cast<float>((slot < 8 ? main : sideChain)(seconds + static_cast<double>(i) / Rate));
    seconds += static_cast<double>(frames) / Rate;
    ProcessHostBlock(block, block, frames);
  }
  /// Where the modulator has put "First", or another parameter: -1 to 1.
  double Output(const char* parameter = "First") { return 2 * GetParameter(FindParameterByIdentifier(parameter)) - 1; }
  double OutputAfter(int frames) {
    Run(frames);
    return Output();
  }
  void Note(int note, bool on) {
    ProcessMIDIEvent(0, {static_cast<uint8_t>(on ? 0x90 : 0x80), static_cast<uint8_t>(note), 100});
  }
};

inline std::function<double(double)> Sine(double frequency, double amplitude) {
  return [=](double time) { return amplitude * std::sin(2 * std::numbers::pi * frequency * time); };
}
inline std::function<double(double)> Constant(double level) {
  return [=](double) { return level; };
}
