/*
 * Describes a modulator's settings in two tables, one of numbers and one of switches, and builds
 * the parameter records from the first. The rows refer to the live members, so walking a table
 * reads or writes the modulator itself. InitRecords fills the records from the rows and then adds
 * what no row describes: the on switch, the automated value and the synchronization to the host.
 * StoreListed walks the same rows to load and save, and uses their value for a missing attribute
 * where InitRecords uses the one for a new modulator.
 */
#include "plugin/modulators/modulator_settings.h"

#include "core/values/frequency_range.h"
#include "core/values/unit_text.h"

namespace {

// The place in this list is the value of the length record, and each step halves the note. The
// whole note stands in the middle, at place 7.
constexpr const char* NoteLengths[] = {"128",   "64",    "32",    "16",     "8",      "4",      "2",      "1",
                                       "1 / 2", "1 / 4", "1 / 8", "1 / 16", "1 / 32", "1 / 64", "1 / 128"};
// StoreSync saves a length as its distance from the whole note, -7 to 7. A name added at one end
// only would shift that middle and change what saved lengths mean, so the build stops here.
static_assert(std::size(NoteLengths) == 2 * ZAudioPluginHostSync::WholeNote + 1);
// Files hold the type as a place in this list, so a new one belongs at the end.
constexpr const char* NoteTypes[] = {"Straight", "Triplets", "Dotted", "Tuplets"};

// Frequencies are kept as decimal logarithms of hertz.
constexpr double Lowest = LowestLogFrequency, Highest = HighestLogFrequency;

constexpr auto Linear = ZValueCurve::Linear, Square = ZValueCurve::Square, Fourth = ZValueCurve::FourthPower;

// Sound is compared with a threshold by its power, summed over the channels. Users read the level of a sine on both
// channels that reaches it: by its mean power where an envelope starts, by its peaks where samples count as 0 or 1.
constexpr ZUnit SineLevelUnit{[](double power) { return FormatVolume(std::sqrt(power)); },
                              [](const ZString& text) -> std::optional<double> {
                                // The way back from text squares the amplitude: 0.5 is read as a
                                // power of 0.25. Text that can't be read stays without a value
                                // instead of turning into a threshold of 0.
                                const std::optional<double> amplitude = ReadVolume(text);
                                return amplitude ? std::optional(*amplitude * *amplitude) : std::nullopt;
                              }};
// A sine of amplitude A on two channels has a summed mean power of A squared, but 2 * A squared at
// its peaks. Halving the power first therefore shows the amplitude: a threshold of 0.5 becomes
// 0.25 and reads as 0.5.
constexpr ZUnit SinePeakUnit{[](double power) { return SineLevelUnit.format(power / 2); },
                             [](const ZString& text) -> std::optional<double> {
                               // Mirrors the halving above: amplitude 0.5 gives 0.25, doubled to a
                               // threshold of 0.5. The two functions must change together, or a
                               // text typed back in would move the threshold.
                               const std::optional<double> power = SineLevelUnit.read(text);
                               return power ? std::optional(2 * *power) : std::nullopt;
                             }};

}  // namespace

