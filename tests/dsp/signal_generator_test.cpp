/*
 * Renders one period of a signal into a table and checks it at chosen phases, for the built-in
 * shapes and for single settings and mixtures. Settings are plain fields: a change does not reach
 * GetValue until RenderWaveTable runs, or RequestRender followed by RenderIfPending. A second mode
 * builds the period from harmonics, which can be taken from a waveform or synthesised on request.
 * The last tests put in settings far out of range, and read the table in one thread while another
 * renders it.
 */
#include "dsp/generator/signal_generator.h"

#include <gtest/gtest.h>

#include <cmath>
#include <thread>

#include "dsp/generator/signal_shapes.h"

namespace {

using Mode = ZSignalGeneratorMode;

// The values must fit into StepValues; entries behind them keep their content and are left out by
// StepItemCount.
void SetSteps(ZSignalGenerator& generator, std::vector<float> values, int8_t type = 0) {
  std::copy(values.begin(), values.end(), generator.StepValues.begin());
  generator.StepTypes.fill(type);
  generator.StepItemCount = static_cast<int>(values.size());
}

void ExpectFinite(const ZSignalGenerator& generator, const std::string& what) {
  // A NaN fails this comparison as well. ASSERT_TRUE leaves only this helper, so the caller goes
  // on.
  for (const float value : generator.GetTable()) ASSERT_TRUE(std::abs(value) <= 1.5f) << what << ": " << value;
}

TEST(SignalShapes, AreTheBuiltInOnes) {
  // Samples count within a period of 8192: shape 5, the sine, has its peak at 2048. Shape 11 is a
  // rectangle with short ramps: 0 at sample 0, 1 at 15, 0 again at 4095.
  struct {
    int shape, sample;
    double value;
  } cases[] = {
      {0, 1024, 0.0625}, {1, 1024, 0.5},     {5, 0, 0},         {5, 2048, 1},        {5, 4096, 0},
      {5, 6144, -1},     {8, 0, 0},          {8, 8191, 0},      {10, 1024, 0.93303}, {11, 0, 0},
      {11, 15, 1},       {11, 4080, 1},      {11, 4095, 0},     {11, 4096, 0},       {11, 6000, -1},
      {11, 8191, 0},     {12, 4096, 0.5},    {13, 4096, 0},     {14, 0, -0.99768},   {14, 1, -0.52886},
      {14, 2, 0.29630},  {15, 0, -0.920188}, {15, 1, 0.121648}, {15, 2, -0.581780},
  };
  for (auto& c : cases) EXPECT_NEAR(GetSignalShape(c.shape)[c.sample], c.value, 1e-5) << c.shape << " " << c.sample;

  // Step shapes are read at places 0 to 1023; type 99 is past the named ones and must still give a
  // table.
  struct {
    int type, index;
    double value;
  } steps[] = {{0, 7, 1},         {1, 1023, 1}, {2, 1023, 0},      {13, 0, 0.00390625}, {15, 511, 0},
               {15, 512, 1},      {16, 511, 1}, {16, 512, 0},      {17, 0, 0},          {22, 1023, 0},
               {24, 255, 0.8459}, {30, 0, 0},   {36, 768, 0.8485}, {99, 0, 0}};
  for (auto& c : steps) EXPECT_NEAR(GetStepShape(c.type)[c.index], c.value, 2e-3) << c.type << " " << c.index;
  EXPECT_STREQ(GetStepTypeName(36), "Wobble 4 mirror");
  EXPECT_STREQ(GetStepTypeName(37), "Wobble 4 mirror");
}

TEST(SignalGenerator, RendersItsSettings) {
  std::vector<float> quiet(100, 0.3f);
  // The phase operations move the place where the sine is read. Skew 1 reads at 0.0625 for phase
  // 0.25: sin(pi / 8) = 0.38268. FullSkew 1 raises the phase to the tenth power: 0.87055^10 =
  // 0.25, the peak. Halve 0.5 moves the middle to 0.75, so the peak comes at 0.375.
  struct {
    const char* what;
    std::function<void(ZSignalGenerator&)> set;
    // The expected values include the scaling to a peak of 1. With the added harmonic, the sum
    // 0.70711 + 1 at phase 0.125 is divided by 1.76017, the highest point of the sum. The gain
    // ends at ten, so steps of 0.05 give 0.5.
    std::vector<std::pair<double, double>> values;  // phase, value
  } cases[] = {
      {"a new one is a sine", [](auto&) {}, {{0, 0}, {0.125, 0.70711}, {0.25, 1}, {0.75, -1}, {0.99999, 0}}},
      {"between shapes", [](auto& g) { g.ShapePosition = 1.5; }, {{0.125, 0.28125}, {0.25, 1}}},
      {"the last shape", [](auto& g) { g.ShapePosition = 99; }, {{0, -0.920188}, {1 / 8192.0, 0.121648}}},
      {"curve alone", [](auto& g) { g.EnvelopeDepth = 1; }, {{0.125, 0.5}, {0.25, 1}, {0.5, 0}, {0.75, -1}}},
      {"curve mixed in", [](auto& g) { g.EnvelopeDepth = 0.5; }, {{0.125, 0.60355}, {0.75, -1}}},
      {"steps alone",
       [](auto& g) {
         // Three steps take a third of the period each. In the next case the sine has the weight 1
         // - 0.5 and the steps 0.5^2 = 0.25, divided by their sum: at 0.75 that is (-0.5 + 0.25) /
         // 0.75 = -1/3.
         SetSteps(g, {1, -1, 0.5}), g.StepDepth = 1;
       },
       {{0, 1}, {0.332, 1}, {0.334, -1}, {0.7, 0.5}}},
      {"steps come in by the square of their depth",
       [](auto& g) { SetSteps(g, {1}), g.StepDepth = 0.5; },
       {{0.25, 1}, {0.75, -1 / 3.0}}},
      {"steps on the full curve",
       [](auto& g) { SetSteps(g, {1}), g.StepDepth = 0.5, g.EnvelopeDepth = 1; },
       {{0.25, 1}, {0.75, 0}}},
      {"shaped steps from the lowest value",
       [](auto& g) {
         // Type 1 rises within each step, here from -1 to the step's value. The first is at -1 + 2
         // / 4 = -0.5 after a quarter of its length, the second at -0.5 halfway between -1 and 0.
         SetSteps(g, {1, 0}, 1), g.StepDepth = 1;
       },
       {{0.125, -0.5}, {0.25, 0}, {0.4998, 1}, {0.75, -0.5}}},
      {"shaped steps from 0",
       [](auto& g) {
         SetSteps(g, {1, -1}, 1), g.StepDepth = 1, g.StepBaseLowest = false;
       },
       {{0.25, 0.5}, {0.75, -0.5}}},
      {"sample mixed in",
       [&](auto& g) { g.SetCustomSample(quiet), g.CustomSampleDepth = 0.5; },
       {{0, 0.5}, {0.25, 1}, {0.75, 0}}},
      {"no depth without a sample", [](auto& g) { g.CustomSampleDepth = 1; }, {{0.25, 1}, {0.75, -1}}},
      {"later", [](auto& g) { g.Operations.Phase = 0.25; }, {{0.25, 0}, {0.5, 1}}},
      {"earlier", [](auto& g) { g.Operations.Phase = -0.25; }, {{0, 1}, {0.5, -1}}},
      {"a whole period later", [](auto& g) { g.Operations.Phase = 1; }, {{0.25, 1}}},
      {"steep ends", [](auto& g) { g.Operations.Skew = 1; }, {{0.25, 0.38268}, {0.5, 0}, {0.75, -0.38268}}},
      {"late", [](auto& g) { g.Operations.FullSkew = 1; }, {{0.5, 0.00614}, {0.87055, 1}}},
      {"early", [](auto& g) { g.Operations.FullSkew = -1; }, {{0.5, -0.00614}, {0.12945, -1}}},
      {"late middle", [](auto& g) { g.Operations.Halve = 0.5; }, {{0.375, 1}, {0.74988, 0}, {0.875, -1}}},
      {"added harmonic",
       [](auto& g) { g.Operations.HarmonicLevels[0] = 1; },
       {{0.25, 1 / 1.76017}, {0.125, 1.70711 / 1.76017}, {0.75, -1 / 1.76017}}},
      {"added harmonic with a phase",
       [](auto& g) { g.Operations.HarmonicLevels[0] = 1, g.Operations.HarmonicPhases[0] = 0.25; },
       {{0, 0.5}, {0.25, 0}, {0.75, -1}}},
      {"backwards",
       [](auto& g) { g.Operations.TransformEnable = true, ResetCurveToLine(g.Operations.Transform, 1, 0); },
       {{0.25, -1}, {0.75, 1}}},
      {"upside down, half as high",
       [](auto& g) {
         // Applies after the scaling to full height, which would otherwise undo the half height.
         g.Operations.AmplitudeTransformEnable = true;
         ResetCurveToLine(g.Operations.AmplitudeTransform, 0.5, -0.5);
       },
       {{0.25, -0.5}, {0.75, 0.5}}},
      {"smooth edges",
       [](auto& g) { g.ShapePosition = 11, g.Smoothness = 1; },
       {{0, 0.0044}, {0.01, 0.638}, {0.25, 1}, {0.5, -0.0044}, {0.75, -1}}},
      {"a quiet one is ten times as loud", [](auto& g) { SetSteps(g, {0.05f}), g.StepDepth = 1; }, {{0.3, 0.5}}},
      {"harmonics begin as a sine", [](auto& g) { g.Mode = Mode::Harmonics; }, {{0, 0}, {0.25, 1}, {0.75, -1}}},
      {"harmonics: amplitudes are squares",
       [](auto& g) {
         g.Mode = Mode::Harmonics;
         // The magnitude 0.5 counts as 0.25. At phase 0.25 both harmonics add up to 1.25, the
         // peak, which is scaled to 1; at 0.125 the third takes 0.25 * 0.70711 = 0.17678 away.
         g.Harmonics.Magnitudes[2] = 0.5f, g.Harmonics.Phases[2] = 0.5f;  // a third harmonic, upside down
       },
       {{0.25, 1}, {0.125, (0.70711 - 0.17678) / 1.25}}},
      {"silent harmonics", [](auto& g) { g.Mode = Mode::Harmonics, g.Harmonics.Count = 0; }, {{0.25, 0}}},
  };
  for (auto& c : cases) {
    ZSignalGenerator generator;
    c.set(generator);
    generator.RenderWaveTable();
    for (auto [phase, value] : c.values) EXPECT_NEAR(generator.GetValue(phase), value, 2e-3) << c.what << " " << phase;
    // The table ends with its first value again, so the period closes without a jump.
    EXPECT_EQ(generator.GetTable().front(), generator.GetTable().back()) << c.what;
  }
}

TEST(SignalGenerator, TurnsItsPeriodIntoHarmonics) {
  ZSignalGenerator generator;
  generator.SetHarmonicsFromWaveform();
  EXPECT_EQ(generator.Mode, Mode::Harmonics);
  EXPECT_FLOAT_EQ(generator.Harmonics.Magnitudes[0], 1);
  EXPECT_NEAR(generator.Harmonics.Phases[0], 0, 1e-4);
  EXPECT_NEAR(generator.Harmonics.Magnitudes[1], 0, 0.01);

  ZSignalGenerator triangle;
  triangle.ShapePosition = 1;
  triangle.RenderWaveTable();
  triangle.SetHarmonicsFromWaveform();
  // The triangle as a formula: at 0.05 it is 1 - 4 * |0.3 - 0.5| = 0.2.
  for (double phase : {0.05, 0.125, 0.3, 0.6, 0.9})
    EXPECT_NEAR(triangle.GetValue(phase), 1 - 4 * std::abs(std::fmod(phase + 0.25, 1.0) - 0.5), 0.02) << phase;
}

TEST(SignalGenerator, TurnsAnyPeriodIntoHarmonics) {
  std::vector<float> period(ZSignalGenerator::PeriodSize);
  for (size_t i = 0; i < period.size(); i++)
    period[i] = static_cast<float>(0.5 * std::sin(6 * M_PI * static_cast<double>(i) / ZSignalGenerator::PeriodSize));
  ZSignalGenerator generator;
  generator.SetHarmonicsFromWaveform(std::span(period).first<ZSignalGenerator::PeriodSize>());
  EXPECT_NEAR(generator.Harmonics.Magnitudes[0], 0, 0.01);
  // The strongest harmonic becomes 1, although this wave is only 0.5 high.
  EXPECT_FLOAT_EQ(generator.Harmonics.Magnitudes[2], 1);
  EXPECT_NEAR(generator.Harmonics.Phases[2], 0, 1e-4);
}

TEST(SignalGenerator, RendersWhatWasAskedFor) {
  ZSignalGenerator generator;
  generator.ShapePosition = 11;
  EXPECT_FALSE(generator.RenderIfPending());
  EXPECT_NEAR(generator.GetValue(0.125), 0.70711, 1e-4);
  generator.RequestRender();
  EXPECT_TRUE(generator.RenderIfPending());
  EXPECT_FALSE(generator.IsRenderPending());
  EXPECT_EQ(generator.GetValue(0.125), 1);

  generator.RequestSynthesis();
  generator.Harmonics.Magnitudes[5] = 0.25;
  // Takes back the synthesis only: the render stays pending and keeps the magnitude set by hand,
  // which a synthesis would replace.
  generator.CancelSynthesis();
  EXPECT_TRUE(generator.RenderIfPending());
  EXPECT_EQ(generator.Harmonics.Magnitudes[5], 0.25);
  generator.RequestSynthesis();
  EXPECT_TRUE(generator.RenderIfPending());
  EXPECT_NE(generator.Harmonics.Magnitudes[5], 0.25);
}

TEST(SignalGenerator, CopiesAndResets) {
  ZSignalGenerator source, copy;
  source.ShapePosition = 11;
  source.Operations.Phase = 0.5;
  source.StepItemCount = 3;
  source.RenderWaveTable();
  source.RequestRender();
  copy.CurrentPresetIndex = 4;
  ZSynchronizer* const lock = copy.Lock;
  copy.CopyFrom(source);
  EXPECT_EQ(copy.GetValue(0.25), -1);
  EXPECT_TRUE(copy.IsRenderPending());
  // The preset index and the lock belong to the target and are not copied.
  EXPECT_EQ(copy.CurrentPresetIndex, 4);
  EXPECT_EQ(copy.Lock, lock);

  const ZEnvelope drawn = copy.Envelope;
  copy.Reset();
  // The shift by half a period is gone, which made this -1, while shape, step count and curve
  // stay.
  EXPECT_EQ(copy.GetValue(0.25), 1);
  EXPECT_EQ(copy.ShapePosition, 11);
  EXPECT_EQ(copy.StepItemCount, 3);
  EXPECT_EQ(copy.Envelope, drawn);
  EXPECT_NE(copy.Harmonics.Seed, source.Harmonics.Seed);
}

// Whatever hosts and files put into the settings, the wave stays a wave.
TEST(SignalGenerator, SurvivesAnySetting) {
  const double values[] = {NAN, INFINITY, -INFINITY, 1e300, -1e300, 2, 0.999, -1};
  uint32_t seed = 1;
  // A fixed sequence, so a failure can be repeated: the unsigned product wraps, and bits 16 to 18
  // select one of the eight values.
  const auto pick = [&] { return values[(seed = seed * 1664525 + 1013904223) >> 16 & 7]; };
  ZSignalGenerator generator;
  for (int round = 0; round < 100; round++) {
    generator.Mode = round % 4 ? Mode::Normal : Mode::Harmonics;
    for (double* value :
         {&generator.ShapePosition, &generator.EnvelopeDepth, &generator.StepDepth, &generator.Smoothness,
          &generator.Operations.Phase, &generator.Operations.Skew, &generator.Operations.FullSkew,
          &generator.Operations.Halve, &generator.Operations.HarmonicLevels[3], &generator.Operations.HarmonicPhases[3],
          &generator.Harmonics.Harmonicity, &generator.Harmonics.Slope, &generator.Harmonics.Fullness,
          &generator.Harmonics.SampleRatio, &generator.Harmonics.PostProcess.Sharpen,
          &generator.Harmonics.PostProcess.Noise, &generator.Harmonics.PostProcess.Clean,
          &generator.Harmonics.PostProcess.Compress, &generator.Harmonics.PostProcess.Harmonize})
      *value = pick();
    generator.StepValues[round % 32] = static_cast<float>(pick());
    generator.StepTypes[round % 32] = static_cast<int8_t>(round * 37);
    // Runs from -5000000 to 4900000 and passes 0 in round 50.
    generator.StepItemCount = generator.Harmonics.Count = round * 100000 - 5000000;
    if (round % 3) generator.RequestSynthesis();
    // In every third round no synthesis is requested that would replace these values.
    generator.Harmonics.Magnitudes[7] = generator.Harmonics.Phases[7] = static_cast<float>(pick());
    generator.RequestRender();
    generator.RenderIfPending();
    ExpectFinite(generator, "round " + std::to_string(round));
  }
}

TEST(SignalGenerator, RendersWhileOthersRead) {
  ZSignalGenerator generator;
  ZLock ownersLock;
  generator.Lock = &ownersLock;
  std::atomic<bool> finished = false;
  std::thread renderer([&] {
    for (int i = 0; i < 200; i++) {
      {
        ZSynchronizerGuard hold(ownersLock);
        generator.ShapePosition = i % 2 ? 5 : 11;
        generator.RequestRender();
      }
      // Runs outside the hold, so the reader can also come in between the change and the render.
      generator.RenderIfPending();
    }
    finished = true;
  });
  // Each period is a whole one: a sine or a rectangle.
  while (!finished) {
    // Held over both reads, so that no new table comes in between. Half a period apart, both
    // shapes have opposite values.
    ZSynchronizerGuard hold(ownersLock);
    const double value = generator.GetValue(0.125);
    EXPECT_NEAR(generator.GetValue(0.625), -value, 1e-6);
    EXPECT_TRUE(value == 1 || std::abs(value - 0.70711) < 1e-4) << value;
  }
  renderer.join();
}

}  // namespace
