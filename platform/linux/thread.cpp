#include "platform/thread.h"

#include <sched.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>

uint32_t CurrentThreadId() {
  static thread_local const uint32_t id = static_cast<uint32_t>(gettid());
  return id;
}

bool SetThreadPriority(uint32_t thread, int step) {
  // Linux keeps a nice value for each thread. Idle threads have a scheduling class of their own.
  constexpr int nice[] = {19, 10, 5, 0, -5, -10, -15};
  step = std::clamp(step, 0, static_cast<int>(std::size(nice)) - 1);
  const auto id = static_cast<pid_t>(thread);
  const sched_param parameter{};
  return sched_setscheduler(id, step == 0 ? SCHED_IDLE : SCHED_OTHER, &parameter) == 0 &&
         setpriority(PRIO_PROCESS, id, nice[step]) == 0;
}

std::thread StartThread(std::function<void()> main) {
  // A thread inherits the signal mask of its creator. Signals for faults of the thread itself stay open.
  sigset_t mask, before;
  sigfillset(&mask);
  for (int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGSYS, SIGABRT}) sigdelset(&mask, fault);
  pthread_sigmask(SIG_SETMASK, &mask, &before);
  struct Restore {
    const sigset_t& mask;
    ~Restore() { pthread_sigmask(SIG_SETMASK, &mask, nullptr); }
  } restore{before};
  return std::thread([main = std::move(main)] {
    // Also the priority is inherited: a host may create us on its audio thread.
    (void)SetThreadPriority(CurrentThreadId(), 3);
    main();
  });
}
