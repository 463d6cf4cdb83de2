/*
 * Drives the VST 2 adapter from the host's side and compares what the host hears with what the
 * plug-in gets. Creating an adapter runs CreateTestPlugin, which leaves the new plug-in in
 * created, so a test can reach both ends. The fixture tests go through ZLoadedVST2; the others
 * pass their own callback, whose answers on vendor and version make the adapter behave
 * differently, and call the effect's functions directly. Those tests end with Close.
 */
#include "plugin/vst2/adapter.h"

#include <future>

#include "platform/clock.h"
#include "plugin/host/known_hosts.h"
#include "plugin/vst2/short_names.h"
#include "tests/plugin/test_plugin.h"
#include "tools/host/vst2_plugin.h"

namespace {

// The plug-in made last, not owned here. Each creation overwrites it, and it must not be used once
// its adapter is gone.
TestPlugin* created = nullptr;

template <bool Surround, int ParameterCount = 1>
std::unique_ptr<ZAudioPlugin> CreateTestPlugin() {
  auto plugin = std::make_unique<TestPlugin>(2, Surround);
  plugin->acceptsMIDIInput = true;
  // Made once for each pair of template arguments and kept until the program ends, so plug-ins of
  // the same kind share these records.
  static std::vector<ZParameterRecord> records(ParameterCount, MakeNumberParameter("Amount", "Amount", "", 0, 1, 0.5));
  for (ZParameterRecord& record : records) CreateCustomParameter(*plugin, record, "", 0);
  plugin->UpdateAutomationAdapters();
  created = plugin.get();
  return plugin;
}

constexpr ZProduct Product{"Test", "Maker", "Fx", "1.0", 1, 1234, &CreateTestPlugin<false>};
constexpr ZProduct SurroundProduct{"Test", "Maker", "Fx", "1.0", 1, 1234, &CreateTestPlugin<true>};

struct VST2Adapter : testing::Test {
  VST2Adapter() { host.Prepare(48000, 64); }
  void Play() {
    float samples[64] = {1};
    float* channels[4] = {samples, samples, samples, samples};
    host.Process(channels, channels, 64);
  }

