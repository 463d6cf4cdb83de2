// The "Parameters" panel of the modulator and multiparameter editors: the list of targets, and the settings of the
// selected one. Each editor adds all four groups of controls where it wants them, then calls UpdateControls.
#pragma once

#include "gui/base/setting_watch.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/panel.h"
#include "gui/widgets/value_controls.h"
#include "plugin/adapter/target_model.h"

class ZButton;
class ZCheckBox;
class ZEnvelopeEditorControl;

/// Shows within a tick what a host or a load changes. Posts OnNotify after a target was chosen, added or deleted.
class ZTargetPanel : public ZPanel {
 public:
  ZTargetPanel(ZControl* parent, const ZString& name, ZParameterToEditContainer& container);

  /// The list, with "add" and "delete" above its rows.
  ZControl& AddList(ZLayout& layout, const char* addHelp);
  /// The button that shows and chooses the selected target's parameter, with its label, in the last layout of `parent`.
  void AddParameterButton(ZControl& parent, const char* help);
  /// Range mode, the three values and the two check boxes.
  void AddRangeControls(ZControl& parent, ZValueControlKind kind);
  /// The shape graph, which the caller places.
  ZControl& AddShape(ZControl& parent);
  /// A check box for one of the selected target's flags, which the caller places.
  ZCheckBox& AddFlag(ZControl& parent, const ZString& name, const char* text, bool ZTargetValues::*flag,
                     const char* help);

  int GetSelected() const { return selected.GetEntry(); }
  /// Writes the user's edits to the model, and shows the model.
  void UpdateControls();

 private:
  class Row;

  void Watch(ZControl& control, const char* help);
  void UpdateList();
  void ShowSelected();
  void ChooseParameter();
  void AddParameter();
  void DeleteParameter();
  void OnListEdited();

  const ZTargetModel model;
  ZTargetDraft selected{model, 0};
  int shownEntry = -1;

  ZListBoxT<Row>* list = nullptr;
  ZButton* parameterButton = nullptr;
  ZControl *rangeMode = nullptr, *value = nullptr, *maxValue = nullptr, *depth = nullptr, *useFirstRange = nullptr;
  ZEnvelopeEditorControl* shape = nullptr;
  std::vector<ZControl*> boundControls;
  ZSettingWatch watch{*this};
};
