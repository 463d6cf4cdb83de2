/*
 * Checks how a modulator's settings go into an XML item and come back: which attributes are
 * written, what a load changes, and how it gets on with host changes, a second thread and faulty
 * input. Each test builds its own adapter, which owns the modulators, so no state passes between
 * tests. Most take an item from Save, load it into a modulator and compare either single fields or
 * the hex text of a second Save. Where CreateValues resets a modulator, Prepare follows before
 * anything is compared or played.
 */
#include <thread>

#include "core/base/exception.h"
#include "plugin/modulators/follower.h"
#include "tests/plugin/modulators/test_modulator.h"

namespace {

ZXMLItem Save(ZLFO& modulator) {
  ZXMLItem item("Modulator");
  modulator.SaveTo(item);
  return item;
}

// Tells two kinds of absence apart. A missing sub-item turns place to null, the remaining steps
// are skipped and the answer is "no item"; an item without the attribute answers "none". A row
// expecting "none" therefore also proves that its item was written.
std::string Attribute(ZXMLItem& item, std::initializer_list<const char*> path, const char* name) {
  ZXMLItem* place = &item;
  for (const char* step : path)
    if (place) place = place->FindSubItem(step);
  return place ? place->GetAttribute(name, "none").ToUTF8() : "no item";
}

TEST(ModulatorStore, WritesWhatDiffersFromTheDefaultsOfFiles) {
  ModulatedAdapter adapter;
  ZXMLItem item = Save(adapter.Modulators[1]);
  // Defaults of a new modulator and of a file can differ. A new one has FollowerMode Logarithmic,
  // but a file without that attribute loads as Linear, so the value must be written although
  // nobody changed it.
  const struct {
    std::initializer_list<const char*> path;
    const char* name;
    const char* value;
  } cases[] = {
      {{}, "Mode", "Normal"},
      {{}, "CurrentPresetIndex", "0"},
      {{}, "Frequency", "none"},
      {{"MIDIReset"}, "NoteOn", "none"},
      {{"Envelope"}, "RMSLength", "0"},
      {{"Envelope"}, "FollowerMode", "Logarithmic"},
      {{"Envelope"}, "Project", "0"},
      {{"Envelope"}, "BandPassMax", "none"},
      {{"Envelope", "Advanced"}, "Attack", "0.001"},
      {{"Envelope", "Advanced"}, "ReleaseMode", "Fast"},
      {{"Envelope", "Advanced"}, "SideChainMaxF", "20000"},
      {{"AudioEnvelope"}, "Threshold", "Audio"},
      {{"AudioEnvelope"}, "ThresholdOn", "none"},
      {{"Pitch"}, "MaxFrequencyRec", "3.30102999566"},
      {{"Pitch"}, "Accuracy", "none"},
      {{"Sync"}, "Length", "2"},
      {{"Sync"}, "Phase", "none"},
  };
  for (const auto& c : cases) EXPECT_EQ(Attribute(item, c.path, c.name), c.value) << c.name;
}

TEST(ModulatorStore, LoadsWhatItSaved) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  // Adds a second target to the one already there; the counts 2 and 1 further down depend on it.
  modulator.AddParameter(0, adapter.FindParameterByIdentifier("Second"));
  modulator.Mode = ZLFOMode::Pitch;
  modulator.ZMIDIResetProcessor::MinNote = 36;
  modulator.Follower.RMSLength.value = 0.08;  // editors allow more than hosts
  modulator.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
  modulator.Random.Speed.value = -3;
  modulator.Pitch.ShiftSemitones.value = 7;
  modulator.SyncLength.value = 0;
  modulator.HostSync.enabled = true;
  modulator.Signal.ShapePosition = 9;
  modulator.MIDIEnvelope.Attack = 2;
  ZModulatorFollower& follower = modulator.GetFollower();
  follower.Detector.AttackMode = ZAttackReleaseMode::Custom;
  follower.CustomShapes.Attack.Points.front().Y = 0.25;
  follower.SideChain.SideChainEqEnabled = true;
  follower.SideChainEq.GetBands()[2].Gain = -7;
  follower.SideChainEq.areas.items.resize(1);
  follower.SideChainEq.autoListenEnabled = true;
  const ZXMLItem saved = Save(modulator);

  ZLFO& other = adapter.Modulators[2];
  // Makes a render pending beforehand, so the check after the load can't pass merely because
  // nothing had been requested.
  other.Signal.RequestRender();
  ZXMLItem copy = saved;
  other.LoadFrom(copy);
  EXPECT_FALSE(other.Signal.IsRenderPending());  // drawn once, and not again while the sound waits
  // Comparing the texts covers every field that SaveTo writes, without listing them here.
  EXPECT_EQ(Save(other).ToHexText(false), saved.ToHexText(false));
  EXPECT_EQ(other.GetParameters().size(), 2u);
  EXPECT_EQ(other.SyncLength.Index(), 0);

  // A preset of the settings alone leaves targets and switch as they are.
  ZLFO& third = adapter.Modulators[3];
  third.LoadFrom(copy, false);
  EXPECT_EQ(third.Mode, ZLFOMode::Pitch);
  EXPECT_FALSE(third.Enabled.IsOn());
  EXPECT_EQ(third.GetParameters().size(), 1u);

