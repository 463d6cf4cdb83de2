/*
 * Builds pthread mutexes and a POSIX semaphore in raw bytes within the wrapping objects:
 * constructors place them there, and the other methods find them through Mutex and Semaphore.
 * Waits with a limit are given in milliseconds; 0xFFFFFFFF waits without end. SystemMutex guards
 * against priority inversion, SystemRobustMutex against threads that end while they hold it.
 */
#include "platform/sync.h"

#include <pthread.h>
#include <semaphore.h>

#include <cerrno>
#include <ctime>
#include <new>
#include <system_error>

#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>

#include "platform/clock.h"
#endif

// An object made by placement new may not be reached through a plain cast of its storage;
// std::launder makes the pointer valid.
static pthread_mutex_t* Mutex(unsigned char* storage) {
  return std::launder(reinterpret_cast<pthread_mutex_t*>(storage));
}
static sem_t* Semaphore(unsigned char* storage) {
  return std::launder(reinterpret_cast<sem_t*>(storage));
}

// On the steady clock: setting the time of day neither shortens nor lengthens a wait.
static timespec Deadline(uint32_t milliseconds) {
  timespec end;
  clock_gettime(CLOCK_MONOTONIC, &end);
  end.tv_sec += milliseconds / 1000;
  end.tv_nsec += milliseconds % 1000 * 1000000L;
  // One carry is enough, as both parts are below a second: 1.8 s plus 1500 ms is first 2 s and
  // 1300000000 ns, then 3 s and 300000000 ns.
  if (end.tv_nsec >= 1000000000L) {
    end.tv_sec++;
    end.tv_nsec -= 1000000000L;
  }
  return end;
}

SystemMutex::SystemMutex() {
  static_assert(sizeof(pthread_mutex_t) <= sizeof(storage) && alignof(pthread_mutex_t) <= 8);
  auto* mutex = new (storage) pthread_mutex_t;
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  // The owner may lock again, and must then unlock as many times.
  pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
  // While a thread of higher priority waits, the owner runs at that priority and is not held up by
  // those in between.
  pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_INHERIT);
  if (pthread_mutex_init(mutex, &attributes) != 0) {
    // A kernel without priority inheritance: the lock still locks.
    pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_NONE);
    pthread_mutex_init(mutex, &attributes);
  }
  pthread_mutexattr_destroy(&attributes);
}

SystemMutex::~SystemMutex() {
  pthread_mutex_destroy(Mutex(storage));
}
void SystemMutex::Lock() {
  pthread_mutex_lock(Mutex(storage));
}
bool SystemMutex::TryLock() {
  // Also true when the calling thread holds the lock already, which then needs one more Unlock.
  return pthread_mutex_trylock(Mutex(storage)) == 0;
}
void SystemMutex::Unlock() {
  pthread_mutex_unlock(Mutex(storage));
}

SystemRobustMutex::SystemRobustMutex() {
  static_assert(sizeof(pthread_mutex_t) <= sizeof(storage));
  pthread_mutexattr_t attributes;
  pthread_mutexattr_init(&attributes);
  pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
  pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
  const int error = pthread_mutex_init(new (storage) pthread_mutex_t, &attributes);
  pthread_mutexattr_destroy(&attributes);
  // The attributes are destroyed first, since the destructor does not run after a throw from here.
  if (error != 0) throw std::system_error(error, std::generic_category());
}

SystemRobustMutex::~SystemRobustMutex() {
  pthread_mutex_destroy(Mutex(storage));
}

/// The thread sanitizer knows nothing of pthread_mutex_clocklock, and of dead owners only from the other functions.
static int LockFor(pthread_mutex_t* mutex, uint32_t milliseconds) {
#ifdef __SANITIZE_THREAD__
  int result;
  while ((result = pthread_mutex_trylock(mutex)) == EBUSY && milliseconds-- > 0) SleepMilliseconds(1);
  return result;
#else
  const timespec end = Deadline(milliseconds);
  return pthread_mutex_clocklock(mutex, CLOCK_MONOTONIC, &end);
#endif
}

bool SystemRobustMutex::Lock(uint32_t milliseconds) {
  pthread_mutex_t* mutex = Mutex(storage);
  const int result = milliseconds == 0xFFFFFFFF ? pthread_mutex_lock(mutex) : LockFor(mutex, milliseconds);
  // The last owner ended without unlocking, and the lock is ours now. Unless it is marked
  // consistent, the next Unlock would make it unusable for good.
  if (result == EOWNERDEAD) return pthread_mutex_consistent(mutex) == 0;
  return result == 0;
}

void SystemRobustMutex::Unlock() {
  pthread_mutex_unlock(Mutex(storage));
}

SystemSemaphore::SystemSemaphore() {
  static_assert(sizeof(sem_t) <= sizeof(storage) && alignof(sem_t) <= 8);
  // For threads of this process only, and empty: Take finds nothing until the first Add.
  sem_init(new (storage) sem_t, 0, 0);
}

SystemSemaphore::~SystemSemaphore() {
  sem_destroy(Semaphore(storage));
}
void SystemSemaphore::Add() {
  sem_post(Semaphore(storage));
}

bool SystemSemaphore::Take(uint32_t milliseconds) {
  sem_t* semaphore = Semaphore(storage);
  int result;
  if (milliseconds == 0) {
    // A signal handler may interrupt the call, which is no answer, so it is repeated.
    while ((result = sem_trywait(semaphore)) != 0 && errno == EINTR) {
    }
  } else if (milliseconds == 0xFFFFFFFF) {
    while ((result = sem_wait(semaphore)) != 0 && errno == EINTR) {
    }
  } else {
    const timespec end = Deadline(milliseconds);
    // The end is a fixed moment, so repeated calls do not lengthen the wait.
    while ((result = sem_clockwait(semaphore, CLOCK_MONOTONIC, &end)) != 0 && errno == EINTR) {
    }
#ifdef __SANITIZE_THREAD__
    if (result == 0) __tsan_acquire(semaphore);  // the sanitizer does not know sem_clockwait
#endif
  }
  return result == 0;
}
