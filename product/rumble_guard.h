#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "dsp/filters/pass_filters.h"

/// The low sounds that a band may lift too far.
struct Rumble {
  double edge = 16;    // Hz; they lie below
  bool grows = false;  // each copy of the band lifts what the one before has lifted
  ZAudioFilters::HighPassType split = ZAudioFilters::HighPassType::HP24;  // passes the rest
  double lift = 0;                                                        // dB, of 5 Hz
  bool isSlight = false;                                                  // movements leave little of them

  /// Among other low slopes, of which those before and all of them lift 5 Hz by so many dB. Together they may lift the
  /// low sounds so far that the usual split would let them through. A steeper one takes some of a bass for them, too.
  Rumble Among(double before, double all) const {
    constexpr double Slight = 42, Far = 64;
    Rumble result = *this;
    result.isSlight = all <= Slight;
    if (before <= 0 || before + lift <= Far) return result;
    result.edge = std::max(edge, 20.0);
    result.split = ZAudioFilters::HighPassType::HP36;
    return result;
  }
};

/// Keeps low slopes from making a bang of what moves. They lift the sounds below 10 Hz by up to 90 dB. A tone has none,
/// but whatever changes it within some milliseconds adds a trace of them. So from a movement on, and until its traces
/// have faded, what lies below an edge is limited to about the level of the rest. Otherwise no sample changes. The edge
/// is the end of the audible range; for a band whose copies lift much more than that, it is higher.
///
///     guard.Wake();                                          // while something moves
///     if (guard.IsActive()) guard.Process(rumble, stage, samples, frames, runFilter);
///     guard.Advance(frames);                                 // after all stages
class RumbleGuard {
 public:
  static constexpr int MaximumFrames = 512;

  RumbleGuard() = default;
  /// `stageCount`: how many filters may be guarded.
  RumbleGuard(double sampleRate, int stageCount, int channelCount);

  /// From a rest: in the middle of a sound that had this level, if it is known.
  void Wake(double level = 0);
  /// What comes next doesn't go on from the last sound.
  void Stop() { isActive = false; }
  void ResetChannel(int channel);
  bool IsActive() const { return isActive; }

  /// `filter` runs over `samples` in place.
  template <class Function>
  void Process(const Rumble& kind, int stage, float* const* samples, int frames, Function&& filter) {
    Expect(kind, stage, frames);
    for (size_t c = 0; c < inputs.size(); c++) std::copy_n(samples[c], frames, inputs[c].begin());
    filter();
    for (size_t c = 0; c < inputs.size(); c++)
      Limit(watches[stage * inputs.size() + c], inputs[c].data(), samples[c], frames);
  }
  /// Within `filter`: limits what has run through the same filter unheard. Not if the filter grows: then wanted basses
  /// may lie below the edge.
  void LimitUnheard(int stage, float* const* samples, int frames);
  void Advance(int frames);

 private:
  /// What has been heard of one filter in one channel.
  struct Watch {
    unsigned run = 0;  // that it belongs to
    std::array<ZAudioFilters::FilterState, 3> highPass{};
    double sound = 0, rumble = 0;  // levels
    double part = 1;               // of the rumble that remains
  };

  /// The low sounds that a filter lifts, or has lifted a moment ago.
  struct Reach {
    Rumble rumble{.edge = 0};
    int held = 0;  // frames until it may become less
  };

  void Expect(const Rumble& next, int stage, int frames);
  /// Without an input for what runs unheard.
  void Limit(Watch& watch, const float* input, float* output, int frames) const;
  double GetLimit(int frames) const;

  double sampleRate = 0;
  Rumble expected{.edge = 0};
  ZAudioFilters::PassFilterBank highPass;  // passes what is above its edge
  // Factors a sample.
  double decay = 1;                 // of levels
  double closing = 1, opening = 1;  // of the limit
  double smoothing = 1;             // of what remains of the rumble
  double rise = 1;                  // of the level of the rest
  int longestHold = 0;              // frames
  int longestReach = 0;             // frames

  bool isActive = false;
  int held = 0;                // frames until the limit opens again
  double limit = 0;            // of the rumble, as a factor of the level of the rest
  unsigned run = 0;            // counts the times that the guard became active
  double levelBefore = 0;      // of the sound, when it did so
  std::vector<Reach> reaches;  // by stage
  std::vector<Watch> watches;  // for each stage those of all channels, then the same for what runs unheard
  std::vector<std::array<float, MaximumFrames>> inputs;
};
