/*
 * Tests how edits and editor sizes travel from the plug-in to the host. Calls are sent from the
 * test or the GUI thread, wait in a queue and reach a callback when the host's thread flushes it
 * or a courier thread steps in. The fixture's callback notes what arrived and on which thread, so
 * tests can check order, merging and gestures. Further tests cover values that the host sends
 * back, key translation and the link between a view and its model.
 */
#include "plugin/host/host_calls.h"

#include <poll.h>

#include <condition_variable>
#include <future>

#include "core/threads/event_thread.h"
#include "core/threads/view_slot.h"
#include "platform/clock.h"
#include "platform/ready_signal.h"
#include "plugin/host/host_keys.h"

namespace {

using Kind = ZHostCall::Kind;

struct HostCalls : testing::Test {
  struct Heard {
    ZHostCall call;
    std::thread::id thread;
    bool onGuiThread;
  };

  void SendFromGuiThread(std::vector<ZHostCall> sent) {
    // Waiting for the promise keeps the variables captured by reference alive until the GUI thread
    // has used them.
    std::promise<void> done;
    GlobalEventProcessor.Post([&] {
      for (const ZHostCall& call : sent) calls.Send(call);
      done.set_value();
    });
    done.get_future().wait();
  }
  void WaitFor(size_t count) {
    std::unique_lock hold(lock);
    // The time limit turns a lost call into a failed test instead of one that hangs.
    EXPECT_TRUE(changed.wait_for(hold, std::chrono::seconds(20), [&] { return heard.size() >= count; }));
  }

  // Runs on whichever thread delivers, hence the lock. The letters rely on the order begin, edit,
  // end of the kinds, so one edit of parameter 3 reads "b3e3x3".
  void Hear(const ZHostCall& call) {
    const std::lock_guard hold(lock);
    if (call.kind <= Kind::EndEdit) gestures += "bex"[static_cast<int>(call.kind)] + std::to_string(call.identifier);
    if (call.kind == Kind::BeginEdit || call.kind == Kind::EndEdit) return;
    heard.push_back({call, std::this_thread::get_id(), IsEventThread()});
    changed.notify_all();
  }

