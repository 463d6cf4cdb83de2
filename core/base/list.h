#pragma once

#include <memory>
#include <vector>

#include "core/base/string.h"

/// Throws "Index out of range.".
[[noreturn]] void ThrowIndexOutOfRange();

/// A list that owns its items. Pointers to items stay valid until the item is removed.
template <class T>
class ZList {
 public:
  int Count() const { return static_cast<int>(items.size()); }
  bool IsEmpty() const { return items.empty(); }

  T& operator[](int index) const {
    Check(index);
    return *items[index];
  }
  T* First() const { return items.empty() ? nullptr : items.front().get(); }
  T* Last() const { return items.empty() ? nullptr : items.back().get(); }

  T& Add(std::unique_ptr<T> item) { return *items.emplace_back(std::move(item)); }
  T& Insert(int index, std::unique_ptr<T> item) {
    if (index < 0 || index > Count()) ThrowIndexOutOfRange();
    return **items.insert(items.begin() + index, std::move(item));
  }
  void RemoveAt(int index) { Take(index); }
  /// Removes the item and hands it to the caller.
  std::unique_ptr<T> Take(int index) {
    Check(index);
    auto item = std::move(items[index]);
    items.erase(items.begin() + index);
    return item;
  }
  void Clear() { items.clear(); }

  /// -1 when the list does not hold it.
  int IndexOf(const T* item) const {
    for (int i = 0; i < Count(); i++)
      if (items[i].get() == item) return i;
    return -1;
  }

  auto begin() const { return items.begin(); }
  auto end() const { return items.end(); }

 private:
  void Check(int index) const {
    if (index < 0 || index >= Count()) ThrowIndexOutOfRange();
  }

  std::vector<std::unique_ptr<T>> items;
};

class ZStringList {
 public:
  int Count() const { return static_cast<int>(items.size()); }
  bool IsEmpty() const { return items.empty(); }
  const ZString& operator[](int index) const {
    if (index < 0 || index >= Count()) ThrowIndexOutOfRange();
    return items[index];
  }
  ZString& operator[](int index) {
    if (index < 0 || index >= Count()) ThrowIndexOutOfRange();
    return items[index];
  }

  void Add(ZString text) { items.push_back(std::move(text)); }
  void RemoveAt(int index) {
    if (index < 0 || index >= Count()) ThrowIndexOutOfRange();
    items.erase(items.begin() + index);
  }
  void Clear() { items.clear(); }

  /// The first text, or an empty one.
  ZString GetFirst() const { return items.empty() ? ZString() : items.front(); }
  ZString Join(const ZString& separator) const;
  /// Ignoring case and accents; equal texts keep their order.
  void Sort();
  /// Sorts only the texts from `first` to `last`, both included. Indices outside the list are brought into it.
  void Sort(int first, int last);
  /// Cleans a list of words for comparing names: letters and digits only, a number joins the word before it.
  void NormalizeWords();

  auto begin() const { return items.begin(); }
  auto end() const { return items.end(); }

 private:
  std::vector<ZString> items;
};
