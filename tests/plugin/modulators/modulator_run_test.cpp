/*
 * Runs modulators on made-up sounds, notes and song positions and checks the parameter that they
 * move. A test sets the mode and fields, lets Run process a number of frames, and reads the target
 * with Output or OutputAfter, where a parameter from 0 to 1 appears as -1 to 1. Modulators keep
 * phase, level and held notes from one Run to the next, so most cases build a new adapter. The
 * later tests deal with what happens to a target when its modulator lets go of it, what the host
 * is told, and what the audio thread may do.
 */
#include "plugin/adapter/target_model.h"
#include "plugin/modulators/follower.h"
#include "tests/plugin/modulators/test_modulator.h"
#include "tests/support/audio_thread_guard.h"
#include "tests/support/process_use.h"

namespace {

using namespace std::chrono_literals;

constexpr int Step = 32;  // frames for which a modulator's output stays

TEST(Modulator, RunsAtItsOwnSpeedOrTheHosts) {
  // An output belongs to the frame at which its step begins, so after three steps it shows the
  // phase at 2 * 32 = 64 frames. The speed is 0.5 Hz as set, ten times that when fast, and 2 Hz
  // from a tempo of 120. When notes place the phase, the tempo still sets the speed but the song
  // position no longer counts.
  const struct {
    const char* name;
    bool fast, synchronized, placedByNotes;
    double position;  // quarter notes, -1: not told
    double expected;  // phase of the third step
  } cases[] = {
      {"free", false, false, false, 7.5, 2 * Step * 0.5 / 48000},
      {"ten times as fast", true, false, false, 7.5, 2 * Step * 5.0 / 48000},
      {"tempo alone", false, true, false, -1, 2 * Step * 2.0 / 48000},
      // A cycle a quarter note, a quarter later.
      {"tempo and position", false, true, false, 7.5, 0.75 + 2 * Step * 2.0 / 48000},
      {"notes place it", false, true, true, 7.5, 2 * Step * 2.0 / 48000},
  };
  for (const auto& c : cases) {
    ModulatedAdapter adapter;
    ZLFO& modulator = adapter.modulator;
    modulator.Frequency.value = 0.5;
    modulator.HiSpeed = c.fast;
    modulator.HostSync.enabled = c.synchronized;
    modulator.ZMIDIResetProcessor::Enabled = c.placedByNotes;
    // The -1 of the table marks a host that tells no position; the tempo is used all the same.
    adapter.time.valid = c.position >= 0;
    adapter.time.position = c.position;
    adapter.time.tempo = 120;
    adapter.Run(3 * Step);
    EXPECT_NEAR(adapter.Output(), modulator.Signal.GetValue(c.expected), 1e-6) << c.name;
  }
}

TEST(Modulator, RunsFromTheFrameAtWhichTheHostSwitchesItOn) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  modulator.Frequency.value = 1;
  modulator.HostSync.enabled = true;
  adapter.time = {.tempo = 120, .position = 8};
  adapter.SetParameter(adapter.FindParameterByIdentifier("LFO 1 - Enabled"), 0);
  // The switch comes in the middle of the run. The expected phase still follows the song: the last
  // step begins at 4096 - 32 = 4064 frames, and at two cycles a second the phase there is 0.25 +
  // 0.169, not counted from frame 1000.
  adapter.SetParameterAt(1000, adapter.FindParameterByIdentifier("LFO 1 - Enabled"), 1);
  adapter.Run(4096);
  EXPECT_NEAR(adapter.Output(), modulator.Signal.GetValue(0.25 + (4096 - Step) * 2.0 / 48000), 1e-6);
}

TEST(Modulator, NotesPlaceTheShape) {
  ModulatedAdapter adapter;
  adapter.modulator.ZMIDIResetProcessor::Enabled = true;
  adapter.modulator.ZMIDIResetProcessor::Phase = 0.25;
  // Lets the phase move away from its start, so that the note has something to put back.
  adapter.Run(1000);
  adapter.Note(60, true);
  EXPECT_NEAR(adapter.OutputAfter(Step), 1, 1e-6);  // the top of the sine
}

TEST(Modulator, GroupsShareAPhase) {
  ModulatedAdapter adapter;
  adapter.Move(1, "Second");
  // With HiSpeed these are 9 and 2 Hz, far enough apart to differ clearly before the two share a
  // group.
  adapter.Modulators[0].Frequency.value = 0.9;
  adapter.Modulators[1].Frequency.value = 0.2;
  for (int i : {0, 1}) adapter.Modulators[i].HiSpeed = true;
  adapter.Run(5000);
  EXPECT_GT(std::abs(adapter.Output() - adapter.Output("Second")), 0.1);
  for (int i : {0, 1}) adapter.Modulators[i].PhaseSyncGroup = 3;
  // Gives the group time to take effect before the outputs are compared step by step.
  adapter.Run(2 * Step);
  for (int i = 0; i < 20; i++) {
    adapter.Run(Step);
    EXPECT_NEAR(adapter.Output(), adapter.Output("Second"), 1e-9);
  }

  // The first one leads, however long the blocks are.
  for (int i : {0, 1}) adapter.Modulators[i].ZMIDIResetProcessor::Enabled = true;
  adapter.Note(60, true);
  // 100 + 500 + 1000 = 1600 frames pass after the note, in blocks that are mostly no multiple of a
  // step. The next step must then stand at 1600 frames of the first modulator's 9 Hz.
  for (const int frames : {100, 500, 1000}) adapter.Run(frames);
  adapter.Run(Step);
  EXPECT_NEAR(adapter.Output(), adapter.modulator.Signal.GetValue(1600 * 9.0 / 48000), 1e-6);
}

