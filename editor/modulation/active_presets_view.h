// The simple face of a product that ships active presets: a choice of presets, a control for each multiparameter that
// has a name, and meters. The "Edit" buttons switch between it and the normal editor.
#pragma once

#include "gui/widgets/panel.h"

class ZAdapterEditor;
class ZColorBox;
class ZLayoutSwitch;
class ZSelector;
class ZStatic;

class ZActivePresetsView : public ZContainer {
 public:
  /// Builds both views into the editor and answers the container for the normal one. Null, and nothing is built, when
  /// the plug-in has no active presets.
  static ZControl* CreateSidePanels(ZAdapterEditor& editor);

  /// Use CreateSidePanels.
  ZActivePresetsView(ZControl* parent, ZAdapterEditor& editor, ZLayoutSwitch& views);

 private:
  void AddEditButtons(ZLayout& column);
  void AddSelector(ZLayout& column);
  /// Shows the view that the plug-in's Edit switch asks for.
  void ApplyEditMode();
  void ShowMultiParameterEditors();

  ZAdapterEditor& editor;
  ZLayoutSwitch& views;
  ZControl* normalView = nullptr;
  ZSelector* selector = nullptr;
  ZColorBox* pictureFrame = nullptr;
  ZStatic* picture = nullptr;
  ZControl* editors = nullptr;
};
