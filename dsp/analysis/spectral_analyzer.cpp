/*
 * Turns the block results of a set into the displayed spectrum. Setup comes first, since
 * ConfigureBlockProcessorSet takes the block size and analysis rate from it when it gives a set
 * its buffers and processors. GetSpectrum reads a result into the shared magnitudes and
 * interpolates it onto the displayed bins, or joins the readings of five levels. The entry points
 * take the lock and the helpers rely on it, as magnitudes and copy serve all sets.
 */
#include "dsp/analysis/spectral_analyzer.h"

#include <bit>
#include <cmath>

#include "core/threads/assert_held.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

// Five levels of resolution share the displayed range. Each has half the sample rate of the one before, so the same
// block reaches twice as deep. They overlap, and where they do one fades into the next, in decibels:
//
//     bin      0      203     408     613     818    1023
//     level 0                            ////////--------
//     level 1                    ////////\\\\\\\\ .
//     level 2            ////////\\\\\\\\ .
//     level 3    ////////\\\\\\\\ .
//     level 4    \\\\\\\\ .

namespace {

constexpr int Levels = 5;
constexpr int Edges[Levels + 1] = {1023, 818, 613, 408, 203, 0};
constexpr float Silence = -23.02585f;  // -200 dB

// A level begins two edges below its last bin, since its lower half fades into the next level:
// level 1 covers 408 to 818. The limit lets level 4 begin at 0, as level 3 does.
constexpr int FirstBin(int level) {
  return Edges[std::min(level + 2, Levels)];
}

}  // namespace

void ZSpectralAnalyzer::Setup(const Settings& next) {
  ZSynchronizerGuard hold(lock);
  if (next == settings && transform.size() > 0) return;
  settings = next;

  decimation = 1;
  if (settings.sampleRate > 100000) {
    const auto factor = unsigned(std::min(settings.sampleRate / 50000, 1024.0));
    // Finds the largest power of two that leaves at least 50 kHz: 192 kHz gives the factor 3,
    // rounded up to 4, which would leave 48 kHz, so it is halved to 2 and the analysis runs at 96
    // kHz.
    decimation = int(std::bit_ceil(factor));
    if (settings.sampleRate / decimation < 50000) decimation /= 2;
    ZAudioFilters::DesignLowPass(inputLowPass, 24900, settings.sampleRate, ZAudioFilters::LowPassType::LP48);
  }
  analysisRate = settings.sampleRate / decimation;
  // Only the ratio counts: a corner at a quarter of the sample rate suits the halving between
  // levels, so one design serves them all.
  ZAudioFilters::DesignLowPass(levelLowPass, 1, 4, ZAudioFilters::LowPassType::LP48);

  const int size = settings.blockSize;
  if (transform.size() != size) {
    transform = vec::RealFFT(size);
    // New ones, since the largest blocks take megabytes that a vector would keep.
    window = {};
    block = std::vector<float>(size);
    magnitudes = std::vector<float>(size / 2);
    copy = std::vector<float>();
  }
  SetupWindow();

  interpolator.Setup(size, analysisRate, 20, std::min(settings.highestFrequency, analysisRate / 2), SpectrumBins);
  for (int level = 0; level < Levels; level++) {
    // Both ends are included, so level 1 has 818 - 408 + 1 = 411 bins. Their frequencies come from
    // the common interpolator, which makes the levels line up when they are joined.
    const int first = FirstBin(level), last = Edges[level];
    levelInterpolators[level].Setup(size, analysisRate / (1 << level), interpolator.GetEdge(first),
                                    interpolator.GetEdge(last + 1), last - first + 1);
  }
}

void ZSpectralAnalyzer::SetupWindow() {
  AssertHeld(lock);
  const int size = settings.blockSize;
  const int shortest = std::min(size, int(analysisRate * 0.02));
  // Squared, so the window shortens quickly at first: with 4096 values at 48 kHz the shortest is
  // 960, and a resolution of 0.5 gives 960 + 3136 / 4 = 1744.
  const double longer = 1 - settings.timeResolution;
  const int length = std::clamp(shortest + int((size - shortest) * longer * longer), shortest, size);
  if (length != int(window.values.size()) || window.type != settings.windowType)
    GenerateSignalWindow(window, length, settings.windowType);
}

