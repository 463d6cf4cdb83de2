// Whatever starts, stops or is loaded makes no sound of its own.

#include <functional>
#include <thread>

#include "plugin/host/state_transfer.h"
#include "plugin/shell/effect_shell.h"
#include "product/product.h"
#include "tests/dsp/signals.h"
#include "tests/dsp/stray_sound.h"
#include "tests/support/settings.h"
#include "tests/support/xml_text.h"

namespace {

struct Player {
  static constexpr double Rate = 48000;

  explicit Player(int frames, int factor = 1) : frames(frames) {
    plugin.SetHostSampleRate(Rate);
    plugin.SetMaxBlockSize(frames);
    plugin.WishUpsamplingFactor(factor);
    plugin.InitProcessing();
  }

  void PlayBlock() {
    std::vector<float> block(frames), right(frames);
    for (float& sample : block) sample = sound(played.size()), played.push_back(sample);
    const float* inputs[ZAudioPlugin::SlotCount] = {block.data(), block.data()};
    float* const outputs[ZAudioPlugin::BusStride] = {block.data(), right.data()};
    plugin.ProcessHostBlock(inputs, outputs, frames);
    heard.insert(heard.end(), block.begin(), block.end());
  }
  void Play(double seconds) {
    for (int block = 0; block < seconds * Rate / frames; block++) PlayBlock();
  }
  /// Of these seconds alone.
  double PlayForPeak(double seconds) {
    heard.clear();
    Play(seconds);
    return GetPeak(heard);
  }
  void PlayTone(double hertz, double gain) {
    sound = [=, this](size_t i) { return static_cast<float>(gain * std::sin(2 * M_PI * hertz * i / Rate)); };
  }
  void LoadAgain() { LoadHostState(plugin, SaveHostState(plugin).View()); }

