/*
 * Turns incoming MIDI into parameter changes and sets up which source moves which parameter.
 * Control changes, aftertouch, pitch bend and velocity all run through ApplySource, which serves
 * each enabled controller that fits; notes and bends also drive the note controllers, by pitch or
 * as switches. What was received last is left in two atomic numbers for windows to collect. The
 * setup methods keep a target's name and number together and touch the name under
 * channelCountLock, because the number can change when the parameters are rebuilt, while the name
 * finds it again.
 */
#include "plugin/adapter/controllers.h"

#include "core/base/exception.h"
#include "core/values/unit_text.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/modulators/driven_parameter.h"

namespace {

ZParameterRecord MakeSwitch(const char* name) {
  ZParameterRecord record;
  record.kind = ZParameterKind::Boolean;
  record.name = name;
  return record;
}

ZParameterRecord MakeFraction(const char* name, double initial) {
  return MakeNumberParameter(name, "", "", 0, 1, initial, "", &PercentsUnit);
}

// Both numbers count from 1, so callers add 1 to the raw channel first. A raw 0 would otherwise
// miss a controller set to channel 1.
bool Hears(int wanted, int channel) {
  return wanted == 0 || wanted == channel;
}

bool IsPitch(ZNoteControllerMode mode) {
  return mode == ZNoteControllerMode::Linear || mode == ZNoteControllerMode::Logarithmic;
}

}  // namespace

ZControllerBase::ZControllerBase()
    : Enabled(MakeSwitch("Enabled")), Value(MakeFraction("Value", 0)), MaxValue(MakeFraction("MaxValue", 1)) {}

ZController::ZController() : Range(MakeFraction("Range", 1)), Invert(MakeSwitch("Invert")) {}

// What comes in

void ZMIDIControllers::ApplySource(int frame, int channel, int source, double x) {
  // Here x runs from -1 to 1, with 0 as the middle of the source. Several controllers may share a
  // source, and each then moves its own parameter.
  if (!ControllersEnabled) return;
  for (const ZController& controller : Controllers)
    if (controller.Enabled.IsOn() && Hears(controller.Channel, channel) && controller.Controller == source)
      plugin.ControlParameterAt(frame, controller.ParameterID,
                                ApplyRangeMode(x, controller.Value.value, controller.MaxValue.value,
                                               controller.Range.value, controller.RangeMode, controller.Invert.IsOn()));
}

void ZMIDIControllers::SwitchPreset(int channel, int source, double value) {
  constexpr double Low = 1.0 / 3, High = 2.0 / 3;
  if (!PresetSwitchEnabled || !Hears(PresetSwitchChannel, channel) || PresetSwitchController != source) return;
  // Remembers the value for the next call, even while no step handler is set. Events of other
  // sources or channels have returned above and don't disturb it.
  const auto [lastSource, lastValue] = std::exchange(lastPresetSwitch, {source, value});
  // The first value may be that of a pedal that nobody has pressed: hosts send it when a song opens.
  const double last = lastSource == source ? lastValue : 0;
  if (!onPresetStep) return;
  // A step needs a crossing, so moves within a zone do nothing: 0.5 to 0.2 goes back, 0.2 to 0.1
  // does nothing, 0.5 to 0.9 goes on.
  if (last >= Low && value < Low)
    onPresetStep(-1);
  else if (last < High && value >= High)
    onPresetStep(1);
}

void ZMIDIControllers::FinishMIDIController(int frame, double time, int channel, int controller, double value) {
  channel++;
  // ApplySource wants -1 to 1, while the value comes as 0 to 1: 0.75 becomes 0.5. SwitchPreset
  // takes it unscaled, as its thresholds are thirds of 0 to 1.
  ApplySource(frame, channel, controller, 2 * value - 1);
  SwitchPreset(channel, controller, value);
  // Hosts lift the pedal and end all notes whenever the song starts, stops or jumps.
  const bool isOfTransport = controller == 64 ? value < 0.5 : controller >= 120 && controller < ZController::Aftertouch;
  // Messages of the transport have been applied above like others, and are just kept from MIDI
  // learn. Channel 2 with controller 74 is packed as 2 * 256 + 74 = 586.
  if (!isOfTransport) receivedController = channel * 256 + controller;
}

// The note is dropped, so pressure on any key moves the same controllers.
void ZMIDIControllers::ProcessAftertouch(int frame, double time, int channel, int note, double value) {
  FinishMIDIController(frame, time, channel, ZController::Aftertouch, value);
}

void ZMIDIControllers::ProcessPitchBend(int frame, double time, int channel, double value) {
  lastPitchBend = value;
  // Brings -1 to 1 into the range of 0 to 1 that controllers have; ApplySource gets the original
  // value back. A bend at rest is 0.5, between the thresholds of the preset switch.
  FinishMIDIController(frame, time, channel, ZController::PitchBend, (value + 1) / 2);
  // Without a held note the bend is just remembered, and the next note starts with it.
  if (!NoteControllersEnabled || heldNotes == 0) return;
  for (const ZNoteController& controller : NoteControllers)
    if (controller.Enabled.IsOn() && Hears(controller.Channel, channel + 1) && IsPitch(controller.Mode))
      ApplyPitch(frame, controller);
}

