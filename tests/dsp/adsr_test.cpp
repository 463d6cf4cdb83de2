/*
 * Checks how ZADSR turns settings in seconds into an envelope measured in samples, and how a
 * Player moves along it. Tests change settings, call UpdateEnvelope or Set, then read the stage
 * ends or the envelope's values. The playing tests go through Retrigger, Advance and NoteOff, with
 * the note's progress kept in the Player rather than in the ZADSR. At the default rate of 44100,
 * 441 samples are 10 ms.
 */
#include "dsp/envelopes/adsr.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

TEST(ADSR, Stages) {
  ZADSR adsr;
  const ZADSR::StageEnds& ends = adsr.GetEnds();
  EXPECT_DOUBLE_EQ(ends.Attack, 441);
  EXPECT_DOUBLE_EQ(ends.Decay, 882);
  EXPECT_DOUBLE_EQ(ends.Sustain, 3087);
  EXPECT_DOUBLE_EQ(ends.Release, 5292);
  EXPECT_EQ(adsr.GetEnvelope().Points.size(), 5u);

  // Plain field writes need UpdateEnvelope to take effect. The stages now end at 0.1, 0.11, 0.31,
  // 0.32, 0.37 and 0.42 s, so 0.315 s is halfway down the decay: (1 + 0.25) / 2 = 0.625.
  adsr.Delay = 0.1;
  adsr.Hold = 0.2;
  adsr.Sustain = 0.25;
  adsr.UpdateEnvelope();
  struct {
    double seconds, level;
  } cases[] = {{0.05, 0}, {0.105, 0.5}, {0.2, 1}, {0.315, 0.625}, {0.34, 0.25}, {0.395, 0.125}, {0.5, 0}};
  for (auto& c : cases) EXPECT_NEAR(adsr.GetEnvelope().GetValueAt(c.seconds * 44100), c.level, 1e-9) << c.seconds;
}

TEST(ADSR, LateCurvedAttackKeepsItsShape) {
  ZADSR adsr;
  adsr.SampleRate = 192000;
  // The attack is only 192 samples long but starts after 1,920,000 samples of delay, so a position
  // kept too coarsely over the whole envelope would show up here.
  adsr.Delay = 10;
  adsr.Attack = 0.001;
  adsr.AttackShape = 0.5;
  adsr.UpdateEnvelope();
  for (int i = 0; i <= 192; i++) {
    double t = 1 - i / 192.0;  // a quartic that ends flat
    EXPECT_NEAR(adsr.GetEnvelope().GetValueAt(1920000 + i), 1 - (0.5 * std::pow(t, 4) + 0.5 * t), 1e-6) << i;
  }
}

// Plays a note and writes down the level of each block.
std::vector<double> Play(ZADSR& adsr, int noteOff, int block) {
  ZADSR::Player player;
  adsr.Retrigger(player, 0);
  std::vector<double> levels;
  for (int at = 0; at < 12000; at += block) {
    // NoteOff takes an offset into the coming block, so it must precede the Advance that plays
    // that block.
    if (noteOff >= at && noteOff < at + block) adsr.NoteOff(player, noteOff - at);
    levels.push_back(adsr.Advance(player, block));
  }
  return levels;
}

TEST(ADSR, BlocksOfAnySizePlayTheSameNote) {
  ZADSR adsr;
  for (int noteOff : {100, 900, 4000, 7001}) {
    const std::vector<double> single = Play(adsr, noteOff, 1);
    // A note let go at 100 still finishes its attack and decay, and its release begins at 882.
    // Held past 3087, where the sustain stage ends, a note keeps the sustain level.
    EXPECT_NEAR(single[noteOff < 882 ? 882 : noteOff - 1], 0.5, 1e-9) << "sustained until " << noteOff;
    EXPECT_NEAR(single[std::max(noteOff, 882) + 1103], 0.25, 1e-3) << "half released 25 ms after " << noteOff;
    EXPECT_EQ(single.back(), 0);
    for (int block : {16, 256}) {
      const std::vector<double> levels = Play(adsr, noteOff, block);
      // Advance returns the level at the start of the block, hence sample i * block.
      for (size_t i = 0; i < levels.size(); i++)
        ASSERT_NEAR(levels[i], single[i * block], 1e-9) << "block " << i << " of " << block << ", off at " << noteOff;
    }
  }
}

TEST(ADSR, NewNotesGoOnFromTheLevelReached) {
  for (double shape : {0.0, 0.7}) {
    ZADSR adsr;
    adsr.AttackShape = shape;
    adsr.UpdateEnvelope();
    ZADSR::Player player;
    adsr.Retrigger(player, 0);
    adsr.NoteOff(player, 0);
    adsr.Advance(player, 2000);  // into the release
    // Advancing by 0 reads the level without moving. Sample 2000 is 1118 of 2205 samples into the
    // release, so the level is near 0.25.
    double level = adsr.Advance(player, 0);
    ASSERT_GT(level, 0.1);
    adsr.Retrigger(player, 0);
    // Retrigger goes to the place in the attack that has the current level instead of to its
    // start, which avoids a jump. A curved attack has that place elsewhere, hence the two shapes.
    EXPECT_LT(player.Position, adsr.GetEnds().Attack);
    EXPECT_NEAR(adsr.Advance(player, 1), level, 1e-5);
    EXPECT_GT(adsr.Advance(player, 1), level);
  }
}

