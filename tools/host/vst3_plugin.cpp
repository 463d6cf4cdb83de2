/*
 * Runs a VST 3 plug-in: the module starts the library and creates the component, and the loaded
 * plug-in sets it up, processes blocks and shows its editor. Parameters are addressed by index
 * from outside and by the plug-in's own identifiers within, with the parameter list translating.
 * MIDI and controller changes gather in the event list and the parameter changes until the next
 * Process hands them over. Prepare must come before Process, and the editor's view is created on
 * first need and kept until CloseEditor.
 */
#include "tools/host/vst3_plugin.h"

#include <filesystem>

#include "core/base/exception.h"

namespace {

/// The library in a bundle carries the bundle's name.
std::string FindLibrary(const std::string& path) {
  // Made absolute so that a path such as "." has a name too. A path that is no directory is taken
  // as the library itself.
  std::filesystem::path bundle = std::filesystem::absolute(path);
  if (!std::filesystem::is_directory(bundle)) return path;
  // A trailing slash leaves the file name empty, and the parent is then the bundle itself.
  // "/x/Gain.vst3/" leads to "/x/Gain.vst3/Contents/x86_64-linux/Gain.so".
  if (!bundle.has_filename()) bundle = bundle.parent_path();
  return bundle / "Contents" / "x86_64-linux" / bundle.stem().concat(".so");
}

std::string ToText(const char16_t* text) {
  return ZString::FromWide(text).ToUTF8();
}

}  // namespace

ZVST3Module::ZVST3Module(const std::string& path) : library(LoadLibrary(FindLibrary(path))) {
  auto entry = reinterpret_cast<vst3::ModuleEntry>(library.Find("ModuleEntry"));
  auto getFactory = reinterpret_cast<vst3::GetFactory>(library.Find("GetPluginFactory"));
  // ModuleExit is looked up now, so that the destructor can call it without a check.
  if (!entry || !getFactory || !library.Find("ModuleExit")) throw ZException("The library has no VST 3 plug-in.");
  // The library has to be started before its factory is asked for.
  if (!entry(library.GetHandle())) throw ZException("The library refuses to start.");
  factory = ZReference(getFactory());
  if (!factory) throw ZException("The library has no VST 3 plug-in.");
}

ZVST3Module::~ZVST3Module() {
  // The factory's code lies in the library, so it is released before the library is told to shut
  // down.
  factory.Reset();
  reinterpret_cast<vst3::ModuleExit>(library.Find("ModuleExit"))();
}

ZReference<vst3::IComponent> ZVST3Module::CreateComponent() {
  for (int i = 0; i < factory->countClasses(); i++) {
    vst3::ClassInfo info{};
    // A factory may also list other classes, such as separate controllers. The first audio class
    // that can be created is taken.
    if (factory->getClassInfo(i, &info) != vst3::Ok || std::string_view(info.category) != "Audio Module Class")
      continue;
    void* object = nullptr;
    if (factory->createInstance(info.identifier.data(), vst3::IComponent::ID.data(), &object) == vst3::Ok)
      return ZReference(static_cast<vst3::IComponent*>(object));
  }
  throw ZException("The plug-in could not be created.");
}

ZLoadedVST3::ZLoadedVST3(const std::string& path) : module(path), component(module.CreateComponent()) {
  if (component->initialize(&application) != vst3::Ok) throw ZException("The plug-in could not start.");
  processor = ZReference<vst3::IAudioProcessor>::Query(component.Get());
  // Asked of the component itself, so a plug-in whose controller is a separate object is refused
  // below.
  controller = ZReference<vst3::IEditController>::Query(component.Get());
  if (!processor || !controller) throw ZException("The plug-in does not process sound.");
  // The callbacks are in place before the plug-in gets the handler, so its first report already
  // arrives. Reports carry the parameter's identifier, not its index.
  handler.onGesture = [this](uint32_t parameter, bool begins) { ReportGesture(parameter, begins); };
  handler.onEdit = [this](uint32_t parameter, double value) { ReportEdit(parameter, value); };
  handler.song.onDirty = [this] { stateChanges++; };
  frame.onResize = [this](vst3::ViewRect size) { return onResize({size.right - size.left, size.bottom - size.top}); };
  controller->setComponentHandler(&handler);

  vst3::ClassInfo info{};
  vst3::FactoryInfo vendor{};
  module.factory->getClassInfo(0, &info);
  module.factory->getFactoryInfo(&vendor);
  name = info.name;
  maker = vendor.vendor;
  for (int i = 0; i < controller->getParameterCount(); i++) {
    vst3::ParameterInfo parameter{};
    controller->getParameterInfo(i, &parameter);
    // The identifier is the plug-in's choice and need not equal the index, so the methods below
    // look it up here.
    parameters.push_back({parameter.identifier, ToText(parameter.title)});
  }
}

