#pragma once

#include <initializer_list>
#include <string>

#include "core/threads/lock.h"

/// Notices what an audio thread must not do: allocate, free, open files, wait for locks. It watches the thread that
/// made it, for a scope, also inside libraries that the test has loaded.
///
///     std::string forbidden;
///     {
///       AudioThreadGuard guard(forbidden, {&plugin.channelCountLock});
///       plugin.ProcessHostBlock(inputs, outputs, 512);
///     }
///     EXPECT_EQ(forbidden, "");
class AudioThreadGuard {
 public:
  /// `forbidden` is written at the end of the scope: empty when all was well, else what was called, and from where it
  /// was called first. The locks of `allowed` may be taken.
  AudioThreadGuard(std::string& forbidden, std::initializer_list<const ZLock*> allowed);
  /// For locks that the test can't name: that many may be taken, each as often as it likes.
  AudioThreadGuard(std::string& forbidden, int allowedLocks);
  ~AudioThreadGuard();
  AudioThreadGuard(const AudioThreadGuard&) = delete;
  AudioThreadGuard& operator=(const AudioThreadGuard&) = delete;

  /// False in builds that watch memory or threads themselves: they leave no room for this, and nothing is noticed.
  static bool IsAvailable();

 private:
  void Start();

  std::string& forbidden;
};
