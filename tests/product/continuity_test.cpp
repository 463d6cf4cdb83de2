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

// Plays a sound through a plug-in of its own, block by block, and records both ends: what went in
// and what came out on the left. The length of what was played is also the clock of the sound.
// Clearing what was heard therefore starts a new measurement without a jump in the tone, while
// clearing what was played starts the sound from its beginning.
struct Player {
  static constexpr double Rate = 48000;

  // The members below have been initialized before this body runs. The rate, block size and factor
  // must be set before InitProcessing, which takes them up.
  explicit Player(int frames, int factor = 1) : frames(frames) {
    plugin.SetHostSampleRate(Rate);
    plugin.SetMaxBlockSize(frames);
    plugin.WishUpsamplingFactor(factor);
    plugin.InitProcessing();
  }

  // Both input channels get the same samples. The left one is processed in place, since its buffer
  // is also the left output. The right output is thrown away.
  void PlayBlock() {
    std::vector<float> block(frames), right(frames);
    // The index is read before the sample is appended, so the first sample ever played has index
    // 0.
    for (float& sample : block) sample = sound(played.size()), played.push_back(sample);
    const float* inputs[ZAudioPlugin::SlotCount] = {block.data(), block.data()};
    float* const outputs[ZAudioPlugin::BusStride] = {block.data(), right.data()};
    plugin.ProcessHostBlock(inputs, outputs, frames);
    heard.insert(heard.end(), block.begin(), block.end());
  }
  // Rounds up to whole blocks. With 64 frames, 0.009 s are 432 frames or 6.75 blocks, so 7 are
  // played.
  void Play(double seconds) {
    for (int block = 0; block < seconds * Rate / frames; block++) PlayBlock();
  }
  /// Of these seconds alone.
  double PlayForPeak(double seconds) {
    // Whatever was recorded before is lost, so take any peak of it first.
    heard.clear();
    Play(seconds);
    return GetPeak(heard);
  }
  void PlayTone(double hertz, double gain) {
    sound = [=, this](size_t i) { return static_cast<float>(gain * std::sin(2 * M_PI * hertz * i / Rate)); };
  }
  // Goes the way of a host's saved state, while the loads below go through XML settings.
  void LoadAgain() { LoadHostState(plugin, SaveHostState(plugin).View()); }

  // Must stay declared before the reference to the plug-in, which is bound to this object.
  std::unique_ptr<ZAudioPlugin> owned = CreatePluginObject();
  ZTarnwellAudioEffectPlugin& plugin = static_cast<ZTarnwellAudioEffectPlugin&>(*owned);
  const int frames;
  std::function<float(size_t)> sound = [](size_t) { return 0.f; };
  std::vector<float> played, heard;
};

// The floor of 1e-9 turns silence into -180 dB instead of minus infinity. A level of 0.5 is about
// -6 dB.
double Decibels(double level) {
  return 20 * std::log10(std::max(level, 1e-9));
}

/// What a click on a slot does.
void LoadWithOutputGain(Player& player, double decibels) {
  // Starts from all current settings, so that the output gain is the one thing that the load
  // changes.
  ZXMLItem settings = Save(player.plugin);
  settings.SetAttribute("parameterGainOut", decibels);
  Load(player.plugin, settings);
}

/// Far below the tones, while those are not at 0.
void LoadWithHighPass(Player& player) {
  // The test has played 9600 frames by now, which are whole periods of both its tones, so they
  // stand at 0. Another 64 frames bring either to a third of a period, where the sine is 0.87.
  player.PlayBlock();
  ZXMLItem settings = Save(player.plugin);
  settings.SetAttribute("HighPassF", 1.5);
  settings.SetAttribute("HighPassType", "HP 48");
  Load(player.plugin, settings);
}

/// While the plug-in is busy, a block is silent.
void PlaySilentBlock(Player& player) {
  // This thread holds the lock while another one plays the block and finds it taken. The join
  // keeps the lock held until that block is done.
  ZSynchronizerGuard busy(player.plugin.processingLock);
  std::thread([&] { player.PlayBlock(); }).join();
}

