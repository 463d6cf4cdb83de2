// The window of a multiparameter: its names and modes, its targets, and their ranges or banks. Every edit takes effect
// at once.
#pragma once

#include "editor/modulation/target_editor.h"
#include "gui/base/setting_watch.h"
#include "plugin/adapter/multiparameter.h"

class ZBankPanel;
class ZEdit;
class ZLayoutSwitch;
class ZTargetPanel;

class MultiParameterEditor final : public ZTargetEditor {
 public:
  /// `autoGain` is what the button "Auto-gain" does, with this window and the multiparameter's index; without it there
  /// is no such button.
  MultiParameterEditor(ZAdapterEditor& editor, ZMultiParameter& multiParameter,
                       const std::function<void(ZControl&, int)>& autoGain);

  void Actualise() override;

 private:
  void AddGlobalPanel(ZControl& body);
  void AddParametersPanel(ZControl& body, std::function<void()> autoGain);
  ZEdit& AddTextField(ZControl& panel, const char* name, ZString ZMultiParameter::*field, const char* help);
  void AddValue(ZControl& panel, ZControl& control, const char* label, const char* help);
  void OnModeChosen();
  void UpdateTexts();
  void UpdateModeControls();
  void EditInformation();
  void SaveTo(ZXMLItem& item) override;
  void LoadFrom(ZXMLItem& item) override;
  void NotifyEditor() override;

  ZMultiParameter& multiParameter;
  ZMultiParameter::Texts lastTexts;
  ZMultiParameterMode lastMode = ZMultiParameterMode::Normal;
  ZRelaxed<ZMultiParameterMode> chosenMode{lastMode};  // the switcher's, which may be ahead of the model
  ZEdit *nameEdit = nullptr, *groupEdit = nullptr;
  ZControl* switchTime = nullptr;
  std::vector<ZControl*> boundControls;
  ZTargetPanel* targets = nullptr;
  ZLayoutSwitch* pages = nullptr;
  ZControl *normalPage = nullptr, *bankPage = nullptr;
  ZBankPanel* banks = nullptr;
  std::unique_ptr<ZControl> informationWindow;
  ZSettingWatch watch{*this};
};
