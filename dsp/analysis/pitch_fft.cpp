#include "dsp/analysis/pitch_fft.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <numbers>

#include "dsp/math/clones.h"
#include "dsp/math/signal_window.h"
#include "dsp/math/vector_ops.h"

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

struct Range {
  float lowest, highest;
};

/// The magnitudes of complex numbers that lie as pairs. The highest is not a number if any is not.
BRENVIK_CLONES Range Measure(float* __restrict magnitudes, const float* __restrict pairs, int count) {
  // Positive floats are ordered as their bits are, and extremes of integers vectorize.
  uint32_t lowest = UINT32_MAX, highest = 0;
  for (int i = 0; i < count; i++) {
    magnitudes[i] = std::sqrt(pairs[2 * i] * pairs[2 * i] + pairs[2 * i + 1] * pairs[2 * i + 1]);
    lowest = std::min(lowest, std::bit_cast<uint32_t>(magnitudes[i]));
    highest = std::max(highest, std::bit_cast<uint32_t>(magnitudes[i]));
  }
  return {std::bit_cast<float>(lowest), std::bit_cast<float>(highest)};
}

BRENVIK_CLONES void KeepPeaks(float* __restrict scores, const float* __restrict magnitudes, int from, int to,
                              float floor) {
  for (int i = from; i < to; i++)
    scores[i] = magnitudes[i] >= std::max(magnitudes[i - 1], magnitudes[i + 1]) ? magnitudes[i] : floor;
}

/// Bins below the peak that are not audible score nothing.
BRENVIK_CLONES void MultiplyHarmonics(float* __restrict scores, const float* __restrict magnitudes, int from, int to,
                                      int peak, float audible) {
  for (int i = from; i < to; i++) {
    const float product = magnitudes[i] * magnitudes[2 * i] * magnitudes[3 * i] * magnitudes[4 * i];
    scores[i] = (i < peak) & (magnitudes[i] < audible) ? 0 : product;
  }
}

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
  start = fill = 0;                  // each render begins with the same blocks
  previousLoudest = 0;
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
  for (int bin = 0; bin < highestBin; bin++) previousSpectrum[2 * bin] = 1, previousSpectrum[2 * bin + 1] = 0;
}

bool ZPitchFFTBase::Read(const float*& samples, int& count, Block& found) {
  const int now = std::min(count, Size - fill);
  std::copy_n(samples, now, heard.begin() + start + fill);
  samples += now;
  count -= now;
  fill += now;
  if (fill < Size) return false;
  found = Analyse();
  start += Size - overlapSamples;
  fill = overlapSamples;
  if (start + Size > std::ssize(heard)) {
    vec::move(heard.data(), heard.data() + start, fill);
    start = 0;
  }
  return true;
}

ZPitchFFTBase::Block ZPitchFFTBase::Analyse() {
  transform.forward(heard.data() + start, window, spectrum.data());
  const auto [quietest, loudest] = Measure(magnitudes.data(), spectrum.data(), Bins);
  const int bin = FindFundamental(quietest, loudest);
  const bool isSearched = bin >= std::max(lowestBin, 1) && bin < highestBin;
  const Block found = {loudest / Bins, isSearched ? GetFrequency(bin) : 0};
  vec::copy(previousSpectrum.data(), spectrum.data(), 2 * highestBin);
  previousLoudest = loudest;
  return found;
}

double ZPitchFFTBase::GetFrequency(int bin) const {
  constexpr double NearlyZero = 1e-15;  // gives silence a phase
  const std::complex<double> now(spectrum[2 * bin] + NearlyZero, spectrum[2 * bin + 1] + NearlyZero),
      before(previousSpectrum[2 * bin] + NearlyZero, previousSpectrum[2 * bin + 1] + NearlyZero);
  const double binsPerTurn = double(Size) / (Size - overlapSamples);
  // How much further the phase has moved than that of a tone in the middle of the bin.
  double turns = std::arg(now * std::conj(before)) / (2 * pi) - bin / binsPerTurn;
  turns -= std::ceil(turns - 0.5);
  return (bin + turns * binsPerTurn) * sampleRate / Size;
}

// Lowers the slopes of the peaks, so that a strong one's foot does not pass for a tone of its own. What only falls from
// the first bin on, or only rises up to the last one, belongs to no peak and stays.
void ZPitchFFTBase::IsolatePeaks(float floor) {
  int first = 0, last = Bins - 1;
  while (first < last && magnitudes[first + 1] < magnitudes[first]) first++;
  while (last > first && magnitudes[last - 1] < magnitudes[last]) last--;
  vec::copy(scores.data(), magnitudes.data(), highestBin + 1);
  if (first < last)
    KeepPeaks(scores.data(), magnitudes.data(), std::max(first, 1), std::min(last + 1, highestBin), floor);
}

// Returns the lowest bin that is audible.
int ZPitchFFTBase::WeighByHarmonics(int peak, float audible) {
  int lowest = lowestBin;
  while (lowest < peak && magnitudes[lowest] < audible) lowest++;
  vec::copy(scores.data(), magnitudes.data(), lowestBin);
  vec::zero(scores.data() + lowestBin, highestBin + 1 - lowestBin);
  MultiplyHarmonics(scores.data(), magnitudes.data(), lowest, std::min(highestBin, Bins / 4), peak, audible);
  return lowest;
}

int ZPitchFFTBase::FindFundamental(float quietest, float loudest) {
  // A quiet fundamental counts when it has louder harmonics, but what a tone above the searched bins leaves in them is
  // no pitch.
  const float loudestSearched = vec::maxAbs(&magnitudes[lowestBin], highestBin - lowestBin);
  if (!(loudest >= 1 && loudestSearched >= std::min(0.01f * loudest, 1.0f))) return -1;

  // Where a tone outside the searched bins begins or ends, its block is louder or quieter than the one before, and
  // it leaks into all bins.
  const float change = loudest / previousLoudest, largest = 1 + 2 * float(Size - overlapSamples) / Size;
  if (loudest > loudestSearched && !(change < largest && change * largest > 1)) return -1;

  auto findBest = [&](int from) { return from + vec::maximumAt(&scores[from], highestBin - from).index; };
  IsolatePeaks(quietest);
  int bin = findBest(lowestBin);
  // A slope that a tone outside leaves in the searched bins has no peak there.
  if (!(scores[bin] >= 0.01f * loudest)) return -1;
  const float audible = 0.01f * scores[bin];
  if (bin - 1 > lowestBin && vec::maxAbs(&scores[lowestBin], bin - 1 - lowestBin) >= audible)
    bin = findBest(WeighByHarmonics(bin, audible));

  // Half the frequency, where that is a tone too: the second harmonic is often the louder one.
  if (bin < 2 * lowestBin) return bin;
  for (int half : {bin / 2, bin / 2 + 1, bin / 2 - 1})
    if (half >= 0 && scores[half] >= 0.1f * scores[bin]) return half;
  return bin;
}