  std::unique_ptr<ZAudioPlugin> owned = CreatePluginObject();
  ZTarnwellAudioEffectPlugin& plugin = static_cast<ZTarnwellAudioEffectPlugin&>(*owned);
  const int frames;
  std::function<float(size_t)> sound = [](size_t) { return 0.f; };
  std::vector<float> played, heard;
};

double Decibels(double level) {
  return 20 * std::log10(std::max(level, 1e-9));
}

/// What a click on a slot does.
void LoadWithOutputGain(Player& player, double decibels) {
  ZXMLItem settings = Save(player.plugin);
  settings.SetAttribute("parameterGainOut", decibels);
  Load(player.plugin, settings);
}

/// Far below the tones, while those are not at 0.
void LoadWithHighPass(Player& player) {
  player.PlayBlock();
  ZXMLItem settings = Save(player.plugin);
  settings.SetAttribute("HighPassF", 1.5);
  settings.SetAttribute("HighPassType", "HP 48");
  Load(player.plugin, settings);
}

/// While the plug-in is busy, a block is silent.
void PlaySilentBlock(Player& player) {
  ZSynchronizerGuard busy(player.plugin.processingLock);
  std::thread([&] { player.PlayBlock(); }).join();
}

TEST(Continuity, NothingClicksOrThumps) {
  struct {
    const char* what;
    std::function<void(Player&)> act;
    double loudest;  // of all that is not the tone, in dBFS
  } cases[] = {
      {"the same state again", [](Player& p) { p.LoadAgain(); }, -60},
      {"another gain", [](Player& p) { LoadWithOutputGain(p, -12); }, -60},
      {"five slots in five blocks",
       [](Player& p) {
         for (int i = 0; i < 5; i++) LoadWithOutputGain(p, i % 2 * 12 - 12), p.PlayBlock();
       },
       -45},
      {"a high-pass", LoadWithHighPass, -45},
      {"a silent block", [](Player& p) { PlaySilentBlock(p), p.LoadAgain(); }, -45},
      {"bypass", [](Player& p) { p.plugin.SetBypass(true); }, -100},
      {"the end of a bypass",
       [](Player& p) {
         p.plugin.SetBypass(true);
         p.Play(0.1);
         p.plugin.SetBypass(false);
       },
       -100},
  };
  for (auto& c : cases)
    for (int factor : {1, 2})
      for (double tone : {1000., 10000.}) {
        Player player(64, factor);
        player.PlayTone(tone, 0.5);
        player.Play(0.2);
        const int place = static_cast<int>(player.heard.size());
        c.act(player);
        player.Play(0.2);
        const auto after = std::ranges::max_element(player.heard.begin() + place, player.heard.end());
        EXPECT_LE(*after, 0.52) << c.what << ", " << tone << " Hz, " << factor << "x";
        EXPECT_LE(Decibels(StraySound(player.heard, place, tone, player.Rate)), c.loudest)
            << c.what << ", " << tone << " Hz, " << factor << "x";
      }
}

void LoadBands(Player& player, const std::string& bands) {
  Load(player.plugin, ParseXml("<settings><Graph>" + bands + "</Graph></settings>"));
}

const std::string slopes =
    R"(<point type="LowSlope" x="1.676" y="22"/><point type="LowSlope" x="1.397" y="17"/><point enabled="0"/>)";

// A fade from what was heard can't foretell noise, and takes the edge off a drum.
TEST(Continuity, TheSameStateAgainLeavesNoHole) {
  const std::vector<float> noise = Noise(48000);
  for (const int factor : {1, 2}) {
    Player still(64, factor), loading(64, factor);
    for (Player* const player : {&still, &loading}) {
      LoadBands(*player, R"(<point y="6"/><point type="HighShelf" x="3.7" y="6" Dynamics.Depth="-12"/>)");
      player->sound = [&](size_t i) { return noise[i]; };
      player->Play(0.2);
    }
    loading.LoadAgain();
    still.Play(0.2);
    loading.Play(0.2);
    EXPECT_LE(LargestDifference(loading.heard, still.heard), 1e-5) << factor << "x";
  }
}

// Filters that begin anew ring up: two low slopes, loaded again, would be 70 dB louder than before and after. And what
// fades band by band may be louder on the way than at both ends.
TEST(Continuity, OtherBandsAreNoBang) {
  const std::string low = R"(<point type="LowShelfHO" x="1.676" y="-18.7"/>)";
  const std::string notch = R"(<point type="Notch" x="1.526" Harmonics.Depth="0.937"/>)";
  const std::string manyCopies = R"(<point type="LowShelfHO" x="1.676" y="12.3" Harmonics.Depth="0.98"/>)";
  const std::string tooLoud = R"(<point y="18" Harmonics.Depth="0.956" Harmonics.Semitones="4"/>)";
  const std::string loud = R"(<point y="21.5" Harmonics.Depth="0.886"/>)";
  const std::string other = R"(<point x="3.275" y="10.3" Harmonics.Depth="0.876" Harmonics.Semitones="8"/>)";
  const std::string lifting =
      R"(<point type="HighPass" x="2.645" q="2" Harmonics.Depth="0.908" Harmonics.Semitones="1"/><point y="20.4"/>)";
  const struct {
    const char* what;
    std::string before;
    std::vector<std::string> loads;  // 9 ms apart
    double tone;
    double limit = 8;  // dB
  } cases[] = {
      {"the same low slopes", slopes, {slopes}, 65},
      {"shelves that trade places",
       R"(<point type="HighShelf" x="2.5" y="24"/><point type="LowShelf" x="3.5" y="-24"/>)",
       {R"(<point type="LowShelf" x="3.5" y="-24"/><point type="HighShelf" x="2.5" y="24"/>)"},
       1000},
      {"there and back", low, {R"(<point type="HighShelfHO" x="1.676" y="-12.6"/>)", low}, 114},
      {"many copies", "<point/>", {manyCopies}, 1477},
      {"a notch behind many copies that go",
       R"(<point type="LowShelfHO" y="14.7" Harmonics.Depth="0.98"/>)" + notch,
       {R"(<point enabled="0"/>)" + notch},
       73.6},
      {"a bright sound and a low shelf",
       "<point/>",
       {R"(<point type="Notch"/><point type="LowShelf" y="22" q="12"/>)"},
       3728},
      {"bands that were too loud to be let out", tooLoud + tooLoud, {"<point/>"}, 100},
      {"many copies before others", loud + lifting, {other + lifting}, 343, 18},
      {"many copies that go while they come", "<point/>", {other + lifting, other + lifting, "<point/>"}, 343, 18},
  };
  for (const auto& c : cases) {
    Player player(64);
    LoadBands(player, c.before);
    player.PlayTone(c.tone, 0.25);
    player.Play(1);
    const double before = player.PlayForPeak(0.1);
    double onTheWay = 0;
    for (const std::string& bands : c.loads) {
      LoadBands(player, bands);
      onTheWay = std::max<double>(onTheWay, player.PlayForPeak(0.009));
    }
    onTheWay = std::max<double>(onTheWay, player.PlayForPeak(2));
    const double loudest = std::max<double>({0.25, before, player.PlayForPeak(0.1)});
    EXPECT_LE(Decibels(onTheWay / loudest), c.limit) << c.what;
  }
}

// Of a fast sound, one sample tells nothing of what stood before.
TEST(Continuity, ABandThatComesWithinABrightSoundIsNoBang) {
  Player player(100);
  LoadBands(player, R"(<point type="AllPass" x="1.6" enabled="0"/><point type="LowShelf" x="2.7" y="22" q="3"/>)");
  player.PlayTone(3728, 0.25);
  player.Play(0.1);
  player.plugin.SetParameterFromHost(player.plugin.FindParameterByIdentifier("Equalizer band 1 - Enable 1"), 1);
  EXPECT_LE(Decibels(player.PlayForPeak(0.2) / 0.25), 3);
}

// Next to half the sample rate, a resonance rings for long with whatever is missing as it begins.
TEST(Continuity, ALowPassNextToHalfTheRateIsNoBang) {
  Player player(64);
  player.plugin.SetHostSampleRate(22050);
  player.plugin.InitProcessing();
  player.PlayTone(73, 0.25);
  player.Play(0.1);
  LoadBands(player, R"(<point type="LowPass" x="4.14" q="18" Order="0"/><point type="HighShelf" x="3.5" y="24"/>)");
  EXPECT_LE(Decibels(player.PlayForPeak(0.5) / 0.25), 3);
}

TEST(Continuity, SaturationGoesAfterTheSoundThatNeedsIt) {
  const std::string peak = R"(<point type="Peak" x="2" y="24"/>)";
  const std::string others = R"(<point type="LowPass" x="4"/><point enabled="0"/>)";
  const std::string lower = R"(<point type="Peak" x="2" y="1"/><point type="Peak" x="2" y="1"/>)";
  for (const std::string& next : {others, lower})
    for (const int frames : {64, 2048}) {
      Player player(frames);
      Load(player.plugin,
           ParseXml(R"(<settings parameterSoftSaturation="1"><Graph>)" + peak + peak + "</Graph></settings>"));
      player.PlayTone(65, 0.5);
      player.Play(0.5);
      const double before = player.PlayForPeak(0.1);
      LoadBands(player, next);
      EXPECT_LE(Decibels(player.PlayForPeak(0.5) / before), 1) << next << ", " << frames;
    }
}

TEST(Continuity, OneOfTwoChannelsGoesOnWhileBothFadeOver) {
  Player player(64);
  LoadBands(player, R"(<point type="LowShelfHO" x="1.676" y="-18"/>)");
  player.PlayTone(300, 0.25);
  player.Play(0.1);
  LoadBands(player, R"(<point type="HighShelfHO" x="1.676" y="-12"/>)");
  Load(player.plugin, ParseXml(R"(<settings ChannelMode="Left"/>)"));
  EXPECT_NEAR(player.PlayForPeak(0.1), 0.25, 0.01);
}

// The filters begin anew within a sound. They neither ring up nor let pass for a moment what they take away.
TEST(Continuity, FiltersThatBeginAnewMakeNoBang) {
  const std::string copies =
      R"(<point y="19.4" Harmonics.Depth="0.985"/><point y="12.9"/><point type="HighPass" x="3.143" q="5.52"/>)";
  // The band-pass takes off what the peak lifts by 100 dB, but not what its guard would add to a low tone.
  const std::string lowTone =
      R"(<point y="24" Harmonics.Depth="0.9" Harmonics.Semitones="7"/>
         <point type="BandPass" x="2.921" q="0.313" Harmonics.Depth="0.865" Harmonics.Semitones="7"/>)";
  using Plugin = ZTarnwellAudioEffectPlugin;
  const auto choose = [](ZChannelMode mode) {
    return [mode](Plugin& plugin) {
      plugin.channelMode = mode;
      plugin.InitProcessing();
    };
  };
  const struct {
    const char* what;
    std::function<void(Plugin&)> change;
  } cases[] = {{"left", choose(ZChannelMode::Left)},
               {"middle and side", choose(ZChannelMode::MonoStereo)},
               {"inverted right side", choose(ZChannelMode::LeftRightNegative)},
               {"up-sampling", [](Plugin& plugin) { plugin.SetUpsamplingFactor(2); }},
               {"panic", [](Plugin& plugin) { plugin.Panic(); }}};
  for (const auto& c : cases) {
    const auto play = [&](const std::string& bands, double hertz, bool isOffline = false) {
      Player player(64);
      LoadBands(player, bands);
      player.plugin.SetOffline(isOffline);
      player.PlayTone(hertz, 0.25);
      player.Play(2);
      c.change(player.plugin);
      return Decibels(player.PlayForPeak(2));
    };
    EXPECT_LT(play(slopes, 65), 9) << c.what;
    EXPECT_LT(play(copies, 564), 10) << c.what;
    EXPECT_LT(play(copies, 564, true), 10) << c.what << " in an export";
    EXPECT_LT(play(lowTone, 20), 8) << c.what;
    EXPECT_LT(play(R"(<point type="LowPass" x="2.3"/>)", 5000), -40) << c.what;
  }
}

