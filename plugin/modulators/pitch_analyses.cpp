/*
 * Gives listeners of equal sources one shared analysis. Attach hands out an index that the
 * listener passes to Listen and gives back with its next Attach. The first Listen after BeginRound
 * consumes the samples; later ones return the same blocks, which stay until the analysis runs
 * again.
 */
#include "plugin/modulators/pitch_analyses.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int ShortestStep = 20;        // samples from block to block, with the highest accuracy
constexpr double SearchedRate = 48000;  // about

}  // namespace

void ZPitchAnalyses::Prepare(double sampleRate, int longestPiece) {
  // 44100 and 48000 Hz give 1, 96000 gives 2, 192000 gives 4.
  samplesPerMean = std::max(1, static_cast<int>(std::lround(sampleRate / SearchedRate)));
  for (Analysis& analysis : analyses) {
    analysis.fft.SetSampleRate(sampleRate / samplesPerMean);
    analysis.sum = 0;
    analysis.summed = 0;
    analysis.found.reserve(longestPiece / ShortestStep + 1);
  }
}

void ZPitchAnalyses::BeginRound() {
  for (Analysis& analysis : analyses) analysis.isDone = false;
}

int ZPitchAnalyses::Attach(int last, const Source& source) {
  // Released before the search, so that a listener changing its source can reuse its own slot when
  // all others are taken.
  if (last >= 0) analyses[last].listeners--;
  // There are as many as listeners, so one is free when none fits.
  auto next = std::ranges::find_if(analyses, [&](const Analysis& a) { return a.listeners > 0 && a.source == source; });
  if (next == analyses.end()) {
    next = std::ranges::find(analyses, 0, &Analysis::listeners);
    next->source = source;
    next->fft.SetOverlap(source.overlap);
    // The slot may have run for its former source in this round; its blocks must not pass for the
    // new source's.
    next->isDone = false;
  }
  next->listeners++;
  return static_cast<int>(next - analyses.begin());
}

std::span<const ZPitchFFTBase::Block> ZPitchAnalyses::Listen(int index, const float* samples, int frames) {
  Analysis& analysis = analyses[index];
  if (!std::exchange(analysis.isDone, true)) {
    analysis.found.clear();
    // Zeroing `frames` skips the loop below.
    if (samplesPerMean == 1) analysis.Search(samples, std::exchange(frames, 0));
    for (std::array<float, 256> means; frames > 0;)
      analysis.Search(means.data(), TakeMeans(analysis, samples, frames, means));
  }
  return analysis.found;
}

void ZPitchAnalyses::Analysis::Search(const float* samples, int frames) {
  ZPitchFFTBase::Block block;
  // Read comes first in the condition, so input is consumed even when `found` is full; staying
  // within the capacity avoids allocating here.
  while (frames > 0)
    if (fft.Read(samples, frames, block) && found.size() < found.capacity()) found.push_back(block);
}

// Advances the caller's `samples` and `frames`. With 4 samples per mean, 10 frames give two means,
// and the last two samples wait in `sum` for the next piece.
int ZPitchAnalyses::TakeMeans(Analysis& analysis, const float*& samples, int& frames, std::span<float> means) const {
  size_t count = 0;
  for (; frames > 0 && count < means.size(); frames--) {
    analysis.sum += *samples++;
    if (++analysis.summed < samplesPerMean) continue;
    means[count++] = std::exchange(analysis.sum, 0.0f) / static_cast<float>(samplesPerMean);
    analysis.summed = 0;
  }
  return static_cast<int>(count);
}
