// Names and display texts of envelope points.

#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "dsp/envelopes/envelope.h"

// The parameter has no name because only its type matters: it selects this overload. Each text's
// place in the list ties it to an enumerator, so the order must not change.
const ZEnumNames& NamesOf(ZEnvelopePointType) {
  static constexpr const char* names[] = {"Mode 1",   "Mode 2", "Mode 3", "Free 1", "Double 1",  "Smooth 1",
                                          "Smooth 2", "Stairs", "Pulses", "Saw",    "Triangles", "Sines"};
  return EnumTable<names>;
}

const ZEnumNames& NamesOf(ZEnvelopeSmoothingType) {
  static constexpr const char* names[] = {"Mode 1", "Mode 2"};
  return EnumTable<names>;
}

// Mode and double types show the signed curvature as a percentage, the repeating ones a count.
// Types that no case names get an empty text.
ZString FormatEnvelopePointShape(ZEnvelopePointType type, double curvature, double curvatureX) {
  const auto count = [&](const char* one, const char* many) {
    // Squaring drops the sign: 0.5 and -0.5 both give 0.25 * 64 = 16. A curvature near 0 rounds to
    // 0 and is shown as one.
    const int number = RoundHalfUp(curvature * curvature * 64);
    return number <= 1 ? ZString(one) : Format(many, number);
  };
  switch (type) {
    case ZEnvelopePointType::Mode1:
    case ZEnvelopePointType::Mode2:
    case ZEnvelopePointType::Mode3:
    case ZEnvelopePointType::Double1:
      return Format("{0}%", RoundHalfUp(curvature * 100));
    case ZEnvelopePointType::Free1:
      // Horizontal comes first: curvatureX 0.25 and curvature -0.5 give "25% x -50%".
      return Format("{0}% x {1}%", RoundHalfUp(curvatureX * 100), RoundHalfUp(curvature * 100));
    case ZEnvelopePointType::Stairs:
      return count("1 stair", "{0} stairs");
    case ZEnvelopePointType::Pulses:
      return count("1 pulse", "{0} pulses");
    case ZEnvelopePointType::Saw:
      return count("1 tooth", "{0} teeth");
    case ZEnvelopePointType::Triangles:
      return count("1 triangle", "{0} triangles");
    case ZEnvelopePointType::Sines:
      return count("1 wave", "{0} waves");
    default:
      return {};
  }
}
