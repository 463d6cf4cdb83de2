/*
 * Gives the modulator's parameter records their names, ranges, initial values, curves and units.
 * InitRecords fills most of them from one table, then sets up the switches and the host sync
 * records, and finally binds the latter to HostSync, which reads them to compute its rate and
 * phase. GetRecords lists the same records by address. A new record therefore needs an entry in
 * both methods.
 */
#include "core/values/frequency_range.h"
#include "core/values/unit_text.h"
#include "plugin/modulators/modulator.h"

namespace {

// The position in this list is the exponent of the sync rate: "1" must stay at index WholeNote, 7,
// and each step must halve the length. "1 / 4" at index 9 gives 2^(9 - 7) = 4 cycles in a whole
// note, "2" at index 6 gives a half.
constexpr const char* NoteLengths[] = {"128",   "64",    "32",    "16",     "8",      "4",      "2",      "1",
                                       "1 / 2", "1 / 4", "1 / 8", "1 / 16", "1 / 32", "1 / 64", "1 / 128"};
// In the order of typeFactors in ZAudioPluginHostSync::UpdateRate. Triplets, at index 1, multiply
// the rate by 1.5, so quarters run at 6 cycles in a whole note instead of 4.
constexpr const char* NoteTypes[] = {"Straight", "Triplets", "Dotted", "Tuplets"};

// Frequencies are kept as decimal logarithms of hertz.
constexpr double Lowest = LowestLogFrequency, Highest = HighestLogFrequency;

// Sets the kind and the name only; the record keeps its other fields as they were constructed.
void InitSwitch(ZParameterRecord& record, const char* name) {
  record.kind = ZParameterKind::Boolean;
  record.name = name;
}

}  // namespace

