// Instances of the plug-in side by side, and everything that hosts do to them, at random and at once: blocks of any
// length, rates, channels, notes, automation, states whole and damaged, presets, other instances that come and go.
// No sample may be anything but a number, no memory may pile up, and at the end each one sounds like a new one.
//
// BRENVIK_SOAK_SECONDS  of sound that each instance plays, 3600 for an hour
// BRENVIK_SOAK_SEED     for another run of chance

#include <fstream>
#include <mutex>
#include <thread>

#include "core/base/exception.h"
#include "tests/built/built_plugin.h"
#include "tests/built/state_item.h"
#include "tests/support/process_use.h"
#include "tests/support/variable.h"
#include "tools/host/chance.h"

namespace {

constexpr int Instances = 8, LargestBlock = 4096, MostFrames = 2 * LargestBlock;
constexpr int MostInputs = 16, MostOutputs = 8;

using State = std::vector<uint8_t>;

/// A block ends where its memory ends, so that whoever reads or writes behind it is caught.
float* EndOf(std::vector<float>& samples, int frames) {
  return samples.data() + samples.size() - frames;
}

/// What comes in: music, silence, and what broken plug-ins before this one send.
std::vector<std::vector<float>> MakeSignals() {
  std::vector<std::vector<float>> signals(8, std::vector<float>(MostFrames));
  std::mt19937 random(1);
  std::uniform_real_distribution<float> noise(-1, 1);
  for (size_t i = 0; i < MostFrames; i++) {
    signals[1][i] = 0.3f * noise(random);
    signals[2][i] = 0.5f * std::sin(0.05f * static_cast<float>(i));
    signals[3][i] = i % 1000 == 0;
    signals[4][i] = 1;
    signals[5][i] = 1e-40f * noise(random);
    signals[6][i] = 1e4f * noise(random);
    signals[7][i] = i % 3000 == 2999 ? (i % 2 ? NAN : INFINITY) : 0.1f * noise(random);
  }
  return signals;
}

/// What the instances save, for all of them to load.
class StatePool {
 public:
  State Take(Chance& chance) {
    std::lock_guard hold(lock);
    return chance.Of(states);
  }
  void Put(State state, Chance& chance) {
    std::lock_guard hold(lock);
    if (states.size() < 32)
      states.push_back(std::move(state));
    else
      chance.Of(states) = std::move(state);
  }
  size_t CountBytes() const {
    size_t sum = 0;
    for (const State& state : states) sum += state.capacity();
    return sum;
  }

 private:
  std::mutex lock;
  std::vector<State> states;
};

/// Other values in a few places, sensible ones and others.
void Disturb(ZXMLItem& item, Chance& chance, int oneIn) {
  static const char* const values[] = {"0",        "1",          "2",    "3",      "0.5",       "20",
                                       "-1",       "-3.5",       "1e30", "nan",    "-inf",      "",
                                       "Peak",     "Envelope",   "Mono", "LP 120", "1e-30",     "1000",
                                       "Surround", "4294967297", "FFFF", "Step",   "Automatic", "99"};
  for (auto& attribute : item.GetAttributes())
    if (chance.OneIn(oneIn)) item.SetAttribute(attribute.name, ZString(chance.Of(values)));
  for (auto& below : item.GetSubItems()) Disturb(*below, chance, oneIn);
}

State MakeDisturbed(const State& state, Chance& chance) {
  ZXMLItem settings = ReadState(state);
  Disturb(settings, chance, 1 + chance.Draw(100));
  return WriteState(settings);
}

/// Hears of edits on any thread.
class Handler final : public ZHostObject<vst3::IComponentHandler> {
 public:
  vst3::Result beginEdit(uint32_t) override { return vst3::Ok; }
  vst3::Result performEdit(uint32_t, double) override { return vst3::Ok; }
  vst3::Result endEdit(uint32_t) override { return vst3::Ok; }
  vst3::Result restartComponent(int32_t) override { return vst3::Ok; }
};

/// One instance in a host with an audio thread, a thread for projects, and automation from elsewhere.
class Instance {
 public:
  /// With a higher `calm`, more sound is played between two changes of all settings.
  Instance(int number, unsigned seed, int calm, StatePool& pool)
      : number(number),
        calm(calm),
        audioChance(seed * 100 + number),
        projectChance(seed * 100 + 50 + number),
        pool(pool) {
    plugin = ZLoadedPlugin::Open(number % 2 ? BuiltBundle() : BuiltLibrary());
    vst2 = dynamic_cast<ZLoadedVST2*>(plugin.get());
    vst3 = dynamic_cast<ZLoadedVST3*>(plugin.get());
    if (vst3) vst3->controller->setComponentHandler(&handler);
    plugin->Prepare(48000, 512);
    fresh = plugin->SaveState();
    pool.Put(fresh, projectChance);
  }

