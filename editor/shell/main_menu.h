// The menu behind the editor's "Settings" button, and its commands.
#pragma once

#include <memory>

#include "core/threads/event.h"
#include "plugin/base/configuration.h"

class ZMenu;
class ZSettingsWindow;
class ZShellEditor;

/// Owns the menu and the settings window.
class ZMainMenu : public ZEventTarget {
 public:
  explicit ZMainMenu(ZShellEditor& editor);
  ~ZMainMenu() override;

  /// Modeless, at the pointer.
  void Show();

 private:
  void CreateMainMenu(bool withHints);

  void ShowSettings();
  void SetDefaultSize();
  void ResetDefaultSizeAndStyle();
  void SetDefaultSettings();
  void SetEditorMode(ZEditorMode mode);
  void Inform(const char* text);

  ZShellEditor& editor;
  std::unique_ptr<ZMenu> menu;
  std::unique_ptr<ZSettingsWindow> settingsWindow;
};
