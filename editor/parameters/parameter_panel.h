// The panel that makes controls from an effect's parameter records, and keeps both in step.
#pragma once

#include <atomic>
#include <deque>

#include "gui/base/gui_timer.h"
#include "gui/widgets/panel.h"
#include "plugin/base/configuration.h"
#include "plugin/effect/effect_host.h"
#include "plugin/effect/effect_views.h"
#include "plugin/parameters/edited_field.h"

class ZLayoutSwitch;
class ZScroller;

class ZPluginParameters : public ZPanel, private ZEffectHost, private ZParametersView {
 public:
  ZPluginParameters(ZControl* parent, const ZString& name, bool bordered = false, bool withScroller = false);
  ~ZPluginParameters() override;

  /// Posted after the user has changed a parameter, also in the advanced window. The control of a caption button is its
  /// group.
  ZEvent<ZOnPluginParameterChangeParams> OnPluginParameterChange;

  /// Builds the controls of an effect, which outlives them, and then has the effect add its own. Null clears the panel;
  /// the host that is shown already changes nothing.
  void CreateParameterControls(ZAudioEffectPluginHost* host, ZEditorMode mode);
  /// Tells the effect that its editor closes, then deletes the controls. False when there were none.
  bool Clear();

  // Both serve the advanced window too.

  /// Shows the value of a record anew.
  void UpdateParameterControl(int index) override;
  /// Shows the values and the enabled states of all records anew.
  void UpdateAllControls();

  /// Null unless a record names the advanced view.
  ZPluginParameters* GetAdvancedWindow() const { return advancedWindow.get(); }

 protected:
  /// The user has given a parameter this value. Called as it is written: a modulator may move the parameter on before
  /// the effect hears of the edit.
  virtual void OnParameterEdited(int index, double value) {}
  /// What the parameter returns to after a modulation; nothing while no modulator moves it.
  virtual std::optional<double> FindUnmodulatedValue(int index) const { return std::nullopt; }
  /// The effect itself, or a preset of a group, has changed a parameter. Not called for values from the host.
  virtual void OnParameterChanged(int index) {}

 private:
  friend class ZParameterPanelBuilder;
  /// What shows one record.
  struct Entry {
    ZControlRef<> control;             // the record's own, its group, or the group that carries `button`
    ZCaptionButton* button = nullptr;  // of a boolean that is shown in a caption
  };

  bool UsesScroller() const;
  ZControl& GetTarget() const;
  void CreateAdvancedWindow(ZEditorMode mode);
  void UpdateControl(int index);
  /// What the control of a record is bound to.
  template <class T>
  ZEditedField& AddField(int index, ZRelaxed<T>& value) {
    return fields.emplace_back(
        value, [this, index](double edited) { mainPanel->OnParameterEdited(index, edited); },
        [this, index] { return mainPanel->FindUnmodulatedValue(index); });
  }
  /// The record has the new value that the user gave it through `source`.
  void OnEdited(int index, ZControl& source);

  void OnEffectParameterChanged(int record) override;
  void OnEffectParametersRead() override;
  void RequestServing();
  void ServeEffectChanges();

  ZScroller* scroller = nullptr;
  ZContainer* fillContainer = nullptr;
  ZLayoutSwitch* switchLayout = nullptr;

  ZAudioEffectPluginHost* host = nullptr;
  ZEffectEditorArea area;
  std::vector<Entry> entries;       // by record
  std::deque<ZEditedField> fields;  // outlive the controls that are bound to them
  std::unique_ptr<ZPluginParameters> advancedWindow;
  ZPluginParameters* mainPanel = this;  // of the advanced window: the panel that owns it

  // What the effect has changed, possibly on the audio thread.
  std::vector<std::atomic<bool>> changed;  // by record
  std::atomic<bool> allChanged{false};
  ZGuiTimer tick;
  ZViewLink listenerLink, viewLink;
};