// Hosts also restart processing in the middle of a sound. The filters then begin with a step.
TEST(Continuity, ARestartIsNoBang) {
  const struct {
    const char* bands;
    int factor;  // of the up-sampling
  } cases[] = {
      {R"(<point type="HighShelfHO" y="15.6" Harmonics.Depth="0.975"/>)", 1},
      {R"(<point type="LowPass" q="13.4" Harmonics.Depth="0.479" Harmonics.Semitones="4"/>)", 1},
      // It lifts ultrasound far above the sound.
      {R"(<point type="HighSlope" x="3.4" y="15.5" Harmonics.Depth="0.93" Harmonics.Semitones="8"
          Harmonics.Linear="1"/>)",
       4},
      // Such a step holds all that it lifts.
      {R"(<point type="HighShelf" x="2.8" q="3" y="24"/>)", 1},
  };
  for (const auto& c : cases) {
    Player player(512, c.factor);
    LoadBands(player, c.bands);
    player.PlayTone(97, 0.25);
    player.Play(3);
    const double before = player.PlayForPeak(0.1);
    player.plugin.BeginSound();
    player.plugin.InitProcessing();
    EXPECT_LE(Decibels(player.PlayForPeak(1) / std::max(before, 0.25)), 18) << c.bands;
  }
}