// The rows are built anew at each call and hold references into this modulator, so they must not
// outlive it. Moving a row among others with the same sort key renumbers parameters for hosts:
// exchanging the follower's attack and release, both 5, would swap their automation. The
// follower's RMS length has no key here because StoreFollower stores it with a wider limit.
std::vector<ZModulatorSetting> ZLFO::GetSettings() {
  FollowerSettings& f = Follower;
  EnvelopeSettings& e = Envelope;
  RandomSettings& r = Random;
  PitchSettings& p = Pitch;
  // The two thresholds are powers: their square roots are amplitudes of -7.5 and -12.5 dB, so a
  // new envelope switches off 5 dB below where it switches on.
  const double Q = std::sqrt(0.5), on = std::pow(10, -0.75), off = std::pow(10, -1.25);
  // About 1.7 and 3.3, the range of recognized pitches in a new modulator. For the upper end, a
  // file without the attribute means the highest frequency instead, so the two columns differ on
  // purpose in that row.
  const double log50 = std::log10(50.0), log2000 = std::log10(2000.0);
  // clang-format off
  return {
    // setting         files hold it as                   from    to       new      missing  host  name                               text
    {Frequency,        "",              "Frequency",       0.001,  1,       0.1,     0.1,     0,  "Frequency",                       &FrequencyUnit},
    {SideChain,        "",              "SideChain",       0,      1,       0,       0,       61, "Side-chain"},

    {f.LFOModulation,  "Envelope",      "LFOModulation",   0,      1,       0,       0,       10, "Follower - LFO modulation",       &PercentsUnit},
    {f.Attack,         "Envelope",      "Attack",          0,      1,       0.01,    0.01,    5,  "Follower - Attack",               &TimeMSUnit,       Square},
    {f.Release,        "Envelope",      "Release",         0,      1,       0.1,     0.1,     5,  "Follower - Release",              &TimeMSUnit,       Square},
    {f.Hold,           "Envelope",      "Hold",            0,      1,       0,       0,       62, "Follower - Hold",                 &TimeMSUnit,       Square},
    {f.RMSLength,      "Envelope",      nullptr,           0,      0.01,    0,       0.01,    62, "Follower - RMS length",           &TimeMSUnit,       Square},
    {f.Phase,          "Envelope",      "PhaseShift",      0,      1,       0.75,    0.75,    5,  "Follower - Phase",                &DegreesUnit},
    {f.IntervalSize,   "Envelope",      "IntervalSize",    0,      2,       0.5,     0.5,     5,  "Follower - Interval size",        &DegreesUnit},
    {f.Threshold,      "Envelope",      "Threshold",       0,      1,       0.025,   0.025,   5,  "Follower - Threshold",            &SinePeakUnit},
    {f.LevelMin,       "Envelope",      "LevelMin",        -120,   0,       -50,     -50,     9,  "Follower - Level min",            nullptr,           Linear, "{+0.2} dB"},
    {f.LevelMax,       "Envelope",      "LevelMax",        -120,   0,       0,       0,       9,  "Follower - Level max",            nullptr,           Linear, "{+0.2} dB"},
    {f.BandPassMin,    "Envelope",      "BandPassMin",     Lowest, Highest, Lowest,  Lowest,  6,  "Follower - Bandpass min",         &LogFrequencyUnit},
    {f.BandPassMax,    "Envelope",      "BandPassMax",     Lowest, Highest, Highest, Highest, 6,  "Follower - Bandpass max",         &LogFrequencyUnit},
    {f.BandPassQ,      "Envelope",      "BandPassQ",       0.05,   10,      Q,       Q,       6,  "Follower - Bandpass Q",           nullptr,           Fourth, "{0.2}"},

    {e.LFOModulation,  "AudioEnvelope", "LFOModulation",   0,      1,       0,       0,       10, "Envelope - LFO modulation",       &PercentsUnit},
    {e.ThresholdOn,    "AudioEnvelope", "ThresholdOn",     0,      1,       on,      on,      5,  "Envelope - Threshold on",         &SineLevelUnit,    Square},
    {e.ThresholdOff,   "AudioEnvelope", "ThresholdOff",    0,      1,       off,     off,     5,  "Envelope - Threshold off",        &SineLevelUnit,    Square},
    {e.RMSLength,      "AudioEnvelope", "RMSLength",       0,      0.1,     0.01,    0.01,    5,  "Envelope - RMS length",           &TimeMSUnit,       Square},
    {e.Phase,          "AudioEnvelope", "PhaseShift",      0,      1,       0.75,    0.75,    5,  "Envelope - Phase",                &DegreesUnit},
    {e.IntervalSize,   "AudioEnvelope", "IntervalSize",    0,      2,       0.5,     0.5,     5,  "Envelope - Interval size",        &DegreesUnit},

    {r.LFOModulation,  "Random",        "LFOModulation",   0,      1,       0,       0,       10, "Randomizer - LFO modulation",     &PercentsUnit},
    {r.Speed,          "Random",        "Speed",           -10,    10,      0,       0,       10, "Randomizer - Speed",              &PercentsUnit},
    {r.Smoothness,     "Random",        "Smoothness",      0,      1,       1,       1,       10, "Randomizer - Smoothness",         &PercentsUnit},
    {r.Phase,          "Random",        "PhaseShift",      0,      1,       0.75,    0.75,    10, "Randomizer - Phase",              &DegreesUnit},
    {r.IntervalSize,   "Random",        "IntervalSize",    0,      2,       0.5,     0.5,     10, "Randomizer - Interval size",      &DegreesUnit},

    {p.LFOModulation,  "Pitch",         "LFOModulation",   0,      1,       0,       0,       50, "Pitch - LFO modulation",          &PercentsUnit},
    {p.ShiftOctaves,   "Pitch",         "ShiftOctaves",    -10,    10,      0,       0,       50, "Pitch - Shift octaves",           nullptr,           Linear, "{+0}"},
    {p.ShiftSemitones, "Pitch",         "ShiftSemitones",  -24,    24,      0,       0,       50, "Pitch - Shift semitones",         nullptr,           Linear, "{+0}"},
    {p.ShiftCents,     "Pitch",         "ShiftCents",      -100,   100,     0,       0,       50, "Pitch - Shift cents",             nullptr,           Linear, "{+0.1}"},
    {p.MinFrequency,   "Pitch",         "MinFrequency",    Lowest, Highest, Lowest,  Lowest,  50, "Pitch - Min frequency",           &LogFrequencyUnit},
    {p.MaxFrequency,   "Pitch",         "MaxFrequency",    Lowest, Highest, Highest, Highest, 50, "Pitch - Max frequency",           &LogFrequencyUnit},
    {p.MinRecognized,  "Pitch",         "MinFrequencyRec", Lowest, Highest, log50,   log50,   54, "Pitch - Min recognized frequency", &LogFrequencyUnit},
    {p.MaxRecognized,  "Pitch",         "MaxFrequencyRec", Lowest, Highest, log2000, Highest, 54, "Pitch - Max recognized frequency", &LogFrequencyUnit},
    {p.Stabilization,  "Pitch",         "Stabilization",   0,      1,       0.01,    0,       55, "Pitch - Stabilization",           &TimeMSUnit},
    {p.Speed,          "Pitch",         "Speed",           0,      1,       0.75,    1,       74, "Pitch - Speed",                   &PercentsUnit},
    {p.Threshold,      "Pitch",         "Threshold",       0,      1,       0.1,     0,       51, "Pitch - Threshold",               &VolumeUnit},
    {p.Accuracy,       "Pitch",         "Accuracy",        0,      1,       0.8,     0.8,     51, "Pitch - Detection accuracy",      &PercentsUnit},
    {p.AutoTuneSpeed,  "Pitch",         "AutoTuneSpeed",   0,      1,       0.5,     0.5,     50, "Pitch - Auto-tune speed",         &PercentsUnit},
    {p.AutoTuneDepth,  "Pitch",         "AutoTuneDepth",   0,      1,       0.5,     0.5,     50, "Pitch - Auto-tune depth",         &PercentsUnit},
  };
  // clang-format on
}

