/*
 * Runs effects inside the adapter and checks how it prepares them, cuts blocks into steps, and
 * keeps apart the user's values and those that modulators move. Saving, presets and gain
 * compensation have to work with the user's values, which come back when a modulator is switched
 * off. Preset steps are done by a worker, so tests wait for its queue before they look at results.
 * The later tests run several threads at once, or use effects whose parameters and limits change
 * while they are loaded.
 */
#include <gtest/gtest.h>

#include <deque>
#include <filesystem>
#include <future>
#include <string>
#include <thread>

#include "dsp/envelopes/adsr.h"
#include "plugin/automation/model_editors.h"
#include "plugin/effect/group_presets.h"
#include "plugin/effect/parameter_adapters.h"
#include "tests/plugin/adapter/test_adapter.h"
#include "tests/support/audio_thread_guard.h"

namespace {

using namespace std::chrono_literals;

// Answers 0, which makes Initialize fail and leaves the adapter without an effect.
int64_t RefuseEffect(void*, int, ZEffectArguments*) {
  return 0;
}

class EmptyAdapter final : public ZAudioEffectPluginToAudioPluginAdapter {};

TEST(EffectAdapter, WithoutEffectIsOfNoUseButHarmless) {
  EmptyAdapter adapter;
  EXPECT_FALSE(adapter.Initialize("Test", "Tarnwell", RefuseEffect));
  EXPECT_FALSE(adapter.ApplyGainCompensation(1));
  adapter.InitProcessing();
  TestBlock block(8);
  block[0].assign(8, 1.f);
  block[1].assign(8, 1.f);
  adapter.ProcessHostBlock(block, block, 8);
  // Without an effect the output is silence, not the input that stood in the same buffers.
  EXPECT_EQ(block[0], std::vector<float>(8, 0.f));
}

TEST(EffectAdapter, PreparesAndRunsTheEffect) {
  TestAdapter adapter;
  EXPECT_EQ(adapter.GetInputBuses(), 2);
  EXPECT_EQ(adapter.Effect().preparedRate, 1000);
  EXPECT_EQ(adapter.Effect().channels, 2);
  adapter.Run(1000);  // the effect takes no more than 512 at once
  ASSERT_EQ(adapter.Effect().calls, 2u);
  EXPECT_EQ(adapter.Effect().heard[0].frames, 512);
  EXPECT_EQ(adapter.Effect().heard[1].frames, 488);
}

TEST(EffectAdapter, PreparesTheEffectsViewWhileAnEditorIsOpen) {
  TestView view;
  TestAdapter adapter;
  for (const bool isOpen : {true, false}) {
    // The link ends with each pass, so the second one has no view and the count stays at 1.
    const ZViewLink link = isOpen ? adapter.view.Attach(view) : ZViewLink();
    adapter.InitProcessing();
    AwaitPosted(GlobalEventProcessor);
    EXPECT_EQ(adapter.Effect().guiPreparations, 1);
  }
}

TEST(EffectAdapter, MovesParametersInShortSteps) {
  TestAdapter adapter;
  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, adapter.ID("First"));
  modulator.AutomationR = true;
  modulator.AutomatedValue.value = 0.75;
  modulator.SwitchOn();

  adapter.Run(100);
  EXPECT_EQ(adapter.Effect().heard[0].frames, 32);
  // Steps of 32 cut 100 frames into 32, 32, 32 and 4.
  EXPECT_EQ(adapter.Effect().calls, 4u);
  EXPECT_NEAR(adapter.Effect().heard[0].first, 7.5, 1e-9);  // already in the first step

  adapter.ModulatorsEnabled = false;
  adapter.Run(100);
  // With the modulators off there is no reason to cut, and the effect gets the block in one call.
  EXPECT_EQ(adapter.Effect().calls, 1u);
  modulator.SwitchOff();
  EXPECT_NEAR(adapter.Get("First"), 0.5, 1e-9);
}

