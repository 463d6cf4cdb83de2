/*
 * Plays the part of a VST3 host towards an adapter that wraps a test plugin. Parameters, events
 * and time go in through process, and a MIDI listener, a recording component handler and event
 * lists catch what comes out. The fixture sets the adapter up in the order of a host: initialize,
 * component handler, processing setup, activation. What the plugin has to tell the host waits
 * until the host calls in, so many tests call getParamNormalized just to have it delivered. The
 * Ardour tests give the adapter a host with that name and check what changes for it.
 */
#include "plugin/vst3/component.h"

#include <future>

#include "platform/clock.h"
#include "plugin/host/known_hosts.h"
#include "tests/plugin/test_plugin.h"
#include "tools/host/vst3_host.h"

namespace {

// The adapter owns the plugin, and the fixture keeps a bare pointer to it, valid until the adapter
// is released. Handler and listener are members, so they outlive the destructor's body, in which
// the adapter shuts down.
struct VST3Adapter : testing::Test {
  struct Listener : ZMIDIProcessorBase {
    void ProcessNote(const ZNoteRecord& note) override { notes.push_back(note); }
    void ProcessPitchBend(int, double, int, double value) override { pitchBend = value; }
    bool ProcessMIDIController(int, double, int, int number, double value) override {
      controllers.push_back({number, value});
      return true;
    }
    std::vector<ZNoteRecord> notes;
    std::vector<std::pair<int, double>> controllers;
    double pitchBend = 0;
  };

  VST3Adapter() {
    auto owned = std::make_unique<TestPlugin>(2);
    plugin = owned.get();
    // The parameter has to exist before the adapter is built around the plugin. It gets index 0,
    // which the tests also use as its VST3 identifier.
    CreateCustomParameter(*plugin, record, "", 0);
    plugin->UpdateAutomationAdapters();
    plugin->Attach(listener);
    adapter = new vst3::ZAudioPluginVST3Adapter(std::move(owned));
    adapter->initialize(nullptr);
    adapter->setComponentHandler(&handler);
    // Blocks have at most 64 frames at 48 kHz. The buffer in Play has the same length, so no test
    // may ask for more.
    vst3::ProcessSetup setup{0, vst3::Sample32, 64, 48000};
    adapter->setupProcessing(&setup);
    adapter->setActive(1);
  }
  ~VST3Adapter() override {
    // The adapter is reference counted: release gives up the reference that new began with. It
    // must come last, since nothing may touch the adapter after it.
    adapter->terminate();
    adapter->release();
  }

  // Sends one block through the adapter. Input and output share one bus, and both channels share
  // one buffer, so the plugin works in place. The events in eventsIn go along with each call and
  // are not cleared here: a test that plays twice must clear them itself or its notes start again.
  void Play(ZHostParameterChanges* changes = nullptr, int frames = 64) {
    float samples[64] = {1};
    float* channels[] = {samples, samples};
    vst3::AudioBus bus{2, 0, channels};
    vst3::ProcessData data{};
    data.frames = frames;
    data.inputCount = data.outputCount = 1;
    data.inputs = data.outputs = &bus;
    data.parametersIn = changes;
    data.eventsIn = &eventsIn;
    data.eventsOut = eventsOut;
    data.context = &context;
    EXPECT_EQ(adapter->process(&data), vst3::Ok);
  }

