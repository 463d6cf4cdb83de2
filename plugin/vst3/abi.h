/*
 * Fixes the binary form in which the two sides call each other: fixed-width fields, with asserts
 * on the larger records so that a field of the wrong width stops the build. A host gets the
 * factory through GetFactory, creates objects from it, and reaches their other interfaces by
 * passing an ID to queryInterface. Setup calls settle buses, sample rate and largest block; after
 * that each block arrives as one ProcessData, which ties together audio, parameter queues, events
 * and song position. Edits made in the plug-in go the other way, through IComponentHandler.
 */
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

/// What a VST 3 host and a plug-in exchange in memory on 64-bit Linux. Only interfaces, records and numbers, no
/// behaviour: the plug-in's adapter and our own small host both read this.
///
/// Interfaces are tables of functions: their operations stand in the table's order, and none has a virtual destructor,
/// which would shift the table. No exception may leave an operation.
namespace vst3 {

using Identifier = std::array<uint8_t, 16>;

/// The 16 bytes of four words, each with its most significant byte first.
constexpr Identifier MakeIdentifier(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  Identifier result{};
  const uint32_t words[] = {a, b, c, d};
  // Shifts of 24, 16, 8 and 0 take a word apart from the top. For FUnknown, byte 8 is 0xC0000000
  // >> 24 = 0xC0 and byte 15 is 0x46.
  for (int i = 0; i < 16; i++) result[i] = static_cast<uint8_t>(words[i / 4] >> (24 - i % 4 * 8));
  return result;
}

using Result = int32_t;
// Success is 0 and False is 1, so compare a result with Ok; tested as a bool it reads the wrong
// way round.
constexpr Result NoInterface = -1;
constexpr Result Ok = 0;
constexpr Result False = 1;
constexpr Result InvalidArgument = 2;
constexpr Result NotImplemented = 3;

// The enumerations are unscoped, so their values pass as the int32_t that the operations take,
// without a cast. Their names therefore share the namespace and must not collide.
enum MediaType : int32_t { Audio = 0, Events = 1 };
enum Direction : int32_t { Input = 0, Output = 1 };
enum BusType : int32_t { MainBus = 0, AuxiliaryBus = 1 };
enum SampleSize : int32_t { Sample32 = 0, Sample64 = 1 };

constexpr uint32_t BusActiveByDefault = 1;
// Goes into FactoryInfo::flags; ManyInstances below is for the cardinality of a class, and
// InfiniteTail is an answer of getTailSamples.
constexpr int32_t UnicodeFactory = 16;
constexpr int32_t ManyInstances = 0x7FFFFFFF;
constexpr uint32_t InfiniteTail = 0xFFFFFFFF;

enum ParameterFlags : int32_t { CanAutomate = 1, IsBypass = 65536 };
// Passed to restartComponent; on LatencyChanged the host asks getLatencySamples again.
enum RestartFlags : int32_t { LatencyChanged = 8 };

/// One bit a speaker.
using Arrangement = uint64_t;
// A speaker bit of its own, not the left one of stereo, so mono is no subset of StereoArrangement.
constexpr Arrangement MonoArrangement = 0x80000;
constexpr Arrangement StereoArrangement = 0x3;
constexpr Arrangement Surround51Arrangement = 0x3F;
constexpr Arrangement Music80Arrangement = 0x737;
constexpr int CountChannels(Arrangement arrangement) {
  // 0x737 has 3 + 2 + 3 bits set, which makes 8 channels. Different arrangements can give the same
  // count, so the count does not identify one.
  return std::popcount(arrangement);
}

struct FactoryInfo {
  char vendor[64];
  char url[256];
  char email[128];
  int32_t flags;
};
static_assert(sizeof(FactoryInfo) == 452);

struct ClassInfo {
  Identifier identifier;
  int32_t cardinality;
  char category[32];
  char name[64];
};
static_assert(sizeof(ClassInfo) == 116);

// Inheritance puts the new fields behind the 116 bytes of ClassInfo, whose layout has no padding
// at its end: 116 + 4 + 128 + 3 * 64 = 440.
struct ClassInfo2 : ClassInfo {
  uint32_t flags;
  char subCategories[128];
  char vendor[64];
  char version[64];
  char sdkVersion[64];
};
static_assert(sizeof(ClassInfo2) == 440);

// Repeats the fields instead of deriving, since `name` is wider here and moves all that follows.
// The two category texts stay in single bytes.
struct ClassInfoW {
  Identifier identifier;
  int32_t cardinality;
  char category[32];
  char16_t name[64];
  uint32_t flags;
  char subCategories[128];
  char16_t vendor[64];
  char16_t version[64];
  char16_t sdkVersion[64];
};
static_assert(sizeof(ClassInfoW) == 696);

struct BusInfo {
  int32_t media;
  int32_t direction;
  int32_t channels;
  char16_t name[128];
  int32_t type;
  uint32_t flags;
};
static_assert(sizeof(BusInfo) == 276);

struct RoutingInfo {
  int32_t media;
  int32_t bus;
  int32_t channel;
};

/// Of ProcessSetup::mode: the host renders a file, and may wait.
constexpr int32_t Offline = 2;

struct ProcessSetup {
  int32_t mode;
  int32_t sampleSize;
  int32_t largestBlock;
  // Three 4-byte fields end at 12; alignment moves this one to 16, hence the size of 24.
  double sampleRate;
};
static_assert(sizeof(ProcessSetup) == 24);

struct AudioBus {
  int32_t channels;
  uint64_t silence;  // a bit a channel
  // One pointer for each channel. The type fits Sample32; with Sample64 the same place would lead
  // to doubles.
  float** buffers;
};
static_assert(sizeof(AudioBus) == 24);

// Playing and CycleActive tell what the transport does; the others tell whether a field may be
// read. Without TempoValid, for example, `tempo` means nothing.
enum ContextFlags : uint32_t {
  Playing = 2,
  CycleActive = 4,
  QuartersValid = 512,
  TempoValid = 1024,
  BarsValid = 2048,
  CycleValid = 4096,
  SignatureValid = 8192,
};

struct ProcessContext {
  uint32_t state;  // ContextFlags: which fields hold
  double sampleRate;
  int64_t samples;
  int64_t nanoseconds;
  int64_t continuousSamples;
  double quarters;
  double barStart;  // quarter notes
  double cycleStart;
  double cycleEnd;
  double tempo;
  int32_t numerator;
  int32_t denominator;
  uint32_t chord;
  int32_t smpteOffset;
  uint32_t frameRate[2];
  int32_t toNextClock;
};
// `state` and its padding take 8 bytes and the nine 8-byte fields 72, which puts `numerator` at
// 80. The offset is checked as well because the size alone would miss two swapped fields of
// different width.
static_assert(sizeof(ProcessContext) == 112 && offsetof(ProcessContext, numerator) == 80);

enum EventType : uint16_t { NoteOn = 0, NoteOff = 1, Data = 2 };

struct Event {
  struct NoteOnData {
    int16_t channel;
    int16_t pitch;
    float tuning;
    float velocity;  // 0 to 1
    int32_t length;
    int32_t note;  // -1: none
  };
  // Not the order of NoteOnData: `velocity` stands where that has `tuning`, so look at `type`
  // before reading either.
  struct NoteOffData {
    int16_t channel;
    int16_t pitch;
    float velocity;
    int32_t note;
    float tuning;
  };
  struct ByteData {
    uint32_t size;
    uint32_t kind;
    // Copying an Event copies this pointer, not the bytes behind it.
    const uint8_t* bytes;
  };