void ZSpectralAnalyzer::ConfigureBlockProcessorSet(BlockProcessorSet& set,
                                                   const BlockProcessorConfiguration& configuration) {
  ZSynchronizerGuard hold(lock);
  const int size = transform.size();
  if (set.configuration == configuration && set.blockSize == size && set.sampleRate == analysisRate) return;
  // Spectra of different scales must not meet in one average, nor those of different frequencies, as after a change of
  // up-sampling. Buffers for larger blocks are not kept.
  if (set.configuration.scale != configuration.scale || set.blockSize != size || set.sampleRate != analysisRate)
    set.levels = {};
  set.configuration = configuration;
  set.blockSize = size;
  set.sampleRate = analysisRate;
  // The overlap is rounded down to a multiple of 4: 0.7 of 4096 is 2867, which becomes 2864 and
  // leaves a hop of 1232.
  set.hop = size - (int(size * configuration.overlap) & ~3);
  set.inputPhase = 0;
  set.enough = std::clamp(set.hop * decimation, 1024, ZSampleRing::Capacity / 4);
  for (int level = 0; level < Levels; level++) SetupLevel(set, level);
}

void ZSpectralAnalyzer::ReleaseBlockProcessorSet(BlockProcessorSet& set) {
  ZSynchronizerGuard hold(lock);
  set.levels = {};
  // Matches no transform that has been set up, so configuring the set again does not return early,
  // even with the same configuration.
  set.blockSize = 0;
}

void ZSpectralAnalyzer::SetupLevel(BlockProcessorSet& set, int index) {
  AssertHeld(lock);
  BlockProcessorSet::Level& level = set.levels[index];
  if (index > 0 && !set.configuration.multiLevel) {
    level = BlockProcessorSet::Level();
    return;
  }
  level.samples.resize(set.blockSize);
  level.fill = level.passedOn = 0;
  level.lowPass = {};
  // Deeper levels fill their blocks more slowly: at 48 kHz and a hop of 1024, level 0 gets 46.9
  // blocks a second and level 2 gets 11.7.
  const double blocksPerSecond = set.sampleRate / (1 << index) / set.hop;
  for (int kind = 0; kind < BlockProcessorKinds; kind++) {
    std::unique_ptr<BlockProcessor>& processor = level.processors[kind];
    if (!set.configuration.wanted[kind]) {
      processor.reset();
      continue;
    }
    if (!processor) processor = BlockProcessor::Make(BlockProcessorKind(kind));
    processor->Setup(set.blockSize / 2, blocksPerSecond, set.configuration.averageLength);
  }
}

void ZSpectralAnalyzer::ResetBlockProcessorSet(BlockProcessorSet& set) {
  ZSynchronizerGuard hold(lock);
  AddWaitingSamples(set);
  for (BlockProcessorSet::Level& level : set.levels)
    for (const auto& processor : level.processors)
      if (processor) processor->Reset();
}

// A reset alone leaves half-filled blocks and filter states, through which earlier samples would
// reach later results. The lock is taken again inside the reset, so it has to be re-entrant.
void ZSpectralAnalyzer::ClearBlockProcessorSet(BlockProcessorSet& set) {
  ZSynchronizerGuard hold(lock);
  ResetBlockProcessorSet(set);
  for (BlockProcessorSet::Level& level : set.levels) {
    level.fill = level.passedOn = 0;
    level.lowPass = {};
  }
  set.inputLowPass = {};
  set.inputPhase = 0;
}

void ZSpectralAnalyzer::AddListener(BlockProcessorSet& set, BlockProcessorSet::Listener& listener) {
  ZSynchronizerGuard hold(lock);
  set.listeners.push_back(&listener);
}

void ZSpectralAnalyzer::RemoveListener(BlockProcessorSet& set, const BlockProcessorSet::Listener* listener) {
  ZSynchronizerGuard hold(lock);
  std::erase(set.listeners, listener);
}

