#pragma once

#include <vector>

namespace ZAudioFilters {

/// A delay whose length may change while it runs: what it holds is stretched or squeezed, so that nothing clicks.
class Delay {
 public:
  int Length() const { return int(ring.size()); }
  /// In samples, at least 1. False when it has this length already. Allocates.
  bool SetLength(int samples);
  /// The destination gets the source, delayed; it may be the source. Without a length it gets a copy.
  void Process(const float* source, float* destination, int count);

 private:
  std::vector<float> ring;
  int position = 0;  // the oldest sample
};

}  // namespace ZAudioFilters