// Each act is tried at both factors and with both tones on a new player, so that nothing is left
// of the act before. Two things are checked from the act on: the peak stays within 4 % of the
// tone's 0.5, and what isn't the tone stays below the row's limit.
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
         // The gains alternate between -12 and 0 dB and end at -12. Each gets one block of 64
         // frames, or 1.3 ms, so a load arrives soon after the one before.
         for (int i = 0; i < 5; i++) LoadWithOutputGain(p, i % 2 * 12 - 12), p.PlayBlock();
       },
       -45},
      {"a high-pass", LoadWithHighPass, -45},
      {"a silent block", [](Player& p) { PlaySilentBlock(p), p.LoadAgain(); }, -45},
      {"bypass", [](Player& p) { p.plugin.SetBypass(true); }, -100},
      {"the end of a bypass",
       [](Player& p) {
         // Both changes lie behind the place from which the test measures, so going into the
         // bypass is judged along with coming out.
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
        // Where the act begins within the recording. What an act plays by itself is appended after
        // it and counts.
        const int place = static_cast<int>(player.heard.size());
        c.act(player);
        player.Play(0.2);
        const auto after = std::ranges::max_element(player.heard.begin() + place, player.heard.end());
        EXPECT_LE(*after, 0.52) << c.what << ", " << tone << " Hz, " << factor << "x";
        EXPECT_LE(Decibels(StraySound(player.heard, place, tone, player.Rate)), c.loudest)
            << c.what << ", " << tone << " Hz, " << factor << "x";
      }
}

// The bands are point elements in the order of their numbers. Their x is the logarithm of the
// frequency in Hz, so 3 is 1000 Hz, and y is the gain in dB.
void LoadBands(Player& player, const std::string& bands) {
  Load(player.plugin, ParseXml("<settings><Graph>" + bands + "</Graph></settings>"));
}

// Two strong slopes at about 47 and 25 Hz, and a third band that is switched off.
const std::string slopes =
    R"(<point type="LowSlope" x="1.676" y="22"/><point type="LowSlope" x="1.397" y="17"/><point enabled="0"/>)";

