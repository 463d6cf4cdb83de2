/*
 * Builds the editor window of an adapted effect and ties it to the adapter's view. CreateEditor
 * attaches the link, then nests the parameter panel in a container below the presets bar;
 * OnEditorDestroyed detaches it and clears the panel. In between, the notification methods turn
 * what they are told into events that carry this editor as the sender, and an edit in the panel
 * goes out as automation.
 */
#include "editor/adapter/adapter_editor.h"

#include "editor/adapter/parameter_panel.h"
#include "editor/presets/preset_buttons.h"
#include "gui/layouts/strip_layout.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"
#include "plugin/effect/parameter_adapters.h"

namespace {

/// The parameter panel of a plug-in: the host hears of every edit.
class PluginParametersExt final : public ZPluginParameters {
 public:
  PluginParametersExt(ZControl* parent, const ZString& name, ZAudioEffectPluginToAudioPluginAdapter& adapter)
      : ZPluginParameters(parent, name), adapter(adapter) {}

 private:
  void OnParameterChanged(int index) override {
    // The index counts the effect's own parameters; the adapter's counterpart is looked up from
    // there, and a parameter without one sends nothing.
    if (ParameterMainBase* const parameter = FindParameterAdapter(adapter, adapter.GetEffect()->GetParameters()[index]))
      parameter->SendAllAutomation();
  }

  ZAudioEffectPluginToAudioPluginAdapter& adapter;
};

}  // namespace

ZAdapterEditor::ZAdapterEditor(ZAudioEffectPluginToAudioPluginAdapter& adapter, ZPoint minimalClientSize,
                               ZEditorMode defaultMode)
    : ZPluginEditor(adapter, minimalClientSize, defaultMode), Adapter(adapter) {}

void ZAdapterEditor::CreateEditor() {
  link = Adapter.view.Attach(*this);
  ZControl& frame = CreatePresetsBar();
  frame.AddLayout<ZLayoutTop>().Add<ZContainer>("UserControls");
  auto& container = frame.Add<ZContainer>("PluginParametersContainer");
  frame.SetClientControl(&container);

  parameters = &container.Add<PluginParametersExt>("MainPluginParameters", Adapter);
  container.SetClientControl(parameters);
  parameters->CreateParameterControls(&Adapter.GetEffectHost(), GetEditorMode());
}

ZControl& ZAdapterEditor::CreatePresetsBar() {
  SetCaption(Adapter.name, ZCaptionType::Normal);
  CreatePresetsButton(Adapter.Presets, *this);
  return *this;
}

void ZAdapterEditor::OnEditorDestroyed() {
  // The reverse of the order in CreateEditor, which attaches first and creates the controls last.
  link.Detach();
  if (parameters) parameters->Clear();
}

void ZAdapterEditor::ModulatorsChanged() {
  OnModulatorsChanged.Fire(this);
}

void ZAdapterEditor::MultiParameterChanged(int index) {
  OnMultiParameterChanged.Fire({{nullptr, this}, index});
}

void ZAdapterEditor::ControllersChanged() {
  OnControllersChanged.Fire(this);
}

void ZAdapterEditor::SettingsLoaded() {
  // The controls are updated before the event fires, so its listeners find them refreshed; the
  // layout follows last and takes in what they changed.
  if (parameters) parameters->UpdateAllControls();
  OnSettingsLoaded.Fire(this);
  UpdateLayout();
}

void ZAdapterEditor::ProcessingInitialized(double rate, int channels) {
  OnProcessingInitialized.Fire({{nullptr, this}, rate, channels});
}

void ZAdapterEditor::CloseEditor(Editor kind, int index) {
  (kind == Editor::Modulator ? OnCloseModulatorEditor : OnCloseMultiParameterEditor).Fire({{nullptr, this}, index});
}
