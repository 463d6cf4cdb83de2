// The commands that reach the maker. Those that need the server throw the connection error when none is configured.
#pragma once

#include "core/base/string.h"

class ZShellEditor;

/// Asks the server and tells the user; offers the download page when there is another version.
void CheckForUpdates(ZShellEditor& editor);
/// The product's address on the server.
ZString GetHomePage(const ZShellEditor& editor);
/// Both in the user's browser.
void OpenHomePage(ZShellEditor& editor);
void OpenTutorials(ZShellEditor& editor);
/// A note that could not be sent comes back in the form, after an error box.
void ShowContactForm(ZShellEditor& editor);
void MailSupport(ZShellEditor& editor);
