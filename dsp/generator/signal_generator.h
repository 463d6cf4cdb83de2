#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <span>
#include <vector>

#include "core/base/relaxed.h"
#include "core/base/string.h"
#include "core/threads/lock.h"
#include "core/values/enum_catalogue.h"
#include "dsp/envelopes/envelope.h"

class ZXMLItem;

enum class ZSignalGeneratorMode { Normal, Harmonics };
const ZEnumNames& NamesOf(ZSignalGeneratorMode);

/// The settings of a signal generator's waveform. Normal mode blends between 16 shapes, mixes in a drawn curve, a step
/// sequence and a sample, and applies waveshaping; Harmonics mode is additive synthesis.
struct ZSignalGeneratorSettings {
  static constexpr int PeriodSize = 8192;
  static constexpr int MaximumSteps = 32;
  static constexpr int MaximumHarmonics = 256;
  using Period = std::array<float, PeriodSize>;

  ZSignalGeneratorMode Mode = ZSignalGeneratorMode::Normal;

  double ShapePosition = 5;  // 0 to 15; whole numbers are pure shapes (dsp/generator/signal_shapes.h)
  ZEnvelope Envelope;        // over 0 to 1, from -1 to 1
  double EnvelopeDepth = 0;  // the depths are weights from 0 to 1
  double Smoothness = 0;     // 0 to 1

  std::array<float, MaximumSteps> StepValues{};  // -1 to 1
  std::array<int8_t, MaximumSteps> StepTypes{};  // 0 to 37, shapes of the steps (dsp/generator/signal_shapes.h)
  int StepItemCount = 8;
  bool StepBaseLowest = true;  // shaped steps rise from -1 instead of from 0
  double StepDepth = 0;

  std::shared_ptr<const Period> CustomSample;  // null: no sample
  double CustomSampleDepth = 0;

  /// Waveshaping and phase distortion, applied in this order.
  struct OperationSettings {
    double Phase = 0;  // in periods, -1 to 1
    double Skew = 0;   // -1 to 1, as the next two
    double FullSkew = 0;
    double Halve = 0;                        // moves the middle of the period
    std::array<double, 7> HarmonicLevels{};  // -1 to 1: the period, compressed 2 to 8 times, is added
    std::array<double, 7> HarmonicPhases{};  // in periods
    bool TransformEnable = false;
    bool AmplitudeTransformEnable = false;
    ZEnvelope Transform;           // time to time, 0 to 1
    ZEnvelope AmplitudeTransform;  // value to value, -1 to 1
  } Operations;

  /// A recording whose harmonics are extracted.
  struct Sound {
    std::vector<float> samples;
    double sampleRate;
  };

  struct HarmonicsSettings {
    int Count = 32;
    std::array<float, MaximumHarmonics> Magnitudes{1};  // 0 to 1; the amplitude is the square
    std::array<float, MaximumHarmonics> Phases{};       // in periods

    // What AnalyzeSamplePitch makes magnitudes and phases from.
    double Harmonicity = 0.5;  // -1 to 1: dissonant or consonant harmonics
    double Slope = -0.5;       // -1 to 1
    double Fullness = 0.5;     // the others 0 to 1
    double FundamentalMinimum = 0.75;
    uint64_t Seed = 0;
    double SampleRatio = 1;       // how much of the sample's harmonics stays
    double SamplePosition = 0.2;  // where in the sample
    ZString SampleFilePath;
    std::shared_ptr<const Sound> Sample;  // not stored; null: none
    struct {
      double Sharpen = 0;  // -1 to 1
      double Noise = 0;    // the others 0 to 1
      double Clean = 0;
      double Compress = 0;
      double Harmonize = 0;
    } PostProcess;
  } Harmonics;

  /// Clamps values from files and hosts to their ranges. NaN and infinity get the default.
  void HoldToRanges();
  /// The step sequence alone, its values multiplied by `scale`.
  void RenderSteps(std::span<float, PeriodSize> destination, double scale) const;
};

