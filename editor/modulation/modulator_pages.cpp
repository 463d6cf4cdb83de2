/*
 * Builds the controls with which a user edits a ZLFO, one page for each mode, and keeps them in
 * step with the modulator. The page builders describe most parameters as rows, and AddValue turns
 * each row into a control over the modulator's own record. On the way, controls are collected in
 * lists: those to redraw, those that depend on another setting, and the panels that have a switch.
 * Actualise and UpdateEnabledStates work through these lists, so a new control has to be entered
 * in the right one to be refreshed or disabled with the rest.
 */
#include "editor/modulation/modulator_pages.h"

#include "core/base/exception.h"
#include "core/values/value_enum.h"
#include "core/values/value_scale.h"
#include "core/values/value_units.h"
#include "editor/modulation/follower_settings.h"
#include "editor/modulation/midi_reset_panel.h"
#include "editor/modulation/modulator_help.h"
#include "editor/modulation/sync_panel.h"
#include "editor/shapes/adsr_editor.h"
#include "editor/shapes/signal_generator_editor.h"
#include "gui/base/caption_button.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tab_set.h"
#include "gui/widgets/tracker.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/modulators/phase_sync_groups.h"

namespace Texts = ModulatorHelp;

namespace {

// Given before scaling: AddSectionGap puts it through ScaleY.
constexpr int SectionGap = 12;

/// What a control offers of a record. Mostly that is the record's own range.
struct ValueRange {
  // Held as double for any kind of parameter. MakeLinearValue converts the three to the number
  // type of the value it creates, so an integer parameter gets integer limits.
  double minimum, maximum, defaultValue;
  ZValueCurve curve;
};

ValueRange GetRange(const ZLFO& modulator, const ZParameterRecord& record) {
  if (&record == &modulator.Follower.RMSLength) return {0, 0.1, 0.01, record.curve};  // wider than hosts see it
  const bool isThreshold = &record == &modulator.Follower.Threshold;
  return {record.minimum, record.maximum, record.defaultValue, isThreshold ? ZValueCurve::Square : record.curve};
}

// Chooses the value class by the record's kind first and by its unit second, so an integer
// parameter is caught before the units are looked at. Units are compared by address too. One that
// has no class of its own here is handed to the plain double value at the end. The curve is left
// to MakeValue.
std::unique_ptr<ZValue> MakeLinearValue(const ZLFO& modulator, ZParameterRecord& record, const ValueRange& range) {
  const auto make = [&]<class Value>(std::type_identity<Value>, auto... unit) -> std::unique_ptr<ZValue> {
    using Number = decltype(Value::minimum);
    // The storage is asked for in the number type of the chosen class, taken from its minimum, so
    // the class and the storage behind it cannot disagree about the type.
    auto value = std::make_unique<Value>(GetEditedStorage<Number>(modulator.plugin, record), Number(range.minimum),
                                         Number(range.maximum), unit...);
    value->defaultValue = Number(range.defaultValue);
    if (!record.unit) value->format = record.displayFormat;
    return value;
  };
  if (record.kind == ZParameterKind::Integer) return make(std::type_identity<ZValueNumber<int>>());
  if (record.unit == &FrequencyUnit) return make(std::type_identity<ZValueFrequency>());
  if (record.unit == &TimeMSUnit) return make(std::type_identity<ZValueTimeMS>());
  if (record.unit == &VolumeUnit) return make(std::type_identity<ZValueVolume>());
  return make(std::type_identity<ZValueNumber<double>>(), record.unit);
}

// A curve that is not linear is put around the plain value, which then belongs to the ZValueScale.
// The follower's threshold, for instance, gets Square from GetRange and is wrapped whatever curve
// its record has.
std::unique_ptr<ZValue> MakeValue(const ZLFO& modulator, ZParameterRecord& record) {
  const ValueRange range = GetRange(modulator, record);
  std::unique_ptr<ZValue> value = MakeLinearValue(modulator, record, range);
  if (range.curve == ZValueCurve::Linear) return value;
  return std::make_unique<ZValueScale>(std::move(value), range.curve);
}

void AddSectionGap(ZControl& page) {
  page.AddLayout<ZLayoutOccupyBorder>(0, page.ScaleY(SectionGap), 0, 0);
}

// The gap is added first, so that it separates the section from what came before. The panel comes
// back empty, and the caller gives it a layout and controls. Caption and help are translated,
// while the name is passed on as it is.
ZControl& AddSection(ZControl& page, const char* name, const char* caption, const char* help) {
  AddSectionGap(page);
  auto& section = page.AddLayout<ZLayoutTop>().Add<ZPanel>(name);
  section.SetCaption(Translate(caption), ZCaptionType::Small);
  section.SetHelp(Translate(help));
  return section;
}

}  // namespace

