// The signal generator's built-in shapes by name, and a position between them as text and as an editable value.
#pragma once

#include "core/values/enum_catalogue.h"
#include "core/values/unit_text.h"
#include "core/values/value_number.h"

/// Adjacent shapes are crossfaded. Their names and formulas: signal_shapes.cpp.
enum class ZSignalGeneratorShape {
  Exponential,
  Triangle,
  SinePower8,
  SinePower4,
  SineSquare,
  Sine,
  Harmonics,
  MoreHarmonics,
  Disharmonics,
  SineSquareRoot,
  Sine4Root,
  Rectangle,
  Saw,
  FullSaw,
  Noise,
  Mess
};
const ZEnumNames& NamesOf(ZSignalGeneratorShape);

/// A position between the signal generator's shapes, 0 to 15: 5 is "Sine", 5.25 "75% Sine, 25% Harmonics".
ZString FormatSignalGeneratorShape(double position);
std::optional<double> ReadSignalGeneratorShape(const ZString& text);
inline constexpr ZUnit SignalGeneratorShapeUnit{FormatSignalGeneratorShape, ReadSignalGeneratorShape};

/// A position between the signal generator's shapes.
class ZValueSignalGeneratorShape : public ZValueNumber<double> {
 public:
  explicit ZValueSignalGeneratorShape(ZValueStorage<double> storage = 5, double minimum = 0, double maximum = 15)
      : ZValueNumber(storage, minimum, maximum, &SignalGeneratorShapeUnit) {}

  /// Of all shapes, whatever the range.
  ZString GetTextOf(double position) const override { return FormatSignalGeneratorShape(position * 15); }
};