TEST(Modulator, FollowsTheLevel) {
  const double low = std::pow(10, -2.5);  // "Level min" is -50 dB
  // Levels run from -50 dB to full scale. An input of 0.1 is -20 dB, which is (50 - 20) / 50 = 0.6
  // on the logarithmic scale but about 0.097 on the linear one. Direct keeps the sign, so its
  // range begins at -low, and -0.001 still lies a little above its lower end.
  const struct {
    ZLFOFollowerMode mode;
    bool maximize;
    double input, level;
  } cases[] = {
      {ZLFOFollowerMode::Linear, false, 0.1, (0.1 - low) / (1 - low)},
      {ZLFOFollowerMode::Squared, false, 0.1, std::sqrt((0.1 - low) / (1 - low))},
      {ZLFOFollowerMode::Logarithmic, false, 0.1, 0.6},
      {ZLFOFollowerMode::Logarithmic, false, 0, 0},
      {ZLFOFollowerMode::Direct, false, -0.001, (low - 0.001) / (1 + low)},
      // Both channels together are above the threshold; that counts as one of them at full level.
      {ZLFOFollowerMode::Linear, true, 0.2, (std::sqrt(0.5) - low) / (1 - low)},
      {ZLFOFollowerMode::Linear, true, 0.1, 0},
  };
  for (const auto& c : cases) {
    ModulatedAdapter adapter;
    adapter.modulator.Mode = ZLFOMode::Follower;
    adapter.modulator.Follower.Mode = c.mode;
    adapter.modulator.Follower.Maximize = c.maximize;
    adapter.modulator.Follower.Threshold.value = c.maximize ? 0.05 : 0.025;
    adapter.main = Constant(c.input);
    // The first step can't know the sound yet.
    EXPECT_NEAR(adapter.OutputAfter(Step), -1, 1e-9);
    adapter.Run(30000);
    // The target shows the level from 0 to 1 as an output from -1 to 1.
    EXPECT_NEAR(adapter.Output(), 2 * c.level - 1, 1e-3) << static_cast<int>(c.mode) << ' ' << c.input;
  }
}

// Silence lies far below all levels: a logarithmic release would fall towards it ever faster.
TEST(Modulator, ReleasesEquallyFastIntoSilenceAndIntoNoise) {
  // All three lie below the -50 dB where the range ends. After a quarter of a second the output is
  // near -0.1, a level of 0.45, whichever of them the sound falls to.
  for (const double rest : {0.0, 1e-5, 3e-4}) {
    ModulatedAdapter adapter;
    adapter.modulator.Mode = ZLFOMode::Follower;
    adapter.modulator.Follower.Mode = ZLFOFollowerMode::Logarithmic;
    adapter.modulator.Follower.Release.value = 0.5;
    adapter.main = Constant(1);
    adapter.Run(12000);
    adapter.main = Constant(rest);
    EXPECT_NEAR(adapter.OutputAfter(12000), -0.1, 0.01) << rest;
  }
}

TEST(Modulator, HearsTheSideChainThroughItsFilters) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  modulator.Mode = ZLFOMode::Follower;
  // With the side chain at 1 the loud tone in the main sound must not be heard at all.
  modulator.SideChain.value = 1;
  adapter.main = Sine(1000, 1);
  EXPECT_LT(adapter.OutputAfter(20000), -0.99);
  adapter.sideChain = Sine(100, 0.5);
  EXPECT_GT(adapter.OutputAfter(20000), 0.5);
  // What a host changes counts from the next block on.
  modulator.Follower.BandPassMin.value = std::log10(5000.0);
  EXPECT_LT(adapter.OutputAfter(40000), -0.5);
  modulator.Follower.BandPassMin.value = std::log10(20.0);
  EXPECT_GT(adapter.OutputAfter(20000), 0.5);
  ZModulatorFollower& follower = modulator.GetFollower();
  BandPoint& band = follower.SideChainEq.GetBands()[0];
  band.Enabled = true;
  band.Frequency = 2;
  band.Gain = -24;
  follower.SideChain.SideChainEqEnabled = true;
  // The band and the two switches were written directly into the follower, and this call makes it
  // take them over. The band limits above needed no such call.
  modulator.UpdateFollowerSettings();
  EXPECT_LT(adapter.OutputAfter(40000), 0.3);
}

// A host that moves one setting must not restart what the others have built up.
TEST(Modulator, KeepsItsLevelWhileSettingsMove) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  modulator.Mode = ZLFOMode::Follower;
  // A short window and no release let the level drop quickly if a change of the attack emptied
  // what was built up, so a restart could not hide in the tolerance.
  modulator.Follower.RMSLength.value = 0.01;
  modulator.Follower.Release.value = 0;
  adapter.main = Constant(0.5);
  const double level = adapter.OutputAfter(20000);
  EXPECT_GT(level, 0.5);
  for (int i = 0; i < 20; i++) {
    modulator.Follower.Attack.value = 0.01 + i * 0.001;
    EXPECT_NEAR(adapter.OutputAfter(Step), level, 1e-3);
  }
}

TEST(Modulator, BeginsASongWithoutTheLevelOfTheLastOne) {
  ModulatedAdapter adapter;
  adapter.modulator.Mode = ZLFOMode::Follower;
  adapter.main = Constant(0.5);
  EXPECT_GT(adapter.OutputAfter(20000), -0.5);
  // The sound still plays, but Prepare starts afresh, and the first step after it must not show
  // the level from before.
  adapter.Prepare();
  EXPECT_NEAR(adapter.OutputAfter(Step), -1, 1e-6);  // nothing is heard yet
}

