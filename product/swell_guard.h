#pragma once

#include <algorithm>
#include <array>
#include <vector>

/// What guards leave of each sample. It is taken at the end of the chain: a volume that moves adds traces of other
/// frequencies, which the bands behind would lift.
class GuardedParts {
 public:
  static constexpr int MaximumFrames = 512;

  GuardedParts() = default;
  explicit GuardedParts(int channelCount) : parts(channelCount) {}

  void Begin(int frames) {
    for (auto& channel : parts) std::fill_n(channel.begin(), frames, 1.0);
  }
  double* Of(size_t channel) { return parts[channel].data(); }
  void Take(float* const* samples, int frames) const;

 private:
  std::vector<std::array<double, MaximumFrames>> parts;
};

/// Keeps bands whose copies lift the same sounds from becoming a bang. Together they may lift by hundreds of dB what
/// the input doesn't hold, but whatever moves adds traces of everything. So from a movement on, and until its traces
/// have faded, their output is limited to some times the louder of the input and their own level before. What is far
/// below that doesn't change.
///
///     guard.Wake();                             // while something moves
///     if (guard.GetTimeToHear() > 0) return;    // what is loud already waits with its movement
///     if (guard.IsActive()) guard.Process(samples, frames, parts, runBands);
class SwellGuard {
 public:
  static constexpr int MaximumFrames = GuardedParts::MaximumFrames;

  enum class Scope {
    Band,      // the limit stays tight for as long as anything moves
    AllBands,  // it opens soon after a movement has begun: bands that rest may rightly lift the sound far
  };

  SwellGuard() = default;
  SwellGuard(Scope scope, double sampleRate, int channelCount);

  /// How long the bands may ring after a movement. The limit stays tight until then; 0 stands for the usual time.
  void SetTraceSeconds(double seconds);
  /// The sound outside is louder than the input by this factor, or will be: the input counts as much less.
  void SetOuterGain(double factor) { inputShare = std::min(1 / factor, 1.0); }
  /// From a rest, it first hears how loud the sound is: at least this loud.
  void Wake(double level = 0);
  /// Wakes in the middle of a sound that had this level, and doesn't hear it first. At 0, only the input counts.
  void Begin(double level);
  /// What moves next counts as another movement, however soon it comes.
  void EndMovement() { rested = shortestRest; }
  /// What comes next doesn't go on from the last sound.
  void Stop() { isActive = false; }
  void ResetChannel(int channel) { watches[channel] = {}; }
  /// The sound goes on louder by this factor.
  void ScaleLevels(double factor);
  bool IsActive() const { return isActive; }
  /// Something has moved within the last tenth of a second.
  bool IsMoving() const { return isActive && rested < shortestRest; }
  /// Of the loudest channel, as the limit refers to it.
  double GetLevel() const { return watches.empty() ? 0 : std::ranges::max(watches, {}, &Watch::level).level; }
  /// Frames until the level before the movement is known.
  int GetTimeToHear() const { return isActive ? toHear : 0; }
  /// Something has moved a moment ago, and the limit is tight.
  bool IsHolding() const { return isActive && held > 0 && toHear == 0; }
  /// The traces of the last movement have faded, and the limit rises.
  bool IsOpening() const { return isActive && held == 0; }

  /// What remains of the channel's sound.
  double GetPart(int channel) const { return isActive ? watches[channel].part : 1; }
  /// For AllBands: what remains of the sound behind the guards of all bands, and behind those alone that open. If it
  /// will be too loud to be let out once they are open, it is silent already.
  void SetBandParts(int channel, double all, double opening) {
    watches[channel].bands = all;
    watches[channel].openingBands = opening;
  }

  /// `filters` run over `samples` in place. Of what `parts` leave of those, the guard leaves its part.
  template <class Function>
  void Process(float* const* samples, int frames, GuardedParts& parts, Function&& filters) {
    for (size_t c = 0; c < inputs.size(); c++) std::copy_n(samples[c], frames, inputs[c].begin());
    filters();
    for (size_t c = 0; c < inputs.size(); c++) Limit(watches[c], inputs[c].data(), samples[c], parts.Of(c), frames);
    Advance(frames);
  }
  /// In place of Process while the bands don't run: what was heard of them stands, however long that takes.
  void Rest(int frames) { toHear = std::max(toHear - frames, 0); }

 private:
  /// What has been heard of one channel.
  struct Watch {
    double level = 0;               // that the limit refers to
    double peak = 0, lastPeak = 0;  // of the output, in this half wave of a low tone and in the one before
    int age = 0;                    // frames of this half wave
    double part = 1;                // of the output that remains
    double bands = 1;               // of the sound, behind the guards of all bands
    double openingBands = 1;        // behind those that open
    int silence = 0;                // frames until it is back from being too loud without those guards

    double GetSound() const { return std::max(peak, lastPeak); }
  };

  void Limit(Watch& watch, const float* input, const float* output, double* parts, int frames) const;
  void Advance(int frames);
  /// The bands' guards still hold down what would be too loud to be let out.
  bool AwaitsBands() const {
    return std::ranges::any_of(watches, [](const Watch& watch) { return watch.silence > 0 && watch.bands < 1; });
  }

  // Factors a sample.
  double decay = 1;             // of levels
  double opening = 1;           // of the limit
  double smoothing = 1;         // of what remains, when it becomes more
  double silencing = 1;         // of what remains, when it becomes silence
  int halfWave = 0;             // frames
  int shortestRest = 0;         // frames between two movements
  double sampleRate = 0;

  Scope scope = Scope::Band;
  bool isActive = false;
  int toHear = 0;         // frames until the level before the movement is known
  int hold = 0;           // frames from a movement until the limit opens
  int held = 0;           // of those, the frames to come
  int rested = 0;         // frames since anything moved
  double limit = 0;       // as a factor of the level
  double inputShare = 1;  // of the input's level that counts
  std::vector<Watch> watches;
  std::vector<std::array<float, MaximumFrames>> inputs;
};