// The three Project switches count as on when a file lacks them, although a new modulator has them
// off. Saving therefore has to write them even when they are off.
std::vector<ZModulatorSwitch> ZLFO::GetSwitches() {
  return {{HiSpeed, "", "HiSpeed"},
          {RestoreWhenDisabled, "", "RestoreWhenDisabled"},
          {AutomationR, "", "AutomationR"},
          {AutomationW, "", "AutomationW"},
          {Follower.Project, "Envelope", "Project", true},
          {Follower.Maximize, "Envelope", "Maximize"},
          {Envelope.Project, "AudioEnvelope", "Project", true},
          {Random.Project, "Random", "Project", true},
          {Pitch.AutoTuneEnable, "Pitch", "AutoTuneEnable"}};
}

// Replaces whole records, values included, so it belongs before any loading: run later, it would
// put the settings back to those of a new modulator.
void ZLFO::InitRecords() {
  // The row is const, but its record is a reference, so the assignments below reach the
  // modulator's own member.
  for (const ZModulatorSetting& row : GetSettings()) {
    row.record = MakeNumberParameter(row.name, "", "", row.minimum, row.maximum, row.initial, row.format, row.unit);
    // Set afterwards, because the line above replaces the whole record and is given no curve.
    row.record.curve = row.curve;
  }
  // The kinds come after the loop for the same reason: set earlier, those of the shifts and the
  // side-chain would be overwritten with the records.
  Pitch.ShiftOctaves.kind = Pitch.ShiftSemitones.kind = ZParameterKind::Integer;
  SideChain.kind = Enabled.kind = ZParameterKind::Boolean;
  Enabled.name = "Enabled";
  // The middle, 0.5, stands for an output of 0, since ProcessBlock reads the value as 2 * 0.5 - 1.
  AutomatedValue = MakeNumberParameter("Automated value", "", "", 0, 1, 0.5, "", &PercentsUnit);

  SyncSwitch = MakeSwitchParameter("Synchronization", "sync",
                                   "<name>Synchronization panel</name> contains parameters for to-host "
                                   "synchronization. Use it to move settings in time with the song.",
                                   HostSync.enabled);
  // The 9 at the end is the place of "1 / 4" in NoteLengths. A file without a length means the
  // whole note instead, place 7.
  SyncLength = MakeEnumParameter(
      "Length", "synclength__",
      "<name>Length</name> defines note length, therefore speed. With 1, the shape lasts one bar of 4/4.", NoteLengths,
      9);
  SyncType = MakeEnumParameter("Type", "synctype",
                               "<name>Type</name> defines note type, such as straight notes or triplets. \"Dotted\" is "
                               "three quarters of the length: 1/4 gives a dotted eighth.",
                               NoteTypes);
  // Phases are parts of a cycle and only shown as degrees: 0.25 is 90. StoreSync takes the same
  // 0.25 for a missing attribute, so the two should change together.
  SyncPhase = MakeNumberParameter("Phase", "syncphase",
                                  "<name>Phase</name> defines phase offset of the to-host synchronization. A shape "
                                  "that was drawn begins on the beat at 0 degrees, not at the default of 90.",
                                  0, 1, 0.25, "", &DegreesUnit);
  // HostSync keeps the addresses of these members and not their values. The records must therefore
  // stay where they are for as long as it uses them.
  HostSync.lengthRecord = &SyncLength;
  HostSync.typeRecord = &SyncType;
  HostSync.phaseRecord = &SyncPhase;
}