  int32_t bus;
  int32_t frame;
  double quarters;
  uint16_t flags;
  uint16_t type;
  // `type` tells which member holds. The members need 20, 16 and 16 bytes; `size` sets the room to
  // 24, and its alignment moves the union from offset 20 to 24.
  union {
    NoteOnData noteOn;
    NoteOffData noteOff;
    ByteData data;
    uint64_t size[3];
  };
};
static_assert(sizeof(Event) == 48 && offsetof(Event, noteOn) == 24);

struct ParameterInfo {
  uint32_t identifier;
  char16_t title[128];
  char16_t shortTitle[128];
  char16_t units[128];
  // Counts the steps between values, not the values: 3 steps give the four normalized values 0,
  // 1/3, 2/3 and 1.
  int32_t steps;  // 0 continuous, 1 switch
  double defaultValue;
  int32_t unit;
  int32_t flags;
};
static_assert(sizeof(ParameterInfo) == 792);

struct ViewRect {
  int32_t left, top, right, bottom;
};

// The base of all interfaces here, so each table starts with these three operations and a pointer
// to an interface can be asked for the others. Objects end through release, not delete: there is
// no virtual destructor.
struct FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x00000000, 0x00000000, 0xC0000000, 0x00000046);
  /// Adds a reference to what it returns; stores null when there is none.
  virtual Result queryInterface(const uint8_t* identifier, void** object) = 0;
  virtual uint32_t addRef() = 0;
  virtual uint32_t release() = 0;
};

