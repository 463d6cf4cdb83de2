/*
 * Checks for a newer version, opens pages of the server in the browser, and lets the user write to
 * the maker by form or by mail. Addresses come from the editor's configuration, and the shell's
 * name tells the server which product is meant. The version check and the sending of a note run
 * inside a progress window; when that answers false, the caller leaves without showing anything
 * more. Exceptions of the update check pass on to its caller, while those of sending a note end in
 * an error box and a new form.
 */
#include "editor/shell/online_services.h"

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/url.h"
#include "core/text/formatter.h"
#include "editor/shell/shell_editor.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/note_window.h"
#include "gui/dialogs/progress_window.h"
#include "plugin/shell/effect_shell.h"
#include "plugin/shell/server_address.h"

namespace {

/// False when the editor was closed meanwhile.
bool SendNote(ZShellEditor& editor, const ZString& note, const ZString& email) {
  const ZConfiguration configuration = editor.GetConfiguration();
  // Both checks and the page lookup come before the progress window opens. A ZException from them
  // reaches the handler in ShowNoteForm, just as one from the sending does.
  RequireNote(note);
  RequireServer(configuration);
  const ZContactPage page = GetContactPage(configuration);
  // The upper case covers the joined text: a product named "Abc" gives "ABC (PROG)".
  const ZString subject = (editor.Shell.name + " (prog)").ToUpper();
  ZProgressWindow progress(Translate("Sending your note..."), &editor);
  return progress.RunRequest([&](ZJobProgress&) { SubmitNote(page, subject, note, email); });
}

/// Comes back with the text when it could not be sent.
void ShowNoteForm(ZShellEditor& editor, const ZString& text) {
  const ZContentData information{
      .text =
          Translate("You can use this form to contact Tarnwell directly. You can present your notes, opinions, ideas, "
                    "bugs or just anything you want our people to know. This way we would like to improve our "
                    "software as much as possible!"),
      .image = ZStdBitmap::Notice};
  auto window = std::make_unique<ZNoteWindow>(&editor, "note", ZString(), information);
  // Taken before the move below, since the callback still has to read the form after the pointer
  // has been given away.
  ZNoteWindow& form = *window;
  form.SetText(text);
  ShowDialog(editor, std::move(window), [&editor, &form](int result) {
    if (result != ZResult::Ok || !editor.GetHostWindow()) return;
    try {
      if (SendNote(editor, form.GetText(), form.GetEmail()))
        ZMessageDialogWindow::ShowInformation(Translate("Your note has successfully been posted."), &editor);
    } catch (const ZException& error) {
      ZMessageDialogWindow::ShowError(error.message, &editor);
      // Asked again, since the editor may have been closed while the error box stood open.
      if (editor.GetHostWindow()) ShowNoteForm(editor, form.GetText());
    }
  });
}

}  // namespace

void CheckForUpdates(ZShellEditor& editor) {
  const ZConfiguration configuration = editor.GetConfiguration();
  RequireServer(configuration);
  const ZString product = editor.Shell.name;
  // The job fills it, and it is read only after RunRequest has answered true. Empty then means
  // that there is no newer version.
  std::optional<ZString> newVersion;
  if (!ZProgressWindow(Translate("Checking for updates..."), &editor).RunRequest([&](ZJobProgress&) {
        newVersion = FindNewVersion(configuration, product, editor.Version);
      }))
    return;

  if (!newVersion) return ZMessageDialogWindow::ShowInformation(Translate("No new updates have been found."), &editor);
  const ZString question =
      Format(Translate("There is a newer version {0} available. Would you like to proceed to the download page?"),
             *newVersion);
  if (ZMessageDialogWindow::ShowQuestion(question, &editor, true))
    ZFile::ExecuteWWW(GetDownloadPage(configuration, product));
}

ZString GetHomePage(const ZShellEditor& editor) {
  // The encoding keeps a name with spaces or "&" together as one value of the query.
  return GetBrowserAddress(editor.GetConfiguration(), "/plugins/product.php") + "?id=" + EncodeURL(editor.Shell.name);
}

void OpenHomePage(ZShellEditor& editor) {
  ZFile::ExecuteWWW(GetHomePage(editor));
}

void OpenTutorials(ZShellEditor& editor) {
  ZFile::ExecuteWWW(GetBrowserAddress(editor.GetConfiguration(), "/audiotutorials/"));
}

void ShowContactForm(ZShellEditor& editor) {
  RequireServer(editor.GetConfiguration());  // before the user writes what can't be sent
  ShowNoteForm(editor, {});
}

void MailSupport(ZShellEditor& editor) {
  if (ZFile::ExecuteMail(GetSupportMail(editor.GetConfiguration()), editor.Shell.name)) return;
  ZMessageDialogWindow::ShowInformation(
      Translate("Could not open your mail client. There is probably none configured in your system."), &editor);
}