  // Modulators[1] is untouched in this test, so its text serves as the reference for a reset
  // modulator.
  const ZString fresh = Save(adapter.Modulators[1]).ToHexText(false);
  other.CreateValues();
  adapter.Prepare();
  EXPECT_EQ(Save(other).ToHexText(false), fresh);
}

// Hosts move copies of the ranges, which a modulator that is off does not look at.
TEST(ModulatorStore, TheLaterOfAHostsChangeAndALoadCounts) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  modulator.AddParameter(0, adapter.FindParameterByIdentifier("Second"));
  const int copy = adapter.FindParameterByIdentifier("LFO 1 - Parameter 2 Range");
  adapter.SetParameter(copy, 0.25);
  ZXMLItem item("Modulator");
  modulator.SaveTo(item);
  adapter.SetParameter(copy, 0.75);
  modulator.LoadFrom(item);
  EXPECT_EQ(modulator.GetParameters()[1]->Range.value, 0.25);
  // The host's 0.75 came before the load, so running a block must not bring it back over the
  // loaded 0.25.
  adapter.Run(32);
  EXPECT_EQ(modulator.GetParameters()[1]->Range.value, 0.25);
}

TEST(ModulatorStore, BlocksNeverMeetHalfOfAPreset) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  // The second entry only fills its place until the changed settings are saved into it below.
  ZXMLItem presets[] = {Save(modulator), ZXMLItem("Modulator")};
  // These three fields differ between the presets and act as markers: all changed or none. The
  // modulator starts with all of them changed, so even a look before the first load finds a whole
  // preset.
  modulator.Signal.ShapePosition = 9;
  modulator.HiSpeed = modulator.HostSync.enabled = true;
  presets[1] = Save(modulator);

  std::atomic<bool> isDone = false;
  std::thread loader([&] {
    for (int i = 0; i < 200; i++) modulator.LoadFrom(presets[i % 2], false);
    isDone = true;
  });
  int halves = 0;
  while (!isDone) {
    // Yields while the lock is free, giving the loader a chance to take it.
    std::this_thread::yield();
    // The fields are read under this lock, so the count stays zero only if a load changes all
    // three within one hold of it.
    ZSynchronizerGuard hold(adapter.channelCountLock);
    const bool isSecond = modulator.HiSpeed;
    halves += (modulator.Signal.ShapePosition == 9) != isSecond || modulator.HostSync.enabled != isSecond;
  }
  loader.join();
  EXPECT_EQ(halves, 0);
}

TEST(ModulatorStore, ResetClearsEnvelopeState) {
  ModulatedAdapter adapter;
  adapter.modulator.Mode = ZLFOMode::Follower;
  adapter.main = Constant(1);
  // Loud input first drives the envelope up; otherwise the check after the reset would have
  // nothing to clear.
  EXPECT_GT(adapter.OutputAfter(10000), 0.9);
  adapter.modulator.CreateValues();
  adapter.Prepare();
  // The reset also put the mode back to its default, so the follower has to be chosen again.
  adapter.modulator.Mode = ZLFOMode::Follower;
  adapter.Move(0, "First");
  adapter.main = Constant(0);
  // With silent input, any rest of the old envelope would lift the output above -1.
  EXPECT_EQ(adapter.OutputAfter(32), -1);
}

TEST(ModulatorStore, ReadsOldAndDamagedSettings) {
  ModulatedAdapter adapter;
  ZLFO& modulator = adapter.modulator;
  // The old item says nothing about this value, so the load itself must replace 0.5 with the
  // default 0.001.
  modulator.GetFollower().Detector.Attack = 0.5;
  ZXMLItem old("Modulator");
  old.SetAttribute("Mode", "Pitch");
  // An enabled envelope outweighs the Mode attribute: the result is Follower, not Pitch.
  old.GetOrAddSubItem("Envelope").SetAttribute("Enabled", 1);
  old.GetOrAddSubItem("Envelope").SetAttribute("Attack", "nan");
  old.GetOrAddSubItem("Sync").SetAttribute("Length", 1000);
  old.GetOrAddSubItem("AudioEnvelope").SetAttribute("Threshold", "");
  modulator.LoadFrom(old);
  EXPECT_EQ(modulator.Mode, ZLFOMode::Follower);
  EXPECT_EQ(modulator.Follower.Attack.value, 0.01);
  EXPECT_EQ(modulator.Follower.Mode, ZLFOFollowerMode::Linear);
  EXPECT_TRUE(modulator.Follower.Project);
  // A length of 1000 ends up at index 14 instead of being refused.
  EXPECT_EQ(modulator.SyncLength.Index(), 14);
  EXPECT_EQ(modulator.Envelope.Trigger, ZLFOEnvelopeMode::MIDI);
  EXPECT_EQ(modulator.GetFollower().Detector.Attack, 0.001);

  ZXMLItem damaged("Modulator");
  // Mode is readable here and only the sample fails. The equal texts below show that a load that
  // throws has not applied the readable part either.
  damaged.SetAttribute("Mode", "Random");
  damaged.GetOrAddSubItem("Signal").GetOrAddSubItem("CustomSample").text = "no digits";
  const ZString before = Save(modulator).ToHexText(false);
  EXPECT_THROW(modulator.LoadFrom(damaged), ZException);
  EXPECT_EQ(Save(modulator).ToHexText(false), before);
}

}  // namespace