TEST(Modulator, NotesPlayTheEnvelope) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  modulator.Mode = ZLFOMode::Envelope;
  modulator.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;  // 10 ms up, 10 ms down to a half, 50 ms release
  EXPECT_NEAR(adapter.OutputAfter(Step), -1, 1e-6);
  adapter.Note(60, true);
  EXPECT_NEAR(adapter.OutputAfter(480 + Step), 1, 0.05);
  // The second note starts before the first one ends, so the envelope must go on until both have
  // ended.
  adapter.Note(64, true);
  adapter.Run(4800);
  adapter.Note(60, false);
  EXPECT_NEAR(adapter.OutputAfter(48000), 0, 1e-6);  // the other one is still held
  adapter.Note(64, false);
  // The release takes 50 ms, 2400 frames, and begins at a half. After 1200 frames half of it is
  // gone: a level of 0.25, which is an output of -0.5.
  EXPECT_NEAR(adapter.OutputAfter(1200 + Step), -0.5, 0.05);
  EXPECT_NEAR(adapter.OutputAfter(2400), -1, 1e-6);

  // Listening to something else ends the note, and the next one starts as ever.
  adapter.Note(60, true);
  adapter.Run(4800);
  modulator.Envelope.Trigger = ZLFOEnvelopeMode::Audio;
  EXPECT_NEAR(adapter.OutputAfter(4800), -1, 1e-6);
  // Ended while the modulator listens to sound, so that no note is held when it goes back to notes
  // and the next start is a first one.
  adapter.Note(60, false);
  modulator.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
  adapter.Note(60, true);
  EXPECT_NEAR(adapter.OutputAfter(4800), 0, 1e-6);
}

TEST(Modulator, NotesPlayOnDuringABypass) {
  for (const bool isHeld : {false, true}) {
    ModulatedAdapter adapter;
    adapter.Move(1, "Second");
    ZLFO &envelope = adapter.Modulators[0], &shape = adapter.Modulators[1];
    envelope.Mode = ZLFOMode::Envelope;
    envelope.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
    shape.Frequency.value = 1;
    shape.ZMIDIResetProcessor::Enabled = true;
    adapter.Run(4800);
    // From here until the bypass ends, notes and time still have to be counted although no sound
    // is processed.
    adapter.SetBypass(true);
    adapter.Run(4800);
    adapter.Note(60, true);
    adapter.Run(4800);
    if (!isHeld) adapter.Note(60, false);
    // The note began 4800 + 15200 = 20000 frames before the bypass ends. The shape must stand at
    // that phase of its 1 Hz. The envelope has reached its sustain if the note is held, and has
    // long finished its release if not.
    adapter.Run(15200);
    adapter.SetBypass(false);
    EXPECT_NEAR(adapter.OutputAfter(Step), isHeld ? 0 : -1, 1e-6) << isHeld;
    EXPECT_NEAR(adapter.Output("Second"), shape.Signal.GetValue(20000.0 / 48000), 1e-6) << isHeld;
  }
}

TEST(Modulator, NotesCountFromTheirFrame) {
  for (const bool isReset : {false, true}) {
    std::optional<double> first;
    // Each size divides 20480, so all runs end at the same frame and their last steps can be
    // compared.
    for (const int frames : {64, 512, 4096}) {
      ModulatedAdapter adapter;
      ZLFO& modulator = adapter.modulator;
      modulator.Frequency.value = 1;
      modulator.ZMIDIResetProcessor::Enabled = isReset;
      if (!isReset) modulator.Mode = ZLFOMode::Envelope;
      modulator.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
      for (int done = 0; done < 20480; done += frames) {
        // Only the block that contains the note gets it, at its place within that block.
        if (const int place = 20001 - done; place >= 0 && place < frames)
          adapter.ProcessMIDIEvent(place, {0x90, 60, 100});
        adapter.Run(frames);
      }
      // The last step begins 448 frames after the note; the attack takes 480.
      const double expected = isReset ? modulator.Signal.GetValue(448.0 / 48000) : 2 * 448 / 480.0 - 1;
      EXPECT_NEAR(adapter.Output(), expected, 1e-4) << isReset << frames;
      // The tolerance is much finer than that against the expected value: the length of a block
      // must make no difference. For the first size the output is compared with itself.
      EXPECT_NEAR(adapter.Output(), first.value_or(adapter.Output()), 1e-9) << isReset << frames;
      first = adapter.Output();
    }
  }
}

TEST(Modulator, StartsFromRest) {
  for (const bool byMaster : {false, true})
    for (const ZLFOMode mode : {ZLFOMode::Follower, ZLFOMode::Envelope}) {
      ModulatedAdapter adapter;
      ZLFO& modulator = adapter.modulator;
      modulator.Mode = mode;
      modulator.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
      adapter.main = Constant(0.5);
      adapter.Run(4800);
      // The modulator can be stopped by the switch for all of them or by its own, and both ways
      // have to clear the same state.
      const auto switchTo = [&](bool on) {
        if (byMaster)
          adapter.SwitchModulators(on);
        else
          adapter.SetParameter(adapter.FindParameterByIdentifier("LFO 1 - Enabled"), on);
      };
      switchTo(false);
      // The comma makes both calls the body of the loop: a whole note is played, start and end,
      // while the modulator is off.
      for (const bool on : {true, false}) adapter.Note(60, on), adapter.Run(4800);
      adapter.main = Constant(0);
      adapter.Run(4800);
      switchTo(true);
      // Looks at every step of the first 3200 frames, because a leftover level or note might show
      // for a moment only.
      for (int i = 0; i < 100; i++) ASSERT_NEAR(adapter.OutputAfter(Step), -1, 1e-6) << byMaster;
    }
}

