#pragma once

#include <utility>

/// Recursion guard for value texts. A modulator or multiparameter formats values in the units of its target, which may
/// do the same, even in a cycle. A guard lives while this thread asks a target; an object that finds its own guard set
/// answers in its own units.
class ZTextGuard {
 public:
  /// `asker` is known by its address alone.
  explicit ZTextGuard(const void* asker) : asker(asker), outer(std::exchange(innermost, this)) {}
  ~ZTextGuard() { innermost = outer; }
  ZTextGuard(const ZTextGuard&) = delete;
  ZTextGuard& operator=(const ZTextGuard&) = delete;

  static bool IsSet(const void* asker) {
    for (const ZTextGuard* guard = innermost; guard; guard = guard->outer)
      if (guard->asker == asker) return true;
    return false;
  }

 private:
  static inline thread_local const ZTextGuard* innermost = nullptr;
  const void* const asker;
  const ZTextGuard* const outer;
};