// A fade from what was heard can't foretell noise, and takes the edge off a drum.
TEST(Continuity, TheSameStateAgainLeavesNoHole) {
  // Two players hear the same noise with the same bands, and one of them loads its state in
  // between. The recording isn't cleared, so the 0.2 s before the load are compared as well. Both
  // together take 19200 samples, which the 48000 of the noise cover.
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

using Event = std::function<void(Player&)>;

/// What clicks on slots do, 9 ms apart.
Event LoadAll(std::vector<std::string> loads) {
  // The texts are captured by value, because the event is called after the argument is gone. Each
  // load is followed by 7 blocks, the last one too.
  return [=](Player& player) {
    for (const std::string& bands : loads) LoadBands(player, bands), player.Play(0.009);
  };
}

// Keeps the pointer to the name and not its text, so pass a string literal or something else that
// outlives the event.
Event Set(const char* parameter, double value) {
  return [=](Player& player) {
    player.plugin.SetParameterFromHost(player.plugin.FindParameterByIdentifier(parameter), value);
  };
}

// BeginSound comes first and InitProcessing then sets up the processing, with no block in between.
void Restart(Player& player) {
  player.plugin.BeginSound();
  player.plugin.InitProcessing();
}

// The mode is a plain field. InitProcessing makes the plug-in take it up.
Event Choose(ZChannelMode mode) {
  return [=](Player& player) {
    player.plugin.channelMode = mode;
    player.plugin.InitProcessing();
  };
}

/// How much louder a tone becomes than it is before and afterwards, in dB.
double GetRise(const std::string& bands, double tone, const Event& event, int factor = 1) {
  // The bands get a second to settle before the level is taken. The recording is cleared before
  // the event and not after it, so blocks that the event plays count as part of the way.
  Player player(64, factor);
  LoadBands(player, bands);
  player.PlayTone(tone, 0.25);
  player.Play(1);
  const double before = player.PlayForPeak(0.1);
  player.heard.clear();
  event(player);
  player.Play(2);
  const double onTheWay = GetPeak(player.heard);
  // The peak on the way has been read already, as PlayForPeak clears the recording. The floor of
  // 0.25 is the tone itself: when bands that weaken it are replaced, its return to full level
  // isn't a rise. A peak of 0.5 between levels of 0.25 gives 6 dB.
  return Decibels(onTheWay / std::max({0.25, before, player.PlayForPeak(0.1)}));
}

/// What settings that lift some sounds by more than 24 dB may come to. An output gain and up-sampling add to that.
constexpr double FarLift = 34, FarLiftBehindGain = 42;

// Each row loads its bands, lets a tone settle and then changes the settings while it plays. The
// limits are in dB above the loudest of the level before, the level afterwards and the tone
// itself. Rows whose bands lift very much have the wider limits above.
TEST(Continuity, NothingBecomesMuchLouderThanItIsBeforeAndAfterwards) {
  const std::string low = R"(<point type="LowShelfHO" x="1.676" y="-18.7"/>)";
  const std::string notch = R"(<point type="Notch" x="1.526" Harmonics.Depth="0.937"/>)";
  const std::string tooLoud = R"(<point y="18" Harmonics.Depth="0.956" Harmonics.Semitones="4"/>)";
  const std::string copies = R"(<point y="21.5" Harmonics.Depth="0.886"/>)";
  const std::string others =
      R"(<point x="3.275" y="10.3" Harmonics.Depth="0.876" Harmonics.Semitones="8"/>
         <point type="HighPass" x="2.645" q="2" Harmonics.Depth="0.908" Harmonics.Semitones="1"/><point y="20.4"/>)";
  const struct {
    const char* what;
    std::string bands;
    double tone;
    Event event;
    double limit;    // dB
    int factor = 1;  // of the up-sampling
  } cases[] = {
      {"the same low slopes", slopes, 65, LoadAll({slopes}), 8},
      {"shelves that trade places",
       R"(<point type="HighShelf" x="2.5" y="24"/><point type="LowShelf" x="3.5" y="-24"/>)", 1000,
       LoadAll({R"(<point type="LowShelf" x="3.5" y="-24"/><point type="HighShelf" x="2.5" y="24"/>)"}), 8},
      {"there and back", low, 114, LoadAll({R"(<point type="HighShelfHO" x="1.676" y="-12.6"/>)", low}), 8},
      {"a low shelf in a bright sound", "<point/>", 3728,
       LoadAll({R"(<point type="Notch"/><point type="LowShelf" y="22" q="12"/>)"}), 8},
      {"a band before a low shelf in a bright sound",
       R"(<point type="AllPass" x="1.6" enabled="0"/><point type="LowShelf" x="2.7" y="22" q="3"/>)", 3728,
       Set("Equalizer band 1 - Enable 1", 1), 3},
      {"a low-pass next to half the rate", "<point/>", 73,
       [](Player& player) {
         // The plug-in alone changes its rate. The player goes on counting 48000 samples to a
         // second, so the tone of 73 Hz is one of about 34 Hz to the plug-in.
         player.plugin.SetHostSampleRate(22050);
         player.plugin.InitProcessing();
         player.Play(0.1);
         LoadBands(player,
                   R"(<point type="LowPass" x="4.14" q="18" Order="0"/><point type="HighShelf" x="3.5" y="24"/>)");
       },
       3},
      {"many copies that come", "<point/>", 1477,
       LoadAll({R"(<point type="LowShelfHO" x="1.676" y="12.3" Harmonics.Depth="0.98"/>)"}), FarLift},
      {"a notch behind many copies that go", R"(<point type="LowShelfHO" y="14.7" Harmonics.Depth="0.98"/>)" + notch,
       73.6, LoadAll({R"(<point enabled="0"/>)" + notch}), FarLift},
      {"many copies before others", copies + others, 343, LoadAll({others}), FarLift},
      {"many copies that go while they come", "<point/>", 343, LoadAll({others, others, "<point/>"}), FarLift},
      {"bands that were too loud to be let out", tooLoud + tooLoud, 100, LoadAll({"<point/>"}), FarLift},
      {"the same, with up-sampling", tooLoud + tooLoud, 100, LoadAll({"<point/>"}), FarLiftBehindGain, 4},
      {"loud settings that are replaced while their bypass begins", "<point/>", 300,
       [](Player& player) {
         // A single block of 64 frames lies between the two loads, so the second one arrives 1.3
         // ms after the bypass was asked for.
         Load(player.plugin, ParseXml(R"(<settings Bypass="1" parameterGainOut="24"/>)"));
         player.PlayBlock();
         LoadBands(player, "<point/>");
       },
       3},
      {"an output gain", "<point/>", 65,
       [](Player& player) {
         Load(player.plugin,
              ParseXml(R"(<settings parameterGainOut="11.9"><Graph><point type="LowShelf" y="-23" q="14.6"
             Harmonics.Depth="0.998" Harmonics.Semitones="3" Dynamics.Depth="-5.2"/></Graph></settings>)"));
       },
       FarLiftBehindGain},
      {"a restart soon after a movement",
       R"(<point/><point y="21.8" Harmonics.Depth="0.964" Harmonics.Semitones="4"/>)", 97,
       [](Player& player) {
         // Set only makes the event, and the second pair of parentheses runs it. One block later
         // comes the restart, while the new frequency has had just 1.3 ms to be reached.
         Set("Equalizer band 1 - Frequency 1", 0.6)(player);
         player.PlayBlock();
         Restart(player);
       },
       FarLiftBehindGain, 3},
  };
  for (const auto& c : cases) EXPECT_LE(GetRise(c.bands, c.tone, c.event, c.factor), c.limit) << c.what;
}

// The filters begin anew within a sound. They neither ring up nor let pass for a moment what they take away.
TEST(Continuity, FiltersThatBeginAnewDontOvershoot) {
  // Each beginning is tried twice. First GetRise measures how far it overshoots with bands that
  // ring or lift. Then, if it has a seam, a tone that a low-pass removes must stay away
  // throughout.
  const struct {
    const char* what;
    Event event;
    bool hasSeam = true;  // which hides the step
  } beginnings[] = {{"left", Choose(ZChannelMode::Left)},
                    {"middle and side", Choose(ZChannelMode::MonoStereo)},
                    {"inverted right side", Choose(ZChannelMode::LeftRightNegative)},
                    {"up-sampling", [](Player& player) { player.plugin.SetUpsamplingFactor(2); }},
                    {"panic", [](Player& player) { player.plugin.Panic(); }},
                    {"a restart", Restart, false},
                    {"the end of a bypass",
                     [](Player& player) {
                       // What passes on the way into the bypass and during it is cleared, so that
                       // the peak is that of the end alone.
                       player.plugin.SetBypass(true);
                       player.Play(0.5);
                       player.heard.clear();
                       player.plugin.SetBypass(false);
                     },
                     false}};
  const struct {
    std::string bands;
    double tone, limit;  // Hz; dB
  } cases[] = {
      {R"(<point type="LowSlope" x="2" y="12"/><point y="9"/>)", 65, 8},
      {R"(<point type="HighShelf" x="2.8" q="3" y="18"/>)", 97, 18},
      {R"(<point y="12" Harmonics.Depth="0.4"/><point type="HighPass" x="3.143" q="5.52"/>)", 564, 8},
      {slopes, 65, 40},  // they ring for a second
      {R"(<point type="HighSlope" x="3.4" y="15.5" Harmonics.Depth="0.93" Harmonics.Semitones="8"/>)", 97, FarLift},
  };
  // The second check has a low-pass at 200 Hz and a tone of 5000 Hz. The limit of -40 dB is a peak
  // of 0.01, which is 28 dB below the tone's 0.25. If the filter let the tone through for a
  // moment, the peak would show it.
  for (const auto& [what, event, hasSeam] : beginnings) {
    for (const auto& c : cases) EXPECT_LE(GetRise(c.bands, c.tone, event), c.limit) << what << ", " << c.bands;
    if (!hasSeam) continue;
    Player player(64);
    LoadBands(player, R"(<point type="LowPass" x="2.3"/>)");
    player.PlayTone(5000, 0.25);
    player.Play(1);
    player.heard.clear();
    event(player);
    player.Play(1);
    EXPECT_LT(Decibels(GetPeak(player.heard)), -40) << what;
  }
}

// In the pauses of a bass and below a voice, a low slope lifts what a moment before was not there.
TEST(Continuity, SoundsStayTheSameWhileABandFarAboveMoves) {
  // The frequency is written as its logarithm: 100 Hz becomes x="2.000000". The last argument
  // takes further attributes as they stand.
  const auto slope = [](double hertz, double gain, const char* more = "") {
    return R"(<point type="LowSlope" x=")" + std::to_string(std::log10(hertz)) + R"(" y=")" + std::to_string(gain) +
           "\" " + more + "/>";
  };
  const std::string settings[] = {slope(20.5, 11.6), slope(34, 10.6) + slope(47, 11.5), slope(60, 12) + slope(100, 12),
                                  slope(47, 3, R"(Harmonics.Depth="0.1")"), slope(100, 6, R"(Dynamics.Depth="6")")};
  const auto wave = [](double hertz, double seconds) { return std::sin(2 * M_PI * hertz * seconds); };
  const struct {
    const char* what;
    std::function<double(double seconds)> sound;
  } sounds[] = {{"a bass line",
                 [&](double seconds) {
                   // A new note every half second. It rises within 5 ms and then falls by a factor
                   // of e every 50 ms. After 0.25 s the factor is 0.007, so the slopes hear nearly
                   // nothing before the next note.
                   const double t = std::fmod(seconds, 0.5);
                   return 0.2 * std::min(t / 0.005, 1.0) * std::exp(-t / 0.05) * wave(40, t);
                 }},
                {"a steady bass", [&](double seconds) { return 0.2 * wave(32, seconds); }},
                {"a voice with rumble", [&](double seconds) {
                   // A word sounds while both slow waves are positive, and is silent as soon as
                   // one of them isn't. The weak rumble at 6 Hz goes on in the pauses.
                   const double word = std::max(wave(0.7, seconds), 0.0) * std::max(wave(3, seconds), 0.0);
                   return 0.1 * word * (wave(150, seconds) + wave(600, seconds)) +
                          0.01 * wave(6, seconds) * wave(1, seconds);
                 }}};
  for (const std::string& bands : settings)
    for (const auto& c : sounds) {
      Player still(64), moving(64);
      for (Player* const player : {&still, &moving}) {
        // The moving band is the first, a shelf at 10 kHz with no gain, and the slopes follow it.
        // All the sounds lie at 600 Hz or below, so its movement should hardly touch them.
        LoadBands(*player, R"(<point type="HighShelf" x="4" y="0"/>)" + bands);
        player->sound = [&](size_t i) { return static_cast<float>(c.sound(i / Player::Rate)); };
        for (int block = 0; block < 2000; block++) {
          // The gain alternates between two close values, so that the band gets a new one in each
          // of the 2000 blocks, for 2.7 s. The other player never moves.
          if (player == &moving) Set("Equalizer band 1 - Gain 1", block % 2 ? 0.5 : 0.501)(moving);
          player->PlayBlock();
        }
      }
      // Measured against the peak of the still sound, so that weak sounds are judged as strictly
      // as loud ones.
      EXPECT_LT(Decibels(LargestDifference(still.heard, moving.heard) / GetPeak(still.heard)), -50)
          << c.what << ", " << bands;
    }
}

