/*
 * Sends short counted sequences through the delays, so that the output shows which stored sample
 * came out. A delay keeps its waiting samples when its length changes or another one takes over,
 * and the queue delays by as many samples as it holds.
 */
#include "dsp/filters/delay_line.h"

#include <gtest/gtest.h>

#include "dsp/filters/sample_queue.h"

namespace {

using Floats = std::vector<float>;

TEST(DelayLine, DelaysAndStretches) {
  ZAudioFilters::Delay delay;
  EXPECT_TRUE(delay.SetLength(3));
  Floats x = {1, 2, 3, 4};
  delay.Process(x.data(), x.data(), 4);
  EXPECT_EQ(x, (Floats{0, 0, 0, 1}));
  // 2, 3 and 4 wait: they fill a longer line in straight lines, a shorter one with their ends.
  ZAudioFilters::Delay squeezed = delay;
  // SetLength tells whether the length changed; further down, 0 is raised to 1.
  EXPECT_TRUE(delay.SetLength(5));
  EXPECT_FALSE(delay.SetLength(5));
  x.assign(6, 9);
  delay.Process(x.data(), x.data(), 6);
  EXPECT_EQ(x, (Floats{2, 2.5f, 3, 3.5f, 4, 9}));
  EXPECT_TRUE(squeezed.SetLength(2));
  x.assign(2, 0);
  squeezed.Process(x.data(), x.data(), 2);
  EXPECT_EQ(x, (Floats{2, 4}));
  EXPECT_TRUE(squeezed.SetLength(0));
  EXPECT_EQ(squeezed.Length(), 1);
}

// The old line holds 2, 3, 4, 5. A shorter one starts with the newest, 4 and 5 for length 2; one
// of length 6 puts their mirror image 4, 3 in front.
TEST(DelayLine, TakesOverTheNewestSamples) {
  for (const auto& [length, expected] :
       {std::pair(2, Floats{4, 5, 6, 7}), {4, {2, 3, 4, 5}}, {6, {4, 3, 2, 3}}, {1, {5, 6, 7, 8}}}) {
    ZAudioFilters::Delay old, next;
    old.SetLength(4);
    next.SetLength(length);
    Floats x = {1, 2, 3, 4, 5};
    old.Process(x.data(), x.data(), 5);
    next.GoOnFrom(old);
    x = {6, 7, 8, 9};
    next.Process(x.data(), x.data(), 4);
    EXPECT_EQ(x, expected) << length;
  }
}

TEST(SampleQueue, DelaysByItsContentAndRefusesToReadMore) {
  ZArrayQueue<float> queue;
  queue.AppendZeros(3);
  Floats x = {1, 2, 3, 4};
  for (int done : {0, 2}) queue.DelayThrough(&x[done], &x[done], 2);
  EXPECT_EQ(x, (Floats{0, 0, 0, 1}));
  // The refused read takes nothing out: the next one still finds 2, 3, 4.
  EXPECT_THROW(queue.Read(x.data(), 4), ZException);
  queue.Read(x.data(), 3);
  EXPECT_EQ(x, (Floats{2, 3, 4, 1}));
  EXPECT_EQ(queue.Count(), 0);
}

}  // namespace
