/*
 * Tests how a multiparameter, one control that moves a list of other parameters, behaves inside a
 * test adapter without a real host. A test fills the list of the first multiparameter, turns it by
 * name, by text or as a host would, and reads the targets back from the adapter. Glides only
 * advance while blocks run, so tests of switches and triggers count the frames they pass to the
 * adapter. Other tests save and load states or items, and check chains, circles, learning and the
 * lock that blocks hold.
 */
#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "plugin/host/host_input.h"
#include "plugin/host/state_transfer.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

// Names given to the adapter count from 1 and the array counts from 0, so "MultiParameter 1" and
// MultiParameters[0] are the same one.
class MultiParameter : public testing::Test {
 protected:
  /// Adds a parameter that goes from 0 to 1 with the value.
  ZValueRangeParameters& Add(const char* name) {
    // The list is a reference to the live one, so back() further down finds the entry that was
    // just added. It is never empty: a fresh multiparameter already has one entry that isn't
    // enabled.
    const auto& list = multi.GetParameters();
    // The first call fills that waiting entry. Later calls add after the last index, so entries
    // stand in the order of the calls, which tests rely on when they use indexes or "Parameter 2".
    if (list.front()->ParameterEnabled)
      multi.AddParameter(static_cast<int>(list.size()) - 1, adapter.ID(name));
    else
      multi.ChooseParameter(0, adapter.ID(name));
    ZValueRangeParameters& entry = *list.back();
    entry.ParameterEnabled = true;
    // An interval from 0 to 1 hands the value on unchanged, so tests can compare a target directly
    // with what they turned.
    entry.RangeMode = ZRangeMode::Interval;
    entry.Value.value = 0;
    entry.MaxValue.value = 1;
    return entry;
  }
  void Turn(double value) { adapter.Set("MultiParameter 1", value); }

  TestAdapter adapter;
  // Bound to a part of the adapter, so it has to be declared after it: members are built in the
  // order of their declaration.
  ZMultiParameter& multi = adapter.MultiParameters[0];
};

TEST_F(MultiParameter, AppliesAnotherOneThatHasItsValueAlready) {
  Add("MultiParameter 2");
  Aim(adapter.MultiParameters[1], adapter.ID("First"));
  // Moves the last target away by hand. The value has to travel through the second multiparameter
  // to bring it to 0.5, even if nothing changes in that one.
  adapter.Set("First", 0.1);
  Turn(0.5);
  EXPECT_EQ(adapter.Get("First"), 0.5);
}

// Lists that hold one target many times would otherwise multiply their work, while the sound waits.
TEST_F(MultiParameter, AChainOfLongListsDrivesEachTargetOnce) {
  // With 30 entries in each of four lists, passing on every entry at once would write to "First"
  // 30 * 30 * 30 * 30 = 810,000 times.
  constexpr int Entries = 30;
  const char* const targets[] = {"MultiParameter 2", "MultiParameter 3", "MultiParameter 4", "First"};
  for (int i = 0; i < 4; i++)
    for (int entry = 0; entry < Entries; entry++) {
      ZMultiParameter& from = adapter.MultiParameters[i];
      from.AddParameter(entry, adapter.ID(targets[i]));
      // AddParameter puts the new entry behind the given index. Entry 0 of each list stays unused,
      // and the new one is found at entry + 1.
      ZValueRangeParameters& target = *from.GetParameters()[entry + 1];
      target.RangeMode = ZRangeMode::Interval;
      target.Value.value = 0;
      // Even entries end at 0.5 and odd ones at 1, so the result tells which entry won. The last
      // one, 29, is odd and gives 1; without it, 28 gives 0.5.
      target.MaxValue.value = entry % 2 ? 1 : 0.5;
    }
  // Building the lists may have caused changes too; only those of the next turn shall count.
  adapter.Effect().changes = 0;
  Turn(1);
  EXPECT_EQ(adapter.Get("First"), 1);
  // One change for each target in the chain: three multiparameters and "First".
  EXPECT_LE(adapter.Effect().changes, 4);

  // The last one counts, and what is switched off doesn't.
  ZMultiParameter& last = adapter.MultiParameters[3];
  {
    // The lock has a scope of its own, so it is released again before the next turn.
    ZSynchronizerGuard hold(adapter.channelCountLock);
    last.SwitchParameter(*last.GetParameters().back(), false);
  }
  Turn(1);
  EXPECT_EQ(adapter.Get("First"), 0.5);
}

