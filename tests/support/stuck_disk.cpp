/*
 * Puts an opendir and a stat of its own in front of the C library's, and holds back callers whose
 * path contains "hanging" while a StuckDisk lives. Its constructor and destructor switch the flag
 * that waiting threads poll. Each call then goes on to the next definition of the function.
 */
#include "tests/support/stuck_disk.h"

#include <dirent.h>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <thread>

namespace {

using namespace std::chrono_literals;

std::atomic<bool> isStuck{false}, gaveUp{false};
std::atomic<int> victims{0};

void WaitForDisk(const char* path) {
  if (!isStuck || !path || !strstr(path, "hanging")) return;
  victims++;
  const auto start = std::chrono::steady_clock::now();
  while (isStuck && !gaveUp) {
    std::this_thread::sleep_for(1ms);
    if (std::chrono::steady_clock::now() - start > 60s) gaveUp = true;
  }
  victims--;
}

template <class Function>
Function* FindNext(const char* name) {
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

}  // namespace

StuckDisk::StuckDisk() {
  gaveUp = false;
  isStuck = true;
}

StuckDisk::~StuckDisk() {
  isStuck = false;
  EXPECT_FALSE(gaveUp) << "somebody has waited for the disk";
}

bool StuckDisk::HasVictim() const {
  return victims > 0;
}

// In place of the C library's functions, for the whole process.

#define STAND_IN extern "C" __attribute__((visibility("default")))

STAND_IN DIR* opendir(const char* path) {
  WaitForDisk(path);
  static const auto next = FindNext<DIR*(const char*)>("opendir");
  return next(path);
}

STAND_IN int stat(const char* path, struct stat* status) noexcept {
  WaitForDisk(path);
  static const auto next = FindNext<int(const char*, struct stat*)>("stat");
  return next(path, status);
}