TEST(EffectAdapter, EditsWhileAllModulatorsAreOffLast) {
  TestAdapter adapter;
  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, adapter.ID("First"));
  modulator.SwitchOn();
  for (const bool onAgain : {false, true}) {
    adapter.Run(100);
    // Switching all modulators off gives back the user's value, but the modulator itself stays on.
    adapter.SwitchModulators(false);
    EXPECT_NEAR(adapter.Get("First"), 0.5, 1e-9);
    adapter.Set("First", 0.25);
    if (onAgain) {
      adapter.SwitchModulators(true);
      adapter.Run(100);
      EXPECT_GT(std::abs(adapter.Get("First") - 0.25), 0.01);
    }
    // Must leave the value edited meanwhile, not bring back the 0.5 from before. This holds
    // whether or not the modulators were turned on again in between.
    modulator.SwitchOff();
    EXPECT_NEAR(adapter.Get("First"), 0.25, 1e-9);
    adapter.Set("First", 0.5);
    modulator.SwitchOn();
    adapter.SwitchModulators(true);
  }

  // One that was switched on meanwhile has moved nothing, whatever it points at by now.
  adapter.SwitchModulators(false);
  // Off and on again while all are off: from here the modulator holds no value to give back, so
  // switching it off later must not touch its old target or its new one.
  modulator.SwitchOff();
  modulator.SwitchOn();
  modulator.ChooseParameter(0, adapter.ID("Second"));
  for (const char* name : {"First", "Second"}) adapter.Set(name, 0.75);
  modulator.SwitchOff();
  for (const char* name : {"First", "Second"}) EXPECT_NEAR(adapter.Get(name), 0.75, 1e-9) << name;

  // Older states hold the unmodulated values even so.
  adapter.SwitchModulators(true);
  modulator.SwitchOn();
  ZXMLItem state = Save(adapter);
  // The values in the state are already the user's. After loading it, the modulator must not take
  // them for moved ones and undo the later edit.
  state.GetOrAddSubItem("LFOs").SetAttribute("Enabled", false);
  Load(adapter, state);
  adapter.Set("Second", 0.25);
  modulator.SwitchOff();
  EXPECT_NEAR(adapter.Get("Second"), 0.25, 1e-9);
}

TEST(EffectAdapter, RaisedTriggersStepThroughPresets) {
  TestAdapter adapter;
  // The count grows by 100 for a step to the next preset and by 1 for one to the previous, so a
  // total of 101 means one of each.
  const auto waitFor = [&](int steps) {
    AwaitPosted(adapter.GetWorker());  // steps come first
    EXPECT_EQ(adapter.presetSteps, steps);
  };
  adapter.Set("Preset trigger - next", 1);
  adapter.Run(16);
  waitFor(100);
  adapter.Run(16);  // still up: no further step
  // Lowers the first trigger, which asks for no step itself. For the other one 0.7 is already high
  // enough.
  adapter.Set("Preset trigger - next", 0.5);
  adapter.Run(16);
  adapter.Set("Preset trigger - previous", 0.7);
  adapter.Run(16);
  waitFor(101);
}

TEST(EffectAdapter, ATriggerThatAModulatorHoldsUpStepsOnceHoweverOftenSettingsAreSaved) {
  for (const bool isOffline : {false, true}) {
    TestAdapter adapter;
    adapter.SetOffline(isOffline);
    const auto run = [&](int frames) {
      // Catching up is done under the processing lock, which is released before the block because
      // running needs it too.
      adapter.processingLock.Lock();
      adapter.CatchUp();
      adapter.processingLock.Unlock();
      adapter.Run(frames);
    };
    ZLFO& modulator = adapter.Modulators[0];
    Aim(modulator, adapter.ID("Preset trigger - next"));
    modulator.SwitchOn();
    // Runs until the modulator has raised the trigger, with an end in case it never does. The
    // single frame after it lets the raised value be noticed.
    for (int i = 0; i < 200 && adapter.Get("Preset trigger - next") < 0.8; i++) run(16);
    run(1);
    for (int i = 0; i < 2; i++) {
      AwaitPosted(adapter.GetWorker());  // steps come first
      EXPECT_EQ(adapter.presetSteps, 100) << isOffline;
      // Puts the user's values in place for a moment and then the moved ones back, as saving does.
      // The trigger seems to fall and rise, which must not count as a new step.
      adapter.RunUnmodulated([] {});
      run(1);
      // If the modulator had let the trigger fall by itself, the count would prove nothing.
      ASSERT_GT(adapter.Get("Preset trigger - next"), 0.7);
      run(1);
    }
  }
}