TEST_F(MultiParameter, MovesItsParametersThroughTheirRanges) {
  Turn(0.3);
  EXPECT_EQ(adapter.Get("First"), 0.5);  // a new one moves nothing
  ZValueRangeParameters& first = Add("First");
  ZValueRangeParameters& second = Add("Second");
  ZValueRangeParameters& third = Add("Third");
  first.Value.value = 0.2;
  first.MaxValue.value = 0.6;
  // The second entry runs backwards through the range of the first: 0.6 - 0.25 * 0.4 = 0.5. The
  // first itself gives 0.2 + 0.25 * 0.4 = 0.3.
  second.UseFirstRange = second.Invert = true;
  ZEnvelope square;
  // The curve is 1 from end to end, so the third target gets 1 whatever the value is.
  ResetCurveToLine(square, 1, 1);
  multi.SetShape(2, square);
  third.ShapeEnabled = true;
  Turn(0.25);
  EXPECT_NEAR(adapter.Get("First"), 0.3, 1e-9);
  EXPECT_NEAR(adapter.Get("Second"), 0.5, 1e-9);
  EXPECT_NEAR(adapter.Get("Third"), 1, 1e-9);

  // Hosts move the ranges too: the first one directly, the next three through copies.
  adapter.Set("MultiParameter 1 - Value", 0);
  // The first range is now 0 to 0.6, which gives 0.3 at the middle. The second starts at 0 and
  // reaches up by 0.5, which gives 0.25.
  adapter.Set("MultiParameter 1 - Parameter 2 Range", 0.5);
  second.UseFirstRange = second.Invert = false;
  second.RangeMode = ZRangeMode::UpOnly;
  Turn(0.5);
  EXPECT_NEAR(adapter.Get("First"), 0.3, 1e-9);
  EXPECT_NEAR(adapter.Get("Second"), 0.25, 1e-9);
}

// Some hosts keep all values as texts beside the state, and set them again after it. They have never heard of what a
// multiparameter has moved.
TEST_F(MultiParameter, WhatItHasMovedOutlastsTheValuesThatAHostSetsAfterAState) {
  Add("First");
  Add("Second");
  const int first = adapter.ID("First"), second = adapter.ID("Second"), value = adapter.ID("MultiParameter 1");
  // The order matters: 0.6 is overwritten when the multiparameter moves both targets to 1/3, while
  // 0.7 comes after that and stays. The host still remembers 0.6 for "First".
  adapter.SetParameterFromHost(first, 0.6);
  adapter.SetParameterFromHost(value, 1. / 3);
  adapter.SetParameterFromHost(second, 0.7);
  ZByteBuffer state = SaveHostState(adapter);
  for (int opening = 1; opening <= 2; opening++) {
    TestAdapter reopened;
    LoadHostState(reopened, state.View());
    reopened.SetParameterFromHost(second, 0.7);
    reopened.SetParameterFromHost(first, 0.6);
    // A text has rounded the value. The difference to 1/3 is about 3.3e-7, within the tolerance,
    // and must not count as a new move.
    reopened.SetParameterFromHost(value, 0.333333);
    EXPECT_NEAR(reopened.Get("First"), 1. / 3, 1e-6) << opening;
    EXPECT_NEAR(reopened.Get("Second"), 0.7, 1e-6) << opening;
    // Saved before the automation below, so the second opening checks that a state survives being
    // loaded, overwritten by the host and saved again.
    state = SaveHostState(reopened);

    // Automation brings back what was moved, also where it stands.
    if (opening == 1) {
      reopened.Run(64);
      reopened.SetParameterFromHost(first, 0.6);
    } else {
      // No block has run in this opening. A value with a position in the block has to count right
      // away, unlike the plain ones set above.
      reopened.SetParameterAt(0, first, 0.6);
    }
    EXPECT_NEAR(reopened.Get("First"), 0.6, 1e-6) << opening;
  }
}

