/*
 * Presents one plug-in to a VST 3 host as a single counted object that answers for its buses,
 * state, parameters, processing setup and editor view. Values that the host sets wait in `edits`
 * until a block, a save or an idle editor brings them into the plug-in. News from the plug-in goes
 * the other way: it is put into `calls`, and a flush hands it to the host through Deliver. That
 * path for parameters, state and latency opens with setComponentHandler, which supplies both the
 * handler and the thread to flush on. Controller calls that run through Serve flush once their
 * answer is ready.
 */
#include "plugin/vst3/component.h"

#include "core/base/byte_buffer.h"
#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/text/formatter.h"
#include "core/values/unit_text.h"
#include "platform/clock.h"
#include "platform/thread.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/host/embedded_editor.h"
#include "plugin/host/instance_removal.h"
#include "plugin/host/known_hosts.h"
#include "plugin/host/state_transfer.h"
#include "plugin/vst3/factory.h"
#include "plugin/vst3/view.h"

namespace vst3 {
namespace {

// In bytes: 64 * 1,048,576 = 67,108,864. setState refuses a stream that is longer.
constexpr size_t LargestState = 64 << 20;

/// Empty when the host doesn't tell.
std::u16string AskHostName(FUnknown* context) {
  void* found = nullptr;
  if (!context || context->queryInterface(IHostApplication::ID.data(), &found) != Ok || !found) return {};
  auto* const application = static_cast<IHostApplication*>(found);
  // A VST 3 name has room for 128 units. The extra zeroed one ends the string even if the host
  // fills all of them, and a host that writes nothing leaves an empty name.
  char16_t name[129] = {};
  application->getName(name);
  application->release();
  return name;
}

/// The host has something to save.
void MarkDirty(IComponentHandler& host) {
  // setDirty belongs to the second version of the handler interface, so a host that lacks it isn't
  // told. A successful query hands over a reference, which has to be released here.
  void* found = nullptr;
  if (host.queryInterface(IComponentHandler2::ID.data(), &found) != Ok || !found) return;
  auto* const newer = static_cast<IComponentHandler2*>(found);
  newer->setDirty(1);
  newer->release();
}

}  // namespace

// Members are built in the order of their declaration, not of this list. `edits` and `calls` come
// before `plugin` there, so they still read from `owned`; whatever follows the move has to use
// `plugin`. The extra place in `edits` is for the bypass.
ZAudioPluginVST3Adapter::ZAudioPluginVST3Adapter(std::unique_ptr<ZAudioPlugin> owned,
                                                 std::unique_ptr<ZEmbeddedEditor> (*createEditor)(ZAudioPlugin&))
    : edits(owned->GetParameterCount() + 1),
      calls(
          owned->GetParameterCount(), [this](const ZHostCall& call) { Deliver(call); },
          ZHostCalls::Delivery::FlushOnly),
      plugin(std::move(owned)),
      listedCount(plugin->GetParameterCount()),
      inputs(plugin->GetInputBuses(), StereoArrangement),
      outputs(plugin->GetOutputBuses(), StereoArrangement) {
  // Room is set aside up front, so that the first 256 events need no allocation.
  midiOutput.reserve(256);
  // Taken before a host can change anything. getParameterInfo gives these as defaults for
  // parameters without a user default.
  for (int i = 0; i < plugin->GetParameterCount(); i++)
    startingValues.push_back(static_cast<float>(plugin->GetParameter(i)));
  if (createEditor) editor = createEditor(*plugin);
  // Comes last, because from here on the plug-in can call back into this object.
  plugin->SetHost(this);
}

ZAudioPluginVST3Adapter::~ZAudioPluginVST3Adapter() {
  calls.Finish();
}

// The body runs first and its result is kept in a local. The flush can let the host drop its last
// reference, so nothing of this object is touched after it.
template <class Answer, class Body>
Answer ZAudioPluginVST3Adapter::Serve(Answer failure, Body&& body) {
  const Answer answer = Guarded(failure, std::forward<Body>(body));
  FlushOnHostThread();
  return answer;
}

// Delivers only on the thread that setComponentHandler has noted. Until then `hostThread` is 0 and
// calls stay where they are.
void ZAudioPluginVST3Adapter::FlushOnHostThread() {
  // Qtractor loses an edit that it gets while it sets that parameter. Its run loop comes soon.
  if (hostThread != CurrentThreadId() || (calls.spacing && shownView)) return;
  addRef();  // the host may drop its last reference from inside a call
  Guarded([this] { calls.Flush(); });
  // May destroy this object, so it has to stay the last statement.
  release();
}

Result ZAudioPluginVST3Adapter::queryInterface(const uint8_t* identifier, void** object) {
  if (!object) return InvalidArgument;
  *object = nullptr;
  // `self` keeps its interface type until it becomes a void pointer. Each interface has its own
  // address inside this object, and the host casts the pointer straight back to the interface it
  // asked for.
  auto offer = [&](const Identifier& known, auto* self) {
    if (!*object && IsSameIdentifier(identifier, known)) *object = self;
  };
  // Several bases derive from FUnknown, so the cast has to name one. Using IComponent each time
  // gives a host that compares identities the same pointer, whichever interface it asks through.
  offer(FUnknown::ID, static_cast<IComponent*>(this));
  offer(IPluginBase::ID, static_cast<IComponent*>(this));
  offer(IComponent::ID, static_cast<IComponent*>(this));
  offer(IAudioProcessor::ID, static_cast<IAudioProcessor*>(this));
  offer(IEditController::ID, static_cast<IEditController*>(this));
  offer(IConnectionPoint::ID, static_cast<IConnectionPoint*>(this));
  offer(IMidiMapping::ID, static_cast<IMidiMapping*>(this));
  if (!*object) return NoInterface;
  addRef();
  return Ok;
}

uint32_t ZAudioPluginVST3Adapter::release() {
  // The count is read once, from the atomic decrement itself, so just one caller sees it reach
  // zero even if two threads release together.
  uint32_t left = --references;
  if (left > 0) return left;
  // Calls to the host end before the handler goes. The handler is released here rather than in the
  // destructor, so the host gets its object back without waiting for RemoveInstance to run the
  // deletion.
  Guarded([this] {
    calls.Finish();
    handler.Set(nullptr);
    RemoveInstance([this] { delete this; });
  });
  return 0;
}

// Hosts that see component and controller as two objects start and end this one twice.
Result ZAudioPluginVST3Adapter::initialize(FUnknown* context) {
  if (initialized) return Ok;
  return Guarded(False, [&] {
    const std::u16string host = AskHostName(context);
    // Turns on the exception in FlushOnHostThread, which holds calls back while a view is shown.
    if (host == NameOfQtractor) calls.spacing = SpacingForQtractor;
    if (host == NameOfArdour) {
      // The host then sees the first parameters and the bypass, without controllers. The rest
      // still exist: IsKnownParameter accepts them, and Edit reports their changes as a changed
      // state. Taking the minimum keeps a repeated start harmless.
      listedCount = std::min(listedCount, MostParametersForArdour);
      listedControllers = 0;
      latencyCalls = std::make_unique<ZWorker>();
    }
    // Refills the arrangements but keeps the number of buses, which comes from the plug-in.
    // Together with the format and rate below, this is a working setup until the host sends its
    // own.
    for (auto* buses : {&inputs, &outputs}) std::fill(buses->begin(), buses->end(), StereoArrangement);
    plugin->SetProcessingFormat(2, 2);
    plugin->SetHostSampleRate(44100);
    // Stays false after a failure, so the host's next attempt runs the whole setup again instead
    // of returning early.
    initialized = plugin->InitProcessing();
    return initialized ? Ok : False;
  });
}

Result ZAudioPluginVST3Adapter::terminate() {
  return Guarded(False, [this] {
    latencyCalls.reset();  // it may be calling the handler
    handler.Set(nullptr);
    initialized = false;
    return Ok;
  });
}

Result ZAudioPluginVST3Adapter::setState(IBStream* stream) {
  if (!stream) return InvalidArgument;
  FlushOnHostThread();  // the host takes older edits before the state that replaces them
  return Serve(False, [&] {
    std::vector<uint8_t> state;
    uint8_t piece[1024];
    for (;;) {
      // Some hosts report the end as a failure, others as a success without bytes.
      int32_t count = 0;
      // The result is ignored on purpose and the count alone decides. It starts at 0 for each
      // piece, so a host that leaves it untouched ends the loop.
      stream->read(piece, sizeof piece, &count);
      if (count <= 0) break;
      // A host may report more than it was asked for; the limit keeps the copy inside `piece`.
      state.insert(state.end(), piece, piece + std::min<int32_t>(count, sizeof piece));
      // Returns before anything is loaded, so an oversized state leaves the plug-in as it was.
      if (state.size() > LargestState) return False;
    }
    LoadHostState(*plugin, state);
    // Follows the load, because values that the host set earlier belong to the state that has just
    // been replaced.
    edits.OverrideAll();
    return Ok;
  });
}

Result ZAudioPluginVST3Adapter::getState(IBStream* stream) {
  if (!stream) return InvalidArgument;
  return Serve(False, [&] {
    // Values set since the last block are still waiting in `edits`. Without this step the save
    // would miss them.
    ApplyEdits();
    ZByteBuffer state = SaveHostState(*plugin);
    for (std::span<const uint8_t> rest = state.View(); !rest.empty();) {
      // Some hosts take everything and do not tell how much that was.
      const auto all = static_cast<int32_t>(rest.size());
      int32_t written = all;
      Result result = stream->write(const_cast<uint8_t*>(rest.data()), all, &written);
      // A count of zero has to fail as well, or the loop would offer the same bytes forever.
      if (result != Ok || written <= 0) return False;
      // Continues after a partial write: of 3000 bytes with 1000 written, the next round offers
      // 2000. The minimum covers hosts that claim more than they were given.
      rest = rest.subspan(std::min(written, all));
    }
    return Ok;
  });
}

int32_t ZAudioPluginVST3Adapter::getBusCount(int32_t media, int32_t direction) {
  if (media == Audio) return static_cast<int32_t>((direction == Input ? inputs : outputs).size());
  // The flags convert to 0 or 1, so there is at most one event bus in each direction.
  if (media == Events) return direction == Input ? plugin->acceptsMIDIInput : plugin->producesMIDIOutput;
  return 0;
}

Result ZAudioPluginVST3Adapter::getBusInfo(int32_t media, int32_t direction, int32_t index, BusInfo* info) {
  if (!info || index < 0 || index >= getBusCount(media, direction)) return InvalidArgument;
  *info = {media, direction};
  bool isMain = index == 0;
  if (media == Audio) {
    // The index was checked against the same list through getBusCount, so the arrangement is
    // found.
    info->channels = CountChannels(*FindArrangement(direction, index));
    SetField(info->name, direction == Output ? u"Stereo Out" : isMain ? u"Stereo In" : u"Sidechain");
  } else {
    info->channels = 16;
    SetField(info->name, direction == Output ? u"Midi Out" : u"Midi In");
  }
  info->type = isMain ? MainBus : AuxiliaryBus;
  // A side-chain starts inactive; the host has to switch it on.
  info->flags = isMain ? BusActiveByDefault : 0;
  return Ok;
}

Result ZAudioPluginVST3Adapter::activateBus(int32_t media, int32_t direction, int32_t index, uint8_t) {
  // Checks that the bus exists and stores nothing. Whether a bus is active isn't remembered here.
  return index >= 0 && index < getBusCount(media, direction) ? Ok : InvalidArgument;
}

Result ZAudioPluginVST3Adapter::setActive(uint8_t state) {
  // Switching off needs no work; the sound is started afresh on the next activation.
  if (!state) return Ok;
  return Guarded(False, [this] {
    // While the mark is set, ReportLatency stays quiet, since InitProcessing may report a latency
    // that the host is going to ask for anyway.
    ZThreadMark::Scope mark(activating);
    plugin->BeginSound();
    return plugin->InitProcessing() ? Ok : False;
  });
}

const Arrangement* ZAudioPluginVST3Adapter::FindArrangement(int32_t direction, int32_t index) const {
  const auto& buses = direction == Input ? inputs : outputs;
  return index >= 0 && index < static_cast<int32_t>(buses.size()) ? &buses[index] : nullptr;
}

Result ZAudioPluginVST3Adapter::getBusArrangement(int32_t direction, int32_t index, Arrangement* arrangement) {
  const Arrangement* found = FindArrangement(direction, index);
  if (!arrangement || !found) return InvalidArgument;
  *arrangement = *found;
  return Ok;
}

// As many channels out as in, and no more than a group has; a mono input may also feed both sides of a stereo output. A
// side-chain may have its own number; a host that leaves it unconnected may ask for none, and then the bus stays as it
// is.
Result ZAudioPluginVST3Adapter::setBusArrangements(Arrangement* newInputs, int32_t inputCount, Arrangement* newOutputs,
                                                   int32_t outputCount) {
  if (inputCount < 0 || inputCount > static_cast<int32_t>(inputs.size()) || outputCount < 0 ||
      outputCount > static_cast<int32_t>(outputs.size()) || (inputCount && !newInputs) || (outputCount && !newOutputs))
    return False;
  // Works on copies, so a refused request changes nothing. For example, with a main input and a
  // side-chain, the request {mono, none} in and {stereo} out keeps the side-chain's arrangement,
  // gives 1 channel in and 2 out, and is accepted if a bus may have 2 channels. The plug-in is
  // then set to 2 in and 2 out.
  return Guarded(False, [&] {
    auto nextInputs = inputs, nextOutputs = outputs;
    // Only the side-chains may be left empty. An empty main input is taken over as it is and then
    // fails the comparison with the output below.
    for (int i = 0; i < inputCount; i++)
      if (i == 0 || newInputs[i]) nextInputs[i] = newInputs[i];
    std::copy_n(newOutputs, outputCount, nextOutputs.begin());

    int most = plugin->GetChannelsPerBus();
    int channels = CountChannels(nextOutputs[0]);
    // A plug-in without audio inputs has nothing to match, so the output's own count stands in.
    int inputChannels = nextInputs.empty() ? channels : CountChannels(nextInputs[0]);
    bool fits = channels > 0 && (inputChannels == channels || (inputChannels == 1 && channels == 2));
    for (const auto& buses : {nextInputs, nextOutputs})
      for (Arrangement bus : buses) fits = fits && CountChannels(bus) <= most;
    if (!fits) return False;
    // In place: hosts may ask for the buses on another thread meanwhile.
    std::ranges::copy(nextInputs, inputs.begin());
    std::ranges::copy(nextOutputs, outputs.begin());
    plugin->SetProcessingFormat(channels, channels);
    return Ok;
  });
}

uint32_t ZAudioPluginVST3Adapter::getLatencySamples() {
  return Guarded(0u, [this] { return static_cast<uint32_t>(std::max(plugin->GetLatencySamples(), 0)); });
}

uint32_t ZAudioPluginVST3Adapter::getTailSamples() {
  return Guarded(0u, [this] {
    int tail = plugin->GetTailSamples();
    // A negative tail means that the sound doesn't end by itself. It has to be caught before the
    // cast, which would turn it into some huge number.
    return tail < 0 ? InfiniteTail : static_cast<uint32_t>(tail);
  });
}

Result ZAudioPluginVST3Adapter::setupProcessing(ProcessSetup* setup) {
  // Written as a negated comparison so that NaN, which fails every comparison, is refused too.
  // Infinity passes that test and needs the second one.
  if (!setup || !(setup->sampleRate > 100) || !std::isfinite(setup->sampleRate)) return InvalidArgument;
  if (canProcessSampleSize(setup->sampleSize) != Ok) return False;
  return Guarded(False, [&] {
    // Rounds to a whole rate: 44099.6 becomes 44100.
    plugin->SetHostSampleRate(std::floor(setup->sampleRate + 0.5));
    plugin->SetMaxBlockSize(setup->largestBlock);
    isSetUpOffline = setup->mode == Offline;
    plugin->SetOffline(isSetUpOffline);
    return plugin->InitProcessing() ? Ok : False;
  });
}

// Parameters: the plug-in's own, the bypass, then a parameter for each MIDI controller.

int32_t ZAudioPluginVST3Adapter::getParameterCount() {
  // The one in the middle is the bypass.
  return listedCount + 1 + listedControllers;
}

bool ZAudioPluginVST3Adapter::IsKnownParameter(uint32_t parameter) const {
  // The subtraction is unsigned: an identifier just below the first controller wraps to 4294967295
  // and fails, so one comparison checks both ends. Parameters beyond `listedCount` count as known
  // too.
  return parameter < static_cast<uint32_t>(plugin->GetParameterCount()) || parameter == ZHostInput::Bypass ||
         parameter - ZHostInput::FirstController < ZHostInput::ControllerCount;
}

Result ZAudioPluginVST3Adapter::getParameterInfo(int32_t index, ParameterInfo* info) {
  if (!info || index < 0 || index >= getParameterCount()) return InvalidArgument;
  return Serve(False, [&] {
    *info = {};
    // With 10 listed parameters, indexes 0 to 9 are the plug-in's own and equal their identifiers,
    // 10 is the bypass, and 11 is the first controller. Controllers keep empty flags, so they
    // aren't offered for automation.
    if (index < listedCount) {
      info->identifier = index;
      SetField(info->title, plugin->GetParameterID(index).ToWide());
      // A switch gets one step, which means two values. Zero steps stand for a continuous range.
      info->steps = plugin->GetParameterType(index) == ZParameterType::Switch;
      info->defaultValue = plugin->FindAutomationAdapter(index)->hasUserDefault
                               ? static_cast<float>(plugin->GetParameterDefaultValue(index))
                               : startingValues[index];
      info->flags = CanAutomate;
    } else if (index == listedCount) {
      info->identifier = ZHostInput::Bypass;
      SetField(info->title, u"Bypass");
      info->steps = 1;
      info->flags = CanAutomate | IsBypass;
    } else {
      int controller = index - listedCount - 1;
      info->identifier = ZHostInput::FirstController + controller;
      SetField(info->title, Format("Controller {0}", controller + 1).ToWide());
    }
    return Ok;
  });
}

Result ZAudioPluginVST3Adapter::getParamStringByValue(uint32_t parameter, double value, char16_t* text) {
  if (!text || !IsKnownParameter(parameter)) return InvalidArgument;
  return Serve(False, [&] {
    ZString shown = parameter == ZHostInput::Bypass            ? ZString(value > 0.5 ? "On" : "Off")
                    : parameter >= ZHostInput::FirstController ? ZString::FromDouble(value, 4)
                                                               : plugin->GetParameterValueNameFrom01(parameter, value);
    // VST 3 gives the text 128 units: 127 for characters and one for the terminator, which the
    // copy below includes.
    std::u16string wide = shown.Mid(0, 127).ToWide();
    std::copy_n(wide.c_str(), wide.size() + 1, text);
    return Ok;
  });
}

Result ZAudioPluginVST3Adapter::getParamValueByString(uint32_t parameter, char16_t* text, double* value) {
  if (!text || !value || !IsKnownParameter(parameter)) return InvalidArgument;
  return Serve(False, [&] {
    // Text that is no number counts as 0. For the bypass, "on" and "0.7" give 1 and "off" gives 0;
    // for a controller, "3" is limited to 1.
    ZString typed = ZString::FromWide(text);
    if (parameter == ZHostInput::Bypass)
      *value = EqualNoCase(typed, "On") || ReadNumber(typed).value_or(0) > 0.5;
    else if (parameter >= ZHostInput::FirstController)
      *value = std::clamp(ReadNumber(typed).value_or(0), 0.0, 1.0);
    else
      *value = plugin->ParseParameterValueName(parameter, typed);
    return Ok;
  });
}

double ZAudioPluginVST3Adapter::getParamNormalized(uint32_t parameter) {
  return Serve(0.0, [&]() -> double {
    int slot = FindEditSlot(parameter);
    // A waiting edit goes before the plug-in's own value, so the host reads back what it has just
    // set even if no block has run since.
    if (auto edit = slot < 0 ? std::nullopt : edits.Find(slot)) return *edit;
    if (parameter == ZHostInput::Bypass) return plugin->IsBypassed();
    return parameter < ZHostInput::FirstController ? plugin->GetParameterForHost(parameter) : 0;
  });
}

Result ZAudioPluginVST3Adapter::setParamNormalized(uint32_t parameter, double value) {
  if (!IsKnownParameter(parameter)) return InvalidArgument;
  return Serve(False, [&] {
    const int slot = FindEditSlot(parameter);
    // Controllers have no slot. Their values are accepted but not kept, and getParamNormalized
    // answers 0 for them.
    return slot < 0 || edits.Set(slot, value) ? Ok : InvalidArgument;
  });
}

int ZAudioPluginVST3Adapter::FindEditSlot(uint32_t parameter) const {
  // With 10 parameters of its own, the plug-in has slots 0 to 9 and the bypass has slot 10. The
  // size given to `edits` in the constructor has to match.
  int own = plugin->GetParameterCount();
  return parameter == ZHostInput::Bypass          ? own
         : parameter < static_cast<uint32_t>(own) ? static_cast<int>(parameter)
                                                  : -1;
}

template <class Function>
void ZAudioPluginVST3Adapter::ApplyEdit(int slot, Function&& apply) {
  const std::optional<double> edit = edits.Find(slot);
  if (!edit) return;
  apply(*edit);
  // Marked after `apply`, so an edit whose application throws isn't marked. The applied value goes
  // along because the host may have set another one meanwhile.
  edits.MarkTaken(slot, *edit);
}

void ZAudioPluginVST3Adapter::ApplyEdits() {
  const int own = plugin->GetParameterCount();
  for (int i = 0; i < own; i++)
    ApplyEdit(i, [&](double value) {
      // Skips a value that the plug-in doesn't regard as new, so it isn't set again.
      if (plugin->IsNewToHost(i, value)) plugin->SetParameterFromHost(i, value);
    });
  ApplyEdit(own, [&](double value) { plugin->SetBypass(value > 0.5); });
}

// Hosts send no blocks to a plug-in that they have switched off, but the user still wants to see what it is set to.
void ZAudioPluginVST3Adapter::BeforeEditorUpdate() {
  // The flag is read and cleared in one step, so a block that ends in between isn't lost. The time
  // is that of this look, not of the block itself.
  if (hasRunBlock.exchange(false)) lastBlock = GetMilliseconds();
  // While blocks keep running, they take the edits; this steps in once none has been noticed for
  // the whole waiting time.
  if (GetMilliseconds() - lastBlock >= HostPatienceMilliseconds) Guarded([this] { ApplyEdits(); });
}

Result ZAudioPluginVST3Adapter::setComponentHandler(IComponentHandler* next) {
  // Whichever thread calls this counts as the host's GUI thread from now on. It is noted before
  // Serve, so that the flush at its end already works.
  hostThread = CurrentThreadId();
  return Serve(False, [&] {
    handler.Set(next);
    return Ok;
  });
}

Result ZAudioPluginVST3Adapter::getMidiControllerAssignment(int32_t, int16_t, int16_t controller, uint32_t* parameter) {
  // Bus and channel play no part: a controller leads to the same parameter on all of them.
  if (!parameter || controller < 0 || controller >= ZHostInput::ControllerCount) return False;
  *parameter = ZHostInput::FirstController + controller;
  return Ok;
}

void ZAudioPluginVST3Adapter::Edit(uint32_t parameter, double value) {
  Guarded([&] {
    // Done before sending and even without a handler, so that an older value from the host doesn't
    // undo the plug-in's own change.
    edits.Override(FindEditSlot(parameter), value);
    // A host can't place an edit of a parameter it has no entry for. With 100 listed of 120, a
    // change to number 110 is sent as a changed state, so the host still knows there is something
    // to save.
    const bool isListed = parameter == ZHostInput::Bypass || parameter < static_cast<uint32_t>(listedCount);
    Send(isListed ? ZHostCall{ZHostCall::Kind::Edit, static_cast<int>(parameter), value}
                  : ZHostCall{ZHostCall::Kind::StateChanged});
  });
}

// A host that has given no handler yet asks for all values and the latency by itself.
void ZAudioPluginVST3Adapter::Send(const ZHostCall& call) {
  if (handler) calls.Send(call);
}

void ZAudioPluginVST3Adapter::SendAutomation(int identifier, double value) {
  if (identifier >= 0 && identifier < plugin->GetParameterCount()) Edit(identifier, value);
}

void ZAudioPluginVST3Adapter::SendModulation(int identifier, double value) {
  // Modulation of an unlisted parameter is dropped here. Through SendAutomation it would report a
  // changed state for each movement.
  if (identifier < listedCount) SendAutomation(identifier, value);
}

void ZAudioPluginVST3Adapter::SendBypassAutomation(bool bypass) {
  Edit(ZHostInput::Bypass, bypass);
}

void ZAudioPluginVST3Adapter::SendStateChange() {
  Guarded([this] { Send({ZHostCall::Kind::StateChanged}); });
}

void ZAudioPluginVST3Adapter::ReportLatency(int) {
  // The number itself isn't passed on; the host is told of a change and fetches the value with
  // getLatencySamples.
  if (activating.IsSet()) return;
  Guarded([this] { Send({ZHostCall::Kind::LatencyChanged}); });
}

bool ZAudioPluginVST3Adapter::ChangeEditorSize(int width, int height) {
  if (!plugin->IsEditorOpen()) return false;
  // Bypasses Send, because a resize goes to the shown view and needs no handler. The answer true
  // means that the request was passed on, not that the host has granted it.
  calls.Send({.kind = ZHostCall::Kind::ResizeEditor, .size = {width, height}});
  return true;
}

void ZAudioPluginVST3Adapter::Deliver(const ZHostCall& call) {
  switch (call.kind) {
    case ZHostCall::Kind::BeginEdit:
      // With does nothing if the handler has gone since the call was sent. It holds a reference
      // but no lock, so the host may call back or replace the handler from inside.
      handler.With([&](IComponentHandler& host) { host.beginEdit(call.identifier); });
      break;
    case ZHostCall::Kind::EndEdit:
      handler.With([&](IComponentHandler& host) { host.endEdit(call.identifier); });
      break;
    case ZHostCall::Kind::Edit: {
      const ZThreadMark::Scope mark(editing);
      handler.With([&](IComponentHandler& host) { host.performEdit(call.identifier, call.value); });
      break;
    }
    case ZHostCall::Kind::StateChanged:
      handler.With([](IComponentHandler& host) { MarkDirty(host); });
      break;
    case ZHostCall::Kind::LatencyChanged: {
      const auto tell = [this] {
        handler.With([](IComponentHandler& host) { host.restartComponent(LatencyChanged); });
      };
      // The posted function uses `handler` later, on the worker. That is why terminate ends the
      // worker before it clears the handler.
      if (latencyCalls)
        latencyCalls->Post(tell, "latency");
      else
        tell();
      break;
    }
    case ZHostCall::Kind::ResizeEditor:
      // The view may have closed since the request was made.
      if (shownView) shownView->RequestSize(call.size);
      break;
  }
}

IPlugView* ZAudioPluginVST3Adapter::createView(const char* name) {
  // "editor" is the one view name that VST 3 defines.
  if (!editor || !name || std::string_view(name) != "editor") return nullptr;
  return Serve(static_cast<IPlugView*>(nullptr), [this] { return new ZEditor(*this); });
}

}  // namespace vst3
