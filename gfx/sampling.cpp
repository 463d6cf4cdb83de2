/*
 * Finds out which place of a source picture belongs to which pixel of a target, and mixes
 * neighbouring pixels where a place falls between them. The axes clip the target range to what the
 * source can fill, and At then maps what is left. Both ways of sampling rest on Neighbours, which
 * keeps the places inside the picture.
 */
#include "gfx/sampling.h"

#include <span>

StretchedAxis::StretchedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize)
    : first(toFirst), last(toLast), start(static_cast<float>(sourceFirst)), step(0) {
  if (toFirst > toLast || std::max(sourceFirst, 0) > std::min(sourceLast, sourceSize - 1)) {
    last = first - 1;
    return;
  }
  if (toLast != toFirst)
    step = static_cast<float>(int64_t{sourceLast} - sourceFirst) / static_cast<float>(int64_t{toLast} - toFirst);
  const float inverse = step != 0 ? 1 / step : 0;
  // Source -2..7 of a picture 6 wide on target 0..18 gives step 0.5 and inverse 2. Then first
  // moves to 4, which shows column 0, and last becomes 4 + 5 * 2 = 14, which shows column 5. The
  // left end is cut first because the right one is counted from it.
  if (start < 0) {
    first -= static_cast<int64_t>(start * inverse);
    start = 0;
  }
  if (sourceLast >= sourceSize)
    last = first + static_cast<int64_t>((static_cast<float>(sourceSize - 1) - start) * inverse);
}

RepeatedAxis::RepeatedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize)
    : first(toFirst), last(toLast), start(std::max(sourceFirst, 0)), period(1) {
  // Only the part inside the picture repeats: -3..10 of 8 columns gives start 0 and period 8. When
  // nothing is left the period stays 1, so At cannot divide by 0.
  const int end = std::min(sourceLast, sourceSize - 1);
  if (start <= end)
    period = end - start + 1;
  else
    last = first - 1;
}

namespace {

/// The pixel before a point, the one behind it, and how far the point lies between them.
struct Neighbours {
  // The pixel before stops at size - 2, so that another one follows: position 3 of 4 pixels gives
  // 2, 3 and part 1. With a single pixel both indexes are 0.
  Neighbours(float position, int size)
      : before(std::clamp(static_cast<int>(position), 0, std::max(size - 2, 0))),
        behind(std::min(before + 1, size - 1)),
        part(std::clamp(position - static_cast<float>(before), 0.0f, 1.0f)) {}

  // Initialised in the order of declaration, and the others are computed from before, so it stays
  // first.
  int before, behind;
  float part;
};

}  // namespace

ZColor SampleBilinear(const ZBitmap& image, float x, float y) {
  const Neighbours column(x, image.GetWidth()), row(y, image.GetHeight());
  const auto mix = [](ZColor a, ZColor b, float part) { return Mix(a, b, static_cast<int>(part * 255)); };
  const auto sampleRow = [&](int y) {
    const ZColor* pixels = image.GetRow(y);
    return image.GetWidth() < 2 ? pixels[0] : mix(pixels[column.before], pixels[column.behind], column.part);
  };
  return mix(sampleRow(row.before), sampleRow(row.behind), row.part);
}

LosslessSampler::LosslessSampler(const ZBitmap& image, const std::vector<float>& places) : image(image) {
  int first = image.GetWidth(), last = 0;
  columns.reserve(places.size());
  for (const float place : places) {
    const Neighbours column(place, image.GetWidth());
    columns.push_back({column.before, column.behind, column.part});
    first = std::min(first, column.before);
    last = std::max(last, column.behind);
  }
  firstMixed = first;
  mixed.resize(static_cast<size_t>(std::max(last - first + 1, 0)));
}

// Has to run before Fetch, which reads only the row mixed here.
void LosslessSampler::SetRow(float y) {
  if (y == row) return;
  row = y;
  const Neighbours rows(y, image.GetHeight());
  const ZColor* upper = image.GetRow(rows.before) + firstMixed;
  const ZColor* lower = image.GetRow(rows.behind) + firstMixed;
  for (size_t i = 0; i < mixed.size(); ++i) {
    // Alpha is part of the weight. Blue 200 at alpha 255, halfway to a transparent pixel, gives
    // 200 * 127.5 and alpha 127.5; Fetch divides the two and gets 200 back, with alpha 128.
    const float above = static_cast<float>(upper[i].alpha) * (1 - rows.part);
    const float below = static_cast<float>(lower[i].alpha) * rows.part;
    const auto mix = [=](uint8_t a, uint8_t b) {
      return static_cast<float>(a) * above + static_cast<float>(b) * below;
    };
    mixed[i] = {mix(upper[i].blue, lower[i].blue), mix(upper[i].green, lower[i].green), mix(upper[i].red, lower[i].red),
                above + below};
  }
}

void LosslessSampler::Fetch(ZColor* to, int first, int count) const {
  for (const Column& column : std::span(columns).subspan(first, count)) {
    const Channels &before = mixed[column.before - firstMixed], &behind = mixed[column.behind - firstMixed];
    Channels mean;
    for (int i = 0; i < 4; ++i) mean[i] = before[i] * (1 - column.part) + behind[i] * column.part;
    // Where alpha is 0 there is no colour to recover; a scale of 0 avoids the division and gives
    // transparent black.
    const float alpha = mean[3], scale = alpha > 0 ? 1 / alpha : 0;
    const auto round = [](float value) { return static_cast<uint8_t>(static_cast<int>(value + 0.5f)); };
    *to++ = {round(mean[2] * scale), round(mean[1] * scale), round(mean[0] * scale), round(alpha)};
  }
}
