/*
 * Loads a VST 2.4 effect and drives it through the function pointers in its effect struct. Calls
 * to the plug-in go through Call, apart from processing and parameter values, which have pointers
 * of their own. Calls from the plug-in arrive at the static OnHostCall, which finds the object
 * through the effect's host data and passes them to Answer. Prepare has to come before Process,
 * which delivers the MIDI queued by SendMIDI and then moves the transport that Answer reports.
 */
#include "tools/host/vst2_plugin.h"

#include <strings.h>

#include "core/base/exception.h"

using vst2::ToEffect;
using vst2::ToHost;

namespace {

/// A number with its "k", as texts like "-6.00 dB" and "1.5 kHz" begin. Nothing for other texts.
std::optional<double> LeadingNumber(const std::string& text) {
  // "1.5 kHz" gives 1.5, then the space is skipped and the "k" makes it 1500; "-6.00 dB" stays -6.
  // If strtod reads nothing, end stays at begin.
  const char* begin = text.c_str();
  char* end = nullptr;
  double number = std::strtod(begin, &end);
  if (end == begin) return {};
  while (*end == ' ') end++;
  return *end == 'k' ? number * 1000 : number;
}

vst2::Entry FindEntry(const Library& library) {
  void* found = library.Find(vst2::EntryName);
  if (!found) found = library.Find(vst2::OldEntryName);
  if (!found) throw ZException("The library has no VST 2.4 plug-in.");
  return reinterpret_cast<vst2::Entry>(found);
}

}  // namespace

ZLoadedVST2::ZLoadedVST2(const std::string& path) : library(LoadLibrary(path)) {
  Start(FindEntry(library));
}

ZLoadedVST2::ZLoadedVST2(vst2::Entry entry) {
  Start(entry);
}

void ZLoadedVST2::Start(vst2::Entry entry) {
  effect = entry(&OnHostCall);
  if (!effect || effect->magic != vst2::EffectMagic) throw ZException("The plug-in could not be created.");
  // Has to be set before Open, because the plug-in may call its host from there and OnHostCall
  // finds this object only through the slot.
  effect->hostData[0] = reinterpret_cast<intptr_t>(this);
  Call(ToEffect::Open);
  for (int i = 0; i < effect->parameters; i++)
    parameters.push_back({static_cast<uint32_t>(i), AskText(ToEffect::GetParameterName, i)});
}

ZLoadedVST2::~ZLoadedVST2() {
  if (!effect) return;
  // Processing is switched off before the effect is closed; after Close the effect must not be
  // used.
  Call(ToEffect::SetActive, 0, 0);
  Call(ToEffect::Close);
}

intptr_t ZLoadedVST2::Call(ToEffect opcode, int index, intptr_t value, void* data, float option) {
  return effect->dispatch(effect, static_cast<int32_t>(opcode), index, value, data, option);
}

std::string ZLoadedVST2::AskText(ToEffect opcode, int index) {
  // Zeroed, so a plug-in that writes nothing gives an empty text. There is room for 256 characters
  // and the terminator.
  char text[257] = {};
  Call(opcode, index, 0, text);
  return text;
}

void ZLoadedVST2::Prepare(double sampleRate, int largestBlock) {
  // Both values are stored before the calls, so that a plug-in asking for them meanwhile gets the
  // new ones. The rate and block size change only while the plug-in is switched off.
  rate = sampleRate;
  blockSize = largestBlock;
  Call(ToEffect::SetActive, 0, 0);
  Call(ToEffect::SetSampleRate, 0, 0, nullptr, static_cast<float>(sampleRate));
  Call(ToEffect::SetBlockSize, 0, largestBlock);
  Call(ToEffect::SetActive, 0, 1);
}

