// What only VST 3 hosts see.

#include "core/base/exception.h"
#include "tests/built/built_plugin.h"

namespace {

// Controller n has the identifier 10000 + n, so controller 7 is 10007. Bypass lies above that
// range, which matters wherever identifiers are compared with FirstController.
constexpr uint32_t Bypass = 32767, FirstController = 10000;

// Members are built in the order of their declaration, whatever the constructor's list says. The
// plug-in must therefore stay above the two references, which are bound to objects it holds.
struct VST3 : testing::Test {
  VST3() : processor(*plugin.processor.Get()), controller(*plugin.controller.Get()) { plugin.Prepare(48000, 512); }

  /// One block of noise with these changes.
  double Play(vst3::IParameterChanges* changes) {
    // Returns the gain of the left channel in dB: twice the power out gives about 3.01. The
    // buffers belong to the fixture, so a test can look at the output afterwards.
    in.FillWithNoise();
    vst3::AudioBus inputs[] = {{2, 0, &in.pointers[0]}, {2, 0, &in.pointers[2]}};
    // The 3 marks both channels as silent before the call. The plug-in has to clear the marks, as
    // it writes sound; a host that trusts them could skip the bus.
    vst3::AudioBus outputs[] = {{2, 3, &out.pointers[0]}};
    vst3::ProcessData data{};
    data.frames = 512;
    data.inputCount = 2;
    data.outputCount = 1;
    data.inputs = inputs;
    data.outputs = outputs;
    data.parametersIn = changes;
    EXPECT_EQ(processor.process(&data), vst3::Ok);
    EXPECT_EQ(outputs[0].silence, 0u);
    return 10 * std::log10(out.Power(0) / in.Power(0));
  }