TEST(ADSR, DrawnReleaseStartsWhereTheAttackEnds) {
  ZADSR adsr;
  adsr.CustomShape = true;
  adsr.EnvelopeAttack.Points.back().Y = 0.3;
  adsr.UpdateEnvelope();
  const ZADSR::StageEnds& ends = adsr.GetEnds();
  EXPECT_NEAR(adsr.GetEnvelope().GetValueAt(ends.Attack / 2), 1, 1e-9);
  // The last drawn point gives the sustain level, from which the release falls: 0.3, 0.15 halfway,
  // then 0.
  EXPECT_NEAR(adsr.GetEnvelope().GetValueAt(ends.Sustain), 0.3, 1e-9);
  EXPECT_NEAR(adsr.GetEnvelope().GetValueAt((ends.Sustain + ends.Release) / 2), 0.15, 1e-9);
  EXPECT_EQ(adsr.GetEnvelope().GetValueAt(ends.Release), 0);
}

TEST(ADSR, SettingsThroughXML) {
  ZADSR adsr;
  adsr.Delay = 0.125;
  adsr.DecayShape = -0.5;
  ZXMLItem item("MIDIEnvelope");
  adsr.Serialize({true, item});
  ZADSR loaded;
  // Set beforehand so that loading has to clear it.
  loaded.CustomShape = true;
  loaded.Serialize({false, item});
  EXPECT_FALSE(loaded.CustomShape);
  EXPECT_EQ(loaded.Delay, 0.125);
  EXPECT_EQ(loaded.DecayShape, -0.5);

  adsr.CustomShape = true;
  adsr.EnvelopeAttack.Points[1].X = 0.25;
  adsr.Serialize({true, item});
  // Saving again into the same item must replace the drawn points, not append a second set.
  adsr.Serialize({true, item});
  loaded.Serialize({false, item});
  EXPECT_TRUE(loaded.CustomShape);
  EXPECT_EQ(loaded.GetEnvelope().Points.size(), 5u);
  EXPECT_EQ(loaded.EnvelopeAttack.Points[1].X, 0.25);
  // 256 is nonzero but its low byte is 0; it has to read as false.
  item.SetAttribute("CustomShape", 256);
  loaded.Serialize({false, item});
  EXPECT_FALSE(loaded.CustomShape);
}

TEST(ADSR, StagesAndDrawnShapesAreStoredTogether) {
  ZADSR adsr;
  adsr.Delay = 0.125;
  adsr.EnvelopeAttack.Points[1].X = 0.25;
  for (const bool isDrawn : {false, true}) {
    // Whichever form is in use, the other one is saved too, so switching back after loading loses
    // nothing.
    adsr.CustomShape = isDrawn;
    ZXMLItem item("MIDIEnvelope");
    adsr.Serialize({true, item});
    ZADSR loaded;
    loaded.Serialize({false, item});
    EXPECT_EQ(loaded.Delay, 0.125) << isDrawn;
    EXPECT_EQ(loaded.EnvelopeAttack.Points[1].X, 0.25) << isDrawn;
  }
}

TEST(ADSR, DamagedSettingsStayInOrder) {
  ZADSR adsr;
  adsr.Delay = -3;
  adsr.Attack = std::numeric_limits<double>::quiet_NaN();
  // Hold is cut to 10 s: 441 + 441000 = 441441. NaN falls back to the default attack of 10 ms, and
  // the negative delay becomes 0.
  adsr.Hold = 1e30;
  adsr.Sustain = 7;
  adsr.Smoothing = -1;
  adsr.UpdateEnvelope();
  const ZADSR::StageEnds& ends = adsr.GetEnds();
  EXPECT_EQ(ends.Delay, 0);
  EXPECT_DOUBLE_EQ(ends.Attack, 441);
  EXPECT_DOUBLE_EQ(ends.Hold, 441441);
  for (double x = 0; x < ends.Release; x += 100)
    EXPECT_LE(std::abs(adsr.GetEnvelope().GetValueAt(x) - 0.5), 0.5 + 1e-9);
}

TEST(ADSR, HeldNoteOutlastsShorterStages) {
  for (const bool endsAtOnce : {false, true}) {
    ZADSR adsr;
    adsr.Set(&ZADSRSettings::Decay, 1);
    ZADSR::Player player;
    adsr.Retrigger(player, 0);
    adsr.Advance(player, 2 * adsr.SampleRate);

    // A held player must stay at the sustain level here instead of running off the end. The second
    // pass releases it with no Advance in between, so NoteOff itself has to cope with the outdated
    // position.
    adsr.Set(&ZADSRSettings::Decay, 0.01);  // the whole envelope now ends before the player's place
    if (!endsAtOnce) {
      EXPECT_EQ(adsr.Advance(player, adsr.SampleRate), adsr.Sustain);
      EXPECT_EQ(adsr.Advance(player, adsr.SampleRate), adsr.Sustain);
    }
    adsr.NoteOff(player, 0);
    adsr.Advance(player, adsr.SampleRate * adsr.Release / 2);
    EXPECT_NEAR(adsr.Advance(player, adsr.SampleRate), adsr.Sustain / 2, 0.001) << endsAtOnce;
    EXPECT_EQ(adsr.Advance(player, 1), 0) << endsAtOnce;
  }
}

}  // namespace
