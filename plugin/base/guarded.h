#pragma once

#include <algorithm>
#include <atomic>
#include <thread>
#include <type_traits>

/// Runs the body of a function that a host calls: nothing thrown inside ever reaches the host, which gets `failure`
/// instead.
///
///     return Guarded(False, [&] { plugin->InitProcessing(); return Ok; });
template <class Result, class Body>
Result Guarded(Result failure, Body&& body) noexcept {
  try {
    return body();
  } catch (...) {
    return failure;
  }
}
template <class Body>
void Guarded(Body&& body) noexcept {
  try {
    body();
  } catch (...) {
  }
}

/// A re-entrancy marker: tells whether the calling thread is inside a host call that may call back. Other threads see
/// it unset. Beyond eight threads at once, further ones are not marked.
class ZThreadMark {
 public:
  class Scope {
   public:
    explicit Scope(ZThreadMark& mark) {
      for (auto& place : mark.threads) {
        std::thread::id none;
        if (!place.compare_exchange_strong(none, std::this_thread::get_id())) continue;
        own = &place;
        return;
      }
    }
    ~Scope() {
      if (own) *own = std::thread::id();
    }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    std::atomic<std::thread::id>* own = nullptr;
  };

  bool IsSet() const {
    return std::any_of(std::begin(threads), std::end(threads),
                       [](const auto& thread) { return thread == std::this_thread::get_id(); });
  }

 private:
  std::atomic<std::thread::id> threads[8]{};
};
