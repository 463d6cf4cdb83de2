/*
 * Puts the three MIDI panels into one window and passes them the messages that the plug-in
 * receives. A timer takes the latest controller and note from the model and offers them to the
 * panels, and each panel decides whether it is learning. Loading a preset and assigning a
 * parameter both go through ChangeControllers, so that the host hears of the result.
 */
#include "editor/modulation/midi_settings.h"

#include "core/base/exception.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/controller_panels.h"
#include "editor/presets/preset_buttons.h"
#include "gui/base/windows.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/fitting_scroller.h"
#include "plugin/adapter/effect_adapter.h"

ControllerEditor::ControllerEditor(ZAdapterEditor& editor) : ZWindow("MIDISettings"), editor(editor) {
  TopLevel.InitializeWindow(&editor, Translate("MIDI settings"));
  MinClientSize.x = 600;
  SaveSubControlState = false;
  TopLevel.CloseOnDeactivate = false;
  InputWhenInactive = true;
  SetHelp(Translate(
      "<name>MIDI settings</name> window lets you configure, how the plugin reacts to various MIDI messages. You can "
      "use MIDI controllers, MIDI notes and you can also configure a controller to switch between presets, which is "
      "especially useful for realtime performances."));

  // StoreControllers gets a runner and not a plain call, so the step that changes the controllers
  // runs inside ChangeControllers.
  presets.Setup(editor.GetModule().GetMakerDataPath(), editor.Adapter.Presets.TypeName + "Controllers",
                [this](const ZStoreRecord& record) {
                  // The constructor's parameter has the same name and is not captured, hence the
                  // explicit member.
                  this->editor.Adapter.MIDIControllers.StoreControllers(
                      record, false, [this](const auto& step) { ChangeControllers(step); });
                });
  CreatePresetsButton(presets, *this);

  CreateOkCancelButtons(*this, false);
  auto& body = Add<ZFittingScroller>("Body", ZFittingScroller::FrameCaptionAndButton);
  SetClientControl(&body);
  auto& column = body.Container.AddLayout<ZLayoutVertical>();
  controllers = &column.Add<ZControllersPanel>(editor);
  notes = &column.Add<ZNoteControllersPanel>(editor);
  presetSwitch = &column.Add<ZPresetSwitchPanel>(editor);
  controllers->RatioFromMinimalSize = notes->RatioFromMinimalSize = true;
  // Leaves the spare height to the two lists above.
  presetSwitch->LayoutRatio.y = 0;

  // A hidden window can ignore these events, because Open brings each panel up to date.
  for (auto* event : {&presets.OnChange, &editor.OnControllersChanged, &editor.OnSettingsLoaded})
    event->AddHandler(this, [this](auto&) {
      if (TopLevel.IsShown()) Actualise();
    });
  // While the window is closed, messages stay in the model until Open drops them. While the host
  // hides it, they are still taken, but no panel is learning by then.
  tick.EveryTick([this] {
    if (!TopLevel.IsShown()) return;
    if (!TopLevel.IsWindowVisible()) StopLearning();  // a host may only hide the editor
    DeliverReceivedMessages();
  });
}

// The order matters. Learning stops first, so the old messages reach panels that ignore them; only
// then may Select turn learning on. Otherwise a knob moved long before would be learnt at once.
void ControllerEditor::Open(int controller, bool learn) {
  StopLearning();
  DeliverReceivedMessages();  // drops what came while the window was closed
  controllers->Select(controller, learn);
  notes->Select(0, false);
  presetSwitch->Actualise();
  if (!TopLevel.IsShown()) TopLevel.ShowWindow();
  TopLevel.ActivateWindow();
}

// The index leaves through a captured variable because ChangeControllers takes a function without
// a result. When no controller is free, the exception leaves before Open, and the window stays as
// it was.
void ControllerEditor::AssignController(const ZString& parameterName) {
  int index = 0;
  ChangeControllers([&] { index = editor.Adapter.MIDIControllers.AssignController(parameterName); });
  Open(index, true);
}

void ControllerEditor::Actualise() {
  InvalidateControls(std::array<ZControl*, 3>{controllers, notes, presetSwitch});
}

void ControllerEditor::StopLearning() {
  for (ZMIDIPanel* panel : std::array<ZMIDIPanel*, 3>{controllers, notes, presetSwitch}) panel->StopLearning();
  Invalidate();
}

// Both messages are taken whether or not a panel learns, so none can wait and be learnt later. A
// controller goes to two panels, since the list and the preset switch can be learning at the same
// time.
void ControllerEditor::DeliverReceivedMessages() {
  ZMIDIControllers& model = editor.Adapter.MIDIControllers;
  const auto controller = model.TakeReceivedController();
  const auto note = model.TakeReceivedNote();
  if (controller || note) ZWindows::Get()->NoteUserInput(*this);  // a panel that learns takes its settings from it
  if (controller) {
    controllers->Learn(*controller);
    presetSwitch->Learn(*controller);
  }
  if (note) notes->Learn(*note);
}

// The host is told after the change has run, and only of parameters in the two controller groups;
// others that differ are left out. The filter relies on an automation adapter existing for each
// identifier it is given.
void ControllerEditor::ChangeControllers(const std::function<void()>& change) {
  auto& adapter = editor.Adapter;
  adapter.RunUnmodulated(change);
  adapter.SendChangedParametersToHost([&](int identifier) {
    const ZString& group = adapter.FindAutomationAdapter(identifier)->groupText;
    return group == ZMIDIControllers::ControllerGroup || group == ZMIDIControllers::NoteControllerGroup;
  });
}
