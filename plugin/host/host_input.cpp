/*
 * Turns the host's transport report into the plug-in's time, and queues parameter changes and MIDI
 * events until the plug-in can take them. The Add functions sort input into `changes` or `events`;
 * Deliver hands over the changes first, then the events, and Postpone moves both to the start of
 * the next block. Reserve has to come before them, since it gives the vectors the room that is
 * then filled without allocating. Deliver computes song positions from plugin.time, which must
 * already be that of the block.
 */
#include "plugin/host/host_input.h"

#include "plugin/base/audio_plugin.h"

namespace {

/// False for NaN, and for a tempo or position so large that the phases of synchronized modulators would overflow.
bool IsPlausible(std::optional<double> value) {
  return value && std::abs(*value) < 1e12;
}

}  // namespace

void ZHostClock::Update(ZHostTime& time, const ZSongPosition& song) {
  time.valid = song.known && song.playing && IsPlausible(song.position);
  // Without a report, the time is invalid, but tempo, time signature and `playing` stay as they
  // were.
  if (!song.known) return;
  if (IsPlausible(song.position)) time.position = *song.position;
  if (IsPlausible(song.tempo) && *song.tempo > 0) time.tempo = *song.tempo;
  if (song.timeSignature && song.timeSignature->first > 0 && song.timeSignature->second > 0)
    std::tie(time.timeSignatureNumerator, time.timeSignatureDenominator) = *song.timeSignature;
  if (IsPlausible(song.barStart)) {
    // Bars begin on a beat: hosts compute them with rounding errors.
    int beats = std::max(time.timeSignatureDenominator / 4, 1);
    // Needs the denominator set above. In 6/8 a quarter has 2 beats, so 3.4999 becomes
    // floor(7.4998) / 2 = 3.5.
    time.barStart = std::floor(*song.barStart * beats + 0.5) / beats;
  }
  bool loops = song.loop && song.loop->second - 1e-20 > song.loop->first;
  std::tie(time.loopStart, time.loopEnd) = loops ? *song.loop : std::pair(-1.0, -1.0);

  bool wasPlaying = time.playing;
  // On a jump of more than two quarters, `playing` keeps its value for this block. A start at 40
  // after a stop at 8 leaves it false; the next block, at 40.1, sets it and reports the change.
  time.positionJumped = song.playing && std::abs(lastPosition - time.position) > 2;
  if (!song.playing)
    time.playing = false;
  else if (!time.positionJumped)
    time.playing = true;
  if (song.playing) lastPosition = time.position;
  time.transportChanged = time.playing != wasPlaying;
}

void ZHostInput::Reserve(int count) {
  parameterCount = count;
  size_t slots = static_cast<size_t>(count) + 1;
  newest.assign(slots, -1);
  changes.clear();
  // Even with MostChanges reached, each slot may still add its first change, hence the extra room.
  changes.reserve(MostChanges + slots);
  events.clear();
  events.reserve(MostEvents);
  hasOverflowed = false;
}

int ZHostInput::FindSlot(int identifier) const {
  if (identifier == Bypass) return parameterCount;
  return identifier >= 0 && identifier < parameterCount ? identifier : -1;
}

void ZHostInput::AddParameter(int identifier, double value, int frame) {
  if (!std::isfinite(value)) return;
  value = std::clamp(value, 0.0, 1.0);
  const int controller = identifier - FirstController, slot = FindSlot(identifier);
  // Controllers are tested before the slot: 10064 is the pedal and 10129 the pitch bend, however
  // many parameters there are.
  if (controller >= 0 && controller < ControllerCount) return AddController(controller, value, frame);
  if (slot < 0) return;
  int& last = newest[slot];
  const bool mayFollow = slot < parameterCount && changes.size() < MostChanges;
  // Otherwise the newest change of the slot is overwritten: for the bypass, beyond the limit, or
  // when that change has a later frame. After changes at 10 and 50, one at 30 replaces that at 50.
  if (last < 0 || (mayFollow && changes[last].frame <= frame)) {
    last = static_cast<int>(changes.size());
    changes.emplace_back();
  }
  changes[last] = {slot, value, frame};
}