void ZLoadedVST2::Process(const float* const* inputs, float* const* outputs, int frames) {
  if (!midiInput.empty()) {
    // The event list is built by hand, as its length varies: two pointer-sized slots for the
    // header, then one pointer for each event. Three events take five slots.
    std::vector<intptr_t> list(2 + midiInput.size());
    for (size_t i = 0; i < midiInput.size(); i++) list[2 + i] = reinterpret_cast<intptr_t>(&midiInput[i]);
    auto* events = reinterpret_cast<vst2::EventList*>(list.data());
    events->count = static_cast<int32_t>(midiInput.size());
    Call(ToEffect::ProcessEvents, 0, 0, events);
    midiInput.clear();
  }
  effect->replace(effect, const_cast<float**>(inputs), const_cast<float**>(outputs), frames);
  // The sample count runs on even when the transport stands still, but the quarters move only
  // while it plays. At a tempo of 120 and a rate of 48000, 24000 frames add one quarter.
  time.samples += frames;
  if (transport.playing) transport.quarters += frames * transport.tempo / (60 * rate);
}

void ZLoadedVST2::SendMIDI(int frame, uint8_t status, uint8_t data1, uint8_t data2) {
  // Waits for the next Process; the frame counts from the start of that block.
  midiInput.push_back({.frame = frame, .data = {status, data1, data2}});
}

int ZLoadedVST2::GetTail() {
  // 1 stands for none, 0 for no statement.
  auto tail = static_cast<int>(Call(ToEffect::GetTailSize));
  return tail == 1 ? 0 : tail;
}

double ZLoadedVST2::GetValue(int index) {
  return effect->getParameter(effect, index);
}

void ZLoadedVST2::SetValue(int index, double value) {
  effect->setParameter(effect, index, static_cast<float>(value));
}

std::string ZLoadedVST2::GetText(int index) {
  std::string units = AskText(ToEffect::GetParameterLabel, index);
  std::string text = AskText(ToEffect::GetParameterDisplay, index);
  // "-6.00" with the label "dB" becomes "-6.00 dB", the form that SetText compares with.
  return units.empty() ? text : text + " " + units;
}

void ZLoadedVST2::SetText(int index, const std::string& text) {
  std::string copy = text;
  // Any result but 0 means that the plug-in read the text itself. It gets a copy because the
  // interface takes a pointer to writable text.
  if (Call(ToEffect::ParameterFromText, index, 0, copy.data())) return;
  // The interface lets a plug-in off reading texts, and most use that. Try values until the shown text fits: coarsely,
  // then around the best one.
  std::optional<double> wanted = LeadingNumber(text);
  double best = GetValue(index), smallest = INFINITY;
  auto search = [&](double from, double to) {
    // Tries 1001 evenly spaced values and stops early once the distance is 0. Each try really sets
    // the parameter, since the plug-in shows only its current value as text.
    constexpr int Steps = 1000;
    for (int i = 0; i <= Steps && smallest > 0; i++) {
      double value = from + (to - from) * i / Steps;
      if (value < 0 || value > 1) continue;
      SetValue(index, value);
      std::string shown = GetText(index);
      std::optional<double> number = LeadingNumber(shown);
      // The same text, whatever its case, is a perfect match. Otherwise the numbers decide: for "1
      // kHz", a shown "990 Hz" is 10 away. Texts without a number, such as "Off", can match only
      // as a whole.
      double distance = strcasecmp(shown.c_str(), text.c_str()) == 0 ? 0
                        : wanted && number                           ? std::abs(*number - *wanted)
                                                                     : INFINITY;
      // Among equally near values the first one stays.
      if (distance < smallest) {
        smallest = distance;
        best = value;
      }
    }
  };
  double before = best;
  search(0, 1);
  // The first pass has steps of 0.001, so this one covers one step to either side in steps of
  // 0.000002. Values outside 0 to 1 are skipped.
  if (wanted && smallest < INFINITY) search(best - 0.001, best + 0.001);
  // Without a match the old value comes back before the exception, as the search has left the last
  // try in place.
  SetValue(index, smallest < INFINITY ? best : before);
  if (smallest == INFINITY)
    throw ZException(ZString::FromUTF8("\"" + parameters.at(index).name + "\" has no value \"" + text + "\"."));
}

std::vector<uint8_t> ZLoadedVST2::SaveState() {
  uint8_t* data = nullptr;
  intptr_t size = Call(ToEffect::GetChunk, 0, 0, &data);
  if (size <= 0 || !data) throw ZException("The plug-in could not save its state.");
  // Copies the bytes, because the memory belongs to the plug-in.
  return {data, data + size};
}