ZLoadedVST3::~ZLoadedVST3() {
  if (!controller) return;
  // Goes backwards through the setup: the view goes first, then processing stops, the component is
  // switched off and the handler is taken away. Terminate is last, as the component may not be
  // used after it.
  CloseEditor();
  processor->setProcessing(0);
  component->setActive(0);
  controller->setComponentHandler(nullptr);
  component->terminate();
}

int ZLoadedVST3::CountChannels(vst3::Direction direction) {
  int channels = 0;
  for (int i = 0; i < component->getBusCount(vst3::Audio, direction); i++) {
    vst3::BusInfo info{};
    component->getBusInfo(vst3::Audio, direction, i, &info);
    // Counts over all buses: a stereo input with a mono side chain gives 3.
    channels += info.channels;
  }
  return channels;
}

void ZLoadedVST3::Prepare(double sampleRate, int largestBlock) {
  rate = sampleRate;
  // The interface allows a new setup only while the component is inactive, so both states are
  // switched off first and on again in the opposite order.
  processor->setProcessing(0);
  component->setActive(0);
  vst3::ProcessSetup setup{offline ? vst3::Offline : 0, vst3::Sample32, largestBlock, sampleRate};
  if (processor->setupProcessing(&setup) != vst3::Ok) throw ZException("The plug-in refuses the sample rate.");
  // Switches on all audio buses, including side chains that are off by default, because Process
  // supplies channels for each of them.
  for (auto direction : {vst3::Input, vst3::Output})
    for (int i = 0; i < component->getBusCount(vst3::Audio, direction); i++)
      component->activateBus(vst3::Audio, direction, i, 1);
  if (component->setActive(1) != vst3::Ok) throw ZException("The plug-in could not start.");
  processor->setProcessing(1);
}

void ZLoadedVST3::Process(const float* const* inputs, float* const* outputs, int frames) {
  // Splits the flat list of channels among the buses in their order. With buses of 2 and 1
  // channels, the first starts at channel 0 and the second at channel 2. The caller's list must
  // therefore be as long as CountChannels says.
  auto makeBuses = [&](vst3::Direction direction, float** channels) {
    std::vector<vst3::AudioBus> buses;
    for (int i = 0; i < component->getBusCount(vst3::Audio, direction); i++) {
      vst3::BusInfo info{};
      component->getBusInfo(vst3::Audio, direction, i, &info);
      buses.push_back({info.channels, 0, channels});
      channels += info.channels;
    }
    return buses;
  };
  auto inputBuses = makeBuses(vst3::Input, const_cast<float**>(inputs));
  auto outputBuses = makeBuses(vst3::Output, const_cast<float**>(outputs));
  vst3::ProcessContext context{};
  // The flags name the fields that the plug-in may read. The position is that of the block's first
  // frame, as the transport moves only after the call.
  context.state = vst3::QuartersValid | vst3::TempoValid | vst3::SignatureValid |
                  (transport.playing ? static_cast<uint32_t>(vst3::Playing) : 0);
  context.sampleRate = rate;
  context.quarters = transport.quarters;
  context.tempo = transport.tempo;
  context.numerator = transport.numerator;
  context.denominator = transport.denominator;
  // Afterwards the list holds just the events of this block.
  eventOutput.events.clear();
  vst3::ProcessData data{};
  data.mode = offline ? vst3::Offline : 0;
  data.frames = frames;
  data.inputCount = static_cast<int32_t>(inputBuses.size());
  data.outputCount = static_cast<int32_t>(outputBuses.size());
  // Points into the local vectors, which therefore have to live until process returns.
  data.inputs = inputBuses.data();
  data.outputs = outputBuses.data();
  data.parametersIn = &changes;
  data.eventsIn = &eventInput;
  data.eventsOut = &eventOutput;
  data.context = &context;
  if (processor->process(&data) != vst3::Ok) throw ZException("The plug-in could not process a block.");
  // Emptied only after success, so events and changes stay queued if the block fails.
  eventInput.events.clear();
  changes.Clear();
  // A tempo of 90 at a rate of 48000 moves 1.5 quarters in 48000 frames.
  if (transport.playing) transport.quarters += frames * transport.tempo / (60 * rate);
}