  // Channels 0 and 1 are the main input, 2 and 3 the side-chain.
  Channels in{4, 512}, out{2, 512};
  ZLoadedVST3 plugin{BuiltBundle()};
  vst3::IAudioProcessor& processor;
  vst3::IEditController& controller;
};

TEST_F(VST3, TheFactoryListsOneClass) {
  vst3::IPluginFactory& factory = *plugin.module.factory.Get();
  EXPECT_EQ(factory.countClasses(), 1);
  auto third = ZReference<vst3::IPluginFactory3>::Query(&factory);
  ASSERT_TRUE(third);
  vst3::ClassInfo2 info;
  ASSERT_EQ(third->getClassInfo2(0, &info), vst3::Ok);
  // The identifier is 16 bytes without a terminator, so the text is built from its two ends.
  EXPECT_EQ(std::string(info.identifier.begin(), info.identifier.end()), "TarnwellZbrvZbrv");
  EXPECT_STREQ(info.subCategories, "Fx|EQ");
  EXPECT_STREQ(info.vendor, "Tarnwell");
  EXPECT_STREQ(info.version, "7.10");
  vst3::ClassInfoW wide;
  ASSERT_EQ(third->getClassInfoUnicode(0, &wide), vst3::Ok);
  EXPECT_EQ(std::u16string(wide.name), u"Brenvik");
  EXPECT_EQ(std::u16string(wide.vendor), u"Tarnwell");
  EXPECT_NE(factory.getClassInfo(1, &info), vst3::Ok);

  // Hosts from other platforms keep the same identifier in another order.
  const std::string orders[] = {"TarnwellZbrvZbrv", "nraTewllZbrvZbrv"};
  // The second order has the first four bytes reversed and the next two pairs swapped: "Tarn"
  // becomes "nraT", "we" becomes "ew", and "ll" looks the same. The last eight bytes stay.
  for (const std::string& bytes : orders) {
    void* object = nullptr;
    auto* identifier = reinterpret_cast<const uint8_t*>(bytes.data());
    ASSERT_EQ(factory.createInstance(identifier, vst3::IComponent::ID.data(), &object), vst3::Ok) << bytes;
    // The count falls to 0 at once, which proves that createInstance handed over exactly one
    // reference and the object kept none to itself.
    EXPECT_EQ(static_cast<vst3::IComponent*>(object)->release(), 0u);
  }
  // Starts as a valid address, so the null check below shows that a refused request clears the
  // pointer. An interface's identifier serves as one that no class has.
  void* object = &factory;
  EXPECT_EQ(factory.createInstance(vst3::IComponent::ID.data(), vst3::IComponent::ID.data(), &object),
            vst3::NoInterface);
  EXPECT_EQ(object, nullptr);
}

TEST_F(VST3, Buses) {
  struct {
    int media, direction, index;
    const char16_t* name;
    int channels, type;
  } cases[] = {{vst3::Audio, vst3::Input, 0, u"Stereo In", 2, vst3::MainBus},
               {vst3::Audio, vst3::Input, 1, u"Sidechain", 2, vst3::AuxiliaryBus},
               {vst3::Audio, vst3::Output, 0, u"Stereo Out", 2, vst3::MainBus},
               {vst3::Events, vst3::Input, 0, u"Midi In", 16, vst3::MainBus}};
  for (auto& c : cases) {
    vst3::BusInfo info;
    ASSERT_EQ(plugin.component->getBusInfo(c.media, c.direction, c.index, &info), vst3::Ok);
    EXPECT_EQ(std::u16string(info.name), c.name);
    // For the event bus this counts the 16 MIDI channels.
    EXPECT_EQ(info.channels, c.channels);
    EXPECT_EQ(info.type, c.type);
    // The side-chain has to start inactive, so that a host need not feed it until the user
    // connects something.
    EXPECT_EQ(info.flags, c.type == vst3::MainBus ? vst3::BusActiveByDefault : 0);
  }
  EXPECT_EQ(plugin.component->getBusCount(vst3::Events, vst3::Output), 0);
  EXPECT_NE(plugin.component->activateBus(vst3::Audio, vst3::Input, 2, 1), vst3::Ok);
}

TEST_F(VST3, Arrangements) {
  using namespace vst3;
  struct {
    std::vector<Arrangement> inputs, outputs;
    Result result;
  } cases[] = {{{MonoArrangement, MonoArrangement}, {MonoArrangement}, Ok},
               {{StereoArrangement, 0}, {StereoArrangement}, Ok},  // nothing connected to the side-chain
               {{MonoArrangement}, {StereoArrangement}, Ok},
               {{StereoArrangement}, {MonoArrangement}, False},
               {{Surround51Arrangement}, {Surround51Arrangement}, False},
               {{StereoArrangement, Surround51Arrangement}, {StereoArrangement}, False},
               {{StereoArrangement}, {0}, False},
               {{StereoArrangement}, {StereoArrangement, StereoArrangement}, False}};
  Arrangement before = 0, after = 0;
  // All cases run on one instance, so each starts from what the last accepted one left. After the
  // third the output is stereo, and the five refusals that follow must leave it so.
  for (auto& c : cases) {
    processor.getBusArrangement(Output, 0, &before);
    EXPECT_EQ(processor.setBusArrangements(c.inputs.data(), static_cast<int>(c.inputs.size()), c.outputs.data(),
                                           static_cast<int>(c.outputs.size())),
              c.result);
    processor.getBusArrangement(Output, 0, &after);
    EXPECT_EQ(after, c.result == Ok ? c.outputs[0] : before);
    // Play always brings stereo buffers, even right after mono was agreed on, and expects the
    // block to succeed.
    Play(nullptr);  // the host's buffers may still have the old form
  }
}

// Some hosts pass silence for the side that the track does not have.
TEST_F(VST3, AMonoTrackIsHeardOnBothSides) {
  vst3::Arrangement input = vst3::MonoArrangement, output = vst3::StereoArrangement;
  ASSERT_EQ(processor.setBusArrangements(&input, 1, &output, 1), vst3::Ok);
  Play(nullptr);
  EXPECT_GT(out.Power(0), 0);
  // Compared without tolerance: both sides must carry the very same signal, not merely one of the
  // same level.
  EXPECT_TRUE(std::equal(out.pointers[0], out.pointers[0] + 512, out.pointers[1]));
}

TEST_F(VST3, Parameters) {
  // The plug-in's own parameters come first, then Bypass, then 130 controllers: the 128 of MIDI,
  // aftertouch and pitch bend. That makes the 131 to take off.
  int count = controller.getParameterCount(), own = count - 131;
  ASSERT_GT(own, 0);
  vst3::ParameterInfo info;
  ASSERT_EQ(controller.getParameterInfo(own, &info), vst3::Ok);
  EXPECT_EQ(info.identifier, Bypass);
  EXPECT_EQ(info.flags, vst3::CanAutomate | vst3::IsBypass);
  EXPECT_EQ(info.steps, 1);
  ASSERT_EQ(controller.getParameterInfo(count - 1, &info), vst3::Ok);
  EXPECT_EQ(info.identifier, FirstController + 129);
  // Titles count from 1 and identifiers from 0, so 10129 is shown as 130.
  EXPECT_EQ(std::u16string(info.title), u"Controller 130");
  EXPECT_EQ(info.flags, 0);
  EXPECT_NE(controller.getParameterInfo(count, &info), vst3::Ok);

  auto mapping = ZReference<vst3::IMidiMapping>::Query(&controller);
  uint32_t parameter = 0;
  // Asked for channel 5, the answer is still plain 10007: the channel does not enter into the
  // identifier.
  EXPECT_EQ(mapping->getMidiControllerAssignment(0, 5, 7, &parameter), vst3::Ok);
  EXPECT_EQ(parameter, FirstController + 7);
  EXPECT_NE(mapping->getMidiControllerAssignment(0, 0, 130, &parameter), vst3::Ok);
}

// Hosts hand an edit over with the next block. Until then the controller alone has it, and a save must not lose it.
TEST_F(VST3, SavesHoldWhatNoBlockHasBroughtYet) {
  int gain = plugin.FindParameter("Band 4 gain"), on = plugin.FindParameter("Band 1 enable");
  // Reaches the controller only. No block runs, so the processor has not been told.
  auto set = [&](int index, double value) {
    EXPECT_EQ(controller.setParamNormalized(plugin.GetParameters()[index].identifier, value), vst3::Ok);
  };
  // Reads a value from the saved bytes alone, by loading them into a second instance that knows
  // nothing of the edits made here.
  auto saved = [&](int index) {
    ZLoadedVST3 other(BuiltBundle());
    EXPECT_TRUE(other.LoadState(plugin.SaveState()));
    return other.GetValue(index);
  };
  std::vector<uint8_t> before = plugin.SaveState();
  set(gain, 0.75);
  EXPECT_NEAR(plugin.GetValue(gain), 0.75, 1e-6);
  EXPECT_NEAR(saved(gain), 0.75, 1e-6);
  set(gain, 0.25);
  // Loading comes after the edit to 0.25 and has to discard it. Otherwise the waiting edit would
  // be saved over the loaded 0.5.
  ASSERT_TRUE(plugin.LoadState(before));
  EXPECT_NEAR(saved(gain), 0.5, 1e-6) << "the state is newer";

  // The song's values come back from the host's editor, late and not all of them.
  for (double value : {0.1, 0.2, 0.3, 0.4}) plugin.SetValue(gain, value);
  // 0.2 and 0.4 never come back, so echoes cannot be paired one by one with the values that were
  // sent.
  for (double echo : {0.1, 0.3}) {
    set(gain, echo);
    EXPECT_NEAR(plugin.GetValue(gain), 0.4, 1e-6) << "the block is newer than the echo of " << echo;
  }
  EXPECT_NEAR(saved(gain), 0.4, 1e-6);
  // An edit may well have the value of an older one.
  for (double value : {1, 0, 1, 0}) {
    set(on, value);
    // In the third round, 1 is also the value of the first. Taking it for an echo would save the 0
    // of the second round.
    EXPECT_EQ(saved(on), value);
    plugin.SetValue(on, value);
    EXPECT_EQ(saved(on), value);
  }
  set(gain, 0.9);
  // This block carries no changes. The host has had its chance to hand over 0.9 and did not, so
  // the edit lapses and 0.4 counts again.
  Play(nullptr);
  EXPECT_NEAR(saved(gain), 0.4, 1e-6) << "blocks have run, and the host has not handed it over";

  // With up-sampling, a change waits for its sound.
  const std::string_view state = R"(<settings upsampling="2"/>)";
  ASSERT_TRUE(plugin.LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
  ZHostParameterChanges changes;
  changes.Add(plugin.GetParameters()[gain].identifier, 0.7);
  Play(&changes);
  // Saved right after the block that brought the change, when the sound may not have followed yet.
  // The state must hold the new value all the same.
  EXPECT_NEAR(saved(gain), 0.7, 1e-6);

  EXPECT_NE(controller.setParamNormalized(plugin.GetParameters()[gain].identifier, NAN), vst3::Ok);
  EXPECT_NE(controller.setParamNormalized(500000, 0.5), vst3::Ok);
}

// Hosts hand shown texts back: that must not change the sound.
TEST_F(VST3, EveryShownTextReadsBack) {
  char16_t text[128], again[128];
  for (const auto& parameter : plugin.GetParameters()) {
    // Identifiers above 10000 are passed over. Bypass needs the exception because its 32767 lies
    // there too.
    if (parameter.identifier > FirstController && parameter.identifier != Bypass) continue;
    for (double value : {0.0, 0.2, 0.5, 0.731, 1.0}) {
      double read = -1;
      ASSERT_EQ(controller.getParamStringByValue(parameter.identifier, value, text), vst3::Ok);
      ASSERT_EQ(controller.getParamValueByString(parameter.identifier, text, &read), vst3::Ok);
      controller.getParamStringByValue(parameter.identifier, read, again);
      // The number read back may differ from the one shown, because the text is rounded. What must
      // hold is that it gives the same text again.
      EXPECT_EQ(std::u16string(text), std::u16string(again)) << parameter.name << " at " << value;
    }
  }
  double read;
  EXPECT_NE(controller.getParamStringByValue(500000, 0, text), vst3::Ok);
  EXPECT_NE(controller.getParamValueByString(500000, text, &read), vst3::Ok);
}

TEST_F(VST3, TheNewestPointOfAQueueCounts) {
  int gain = plugin.FindParameter("Band 4 gain");
  ZHostParameterChanges changes;
  auto* queue = changes.addParameterData(&plugin.GetParameters()[gain].identifier, nullptr);
  // All three points lie on frame 0, so only their order tells them apart. The last one, 0.6, is
  // neither the first nor the largest, which rules out both of those choices.
  for (double value : {0.1, 0.9, 0.6}) queue->addPoint(0, value, nullptr);
  // An identifier that no parameter has, a queue without points and a value that is not a number:
  // none of them may fail the block or keep the gain from arriving.
  uint32_t unknown = 400000;
  changes.addParameterData(&unknown, nullptr);  // and without points
  changes.Add(Bypass, NAN);
  Play(&changes);
  EXPECT_NEAR(plugin.GetValue(gain), 0.6, 1e-6);
}

// Down by 24 dB or far to the side, and back, in 50 ms each.
TEST_F(VST3, AutomationSoundsTheSameInAllBlocks) {
  // The move starts at frame 5000, is complete at 7400 and is undone at 9800; 2400 frames are 50
  // ms at 48000 Hz. 12288 divides evenly by the window and by the block sizes 16, 96 and 4096, so
  // no block or window runs past the end.
  constexpr int Start = 5000, Length = 2400, Frames = 12288, Window = 256;
  const struct {
    const char* name;
    double from, to;
  } cases[] = {{"Output gain", 0.5, 0}, {"High-pass", 0, 0.8}, {"Low-pass", 1, 0.35}, {"Gain 4", 0.5, 0}};
  for (const auto& c : cases) {
    const uint32_t parameter = plugin.GetParameters()[plugin.FindParameter(c.name)].identifier;
    // A triangle over time. Frame 5000 gives 1 - 2400 / 2400 = 0, so the start value; 6200 is
    // half-way; 7400 gives 1, the far value. The maximum with 0 holds the start value before and
    // after.
    const auto draw = [&](int frame) {
      return c.from + (c.to - c.from) * std::max(1 - std::abs(frame - Start - Length) / double(Length), 0.0);
    };
    const auto play = [&](int block) {
      plugin.Prepare(48000, block);
      Channels sound(4, Frames);
      // A steady sine of about 993 Hz, so a change of level can come only from the automation.
      for (int i = 0; i < Frames; i++) sound.samples[0][i] = sound.samples[1][i] = 0.1f * std::sin(i * 0.13f);
      std::vector<double> levels;
      for (int at = 0; at < Frames; at += block) {
        std::vector<float*> channels = sound.From(at);
        // Input and output share the same channels. The block is processed in place, and the
        // result is measured from the same buffer afterwards.
        vst3::AudioBus inputs[] = {{2, 0, &channels[0]}, {2, 0, &channels[2]}}, output{2, 0, &channels[0]};
        ZHostParameterChanges changes;
        vst3::IParamValueQueue& queue = *changes.addParameterData(&parameter, nullptr);
        // Only the corners of the move and the last frame of each block get a point, so the
        // plug-in has to draw the line between them. The block's end comes last in the list, which
        // keeps the offsets rising.
        for (const int point : {Start, Start + Length, Start + 2 * Length, at + block - 1})
          if (point >= at && point < at + block) queue.addPoint(point - at, draw(point), nullptr);
        vst3::ProcessData data{};
        data.frames = block;
        data.inputCount = 2;
        data.outputCount = 1;
        data.inputs = inputs;
        data.outputs = &output;
        data.parametersIn = &changes;
        EXPECT_EQ(processor.process(&data), vst3::Ok);
      }
      for (int at = 0; at < Frames; at += Window) {
        // A floor of -70 dB keeps the logarithm finite and stops tiny differences near silence
        // from counting.
        double power = 1e-7;
        for (int i = at; i < at + Window; i++) power += sound.samples[0][i] * sound.samples[0][i] / Window;
        levels.push_back(10 * std::log10(power));
      }
      return levels;
    };
    const std::vector<double> expected = play(16);
    // Without this, a parameter that does nothing would pass, since its levels agree in all block
    // sizes.
    EXPECT_GT(std::ranges::max(expected) - std::ranges::min(expected), 10) << c.name;
    // With 4096 frames, the start at 5000 and the turn at 7400 fall into one block. Applying just
    // one value per block would miss the shape.
    for (const int block : {96, 4096}) {
      const std::vector<double> levels = play(block);
      for (size_t i = 0; i < levels.size(); i++)
        EXPECT_NEAR(levels[i], expected[i], 0.5) << c.name << block << ", " << i;
    }
  }
}

TEST_F(VST3, Bypass) {
  plugin.SetText(plugin.FindParameter("Band 4 gain"), "12 dB");
  // The result of this block is dropped, so that the gain is measured in a block that starts with
  // the new value.
  Play(nullptr);
  EXPECT_GT(Play(nullptr), 1);
  struct {
    double value;
    bool bypassed;
  } cases[] = {{0.5, false}, {0.51, true}, {1, true}, {0, false}};
  // Just over half switches it on; exactly 0.5 does not.
  for (auto& c : cases) {
    ZHostParameterChanges changes;
    changes.Add(Bypass, c.value);
    Play(&changes);
    // The change went to the processor alone, yet the controller must know it, and as a plain 0 or
    // 1 rather than the 0.51 that was sent.
    EXPECT_EQ(controller.getParamNormalized(Bypass), c.bypassed) << c.value;
    EXPECT_EQ(std::abs(Play(nullptr)) < 0.01, c.bypassed) << c.value;
  }
}

TEST_F(VST3, NoOldSoundReturnsAfterABypass) {
  Channels tone(4, 512, 0.5f), silence(4, 512), out(2, 512);
  const int bypass = plugin.FindParameter("Bypass");
  const auto play = [&](const Channels& in, int blocks) {
    double power = 0;
    for (int i = 0; i < blocks; i++) {
      plugin.Process(in.pointers.data(), out.pointers.data(), 512);
      power += out.Power(0);
    }
    return power;
  };
  // Plain processing and two forms of up-sampling are tried, since each may hold back sound in
  // buffers of its own.
  for (const std::string head :
       {"<settings>", "<settings upsampling=\"2\">", "<settings upsampling=\"3\" hqupsampling=\"0\">"}) {
    const std::string settings = head + R"(<Graph><point x="2" q="0.7" type="LowShelf" y="6"/></Graph></settings>)";
    ASSERT_TRUE(plugin.LoadState({reinterpret_cast<const uint8_t*>(settings.data()), settings.size()}));
    // The tone is a constant 0.5, which the 6 dB low shelf lifts to about 1. The sum need not
    // reach 50 because the first blocks may fall short while the filter settles.
    EXPECT_GT(play(tone, 50), 45 * 0.95) << head;
    plugin.SetValue(bypass, 1);
    // Ten silent blocks pass while bypassed. Whatever the filters still held of the tone must be
    // gone when they are switched in again, or the next silence would not be silent.
    play(silence, 10);
    plugin.SetValue(bypass, 0);
    EXPECT_LT(play(silence, 10), 1e-12) << head;
    EXPECT_GT(play(tone, 50), 45 * 0.95) << head;
  }
}

TEST_F(VST3, HostsMayStartItTwiceAndEndItTwice) {
  // Created apart from the fixture's instance, so that the test itself decides how often it is
  // started and ended.
  auto component = plugin.module.CreateComponent();
  EXPECT_EQ(component->initialize(nullptr), vst3::Ok);
  EXPECT_EQ(component->initialize(nullptr), vst3::Ok);
  auto other = ZReference<vst3::IEditController>::Query(component.Get());
  EXPECT_EQ(other->setComponentHandler(&plugin.handler), vst3::Ok);
  uint32_t held = plugin.handler.references;
  EXPECT_EQ(component->terminate(), vst3::Ok);
  EXPECT_EQ(other->terminate(), vst3::Ok);
  // Two calls to terminate, one through each interface, must release the handler once: no
  // reference may be left over, and none given back twice.
  EXPECT_EQ(plugin.handler.references, held - 1);
  void* object;
  // The pointer has no value yet, so a refusal has to write null into it rather than leave it
  // alone.
  EXPECT_EQ(component->queryInterface(vst3::IPlugFrame::ID.data(), &object), vst3::NoInterface);
  EXPECT_EQ(object, nullptr);
}

TEST_F(VST3, StatesPassThroughAwkwardStreams) {
  std::vector<uint8_t> whole = plugin.SaveState();
  ZHostStream slow;
  // The stream moves at most 7 bytes per call, so saving and loading must go on until all is
  // through.
  slow.largestStep = 7;
  ASSERT_EQ(plugin.component->getState(&slow), vst3::Ok);
  EXPECT_EQ(slow.bytes, whole);
  // Writing left the position at the end; reading has to begin at the first byte.
  slow.position = 0;
  EXPECT_EQ(plugin.component->setState(&slow), vst3::Ok);

  ZHostStream silent;
  // This stream does not report how much it wrote. The missing count must not be taken for a
  // failure or lead to bytes written twice.
  silent.tellsWritten = false;
  ASSERT_EQ(plugin.component->getState(&silent), vst3::Ok);
  EXPECT_EQ(silent.bytes, whole);

  ZHostStream full;
  // One byte too little: a state that is cut short must be reported, not passed off as saved.
  full.room = whole.size() - 1;
  EXPECT_NE(plugin.component->getState(&full), vst3::Ok);
  EXPECT_NE(plugin.component->getState(nullptr), vst3::Ok);
  EXPECT_NE(plugin.component->setState(nullptr), vst3::Ok);
}

TEST_F(VST3, OddBlocksAreSurvived) {
  // The output starts at 7, so a channel that was cleared can be told from one that was never
  // touched.
  Channels in(2, 512), out(4, 512, 7.0f);
  in.FillWithNoise();
  vst3::AudioBus input{2, 0, in.pointers.data()}, outputs[] = {{2, 0, &out.pointers[0]}, {2, 0, &out.pointers[2]}};
  vst3::ProcessData data{};
  data.frames = 512;
  EXPECT_EQ(processor.process(&data), vst3::Ok);  // no buses
  data.inputCount = 1;
  data.inputs = &input;
  data.outputCount = 2;  // one more than there are
  data.outputs = outputs;
  ZHostEventList events;
  vst3::Event event{};
  event.type = vst3::NoteOn;
  // Channel 200 and pitch -5 lie outside what MIDI knows, so they must not be used as indexes
  // unchecked.
  event.noteOn = {200, -5, 0, 1, 0, -1};
  events.events.push_back(event);
  // The status byte of a note-on without the two bytes that should follow it; reading on would
  // leave the one byte given.
  uint8_t byte = 0x90;
  event.type = vst3::Data;
  event.data = {1, 0, &byte};
  events.events.push_back(event);
  data.eventsIn = &events;
  EXPECT_EQ(processor.process(&data), vst3::Ok);
  EXPECT_GT(out.Power(0), 0.01);
  // The bus that the plug-in does not have is filled with silence, in place of the 7 it held.
  EXPECT_EQ(out.Power(3), 0);
  input.buffers = nullptr;
  EXPECT_EQ(processor.process(&data), vst3::Ok);
  data.sampleSize = vst3::Sample64;
  EXPECT_NE(processor.process(&data), vst3::Ok);
  EXPECT_NE(processor.process(nullptr), vst3::Ok);
}

TEST_F(VST3, SetUpsThatCannotBeAreRefused) {
  struct {
    int size;
    double rate;
    vst3::Result result;
  } cases[] = {{vst3::Sample32, 96000, vst3::Ok},
               {vst3::Sample64, 48000, vst3::False},
               {vst3::Sample32, 0, vst3::InvalidArgument},
               {vst3::Sample32, NAN, vst3::InvalidArgument}};
  for (auto& c : cases) {
    vst3::ProcessSetup setup{0, c.size, 512, c.rate};
    EXPECT_EQ(processor.setupProcessing(&setup), c.result) << c.rate;
  }
}

TEST_F(VST3, DefaultsAreTheValuesOfANewInstance) {
  const int gain = plugin.FindParameter("Band 4 gain");
  std::vector<double> fresh;
  // Here the number is an identifier, in the loop below an index. The test relies on both being
  // the same for these parameters.
  for (size_t i = 0; i < 1089; i++) fresh.push_back(controller.getParamNormalized(static_cast<uint32_t>(i)));
  // Moves one value away from its default, so a default that merely repeats the current value is
  // caught.
  plugin.SetValue(gain, 0.9);
  for (size_t i = 0; i < fresh.size(); i++) {
    vst3::ParameterInfo info;
    ASSERT_EQ(controller.getParameterInfo(static_cast<int32_t>(i), &info), vst3::Ok);
    EXPECT_NEAR(info.defaultValue, fresh[i], 1e-6) << i;
  }

  const std::string state =
      R"(<settings><MultiParameters><MultiParameter0 DefaultValue="0.25"/></MultiParameters></settings>)";
  ASSERT_TRUE(plugin.LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
  vst3::ParameterInfo info;
  // MultiParameter0 in the state is MultiParameter 1 to the host. Its default comes from the
  // loaded settings and is no fixed number.
  controller.getParameterInfo(plugin.FindParameter("MultiParameter 1"), &info);
  EXPECT_EQ(info.defaultValue, 0.25);
}

}  // namespace
