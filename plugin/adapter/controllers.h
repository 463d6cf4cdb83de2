#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <optional>

#include "core/values/enum_catalogue.h"
#include "plugin/midi/midi_processor.h"
#include "plugin/modulators/driven_parameter.h"
#include "plugin/parameters/parameter_record.h"

class ZAudioPlugin;
class ZEventTarget;
struct ZStoreRecord;

enum class ZNoteControllerMode { Linear, Logarithmic, OnOff, OnOffAllOctaves, Switch, SwitchAllOctaves };
const ZEnumNames& NamesOf(ZNoteControllerMode);

// MIDI channels are 1 to 16 here, 0 stands for all. Numbers and switches of the records change on any thread, their
// texts under the plug-in's channelCountLock.

/// What controllers and note controllers have in common.
struct ZControllerBase {
  ZControllerBase();

  ZParameterRecord Enabled;
  ZRelaxed<int> ParameterID{0};
  ZString ParameterName;
  ZParameterRecord Value;     // where the movement starts, or its middle; of a switch, off
  ZParameterRecord MaxValue;  // where it ends in an interval; of a switch, on
  ZRelaxed<int> Channel{0};

 protected:
  void TakeSettings(const ZControllerBase& source);
};

/// Maps a MIDI controller to one parameter. Its source is a CC number or one of the names below.
struct ZController : ZControllerBase {
  enum Source { Aftertouch = 128, PitchBend = 129, VelocityOnOff = 130, VelocityOn = 131 };

  ZController();

  ZParameterRecord Range;
  ZRelaxed<ZRangeMode> RangeMode{ZRangeMode::Interval};
  ZParameterRecord Invert;
  ZRelaxed<int> Controller{1};

  /// Takes over everything but the records' identity, to which hosts are bound. Under the lock.
  void TakeSettings(const ZController& source);
  /// For one that no other thread knows.
  void Store(const ZStoreRecord& record, const ZAudioPlugin& plugin);
};

/// Maps MIDI notes to one parameter: by their pitch, or as a switch.
struct ZNoteController : ZControllerBase {
  ZRelaxed<ZNoteControllerMode> Mode{ZNoteControllerMode::Logarithmic};
  ZRelaxed<int> Note{48};  // of the switches

  // As those of ZController.

  void TakeSettings(const ZNoteController& source);
  void Store(const ZStoreRecord& record, const ZAudioPlugin& plugin);
};

/// The plug-in's MIDI mapping: its controllers and note controllers. Attached to the plug-in as a MIDI processor.
class ZMIDIControllers final : public ZMIDIProcessorBase {
 public:
  static constexpr int Count = 32;
  /// The groups under which hosts list the parameters of controllers and note controllers.
  static constexpr const char *ControllerGroup = "MIDI controllers", *NoteControllerGroup = "MIDI note controllers";

  explicit ZMIDIControllers(ZAudioPlugin& plugin) : plugin(plugin) {}

  std::array<ZController, Count> Controllers;
  std::array<ZNoteController, Count> NoteControllers;
  ZRelaxed<bool> ControllersEnabled{false};
  ZRelaxed<bool> NoteControllersEnabled{false};

  // One control that steps through the presets: a move below a third goes back, one above two thirds goes on.

  ZRelaxed<bool> PresetSwitchEnabled{false};
  ZRelaxed<int> PresetSwitchController{0};
  ZRelaxed<int> PresetSwitchChannel{0};
  /// -1 or 1. On the audio thread.
  std::function<void(int step)> onPresetStep;

  /// For MIDI learn: the last controller or note received, which windows poll on their timer. Each is returned once.
  struct Received {
    int channel;
    int number;  // the source, or the note
  };
  std::optional<Received> TakeReceivedController() { return Take(receivedController); }
  std::optional<Received> TakeReceivedNote() { return Take(receivedNote); }

  /// Clears the held notes; called whenever processing is reinitialized.
  void Reset() { heldNotes = 0; }

  /// A copy of ParameterName; while that is empty, the identifier text of ParameterID.
  ZString GetTargetName(const ZControllerBase& controller) const;
  /// Chooses the parameter that the controller moves, and leaves its other settings alone.
  void SetTarget(ZControllerBase& controller, int identifier);

  /// Enables the controller that moves the parameter of that identifier text, or else a free one, set up for it.
  /// Returns its index. Throws "Sorry, all controllers are already in use.".
  int AssignController(const ZString& parameterName);
  /// Points controllers that are off at the multiparameters: the first one, and one for each that has a name.
  void AssignDefaultControllers(std::span<const bool> hasName);

  /// Runs a step that copies the tables. Blocks wait for it.
  using Exchange = std::function<void(const std::function<void()>& step)>;
  /// The tables, without the switches. `all`: saves also those that are as new, which loading otherwise only switches
  /// off. Not on the audio thread.
  void StoreControllers(
      const ZStoreRecord& record, bool all = false, const Exchange& exchange = [](const auto& step) { step(); });

  /// Adds the parameters that hosts see, once. `onChange` is called on the event thread, for `target`, when editors
  /// should show them anew.
  void CreateControllerParameters(ZEventTarget& target, const std::function<void()>& onChange);

  // Audio thread.

  void ProcessNote(const ZNoteRecord& note) override;
  void ProcessAftertouch(int frame, double time, int channel, int note, double value) override;
  void ProcessPitchBend(int frame, double time, int channel, double value) override;
  void FinishMIDIController(int frame, double time, int channel, int controller, double value) override;

  /// After the plug-in's parameters were numbered anew: finds each controller's parameter by its name.
  void ResolveTargets();

 private:
  /// Points a controller at a parameter, over its whole range.
  void Aim(ZController& controller, const ZString& parameterName);
  void ApplySource(int frame, int channel, int source, double x);
  void SwitchPreset(int channel, int source, double value);
  void ApplyPitch(int frame, const ZNoteController& controller) const;
  void ApplySwitchNote(const ZNoteController& controller, const ZNoteRecord& note) const;
  std::optional<Received> Take(std::atomic<int>& place);

  ZAudioPlugin& plugin;
  int heldNotes = 0;  // audio thread, as the next three
  int lastNote = 60;
  double lastPitchBend = 0;
  std::pair<int, double> lastPresetSwitch{-1, 0};  // controller and value
  std::atomic<int> receivedController{-1};         // channel * 256 + number
  std::atomic<int> receivedNote{-1};
};
