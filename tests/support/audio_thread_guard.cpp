#include "tests/support/audio_thread_guard.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <malloc.h>
#include <pthread.h>
#include <stdarg.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <array>
#include <cstdio>
#include <cstdlib>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define GUARD_AVAILABLE 0
#else
#define GUARD_AVAILABLE 1
#endif

namespace {

// The order is that of KindNames, and KindCount must stay last, as it sizes the arrays.
enum Kind { Allocation, Release, File, Lock, KindCount };
constexpr const char* KindNames[KindCount] = {"allocates", "frees", "opens a file", "takes a lock"};

/// What a thread has done. Plain data: it is written inside malloc.
struct Record {
  bool watching = false;
  std::array<int, KindCount> counts{};
  std::array<const ZLock*, 8> allowedLocks{};
  // Filled from the front, so at most eight locks can become known, whatever number the guard
  // allows.
  std::array<const void*, 8> knownLocks{};
  int freeLocks = 0;  // how many more locks may become known
  std::array<void*, 16> callers{};
  int callerCount = 0;
};
// The initial-exec model needs no allocation on a thread's first access.
thread_local Record record __attribute__((tls_model("initial-exec")));

[[maybe_unused]] void Notice(Kind kind) {
  if (!record.watching) return;
  record.watching = false;  // backtrace() may do the same
  // One stack is kept for all kinds together. If a thread allocates and then frees, both are
  // counted, but the stack is that of the allocation.
  if (record.counts[kind]++ == 0 && record.callerCount == 0)
    record.callerCount = backtrace(record.callers.data(), static_cast<int>(record.callers.size()));
  record.watching = true;
}

[[maybe_unused]] void NoticeLock(const void* mutex) {
  if (!record.watching) return;
  const auto address = reinterpret_cast<uintptr_t>(mutex);
  for (const ZLock* lock : record.allowedLocks) {
    // The mutex is a part of a ZLock, and its place in there is not known here, so any address
    // within the object counts as that lock.
    const auto begin = reinterpret_cast<uintptr_t>(lock);
    if (lock && address >= begin && address < begin + sizeof(ZLock)) return;
  }
  // With two free locks, the sequence A, B, A, C makes A and B known, lets A pass again, and
  // notices C. Once no free lock is left, the loop just runs to the end.
  for (const void*& known : record.knownLocks) {
    if (known == mutex) return;
    if (!known && record.freeLocks > 0) {
      record.freeLocks--;
      known = mutex;
      return;
    }
  }
  Notice(Lock);
}

}  // namespace

AudioThreadGuard::AudioThreadGuard(std::string& forbidden, std::initializer_list<const ZLock*> allowed)
    : forbidden(forbidden) {
  // The record belongs to the thread, not to the guard. A second guard within the scope of the
  // first would wipe what that one has seen, so a thread may have only one at a time.
  record = {};
  std::copy_n(allowed.begin(), std::min(allowed.size(), record.allowedLocks.size()), record.allowedLocks.begin());
  Start();
}

AudioThreadGuard::AudioThreadGuard(std::string& forbidden, int allowedLocks) : forbidden(forbidden) {
  record = {};
  record.freeLocks = allowedLocks;
  Start();
}

void AudioThreadGuard::Start() {
  void* first[1];
  // The first call of backtrace() can load a library and allocate, which must not be taken for the
  // doing of the test, so it comes before the watch.
  backtrace(first, 1);  // loads what it needs
  record.watching = true;
}

AudioThreadGuard::~AudioThreadGuard() {
  // Comes first, as building the text below allocates.
  record.watching = false;
  forbidden.clear();
  for (int kind = 0; kind < KindCount; kind++)
    if (record.counts[kind] > 0)
      forbidden += std::string(KindNames[kind]) + " (" + std::to_string(record.counts[kind]) + " times)\n";
  if (record.callerCount == 0) return;
  char** names = backtrace_symbols(record.callers.data(), record.callerCount);
  for (int i = 0; i < record.callerCount; i++) forbidden += std::string("  ") + names[i] + "\n";
  // The names lie in one block together with their array, so a single free releases them all.
  std::free(names);
}

bool AudioThreadGuard::IsAvailable() {
  return GUARD_AVAILABLE;
}