// The plug-in's interfaces.

struct IPluginFactory : FUnknown {
  // Hides the inherited ID. An interface that left this line out would still compile, and would
  // pass for its base in queryInterface.
  static constexpr Identifier ID = MakeIdentifier(0x7A4D811C, 0x52114A1F, 0xAED9D2EE, 0x0B43BF9F);
  virtual Result getFactoryInfo(FactoryInfo* info) = 0;
  virtual int32_t countClasses() = 0;
  virtual Result getClassInfo(int32_t index, ClassInfo* info) = 0;
  // Both identifiers point to 16 bytes; no length is passed. The caller owns one reference to the
  // object that it gets.
  virtual Result createInstance(const uint8_t* classIdentifier, const uint8_t* interfaceIdentifier, void** object) = 0;
};

// Each later factory extends the table of the one before, so one object and one pointer can serve
// all three versions.
struct IPluginFactory2 : IPluginFactory {
  static constexpr Identifier ID = MakeIdentifier(0x0007B650, 0xF24B4C0B, 0xA464EDB9, 0xF00B2ABB);
  virtual Result getClassInfo2(int32_t index, ClassInfo2* info) = 0;
};

struct IPluginFactory3 : IPluginFactory2 {
  static constexpr Identifier ID = MakeIdentifier(0x4555A2AB, 0xC1234E57, 0x9B122910, 0x36878931);
  virtual Result getClassInfoUnicode(int32_t index, ClassInfoW* info) = 0;
  virtual Result setHostContext(FUnknown* context) = 0;
};

struct IPluginBase : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x22888DDB, 0x156E45AE, 0x8358B348, 0x08190625);
  // Comes before other use of the object, and terminate after it, before the last release.
  virtual Result initialize(FUnknown* context) = 0;
  virtual Result terminate() = 0;
};

/// Where a host keeps states. Its position may lie anywhere in a larger file: read and write from there.
struct IBStream : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0xC3BF6EA2, 0x30994752, 0x9B6BF990, 0x1EE33E9B);
  // `done` receives the number of bytes moved, which may be less than `count`. A count is 32 bits
  // wide and signed, so larger data takes several calls.
  virtual Result read(void* buffer, int32_t count, int32_t* done) = 0;
  virtual Result write(void* buffer, int32_t count, int32_t* done) = 0;
  virtual Result seek(int64_t position, int32_t mode, int64_t* result) = 0;
  virtual Result tell(int64_t* position) = 0;
};

// The processing half of a plug-in: its buses, its activation and its state. The controller may be
// a separate object, which the host finds through getControllerClassId.
struct IComponent : IPluginBase {
  static constexpr Identifier ID = MakeIdentifier(0xE831FF31, 0xF2D54301, 0x928EBBEE, 0x25697802);
  virtual Result getControllerClassId(uint8_t* identifier) = 0;
  virtual Result setIoMode(int32_t mode) = 0;
  virtual int32_t getBusCount(int32_t media, int32_t direction) = 0;
  virtual Result getBusInfo(int32_t media, int32_t direction, int32_t index, BusInfo* info) = 0;
  virtual Result getRoutingInfo(RoutingInfo* input, RoutingInfo* output) = 0;
  virtual Result activateBus(int32_t media, int32_t direction, int32_t index, uint8_t state) = 0;
  virtual Result setActive(uint8_t state) = 0;
  virtual Result setState(IBStream* stream) = 0;
  virtual Result getState(IBStream* stream) = 0;
};

// Declared ahead because the record, defined at the end, points to interfaces that come later.
struct ProcessData;