TEST_F(MultiParameter, MayMoveItselfAndOthersInACircle) {
  ZValueRangeParameters& itself = Add("MultiParameter 1");
  ZValueRangeParameters& other = Add("MultiParameter 2");
  Add("First");
  // Going round the circle would halve the value again and again. "First" still has to get the 1
  // that was turned.
  itself.MaxValue.value = 0.5;
  other.MaxValue.value = 0.5;
  ZMultiParameter& back = adapter.MultiParameters[1];
  Aim(back, adapter.ID("MultiParameter 1"));
  // Each of the two now takes its text from its first target, which is the first multiparameter in
  // both cases. Asking for a text therefore runs into the circle as well and has to end.
  multi.ValueMode = back.ValueMode = ZMultiParameterValueMode::ByFirstParameter;
  Turn(1);
  EXPECT_EQ(adapter.Get("First"), 1);
  EXPECT_FALSE(multi.GetValueText().IsEmpty());
  EXPECT_FALSE(back.GetValueText().IsEmpty());
  multi.SetValueFromText("20%");
  EXPECT_LT(adapter.Get("First"), 1);
}

TEST_F(MultiParameter, SwitchesOverTime) {
  Add("First");
  adapter.Set("First", 0);
  multi.SwitchTime.value = 1;  // 1000 frames
  multi.Mode = ZMultiParameterMode::Switch;
  const auto run = [&](int frames) {
    adapter.Run(frames);
    return adapter.Get("First");
  };
  Turn(1);
  EXPECT_NEAR(run(400), 0.4, 1e-6);
  EXPECT_TRUE(multi.IsSwitchedOn());
  // During a glide, a block is cut into steps of 32 frames, so that the target moves finely.
  EXPECT_EQ(adapter.Effect().heard[0].frames, 32);
  // The way back starts at 0.4, not at 1, and keeps the speed of 1000 frames for the whole range:
  // 100 frames later it stands at 0.3.
  Turn(0);  // turns round on the way
  EXPECT_NEAR(run(100), 0.3, 1e-6);
  multi.StartSwitch();  // as a press of the button does
  EXPECT_EQ(multi.Value.value, 1);
  EXPECT_NEAR(run(1000), 1, 1e-6);
  run(64);
  EXPECT_EQ(adapter.Effect().calls, 1u);  // arrived: long steps again

  multi.SwitchTime.value = 0;  // at once
  Turn(0);
  EXPECT_EQ(run(1), 0);
}

// Exports have long blocks, and must sound as what was heard.
TEST_F(MultiParameter, FollowsTheHostsLinesInAllBlocks) {
  constexpr int Corner = 900;  // the host draws a jump as two points at one frame
  // Rises from 0 to 1 over 900 frames and then stays at 0.25.
  const auto draw = [](int frame) { return frame < Corner ? static_cast<double>(frame) / Corner : 0.25; };
  const int value = adapter.ID("MultiParameter 1");
  ZHostInput input;
  input.Reserve(adapter.GetParameterCount());
  ZValueRangeParameters& entry = Add("First");
  multi.BankCount = 2;
  // Two banks with 0 and 1 blend to the same line that the normal mode gives, so both modes share
  // one expectation.
  entry.Banks[0] = 0;
  entry.Banks[1] = 1;
  for (const auto mode : {ZMultiParameterMode::Normal, ZMultiParameterMode::Banks})
    for (const int frames : {64, 1024}) {
      SCOPED_TRACE(testing::Message() << static_cast<int>(mode) << ", blocks of " << frames);
      multi.SetMode(mode);
      Turn(0);
      for (int start = 0; start < 1024; start += frames) {
        // The block that contains the corner gets both points at the same offset, first the end of
        // the rise and then the jump. With blocks of 64 that is offset 4 of the block that starts
        // at 896.
        if (start <= Corner && Corner < start + frames)
          for (const double point : {1.0, 0.25}) input.AddParameter(value, point, Corner - start);
        input.AddParameter(value, draw(start + frames - 1), frames - 1);
        input.Deliver(adapter, frames);
        adapter.Run(frames);
        // Goes through the steps that the effect was called with and compares the value at the
        // start of each. The line climbs by 1/900 in a frame, so 0.002 allows less than two frames
        // of delay.
        for (int i = 0, frame = start; frame < start + frames; frame += adapter.Effect().heard[i++].frames)
          ASSERT_NEAR(adapter.Effect().heard[i].first / 10, draw(frame), 0.002) << frame;
      }
    }

  // A line would cross the middle of a switch before the host does.
  multi.SwitchTime.value = 0;
  multi.SetMode(ZMultiParameterMode::Switch);
  adapter.Set("First", 0);
  // The value still stands at 0.25. A line from there to 1 at frame 900 would pass 0.5 at frame
  // 300 already.
  input.AddParameter(value, 1, Corner);
  input.Deliver(adapter, 1024);
  adapter.Run(1024);
  int switched = 0;
  // Adds up the steps in which the target is still 0; the sum is the frame of the switch. The
  // limit on the sum ends the loop if it never switches.
  for (int i = 0; switched < 1024 && adapter.Effect().heard[i].first == 0; i++)
    switched += adapter.Effect().heard[i].frames;
  EXPECT_EQ(switched, Corner);
}