  /// Before the threads of Play and Work start.
  void Start() { playing = true; }

  /// The audio thread: until that many seconds have been played in all.
  void Play(const std::vector<std::vector<float>>& signals, double until) {
    while (played < until && !testing::Test::HasFailure()) {
      // A chapter has as many frames at each rate: low rates make an hour go by quickly.
      static constexpr double rates[] = {500, 2000, 8000, 22050, 44100, 48000, 96000, 192000};
      const double rate = audioChance.Of(rates);
      const int largest = 1 + audioChance.Draw(1 << (3 + audioChance.Draw(10)));
      ChooseChannels();
      plugin->Prepare(rate, largest);
      plugin->transport.tempo = 20 + audioChance.Draw(400);
      for (int frames = 0, chapter = largest * (10 + audioChance.Draw(100 * calm));
           frames < chapter && played < until;) {
        const int block = DrawLength(largest);
        PlayBlock(signals, block);
        frames += std::max(block, 1);
        played = played + block / rate;
      }
    }
    playing = false;
  }

  /// What the host's own thread does meanwhile.
  void Work() {
    while (playing) {
      Chance& chance = projectChance;
      switch (chance.Draw(8)) {
        case 0:
        case 1:
          pool.Put(plugin->SaveState(), chance);
          break;
        case 2:
          EXPECT_TRUE(plugin->LoadState(pool.Take(chance)));
          break;
        case 3:
          EXPECT_TRUE(plugin->LoadState(MakeDisturbed(pool.Take(chance), chance)));
          break;
        case 4: {
          State damaged = pool.Take(chance);
          damaged[static_cast<size_t>(chance.Draw(static_cast<int>(damaged.size())))] ^= 1 << chance.Draw(8);
          plugin->LoadState(damaged);
          break;
        }
        case 5:  // random settings
          for (int i = 0; i < CountParameters(); i++) Set(i, chance.Value());
          break;
        case 6: {
          const int trigger =
              plugin->FindParameter(chance.OneIn(2) ? "Preset trigger - next" : "Preset trigger - previous");
          Set(trigger, 0);
          Wait(2);
          Set(trigger, 1);
          break;
        }
        default:
          plugin->GetLatency();
          plugin->GetTail();
      }
      Wait(1 + chance.Draw(100 * calm));
    }
  }

  /// A change from any thread.
  void Automate(Chance& chance) {
    const int index = chance.Draw(CountParameters());
    Set(index, chance.Value());
    plugin->GetValue(index);
    plugin->GetText(index);
  }

  /// The settings of a new instance, and what they make of a sound.
  std::vector<std::vector<float>> PlayAsNew() {
    SetChannels(2);
    plugin->Prepare(48000, 512);
    EXPECT_TRUE(plugin->LoadState(fresh));
    plugin->SaveState();  // the plug-in may keep the last one
    Channels in(MostInputs, 512), out(MostOutputs, 512);
    for (int i = 0; i < 20; i++) {
      in.FillWithNoise(i);
      plugin->Process(in.pointers.data(), out.pointers.data(), 512);
    }
    return {out.samples[0], out.samples[1]};
  }

  /// Steps on to the next preset, and waits until it sets this parameter so.
  bool LoadsNextPreset(const char* parameter, const std::string& text) {
    Channels in(MostInputs, 512), out(MostOutputs, 512);
    for (const double value : {0., 1.}) {
      plugin->SetValue(plugin->FindParameter("Preset trigger - next"), value);
      plugin->Process(in.pointers.data(), out.pointers.data(), 512);
    }
    const int index = plugin->FindParameter(parameter);
    for (int tries = 0; tries < 500 && plugin->GetText(index) != text; tries++)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return plugin->GetText(index) == text;
  }