  // With a range of 0 to 1, normalized and plain values are the same number, so tests can compare
  // them directly. Before any change it is 0.5.
  ZParameterRecord record = MakeNumberParameter("Amount", "Amount", "", 0, 1, 0.5);
  Listener listener;
  ZHostComponentHandler handler;
  ZHostEventList eventsIn;
  // While this is null the host offers no place for outgoing events.
  ZHostEventList* eventsOut = nullptr;
  vst3::ProcessContext context{};
  TestPlugin* plugin;
  vst3::ZAudioPluginVST3Adapter* adapter;
};

TEST_F(VST3Adapter, BringsTimeNotesAndControllers) {
  context.state = vst3::QuartersValid | vst3::TempoValid | vst3::Playing;
  context.quarters = 8;
  context.tempo = 120;
  vst3::Event event{};
  // Frame 48 at 48 kHz is 1 ms into the block. At 120 quarters a minute that makes 0.002 quarters,
  // so the note is expected at 8.002.
  event.frame = 48;
  event.type = vst3::NoteOn;
  event.noteOn = {2, 60, 0, 0.5f, 0, -1};
  eventsIn.events.push_back(event);
  ZHostParameterChanges changes;
  // Controllers arrive as parameters, numbered from 10000: 10020 reaches the listener as
  // controller 20, and 10129 as pitch bend. The bend is stretched from 0..1 to -1..1, so 0.75
  // becomes 2 * 0.75 - 1 = 0.5.
  changes.Add(10129, 0.75);
  changes.Add(10020, 0.25);
  Play(&changes);
  ASSERT_EQ(listener.notes.size(), 1u);
  EXPECT_NEAR(listener.notes[0].time, 8 + 48 * 120 / (60 * 48000.0), 1e-9);
  EXPECT_EQ(listener.notes[0].channel, 2);
  EXPECT_EQ(listener.notes[0].velocity, 0.5);
  EXPECT_EQ(listener.pitchBend, 0.5);
  EXPECT_EQ(listener.controllers, (std::vector<std::pair<int, double>>{{20, 0.25}}));
}

// The pedal goes down at frame 16, before the key is released at 32, so the note has to sound on
// after the first block. In the second block the pedal rises at 0 and is down again at 32. Looking
// at the last value of the block alone would miss that and leave the note hanging.
TEST_F(VST3Adapter, APedalThatGoesUpAndDownWithinABlockEndsItsNotes) {
  const auto play = [&](std::vector<std::pair<int, double>> pedal) {
    ZHostParameterChanges changes;
    const uint32_t identifier = 10064;
    vst3::IParamValueQueue* queue = changes.addParameterData(&identifier, nullptr);
    for (const auto& [frame, value] : pedal) queue->addPoint(frame, value, nullptr);
    Play(&changes);
    // The last record tells the note's state after the block: 1 while it is held, 0 once it has
    // ended.
    return listener.notes.back().channelCount;
  };
  vst3::Event on{}, off{};
  on.type = vst3::NoteOn;
  on.noteOn = {0, 60, 0, 0.5f, 0, -1};
  off.type = vst3::NoteOff;
  off.frame = 32;
  off.noteOff = {0, 60, 0.5f, -1, 0};
  eventsIn.events = {on, off};
  EXPECT_EQ(play({{16, 1}}), 1);
  eventsIn.events.clear();
  EXPECT_EQ(play({{16, 0}, {32, 1}}), 0);
}

TEST_F(VST3Adapter, LosesNoChangeWhileThePluginIsBusy) {
  ZHostParameterChanges first, second;
  first.Add(0, 0.2);
  second.Add(0, 0.3);
  // Holding this lock stands for a plugin that is busy. Both blocks must return all the same: get
  // waits for them before the unlock, so a process call that waited for the lock would hang the
  // test.
  plugin->processingLock.Lock();
  std::async(std::launch::async, [&] {
    Play(&first);
    Play(&second);
  }).get();
  EXPECT_EQ(adapter->getParamNormalized(0), 0.5);
  plugin->processingLock.Unlock();
  Play(nullptr, 0);  // stopped hosts play nothing, but hand over changes
  // Of the two waiting values the newer one wins, and 0.2 doesn't come back.
  EXPECT_EQ(adapter->getParamNormalized(0), 0.3);
}

// Edits are collected first and handed to the handler later, on the thread that the host uses for
// its interface. Neither sending them nor a call from another thread may reach the handler.
TEST_F(VST3Adapter, TellsTheHostOfEditsAndLatency) {
  plugin->SendAutomation(0, 0.7);
  plugin->SendAutomation(5, 0.7);  // no such parameter
  adapter->SendBypassAutomation(true);
  EXPECT_TRUE(handler.edits.empty());
  std::async(std::launch::async, [&] { adapter->setParamNormalized(0, 0.7); }).get();
  EXPECT_TRUE(handler.edits.empty()) << "some hosts set values on the audio thread";
  adapter->getParamNormalized(0);  // the host's GUI thread comes along
  // The two edits are those of parameter 0 and of the bypass, which has the identifier 32767. The
  // unknown parameter 5 is dropped, and the value that the host set itself is not reported back.
  ASSERT_EQ(handler.edits.size(), 2u);
  EXPECT_EQ(handler.edits[0].parameter, 0u);
  EXPECT_EQ(handler.edits[0].value, 0.7);
  EXPECT_EQ(handler.edits[1].parameter, 32767u);

  plugin->effectLatency = 100;
  adapter->setActive(1);  // the host asks after this by itself
  EXPECT_EQ(handler.restarts, 0);
  EXPECT_EQ(adapter->getLatencySamples(), 100u);
  plugin->effectLatency = 200;
  // Here the latency changes without the host having asked for it, so it must be told. This too
  // waits for the next call on its thread.
  plugin->InitProcessing();
  adapter->getParamNormalized(0);
  EXPECT_EQ(handler.restarts, vst3::LatencyChanged);
}

// Some hosts begin each block of automation with the value that they had before.
TEST_F(VST3Adapter, TakesNoEchoOfItsOwnEdits) {
  for (const double value : {0.6, 0.7}) {
    // Each edit is delivered before the next one is made, so the host has heard of 0.6 and of 0.7.
    plugin->SetParameter(0, value);
    plugin->SendAutomation(0, value);
    adapter->getParamNormalized(0);
  }
  const uint32_t identifier = 0;
  ZHostParameterChanges changes;
  vst3::IParamValueQueue* const queue = changes.addParameterData(&identifier, nullptr);
  // Both points are values from before the last edit: 0.5 is the default, 0.6 the first edit.
  // Applying either would make the control jump back from 0.7.
  queue->addPoint(0, 0.5, nullptr);
  queue->addPoint(63, 0.6, nullptr);
  Play(&changes);
  EXPECT_EQ(plugin->GetParameter(0), 0.7);
}

TEST_F(VST3Adapter, AnOpenEditorShowsWhatTheHostSetsEvenWithoutBlocks) {
  adapter->setParamNormalized(0, 0.2);
  // No block has been played yet, so the editor's update has to bring in the host's value itself.
  adapter->BeforeEditorUpdate();
  EXPECT_NEAR(plugin->GetParameter(0), 0.2, 1e-6);
  plugin->SetParameter(0, 0.9);
  adapter->BeforeEditorUpdate();
  EXPECT_NEAR(plugin->GetParameter(0), 0.9, 1e-6) << "each value is set once";
  adapter->setParamNormalized(0, 0.2);
  adapter->BeforeEditorUpdate();
  EXPECT_NEAR(plugin->GetParameter(0), 0.9, 1e-6) << "hosts repeat what they know, not what a controller has moved";

  // The user has turned it to this value before, in the editor, and now undoes in the host what came after.
  for (double value : {0.4, 0.8}) adapter->SendAutomation(0, value);
  // Shortly after an edit, an earlier value from the host counts as an echo. Once this wait is
  // over, the same 0.4 counts as a wish of the host.
  SleepMilliseconds(HostPatienceMilliseconds + 100);
  adapter->setParamNormalized(0, 0.4);
  adapter->BeforeEditorUpdate();
  EXPECT_NEAR(plugin->GetParameter(0), 0.4, 1e-6);

  plugin->SetParameter(0, 0.9);
  // Once blocks are running, a value from the host is left to them, and the editor's update must
  // not apply it.
  Play();
  adapter->setParamNormalized(0, 0.3);
  adapter->BeforeEditorUpdate();
  EXPECT_NEAR(plugin->GetParameter(0), 0.9, 1e-6) << "the next block brings it";
}

struct Ardour final : ZHostObject<vst3::IHostApplication> {
  vst3::Result getName(char16_t* name) override {
    // The length of 7 includes the terminating zero, which copy wouldn't add by itself.
    std::u16string_view(u"Ardour\0", 7).copy(name, 7);
    return vst3::Ok;
  }
  vst3::Result createInstance(const uint8_t*, const uint8_t*, void**) override { return vst3::False; }
};

// It loads presets under a lock, which it takes again when it hears of the latency.
TEST_F(VST3Adapter, ArdourHearsOfTheLatencyOnceItHasLoadedAPreset) {
  struct Handler final : ZHostObject<vst3::IComponentHandler> {
    vst3::Result beginEdit(uint32_t) override { return vst3::Ok; }
    vst3::Result performEdit(uint32_t, double) override { return vst3::Ok; }
    vst3::Result endEdit(uint32_t) override { return vst3::Ok; }
    vst3::Result restartComponent(int32_t flags) override {
      // The handler is made on the test's thread, which also loads the preset. The mutex isn't
      // recursive, so locking it again there must not happen. The refusal means that the message
      // has to come once more, from elsewhere.
      if (std::this_thread::get_id() == loader) return vst3::False;  // would freeze
      const std::lock_guard hold(lock);
      if (flags == vst3::LatencyChanged) restarted.set_value();
      return vst3::Ok;
    }
    const std::thread::id loader = std::this_thread::get_id();
    std::mutex lock;
    std::promise<void> restarted;
  } ardourHandler;
  Ardour ardour;
  // The fixture has initialized the adapter without a host. It must start again to learn the
  // host's name.
  adapter->terminate();
  adapter->initialize(&ardour);
  adapter->setComponentHandler(&ardourHandler);
  {
    const std::lock_guard hold(ardourHandler.lock);
    plugin->effectLatency = 200;
    plugin->InitProcessing();
    ZHostStream preset;
    adapter->setState(&preset);
  }
  // This thread only waits now and makes no more calls to the adapter, so the message has to come
  // from another thread, after the block above has let go of the lock.
  EXPECT_EQ(ardourHandler.restarted.get_future().wait_for(std::chrono::seconds(10)), std::future_status::ready);
  adapter->terminate();  // before the handler goes
}

TEST(VST3Ardour, SeesNoMoreParametersThanItCanBearButSavesTheOthersToo) {
  Ardour ardour;
  struct Song final : ZHostObject<vst3::IComponentHandler2> {
    vst3::Result setDirty(uint8_t state) override {
      dirty = state;
      return vst3::Ok;
    }
    vst3::Result requestOpenEditor(const char*) override { return vst3::False; }
    vst3::Result startGroupEdit() override { return vst3::False; }
    vst3::Result finishGroupEdit() override { return vst3::False; }
    bool dirty = false;
  } song;
  struct Handler final : ZHostObject<vst3::IComponentHandler> {
    explicit Handler(Song& song) : song(song) {}
    // The adapter asks the component handler for further interfaces. Passing the question on to
    // the song lets it find IComponentHandler2 there, and with it setDirty.
    vst3::Result queryInterface(const uint8_t* identifier, void** object) override {
      return song.queryInterface(identifier, object);
    }
    vst3::Result beginEdit(uint32_t) override { return vst3::Ok; }
    vst3::Result performEdit(uint32_t parameter, double) override {
      edited.push_back(parameter);
      return vst3::Ok;
    }
    vst3::Result endEdit(uint32_t) override { return vst3::Ok; }
    vst3::Result restartComponent(int32_t) override { return vst3::Ok; }
    Song& song;
    std::vector<uint32_t> edited;
  } handler(song);

  // Two more than the limit, so the parameter at Count - 1 is surely not listed. The bypass takes
  // the place right after the listed ones.
  constexpr int Count = MostParametersForArdour + 2;
  auto plugin = std::make_unique<TestPlugin>(2);
  std::vector<ZParameterRecord> records(Count, MakeNumberParameter("Amount", "Amount", "", 0, 1, 0.5));
  for (ZParameterRecord& record : records) CreateCustomParameter(*plugin, record, "", 0);
  plugin->UpdateAutomationAdapters();
  auto* const adapter = new vst3::ZAudioPluginVST3Adapter(std::move(plugin));
  adapter->initialize(&ardour);
  adapter->setComponentHandler(&handler);

  // Songs know automation by the parameter's place. Ardour 7 counts only what can be automated, later versions all.
  for (int i = 0; i <= MostParametersForArdour; i++) {
    vst3::ParameterInfo info{};
    ASSERT_EQ(adapter->getParameterInfo(i, &info), vst3::Ok);
    EXPECT_TRUE(info.flags & vst3::CanAutomate) << i;
    EXPECT_EQ(info.flags & vst3::IsBypass, i == MostParametersForArdour ? vst3::IsBypass : 0) << i;
  }
  EXPECT_EQ(adapter->getParameterCount(), MostParametersForArdour + 1) << "it would set listed controllers to 0";
  // Controllers keep their assignment although the count leaves them out.
  uint32_t wheel = 0;
  EXPECT_EQ(adapter->getMidiControllerAssignment(0, 0, 1, &wheel), vst3::Ok);
  adapter->SendAutomation(1, 0.7);
  adapter->getParamNormalized(0);
  adapter->SendModulation(2, 0.7);
  // Modulating a parameter that the host can't see is no reason to save. Automating it below is:
  // that makes no edit, but marks the song as changed.
  adapter->SendModulation(Count - 1, 0.7);
  adapter->getParamNormalized(0);
  EXPECT_FALSE(song.dirty);
  adapter->SendAutomation(Count - 1, 0.7);
  adapter->getParamNormalized(0);
  EXPECT_TRUE(song.dirty);
  EXPECT_EQ(handler.edited, (std::vector<uint32_t>{1, 2}));
  adapter->terminate();
  adapter->release();
}

TEST_F(VST3Adapter, KeepsNotesUntilTheHostTakesThem) {
  // 0x92 is a note on and 0x82 a note off, both on channel 2 counted from 0. Velocity 127 becomes
  // 1. The first Play has no list to put them in, so they must wait for the second.
  plugin->GenerateMIDIEvent(3, {0x92, 60, 127});
  plugin->GenerateMIDIEvent(4, {0x82, 60, 0});
  plugin->GenerateMIDIEvent(5, {0xB0, 7, 0});  // has no form here
  Play();
  ZHostEventList taken;
  eventsOut = &taken;
  Play();
  ASSERT_EQ(taken.events.size(), 2u);
  EXPECT_EQ(taken.events[0].type, vst3::NoteOn);
  EXPECT_NEAR(taken.events[0].noteOn.velocity, 1, 1e-6);
  EXPECT_EQ(taken.events[1].type, vst3::NoteOff);
  EXPECT_EQ(taken.events[1].noteOff.channel, 2);
  EXPECT_EQ(taken.events[1].noteOff.note, -1);
}

TEST_F(VST3Adapter, AnswersAnEndlessTail) {
  // A tail of -1 means endless and must not be passed on as a number of samples. Other lengths go
  // through unchanged.
  plugin->tail = -1;
  EXPECT_EQ(adapter->getTailSamples(), vst3::InfiniteTail);
  plugin->tail = 480000;
  EXPECT_EQ(adapter->getTailSamples(), 480000u);
}

}  // namespace
