#pragma once

#include <utility>

/// What moves a parameter shows its values in that parameter's units, and asks it for their texts. That parameter may
/// ask on, and in a circle. A guard lives while this thread asks: whoever finds its own one set answers in its own
/// units.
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