// Builds every page at once, whichever mode is on, so a later change of mode only has to show
// another page. Connecting the events and the first Actualise come last, when all the controls and
// lists are there.
ZModulatorPages::ZModulatorPages(ZControl* parent, const ZString& name, ZLFO& modulator,
                                 ZPresetManagerBase& signalPresets, ZValueControlKind kind)
    : ZContainer(parent, name), modulator(modulator), kind(kind) {
  auto& column = AddLayout<ZLayoutVertical>();
  modeTabs = &column.Add<ZTabSet>("Mode", true);
  modeTabs->SetFont(ZStdFont::Bold);
  modeTabs->SetHelp(Translate(Texts::Mode));
  auto& pages = column.Add<ZPanel>("ModePanel").AddLayout<ZLayoutSwitch>();
  // The page's name also serves, translated, as the caption of its tab. The page is returned empty
  // for the builder that is called with it.
  const auto addPage = [&](const char* pageName, const char* help) -> ZControl& {
    auto& page = pages.Add<ZContainer>(pageName);
    page.SetHelp(Translate(help));
    modeTabs->AddTab(Translate(pageName), &page);
    return page;
  };
  // In the order of ZLFOMode.
  BuildNormalPage(addPage("Normal", Texts::NormalMode), signalPresets);
  BuildFollowerPage(addPage("Follower", Texts::FollowerMode));
  BuildEnvelopePage(addPage("Envelope", Texts::EnvelopeMode));
  BuildRandomPage(addPage("Random", Texts::RandomMode));
  BuildPitchPage(addPage("Pitch", Texts::PitchMode));
  // The tab set gets the address of Mode, so the position of a tab stands for a mode. A page
  // inserted out of order would make the tabs after it select the wrong modes.
  modeTabs->SetSelected(&modulator.Mode);
  modulator.plugin.ConnectEvents();
  // Named with its class because a virtual call in a constructor does not reach an override in a
  // derived class; this makes plain which version runs.
  ZModulatorPages::Actualise();
}

// Pages

