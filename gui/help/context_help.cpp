// The help window, opened by F1 and by the help button of a caption.

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/module/module.h"
#include "gui/base/cursor_scope.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/viewer_window.h"
#include "gui/help/documentation.h"
#include "gui/help/help_text.h"
#include "gui/help/picture_folder.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"

namespace {

constexpr int ViewInBrowserResult = 100;  // above those of ZResult

void AddBrowserButton(ZViewerWindow& viewer) {
  // The viewer's own button row is reached through its OK button. The cast to a reference throws
  // if that button lies in another kind of layout.
  auto& row = dynamic_cast<ZLayoutSideBase&>(*viewer.FindControl("okbutton")->OwnerLayout);
  auto& button = row.Add<ZButton>("Generate", Translate("View in web browser"));
  row.MoveToFront(button);
  // The button does no work itself: its value comes back as the dialog's result, and the callback
  // in ShowHelpViewer then writes the page.
  button.ModalValue = ViewInBrowserResult;
  button.Help = Translate(
      "<name>View in web browser button</name> generates the documentation as HTML and opens it in your web browser. "
      "This has a few advantages. First you can control the layout, font sizes etc., the same way you are used to in "
      "your browser. Second, you can browse it offline, thus without having the software open, on your mobile for "
      "instance.");
}

void ViewInBrowser(ZControl& control) {
  // The file name depends on the control's name alone, so controls of equal name share one page
  // and the later one replaces the earlier.
  ZString name = ToFileName(control.Name);
  name.ReplaceNoCase("Tarnwell ", "");
  const ZString folder = GetPathIn(ZModuleUser()->GetMakerDataPath(), "Documentations");
  if (folder.IsEmpty()) throw ZException(Translate("Could not retrieve system path."));
  ZFile::CreatePath(folder);
  const ZString page = CombinePaths(folder, name + "_documentation.htm");
  // The message appears only if the page was written but no browser opened. If generation fails,
  // this returns without trying to open the page.
  if (!GenerateDocumentation(control, page) || ZFile::ExecuteWWW(page)) return;
  ZMessageDialogWindow::ShowInformation(
      Translate("No web browser could be opened. The documentation is here:\n") + page, &control);
}

/// `subject` is what the browser's page documents; without one there is no button for that.
void ShowHelpViewer(const ZSharedContent& content, ZControl& window, ZControl* subject) {
  auto viewer = std::make_unique<ZViewerWindow>(&window, "help", content);
  viewer->MinClientSize.x = 400;
  viewer->TopLevel.AutoSaveState = false;
  // The viewer owns the cursor scope, so it lasts as long as the window and not just until this
  // function returns.
  viewer->AdoptObject(std::make_unique<ZCursorScope>(std::nullopt));
  if (subject) AddBrowserButton(*viewer);
  // The callback runs when the dialog closes, and the documented control may be gone by then. It
  // therefore holds a reference that can be tested, not the bare pointer.
  ShowDialog(window, std::move(viewer), [documented = ZControlRef<>(subject)](int result) {
    if (result == ViewInBrowserResult && documented) ViewInBrowser(*documented);
  });
}

}  // namespace

void ZControl::ShowContextHelp(int mode, ZControl& control) {
  // A control that is not a window passes the request on to its window, together with the control
  // that was asked about.
  if (!IsWindow()) return Window->ShowContextHelp(mode, control);
  const ZHelpText help = CollectHelp(control);
  // The page for the browser covers the subject that CollectHelp reports, which need not be the
  // control asked about. If there is no help text, only mode 1 answers with a message; other modes
  // do nothing.
  if (!help.markup.IsEmpty())
    ShowHelpViewer(StyledContent(help.markup), *control.Window, &help.subject);
  else if (mode == 1)
    ShowHelpViewer(Translate("Sorry, no help is defined for this control."), *control.Window, nullptr);
}
