/*
 * Builds the frame of a plug-in editor from the caption down to the two bottom strips, and carries
 * news both ways between the adapter and the controls. CreateEditor attaches to the adapter first
 * and then creates the controls from top to bottom. What the adapter reports arrives in the
 * private overrides at the end, which fire it on as events for rows and windows to subscribe to.
 * Edits travel the other way: the matching parameter adapter is looked up, the value is normalised
 * by its record, and the result goes to the host.
 */
#include "editor/modulation/adapter_editor.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/modulation/active_presets_view.h"
#include "editor/modulation/midi_settings.h"
#include "editor/modulation/modulator_row.h"
#include "editor/modulation/multiparameter_row.h"
#include "editor/modulation/output_gain.h"
#include "editor/modulation/target_windows.h"
#include "editor/modulation/unsaved_changes.h"
#include "editor/parameters/parameter_panel.h"
#include "editor/presets/preset_buttons.h"
#include "gui/base/caption_button.h"
#include "gui/base/loop_stack.h"
#include "gui/base/setting_watch.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/message_box.h"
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
  // The value comes in the record's own units, so the record converts it before the host gets it.
  // A record without a parameter adapter is unknown to the host and is passed over.
  void OnParameterEdited(int index, double value) override {
    if (ParameterMainBase* const parameter = FindAdapter(index))
      parameter->SendAutomationValue(0, parameter->GetRecord().ToNormalized(value));
  }
  std::optional<double> FindUnmodulatedValue(int index) const override {
    const ParameterMainBase* const parameter = FindAdapter(index);
    return parameter ? parameter->FindUnmodulatedRecordValue() : std::nullopt;
  }
  // Unlike OnParameterEdited, no value is handed in here. The current one is read back from the
  // adapter under the parameter's first identifier, in the form the host uses.
  void OnParameterChanged(int index) override {
    const ParameterMainBase* const parameter = FindAdapter(index);
    if (!parameter) return;
    const int identifier = parameter->firstIdentifier;
    adapter.SendAutomationIfChanged(identifier, adapter.GetParameterForHost(identifier));
  }

  // `index` is a position in the effect's own parameter list, not a host identifier, and must lie
  // within that list. The answer is null for a record that has no parameter adapter, so each
  // caller tests it.
  ParameterMainBase* FindAdapter(int index) const {
    return FindParameterAdapter(adapter, adapter.GetEffect()->GetParameters()[index]);
  }

  ZAudioEffectPluginToAudioPluginAdapter& adapter;
};

/// The caption buttons "Bypass" and "Panic".
class ZBypassAndPanic : public ZEventTarget {
 public:
  explicit ZBypassAndPanic(ZAdapterEditor& editor) : adapter(editor.Adapter), watch(editor) {
    ZCaptionButton& bypass = editor.AddCaptionButton("Bypass", Translate("Bypass"), true, &switchState);
    bypass.Help = Translate(
        "<name>Bypass button</name> switches the whole plugin off, so that you hear the unprocessed input. Click it "
        "again to return to your settings.");
    // The caption button works on switchState itself, so the handler takes the new state from
    // there. Storing it in `bypassed` as well keeps the watch below from taking the user's click
    // for a change by the host.
    bypass.OnClick.AddHandler(this, [this](auto&) { adapter.SwitchBypass(bypassed = switchState); });
    // Hosts switch it without telling the editor. Comparing with the last known state spares a click that is still
    // queued.
    watch.Add([this, &bypass] {
      if (adapter.IsBypassed() == bypassed) return;
      // There are only two states, so once the adapter's differs from the known one, flipping
      // gives the adapter's. With `bypassed` false and the adapter bypassed, both flags become
      // true.
      switchState = bypassed = !bypassed;
      // The caption entry may have no button control at the moment. The flags are up to date all
      // the same, so there is just nothing to repaint.
      if (bypass.Button) bypass.Button->Invalidate();
    });

    ZCaptionButton& panic = editor.AddCaptionButton("Panic", "!");
    panic.Help = Translate(
        "<name>! button</name> resets the plugin state. You can use it to make the plugin report its latency again to "
        "the host and to avoid any audio problems.<p><example>For example, some settings add a look-ahead latency. If "
        "your host has not noticed the change, the track plays out of time with the others. Click this button to "
        "re-align it.</example><p><example>Or a malfunctioning plugin before this one may feed it with extremely high "
        "values, so that the playback stops. Click this button to reset the plugin, and the playback can start "
        "again.</example>");
    panic.OnClick.AddHandler(this, [this](auto&) { adapter.Panic(); });
  }

 private:
  ZAudioEffectPluginToAudioPluginAdapter& adapter;
  // Members are initialised in the order of declaration: `bypassed` reads the adapter, and
  // switchState then copies `bypassed`. Moving either line up would make it read a member that has
  // no value yet.
  bool bypassed = adapter.IsBypassed();
  bool switchState = bypassed;
  ZSettingWatch watch;
};

}  // namespace

ZAdapterEditor::ZAdapterEditor(ZAudioEffectPluginToAudioPluginAdapter& adapter, ZPoint minimalClientSize,
                               ZEditorMode defaultMode)
    : ZPluginEditor(adapter, minimalClientSize, defaultMode), Adapter(adapter) {}