  double GetShareOfSound() const { return static_cast<double>(loud) / std::max(blocks.load(), 1); }

 private:
  int CountParameters() const { return static_cast<int>(plugin->GetParameters().size()); }

  /// VST 3 hands over changes with the blocks.
  void Set(int index, double value) {
    if (vst2) return plugin->SetValue(index, value);
    std::lock_guard hold(changesLock);
    changes.emplace_back(index, value);
  }

  void Wait(int blockCount) const {
    for (const int until = blocks + blockCount; playing && blocks < until;)
      std::this_thread::sleep_for(std::chrono::microseconds(200));
  }

  int DrawLength(int largest) {
    switch (audioChance.Draw(16)) {
      case 0:
        return 0;
      case 1:
        return 1;
      case 2:
        return std::min(largest + 1 + audioChance.Draw(2 * largest), MostFrames);
      case 3:
      case 4:
        return 1 + audioChance.Draw(largest);
      default:
        return largest;
    }
  }

  void SetChannels(int count) {
    if (vst2) {
      vst2::SpeakerArrangement speakers{0, count};
      vst2->Call(vst2::ToEffect::SetSpeakerArrangement, 0, reinterpret_cast<intptr_t>(&speakers), &speakers);
    } else {
      vst3->component->setActive(0);
      auto arrangement = count == 1   ? vst3::MonoArrangement
                         : count == 2 ? vst3::StereoArrangement
                                      : vst3::Music80Arrangement;
      vst3::Arrangement inputs[] = {arrangement, arrangement};
      vst3->processor->setBusArrangements(inputs, 2, &arrangement, 1);
    }
  }
  void ChooseChannels() {
    static constexpr int counts[] = {1, 2, 2, 8};
    SetChannels(audioChance.Of(counts));
  }

  void PlayBlock(const std::vector<std::vector<float>>& signals, int frames) {
    {
      std::lock_guard hold(changesLock);
      for (auto [index, value] : changes) plugin->SetValue(index, value);
      changes.clear();
    }
    if (audioChance.OneIn(4)) plugin->SetValue(audioChance.Draw(CountParameters()), audioChance.Value());
    if (audioChance.OneIn(4))
      plugin->SendMIDI(audioChance.Draw(frames + 1), static_cast<uint8_t>(0x80 + audioChance.Draw(128)),
                       static_cast<uint8_t>(audioChance.Draw(128)), static_cast<uint8_t>(audioChance.Draw(128)));
    if (audioChance.OneIn(50)) plugin->transport.playing = !plugin->transport.playing;
    if (audioChance.OneIn(50)) plugin->transport.quarters = audioChance.Draw(1000) - 10;

    const bool inPlace = audioChance.OneIn(4);
    const float* from[MostInputs];
    float* to[MostOutputs];
    for (int c = 0; c < MostInputs; c++) {
      const auto& signal = audioChance.OneIn(20) ? audioChance.Of(signals) : signals[1 + c % 2];
      from[c] = signal.data() + signal.size() - frames;
    }
    for (int c = 0; c < MostOutputs; c++) {
      to[c] = EndOf(outputs[c], frames);
      if (inPlace)
        from[c] = std::copy_n(from[c], frames, to[c]) - frames;
      else
        std::fill_n(to[c], frames, NAN);  // whatever is left out shows
    }
    plugin->Process(from, to, frames);

    bool finite = true, sounds = false;
    for (int c = 0; c < plugin->GetOutputChannels(); c++)
      for (int i = 0; i < frames; i++) {
        finite = finite && std::isfinite(to[c][i]);
        sounds = sounds || to[c][i] != 0;
      }
    EXPECT_TRUE(finite) << "instance " << number << " after " << played << " s, in a block of " << frames;
    if (sounds || frames == 0) loud++;
    blocks++;
  }

  const int number, calm;
  Chance audioChance, projectChance;
  StatePool& pool;
  Handler handler;
  std::unique_ptr<ZLoadedPlugin> plugin;
  ZLoadedVST2* vst2;
  ZLoadedVST3* vst3;
  State fresh;

