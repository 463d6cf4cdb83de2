#pragma once

#include <algorithm>
#include <array>
#include <vector>

/// Keeps a band whose copies lift the same sounds from becoming a bang. Together they may lift by hundreds of dB what
/// the input doesn't hold, but whatever moves adds traces of everything. So from a movement on, and until its traces
/// have faded, the band's output is limited to some times the louder of its input and its own level before. What is far
/// below that doesn't change.
///
///     guard.Wake(band);                            // while something moves
///     if (guard.GetTimeToHear(band) > 0) return;   // a band that is loud already waits with its movement
///     if (guard.IsActive(band)) guard.Process(band, samples, frames, runBand);
class SwellGuard {
 public:
  static constexpr int MaximumFrames = 512;

  SwellGuard() = default;
  SwellGuard(double sampleRate, int bandCount, int channelCount);

  /// How long the band may ring after a movement. The limit stays tight until then; 0 stands for the usual time.
  void SetTraceSeconds(int band, double seconds);
  /// A new band has no level from before: only its input counts.
  void Wake(int band, bool isNew = false);
  /// What comes next doesn't go on from the last sound.
  void Stop();
  void ResetChannel(int channel);
  bool IsActive() const { return activeCount > 0; }
  bool IsActive(int band) const { return bands[band].isActive; }
  /// Frames until the level before the movement is known.
  int GetTimeToHear(int band) const { return bands[band].toHear; }
  /// Something has moved a moment ago, and the limit is tight.
  bool IsHolding(int band) const { return bands[band].held > 0 && bands[band].toHear == 0; }

  /// `filter` runs over `samples` in place.
  template <class Function>
  void Process(int band, float* const* samples, int frames, Function&& filter) {
    for (size_t c = 0; c < inputs.size(); c++) std::copy_n(samples[c], frames, inputs[c].begin());
    filter();
    for (size_t c = 0; c < inputs.size(); c++)
      Limit(bands[band], watches[band * inputs.size() + c], inputs[c].data(), samples[c], frames);
    Advance(bands[band], frames);
  }

 private:
  struct Band {
    bool isActive = false;
    int toHear = 0;    // frames until the level before the movement is known
    int held = 0;      // frames until the limit opens
    double limit = 0;  // as a factor of the level
  };
  /// What has been heard of one band in one channel.
  struct Watch {
    double level = 0;               // that the limit refers to
    double peak = 0, lastPeak = 0;  // of the output, in this half wave of a low tone and in the one before
    int age = 0;                    // frames of this half wave
    double part = 1;                // of the output that remains

    double GetSound() const { return std::max(peak, lastPeak); }
  };

  void Limit(const Band& band, Watch& watch, const float* input, float* output, int frames) const;
  void Advance(Band& band, int frames);

  // Factors a sample.
  double decay = 1;      // of levels
  double opening = 1;    // of the limit
  double smoothing = 1;  // of what remains, when it becomes more
  int halfWave = 0;      // frames
  double sampleRate = 0;

  int activeCount = 0;
  std::vector<Band> bands;
  std::vector<int> holds;      // for each band: frames from a movement until the limit opens
  std::vector<Watch> watches;  // for each band those of all channels
  std::vector<std::array<float, MaximumFrames>> inputs;
};