// Two peaks of 24 dB drive the saturation hard, and the next settings don't ask for it. If it went
// at once, what still rings in the old bands would come out at full height. So the peak from the
// load on may exceed the saturated level by 1 dB at most.
TEST(Continuity, SaturationGoesAfterTheSoundThatNeedsIt) {
  const std::string peak = R"(<point type="Peak" x="2" y="24"/>)";
  const std::string others = R"(<point type="LowPass" x="4"/><point enabled="0"/>)";
  const std::string lower = R"(<point type="Peak" x="2" y="1"/><point type="Peak" x="2" y="1"/>)";
  // Short and long blocks are both tried, as a long one may hold the whole change.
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

// The second load follows the first without a block in between, so the change of bands and that of
// the channel mode meet. The left channel, which the player records, must keep the tone at its
// level. 300 Hz lies far above the shelves at 47 Hz.
TEST(Continuity, OneOfTwoChannelsGoesOnWhileBothFadeOver) {
  Player player(64);
  LoadBands(player, R"(<point type="LowShelfHO" x="1.676" y="-18"/>)");
  player.PlayTone(300, 0.25);
  player.Play(0.1);
  LoadBands(player, R"(<point type="HighShelfHO" x="1.676" y="-12"/>)");
  Load(player.plugin, ParseXml(R"(<settings ChannelMode="Left"/>)"));
  EXPECT_NEAR(player.PlayForPeak(0.1), 0.25, 0.01);
}

TEST(Continuity, ARestartWithinABassLeavesNoHole) {
  constexpr double Hertz = 20;
  Player player(512);
  LoadBands(player, R"(<point type="LowSlope" x="2" y="12"/>)");
  player.PlayTone(Hertz, 0.25);
  player.Play(1);
  const double before = player.PlayForPeak(0.1);
  for (int i = 0; i < 5; i++) {
    // The growing pause, rounded up to blocks, puts the restarts at different points of the wave
    // of 2400 frames. The first comes 704 frames into it and the second 1600.
    player.Play(2 + i * 0.01);
    player.plugin.BeginSound();
    player.plugin.InitProcessing();
    player.PlayForPeak(0.2);
    // Half a wave is 1200 frames. However it is placed, such a stretch holds a crest or a trough,
    // so its peak should be the full level. The windows advance by 300 frames and overlap, so a
    // hole can't hide between two of them.
    constexpr size_t HalfWave = Player::Rate / Hertz / 2;
    for (size_t first = 0; first + HalfWave <= player.heard.size(); first += HalfWave / 4) {
      const double peak = GetPeak(std::span(player.heard).subspan(first, HalfWave));
      EXPECT_GT(Decibels(peak / before), -3) << i << ", after " << first / Player::Rate << " s";
    }
  }
}

// Exports and measurements begin with a restart. What was played before must not change them.
TEST(Continuity, ARestartWithAnotherSoundBeginsAsANewPlugIn) {
  // A cosine, so that the sound starts at its peak of 0.25 and not gently from 0.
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
    // Clearing what was played sets the clock to 0, so every rendering starts with the same first
    // sample. The sound is set again because the test plays another one in between.
    const auto render = [&] {
      player.plugin.BeginSound();
      player.plugin.InitProcessing();
      player.played.clear();
      player.heard.clear();
      player.sound = c.sound;
      player.Play(0.1);
      return player.heard;
    };
    // The first rendering comes from a plug-in that has played nothing yet and is the measure for
    // the others. The next one follows a tone of 97 Hz, and the last one follows the same sound.
    const std::vector<float> first = render();
    player.PlayTone(97, 0.25);
    player.Play(0.1);
    EXPECT_LT(LargestDifference(render(), first), 1e-5) << c.what;
    EXPECT_LT(LargestDifference(render(), first), 1e-5) << c.what << ", twice";
  }
}

