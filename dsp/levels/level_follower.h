#pragma once

#include <cstdint>
#include <memory>

#include "core/values/enum_catalogue.h"
#include "dsp/envelopes/envelope.h"
#include "dsp/levels/moving_average.h"
#include "dsp/levels/stretch_follower.h"

/// The ballistics of an envelope follower. Fallback: Fast.
enum class ZAttackReleaseMode { Slowest, Slow, Medium, Fast, Fastest, Extreme, Custom, CustomLogarithmic };
const ZEnumNames& NamesOf(ZAttackReleaseMode);

enum class ZReleaseTimeMode { Manual, Automatic, AutomaticFast, Linear1, Linear2, Opto };
const ZEnumNames& NamesOf(ZReleaseTimeMode);

/// Envelope follower. Turns squared samples into a level: a peak or RMS detector, then attack and release ballistics,
/// each by one of eight laws. The release may be program-dependent. Dynamic bands and modulators own one follower each,
/// with one state per channel.
///
///     follower.Setup(settings);                  // when a setting changed
///     follower.AttachStateToSettings(state);     // then each state
///     follower.Process(state, squares, frames);  // audio thread: squares become levels
///
/// Not thread-safe: the owner never runs Setup and Process concurrently.
class ZDynamicsProcessorFollower {
 public:
  struct Settings {
    double SampleRate = 44100;
    double Attack = 0.001;  // s, as all times here
    double Release = 0.01;
    double AutoReleaseSpeed = 0.1;
    double Threshold = 0.3;  // the level (amplitude) from which adaptive releases change
    double RMSLength = 0;    // 0 detects peaks
    double PeakHold = 0;     // how slowly detected peaks fall
    bool TrueRMS = true;     // a moving average, else a one-pole smoother
    ZReleaseTimeMode ReleaseTimeMode = ZReleaseTimeMode::Manual;
    ZAttackReleaseMode AttackMode = ZAttackReleaseMode::Fast;
    ZAttackReleaseMode ReleaseMode = ZAttackReleaseMode::Fast;

    bool operator==(const Settings&) const = default;
  };

  /// What users draw for the custom modes: the speed over the distance between level and input.
  struct CustomShapes {
    CustomShapes() { ResetCustomShapes(); }
    void ResetCustomShapes();
    ZEnvelope Attack, Release;
  };

  /// The follower's state for one channel. A new state is silent.
  struct State {
    double Detector = 0;      // power
    double Level = 0;         // amplitude
    double BlockMaximum = 0;  // of the last ProcessWithMaximum
    double ReleaseCoefficient = 0;
    double AdaptiveTime = 0;  // samples
    int Counter = 0;          // samples since the release was adapted
    ZMovingAverage Mean;      // power
  };

  /// Samples from one adaptation of a release to the next.
  static constexpr int AdaptationInterval = 16;
  /// A sample this far below the one before it is taken for the zero crossing of a tone, not for silence. For a release
  /// by logarithms it then counts as what the tone has around the crossing. Both are parts of the power before.
  static constexpr float CrossingDepth = 1e-8f, CrossingLevel = 1 / 16.f;

  ZDynamicsProcessorFollower();
  ZDynamicsProcessorFollower(ZDynamicsProcessorFollower&&) noexcept;
  ZDynamicsProcessorFollower& operator=(ZDynamicsProcessorFollower&&) noexcept;
  ~ZDynamicsProcessorFollower();

  /// Allocates only when a custom mode is new or its shapes have grown. Without shapes it follows their neutral line.
  void Setup(const Settings& settings, const CustomShapes* shapes = nullptr);
  /// The fraction of the distance to a higher level that remains after one sample.
  double GetAttackCoefficient() const { return attackCoefficient; }
  /// The same towards a lower level, of a release that doesn't adapt.
  double GetReleaseCoefficient() const { return releaseCoefficient; }

  /// Adapts a state to the settings and keeps its level. Allocates when the true RMS window has grown.
  void AttachStateToSettings(State& state) const;
  /// Resets the state to silence and keeps its RMS window length.
  static void ResetState(State& state);

  /// Replaces each squared sample by the level after it. NaN, infinity and negative values count as silence.
  void Process(State& state, float* samples, int count);
  /// The same, and leaves the highest of these levels in the state's BlockMaximum.
  void ProcessWithMaximum(State& state, float* samples, int count);

 private:
  enum class DetectorMode : uint8_t { Peak, TrueRMS, SmoothRMS };
  struct Run;
  using RunFunction = int (*)(Run& run, int index);
  struct ShapeComputers;

  template <class Domain, bool attack>
  static int FollowIn(Run& run, int index);
  template <class Weight, bool logarithmic, bool attack>
  static int FollowBlend(Run& run, int index);
  struct Law {
    RunFunction follow;
    bool usesLogarithms;  // of the input
  };
  template <bool attack>
  static Law GetLaw(ZAttackReleaseMode mode);

  void Detect(State& state, float* samples, int count) const;
  void Follow(State& state, float* levels, int count);
  void FollowInRuns(State& state, float* levels, int count);
  void AdaptRelease(State& state) const;

  double attackCoefficient = 0;  // coefficients: the part of a distance that is left after one sample
  double releaseCoefficient = 0;
  double holdCoefficient = 0;
  double meanCoefficient = 0;
  Law attackLaw{};
  Law releaseLaw{};
  bool bridgesCrossings = false;
  ZStretchFollower stretches;  // usable only with its laws and a manual release
  DetectorMode detectorMode = DetectorMode::Peak;
  ZReleaseTimeMode releaseTimeMode = ZReleaseTimeMode::Manual;
  double windowLength = 1;

  // The adaptive release: where it starts and ends (samples in the automatic modes, else s) and how it moves.
  double shortestTime = 0, longestTime = 0;
  double timeStep = 0;
  double threshold = 0;
  double sampleRate = 44100;
  std::unique_ptr<ShapeComputers> shapes;  // since the first custom mode
};
