/*
 * Builds a panel whose controls are bound to the addresses of the processor's fields, so that an
 * edit needs no separate step to reach it. The check boxes, values and channel switcher are also
 * collected in boundControls as they are made. Actualise repaints that list and enables or
 * disables the children by the processor's flag. It serves the enable button as well as callers
 * that have changed the processor elsewhere.
 */
#include "editor/modulation/midi_reset_panel.h"

#include "core/base/exception.h"
#include "core/values/value_units.h"
#include "editor/modulation/midi_values.h"
#include "gui/base/caption_button.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "plugin/midi/midi_processor.h"

namespace {

// Makes a value and sets its default in one expression, which lets the calls below pass it on as a
// temporary. The first argument is the default and the rest go to the constructor: (127,
// &processor.MaxNote, 0, 127) binds MaxNote with the limits 0 and 127 and the default 127.
template <class Value, class... Arguments>
std::unique_ptr<Value> WithDefault(int defaultValue, Arguments... arguments) {
  auto value = std::make_unique<Value>(arguments...);
  value->defaultValue = defaultValue;
  return value;
}

}  // namespace

ZMIDIResetProcessorEditor::ZMIDIResetProcessorEditor(ZControl* parent, ZMIDIResetProcessor& processor,
                                                     ZValueControlKind kind)
    : ZPanel(parent, "MIDIResetEditor"), processor(processor) {
  SaveSubControlState = false;
  SetChildrenEnabled(processor.Enabled);
  SetCaption(Translate("MIDI reset"), ZCaptionType::Small);
  SetHelp(
      Translate("<name>MIDI reset panel</name> configures MIDI reset feature, which will reset the oscillator when a "
                "MIDI note is received. This way you can make the oscillator \"in-sync\" with your playing. Note that "
                "once you enable it, the oscillator will not be in phase-sync with the host."));
  // The button is bound to the flag itself. The handler only reads the flag, through Actualise,
  // and so relies on the button having switched it by then.
  auto& enable = AddCaptionButton("enabled", ZStdIcon::Enable, true, &processor.Enabled);
  enable.Help = Translate("<name><img icon=enable> button</name> enables or disables the feature.");
  enable.OnClick.AddHandler(this, [this](auto&) { Actualise(); });

  // Every bound control has to pass through here. One that is left out would get no help, and
  // would go on showing its old value after Actualise.
  const auto keep = [this](ZControl& control, const char* help) {
    control.SetHelp(Translate(help));
    boundControls.push_back(&control);
  };
  auto& row = AddLayout<ZLayoutTop>();
  // The flag is taken by reference because the check box keeps its address; a copy would cut the
  // box off from the processor.
  const auto addFlag = [&](const char* name, const char* text, ZRelaxed<bool>& flag, const char* help) {
    auto& box = row.Add<ZCheckBox>(name, Translate(text), &flag);
    box.RatioFromMinimalSize = true;
    keep(box, help);
  };
  addFlag("NoteOn", "Note-on", processor.NoteOn,
          "<name>Note-on</name> controls if the MIDI reset should occur when a note is pressed.");
  addFlag("NoteOnOnlyFirst", "Note-on only first", processor.NoteOnOnlyFirst,
          "<name>Note-on only first</name> controls if the MIDI reset should occur when a note is pressed only if it "
          "is the first note (thus no other note is being held).");
  addFlag("NoteOff", "Note-off", processor.NoteOff,
          "<name>Note-off</name> controls if the MIDI reset should occur when a note is released.");
  addFlag("NoteOffOnlyLast", "Note-off only last", processor.NoteOffOnlyLast,
          "<name>Note-off only last</name> controls if the MIDI reset should occur when a note is released only if it "
          "is the last note (thus no other note is being held afterwards).");

  // Trackers are laid out in two columns, every other kind in four. The controls that follow have
  // the panel as their parent, not the row of check boxes.
  AddLayout<ZLayoutGrid>(kind == ZValueControlKind::Tracker ? 2 : 4);
  const auto addValue = [&](const char* name, const char* caption, ZValueHolder value, const char* help) {
    keep(*CreateValueControl(*this, kind, Translate(caption), name, std::move(value)), help);
  };
  // The default minimum is 0 and the default maximum 1, so a velocity range at its defaults is as
  // wide as it gets. The notes below follow the same pattern with 0 and 127.
  addValue("MinVelocity", "Min velocity", WithDefault<ZValuePercents>(0, &processor.MinVelocity),
           "<name>Min velocity</name> defines the minimum velocity to reset the oscillator.");
  addValue("MaxVelocity", "Max velocity", WithDefault<ZValuePercents>(1, &processor.MaxVelocity),
           "<name>Max velocity</name> defines the maximum velocity to reset the oscillator.");
  addValue("MinNote", "Min note", WithDefault<ZValueNumber<int>>(0, &processor.MinNote, 0, 127),
           "<name>Min note</name> defines the minimum note to reset the oscillator.");
  addValue("MaxNote", "Max note", WithDefault<ZValueNumber<int>>(127, &processor.MaxNote, 0, 127),
           "<name>Max note</name> defines the maximum note to reset the oscillator.");
  // The processor holds the phase as a fraction of a turn and the value shows it in degrees: 0.25
  // reads as 90.
  addValue("Phase", "Phase", WithDefault<ZValueDegreesFrom01>(0, &processor.Phase),
           "<name>Phase</name> defines initial oscillator phase after reset.");

  // The switcher is created directly, not by CreateValueControl, so its label is added by hand.
  // The default, "All", comes from MakeMIDIChannelValue, so WithDefault is not needed.
  auto& channel = Add<ZSwitcher>("Channel", MakeMIDIChannelValue(&processor.Channel));
  AddLabeledControl(*this, Translate("Channel"), channel);
  keep(channel, "<name>Channel</name> defines note MIDI channel to reset the oscillator.");
}

// Nothing is bound again here: the controls hold the addresses of the fields, so repainting is
// enough to show new values.
void ZMIDIResetProcessorEditor::Actualise() {
  InvalidateControls(boundControls);
  SetChildrenEnabled(processor.Enabled);
}