void ZModulatorPages::BuildNormalPage(ZControl& page, ZPresetManagerBase& signalPresets) {
  auto& column = page.AddLayout<ZLayoutVertical>();
  auto& shape = column.Add<ZSignalGeneratorEditor>("SignalGenerator", modulator.Signal, &signalPresets, kind);
  shape.SetControlType(ZControlType::Panel);
  shape.SetCaption(Translate("Modulator shape"));
  shape.SetHelp(Translate(Texts::SignalGenerator));
  shape.AttachTo(modulator.signalEditor);

  auto& panel = column.Add<ZPanel>("Frequency");
  panel.SetCaption(Translate("Frequency"));
  panel.SetHelp(Translate(Texts::FrequencyPanel));
  // Three columns make two full rows: caption, frequency and high-speed box, then the caption of
  // the sync group and its selector, which spans two.
  auto& grid = panel.AddLayout<ZLayoutGrid>(3);
  ZControl& frequency = AddValue(panel, {"Frequency", "Frequency", modulator.Frequency, Texts::Frequency});
  frequency.MinClientSize.x = 250;
  auto& highSpeed = grid.Add<ZCheckBox>("High-speed", Translate("High-speed"), &modulator.HiSpeed);
  highSpeed.LayoutRatio.x = 0;
  highSpeed.SetHelp(Translate(Texts::HighSpeed));
  auto& group = panel.Add<ZSelector>("PhaseSyncGroup");
  // This item has index 0, so the index of each later item equals its group number, and a stored 0
  // means no group.
  group.AddItem(Translate("Disabled"));
  for (int number = 1; number <= ZPhaseSyncGroups::Count; number++) group.AddItem(ZString::FromInteger(number));
  group.SetValueReference(&modulator.PhaseSyncGroup);
  group.SetHelp(Translate(Texts::SyncGroup));
  AddLabeledControl(panel, Translate("Sync group"), group);
  grid.SetSpan(group, 2);
  // These make sense only while the modulator runs at its own speed; UpdateEnabledStates disables
  // them when host sync is on.
  freeRunningControls = {&frequency, &highSpeed, &group};

  auto& sync = column.Add<ZPanel>("Sync");
  BuildSynchronizationPanel(modulator, sync);
  sync.SetCaptionType(ZCaptionType::Small);
  // A change in this panel can switch host sync, on which the frequency controls above depend.
  // Without the handler they would keep their old state until something else called
  // UpdateEnabledStates.
  sync.OnNotify.AddHandler(this, [this](auto&) { UpdateEnabledStates(); });

  auto& reset = column.Add<ZMIDIResetProcessorEditor>(modulator, kind);
  for (ZControl* section : std::initializer_list<ZControl*>{&panel, &sync, &reset})
    section->LayoutRatio.y = 0;  // the shape gets the spare height
  // The frequency is not named here because AddValue has already put it on the list. Controls
  // created directly have to be added by hand.
  boundControls.insert(boundControls.end(), {&highSpeed, &group, &reset});
}

// The follower takes up new times by itself with its next block.
void ZModulatorPages::BuildFollowerPage(ZControl& page) {
  ZLFO::FollowerSettings& follower = modulator.Follower;
  auto& grid = AddGrid(page, 2);
  AddValues(page, {{"Attack", "Attack", follower.Attack, Texts::Attack},
                   {"Release", "Release", follower.Release, Texts::Release},
                   {"Hold", "Hold", follower.Hold, Texts::Hold},
                   {"RMSLength", "RMS length", follower.RMSLength, Texts::FollowerRMSLength},
                   {"LevelMin", "Level min", follower.LevelMin, Texts::LevelMin},
                   {"LevelMax", "Level max", follower.LevelMax, Texts::LevelMax}});
  auto& button = grid.Add<ZButton>("Advanced", Translate("Advanced detector settings"));
  // Two columns are the width of one value with its caption. With two values per row, the six
  // values above fill three rows, and the button shares the fourth with the LFO modulation; with
  // trackers it has a row to itself.
  grid.SetSpan(button, 2);
  button.SetHelp(
      Translate("<name>Advanced detector settings button</name> shows how the detector measures the level, the shapes "
                "of attack and release, and an equalizer for what it hears."));
  button.OnClicked.AddHandler(this, [this](auto&) { ShowAdvancedSettings(); });
  AddValue(page, {"LFOAmount", "LFO modulation", follower.LFOModulation, Texts::FollowerLFOModulation});
  CreateSideChainCheckBox(page);

  ZControl& advanced = AddSection(page, "Advanced", "Advanced", Texts::AdvancedPanel);
  AddModeSwitcher(advanced, follower.Mode, ZLFOFollowerMode::Logarithmic)
      .SetHelp(Translate(Texts::FollowerModeSwitcher));
  // The box and the threshold go into the layout that was last added to the panel, so another
  // layout added before this line would move them.
  ZLayout& rows = *advanced.Layouts.back();
  auto& maximize = rows.Add<ZCheckBox>("Maximize", Translate("Maximize"), &follower.Maximize);
  maximize.LayoutRatio.x = 0;
  maximize.SetHelp(Translate(Texts::Maximize));
  boundControls.push_back(&maximize);
  // Created directly as a tracker, whatever kind the page uses, and without a caption, since the
  // Maximize box goes with it. It still goes through MakeValue, which gives it the square curve.
  auto& threshold = rows.Add<ZTracker>("Threshold", MakeValue(modulator, follower.Threshold));
  threshold.SetHelp(Translate(Texts::Maximize));
  threshold.InParentHelp = false;  // the check box has told it
  boundControls.push_back(&threshold);

  AddProjection(page, follower, Texts::FollowerProjectPanel, Texts::FollowerInterval);

  ZControl& bandPass = AddSection(page, "BandPass", "Bandpass", Texts::BandpassPanel);
  AddGrid(bandPass, 3);
  AddValues(bandPass, {{"Minimum", "Minimum", follower.BandPassMin, Texts::Minimum},
                       {"Maximum", "Maximum", follower.BandPassMax, Texts::Maximum},
                       {"Q", "Q", follower.BandPassQ, Texts::Q}});
}

