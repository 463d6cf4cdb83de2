// Lays the controls of a parameter panel out: containers, groups and grids.
#pragma once

#include <span>

#include "editor/parameters/parameter_panel.h"
#include "plugin/parameters/parameter_record.h"

class ZLayoutGrid;

/// The indexes of the records in the order in which the panel shows them in this mode.
std::vector<int> GetDisplayOrder(std::span<const ZParameterRecord> records, ZEditorMode mode);

/// Lives for one build of an empty panel that has its host.
class ZParameterPanelBuilder {
 public:
  ZParameterPanelBuilder(ZPluginParameters& panel, ZEditorMode mode);

  void BuildParameterEditor();

 private:
  const ZParameterAppearance::Placement& GetPlacement(int index) const;
  bool IsShown(int index) const;

  void CreateContainers();
  void StartFirstGrid(const std::vector<int>& order);
  void StartGrid(int cells);
  void AddRecord(int index, int position);
  void AddValueControl(int index);
  void AddCaptionSwitch(int index);
  void AddActionButton(int index, int position);
  void AddGroup(int index, int position);
  void AddPresetButtons(int index, ZControl& group);
  void PlaceGroup(ZControl& group, bool besidePrevious);
  void PlaceWithoutLabel(ZControl& control);
  void ReportClicks(ZCaptionButton& button, int index, ZControl& group);
  void AddAdvancedButton();

  ZPluginParameters& panel;
  const ZEditorMode mode;
  const std::span<ZParameterRecord> records;

  ZControl* content = nullptr;  // holds the groups
  ZControl* parent = nullptr;   // holds the next control
  ZLayoutGrid* grid = nullptr;  // places the next control
  int firstGridCells = 2;
  ZControl* previousBlock = nullptr;  // the last group, or the container of the controls before the first one
  ZControl* rowStart = nullptr;       // the first block in the row of `previousBlock`
  ZControl* borderedGroup = nullptr;  // the last one
};