void ZAdapterEditor::CreateEditor() {
  // The link is held for as long as the editor exists and is given up in OnEditorDestroyed. From
  // here on notifications can arrive, which is why SettingsLoaded tests `parameters` before using
  // it.
  link = Adapter.view.Attach(*this);
  AddPart<ZUnsavedChanges>(*this);
  // With active presets this is the container of the normal view, otherwise the editor itself.
  // Everything below must be added to `frame`, or it would stay visible when the simple view is
  // shown.
  ZControl& frame = CreatePresetsBar();
  frame.AddLayout<ZLayoutTop>().Add<ZContainer>("UserControls");
  auto& container = frame.Add<ZContainer>("PluginParametersContainer");
  frame.SetClientControl(&container);

  parameters = &container.Add<PluginParametersExt>("MainPluginParameters", Adapter);
  container.SetClientControl(parameters);
  parameters->CreateParameterControls(&Adapter.GetEffectHost(), GetEditorMode());

  auto& windows = AddPart<ZTargetWindows>(*this);
  // Indices count from 0 and names from 1, so index 0 asks for the controller of "Multiparameter
  // 1".
  windows.AttachController = [this](int index) {
    GetControllerEditor().AssignController(Format("Multiparameter {0}", index + 1));
  };
  // Without an output gain there is nothing to adjust, and the callback stays empty.
  if (Adapter.FindOutputGain())
    windows.AutoGainBanks = [this](ZControl& owner, int index) { AutoGainBanks(*this, owner, index); };
  // Made from top to bottom, as Tab goes through them. Of two strips at the bottom, the first layout gets the lower.
  container.AddLayout<ZLayoutBottom>().Add<ZModulatorRow>("LFOs", *this, windows);
  container.AddLayout<ZLayoutBottom>().Add<ZMultiParameterRow>("MultiParameters", *this, windows);
  // With just these two layouts the new place is 2 - 2 = 0: the strip of multiparameters goes
  // ahead of the LFOs and so ends up below them, though it was made after them.
  container.MoveLastLayoutTo(static_cast<int>(container.Layouts.size()) - 2);
}

ZControl& ZAdapterEditor::CreatePresetsBar() {
  SetCaption(Adapter.name, ZCaptionType::Normal);
  ZCaptionButton& presets = CreatePresetsButton(Adapter.Presets, *this);
  if (const ZString help = GetModule().LoadDocumentation("FPresets"); !help.IsEmpty()) presets.Help = help;
  // Null means that the product has no active presets and nothing was built, and the editor itself
  // then takes the rest of the frame.
  ZControl* const normalView = ZActivePresetsView::CreateSidePanels(*this);
  AddPart<ZBypassAndPanic>(*this);
  return normalView ? *normalView : *this;
}

ControllerEditor& ZAdapterEditor::GetControllerEditor() {
  if (!controllerEditor) controllerEditor = &AddPart<ControllerEditor>(*this);
  return *controllerEditor;
}

// Both handlers hold their own copy of `update`, so the caller may pass a temporary. Whatever the
// function refers to must live as long as `target`, under which the handlers are registered.
void ZAdapterEditor::FollowMultiParameter(int index, ZEventTarget& target, const std::function<void()>& update) {
  update();
  OnSettingsLoaded.AddHandler(&target, [update](auto&) { update(); });
  OnMultiParameterChanged.AddHandler(&target, [index, update](ZOnItemParams<int>& changed) {
    if (changed.item == index) update();
  });
}

void ZAdapterEditor::ReportEdit(const ZParameterRecord& record, double edited) {
  if (ParameterMainBase* const parameter = FindParameterAdapter(Adapter, record))
    parameter->SendAutomationValue(0, record.ToNormalized(edited));
}

// The loads are counted before the question, as the host can load a project while the message box
// is open. If the count goes from 4 to 5 meanwhile, even a "yes" gives false, because the settings
// the user agreed to lose are no longer the ones in place.
bool ZAdapterEditor::ConfirmLoss(const char* question) {
  const int loads = Adapter.CountLoads();
  return !GetConfiguration().GetConfirmationEnabled() ||
         (ZMessageDialogWindow::ShowQuestion(Translate(question), this) && loads == Adapter.CountLoads());
}

// Detaching comes first, so that the adapter no longer reports to an editor whose parameter
// controls are being cleared.
void ZAdapterEditor::OnEditorDestroyed() {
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
  // A drag that was begun with other settings must not go on in these, here or in a window of the editor's.
  if (IsAbove(WindowSystem().GetMouseCapture(), *this)) WindowSystem().BreakMouseCapture();
  if (parameters) parameters->UpdateAllControls();
  // Subscribers are told after the parameter controls have been refreshed and before the layout,
  // so that one layout pass covers whatever they change in size.
  OnSettingsLoaded.Fire(this);
  UpdateLayout();
}

void ZAdapterEditor::ProcessingInitialized(double rate, int channels) {
  OnProcessingInitialized.Fire({{nullptr, this}, rate, channels});
}
