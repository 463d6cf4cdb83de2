#pragma once

#include <type_traits>
#include <utility>

#include "core/base/relaxed.h"

/// The storage of a value or a control: its own copy, or a bound variable, which must outlive it.
///
///     ZValuePercents own(0.5), bound(&settings.depth);
///
/// The variable may be of another type than T: an enumeration, a float, a ZRelaxed that other threads read.
template <class T>
class ZValueStorage {
 public:
  /// Neither a value nor a variable: see Assign.
  ZValueStorage() : given(false) {}
  template <class V>
  requires(std::is_arithmetic_v<V> || std::is_enum_v<V> || std::is_same_v<V, T>) ZValueStorage(V own)
      : own(static_cast<T>(own)) {}
  template <class V>
  ZValueStorage(V* variable)
      : variable(variable),
        get([](const void* from) { return static_cast<T>(*static_cast<const V*>(from)); }),
        set([](void* to, T value) { *static_cast<V*>(to) = static_cast<V>(value); }) {}
  template <class V>
  ZValueStorage(ZRelaxed<V>* variable)
      : variable(variable),
        get([](const void* from) { return static_cast<T>(static_cast<const ZRelaxed<V>*>(from)->Get()); }),
        set([](void* to, T value) { *static_cast<ZRelaxed<V>*>(to) = static_cast<V>(value); }) {}

  T Get() const { return variable ? get(variable) : own; }
  void Set(T value) {
    if (variable)
      set(variable, value);
    else
      own = value;
  }

  /// How controls take a new state. A variable is bound; a value is written to the storage in use, which may be a bound
  /// variable; with neither (`{}`) the own copy is used again. True when the binding or the value changed.
  bool Assign(const ZValueStorage& other) {
    if (other.variable || !other.given) {
      get = other.get;
      set = other.set;
      return std::exchange(variable, other.variable) != other.variable;
    }
    if (Get() == other.own) return false;
    Set(other.own);
    return true;
  }
  bool IsBound() const { return variable != nullptr; }

 private:
  T own{};
  bool given = true;
  void* variable = nullptr;
  T (*get)(const void*) = nullptr;
  void (*set)(void*, T) = nullptr;
};