// What has moved before lifts ultrasound, which tells nothing of how loud the sound was.
TEST(Continuity, ARestartSoonAfterAMovementIsNoBang) {
  Player player(512, 3);
  LoadBands(player, R"(<point/><point/><point/><point/><point/><point/>
                       <point y="21.8" Harmonics.Depth="0.964" Harmonics.Semitones="4"/>)");
  player.PlayTone(97, 0.25);
  player.Play(1);
  player.plugin.SetParameterFromHost(player.plugin.FindParameterByIdentifier("Equalizer band 1 - Frequency 1"), 0.6);
  player.PlayBlock();
  player.plugin.BeginSound();
  player.plugin.InitProcessing();
  EXPECT_LE(Decibels(player.PlayForPeak(1) / 0.25), 10);
}

// How much of it there is depends on where in the tone the filters begin.
TEST(Continuity, ARestartLetsOutLittleRumble) {
  for (const double seconds : {1.0, 1.02, 1.03, 1.04}) {
    Player player(512);
    LoadBands(player, R"(<point type="LowSlope" x="1.44" y="21.7"/>)");
    player.PlayTone(97, 0.25);
    player.Play(seconds);
    player.plugin.BeginSound();
    player.plugin.InitProcessing();
    EXPECT_LE(Decibels(player.PlayForPeak(1) / 0.25), 13) << seconds;
  }
}

// In a low tone, the guard of a low slope can't yet tell the sound from its rumble.
TEST(Continuity, ARestartWithinABassLeavesNoHole) {
  constexpr double Hertz = 20;
  Player player(512);
  LoadBands(player, R"(<point type="LowSlope" x="2" y="12"/>)");
  player.PlayTone(Hertz, 0.25);
  player.Play(1);
  const double before = player.PlayForPeak(0.1);
  for (int i = 0; i < 5; i++) {
    player.Play(2 + i * 0.01);
    player.plugin.BeginSound();
    player.plugin.InitProcessing();
    player.PlayForPeak(0.2);
    constexpr size_t HalfWave = Player::Rate / Hertz / 2;
    for (size_t first = 0; first + HalfWave <= player.heard.size(); first += HalfWave / 4) {
      const double peak = GetPeak(std::span(player.heard).subspan(first, HalfWave));
      EXPECT_GT(Decibels(peak / before), -3) << i << ", after " << first / Player::Rate << " s";
    }
  }
}