// Projects are saved, slots are left and settings are copied at any moment.
TEST_F(MultiParameter, ASavedSwitchGoesOnFromWhereItStood) {
  Add("First");
  adapter.Set("First", 0);
  multi.SwitchTime.value = 1;  // 1000 frames
  multi.Mode = ZMultiParameterMode::Switch;
  Turn(1);
  const ZXMLItem pressed = Save(adapter);  // no block has come since
  adapter.Run(300);
  const ZXMLItem gliding = Save(adapter);
  adapter.Run(1000);
  adapter.Set("First", 0.25);  // by hand, after the glide
  const ZXMLItem resting = Save(adapter);
  // Values right after loading, 500 frames later and after 1000 more. A glide saved at 0.3 reaches
  // 0.8 and then 1; one that had arrived must not start again and overwrite the 0.25 set by hand.
  const struct {
    const char* name;
    const ZXMLItem& state;
    double atOnce, later, atEnd;
  } cases[] = {
      {"pressed", pressed, 0, 0.5, 1}, {"gliding", gliding, 0.3, 0.8, 1}, {"resting", resting, 0.25, 0.25, 0.25}};
  for (const auto& c : cases) {
    TestAdapter other;
    Load(other, c.state);
    EXPECT_NEAR(other.Get("First"), c.atOnce, 1e-6) << c.name;
    other.Run(500);
    EXPECT_NEAR(other.Get("First"), c.later, 1e-6) << c.name;
    other.Run(1000);
    EXPECT_NEAR(other.Get("First"), c.atEnd, 1e-6) << c.name;
    EXPECT_TRUE(other.MultiParameters[0].IsSwitchedOn()) << c.name;
  }
}

TEST_F(MultiParameter, TriggersComeBackAlone) {
  Add("First");
  adapter.Set("First", 0);
  multi.SwitchTime.value = 0.1;
  multi.Mode = ZMultiParameterMode::Trigger;
  Turn(1);
  adapter.Run(50);
  EXPECT_NEAR(adapter.Get("First"), 0.5, 1e-6);
  EXPECT_EQ(multi.Value.value, 0);  // so that the next 1 is a new one
  // An empty block must not move the glide.
  adapter.Run(0);
  EXPECT_NEAR(adapter.Get("First"), 0.5, 1e-6);
  // 50 frames finish the rise and 100 more the fall, so 200 are enough to come to rest.
  adapter.Run(200);
  EXPECT_EQ(adapter.Get("First"), 0);
}

// A lane of the host says 100 % with each block, for as long as it lasts.
TEST_F(MultiParameter, ATriggerFallsWhileTheHostRepeatsItsValue) {
  Add("First");
  adapter.Set("First", 0);
  multi.SwitchTime.value = 0.1;  // 100 frames
  multi.Mode = ZMultiParameterMode::Trigger;
  const int trigger = adapter.ID("MultiParameter 1");
  const auto play = [&](double value) {
    double highest = 0;
    for (int block = 0; block < 10; block++) {
      adapter.SetParameterFromHost(trigger, value);
      adapter.Run(50);
      // Read at the ends of blocks only. The peak comes after 100 frames, which is the end of the
      // second block, so it isn't missed.
      highest = std::max(highest, adapter.Get("First"));
    }
    return highest;
  };
  for (int press = 0; press < 2; press++) {
    EXPECT_NEAR(play(1), 1, 1e-6) << press;
    EXPECT_EQ(adapter.Get("First"), 0) << press;
    // The host has to go back to 0 before another 1 counts as a new press. Going back moves
    // nothing by itself.
    EXPECT_EQ(play(0), 0) << press;
  }
}