TEST(Modulator, ANoteThatWasHeldBeforeARestartIsForgotten) {
  ModulatedAdapter adapter;
  adapter.modulator.Mode = ZLFOMode::Envelope;
  adapter.modulator.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
  adapter.Note(60, true);
  adapter.Run(4800);
  // Note 60 is never ended. Prepare has to drop it, or the envelope would stay at its sustain, and
  // note 62 would not count as a first note.
  adapter.Prepare();
  EXPECT_NEAR(adapter.OutputAfter(4800), -1, 1e-6);
  adapter.Note(62, true);
  EXPECT_NEAR(adapter.OutputAfter(4800), 0, 1e-6);
}

TEST(Modulator, SoundPlaysTheEnvelope) {
  ModulatedAdapter adapter;
  // The sound is analysed in blocks of this many frames, and what is found in one shows in the
  // output of the next.
  adapter.MaxLFOBlockSize = 256;
  ZLFO& modulator = adapter.modulator;
  modulator.Mode = ZLFOMode::Envelope;
  modulator.Envelope.RMSLength.value = 0;  // each sample counts
  // The half frame puts both edges between two samples, so that rounding can't move them. The
  // first loud frame is 1201, which leaves 1279 - 1201 + 1 = 79 in the block from 1024 to 1279.
  const double begin = 1200.5 / ModulatedAdapter::Rate, end = 12000.5 / ModulatedAdapter::Rate;
  adapter.main = [=](double time) { return time > begin && time < end ? 0.5 : 0.0; };
  adapter.Run(1024);
  EXPECT_NEAR(adapter.OutputAfter(256), -1, 1e-6);  // here it begins
  // 480 frames go up, and 79 of them lie in that block.
  EXPECT_NEAR(adapter.OutputAfter(256), 2 * 79 / 480.0 - 1, 1e-6);
  // Ends at frame 11776, just before the sound stops at 12000, so the envelope stands at its
  // sustain. The run after that is long enough for the whole release.
  adapter.Run(10240);
  EXPECT_NEAR(adapter.Output(), 0, 1e-6);
  EXPECT_NEAR(adapter.OutputAfter(4096), -1, 1e-6);
}

TEST(Modulator, RandomModeRepeatsWithSongPosition) {
  ModulatedAdapter adapter;
  adapter.modulator.Mode = ZLFOMode::Random;
  adapter.time.valid = true;
  const auto at = [&](double position) {
    adapter.time.position = position;
    return adapter.OutputAfter(Step);
  };
  double lowest = 1, highest = -1, change = 0;
  for (int i = 0; i < 200; i++) {
    const double value = at(i);
    // Asking for a position again must give exactly the same value, so the value may depend on the
    // position alone and not on how often the modulator ran.
    EXPECT_EQ(at(i), value);
    // A hundredth of a quarter note further the value may differ only a little: the random values
    // are joined smoothly, not in jumps.
    change = std::max(change, std::abs(at(i + 0.01) - value));
    lowest = std::min(lowest, value);
    highest = std::max(highest, value);
  }
  EXPECT_LT(lowest, -0.9);
  EXPECT_GT(highest, 0.9);
  EXPECT_LT(change, 0.1);
  // Without a position two of them pass in a second.
  const double first = at(0), third = at(2);
  adapter.time.valid = false;
  EXPECT_NEAR(adapter.OutputAfter(Step), first, 1e-6);
  adapter.Run(ModulatedAdapter::Rate - Step);
  EXPECT_NEAR(adapter.OutputAfter(Step), third, 1e-6);
}

TEST(Modulator, FollowsThePitch) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  modulator.Mode = ZLFOMode::Pitch;
  EXPECT_NEAR(adapter.OutputAfter(Step), 0, 1e-9);
  // Places a frequency on a logarithmic scale of three decades: 20 Hz is -1, 20000 Hz is 1, and
  // 450 Hz is about -0.1.
  const auto place = [](double frequency) { return 2 * (std::log10(frequency) - std::log10(20.0)) / 3 - 1; };
  adapter.main = Sine(450, 0.5);
  EXPECT_NEAR(adapter.OutputAfter(48000), place(450), 1e-3);
  modulator.Pitch.ShiftOctaves.value = 1;
  EXPECT_NEAR(adapter.OutputAfter(4800), place(900), 1e-3);
  modulator.Pitch.ShiftOctaves.value = 0;
  modulator.Pitch.AutoTuneEnable = true;
  modulator.Pitch.AutoTuneDepth.value = modulator.Pitch.AutoTuneSpeed.value = 1;
  // The nearest note to 450 Hz is the A at 440 Hz, less than half a semitone below.
  EXPECT_NEAR(adapter.OutputAfter(4800), place(440), 1e-6);
  adapter.main = Constant(0);
  EXPECT_NEAR(adapter.OutputAfter(48000), place(440), 1e-6);  // as it was
}

TEST(Modulator, ReadsLevelsThroughTheShapeAndMixesIt) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  // So slow that the modulator's own phase hardly leaves 0 during the test, and what moves the
  // output is the level.
  modulator.Frequency.value = 0.001;
  modulator.Mode = ZLFOMode::Follower;
  modulator.Follower.Project = true;
  modulator.Follower.Phase.value = 0.5;  // no sound: the place where the interval begins
  modulator.Follower.IntervalSize.value = 0.25;
  EXPECT_NEAR(adapter.OutputAfter(Step), 0, 1e-6);
  adapter.main = Constant(1);
  // Full level adds the whole interval to the phase: 0.5 + 0.25 = 0.75, the lowest point of the
  // sine.
  EXPECT_NEAR(adapter.OutputAfter(30000), -1, 1e-3);
  modulator.Follower.LFOModulation.value = 0.5;
  // Half of the -1 from the level and half of the modulator's own shape, which still stands near
  // 0.
  EXPECT_NEAR(adapter.OutputAfter(Step), -0.5, 0.01);
}