// The switcher at the top chooses what starts the envelope. The two thresholds and the RMS length
// matter only when that is audio, so they are kept in audioTriggerControls, and the switcher's
// handler updates them at once.
void ZModulatorPages::BuildEnvelopePage(ZControl& page) {
  ZLFO::EnvelopeSettings& envelope = modulator.Envelope;
  AddModeSwitcher(page, envelope.Trigger, ZLFOEnvelopeMode::Audio).OnNotify.AddHandler(this, [this](auto&) {
    UpdateEnabledStates();
  });
  if (kind != ZValueControlKind::Tracker) AddGrid(page, 2);
  audioTriggerControls = {
      &AddValue(page, {"Threshold On", "Threshold On", envelope.ThresholdOn, Texts::ThresholdOn}),
      &AddValue(page, {"Threshold Off", "Threshold Off", envelope.ThresholdOff, Texts::ThresholdOff}),
      &AddValue(page, {"RMSLength", "RMS length", envelope.RMSLength, Texts::EnvelopeRMSLength})};
  AddValue(page, {"LFOAmount", "LFO modulation", envelope.LFOModulation, Texts::EnvelopeLFOModulation});
  CreateSideChainCheckBox(page);
  AddProjection(page, envelope, Texts::EnvelopeProjectPanel, Texts::EnvelopeInterval);

  AddSectionGap(page);
  auto& shape = page.Add<ZADSREditor>("Envelope.ADSR", modulator.MIDIEnvelope, kind);
  shape.SetControlType(ZControlType::Panel);
  shape.SetCaption(Translate("Shape"), ZCaptionType::Small);
  shape.AttachTo(modulator.envelopeEditor);
  page.SetClientControl(&shape);
}

// One value per row means two columns for either kind of control, so this page looks the same in
// its arrangement with trackers and without.
void ZModulatorPages::BuildRandomPage(ZControl& page) {
  ZLFO::RandomSettings& random = modulator.Random;
  AddGrid(page, 1);
  AddValues(page, {{"Speed", "Speed", random.Speed, Texts::RandomSpeed},
                   {"Smoothness", "Smoothness", random.Smoothness, Texts::Smoothness},
                   {"LFOAmount", "LFO modulation", random.LFOModulation, Texts::RandomLFOModulation}});
  AddProjection(page, random, Texts::RandomProjectPanel, Texts::EnvelopeInterval);
}

