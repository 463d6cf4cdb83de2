#pragma once

#include <thread>
#include <type_traits>

/// Runs the body of a function that a host calls: nothing thrown inside ever reaches the host, which gets `failure`
/// instead.
///
///     return Guarded(kResultFalse, [&] { plugin->InitProcessing(); return kResultOk; });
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

/// Tells whether the calling thread is inside a call that may come back to us. Other threads see it unset.
class ZThreadMark {
 public:
  class Scope {
   public:
    explicit Scope(ZThreadMark& mark) : mark(mark), before(mark.thread.exchange(std::this_thread::get_id())) {}
    ~Scope() { mark.thread = before; }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    ZThreadMark& mark;
    std::thread::id before;
  };

  bool IsSet() const { return thread.load(std::memory_order_relaxed) == std::this_thread::get_id(); }

 private:
  std::atomic<std::thread::id> thread{};
};