// When the guard of a low slope wakes in a bass that stands near 0, it must learn how loud that is before it limits.
TEST(Continuity, ABassGoesOnWhileABandFarAboveMoves) {
  constexpr int Block = 100, Wave = 1500;  // of 32 Hz
  for (const std::string copies : {"", R"(Harmonics.Depth="0.43" Harmonics.MaxCount="3")"}) {
    Player player(Block);
    LoadBands(player,
              R"(<point type="LowSlope" x="2" y="10" )" + copies + R"(/><point type="HighShelf" x="4" y="0"/>)");
    player.PlayTone(player.Rate / Wave, 0.25);
    const int gain = player.plugin.FindParameterByIdentifier("Equalizer band 2 - Gain 2");
    for (int phase = 0; phase < Wave; phase += Block) {
      player.Play(3);
      while (static_cast<int>(player.played.size()) % Wave != phase) player.PlayBlock();
      const double before = player.PlayForPeak(Wave / player.Rate);
      player.plugin.SetParameterFromHost(gain, phase % (2 * Block) == 0 ? 0.6 : 0.5);
      player.Play(0.2);
      double change = 0;
      for (size_t i = Wave; i < player.heard.size(); i++)
        change = std::max<double>(change, std::abs(player.heard[i] - player.heard[i - Wave]));
      EXPECT_LT(Decibels(change / before), -30) << copies << ", after " << phase << " frames of a wave";
    }
  }
}

// The guards are awake all the time while a modulator runs. After a pause, those of low slopes took the beginning of a
// bass for rumble.
TEST(Continuity, NotesOfABassBeginWholeWhileABandFarAboveMoves) {
  const std::string slope = R"(<point type="LowSlope" x="2" y="12"/>)";
  for (const std::string& bands : {slope + "<point/>", slope + slope}) {
    Player still(64), moving(64);
    const int gain = moving.plugin.FindParameterByIdentifier("Equalizer band 3 - Gain 3");
    for (Player* const player : {&still, &moving}) {
      LoadBands(*player, bands + R"(<point type="HighShelf" x="4" y="0"/>)");
      player->sound = [](size_t i) {
        const double seconds = std::fmod(i / Player::Rate, 0.5), volume = std::min(seconds / 0.005, 1.0);
        return static_cast<float>(0.2 * volume * std::exp(-seconds / 0.05) * std::sin(2 * M_PI * 40 * seconds));
      };
      for (int block = 0; block < 1100; block++) {
        if (player == &moving) player->plugin.SetParameterFromHost(gain, block % 2 ? 0.5 : 0.51);
        player->PlayBlock();
      }
    }
    EXPECT_LT(Decibels(LargestDifference(still.heard, moving.heard) / GetPeak(still.heard)), -35) << bands;
  }
}

// Exports and measurements begin with a restart. What was played before must not change them.
TEST(Continuity, ARestartWithAnotherSoundBeginsAsANewPlugIn) {
  const auto tone = [](double hertz, size_t i) { return 0.25 * std::cos(2 * M_PI * hertz * i / Player::Rate); };
  const struct {
    const char* what;
    std::function<float(size_t)> sound;
    bool isOffline = false;
  } cases[] = {{"a tone from its peak on", [&](size_t i) { return tone(60, i); }},
               {"a step", [](size_t) { return 0.5f; }},
               {"an impulse within a tone", [&](size_t i) { return i == 0 ? -0.5 : tone(100, i); }},
               {"a file that ends as it begins", [&](size_t i) { return tone(31.25, i); }, true}};
  for (const auto& c : cases) {
    Player player(512);
    const std::string bands = R"(<point x="3" y="6"/><point type="HighShelf" x="3.9" y="6"/>)";
    LoadBands(player, c.isOffline ? bands + R"(<point type="LowSlope" x="2" y="12"/>)" : bands);
    player.plugin.SetOffline(c.isOffline);
    const auto render = [&] {
      player.plugin.BeginSound();
      player.plugin.InitProcessing();
      player.played.clear();
      player.heard.clear();
      player.sound = c.sound;
      player.Play(0.1);
      return player.heard;
    };
    const std::vector<float> first = render();
    player.PlayTone(97, 0.25);
    player.Play(0.1);
    EXPECT_LT(LargestDifference(render(), first), 1e-5) << c.what;
    EXPECT_LT(LargestDifference(render(), first), 1e-5) << c.what << ", twice";
  }
}

TEST(Continuity, ABlockWithinARestartIsNoBang) {
  Player player(1024);
  Load(player.plugin, ParseXml(R"(<settings MaxLFOBlockSize="32"><LFOs><LFO0 Enabled="1">)"
                               R"(<Sync Enabled="1" Length="7"/><Parameter FullRange="4" Value="0" MaxValue="1" )"
                               R"(ParameterName="Equalizer band 4 - Gain 4"/></LFO0></LFOs></settings>)"));
  player.plugin.SetParameterFromHost(player.plugin.FindParameterByIdentifier("Equalizer band 4 - Enable 4"), 1);
  const std::vector<float> noise = Noise(48000);
  player.sound = [&](size_t i) { return noise[i % noise.size()]; };
  for (int i = 0; i < 100; i++) {
    player.Play(0.04);
    player.plugin.BeginSound();
    EXPECT_LE(player.PlayForPeak(0.1), 10) << i;
  }
}

