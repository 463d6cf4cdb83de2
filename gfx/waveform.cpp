/*
 * Draws the chosen samples of each channel over the whole bitmap, one channel on top of the other,
 * then softens the result. Channel picks the method by density: with more samples than pixels it
 * draws one stroke per pixel, else lines between samples. Both turn values into pixels through
 * GetPlace, which applies the view's scale and range.
 */
#include "gfx/waveform.h"

#include <cmath>

#include "core/base/exception.h"
#include "gfx/bitmap_adjust.h"
#include "gfx/drawer.h"
#include "gfx/span_ops.h"

namespace {

constexpr uint8_t ImageAlpha = 240;

double Scale(double value, const ZWaveformView& view) {
  const double size = std::abs(value);
  // Full scale gives 1 and the bottom of the range 0: with 90 decibels, 0.1 is -20 / 90 + 1, about
  // 0.78. The limits below are where this reaches 0, which also keeps zero away from the
  // logarithm.
  const auto decibels = [size](double range) { return 20 * std::log10(size) / range + 1; };
  switch (view.scale) {
    case ZWaveformScale::Absolute:
      return size;
    case ZWaveformScale::Square:
      return value * value;
    case ZWaveformScale::Decibels90:
      return size < 3.16227766e-5 ? 0 : decibels(90);
    case ZWaveformScale::Decibels120:
      return size < 1e-6 ? 0 : decibels(120);
    case ZWaveformScale::Other:
      return view.height ? view.height(value) : 0;
    default:
      return value;
  }
}

/// One channel of a picture. A place is a pixel along the samples and one along the values.
class Channel {
 public:
  Channel(ZBitmap& bitmap, const ZWaveformView& view, std::span<const float> samples, ZColor color)
      : bitmap(bitmap),
        view(view),
        samples(samples),
        color(color),
        length(view.vertical ? bitmap.GetHeight() : bitmap.GetWidth()),
        height(view.vertical ? bitmap.GetWidth() : bitmap.GetHeight()) {}

  void Draw() {
    if (std::ssize(samples) > length)
      DrawDense();
    else
      DrawSparse();
  }

 private:
  // The maximum lies at place 0, the minimum at height, one beyond the last pixel. For -1 to 1 on
  // 100 pixels, 0 lands at 50.
  int GetPlace(double value) const {
    const double place = (view.maximum - Scale(value, view)) * height / (view.maximum - view.minimum);
    // Converting a double that doesn't fit an int is undefined, hence the limits; fmax turns NaN
    // into the lower one.
    return static_cast<int>(std::fmin(std::fmax(place, -1e9), 1e9));  // also what isn't finite
  }

  /// Samples that share a pixel are a stroke from the lowest to the highest, joined with the stroke before.
  void DrawDense() {
    float lastLow = 0, lastHigh = 0;
    int64_t taken = 0;
    for (int i = 0; i < length; ++i) {
      // With more samples than pixels no piece is empty, which dereferencing the minimum and
      // maximum relies on. Ten samples on four pixels end at 2, 5, 7 and 10.
      const int64_t end = (i + int64_t{1}) * std::ssize(samples) / length;
      const auto [low, high] = std::minmax_element(samples.begin() + taken, samples.begin() + end);
      taken = end;
      // After a stroke from 0.1 to 0.2, samples from 0.5 to 0.6 give one from 0.2 to 0.6, so no
      // gap shows. The first stroke is joined to zero.
      const float joinedLow = std::min(std::max(*low, -1.0f), lastHigh);
      const float joinedHigh = std::max(std::min(*high, 1.0f), lastLow);
      // The other scales fold negative values upwards. A stroke across zero then reaches from its
      // louder end to the base: -0.5 to 0.2 is drawn from the place of 0.5 down.
      if (view.scale == ZWaveformScale::Linear || joinedLow >= 0 || joinedHigh <= 0)
        DrawStroke(i, GetPlace(joinedHigh), GetPlace(joinedLow));
      else
        DrawStroke(i, GetPlace(std::max(-joinedLow, joinedHigh)), height - 1);
      lastLow = joinedLow;
      lastHigh = joinedHigh;
    }
  }

  void DrawStroke(int i, int from, int to) {
    const SpanOps& modulate = *GetSpanOps(ZColorOp::Modulate);
    // Folded negative values arrive in reverse order, and an inclusive rectangle needs the smaller
    // edge first.
    const int low = std::min(from, to), high = std::max(from, to);
    const ZRect stroke = view.vertical ? ZRect{low, length - 1 - i, high, length - 1 - i} : ZRect{i, low, i, high};
    const ZRect part = stroke.Intersect(bitmap.GetClipRect());
    for (int y = part.top; y <= part.bottom; ++y) {
      for (int x = part.left; x <= part.right; ++x) {
        ZColor& pixel = bitmap.GetRow(y)[x];
        modulate.fill(&pixel, 1, color, color.alpha);
        // Replaces whatever alpha the modulation left, so that strokes carry the same alpha as the
        // colour of DrawSparse.
        pixel.alpha = ImageAlpha;
      }
    }
  }

  /// Lines from sample to sample, from the middle on; a single sample is a level line.
  void DrawSparse() {
    ZDrawer drawer(bitmap);
    const ZColor written(color.red, color.green, color.blue, ImageAlpha);
    const auto getPoint = [this](int64_t along, int place) {
      const auto i = static_cast<int>(along);
      return view.vertical ? ZPoint{place, i} : ZPoint{i, place};
    };
    const int64_t count = std::ssize(samples);
    // Handled apart because the spacing below divides by count - 1.
    if (count == 1) {
      drawer.MoveTo(getPoint(0, GetPlace(samples[0])));
      return drawer.LineTo(getPoint(length, GetPlace(samples[0])), written, ZColorOp::Copy);
    }
    drawer.MoveTo(getPoint(view.vertical ? length - 1 : 0, height / 2));
    for (int64_t j = 0; j < count; ++j) {
      // Five samples on 100 pixels stand at 0, 25, 50, 75 and 100. Upright, the order is mirrored,
      // so the first sample is at the bottom.
      const int64_t along = (view.vertical ? count - 1 - j : j) * length / (count - 1);
      drawer.LineTo(getPoint(along, GetPlace(samples[j])), written, ZColorOp::Copy);
    }
  }

  ZBitmap& bitmap;
  const ZWaveformView& view;
  const std::span<const float> samples;
  const ZColor color;
  const int length, height;  // along the samples and along the values
};

}  // namespace

void RenderAudioImage(std::span<const std::span<const float>> channels, ZBitmap& bitmap, const ZWaveformView& view,
                      ZColor odd, ZColor even) {
  if (bitmap.IsEmpty()) throw ZException("Bitmap is not initialized.");
  if (channels.empty() || channels[0].empty()) return;
  // The range is held to the first channel and used for all, so none may be shorter. An empty
  // range draws nothing, but the bitmap is still softened.
  const int64_t first = std::max(view.first, 0), last = std::min<int64_t>(view.last, std::ssize(channels[0]) - 1);
  if (first <= last && view.maximum != view.minimum) {
    for (size_t k = 0; k < channels.size(); ++k)
      Channel(bitmap, view, channels[k].subspan(first, last - first + 1), k % 2 ? odd : even).Draw();
  }
  Soften(bitmap, 0.2f);
}
