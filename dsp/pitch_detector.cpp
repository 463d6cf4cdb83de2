#include "dsp/pitch_detector.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "dsp/vector_math.h"
#include "dsp/vector_ops.h"

// The Fourier transform says between which frequencies the voice lies: 11 Hz apart at 44.1 kHz. How far a bin's phase
// has moved since the last block says where exactly. What remains is to find the bin of the fundamental among its
// harmonics:
//
//     bin        20   40   60   80
//     magnitude   3    9    5    2       the second harmonic is the loudest
//     product   3·9·5·2  9·2·…           but only bin 20 has strong bins at its double, triple and fourfold

using std::numbers::pi;

namespace {

constexpr double LowestSearched = 50, HighestSearched = 2000;  // Hz

int Round(double value) {
  return static_cast<int>(std::floor(std::clamp(value, 0.0, 1e9) + 0.5));
}

}  // namespace

ZPitchDetectorFFT::ZPitchDetectorFFT() : transform(Size) {
  GenerateSignalWindow(window, Size, ZSignalWindowType::Hann);
  Prepare();
}

void ZPitchDetectorFFT::SetSampleRate(double rate) {
  sampleRate = std::max(1.0, rate);  // also of what is not a number
  Prepare();
}

void ZPitchDetectorFFT::SetOverlap(double value) {
  overlap = value;
  Prepare();
}

void ZPitchDetectorFFT::SetHoldTime(double seconds) {
  holdTime = seconds;
  UpdateHold();
}

void ZPitchDetectorFFT::SetSmoothing(double value) {
  smoothing = value;
  UpdateHold();
}

void ZPitchDetectorFFT::Prepare() {
  overlapSamples = static_cast<int>(std::clamp(Size * overlap, 0.0, Size - 1.0));
  // Below 100 Hz there are no bins to search, and no frequency is found.
  highestBin = static_cast<int>(std::min(Bins - 1.0, Size * HighestSearched / sampleRate));
  lowestBin = static_cast<int>(std::min<double>(highestBin, Size * LowestSearched / sampleRate));
  previousPhases.fill(0);
  frequencies.fill(0);
  pitch = candidate = 0;
  countdown = 0;
  UpdateHold();
}

void ZPitchDetectorFFT::UpdateHold() {
  const double blocksPerSecond = sampleRate / (Size - overlapSamples);
  holdCount = Round(blocksPerSecond * holdTime);
  largestStep = (20 * std::pow(smoothing, 4) + 0.01) / blocksPerSecond * std::max(holdCount, 1);
}

void ZPitchDetectorFFT::Write(const float* samples, int count) {
  while (count > 0) {
    const int now = std::min(count, Size - fill);
    std::copy_n(samples, now, block.begin() + fill);
    samples += now;
    count -= now;
    fill += now;
    if (fill < Size) return;
    ProcessBlock();
    vec::move(block.data(), block.data() + Size - overlapSamples, overlapSamples);
    fill = overlapSamples;
  }
}

void ZPitchDetectorFFT::ProcessBlock() {
  vec::multiply(spectrum.data(), block.data(), window.values.data(), Size);
  transform.forward(spectrum.data());
  vec::addConstant(spectrum.data(), 1e-15f, Size);
  RefineFrequencies();
  vec::magnitudes(magnitudes.data(), spectrum.data(), Bins);
  if (LevelThreshold > 0 && vec::maxAbs(magnitudes.data(), Bins) < Bins * LevelThreshold) return;

  const int bin = FindFundamental();
  if (bin < 1) return;
  const double frequency = frequencies[bin];
  // Also refuses what is not a number.
  if (!(frequency >= LowestPitch && frequency <= HighestPitch)) return;

  if (holdCount < 1) return Accept(frequency);
  if (frequency >= 0.8 * candidate && frequency <= 1.25 * candidate) {
    if (--countdown <= 0) {
      Accept(frequency);
      countdown = holdCount;
    }
  } else {
    countdown = holdCount;
  }
  candidate = frequency;
}

void ZPitchDetectorFFT::RefineFrequencies() {
  vec::phases(phases.data(), spectrum.data(), highestBin);
  const double binsPerTurn = double(Size) / (Size - overlapSamples);
  for (int k = lowestBin; k < highestBin; k++) {
    // In turns: how much further the phase has moved than that of a tone in the middle of the bin.
    double turns = (phases[k] - previousPhases[k]) / (2 * pi) - k / binsPerTurn;
    int whole = static_cast<int>(turns - 0.5);
    whole += whole < turns - 0.5;
    turns -= whole;
    frequencies[k] = (k + turns * binsPerTurn) * sampleRate / Size;
    previousPhases[k] = phases[k];
  }
}

// Lowers the slopes of all peaks that reach into the searched bins, so that a strong one's foot does not pass for a
// tone of its own.
void ZPitchDetectorFFT::IsolatePeaks() {
  const float floor = vec::minimumAt(work.data(), Bins).value;
  // Walks downhill from the peak and returns where the way leads up again.
  auto lower = [&](int peak, int direction) {
    float last = work[peak];
    int i = peak + direction;
    for (; i >= 1 && i < Bins && work[i] < last; i += direction) last = std::exchange(work[i], floor);
    return i;
  };
  for (int i = 1; i < Bins - 1;) {
    if (work[i] > work[i - 1] && work[i] > work[i + 1]) {
      lower(i, -1);
      if (i >= highestBin) return;
      i = lower(i, 1);
    } else {
      i++;
    }
  }
}

int ZPitchDetectorFFT::FindFundamental() {
  auto largest = [&](int from, int to) {
    return from < to ? from + vec::maximumAt(work.data() + from, to - from).index : from;
  };
  work = magnitudes;
  // A quiet fundamental counts when it has louder harmonics, but what a tone above the searched bins leaves in them is
  // no pitch.
  const float loudest = vec::maxAbs(work.data(), Bins);
  if (!(loudest >= 1 && work[largest(lowestBin, highestBin)] >= std::min(0.01f * loudest, 1.0f))) return -1;
  IsolatePeaks();
  const int peak = largest(lowestBin, highestBin);

  int lowest = lowestBin;
  const float audible = 0.01f * work[peak];
  if (peak - 1 > lowestBin && work[largest(lowestBin, peak - 1)] >= audible) {
    work = magnitudes;
    lowest = peak;
    for (int i = peak - 1; i >= lowestBin; i--) {
      if (work[i] < audible)
        work[i] = 0;
      else
        lowest = i;
    }
    int end = lowest;
    for (int harmonic = 2; harmonic <= 4; harmonic++)
      for (end = lowest; harmonic * end < Bins && end < highestBin; end++) work[end] *= magnitudes[harmonic * end];
    std::fill(work.begin() + end, work.end(), 0.0f);
  }

  // Half the frequency, where that is a tone too: the second harmonic is often the louder one.
  const int bin = largest(lowest, highestBin);
  if (bin < 2 * lowestBin) return bin;
  for (int half : {bin / 2, bin / 2 + 1, bin / 2 - 1})
    if (half >= 0 && work[half] >= 0.1f * work[bin]) return half;
  return bin;
}

void ZPitchDetectorFFT::Accept(double frequency) {
  if (smoothing < 1 && pitch >= 1) {
    const double from = std::log10(pitch);
    frequency = std::pow(10, std::clamp(std::log10(frequency), from - largestStep, from + largestStep));
  }
  pitch = frequency;
}
