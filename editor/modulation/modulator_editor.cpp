/*
 * Builds the window of one modulator, with its pages beside the panel of its targets and the
 * general commands in the caption bar. Controls are bound to the modulator itself, and changes
 * from elsewhere arrive as events that lead to Actualise or OnSettingsReplaced. SaveTo and
 * LoadFrom carry the modulator's state as XML through the adapter, and the undo of Random uses the
 * same pair.
 */
#include "editor/modulation/modulator_editor.h"

#include "core/base/exception.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/modulator_help.h"
#include "editor/modulation/modulator_pages.h"
#include "editor/modulation/target_panel.h"
#include "editor/presets/preset_buttons.h"
#include "gui/base/caption_button.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/fitting_scroller.h"
#include "plugin/adapter/effect_adapter.h"

namespace {

// The button keeps the address of the flag, so the flag has to outlive the control. Name is an
// identifier and stays as it is, while the text and the help are translated.
void AddSwitch(ZControl& control, const char* name, const char* text, ZRelaxed<bool>& flag, const char* help) {
  control.AddCaptionButton(name, Translate(text), true, &flag).Help = Translate(help);
}

}  // namespace

LFOEditor::LFOEditor(ZAdapterEditor& editor, ZLFO& modulator)
    : ZTargetEditor(editor, modulator,
                    {"ModulatorEditor", "Modulator ", "FModulator", "TarnwellModulator", "Modulator"}),
      modulator(modulator) {
  MinClientSize.x = 300;
  AddCaptionButtons();
  auto& body = Add<ZFittingScroller>("body", ZFittingScroller::FrameAndCaption);
  SetClientControl(&body);
  auto& columns = body.Container.AddLayout<ZLayoutHorizontal>();
  pages = &columns.Add<ZModulatorPages>("CRight", modulator, editor.Adapter.SignalPresets[modulator.index], kind);
  targets = &AddParametersPanel(columns);
  targets->UpdateControls();
  // The handlers are added once pages and targets are set, because Actualise uses both without a
  // check.
  editor.OnModulatorsChanged.AddHandler(this, [this](auto&) { Actualise(); });
  modulator.Presets.OnChange.AddHandler(this, [this](auto&) { OnSettingsReplaced(); });
}

void LFOEditor::AddCaptionButtons() {
  auto& random = AddCaptionButton("random", Translate("Random"));
  random.Help = Translate(ModulatorHelp::RandomButton);
  // A plain click randomises and a click with Shift takes it back. The keys are read from the
  // button at the time of the click.
  random.OnClick.AddHandler(this, [this, &random](auto&) { OnRandom(random.ClickKeys & ZKeys::Shift); });
  AddClipboardButtons("ModulatorCopy", "ModulatorPaste");
  CreatePresetsButton(modulator.Presets, *this);
  AddSwitch(*this, "AutomationR", " R ", modulator.AutomationR, ModulatorHelp::RButton);
  AddSwitch(*this, "AutomationW", " W ", modulator.AutomationW, ModulatorHelp::WButton);
}

ZTargetPanel& LFOEditor::AddParametersPanel(ZLayout& layout) {
  auto& panel = layout.Add<ZTargetPanel>("LFOParameters", modulator);
  panel.SetHelp(Translate(ModulatorHelp::ParametersPanel));
  AddSwitch(panel, "RestoreWhenDisabled", "Restore when disabled", modulator.RestoreWhenDisabled,
            ModulatorHelp::RestoreWhenDisabled);
  auto& column = panel.AddLayout<ZLayoutVertical>();
  // The list and the settings below take no share of spare height, which leaves it to the shape at
  // the bottom.
  panel.AddList(column, ModulatorHelp::AddButton).LayoutRatio.y = 0;
  auto& settings = column.Add<ZContainer>("ParameterSettings");
  settings.LayoutRatio.y = 0;
  panel.AddParameterButton(settings, ModulatorHelp::Parameter);
  panel.AddRangeControls(settings, kind);
  // The shape is created with the panel as its parent, so the column has to be told of it
  // separately.
  column.PrepareControl(panel.AddShape(panel));
  return panel;
}

// There is one level of undo. After two random mixes, Shift brings back the result of the first,
// because the second replaced the backup. Another click with Shift then does nothing, as the
// backup is gone.
void LFOEditor::OnRandom(bool undo) {
  if (!undo) {
    // Has to come before the mix is applied, or the backup would hold the random settings.
    SaveTo(randomBackup.emplace());
    // Remembers how many loads there have been. If the count was 3 here and a load has made it 4,
    // the undo is refused, since the backup belongs to settings that the load replaced.
    loadsBeforeRandom = editor.Adapter.CountLoads();
    modulator.Presets.ApplyRandomPresetMix();
  } else if (randomBackup && loadsBeforeRandom == editor.Adapter.CountLoads()) {  // it never undoes a load
    LoadFrom(*randomBackup);
    randomBackup.reset();
    // LoadFrom goes to the adapter and not through the presets, whose OnChange handler makes this
    // call in the other cases.
    OnSettingsReplaced();
  }
}

void LFOEditor::SaveTo(ZXMLItem& item) {
  editor.Adapter.SaveModulator(modulator, item);
}

void LFOEditor::LoadFrom(ZXMLItem& item) {
  editor.Adapter.LoadModulator(modulator, item);
}

void LFOEditor::NotifyEditor() {
  editor.OnModulatorsChanged.Fire(this);
}

// The pages and the target panel refresh their own contents, but the caption switches need a
// repaint of their own. Their flags live in the modulator, so there is nothing to copy. Caption
// entries without a switch or without a button are passed over.
void LFOEditor::Actualise() {
  pages->Actualise();
  targets->UpdateControls();
  // A load may also have changed the switches in the caption bars.
  for (const ZControl* bar : std::initializer_list<ZControl*>{this, targets})
    for (const auto& description : bar->CaptionButtons)
      if (description->Switch && description->Button) description->Button->Invalidate();
}
