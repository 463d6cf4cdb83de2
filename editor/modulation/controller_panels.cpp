/*
 * Builds the panels in which MIDI controllers, note controllers and the preset switch are set up.
 * The first two share a base that shows a list and one set of controls: each control is stored
 * with a function that makes its value for a given controller index, and BindSelected runs these
 * functions whenever another row is chosen. A derived constructor therefore adds all its fields
 * first and calls BindSelected last. In learn mode a received MIDI message is written to each
 * controller whose learn flag is set, whether it is the selected one or not. The preset switch has
 * just one trigger, so its controls are bound once and for good.
 */
#include "editor/modulation/controller_panels.h"

#include "core/base/exception.h"
#include "core/values/value_enum.h"
#include "core/values/value_units.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/midi_values.h"
#include "editor/modulation/range_mode_help.h"
#include "editor/modulation/target_value.h"
#include "editor/parameters/parameter_selector.h"
#include "gui/base/caption_button.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tracker.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/parameter_adapters.h"

namespace {

constexpr char ChannelHelp[] = "<name>Channel</name> defines controller MIDI channel.";
constexpr char SourceHelp[] = "<name>Controller</name> defines source controller.";
constexpr char NoteModeHelp[] =
    "<name>Mode</name> controls how the controller works. <p><value>Linear</value> and <value>Logarithmic</value> "
    "modes convert the frequency of each note, 20Hz to 20kHz, to the interval from minimum to maximum value. Use the "
    "logarithmic mode to make a frequency parameter follow the keys. <p><value>On/off</value> mode sets the maximum "
    "value while the selected note is held and the minimum value when it is released. <p><value>Switch</value> mode "
    "changes between the two values each time the note is pressed. <p><value>All octaves</value> modes react to the "
    "selected note in any octave.";

/// A row of a controller list. Its check box is the controller's switch.
class ZControllerListBoxItem final : public ZListItem {
 public:
  // The row keeps references to the model and the controller, so both must outlive the list.
  // Reading the check goes straight to the controller, while a change goes through the edited
  // storage that is obtained here from the plug-in.
  ZControllerListBoxItem(const ZMIDIControllers& model, const ZAudioPlugin& plugin, ZControllerBase& controller)
      : model(model), controller(controller), enabled(GetEditedStorage<bool>(plugin, controller.Enabled)) {}

  ZString GetText() const override { return model.GetTargetName(controller); }
  ZCheckBoxState GetCheck() const override {
    return controller.Enabled.IsOn() ? ZCheckBoxState::On : ZCheckBoxState::Off;
  }
  void SetCheck(ZCheckBoxState state) override { enabled.Set(state != ZCheckBoxState::Off); }

 private:
  const ZMIDIControllers& model;
  const ZControllerBase& controller;
  ZValueStorage<bool> enabled;
};

// The button works directly on the flag behind `learning`, so that flag must live as long as the
// button. The controller lists point the button at another flag with each selection.
ZCaptionButton& AddLearnButton(ZControl& panel, bool* learning) {
  ZCaptionButton& button = panel.AddCaptionButton("Learn", Translate("Learn"), true, learning);
  button.Help = Translate("<name>Learn</name> enables or disables MIDI learn.");
  return button;
}

// The label is placed next to the control in the control's parent, so the control must have been
// added to its panel before.
void Label(ZControl& control, const char* label, const char* help) {
  AddLabeledControl(*control.Parent, Translate(label), control);
  control.SetHelp(Translate(help));
}

/// Channels and sources share a row, and the names of sources need most of it.
void MakeNarrow(ZControl& channelSwitcher) {
  channelSwitcher.LayoutRatio.x = 0;
  channelSwitcher.MinClientSize.x = 70;
}

}  // namespace

ZMIDIPanel::ZMIDIPanel(ZControl* parent, const ZString& name, ZAdapterEditor& editor, ZRelaxed<bool>& enabled)
    : ZPanel(parent, name), editor(editor), model(editor.Adapter.MIDIControllers) {
  AddCaptionButton("Enable", Translate("Enable"), true, &enabled).Help =
      Translate("<name>Enable button</name> decides whether the plugin reacts to what is set up in this panel.");
}

