/*
 * Picks the interface for a plug-in, finds parameters by loosely written names, and passes on
 * reported edits. ReportGesture keeps the list of open gestures, against which ReportEdit checks
 * an edit before it looks for a listener. One lock guards both listener and gestures, as reports
 * may come on another thread.
 */
#include "tools/host/loaded_plugin.h"

#include <cctype>
#include <filesystem>

#include "core/base/exception.h"
#include "tools/host/vst2_plugin.h"
#include "tools/host/vst3_plugin.h"

namespace {

/// The words of a name in lower case.
std::vector<std::string> Words(const std::string& text) {
  // The last word is the one being built. A run of separators leaves one empty word, which is
  // dropped at the end: "Gain (L)" gives "gain" and "l".
  std::vector<std::string> words(1);
  for (unsigned char c : text) {
    if (std::isalnum(c))
      words.back() += static_cast<char>(std::tolower(c));
    else if (!words.back().empty())
      words.emplace_back();
  }
  if (words.back().empty()) words.pop_back();
  return words;
}

/// VST 2.4 has no room for long names: "EQ 4 Pitch mod" answers to "band 4 pitch modulation".
bool IsShortFor(const std::string& shortWord, const std::string& word) {
  // Three letters at least, so that "1" does not answer to "12".
  return (shortWord.size() >= 3 && word.starts_with(shortWord)) || (shortWord == "eq" && word == "band");
}

}  // namespace

std::unique_ptr<ZLoadedPlugin> ZLoadedPlugin::Open(const std::string& path) {
  if (std::filesystem::is_directory(path)) return std::make_unique<ZLoadedVST3>(path);
  return std::make_unique<ZLoadedVST2>(path);
}

int ZLoadedPlugin::FindParameter(const std::string& name) const {
  std::vector<std::string> wanted = Words(name);
  int best = -1;
  size_t fewest = SIZE_MAX;
  for (size_t i = 0; i < parameters.size(); i++) {
    std::vector<std::string> words = Words(parameters[i].name);
    bool all = std::all_of(wanted.begin(), wanted.end(), [&](const std::string& word) {
      return std::ranges::any_of(words, [&](const std::string& own) { return own == word || IsShortFor(own, word); });
    });
    // The fewest words win, and the first among equals: "gain 1" prefers "Gain 1" to "Gain 1
    // fine".
    if (all && words.size() < fewest) {
      best = static_cast<int>(i);
      fewest = words.size();
    }
  }
  if (best < 0) throw ZException(ZString::FromUTF8("There is no parameter \"" + name + "\"."));
  return best;
}

void ZLoadedPlugin::SetEditListener(std::function<void(int, double)> listener) {
  const std::lock_guard hold(listenerLock);
  editListener = std::move(listener);
}

void ZLoadedPlugin::ReportEdit(uint32_t identifier, double value, bool needsGesture) {
  // The listener runs under this lock, which is recursive so that it may call back here. Once
  // SetEditListener returns, no other thread is still inside the old listener.
  const std::lock_guard hold(listenerLock);
  if (needsGesture && std::ranges::find(gestures.open, identifier) == gestures.open.end()) gestures.mistakes++;
  if (!editListener) return;
  const auto found = std::ranges::find(parameters, identifier, &Parameter::identifier);
  if (found != parameters.end()) editListener(static_cast<int>(found - parameters.begin()), value);
}

void ZLoadedPlugin::ReportGesture(uint32_t identifier, bool begins) {
  const std::lock_guard hold(listenerLock);
  // Erasing first keeps an identifier in the list once at most. A begin while open and an end
  // while closed both make the two flags equal, and that is the mistake.
  const bool wasOpen = std::erase(gestures.open, identifier) > 0;
  if (wasOpen == begins) gestures.mistakes++;
  if (!begins) return;
  gestures.open.push_back(identifier);
  gestures.count++;
}

ZLoadedPlugin::Gestures ZLoadedPlugin::GetGestures() {
  const std::lock_guard hold(listenerLock);
  return gestures;
}

Library LoadLibrary(const std::string& path) {
  Library library;
  std::string error;
  // A name without a slash would be looked for in the system's folders.
  if (!library.Open(std::filesystem::absolute(path), &error)) throw ZException(ZString::FromUTF8(error));
  return library;
}
