/*
 * Queues notes on the internal clock and, as each piece begins, releases those that start within
 * it, moving the rest closer by its length.
 */
#include "plugin/midi/note_schedule.h"

#include <algorithm>

void ZNoteSchedule::ProcessNote(const ZNoteRecord& note) {
  // Delivering the full queue first keeps push_back within the reserved memory.
  if (waiting.size() == MostNotes) PassOnUntil(waiting.back().frame + 1);
  ZNoteRecord next = note;
  next.frame = note.frame * factor + delay;
  // The end of a note never comes before its start.
  if (!waiting.empty()) next.frame = std::max(next.frame, waiting.back().frame);
  waiting.push_back(next);
}

void ZNoteSchedule::PassOnUntil(int frames) {
  const auto isLater = [frames](const ZNoteRecord& note) { return note.frame >= frames; };
  const auto later = std::ranges::find_if(waiting, isLater);
  for (auto note = waiting.begin(); note != later; ++note) ZMIDIProcessorBase::ProcessNote(*note);
  waiting.erase(waiting.begin(), later);
  // After a piece of 256 frames, 300 becomes 44.
  for (ZNoteRecord& note : waiting) note.frame -= frames;
}
