/*
 * Keeps a generator's settings and its wavetable in step while several threads use them. A render
 * copies the settings under Lock, computes without it and swaps the finished table in, numbered so
 * that a late render cannot undo a newer one. Harmonics take the same path one step earlier: a
 * synthesis writes magnitudes and phases, and the render that follows turns them into the table.
 * What gets replaced is swapped into locals declared before the guard, so its memory is freed
 * after the lock is released.
 */
#include "dsp/generator/signal_generator.h"

#include <algorithm>
#include <cmath>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "dsp/generator/harmonics_synthesis.h"
#include "dsp/generator/signal_generator_render.h"
#include "dsp/generator/signal_shapes.h"
#include "dsp/math/vector_ops.h"

namespace {

// NaN and infinity become `missing`, not the nearer limit. `missing` itself is not clamped, so it
// must lie within the range.
template <class T>
void Hold(T& value, double minimum, double maximum, double missing = 0) {
  value = static_cast<T>(std::isfinite(value) ? std::clamp<double>(value, minimum, maximum) : missing);
}

// A curve from corner to corner: it changes nothing.
void ResetTransform(ZEnvelope& curve, double minimum) {
  curve.MinX = curve.MinY = minimum;
  ResetCurveToLine(curve, minimum, 1);
}

}  // namespace

void ZSignalGeneratorSettings::HoldToRanges() {
  Hold(ShapePosition, 0, SignalShapeCount - 1, 5);
  for (double* depth : {&EnvelopeDepth, &Smoothness, &StepDepth, &CustomSampleDepth}) Hold(*depth, 0, 1);
  for (float& value : StepValues) Hold(value, -1, 1);
  // One more than there are: hosts know it, and it sounds as the last one.
  for (int8_t& type : StepTypes) type = std::clamp<int8_t>(type, 0, StepShapeCount);
  // At least one step: with none RenderSteps would write nothing, and the mix would read an
  // unfilled buffer.
  StepItemCount = std::clamp(StepItemCount, 1, MaximumSteps);

  for (double* value : {&Operations.Phase, &Operations.Skew, &Operations.FullSkew, &Operations.Halve})
    Hold(*value, -1, 1);
  for (double& level : Operations.HarmonicLevels) Hold(level, -1, 1);
  for (double& phase : Operations.HarmonicPhases) Hold(phase, -1, 1);

  // The upper limit is the size of the arrays that RenderHarmonics indexes up to Count. 0 is
  // allowed and gives silence.
  Harmonics.Count = std::clamp(Harmonics.Count, 0, MaximumHarmonics);
  for (float& magnitude : Harmonics.Magnitudes) Hold(magnitude, 0, 1);
  for (float& phase : Harmonics.Phases) Hold(phase, -1, 1);
  auto& post = Harmonics.PostProcess;
  // The last arguments here repeat the defaults in the header; a change there belongs here too.
  Hold(Harmonics.Harmonicity, -1, 1, 0.5);
  Hold(Harmonics.Slope, -1, 1, -0.5);
  Hold(Harmonics.Fullness, 0, 1, 0.5);
  Hold(Harmonics.FundamentalMinimum, 0, 1, 0.75);
  Hold(Harmonics.SampleRatio, 0, 1, 1);
  Hold(Harmonics.SamplePosition, 0, 1, 0.2);
  Hold(post.Sharpen, -1, 1);
  for (double* amount : {&post.Noise, &post.Clean, &post.Compress, &post.Harmonize}) Hold(*amount, 0, 1);
}

ZSignalGenerator::ZSignalGenerator() {
  Envelope.MinY = -1;
  ResetCurveToLine(Envelope, 0, 0);
  // Before the insertion below, so that the two inner points do not get the flag. The curve then
  // runs through 0, 1 at a quarter, -1 at three quarters and back to 0, a rough sine.
  for (ZEnvelope::ControlPoint& end : Envelope.Points) end.Flags |= ZEnvelope::YFixed;
  ZEnvelope::ControlPoint high, low;
  high.X = 0.25;
  high.Y = 1;
  low.X = 0.75;
  low.Y = -1;
  Envelope.Points.insert(Envelope.Points.begin() + 1, {high, low});
  ResetTransform(Operations.Transform, 0);
  ResetTransform(Operations.AmplitudeTransform, -1);
  for (int i = 0; i < MaximumSteps; i++) StepValues[i] = i % 2 ? -1 : 1;
  // Also makes the first table, which GetValue and GetTable dereference without a check.
  Reset();
}

