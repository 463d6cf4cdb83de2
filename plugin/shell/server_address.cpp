/*
 * Makes web addresses from the user's "Server" setting and asks that server for a new version. The
 * addresses come from GetServerPage, which joins setting and path without a check;
 * GetBrowserAddress adds the check for a host and the scheme. FindNewVersion turns each ZException
 * into the one text of ThrowNoConnection.
 */
#include "plugin/shell/server_address.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/net/http_stream.h"

namespace {

constexpr const char* UpdatePage = "/updatecheck.php";
constexpr int LongestWait = 10000;  // ms

[[noreturn]] void ThrowNoConnection() {
  throw ZException(Translate("Couldn't connect to Tarnwell server. Please check your internet connection."),
                   ZErrorCode::Network);
}

}  // namespace

bool HasServer(const ZConfiguration& configuration) {
  // Judged by the host that SplitURL finds, not by whether the setting is empty.
  return !SplitURL(GetServerPage(configuration, "/")).host.IsEmpty();
}

void RequireServer(const ZConfiguration& configuration) {
  if (!HasServer(configuration)) ThrowNoConnection();
}

ZString GetServerPage(const ZConfiguration& configuration, const char* path) {
  return configuration.plugins.GetAttribute("Server") + path;
}

ZString GetBrowserAddress(const ZConfiguration& configuration, const char* path) {
  RequireServer(configuration);
  const ZURL page = SplitURL(GetServerPage(configuration, path));
  // A default ZURL has the port that needs no mention; only a different one is written out.
  const ZString port = page.port == ZURL().port ? ZString() : ":" + ZString::FromInteger(page.port);
  return page.scheme + "://" + page.host + port + page.path;
}

ZString GetExchangePage(const ZConfiguration& configuration) {
  return GetServerPage(configuration, "/zonlinepresetexchange.php");
}

ZString GetSupportMail(const ZConfiguration& configuration) {
  return configuration.plugins.GetAttribute("SupportMail");
}

ZContactPage GetContactPage(const ZConfiguration& configuration) {
  ZContactPage page{GetServerPage(configuration, "/submitnoteprog.php")};
  const ZXMLItem settings = configuration.plugins.Load();
  // Without the setting the page keeps its own factor.
  page.checkFactor = static_cast<int32_t>(settings.GetInteger("CheckFactor", page.checkFactor, INT32_MIN, INT32_MAX));
  return page;
}

std::optional<ZString> FindNewVersion(const ZConfiguration& configuration, const ZString& product,
                                      const ZString& version) {
  try {
    ZHTTPStream request;
    request.SetTimeout(LongestWait);
    request.OpenGet(SplitURL(GetServerPage(configuration, UpdatePage)), {{"cmd", "check"}, {"product", product}});
    // This reason doesn't reach the caller: the catch below replaces it with the common text.
    if (!request.SendRequest()) throw ZException(request.GetReason(), ZErrorCode::HTTP);
    // The answer is "OK" and then a line with the version. Any other first line counts as no news,
    // not as an error.
    if (!EqualNoCase(request.ReadLineRequired(), "OK")) return {};
    const ZString newest = request.ReadLineRequired();
    // Compared as text, without an order: a server that names 1.9 has it offered to users of 2.0
    // too.
    if (EqualNoCase(newest, version)) return {};
    return newest;
  } catch (const ZException&) {
    ThrowNoConnection();
  }
}

ZString GetDownloadPage(const ZConfiguration& configuration, const ZString& product) {
  // The same page as for the check; `cmd` tells them apart.
  return GetBrowserAddress(configuration, UpdatePage) + "?cmd=redirect&product=" + EncodeURL(product);
}
