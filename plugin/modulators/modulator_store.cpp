// What the tables in modulator_settings.cpp don't hold. The defaults here are those of the files: what an attribute
// that is missing means. A new modulator starts elsewhere in places, and so writes these.

#include "dsp/envelopes/envelope_xml.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/modulators/modulator_settings.h"
#include "plugin/modulators/modulator_sources.h"
#include "plugin/modulators/phase_sync_groups.h"
#include "plugin/parameters/store_fields.h"

// Gives the caller a shape of its own, which can be written or changed while the modulator goes on
// with Signal. The preset index is carried over separately here and in TakeShape.
std::unique_ptr<ZSignalGenerator> ZLFO::CopyShape() const {
  auto shape = std::make_unique<ZSignalGenerator>();
  shape->CopyFrom(Signal);
  shape->CurrentPresetIndex = Signal.CurrentPresetIndex.Get();
  return shape;
}

void ZLFO::TakeShape(const ZSignalGenerator& shape) {
  Signal.CopyFrom(shape);
  Signal.CurrentPresetIndex = shape.CurrentPresetIndex.Get();
}

// Reads the file into a copy, so Signal stays as it is if reading fails. An item without a
// "Signal" gets an empty one added, which is why the item can't be const.
std::unique_ptr<ZSignalGenerator> ZLFO::DrawShape(ZXMLItem& item) const {
  std::unique_ptr<ZSignalGenerator> shape = CopyShape();
  shape->ReadXml(item.GetOrAddSubItem("Signal"));
  return shape;
}

// Saving only reads, and what needs the lock for that takes it by itself: a block would wait for all this text.
void ZLFO::SaveTo(ZXMLItem& item, bool withTargets) {
  // SaveSettings has finished before SaveShape starts, so the "Signal" item already has its place
  // among the others. The copied shape lives until the end of this statement.
  SaveShape(item, *SaveSettings(item, withTargets));
}

std::unique_ptr<ZSignalGenerator> ZLFO::SaveSettings(ZXMLItem& item, bool withTargets) {
  // Comes before SaveParameters, which is asked to write the backups along with the targets.
  StoreBackups(true);
  if (withTargets) SaveParameters(item, 0, true);
  StoreValues({true, item}, withTargets, nullptr);
  return CopyShape();
}

void ZLFO::SaveShape(ZXMLItem& item, const ZSignalGenerator& shape) {
  shape.WriteXml(item.GetOrAddSubItem("Signal"));
}

// Works in two steps: the targets and the shape are read into objects of their own, then
// LoadSettings puts them in place under the lock. A shape passed in takes the place of the one in
// the item.
void ZLFO::LoadFrom(ZXMLItem& item, bool withTargets, const ZSignalGenerator* shape) {
  // What refuses damaged settings comes first: until then nothing has changed.
  ParameterList targets = withTargets ? ReadTargets(item) : ParameterList();
  const std::unique_ptr<ZSignalGenerator> drawn = shape ? nullptr : DrawShape(item);
  LoadSettings(item, targets, shape ? *shape : *drawn);
}

// An empty list means that the targets and the on switch stay as they are. Otherwise the old
// entries come back in the caller's list, so LoadFrom frees them after the lock is released.
void ZLFO::LoadSettings(ZXMLItem& item, ParameterList& targets, const ZSignalGenerator& shape) {
  const ZSynchronizerGuard hold(plugin.channelCountLock);  // no block meets half of new settings
  const bool withTargets = !targets.empty();
  if (withTargets) SwapParameters(targets);
  StoreValues({false, item}, withTargets, &shape);
  CancelLearning();
  isSwitchedOn = Enabled.IsOn();
  plugin.ResetInterpolation();
}

// Serves both directions, as the record knows whether it saves or loads. Rows without a key are
// passed over; their owner has to store them, as StoreFollower does with the RMS length.
void ZLFO::StoreListed(const ZStoreRecord& record, std::string_view item) {
  for (const ZModulatorSetting& setting : GetSettings())
    if (setting.item == item && setting.key) StoreField(record, setting.key, setting.record, setting.missing);
  for (const ZModulatorSwitch& setting : GetSwitches())
    if (setting.item == item) StoreField(record, setting.key, setting.value, setting.missing);
}