TEST(Continuity, ARestartForgetsHowLoudBandsOfLongAgoWere) {
  const std::string shelf = R"(<point type="HighShelfHO" y="15.6" Harmonics.Depth="0.975"/>)";
  for (const char* const meanwhile : {R"(<point enabled="0"/>)", R"(<point y="1"/>)"}) {
    Player player(512);
    LoadBands(player, shelf);
    player.PlayTone(9000, 0.25);
    player.Play(1);
    LoadBands(player, meanwhile);
    player.PlayTone(97, 0.25);
    player.Play(1);
    player.plugin.BeginSound();
    player.plugin.InitProcessing();
    LoadBands(player, shelf);
    EXPECT_LE(Decibels(player.PlayForPeak(0.5) / 0.25), 18) << meanwhile;
  }
}

TEST(Continuity, BandsThatBeginAnewAreAsLoudAsBefore) {
  Player player(64);
  LoadBands(player, R"(<point type="HighShelfHO" y="8" Harmonics.Depth="0.9" Harmonics.Semitones="1"/>)");
  player.PlayTone(9000, 0.01);
  player.Play(3);
  const double before = player.PlayForPeak(0.1);
  EXPECT_GT(before, 0.2);
  player.plugin.Panic();
  player.Play(0.05);
  EXPECT_NEAR(player.PlayForPeak(0.05) / before, 1, 0.1);
}

// Also when one clicks from slot to slot.
TEST(Continuity, LoadedBandsAreAsLoudAsThoseBefore) {
  const std::string others = R"(" y="22" Harmonics.Depth="0.6" Harmonics.Semitones="9"/>)";
  Player player(512);
  LoadBands(player, R"(<point type="LowShelf" x="3)" + others);
  player.PlayTone(60, 0.001);
  player.Play(2);
  const double before = player.PlayForPeak(0.1);
  EXPECT_GT(before, 0.1);
  for (const char* const frequency : {"3.1", "3", "3.1"}) {
    LoadBands(player, R"(<point type="LowShelf" x=")" + (frequency + others));
    player.Play(0.1);
    EXPECT_NEAR(Decibels(player.PlayForPeak(0.5) / before), 0, 1.5);
  }
  for (const char* const frequency : {"3", "3.1", "3", "3.1"}) {
    LoadBands(player, R"(<point type="LowShelf" x=")" + (frequency + others));
    player.Play(0.06);
  }
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.1) / before), 0, 1.5) << "in quick succession";
}

// The low-pass rings up slowly, and the shelf behind it lifts the sound far.
TEST(Continuity, SlowBandsThatBeginAnewAreSoonAsLoudAsBefore) {
  Player player(64);
  LoadBands(player, R"(<point type="LowPass" x="2.945" q="10.8" Order="8" Harmonics.Depth="0.953"
                        Harmonics.Semitones="10"/>
                       <point type="LowShelf" x="2.15" y="16.2" q="0.098" Harmonics.Depth="0.824"
                        Harmonics.Semitones="8"/>)");
  const std::vector<float> noise = Noise(4800);
  player.sound = [&](size_t i) { return 0.25f * noise[i % noise.size()]; };
  player.Play(3);
  const double before = player.PlayForPeak(0.1);
  player.plugin.Panic();
  player.Play(0.2);
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.1) / before), 0, 1);
}

// The low-pass with its copies rings at 150 dB above the sound, and the high-pass takes that off again. When something
// moves, the two run one by one, and what is rounded between them remains.
TEST(Continuity, RoundingNoiseBetweenBandsIsNoBang) {
  const std::string off = R"(<point enabled="0"/>)";
  const std::string lowPass =
      R"(<point type="LowPass" Order="0" Harmonics.Depth="0.973" Harmonics.Semitones="2" Harmonics.Linear="1"/>)";
  Player player(64);
  LoadBands(player, off + lowPass + off + off + R"(<point type="HighPass"/>)" + off + off);
  player.PlayTone(927, 0.25);
  player.Play(1);
  player.PlayTone(927, 0);
  player.Play(0.1);
  player.plugin.SetParameterFromHost(player.plugin.FindParameterByIdentifier("Equalizer band 2 - Gain 2"), 0);
  EXPECT_LE(Decibels(player.PlayForPeak(0.5) / 0.25), 18);
}

