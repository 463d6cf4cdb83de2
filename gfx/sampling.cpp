#include "gfx/sampling.h"

#include <algorithm>

StretchedAxis::StretchedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize)
    : first(toFirst), last(toLast), start(static_cast<float>(sourceFirst)), step(0) {
  if (toFirst > toLast || sourceFirst > sourceLast || sourceFirst >= sourceSize || sourceLast < 0) {
    last = first - 1;
    return;
  }
  if (toLast != toFirst)
    step = static_cast<float>(int64_t{sourceLast} - sourceFirst) / static_cast<float>(int64_t{toLast} - toFirst);
  const float inverse = step != 0 ? 1 / step : 0;
  if (start < 0) {
    first -= static_cast<int64_t>(start * inverse);
    start = 0;
  }
  if (sourceLast >= sourceSize)
    last = first + static_cast<int64_t>((static_cast<float>(sourceSize - 1) - start) * inverse);
}

RepeatedAxis::RepeatedAxis(int toFirst, int toLast, int sourceFirst, int sourceLast, int sourceSize)
    : first(toFirst), last(toLast), start(std::max(sourceFirst, 0)) {
  period = std::min(sourceLast, sourceSize - 1) - start + 1;
  if (period < 1) last = first - 1;
}

namespace {

/// The pixel before a point, the one behind it, and how far the point lies between them.
struct Neighbours {
  Neighbours(float position, int size)
      : before(std::clamp(static_cast<int>(position), 0, std::max(size - 2, 0))),
        behind(std::min(before + 1, size - 1)),
        part(std::clamp(position - static_cast<float>(before), 0.0f, 1.0f)) {}

  int before, behind;
  float part;
};

template <class Channel>
ZColor EachByte(Channel&& channel) {
  return {channel(&ZColor::red), channel(&ZColor::green), channel(&ZColor::blue), channel(&ZColor::alpha)};
}

}  // namespace

ZColor SampleBilinear(const ZBitmap& image, float x, float y) {
  const Neighbours column(x, image.GetWidth()), row(y, image.GetHeight());
  const auto mix = [](ZColor a, ZColor b, float part) {
    const int weight = static_cast<int>(part * 255);
    return EachByte(
        [=](auto byte) { return static_cast<uint8_t>((a.*byte * (255 - weight) + b.*byte * weight) >> 8); });
  };
  const auto sampleRow = [&](int y) {
    const ZColor* pixels = image.GetRow(y);
    return image.GetWidth() < 2 ? pixels[0] : mix(pixels[column.before], pixels[column.behind], column.part);
  };
  return mix(sampleRow(row.before), sampleRow(row.behind), row.part);
}

ZColor SampleExactly(const ZBitmap& image, float x, float y) {
  const Neighbours column(x, image.GetWidth()), row(y, image.GetHeight());
  const ZColor* upper = image.GetRow(row.before);
  const ZColor* lower = image.GetRow(row.behind);
  const ZColor pixels[] = {upper[column.before], upper[column.behind], lower[column.before], lower[column.behind]};

  // Weights that add up to 65536, then held back by the alphas.
  const auto right = static_cast<uint32_t>(column.part * 256 + 0.5f),
             below = static_cast<uint32_t>(row.part * 256 + 0.5f);
  uint32_t weights[] = {(256 - right) * (256 - below), right * (256 - below), (256 - right) * below, right * below};
  uint32_t sum = 0;
  for (int i = 0; i < 4; ++i) sum += weights[i] *= pixels[i].alpha;
  if (sum == 0) return {0, 0, 0, 0};
  const auto mix = [&](auto byte) {
    uint64_t total = sum / 2;
    for (int i = 0; i < 4; ++i) total += uint64_t{weights[i]} * (pixels[i].*byte);
    return static_cast<uint8_t>(total / sum);
  };
  return {mix(&ZColor::red), mix(&ZColor::green), mix(&ZColor::blue), static_cast<uint8_t>((sum + 32768) >> 16)};
}
