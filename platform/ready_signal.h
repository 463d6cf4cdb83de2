#pragma once

/// A flag that another event loop can poll: its file descriptor is readable while the flag is set.
class ReadySignal {
 public:
  ReadySignal();
  ~ReadySignal();
  ReadySignal(const ReadySignal&) = delete;
  ReadySignal& operator=(const ReadySignal&) = delete;

  /// Negative when the system has no descriptors left.
  int GetDescriptor() const { return descriptor; }

  // Any thread; neither waits.

  void Set();
  void Clear();

 private:
  const int descriptor;
};
