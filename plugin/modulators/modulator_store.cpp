// The defaults here are those of the files: what an attribute that is missing means. A new modulator starts elsewhere
// in places, and so writes these.

#include "core/values/frequency_range.h"
#include "dsp/envelopes/envelope_xml.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/modulators/modulator_sources.h"
#include "plugin/parameters/store_fields.h"

namespace {

constexpr int LongestNote = 7;  // note lengths are stored as powers of two, above and below a whole note

constexpr double Lowest = LowestLogFrequency, Highest = HighestLogFrequency;

template <class Settings>
void StoreProjection(Settings& settings, const ZStoreRecord& record) {
  StoreField(record, "Project", settings.Project, true);
  StoreField(record, "PhaseShift", settings.Phase, 0.75);
  StoreField(record, "IntervalSize", settings.IntervalSize, 0.5);
}

}  // namespace

std::unique_ptr<ZSignalGenerator> ZLFO::DrawShape(ZXMLItem& item) const {
  auto shape = std::make_unique<ZSignalGenerator>();
  shape->CopyFrom(Signal);
  shape->CurrentPresetIndex = Signal.CurrentPresetIndex.Get();
  shape->ReadXml(item.GetOrAddSubItem("Signal"));
  return shape;
}

void ZLFO::StoreSettings(const ZStoreRecord& record, bool withTargets, const ZSignalGenerator* shape) {
  if (record.saving) {
    // Saving only reads, and what needs the lock for that takes it by itself: a block would wait for all this text.
    if (withTargets) SaveParameters(record.item, 0, true);
    return StoreValues(record, withTargets, nullptr);
  }
  // What refuses damaged settings comes first: until then nothing has changed.
  ParameterList targets = withTargets ? ReadTargets(record.item) : ParameterList();
  const std::unique_ptr<ZSignalGenerator> drawn = shape ? nullptr : DrawShape(record.item);
  LoadSettings(record.item, targets, shape ? *shape : *drawn);
}

void ZLFO::LoadSettings(ZXMLItem& item, ParameterList& targets, const ZSignalGenerator& shape) {
  const ZSynchronizerGuard hold(plugin.channelCountLock);  // no block meets half of new settings
  const bool withTargets = !targets.empty();
  if (withTargets) SwapParameters(targets);
  StoreValues({false, item}, withTargets, &shape);
  CancelLearning();
  isSwitchedOn = Enabled.IsOn();
  plugin.ResetInterpolation();
}

void ZLFO::StoreValues(const ZStoreRecord& record, bool withSwitch, const ZSignalGenerator* shape) {
  ZXMLItem& item = record.item;
  if (withSwitch) StoreField(record, "Enabled", Enabled, 0);
  StoreField(record, "Frequency", Frequency, 0.1);
  StoreField(record, "HiSpeed", HiSpeed, false);
  StoreField(record, "RestoreWhenDisabled", RestoreWhenDisabled, false);
  StoreField(record, "PhaseSyncGroup", PhaseSyncGroup, 0, 0, 4);
  StoreEnum(record, "Mode", Mode, ZLFOMode::Normal);
  StoreField(record, "SideChain", SideChain, 0);
  StoreField(record, "AutomationR", AutomationR, false);
  StoreField(record, "AutomationW", AutomationW, false);
  StoreKept(record, "CurrentPresetIndex", Presets.CurrentIndex, INT32_MIN, INT32_MAX);

  StoreReset(record.Below("MIDIReset"));
  StoreFollower(record.Below("Envelope"));
  MIDIEnvelope.Serialize(record.Below("MIDIEnvelope"));
  StoreEnvelopeTrigger(record.Below("AudioEnvelope"));
  StoreRandom(record.Below("Random"));
  StorePitch(record.Below("Pitch"));
  if (record.saving) {
    Signal.WriteXml(item.GetOrAddSubItem("Signal"));
  } else {
    Signal.CopyFrom(*shape);
    Signal.CurrentPresetIndex = shape->CurrentPresetIndex.Get();
  }
  StoreSync(record.Below("Sync"));
}

