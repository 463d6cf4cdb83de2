/*
 * Saves generators to XML items and reads them back, and gives ReadXml older, odd and damaged
 * documents. A document holds the settings of both modes, whichever is active, so a change of mode
 * after loading brings the earlier settings back. Items are written again in place, and a read
 * must then give the new settings without leftovers of the old. Numbers out of range are limited,
 * while a sample that cannot be decoded throws and must leave the generator as it was.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/base/exception.h"
#include "core/xml/xml_item.h"
#include "dsp/generator/signal_generator.h"

namespace {

std::vector<std::string> AttributeNames(const ZXMLItem& item) {
  std::vector<std::string> names;
  for (const ZXMLItem::Attribute& attribute : item.GetAttributes()) names.push_back(attribute.name.ToUTF8());
  return names;
}

TEST(SignalGeneratorXml, HoldsBothModes) {
  ZSignalGenerator generator;
  ZXMLItem item("Signal");
  generator.WriteXml(item);
  // The whole list is compared, so an attribute too many fails as well as a missing one.
  EXPECT_EQ(AttributeNames(item),
            (std::vector<std::string>{"CurrentPresetIndex", "EnvelopeDepth", "Mode", "Smoothness", "value"}));
  EXPECT_EQ(item.GetAttribute("Mode"), "Normal");
  ASSERT_EQ(item.GetSubItems().Count(), 4);
  EXPECT_EQ(item.GetSubItems()[0].name, "Envelope");
  const ZXMLItem& steps = item.GetSubItems()[1];
  EXPECT_EQ(AttributeNames(steps), (std::vector<std::string>{"Item0", "Item1", "Item2", "Item3", "Item4", "Item5",
                                                             "Item6", "Item7", "StepDepth", "StepItemCount"}));
  EXPECT_EQ(steps.GetDouble("Item1", 0, -9, 9), -1);
  const ZXMLItem& operations = item.GetSubItems()[2];
  EXPECT_TRUE(operations.GetAttributes().empty());
  EXPECT_EQ(operations.GetSubItems().Count(), 2);

  EXPECT_EQ(item.GetSubItems()[3].name, "Harmonics");

  // A shape that was drawn is there again when its mode comes back.
  generator.Mode = ZSignalGeneratorMode::Harmonics;
  generator.EnvelopeDepth = 0.5;
  generator.Harmonics.Count = 3;
  generator.WriteXml(item);
  ZSignalGenerator loaded;
  loaded.ReadXml(item);
  // Saved while Harmonics was the mode, yet the curve depth of the other mode is there.
  EXPECT_EQ(loaded.EnvelopeDepth, 0.5);
  loaded.Mode = ZSignalGeneratorMode::Normal;
  loaded.WriteXml(item);
  ZSignalGenerator again;
  again.ReadXml(item);
  // The count has passed through a document of the normal mode.
  EXPECT_EQ(again.Harmonics.Count, 3);
}

// Saving again into an item that was used before leaves nothing of the old settings that would load.
TEST(SignalGeneratorXml, KeepsEverything) {
  ZSignalGenerator generator;
  generator.ShapePosition = 3.25;
  generator.EnvelopeDepth = 0.25;
  generator.StepItemCount = 5;
  generator.StepTypes[4] = 36;
  generator.StepBaseLowest = false;
  generator.SetCustomSample(std::vector<float>{1, -0.5f});
  generator.CustomSampleDepth = 0.75;
  generator.Operations.Skew = -0.5;
  generator.Operations.HarmonicLevels[6] = 0.125;
  generator.Operations.HarmonicPhases[6] = 0.5;
  generator.Operations.TransformEnable = true;
  generator.CurrentPresetIndex = 3;
  generator.RenderWaveTable();

  ZXMLItem item("Signal");
  generator.WriteXml(item);
  ZSignalGenerator loaded;
  loaded.ReadXml(item);
  EXPECT_EQ(loaded.ShapePosition, 3.25);
  EXPECT_EQ(loaded.StepTypes, generator.StepTypes);
  EXPECT_FALSE(loaded.StepBaseLowest);
  EXPECT_EQ(loaded.CurrentPresetIndex, 3);
  EXPECT_EQ(*loaded.CustomSample, *generator.CustomSample);
  // ReadXml has rendered the table already, so loaded needs no call for it.
  for (double phase = 0; phase < 1; phase += 0.01)
    ASSERT_NEAR(loaded.GetValue(phase), generator.GetValue(phase), 1e-6) << phase;

  generator.Reset();
  generator.WriteXml(item);
  // Set so that the read has to clear it; a path that was empty before would prove nothing.
  loaded.Harmonics.SampleFilePath = "/sounds/voice.wav";
  loaded.ReadXml(item);
  EXPECT_EQ(loaded.Harmonics.SampleFilePath, "");
  EXPECT_FALSE(loaded.CustomSample);
  EXPECT_EQ(loaded.Operations.Skew, 0);
  EXPECT_TRUE(loaded.StepBaseLowest);
  EXPECT_EQ(loaded.Envelope.Points.size(), 4u);

  generator.Mode = ZSignalGeneratorMode::Harmonics;
  // Above 2^63 and with 60 significant bits, so neither a signed 64-bit number nor a double could
  // carry it through the document.
  generator.Harmonics.Seed = 0xFEDCBA9876543210;
  generator.Harmonics.SampleFilePath = "/sounds/voice.wav";
  generator.Harmonics.PostProcess.Clean = 0.5;
  generator.AnalyzeSamplePitch();
  generator.WriteXml(item);
  for (const char* later : {"value", "Smoothness", "EnvelopeDepth"}) item.RemoveAttribute(later);  // an older document
  loaded.StepDepth = 0.5;
  loaded.ReadXml(item);
  EXPECT_EQ(loaded.Harmonics.Seed, 0xFEDCBA9876543210);
  EXPECT_EQ(loaded.Harmonics.SampleFilePath, "/sounds/voice.wav");
  EXPECT_EQ(loaded.Harmonics.PostProcess.Clean, 0.5);
  EXPECT_TRUE(std::equal(generator.Harmonics.Magnitudes.begin(), generator.Harmonics.Magnitudes.begin() + 32,
                         loaded.Harmonics.Magnitudes.begin()));
  EXPECT_EQ(loaded.StepDepth, 0.5);  // the other mode's settings stay
}

TEST(SignalGeneratorXml, ReadsOlderAndOddDocuments) {
  ZSignalGenerator generator;
  ZXMLItem item("Signal");
  item.SetAttribute("Mode", "harmonics");
  ZXMLItem& harmonics = item.AddSubItem("Harmonics");
  harmonics.SetAttribute("Count", 3);
  // The older form has one attribute per harmonic, counted from 0: X is the magnitude, Y the
  // phase. X0 is missing, so the first harmonic becomes 0 instead of the 1 of a new generator.
  harmonics.SetAttribute("X1", "0.5");
  harmonics.SetAttribute("Y1", "0.25");
  generator.ReadXml(item);
  EXPECT_EQ(generator.Mode, ZSignalGeneratorMode::Harmonics);
  EXPECT_EQ(generator.Harmonics.Magnitudes[0], 0);
  EXPECT_EQ(generator.Harmonics.Magnitudes[1], 0.5);
  EXPECT_EQ(generator.Harmonics.Phases[1], 0.25);

  // A random mix of presets: few harmonics of one, the count of another, and no phases.
  generator.Harmonics.Magnitudes[1] = 0.75;
  generator.WriteXml(item);
  // Now 5 harmonics are announced but 3 were stored. The others must become 0 and not keep the 1
  // set below, and without their sub-item the phases go from 0.25 back to 0.
  harmonics.SetAttribute("Count", 5);
  harmonics.RemoveSubItems("Phases");
  generator.Harmonics.Magnitudes[4] = 1;
  generator.ReadXml(item);
  EXPECT_EQ(generator.Harmonics.Magnitudes[1], 0.75);
  EXPECT_EQ(generator.Harmonics.Magnitudes[4], 0);
  EXPECT_EQ(generator.Harmonics.Phases[1], 0);

  ZXMLItem normal("Signal");
  // An unknown mode counts as Normal, and a NaN shape as 5, the sine. Numbers that are too large
  // end at their limits: 32 steps, depth 1, value -1, type 37.
  normal.SetAttribute("Mode", "Other");
  normal.SetAttribute("value", "nan");
  ZXMLItem& steps = normal.AddSubItem("Step");
  steps.SetAttribute("StepItemCount", 4000000);
  steps.SetAttribute("StepDepth", "1e99");
  steps.SetAttribute("Item0", "-1e99");
  steps.SetAttribute("Types0", 120);
  // A step value may also stand in a sub-item of its own.
  steps.AddSubItem("Item1").SetAttribute("value", "0.5");
  generator.ReadXml(normal);
  EXPECT_EQ(generator.Mode, ZSignalGeneratorMode::Normal);
  EXPECT_EQ(generator.ShapePosition, 5);
  EXPECT_EQ(generator.StepItemCount, 32);
  EXPECT_EQ(generator.StepDepth, 1);
  EXPECT_EQ(generator.StepTypes[0], 37);
  EXPECT_EQ(generator.StepValues[0], -1);
  EXPECT_EQ(generator.StepValues[1], 0.5);

  // The sub-item read above held 0.5; once saved again, it must not win over the new value.
  generator.StepValues[1] = 0.25;
  generator.WriteXml(normal);
  generator.ReadXml(normal);
  EXPECT_EQ(generator.StepValues[1], 0.25);
}

TEST(SignalGeneratorXml, ChangesNothingWhenADocumentIsDamaged) {
  const char* const damages[] = {"XYZ", "", "789C00"};
  for (const char* damage : damages) {
    ZSignalGenerator generator;
    ZXMLItem item("Signal");
    // A valid shape, the rectangle, in the same document: it must not be taken over when the
    // sample fails, so the sine's 0.70711 stays.
    item.SetAttribute("value", 11.0);
    item.AddSubItem("CustomSample").text = damage;
    EXPECT_THROW(generator.ReadXml(item), ZException) << damage;
    EXPECT_EQ(generator.ShapePosition, 5);
    EXPECT_NEAR(generator.GetValue(0.125), 0.70711, 1e-4);
  }
}

TEST(SignalGeneratorXml, KeepsTheRestOfADamagedSample) {
  ZSignalGenerator generator;
  auto sample = std::make_shared<ZSignalGenerator::Period>();
  sample->fill(0.5f);
  (*sample)[100] = NAN;
  generator.CustomSample = sample;
  generator.CustomSampleDepth = 1;
  generator.Smoothness = 0.5;
  ZXMLItem item("Signal");
  generator.WriteXml(item);
  generator.ReadXml(item);
  // The NaN is replaced on reading, before smoothing could spread it; the 0.5 elsewhere is scaled
  // to 1.
  EXPECT_NEAR(generator.GetValue(0.5), 1, 1e-4);
}

// Every attribute of a full document in turn gets a value that it should not have.
TEST(SignalGeneratorXml, WavetableStaysFiniteForAnyStoredValue) {
  ZSignalGenerator full;
  // The depths and both transforms are switched on so that bad values reach the table instead of a
  // part that is off.
  full.EnvelopeDepth = full.StepDepth = full.Smoothness = 0.5;
  full.Operations.TransformEnable = full.Operations.AmplitudeTransformEnable = true;
  for (ZEnvelope* curve : {&full.Envelope, &full.Operations.Transform, &full.Operations.AmplitudeTransform})
    for (ZEnvelope::ControlPoint& point : curve->Points) {
      point.Curvature = 0.5;
      point.SmoothX1 = 0.5;
    }
  ZXMLItem document("Signal");
  full.WriteXml(document);

  ZSignalGenerator generator;
  for (const char* value : {"nan", "-1e308", "1e308", "-1", "7", "Smooth 1", "Free 1", "Sines"}) {
    ZXMLItem changed(document);
    ZXMLItemTreeIterator items(changed);
    // The root comes first, then the items that the iterator finds below it.
    for (ZXMLItem* item = &changed; item; item = items.Next()) {
      for (size_t i = 0; i < item->GetAttributes().size(); i++) {
        // A copy, because SetAttribute overwrites the value in the item. It is put back after the
        // read, so only one attribute is wrong at a time.
        const ZXMLItem::Attribute old = item->GetAttributes()[i];
        item->SetAttribute(old.name, value);
        generator.ReadXml(changed);
        item->SetAttribute(old.name, old.value);
        for (const float sample : generator.GetTable())
          ASSERT_LE(std::abs(sample), 3) << item->name.ToUTF8() << " " << old.name.ToUTF8() << " " << value;
      }
    }
  }
}

}  // namespace