TEST(EffectAdapter, AStateEndsTheStepsThatWereAskedForBefore) {
  TestAdapter adapter;
  std::promise<void> isBusy, mayGoOn;
  // Keeps the worker busy, so that the step asked for below is still waiting when the state is
  // loaded. The test goes on only once this job has begun.
  adapter.GetWorker().Post([&] {
    isBusy.set_value();
    mayGoOn.get_future().wait();
  });
  isBusy.get_future().wait();
  adapter.SwitchPreset(1);
  Load(adapter, Save(adapter));
  mayGoOn.set_value();
  AwaitPosted(adapter.GetWorker());  // steps come first
  EXPECT_EQ(adapter.presetSteps, 0);
}

TEST(EffectAdapter, AStateEndsTheStepThatIsReadingItsPreset) {
  struct Stepping final : TestedPlugin<ZAudioEffectPluginToAudioPluginAdapter> {
    ~Stepping() override { Finish(); }
    // Stops in the middle of a step until the test has loaded its project. The number is passed on
    // to LoadFrom, which can tell by it that a newer state has come and leave the old preset
    // unloaded.
    bool LoadAdjacentPreset(int, int onlyAfter) override {
      isReading.set_value();
      mayGoOn.get_future().wait();
      return LoadFrom(preset, onlyAfter);
    }
    std::promise<void> isReading, mayGoOn;
    ZXMLItem preset;
  } adapter;
  // The preset holds 0.5 for "First" and the project 0.75, so the final value tells which of them
  // was loaded last.
  adapter.preset = Save(adapter);
  adapter.Set("First", 0.75);
  const ZXMLItem project = Save(adapter);
  adapter.SwitchPreset(1);
  adapter.isReading.get_future().wait();
  Load(adapter, project);
  adapter.mayGoOn.set_value();
  AwaitPosted(adapter.GetWorker());
  EXPECT_EQ(adapter.Get("First"), 0.75);
}

TEST(EffectAdapter, TakesUpTheMeasuredGain) {
  TestAdapter adapter;
  const ZParameterRecord& gain = adapter.Effect().records[4];
  EXPECT_TRUE(adapter.ApplyGainCompensation(2));
  // A factor of 2 is 20 * log10(2), about 6.02 dB, and is added to the gain. A factor of 1e6 would
  // be 120 dB and is held to the maximum of 24.
  EXPECT_NEAR(gain.value, 6.0206, 1e-4);
  EXPECT_TRUE(adapter.ApplyGainCompensation(0));  // nothing was measured yet
  EXPECT_NEAR(gain.value, 6.0206, 1e-4);
  adapter.ApplyGainCompensation(1e6);
  EXPECT_EQ(gain.value, 24);

  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, adapter.ID("Output gain"));
  modulator.SwitchOn();
  adapter.Run(300);
  ASSERT_NE(gain.value, 24);
  adapter.ApplyGainCompensation(0.5);
  modulator.SwitchOff();
  // Half the level takes 6.02 dB from the user's 24, not from what the modulator had made of it.
  EXPECT_NEAR(gain.value, 24 - 6.0206, 1e-4);
}

