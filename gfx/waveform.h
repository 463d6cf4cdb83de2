#pragma once

#include <functional>
#include <span>

#include "gfx/bitmap.h"

/// How loud and soft samples stand along the axis of values.
enum class ZWaveformScale { Linear, Absolute, Square, Decibels90, Decibels120, Other };

struct ZWaveformView {
  int first = 0, last = 0;          // samples, both included; held to what there is
  float minimum = -1, maximum = 1;  // values after scaling
  bool vertical = false;            // the samples run upwards instead of to the right
  ZWaveformScale scale = ZWaveformScale::Linear;
  std::function<double(double sample)> height;  // of the scale Other: 0 to 1
};

/// Paints sound into a bitmap, over what is there, and then softens it all. Channels are as long as the first; they
/// alternate between the two colours, beginning with `even`. Throws "Bitmap is not initialized.".
void RenderAudioImage(std::span<const std::span<const float>> channels, ZBitmap& bitmap, const ZWaveformView& view,
                      ZColor odd, ZColor even);
