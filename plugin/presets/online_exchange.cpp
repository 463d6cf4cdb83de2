#include "plugin/presets/online_exchange.h"

#include <climits>
#include <set>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/file_system.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "core/net/http_stream.h"
#include "core/text/date_time.h"
#include "core/xml/shared_document.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_manager.h"

namespace {

constexpr const char* LastExchange = "LastOnlineExchange";
constexpr const char* Index = "ExchangeIndex";
constexpr int LongestWait = 10000;  // ms, for each request

[[noreturn]] void ThrowNoServer() {
  throw ZException(Translate("Could not access the preset exchange server."), ZErrorCode::Network);
}

int GetIndex(const ZXMLItem& item, int missing) {
  return static_cast<int>(item.GetInteger(Index, missing, INT_MIN, INT_MAX - 1));
}

void Post(ZHTTPStream& request, const ZString& page, const ZHTTPStream::Fields& fields,
          const std::function<void()>& onConnected = {}) {
  request.SetTimeout(LongestWait);
  request.OpenPost(SplitURL(page), fields);
  if (onConnected) onConnected();
  if (!request.SendRequest()) ThrowNoServer();
}

ZXMLItem Receive(const ZString& page, const ZString& type, const std::function<void()>& onConnected) {
  ZHTTPStream request;
  Post(request, page, {{"id", type}, {"cmd", "receive"}}, onConnected);
  ZMemoryStream packed;
  DecodeHexToStream(request.ReadAllText(), packed, false);
  ZXMLItem offered;
  offered.LoadCompressed(packed);
  if (offered.GetAttributes().empty() && offered.GetSubItems().IsEmpty()) ThrowNoServer();
  return offered;
}

void Send(const ZString& page, const ZString& type, const ZXMLItem& presets) {
  ZMemoryStream packed;
  presets.SaveCompressed(packed);
  ZHTTPStream request;
  Post(request, page, {{"id", type}, {"cmd", "send"}, {"data", EncodeHex(packed.GetBytes(), false)}});
  ZString answer = request.ReadLineRequired();
  answer.Trim();
  if (!EqualNoCase(answer, "OK")) ThrowNoServer();
}

/// The same for a preset before and after it is packed.
std::string ContentOf(const ZXMLItem& preset) {
  ZXMLItem folder("presets");
  const ZXMLItem& copy = folder.AddSubItem(preset);
  CompressPresetItems(folder);
  return copy.ToHexText(false).ToUTF8();
}

/// In this order, presets are deleted quickly.
std::vector<ZXMLItem*> LastToFirst(const ZXMLItem& folder) {
  std::vector<ZXMLItem*> presets = CollectPresetItems(folder);
  std::ranges::reverse(presets);
  return presets;
}

/// Leaves the presets that are worth sending: new ones to which the user gave a name. Returns how many.
int LeaveOwnPresets(ZXMLItem& presets) {
  int count = 0;
  for (ZXMLItem* preset : LastToFirst(presets)) {
    const ZString name = preset->GetAttribute("name");
    if (preset->HasAttribute(Index) || name.IsEmpty() || name.FindNoCase("preset") >= 0)
      preset->Delete();
    else
      count++;
  }
  ZXMLItemTreeIterator items(presets);
  while (const ZXMLItem* item = items.Next())
    if (EqualNoCase(item->name, "Directory") && item->GetAttributes().empty() && item->GetSubItems().IsEmpty())
      items.DeleteCurrent();
  return count;
}

/// The user's presets as they are now. Throws when their file is damaged: only the user's own changes touch such a one.
ZXMLItem ReadPresets(const ZString& path, const ZString& rootName) {
  ZXMLItem presets(rootName);
  if (!ZFile::PathExists(path)) return presets;
  bool incomplete = false;
  presets.LoadFromFile(path, &incomplete);
  if (incomplete) throw ZException(Translate("The file is damaged."));
  return presets;
}

/// Leaves those offered presets that `presets` does not know yet, but never so many that the preset window becomes
/// slow. Returns the number that the next exchange begins with.
int LeaveNewPresets(ZXMLItem& offered, const ZXMLItem& presets) {
  constexpr size_t MostAtOnce = 2000, MostInFile = 20000;
  const int known = GetIndex(presets, 0);
  if (CollectPresetItems(presets).size() >= MostInFile) {
    offered.RemoveAllSubItems();
    return known;
  }
  int newest = 0;
  std::vector<int> taken;
  for (ZXMLItem* preset : LastToFirst(offered)) {
    const int index = GetIndex(*preset, -1);
    newest = std::max(newest, index);
    if (index < known || !preset->HasAttribute("name"))
      preset->Delete();
    else
      taken.push_back(index);
  }
  if (taken.size() <= MostAtOnce) return newest + 1;

  // The rest comes next time.
  std::ranges::sort(taken);
  const int last = taken[MostAtOnce - 1];
  auto surplus = std::ranges::upper_bound(taken, last) - taken.begin() - ptrdiff_t{MostAtOnce};  // of that number
  for (ZXMLItem* preset : LastToFirst(offered)) {
    const int index = GetIndex(*preset, -1);
    if (index > last || (index == last && surplus-- > 0)) preset->Delete();
  }
  return last + 1;
}

/// Sends the user's own new presets. Returns the contents of all that count as sent from now on, also of those that are
/// kept back.
std::set<std::string> SendOwnPresets(const ZString& page, const ZString& type, const ZXMLItem& presets,
                                     const ZString& now) {
  std::set<std::string> sent;
  ZXMLItem own = presets;
  if (LeaveOwnPresets(own) == 0) return sent;
  RemoveLocalPaths(own);
  own.SetAttribute(LastExchange, now);
  try {
    Send(page, type, own);
  } catch (const ZException&) {
    ThrowNoServer();
  }
  for (const ZXMLItem* preset : CollectPresetItems(presets))
    if (!preset->HasAttribute(Index)) sent.insert(ContentOf(*preset));
  return sent;
}

/// Marks what was sent. By content: a preset that was added or replaced during the requests has not been sent.
void MarkSent(ZXMLItem& root, const std::set<std::string>& sent) {
  for (ZXMLItem* preset : CollectPresetItems(root))
    if (!preset->HasAttribute(Index) && sent.contains(ContentOf(*preset))) preset->SetAttribute(Index, 0);
}

}  // namespace