TEST(Continuity, ABlockWithinARestartDoesntOvershoot) {
  // The modulator moves the gain of band 4 in steps of at most 32 frames, while the host's blocks
  // have 1024. BeginSound is called here without InitProcessing, so the restart has to happen
  // within the blocks that follow.
  Player player(1024);
  Load(player.plugin, ParseXml(R"(<settings MaxLFOBlockSize="32"><LFOs><LFO0 Enabled="1">)"
                               R"(<Sync Enabled="1" Length="7"/><Parameter FullRange="4" Value="0" MaxValue="1" )"
                               R"(ParameterName="Equalizer band 4 - Gain 4"/></LFO0></LFOs></settings>)"));
  player.plugin.SetParameterFromHost(player.plugin.FindParameterByIdentifier("Equalizer band 4 - Enable 4"), 1);
  const std::vector<float> noise = Noise(48000);
  // The 100 rounds take 700 blocks, far more than the noise is long, hence the repetition.
  player.sound = [&](size_t i) { return noise[i % noise.size()]; };
  for (int i = 0; i < 100; i++) {
    player.Play(0.04);
    player.plugin.BeginSound();
    EXPECT_LE(player.PlayForPeak(0.1), 10) << i;
  }
}

// Also when one clicks from slot to slot.
TEST(Continuity, LoadedBandsAreAsLoudAsThoseBefore) {
  // The rest of a point after its frequency. It starts with the quotation mark that closes x, so
  // the pieces below must end in the open value.
  const std::string others = R"(" y="22" Harmonics.Depth="0.6" Harmonics.Semitones="9"/>)";
  Player player(512);
  LoadBands(player, R"(<point type="LowShelf" x="3)" + others);
  player.PlayTone(60, 0.001);
  player.Play(2);
  const double before = player.PlayForPeak(0.1);
  // The tone goes in at 0.001, so this shows that the band lifts it by more than 40 dB. Without
  // that, equal levels would prove little.
  EXPECT_GT(before, 0.1);
  // Each frequency differs from the one loaded before it, so every load changes the band. It gets
  // 0.1 s to settle before the measurement.
  for (const char* const frequency : {"3.1", "3", "3.1"}) {
    LoadBands(player, R"(<point type="LowShelf" x=")" + (frequency + others));
    player.Play(0.1);
    EXPECT_NEAR(Decibels(player.PlayForPeak(0.5) / before), 0, 1.5);
  }
  // The same frequencies now follow each other after 6 blocks, or 64 ms, and the level is taken
  // right after the last.
  for (const char* const frequency : {"3", "3.1", "3", "3.1"}) {
    LoadBands(player, R"(<point type="LowShelf" x=")" + (frequency + others));
    player.Play(0.06);
  }
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.1) / before), 0, 1.5) << "in quick succession";
}

