#pragma once

#include <vector>

namespace ZAudioFilters {

/// A delay line whose length may change while it runs: its content is resampled, so that the change does not click.
class Delay {
 public:
  int Length() const { return int(ring.size()); }
  /// In samples, at least 1. False when it has this length already. Allocates.
  bool SetLength(int samples);
  /// Takes over the newest samples of another line and keeps its own length. A longer line goes on with the same
  /// samples backwards, so that the sound has no hole.
  void GoOnFrom(const Delay& other);
  /// The destination may be the source. Before SetLength, the samples are copied without delay.
  void Process(const float* source, float* destination, int count);

 private:
  std::vector<float> ring;
  int position = 0;  // the oldest sample
};

}  // namespace ZAudioFilters