// Runs in the constructor before anything reads the records, and replaces most of them as a whole,
// so whatever was set on those earlier is lost.
void ZLFO::InitRecords() {
  const auto linear = ZValueCurve::Linear, square = ZValueCurve::Square, fourth = ZValueCurve::FourthPower;
  // Each row refers to the member itself, so the loop below writes straight into the modulator.
  // Rows that end with a unit leave the format empty. Frequency is in plain hertz, 0.001 to 1,
  // unlike the rows that run from Lowest to Highest: there an initial value of 50 Hz is stored as
  // log10(50), about 1.7. The envelope's thresholds start at about 0.178 for on and 0.056 for off,
  // so off lies below on.
  const struct {
    ZParameterRecord& record;
    const char* name;
    double minimum, maximum, initial;
    ZValueCurve curve;
    const ZUnit* unit;
    const char* format = "";
  } numbers[] = {
      {Frequency, "Frequency", 0.001, 1, 0.1, linear, &FrequencyUnit},
      {AutomatedValue, "Automated value", 0, 1, 0.5, linear, &PercentsUnit},

      {Follower.LFOModulation, "Follower - LFO modulation", 0, 1, 0, linear, &PercentsUnit},
      {Follower.Attack, "Follower - Attack", 0, 1, 0.01, square, &TimeMSUnit},
      {Follower.Release, "Follower - Release", 0, 1, 0.1, square, &TimeMSUnit},
      {Follower.Hold, "Follower - Hold", 0, 1, 0, square, &TimeMSUnit},
      {Follower.RMSLength, "Follower - RMS length", 0, 0.01, 0, square, &TimeMSUnit},
      {Follower.Phase, "Follower - Phase", 0, 1, 0.75, linear, &DegreesUnit},
      {Follower.IntervalSize, "Follower - Interval size", 0, 2, 0.5, linear, &DegreesUnit},
      {Follower.LevelMin, "Follower - Level min", -120, 0, -50, linear, nullptr, "{+0.2} dB"},
      {Follower.LevelMax, "Follower - Level max", -120, 0, 0, linear, nullptr, "{+0.2} dB"},
      {Follower.Threshold, "Follower - Threshold", 0, 1, 0.025, linear, &VolumeUnit},
      {Follower.BandPassMin, "Follower - Bandpass min", Lowest, Highest, Lowest, linear, &LogFrequencyUnit},
      {Follower.BandPassMax, "Follower - Bandpass max", Lowest, Highest, Highest, linear, &LogFrequencyUnit},
      {Follower.BandPassQ, "Follower - Bandpass Q", 0.05, 10, std::sqrt(0.5), fourth, nullptr, "{0.2}"},

      {Envelope.LFOModulation, "Envelope - LFO modulation", 0, 1, 0, linear, &PercentsUnit},
      {Envelope.Phase, "Envelope - Phase", 0, 1, 0.75, linear, &DegreesUnit},
      {Envelope.IntervalSize, "Envelope - Interval size", 0, 2, 0.5, linear, &DegreesUnit},
      {Envelope.ThresholdOn, "Envelope - Threshold on", 0, 1, std::pow(10, -0.75), square, &VolumeUnit},
      {Envelope.ThresholdOff, "Envelope - Threshold off", 0, 1, std::pow(10, -1.25), square, &VolumeUnit},
      {Envelope.RMSLength, "Envelope - RMS length", 0, 0.1, 0.01, square, &TimeMSUnit},

      {Random.LFOModulation, "Randomizer - LFO modulation", 0, 1, 0, linear, &PercentsUnit},
      {Random.Speed, "Randomizer - Speed", -10, 10, 0, linear, &PercentsUnit},
      {Random.Smoothness, "Randomizer - Smoothness", 0, 1, 1, linear, &PercentsUnit},
      {Random.Phase, "Randomizer - Phase", 0, 1, 0.75, linear, &DegreesUnit},
      {Random.IntervalSize, "Randomizer - Interval size", 0, 2, 0.5, linear, &DegreesUnit},

      {Pitch.LFOModulation, "Pitch - LFO modulation", 0, 1, 0, linear, &PercentsUnit},
      {Pitch.MinFrequency, "Pitch - Min frequency", Lowest, Highest, Lowest, linear, &LogFrequencyUnit},
      {Pitch.MaxFrequency, "Pitch - Max frequency", Lowest, Highest, Highest, linear, &LogFrequencyUnit},
      {Pitch.MinRecognized, "Pitch - Min recognized frequency", Lowest, Highest, std::log10(50.0), linear,
       &LogFrequencyUnit},
      {Pitch.MaxRecognized, "Pitch - Max recognized frequency", Lowest, Highest, std::log10(2000.0), linear,
       &LogFrequencyUnit},
      {Pitch.Stabilization, "Pitch - Stabilization", 0, 1, 0.01, linear, &TimeMSUnit},
      {Pitch.Speed, "Pitch - Speed", 0, 1, 0.75, linear, &PercentsUnit},
      {Pitch.Threshold, "Pitch - Threshold", 0, 1, 0.1, linear, &VolumeUnit},
      {Pitch.Accuracy, "Pitch - Detection accuracy", 0, 1, 0.8, linear, &PercentsUnit},
      {Pitch.AutoTuneSpeed, "Pitch - Auto-tune speed", 0, 1, 0.5, linear, &PercentsUnit},
      {Pitch.AutoTuneDepth, "Pitch - Auto-tune depth", 0, 1, 0.5, linear, &PercentsUnit},
      {Pitch.ShiftOctaves, "Pitch - Shift octaves", -10, 10, 0, linear, nullptr, "{+0}"},
      {Pitch.ShiftSemitones, "Pitch - Shift semitones", -24, 24, 0, linear, nullptr, "{+0}"},
      {Pitch.ShiftCents, "Pitch - Shift cents", -100, 100, 0, linear, nullptr, "{+0.1}"},
  };
  for (const auto& row : numbers) {
    row.record = MakeNumberParameter(row.name, "", "", row.minimum, row.maximum, row.initial, row.format, row.unit);
    // Set after the assignment above, which overwrites the entire record, its curve included.
    row.record.curve = row.curve;
  }
  // Has to follow the loop for the same reason. Octaves and semitones move in whole steps, while
  // cents keep their fractions.
  Pitch.ShiftOctaves.kind = Pitch.ShiftSemitones.kind = ZParameterKind::Integer;

  InitSwitch(Enabled, "Enabled");
  InitSwitch(SideChain, "Side-chain");

  // The record uses HostSync.enabled as its storage, so turning the switch is what
  // ComputeSyncPhase sees, with nothing to copy.
  SyncSwitch = MakeSwitchParameter(
      "Synchronization", "sync", "<name>Synchronization panel</name> contains parameters for to-host synchronization.",
      HostSync.enabled);
  // Index 9 is "1 / 4", which with straight notes gives a rate of 4, the value HostSync starts
  // with before the first UpdateRate.
  SyncLength = MakeEnumParameter("Length", "synclength__", "<name>Length</name> defines note length, therefore speed.",
                                 NoteLengths, 9);
  SyncType = MakeEnumParameter("Type", "synctype",
                               "<name>Type</name> defines note type, such as straight notes or triplets.", NoteTypes);
  // The initial 0.25 is added to the cycles counted from the song's start: at position 0 the phase
  // is 0.25, and one quarter note later, at rate 4, the sum is 1.25 and the phase 0.25 again.
  SyncPhase = MakeNumberParameter("Phase", "syncphase",
                                  "<name>Phase</name> defines phase offset of the to-host synchronization.", 0, 1, 0.25,
                                  "", &DegreesUnit);
  // HostSync uses these pointers without a null check, so they must be bound before its first
  // UpdateRate or ComputeSyncPhase. They point to members of this same modulator, whose address
  // must not change from here on.
  HostSync.lengthRecord = &SyncLength;
  HostSync.typeRecord = &SyncType;
  HostSync.phaseRecord = &SyncPhase;
}

// Covers each record that the class and its four groups of mode settings declare; the plain
// switches and modes, such as HiSpeed or Follower.Mode, are not records and don't appear. The
// vector is built anew at each call, but its pointers lead to the live members and are valid as
// long as the modulator exists.
std::vector<ZParameterRecord*> ZLFO::GetRecords() {
  FollowerSettings& f = Follower;
  EnvelopeSettings& e = Envelope;
  RandomSettings& r = Random;
  PitchSettings& p = Pitch;
  return {&Enabled,         &Frequency,       &SideChain,        &AutomatedValue,  &SyncSwitch,     &SyncLength,
          &SyncType,        &SyncPhase,       &f.LFOModulation,  &f.Attack,        &f.Release,      &f.Hold,
          &f.RMSLength,     &f.Phase,         &f.IntervalSize,   &f.LevelMin,      &f.LevelMax,     &f.Threshold,
          &f.BandPassMin,   &f.BandPassMax,   &f.BandPassQ,      &e.LFOModulation, &e.Phase,        &e.IntervalSize,
          &e.ThresholdOn,   &e.ThresholdOff,  &e.RMSLength,      &r.LFOModulation, &r.Speed,        &r.Smoothness,
          &r.Phase,         &r.IntervalSize,  &p.LFOModulation,  &p.MinFrequency,  &p.MaxFrequency, &p.MinRecognized,
          &p.MaxRecognized, &p.Stabilization, &p.Speed,          &p.Threshold,     &p.Accuracy,     &p.AutoTuneSpeed,
          &p.AutoTuneDepth, &p.ShiftOctaves,  &p.ShiftSemitones, &p.ShiftCents};
}
