// The panel "Bank control" of the multiparameter editor: a column for each bank, with a value for each target.
#pragma once

#include <deque>

#include "gui/widgets/panel.h"
#include "plugin/adapter/target_model.h"

class ZAdapterEditor;
class ZColorBox;
class ZMenu;
class ZScroller;
class ZTargetPanel;

/// Posts OnNotify after every edit. The owner then calls UpdateControls.
class ZBankPanel : public ZPanel {
 public:
  /// The banks are sorted by the target that is selected in `targets`. An empty `autoGain` leaves its button out.
  ZBankPanel(ZControl* parent, ZAdapterEditor& editor, ZMultiParameter& multiParameter, const ZTargetPanel& targets,
             std::function<void()> autoGain);
  ~ZBankPanel() override;

  /// Writes the user's edits to the model, and shows the model. Paints only what has changed.
  void UpdateControls();

 private:
  struct Column {
    ZControl *container, *values;
    ZColorBox* indicator;
  };

  ZControl& AddButton(ZLayout& layout, const ZString& name, const ZSharedContent& content, const char* help,
                      std::function<void()> action);
  Column AddColumn(ZLayout& row, int bank);
  void CreateValueButtons(int targetCount);
  void UpdateBankIndicators();
  void ShowBankProcessMenu(int bank);

  ZAdapterEditor& editor;
  ZMultiParameter& multiParameter;
  const ZTargetModel model;
  std::deque<ZTargetDraft> rows;  // the value buttons are bound to these
  std::vector<Column> columns;
  int shownBankCount = 0;
  ZScroller* scroller = nullptr;
  std::unique_ptr<ZMenu> processMenu;
};
