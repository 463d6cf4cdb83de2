#pragma once

#include <memory>

/// Keeps the event thread alive: the one that runs GlobalEventProcessor and all editors of the process. Every living
/// plug-in instance holds one of these. The first starts the thread; the last delivers what still waits and joins it.
///
/// Never destroy one under a lock that a handler may take. Handlers may make some too, even while the last user waits
/// for the thread to end; but the last of all must not be destroyed by a handler, since the thread cannot join itself.
class ZEventThreadUser {
 public:
  ZEventThreadUser();
  ~ZEventThreadUser();
  ZEventThreadUser(const ZEventThreadUser&) = delete;
  ZEventThreadUser& operator=(const ZEventThreadUser&) = delete;

 private:
  const bool madeByHandler;
};

/// Makes the calling thread the event thread for as long as this object lives: no other is started meanwhile, and the
/// caller delivers the events. For programs that show windows from their main thread, and for tests.
class ZEventThreadHere {
 public:
  ZEventThreadHere();
  ~ZEventThreadHere();
  ZEventThreadHere(const ZEventThreadHere&) = delete;
  ZEventThreadHere& operator=(const ZEventThreadHere&) = delete;
};

/// A loop that takes the event thread over, to serve more than GlobalEventProcessor: the GUI's.
class ZEventLoop {
 public:
  virtual ~ZEventLoop() = default;
  /// Works and sleeps until IsEventThreadStopping. Does not throw.
  virtual void Run() = 0;
  /// Ends the loop's present or next sleep. Any thread; never blocks.
  virtual void WakeUp() = 0;
};

/// Hands the event thread to `loop`, which is destroyed on that thread when it ends. Event thread, once in its life.
void SetEventLoop(std::unique_ptr<ZEventLoop> loop);

/// Ends the event thread's present or next sleep. Any thread, the audio thread too.
void WakeEventThread();

/// Whether the caller runs on the event thread.
bool IsEventThread();
/// Whether the last user waits for the event thread to end. All loops on it return then.
bool IsEventThreadStopping();