// The peak with its copies lifts the tone by 150 dB, and the band-pass with its own takes half of that off again. The
// peak's guard opens for two seconds, and still holds the tone down then.
TEST(Continuity, TheEndOfAGuardIsNoBang) {
  Player player(512);
  player.PlayTone(40, 0.25);
  player.Play(0.5);
  LoadBands(player, R"(<point y="19.44" Harmonics.Depth="0.9884"/><point type="BandPass" Harmonics.Depth="0.9536"/>)");
  const double loudest = player.PlayForPeak(4), atRest = player.PlayForPeak(0.1);
  EXPECT_GT(Decibels(atRest / 0.25), 60);
  EXPECT_LE(Decibels(loudest / atRest), 18);
}

// Nothing beyond 1e9 is let out. The first bands lift the tone far above that, and the others by 159 dB.
TEST(Continuity, WhatIsTooLoudToBeLetOutDoesNotSwellFirst) {
  const std::string tooLoud = R"(<point y="22" Harmonics.Depth="0.99"/>)";
  const std::string loud = R"(<point y="22" Harmonics.Depth="0.9"/>)";
  Player player(512);
  player.PlayTone(1000, 0.25);
  player.Play(0.5);
  LoadBands(player, tooLoud + tooLoud + tooLoud);
  EXPECT_LE(Decibels(player.PlayForPeak(1) / 0.25), 18);
  LoadBands(player, loud + loud);
  player.Play(3);
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.1) / 0.25), 159, 1);
  LoadBands(player, tooLoud + tooLoud + tooLoud);
  player.Play(3);
  EXPECT_EQ(player.PlayForPeak(0.1), 0);
}

// Down-sampling would ring with it when it ends, and let out a million times the tone.
TEST(Continuity, WhatIsTooLoudToBeLetOutEndsUnheard) {
  const std::string tooLoud = R"(<point y="22" Harmonics.Depth="0.99"/>)";
  Player player(512, 4);
  player.PlayTone(1000, 0.25);
  LoadBands(player, tooLoud + tooLoud);
  player.Play(4);
  EXPECT_EQ(player.PlayForPeak(0.1), 0);
  LoadBands(player, "");
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.5) / 0.25), 0, 1);
  LoadBands(player, R"(<point x="3.5" y="1"/>)");  // which no longer brings the silence back
  player.Play(0.01);
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.01) / 0.25), 0, 1);
  LoadBands(player, tooLoud + tooLoud);
  player.Play(4);
  ZXMLItem settings = Save(player.plugin);
  settings.SetAttribute("ChannelMode", "Left + Right (neg)");
  Load(player.plugin, settings);
  EXPECT_EQ(player.PlayForPeak(0.1), 0);
}

// One band lifts by hundreds of dB what the next takes off. Between them, a guard must not move the volume.
TEST(Continuity, WhatABandTakesOffAgainStaysSilentWhileAFilterSwings) {
  Player player(512);
  LoadBands(player, R"(<point type="HighShelf" x="3" y="21" Harmonics.Depth="0.9" Harmonics.Semitones="4"
                              Harmonics.Linear="1"/>
                       <point type="BandPass" x="3.7" Harmonics.Depth="0.88" Harmonics.Semitones="5"
                              Harmonics.Linear="1"/>)");
  const int lowPass = player.plugin.FindParameterByIdentifier("Low-pass");
  player.PlayTone(74, 0.25);
  player.plugin.SetParameterFromHost(lowPass, 0.8);
  player.Play(1);
  player.heard.clear();
  for (double time = 0; time < 3; time += player.frames / player.Rate) {
    player.plugin.SetParameterFromHost(lowPass, 0.8 + 0.19 * std::sin(2 * M_PI * 5 * time));
    player.PlayBlock();
  }
  EXPECT_LE(GetPeak(player.heard), 0.001);
}

// The filters ring with the first sound of new up-samplers. When they are let out again, that must be no step.
TEST(Continuity, TheSoundAfterWhatIsTooLoudBeginsSoftly) {
  Player player(512, 2);
  LoadBands(player, R"(<point type="HighShelf" x="4.217" y="18.7" q="6.14" Order="6" Harmonics.Depth="0.969"
                              Harmonics.Semitones="1"/>)");
  player.PlayTone(10000, 0.25);
  player.Play(1);
  ZXMLItem settings = Save(player.plugin);
  settings.SetAttribute("hqupsampling", "0");
  Load(player.plugin, settings);
  EXPECT_LE(player.PlayForPeak(1), 0.25);
}