void ZMIDIControllers::ProcessNote(const ZNoteRecord& note) {
  const int channel = note.channel + 1;
  const double x = 2 * note.velocity - 1;
  // VelocityOnOff follows both the start and the end of a note, VelocityOn its start alone.
  ApplySource(note.frame, channel, ZController::VelocityOnOff, x);
  if (note.on) ApplySource(note.frame, channel, ZController::VelocityOn, x);
  // Read once, so that both comparisons below see the same source even if another thread changes
  // it.
  const int source = PresetSwitchController;
  if (PresetSwitchEnabled && Hears(PresetSwitchChannel, channel) && onPresetStep &&
      (source == ZController::VelocityOnOff || (source == ZController::VelocityOn && note.on)))
    onPresetStep(1);
  if (note.on) receivedController = channel * 256 + ZController::VelocityOn;

  // The count is held at 0 or above, since the end of a note may arrive whose start was not
  // counted, because the note controllers were off or Reset came between.
  if (NoteControllersEnabled) {
    // A note under the pedal ends twice: when its key goes up, and when the pedal does.
    if (note.on || !note.sustain) heldNotes = std::max(heldNotes + (note.on ? 1 : -1), 0);
    for (const ZNoteController& controller : NoteControllers) {
      if (!controller.Enabled.IsOn() || !Hears(controller.Channel, channel)) continue;
      if (note.on && IsPitch(controller.Mode)) {
        // Set before ApplyPitch, which reads it, as do later pitch bends.
        lastNote = note.note;
        ApplyPitch(note.frame, controller);
      }
      ApplySwitchNote(controller, note);
    }
  }
  receivedNote = channel * 256 + note.note;
}

void ZMIDIControllers::ApplyPitch(int frame, const ZNoteController& controller) const {
  constexpr double LowestHertz = 20, HighestHertz = 20000;
  // Bend counts in semitones and makes the division one of doubles. Note 69 without bend gives 440
  // Hz, which lies at (440 - 20) / 19980 = 0.021 in linear mode and at log10(22) / 3 = 0.447 in
  // logarithmic mode, where the 3 stands for the decades from 20 to 20000 Hz.
  const double hertz = 440 * std::exp2((lastNote + lastPitchBend - 69) / 12);
  const double place = controller.Mode == ZNoteControllerMode::Linear
                           ? (hertz - LowestHertz) / (HighestHertz - LowestHertz)
                           : std::log10(hertz / LowestHertz) / 3;
  const double value = controller.Value.value, maxValue = controller.MaxValue.value;
  plugin.ControlParameterAt(frame, controller.ParameterID, value + (maxValue - value) * place);
}

void ZMIDIControllers::ApplySwitchNote(const ZNoteController& controller, const ZNoteRecord& note) const {
  const ZNoteControllerMode mode = controller.Mode;
  const bool isOnOff = mode == ZNoteControllerMode::OnOff || mode == ZNoteControllerMode::OnOffAllOctaves;
  const bool isToggle = mode == ZNoteControllerMode::Switch || mode == ZNoteControllerMode::SwitchAllOctaves;
  const bool allOctaves = mode == ZNoteControllerMode::OnOffAllOctaves || mode == ZNoteControllerMode::SwitchAllOctaves;
  // On/off modes need the end of a note as well, to switch back; toggles act on its start alone.
  // Pitch modes leave here too.
  if (!isOnOff && !(isToggle && note.on)) return;
  // With Note at 48, notes 36, 60 and 72 match in the modes for all octaves, and 48 alone in the
  // others.
  if (allOctaves ? note.note % 12 != controller.Note % 12 : note.note != controller.Note) return;
  // A toggle goes by where the parameter is heading: from 0.2 it goes to MaxValue, from 0.5 or
  // more to Value.
  const bool isOn = isOnOff ? note.on : plugin.GetComingValue(controller.ParameterID) < 0.5;
  plugin.ControlParameterAt(note.frame, controller.ParameterID, (isOn ? controller.MaxValue : controller.Value).value);
}

std::optional<ZMIDIControllers::Received> ZMIDIControllers::Take(std::atomic<int>& place) {
  // Reading and clearing are one atomic step, so an event that arrives meanwhile is either
  // returned now or kept for the next poll. Of several events between two polls, the last one
  // remains.
  const int received = place.exchange(-1);
  if (received < 0) return std::nullopt;
  return Received{received / 256, received % 256};
}

// Setting up

ZString ZMIDIControllers::GetTargetName(const ZControllerBase& controller) const {
  {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    if (!controller.ParameterName.IsEmpty()) return controller.ParameterName;
  }
  return plugin.GetParameterID(controller.ParameterID);
}

