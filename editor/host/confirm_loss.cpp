/*
 * Looks the setting up on each call, and translates the question and opens the dialog only when
 * that setting asks for it.
 */
#include "editor/host/confirm_loss.h"

#include "core/base/exception.h"
#include "core/module/module.h"
#include "gui/dialogs/message_box.h"
#include "plugin/base/configuration.h"

bool ConfirmLoss(ZControl& owner, const char* question) {
  const ZModuleUser module;
  return !ZConfiguration(*module).GetConfirmationEnabled() ||
         ZMessageDialogWindow::ShowQuestion(Translate(question), &owner);
}