TEST(Modulator, RestoresTargetValues) {
  ModulatedAdapter adapter;
  adapter.modulator.AutomationR = true;
  // With AutomationR the modulator takes its output from this value, so the target goes to 1 and
  // stays there, which makes it easy to tell from the user's values.
  adapter.modulator.AutomatedValue.value = 1;
  adapter.modulator.SwitchOff();
  const int enabled = adapter.FindParameterByIdentifier("LFO 1 - Enabled");
  ASSERT_GE(enabled, 0);
  for (const bool restores : {false, true}) {
    adapter.modulator.RestoreWhenDisabled = restores;
    adapter.SetParameter(adapter.FindParameterByIdentifier("First"), 0.25);
    adapter.SetParameter(enabled, 1);
    EXPECT_EQ(adapter.OutputAfter(Step), 1);
    // The parameter stands at the driven 1 by now. A second switching on must not take that for
    // the user's value, or there would be nothing to go back to.
    adapter.SetParameter(enabled, 1);  // hosts repeat themselves
    adapter.SetParameter(enabled, 0);
    EXPECT_EQ(adapter.Output(), restores ? -0.5 : 1);
    adapter.SetParameter(adapter.FindParameterByIdentifier("First"), 0.75);  // perhaps while no sound runs
    // After the modulator is off, the user's 0.75 has to stay, and no late restoring may put 0.25
    // back.
    EXPECT_EQ(adapter.OutputAfter(Step), 0.5);
  }

  // What is no longer moved stands where it stood, and the next one begins there.
  adapter.SetParameter(adapter.FindParameterByIdentifier("First"), 0.25);
  adapter.SetParameter(enabled, 1);
  EXPECT_EQ(adapter.OutputAfter(Step), 1);
  // First must return to its 0.25, and Second must be remembered at its own value before it is
  // moved, so that SwitchOff can bring it back to the middle.
  adapter.modulator.ChooseParameter(0, adapter.FindParameterByIdentifier("Second"));
  adapter.Run(Step);
  EXPECT_EQ(adapter.Output(), -0.5);
  EXPECT_EQ(adapter.Output("Second"), 1);
  adapter.modulator.SwitchOff();
  EXPECT_EQ(adapter.Output("Second"), 0);
}

TEST(Modulator, TellsTheHostOnceOfTheValuesThatItLeavesBehind) {
  ModulatedAdapter adapter;
  TestHost host;
  adapter.SetHost(&host);
  adapter.modulator.AutomationR = true;
  adapter.modulator.AutomatedValue.value = 1;
  const int enabled = adapter.FindParameterByIdentifier("LFO 1 - Enabled");
  const int first = adapter.FindParameterByIdentifier("First");
  // The case without any change comes first, because the host's list is never emptied here.
  for (const bool restores : {true, false}) {
    adapter.modulator.RestoreWhenDisabled = restores;
    adapter.SetParameterFromHost(first, 0.25);
    for (const int on : {1, 0}) {
      adapter.SetParameterFromHost(enabled, on);
      // The second round would show a value that is sent again. Each round waits for the worker
      // and then for the posted events, because the message may pass through both.
      for (int i = 0; i < 2; i++) {
        adapter.Run(Step);
        AwaitPosted(adapter.GetWorker());
        AwaitPosted(GlobalEventProcessor);
      }
    }
    // A restored parameter is back at 0.25, which the host set itself and need not hear again. One
    // that stays at 1 is news to it.
    EXPECT_EQ(host.changes, restores ? TestHost::Changes{} : (TestHost::Changes{{first, 1}}));
  }
  // The host was declared after the adapter and is destroyed before it, so the adapter must let go
  // of it first.
  adapter.SetHost(nullptr);
}

TEST(Modulator, StatesHoldTheUsersValuesAlsoAfterItWasSwitchedOff) {
  ModulatedAdapter adapter;
  adapter.SetParameter(adapter.FindParameterByIdentifier("First"), 0.25);
  adapter.Run(Step);
  const auto save = [&] { return Save(adapter).GetRequiredSubItem("LFOs").GetRequiredSubItem("LFO0"); };
  const auto getBackup = [](const ZXMLItem& saved) {
    return saved.GetRequiredSubItem("Parameter").GetDouble("ValueBackup", -1, -1, 1);
  };
  // The target is being moved at this moment; the state has to hold the value that the user gave
  // it, not the present one.
  EXPECT_EQ(getBackup(save()), 0.25);
  ZXMLItem older = Save(adapter);
  adapter.modulator.SwitchOff();
  adapter.SetParameter(adapter.FindParameterByIdentifier("First"), 0.5);
  EXPECT_EQ(getBackup(save()), 0.25);

  // Without one, the parameter stays where it is.
  older.FindSubItem("LFOs")->FindSubItem("LFO0")->FindSubItem("Parameter")->RemoveAttribute("ValueBackup");
  // The state has no value to go back to now, so switching off has to leave the parameter at the 1
  // where the modulator put it.
  Load(adapter, older);
  adapter.modulator.AutomationR = true;
  adapter.modulator.AutomatedValue.value = 1;
  EXPECT_EQ(adapter.OutputAfter(Step), 1);
  adapter.modulator.SwitchOff();
  EXPECT_EQ(adapter.Output(), 1);
}