// One band lifts by hundreds of dB what the next takes off.
TEST(Continuity, WhatABandTakesOffAgainStaysSilentWhileAFilterSwings) {
  Player player(512);
  LoadBands(player, R"(<point type="HighShelf" x="3" y="21" Harmonics.Depth="0.9" Harmonics.Semitones="4"
                              Harmonics.Linear="1"/>
                       <point type="BandPass" x="3.7" Harmonics.Depth="0.88" Harmonics.Semitones="5"
                              Harmonics.Linear="1"/>)");
  // Looked up once, since the loop below sets it for every block.
  const int lowPass = player.plugin.FindParameterByIdentifier("Low-pass");
  player.PlayTone(74, 0.25);
  player.plugin.SetParameterFromHost(lowPass, 0.8);
  player.Play(1);
  player.heard.clear();
  // Time advances by one block, 10.7 ms, so a swing of 5 Hz is made of about 19 steps. The value
  // stays between 0.61 and 0.99.
  for (double time = 0; time < 3; time += player.frames / player.Rate) {
    player.plugin.SetParameterFromHost(lowPass, 0.8 + 0.19 * std::sin(2 * M_PI * 5 * time));
    player.PlayBlock();
  }
  EXPECT_LE(GetPeak(player.heard), 0.001);
}

