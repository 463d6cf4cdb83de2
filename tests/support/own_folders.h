#pragma once

// Plug-ins read and write settings in the user's folders. Programs with a test that includes this have folders of their
// own.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

class OwnFolders : public testing::Environment {
 public:
  void SetUp() override {
    std::string name = std::filesystem::temp_directory_path() / "brenvik-tests-XXXXXX";
    ASSERT_NE(mkdtemp(name.data()), nullptr);
    home = name;
    setenv("HOME", name.c_str(), 1);
    for (const char* variable : {"XDG_DATA_HOME", "XDG_CONFIG_HOME"}) unsetenv(variable);
  }
  void TearDown() override {
    if (!home.empty()) std::filesystem::remove_all(home);
  }

 private:
  std::filesystem::path home;
};

/// A path among the files that the plug-in keeps for the user. Makes its folder.
inline std::filesystem::path GetUserFile(const std::string& name) {
  const auto path = std::filesystem::path(getenv("HOME")) / ".local/share/Tarnwell" / name;
  std::filesystem::create_directories(path.parent_path());
  return path;
}

inline const auto* ownFolders = testing::AddGlobalTestEnvironment(new OwnFolders);
