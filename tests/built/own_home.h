#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>

#include "tests/support/temporary_folder.h"
#include "tests/support/variable.h"

/// A fresh home folder, for a test that must neither find the preferences of others nor leave its own behind.
class OwnHome {
 public:
  /// Adds an attribute to the configuration that an open editor has written, as a user does by hand.
  void Configure(const std::string& attribute) const {
    for (const std::filesystem::path& path : std::filesystem::recursive_directory_iterator(getenv("HOME"))) {
      if (path.filename() != "ZPluginConfiguration.xml") continue;
      std::stringstream text;
      text << std::ifstream(path).rdbuf();
      std::string changed = text.str();
      changed.insert(changed.find("OnlinePresetExchange"), attribute + " ");
      std::ofstream(path) << changed;
      return;
    }
    throw std::runtime_error("There is no configuration.");
  }

 private:
  const TemporaryFolder folder;
  const ScopedVariable home{"HOME", folder.GetPath("").ToUTF8()};
};