void ZLFO::StoreReset(const ZStoreRecord& record) {
  ZMIDIResetProcessor& reset = *this;
  StoreField(record, "Enabled", reset.Enabled, false);
  StoreField(record, "NoteOn", reset.NoteOn, true);
  StoreField(record, "NoteOnOnlyFirst", reset.NoteOnOnlyFirst, false);
  StoreField(record, "NoteOff", reset.NoteOff, false);
  StoreField(record, "NoteOffOnlyLast", reset.NoteOffOnlyLast, false);
  StoreField(record, "MinVelocity", reset.MinVelocity, 0, 0, 1);
  StoreField(record, "MaxVelocity", reset.MaxVelocity, 1, 0, 1);
  StoreField(record, "Channel", reset.Channel, 0, 0, 16);
  StoreField(record, "MinNote", reset.MinNote, 0, 0, 127);
  StoreField(record, "MaxNote", reset.MaxNote, 127, 0, 127);
  StoreField(record, "Phase", reset.Phase, 0, 0, 1);
}

void ZLFO::StoreFollower(const ZStoreRecord& record) {
  ZXMLItem& item = record.item;
  if (!record.saving && item.HasAttribute("Enabled"))  // older versions knew two modes only
    Mode = item.GetBool("Enabled", false) ? ZLFOMode::Envelope : ZLFOMode::Normal;
  StoreField(record, "LFOModulation", Follower.LFOModulation, 0);
  StoreField(record, "Attack", Follower.Attack, 0.01);
  StoreField(record, "Release", Follower.Release, 0.1);
  StoreField(record, "Hold", Follower.Hold, 0);
  StoreField(record, "RMSLength", Follower.RMSLength.value, 0.01, 0, 0.1);  // editors go further than hosts
  StoreProjection(Follower, record);
  StoreField(record, "Maximize", Follower.Maximize, false);
  StoreEnum(record, "FollowerMode", Follower.Mode, ZLFOFollowerMode::Linear);
  StoreField(record, "LevelMin", Follower.LevelMin, -50);
  StoreField(record, "LevelMax", Follower.LevelMax, 0);
  StoreField(record, "Threshold", Follower.Threshold, 0.025);
  StoreField(record, "BandPassMin", Follower.BandPassMin, Lowest);
  StoreField(record, "BandPassMax", Follower.BandPassMax, Highest);
  StoreField(record, "BandPassQ", Follower.BandPassQ, std::sqrt(0.5));
  sources->follower.Store(record);
  if (!record.saving) sources->follower.Update(Follower);
}

void ZLFO::StoreEnvelopeTrigger(const ZStoreRecord& record) {
  StoreField(record, "LFOModulation", Envelope.LFOModulation, 0);
  StoreEnum(record, "Threshold", Envelope.Trigger, ZLFOEnvelopeMode::Audio);
  StoreField(record, "ThresholdOn", Envelope.ThresholdOn, Envelope.ThresholdOn.defaultValue);
  StoreField(record, "ThresholdOff", Envelope.ThresholdOff, Envelope.ThresholdOff.defaultValue);
  StoreField(record, "RMSLength", Envelope.RMSLength, 0.01);
  StoreProjection(Envelope, record);
}

void ZLFO::StoreRandom(const ZStoreRecord& record) {
  StoreField(record, "LFOModulation", Random.LFOModulation, 0);
  StoreField(record, "Speed", Random.Speed, 0);
  StoreField(record, "Smoothness", Random.Smoothness, 1);
  StoreProjection(Random, record);
}

