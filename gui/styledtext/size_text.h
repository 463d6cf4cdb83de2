#pragma once

#include "gfx/style_enums.h"

/// The width or height of an object in styled text: "120" pixels, "50%", or the name of a style metric.
struct ZSizeText {
  enum class Kind { Pixels, Percents, Metric };

  /// Empty is 0 pixels.
  static ZSizeText Parse(const ZString& text);

  /// False for 0 pixels and 0 %, which ask for nothing.
  bool IsSet() const { return value != 0 || kind == Kind::Metric; }

  Kind kind = Kind::Pixels;
  int value = 0;
  ZStyleMetric metric = ZStyleMetric::DefLayoutSpace;
};