void ZSignalGenerator::Reset() {
  {
    ZSynchronizerGuard hold(Lock);
    Mode = ZSignalGeneratorMode::Normal;
    EnvelopeDepth = StepDepth = CustomSampleDepth = Smoothness = 0;
    CustomSample = nullptr;
    StepBaseLowest = true;

    // Fresh settings take over the two curves, so everything else in the struct, the enable flags
    // included, falls back to its default.
    OperationSettings operations;
    operations.Transform = std::move(Operations.Transform);
    operations.AmplitudeTransform = std::move(Operations.AmplitudeTransform);
    Operations = std::move(operations);

    HarmonicsSettings harmonics;
    harmonics.Seed = NextSeed();
    harmonics.SampleFilePath = Harmonics.SampleFilePath;
    harmonics.Sample = Harmonics.Sample;
    Harmonics = std::move(harmonics);
    // A synthesis still running would otherwise write its result over these defaults.
    CancelSynthesis();
  }
  RenderWaveTable();
}

void ZSignalGenerator::RenderWaveTable() {
  ZSignalGeneratorSettings settings;
  uint64_t render;
  {
    ZSynchronizerGuard hold(Lock);
    // Corrected in the generator itself, while HoldToRanges below works on the copy alone.
    Hold(ShapePosition, 0, SignalShapeCount - 1, 5);
    if (!CustomSample) CustomSampleDepth = 0;
    settings = *this;
    // Numbered in the same locked section as the copy, so a higher number means settings at least
    // as new. If render 8 finishes before render 7, tableRender is 8 and the result of 7 is
    // dropped below.
    render = ++rendersBegun;
  }
  settings.HoldToRanges();
  const auto rendered = std::make_shared<Table>();
  RenderSignal(settings, std::span(*rendered).first<PeriodSize>());
  // GetValue reads value[0] and value[1]; at index 8191 the second is this guard sample, so it
  // needs no wrapping.
  rendered->back() = rendered->front();

  std::shared_ptr<const Table> next = rendered;  // takes the old table out of the lock
  ZSynchronizerGuard hold(Lock);
  if (render < tableRender) return;
  table.swap(next);
  tableRender = render;
}

bool ZSignalGenerator::RenderIfPending() {
  // The flag is cleared before the work: a request that arrives during the render sets it again
  // and brings another one.
  if (!renderPending.exchange(false)) return false;
  if (synthesisPending.exchange(false)) AnalyzeSamplePitch();
  RenderWaveTable();
  return true;
}

// Clearing the flag drops a synthesis that waits; raising the counter makes one that runs discard
// its result. The callers here hold Lock, so the cancellation and their own change appear together
// to AnalyzeSamplePitch.
void ZSignalGenerator::CancelSynthesis() {
  synthesisPending = false;
  synthesesCancelled++;
}

void ZSignalGenerator::AnalyzeSamplePitch() {
  ZSignalGeneratorSettings settings;
  // Read before the settings are copied. In the other order a cancellation between the two would
  // go unnoticed, and harmonics made from old settings would be accepted.
  const uint64_t cancelled = synthesesCancelled;
  {
    ZSynchronizerGuard hold(Lock);
    settings.Harmonics = Harmonics;
  }
  settings.HoldToRanges();
  ZHarmonicsSynthesis result = SynthesizeHarmonics(settings.Harmonics);

  ZSynchronizerGuard hold(Lock);
  if (synthesesCancelled != cancelled) return;
  // Magnitudes and phases alone are taken over, since the other settings may have changed while
  // the synthesis ran.
  Harmonics.Magnitudes = settings.Harmonics.Magnitudes;
  Harmonics.Phases = settings.Harmonics.Phases;
  message = result.message;
  if (!result.samplePeriod) return;
  samplePeriod.swap(result.samplePeriod);
  Mode = ZSignalGeneratorMode::Harmonics;
}

ZString ZSignalGenerator::GetMessage() const {
  ZSynchronizerGuard hold(Lock);
  return message;
}

std::shared_ptr<const ZSignalGenerator::Period> ZSignalGenerator::GetSamplePeriod() const {
  ZSynchronizerGuard hold(Lock);
  return samplePeriod;
}

void ZSignalGenerator::SetHarmonicsFromWaveform() {
  std::shared_ptr<const Table> source;
  {
    ZSynchronizerGuard hold(Lock);
    // The shared pointer keeps this table alive while a render swaps another one in.
    source = table;
  }
  SetHarmonicsFromWaveform(std::span(*source).first<PeriodSize>());
}

void ZSignalGenerator::SetHarmonicsFromWaveform(std::span<const float, PeriodSize> period) {
  HarmonicsSettings harmonics;
  // Analysed into a local without the lock. Magnitudes and phases are replaced in full; Count
  // stays and decides how many of them sound.
  AnalyzeHarmonics(harmonics, period);
  {
    ZSynchronizerGuard hold(Lock);
    CancelSynthesis();
    Harmonics.Magnitudes = harmonics.Magnitudes;
    Harmonics.Phases = harmonics.Phases;
    Mode = ZSignalGeneratorMode::Harmonics;
  }
  RenderWaveTable();
}