// This constructor leaves the controls without values, as the derived class has yet to add its own
// fields. `controllerAt` has to be set in the initialiser list, because CreateList already calls
// it for every row.
ZControllerPanelBase::ZControllerPanelBase(ZControl* parent, const ZString& name, ZAdapterEditor& editor,
                                           ZRelaxed<bool>& enabled, const ZString& listName,
                                           FindController controllerAt)
    : ZMIDIPanel(parent, name, editor, enabled), controllerAt(std::move(controllerAt)) {
  SetCaption(Translate(name));
  CreateList(listName);

  parameterButton = &AddLayout<ZLayoutTop>().Add<ZButton>("Parameter");
  parameterButton->SetHelp(
      Translate("<name>Parameter button</name> lets you choose the parameter being controlled. The set contains all "
                "automatable parameters."));
  parameterButton->OnClicked.AddHandler(this, [this](auto&) { ChooseParameter(); });

  midiPanel = &AddLayout<ZLayoutTop>().Add<ZPanel>("MIDI");
  midiPanel->SetCaption(Translate("MIDI"), ZCaptionType::Small);
  midiPanel->AddLayout<ZLayoutGrid>(4);
  // The first controller's flag is only a start. BindSelected assigns the one that belongs to the
  // selected row.
  learnButton = &AddLearnButton(*midiPanel, &learning[0]);
  // The lambda says `this->controllerAt` to reach the member. The plain name would mean the
  // constructor's parameter, which has been moved from and is gone by the time a row is selected.
  MakeNarrow(AddSwitcher(*midiPanel, "Channel", "Channel", ChannelHelp,
                         [this](int index) { return MakeMIDIChannelValue(&this->controllerAt(index).Channel); }));

  valuesPanel = &Add<ZPanel>("Values");
  valuesPanel->SetCaption(Translate("Values"), ZCaptionType::Small);
  SetClientControl(valuesPanel);
}

void ZControllerPanelBase::CreateList(const ZString& name) {
  auto& rows = AddLayout<ZLayoutLeft>().Add<ZListBoxT<ZControllerListBoxItem>>(name);
  list = &rows;
  rows.MinClientSize.x = 220;
  rows.ItemChecks = true;
  rows.SavesItemState = false;
  // One row is made for each controller, in order, so a row's index is also the controller's
  // index. Select, BindSelected and the learn flags all depend on this.
  for (int index = 0; index < ZMIDIControllers::Count; index++)
    rows.Emplace(model, editor.Adapter, controllerAt(index));
  rows.OnSelect.AddHandler(this, [this](auto&) {
    // Selecting the row that is already bound does nothing, which spares making every value anew.
    if (list->GetCurrentIndex() != selected) BindSelected();
  });
}

// The function is kept for the life of the panel and called again with each selection, so it must
// not refer to locals of the constructor that adds the field.
void ZControllerPanelBase::AddField(ZControlValue& control, const char* label, const char* help, MakeValue makeValue) {
  Label(control, label, help);
  fields.push_back({&control, std::move(makeValue)});
}

ZControl& ZControllerPanelBase::AddSwitcher(ZControl& panel, const char* name, const char* label, const char* help,
                                            MakeValue makeValue) {
  auto& switcher = panel.Add<ZSwitcher>(name);
  AddField(switcher, label, help, std::move(makeValue));
  return switcher;
}

void ZControllerPanelBase::AddTracker(const char* name, const char* label, const char* help, MakeValue makeValue) {
  AddField(valuesPanel->Add<ZTracker>(name), label, help, std::move(makeValue));
}

void ZControllerPanelBase::AddTargetTracker(const char* name, const char* label, const char* help,
                                            FindRecord recordAt) {
  // The value gets the address of ParameterID, not its present number. ChooseParameter counts on
  // that: after a new target is set it only refreshes the controls and does not bind them again.
  AddTracker(name, label, help, [this, recordAt = std::move(recordAt)](int index) {
    ZParameterRecord& record = recordAt(index);
    return std::make_unique<ZTargetValue<double>>(editor.Adapter, &controllerAt(index).ParameterID,
                                                  GetEditedStorage<double>(editor.Adapter, record),
                                                  record.defaultValue);
  });
}

// Binds directly and does not wait for the list's handler, which would skip a row that is already
// current. `learn` sets the flag of this controller either way, on or off, and leaves those of the
// others alone.
void ZControllerPanelBase::Select(int index, bool learn) {
  list->SetSelected(index, false);
  // Unlike the plain brackets used elsewhere, `at` throws for an index beyond the controllers.
  learning.at(index) = learn;
  BindSelected();
}