TEST_F(MultiParameter, BlendsBanks) {
  ZValueRangeParameters& first = Add("First");
  ZValueRangeParameters& second = Add("Second");
  second.Interpolate = false;
  multi.Mode = ZMultiParameterMode::Banks;
  multi.BankCount = 3;
  const double values[] = {0.2, 0.8, 0.4};
  for (int bank = 0; bank < 3; bank++) {
    adapter.Set("First", values[bank]);
    // SaveBank takes what the targets hold at that moment, so they are set first. The second one
    // gets 0.8, 0.2 and 0.6.
    adapter.Set("Second", 1 - values[bank]);
    multi.SaveBank(bank);
  }
  const struct {
    double value, first, second;
  } cases[] = {{0, 0.2, 0.8}, {0.2, 0.44, 0.8}, {0.25, 0.5, 0.2}, {0.5, 0.8, 0.2}, {1, 0.4, 0.6}};
  for (const auto& c : cases) {
    Turn(c.value);
    EXPECT_NEAR(adapter.Get("First"), c.first, 1e-6) << c.value;
    EXPECT_NEAR(adapter.Get("Second"), c.second, 1e-6) << c.value;
  }

  const auto banks = [&] { return std::vector<float>(first.Banks.begin(), first.Banks.begin() + 3); };
  // Sorts by the entry at index 0, upwards. Banks move as a whole, so the second entry's 0.6
  // follows the first one's 0.4 to index 1.
  multi.SortBanks(0, false);
  EXPECT_EQ(banks(), (std::vector<float>{0.2f, 0.4f, 0.8f}));
  EXPECT_NEAR(second.Banks[1], 0.6, 1e-6);
  multi.MoveBank(0, 2);
  EXPECT_EQ(banks(), (std::vector<float>{0.4f, 0.8f, 0.2f}));
  // The value still stands at 1, the last bank, which now holds 0.2.
  EXPECT_NEAR(adapter.Get("First"), 0.2, 1e-6);
  multi.ReverseBanks();
  multi.LoadBank(0);
  EXPECT_NEAR(adapter.Get("First"), 0.2, 1e-6);
}

TEST_F(MultiParameter, TakesARandomBankAndLeavesTheRest) {
  Add("First");
  multi.Mode = ZMultiParameterMode::Banks;
  adapter.Set("Second", 0.3);
  adapter.Modulators[1].Frequency.value = 0.7;
  // A fixed start makes the random values repeat, so the comparisons with NE cannot fail by
  // chance.
  SetRandomState(1);
  adapter.RandomizeBank(0, 2);
  // Choosing a bank also turns the value to where it stands: bank 2 of four lies at 2 / 3.
  EXPECT_NEAR(multi.Value.value, 2 / 3.0, 1e-9);
  const double chosen = multi.GetFirst().Banks[2];
  EXPECT_NE(chosen, 0.5);
  EXPECT_NEAR(adapter.Get("First"), chosen, 1e-6);
  adapter.RandomizeBank(0, 2);
  EXPECT_NE(multi.GetFirst().Banks[2], chosen);

  EXPECT_NEAR(adapter.Get("Second"), 0.3, 1e-9);
  EXPECT_EQ(adapter.Modulators[1].Frequency.value, 0.7);
  for (const ZLFO& modulator : adapter.Modulators) EXPECT_FALSE(modulator.Enabled.IsOn());
  EXPECT_EQ(multi.GetFirst().Banks[1], 0.5f);
  EXPECT_EQ(multi.GetParameters().size(), 1u);
}

