#include "gui/dialogs/viewer_window.h"

#include "core/base/exception.h"
#include "gui/dialogs/button_rows.h"
#include "gui/widgets/scroller.h"

ZViewerWindow::ZViewerWindow(ZControl* parent, const ZString& name, const ZSharedContent& content, const ZString& title,
                             bool application)
    : ZWindow(name) {
  TopLevel.InitializeWindow(parent, title.IsEmpty() ? Translate("Information") : title, application);
  auto& viewer = Add<ZViewer>("viewer", content, true);
  viewer.SetControlType(ZControlType::NoBackground);
  SetClientControl(&viewer);
  CreateOkCancelButtons(*this, false);
}