// `selected` is set first, since everything after it, including the override in ZControllersPanel,
// reads it. It goes straight into `learning` and the value functions, so it must be the index of a
// row.
void ZControllerPanelBase::BindSelected() {
  selected = list->GetCurrentIndex();
  // Each controller has its own flag, and only the button moves. If controller 2 is learning and
  // the user selects controller 5, the button shows the flag of 5 while 2 goes on learning.
  learnButton->SwitchState.Assign(&learning[selected]);
  for (const Field& field : fields) field.control->SetValue(field.makeValue(selected));
  Actualise();
}

// Refreshes what the existing values show without making new ones, which is enough as long as the
// selection stays the same. The layout follows because the button's text, the name of the target,
// can change in length.
void ZControllerPanelBase::Actualise() {
  parameterButton->SetContent(model.GetTargetName(controllerAt(selected)));
  for (const Field& field : fields) field.control->Actualise();
  UpdateLayout();
}

void ZControllerPanelBase::StopLearning() {
  learning.fill(false);
}

// With the flags of controllers 0 and 3 set, `assign` is called for 0 and then for 3. The flags
// stay set, so the next message overwrites this one until learning is switched off.
void ZControllerPanelBase::AssignLearners(const std::function<void(int)>& assign) {
  for (int index = 0; index < std::ssize(learning); index++)
    if (learning[index]) assign(index);
  // Only the selected controller is on show, so changes to the others need no refresh. They appear
  // when their row is selected and bound.
  if (learning[selected]) Actualise();
}

void ZControllerPanelBase::ChooseParameter() {
  // The handler keeps the controller itself and not the index, so the choice goes to the
  // controller it was opened for even if another row has been selected by then.
  ZControllerBase& controller = controllerAt(selected);
  SelectParameter(editor.Adapter, *this, controller.ParameterID, [this, &controller](int parameter) {
    model.SetTarget(controller, parameter);
    Actualise();
  });
}

// The function given to the base answers a reference into the adapter's table. The list rows and
// the target chooser hold on to that reference, so a copy would not do.
ZControllersPanel::ZControllersPanel(ZControl* parent, ZAdapterEditor& editor)
    : ZControllerPanelBase(
          parent, "Controllers", editor, editor.Adapter.MIDIControllers.ControllersEnabled,
          "Controllers", [&editor](int i) -> auto& { return editor.Adapter.MIDIControllers.Controllers[i]; }) {
  SetHelp(Translate("<name>Controllers panel</name> contains settings of MIDI controllers."));
  // `table` has to remain a reference. The functions below are called long after this constructor
  // has returned, and a local copy would no longer exist then.
  auto& table = model.Controllers;
  AddSwitcher(*midiPanel, "Controller", "Controller", SourceHelp, [&](int i) {
    return MakeMIDISourceValue(&table[i].Controller);
  }).MinClientSize.x = 190;  // for the longest name
  AddTargetTracker(
      "Value", "Value",
      "<name>Value</name> defines center value (or minimum in case <reference>interval mode</reference> is used).",
      [&](int i) -> auto& { return table[i].Value; });
  AddTargetTracker(
      "MaxValue", "Max value",
      "<name>Max value</name> defines maximum value in case <reference>interval mode</reference> is used.",
      [&](int i) -> auto& { return table[i].MaxValue; });
  AddTracker("Depth", "Depth",
             "<name>Depth</name> defines the value range, size of the interval from which the values are used.",
             [&](int i) {
               auto depth = std::make_unique<ZValuePercents>(GetEditedStorage<double>(editor.Adapter, table[i].Range));
               // The default is taken over from the record, as the storage from which the value is
               // made does not include the record's other details here.
               depth->defaultValue = table[i].Range.defaultValue;
               return depth;
             });
  AddSwitcher(*valuesPanel, "RangeMode", "Range mode", RangeModeHelp,
              [&](int i) { return std::make_unique<ZValueEnum<ZRangeMode>>(&table[i].RangeMode); });

  // The check box takes a state and not a value, so it cannot be one of the base's fields.
  // BindSelected handles it separately.
  invert = &valuesPanel->AddLayout<ZLayoutTop>().Add<ZCheckBox>("Invert", Translate("Invert"));
  invert->SetHelp(
      Translate("<name>Invert</name> checkbox inverts the controller shape, so minimum becomes maximum etc."));
  // Comes last, as it gives every field added above its first value and also uses `invert`, which
  // must exist by now.
  BindSelected();
}

