#include "dsp/analysis/block_processors.h"

#include <cmath>

#include "dsp/math/clones.h"
#include "dsp/math/vector_ops.h"

namespace {

constexpr float Silence = -23.02585f;  // -200 dB
constexpr float EmptyHold = -400;

BRENVIK_CLONES void AddToSum(double* sum, const float* spectrum, int count) {
  for (int i = 0; i < count; i++) sum[i] += spectrum[i];
}

// The sum of a history changes by exactly what an entry does, so rounding never adds up.

BRENVIK_CLONES void ReplaceEntry(double* sum, float* entry, const float* spectrum, int count) {
  for (int i = 0; i < count; i++) {
    sum[i] += double(spectrum[i]) - entry[i];
    entry[i] = spectrum[i];
  }
}

BRENVIK_CLONES void ExtendEntry(double* sum, float* entry, const float* spectrum, int count) {
  for (int i = 0; i < count; i++) {
    const float longer = entry[i] + spectrum[i];
    sum[i] += double(longer) - entry[i];
    entry[i] = longer;
  }
}

BRENVIK_CLONES void ScaleSum(float* result, const double* sum, double scale, int count) {
  for (int i = 0; i < count; i++) result[i] = float(sum[i] * scale);
}

void GetMean(float* result, const std::vector<double>& sum, int64_t blocks) {
  if (blocks > 0)
    ScaleSum(result, sum.data(), 1.0 / double(blocks), int(sum.size()));
  else
    vec::fill(result, Silence, int(sum.size()));
}

/// The history has at most 256 entries, and fewer where they are so large that they would take many megabytes. Where
/// the time takes more blocks, an entry is the sum of several, and the average reaches back by up to an entry more or
/// less.
class Average final : public BlockProcessor {
 public:
  void Setup(int bins, double blocksPerSecond, double seconds) override {
    const int wanted = std::max(1, int(std::min(blocksPerSecond * seconds, 1e9)));
    const int mostEntries = std::clamp(MostValues / std::max(bins, 1), 16, 256);
    const int nextGroup = (wanted - 1) / mostEntries + 1, nextEntries = wanted / nextGroup;
    if (int(sum.size()) == bins && nextGroup == group && nextEntries == entries) return;
    group = nextGroup;
    entries = nextEntries;
    sum.resize(bins);
    history.resize(size_t(bins) * entries);
    history.shrink_to_fit();
    Reset();
  }

  void Reset() override {
    std::fill(sum.begin(), sum.end(), 0);
    std::fill(history.begin(), history.end(), 0);
    position = inEntry = blocks = 0;
  }

  void AddBlock(const float* spectrum) override {
    float* entry = history.data() + size_t(position) * sum.size();
    if (inEntry == 0) {
      if (blocks == entries * group) blocks -= group;
      ReplaceEntry(sum.data(), entry, spectrum, int(sum.size()));
    } else {
      ExtendEntry(sum.data(), entry, spectrum, int(sum.size()));
    }
    blocks++;
    if (++inEntry < group) return;
    inEntry = 0;
    position = (position + 1) % entries;
  }

  void GetResult(float* result) const override { GetMean(result, sum, blocks); }

 private:
  static constexpr int MostValues = 1 << 20;

  std::vector<double> sum;     // of the whole history
  std::vector<float> history;  // one entry behind the other
  int group = 0;               // blocks an entry
  int entries = 0;
  int position = 0;  // the entry that is being written
  int inEntry = 0;   // blocks that it holds, 0 while it is still the oldest one
  int blocks = 0;    // in the sum
};

class AverageInfinite final : public BlockProcessor {
 public:
  void Setup(int bins, double, double) override {
    if (int(sum.size()) == bins) return;
    sum.resize(bins);
    Reset();
  }
  void Reset() override {
    std::fill(sum.begin(), sum.end(), 0);
    blocks = 0;
  }
  void AddBlock(const float* spectrum) override {
    AddToSum(sum.data(), spectrum, int(sum.size()));
    blocks++;
  }
  void GetResult(float* result) const override { GetMean(result, sum, blocks); }

 private:
  std::vector<double> sum;
  int64_t blocks = 0;
};

class Maximum final : public BlockProcessor {
 public:
  explicit Maximum(bool falls) : falls(falls) {}

  void Setup(int bins, double blocksPerSecond, double) override {
    fall = falls ? float(-1 / blocksPerSecond) : 0;
    if (int(held.size()) == bins) return;
    held.resize(bins);
    Reset();
  }
  void Reset() override { std::fill(held.begin(), held.end(), EmptyHold); }
  void AddBlock(const float* spectrum) override {
    if (falls) vec::addConstant(held.data(), fall, int(held.size()));
    vec::maximum(held.data(), spectrum, int(held.size()));
  }
  void GetResult(float* result) const override { vec::copy(result, held.data(), int(held.size())); }

 private:
  const bool falls;
  float fall = 0;  // a block
  std::vector<float> held;
};

}  // namespace

std::unique_ptr<BlockProcessor> BlockProcessor::Make(BlockProcessorKind kind) {
  switch (kind) {
    case BlockProcessorKind::Average:
      return std::make_unique<Average>();
    case BlockProcessorKind::AverageInfinite:
      return std::make_unique<AverageInfinite>();
    default:
      return std::make_unique<Maximum>(kind == BlockProcessorKind::Maximum);
  }
}
