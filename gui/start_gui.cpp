/*
 * Builds the global ZWindows and routes its errors to a message box; when one already exists, a
 * passed style is dropped and just the display is kept open.
 */
#include "gui/start_gui.h"

#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "gui/dialogs/message_box.h"

bool StartGui(std::unique_ptr<ZStyle> style) {
  if (ZWindows* windows = ZWindows::Get()) return windows->WindowSystem->KeepDisplayOpen();
  ZWindows* windows = ZWindows::Create(style ? std::move(style) : CreateDefaultStyle());
  if (!windows) return false;
  windows->ShowError = [](ZControl* owner, const ZString& message) { ZMessageDialogWindow::ShowError(message, owner); };
  return true;
}

bool StartGui() {
  return StartGui(nullptr);
}
