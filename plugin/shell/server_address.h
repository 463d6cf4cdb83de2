#pragma once

#include "core/net/contact_message.h"
#include "plugin/base/configuration.h"

// The makers' web server. Its name is a setting of the user's, "Server" = "host" or "host:port"; there is none at
// first.

bool HasServer(const ZConfiguration& configuration);
/// Without a server it throws the text of FindNewVersion.
void RequireServer(const ZConfiguration& configuration);

/// The address of a page, "host:port/path". Without a server it has no host, and requests to it fail at once.
ZString GetServerPage(const ZConfiguration& configuration, const char* path);
/// The same for the browser: "http://host:port/path". Without a server it throws the text of FindNewVersion.
ZString GetBrowserAddress(const ZConfiguration& configuration, const char* path);

ZString GetExchangePage(const ZConfiguration& configuration);
/// The setting "SupportMail"; empty at first.
ZString GetSupportMail(const ZConfiguration& configuration);
/// Where notes go. The factor that signs them is a setting, too: "CheckFactor".
ZContactPage GetContactPage(const ZConfiguration& configuration);

/// Asks the server, so on a worker. The version that users should get, none when they have it.
/// Throws "Couldn't connect to Tarnwell server. Please check your internet connection.".
std::optional<ZString> FindNewVersion(const ZConfiguration& configuration, const ZString& product,
                                      const ZString& version);
/// Where the browser gets it. Throws as GetBrowserAddress does.
ZString GetDownloadPage(const ZConfiguration& configuration, const ZString& product);
