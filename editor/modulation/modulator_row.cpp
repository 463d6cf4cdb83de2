/*
 * Builds one button with an enable box for each modulator, and at the end of the row a menu that
 * acts on all of them. A click on a box is passed to the host and the modulator, and the editor's
 * change event then refreshes the titles and boxes. The cells, indexed by modulator, keep the
 * state last seen, so a refresh touches a box only when the modulator itself has changed. Menu
 * commands that replace settings report all modulators to the host afterwards.
 */
#include "editor/modulation/modulator_row.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/target_button.h"
#include "editor/modulation/target_windows.h"
#include "editor/presets/preset_buttons.h"
#include "gui/dialogs/menu.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/check_box.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/adapter/target_model.h"

namespace {

constexpr char ButtonHelp[] =
    "<name>Modulator button</name> displays settings of the modulator. It also contains checkbox which you can use to "
    "enable or disable the modulator. Click on it using your right mouse button or use the <reference><img "
    "icon=pencil> button</reference> to display additional menu with learning capabilities - "
    "<reference>Learn</reference> activates the learning mode, <reference>Clear & learn</reference> also deletes all "
    "associated parameters and then activates the learning mode. After that every parameter you touch will be "
    "associated to the modulator including the range you moved. Learning mode is then stopped by clicking the "
    "modulator button.";
constexpr char EnableHelp[] =
    "<name>Check box</name> switches the modulator on or off. When you switch it off, the parameters that it controls "
    "return to their original values.";
constexpr char PencilHelp[] =
    "<name><img icon=Pencil> button</name> shows <reference>smart learn</reference> menu. You can also use right mouse "
    "button. In smart learn mode the modulator does not work and rather records your actions. You can use every "
    "automatable parameter and use it normally. When you change a parameter, the plugin associates it with the "
    "modulator and also records the interval of values you set.<p><example>For example, to record a frequency slider "
    "and make a modulator control it from 1Hz to 10Hz, just enable the smart learn mode, click the slider, then move "
    "it from 1Hz to 10Hz. Then disable the learning mode by clicking on the button.</example>";

}  // namespace

// Needs at least one modulator, because the last one is built apart from the loop with the index
// size - 1. The cells get their final size here, and each is filled when its button is created.
ZModulatorRow::ZModulatorRow(ZControl* parent, const ZString& name, ZAdapterEditor& editor, ZTargetWindows& windows)
    : ZContainer(parent, name), editor(editor), cells(editor.Adapter.Modulators.size()) {
  SaveSubControlState = false;
  auto& row = AddLayout<ZLayoutTop>();
  // With four modulators, last is 3: the loop puts 0, 1 and 2 straight into the row, and 3 shares
  // the end container with the menu button.
  const int last = static_cast<int>(cells.size()) - 1;
  for (int index = 0; index < last; index++) CreateModulatorButton(row, index, windows);
  // The last one makes room for the menu, so that all stand above the multiparameters.
  auto& end = row.Add<ZContainer>("end").AddLayout<ZLayoutTop>();
  CreateModulatorButton(end, last, windows);

  auto& menuButton = end.Add<ZButton>("LFOMenu", ZStdIcon::Process);
  menuButton.LayoutRatio.x = 0;
  menuButton.SetHelp(
      Translate("<name><img icon=process> button</name> displays additional menu containing features for modulator "
                "presets and randomization."));
  menuButton.OnClicked.AddHandler(this, [this](auto&) { ShowModulatorsMenu(); });

  // Has to follow the creation of all buttons, since it uses the pointers in every cell. The cells
  // start as not enabled, so a modulator that is already on gets its box set here.
  UpdateModulatorButtons();
  for (auto* event : {&editor.OnModulatorsChanged, &editor.OnSettingsLoaded})
    event->AddHandler(this, [this](auto&) { UpdateModulatorButtons(); });
  // A preset is chosen in its own window, after the menu command has returned, so the report to
  // the host hangs on the preset manager's change event.
  editor.Adapter.ModulatorsPresets.OnChange.AddHandler(this, [this](auto&) { SendModulatorsToHost(); });
}

// Defined here, where ZMenu is a complete type: the header only declares it, and the unique_ptr
// must be able to delete it.
ZModulatorRow::~ZModulatorRow() = default;

