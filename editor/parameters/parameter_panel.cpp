/*
 * Shows the parameters of one effect as controls and carries values both ways.
 * CreateParameterControls clears the old controls, lets the builder fill the panel and then
 * attaches it to the effect. A user's edit goes through OnEdited to the effect and back to the
 * controls; a change by the effect only sets a flag, which ServeEffectChanges handles later on.
 * The advanced window is a second panel of this class whose `mainPanel` is the first: it has
 * controls of its own, but only the main panel is attached to the effect.
 */
#include "editor/parameters/parameter_panel.h"

#include "core/base/exception.h"
#include "editor/parameters/parameter_panel_builder.h"
#include "gui/base/caption_button.h"
#include "gui/base/gui_thread.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/scroller.h"
#include "plugin/effect/effect.h"

ZPluginParameters::ZPluginParameters(ZControl* parent, const ZString& name, bool bordered, bool withScroller)
    : ZPanel(parent, name, bordered) {
  switchLayout = &AddLayout<ZLayoutSwitch>();
  if (withScroller) {
    // A window of its own opens as large as its contents.
    scroller = parent ? &switchLayout->Add<ZScroller>("container")
                      : &switchLayout->Add<ZFittingScroller>("container", ZFittingScroller::FrameCaptionAndButton);
    scroller->UseParentHelp = true;
  }
  // Made even beside a scroller, because UsesScroller decides between the two anew for each
  // effect.
  fillContainer = &switchLayout->Add<ZContainer>("fillcontainer");
}

ZPluginParameters::~ZPluginParameters() {
  const ZSuspendLayout suspended(*this);
  Clear();
}

bool ZPluginParameters::UsesScroller() const {
  return scroller && !(host && host->GetPlugin().GetInformation().panel.fill);
}

ZControl& ZPluginParameters::GetTarget() const {
  return UsesScroller() ? scroller->Container : *fillContainer;
}

void ZPluginParameters::CreateParameterControls(ZAudioEffectPluginHost* next, ZEditorMode mode) {
  // The same host again changes nothing, even with another mode. To rebuild its controls, pass
  // null first.
  if (next == host) return;
  // Asked before Clear, which deletes the control that may have the focus.
  const bool hadFocus = HasFocus();
  {
    const ZSuspendLayout suspended(*this);
    Clear();
    host = next;
    if (host) ZParameterPanelBuilder(*this, mode).BuildParameterEditor();
    if (host && mainPanel == this) {
      // One flag per entry, so the builder must have run. The flags must also exist before the
      // listener is attached, since from then on the effect may set them.
      changed = std::vector<std::atomic<bool>>(entries.size());
      listenerLink = host->listener.Attach(*this);
      viewLink = host->GetPlugin().parametersView.Attach(*this);
      tick.EveryTick([this] { ServeEffectChanges(); });
      host->Call(ZEffectOpcode::CreateEditor, reinterpret_cast<uintptr_t>(&area));
    }
    switchLayout->ShowOnly(UsesScroller() ? static_cast<ZControl*>(scroller) : fillContainer, false);
  }
  if (!TopLevel.IsPrepared()) return;  // the first display sizes everything
  ApplyDefaultSizes();
  if (UsesScroller())
    scroller->Actualise();
  else
    fillContainer->ComputeMinimalSize();
  UpdateLayout();
  if (hadFocus) GetTarget().PassFocus();
}

void ZPluginParameters::CreateAdvancedWindow(ZEditorMode mode) {
  advancedWindow = std::make_unique<ZPluginParameters>(nullptr, host->GetName() + "Advanced", true, true);
  // Set before the controls are made, so that this panel skips the attaching and does not open the
  // effect's editor a second time.
  advancedWindow->mainPanel = this;
  advancedWindow->SetControlType(ZControlType::Window);
  advancedWindow->SaveSubControlState = false;  // the values belong to the effect, not to the window's state file
  advancedWindow->TopLevel.InitializeWindow(this, Translate("Advanced settings"));
  advancedWindow->CreateParameterControls(host, mode);
}

