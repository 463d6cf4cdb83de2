#pragma once

#include <span>

#include "core/base/string.h"

/// The names of an enumeration, in the order of its values: what files hold and what users read.
///
///     enum class ZThreadPriority { Idle, Lowest, ... };
///     constexpr const char* names[] = {"Idle", "Lowest", ...};
///     const ZEnumNames ThreadPriorityNames{names, 3};
class ZEnumNames {
 public:
  /// `fallback` is what an empty or unknown name gives. With `unknownThrows` only the empty one does.
  constexpr explicit ZEnumNames(std::span<const char* const> names, int fallback = 0,
                                const char* unknownThrows = nullptr)
      : names(names), fallback(fallback), unknownThrows(unknownThrows) {}

  int Count() const { return static_cast<int>(names.size()); }
  /// Values outside the enumeration give the fallback's name.
  ZString GetName(int value) const;
  /// Ignores case. Throws the given message, with the name in {0}, when the enumeration has one.
  int Parse(const ZString& name) const;
  /// -1 for an unknown name.
  int Find(const ZString& name) const;

 private:
  std::span<const char* const> names;
  int fallback;
  const char* unknownThrows;
};