  std::atomic<bool> playing{false};
  std::atomic<int> blocks{0};
  std::atomic<double> played{0};
  int loud = 0;
  std::vector<std::vector<float>> outputs{MostOutputs, std::vector<float>(MostFrames)};
  std::mutex changesLock;
  std::vector<std::pair<int, double>> changes;
};

TEST(Soak, NothingBreaksThePlugin) {
  const double seconds = ReadVariable("BRENVIK_SOAK_SECONDS", 10);
  const auto seed = static_cast<unsigned>(ReadVariable("BRENVIK_SOAK_SEED", 1));
  const int calm = std::clamp(static_cast<int>(seconds / 100), 1, 20);
  std::printf("%g s of sound for each of %d instances, seed %u\n", seconds, Instances, seed);

  // Other tests of this program have the same folder, and step through no presets.
  const struct PresetsFile {
    ~PresetsFile() { std::filesystem::remove(path); }
    std::filesystem::path path;
  } presets{GetUserFile("Brenvikpresets.xml")};
  std::ofstream(presets.path)
      << R"(<presets><preset name="a"><Graph><point y="12"/></Graph></preset><preset name="b" parameterGain="6"/>)"
         R"(<Directory Name="c"><preset name="d"><LFOs><LFO0 Enabled="1"/></LFOs></preset></Directory></presets>)";

  for (const auto& path : {BuiltLibrary(), BuiltBundle()}) ZLoadedPlugin::Open(path)->SaveState();
  StatePool pool;
  const auto signals = MakeSignals();
  const size_t before = CountHeapBytes();
  std::vector<std::unique_ptr<Instance>> instances;
  for (int i = 0; i < Instances; i++) {
    // Half of the users want surround.
    const std::filesystem::path configuration = GetUserFile("ZPluginConfiguration.xml");
    if (i % 4 > 1) std::ofstream(configuration) << "<Configuration Surround=\"1\"/>";
    instances.push_back(std::make_unique<Instance>(i, seed, calm, pool));
    std::filesystem::remove(configuration);
  }
  const auto expected = instances[0]->PlayAsNew();
  ASSERT_TRUE(instances[0]->LoadsNextPreset("Input gain", "+6.00 dB"));

  constexpr int Rounds = 4;
  std::vector<size_t> heap;
  for (int round = 1; round <= Rounds && !HasFailure(); round++) {
    std::atomic<bool> done{false};
    std::vector<std::thread> players, others;
    for (auto& instance : instances) {
      instance->Start();
      players.emplace_back([&] { instance->Play(signals, seconds * round / Rounds); });
      others.emplace_back([&] { instance->Work(); });
    }
    others.emplace_back([&] {
      for (Chance chance(seed + round); !done; std::this_thread::sleep_for(std::chrono::microseconds(500 * calm)))
        chance.Of(instances)->Automate(chance);
    });
    others.emplace_back([&] {
      for (Chance chance(seed + round); !done; std::this_thread::sleep_for(std::chrono::milliseconds(20 * calm))) {
        auto visitor = ZLoadedPlugin::Open(chance.OneIn(2) ? BuiltBundle() : BuiltLibrary());
        visitor->Prepare(44100, 512);
        visitor->LoadState(pool.Take(chance));
      }
    });
    for (auto& player : players) player.join();
    done = true;
    for (auto& other : others) other.join();

    for (int i = 0; i < Instances; i++) {
      // Preset steps may still be on their way.
      bool same = false;
      for (int tries = 0; tries < 100 && !same; tries++) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        same = instances[i]->PlayAsNew() == expected;
      }
      EXPECT_TRUE(same) << "instance " << i << " does not sound like a new one";
    }
    heap.push_back(CountHeapBytes() - pool.CountBytes());
    std::printf("round %d: %.1f MB in use\n", round, heap.back() / 1e6);
    std::fflush(stdout);
  }
  for (auto& instance : instances) std::printf("%.0f %% ", 100 * instance->GetShareOfSound());
  std::printf("of the blocks had sound\n");

  // Buffers grow up to the largest that each setting needs, and all of them go with their instance.
  EXPECT_LT(heap.back(), heap.front() + Instances * 2'000'000);
  instances.clear();
  EXPECT_LT(CountHeapBytes() - pool.CountBytes(), before + 100'000);
}

}  // namespace
