// The rows of standard buttons at the bottom of dialogs. The first layout of a window lies lowest.
#pragma once

class ZButton;
class ZControl;
class ZLayout;

struct ZButtonRow {
  ZLayout* layout = nullptr;
  ZButton* first = nullptr;  // the default button
  ZButton* second = nullptr;
};

/// "okbutton", and on request "cancelbutton".
ZButtonRow CreateOkCancelButtons(ZControl& window, bool withCancel);
/// "closebutton".
ZButtonRow CreateCloseButton(ZControl& window);
/// "buttonok" and "buttoncancel", which show icons, below all other layouts.
ZButtonRow AddOkCancelButtons(ZControl& window, bool noDefaultKeys = false);