void ZLoadedVST3::SendMIDI(int frame, uint8_t status, uint8_t data1, uint8_t data2) {
  // The low four bits are the channel and the high four the kind: 0x93 is a note on for channel 3,
  // counted from 0. Kinds without a case below are dropped.
  auto channel = static_cast<int16_t>(status & 15);
  vst3::Event event{};
  event.frame = frame;
  switch (status >> 4) {
    case 8:
      event.type = vst3::NoteOff;
      event.noteOff = {channel, data1, data2 / 127.0f, -1, 0};
      return eventInput.events.push_back(event);
    case 9:
      event.type = vst3::NoteOn;
      // VST 3 wants the velocity from 0 to 1, so 127 becomes 1.
      event.noteOn = {channel, data1, 0, data2 / 127.0f, 0, -1};
      return eventInput.events.push_back(event);
    case 11: {
      // Controllers travel as parameters.
      uint32_t parameter = 0;
      auto mapping = ZReference<vst3::IMidiMapping>::Query(component.Get());
      // Without a mapping interface, or for a controller that the plug-in doesn't map, the message
      // is dropped.
      if (mapping && mapping->getMidiControllerAssignment(0, channel, data1, &parameter) == vst3::Ok)
        changes.Add(parameter, data2 / 127.0, frame);
    }
  }
}

double ZLoadedVST3::GetValue(int index) {
  return controller->getParamNormalized(parameters.at(index).identifier);
}

void ZLoadedVST3::SetValue(int index, double value) {
  // A block without frames hands over changes alone.
  ZHostParameterChanges now;
  // A list of its own, so that controller changes waiting for the next Process stay there.
  now.Add(parameters.at(index).identifier, value);
  vst3::ProcessData data{};
  data.parametersIn = &now;
  processor->process(&data);
}

std::string ZLoadedVST3::GetText(int index) {
  char16_t text[128] = {};
  controller->getParamStringByValue(parameters.at(index).identifier, GetValue(index), text);
  return ToText(text);
}

void ZLoadedVST3::SetText(int index, const std::string& text) {
  std::u16string wide = ZString::FromUTF8(text).ToWide();
  double value = 0;
  // The plug-in reads the text itself, and nothing has changed yet if it can't. The text is a
  // local copy because the interface takes a writable pointer.
  if (controller->getParamValueByString(parameters.at(index).identifier, wide.data(), &value) != vst3::Ok)
    throw ZException(ZString::FromUTF8("\"" + parameters.at(index).name + "\" has no value \"" + text + "\"."));
  SetValue(index, value);
}

std::vector<uint8_t> ZLoadedVST3::SaveState() {
  ZHostStream stream;
  if (component->getState(&stream) != vst3::Ok) throw ZException("The plug-in could not save its state.");
  // The bytes are a member of the local stream, not a local themselves, so without the move they
  // would be copied.
  return std::move(stream.bytes);
}

bool ZLoadedVST3::LoadState(std::span<const uint8_t> state) {
  ZHostStream stream(state);
  return component->setState(&stream) == vst3::Ok;
}

bool ZLoadedVST3::CreateView() {
  // GetEditorSize and OpenEditor share one view, so the size is that of the editor which is
  // opened.
  if (view) return true;
  view = ZReference(controller->createView("editor"));
  if (view && view->isPlatformTypeSupported(vst3::X11WindowType) != vst3::Ok) view.Reset();
  // The view gets its frame before it is attached, as it may ask for the run loop or a new size
  // while it opens.
  if (view) view->setFrame(&frame);
  return static_cast<bool>(view);
}

std::optional<ZPoint> ZLoadedVST3::GetEditorSize() {
  vst3::ViewRect size{};
  if (!CreateView() || view->getSize(&size) != vst3::Ok) return {};
  return ZPoint{size.right - size.left, size.bottom - size.top};
}

bool ZLoadedVST3::OpenEditor(uintptr_t parent) {
  return CreateView() && view->attached(reinterpret_cast<void*>(parent), vst3::X11WindowType) == vst3::Ok;
}

void ZLoadedVST3::CloseEditor() {
  if (!view) return;
  view->removed();
  // The view may outlive this reference if the plug-in holds one, so it must let go of the frame
  // first.
  view->setFrame(nullptr);
  view.Reset();
}

ZPoint ZLoadedVST3::ResizeEditor(ZPoint wish) {
  vst3::ViewRect size{0, 0, wish.x, wish.y};
  // The plug-in may change the size to one it allows, say 500 by 300 to 600 by 360, and the view
  // then gets that one.
  if (view && view->canResize() == vst3::Ok && view->checkSizeConstraint(&size) == vst3::Ok) view->onSize(&size);
  // Gives the size the view really has, which is the old one if it can't be resized. The wish
  // comes back only when there is no size to read.
  return GetEditorSize().value_or(wish);
}