// What a broken plug-in before this one has left would ring for long.
TEST(Continuity, PanicSilencesTheFilters) {
  // The peak at 31.6 Hz is tuned to the tone of 32 Hz, which goes in at a million times full
  // scale. After 0.1 s of silence the filter would still ring. Panic gets another 0.1 s, and from
  // then on the output must be exactly 0.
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

// The peak is taken from the moment of the bypass, without time to settle. The tone goes in at
// 0.25, so nearly nothing of the lifted sound may come along.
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
  // The low-pass at 100 Hz takes away most of the tone of 1000 Hz, and the two gains add 24 dB. If
  // they came before the filter had settled, the tone would rise from 0.25 to about 4. The limit
  // is 1 dB above the tone.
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
  // The modulator moves the output gain, which is at -24 dB at position 0 and at 0 dB at position
  // 2. The position is changed during the bypass, so a plug-in that went on with its old gain
  // would come back too quiet.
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
  // Must be set before the bypass ends, so that the first block afterwards already finds the new
  // position.
  player.plugin.time.position = 2;
  player.plugin.SetBypass(false);
  EXPECT_NEAR(Decibels(player.PlayForPeak(0.5) / 0.25), 0, 1);
}

// Nothing is cleared here, so the two recordings run side by side from the first sample. They must
// agree exactly, which also rules out any delay, through the bypass, three loads and the return.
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
