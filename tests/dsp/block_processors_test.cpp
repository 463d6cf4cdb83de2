/*
 * Runs every kind of BlockProcessor over spectra of five bins and compares the outcome with values
 * worked out beside it. A processor comes from Make, is set up before its first block, takes one
 * block per AddBlock and hands out its state through GetResult, which Result wraps in a vector.
 */
#include "dsp/analysis/block_processors.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/dsp/signals.h"

namespace {

constexpr int Bins = 5;

std::vector<float> Result(const BlockProcessor& processor) {
  std::vector<float> result(Bins);
  processor.GetResult(result.data());
  return result;
}

}  // namespace

TEST(BlockProcessors, WithoutASpectrumThereIsSilence) {
  // Indexed by kind, so the order follows the enum. The first block must replace this floor
  // completely: after one loud block the result is 3, not a mix of both.
  const float expected[] = {-23.02585f, -23.02585f, -400, -400};
  for (int kind = 0; kind < BlockProcessorKinds; kind++) {
    auto processor = BlockProcessor::Make(BlockProcessorKind(kind));
    processor->Setup(Bins, 43, 0.1);
    EXPECT_EQ(Result(*processor), std::vector<float>(Bins, expected[kind])) << kind;
    const std::vector<float> loud(Bins, 3);
    processor->AddBlock(loud.data());
    EXPECT_EQ(Result(*processor), loud) << kind;
    processor->Setup(Bins, 43, 0.1);
    EXPECT_EQ(Result(*processor), loud) << kind << " stays after the same set-up";
    processor->Reset();
    EXPECT_EQ(Result(*processor), std::vector<float>(Bins, expected[kind])) << kind;
  }
}

TEST(BlockProcessors, AverageIsTheMeanOfTheLastBlocks) {
  // Blocks that the time takes, and how many of the last ones may count: beyond 256 the history is coarser.
  const struct {
    double blocks;
    int fewest, most;
  } cases[] = {{0.3, 1, 1}, {1, 1, 1}, {4.3, 4, 4}, {256, 256, 256}, {689, 680, 689}, {11025, 10950, 11025}};
  for (const auto& c : cases) {
    auto processor = BlockProcessor::Make(BlockProcessorKind::Average);
    // The arguments multiply to the window in blocks: 4.3 * 2 * 0.5 = 4.3, of which 4 whole blocks
    // count. 0.3 still leaves one.
    processor->Setup(Bins, c.blocks * 2, 0.5);
    const int total = c.most * 3 + 7;
    const std::vector<float> noise = Noise(total * Bins);
    for (int i = 0; i < total; i++) processor->AddBlock(noise.data() + i * Bins);
    const std::vector<float> result = Result(*processor);

    double best = INFINITY;
    for (int length = c.fewest; length <= c.most; length++) {
      // One length has to fit all five bins, so the largest error among the bins counts for it.
      double worst = 0;
      for (int bin = 0; bin < Bins; bin++) {
        double sum = 0;
        for (int i = total - length; i < total; i++) sum += noise[i * Bins + bin];
        worst = std::max(worst, std::abs(sum / length - result[bin]));
      }
      best = std::min(best, worst);
    }
    EXPECT_LT(best, 1e-6) << c.blocks;
  }
}

TEST(BlockProcessors, MaximumFallsByOneASecond) {
  auto falling = BlockProcessor::Make(BlockProcessorKind::Maximum);
  auto lasting = BlockProcessor::Make(BlockProcessorKind::MaximumInfinite);
  const std::vector<float> loud(Bins, -1), quiet(Bins, -9);
  for (BlockProcessor* processor : {falling.get(), lasting.get()}) {
    processor->Setup(Bins, 10, 0.1);
    processor->AddBlock(loud.data());
    for (int i = 0; i < 20; i++) processor->AddBlock(quiet.data());
  }
  // Twenty quiet blocks at ten a second are 2 seconds: -1 falls to -3, still above the -9 coming
  // in.
  EXPECT_NEAR(Result(*falling)[0], -3, 1e-5);
  EXPECT_EQ(Result(*lasting)[0], -1);
}
