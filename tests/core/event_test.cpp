/*
 * Exercises events, targets and the processor together: handlers are attached to an event on
 * behalf of a target, Fire runs them at once, and Post queues a record that waits for
 * ProcessEvents. Much of the checking goes through one shared string that handlers append to, so a
 * single comparison shows who was called, with which number and in what order. The tests on
 * several threads let targets and events die while a handler runs or a record is still queued.
 */
#include "core/threads/event.h"

#include <gtest/gtest.h>

#include <thread>

#include "core/base/exception.h"
#include "core/threads/semaphore.h"

namespace {

struct ZOnNumberParams : ZEventParams {
  int number = 0;
};
using NumberEvent = ZEvent<ZOnNumberParams>;

// Writes down what it hears: its name and the number.
struct Listener : ZEventTarget {
  Listener(char name, std::string& heard) : name(name), heard(heard) {}
  void Hear(ZOnNumberParams& params) { heard += name + std::to_string(params.number) + " "; }
  char name;
  std::string& heard;
};

// Sets the number and leaves the inherited processor and sender at their defaults.
ZOnNumberParams Number(int number) {
  ZOnNumberParams params;
  params.number = number;
  return params;
}

// Members are destroyed in reverse order: the listeners go first, then the events they are
// attached to, then the processor, and last the string that the listeners refer to.
struct EventTest : testing::Test {
  std::string heard;
  ZEventProcessor processor;
  NumberEvent event, other;
  Listener a{'a', heard}, b{'b', heard}, c{'c', heard};
};

TEST_F(EventTest, PostedRecordsComeInOneOrderAndFiredOnesAtOnce) {
  EXPECT_FALSE(event.Post(processor, Number(0)));  // nobody listens
  event.AddHandler(&a, &Listener::Hear);
  event.AddHandler(&b, &Listener::Hear);
  other.AddHandler(&c, &Listener::Hear);
  EXPECT_TRUE(event.Post(processor, Number(1)));
  EXPECT_TRUE(other.Post(processor, Number(2)));
  EXPECT_TRUE(event.Post(processor, Number(3)));
  // Three records are queued by now, yet 4 is heard before them. The queue keeps one order across
  // both events, hence c2 between 1 and 3 afterwards.
  event.Fire(Number(4));
  EXPECT_EQ(heard, "a4 b4 ");
  processor.ProcessEvents();
  EXPECT_EQ(heard, "a4 b4 a1 b1 c2 a3 b3 ");
}

TEST_F(EventTest, ARecordTellsItsProcessorAndSender) {
  std::vector<std::pair<ZEventProcessor*, void*>> seen;
  event.AddHandler(&a, [&](ZOnNumberParams& params) { seen.push_back({params.processor, params.sender}); });
  event.Fire(this);
  // The inner braces fill the base part, processor and then sender. The processor is left null
  // here, and the second expectation shows that posting fills it in while the sender stays as
  // given.
  event.Post(processor, {{nullptr, this}});
  processor.ProcessEvents();
  ASSERT_EQ(seen.size(), 2u);
  EXPECT_EQ(seen[0], std::make_pair(static_cast<ZEventProcessor*>(nullptr), static_cast<void*>(this)));
  EXPECT_EQ(seen[1], std::make_pair(&processor, static_cast<void*>(this)));
}

TEST_F(EventTest, NoEventReachesADestroyedTarget) {
  auto dying = std::make_unique<Listener>('x', heard);
  auto dyingEvent = std::make_unique<NumberEvent>();
  event.AddHandler(dying.get(), &Listener::Hear);
  event.AddHandler(&a, &Listener::Hear);
  // Attached twice, on both sides of a, so both attachments have to go while the one between them
  // stays.
  event.AddHandler(dying.get(), &Listener::Hear);
  dyingEvent->AddHandler(&b, &Listener::Hear);
  event.Post(processor, Number(1));
  dyingEvent->Post(processor, Number(2));
  other.AddHandler(&c, &Listener::Hear);
  other.Post(processor, Number(3));
  // Drops record 3, which was already queued, but not the handler: record 4, posted afterwards,
  // still reaches c.
  other.CancelQueued();
  other.Post(processor, Number(4));
  // Both die between posting and processing. Record 1 then reaches a alone, and record 2 vanishes
  // with its event although its listener b is alive.
  dying.reset();
  dyingEvent.reset();
  processor.ProcessEvents();
  EXPECT_EQ(heard, "a1 c4 ");
}

TEST_F(EventTest, HandlersMayChangeTheListWhileItRuns) {
  auto dying = std::make_unique<Listener>('x', heard);
  bool first = true;
  event.AddHandler(&a, [&](ZOnNumberParams&) {
    heard += "! ";
    // exchange returns the old value, so what follows runs on the first call alone. A second run
    // would remove b again, and the firing below needs b.
    if (!std::exchange(first, false)) return;
    event.RemoveTarget(&b);
    dying.reset();
    event.AddHandler(&a, [&](ZOnNumberParams&) { heard += "new "; });
  });
  event.AddHandler(&b, &Listener::Hear);
  event.AddHandler(dying.get(), &Listener::Hear);
  event.AddHandler(&c, &Listener::Hear);
  event.Post(processor, Number(1));
  processor.ProcessEvents();  // who joins during a delivery hears the next one
  EXPECT_EQ(heard, "! c1 ");
  heard.clear();
  // The list is now the first handler, c, "new" and this one. Firing 2 runs them in that order,
  // and this one appends b's Hear, which the same firing still reaches: "! c2 new b2 ".
  event.AddHandler(&b, [&](ZOnNumberParams&) { event.AddHandler(&b, &Listener::Hear); });
  event.Fire(Number(2));  // who joins during a firing hears it
  EXPECT_EQ(heard, "! c2 new b2 ");
}

TEST_F(EventTest, AHandlerMayDestroyTheEvent) {
  auto dying = std::make_unique<NumberEvent>();
  // Destroys the event in the middle of its own delivery: b, next in the list, must not be called,
  // and record 2 goes too.
  dying->AddHandler(&a, [&](ZOnNumberParams&) { dying.reset(); });
  dying->AddHandler(&b, &Listener::Hear);
  dying->Post(processor, Number(1));
  dying->Post(processor, Number(2));
  processor.ProcessEvents();
  EXPECT_EQ(heard, "");
  EXPECT_EQ(dying, nullptr);
}

TEST_F(EventTest, ProcessingInsideAHandlerDeliversEachRecordOnce) {
  event.AddHandler(&a, [&](ZOnNumberParams& params) {
    heard += "<" + std::to_string(params.number);
    if (params.number == 1) {
      event.Post(processor, Number(3));
      // Record 1 has left the queue already, so the inner call finds 2 and 3 and delivers them
      // inside the brackets of 1. The outer call then has nothing left to do.
      processor.ProcessEvents();
    }
    heard += ">";
  });
  event.Post(processor, Number(1));
  event.Post(processor, Number(2));
  processor.ProcessEvents();
  EXPECT_EQ(heard, "<1<2><3>>");
}

TEST_F(EventTest, AHandlerThatThrowsCostsOnlyItsOwnRecord) {
  event.AddHandler(&a, [](ZOnNumberParams& params) {
    if (params.number == 1) throw ZException("no");
  });
  event.AddHandler(&b, &Listener::Hear);
  event.Post(processor, Number(1));
  event.Post(processor, Number(2));
  // The exception leaves ProcessEvents with record 1 used up before b heard it. Record 2 stays
  // queued, and the next call delivers it.
  EXPECT_THROW(processor.ProcessEvents(), ZException);
  processor.ProcessEvents();
  EXPECT_EQ(heard, "b2 ");
}

TEST_F(EventTest, JobsRunInTheirTurnUnlessTheirOwnerIsGone) {
  event.AddHandler(&a, &Listener::Hear);
  auto dying = std::make_unique<Listener>('x', heard);
  event.Post(processor, Number(1));
  processor.Post([&] { heard += "job "; });
  // A job with an owner is dropped when the owner dies first. Jobs share the queue with event
  // records, so the others run between a1 and a2.
  processor.Post(*dying, [&] { heard += "never "; });
  processor.Post(a, [&] { heard += "owned "; });
  event.Post(processor, Number(2));
  dying.reset();
  processor.ProcessEvents();
  EXPECT_EQ(heard, "a1 job owned a2 ");
}

TEST(EventThreadsTest, ATargetWaitsForItsHandlerOnAnotherThread) {
  struct Target : ZEventTarget {
    // Detaching must happen in this body: the text is destroyed right after it and before the base
    // destructor runs, so waiting there would be too late for a handler that still reads the text.
    ~Target() override { DetachEvents(); }
    std::string text = "alive";
  };
  ZEvent<ZOnNotifyParams> event;
  ZSemaphore entered;
  std::string seen;
  auto target = std::make_unique<Target>();
  // The handler gets its own plain pointer, because the main thread changes the unique_ptr while
  // the handler runs.
  event.AddHandler(target.get(), [&, t = target.get()](ZOnNotifyParams&) {
    entered.Unlock();
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    seen = t->text;
  });
  std::thread firing([&] { event.Fire(nullptr); });
  // Returns once the handler has started, so the reset below meets it in its sleep.
  entered.Lock();
  target.reset();
  // Reading this before the join is sound just because the reset returns after the handler has
  // ended.
  EXPECT_EQ(seen, "alive");
  firing.join();
}

// The last handle of a target goes with the job that held it, while the target's handler runs on another thread. That
// handler can end only when nobody waits for it with the events' lock in hand.
TEST(EventThreadsTest, JobCapturesAreDestroyedOutsideTheLock) {
  ZEventProcessor processor;
  ZEvent<ZOnNotifyParams> event;
  auto target = std::make_shared<ZEventTarget>();
  ZSemaphore entered;
  event.AddHandler(target.get(), [&](ZOnNotifyParams&) {
    entered.Unlock();
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
  });
  std::thread firing([&] { event.Fire(nullptr); });
  entered.Lock();
  // Moving leaves the test without a handle, so destroying the job destroys the target.
  processor.Post([held = std::move(target)] {});
  processor.ProcessEvents();
  // The target is gone, and it has taken its handler off the event.
  EXPECT_FALSE(event.HasHandlers());
  firing.join();
}

// Four threads post, attach and die while one delivers: for the sanitizers, and nothing may be lost.
TEST(EventThreadsTest, AnyThreadPostsWhileOneDelivers) {
  ZEventProcessor processor;
  ZEvent<ZOnNotifyParams> event;
  ZEventTarget counter;
  // A plain int will do, since the handler runs inside ProcessEvents, which this thread alone
  // calls.
  int delivered = 0;
  event.AddHandler(&counter, [&](ZOnNotifyParams&) { delivered++; });
  std::atomic<int> running{4};
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; i++)
    threads.emplace_back([&] {
      for (int n = 0; n < 500; n++) {
        // Declared before the target so that it outlives it: a handler may still be counting while
        // the target is being destroyed.
        int hits = 0;
        ZEventTarget passing;
        ZEvent<ZOnNotifyParams> brief;
        event.AddHandler(&passing, [&hits](ZOnNotifyParams&) { hits++; });
        brief.AddHandler(&counter, [](ZOnNotifyParams&) {});
        brief.Post(processor, {});
        event.Post(processor, {});
      }
      running--;
    });
  while (running > 0) processor.ProcessEvents();
  // The last pass may have ended before the final posts came in. Once the counter reads zero
  // everything is posted, so one more pass brings the total to 4 * 500 = 2000.
  processor.ProcessEvents();
  for (auto& thread : threads) thread.join();
  EXPECT_EQ(delivered, 2000);
}

}  // namespace
