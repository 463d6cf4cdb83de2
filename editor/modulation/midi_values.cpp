/*
 * Makes values that store an integer and show it as a name. The integer is the index into a list
 * of names, so the order in which the lists are filled defines what a stored number means. Each
 * list is built on first use and then shared by all later values of its kind.
 */
#include "editor/modulation/midi_values.h"

#include "core/base/exception.h"
#include "core/base/list.h"
#include "core/values/value_list.h"

namespace {

// Only numbers with a usual name are listed, and their order here is free. Number 7 is shown as "7
// - Main volume", while 3, which is absent, stays a plain "3". Each number must lie between 0 and
// 127, because it is used as an index without a check.
constexpr struct {
  int number;
  const char* name;
} ControlChangeNames[] = {{0, "Bank select"},
                          {1, "Modulation wheel"},
                          {2, "Breath controller"},
                          {4, "Foot controller"},
                          {5, "Portamento time"},
                          {6, "Data entry MSB"},
                          {7, "Main volume"},
                          {8, "Balance"},
                          {10, "Pan"},
                          {12, "Effect control 1"},
                          {13, "Effect control 2"},
                          {16, "General purpose 1"},
                          {17, "General purpose 2"},
                          {18, "General purpose 3"},
                          {19, "General purpose 4"},
                          {64, "Damper pedal"},
                          {65, "Portamento"},
                          {66, "Sostenuto"},
                          {67, "Soft pedal"},
                          {68, "Legato footswitch"},
                          {69, "Hold 2"},
                          {70, "Sound variation"},
                          {71, "Timbre/harmonic content"},
                          {72, "Release time"},
                          {73, "Attack time"},
                          {74, "Brightness"},
                          {80, "General purpose 5"},
                          {81, "General purpose 6"},
                          {82, "General purpose 7"},
                          {83, "General purpose 8"},
                          {84, "Portamento control"},
                          {91, "Effects 1 depth"},
                          {92, "Effects 2 depth"},
                          {93, "Effects 3 depth"},
                          {94, "Effects 4 depth"},
                          {95, "Effects 5 depth"},
                          {96, "Data increment"},
                          {97, "Data decrement"},
                          {121, "Reset controllers"},
                          {122, "Local control"},
                          {123, "All notes off"},
                          {124, "Omni off"},
                          {125, "Omni on"},
                          {126, "Mono on"},
                          {127, "Poly on"}};

// "All" takes index 0, which makes the index of every other entry equal its channel: a stored 10
// is shown as "10". Putting anything before or between them would shift the meaning of stored
// channels.
ZStringList MakeChannelNames() {
  ZStringList names;
  names.Add(Translate("All"));
  for (int channel = 1; channel <= 16; channel++) names.Add(ZString::FromInteger(channel));
  return names;
}

// Works in three steps that depend on their order: the 128 plain numbers, the names appended to
// some of them, then the sources that are not control changes.
ZStringList MakeSourceNames() {
  ZStringList names;
  for (int number = 0; number < 128; number++) names.Add(ZString::FromInteger(number));
  // The entry is extended in place, so the list keeps its length and the next source still lands
  // at 128.
  for (const auto& [number, name] : ControlChangeNames) names[number] += ZString(" - ") + name;
  // These become 128 for aftertouch, 129 for pitch-bend, 130 for velocity on and off, and 131 for
  // velocity on. The order has to agree with ZController::Source; a new source belongs at the end,
  // or stored numbers would change their meaning.
  for (const char* name : {"Aftertouch", "Pitch-bend", "Velocity (on & off)", "Velocity (on)"})
    names.Add(Translate(name));
  return names;
}

}  // namespace

std::unique_ptr<ZValue> MakeMIDIChannelValue(ZValueStorage<int> channel) {
  // Initialised once, by the first call, even if several threads arrive together. The translation
  // of "All" is fixed at that moment too.
  static const ZStringList names = MakeChannelNames();
  auto value = std::make_unique<ZValueList>(channel, names);
  // Index 0 is "All", so a reset control accepts every channel.
  value->defaultValue = 0;
  return value;
}

// Unlike the channel, a source gets no default here and keeps the one that ZValueList gives it.
std::unique_ptr<ZValue> MakeMIDISourceValue(ZValueStorage<int> source) {
  static const ZStringList names = MakeSourceNames();
  return std::make_unique<ZValueList>(source, names);
}
