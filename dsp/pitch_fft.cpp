#include "dsp/pitch_fft.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "dsp/signal_window.h"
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

}  // namespace

const vec::RealFFT& ZPitchFFTBase::GetTransform() {
  static const vec::RealFFT transform(Size);
  return transform;
}

const float* ZPitchFFTBase::GetWindow() {
  static const ZSignalWindow window = [] {
    ZSignalWindow result;
    GenerateSignalWindow(result, Size, ZSignalWindowType::Hann);
    return result;
  }();
  return window.values.data();
}

ZPitchFFTBase::ZPitchFFTBase() : transform(GetTransform()), window(GetWindow()) {
  Prepare();
}

void ZPitchFFTBase::SetSampleRate(double rate) {
  sampleRate = std::max(1.0, rate);  // also of what is not a number
  Prepare();
}

void ZPitchFFTBase::SetOverlap(double value) {
  overlap = value;
  Prepare();
}

void ZPitchFFTBase::Prepare() {
  overlapSamples = static_cast<int>(std::clamp(Size * overlap, 0.0, Size - 1.0));
  // Below 100 Hz there are no bins to search, and no frequency is found.
  highestBin = static_cast<int>(std::min(Bins - 1.0, Size * HighestSearched / sampleRate));
  lowestBin = static_cast<int>(std::min<double>(highestBin, Size * LowestSearched / sampleRate));
  std::fill_n(previousPhases.begin(), highestBin, 0.f);
  std::fill_n(frequencies.begin(), highestBin + 1, 0.0);
}

bool ZPitchFFTBase::Read(const float*& samples, int& count, Block& found) {
  const int now = std::min(count, Size - fill);
  std::copy_n(samples, now, block.begin() + fill);
  samples += now;
  count -= now;
  fill += now;
  if (fill < Size) return false;
  found = Analyse();
  vec::move(block.data(), block.data() + Size - overlapSamples, overlapSamples);
  fill = overlapSamples;
  return true;
}

ZPitchFFTBase::Block ZPitchFFTBase::Analyse() {
  vec::multiply(spectrum.data(), block.data(), window, Size);
  transform.forward(spectrum.data());
  vec::addConstant(spectrum.data(), 1e-15f, Size);
  RefineFrequencies();
  vec::magnitudes(magnitudes.data(), spectrum.data(), Bins);
  const int bin = FindFundamental();
  return {vec::maxAbs(magnitudes.data(), Bins) / Bins, bin < 1 ? 0 : frequencies[bin]};
}

void ZPitchFFTBase::RefineFrequencies() {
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
void ZPitchFFTBase::IsolatePeaks() {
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

int ZPitchFFTBase::FindFundamental() {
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