void ZMIDIControllers::SetTarget(ZControllerBase& controller, int identifier) {
  ZString name = plugin.GetParameterID(identifier);
  ZSynchronizerGuard hold(plugin.channelCountLock);
  // Swapped because name was declared before the guard: the old text is then destroyed after the
  // lock has been released.
  std::swap(controller.ParameterName, name);
  controller.ParameterID = identifier;
}

// Leaves Enabled, Channel, Controller, Range and Invert as they are, so callers set those they
// need.
void ZMIDIControllers::Aim(ZController& controller, const ZString& parameterName) {
  ZString wanted = parameterName;
  SetTarget(controller, plugin.ResolveParameterName(wanted));
  controller.Value.value = 0;
  controller.MaxValue.value = 1;
  controller.RangeMode = ZRangeMode::Interval;
}

int ZMIDIControllers::AssignController(const ZString& parameterName) {
  // While the whole set is off, single controllers may still be marked as on. They are switched
  // off first, or enabling the set would wake them all.
  if (!ControllersEnabled) {
    for (ZController& controller : Controllers) controller.Enabled.value = 0;
    ControllersEnabled = true;
  }
  ZString wanted = parameterName;
  const int identifier = plugin.ResolveParameterName(wanted);
  const auto isOn = [](const ZController& controller) { return controller.Enabled.IsOn(); };
  // By number: a name keeps the spelling of its file.
  const auto movesIt = [&](const ZController& controller) {
    const ZSynchronizerGuard hold(plugin.channelCountLock);
    // An unused controller has number 0 and no name; without the second test it would pass for one
    // that moves parameter 0.
    return controller.ParameterID == identifier && !controller.ParameterName.IsEmpty();
  };
  auto found = std::ranges::find_if(Controllers, [&](auto& c) { return isOn(c) && movesIt(c); });
  // Next best is one that is off but already aimed at the parameter, which comes back with its old
  // settings. A free one is set up from scratch.
  if (found == Controllers.end()) found = std::ranges::find_if(Controllers, movesIt);
  if (found == Controllers.end()) {
    found = std::ranges::find_if_not(Controllers, isOn);
    if (found == Controllers.end()) throw ZException(Translate("Sorry, all controllers are already in use."));
    Aim(*found, parameterName);
    found->Channel = 0;
    found->Controller = 1;
    found->Invert.value = 0;
  }
  found->Enabled.value = 1;
  return static_cast<int>(found - Controllers.begin());
}

void ZMIDIControllers::AssignDefaultControllers(std::span<const bool> hasName) {
  // A slot whose controller is on is passed over, but its number is still used up. With names for
  // the second and fourth multiparameter, slot 0 gets the first, slot 1 the second on controller
  // 21, and slot 2 the fourth on controller 22. Slots aren't checked against Count, so there may
  // be at most 31 names.
  const auto offer = [&](int slot, size_t multiParameter) {
    ZController& controller = Controllers[slot];
    if (controller.Enabled.IsOn()) return;
    Aim(controller, ZString("MultiParameter ") + ZString::FromInteger(static_cast<int64_t>(multiParameter) + 1));
    if (slot > 0) controller.Controller = slot + 20;
  };
  offer(0, 0);
  int slot = 1;
  for (size_t i = 0; i < hasName.size(); i++)
    if (hasName[i]) offer(slot++, i);
}

void ZMIDIControllers::CreateControllerParameters(ZEventTarget& target, const std::function<void()>& onChange) {
  constexpr int SortKey = 73;
  const auto add = [&](ZParameterRecord& record, const ZString& prefix, const char* group) {
    // Changes the record itself, so a second run would add the prefix twice.
    record.name = prefix + record.name;
    CreateCustomParameter(plugin, record, group, SortKey).onChange.AddHandler(&target, [onChange](ZOnNotifyParams&) {
      onChange();
    });
  };
  const auto prefix = [](const char* kind, int index) { return ZString(kind) + ZString::FromInteger(index + 1) + " "; };
  for (int i = 0; i < Count; i++) {
    ZController& c = Controllers[i];
    for (ZParameterRecord* record : {&c.Enabled, &c.Value, &c.MaxValue, &c.Range, &c.Invert})
      add(*record, prefix("Controller ", i), ControllerGroup);
  }
  for (int i = 0; i < Count; i++) {
    ZNoteController& c = NoteControllers[i];
    for (ZParameterRecord* record : {&c.Enabled, &c.Value, &c.MaxValue})
      add(*record, prefix("Note controller ", i), NoteControllerGroup);
  }
}

const ZEnumNames& NamesOf(ZNoteControllerMode) {
  static constexpr const char* names[] = {"Linear", "Logarithmic",         "On/Off", "On/Off (all octaves)",
                                          "Switch", "Switch (all octaves)"};
  return EnumTable<names>;
}

// RebuildParameters calls this with the lock already held, so it has to be a lock that the same
// thread can take again.
void ZMIDIControllers::ResolveTargets() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  for (auto& controller : Controllers) controller.ParameterID = plugin.ResolveParameterName(controller.ParameterName);
  for (auto& controller : NoteControllers)
    controller.ParameterID = plugin.ResolveParameterName(controller.ParameterName);
}
