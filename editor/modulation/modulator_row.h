// The editor's row of modulator buttons, and the menu for all modulators at its end.
#pragma once

#include <vector>

#include "gui/widgets/panel.h"

class ZAdapterEditor;
class ZCheckBox;
class ZMenu;
class ZTargetButton;
class ZTargetWindows;

class ZModulatorRow : public ZContainer {
 public:
  ZModulatorRow(ZControl* parent, const ZString& name, ZAdapterEditor& editor, ZTargetWindows& windows);
  ~ZModulatorRow() override;

 private:
  struct Cell {
    ZTargetButton* button = nullptr;
    ZCheckBox* enable = nullptr;
    bool enabled = false;  // the modulator's state when last seen; the box is ahead of it until its click is handled
  };

  void CreateModulatorButton(ZLayout& row, int index, ZTargetWindows& windows);
  void UpdateModulatorButtons();
  void OnEnableClicked(int index);
  /// After the menu has replaced the settings of all modulators.
  void SendModulatorsToHost();
  void ShowModulatorsMenu();

  ZAdapterEditor& editor;
  std::vector<Cell> cells;  // by modulator
  std::unique_ptr<ZMenu> menu;
};