struct IAudioProcessor : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x42043F99, 0xB7DA453C, 0xA569E79D, 0x9AAEC33D);
  // On a refusal the host can ask getBusArrangement for what the plug-in uses instead.
  virtual Result setBusArrangements(Arrangement* inputs, int32_t inputCount, Arrangement* outputs,
                                    int32_t outputCount) = 0;
  virtual Result getBusArrangement(int32_t direction, int32_t index, Arrangement* arrangement) = 0;
  virtual Result canProcessSampleSize(int32_t size) = 0;
  virtual uint32_t getLatencySamples() = 0;
  // Comes while the component is inactive. The usual order is setupProcessing, setActive(1),
  // setProcessing(1), then the blocks, and the reverse to stop.
  virtual Result setupProcessing(ProcessSetup* setup) = 0;
  virtual Result setProcessing(uint8_t state) = 0;
  virtual Result process(ProcessData* data) = 0;
  virtual uint32_t getTailSamples() = 0;
};

struct IComponentHandler : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x93A0BEA3, 0x0BD045DB, 0x8E890B0C, 0xC1E46AC6);
  // Each begin needs its end, with the edits between them, so that the host can record them as one
  // gesture. Values are normalized, from 0 to 1.
  virtual Result beginEdit(uint32_t parameter) = 0;
  virtual Result performEdit(uint32_t parameter, double value) = 0;
  virtual Result endEdit(uint32_t parameter) = 0;
  virtual Result restartComponent(int32_t flags) = 0;
};

// An optional extension: ask the host's handler for it through queryInterface, and be ready for
// NoInterface.
struct IComponentHandler2 : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0xF040B4B3, 0xA36045EC, 0xABCDC045, 0xB4D5A2CC);
  virtual Result setDirty(uint8_t state) = 0;
  virtual Result requestOpenEditor(const char* name) = 0;
  virtual Result startGroupEdit() = 0;
  virtual Result finishGroupEdit() = 0;
};

struct IPlugView;

struct IEditController : IPluginBase {
  static constexpr Identifier ID = MakeIdentifier(0xDCD7BBE3, 0x7742448D, 0xA874AACC, 0x979C759E);
  // Receives what the component's getState wrote, so that the controller shows the same values.
  // setState below is for the controller's own data.
  virtual Result setComponentState(IBStream* stream) = 0;
  virtual Result setState(IBStream* stream) = 0;
  virtual Result getState(IBStream* stream) = 0;
  virtual int32_t getParameterCount() = 0;
  // Takes an index from 0 to the count less one, whereas the operations below take the
  // `identifier` found in the record.
  virtual Result getParameterInfo(int32_t index, ParameterInfo* info) = 0;
  /// `text` holds 128 characters.
  virtual Result getParamStringByValue(uint32_t parameter, double value, char16_t* text) = 0;
  virtual Result getParamValueByString(uint32_t parameter, char16_t* text, double* value) = 0;
  virtual double normalizedParamToPlain(uint32_t parameter, double value) = 0;
  virtual double plainParamToNormalized(uint32_t parameter, double value) = 0;
  virtual double getParamNormalized(uint32_t parameter) = 0;
  virtual Result setParamNormalized(uint32_t parameter, double value) = 0;
  virtual Result setComponentHandler(IComponentHandler* handler) = 0;
  virtual IPlugView* createView(const char* name) = 0;
};

struct IMessage;

// Links component and controller when they are separate objects; the host connects each to the
// other.
struct IConnectionPoint : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x70A4156F, 0x6E6E4026, 0x989148BF, 0xAA60D8D1);
  virtual Result connect(IConnectionPoint* other) = 0;
  virtual Result disconnect(IConnectionPoint* other) = 0;
  virtual Result notify(IMessage* message) = 0;
};

// Event has no type for incoming controllers. The host asks here which parameter stands for one,
// and sends its movements as parameter changes.
struct IMidiMapping : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0xDF0FF9F7, 0x49B74669, 0xB63AB732, 0x7ADBF5E5);
  virtual Result getMidiControllerAssignment(int32_t bus, int16_t channel, int16_t controller, uint32_t* parameter) = 0;
};

struct IPlugFrame : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x367FAF01, 0xAFA94693, 0x8D4DA2A0, 0xED0882A3);
  // The plug-in asks through this; the host then answers with onSize on the view.
  virtual Result resizeView(IPlugView* view, ViewRect* size) = 0;
};

/// The platform type of a view whose parent is the number of an X window.
constexpr const char* X11WindowType = "X11EmbedWindowID";