TEST_F(MultiParameter, SpeaksInPercentsBanksOrTheUnitsOfWhatItMoves) {
  using enum ZMultiParameterMode;
  using enum ZMultiParameterValueMode;
  ZValueRangeParameters& first = Add("First");
  first.RangeMode = ZRangeMode::UpOnly;
  first.Value.value = 0.2;
  // The range is 0.2 to 0.7 and the target shows ten units for its full way. "4.5" means 0.45,
  // which is (0.45 - 0.2) / 0.5 = 0.5 of the range.
  first.Range.value = 0.5;
  std::copy_n(std::array{0.1f, 0.3f, 0.2f, 0.2f, 0.9f}.begin(), 5, first.Banks.begin());
  multi.BankCount = 5;
  const struct {
    ZMultiParameterMode mode;
    ZMultiParameterValueMode valueMode;
    const char* typed;
    double value;
    const char* shown;
  } cases[] = {
      {Normal, Percents, "25", 0.25, "25.0%"},
      {Normal, ByFirstParameter, "4.5", 0.5, "4.50 units"},
      {Normal, ByFirstParameter, "9", 0.5, nullptr},  // out of its reach
      {Banks, Percents, "3", 0.5, "3.00"},
      {Banks, ByFirstParameter, "2", 0.125, "2.00 units"},
      {Banks, ByFirstParameter, "9", 1, "9.00 units"},
  };
  for (const auto& c : cases) {
    multi.Mode = c.mode;
    multi.ValueMode = c.valueMode;
    // With banks and percents, "3" is the third of five banks: 2 / 4 = 0.5. In units, "2" is first
    // met halfway between the banks with 0.1 and 0.3, at 0.5 / 4 = 0.125, before the bank that
    // holds 0.2 itself.
    multi.SetValueFromText(c.typed);
    EXPECT_NEAR(multi.Value.value, c.value, 1e-6) << c.typed;
    if (c.shown) {
      EXPECT_EQ(adapter.GetParameterValueName(adapter.ID("MultiParameter 1")).ToUTF8(), c.shown);
    }
  }
  // A host that only asks what a text means changes nothing.
  EXPECT_NEAR(adapter.ParseParameterValueName(adapter.ID("MultiParameter 1"), "1"), 0, 1e-6);
  EXPECT_EQ(multi.Value.value, 1);
}

TEST_F(MultiParameter, TheTextOfAValueReadsAsThatValue) {
  ZValueRangeParameters& first = Add("First");
  multi.ValueMode = ZMultiParameterValueMode::ByFirstParameter;
  first.RangeMode = ZRangeMode::Interval;
  // The lower end is shown as 2.00 units, which reads as 0.2 and lies just below the range. It
  // still has to give 0, and 7.00 units has to give 1.
  first.Value.value = 0.20004;  // rounded, both ends lie out of reach
  first.MaxValue.value = 0.69996;
  multi.BankCount = 5;
  std::copy_n(std::array{0.1f, 0.3f, 0.2f, 0.5f, 0.89996f}.begin(), 5, first.Banks.begin());
  const int identifier = adapter.ID("MultiParameter 1");
  const auto expectRead = [&](std::initializer_list<double> values) {
    for (const double value : values) {
      const ZString text = adapter.GetParameterValueNameFrom01(identifier, value);
      EXPECT_NEAR(adapter.ParseParameterValueName(identifier, text), value, 1e-6) << text.ToUTF8();
    }
  };
  // Differs from the values asked for below, so a text made from the current value would be
  // noticed.
  multi.Value.value = 0.4;
  expectRead({0, 1});
  multi.Mode = ZMultiParameterMode::Banks;
  // Only the ends are checked here: while banks blend, the 0.2 of the third one is met earlier,
  // between the first two. Without blending each bank has a text of its own.
  expectRead({0, 1});
  first.Interpolate = false;
  expectRead({0, 0.25, 0.5, 0.75, 1});
}

TEST_F(MultiParameter, ATypedValueOutOfReachBringsTheBanksBack) {
  Add("First");
  multi.ValueMode = ZMultiParameterValueMode::ByFirstParameter;
  adapter.Set("First", 0.1);
  multi.SetValueFromText("9");  // within reach
  multi.GetFirst().MaxValue.value = 0.5;
  multi.SetValueFromText("7");
  EXPECT_NEAR(adapter.Get("First"), 0.9, 1e-6);  // without banks nothing happens

  multi.Mode = ZMultiParameterMode::Banks;  // all of them hold the middle
  multi.SetValueFromText("7");
  EXPECT_NEAR(multi.Value.value, 0.9, 1e-6);
  // The value stays at 0.9, but the banks are applied again, so the target leaves what it had and
  // takes their 0.5.
  EXPECT_NEAR(adapter.Get("First"), 0.5, 1e-6);
}