void ZModulatorPages::BuildPitchPage(ZControl& page) {
  ZLFO::PitchSettings& pitch = modulator.Pitch;
  AddGrid(page, 2);
  AddValues(page, {{"MinFrequency", "Min frequency", pitch.MinFrequency, Texts::PitchMinFrequency},
                   {"MaxFrequency", "Max frequency", pitch.MaxFrequency, Texts::PitchMaxFrequency},
                   {"LFOAmount", "LFO modulation", pitch.LFOModulation, Texts::PitchLFOModulation}});
  CreateSideChainCheckBox(page);

  ZControl& detector = AddSection(page, "Detector", "Detector", Texts::DetectorPanel);
  AddGrid(detector, 2);
  // The captions repeat those at the top of the page, but the names differ by "Rec", which keeps
  // the two pairs of controls apart.
  AddValues(detector, {{"MinFrequencyRec", "Min frequency", pitch.MinRecognized, Texts::RecognizableMinFrequency},
                       {"MaxFrequencyRec", "Max frequency", pitch.MaxRecognized, Texts::RecognizableMaxFrequency},
                       {"Stabilization", "Stabilization", pitch.Stabilization, Texts::Stabilization},
                       {"Speed", "Speed", pitch.Speed, Texts::PitchSpeed},
                       {"Accuracy", "Accuracy", pitch.Accuracy, Texts::Accuracy},
                       {"Threshold", "Threshold", pitch.Threshold, Texts::PitchThreshold}});

  ZControl& shift = AddSection(page, "Shift", "Shift", Texts::ShiftPanel);
  AddGrid(shift, 3);
  AddValues(shift, {{"Octaves", "Octaves", pitch.ShiftOctaves, Texts::Octaves},
                    {"Semitones", "Semitones", pitch.ShiftSemitones, Texts::Semitones},
                    {"Cents", "Cents", pitch.ShiftCents, Texts::Cents}});

  ZControl& autoTune = AddSection(page, "Auto-tune", "Auto-tune", Texts::AutoTunePanel);
  // The switch may be added before the values it governs: UpdateEnabledStates acts on the children
  // the panel has when it runs, and it first runs after all pages are built.
  AddSectionSwitch(autoTune, pitch.AutoTuneEnable, Texts::AutoTuneEnable);
  AddGrid(autoTune, 2);
  AddValues(autoTune, {{"Speed", "Speed", pitch.AutoTuneSpeed, Texts::AutoTuneSpeed},
                       {"Depth", "Depth", pitch.AutoTuneDepth, Texts::AutoTuneDepth}});
}

// Building blocks

ZLayoutGrid& ZModulatorPages::AddGrid(ZControl& parent, int valuesPerRow) const {
  // A value takes two columns, one for its caption and one for its control, so three values per
  // row need six. Trackers get a row each, whatever number the caller asks for.
  return parent.AddLayout<ZLayoutGrid>(kind == ZValueControlKind::Tracker ? 2 : 2 * valuesPerRow);
}

// The usual way to put a parameter on a page. Besides creating the control it enters it in
// boundControls, so that Actualise redraws it; callers must not add it again.
ZControl& ZModulatorPages::AddValue(ZControl& parent, const ValueRow& row) {
  ZControl& control =
      *CreateValueControl(parent, kind, Translate(row.caption), row.name, MakeValue(modulator, row.record));
  control.SetHelp(Translate(row.help));
  boundControls.push_back(&control);
  return control;
}

void ZModulatorPages::AddValues(ZControl& parent, std::initializer_list<ValueRow> rows) {
  for (const ValueRow& row : rows) AddValue(parent, row);
}

// Binds the switcher to the mode by address. The initial mode becomes only the default of the
// value, so building the page leaves the current mode as it is. The switcher is returned so that
// callers can attach help or a handler.
template <class Enum>
ZControl& ZModulatorPages::AddModeSwitcher(ZControl& parent, ZRelaxed<Enum>& mode, Enum initial) {
  auto value = std::make_unique<ZValueEnum<Enum>>(&mode);
  value->defaultValue = static_cast<int>(initial);
  auto& switcher = parent.Add<ZSwitcher>("Mode", std::move(value));
  AddLabeledControl(parent, Translate("Mode"), switcher);
  boundControls.push_back(&switcher);
  return switcher;
}

