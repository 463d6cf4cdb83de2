#pragma once

#include <mutex>
#include <set>

#include "core/xml/xml_item.h"
#include "tests/built/built_plugin.h"

/// The settings that a state holds. Throws for one that can't be read.
ZXMLItem ReadState(const std::vector<uint8_t>& state);

/// The built plug-in in a host that remembers which value each parameter has: the one that it set last, or was told
/// last, or found after it had loaded a state.
///
///     Stage stage("Brenvik.vst3");
///     stage.Set(2, 0.75);
///     stage.Play(4800);
///     stage.loudest;
class Stage {
 public:
  static constexpr int Parameters = 958;  // those that follow are MIDI controllers
  static constexpr double Input = 0.25;   // the highest sample of the noise that plays

  /// A library or a bundle beside this program.
  explicit Stage(const std::string& format);

  // What hosts do.

  void Set(int index, double value);
  /// As hosts do after a state: all values once more.
  void RepeatValues();
  void Load(const std::vector<uint8_t>& state);
  std::vector<uint8_t> Save() { return plugin->SaveState(); }
  void Prepare();
  void SetBypass(bool on);

  /// Plays noise, or silence, and answers what was heard on the left, then on the right. The noise is the same after
  /// each call of Rewind.
  std::vector<float> Play(int frames, double level = 1);
  void Rewind();

  /// What files call a parameter, and what holds it meanwhile: modulators, controllers, multiparameters.
  static const std::vector<std::string>& Names();
  std::set<int> FindDriven();

  const std::string format;
  double rate = 48000;
  int block = 512;
  std::unique_ptr<ZLoadedPlugin> plugin;
  std::vector<double> known;    // by parameter
  std::vector<uint8_t> pocket;  // a state that the host has kept
  double loudest = 0;           // sample since this was last set to 0
  bool isFinite = true;

 private:
  void KnowAll();

  std::mt19937 noise{1};
  std::mutex toldLock;
  std::vector<std::pair<int, double>> told;
};
