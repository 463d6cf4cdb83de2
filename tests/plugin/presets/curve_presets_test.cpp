/*
 * Checks that a step sequence and an envelope survive being stored in a preset and read back,
 * through the same function in both directions: the flag in front of the preset selects writing or
 * reading. Odd presets must still give a sequence of a valid length.
 */
#include "plugin/presets/curve_presets.h"

#include "tests/plugin/presets/presets_folder.h"

namespace {

TEST(CurvePresets, HoldAStepSequence) {
  ZStepSequence steps{.Count = 6}, other;
  steps.Values.fill(0.25f);
  steps.Types[2] = 3;
  ZXMLItem preset("preset");
  StoreStepSequence({true, preset}, steps, true);
  EXPECT_EQ(preset.GetAttribute("Count"), "6");
  // The values are written up to the last of 32, though the sequence counts 6.
  EXPECT_EQ(preset.GetAttribute("Item31"), "0.250000");
  EXPECT_EQ(preset.GetAttribute("Types2"), "3");
  StoreStepSequence({false, preset}, other, true);
  EXPECT_EQ(other.Count, 6);
  EXPECT_EQ(other.Values, steps.Values);
  EXPECT_EQ(other.Types, steps.Types);

  // Too long, partly as subitems; and without a length.
  for (const char* text : {"<preset Count='99'><Item3 value='0.5'/></preset>", "<preset Item3='0.5'/>"}) {
    ZXMLItem odd = Parse(text);
    StoreStepSequence({false, odd}, other, true);
    EXPECT_EQ(other.Count, 32);
    EXPECT_EQ(other.Values[3], 0.5f);
    // This held 0.25 from the reading above, so an item that is missing sets its value to 0.
    EXPECT_EQ(other.Values[4], 0);
  }
}

TEST(CurvePresets, HoldAnEnvelopeAndItsRanges) {
  ZEnvelope envelope, other;
  envelope.MinY = other.MinY = -1;
  envelope.AddEndPoints(-1, 0.5);
  ZXMLItem preset("preset");
  StoreEnvelopePreset({true, preset}, envelope, nullptr);
  for (auto& [name, value] : {std::pair("minx", "0"), {"maxx", "1"}, {"miny", "-1"}, {"maxy", "1"}})
    EXPECT_EQ(preset.GetAttribute(name), value) << name;
  ZLock lock;
  StoreEnvelopePreset({false, preset}, other, &lock);
  EXPECT_EQ(other.Points, envelope.Points);
}

}  // namespace