TEST(EffectAdapter, PresetsReplaceWhatAModulatorMovesAndHoldTheUsersValue) {
  struct Grouped final : TestEffect {
    Grouped() {
      records[2] = MakeSwitchParameter("Group", "Group", "", groupSwitch);
      presets.Setup(ZModuleUser()->GetMakerDataPath(), "Group", *this, 2);
    }
    ZRelaxed<bool> groupSwitch;
    ZPresetManagerPluginGroupBase presets;
  };
  ZAudioEffectPluginToAudioPluginAdapter adapter;
  ASSERT_TRUE(adapter.Initialize("Test", "Tarnwell", ServeEffectInterface<Grouped>));
  auto& effect = static_cast<Grouped&>(*adapter.GetEffect());
  ZLFO &modulator = adapter.Modulators[0], &other = adapter.Modulators[1];
  const struct {
    ZPresetManagerBase& presets;
    ZParameterRecord& record;
  } cases[] = {{effect.presets, effect.records[3]}, {other.Presets, other.Frequency}};
  for (const auto& [presets, record] : cases) {
    record.Set(0.5);
    presets.AddPreset("a");
    record.Set(0.25);
    // The modulator takes over the user's 0.25, which the preset then has to replace: switching
    // off must give the preset's 0.5.
    Aim(modulator, FindParameterAdapter(adapter, record)->firstIdentifier);
    modulator.SwitchOn();
    EXPECT_TRUE(presets.LoadPresetAt(presets.CountPresets() - 1));
    modulator.SwitchOff();
    EXPECT_DOUBLE_EQ(record.Get(), 0.5) << presets.TypeName.ToUTF8();
    modulator.SwitchOn();
    record.Set(0.75);  // as the modulator does
    // Saved while the record stands at a moved 0.75; the preset has to hold the user's 0.5. The
    // record is set to 0 before loading, so that 0.5 can come from nowhere else.
    presets.AddPreset("b");
    modulator.SwitchOff();
    record.Set(0);
    EXPECT_TRUE(presets.LoadPresetAt(presets.CountPresets() - 1));
    EXPECT_DOUBLE_EQ(record.Get(), 0.5) << presets.TypeName.ToUTF8();
    std::filesystem::remove(presets.GetPresetRootDirectory().ToUTF8());
  }
}

// Of the modulator's own settings, its shape among them, and of all modulators together.
TEST(EffectAdapter, PresetsOfModulatorsHoldTheUsersValuesOfWhatAnotherOneMoves) {
  TestAdapter adapter;
  ZLFO &mover = adapter.Modulators[0], &moved = adapter.Modulators[1];
  constexpr const char* Shape = "LFO 2 - Shape - Shape";
  ZPresetManagerBase* const managers[] = {&moved.Presets, &adapter.SignalPresets[1], &adapter.ModulatorsPresets};
  for (ZPresetManagerBase* const presets : managers) {
    adapter.Set(Shape, 0.25);
    Aim(mover, adapter.ID(Shape));
    mover.SwitchOn();
    adapter.Run(300);
    // Makes sure that the shape really is moved when the preset is saved, or the test would pass
    // without cause.
    ASSERT_GT(std::abs(adapter.Get(Shape) - 0.25), 0.01);
    presets->AddPreset("a");
    adapter.Set(Shape, 1);
    adapter.Run(300);
    EXPECT_TRUE(presets->LoadPresetAt(presets->CountPresets() - 1));
    mover.SwitchOff();
    EXPECT_NEAR(adapter.Get(Shape), 0.25, 1e-9) << presets->TypeName.ToUTF8();
    std::filesystem::remove(presets->GetPresetRootDirectory().ToUTF8());
  }
}

TEST(EffectAdapter, BlocksNeitherAllocateNorWait) {
  TestAdapter adapter;
  for (ZLFO& modulator : adapter.Modulators) {
    // Builds a chain in which the modulators move a multi parameter, and this in turn moves a
    // parameter of the effect.
    Aim(modulator, adapter.ID("MultiParameter 1"));
    modulator.AutomationR = true;
    modulator.SwitchOn();
  }
  Aim(adapter.MultiParameters[0], adapter.ID("First"));
  ZMultiParameter& trigger = adapter.MultiParameters[1];
  trigger.Mode = ZMultiParameterMode::Trigger;
  trigger.Value.value = 1;
  adapter.MIDIControllers.ControllersEnabled = true;
  adapter.MIDIControllers.AssignController("Second");

  TestBlock block(512);
  // Creates the channels now, since doing it under the guard would count as an allocation of the
  // block.
  for (int slot : {0, 1, 8, 9}) block[slot];
  std::string forbidden;
  {
    AudioThreadGuard guard(forbidden, {&adapter.processingLock, &adapter.channelCountLock});
    for (int i = 0; i < 4; i++) {
      // Another value in each block gives the chain something to move.
      adapter.Modulators[0].AutomatedValue.value = i * 0.25;
      adapter.ProcessMIDIEvent(0, {0xB0, 1, static_cast<uint8_t>(i)});
      adapter.ProcessHostBlock(block, block, 512);
    }
  }
  EXPECT_EQ(forbidden, "");
}

