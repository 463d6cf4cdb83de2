#pragma once

/// Keeps the event thread alive: the one that runs GlobalEventProcessor and all editors of the process. Every living
/// plug-in instance holds one of these. The first starts the thread; the last delivers what still waits and joins it.
///
/// Not destroyed under a lock that a handler may wait for, nor on the event thread, which would then live on.
class ZEventThreadUser {
 public:
  ZEventThreadUser();
  ~ZEventThreadUser();
  ZEventThreadUser(const ZEventThreadUser&) = delete;
  ZEventThreadUser& operator=(const ZEventThreadUser&) = delete;
};

/// Whether the caller runs on the event thread.
bool IsEventThread();