TEST(Continuity, AnOutputGainLiftsNoBang) {
  Player player(64);
  player.PlayTone(65, 0.25);
  player.Play(1);
  Load(player.plugin, ParseXml(R"(<settings parameterGainOut="11.9"><Graph><point type="LowShelf" y="-23" q="14.6"
      Harmonics.Depth="0.998" Harmonics.Semitones="3" Dynamics.Depth="-5.2"/></Graph></settings>)"));
  EXPECT_LE(Decibels(player.PlayForPeak(1) / 0.25), 18);
}

// What a broken plug-in before this one has left would ring for long.
TEST(Continuity, PanicSilencesTheFilters) {
  Player player(64);
  LoadBands(player, R"(<point type="Peak" x="1.5" y="24" q="1"/>)");
  player.PlayTone(32, 1e6);
  player.Play(0.5);
  player.sound = [](size_t) { return 0.f; };
  player.Play(0.1);
  player.plugin.Panic();
  player.Play(0.1);
  EXPECT_EQ(player.PlayForPeak(0.1), 0);
}

// The bands begin while the sound is under way. Neither low slopes nor many copies ring up.
TEST(Continuity, TheEndOfABypassIsNoBang) {
  const std::string copies = R"(<point type="LowShelfHO" x="1.676" y="12.3" Harmonics.Depth="0.98"/>)";
  for (const std::string& bands : {slopes, copies})
    for (const bool hasPlayed : {false, true}) {
      Player player(64);
      LoadBands(player, bands);
      player.PlayTone(65, 0.25);
      if (hasPlayed) player.Play(1);
      player.plugin.SetBypass(true);
      player.Play(0.5);
      player.plugin.SetBypass(false);
      const double onTheWay = player.PlayForPeak(2);
      EXPECT_LE(Decibels(onTheWay / std::max<double>(0.25, player.PlayForPeak(0.1))), 15)
          << bands << ", hasPlayed " << hasPlayed;
    }
}

TEST(Continuity, ABypassLetsOutNothingThatWasTooLoud) {
  const std::string tooLoud = R"(<point y="14" Harmonics.Depth="0.956" Harmonics.Semitones="4"/>)";
  Player player(64);
  LoadBands(player, tooLoud + tooLoud);
  player.PlayTone(100, 0.25);
  player.Play(1);
  player.plugin.SetBypass(true);
  EXPECT_LE(player.PlayForPeak(0.1), 0.26);
}

// Until the bands have settled, the gains would lift what these take away.
TEST(Continuity, TheEndOfABypassWaitsWithTheGains) {
  Player player(64);
  const char* const settings =
      R"(<settings parameterGain="12" parameterGainOut="12"><Graph><point type="LowPass" x="2"/></Graph></settings>)";
  Load(player.plugin, ParseXml(settings));
  player.PlayTone(1000, 0.25);
  player.plugin.SetBypass(true);
  player.Play(0.5);
  player.plugin.SetBypass(false);
  EXPECT_LE(Decibels(player.PlayForPeak(0.5) / 0.25), 1);
}

// The song has gone on, and the modulator with it.
TEST(Continuity, TheEndOfABypassKnowsWhereModulatorsAre) {
  Player player(64);
  const char* const settings =
      R"(<settings MaxLFOBlockSize="32"><LFOs><LFO0 Enabled="1"><Sync Enabled="1"/>)"
      R"(<Parameter ParameterName="Output gain" Value="0.5" MaxValue="0" FullRange="4"/></LFO0></LFOs></settings>)";
  Load(player.plugin, ParseXml(settings));
  player.PlayTone(1000, 0.25);
  player.plugin.time.valid = true;
  player.plugin.time.position = 0;
  player.Play(0.5);
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.1) / 0.25), -24, 1);
  player.plugin.SetBypass(true);
  player.Play(0.5);
  player.plugin.time.position = 2;
  player.plugin.SetBypass(false);
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.5) / 0.25), 0, 1);
}

TEST(Continuity, ABypassedSoundIsUntouched) {
  Player player(64);
  const std::vector<float> noise = Noise(48000);
  player.sound = [&](size_t i) { return noise[i]; };
  player.plugin.SetBypass(true);
  player.Play(0.1);
  for (int load = 0; load < 3; load++) player.LoadAgain(), player.Play(0.01);
  player.plugin.SetBypass(false);  // nor does a neutral equalizer change it
  player.Play(0.1);
  EXPECT_TRUE(std::ranges::equal(player.heard, player.played));
}

}  // namespace