// What users and hosts do at the same time. Thread sanitizers see more in it than the checks below.
TEST(EffectAdapter, PlaysWhileEverythingIsEditedSavedAndLoaded) {
  TestAdapter adapter;
  adapter.SetMaxBlockSize(64);
  adapter.InitProcessing();
  ZMultiParameter& multi = adapter.MultiParameters[0];
  Aim(multi, adapter.ID("LFO 1 - Frequency"));
  adapter.MIDIControllers.AssignController("MultiParameter 1");

  std::atomic<bool> done{false};
  std::thread audio([&] {
    TestBlock block(64);
    for (int slot : {0, 1, 8, 9}) block[slot];
    for (int i = 0; !done; i++) {
      // The audio thread only tries the lock. When another thread has it, this pass does without
      // its messages instead of waiting.
      if (adapter.processingLock.TryLock()) {  // as host interfaces deliver them
        // Taken after the processing lock, and let go at the end of this block.
        const ZSynchronizerGuard hold(adapter.channelCountLock);
        adapter.ProcessMIDIEvent(0, {0xB0, 1, static_cast<uint8_t>(i & 127)});
        adapter.ProcessMIDIEvent(0, {static_cast<uint8_t>(i & 1 ? 0x90 : 0x80), 60, 100});
        adapter.processingLock.Unlock();
      }
      adapter.ProcessHostBlock(block, block, 64);
    }
  });
  std::thread host([&] {
    for (int i = 0; !done; i++) {
      // Goes through the parameters in steps of seven, so that neighbouring calls touch different
      // ones.
      const int identifier = i * 7 % adapter.GetParameterCount();
      adapter.SetParameter(identifier, i % 5 * 0.25);
      adapter.GetParameterValueName(identifier);
    }
  });
  for (int i = 0; i < 30; i++) {
    multi.AddParameter(0, adapter.ID("Second"));
    ZLFO& learner = adapter.Modulators[(i + 1) % 4];
    multi.StartLearning(false);
    learner.StartLearning(true);
    adapter.SendAutomation(adapter.ID("First"), i * 0.01);
    adapter.SendAutomation(adapter.ID("First"), 0.9);
    learner.StopLearning();
    multi.StopLearning();
    const ZXMLItem state = Save(adapter);
    // Takes away an entry that the saved state still has, so that loading has to build the list
    // anew while the other threads use it.
    multi.RemoveParameter(1);
    Load(adapter, state);
    adapter.Modulators[i % 4].Mode = static_cast<ZLFOMode>(i % 5);
    adapter.Modulators[i % 4].SwitchOn();
    adapter.MoveMultiParameter(0, i % 4);
    if (i % 8 == 0) adapter.GenerateRandomSettings(1);
  }
  // Ends the loops of both threads, which have to be joined before the adapter goes.
  done = true;
  audio.join();
  host.join();
  EXPECT_GE(multi.GetParameters().size(), 1u);
}