  // The order of these two members matters: host creates the plug-in and thereby sets created,
  // which the reference below then binds to.
  ZLoadedVST2 host{[](vst2::Dispatch callback) { return vst2::ZAudioPluginVSTAdapter::Create(callback, Product); }};
  TestPlugin& plugin = *created;
};

TEST_F(VST2Adapter, BringsTimeAndNotes) {
  struct Listener : ZMIDIProcessorBase {
    void ProcessNote(const ZNoteRecord& note) override { notes.push_back(note); }
    std::vector<ZNoteRecord> notes;
  } listener;
  plugin.Attach(listener);
  // In 3/4 a bar lasts three quarters, so bars start at 0, 3 and 6, and position 7 lies in the one
  // that starts at 6.
  host.transport = {.tempo = 90, .quarters = 7, .numerator = 3, .denominator = 4};
  // The low four bits of the status byte are the channel, counted from 0: 0x91 is a note-on and
  // 0x81 a note-off, both on channel 1.
  host.SendMIDI(5, 0x91, 60, 100);
  host.SendMIDI(9, 0x81, 60, 0);
  Play();
  EXPECT_EQ(plugin.time.tempo, 90);
  EXPECT_EQ(plugin.time.barStart, 6);
  ASSERT_EQ(listener.notes.size(), 2u);
  EXPECT_EQ(listener.notes[0].note, 60);
  EXPECT_EQ(listener.notes[0].channel, 1);
  EXPECT_TRUE(listener.notes[0].on);
  EXPECT_FALSE(listener.notes[1].on);

  // While the plug-in is being prepared the block is silent; the note is not lost.
  host.SendMIDI(5, 0x90, 70, 100);
  plugin.processingLock.Lock();
  // The block runs on another thread while this one holds the lock. As get() waits for it before
  // the lock is released, an adapter that waited for the lock would hang here.
  std::async(std::launch::async, [this] { Play(); }).get();
  EXPECT_EQ(listener.notes.size(), 2u);
  plugin.processingLock.Unlock();
  Play();
  EXPECT_EQ(listener.notes.size(), 3u);
}

TEST_F(VST2Adapter, SendsNotesAfterTheBlockThatMadeThem) {
  plugin.effect = [this](const float* const*, float* const*, int) {
    plugin.GenerateMIDIEvent(3, {0x90, 60, 100});
    plugin.GenerateMIDIEvent(7, {0x80, 60, 0});
    // Runs inside the block: both events must still be held back, and reach the host with their
    // frames and order once processing returns.
    EXPECT_TRUE(host.midiOutput.empty());
  };
  Play();
  ASSERT_EQ(host.midiOutput.size(), 2u);
  EXPECT_EQ(host.midiOutput[0].frame, 3);
  EXPECT_EQ(host.midiOutput[1].data[0], 0x80);
}

// Hosts set the parameter that they are just told about; on other threads their automation goes on.
TEST_F(VST2Adapter, TakesNoEchoOfItsOwnEdits) {
  std::vector<float> told;
  // Called from within SendAutomation. A value set on this same thread counts as an echo and is
  // dropped, so 0.5 stays; one from another thread is real automation and is taken.
  host.SetEditListener([&](int index, float value) {
    told.push_back(value);
    host.SetValue(index, 0.1);
    EXPECT_NEAR(host.GetValue(index), 0.5, 1e-6);
    std::async(std::launch::async, [&] { host.SetValue(index, 0.9); }).get();
    EXPECT_NEAR(host.GetValue(index), 0.9, 1e-6);
  });
  host.SetValue(0, 0.5);
  plugin.SendAutomation(0, 0.5);
  plugin.SendAutomation(1, 0.5);  // no such parameter
  // A single entry also shows that neither SetValue nor the edit of the missing parameter reached
  // the listener.
  EXPECT_EQ(told, std::vector<float>{0.5f});
}

// MusE freezes when the song is stopped amid dozens of gestures a second.
TEST_F(VST2Adapter, TellsOfModulationWithoutGestures) {
  std::vector<float> told;
  host.SetEditListener([&](int, float value) { told.push_back(value); });
  plugin.GetHost()->SendModulation(0, 0.5);
  EXPECT_EQ(told, std::vector<float>{0.5f});
  EXPECT_EQ(host.GetGestures().count, 0);
}

TEST_F(VST2Adapter, ReportsANewLatency) {
  EXPECT_EQ(host.effect->delay, 0);
  plugin.effectLatency = 480;
  plugin.InitProcessing();
  EXPECT_EQ(host.effect->delay, 480);
}

TEST_F(VST2Adapter, WritesTextsInUTF8AndNoMoreThanHostsHaveRoomFor) {
  const std::string degrees = "\u00B0\u00B0\u00B0\u00B0\u00B0\u00B0\u00B0\u00B0\u00B0\u00B0\u00B0\u00B0";
  plugin.name = ZString::FromUTF8("x" + degrees + degrees);
  // A degree sign takes two bytes in UTF-8. The x, twelve signs and three more make 1 + 24 + 6 =
  // 31 bytes, and the closing zero is the 32nd.
  EXPECT_EQ(host.GetName(), "x" + degrees + degrees.substr(0, 6)) << "cut between characters, in 32 bytes";

  struct {
    char written[80];
    char beyond[48];
  } pin;
  // Filling both arrays with x shows what the call writes: the zero at byte 79 must come from it,
  // and the bytes beyond must remain x.
  std::memset(&pin, 'x', sizeof pin);
  EXPECT_EQ(host.Call(vst2::ToEffect::GetInputProperties, 0, 0, &pin), 1);
  EXPECT_EQ(pin.written[79], 0);
  EXPECT_EQ(std::string(pin.beyond, sizeof pin.beyond), std::string(sizeof pin.beyond, 'x'));
}

/// Hears edits with the letters of their gestures: begin, edit and end. "*" marks the song as changed.
struct ArdourLikeHost {
  // The callback is a plain function pointer without room for an object, so what it hears is kept
  // in a static string that the tests share.
  static intptr_t Answer(vst2::Effect*, int32_t opcode, int32_t index, intptr_t, void* data, float value) {
    using vst2::ToHost;
    switch (static_cast<ToHost>(opcode)) {
      case ToHost::GetVersion:
        return vst2::InterfaceVersion;
      case ToHost::GetVendor:
        std::strcpy(static_cast<char*>(data), "Linux Audio Systems");
        return 1;
      case ToHost::BeginEdit:
        heard += "b";
        return 1;
      case ToHost::Automate:
        // One digit stands for the value in tenths, so an edit to 0.2 inside its own gesture reads
        // "b2x".
        heard += std::to_string(std::lround(value * 10));
        return 1;
      case ToHost::EndEdit:
        heard += "x";
        return 1;
      case ToHost::UpdateDisplay:
        heard += "*";
        return 1;
      default:
        return 0;
    }
  }
  // Empties the string as it returns it, so each expectation covers just what came since the one
  // before.
  static std::string Take() { return std::exchange(heard, {}); }
  static inline std::string heard;
};

TEST(VST2Ardour, GetsGesturesOnTheAudioThreadAndBareEditsWithoutIt) {
  vst2::Effect* const effect = vst2::ZAudioPluginVSTAdapter::Create(&ArdourLikeHost::Answer, Product);
  ASSERT_NE(effect, nullptr);
  const auto takeFromBlock = [&] {
    float samples[16] = {}, *channels[] = {samples, samples, samples, samples};
    effect->replace(effect, channels, channels, 16);
    return ArdourLikeHost::Take();
  };
  ZAudioPluginAdapter& host = *created->GetHost();
  host.SendAutomation(0, 0.1);
  EXPECT_EQ(ArdourLikeHost::Take(), "1") << "before the first block";

  EXPECT_EQ(takeFromBlock(), "");
  // A block has now run, so edits wait for the next one, which sends them as a whole gesture.
  host.SendAutomation(0, 0.2);
  EXPECT_EQ(ArdourLikeHost::Take(), "");
  EXPECT_EQ(takeFromBlock(), "b2x");
  host.SetDragging(true);
  host.SendAutomation(0, 0.3);
  // Replaces the 0.3 still waiting, so the next block sends "b4": one edit, and no end while the
  // drag goes on.
  host.SendAutomation(0, 0.4);
  created->SetParameter(0, 0.4);
  // The host has not yet heard the begin of the gesture, so its value must not override the
  // user's. After the block that sends it, the same call is obeyed.
  effect->setParameter(effect, 0, 0.9f);
  EXPECT_NEAR(created->GetParameter(0), 0.4, 1e-6) << "automation from before the host heard of the drag";
  EXPECT_EQ(takeFromBlock(), "b4");
  effect->setParameter(effect, 0, 0.9f);
  EXPECT_NEAR(created->GetParameter(0), 0.9, 1e-6) << "a host that goes on although it knows";

  // The plug-in is switched off in the middle of the drag.
  SleepMilliseconds(HostPatienceMilliseconds);
  // No block has come for the whole patience time, so the edit goes out at once and bare. The end
  // of the gesture begun earlier still waits for the audio thread and comes with the next block,
  // once.
  host.SendAutomation(0, 0.5);
  host.SetDragging(false);
  EXPECT_EQ(ArdourLikeHost::Take(), "5");
  EXPECT_EQ(takeFromBlock(), "x");
  EXPECT_EQ(takeFromBlock(), "");
  // In VST 2 this call makes the plug-in free itself, so neither effect nor created may be used
  // after it.
  effect->dispatch(effect, static_cast<int32_t>(vst2::ToEffect::Close), 0, 0, nullptr, 0);
}

TEST(VST2Ardour, SavesEditsOfParametersThatItDoesNotHaveButNoModulation) {
  constexpr int Last = MostParametersForArdour;
  constexpr ZProduct product{"Test", "Maker", "Fx", "1.0", 1, 1234, &CreateTestPlugin<false, Last + 1>};
  vst2::Effect* const effect = vst2::ZAudioPluginVSTAdapter::Create(&ArdourLikeHost::Answer, product);
  ASSERT_NE(effect, nullptr);
  ZAudioPluginAdapter& host = *created->GetHost();
  // Last is the first index beyond those the host has. Modulation of it is dropped, while an edit
  // marks the song as changed so that it gets saved. Below the limit, modulation goes out as a
  // bare edit.
  host.SendModulation(Last, 0.1);
  EXPECT_EQ(ArdourLikeHost::Take(), "");
  host.SendModulation(Last - 1, 0.2);
  EXPECT_EQ(ArdourLikeHost::Take(), "2");
  host.SendAutomation(Last, 0.3);
  EXPECT_EQ(ArdourLikeHost::Take(), "*");
  effect->dispatch(effect, static_cast<int32_t>(vst2::ToEffect::Close), 0, 0, nullptr, 0);
}

TEST(VST2MusE, FindsTheValuesBehindAsManyPlacesAsThereAreChannels) {
  vst2::Dispatch host = [](vst2::Effect*, int32_t opcode, int32_t, intptr_t, void* data, float) {
    if (opcode == static_cast<int32_t>(vst2::ToHost::GetVendor)) std::strcpy(static_cast<char*>(data), "MusE");
    return intptr_t{opcode == static_cast<int32_t>(vst2::ToHost::GetVersion) ? vst2::InterfaceVersion : 0};
  };
  constexpr int Channels = 6;
  constexpr ZProduct product{"Test", "Maker", "Fx", "1.0", 1, 1234, &CreateTestPlugin<false, 3>};
  vst2::Effect* const effect = vst2::ZAudioPluginVSTAdapter::Create(host, product);
  ASSERT_NE(effect, nullptr);
  const auto call = [&](vst2::ToEffect opcode, int index = 0, void* data = nullptr) {
    return effect->dispatch(effect, static_cast<int32_t>(opcode), index, 0, data, 0);
  };
  // The count grows by six places, and a value is also found six places on: parameter 2 at index 8
  // of 9.
  EXPECT_EQ(effect->parameters, 3 + Channels);
  const float values[] = {0, 0.25f, 1};
  for (int i = 0; i < 3; i++) effect->setParameter(effect, i, values[i]);
  call(vst2::ToEffect::Open);
  for (int i = 0; i < 3; i++) {
    const float read = effect->getParameter(effect, i + Channels);
    EXPECT_NEAR(read, values[i], 1e-6);
    // The value read there is off by a trace yet stays within 0 and 1, so 0 must come out slightly
    // higher and 1 slightly lower.
    EXPECT_NE(read, values[i]) << "MusE would not set automation that begins with it";
    EXPECT_TRUE(read >= 0 && read <= 1);
  }

  char name[64] = "?";
  // Index 3 is the first added place. It has an empty name, and the question mark set before shows
  // that the call wrote it.
  call(vst2::ToEffect::GetParameterName, 3, name);
  EXPECT_STREQ(name, "");
  EXPECT_EQ(call(vst2::ToEffect::ParameterFromText, 3), 0);
  for (int i = 0; i < 3; i++) EXPECT_EQ(effect->getParameter(effect, i), values[i]) << "after another call";
  call(vst2::ToEffect::Close);
}

TEST(VST2ShortNames, StayReadableAndDiffer) {
  using Names = std::vector<std::string>;
  EXPECT_EQ(vst2::ShortenNames({"Equalizer band 4 - Gain 4", "Equalizer band 4 - Harmonics semitones 4",
                                "MultiParameter 1 - Parameter 3 MaxValue", "MIDI controllers - Controller 7 Value"},
                               24),
            (Names{"EQ 4 - Gain", "EQ 4 Harmonics semitones", "Multi 1 Param 3 MaxValue", "Controller 7 Value"}));
  // The first name is simply cut to nine characters. The others would then equal it, so they give
  // up more letters for a tilde and their own number, and still fit in nine.
  EXPECT_EQ(vst2::ShortenNames({"Harmonics 4", "Harmonics 5", "Harmonics 15"}, 9),
            (Names{"Harmonics", "Harmoni~5", "Harmon~15"}));
}

TEST(VST2OldHosts, MayAnswerMinusOneToEverything) {
  // The time is asked for as a pointer in VST 2, so -1 is not null and yet must not be read
  // through.
  vst2::Dispatch host = [](vst2::Effect*, int32_t, int32_t, intptr_t, void*, float) { return intptr_t{-1}; };
  vst2::Effect* effect = vst2::ZAudioPluginVSTAdapter::Create(host, Product);
  ASSERT_NE(effect, nullptr);
  float samples[16] = {}, *channels[] = {samples, samples, samples, samples};
  effect->replace(effect, channels, channels, 16);
  EXPECT_FALSE(created->time.playing);
  effect->dispatch(effect, static_cast<int32_t>(vst2::ToEffect::Close), 0, 0, nullptr, 0);
}

TEST(VST2OldHosts, SeeTwoChannelsOfEachGroup) {
  vst2::Dispatch oldHost = [](vst2::Effect*, int32_t opcode, int32_t, intptr_t, void*, float) {
    return intptr_t{opcode == static_cast<int32_t>(vst2::ToHost::GetVersion) ? 2 : 0};
  };
  vst2::Effect* effect = vst2::ZAudioPluginVSTAdapter::Create(oldHost, SurroundProduct);
  ASSERT_NE(effect, nullptr);
  EXPECT_EQ(effect->inputs, 4);
  EXPECT_EQ(effect->outputs, 2);
  vst2::PinProperties pin{};
  effect->dispatch(effect, static_cast<int32_t>(vst2::ToEffect::GetInputProperties), 2, 0, &pin, 0);
  EXPECT_STREQ(pin.label, "Sidechain 0");

  // The first sample of each input tells which channel it is.
  float samples[4][16] = {{1}, {2}, {3}, {4}}, result[2][16] = {};
  float *inputs[] = {samples[0], samples[1], samples[2], samples[3]}, *outputs[] = {result[0], result[1]};
  float sideChain = 0;
  // Reads the second channel of the second bus. That is the host's fourth input, so 4 must arrive
  // although the bus starts at BusStride inside the plug-in and at index 2 for the host.
  created->effect = [&](const float* const* in, float* const*, int) { sideChain = in[ZAudioPlugin::BusStride + 1][0]; };
  effect->replace(effect, inputs, outputs, 16);
  EXPECT_NEAR(sideChain, 4, 1e-6);
  effect->dispatch(effect, static_cast<int32_t>(vst2::ToEffect::Close), 0, 0, nullptr, 0);
}

}  // namespace
