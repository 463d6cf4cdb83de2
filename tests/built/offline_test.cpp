// Hosts render files as fast as they can. What they change must be heard at its place, and at the same one each time.

#include <fstream>

#include "tests/built/built_plugin.h"

namespace {

// Length must be a multiple of each block size used, since Render plays whole blocks only and
// would otherwise run past the end of its buffers.
constexpr int Rate = 48000, Length = 3 * 16384;

// `frame` must be a multiple of the block size: Render compares it with the starts of blocks, and
// a change between two of them would never be made.
struct Change {
  int frame;
  const char* parameter;
  double value;
};

/// Two presets: the second one is louder than all else here.
class Offline : public testing::TestWithParam<const char*> {
 protected:
  static void SetUpTestSuite() {
    // The stream is a temporary, so the file is closed and complete at the end of this statement,
    // before a test opens a plug-in.
    std::ofstream(PresetsFile()) << R"(<presets><preset name="a"/><preset name="b" parameterGainOut="6"/></presets>)";
  }

  static void TearDownTestSuite() { std::filesystem::remove(PresetsFile()); }
  static std::filesystem::path PresetsFile() { return GetUserFile("Brenvikpresets.xml"); }

  static std::unique_ptr<ZLoadedPlugin> Open(const std::string& settings) {
    auto plugin = ZLoadedPlugin::Open(BuiltPlugin(GetParam()));
    plugin->offline = true;
    plugin->Prepare(Rate, 1024);
    const std::string state = "<settings>" + settings + "</settings>";
    EXPECT_TRUE(plugin->LoadState({reinterpret_cast<const uint8_t*>(state.data()), state.size()}));
    plugin->SetValue(plugin->FindParameter("Band 4 enable"), 1);
    return plugin;
  }

  /// Some hosts don't tell before the first block that they render.
  static std::vector<float> Render(ZLoadedPlugin& plugin, int block, const std::vector<Change>& changes,
                                   bool isToldBefore = true) {
    // With `isToldBefore` false, Prepare still runs as if for live playing and the flag turns only
    // afterwards, ahead of the first block.
    plugin.offline = isToldBefore;
    plugin.Prepare(Rate, block);
    plugin.offline = true;
    Channels in(4, Length), out(2, Length);
    // The comparisons between renders need this noise to be the same on each call.
    in.FillWithNoise();
    for (int at = 0; at < Length; at += block) {
      for (const Change& change : changes)
        if (change.frame == at) plugin.SetValue(plugin.FindParameter(change.parameter), change.value);
      plugin.Process(in.From(at).data(), out.From(at).data(), block);
    }
    return out.samples[0];
  }

  // Gives the length of `a` if nothing differs. `b` must be at least as long, as its end isn't
  // checked.
  static int FirstDifference(const std::vector<float>& a, const std::vector<float>& b) {
    return static_cast<int>(std::mismatch(a.begin(), a.end(), b.begin()).first - a.begin());
  }
};

INSTANTIATE_TEST_SUITE_P(Hosts, Offline, testing::Values("Brenvik.so", "Brenvik.vst3"),
                         [](const auto& info) { return std::string(info.param).ends_with("vst3") ? "VST3" : "VST2"; });

TEST_P(Offline, ChangesAreHeardInTheirBlockAndEachTimeTheSame) {
  // Each render opens a plug-in of its own, so nothing is left over from the one before.
  const auto render = [](int block, const std::vector<Change>& changes, bool isToldBefore = true) {
    auto plugin =
        Open(R"(<LFOs><LFO0 Enabled="1" Mode="Normal" Frequency="0.5" HiSpeed="1"><Parameter )"
             R"(ParameterName="Equalizer band 4 - Gain 4" Value="0" MaxValue="1" FullRange="4"/></LFO0></LFOs>)");
    return Render(*plugin, block, changes, isToldBefore);
  };
  const std::vector<Change> changes = {{16384, "LFO 1 - Shape - Shape", 0.8}, {32768, "Preset trigger - next", 1}};
  for (const int block : {64, 1024}) {
    const std::vector<float> sound = render(block, changes);
    // Even rounds tell the plug-in late that it renders, odd ones in time. Both must equal the
    // first render, which was told in time.
    for (int i = 0; i < 4; i++) EXPECT_EQ(FirstDifference(sound, render(block, changes, i % 2)), Length) << block;
    // Each change against the same song without it.
    for (size_t i = 0; i < changes.size(); i++) {
      // For the second change, `earlier` holds the first one alone and `with` holds both. Their
      // sounds may part only from frame 32768 on, and before 32768 + block.
      const std::vector<Change> earlier(changes.begin(), changes.begin() + i);
      const std::vector<Change> with(changes.begin(), changes.begin() + i + 1);
      const int first = FirstDifference(render(block, with), render(block, earlier));
      EXPECT_GE(first, changes[i].frame) << block << " " << changes[i].parameter;
      EXPECT_LT(first, changes[i].frame + block) << block << " " << changes[i].parameter;
    }
  }
}

TEST_P(Offline, SongsBeginWithTheirOwnValuesNotWithThoseOfTheirEnd) {
  const std::vector<Change> changes = {{0, "Band 4 gain", 0.2}, {16384, "Band 4 gain", 0.9}};
  auto plugin = Open("");
  const std::vector<float> sound = Render(*plugin, 1024, changes);
  // The same plug-in plays the song twice. It ended at a gain of 0.9, and the second run must
  // start at 0.2 straight away; a glide from 0.9 would make the first samples differ.
  EXPECT_EQ(FirstDifference(sound, Render(*plugin, 1024, changes)), Length);
}

}  // namespace