// Stops the tick and detaches from the effect first, so that no change is served while the entries
// go. Returns whether there were controls to delete; false without a host.
bool ZPluginParameters::Clear() {
  tick.Stop();
  listenerLink.Detach();
  viewLink.Detach();
  OnPluginParameterChange.CancelQueued();  // they name controls
  advancedWindow.reset();
  entries.clear();
  if (!host) return false;
  if (mainPanel == this) host->Call(ZEffectOpcode::CloseEditor, reinterpret_cast<uintptr_t>(&area));
  // Must come before `host` is reset: without a host, UsesScroller would choose the scroller even
  // for an effect that filled the other container.
  ZControl& target = GetTarget();
  const bool hadControls = !target.Children.empty();
  target.DeleteChildren();
  // The controls edit through these fields, so the fields go only after them.
  fields.clear();
  host = nullptr;
  area = {};
  return hadControls;
}

// From the controls to the effect.

void ZPluginParameters::OnEdited(int index, ZControl& source) {
  ZPlugin& effect = host->GetPlugin();
  // The edit of a text record is not bound to a field, so its text is handed over here, before the
  // effect is told of the change.
  if (effect.GetParameters()[index].kind == ZParameterKind::Text)
    effect.SetParameterText(index, static_cast<ZEdit&>(source).GetText());
  host->Call(ZEffectOpcode::ParameterChanged, static_cast<uint64_t>(index));
  // Goes through the main panel because only that one knows both windows. An edit in the advanced
  // window thus also refreshes the main one, and listeners need only the main panel's event.
  mainPanel->UpdateParameterControl(index);
  mainPanel->OnPluginParameterChange.Post(GlobalEventProcessor, {{nullptr, this}, &source, index});
}

// From the effect to the controls.

void ZPluginParameters::UpdateParameterControl(int index) {
  // Also covers a panel without an effect, whose entries are empty.
  if (index < 0 || index >= std::ssize(entries)) return;
  UpdateControl(index);
  if (advancedWindow) advancedWindow->UpdateControl(index);
}

void ZPluginParameters::UpdateControl(int index) {
  ZControl* const control = entries[index].control;
  if (!control) return;
  ZPlugin& effect = host->GetPlugin();
  const ZParameterRecord& record = effect.GetParameters()[index];
  if (record.kind == ZParameterKind::Text) {
    static_cast<ZEdit*>(control)->SetText(effect.GetParameterText(index));
  } else if (record.groupSwitch) {
    // Such a record stands for a whole group, whose contents are usable only while it is on.
    control->SetChildrenEnabled(record.IsOn());
  }
  control->Actualise();
}

void ZPluginParameters::UpdateAllControls() {
  if (!host) return;
  if (UsesScroller()) scroller->Actualise();
  const std::span<const ZParameterRecord> records = host->GetPlugin().GetParameters();
  for (int i = 0; i < std::ssize(entries); i++) {
    const auto& [control, button] = entries[i];
    if (!control) continue;
    const bool enabled = records[i].appearance.enabled;
    if (!button)
      control->SetEnabled(enabled);
    else if (std::exchange(button->Enabled, enabled) != enabled)
      control->UpdateLayout();
    UpdateControl(i);
  }
  if (advancedWindow) advancedWindow->UpdateAllControls();
}

// An index outside the entries marks everything: with 8 entries, both -1 and 8 set `allChanged`.
void ZPluginParameters::OnEffectParameterChanged(int record) {
  (record >= 0 && record < std::ssize(changed) ? changed[record] : allChanged) = true;
  RequestServing();
}

void ZPluginParameters::OnEffectParametersRead() {
  allChanged = true;
  RequestServing();
}

// Changes on other threads wait for the tick. Those of a drag in the effect's own controls reach the host one by one.
void ZPluginParameters::RequestServing() {
  if (IsGuiThread()) GlobalEventProcessor.Post(*this, [this] { ServeEffectChanges(); });
}

void ZPluginParameters::ServeEffectChanges() {
  // Each flag is cleared before its work is done, so a change that arrives meanwhile sets it again
  // and is not lost. A full update leaves the single flags alone: their records still reach
  // OnParameterChanged below, which a full update by itself does not call.
  if (allChanged.exchange(false)) UpdateAllControls();
  for (int i = 0; i < std::ssize(entries); i++) {
    if (!changed[i].exchange(false)) continue;
    UpdateParameterControl(i);
    OnParameterChanged(i);
  }
}