// A shape is needed for loading only and must not be null then; saving passes null and leaves the
// text to SaveShape.
void ZLFO::StoreValues(const ZStoreRecord& record, bool withSwitch, const ZSignalGenerator* shape) {
  if (withSwitch) StoreField(record, "Enabled", Enabled, 0);
  StoreListed(record, "");
  StoreField(record, "PhaseSyncGroup", PhaseSyncGroup, 0, 0, ZPhaseSyncGroups::Count);
  // Must come before StoreFollower, which may replace the mode by what an old file says. The other
  // way round, the missing attribute would set such a file back to Normal.
  StoreEnum(record, "Mode", Mode, ZLFOMode::Normal);
  Presets.StoreCurrentPreset(record);

  StoreReset(record.Below("MIDIReset"));
  StoreFollower(record.Below("Envelope"));
  MIDIEnvelope.Serialize(record.Below("MIDIEnvelope"));
  StoreListed(record.Below("AudioEnvelope"), "AudioEnvelope");
  // The key says "Threshold", but what it holds is the source that starts the envelope: sound or
  // notes.
  StoreEnum(record.Below("AudioEnvelope"), "Threshold", Envelope.Trigger, ZLFOEnvelopeMode::Audio);
  StoreListed(record.Below("Random"), "Random");
  StoreListed(record.Below("Pitch"), "Pitch");
  if (record.saving) {
    record.item.GetOrAddSubItem("Signal");  // SaveShape fills it
  } else {
    TakeShape(*shape);
  }
  StoreSync(record.Below("Sync"));
}

void ZLFO::StoreReset(const ZStoreRecord& record) {
  // The modulator has an Enabled of its own, a parameter record. Going through the base class
  // reaches the switch of the resets instead.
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
    Mode = item.GetBool("Enabled", false) ? ZLFOMode::Follower : ZLFOMode::Normal;
  StoreListed(record, "Envelope");
  // Goes to the bare value with a limit of its own, ten times the 0.01 in the table, so a length
  // of 0.05 lasts through saving and loading.
  StoreField(record, "RMSLength", Follower.RMSLength.value, 0.01, 0, 0.1);  // editors go further than hosts
  StoreEnum(record, "FollowerMode", Follower.Mode, ZLFOFollowerMode::Linear);
  sources->follower.Store(record);
  // Comes last, when all the settings the follower works from have been loaded.
  if (!record.saving) sources->follower.Update(Follower);
}

// "1 / 4" at place 9 is saved as 2, and "4" at place 5 as -2. Loading adds the 7 again, with -7
// and 7 as limits, so the result is a valid place in NoteLengths.
void ZLFO::StoreSync(const ZStoreRecord& record) {
  constexpr int WholeNote = ZAudioPluginHostSync::WholeNote;  // stored as 0
  StoreField(record, "Enabled", HostSync.enabled, false);
  if (record.saving)
    record.item.SetAttribute("Length", SyncLength.Index() - WholeNote);
  else
    SyncLength.Set(WholeNote + static_cast<double>(record.item.GetInteger("Length", 0, -WholeNote, WholeNote)));
  StoreField(record, "Type", SyncType, 0);
  StoreField(record, "Phase", SyncPhase, 0.25);
}

void ZModulatorFollower::Store(const ZStoreRecord& record) {
  // Without this, a file that has no advanced settings would leave those of the modulator's
  // previous state in force.
  if (!record.saving && !record.item.FindSubItem("Advanced")) return ResetSettings();
  const ZStoreRecord advanced = record.Below("Advanced");
  StoreDetector(advanced);
  ZStoreRecord equalizer = advanced.Below("SideChainEq");
  SideChainEq.Serialize(equalizer);
}

void ZModulatorFollower::StoreDetector(const ZStoreRecord& advanced) {
  // LoadSettings already holds the plug-in's lock when it gets here. Code that needs both must
  // take them in that order, or the two could wait for each other. This one is released before
  // Store goes on to the equalizer.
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
    // These come from a fresh object, not from the live settings, and loading does not read them
    // here.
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