// One of them is the switch of another modulator, which leaves its own values behind.
TEST(Modulator, GivesBackAllItsParameters) {
  ModulatedAdapter adapter;
  // Driving this switch to 1 starts the second modulator, and giving it back stops that one again.
  // So one modulator is switched off while another is still handing back its targets, and First
  // must get its middle value all the same.
  adapter.modulator.AddParameter(0, adapter.FindParameterByIdentifier("LFO 2 - Enabled"));
  Aim(adapter.Modulators[1], adapter.FindParameterByIdentifier("Second"));
  adapter.modulator.AutomationR = true;
  adapter.modulator.AutomatedValue.value = 1;
  EXPECT_EQ(adapter.OutputAfter(Step), 1);
  EXPECT_TRUE(adapter.Modulators[1].Enabled.IsOn());
  adapter.modulator.SwitchOff();
  EXPECT_FALSE(adapter.Modulators[1].Enabled.IsOn());
  EXPECT_EQ(adapter.Output(), 0);
}

// Whatever takes a target from a running modulator gives back the value that the user had set, once.
TEST(Modulator, LeavesParametersAsTheUserHadThem) {
  const std::pair<const char*, void (*)(ModulatedAdapter&)> actions[] = {
      {"disabled",
       [](ModulatedAdapter& adapter) {
         const ZTargetModel model(adapter.modulator);
         // Write gets the values as they were read along with the edited copy, and here they
         // differ in nothing but the switch of the target.
         ZTargetValues edited = *model.Read(0);
         edited.ParameterEnabled = false;
         model.Write(0, *model.Read(0), edited);
       }},
      {"learning anew", [](ModulatedAdapter& adapter) { adapter.modulator.StartLearning(true); }},
      {"replaced",
       [](ModulatedAdapter& adapter) {
         ZXMLItem other;
         adapter.Modulators[1].SaveTo(other);
         adapter.LoadModulator(adapter.modulator, other);
       }},
  };
  for (const auto& [name, action] : actions) {
    ModulatedAdapter adapter;
    // First gets its 0.25 while nothing moves it, so that this is the value which the modulator
    // finds when it is switched on.
    adapter.modulator.SwitchOff();
    const int first = adapter.FindParameterByIdentifier("First");
    adapter.SetParameter(first, 0.25);
    adapter.modulator.SwitchOn();
    adapter.modulator.AutomationR = true;
    adapter.modulator.AutomatedValue.value = 1;
    EXPECT_EQ(adapter.OutputAfter(Step), 1) << name;
    action(adapter);
    EXPECT_EQ(adapter.OutputAfter(Step), -0.5) << name;
    if (adapter.modulator.IsLearning()) adapter.modulator.StopLearning();
    // The value was given back once already. If SwitchOff did it again, First would jump from the
    // user's 0.75 to 0.25.
    adapter.SetParameter(first, 0.75);
    adapter.modulator.SwitchOff();
    EXPECT_EQ(adapter.Output(), 0.5) << name;
  }
}

TEST(Modulator, TwoOnOneParameterGiveItBackInAnyOrder) {
  for (const int firstOff : {0, 1}) {
    ModulatedAdapter adapter;
    for (ZLFO& modulator : adapter.Modulators) modulator.HiSpeed = true;
    adapter.Run(10000);
    // The second modulator joins while First is already being moved. The value it finds there is
    // the first one's and must not be what remains after both are off, in either order.
    adapter.Move(1, "First");
    adapter.Run(10000);
    for (const int index : {firstOff, 1 - firstOff}) {
      adapter.Modulators[index].SwitchOff();
      adapter.Run(Step);
    }
    EXPECT_EQ(adapter.Output(), 0) << firstOff;
  }

  // A disabled target of an older state holds a value of that time.
  ModulatedAdapter adapter;
  ZXMLItem saved;
  adapter.modulator.SaveTo(saved);
  ZXMLItem& target = *saved.FindSubItem("Parameter");
  target.SetAttribute("ParameterEnabled", 0);
  // Were this old value used when the other modulator lets go, the output would be -0.75. The
  // present 0.25 gives -0.5.
  target.SetAttribute("ValueBackup", 0.125);
  adapter.modulator.LoadFrom(saved);
  adapter.SetParameter(adapter.FindParameterByIdentifier("First"), 0.25);
  adapter.Move(1, "First");
  adapter.Run(Step);
  adapter.Modulators[1].SwitchOff();
  EXPECT_EQ(adapter.Output(), -0.5);
}

// The values that were saved with it are of another time.
TEST(Modulator, LoadedAloneGoesBackToThePresentValues) {
  for (const bool savedOn : {true, false}) {
    ModulatedAdapter adapter;
    adapter.modulator.RestoreWhenDisabled = true;
    if (!savedOn) adapter.modulator.SwitchOff();
    ZXMLItem saved;
    // Saved while First still stands at its middle. Restoring that value later would give 0,
    // whereas the user has since chosen 0.25, which reads as -0.5.
    adapter.modulator.SaveTo(saved);
    adapter.modulator.SwitchOff();
    adapter.SetParameter(adapter.FindParameterByIdentifier("First"), 0.25);
    adapter.modulator.SwitchOn();
    adapter.Run(Step);
    // Replaces a modulator that is running, so what it holds must be handed over or given back,
    // whether the saved one was on or off.
    adapter.LoadModulator(adapter.modulator, saved);
    adapter.Run(Step);
    adapter.modulator.SwitchOff();
    EXPECT_EQ(adapter.Output(), -0.5) << savedOn;
  }
}

