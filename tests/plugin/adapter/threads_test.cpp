// Notes, automation, learning and edits at once, each from a thread of its own. The checks see lost and stuck work; the
// preset "tsan" sees the races.

#include <gtest/gtest.h>

#include <thread>

#include "plugin/host/host_input.h"
#include "tests/plugin/adapter/test_adapter.h"
#include "tests/support/audio_thread_guard.h"

namespace {

using namespace std::chrono_literals;

// Polls until the condition holds and gives up after a minute, so stuck threads make a test fail
// instead of hanging it.
template <class Condition>
bool WaitUntil(Condition condition) {
  const auto end = std::chrono::steady_clock::now() + 60s;
  while (!condition() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(200us);
  // Asked once more, so a condition that came true just at the end of the time still counts.
  return condition();
}

/// A plug-in in which MIDI reaches all that listens to it, with what a host's audio thread does.
class Played {
 public:
  Played() {
    ZMIDIControllers& midi = adapter.MIDIControllers;
    midi.AssignController("MultiParameter 1");
    midi.Controllers[midi.AssignController("LFO 1 - Frequency")].Controller = ZController::VelocityOn;
    midi.NoteControllersEnabled = midi.PresetSwitchEnabled = true;
    midi.PresetSwitchController = ZController::Aftertouch;
    ZNoteController& pitch = midi.NoteControllers[0];
    pitch.ParameterName = "Fourth";
    pitch.ParameterID = adapter.ID("Fourth");
    pitch.Enabled.value = 1;
    // Both drivers aim at "Third", so the audio thread and the threads that edit and learn meet at
    // the same targets.
    for (ZParameterToEditContainer* container : Containers()) Aim(*container, adapter.ID("Third"));
    adapter.Modulators[0].Mode = ZLFOMode::Envelope;
    adapter.Modulators[0].Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
    adapter.Modulators[0].AutomationW = true;
    adapter.Modulators[0].SwitchOn();
    adapter.time.playing = true;
    // Room for the input, and the block's buffers by naming their slots, are made here, so
    // PlayBlock need not allocate them on the audio thread.
    input.Reserve(adapter.GetParameterCount());
    for (int slot : {0, 1, 8, 9}) block[slot];
  }

  std::array<ZParameterToEditContainer*, 2> Containers() {
    return {&adapter.Modulators[0], &adapter.MultiParameters[0]};
  }

  // Two calls make one note: 0 switches note 40 on, 1 switches it off, 2 and 3 do the same with
  // 41. The controllers' data stays within seven bits, as in 30 * 5 & 127 = 22.
  void PlayBlock(int i) {
    const auto data = static_cast<uint8_t>(i * 5 & 127);
    input.AddParameter(0, i % 10 * 0.1);
    input.AddMessage(0, {static_cast<uint8_t>(i & 1 ? 0x80 : 0x90), static_cast<uint8_t>(40 + i / 2 % 40), 100});
    for (uint8_t controller : {1, 64}) input.AddMessage(0, {0xB0, controller, data});
    for (uint8_t status : {0xD0, 0xE0}) input.AddMessage(0, {status, data, data});
    // An audio thread may not wait for the lock. What has been collected is kept for a later
    // block.
    if (!adapter.LockForBlock()) return input.Postpone();
    input.Deliver(adapter, block.frames);
    // The lock is already held by this thread, so input and sound belong to the same settings;
    // ProcessHostBlock has to cope with that.
    adapter.ProcessHostBlock(block, block, block.frames);
    adapter.processingLock.Unlock();
  }

  TestAdapter adapter;

 private:
  ZHostInput input;
  TestBlock block{64};
};

/// One of them with all its threads at work.
class Busy : public Played {
 public:
  /// `isUpset`: whole settings are loaded and drawn as well, which ends learning at any moment.
  explicit Busy(bool isUpset) : isUpset(isUpset) {
    // The order gives each job its index in `rounds`.
    const std::function<void(int)> jobs[Threads] = {[this](int i) { PlayBlock(i); }, [this](int i) { Automate(i); },
                                                    [this](int i) { Learn(i); }, [this](int i) { Edit(i); },
                                                    [this](int i) { KeepProject(i); }};
    for (int thread = 0; thread < Threads; thread++)
      threads.emplace_back([this, thread, job = jobs[thread]](std::stop_token stop) {
        // A round counts only when its job has returned, so a job that waits forever leaves its
        // counter standing.
        for (int i = 0; !stop.stop_requested(); i++, rounds[thread]++) {
          job(i);
          std::this_thread::sleep_for(100us);
        }
      });
  }

  /// True once every thread has done that many more rounds.
  bool GoesOn(int count) const {
    std::array<int, Threads> start;
    std::ranges::copy(rounds, start.begin());
    // Each counter is compared with its own start, so one stuck thread is enough for false,
    // however fast the others are.
    return WaitUntil([&] { return std::ranges::equal(rounds, start, [&](int a, int b) { return a >= b + count; }); });
  }

 private:
  static constexpr int Threads = 5;

  /// Every parameter in turn, but for those that would silence the others' work.
  void Automate(int round) {
    // Forty parameters a round, starting over behind the last one, with values in seven steps from
    // 0 to 1.
    for (int i = round * 40; i < round * 40 + 40; i++) {
      const int identifier = i % adapter.GetParameterCount();
      if (!adapter.GetParameterName(identifier).ToUTF8().ends_with("Enabled"))
        adapter.SetParameter(identifier, i % 7 / 6.0);
      adapter.GetParameterValueName(identifier);
    }
  }

  void Learn(int round) {
    ZParameterToEditContainer& learner = *Containers()[round % 2];
    const int moved = adapter.ID("Second");
    learner.StartLearning(round % 3 == 0);
    // The values fall below the first and then rise above it, so the range learned must be 0.2 to
    // 0.6 and not simply first to last.
    for (double value : {0.4, 0.2, 0.6}) {
      adapter.SetParameter(moved, value);
      adapter.SendAutomation(moved, value);
      std::this_thread::sleep_for(200us);
    }
    learner.StopLearning();
    // Loading settings may have ended the learning early, so nothing certain can be expected.
    if (isUpset) return;
    // Edit adds entries from another thread, and the list must stand still while it is counted.
    ZSynchronizerGuard hold(adapter.channelCountLock);
    const auto isLearned = [&](auto& entry) {
      return entry->ParameterID == moved && entry->ParameterEnabled && entry->Low == 0.2 && entry->High == 0.6;
    };
    // In a calm instance nothing removes the entry of earlier rounds. Learning the same parameter
    // again must not add a second one.
    EXPECT_EQ(std::ranges::count_if(learner.GetParameters(), isLearned), 1);
  }

  void Edit(int round) {
    ZMIDIControllers& midi = adapter.MIDIControllers;
    ZController& controller = midi.Controllers[midi.AssignController(round % 2 ? "First" : "Output gain")];
    if (const auto received = midi.TakeReceivedController()) controller.Controller = received->number;
    if (const auto received = midi.TakeReceivedNote()) midi.NoteControllers[0].Note = received->number;
    midi.NoteControllers[0].Mode = static_cast<ZNoteControllerMode>(round % 6);
    for (ZParameterToEditContainer* container : Containers()) {
      if (round % 8 == 0) container->AddParameter(0, adapter.ID("First"));
      if (isUpset) container->RemoveParameter(round % 2);
    }
    adapter.UpdateEditors();
    if (isUpset && round % 4 == 0) adapter.RandomizeEnabledModulators();
  }

  void KeepProject(int round) {
    const ZXMLItem saved = Save(adapter);
    if (!isUpset) return;
    if (round % 4 == 0) adapter.GenerateRandomSettings(1);
    // Returns to the state saved above, so random settings do not pile up over the rounds.
    Load(adapter, saved);
    std::this_thread::sleep_for(2ms);  // blocks are silent while it loads
  }

  const bool isUpset;
  std::array<std::atomic<int>, Threads> rounds{};
  std::vector<std::jthread> threads;  // the last member: they end first
};

// One instance keeps its settings and can check what it learns; the other replaces them all the
// time. While the lock of one is held, the other must still get on, which it could not if they
// shared a lock.
TEST(Threads, TwoInstancesTakeEverythingAtOnceAndNeverWaitForEachOther) {
  Busy calm(false), upset(true);
  EXPECT_TRUE(calm.GoesOn(40));
  EXPECT_TRUE(upset.GoesOn(20));
  for (const auto& [stuck, free] : {std::pair(&calm, &upset), std::pair(&upset, &calm)}) {
    // All its threads run into this lock, with whatever they have taken before.
    ZSynchronizerGuard hold(stuck->adapter.channelCountLock);
    EXPECT_TRUE(free->GoesOn(10));
  }
  // Aftertouch is the controller that switches presets, so these steps show that the notes' way to
  // the presets was really taken.
  EXPECT_GT(calm.adapter.presetSteps, 0);
}

TEST(Threads, NotesAndControllersNeitherAllocateNorWait) {
  Played played;
  played.adapter.MultiParameters[1].StartLearning(true);
  std::string forbidden;
  {
    // The guard covers the blocks alone; setting up the adapter before it may allocate.
    AudioThreadGuard guard(forbidden, {&played.adapter.processingLock, &played.adapter.channelCountLock});
    for (int i = 0; i < 60; i++) played.PlayBlock(i);
  }
  EXPECT_EQ(forbidden, "");
  // Shows that the notes and controllers have arrived. Without this, blocks that did nothing would
  // pass as well.
  for (const char* name : {"Third", "Fourth", "MultiParameter 1"}) EXPECT_NE(played.adapter.Get(name), 0.5) << name;
}

TEST(Threads, AChangeThatComesAsLearningEndsIsNotLearned) {
  TestAdapter adapter;
  ZLFO& learner = adapter.Modulators[0];
  learner.StartLearning(true);
  {
    // Declared before the guard, so that the guard is destroyed first and frees the lock. The
    // other way round, the thread's join would wait for a thread that waits for the lock.
    std::jthread late;
    ZSynchronizerGuard hold(adapter.channelCountLock);
    late = std::jthread([&] { adapter.SendAutomation(adapter.ID("Second"), 0.2); });
    std::this_thread::sleep_for(50ms);  // it waits for the lock
    learner.StopLearning();
  }
  // One entry is what a modulator has from the start, so the late change has added none.
  EXPECT_EQ(learner.GetParameters().size(), 1u);
}

}  // namespace