// The base goes first, because it sets `selected`, from which the controller for the check box is
// taken.
void ZControllersPanel::BindSelected() {
  ZControllerPanelBase::BindSelected();
  invert->SetState(GetEditedStorage<int>(editor.Adapter, model.Controllers[selected].Invert));
}

// The channel and number are stored for every learning controller, so a single message can set up
// several at once. The target parameter and the values stay as they were.
void ZControllersPanel::Learn(ZMIDIControllers::Received message) {
  AssignLearners([&](int index) {
    model.Controllers[index].Channel = message.channel;
    model.Controllers[index].Controller = message.number;
  });
}

// Uses the base's binding unchanged, as all of its controls are ordinary fields.
ZNoteControllersPanel::ZNoteControllersPanel(ZControl* parent, ZAdapterEditor& editor)
    : ZControllerPanelBase(
          parent, "Notes", editor, editor.Adapter.MIDIControllers.NoteControllersEnabled,
          "NoteControllers", [&editor](int i) -> auto& { return editor.Adapter.MIDIControllers.NoteControllers[i]; }) {
  SetHelp(
      Translate("<name>Notes panel</name> contains settings of MIDI note controllers, thus if you want to control "
                "parameters using MIDI keys."));
  auto& table = model.NoteControllers;
  AddSwitcher(*midiPanel, "Note", "Note",
              "<name>Note</name> defines controller's target MIDI note. Linear and logarithmic modes ignore it.",
              [&](int i) { return std::make_unique<ZValueMIDINote>(&table[i].Note); });
  AddSwitcher(*valuesPanel, "Mode", "Mode", NoteModeHelp,
              [&](int i) { return std::make_unique<ZValueEnum<ZNoteControllerMode>>(&table[i].Mode); });
  AddTargetTracker(
      "MinValue", "Min value",
      "<name>Min value</name> defines minimum value for the target parameter.", [&](int i) -> auto& {
        // The record `Value` serves as the minimum here, so both panels can use the same pair of
        // records, `Value` and `MaxValue`.
        return table[i].Value;
      });
  AddTargetTracker(
      "MaxValue", "Max value",
      "<name>Max value</name> defines maximum value for the target parameter.", [&](int i) -> auto& {
        return table[i].MaxValue;
      });
  BindSelected();
}

// The number is stored as a note here, but as a controller source in the other two panels. The
// caller therefore has to pass note messages to this panel and controller messages to those.
void ZNoteControllersPanel::Learn(ZMIDIControllers::Received message) {
  AssignLearners([&](int index) {
    model.NoteControllers[index].Channel = message.channel;
    model.NoteControllers[index].Note = message.number;
  });
}

// Both switchers are bound straight to the adapter's fields for the preset switch. With no
// selection that could change, nothing ever has to be bound again.
ZPresetSwitchPanel::ZPresetSwitchPanel(ZControl* parent, ZAdapterEditor& editor)
    : ZMIDIPanel(parent, "PresetSwitchTrigger", editor, editor.Adapter.MIDIControllers.PresetSwitchEnabled) {
  SetCaption(Translate("Preset switch trigger"));
  SetHelp(Translate(
      "<name>Preset switch trigger panel</name> lets you select a MIDI controller, which will switch presets. It "
      "provides the same action as clicking the arrows next to the main preset button. When the controller value gets "
      "below 33%, previous preset is loaded. When the controller value gets above 66%, next preset is loaded."));
  AddLearnButton(*this, &learning);
  AddLayout<ZLayoutGrid>(4);
  auto& channel = Add<ZSwitcher>("Channel", MakeMIDIChannelValue(&model.PresetSwitchChannel));
  Label(channel, "Channel", ChannelHelp);
  MakeNarrow(channel);
  auto& source = Add<ZSwitcher>("Controller", MakeMIDISourceValue(&model.PresetSwitchController));
  Label(source, "Controller", SourceHelp);
  // Kept so that Actualise can repaint both after a message has been learned.
  switchers = {&channel, &source};
}

// Messages are ignored until the Learn button has set `learning`. The flag is not cleared here, so
// each further message replaces the one before. Writing to the model is enough to change what the
// switchers stand for, and Actualise then makes it visible.
void ZPresetSwitchPanel::Learn(ZMIDIControllers::Received message) {
  if (!learning) return;
  model.PresetSwitchChannel = message.channel;
  model.PresetSwitchController = message.number;
  Actualise();
}

void ZPresetSwitchPanel::Actualise() {
  InvalidateControls(switchers);
  UpdateLayout();
}
