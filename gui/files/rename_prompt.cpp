/*
 * Runs one rename from question to result: takes the answer of the dialog, checks it, renames on
 * disk, and turns a failure into an error box and an empty result.
 */
#include "gui/files/rename_prompt.h"

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/text_entry.h"
#include "gui/files/directory_look.h"

std::optional<ZString> RenameAfterPrompt(ZControl& owner, const ZString& path, const ZString& shownName,
                                         const ZString& suffix) {
  const char* prompt = ZFile::IsDirectory(path) ? "Rename directory \"{0}\" to" : "Rename file \"{0}\" to";
  const ZString oldName = GetReadableName(shownName);
  auto name = ZEditTextDialog::Execute(&owner, Format(Translate(prompt), oldName), oldName);
  if (!name || *name == oldName) return std::nullopt;  // before the blanks of the old name are trimmed
  name->Trim();
  // Tested before the suffix is appended: with the suffix ".txt" a blank answer would otherwise
  // pass as the name ".txt".
  if (name->IsEmpty()) return std::nullopt;
  *name += suffix;
  try {
    // A separator would make the combined path lead into another folder. The exception ends in the
    // handler below, as one from the renaming does.
    if (name->FindChar(u'/') >= 0 || name->FindChar(u'\\') >= 0)
      throw ZException(Format(Translate("Could not rename file \"{0}\" to \"{1}\"."), path, *name));
    ZFile::Rename(path, CombinePaths(GetPathDirectory(path), *name));
    return name;
  } catch (const ZException& error) {
    ZMessageDialogWindow::ShowError(error.message, &owner);
    return std::nullopt;
  }
}