// Puts an on/off button in the caption of a section and remembers the panel together with the
// address of its flag. The flag must therefore live as long as these pages, which is why callers
// pass members of the modulator.
void ZModulatorPages::AddSectionSwitch(ZControl& section, ZRelaxed<bool>& flag, const char* help) {
  auto& button = section.AddCaptionButton("enabled", ZStdIcon::Enable, true, &flag);
  button.Help = Translate(help);
  button.OnClick.AddHandler(this, [this](auto&) { UpdateEnabledStates(); });
  switchedPanels.push_back({&section, &flag});
}

// A template because follower, envelope and random settings are separate types. Each must have
// Project, Phase and IntervalSize. The two help texts vary with the page, while those of the
// switch and the phase are shared.
template <class Settings>
void ZModulatorPages::AddProjection(ZControl& page, Settings& settings, const char* help, const char* intervalHelp) {
  ZControl& section = AddSection(page, "Project", "Project onto the LFO shape", help);
  AddSectionSwitch(section, settings.Project, Texts::ProjectionEnable);
  AddGrid(section, 2);
  AddValues(section, {{"Phase", "Phase", settings.Phase, Texts::Phase},
                      {"Interval", "Interval", settings.IntervalSize, intervalHelp}});
}

// With fewer than two input buses there is no side-chain to listen to, and the page goes without
// the box. Where it exists, the boxes of the three pages edit one and the same setting.
void ZModulatorPages::CreateSideChainCheckBox(ZControl& page) {
  if (modulator.plugin.GetInputBuses() < 2) return;
  auto& box = page.AddLayout<ZLayoutTop>().Add<ZCheckBox>("SideChain", Translate("Use side-chain"),
                                                          GetEditedStorage<int>(modulator.plugin, modulator.SideChain));
  box.SetHelp(Translate(Texts::SideChain));
  boundControls.push_back(&box);
}

// Events

void ZModulatorPages::ShowAdvancedSettings() {
  // The reset cannot be left to the assignment below, because that would construct the new window
  // first and destroy the old one afterwards, so both would exist for a moment.
  advancedSettings.reset();  // its equalizer has one view at a time
  advancedSettings = std::make_unique<ZDynamicsProcessorAdvancedSettings>(this, modulator, kind);
  advancedSettings->TopLevel.ShowModeless(this);
}

// Derives each enabled state afresh from the modulator's settings and keeps nothing of its own, so
// it can be called at any time and any number of times. The sync panel, the trigger switcher and
// the section switches call it after a user's change, and Actualise calls it for changes from
// elsewhere.
void ZModulatorPages::UpdateEnabledStates() {
  SetControlsEnabled(freeRunningControls, !modulator.HostSync.enabled);
  SetControlsEnabled(audioTriggerControls, modulator.Envelope.Trigger == ZLFOEnvelopeMode::Audio);
  for (const auto& [panel, flag] : switchedPanels) panel->SetChildrenEnabled(*flag);
}

// Brings the pages up to date after the modulator has changed. Redrawing and enabling happen on
// each call, while the tabs and the layout are touched only if the mode is another one.
void ZModulatorPages::Actualise() {
  InvalidateControls(boundControls);
  UpdateEnabledStates();
  // The exchange stores the current mode and returns the one shown before, so this line both
  // compares and remembers. With Follower shown and Follower still selected it returns; after a
  // switch to Pitch it goes on, and the next call returns here again.
  if (std::exchange(shownMode, modeTabs->GetSelected()) == modeTabs->GetSelected()) return;
  modeTabs->Actualise();
  UpdateLayout();
}