void ZSignalGenerator::SetCustomSample(std::span<const float> samples) {
  if (samples.empty()) throw ZException(Translate("Specified sample is empty"));
  const auto sample = std::make_shared<Period>();
  // Takes the sample at or before each position, without interpolation. With 100 samples, i = 4096
  // reads number 50 and i = 8191 reads number 99, so the index stays below the size. Short sounds
  // repeat samples, long ones skip some.
  for (size_t i = 0; i < PeriodSize; i++) (*sample)[i] = samples[i * samples.size() / PeriodSize];
  // Before the peak is taken, which a NaN or an infinity would spoil. Near silence is left as it
  // is instead of being divided by almost 0.
  vec::makeFinite(sample->data(), PeriodSize);
  const float peak = vec::maxAbs(sample->data(), PeriodSize);
  if (peak > 1e-8f) vec::scale(sample->data(), static_cast<float>(1.0 / peak), PeriodSize);

  std::shared_ptr<const Period> next = sample;
  ZSynchronizerGuard hold(Lock);
  CustomSample.swap(next);
}

void ZSignalGenerator::CopyFrom(const ZSignalGenerator& source) {
  if (&source == this) return;
  ZSignalGeneratorSettings settings;
  std::shared_ptr<const Table> period;
  std::shared_ptr<const Period> sourceSamplePeriod;
  ZString sourceMessage;
  bool pending, pendingSynthesis;
  {
    // The two locks are held one after the other, not together, so two generators that copy from
    // each other cannot deadlock.
    ZSynchronizerGuard hold(source.Lock);
    settings = source;
    period = source.table;
    sourceSamplePeriod = source.samplePeriod;
    sourceMessage = source.message;
    pending = source.renderPending;
    pendingSynthesis = source.synthesisPending;
  }
  ZSynchronizerGuard hold(Lock);
  CancelSynthesis();
  std::swap<ZSignalGeneratorSettings>(*this, settings);
  table.swap(period);
  // A new number, so that renders begun here earlier count as older and cannot replace the copied
  // table.
  tableRender = ++rendersBegun;
  samplePeriod.swap(sourceSamplePeriod);
  std::swap(message, sourceMessage);
  // After CancelSynthesis, which clears this flag, and before renderPending, in the order that
  // RequestSynthesis keeps.
  synthesisPending = pendingSynthesis;
  renderPending = pending;
}

void ZSignalGenerator::Randomize(double amount) {
  ZSynchronizerGuard hold(Lock);
  HarmonicsSettings& harmonics = Harmonics;
  auto& post = harmonics.PostProcess;
  if (amount < 1) {
    struct {
      double& value;
      double minimum;
    } const settings[] = {{harmonics.Harmonicity, -1},
                          {harmonics.Slope, -1},
                          {harmonics.Fullness, 0},
                          {harmonics.FundamentalMinimum, 0},
                          {post.Sharpen, -1},
                          {post.Noise, 0},
                          {post.Clean, 0},
                          {post.Compress, 0},
                          {post.Harmonize, 0},
                          {harmonics.SampleRatio, 0}};
    // A draw of 16383 moves nothing; 24575 with an amount of 0.5 moves the value by 8192 / 16384 *
    // 0.5 = 0.25. Seed and sample position stay as they are.
    for (auto& [value, minimum] : settings)
      value = std::clamp(value + (NextRandom() - 16383) / 16384.0 * amount, minimum, 1.0);
    return;
  }
  // The root favours high values and the square low ones: a draw of 0.25 gives a harmonicity of 0,
  // a draw of 0.5 a slope of -0.5.
  harmonics.Harmonicity = 2 * std::sqrt(NextRandom01()) - 1;
  harmonics.Slope = 2 * std::pow(NextRandom01(), 2) - 1;
  harmonics.Fullness = NextRandom01();
  harmonics.FundamentalMinimum = std::sqrt(NextRandom01());
  harmonics.Seed = NextSeed();
  // Half of the time each of these is off; sharpening is then at its lowest.
  post.Sharpen = NextRandom01() <= 0.5 ? 2 * NextRandom01() - 1 : -1;
  for (double* value : {&post.Noise, &post.Clean, &post.Compress, &post.Harmonize, &harmonics.SampleRatio})
    *value = NextRandom01() <= 0.5 ? NextRandom01() : 0;
}

// The names stand in the order of the enum's values.
const ZEnumNames& NamesOf(ZSignalGeneratorMode) {
  static constexpr const char* names[] = {"Normal", "Harmonics"};
  return EnumTable<names>;
}
