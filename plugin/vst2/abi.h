#pragma once

#include <cstddef>
#include <cstdint>

/// What a VST 2.4 host and a plug-in exchange in memory on 64-bit Linux. Only numbers and records, no behaviour:
/// the plug-in's adapter and our own small host both read this.
namespace vst2 {

struct Effect;

/// Both directions: host to plug-in through Effect::dispatch, plug-in to host through the callback of the entry.
using Dispatch = intptr_t (*)(Effect* effect, int32_t opcode, int32_t index, intptr_t value, void* data, float option);
using Process = void (*)(Effect* effect, float** inputs, float** outputs, int32_t frames);
using ProcessDouble = void (*)(Effect* effect, double** inputs, double** outputs, int32_t frames);
/// The library's export. Null refuses the host.
using Entry = Effect* (*)(Dispatch host);

constexpr const char* EntryName = "VSTPluginMain";
constexpr const char* OldEntryName = "main";

/// Four characters as a number, the first one most significant.
constexpr int32_t FourCharacters(const char (&text)[5]) {
  uint32_t result = 0;
  for (int i = 0; i < 4; i++) result = result << 8 | static_cast<unsigned char>(text[i]);
  return static_cast<int32_t>(result);
}

constexpr int32_t EffectMagic = FourCharacters("VstP");

enum EffectFlags : int32_t {
  HasEditor = 1,
  CanReplace = 16,
  StateIsChunk = 32,
  IsSynth = 256,
};

/// Stays at one address from the entry until Close. Hosts read counts, flags and delay at any time.
struct Effect {
  int32_t magic = EffectMagic;
  Dispatch dispatch = nullptr;
  Process accumulate = nullptr;  // adds to the outputs; never the same function as `replace`
  void (*setParameter)(Effect* effect, int32_t index, float value) = nullptr;
  float (*getParameter)(Effect* effect, int32_t index) = nullptr;
  int32_t programs = 0;
  int32_t parameters = 0;
  int32_t inputs = 0;
  int32_t outputs = 0;
  int32_t flags = 0;
  intptr_t hostData[2] = {};  // the host's own
  int32_t delay = 0;          // frames
  int32_t quality[2] = {};
  float ioRatio = 1.0f;
  void* object = nullptr;  // the plug-in's own
  void* user = nullptr;
  int32_t identifier = 0;
  int32_t version = 0;
  Process replace = nullptr;
  ProcessDouble replaceDouble = nullptr;
  char reserved[56] = {};
};
static_assert(sizeof(Effect) == 192 && offsetof(Effect, flags) == 56 && offsetof(Effect, delay) == 80 &&
              offsetof(Effect, object) == 96 && offsetof(Effect, identifier) == 112 &&
              offsetof(Effect, replace) == 120);

/// From the host to the plug-in.
enum class ToEffect : int32_t {
  Open = 0,
  Close = 1,  // the record is gone afterwards
  SetProgram = 2,
  GetProgram = 3,
  GetProgramName = 5,
  GetParameterLabel = 6,
  GetParameterDisplay = 7,
  GetParameterName = 8,
  SetSampleRate = 10,
  SetBlockSize = 11,
  SetActive = 12,
  GetEditorRectangle = 13,
  OpenEditor = 14,
  CloseEditor = 15,
  EditorIdle = 19,
  Identify = 22,
  GetChunk = 23,
  SetChunk = 24,
  ProcessEvents = 25,
  CanBeAutomated = 26,
  ParameterFromText = 27,
  GetProgramNameIndexed = 29,
  ConnectInput = 31,
  ConnectOutput = 32,
  GetInputProperties = 33,
  GetOutputProperties = 34,
  GetCategory = 35,
  SetSpeakerArrangement = 42,
  SetBlockSizeAndSampleRate = 43,
  SetBypass = 44,
  GetEffectName = 45,
  GetVendor = 47,
  GetProduct = 48,
  GetVendorVersion = 49,
  CanDo = 51,
  GetTailSize = 52,
  KeysRequired = 57,
  GetInterfaceVersion = 58,
  KeyDown = 59,
  KeyUp = 60,
  GetCurrentMidiProgram = 63,
  GetSpeakerArrangement = 69,
  StartProcess = 71,
  StopProcess = 72,
  SetTotalSamples = 73,
  SetPrecision = 77,
};

/// From the plug-in to the host.
enum class ToHost : int32_t {
  Automate = 0,
  GetVersion = 1,  // with a null effect during the entry; 0: no usable host
  WantEvents = 6,
  GetTime = 7,
  ProcessEvents = 8,
  IOChanged = 13,  // counts or delay
  ResizeEditor = 15,
  GetSampleRate = 16,
  GetBlockSize = 17,
  GetProcessLevel = 23,
  GetVendor = 32,
  GetProduct = 33,
  GetVendorVersion = 34,
  CanDo = 37,
  GetLanguage = 38,
  UpdateDisplay = 42,
  BeginEdit = 43,
  EndEdit = 44,
};

/// The answer to GetProcessLevel while the host renders a file.
constexpr int32_t OfflineLevel = 4;

constexpr int32_t InterfaceVersion = 2400;
constexpr int32_t IdentifyAnswer = FourCharacters("NvEf");
constexpr int32_t EffectCategory = 1;
constexpr int32_t SynthCategory = 2;

enum TimeFlags : int32_t {
  TransportChanged = 1,
  Playing = 2,
  CycleActive = 4,
  AutomationWrite = 64,
  AutomationRead = 128,
  QuartersValid = 512,
  TempoValid = 1024,
  BarsValid = 2048,
  CycleValid = 4096,
  SignatureValid = 8192,
};

struct TimeInfo {
  double samples;
  double sampleRate;
  double nanoseconds;
  double quarters;
  double tempo;
  double barStart;  // quarter notes, as all positions below
  double cycleStart;
  double cycleEnd;
  int32_t numerator;
  int32_t denominator;
  int32_t smpteOffset;
  int32_t smpteRate;
  int32_t toNextClock;
  int32_t flags;  // TimeFlags: which fields hold
};
static_assert(sizeof(TimeInfo) == 88 && offsetof(TimeInfo, flags) == 84);

constexpr int32_t MidiEventType = 1;

struct MidiEvent {
  int32_t type = MidiEventType;
  int32_t size = 32;
  int32_t frame = 0;  // in the coming block
  int32_t flags = 0;
  int32_t noteLength = 0;
  int32_t noteOffset = 0;
  uint8_t data[4] = {};
  int8_t detune = 0;
  uint8_t releaseVelocity = 0;
  uint8_t reserved[2] = {};
};
static_assert(sizeof(MidiEvent) == 32);

/// Real lists hold `count` pointers, not one.
struct EventList {
  int32_t count;
  intptr_t reserved;
  MidiEvent* events[1];  // of any type: look at `type` first
};
static_assert(offsetof(EventList, events) == 16);

struct Rectangle {
  int16_t top, left, bottom, right;
};

enum PinFlags : int32_t { PinActive = 1, PinStereo = 2, PinArrangementValid = 4 };

struct PinProperties {
  char label[64];
  int32_t flags;
  int32_t arrangement;
  char shortLabel[8];
  char reserved[48];
};
static_assert(sizeof(PinProperties) == 128);

constexpr int32_t MonoArrangement = 0;
constexpr int32_t StereoArrangement = 1;
constexpr int32_t Music80Arrangement = 25;

/// The head of a speaker arrangement; a record for each speaker follows.
struct SpeakerArrangement {
  int32_t type;
  int32_t channels;
};

}  // namespace vst2
