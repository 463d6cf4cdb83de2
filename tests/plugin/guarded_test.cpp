/*
 * Checks that a mark set through a scope object holds for the thread that made the scope, whatever
 * another thread does with the same mark.
 */
#include "plugin/base/guarded.h"

#include <gtest/gtest.h>

#include <future>

TEST(ThreadMark, HoldsForEachThreadAlone) {
  ZThreadMark mark;
  // Held by a pointer so that it can end while the other thread's scope still stands.
  auto own = std::make_unique<ZThreadMark::Scope>(mark);
  std::promise<void> begun, ending;
  auto other = std::async(std::launch::async, [&] {
    EXPECT_FALSE(mark.IsSet());
    ZThreadMark::Scope scope(mark);
    begun.set_value();
    ending.get_future().wait();
    EXPECT_TRUE(mark.IsSet());
  });
  begun.get_future().wait();
  EXPECT_TRUE(mark.IsSet());
  own.reset();  // while the other one goes on
  ending.set_value();
  other.get();
  EXPECT_FALSE(mark.IsSet());
}
