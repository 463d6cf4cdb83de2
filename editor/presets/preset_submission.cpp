/*
 * Collects the author's details in a form and sends them with the manager's current settings as
 * one XML document. SubmitPreset opens the form; its OK leads to Submit, which builds the document
 * and runs the request behind a progress window. The owner may disappear on the way, so it is held
 * as a reference that can become null.
 */
#include "editor/presets/preset_submission.h"

#include "core/base/exception.h"
#include "core/text/date_time.h"
#include "gui/base/open_dialogs.h"
#include "gui/base/windows.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/note_window.h"
#include "gui/dialogs/progress_window.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_manager.h"

namespace {

void Submit(ZPresetManagerBase& manager, const ZContactPage& page, const ZNoteWindowWithAttachement& form,
            ZControlRef<> owner) {
  const ZPresetNote note = form.GetNote();
  ZXMLItem document("TESTINGPRESET");
  document.AddSubItem(manager.MakePreset("TEST " + note.name));
  // Must follow the adding of the preset, whose paths it is to remove.
  RemoveLocalPaths(document);
  form.WriteAuthor(document.AddSubItem("AUTHOR"));
  const ZString fileName = manager.GetRootName() + ZDateTime::GetLocalTime().ToText() + ".xml";
  const ZString subject = (manager.TypeName + " (preset)").ToUpper();

  ZProgressWindow progress(Translate("Submit preset"), owner, {.cancellable = false});
  // The owner is tested after the request, since it may have been deleted while that ran.
  if (progress.RunRequest([&](ZJobProgress&) { SubmitPresetNote(page, subject, note, document, fileName); }) && owner)
    ZMessageDialogWindow::ShowInformation(Translate("Your preset has successfully been submitted."), owner);
}

}  // namespace

void SubmitPreset(ZPresetManagerBase& manager, const ZContactPage& page, ZControl& owner) {
  auto window = std::make_unique<ZNoteWindowWithAttachement>("SendPreset");
  const ZNoteWindowWithAttachement& form = *window;
  // `page` is copied for the callback. `form` refers to the window itself, not to the pointer, and
  // so survives the move.
  ShowDialog(owner, std::move(window), [&, page](int result) {
    if (result == ZResult::Ok && owner.TopLevel.IsWindowVisible())
      ZWindows::RunGuarded([&] { Submit(manager, page, form, &owner); }, &owner);
  });
}