bool ZLoadedVST2::LoadState(std::span<const uint8_t> state) {
  return Call(ToEffect::SetChunk, 0, static_cast<intptr_t>(state.size()), const_cast<uint8_t*>(state.data())) == 1;
}

std::optional<ZPoint> ZLoadedVST2::GetEditorSize() {
  vst2::Rectangle* rectangle = nullptr;
  // The plug-in points the rectangle to its own data, so nothing is freed here. A null rectangle
  // counts as no editor even when the call succeeds.
  if (!(effect->flags & vst2::HasEditor) || !Call(ToEffect::GetEditorRectangle, 0, 0, &rectangle) || !rectangle)
    return {};
  return ZPoint{rectangle->right - rectangle->left, rectangle->bottom - rectangle->top};
}

bool ZLoadedVST2::OpenEditor(uintptr_t parent) {
  return Call(ToEffect::OpenEditor, 0, 0, reinterpret_cast<void*>(parent)) != 0;
}

void ZLoadedVST2::CloseEditor() {
  Call(ToEffect::CloseEditor);
}

intptr_t ZLoadedVST2::OnHostCall(vst2::Effect* effect, int32_t opcode, int32_t index, intptr_t value, void* data,
                                 float option) {
  auto* host = effect ? reinterpret_cast<ZLoadedVST2*>(effect->hostData[0]) : nullptr;
  if (host) return host->Answer(static_cast<ToHost>(opcode), index, value, data, option);
  // Calls from within the entry: the host does not know the effect yet.
  return static_cast<ToHost>(opcode) == ToHost::GetVersion ? vst2::InterfaceVersion : 0;
}

intptr_t ZLoadedVST2::Answer(ToHost opcode, int index, intptr_t value, void* data, float option) {
  switch (opcode) {
    case ToHost::GetVersion:
      return vst2::InterfaceVersion;
    case ToHost::Automate:
      // Modulators tell of their output without gestures.
      ReportEdit(index, option, !parameters.at(index).name.ends_with("Automated value"));
      return 0;
    case ToHost::BeginEdit:
    case ToHost::EndEdit:
      ReportGesture(index, opcode == ToHost::BeginEdit);
      return 1;
    case ToHost::ResizeEditor:
      // The width comes as the index and the height as the value.
      return onResize({index, static_cast<int>(value)});
    case ToHost::GetTime:
      time.sampleRate = rate;
      time.quarters = transport.quarters;
      time.tempo = transport.tempo;
      time.numerator = transport.numerator;
      time.denominator = transport.denominator;
      // The quarter at which the current bar begins. In 3/4 at quarter 7, two bars are complete,
      // so this is 6.
      time.barStart = std::floor(transport.quarters * transport.denominator / 4 / transport.numerator) *
                      transport.numerator * 4 / transport.denominator;
      time.flags = vst2::QuartersValid | vst2::TempoValid | vst2::BarsValid | vst2::SignatureValid |
                   (transport.playing ? vst2::Playing : 0);
      // The plug-in reads the struct after this call returns, so it has to be a member and not a
      // local.
      return reinterpret_cast<intptr_t>(&time);
    case ToHost::ProcessEvents: {
      auto* events = static_cast<vst2::EventList*>(data);
      // Events are copied and pile up over the blocks; Process does not clear them.
      for (int i = 0; i < events->count; i++) midiOutput.push_back(*events->events[i]);
      return 1;
    }
    case ToHost::IOChanged:
      // Nothing to update: the channel counts and the latency are read from the effect whenever
      // they are asked for.
      return 1;
    case ToHost::UpdateDisplay:
      stateChanges++;
      return 1;
    case ToHost::GetSampleRate:
      return static_cast<intptr_t>(rate);
    case ToHost::GetBlockSize:
      return blockSize;
    case ToHost::GetProcessLevel:
      return offline ? vst2::OfflineLevel : 0;
    case ToHost::GetVendor:
    case ToHost::GetProduct:
      std::strcpy(static_cast<char*>(data), "Host");
      return 1;
    default:
      return 0;
  }
}
