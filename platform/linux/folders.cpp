/*
 * Works out the system's folders afresh at each request, from the environment, the user database
 * and the desktop's settings, or as fixed paths. GetKnownFolder looks for an override first. The
 * helpers return an empty string when they find no absolute path, and callers must check for it
 * before they append anything.
 */
#include "platform/folders.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <map>

namespace {

// A folder that the user's environment names; anything but an absolute path is to be ignored.
std::string FromEnvironment(const char* variable) {
  const char* value = std::getenv(variable);
  // Final slashes go, but "/" itself stays.
  std::string path = value && *value == '/' ? value : "";
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}

std::string Home() {
  if (std::string home = FromEnvironment("HOME"); !home.empty()) return home;
  char buffer[4096];
  passwd entry, *found = nullptr;
  if (getpwuid_r(getuid(), &entry, buffer, sizeof buffer, &found) != 0 || !found) return "";
  // The entry's strings lie in `buffer`, so the path is returned as a copy.
  return *found->pw_dir == '/' ? found->pw_dir : "";
}

std::string BelowHome(const char* name) {
  const std::string home = Home();
  // Without this test, a missing home would turn "/.local/share" into a folder at the root.
  return home.empty() ? "" : home + name;
}

std::string UserData() {
  const std::string path = FromEnvironment("XDG_DATA_HOME");
  return path.empty() ? BelowHome("/.local/share") : path;
}

// The desktop's list of the user's folders holds lines like XDG_DESKTOP_DIR="$HOME/Desktop".
std::string UserFolder(const std::string& key, const char* usual) {
  std::string settings = FromEnvironment("XDG_CONFIG_HOME");
  if (settings.empty()) settings = BelowHome("/.config");
  // If the file cannot be opened, the loop finds no lines and the usual folder is returned.
  std::ifstream file(settings + "/user-dirs.dirs");
  const std::string start = key + "=\"";
  for (std::string line; std::getline(file, line);) {
    // In XDG_DESKTOP_DIR="$HOME/Desktop", `start` has 17 characters and the last quote is at 30,
    // which leaves the 13 of $HOME/Desktop. With only the opening quote, `end` is 16 and the line
    // is skipped.
    const size_t end = line.rfind('"');
    if (!line.starts_with(start) || end < start.size()) continue;
    std::string path = line.substr(start.size(), end - start.size());
    // Cuts the five characters of $HOME: with the home /home/u this gives /home/u/Desktop.
    if (path.starts_with("$HOME")) path = Home() + path.substr(5);
    while (path.size() > 1 && path.back() == '/') path.pop_back();
    // A relative path is passed over, and a later line with the same key may still count.
    if (path.starts_with('/')) return path;
  }
  return BelowHome(usual);
}

// The map has no lock, so changes must not coincide with requests.
std::map<KnownFolder, std::string>& Replacements() {
  static std::map<KnownFolder, std::string> replacements;
  return replacements;
}

}  // namespace

std::string GetKnownFolder(KnownFolder folder) {
  // An override holds for this folder alone: replacing Home does not move Documents, since the
  // helpers call Home() directly. An empty override is found as well and returned as it is.
  if (auto found = Replacements().find(folder); found != Replacements().end()) return found->second;
  switch (folder) {
    case KnownFolder::Home:
      return Home();
    case KnownFolder::UserData:
      return UserData();
    case KnownFolder::CommonData:
      return "/usr/local/share";
    case KnownFolder::Documents:
      return UserFolder("XDG_DOCUMENTS_DIR", "/Documents");
    case KnownFolder::Desktop:
      return UserFolder("XDG_DESKTOP_DIR", "/Desktop");
    case KnownFolder::Programs:
      return "/usr/lib";
    case KnownFolder::UserMenu:
      // An empty UserData must stay empty and not become "/applications".
      return UserData().empty() ? "" : UserData() + "/applications";
    case KnownFolder::CommonMenu:
      return "/usr/share/applications";
    case KnownFolder::System:
      return "/usr/share";
    case KnownFolder::Fonts:
      return "/usr/share/fonts";
    case KnownFolder::Temporary: {
      const std::string path = FromEnvironment("TMPDIR");
      return path.empty() ? "/tmp" : path;
    }
  }
  return "";
}

void SetKnownFolder(KnownFolder folder, const std::optional<std::string>& path) {
  if (path)
    Replacements()[folder] = *path;
  else
    Replacements().erase(folder);
}
