// What the windows of a modulator and of a multiparameter have in common.
#pragma once

#include "gui/base/window.h"
#include "gui/widgets/value_controls.h"

class ZAdapterEditor;
class ZParameterToEditContainer;
class ZXMLItem;

/// It stays open above the plug-in's editor without blocking it, and follows the editor's loads.
class ZTargetEditor : public ZWindow {
 protected:
  /// The texts of a kind of window. The number of the modulator or multiparameter follows the first two.
  struct Names {
    const char *window, *title, *documentation;
    const char *clipboardFormat, *clipboardElement;
  };

  ZTargetEditor(ZAdapterEditor& editor, ZParameterToEditContainer& container, const Names& names);

  // All settings, with the targets.

  virtual void SaveTo(ZXMLItem& item) = 0;
  virtual void LoadFrom(ZXMLItem& item) = 0;
  /// Has the plug-in's editor, and with it this window, show the model anew.
  virtual void NotifyEditor() = 0;

  void AddClipboardButtons(const ZString& copyName, const ZString& pasteName);
  /// After this window has replaced all settings.
  void OnSettingsReplaced();

  ZAdapterEditor& editor;
  const ZValueControlKind kind;

 private:
  void CopyToClipboard();
  void PasteFromClipboard();
  void Reload();

  ZParameterToEditContainer& container;
  const Names names;
};