  ZEventThreadUser guiThread;
  std::mutex lock;
  std::condition_variable changed;
  std::vector<Heard> heard;  // without the frames of gestures
  std::string gestures;      // a letter and a parameter for each begin, edit and end
  // Declared last and so destroyed first, while the lock and the lists that its callback uses
  // still exist.
  ZHostCalls calls{8, [this](const ZHostCall& call) { Hear(call); }};
};

bool IsSet(const ReadySignal& signal) {
  // A timeout of 0 makes this a look at the signal without waiting, and polling does not reset it.
  pollfd descriptor{signal.GetDescriptor(), POLLIN, 0};
  return poll(&descriptor, 1, 0) == 1;
}

TEST_F(HostCalls, RunLoopDeliversInOrderOnItsOwnThread) {
  ReadySignal signal;
  calls.StartQueueing(&signal);
  SendFromGuiThread({{Kind::Edit, 3, 0.25},
                     {.kind = Kind::ResizeEditor, .size = {10, 10}},
                     {Kind::Edit, 3, 0.5},
                     {.kind = Kind::ResizeEditor, .size = {20, 30}}});
  EXPECT_TRUE(IsSet(signal));
  EXPECT_TRUE(heard.empty());
  // Runs the callback on the calling thread and clears the signal.
  calls.Flush();
  EXPECT_FALSE(IsSet(signal));
  ASSERT_EQ(heard.size(), 3u) << "every edit, but only the last size";
  EXPECT_EQ(heard[0].call.value, 0.25);
  EXPECT_EQ(heard[1].call.value, 0.5);
  EXPECT_EQ(heard[2].call.size, (ZPoint{20, 30}));
  for (const Heard& one : heard) EXPECT_TRUE(one.thread == std::this_thread::get_id());
  calls.StopQueueing();
}

TEST_F(HostCalls, EveryEditLiesInOneGestureAndADragIsOneForEachParameter) {
  ReadySignal signal;
  calls.StartQueueing(&signal);
  const auto take = [&] {
    calls.Flush();
    return std::exchange(gestures, {});
  };
  calls.Send({Kind::Edit, 3, 0.1});
  EXPECT_EQ(take(), "b3e3x3");
  calls.SetDragging(true);
  // Parameter 3 begins its gesture once and 4 at its own first edit. Both stay open until the drag
  // ends.
  for (const int parameter : {3, 3, 4}) calls.Send({Kind::Edit, parameter, 0.2});
  EXPECT_EQ(take(), "b3e3e3b4e4");
  std::async(std::launch::async, [&] { calls.Send({Kind::Edit, 3, 0.3}); }).get();  // as a preset does
  calls.SetDragging(false);
  // Ending a drag twice must not send a second end for either parameter.
  calls.SetDragging(false);
  EXPECT_EQ(take(), "e3x3x4");
  calls.StopQueueing();
}

TEST_F(HostCalls, CourierServesHostsWithoutIdleCallsAndLeavesSizesToTheHostsThread) {
  for (bool editorIsOpen : {false, true}) {
    if (editorIsOpen) calls.StartQueueing();
    SendFromGuiThread({{.kind = Kind::ResizeEditor, .size = {10, 10}}, {Kind::Edit, 3, 0.25}});
    // The count covers both rounds, with one edit in each. The sizes never count, since the
    // courier does not deliver them.
    WaitFor(1 + editorIsOpen);
    EXPECT_EQ(heard.back().call.kind, Kind::Edit);
    EXPECT_FALSE(heard.back().onGuiThread);
  }
}

TEST_F(HostCalls, WhatOnlyTheHostsThreadMayDeliverWaitsForItAndKeepsTheNewestValues) {
  ZHostCalls patient(
      8, [this](const ZHostCall& call) { Hear(call); }, ZHostCalls::Delivery::FlushOnly);
  const auto take = [&] {
    patient.Flush();
    return std::exchange(gestures, {});
  };
  const auto send = [&](int parameter, double value) { patient.Send({Kind::Edit, parameter, value}); };
  for (const bool editorIsOpen : {false, true}) {
    if (editorIsOpen) patient.StartQueueing();
    heard.clear();
    // Six edits wait but each parameter has one place, so the host gets 0.3 for both and none of
    // the older values.
    for (const double value : {0.1, 0.2, 0.3})
      for (const int parameter : {3, 4}) send(parameter, value);
    EXPECT_EQ(gestures, "");
    EXPECT_EQ(take(), "b3e3x3b4e4x4");
    EXPECT_EQ(heard.at(0).call.value, 0.3);
  }

  send(3, 0.1);
  patient.SetDragging(true);
  send(3, 0.2);
  send(4, 0.2);
  EXPECT_EQ(take(), "b3e3b4e4") << "the drag keeps the gesture open";
  send(3, 0.3);
  patient.SetDragging(false);
  // Sent after the drag but before a flush, so it replaces the waiting 0.3 and goes out within the
  // gesture that is still open.
  send(3, 0.4);
  EXPECT_EQ(take(), "e3x3x4");
}

TEST_F(HostCalls, WithSpacingTheHostGetsTheNewestValuesOfTheUserAndOfModulatorsAndLosesNone) {
  constexpr uint32_t AnHour = 3'600'000;
  for (const uint32_t spacing : {1u, AnHour}) {
    ZHostCalls spaced(8, [this](const ZHostCall& call) { Hear(call); });
    ReadySignal signal;
    spaced.spacing = spacing;
    spaced.StartQueueing(&signal);
    // A bare edit has no begin or end around it.
    for (const int parameter : {3, 4, 4}) spaced.SendBareEdit(parameter, 0.1);
    spaced.SetDragging(true);
    for (const double value : {0.2, 0.3}) spaced.Send({Kind::Edit, 3, value});
    spaced.SetDragging(false);
    if (spacing == AnHour) {
      spaced.Flush();
      EXPECT_EQ(gestures, "");
      EXPECT_TRUE(IsSet(signal)) << "the run loop asks again";
      EXPECT_TRUE(spaced.IsOutdated(3, 0.5)) << "the host plays on, since it knows of no drag";
      // The hour has not passed, so stopping has to hand over what still waits, or the last value
      // of the drag would be lost.
      spaced.StopQueueing();  // the editor closes right after a drag
    } else {
      // Longer than the spacing of one millisecond, so the flush may deliver.
      SleepMilliseconds(5);
      spaced.Flush();
    }
    EXPECT_EQ(std::exchange(gestures, {}), "e4e3");
    EXPECT_EQ(heard.back().call.value, 0.3);
  }
}

TEST_F(HostCalls, ABusyHostGetsTheSizeWithItsNextIdleCall) {
  calls.StartQueueing();
  SendFromGuiThread({{.kind = Kind::ResizeEditor, .size = {10, 20}}, {Kind::Edit, 3, 0.25}});
  WaitFor(1);  // the courier has passed the size over
  for (bool delivered = false; !delivered;) {
    calls.Flush();  // does nothing until the courier has finished
    // Taken only after Flush, which calls Hear on this thread: the mutex cannot be locked twice by
    // one thread.
    const std::lock_guard hold(lock);
    delivered = heard.size() == 2;
  }
  EXPECT_EQ(heard[1].call.size, (ZPoint{10, 20}));
  EXPECT_TRUE(heard[1].thread == std::this_thread::get_id());
}

TEST_F(HostCalls, CourierTakesOverWhatALostRunLoopLeftWaiting) {
  ReadySignal signal;
  calls.StartQueueing(&signal);
  SendFromGuiThread({{Kind::Edit, 3, 0.25}});
  // Starting again without a signal leaves the waiting edit to the courier, as nobody flushes
  // here.
  calls.StartQueueing();
  WaitFor(1);
}

// Qtractor stops the run loop of all editors when it closes one.
TEST_F(HostCalls, CourierServesEditorsWhoseRunLoopHasStopped) {
  ReadySignal signal;
  ZHostCalls patient(
      8, [this](const ZHostCall& call) { Hear(call); }, ZHostCalls::Delivery::FlushOnly);
  patient.spacing = 1;
  patient.Send({Kind::Edit, 3, 0.25});  // waits already when the editor opens
  patient.StartQueueing(&signal);
  // No flush comes in this test, so even calls meant for flushing alone must arrive by another way
  // once the signal goes unanswered.
  WaitFor(1);
  patient.Send({Kind::Edit, 4, 0.5});
  WaitFor(2);
}

TEST_F(HostCalls, LateEchoesOfADragAreIgnored) {
  ReadySignal signal;
  calls.StartQueueing(&signal);
  SendFromGuiThread({{Kind::Edit, 3, 0.1}, {Kind::Edit, 3, 0.2}, {Kind::Edit, 3, 0.3}, {Kind::Edit, 4, 0.7}});
  calls.Flush();
  EXPECT_FALSE(calls.IsOutdated(5, 0.2)) << "another parameter";
  // A host may hand values back in single precision, where 0.2 is not quite the same number, so
  // the comparison needs some tolerance.
  EXPECT_TRUE(calls.IsOutdated(3, 0.2f));
  EXPECT_TRUE(calls.IsOutdated(3, 0.3));
  EXPECT_FALSE(calls.IsOutdated(3, 0.3)) << "each edit comes back once";
  // A value that was never sent means automation. It also drops the echoes still expected for this
  // parameter, so 0.7 counts as new afterwards.
  EXPECT_FALSE(calls.IsOutdated(4, 0.9));
  EXPECT_FALSE(calls.IsOutdated(4, 0.7)) << "automation has taken the parameter over";
  calls.StopQueueing();
}

TEST_F(HostCalls, AutomationFromBeforeTheHostHeardOfADragIsIgnored) {
  ReadySignal signal;
  calls.StartQueueing(&signal);
  calls.Send({Kind::Edit, 3, 0.1});
  EXPECT_FALSE(calls.IsOutdated(3, 0.5)) << "a single edit";
  calls.SetDragging(true);
  calls.Send({Kind::Edit, 4, 0.1});
  // The value 0.5 was never sent, so this is no echo: until the flush, whatever the host says
  // about a dragged parameter is out of date.
  EXPECT_TRUE(calls.IsOutdated(4, 0.5));
  EXPECT_FALSE(calls.IsOutdated(5, 0.5)) << "another parameter";
  calls.Flush();
  EXPECT_FALSE(calls.IsOutdated(4, 0.5)) << "the host goes on although it knows";
  calls.StopQueueing();
}

TEST(EditEchoes, AreRememberedForSeveralChangesOfAllParameters) {
  constexpr int Parameters = 958, Changes = 4;
  ZEditEchoes echoes(Parameters);
  // Adding less than 1 to the number of the change keeps the four values of a parameter distinct.
  const auto valueOf = [](int change, int parameter) { return change + parameter / 1000.0; };
  for (int change = 0; change < Changes; change++)
    for (int i = 0; i < Parameters; i++) echoes.Expect(i, valueOf(change, i));
  int taken = 0;
  for (int change = 0; change < Changes; change++)
    for (int i = 0; i < Parameters; i++) taken += echoes.Take(i, valueOf(change, i));
  EXPECT_EQ(taken, Changes * Parameters);
  // An echo is used up when taken, so the same value does not match again.
  EXPECT_FALSE(echoes.Take(5, valueOf(0, 5)));
}

TEST(HostKeys, BecomeCharacterAndKeyEvents) {
  // The expected pair is a character and a key code, with 0 for none. Pressing 'a' gives both,
  // while the same key with false as its last member gives the code alone.
  const struct {
    ZHostKey key;
    bool shift;
    ZKeyEvents expected;
  } cases[] = {
      {{'a'}, false, {'a', 'A'}},       {{'a'}, true, {'A', 'A'}}, {{'a', 0, false}, false, {0, 'A'}},
      {{'3'}, false, {'3', '3'}},       {{'3'}, true, {'#', 0}},   {{'.', 38}, false, {'.', 0}},
      {{0, 11}, false, {0, 37}},        {{0, 7}, false, {' ', 0}}, {{0, 7, false}, false, {0, 0}},
      {{0, 19, false}, false, {0, 13}}, {{0, 23}, false, {0, 47}}, {{0, 24}, false, {0, 0}},
      {{0, -1}, false, {0, 0}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(TranslateHostKey(c.key, c.shift), c.expected) << c.key.character << " " << c.key.virtualKey;
}

TEST(ViewSlot, FollowsTheLifeOfViewAndModel) {
  int first = 0, second = 0;
  auto slot = std::make_unique<ZViewSlot<int>>();
  {
    // Detaches when it goes out of scope, which leaves the slot empty.
    const ZViewLink link = slot->Attach(first);
    EXPECT_EQ(slot->Get(), &first);
  }
  EXPECT_FALSE(*slot);

  ZViewLink older = slot->Attach(first), newer;
  newer = slot->Attach(second);
  older.Detach();
  EXPECT_EQ(slot->Get(), &second) << "a replaced view does not detach its successor";
  newer = slot->Attach(first);
  EXPECT_EQ(slot->Get(), &first) << "attaching again through the same link";
  // Both links outlive the slot here, so their destructors must not reach into it.
  slot.reset();  // the model goes first
}

}  // namespace
