// Settings that jump and swing while a sound plays: only the movement is heard.

#include "plugin/parameters/parameter_record.h"
#include "product/dynamic_eq.h"
#include "tests/dsp/signals.h"

namespace {

constexpr double Rate = 48000;
using Change = std::function<void(ZDynamicEqProcessor&, double seconds)>;

/// A tone through one band, whose settings change every `step` frames.
std::vector<float> Play(double hertz, double seconds, const Change& prepare, const Change& change, int step = 32,
                        std::vector<int> blocks = {32}) {
  ZDynamicEqProcessor equalizer;
  for (BandPoint& band : equalizer.GetBands()) band.Enabled = false;
  BandPoint& band = equalizer.GetBands()[3];
  band.Enabled = true;
  band.Type = 0;
  prepare(equalizer, 0);
  equalizer.SetProcessing(Rate, 1);
  equalizer.UpdateFilters();
  std::vector<float> sound(static_cast<size_t>(seconds * Rate));
  for (size_t t = 0; t < sound.size(); t++) sound[t] = static_cast<float>(0.5 * std::sin(2 * M_PI * hertz * t / Rate));
  for (int at = 0, turn = 0, end = static_cast<int>(sound.size()); at < end; turn++) {
    if (at % step == 0) {
      change(equalizer, at / Rate);
      equalizer.UpdateFilters();
    }
    const int count = std::min({blocks[turn % blocks.size()], end - at, step - at % step});
    float* const out = &sound[at];
    equalizer.ProcessBands(nullptr, &out, count);
    at += count;
  }
  return sound;
}

void SetBand(ZDynamicEqProcessor& equalizer, int type, double hertz, double Q, double gain) {
  BandPoint& band = equalizer.GetBands()[3];
  band.Type = type;
  band.Frequency = std::log10(hertz);
  band.Q = WidthFromQ(Q);
  band.Gain = gain;
}

// What swings must not feed energy into a resonance: filters of the direct form reach 1e9 here.
TEST(MovingSettings, SwingsNeverMakeABandGrow) {
  const struct {
    double hertz, Q, gain, octaves, swing, tone;
  } cases[] = {{40, 20, 24, 1, 30, 100},    {50, 3, 24, 0.3, 102, 100}, {1000, 5, 12, 2, 500, 900},
               {200, 20, 24, 1, 140, 200},  {3000, 2, 18, 1, 300, 300}, {60, 20, 24, 0.5, 60, 60},
               {400, 0.7, 24, 2, 250, 400}, {8000, 20, 24, 1, 500, 100}};
  for (const auto& c : cases) {
    const auto set = [&](ZDynamicEqProcessor& equalizer, double seconds) {
      const double octaves = c.octaves * std::sin(2 * M_PI * c.swing * seconds);
      SetBand(equalizer, 0, c.hertz * std::exp2(octaves), c.Q, c.gain);
    };
    const float steady = std::max(0.5f, GetPeak(Play(c.tone, 1, set, [](auto&&...) {})));
    EXPECT_LT(GetPeak(Play(c.tone, 3, set, set)), 2 * steady) << c.hertz << " Hz at " << c.swing;
  }
}

// What a band does to the right side doesn't depend on whether it is on the left one, too. If its gain came from that
// of the silent side, it would begin 20 dB too loud.
TEST(MovingSettings, ADynamicBandOnOneSideMovesAsOnBoth) {
  for (const double link : {1.0, 0.5}) {
    const auto play = [=](bool left) {
      ZDynamicEqProcessor equalizer;
      for (BandPoint& band : equalizer.GetBands()) band.Enabled = false;
      SetBand(equalizer, 0, 250, 0.7, 9);
      BandPoint& band = equalizer.GetBands()[3];
      band.Enabled = true;
      band.Left = left;
      band.DynamicsDepth = -16;
      band.DynamicsLinkChannels = link;
      equalizer.SetProcessing(Rate, 2);
      std::vector<float> sound[2];
      for (std::vector<float>& side : sound) side = Sine(300, Rate, 24000);
      for (int at = 0; at < 24000; at += 480) {
        if (at == 4800) band.DynamicsDepth = 0;
        if (at == 9600) band.DynamicsDepth = -12;
        if (at == 14400) band.Gain = 0;
        if (at == 19200) band.Enabled = false;
        equalizer.UpdateFilters();
        float* const channels[] = {&sound[0][at], &sound[1][at]};
        equalizer.ProcessBands(nullptr, channels, 480);
      }
      return sound[1];
    };
    EXPECT_LT(LargestDifference(play(false), play(true)), 1e-4) << "linked by " << link;
  }
}

// Where both channels play the same, their link changes nothing. If the right one began its level anew, it would be 14
// dB louder until its dynamics have attacked. Seven bands run in SIMD lanes.
TEST(MovingSettings, ChannelsThatArePartedKeepTheirLevel) {
  for (const int bandCount : {1, 7}) {
    const auto play = [=](double nextLink) {
      ZDynamicEqProcessor equalizer;
      for (int i = 0; i < 7; i++) {
        BandPoint& band = equalizer.GetBands()[i];
        band.Enabled = i < bandCount;
        band.Type = 0;
        band.Frequency = std::log10(500 + 100 * i);
        band.DynamicsDepth = -18;
        band.DynamicsAttack = 0.05;
      }
      equalizer.SetProcessing(Rate, 2);
      std::vector<float> sound[2];
      for (std::vector<float>& side : sound) side = Sine(500, Rate, 24000);
      for (int at = 0; at < 24000; at += 480) {
        if (at == 14400) equalizer.GetBands()[0].DynamicsLinkChannels = nextLink;
        equalizer.UpdateFilters();
        float* const channels[] = {&sound[0][at], &sound[1][at]};
        equalizer.ProcessBands(nullptr, channels, 480);
      }
      return sound[1];
    };
    EXPECT_LT(LargestDifference(play(0.9), play(1)), 1e-3) << bandCount << " bands";
  }
}

// What was loud before doesn't count: a quiet sound would be lifted by 12 dB more until the old level is released.
TEST(MovingSettings, DynamicsThatWereOffBeginInSilence) {
  enum class Way { Off, AnotherType, Static };
  for (const Way way : {Way::Off, Way::AnotherType, Way::Static}) {
    ZDynamicEqProcessor equalizer;
    for (BandPoint& band : equalizer.GetBands()) band.Enabled = false;
    BandPoint& band = equalizer.GetBands()[3];
    SetBand(equalizer, 0, 300, 1, 3);
    band.DynamicsRelease = 0.5;
    equalizer.SetProcessing(Rate, 1);
    std::vector<float> sound = Sine(300, Rate, 48000);
    for (float& sample : std::span(sound).subspan(24000)) sample *= 0.03f;
    for (int at = 0; at < 48000; at += 480) {
      const bool isOff = at >= 12000 && at < 36000;
      band.Enabled = !isOff || way != Way::Off;
      band.Type = static_cast<int>(isOff && way == Way::AnotherType ? DynamicBandType::Notch : DynamicBandType::Peak);
      band.DynamicsDepth = isOff && way == Way::Static ? 0 : 18;
      equalizer.UpdateFilters();
      float* const samples = &sound[at];
      equalizer.ProcessBands(nullptr, &samples, 480);
    }
    EXPECT_LT(GetPeak(std::span(sound).subspan(36000)), 0.1) << "way " << static_cast<int>(way);
  }
}

TEST(MovingSettings, DynamicsGoOnAfterASolo) {
  const auto set = [](ZDynamicEqProcessor& equalizer, double seconds) {
    SetBand(equalizer, 0, 300, 1, 14);
    BandPoint& band = equalizer.GetBands()[3];
    band.DynamicsDepth = -18;
    band.DynamicsAttack = 0.05;
    equalizer.autoListenEnabled = true;
    equalizer.currentBand = seconds >= 1 && seconds < 1.5 ? 3 : -1;
  };
  const std::vector<float> sound = Play(300, 2, set, set);
  const float before = GetPeak(std::span(sound).subspan(43200, 4800));
  EXPECT_LT(GetPeak(std::span(sound).subspan(73200)), 1.1 * before);  // when the solo has faded
}

// Steep detectors need some waves until they hear a tone. If the level fell meanwhile, the dynamics would let go: here
// by 5 dB, and by 28 dB with many copies. When those come, nothing holds them down yet.
TEST(MovingSettings, DynamicsHoldTheirLevelWhenTheDetectorChanges) {
  struct Settings {
    double hertz, gain, depth, copies;
  };
  const struct {
    Settings band;
    double from, to, tone, loudest;  // widths, 0 without the band; a factor of the steady level
  } cases[] = {{{100, 14, -18, 0}, 0.9, 0.2, 100, 1.2},
               {{100, 14, -18, 0}, 0.5, 0.45, 100, 1.1},
               {{39, 9.2, -21, 0.86}, 0.565, 0.36, 69, 1.5},
               {{39, 9.2, -21, 0.86}, 0.36, 0.565, 69, 2.5},
               {{39, 9.2, -21, 0.86}, 0, 0.36, 69, 15}};
  for (const auto& c : cases)
    for (const bool loads : {false, true}) {
      const auto set = [&](ZDynamicEqProcessor& equalizer, double seconds) {
        SetBand(equalizer, static_cast<int>(DynamicBandType::BandShelfHO), c.band.hertz, 1, c.band.gain);
        BandPoint& band = equalizer.GetBands()[3];
        band.Q = seconds < 1 ? c.from : c.to;
        band.Enabled = band.Q > 0;
        band.DynamicsDepth = c.band.depth;
        band.HarmonicsDepth = c.band.copies;
        band.HarmonicsSemitones = 4;
        if (!loads || seconds != 1) return;
        equalizer.UpdateFilters();
        equalizer.FadeToSettings();
      };
      const std::vector<float> sound = Play(c.tone, 2, set, set);
      const float before = GetPeak(std::span(sound).first(48000).last(4800)),
                  after = GetPeak(std::span(sound).last(4800));
      EXPECT_LT(GetPeak(std::span(sound).subspan(48000)), c.loudest * std::max(before, after))
          << c.band.hertz << " Hz, width " << c.to << (loads ? ", loaded" : "");
    }
}

// A low slope lifts 0 Hz by 50 dB and more: switched on within some milliseconds, it would overshoot by 100 times.
TEST(MovingSettings, LowSlopesComeWithoutOvershoot) {
  const auto set = [](double gain) {
    return [gain](ZDynamicEqProcessor& equalizer, double) { SetBand(equalizer, 7, 21, 1, gain); };
  };
  const auto change = [&](ZDynamicEqProcessor& equalizer, double seconds) {
    set(seconds >= 0.5 ? 18 : -18)(equalizer, 0);
  };
  const std::vector<float> sound = Play(90, 4, set(18), [](auto&&...) {});
  const float steady = GetPeak(std::span(sound).last(4800));
  EXPECT_LT(GetPeak(Play(90, 2, set(-18), change)), 10 * std::max(steady, 0.5f));
}

// Low filters that fade in. If they took a tone's momentary value for one that has stood there for long, they would let
// go of that so slowly that a shelf behind them makes a thump of it.
TEST(MovingSettings, LowFiltersComeWithoutAThump) {
  for (const bool isBand : {false, true}) {
    ZParameterRecord highPass{.value = std::log10(20)};
    const auto set = [&](ZDynamicEqProcessor& equalizer, double seconds) {
      equalizer.BindHighPassFrequency(highPass);
      SetBand(equalizer, 3, 200, 0.7, 24);
      highPass.value = std::log10(seconds < 0.2 || isBand ? 20 : 25);
      BandPoint& bandPass = equalizer.GetBands()[0];
      bandPass.Type = 9;
      bandPass.Frequency = std::log10(25);
      bandPass.Enabled = isBand && seconds >= 0.2;
    };
    const std::vector<float> sound = Play(5003, 0.5, set, set);
    const float before = GetPeak(std::span(sound).first(9600).last(4800));
    EXPECT_LT(GetPeak(std::span(sound).subspan(9600)), 1.2 * before) << (isBand ? "band-pass" : "high-pass");
  }
}

// A slope is a row of shelves an octave apart. The lowest one, at 5 to 10 Hz, goes on ringing when its octave has gone.
TEST(MovingSettings, LowSlopesMoveTheirFrequencyWithoutAClick) {
  for (const double hertz : {40, 80, 160}) {
    const auto set = [=](ZDynamicEqProcessor& equalizer, double seconds) {
      SetBand(equalizer, 7, seconds < 1 ? 1.3 * hertz : 0.8 * hertz, 1, 12);
    };
    std::vector<float> sound = Play(43, 2, set, set);
    ZAudioFilters::PassFilterBank filter;
    ZAudioFilters::DesignHighPass(filter, 300, Rate, ZAudioFilters::HighPassType::HP96);
    std::array<ZAudioFilters::FilterState, 10> states{};
    ZAudioFilters::RunBiquadCascade(filter.Sections(), states, sound.data(), sound.data(),
                                    static_cast<int>(sound.size()));
    EXPECT_LT(GetPeak(std::span(sound).subspan(45000)), 3e-4) << hertz;
  }
}

// What swings there reaches the sounds below 10 Hz, which the slope lifts most.
TEST(MovingSettings, LowSlopesThatSwingStayBelowTenTimesTheirSound) {
  constexpr double Low = 23.4, High = 33, Swing = 90;  // Hz
  const auto stand = [](double hertz) {
    return [hertz](ZDynamicEqProcessor& equalizer, double) { SetBand(equalizer, 7, hertz, 1, 23.6); };
  };
  const auto swing = [&](ZDynamicEqProcessor& equalizer, double seconds) {
    stand(std::sin(2 * M_PI * Swing * seconds) > 0 ? High : Low)(equalizer, 0);
  };
  // The tone's beginning has low sounds of its own.
  const auto play = [](const auto& prepare, const auto& change) {
    const std::vector<float> sound = Play(141, 3, prepare, change);
    return GetPeak(std::span(sound).last(96000));
  };
  const auto rest = [](auto&&...) {};
  const float steady = std::max({0.5f, play(stand(Low), rest), play(stand(High), rest)});
  EXPECT_LT(play(swing, swing), 10 * steady);
}

// Copies that overlap add up their gains. When others take their place, the sound must not become far louder than
// before and afterwards, and copies that leave nearly nothing of it must not let it through.
TEST(MovingSettings, ShelvesWithManyCopiesJumpWithoutOvershoot) {
  struct Settings {
    double hertz, gain, depth, copies, semitones;
  };
  const struct {
    Settings from, to;
    double tone, loudest;
  } cases[] = {{{547, 22, 0, 0.92, 29}, {22.6, 22, 0, 0.92, 29}, 318, 1600},
               {{75.9, 12.8, -20, 0.99, 2.5}, {75.9, 12.8, -20, 0.99, 4.3}, 128, 1.5},
               {{828, -18, 0, 0.99, 25}, {828, -18, 0, 0.99, 4}, 78, 0.05}};
  for (const auto& c : cases) {
    const auto set = [](const Settings& s) {
      return [s](ZDynamicEqProcessor& equalizer, double) {
        SetBand(equalizer, static_cast<int>(DynamicBandType::LowShelfHO), s.hertz, 1, s.gain);
        BandPoint& band = equalizer.GetBands()[3];
        band.Q = 0.5;
        band.DynamicsDepth = s.depth;
        band.DynamicsThreshold = 0.15;
        band.HarmonicsDepth = s.copies;
        band.HarmonicsSemitones = s.semitones;
      };
    };
    const auto change = [&](ZDynamicEqProcessor& equalizer, double seconds) {
      set(seconds >= 1 ? c.to : c.from)(equalizer, 0);
    };
    const std::vector<float> sound = Play(c.tone, 2, set(c.from), change);
    EXPECT_LT(GetPeak(std::span(sound).last(48000)), c.loudest) << c.tone;
  }
}

TEST(MovingSettings, ALoadAfterASteadyMovementDoesntOvershoot) {
  const auto set = [](ZDynamicEqProcessor& equalizer, double seconds) {
    SetBand(equalizer, static_cast<int>(DynamicBandType::LowShelf), 300, 0.7, 21);
    BandPoint &moving = equalizer.GetBands()[0], &shelf = equalizer.GetBands()[3];
    moving.Gain = seconds < 0.3 ? 0 : 12 * std::sin(2 * M_PI * 95 * seconds);
    shelf.HarmonicsDepth = 0.8;
    shelf.HarmonicsSemitones = 4;
    moving.Enabled = shelf.Enabled = seconds < 2;
    if (seconds != 2) return;
    equalizer.UpdateFilters();
    equalizer.FadeToSettings();
  };
  const std::vector<float> sound = Play(1000, 2.1, set, set);
  EXPECT_LT(GetPeak(std::span(sound).subspan(96000)), 10 * GetPeak(std::span(sound).first(96000).last(4800)));
}

TEST(MovingSettings, ABandIsHeardThroughShelvesWithManyCopiesThatMove) {
  const auto set = [](ZDynamicEqProcessor& equalizer, double seconds) {
    SetBand(equalizer, static_cast<int>(DynamicBandType::HighShelf), 3000, 1, 8 + std::sin(4 * M_PI * seconds));
    BandPoint &shelf = equalizer.GetBands()[3], &peak = equalizer.GetBands()[0];
    shelf.HarmonicsDepth = 0.95;
    shelf.HarmonicsSemitones = 2;
    peak.Enabled = true;
    peak.Type = 0;
    peak.Frequency = 2;
    peak.Gain = seconds < 0.5 ? 0 : 24;
  };
  const std::vector<float> sound = Play(100, 1, set, set);
  EXPECT_NEAR(GetPeak(std::span(sound).last(4800)), 7.9, 0.2);
}

TEST(MovingSettings, BandsWithManyCopiesJumpOneAfterTheOtherWithoutAClick) {
  const auto set = [](ZDynamicEqProcessor& equalizer, double seconds) {
    SetBand(equalizer, static_cast<int>(DynamicBandType::HighSlope), seconds < 1 ? 1000 : 1400, 1, 5.2);
    BandPoint &slope = equalizer.GetBands()[3], &other = equalizer.GetBands()[4];
    slope.HarmonicsDepth = 0.95;
    slope.HarmonicsSemitones = 1;
    other.Enabled = true;
    other.Type = 0;
    other.Frequency = std::log10(seconds < 1.02 ? 100 : 400);
    other.Gain = 9;
    other.Q = 0.3;
    other.HarmonicsDepth = 0.9;
    other.HarmonicsSemitones = 3;
  };
  const std::vector<float> sound = Play(100, 1.5, set, set);
  for (size_t t = 24000; t < sound.size(); t++)
    ASSERT_NEAR(sound[t] - 2 * sound[t - 1] + sound[t - 2], 0, 0.001) << "sample " << t;
}

TEST(MovingSettings, LowSlopesWithCopiesKeepTheBassWhileTheyMove) {
  for (const double hertz : {25, 40, 80}) {
    const auto set = [](ZDynamicEqProcessor& equalizer, double seconds) {
      SetBand(equalizer, 7, 100, 1, seconds < 2 ? 11.9 : 12);
      equalizer.GetBands()[3].HarmonicsDepth = 0.6;
    };
    const std::vector<float> sound = Play(hertz, 3, set, set);
    const float steady = GetPeak(std::span(sound).subspan(84000, 9600));
    for (size_t at = 96000; at + 2400 <= sound.size(); at += 2400)
      EXPECT_NEAR(GetPeak(std::span(sound).subspan(at, 2400)) / steady, 1, 0.1) << hertz << " Hz, sample " << at;
  }
}

// Once the transients of a movement have faded, the slope's own response is all that is left: a slow sound comes
// through as if nothing had ever moved.
TEST(MovingSettings, NothingIsLeftOfAMovementOfALowSlope) {
  const auto set = [](double gain) {
    return [gain](ZDynamicEqProcessor& equalizer, double) { SetBand(equalizer, 7, 30, 1, gain); };
  };
  const auto jump = [&](ZDynamicEqProcessor& equalizer, double seconds) { set(seconds < 0.5 ? 11 : 12)(equalizer, 0); };
  const auto play = [&](double gain, const Change& change) {
    const std::vector<float> sound = Play(4, 6, set(gain), change);
    return GetPeak(std::span(sound).last(48000));
  };
  EXPECT_NEAR(play(11, jump) / play(12, [](auto&&...) {}), 1, 1e-3);
}

// Short blocks and long ones hear the same movement, and nothing is left of it when it has ended.
TEST(MovingSettings, JumpsSoundTheSameInAllBlocks) {
  const struct {
    const char* name;
    Change before, after;
  } cases[] = {
      {"gain", [](auto& e, double) { SetBand(e, 0, 300, 1, 12); }, [](auto& e, double) { SetBand(e, 0, 300, 1, -6); }},
      {"frequency and width", [](auto& e, double) { SetBand(e, 5, 300, 1, 9); },
       [](auto& e, double) { SetBand(e, 5, 450, 2, 9); }},
      {"a far jump", [](auto& e, double) { SetBand(e, 0, 300, 1, 9); },
       [](auto& e, double) { SetBand(e, 0, 5000, 1, 9); }},
      {"type", [](auto& e, double) { SetBand(e, 0, 300, 1, 9); }, [](auto& e, double) { SetBand(e, 11, 300, 1, 9); }},
      {"orders of a shelf", [](auto& e, double) { SetBand(e, 3, 300, 7, 9); },
       [](auto& e, double) { SetBand(e, 3, 300, 7.5, 9); }},
      {"off", [](auto& e, double) { SetBand(e, 0, 300, 1, 9); },
       [](auto& e, double) { e.GetBands()[3].Enabled = false; }},
      {"high-pass", [](auto&, double) {}, [](auto& e, double) { e.highPassType = 3; }},
  };
  for (const auto& c : cases) {
    ZParameterRecord highPass{.value = 2.5};
    const auto play = [&](std::vector<int> blocks) {
      const auto prepare = [&](ZDynamicEqProcessor& equalizer, double) {
        equalizer.BindHighPassFrequency(highPass);
        c.before(equalizer, 0);
      };
      return Play(
          100, 0.6, prepare,
          [&](auto& e, double seconds) {
            if (seconds > 0) c.after(e, 0);
          },
          9600, blocks);
    };
    const std::vector<float> expected = play({480});
    for (const std::vector<int>& blocks : {std::vector{16}, {1, 7, 64, 33}, {4096}}) {
      const std::vector<float> sound = play(blocks);
      EXPECT_LT(LargestDifference(sound, expected), 1e-4) << c.name << ", blocks of " << blocks[0];
    }
    const auto prepareAfter = [&](ZDynamicEqProcessor& equalizer, double) {
      equalizer.BindHighPassFrequency(highPass);
      c.before(equalizer, 0);
      c.after(equalizer, 0);
    };
    const std::vector<float> steady = Play(100, 0.6, prepareAfter, [](auto&&...) {});
    EXPECT_NEAR(steady.back(), expected.back(), 1e-5) << c.name;
  }
}

// A high-pass that takes off the tone bares whatever else its glide holds.
TEST(GlidingNumber, LeavesNothingAbove2000Hz) {
  constexpr int Change = 9600, Frames = 2 * Change;
  std::vector<float> sound(Frames);
  GlidingNumber gain(Rate);
  for (int at = 0; at < Frames; at += 100)
    gain.Run(at < Change ? 1 : 10, 100, [&](int first, int count, const GlidingNumber::Curve& curve) {
      for (int i = 0; i < count; i++) {
        const int t = at + first + i;
        sound[t] = static_cast<float>(0.1 * std::sin(2 * M_PI * 130 * t / Rate) * curve.At(i));
      }
    });
  EXPECT_NEAR(GetPeak(sound), 1, 1e-3);
  ZAudioFilters::PassFilterBank filter;
  ZAudioFilters::DesignHighPass(filter, 2000, Rate, ZAudioFilters::HighPassType::HP96);
  std::array<ZAudioFilters::FilterState, 10> states{};
  ZAudioFilters::RunBiquadCascade(filter.Sections(), states, sound.data(), sound.data(), Frames);
  EXPECT_LT(GetPeak(std::span(sound).subspan(Change)), 1e-5);
}

}  // namespace
