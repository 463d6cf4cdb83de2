// The window of a modulator: its modes on the left, its targets on the right. Every edit takes effect at once.
#pragma once

#include "core/xml/xml_item.h"
#include "editor/modulation/target_editor.h"

class ZLFO;
class ZModulatorPages;
class ZTargetPanel;

class LFOEditor final : public ZTargetEditor {
 public:
  LFOEditor(ZAdapterEditor& editor, ZLFO& modulator);

  void Actualise() override;

 private:
  void AddCaptionButtons();
  ZTargetPanel& AddParametersPanel(ZLayout& layout);
  void OnRandom(bool undo);
  void SaveTo(ZXMLItem& item) override;
  void LoadFrom(ZXMLItem& item) override;
  void NotifyEditor() override;

  ZLFO& modulator;
  ZModulatorPages* pages = nullptr;
  ZTargetPanel* targets = nullptr;
  std::optional<ZXMLItem> randomBackup;  // the settings before the last "Random"
  int loadsBeforeRandom = 0;
};
