#pragma once

#include "gui/base/window.h"

/// Shows one content, usually a help text, in a scrolling viewer above an "Ok" button.
///
///     ShowDialog(*this, std::make_unique<ZViewerWindow>(this, "Help", StyledContent(markup)));
class ZViewerWindow : public ZWindow {
 public:
  /// An empty title gives "Information".
  ZViewerWindow(ZControl* parent, const ZString& name, const ZSharedContent& content, const ZString& title = ZString(),
                bool application = true);
};
