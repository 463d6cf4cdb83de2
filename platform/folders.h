#pragma once

#include <optional>
#include <string>

/// Where the system keeps things.
enum class KnownFolder {
  Home,
  UserData,    // settings and data of the user's programs
  CommonData,  // the same for all users
  Documents,
  Desktop,
  Programs,
  UserMenu,  // what the start menu of the desktop shows
  CommonMenu,
  System,
  Fonts,
  Temporary,
};

/// An absolute path without a final "/"; the folder need not exist. Empty when the system names none.
std::string GetKnownFolder(KnownFolder folder);

/// Overrides a known folder, for tests. An empty path simulates a system without it; nullopt removes the override. Call
/// it before other threads ask.
void SetKnownFolder(KnownFolder folder, const std::optional<std::string>& path);