// One lock of an instance is held, and each of its operations waits for it, with whatever locks it has taken before.
TEST(EffectAdapter, DoesNotWaitForOtherInstances) {
  TestAdapter stuck, free;
  const auto operations = [](TestAdapter& a) {
    return std::vector<std::function<void()>>{
        [&] { a.Run(64); },
        [&] { a.Set("LFO 1 - Shape - Shape", 0.2); },
        [&] { a.Set("MultiParameter 1", 0.2); },
        [&] { a.GetParameterValueName(a.ID("LFO 1 - Envelope - Attack")); },
        [&] { a.MultiParameters[0].SetValueFromText("30%"); },
        [&] { a.Modulators[0].AddParameter(0, a.ID("Second")); },
        [&] { a.Modulators[1].StartLearning(true); },
        [&] { a.MIDIControllers.AssignController("First"); },
        [&] { a.GenerateRandomSettings(0.5); },
        [&] { Load(a, Save(a)); },
    };
  };
  std::vector<std::thread> waiting;
  // Stands outside the block that holds the lock, because the future of an async call waits for
  // its task when it is destroyed. Inside, a task stuck on that lock would hang the test instead
  // of failing it.
  std::future<void> done;
  {
    ZSynchronizerGuard hold(stuck.channelCountLock);
    // Each thread gets its own copy of the function, as the list is gone after this loop.
    for (const auto& operation : operations(stuck)) waiting.emplace_back(operation);
    // Gives the threads time to reach the lock with whatever others they hold by then.
    std::this_thread::sleep_for(50ms);
    done = std::async(std::launch::async, [&] {
      for (const auto& operation : operations(free)) operation();
    });
    EXPECT_EQ(done.wait_for(20s), std::future_status::ready);
  }
  for (std::thread& thread : waiting) thread.join();
}

/// Has parameters that come and go, and tells its gain reduction.
struct ChangingEffect final : TestEffect {
  ChangingEffect() {
    information.hasExtraParameters = information.reportsGainReduction = true;
    List({"Low", "High"});
  }
  void List(std::initializer_list<const char*> names) {
    // Comes before the records are cleared, so that the adapter can let go of them while they
    // still exist. The second message follows once the new list is complete.
    NotifyHost(ZEffectHostOpcode::ExtraParametersEnding);
    extras.clear();
    information.extraParameters.clear();
    for (const char* name : names) {
      extras.push_back(MakeNumberParameter(name, name, "", 0, 10, 5));
      extras.back().smoothed = true;
      information.extraParameters.push_back(&extras.back());
    }
    NotifyHost(ZEffectHostOpcode::ExtraParametersChanged);
  }
  void LimitBlocks(int frames) {
    information.maximumBlock = frames;
    NotifyHost(ZEffectHostOpcode::MaximumBlockChanged);
  }
  // The information holds pointers to these records, and a deque leaves them in place while more
  // are added.
  std::deque<ZParameterRecord> extras;
};

struct ChangingAdapter : testing::Test {
  ChangingAdapter() {
    EXPECT_TRUE(adapter.Initialize("Test", "Tarnwell", ServeEffectInterface<ChangingEffect>));
    EXPECT_TRUE(adapter.InitProcessing());
  }
  ChangingEffect& Effect() { return static_cast<ChangingEffect&>(*adapter.GetEffect()); }
  void Run(int frames) {
    TestBlock block(frames);
    for (int slot : {0, 1}) block[slot];
    // Counts anew for each run, so that the first entry heard belongs to this block.
    Effect().calls = 0;
    adapter.ProcessHostBlock(block, block, frames);
  }

  ZAudioEffectPluginToAudioPluginAdapter adapter;
};

