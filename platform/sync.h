#pragma once

#include <cstdint>

// The operating system's mutexes and semaphore. Other code uses them through core/threads/.

/// A recursive mutex with priority inheritance.
class SystemMutex {
 public:
  SystemMutex();
  ~SystemMutex();
  SystemMutex(const SystemMutex&) = delete;
  SystemMutex& operator=(const SystemMutex&) = delete;

  void Lock();
  bool TryLock();
  void Unlock();

 private:
  alignas(8) unsigned char storage[40];
};

/// A robust recursive mutex with a timeout: it counts as released when its owning thread has ended.
class SystemRobustMutex {
 public:
  /// Throws std::system_error when the system refuses.
  SystemRobustMutex();
  ~SystemRobustMutex();
  SystemRobustMutex(const SystemRobustMutex&) = delete;
  SystemRobustMutex& operator=(const SystemRobustMutex&) = delete;

  /// False when it was not free within `milliseconds`; 0xFFFFFFFF waits without limit.
  bool Lock(uint32_t milliseconds);
  void Unlock();

 private:
  alignas(8) unsigned char storage[40];
};

/// The system's counting semaphore. It starts at 0.
class SystemSemaphore {
 public:
  SystemSemaphore();
  ~SystemSemaphore();
  SystemSemaphore(const SystemSemaphore&) = delete;
  SystemSemaphore& operator=(const SystemSemaphore&) = delete;

  /// Takes one count. False when none came within `milliseconds`; 0xFFFFFFFF waits without limit.
  bool Take(uint32_t milliseconds);
  /// Adds one count. Never waits.
  void Add();

 private:
  alignas(8) unsigned char storage[32];
};
