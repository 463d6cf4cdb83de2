// What the process holds, for tests that look for leaks.
#pragma once

#include <malloc.h>

#include <filesystem>
#include <fstream>

// Sanitizers have a heap of their own.
extern "C" size_t __sanitizer_get_current_allocated_bytes() __attribute__((weak));

// Where the audio thread's guard stands in for malloc.
extern "C" size_t CountAllocatedBytes() __attribute__((weak));

inline size_t CountHeapBytes() {
  if (__sanitizer_get_current_allocated_bytes) return __sanitizer_get_current_allocated_bytes();
  if (CountAllocatedBytes) return CountAllocatedBytes();
  const auto info = mallinfo2();
  return info.uordblks + info.hblkhd;
}

inline size_t CountThreads() {
  return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
}

inline size_t CountDescriptors() {
  return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
}

/// Mapped regions whose file has `name` in its path.
inline size_t CountMappings(const std::string& name) {
  size_t count = 0;
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) count += line.find(name) != line.npos;
  return count;
}
