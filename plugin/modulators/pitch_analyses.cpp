#include "plugin/modulators/pitch_analyses.h"

#include <algorithm>

namespace {

constexpr int ShortestStep = 20;  // samples from block to block, with the highest accuracy

}  // namespace

void ZPitchAnalyses::Prepare(double sampleRate, int longestPiece) {
  for (Analysis& analysis : analyses) {
    analysis.fft.SetSampleRate(sampleRate);
    analysis.found.reserve(longestPiece / ShortestStep + 1);
  }
}

void ZPitchAnalyses::BeginRound() {
  for (Analysis& analysis : analyses) analysis.isDone = false;
}

int ZPitchAnalyses::Attach(int last, const Source& source) {
  if (last >= 0) analyses[last].listeners--;
  // There are as many as listeners, so one is free when none fits.
  auto next = std::ranges::find_if(analyses, [&](const Analysis& a) { return a.listeners > 0 && a.source == source; });
  if (next == analyses.end()) {
    next = std::ranges::find(analyses, 0, &Analysis::listeners);
    next->source = source;
    next->fft.SetOverlap(source.overlap);
    next->isDone = false;
  }
  next->listeners++;
  return static_cast<int>(next - analyses.begin());
}

std::span<const ZPitchFFTBase::Block> ZPitchAnalyses::Listen(int index, const float* samples, int frames) {
  Analysis& analysis = analyses[index];
  if (!std::exchange(analysis.isDone, true)) {
    analysis.found.clear();
    ZPitchFFTBase::Block block;
    while (frames > 0)
      if (analysis.fft.Read(samples, frames, block) && analysis.found.size() < analysis.found.capacity())
        analysis.found.push_back(block);
  }
  return analysis.found;
}
