#pragma once

/// A disk that no longer answers, such as a network folder whose server is gone: while this object lives, system calls
/// that look at a path with "hanging" in it do not return, in the whole process. They do after a minute, which
/// fails the test, so that it comes to an end.
class StuckDisk {
 public:
  StuckDisk();
  ~StuckDisk();
  StuckDisk(const StuckDisk&) = delete;
  StuckDisk& operator=(const StuckDisk&) = delete;

  /// Whether a thread hangs in such a call.
  bool HasVictim() const;
};