void ZSpectralAnalyzer::GetSpectrum(BlockProcessorSet& set, Spectrum& spectrum, BlockProcessorKind kind,
                                    double deharmonize) {
  ZSynchronizerGuard hold(lock);
  if (IsReady(set) && set.configuration.multiLevel)
    JoinLevels(set, spectrum, kind, deharmonize);
  else if (IsReady(set) && ReadLevel(set, 0, kind, deharmonize))
    interpolator.Apply(magnitudes.data(), spectrum.data());
  else
    spectrum.fill(0);
}

// Leaves linear magnitudes in the shared buffer, to be used before the next reading overwrites
// them. Returns false, with the buffer untouched, when the set has no processor of this kind.
bool ZSpectralAnalyzer::ReadLevel(BlockProcessorSet& set, int level, BlockProcessorKind kind, double deharmonize) {
  AssertHeld(lock);
  const auto& processor = set.levels[level].processors[int(kind)];
  if (!processor) return false;
  processor->GetResult(magnitudes.data());
  const bool isPower = set.configuration.TakesPowers(kind);
  if (set.configuration.scale == SpectrumScale::Logarithms && !isPower)
    vec::exp(magnitudes.data(), int(magnitudes.size()));
  else
    vec::raiseBelow(magnitudes.data(), 0, int(magnitudes.size()));  // an empty or fallen result is negative
  if (isPower) vec::squareRoot(magnitudes.data(), int(magnitudes.size()));
  // Above 1 the even power in Deharmonize would rise again, and an amount of 2 would act like 0.
  Deharmonize(std::min(deharmonize, 1.0));
  return true;
}

void ZSpectralAnalyzer::JoinLevels(BlockProcessorSet& set, Spectrum& spectrum, BlockProcessorKind kind,
                                   double deharmonize) {
  spectrum.fill(0);
  for (int level = 0; level < Levels; level++) {
    const int first = FirstBin(level), last = Edges[level], middle = Edges[level + 1];
    Spectrum part = {};
    if (ReadLevel(set, level, kind, deharmonize))
      levelInterpolators[level].Apply(magnitudes.data(), part.data() + first);
    vec::log(part.data() + first, last - first + 1);
    // Keeps the logarithm of an empty bin finite, so that the fades can weigh it.
    vec::raiseBelow(part.data() + first, Silence, last - first + 1);
    // The weights at each bin add up to 1, also where two fades meet: at bin 613 level 1 has
    // 205/206, level 2 has 1/206 and level 0 has 0.
    const auto fade = [&](int from, int to, float start, float direction) {
      const int count = to - from + 1;
      vec::ramp(part.data() + from, part.data() + from, start, direction / float(count), count);
    };
    if (level < Levels - 1) fade(first, middle, 0, 1);
    if (level > 0) fade(middle, last, 1, -1);
    vec::add(spectrum.data() + first, part.data() + first, last - first + 1);
  }
  vec::exp(spectrum.data(), SpectrumBins);
}

// A tone whose harmonics are there gains, since each bin is multiplied by those at its multiples.
void ZSpectralAnalyzer::Deharmonize(double amount) {
  if (amount <= 1e-10) return;
  const int count = int(magnitudes.size());
  const float loudest = vec::maxAbs(magnitudes.data(), count);
  if (loudest <= 1e-5f) return;
  // All three passes multiply by the original magnitudes, not by bins that an earlier pass has
  // changed.
  copy = magnitudes;
  // The share rises steeply: an amount of 0.1 keeps 0.9^16, about 0.19, and 1 keeps nothing.
  const float kept = float(std::pow(1 - amount, 16)), replaced = 1 - kept;
  for (int harmonic = 2; harmonic <= 4; harmonic++) {
    int bin = 1;
    for (int partner = 1; partner < count; bin++, partner += harmonic)
      magnitudes[bin] *= copy[partner] * replaced + kept;
    magnitudes[0] *= kept;
    // Bins whose partner would lie beyond the spectrum are treated as if it were 0.
    vec::scale(magnitudes.data() + bin, kept, count - bin);
  }
  const float left = vec::maxAbs(magnitudes.data(), count);
  // Brings the loudest bin back to its earlier height, unless so little is left that the division
  // would blow up.
  if (left > 1e-20f) vec::scale(magnitudes.data(), loudest / left, count);
}