TEST_F(MultiParameter, KeepsItsSettingsInItems) {
  ZValueRangeParameters& first = Add("First");
  Add("Second").Invert = true;
  multi.Name = "Heat";
  multi.Mode = ZMultiParameterMode::Banks;
  multi.BankCount = 3;
  first.Banks[1] = 1;
  multi.Value.value = 0.75;
  multi.Value.defaultValue = 0.25;
  ZXMLItem saved("MultiParameter");
  multi.SaveTo(saved);
  EXPECT_EQ(saved.GetAttribute("BankCount").ToUTF8(), "3");
  EXPECT_EQ(saved.GetSubItems()[0].text.ToUTF8(), "0000003F0000803F0000003F");
  // The list has one item for each target, in the order of the entries.
  EXPECT_EQ(saved.GetSubItems()[1].GetAttribute("Invert").ToUTF8(), "1");

  ZMultiParameter& copy = adapter.MultiParameters[2];
  copy.LoadFrom(saved);
  ZXMLItem again("MultiParameter");
  copy.SaveTo(again);
  // Saving the copy again has to give the same item, which covers settings that aren't compared
  // one by one.
  EXPECT_EQ(again.ToHexText(false).ToUTF8(), saved.ToHexText(false).ToUTF8());
  EXPECT_EQ(adapter.GetParameterDefaultValue(adapter.ID("MultiParameter 3")), 0.25);

  // Banks are there again when their mode comes back.
  copy.Mode = ZMultiParameterMode::Normal;
  ZXMLItem withoutBanks("MultiParameter");
  copy.SaveTo(withoutBanks);
  // Loading has to bring the count back from 4 to 3, although the item was saved in a mode without
  // banks.
  copy.BankCount = 4;
  copy.LoadFrom(withoutBanks);
  EXPECT_EQ(copy.BankCount, 3);
  EXPECT_EQ(copy.GetFirst().Banks[1], 1);

  // What cannot be read changes nothing.
  saved.GetSubItems()[1].text = "no digits";
  // The name shows whether anything was taken over: the error sits in the second target, so all
  // targets must be read before the first setting changes.
  saved.SetAttribute("Name", "Broken");
  EXPECT_THROW(copy.LoadFrom(saved), ZException);
  EXPECT_EQ(copy.Name.ToUTF8(), "Heat");

  // An old item without a list holds its only parameter itself; numbers out of range are held to it.
  ZXMLItem old("MultiParameter");
  old.SetAttribute("Mode", "banks");
  old.SetAttribute("BankCount", 1000000);
  old.SetAttribute("ParameterName", "Third");
  old.SetAttribute("Value", 7);
  old.SetAttribute("FullRange", 99);
  copy.LoadFrom(old);
  ASSERT_EQ(copy.GetParameters().size(), 1u);
  EXPECT_EQ(copy.GetFirst().ParameterID, adapter.ID("Third"));
  EXPECT_EQ(copy.GetFirst().RangeMode, ZRangeMode::Interval);
  EXPECT_EQ(copy.BankCount, 32);
  EXPECT_EQ(copy.Value.value, 1);
  copy.ApplyValue(false);

  // Moving 0 to 3 shifts those between down by one: the copy goes from 2 to 1, and the unused one
  // from 1 to 0.
  adapter.MoveMultiParameter(0, 3);
  EXPECT_EQ(adapter.MultiParameters[3].Name.ToUTF8(), "Heat");
  EXPECT_EQ(adapter.MultiParameters[1].GetFirst().ParameterID, adapter.ID("Third"));
  EXPECT_FALSE(adapter.MultiParameters[0].GetFirst().ParameterEnabled);
}

