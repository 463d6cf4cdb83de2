#include <cmath>

#include "dsp/analysis/spectral_analyzer.h"
#include "dsp/math/vector_math.h"
#include "dsp/math/vector_ops.h"

// The way of a sample to the spectra:
//
//     ring -> low-pass, every 2nd (only above 100 kHz) -> block of level 0 -> window, transform -> block processors
//                                                              | low-pass, every 2nd
//                                                         block of level 1 -> ...

namespace {

constexpr int PieceSize = 1024;

/// Moves every `factor`th sample to the front and returns their number. `skip` are left out first; what the next piece
/// has to leave out comes back in it.
int KeepEvery(int factor, float* samples, int count, int& skip) {
  int kept = 0, next = skip;
  for (; next < count; next += factor) samples[kept++] = samples[next];
  skip = next - count;
  return kept;
}

}  // namespace

void ZSpectralAnalyzer::AddSamples(BlockProcessorSet& set, const float* samples, int count) {
  ZSynchronizerGuard hold(lock);
  float piece[PieceSize];
  for (int done = 0; done < count; done += PieceSize) {
    const int now = std::min(PieceSize, count - done);
    vec::copy(piece, samples + done, now);
    AddToInput(set, piece, now, set.hop);
  }
}

void ZSpectralAnalyzer::AddWaitingSamples(BlockProcessorSet& set) {
  for (int waiting = set.ring.GetWaiting(); waiting > 0;) {
    // Held for a piece at a time, so that others get their turn.
    ZSynchronizerGuard hold(lock);
    // The largest blocks can overlap so often that no processor keeps up. They do it less, then; all samples still
    // count. What overlaps up to 64 times is never too much.
    const bool isLate = set.ring.GetWaiting() > ZSampleRing::Capacity / 4;
    float piece[PieceSize];
    const int count = set.ring.Read(piece, PieceSize);
    if (count == 0) return;
    AddToInput(set, piece, count, isLate ? std::max(set.hop, set.blockSize / 64) : set.hop);
    waiting -= count;
  }
}

void ZSpectralAnalyzer::AddToInput(BlockProcessorSet& set, float* samples, int count, int hop) {
  if (!IsReady(set)) return;
  vec::makeFinite(samples, count);
  if (decimation > 1) {
    ZAudioFilters::RunBiquadCascade(inputLowPass.Sections(), set.inputLowPass, samples, samples, count);
    count = KeepEvery(decimation, samples, count, set.inputPhase);
  }
  AddToLevel(set, 0, samples, count, hop);
}

void ZSpectralAnalyzer::AddToLevel(BlockProcessorSet& set, int index, const float* samples, int count, int hop) {
  BlockProcessorSet::Level& level = set.levels[index];
  while (count > 0) {
    const int now = std::min(set.blockSize - level.fill, count);
    vec::copy(level.samples.data() + level.fill, samples, now);
    level.fill += now;
    samples += now;
    count -= now;
    if (level.fill == set.blockSize) AnalyzeBlock(set, index, hop);
  }
}

void ZSpectralAnalyzer::PassToNextLevel(BlockProcessorSet& set, int index, int hop) {
  BlockProcessorSet::Level& level = set.levels[index];
  while (level.passedOn < set.blockSize) {
    float piece[PieceSize];
    const int count = std::min(PieceSize, set.blockSize - level.passedOn);
    ZAudioFilters::RunBiquadCascade(levelLowPass.Sections(), level.lowPass, level.samples.data() + level.passedOn,
                                    piece, count);
    level.passedOn += count;
    int phase = 0;  // blocks and hops are even
    AddToLevel(set, index + 1, piece, KeepEvery(2, piece, count, phase), hop);
  }
}

void ZSpectralAnalyzer::AnalyzeBlock(BlockProcessorSet& set, int index, int hop) {
  BlockProcessorSet::Level& level = set.levels[index];
  if (set.configuration.multiLevel && index < BlockProcessorSet::Levels - 1) PassToNextLevel(set, index, hop);

  const int size = set.blockSize, length = int(window.values.size()), bins = size / 2;
  vec::multiply(block.data(), level.samples.data(), window.values.data(), length, 1 / window.sum);
  vec::zero(block.data() + length, size - length);
  transform.forward(block.data());
  block[1] = 0;  // the term at half the sample rate
  vec::magnitudes(magnitudes.data(), block.data(), bins);
  if (!isComparing) IsolatePeaks();
  vec::multiply(block.data(), magnitudes.data(), magnitudes.data(), bins);  // the powers
  if (set.configuration.scale == SpectrumScale::Logarithms) {
    vec::raiseBelow(magnitudes.data(), 1e-10f, bins);
    vec::log(magnitudes.data(), bins);
  }
  for (int kind = 0; kind < BlockProcessorKinds; kind++)
    if (const auto& processor = level.processors[kind])
      processor->AddBlock((set.configuration.TakesPowers(BlockProcessorKind(kind)) ? block : magnitudes).data());

  vec::move(level.samples.data(), level.samples.data() + hop, size - hop);
  level.fill = level.passedOn = size - hop;
  if (index > 0) return;
  for (BlockProcessorSet::Listener* listener : set.listeners) listener->OnSpectrum(set);
}

// Takes off what lies between the peaks. Their neighbours stay: the display reads between the lines.
void ZSpectralAnalyzer::IsolatePeaks() {
  const double amount = std::min(peakDetection.Get(), 1.0);
  if (amount <= 1e-20) return;
  const int count = int(magnitudes.size());
  float* const m = magnitudes.data();
  const float least =
      float(std::pow(10, std::clamp(peakDetectionThreshold.Get(), -100.0, 0.0) * 0.05)) * vec::maxAbs(m, count);
  const float rest = float(std::pow(1e-6, amount));
  int done = 0;
  for (int i = 2; i < count - 2; i++) {
    if (!(m[i] > least && m[i - 1] < m[i] && m[i + 1] < m[i] && m[i - 2] < m[i - 1] && m[i + 2] < m[i + 1])) continue;
    vec::scale(m + done, rest, i - 1 - done);
    done = i + 2;
  }
  vec::scale(m + done, rest, count - done);
}
