// What only VST 2.4 hosts see.

#include <set>

#include "core/base/exception.h"
#include "tests/built/built_plugin.h"

using vst2::ToEffect;

namespace {

// googletest builds this anew for each test, and the member is loaded before the constructor body
// runs, so a test starts with its own instance, prepared for 48000 Hz and blocks of 512 frames.
struct VST2 : testing::Test {
  VST2() { plugin.Prepare(48000, 512); }
  ZLoadedVST2 plugin{BuiltLibrary()};
};

TEST_F(VST2, TheRecordDescribesTheEffect) {
  const vst2::Effect& effect = *plugin.effect;
  EXPECT_EQ(effect.identifier, vst2::FourCharacters("Zbrv"));
  // The editor flag is masked out, so builds with and without an editor both pass; any other extra
  // or lacking flag fails.
  EXPECT_EQ(effect.flags & ~vst2::HasEditor, vst2::CanReplace | vst2::StateIsChunk);
  EXPECT_EQ(effect.version, 1);
  EXPECT_EQ(effect.programs, 0);
  EXPECT_NE(effect.accumulate, effect.replace);
  EXPECT_EQ(plugin.Call(ToEffect::GetInterfaceVersion), 2400);
}

TEST_F(VST2, AHostWithoutVersionGetsNothing) {
  Library library = LoadLibrary(BuiltLibrary());
  for (const char* name : {vst2::EntryName, vst2::OldEntryName}) {
    auto entry = reinterpret_cast<vst2::Entry>(library.Find(name));
    ASSERT_NE(entry, nullptr);
    // This host callback answers 0 to every question, its version included. It captures nothing,
    // so it converts to the plain function pointer that the entry takes.
    vst2::Dispatch silent = [](vst2::Effect*, int32_t, int32_t, intptr_t, void*, float) { return intptr_t{0}; };
    EXPECT_EQ(entry(silent), nullptr);
    EXPECT_EQ(entry(nullptr), nullptr);
  }
}

TEST_F(VST2, Capabilities) {
  // 1 means yes, -1 means no, and 0 means that the plug-in cannot say.
  struct {
    const char* text;
    int answer;
  } cases[] = {{"receiveVstEvents", 1},
               {"receiveVstMidiEvent", 1},
               {"receiveVstTimeInfo", 1},
               {"plugAsChannelInsert", 1},
               {"sendVstMidiEvents", -1},
               {"bypass", -1},
               {"offline", 0},
               {"", 0}};
  for (auto& c : cases) EXPECT_EQ(plugin.Call(ToEffect::CanDo, 0, 0, const_cast<char*>(c.text)), c.answer) << c.text;
}

// No call tells the size of the host's buffer.
TEST_F(VST2, TextsFitTheHostsBuffers) {
  struct {
    ToEffect opcode;
    size_t most;
  } cases[] = {
      {ToEffect::GetParameterName, 24}, {ToEffect::GetParameterDisplay, 63}, {ToEffect::GetParameterLabel, 63}};
  // Both ends go one step outside the valid indexes. Even there a terminator must be written: an
  // untouched buffer would measure 256 and fail.
  for (auto& c : cases)
    for (int i = -1; i <= plugin.effect->parameters; i++) {
      std::string buffer(256, '#');
      plugin.Call(c.opcode, i, 0, buffer.data());
      EXPECT_LE(std::strlen(buffer.c_str()), c.most);
      // The length alone would miss writes behind the terminator. With 24 characters the
      // terminator may stand at index 24, and from 25 on each byte must still be '#'.
      EXPECT_EQ(buffer.find_first_not_of('#', c.most + 1), std::string::npos);
    }
}

// Some hosts keep settings by name: two parameters of one name would get one value.
TEST_F(VST2, EachParameterHasItsOwnName) {
  std::set<std::string> names;
  for (const auto& parameter : plugin.GetParameters())
    EXPECT_TRUE(names.insert(parameter.name).second) << parameter.name;
  EXPECT_EQ(plugin.GetParameters()[plugin.FindParameter("Band 4 frequency")].name, "EQ 4 - Frequency");
}

// Hosts hand shown texts back: that must not change the sound.
TEST_F(VST2, EveryShownTextReadsBack) {
  for (int i = 0; i < plugin.effect->parameters; i++)
    for (double value : {0.0, 0.2, 0.5, 0.731, 1.0}) {
      plugin.SetValue(i, value);
      std::string text = plugin.GetText(i);
      EXPECT_EQ(plugin.Call(ToEffect::ParameterFromText, i, 0, text.data()), 1);
      // Texts are compared, not values: a shown text is rounded, so the value read from it may
      // differ a little from the one set.
      EXPECT_EQ(plugin.GetText(i), text) << plugin.GetParameters()[i].name << " at " << value;
    }
  EXPECT_EQ(plugin.Call(ToEffect::ParameterFromText, 0), 1);  // only asks
  EXPECT_EQ(plugin.Call(ToEffect::ParameterFromText, plugin.effect->parameters), 0);
}

TEST_F(VST2, Pins) {
  vst2::PinProperties pin;
  const char* names[] = {"In L", "In R", "Sidechain L", "Sidechain R"};
  for (int i = 0; i < 4; i++) {
    ASSERT_EQ(plugin.Call(ToEffect::GetInputProperties, i, 0, &pin), 1);
    EXPECT_STREQ(pin.label, names[i]);
    EXPECT_EQ(pin.flags, vst2::PinActive | vst2::PinStereo);
    EXPECT_EQ(pin.arrangement, vst2::StereoArrangement);
  }
  // The first index past the four inputs, the first past the two outputs and a negative one must
  // all be refused.
  EXPECT_EQ(plugin.Call(ToEffect::GetInputProperties, 4, 0, &pin), 0);
  EXPECT_EQ(plugin.Call(ToEffect::GetOutputProperties, 2, 0, &pin), 0);
  EXPECT_EQ(plugin.Call(ToEffect::GetOutputProperties, -1, 0, &pin), 0);
}

TEST_F(VST2, SpeakersWithinThePinsAreTaken) {
  // Fewer channels than pins are fine; five inputs, three outputs or a negative count are too many
  // or make no sense.
  struct {
    int inputs, outputs, taken;
  } cases[] = {{2, 2, 1}, {1, 1, 1}, {2, 3, 0}, {5, 2, 0}, {-1, 2, 0}};
  for (auto& c : cases) {
    vst2::SpeakerArrangement in{0, c.inputs}, out{0, c.outputs};
    // The input arrangement travels as an address in the integer argument, the output arrangement
    // in the pointer argument.
    EXPECT_EQ(plugin.Call(ToEffect::SetSpeakerArrangement, 0, reinterpret_cast<intptr_t>(&in), &out), c.taken)
        << c.inputs << " in, " << c.outputs << " out";
  }
}

TEST_F(VST2, AccumulatingAddsToWhatIsThere) {
  Channels in(4, 512), replaced(2, 512), added(2, 512, 0.25f);
  in.FillWithNoise();
  plugin.Process(in.pointers.data(), replaced.pointers.data(), 512);
  // A second instance is needed because the first has already run a block, so its filters may no
  // longer start from the same state.
  ZLoadedVST2 other(BuiltLibrary());
  other.Prepare(48000, 512);
  other.effect->accumulate(other.effect, in.pointers.data(), added.pointers.data(), 512);
  for (int i = 0; i < 512; i++) ASSERT_NEAR(added.samples[1][i], replaced.samples[1][i] + 0.25f, 1e-6) << i;
}

TEST_F(VST2, AStateStaysReadableUntilTheNext) {
  // The plug-in keeps these bytes and hands out only their address. The copy shows whether a
  // changed value or a processed block disturbs them.
  uint8_t* first = nullptr;
  intptr_t size = plugin.Call(ToEffect::GetChunk, 0, 0, &first);
  std::vector<uint8_t> copy(first, first + size);
  plugin.SetValue(0, 1);
  Channels in(4, 512), out(2, 512);
  plugin.Process(in.pointers.data(), out.pointers.data(), 512);
  EXPECT_TRUE(std::equal(copy.begin(), copy.end(), first));
  EXPECT_EQ(plugin.Call(ToEffect::SetChunk, 0, -1, first), 0);
  EXPECT_EQ(plugin.Call(ToEffect::SetChunk, 0, size, nullptr), 0);
}

}  // namespace