#if GUARD_AVAILABLE

// In place of the C library's functions, for the whole process.

#define STAND_IN extern "C" __attribute__((visibility("default")))

extern "C" {
void* __libc_malloc(size_t);
void* __libc_calloc(size_t, size_t);
void* __libc_realloc(void*, size_t);
void* __libc_memalign(size_t, size_t);
void __libc_free(void*);
}

// For CountHeapBytes. The C library's own figure includes freed blocks that each thread keeps for itself.
static std::atomic<size_t> allocatedBytes{0};

extern "C" size_t CountAllocatedBytes() {
  return allocatedBytes;
}

// Counts the usable size rather than the requested one, because that is what Discount can still
// find out when the block is freed. A failed allocation is null and adds 0.
static void* Count(void* memory) {
  allocatedBytes.fetch_add(malloc_usable_size(memory), std::memory_order_relaxed);
  return memory;
}

static void Discount(void* memory) {
  allocatedBytes.fetch_sub(malloc_usable_size(memory), std::memory_order_relaxed);
}

STAND_IN void* malloc(size_t size) {
  Notice(Allocation);
  return Count(__libc_malloc(size));
}

STAND_IN void* calloc(size_t count, size_t size) {
  Notice(Allocation);
  return Count(__libc_calloc(count, size));
}

STAND_IN void* realloc(void* memory, size_t size) {
  Notice(Allocation);
  // Must be read first, since the old block may be gone after the call.
  const size_t before = malloc_usable_size(memory);
  void* const result = __libc_realloc(memory, size);
  if (result || size == 0) allocatedBytes.fetch_sub(before, std::memory_order_relaxed);  // else the old block lives on
  return Count(result);
}

STAND_IN void* memalign(size_t alignment, size_t size) {
  Notice(Allocation);
  return Count(__libc_memalign(alignment, size));
}

STAND_IN void* aligned_alloc(size_t alignment, size_t size) {
  return memalign(alignment, size);
}

STAND_IN int posix_memalign(void** memory, size_t alignment, size_t size) {
  *memory = memalign(alignment, size);
  return *memory ? 0 : ENOMEM;
}

STAND_IN void free(void* memory) {
  // Freeing null does nothing, so it is not held against the thread.
  if (memory) Notice(Release);
  // Before the release, as the size of a freed block can't be asked for.
  Discount(memory);
  __libc_free(memory);
}

STAND_IN int openat(int directory, const char* path, int flags, ...) {
  Notice(File);
  va_list arguments;
  va_start(arguments, flags);
  // The mode is only passed along with certain flags, and reading an argument that was not passed
  // is undefined.
  const int mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(arguments, int) : 0;
  va_end(arguments);
  return static_cast<int>(syscall(SYS_openat, directory, path, flags, mode));
}

STAND_IN int open(const char* path, int flags, ...) {
  va_list arguments;
  va_start(arguments, flags);
  const int mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(arguments, int) : 0;
  va_end(arguments);
  // Noticed in openat, hence not here, which would count it twice.
  return openat(AT_FDCWD, path, flags, mode);
}

STAND_IN int open64(const char* path, int flags, ...) __attribute__((alias("open")));

STAND_IN FILE* fopen(const char* path, const char* mode) {
  Notice(File);
  static const auto next = reinterpret_cast<FILE* (*)(const char*, const char*)>(dlsym(RTLD_NEXT, "fopen"));
  return next(path, mode);
}

STAND_IN FILE* fopen64(const char* path, const char* mode) __attribute__((alias("fopen")));

STAND_IN int pthread_mutex_lock(pthread_mutex_t* mutex) noexcept {
  // Before locking, and whether or not the thread would have to wait: taking the lock is enough to
  // be noticed.
  NoticeLock(mutex);
  // Not a static of the ordinary kind: its own guard could need this function.
  static std::atomic<int (*)(pthread_mutex_t*)> next{nullptr};
  auto function = next.load(std::memory_order_relaxed);
  if (!function) {
    function = reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_NEXT, "pthread_mutex_lock"));
    // Threads that get here at the same time look up the same address, so it does not matter whose
    // store is the last.
    next.store(function, std::memory_order_relaxed);
  }
  return function(mutex);
}

#endif
