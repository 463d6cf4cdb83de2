// The adapter's work on the host's audio thread.

#include "plugin/base/audio_plugin.h"
#include "plugin/vst3/component.h"

namespace vst3 {

Result ZAudioPluginVST3Adapter::process(ProcessData* data) {
  if (!data || (data->frames > 0 && data->sampleSize != Sample32)) return InvalidArgument;
  return Guarded(False, [&] {
    hasRunBlock.store(true, std::memory_order_relaxed);
    edits.OverrideAll();
    if (data->frames > 0 && data->eventsIn) TakeEvents(*data->eventsIn);
    if (data->parametersIn) TakeParameters(*data->parametersIn);
    if (data->frames > 0)
      RunBlock(*data);
    else
      blocks.Run({});
    SendMIDIOutput(data->eventsOut);
    return Ok;
  });
}

void ZAudioPluginVST3Adapter::TakeParameters(IParameterChanges& changes) {
  for (int i = 0, count = changes.getParameterCount(); i < count; i++) {
    IParamValueQueue* queue = changes.getParameterData(i);
    const int points = queue ? queue->getPointCount() : 0;
    int32_t frame = 0;
    double value = 0;
    if (points < 1 || queue->getPoint(points - 1, &frame, &value) != Ok) continue;
    if (queue->getParameterId() > ZHostInput::Bypass) continue;
    const int identifier = static_cast<int>(queue->getParameterId()), slot = FindEditSlot(identifier);
    // What the host echoes of our own edits, from within the call or later, is not news. The last point tells: some
    // hosts repeat an older value before it.
    if (slot >= 0 && (editing.IsSet() || calls.IsOutdated(identifier, value))) continue;
    if (slot >= 0) edits.Override(slot, value);
    for (int point = 0; point < points; point++)
      if (queue->getPoint(point, &frame, &value) == Ok) blocks.input.AddParameter(identifier, value, frame);
  }
}

ZSongPosition ZAudioPluginVST3Adapter::ReadSongPosition(const ProcessContext* context) {
  ZSongPosition song;
  if (!context) return song;
  song.known = true;
  if (context->state & QuartersValid) song.position = context->quarters;
  if (context->state & TempoValid) song.tempo = context->tempo;
  if (context->state & BarsValid) song.barStart = context->barStart;
  if (context->state & SignatureValid) song.timeSignature = {context->numerator, context->denominator};
  if (context->state & CycleActive) song.loop = {context->cycleStart, context->cycleEnd};
  song.playing = context->state & Playing;
  return song;
}

void ZAudioPluginVST3Adapter::TakeEvents(IEventList& events) {
  for (int i = 0, count = events.getEventCount(); i < count; i++) {
    Event event{};
    if (events.getEvent(i, &event) != Ok) continue;
    if (event.type == NoteOn) {
      const auto& note = event.noteOn;
      blocks.input.AddNote({event.frame, 0, note.channel, note.pitch, note.velocity, true});
    } else if (event.type == NoteOff) {
      const auto& note = event.noteOff;
      blocks.input.AddNote({event.frame, 0, note.channel, note.pitch, note.velocity, false});
    } else if (event.type == Data && event.data.bytes && event.data.size >= 3) {
      const uint8_t* bytes = event.data.bytes;
      blocks.input.AddMessage(event.frame, {bytes[0], bytes[1], bytes[2]});
    }
  }
}

void ZAudioPluginVST3Adapter::RunBlock(ProcessData& data) {
  const float* inputSlots[ZAudioPlugin::SlotCount];  // only those of the plug-in's channels are set, and read
  float* outputSlots[ZAudioPlugin::BusStride] = {};
  // Hosts may pass other numbers of buses and channels than we told them. The right side of a mono bus is not read,
  // since some pass silence there: the plug-in hears the left one on both sides.
  for (int bus = 0; bus < plugin->GetInputBuses(); bus++) {
    const bool isGiven = data.inputs && bus < data.inputCount && data.inputs[bus].buffers;
    const int given = isGiven ? std::min(data.inputs[bus].channels, CountChannels(inputs[bus])) : 0;
    for (int i = 0; i < plugin->GetChannelsPerBus(); i++)
      inputSlots[bus * ZAudioPlugin::BusStride + i] = i < given ? data.inputs[bus].buffers[i] : nullptr;
  }
  for (int bus = 0; data.outputs && bus < data.outputCount; bus++) {
    AudioBus& output = data.outputs[bus];
    output.silence = 0;
    for (int i = 0; output.buffers && i < output.channels; i++) {
      if (bus == 0 && i < plugin->GetChannelsPerBus())
        outputSlots[i] = output.buffers[i];
      else if (output.buffers[i])
        std::fill_n(output.buffers[i], data.frames, 0.0f);
    }
  }
  // Some hosts tell only here, without a new set-up, that they render a file.
  plugin->SetOffline(isSetUpOffline || data.mode == Offline);
  blocks.Run({inputSlots, outputSlots, data.frames, true, ReadSongPosition(data.context)});
}

void ZAudioPluginVST3Adapter::GenerateMIDIEvent(int frame, const ZMIDIMessage& message) {
  // The interface has no form for other messages.
  int kind = message.status >> 4;
  if ((kind != 8 && kind != 9) || midiOutput.size() == midiOutput.capacity()) return;
  auto channel = static_cast<int16_t>(message.status & 15);
  float velocity = message.data2 * 0.007874016f;
  Event event{};
  event.frame = frame;
  if (kind == 9) {
    event.type = NoteOn;
    event.noteOn = {channel, message.data1, 0, velocity, 0, -1};
  } else {
    event.type = NoteOff;
    event.noteOff = {channel, message.data1, velocity, -1, 0};
  }
  midiOutput.push_back(event);
}

void ZAudioPluginVST3Adapter::SendMIDIOutput(IEventList* list) {
  if (!list) return;
  for (Event& event : midiOutput) list->addEvent(&event);
  midiOutput.clear();
}

}  // namespace vst3