bool IsOnlineExchangeDue(const ZXMLItem& presets, int days) {
  constexpr int64_t Day = 24 * 60 * 60;
  try {
    const ZDateTime last = ZDateTime::FromText(presets.GetAttribute(LastExchange));
    // Also when the clock was wrong then, and stood far ahead.
    return std::abs(ZDateTime::GetLocalTime().ToSeconds() - last.ToSeconds()) > days * Day;
  } catch (const ZException&) {
    return true;
  }
}

int ExchangePresetsOnline(ZPresetManagerBase& manager, const ZString& page, const std::function<void()>& progress,
                          std::optional<int> dueAfterDays) {
  const auto advance = [&] {
    if (progress) progress();
  };
  const ZString path = manager.GetPresetRootDirectory(), now = ZDateTime::GetLocalTime().ToText();
  const ZXMLItem presets = ReadPresets(path, manager.GetRootName());
  // Noted before the first request, so that nobody else sends the same presets meanwhile. A server that can't be
  // reached is asked again after some days, not with every window.
  bool isDue = true;
  ChangeSharedDocument(path, presets.name, [&](ZXMLItem& root) {
    isDue = !dueAfterDays || IsOnlineExchangeDue(root, *dueAfterDays);
    if (isDue) root.SetAttribute(LastExchange, now);
  });
  if (!isDue) return 0;

  ZXMLItem offered;
  try {
    offered = Receive(page, manager.TypeName, advance);
  } catch (const ZException&) {
    ThrowNoServer();
  }
  advance();
  const int next = LeaveNewPresets(offered, presets);
  advance();
  std::set<std::string> sent;
  try {
    sent = SendOwnPresets(page, manager.TypeName, presets, now);
  } catch (const ZException&) {
    // It was there, so the next window tries again.
    ChangeSharedDocument(path, presets.name, [&](ZXMLItem& root) {
      root.RemoveAttribute(LastExchange);
      if (const ZString* const before = presets.FindAttribute(LastExchange)) root.SetAttribute(LastExchange, *before);
    });
    throw;
  }
  advance();

  int count = 0;
  ChangeSharedDocument(path, presets.name, [&](ZXMLItem& root) {
    MarkSent(root, sent);
    count = MergePresetItems(root, offered, next);
    root.SetAttribute(Index, next);
  });
  advance();
  return count;
}
