#pragma once

#include <optional>
#include <vector>

#include "plugin/midi/midi_events.h"

class ZAudioPlugin;
struct ZHostTime;

/// The host's transport information, in the form that both host formats share. Empty fields were not supplied.
struct ZSongPosition {
  bool known = false;              // false: the host told nothing at all
  std::optional<double> position;  // quarter notes, as all positions
  std::optional<double> tempo;
  std::optional<double> barStart;
  std::optional<std::pair<int, int>> timeSignature;
  std::optional<std::pair<double, double>> loop;
  bool playing = false;
};

/// Updates the plug-in's transport state for each block, and detects jumps and stops. Audio thread.
class ZHostClock {
 public:
  void Update(ZHostTime& time, const ZSongPosition& song);

 private:
  double lastPosition = 0;  // of the last block that played
};

/// The queue of parameter changes and MIDI events from the host. They wait here during InitProcessing and are delivered
/// with the next block: all changes of parameters, the newest value of the bypass, and all events. Controllers count as
/// events, since they and the notes need each other's order. Audio thread; allocates only in Reserve.
class ZHostInput {
 public:
  /// Identifiers of changes besides the plug-in's own parameters.
  static constexpr int Bypass = 32767;
  static constexpr int FirstController = 10000;
  static constexpr int ControllerCount = 130;  // MIDI's 128, aftertouch, pitch bend
  static constexpr int PitchBend = 129;
  static constexpr int SustainPedal = 64;

  void Reserve(int parameterCount);

  /// `frame` is where the block comes to the value; those of one parameter rise. Controllers take their place among
  /// the notes that are there.
  void AddParameter(int identifier, double value, int frame = 0);
  /// The note gets its song position when it is delivered.
  void AddNote(const ZNoteRecord& note);
  void AddMessage(int frame, const ZMIDIMessage& message);

  /// Hands everything over before a block of `frames`. The caller holds the plug-in's processing lock.
  void Deliver(ZAudioPlugin& plugin, int frames);
  /// Keeps everything for the next block, because the plug-in was busy during this one.
  void Postpone();

 private:
  struct Event {
    enum { Note, Message, Controller } kind;
    ZNoteRecord note;      // a controller's number is the note, its value the velocity
    ZMIDIMessage message;  // at note.frame
  };
  static constexpr size_t MostEvents = 8192;
  struct Change {
    int slot;  // one for each parameter, then the bypass
    double value;
    int frame;
  };
  static constexpr size_t MostChanges = 4096;  // beyond, only the newest of each slot counts

  int FindSlot(int identifier) const;
  void AddEvent(const Event& event);
  /// Puts it between the notes, in the order of their frames.
  void AddController(int number, double value, int frame);
  /// Controllers come without their channel: the pedal is one for all.
  static void MoveController(ZAudioPlugin& plugin, const ZNoteRecord& moved);

  int parameterCount = 0;
  std::vector<Change> changes;
  std::vector<int> newest;  // of each slot, its place in `changes`; -1 without one
  std::vector<Event> events;
  bool hasOverflowed = false;  // events were dropped, maybe the ends of notes
};