void ZHostInput::AddNote(const ZNoteRecord& note) {
  if (note.channel < 0 || note.channel > 15 || note.note < 0 || note.note > 127) return;
  Event event{Event::Note, note, {}};
  event.note.velocity = std::isfinite(note.velocity) ? std::clamp(note.velocity, 0.0, 1.0) : 0;
  AddEvent(event);
}

void ZHostInput::AddMessage(int frame, const ZMIDIMessage& message) {
  AddEvent({Event::Message, {.frame = frame}, message});
}

void ZHostInput::AddController(int number, double value, int frame) {
  // With a controller and then a note at frame 10, another controller for frame 10 goes between
  // them: after older controllers, but in time for the note.
  const auto isLater = [frame](const Event& event) {
    return event.note.frame > frame || (event.note.frame == frame && event.kind != Event::Controller);
  };
  const auto place = std::ranges::find_if(events, isLater) - events.begin();
  AddEvent({Event::Controller, {.frame = frame, .note = number, .velocity = value}, {}});
  // After an overflow nothing was appended, and the last event has to keep its place.
  if (!hasOverflowed) std::rotate(events.begin() + place, events.end() - 1, events.end());
}

void ZHostInput::AddEvent(const Event& event) {
  if (events.size() < events.capacity())
    events.push_back(event);
  else
    hasOverflowed = true;
}

void ZHostInput::Deliver(ZAudioPlugin& plugin, int frames) {
  if (changes.empty() && events.empty()) return;
  ZSynchronizerGuard hold(plugin.channelCountLock);
  const int last = std::max(frames - 1, 0);  // hosts may name places behind the block
  for (const auto& [slot, value, frame] : changes) {
    const int place = std::clamp(frame, 0, last);
    if (slot < parameterCount)
      plugin.SetParameterAt(place, slot, value);
    else
      plugin.SetBypassAt(place, value > 0.5);
    newest[slot] = -1;
  }
  changes.clear();
  // At a tempo of 120 and 48000 Hz this is 1/24000, so an event at frame 12000 lies half a quarter
  // after the block's position.
  const double quartersPerFrame = plugin.time.tempo / (plugin.GetHostSampleRate() * 60);
  for (Event& event : events) {
    event.note.frame = std::clamp(event.note.frame, 0, last);
    event.note.time = plugin.time.position + event.note.frame * quartersPerFrame;
    if (event.kind == Event::Note)
      plugin.ProcessNotePerform(event.note);
    else if (event.kind == Event::Message)
      plugin.ProcessMIDIEvent(event.note.frame, event.message);
    else
      MoveController(plugin, event.note);
  }
  // The pedals are lifted first, because ProcessAllNotesOff leaves them down: one whose release
  // was dropped would go on holding later notes.
  if (std::exchange(hasOverflowed, false) && !events.empty()) {
    const ZNoteRecord& newest = events.back().note;
    for (int channel = 0; channel < ZMIDIProcessor::Channels; channel++)
      plugin.SetPedal(newest.frame, newest.time, channel, false);
    plugin.ProcessAllNotesOff(newest.frame, newest.time);
  }
  events.clear();
  if (frames == 0) plugin.TakeTimedParameters();  // there is no block to wait for
}

void ZHostInput::MoveController(ZAudioPlugin& plugin, const ZNoteRecord& moved) {
  const int number = moved.note;
  const double value = moved.velocity;
  if (number == PitchBend) return plugin.ProcessPitchBend(moved.frame, moved.time, 0, value * 2 - 1);
  // Channel 0 is left out, since ProcessMIDIController below moves its pedal.
  for (int channel = 1; number == SustainPedal && channel < ZMIDIProcessor::Channels; channel++)
    plugin.SetPedal(moved.frame, moved.time, channel, value >= 0.5);
  plugin.ProcessMIDIController(moved.frame, moved.time, 0, number, value);
}

void ZHostInput::Postpone() {
  // With its old frame 400, a note would be overtaken by a controller for frame 5 of the next
  // block. Deliver turns the -1 into 0.
  for (Event& event : events) event.note.frame = -1;  // before all that the next block brings
  for (Change& change : changes) change.frame = 0;
}
