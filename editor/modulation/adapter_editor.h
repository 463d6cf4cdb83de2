// The editor of an effect that the adapter has made a plug-in: the frame that all such products share.
//
//     caption
//     "ActivePresets"               only with active presets; all below then lies in "ActivePresetsEditor"
//     "UserControls"
//     "PluginParametersContainer"
//         "MainPluginParameters"    the controls of the effect's records, then the effect's own (ZEffectEditor)
//         "LFOs"                    the row of modulators
//         "MultiParameters"         the row of multiparameters
#pragma once

#include "core/threads/view_slot.h"
#include "editor/host/plugin_editor.h"
#include "plugin/adapter/adapter_view.h"

class ControllerEditor;
class ZAudioEffectPluginToAudioPluginAdapter;
struct ZParameterRecord;
class ZPluginParameters;

/// The plug-in's one ZAdapterView. It passes what it hears on as events, so that each row and window of the editor
/// subscribes to what it shows.
class ZAdapterEditor : public ZPluginEditor, private ZAdapterView {
 public:
  struct ProcessingParams : ZEventParams {
    double rate = 0;  // Hz, with up-sampling
    int channels = 0;
  };

  ZAdapterEditor(ZAudioEffectPluginToAudioPluginAdapter& adapter, ZPoint minimalClientSize,
                 ZEditorMode defaultMode = ZEditorMode::Sliders);

  ZAudioEffectPluginToAudioPluginAdapter& Adapter;
  /// Shown beside the active presets. A product that has one sets it before the contents are built, and keeps it alive.
  const ZBitmap* SidePanelPicture = nullptr;

  ZCallback<ZOnNotifyParams> OnModulatorsChanged;
  ZCallback<ZOnItemParams<int>> OnMultiParameterChanged;
  ZCallback<ZOnNotifyParams> OnControllersChanged;
  /// A state or a preset was loaded, so everything may have changed. The editor is laid out and painted afterwards.
  ZCallback<ZOnNotifyParams> OnSettingsLoaded;
  ZCallback<ProcessingParams> OnProcessingInitialized;

  /// The "MIDI settings" window, which is built on first use.
  ControllerEditor& GetControllerEditor();

  /// Calls `update` now, and after each change of the multiparameter and each load for as long as `target` lives.
  void FollowMultiParameter(int index, ZEventTarget& target, const std::function<void()>& update);
  /// Tells the host that the user has given a record this value, which a modulator may have moved on since. Nothing for
  /// a record that hosts do not see.
  void ReportEdit(const ZParameterRecord& record, double edited);
  /// Asks before settings are lost that nothing brings back; `question` is given untranslated. False, too, when others
  /// have come meanwhile, such as a project of the host's. True at once when the user has switched these questions off.
  bool ConfirmLoss(const char* question);

 protected:
  void CreateEditor() override;
  void OnEditorDestroyed() override;

 private:
  /// Fills the caption. Answers the control that receives the rest of the frame.
  ZControl& CreatePresetsBar();

  void ModulatorsChanged() override;
  void MultiParameterChanged(int index) override;
  void ControllersChanged() override;
  void SettingsLoaded() override;
  void ProcessingInitialized(double rate, int channels) override;

  ZControlRef<ZPluginParameters> parameters;
  ZControlRef<ControllerEditor> controllerEditor;  // a part
  ZViewLink link;
};
