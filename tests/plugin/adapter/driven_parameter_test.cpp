/*
 * Checks how a control value is placed within a parameter's range, how names from files are
 * matched with parameters, and how a multi parameter learns its targets. The first two need no
 * running effect: one calls a plain function with a table of numbers, the other builds a small
 * plug-in with named parameters. Learning goes through a whole adapter, where sent automation
 * stands for the user's moves between start and stop.
 */
#include <gtest/gtest.h>

#include <deque>

#include "core/text/formatter.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

TEST(RangeModes, PlaceTheValue) {
  using enum ZRangeMode;
  const struct {
    // UpAndDown stays centred and shrinks at the edges: 0.9 leaves 0.1 above it, so it spans 0.8
    // to 1. FullRange keeps its width and shifts instead: 0.9 with a width of 0.4 spans 0.6 to 1.
    // UpOnly and DownOnly start at the value and are cut off at 1 and 0. Interval runs from value
    // to maxValue, also downwards. An unknown mode answers the value itself.
    ZRangeMode mode;
    double value, maxValue, range;
    double atMinus, atZero, atPlus;  // for control values of -1, 0 and 1
  } cases[] = {
      {UpAndDown, 0.5, 0, 1, 0, 0.5, 1},
      {UpAndDown, 0.9, 0, 1, 0.8, 0.9, 1},
      {UpAndDown, 0.5, 0, 0.4, 0.3, 0.5, 0.7},
      {FullRange, 0.9, 0, 0.4, 0.6, 0.8, 1},
      {FullRange, 0.1, 0, 0.5, 0, 0.25, 0.5},
      {FullRange, 0.5, 0, 0.5, 0.25, 0.5, 0.75},
      {UpOnly, 0.8, 0, 0.5, 0.8, 0.9, 1},
      {UpOnly, 0.2, 0, 0.5, 0.2, 0.45, 0.7},
      {DownOnly, 0.2, 0, 0.5, 0.2, 0.1, 0},
      {Interval, 0.8, 0.2, 1, 0.8, 0.5, 0.2},
      {static_cast<ZRangeMode>(7), 0.3, 1, 1, 0.3, 0.3, 0.3},
  };
  for (const auto& c : cases) {
    const double expected[] = {c.atMinus, c.atZero, c.atPlus};
    for (int x = -1; x <= 1; x++) {
      EXPECT_NEAR(ApplyRangeMode(x, c.value, c.maxValue, c.range, c.mode, false), expected[x + 1], 1e-12)
          << static_cast<int>(c.mode) << " around " << c.value << " at " << x;
      // The last argument mirrors the control value, so the expected numbers are read from the
      // other end.
      EXPECT_NEAR(ApplyRangeMode(x, c.value, c.maxValue, c.range, c.mode, true), expected[1 - x], 1e-12);
    }
  }
}

TEST(ParameterNames, AreFoundInEveryFormThatFilesHold) {
  class Plugin : public TestPlugin {
   public:
    Plugin() {
      const struct {
        const char* group;
        const char* name;
      } parameters[] = {{"", "Dry"},
                        {"Band 1", "Gain"},
                        {"Band 1", "Dynamics Gain"},
                        {"Band 2", "Dynamics Threshold"},
                        {"Band 2 - Shape", "Shape"},
                        {"", "Band 1 Mix"}};
      for (const auto& parameter : parameters) {
        ZParameterRecord& record = records.emplace_back(MakeNumberParameter(parameter.name, "", "", 0, 1, 0));
        CreateCustomParameter(*this, record, parameter.group, 0);
      }
      UpdateAutomationAdapters();
    }
    // A deque, because the parameters refer to their records and adding at its end does not move
    // the earlier ones.
    std::deque<ZParameterRecord> records;
  } plugin;

  std::string endless = "Dynamics";
  while (endless.size() < 200) endless += " Threshold";
  const struct {
    const char* text;
    // The index for an exact match, or -1, and the index that the search by similar words settles
    // on, which is 0 when nothing fits. That search also replaces the text by the present name,
    // except where an exact match was found or the text is empty.
    int exact, similar;
    const char* current;
  } cases[] = {
      {"", 0, 0, ""},
      {"band 1 - GAIN", 1, 1, "band 1 - GAIN"},
      {"Mix", 5, 5, "Mix"},  // the first band once had no number
      {"Gain (Dynamics)", -1, 2, "Band 1 - Dynamics Gain"},
      {"Band 2 Threshold (Dynamics)", -1, 3, "Band 2 - Dynamics Threshold"},
      {"Band 2 Shape", -1, 4, "Band 2 - Shape - Shape"},
      {"(Old) Dynamics Threshold", -1, 3, "Band 2 - Dynamics Threshold"},  // most words in common
      {"Nothing alike", -1, 0, "Dry"},
      {endless.c_str(), -1, 0, "Dry"},  // files of attackers
  };
  for (const auto& c : cases) {
    EXPECT_EQ(plugin.FindParameterByIdentifier(c.text), c.exact) << c.text;
    ZString text = c.text;
    EXPECT_EQ(plugin.ResolveParameterName(text), c.similar) << c.text;
    EXPECT_EQ(text.ToUTF8(), c.current);
  }
}

/// Parameters, ends of the interval and whether they are on.
std::string Describe(const ZParameterToEditContainer& container) {
  std::string text;
  for (const auto& entry : container.GetParameters())
    text += std::string(entry->ParameterEnabled ? "" : "-") + entry->ParameterName.ToUTF8() + " " +
            Format("{0.1}..{1.1} ", entry->Value.value.Get(), entry->MaxValue.value.Get()).ToUTF8();
  return text;
}

TEST(Learning, KeepsWhatWasMovedAndWhereTo) {
  TestAdapter adapter;
  ZMultiParameter& target = adapter.MultiParameters[0];
  const auto move = [&](const char* name, std::initializer_list<double> values) {
    for (double value : values) adapter.SendAutomation(adapter.ID(name), value);
  };
  EXPECT_EQ(Describe(target), "- 0.5..0.5 ");

  // True replaces the targets learned before; false, further down, adds to them.
  target.StartLearning(true);
  // The interval spans the lowest and the highest value, not the first and the last.
  move("Second", {0.2, 0.6, 0.4});
  move("Third", {0.3});  // touched, not moved
  adapter.Set("MultiParameter 1", 1);
  EXPECT_EQ(adapter.Get("Second"), 0.5);  // moves nothing meanwhile
  target.StopLearning();
  EXPECT_EQ(Describe(target), "Second 0.2..0.6 ");
  move("Fourth", {0.1, 0.9});  // over

  target.StartLearning(false);
  move("First", {0.9, 0.7});
  target.StopLearning();
  EXPECT_EQ(Describe(target), "Second 0.2..0.6 First 0.7..0.9 ");

  // The first entry stays the same object: hosts know its range.
  const ZValueRangeParameters* first = &target.GetFirst();
  EXPECT_TRUE(target.RemoveParameter(0));
  EXPECT_EQ(Describe(target), "First 0.7..0.9 ");
  EXPECT_EQ(target.GetParameters().front().get(), first);
  // The last entry cannot be removed.
  EXPECT_FALSE(target.RemoveParameter(0));

  target.StartLearning(true);
  // Nothing was moved, so the one remaining entry is merely switched off and keeps its name and
  // interval.
  target.StopLearning();
  EXPECT_EQ(Describe(target), "-First 0.7..0.9 ");
}

}  // namespace
