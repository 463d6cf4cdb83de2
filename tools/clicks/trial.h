#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "tools/clicks/click_meter.h"
#include "tools/host/chance.h"
#include "tools/host/loaded_plugin.h"

/// A parameter that trials move: one of band 4, or one of the whole plug-in.
struct MovedParameter {
  const char* label;
  int index;                                                              // as hosts number it
  const char* name;                                                       // as states call it
  bool needsGain = false, needsDynamics = false, needsHarmonics = false;  // of the band, for the change to be heard
  bool swings = true;                                                     // besides jumping, it may follow a wave
};
std::span<const MovedParameter> GetMovedParameters();
/// As states call them. `withGain`: only those whose gain can be heard.
std::vector<std::string> GetBandTypes(bool withGain = false);

/// Random settings of the plug-in, a tone, and one parameter that moves while it sounds. The same seed gives the same
/// trial.
///
///     TrialRunner runner("build/Brenvik.vst3");
///     runner.Jump(GetMovedParameters()[0], 1).click;
class TrialRunner {
 public:
  /// What is heard of the movement, in dB. NaN where the trial can't tell.
  struct Result {
    double click;  // the loudest part above 2 kHz under a low tone, against the louder steady level
    double rise;   // the highest sample, against the louder of the input and the steady levels
  };

  /// A library or a bundle.
  explicit TrialRunner(const std::string& path);

  /// The host sets another value.
  Result Jump(const MovedParameter& parameter, unsigned seed);
  /// The host or a modulator moves the value along a wave of 0.1 to 500 Hz.
  Result Swing(const MovedParameter& parameter, unsigned seed);

  /// The moved band's type, one of GetBandTypes; empty for a random one.
  std::string type;
  /// The moved band has many harmonic copies, each nearly as strong as the one before.
  bool hasLoudCopies = false;

  // Of the last trial.

  std::string description;
  std::vector<float> sound;  // while the parameter moves

 private:
  using Level = ClickMeter::Level;

  void Begin(const MovedParameter& parameter, unsigned seed, const std::string& modulators = "");
  std::string MakeBand(const MovedParameter& parameter);
  void ChooseTone(double lowest, double highest);
  /// Calls `beforeBlock` with the time in seconds.
  template <class Function>
  Level Play(double seconds, int block, const Function& beforeBlock);
  /// The level that is reached when nothing moves any more.
  Level PlaySteadily();
  Result Compare(const Level& moving, const Level& steady) const;

  std::unique_ptr<ZLoadedPlugin> plugin;
  ClickMeter meter;
  Chance chance{0};
  double bandFrequency = 0, toneFrequency = 0, tonePhase = 0;
  bool isToneLow = false;
};