// A new modulator's only entry points at the plug-in's first parameter, which nobody chose and nothing moves.
TEST(Modulator, WithoutATargetKeepsTheUsersEdits) {
  const std::pair<const char*, void (*)(ZLFO&)> actions[] = {
      {"switched off", [](ZLFO& modulator) { modulator.SwitchOff(); }},
      {"target chosen", [](ZLFO& modulator) { modulator.ChooseParameter(0, 1); }},
      {"entry removed",
       [](ZLFO& modulator) {
         // The entry is removed after another has been added, so that the list does not become
         // empty.
         modulator.AddParameter(0, 1);
         modulator.RemoveParameter(0);
       }},
  };
  for (const auto& [name, action] : actions) {
    TestAdapter adapter;
    adapter.Modulators[0].SwitchOn();
    // Set while the modulator is on, so any value remembered at SwitchOn would be older than this
    // edit and would undo it.
    adapter.SetParameter(0, 0.25);
    adapter.Run(Step);
    action(adapter.Modulators[0]);
    EXPECT_EQ(adapter.GetParameter(0), 0.25) << name;
  }
}

TEST(Modulator, HostsRecordTheOutput) {
  struct Host final : TestHost {
    void SendModulation(int identifier, double value) override {
      last = value;
      parameter = identifier;
      count++;
    }
    // Atomic, because the values can arrive on another thread than the one that runs the test.
    std::atomic<int> parameter{-1};
    std::atomic<double> last{-1};
    std::atomic<int> count{0};
  } host;
  ModulatedAdapter adapter;
  adapter.SetHost(&host);
  adapter.modulator.AutomationR = adapter.modulator.AutomationW = true;  // writing wins
  adapter.modulator.ZMIDIResetProcessor::Enabled = true;
  adapter.modulator.ZMIDIResetProcessor::Phase = 0.25;
  adapter.modulator.Frequency.value = 0.001;
  adapter.Note(60, true);
  adapter.time.playing = false;
  // The pauses leave time for the values to be sent between the steps. The result is the number
  // sent since the beginning, not in this run.
  const auto run = [&] {
    for (int i = 0; i < 20; i++) {
      adapter.Run(Step);
      std::this_thread::sleep_for(1ms);
    }
    return host.count.load();
  };
  EXPECT_EQ(run(), 0) << "a song that stands";
  EXPECT_NEAR(adapter.Output(), 1, 1e-3);
  adapter.time.playing = true;
  // Repeats until the value has arrived, with a limit, instead of relying on one fixed waiting
  // time.
  for (int i = 0; i < 25 && host.last < 0.99; i++) run();
  EXPECT_NEAR(host.last, 1, 1e-3);
  EXPECT_EQ(host.parameter, adapter.FindParameterByIdentifier("LFO 1 - Automated value"));

  adapter.modulator.Frequency.value = 0;
  // This run lets whatever was still on its way arrive, so that the next one can demand that the
  // count stays the same.
  const int count = run();
  EXPECT_EQ(run(), count) << "an output that stands still";
  adapter.SetHost(nullptr);
}