TEST_F(MultiParameter, ReorderingMovesTheUsersValuesNotThoseOfAModulator) {
  Turn(0.2);
  adapter.Set("MultiParameter 2", 0.9);
  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, adapter.ID("MultiParameter 1"));
  modulator.RestoreWhenDisabled = true;
  modulator.SwitchOn();
  // The modulator has to have moved the value before the reordering, or the test would show
  // nothing; the assertion after this makes sure of it.
  adapter.Run(100);
  ASSERT_NE(adapter.Get("MultiParameter 1"), 0.2);
  adapter.MoveMultiParameter(0, 1);
  EXPECT_EQ(adapter.Get("MultiParameter 2"), 0.2);
  modulator.SwitchOff();
  // The modulator stays with the first place. What it restores there must be the 0.9 that moved
  // in, not the 0.2 from when it was switched on.
  EXPECT_EQ(adapter.Get("MultiParameter 1"), 0.9);
}

TEST_F(MultiParameter, BlocksDoNotWaitWhileTargetsAreRead) {
  multi.Mode = ZMultiParameterMode::Banks;
  ZXMLItem damaged("MultiParameter");
  multi.SaveTo(damaged);
  damaged.GetSubItems()[0].text = "no digits";
  // Declared outside the block, so the lock is released before the future is destroyed. A future
  // from std::async waits for its thread, and a loading that waited for the lock would otherwise
  // hang the test.
  std::future<void> loading;
  {
    ZSynchronizerGuard block(adapter.channelCountLock);
    loading = std::async(std::launch::async, [&] { adapter.LoadMultiParameter(multi, damaged); });
    EXPECT_EQ(loading.wait_for(std::chrono::seconds(20)), std::future_status::ready);
  }
  // The error of the other thread only comes out with get().
  EXPECT_THROW(loading.get(), ZException);
}

TEST_F(MultiParameter, HostCopiesOfRangesFollowTheirEntries) {
  const char* const copy = "MultiParameter 1 - Parameter 2 Value";
  ASSERT_GE(adapter.ID(copy), 0);
  Add("First");
  Add("Second").Value.value = 0.2;
  Add("Third").Value.value = 0.7;
  // The ranges were written directly into the entries, so the host's copies have to be told.
  multi.OnRangeEdited();
  EXPECT_EQ(adapter.Get(copy), 0.2);

  TestAdapter loaded;
  Load(loaded, Save(adapter));
  EXPECT_EQ(loaded.Get(copy), 0.2);
  loaded.Set(copy, 0.5);  // what the copy of a new instance starts with
  loaded.Set("MultiParameter 1", 0);
  // At 0 the target takes the lower end of its range, which shows that the 0.5 has reached the
  // entry.
  EXPECT_EQ(loaded.Get("Second"), 0.5);

  // Removes "Second", so "Third" with its 0.7 becomes the second entry and the copy has to show
  // that.
  multi.RemoveParameter(1);
  EXPECT_EQ(adapter.Get(copy), 0.7);
  adapter.Set(copy, 0.6);  // belongs to the entry that is second now, also when another one comes before it
  // The new entry goes behind index 0 and pushes "Third" to the third place, where its 0.6 has to
  // turn up.
  multi.AddParameter(0, adapter.ID("Fourth"));
  EXPECT_EQ(adapter.Get("MultiParameter 1 - Parameter 3 Value"), 0.6);

  multi.StartLearning(true);
  for (const double value : {0.1, 0.4}) adapter.SendAutomation(adapter.ID("Third"), value);
  // The lower of the two values sent becomes the start of the range, and the copy shows it without
  // a call of OnRangeEdited here.
  EXPECT_EQ(adapter.Get(copy), 0.1);
}

TEST_F(MultiParameter, DoesNotLearnWhatAModulatorWrites) {
  ZLFO& modulator = adapter.Modulators[0];
  Aim(modulator, adapter.ID("First"));
  modulator.AutomationW = true;
  modulator.SwitchOn();
  adapter.time.playing = true;
  adapter.SetOffline(true);
  multi.StartLearning(true);
  for (int i = 0; i < 4; i++) {
    adapter.Run(100);
    // Lets posted events arrive after each block, while learning is still on. Otherwise the test
    // could pass just because they come too late.
    AwaitPosted(GlobalEventProcessor);
  }
  multi.StopLearning();
  EXPECT_FALSE(multi.GetFirst().ParameterEnabled) << multi.GetFirst().ParameterName.ToUTF8();
}

}  // namespace