struct IPlugView : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x5BC32507, 0xD06049EA, 0xA6151B52, 0x2B755B29);
  virtual Result isPlatformTypeSupported(const char* type) = 0;
  // With X11WindowType the pointer itself carries the window's number: convert it to an integer,
  // don't follow it.
  virtual Result attached(void* parent, const char* type) = 0;
  virtual Result removed() = 0;
  virtual Result onWheel(float distance) = 0;
  virtual Result onKeyDown(char16_t character, int16_t key, int16_t modifiers) = 0;
  virtual Result onKeyUp(char16_t character, int16_t key, int16_t modifiers) = 0;
  virtual Result getSize(ViewRect* size) = 0;
  virtual Result onSize(ViewRect* size) = 0;
  virtual Result onFocus(uint8_t state) = 0;
  virtual Result setFrame(IPlugFrame* frame) = 0;
  virtual Result canResize() = 0;
  // Adjusts the rectangle in place to a size that the view accepts.
  virtual Result checkSizeConstraint(ViewRect* size) = 0;
};

struct IEventHandler : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x561E65C9, 0x13A0496F, 0x813A2C35, 0x654D7983);
  // Runs on the host's GUI thread, so a handler that blocks here stops the host's interface too.
  virtual void onFDIsSet(int32_t descriptor) = 0;
};

struct ITimerHandler;

// The host's interfaces.

/// The event loop of the host's GUI thread. A view's frame offers it.
struct IRunLoop : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x18C35366, 0x97764F1A, 0x9C5B8385, 0x7A871389);
  virtual Result registerEventHandler(IEventHandler* handler, int32_t descriptor) = 0;
  // Needed before the handler goes away, or the loop would call an object that no longer exists.
  virtual Result unregisterEventHandler(IEventHandler* handler) = 0;
  virtual Result registerTimer(ITimerHandler* handler, uint64_t milliseconds) = 0;
  virtual Result unregisterTimer(ITimerHandler* handler) = 0;
};

struct IHostApplication : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x58E595CC, 0xDB2D4969, 0x8B6AAF8C, 0x36A664E5);
  // The buffer has room for 128 characters; the call carries no length.
  virtual Result getName(char16_t* name) = 0;
  virtual Result createInstance(const uint8_t* classIdentifier, const uint8_t* interfaceIdentifier, void** object) = 0;
};

struct IParamValueQueue : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x01263A18, 0xED074F6F, 0x98C9D356, 0x4686F9BA);
  virtual uint32_t getParameterId() = 0;
  virtual int32_t getPointCount() = 0;
  // `frame` counts from the start of the block, and points stand in order of time, so the last one
  // holds the value at the end.
  virtual Result getPoint(int32_t index, int32_t* frame, double* value) = 0;
  virtual Result addPoint(int32_t frame, double value, int32_t* index) = 0;
};

/// The queues that it hands out carry no reference.
struct IParameterChanges : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0xA4779663, 0x0BB64A56, 0xB44384A8, 0x466FEB9D);
  virtual int32_t getParameterCount() = 0;
  // The index counts the queues of this block, not the parameters of the plug-in; getParameterId
  // tells whose queue it is.
  virtual IParamValueQueue* getParameterData(int32_t index) = 0;
  virtual IParamValueQueue* addParameterData(const uint32_t* parameter, int32_t* index) = 0;
};

struct IEventList : FUnknown {
  static constexpr Identifier ID = MakeIdentifier(0x3A2C4214, 0x346349FE, 0xB2C4F397, 0xB9695A44);
  virtual int32_t getEventCount() = 0;
  virtual Result getEvent(int32_t index, Event* event) = 0;
  virtual Result addEvent(Event* event) = 0;
};

// Holds for the duration of one process call. A host may leave the interfaces and `context` null,
// and may send 0 frames just to pass on parameter changes.
struct ProcessData {
  int32_t mode;
  int32_t sampleSize;
  int32_t frames;
  int32_t inputCount;
  int32_t outputCount;
  AudioBus* inputs;
  AudioBus* outputs;
  IParameterChanges* parametersIn;
  IParameterChanges* parametersOut;
  IEventList* eventsIn;
  IEventList* eventsOut;
  ProcessContext* context;
};
// Five 4-byte fields and 4 bytes of padding make 24; six pointers later `context` stands at 72.
static_assert(sizeof(ProcessData) == 80 && offsetof(ProcessData, context) == 72);

// The library's exports.

using ModuleEntry = bool (*)(void* library);
using ModuleExit = bool (*)();
using GetFactory = IPluginFactory* (*)();

}  // namespace vst3