TEST(Modulator, GivesBackTheMemoryOfAHigherRate) {
  constexpr int Rate = ModulatedAdapter::Rate;
  ModulatedAdapter adapter;
  const size_t before = CountHeapBytes();
  // Buffers grow for eight times the rate and have to shrink again at the normal one. Some growth
  // that has nothing to do with the rate is allowed for.
  for (const int rate : {8 * Rate, Rate}) {
    adapter.SetHostSampleRate(rate);
    adapter.Prepare();
  }
  EXPECT_LT(CountHeapBytes(), before + 100'000);
}

TEST(Modulator, NeitherAllocatesNorWaits) {
  ModulatedAdapter adapter;
  // These modulators move settings of the first one, so that changed times and a changed window
  // length have to be dealt with during processing, where no memory may be allocated.
  adapter.Move(1, "LFO 1 - Follower - Attack");
  adapter.Move(2, "LFO 1 - Follower - RMS length");
  adapter.Move(3, "LFO 1 - Envelope - Release");
  adapter.sideChain = adapter.main = Sine(300, 0.4);
  for (ZLFO& modulator : adapter.Modulators) {
    modulator.HiSpeed = modulator.AutomationW = true;
    modulator.Follower.Project = true;
  }
  adapter.modulator.SideChain.value = 1;
  adapter.modulator.GetFollower().SideChain.SideChainEqEnabled = true;
  adapter.modulator.GetFollower().SideChain.ThreePhaseFiltering = true;
  adapter.modulator.UpdateFollowerSettings();
  TestBlock block(512);
  for (int slot : {0, 1, 8, 9})
    for (int i = 0; i < 512; i++) block[slot][i] = static_cast<float>(adapter.main(i / 48000.0));
  std::string forbidden;
  // Goes through the five modes, each with both triggers, so that the envelope is run by notes and
  // by sound.
  for (int mode = 0; mode < 5; mode++)
    for (const ZLFOEnvelopeMode trigger : {ZLFOEnvelopeMode::MIDI, ZLFOEnvelopeMode::Audio}) {
      adapter.modulator.Mode = static_cast<ZLFOMode>(mode);
      adapter.modulator.Envelope.Trigger = trigger;
      // Lives for one pass of the loop and covers the notes and blocks, while the preparations
      // above stay outside. What it objects to is collected in the text that is checked at the
      // end.
      AudioThreadGuard guard(forbidden, {&adapter.processingLock, &adapter.channelCountLock});
      adapter.Note(60, true);
      for (int i = 0; i < 20; i++) adapter.ProcessHostBlock(block, block, 512);
      adapter.Note(60, false);
    }
  EXPECT_EQ(forbidden, "");
}

TEST(Modulator, FollowsWithItsReleaseTimeAfterItWasSwitchedOn) {
  ModulatedAdapter adapter;
  adapter.modulator.Mode = ZLFOMode::Follower;
  adapter.modulator.Follower.Release.value = 0.5;
  adapter.Run(512);
  adapter.modulator.SwitchOff();
  // Release was set before the modulator was stopped and does not change afterwards, so the
  // restart itself has to bring it into effect again.
  adapter.modulator.SwitchOn();
  adapter.main = Constant(1);
  for (int block = 0; block < 20; block++) adapter.Run(512);
  adapter.main = Constant(0);
  EXPECT_GT(adapter.OutputAfter(960), 0.5);  // 20 ms later it has hardly fallen
}

TEST(Modulator, ThresholdsActAtTheLevelThatTheyShow) {
  const struct {
    const char* threshold;
    ZLFOMode mode;
    const char* typed;
    double belowDecibels, aboveDecibels;
  } cases[] = {{"LFO 1 - Envelope - Threshold on", ZLFOMode::Envelope, "-40 dB", -41, -39},
               {"LFO 1 - Envelope - Threshold on", ZLFOMode::Envelope, "-12 dB", -13, -11},
               {"LFO 1 - Follower - Threshold", ZLFOMode::Follower, "-40 dB", -41, -39}};
  for (const auto& c : cases)
    for (const double decibels : {c.belowDecibels, c.aboveDecibels}) {
      ModulatedAdapter adapter;
      adapter.modulator.Mode = c.mode;
      adapter.modulator.Envelope.Trigger = ZLFOEnvelopeMode::Audio;
      // At 0 this threshold cannot end the envelope again, so that the test depends on the upper
      // threshold alone.
      adapter.modulator.Envelope.ThresholdOff.value = 0;
      adapter.modulator.Follower.Maximize = true;
      const int threshold = adapter.FindParameterByIdentifier(c.threshold);
      // Goes through the text as if the user had typed it, so the shown number and the level at
      // which the modulator acts are tested together.
      adapter.SetParameter(threshold, adapter.ParseParameterValueName(threshold, c.typed));
      EXPECT_EQ(adapter.GetParameterValueName(threshold).ToUTF8(), std::string(c.typed).insert(3, ".0"));
      // The decibels are those of the sine's peak. Its RMS level is 3 dB lower, so a threshold
      // compared with that directly would miss the tone at -39 dB, which would read as -42.
      adapter.main = Sine(1000, std::pow(10, decibels / 20));
      for (int block = 0; block < 20; block++) adapter.Run(512);
      EXPECT_EQ(adapter.Output() > -1, decibels == c.aboveDecibels) << c.threshold << " " << decibels;
    }
}

TEST(Modulator, ReturnsParametersToWhereTheUserOrTheHostPutThem) {
  ModulatedAdapter adapter;
  const int first = adapter.FindParameterByIdentifier("First");
  // Three ways by which a value can change while the modulator moves the parameter. The last
  // writes the effect's own record, whose scale is ten times the position, and then reports it, as
  // a change within the plug-in does.
  const std::function<void(double)> edits[] = {
      [&](double value) { adapter.SetParameterFromHost(first, value); },
      [&](double value) { adapter.SetParameter(first, value); },  // a MIDI controller
      [&](double value) {
        static_cast<TestEffect&>(*adapter.GetEffect()).records[0].Set(10 * value);
        adapter.SendAutomation(first, value);
      }};
  double value = 0.1;
  for (const auto& edit : edits) {
    adapter.modulator.RestoreWhenDisabled = true;
    adapter.modulator.SwitchOn();
    adapter.Run(480);
    edit(value += 0.1);
    adapter.Run(4800);
    // The repeated value is the one that the host already has, so it must not replace the user's
    // last edit as the place to return to.
    adapter.SetParameterFromHost(first, adapter.GetHostValue(first));  // hosts repeat themselves
    adapter.Run(480);
    adapter.modulator.SwitchOff();
    EXPECT_NEAR(adapter.GetParameter(first), value, 1e-9);
  }
}

// It moves nothing while it learns: where the user leaves a parameter then, it is without the modulator.
TEST(Modulator, LearningKeepsWhereTheUserLeftAParameter) {
  for (const bool wasOn : {true, false}) {
    ModulatedAdapter adapter;
    ZLFO& modulator = adapter.modulator;
    modulator.RestoreWhenDisabled = true;
    const int first = adapter.FindParameterByIdentifier("First"), second = adapter.FindParameterByIdentifier("Second");
    modulator.AddParameter(0, second);
    {
      ZSynchronizerGuard hold(adapter.channelCountLock);
      // Second is in the list but disabled, so that the end of learning can show whether it leaves
      // an untouched entry alone.
      modulator.SwitchParameter(*modulator.GetParameters()[1], false);
    }
    if (!wasOn) modulator.SwitchOff();
    adapter.Run(32);
    modulator.StartLearning(false);
    // The parameter is touched twice, and it is the last value, 0.7, that has to count.
    for (const double value : {0.2, 0.7}) {
      adapter.SetParameter(first, value);
      adapter.SendAutomation(first, value);
    }
    modulator.StopLearning();
    EXPECT_FALSE(modulator.GetParameters()[1]->ParameterEnabled) << "nobody has touched it";
    modulator.SwitchOn();
    adapter.Run(4800);
    // Shows that the modulator really moves First after learning, so that the 0.7 after SwitchOff
    // was given back and did not merely stay.
    EXPECT_NE(adapter.GetParameter(first), 0.7);
    modulator.SwitchOff();
    EXPECT_EQ(adapter.GetParameter(first), 0.7) << wasOn;
  }
}

}  // namespace
