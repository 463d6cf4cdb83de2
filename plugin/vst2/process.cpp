// The adapter's work on the host's audio thread.

#include "plugin/base/audio_plugin.h"
#include "plugin/vst2/adapter.h"

namespace vst2 {

void ZAudioPluginVSTAdapter::Process(float** inputs, float** outputs, int frames, bool replacing) {
  if (frames <= 0 || !outputs) return;
  if (editsInBlocks) editsInBlocks->SendInBlock();  // before any lock is taken: the host takes its own

  // The host lists the channels one after another; the plug-in has room for eight in each group.
  // Only the slots of the plug-in's channels are set, and read.
  const float* inputSlots[ZAudioPlugin::SlotCount];
  float* outputSlots[ZAudioPlugin::SlotCount];
  const auto spread = [this](auto** channels, auto** slots, int groups) {
    for (int group = 0; group < groups; group++)
      for (int i = 0; i < plugin->GetChannelsPerBus(); i++)
        slots[group * ZAudioPlugin::BusStride + i] = channels && i < channelsPerGroup ? *channels++ : nullptr;
  };
  spread(inputs, inputSlots, plugin->GetInputBuses());
  spread(outputs, outputSlots, plugin->GetOutputBuses());

  plugin->SetOffline(CallHost(ToHost::GetProcessLevel) == OfflineLevel);
  blocks.Run({inputSlots, outputSlots, frames, replacing, AskSongPosition()});
  SendMIDIOutput();
}

ZSongPosition ZAudioPluginVSTAdapter::AskSongPosition() {
  constexpr int Wanted = TransportChanged | Playing | CycleActive | AutomationWrite | AutomationRead | QuartersValid |
                         TempoValid | BarsValid | CycleValid | SignatureValid;
  const intptr_t answer = CallHost(ToHost::GetTime, 0, Wanted);
  ZSongPosition song;
  if (answer == 0 || answer == -1) return song;  // some hosts refuse with -1 whatever they don't know
  const auto* info = reinterpret_cast<const TimeInfo*>(answer);
  song.known = true;
  if (info->flags & QuartersValid) song.position = info->quarters;
  if (info->flags & TempoValid) song.tempo = info->tempo;
  if (info->flags & BarsValid) song.barStart = info->barStart;
  if (info->flags & SignatureValid) song.timeSignature = {info->numerator, info->denominator};
  if (info->flags & CycleValid) song.loop = {info->cycleStart, info->cycleEnd};
  song.playing = info->flags & Playing;
  return song;
}

void ZAudioPluginVSTAdapter::TakeEvents(const EventList& list) {
  for (int i = 0; i < list.count; i++) {
    const MidiEvent* event = list.events[i];
    if (event && event->type == MidiEventType)
      blocks.input.AddMessage(event->frame, {event->data[0], event->data[1], event->data[2]});
  }
}

void ZAudioPluginVSTAdapter::GenerateMIDIEvent(int frame, const ZMIDIMessage& message) {
  if (midiOutput.size() < midiOutput.capacity())
    midiOutput.push_back({.frame = frame, .data = {message.status, message.data1, message.data2}});
}

void ZAudioPluginVSTAdapter::SendMIDIOutput() {
  if (midiOutput.empty()) return;
  auto* list = reinterpret_cast<EventList*>(eventList.data());
  list->count = static_cast<int32_t>(midiOutput.size());
  list->reserved = 0;
  for (size_t i = 0; i < midiOutput.size(); i++) eventList[2 + i] = reinterpret_cast<intptr_t>(&midiOutput[i]);
  CallHost(ToHost::ProcessEvents, 0, 0, list);
  midiOutput.clear();
}

}  // namespace vst2
