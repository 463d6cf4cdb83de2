#pragma once

#include <vector>

#include "plugin/midi/midi_events.h"

class ZAudioPlugin;
struct ZHostTime;

/// What a host tells of its song, in the form that both host interfaces share. Fields without a value were not told.
struct ZSongPosition {
  bool known = false;              // false: the host told nothing at all
  std::optional<double> position;  // quarter notes, as all positions
  std::optional<double> tempo;
  std::optional<double> barStart;
  std::optional<std::pair<int, int>> timeSignature;
  std::optional<std::pair<double, double>> loop;
  bool playing = false;
};

/// Keeps the plug-in's picture of the host's time, block by block. Audio thread.
class ZHostClock {
 public:
  void Update(ZHostTime& time, const ZSongPosition& song);

 private:
  double lastPosition = 0;  // of the last block that played
};

/// Parameter changes and notes on their way from the host to the plug-in. They wait here while the plug-in is being
/// prepared, and reach it with the first block after that: a burst of changes as the newest of each, notes all.
/// Audio thread; allocates only in Reserve.
class ZHostInput {
 public:
  /// Identifiers of changes besides the plug-in's own parameters.
  static constexpr int Bypass = 32767;
  static constexpr int FirstController = 10000;
  static constexpr int ControllerCount = 130;  // MIDI's 128, aftertouch, pitch bend
  static constexpr int PitchBend = 129;

  void Reserve(int parameterCount);

  void AddParameter(int identifier, double value);
  /// The note gets its song position when it is delivered.
  void AddNote(const ZNoteRecord& note);
  void AddMessage(int frame, const ZMIDIMessage& message);

  /// Hands everything over. The caller holds the plug-in's processing lock.
  void Deliver(ZAudioPlugin& plugin);
  /// The block that all this belongs to is over, and the plug-in could not take it.
  void Postpone();

 private:
  struct Event {
    bool isNote;
    ZNoteRecord note;
    ZMIDIMessage message;  // at note.frame
  };
  static constexpr size_t MostEvents = 8192;

  int FindSlot(int identifier) const;
  void AddEvent(const Event& event);
  void Apply(ZAudioPlugin& plugin, int slot, double value);

  int parameterCount = 0;
  std::vector<double> values;  // a slot a parameter, then the bypass, then the controllers
  std::vector<char> waiting;   // whether the slot stands in `order`
  std::vector<int> order;
  std::vector<Event> events;
  bool hasOverflowed = false;  // events were dropped, maybe the ends of notes
};
