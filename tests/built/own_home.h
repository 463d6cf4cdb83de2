#pragma once

#include <cstdlib>

#include "tests/support/temporary_folder.h"

/// A fresh home folder, for a test that must neither find the preferences of others nor leave its own behind.
class OwnHome {
 public:
  OwnHome() { setenv("HOME", folder.GetPath("").ToUTF8().c_str(), 1); }
  ~OwnHome() { setenv("HOME", before.c_str(), 1); }

 private:
  const std::string before = getenv("HOME");
  const TemporaryFolder folder;
};
