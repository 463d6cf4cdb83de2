#pragma once

#include <map>
#include <mutex>
#include <set>
#include <span>

#include "tests/built/built_plugin.h"
#include "tests/built/state_item.h"
#include "tests/support/driver/editor_driver.h"

/// The first place where two states differ; nothing where they are the same.
std::string Compare(const ZXMLItem& a, const ZXMLItem& b);

/// The user has two presets, and else nothing that is remembered from one instance to the next. With surround, new
/// instances have eight channels in VST 2.4, and offer them in VST 3.
void StartAnew(bool withSurround);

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
  /// With an open editor. Until it closes, sound plays all the time, and the host works between two blocks.
  Stage(const std::string& format, VirtualDisplay& x);

  // What hosts do.

  void Set(int index, double value);
  /// As hosts do after a state: all values once more.
  void RepeatValues();
  void Load(const std::vector<uint8_t>& state);
  std::vector<uint8_t> Save() { return plugin->SaveState(); }
  void Prepare();
  void SetBypass(bool on);
  /// For each bus: 1, 2, 6 or 8. The plug-in refuses more than 2 without surround.
  void SetChannels(int count);

  /// Plays noise, or silence, and answers what was heard, one channel after the other. The noise is the same after each
  /// call of Rewind.
  std::vector<float> Play(int frames, double level = 1);
  void Rewind();
  /// Plays until a change is over, and takes note of the level that is left.
  void Settle();

  /// Takes note of what the plug-in has told its host.
  void Listen();
  /// A value that the host does not know, as text. Nothing when it knows all that nobody drives.
  std::string FindUnknown();
  /// Presets and slots that a host or a MIDI message has asked for come a moment later, on another thread.
  void AwaitPreset();
  void CloseEditor();

  /// What files call a parameter, and what holds it meanwhile: modulators, controllers, multiparameters.
  static const std::vector<std::string>& Names();
  std::set<int> FindDriven(std::span<const char* const> holders);
  std::set<int> FindDriven();

  const std::string format;
  double rate = 48000;
  int block = 512;
  int channels = 0;  // of a bus
  std::unique_ptr<EditorDriver> editor;
  std::shared_ptr<ZLoadedPlugin> plugin;
  std::vector<double> known;    // by parameter
  std::map<int, double> set;    // by the host, and by nobody since
  int needlessEdits = 0;        // that told the host what it knew
  std::vector<uint8_t> pocket;  // a state that the host has kept
  double loudest = 0;           // sample since this was last set to 0
  double steady = Input;        // the highest level that lasted
  bool isFinite = true;

 private:
  void Begin();
  void KnowAll();

  std::set<int> moving;  // the host has read these while something drove them
  std::mt19937 noise{1};
  std::mutex toldLock;
  std::vector<std::pair<int, double>> told;
};