// The handlers keep a copy of the index but only a reference to the windows object, which must
// therefore stay alive as long as the button can be clicked.
void ZModulatorRow::CreateModulatorButton(ZLayout& row, int index, ZTargetWindows& windows) {
  auto& button = row.Add<ZTargetButton>(
      Format("lfo{0}", index),
      [&windows, index](ZControl& owner) { windows.ShowModulatorSmartLearnMenu(index, owner); },
      Format("enable{0}", index));
  button.Describe(Translate(ButtonHelp), Translate(PencilHelp), index == 0);
  button.OnClicked.AddHandler(this, [&windows, index](auto&) { windows.ShowLFOEditor(index); });

  ZCheckBox& enable = *button.CheckBox;
  enable.LayoutRatio = {0, 100};
  enable.SetHelp(Translate(EnableHelp));
  enable.InParentHelp = index == 0;
  enable.OnNotify.AddHandler(this, [this, index](auto&) { OnEnableClicked(index); });
  cells[index] = {&button, &enable};
}

void ZModulatorRow::UpdateModulatorButtons() {
  for (const ZLFO& modulator : editor.Adapter.Modulators) {
    Cell& cell = cells[modulator.index];
    cell.button->ShowTitle(Format(Translate("Modulator {0}"), modulator.index + 1), modulator.IsLearning());
    const bool enabled = modulator.Enabled.IsOn();
    // The exchange stores the new state and yields the old one. If the user has just ticked the
    // box of a modulator that is off, both are false and the tick is left alone. Once the
    // modulator is on, true differs from false and the box is set.
    if (std::exchange(cell.enabled, enabled) != enabled) cell.enable->SetState(enabled);
  }
}

void ZModulatorRow::OnEnableClicked(int index) {
  ZLFO& modulator = editor.Adapter.Modulators[index];
  const bool enable = cells[index].enable->IsChecked();
  // The box holds the request and the modulator the present state. If the box went on and off
  // again before this ran, both are off and there is nothing to report.
  if (enable == modulator.Enabled.IsOn()) return;  // two quick clicks
  // First, since a modulator that moves its own switch gives that value back.
  editor.ReportEdit(modulator.Enabled, enable);
  if (enable)
    modulator.SwitchOn();
  else
    modulator.SwitchOff();
  // This row listens to the event too, so the cell takes over the new state through
  // UpdateModulatorButtons.
  editor.OnModulatorsChanged.Fire(this);
}

void ZModulatorRow::SendModulatorsToHost() {
  for (const ZLFO& modulator : editor.Adapter.Modulators) SendGroupToHost(modulator);
}

void ZModulatorRow::ShowModulatorsMenu() {
  auto& adapter = editor.Adapter;
  // A new menu is built each time, so its check icon shows the current state. The member keeps it
  // alive, because the menu is modeless and outlasts this call.
  menu = std::make_unique<ZMenu>();
  const auto add = [&](const char* text, const char* hint, ZStdIcon icon, std::function<void()> command) {
    menu->Emplace(Translate(text), Translate(hint), icon, 0)
        .OnChosen.AddHandler(this, [command = std::move(command)](auto&) { command(); });
  };
  add("Enable modulators", "Enables or disables the modulators.",
      adapter.ModulatorsEnabled ? ZStdIcon::CheckBoxOn : ZStdIcon::CheckBoxOff,
      [&adapter] { adapter.SwitchModulators(!adapter.ModulatorsEnabled); });
  // Commands take this by copy, since they run after the local variable is gone.
  const auto confirm = [this] {
    return editor.ConfirmLoss("Are you sure you want to replace the modulators' settings? This cannot be undone.");
  };
  add("Randomize", "Generates random settings for the modulators using full randomization.", ZStdIcon::Process,
      [this, &adapter, confirm] {
        if (!confirm()) return;
        adapter.RandomizeModulators();
        // Comes after the randomization, so that the host receives the new settings. A refusal
        // above leaves both the modulators and the host as they were.
        SendModulatorsToHost();
      });
  add("Randomize (only enabled)", "Generates random settings, but only for enabled modulators.", ZStdIcon::Process,
      [this, &adapter, confirm] {
        if (!confirm()) return;
        adapter.RandomizeEnabledModulators();
        SendModulatorsToHost();
      });
  add("Presets", "Shows modulator presets.", ZStdIcon::Directory,
      [this, &adapter] { ShowPresetWindow(adapter.ModulatorsPresets, editor); });
  menu->TopLevel.ShowModeless(&editor);
}