/// A wavetable of one period, in any shape: the waveform of the modulators' LFOs.
///
///     generator.Operations.Skew = 0.3;             // holding generator.Lock
///     generator.RequestRender();
///     ...
///     if (generator.IsRenderPending()) worker.Request(render);    // audio thread, once a block
///     double value = generator.GetValue(phase);
///     ...
///     generator.RenderIfPending();                 // the worker's job
///
/// Lock guards the settings and the wavetable. Rendering holds it only to copy the settings and to swap the new table
/// in, so it can run concurrently with everything else.
class ZSignalGenerator : public ZSignalGeneratorSettings {
 public:
  /// A sine.
  ZSignalGenerator();
  ZSignalGenerator(const ZSignalGenerator&) = delete;
  ZSignalGenerator& operator=(const ZSignalGenerator&) = delete;

  /// Its own lock by default. An owner may substitute another before other threads see the generator.
  ZSynchronizer* Lock = &ownLock;
  /// The index in the list of presets, stored with the settings.
  ZRelaxed<int> CurrentPresetIndex{0};

  // Reading, with the lock held. Never waits, allocates nothing.

  /// The linearly interpolated value, -1 to 1, at a phase from 0 to below 1.
  double GetValue(double phase) const {
    const double position = phase * PeriodSize;
    const auto index = static_cast<int>(position);
    const auto between = static_cast<float>(position - index);
    const float* const value = table->data() + (index & (PeriodSize - 1));
    return (1 - between) * value[0] + between * value[1];
  }
  /// The wavetable: one period plus a guard sample that repeats the first.
  std::span<const float, PeriodSize + 1> GetTable() const { return *table; }

  // After a change. Any thread, also the audio thread.

  void RequestRender() { renderPending = true; }
  /// Also regenerates the harmonics from their settings before rendering.
  void RequestSynthesis() {
    synthesisPending = true;  // first, or a render that begins in between would leave it waiting
    renderPending = true;
  }
  /// Magnitudes or phases were set by hand: a synthesis that waits or runs leaves them alone.
  void CancelSynthesis();
  bool IsRenderPending() const { return renderPending; }

  // Any thread but the audio thread. After an exception the old wavetable stays.

  void RenderWaveTable();
  /// Runs a requested render or synthesis; false when none was pending.
  bool RenderIfPending();
  /// Makes the harmonics from their settings and from the sample. With a sample whose pitch is found the mode becomes
  /// Harmonics. The caller renders.
  void AnalyzeSamplePitch();
  /// The outcome of the last synthesis, for the user.
  ZString GetMessage() const;
  /// The period that the last synthesis took from the sample; null when there was none.
  std::shared_ptr<const Period> GetSamplePeriod() const;
  /// Turns the period into harmonics, and the mode with it; renders.
  void SetHarmonicsFromWaveform();
  /// The same with another period.
  void SetHarmonicsFromWaveform(std::span<const float, PeriodSize> period);
  /// Resamples a sound to one period as the custom sample. Throws "Specified sample is empty". The caller renders.
  void SetCustomSample(std::span<const float> samples);

  /// Gives everything but the shape, the drawn curves and the steps its default; renders.
  void Reset();
  /// Copies the settings and the wavetable, but not the lock or the preset index.
  void CopyFrom(const ZSignalGenerator& source);
  /// Randomizes the synthesis settings; an amount below 1 moves each by at most that much. The caller synthesizes.
  void Randomize(double amount);

  void WriteXml(ZXMLItem& item) const;
  /// Loads the settings of the item's mode and renders. An exception changes nothing.
  void ReadXml(ZXMLItem& item);

 private:
  using Table = std::array<float, PeriodSize + 1>;

  ZLock ownLock;
  std::shared_ptr<const Table> table;  // never null
  std::atomic<bool> renderPending{false}, synthesisPending{false};
  std::atomic<uint64_t> synthesesCancelled{0};

  // Under Lock. Renders may overtake each other: an older one does not replace a newer one's period.
  uint64_t rendersBegun = 0, tableRender = 0;
  ZString message;
  std::shared_ptr<const Period> samplePeriod;
};