void ZLFO::StorePitch(const ZStoreRecord& record) {
  StoreField(record, "LFOModulation", Pitch.LFOModulation, 0);
  StoreField(record, "ShiftOctaves", Pitch.ShiftOctaves, 0);
  StoreField(record, "ShiftSemitones", Pitch.ShiftSemitones, 0);
  StoreField(record, "ShiftCents", Pitch.ShiftCents, 0);
  StoreField(record, "MinFrequency", Pitch.MinFrequency, Lowest);
  StoreField(record, "MaxFrequency", Pitch.MaxFrequency, Highest);
  StoreField(record, "MinFrequencyRec", Pitch.MinRecognized, std::log10(50.0));
  StoreField(record, "MaxFrequencyRec", Pitch.MaxRecognized, Highest);
  StoreField(record, "Stabilization", Pitch.Stabilization, 0);
  StoreField(record, "Speed", Pitch.Speed, 1);
  StoreField(record, "Threshold", Pitch.Threshold, 0);
  StoreField(record, "Accuracy", Pitch.Accuracy, 0.8);
  StoreField(record, "AutoTuneEnable", Pitch.AutoTuneEnable, false);
  StoreField(record, "AutoTuneSpeed", Pitch.AutoTuneSpeed, 0.5);
  StoreField(record, "AutoTuneDepth", Pitch.AutoTuneDepth, 0.5);
}

void ZLFO::StoreSync(const ZStoreRecord& record) {
  StoreField(record, "Enabled", HostSync.enabled, false);
  if (record.saving)
    record.item.SetAttribute("Length", SyncLength.Index() - LongestNote);
  else
    SyncLength.Set(LongestNote + static_cast<double>(record.item.GetInteger("Length", 0, -LongestNote, LongestNote)));
  StoreField(record, "Type", SyncType, 0);
  StoreField(record, "Phase", SyncPhase, 0.25);
}

void ZModulatorFollower::Store(const ZStoreRecord& record) {
  if (!record.saving && !record.item.FindSubItem("Advanced")) return ResetSettings();
  const ZStoreRecord advanced = record.Below("Advanced");
  StoreDetector(advanced);
  ZStoreRecord equalizer = advanced.Below("SideChainEq");
  SideChainEq.Serialize(equalizer);
}

void ZModulatorFollower::StoreDetector(const ZStoreRecord& advanced) {
  const ZSynchronizerGuard hold(SideChainEq.lock);
  StoreKept(advanced, "Attack", Detector.Attack, 0, 10);
  StoreKept(advanced, "Release", Detector.Release, 0, 10);
  StoreKept(advanced, "AutoReleaseSpeed", Detector.AutoReleaseSpeed, 0, 1);
  StoreKept(advanced, "Threshold", Detector.Threshold, 0, 1);
  StoreKept(advanced, "RMSLength", Detector.RMSLength, 0, 0.1);
  StoreKept(advanced, "PeakHold", Detector.PeakHold, 0, 10);
  StoreKept(advanced, "TrueRMS", Detector.TrueRMS);
  StoreKept(advanced, "ReleaseTimeMode", Detector.ReleaseTimeMode);
  StoreKept(advanced, "AttackMode", Detector.AttackMode);
  StoreKept(advanced, "ReleaseMode", Detector.ReleaseMode);
  StoreEnvelope(CustomShapes.Attack, advanced.Below("CustomAttackShape"));
  StoreEnvelope(CustomShapes.Release, advanced.Below("CustomReleaseShape"));

  if (advanced.saving) {
    // The pass filters follow the band-pass settings. Older versions expect their own ones, and change them likewise.
    const ZSideChainFilter fresh;
    advanced.item.SetAttribute("EnabledSideChain", true);
    advanced.item.SetAttribute("SideChainMinF", fresh.SideChainMinF);
    advanced.item.SetAttribute("SideChainMaxF", fresh.SideChainMaxF);
    advanced.item.SetAttribute("SideChainResonance", fresh.SideChainResonance);
    advanced.item.SetAttribute("SideChainMaxQ", fresh.SideChainMaxQ);
  }
  StoreKept(advanced, "DynamicsPsychoAcousticPrefiltering", SideChain.DynamicsPsychoAcousticPrefiltering);
  StoreKept(advanced, "ThreePhaseFiltering", SideChain.ThreePhaseFiltering);
  StoreKept(advanced, "SideChainEqEnabled", SideChain.SideChainEqEnabled);
}