TEST_F(ChangingAdapter, TargetsFollowExtraParametersByName) {
  const int visible = TestAdapter().GetParameterCount();
  EXPECT_EQ(adapter.GetParameterCount(), visible);
  // Extra parameters have numbers behind those that hosts see, so only the count of identifiers
  // includes them.
  EXPECT_EQ(adapter.GetIdentifierCount(), visible + 2);
  const int low = adapter.FindParameterByIdentifier("Low"), high = adapter.FindParameterByIdentifier("High");
  ZMultiParameter& multi = adapter.MultiParameters[0];
  multi.ChooseParameter(0, low);
  multi.AddParameter(0, high);
  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, low);
  const ZController& controller = adapter.MIDIControllers.Controllers[adapter.MIDIControllers.AssignController("High")];

  Effect().List({"New", "Newer", "High"});
  EXPECT_EQ(adapter.GetParameterCount(), visible);
  EXPECT_EQ(adapter.GetIdentifierCount(), visible + 3);
  // "High" has moved from the second place to the third, and its controller follows the name, not
  // the number.
  EXPECT_EQ(controller.ParameterID, visible + 2);
  // "Low" is gone. The modulator's only entry is switched off, while the multi parameter, which
  // has another one, loses it.
  EXPECT_FALSE(modulator.GetFirst().ParameterEnabled);
  ASSERT_EQ(multi.GetParameters().size(), 1u);
  adapter.SetParameter(adapter.FindParameterByIdentifier("MultiParameter 1"), 1);
  Run(600);
  EXPECT_EQ(Effect().extras[2].Get(), 10);
  // "New" now has the number that "Low" had, but must not inherit what was aimed at it.
  EXPECT_EQ(Effect().extras[0].Get(), 5);
}

// Hosts know nothing of them.
TEST(EffectAdapter, EditsOfExtraEnvelopesAreLearned) {
  struct Shaped final : TestEffect {
    Shaped() {
      record.name = "Note";
      record.model = ZADSRModel{&note, &editor};
      information.hasExtraParameters = true;
      information.extraSpecialRecords.push_back(&record);
    }
    ZADSR note;
    ZViewSlot<ZADSREditorSlot> editor;
    ZSpecialRecord record;
  };
  struct Editor final : ZADSREditorSlot {
    void Actualise() override {}
  } editor;
  ZAudioEffectPluginToAudioPluginAdapter adapter;
  ASSERT_TRUE(adapter.Initialize("Test", "Tarnwell", ServeEffectInterface<Shaped>));
  const ZViewLink link = static_cast<Shaped&>(*adapter.GetEffect()).editor.Attach(editor);
  adapter.ConnectEvents();
  const int delay = adapter.FindParameterByIdentifier("Note - Delay");
  // The number lies beyond those known to hosts, so learning cannot rely on automation sent to the
  // host.
  ASSERT_GE(delay, adapter.GetParameterCount());
  ZMultiParameter& multi = adapter.MultiParameters[0];
  multi.StartLearning(true);
  // Two different values are needed, since a parameter that is merely touched is not learned. The
  // value is set before the editor reports the change.
  for (const double value : {0.2, 0.8}) {
    adapter.SetParameter(delay, value);
    editor.EnvelopeChanged.Fire(&editor);
  }
  multi.StopLearning();
  EXPECT_EQ(multi.GetFirst().ParameterID, delay);
}

TEST_F(ChangingAdapter, BlocksFollowTheEffectsLimitUpToThePreparedSize) {
  // A limit of 0 still lets one frame through at a time, and one of 4096 is cut to the 512 frames
  // that were prepared for.
  for (const auto& [limit, frames] : {std::pair(100, 100), std::pair(0, 1), std::pair(4096, 512)}) {
    Effect().LimitBlocks(limit);
    Run(1000);
    EXPECT_EQ(Effect().heard[0].frames, frames);
  }
  Effect().LimitBlocks(100);
  adapter.MaxLFOBlockSize = 0;  // of a damaged state
  adapter.Modulators[0].SwitchOn();
  Run(1000);
  // A step size of 0 is not used as it is, and whatever replaces it still yields to the effect's
  // limit.
  EXPECT_EQ(Effect().heard[0].frames, 100);
}

TEST_F(ChangingAdapter, FeedsTheGainReductionMeter) {
  struct Sink final : ZMeterSink {
    void AddPeak(Meter meter, int channel, double level, int) override {
      if (meter == GainReduction) gains.at(channel) = level;
    }
    void UpdateDisplay() override {}
    // Starts at 0, so the 1.0 expected for the first channel shows that a channel without
    // reduction is reported as well.
    std::array<double, 2> gains{};
  } sink;
  const ZViewLink link = adapter.meters.Attach(sink);
  Effect().channelGains[1] = 0.25;
  Run(64);
  EXPECT_EQ(sink.gains, (std::array{1.0, 0.25}));
}

}  // namespace
