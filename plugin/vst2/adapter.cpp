/*
 * Puts a ZAudioPlugin behind the C record that VST 2.4 hosts work with. Create makes the adapter
 * and hands out its `effect`, whose functions lead back to the adapter; opcodes go through
 * OnDispatch to Answer. In the other direction, news from the plug-in goes into `calls`, which
 * hands it to Deliver and so to the host, for Ardour with a detour through `editsInBlocks`. The
 * adapter belongs to the host until Close.
 */
#include "plugin/vst2/adapter.h"

#include "core/base/byte_buffer.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/host/embedded_editor.h"
#include "plugin/host/instance_removal.h"
#include "plugin/host/known_hosts.h"
#include "plugin/host/state_transfer.h"
#include "plugin/vst2/short_names.h"

namespace vst2 {
namespace {

// What every host's buffers hold, in bytes; the interface passes no sizes.
constexpr int NameLength = 24;
constexpr int EffectNameLength = 32;
// The zero at the end comes on top: 63 bytes fill the 64 of PinProperties::label.
constexpr int TextLength = 63;

/// Copies at most `most` bytes of UTF-8, cut between characters. Also the answer of calls that give a text: 1.
intptr_t CopyText(const ZString& text, size_t most, void* target) {
  if (!target) return 0;
  std::string bytes = text.ToUTF8();
  if (bytes.size() > most) {
    // In UTF-8 the bytes after a character's first one have the form 10xxxxxx. If a character
    // takes bytes 23 and 24 and `most` is 24, the cut moves back to 23 and drops it whole.
    const auto isInsideCharacter = [&](size_t at) { return (bytes[at] & 0xC0) == 0x80; };
    while (most > 0 && isInsideCharacter(most)) most--;
    bytes.resize(most);
  }
  std::memcpy(target, bytes.c_str(), bytes.size() + 1);
  return 1;
}

}  // namespace

Effect* ZAudioPluginVSTAdapter::Create(Dispatch host, const ZProduct& product) {
  return Guarded(static_cast<Effect*>(nullptr), [&]() -> Effect* {
    // There is no record yet, so the host is asked with a null effect. An answer of 0 refuses it.
    if (!host || !host(nullptr, static_cast<int32_t>(ToHost::GetVersion), 0, 0, nullptr, 0)) return nullptr;
    ZModuleUser module;  // the plug-in needs it from the start
    std::unique_ptr<ZAudioPlugin> plugin = product.create();
    if (!plugin) return nullptr;
    // No owner is kept here: OnDispatch deletes the adapter on Close. The host holds the address
    // of a member, so the adapter must not move.
    return &(new ZAudioPluginVSTAdapter(host, std::move(plugin), product))->effect;
  });
}

// `calls` asks `owned` for its parameter count, so it must be declared before `plugin`, which
// takes `owned` over: members are initialized in the order of their declaration, not of this list.
ZAudioPluginVSTAdapter::ZAudioPluginVSTAdapter(Dispatch host, std::unique_ptr<ZAudioPlugin> owned,
                                               const ZProduct& product)
    : host(host),
      calls(owned->GetParameterCount(), [this](const ZHostCall& call) { Deliver(call); }),
      plugin(std::move(owned)),
      chunk(std::make_unique<ZByteBuffer>()) {
  constexpr size_t MostMIDIOutput = 256;
  midiOutput.reserve(MostMIDIOutput);
  // The 2 makes room for the head of EventList, whose 16 bytes are as many as two pointers take.
  eventList.resize(2 + MostMIDIOutput);
  if (product.createEditor) editor = product.createEditor(*plugin);

  effect.dispatch = &OnDispatch;
  // Two lambdas, as the record wants different functions here. The last argument tells Process
  // whether to replace the outputs or add to them.
  effect.accumulate = [](Effect* e, float** in, float** out, int32_t frames) { Of(e).Process(in, out, frames, false); };
  effect.replace = [](Effect* e, float** in, float** out, int32_t frames) { Of(e).Process(in, out, frames, true); };
  // Does nothing: the flags below don't offer double precision.
  effect.replaceDouble = [](Effect*, double**, double**, int32_t) {};
  effect.setParameter = [](Effect* e, int32_t index, float value) {
    Guarded([&] { Of(e).SetParameter(index, value); });
  };
  effect.getParameter = [](Effect* e, int32_t index) {
    return Guarded(0.0f, [&] { return Of(e).GetParameter(index); });
  };
  // The way back from the record to the adapter. OnDispatch answers 0 while it is null.
  effect.object = this;
  effect.parameters = plugin->GetParameterCount();
  effect.identifier = static_cast<int32_t>(product.uniqueID);
  effect.version = product.version;
  effect.flags = CanReplace | StateIsChunk | (editor ? HasEditor : 0);

  // Zeroed, so that a host which writes nothing leaves an empty name.
  char maker[256] = {};
  CallHost(ToHost::GetVendor, 0, 0, maker);
  if (maker == MakerOfArdour) {
    // The plug-in keeps its parameters beyond this limit, but the host can't address them; see
    // SendAutomation.
    effect.parameters = std::min(effect.parameters, MostParametersForArdour);
    editsInBlocks = std::make_unique<ZBlockEdits>(effect.parameters, [this](const ZHostCall& call) { SendEdit(call); });
  }
  if (maker == MakerOfQtractor) calls.spacing = SpacingForQtractor;

  // From here on the plug-in can reach this object, so the record and the special cases for hosts
  // come first.
  plugin->SetHost(this);
  ChooseChannels();
  // MusE gets one more parameter for each pin, so the pins must have been chosen. Answer works out
  // from this surplus how far its indices are shifted.
  if (maker == MakerOfMusE) effect.parameters += effect.inputs + effect.outputs;
  // MIDI in and no audio in makes an instrument. The answer to GetCategory follows this flag.
  if (plugin->acceptsMIDIInput && effect.inputs == 0) effect.flags |= IsSynth;
  ReportLatency(plugin->GetLatencySamples());
  Resume();
}

ZAudioPluginVSTAdapter::~ZAudioPluginVSTAdapter() {
  // Before the members go, since Deliver uses them. After a Close this is the second call.
  calls.Finish();
}

// Hosts before 2.3 take two outputs at most: each group then shows its first two channels.
void ZAudioPluginVSTAdapter::ChooseChannels() {
  channelsPerGroup = plugin->GetChannelsPerBus();
  intptr_t version = std::max<intptr_t>(CallHost(ToHost::GetVersion), 1);
  if (version < 2300 && channelsPerGroup > 2 && plugin->GetInputBuses() > 0) {
    channelsPerGroup = 2;
    plugin->SetProcessingFormat(2, 2);
  }
  // With two output buses of 8 channels a current host sees 16 outputs, an old one 4 if the
  // plug-in has inputs.
  effect.inputs = plugin->GetInputBuses() * channelsPerGroup;
  effect.outputs = plugin->GetOutputBuses() * channelsPerGroup;
  // These hosts see two inputs even where the plug-in has none, and the constructor then doesn't
  // flag it as a synth.
  if (version < 100) effect.inputs = std::max(effect.inputs, 2);
}

intptr_t ZAudioPluginVSTAdapter::CallHost(ToHost opcode, int index, intptr_t value, void* data, float option) {
  // Already used in the constructor, when the host hasn't received the record from Create yet.
  return host(&effect, static_cast<int32_t>(opcode), index, value, data, option);
}

intptr_t ZAudioPluginVSTAdapter::OnDispatch(Effect* effect, int32_t opcode, int32_t index, intptr_t value, void* data,
                                            float option) {
  if (!effect || !effect->object) return 0;
  ZAudioPluginVSTAdapter& adapter = Of(effect);
  // Handled here and not in Answer, because it deletes the adapter and the record within it.
  // Nothing after RemoveInstance may touch either.
  if (static_cast<ToEffect>(opcode) == ToEffect::Close) {
    Guarded([&] {
      adapter.calls.Finish();
      RemoveInstance([&adapter] { delete &adapter; });
    });
    return 1;
  }
  return Guarded(intptr_t{0},
                 [&] { return adapter.Answer(static_cast<ToEffect>(opcode), index, value, data, option); });
}

intptr_t ZAudioPluginVSTAdapter::Answer(ToEffect opcode, int index, intptr_t value, void* data, float option) {
  // Above 0 only for MusE, from Open to the next opcode. With 100 parameters and 4 pins it is 104
  // - 100 = 4, and GetParameter then takes index 4 for parameter 0.
  valuesStart = opcode == ToEffect::Open ? std::max(effect.parameters - plugin->GetParameterCount(), 0) : 0;
  switch (opcode) {
    case ToEffect::GetProgramName:
      return CopyText(ZString(), NameLength, data);
    case ToEffect::GetParameterLabel:
      return CopyText(plugin->GetParameterUnitsName(index), TextLength, data);
    case ToEffect::GetParameterDisplay:
      return CopyText(GetParameterText(index), TextLength, data);
    case ToEffect::GetParameterName:
      // Checked here because GetShortName throws for an unknown index, and the count told to the
      // host can be larger than the plug-in's.
      if (index < 0 || index >= plugin->GetParameterCount()) return CopyText(ZString(), NameLength, data);
      return CopyText(ZString::FromUTF8(GetShortName(index)), NameLength, data);
    case ToEffect::ParameterFromText:
      if (index < 0 || index >= plugin->GetParameterCount()) return 0;
      // A null text only asks whether the parameter can be set from text: the answer is yes and
      // nothing changes.
      if (data)
        plugin->SetParameterFromHost(
            index, plugin->ParseParameterValueName(index, ZString::FromUTF8(static_cast<const char*>(data))));
      return 1;
    case ToEffect::GetEffectName:
    case ToEffect::GetProduct:
      return CopyText(plugin->name, EffectNameLength, data);
    case ToEffect::GetVendor:
      return CopyText(plugin->makerName, TextLength, data);

    case ToEffect::SetSampleRate:
      SetSampleRate(option);
      return 0;
    case ToEffect::SetBlockSize:
      plugin->SetMaxBlockSize(static_cast<int>(value));
      return 0;
    case ToEffect::SetBlockSizeAndSampleRate:
      plugin->SetMaxBlockSize(static_cast<int>(value));
      SetSampleRate(option);
      return 1;
    case ToEffect::SetActive:
      if (value) Resume();
      return 0;

    case ToEffect::GetEditorRectangle:
    case ToEffect::OpenEditor:
    case ToEffect::CloseEditor:
    case ToEffect::EditorIdle:
    case ToEffect::KeyDown:
    case ToEffect::KeyUp: {
      const intptr_t result = editor ? AnswerForEditor(opcode, index, value, data) : 0;
      // Done with or without an editor, so that the host's regular EditorIdle also sends what is
      // waiting.
      calls.Flush();
      if (editsInBlocks) editsInBlocks->SendWithoutBlocks();
      return result;
    }

    case ToEffect::GetChunk:
      // The index, by which hosts ask for a bank or a single program, is ignored: both get the
      // whole state.
      return data ? GetChunk(static_cast<void**>(data)) : 0;
    case ToEffect::SetChunk:
      return SetChunk(data, value);
    case ToEffect::ProcessEvents:
      if (data) TakeEvents(*static_cast<const EventList*>(data));
      return 1;

    case ToEffect::GetInputProperties:
      return data && DescribePin(true, index, *static_cast<PinProperties*>(data));
    case ToEffect::GetOutputProperties:
      return data && DescribePin(false, index, *static_cast<PinProperties*>(data));
    case ToEffect::SetSpeakerArrangement:
      return SetSpeakerArrangement(reinterpret_cast<const SpeakerArrangement*>(value),
                                   static_cast<const SpeakerArrangement*>(data));
    case ToEffect::GetSpeakerArrangement:
      // Hosts may read these pointers despite the answer 0, so they don't stay unset.
      if (value) *reinterpret_cast<void**>(value) = nullptr;
      if (data) *static_cast<void**>(data) = nullptr;
      return 0;

    case ToEffect::CanDo:
      return data ? CanDo(static_cast<const char*>(data)) : 0;
    case ToEffect::GetVendorVersion:
      return 1;
    case ToEffect::GetInterfaceVersion:
      return InterfaceVersion;
    case ToEffect::Identify:
      return IdentifyAnswer;
    case ToEffect::GetCategory:
      return effect.flags & IsSynth ? SynthCategory : 0;
    case ToEffect::GetCurrentMidiProgram:
      return -1;
    case ToEffect::SetTotalSamples:
      return value;
    case ToEffect::CanBeAutomated:
    case ToEffect::ConnectInput:
    case ToEffect::ConnectOutput:
    case ToEffect::KeysRequired:
      return 1;
    default:
      return 0;
  }
}

// Runs at the end of the constructor too, so hosts that never send SetActive find the plug-in
// started.
void ZAudioPluginVSTAdapter::Resume() {
  if (plugin->acceptsMIDIInput) CallHost(ToHost::WantEvents, 0, 1);
  plugin->BeginSound();
  plugin->InitProcessing();
}

void ZAudioPluginVSTAdapter::SetSampleRate(double rate) {
  // Written as a negation because comparisons with NaN are false: NaN is refused as well. Infinity
  // passes the first test and needs the second.
  if (!(rate > 100) || !std::isfinite(rate)) return;
  plugin->SetHostSampleRate(rate);
  plugin->InitProcessing();
}

// 1 is yes, -1 is no, and 0 means that the question is unknown.
intptr_t ZAudioPluginVSTAdapter::CanDo(std::string_view what) const {
  auto isOneOf = [what](auto... texts) { return ((what == texts) || ...); };
  if (isOneOf("receiveVstEvents", "receiveVstEvent", "receiveVstMidiEvents", "receiveVstMidiEvent"))
    return plugin->acceptsMIDIInput ? 1 : -1;
  if (isOneOf("sendVstEvents", "sendVstEvent", "sendVstMidiEvents", "sendVstMidiEvent"))
    return plugin->producesMIDIOutput ? 1 : -1;
  if (isOneOf("plugAsChannelInsert", "canMono", "plugAsSend", "receiveVstTimeInfo")) return 1;
  return what == "bypass" ? -1 : 0;
}

bool ZAudioPluginVSTAdapter::DescribePin(bool input, int index, PinProperties& pin) const {
  const ZStringList& names = input ? plugin->GetInputPinNames() : plugin->GetOutputPinNames();
  // Hosts count the pins they see, the names cover full buses. If buses of 8 show 2 channels, pin
  // 3 is the second channel of the second bus: 3 / 2 * 8 + 3 % 2 = 9.
  int name = index / channelsPerGroup * plugin->GetChannelsPerBus() + index % channelsPerGroup;
  if (index < 0 || name >= names.Count()) return false;
  std::memset(&pin, 0, offsetof(PinProperties, reserved));  // some hosts reserve no room for the rest
  CopyText(names[name], TextLength, pin.label);
  if (channelsPerGroup == 1) {
    pin.flags = PinActive;
    pin.arrangement = MonoArrangement;
  } else if (channelsPerGroup == 2) {
    pin.flags = PinActive | PinStereo;
    pin.arrangement = StereoArrangement;
  } else {
    pin.flags = PinActive | PinArrangementValid;
    pin.arrangement = Music80Arrangement;
  }
  return true;
}

// The host's proposal covers all pins, while the processing format is that of one group. More
// channels than there are pins are refused, and the format stays.
bool ZAudioPluginVSTAdapter::SetSpeakerArrangement(const SpeakerArrangement* in, const SpeakerArrangement* out) {
  int inputPins = plugin->GetInputBuses() * channelsPerGroup;
  int outputPins = plugin->GetOutputBuses() * channelsPerGroup;
  if ((in && (in->channels < 0 || in->channels > inputPins)) || (out && out->channels > outputPins)) return false;
  // 0 without input buses, -1 when the host names no input arrangement. Otherwise two stereo
  // groups that are offered 4 channels get min(4, 2) = 2.
  int inputs = plugin->GetInputBuses() == 0 ? 0 : !in ? -1 : std::min(in->channels, channelsPerGroup);
  // At least one output, even if the host offers 0 or names none.
  int outputs = !out ? 1 : std::clamp(out->channels, 1, channelsPerGroup);
  plugin->SetProcessingFormat(inputs, outputs);
  return true;
}

// Where a parameter has an unmodulated value, the text shows that one, so it doesn't follow the
// modulation.
ZString ZAudioPluginVSTAdapter::GetParameterText(int parameter) {
  const std::optional<double> unmodulated = plugin->FindUnmodulatedValue(parameter);
  return unmodulated ? plugin->GetParameterValueNameFrom01(parameter, *unmodulated)
                     : plugin->GetParameterValueName(parameter);
}

const std::string& ZAudioPluginVSTAdapter::GetShortName(int parameter) {
  // ShortenNames needs the whole list, so all names are made at the first request. Several threads
  // may ask: the others wait, and if this throws, the next call tries again.
  std::call_once(named, [this] {
    std::vector<std::string> names(plugin->GetParameterCount());
    for (int i = 0; i < plugin->GetParameterCount(); i++) names[i] = plugin->GetParameterID(i).ToUTF8();
    shortNames = ShortenNames(std::move(names), NameLength);
  });
  return shortNames.at(parameter);
}

// The host gets a pointer into `chunk`, which stays the adapter's and is valid until the next
// GetChunk or Close. The pointer is cleared first, so a failed save leaves null.
intptr_t ZAudioPluginVSTAdapter::GetChunk(void** data) {
  *data = nullptr;
  *chunk = SaveHostState(*plugin);
  *data = const_cast<uint8_t*>(chunk->Data());
  return chunk->Size();
}

intptr_t ZAudioPluginVSTAdapter::SetChunk(const void* data, intptr_t size) {
  // A negative size would become a huge one in the cast below.
  if (!data || size <= 0) return 0;
  LoadHostState(*plugin, {static_cast<const uint8_t*>(data), static_cast<size_t>(size)});
  return 1;
}

float ZAudioPluginVSTAdapter::GetParameter(int identifier) const {
  const int start = valuesStart;
  const double value = plugin->GetParameterForHost(identifier - start);
  // MusE doesn't set automation that begins with exactly what it has read here.
  constexpr double Unlike = ZAudioPlugin::SmallestNews / 2;
  // Only the shifted reads of MusE are altered, and toward the middle, so that the ends stay in
  // range: 0 becomes `Unlike`, 1 becomes 1 - `Unlike`.
  return static_cast<float>(start == 0 ? value : value < 0.5 ? value + Unlike : value - Unlike);
}

// Drops three kinds of echo: values that `calls` knows to be outdated, those for a drag the host
// hasn't been told of, and those set while this thread is inside Automate.
void ZAudioPluginVSTAdapter::SetParameter(int identifier, float value) {
  // Hosts answer an edit by setting that parameter: some from within the call, others later.
  const bool isOutdated =
      calls.IsOutdated(identifier, value) || (editsInBlocks && editsInBlocks->IsUntoldDrag(identifier));
  // Some set every parameter once more after a state. A multiparameter would then move its targets off their values.
  if (!isOutdated && !automating.IsSet()) plugin->SetParameterFromHost(identifier, value);
}

void ZAudioPluginVSTAdapter::SendAutomation(int identifier, double value) {
  if (identifier < 0 || identifier >= plugin->GetParameterCount()) return;
  // The host has no index for parameters beyond its count, so it only hears that the state has
  // changed.
  const bool isKnown = identifier < effect.parameters;
  calls.Send(isKnown ? ZHostCall{ZHostCall::Kind::Edit, identifier, value} : ZHostCall{ZHostCall::Kind::StateChanged});
}

// Modulators send dozens of edits a second. MusE freezes when each of them is a gesture.
void ZAudioPluginVSTAdapter::SendModulation(int identifier, double value) {
  // Beyond the count nothing is sent, not even StateChanged, unlike in SendAutomation.
  if (identifier < effect.parameters) calls.SendBareEdit(identifier, value);
}

void ZAudioPluginVSTAdapter::ReportLatency(int samples) {
  // Set before the news goes out, because hosts read the delay from the record when they get
  // IOChanged.
  effect.delay = samples;
  calls.Send({ZHostCall::Kind::LatencyChanged});
}

void ZAudioPluginVSTAdapter::Deliver(const ZHostCall& call) {
  switch (call.kind) {
    case ZHostCall::Kind::BeginEdit:
    case ZHostCall::Kind::Edit:
    case ZHostCall::Kind::EndEdit:
      // Without `editsInBlocks` the edit goes out at once. Otherwise that object takes it and
      // later calls SendEdit itself.
      if (!editsInBlocks) return SendEdit(call);
      editsInBlocks->Add(call);
      editsInBlocks->SendWithoutBlocks();
      break;
    case ZHostCall::Kind::StateChanged:
      CallHost(ToHost::UpdateDisplay);
      break;
    case ZHostCall::Kind::LatencyChanged:
      CallHost(ToHost::IOChanged);
      break;
    case ZHostCall::Kind::ResizeEditor:
      RequestEditorSize(call.size);
      break;
  }
}

void ZAudioPluginVSTAdapter::SendEdit(const ZHostCall& call) {
  if (call.kind != ZHostCall::Kind::Edit) {
    CallHost(call.kind == ZHostCall::Kind::BeginEdit ? ToHost::BeginEdit : ToHost::EndEdit, call.identifier);
    return;
  }
  // Lasts until the function returns and so covers the call below. The start and end of a gesture
  // carry no value and go without it.
  const ZThreadMark::Scope mark(automating);
  CallHost(ToHost::Automate, call.identifier, 0, nullptr, static_cast<float>(call.value));
}

}  // namespace vst2
