/*
 * Converts between a stored width and its text, looking up the band's type on each call: a width
 * of 0.5 reads "50.0%" or as a Q.
 */
#include "plugin/equalizer/value_q.h"

#include "core/text/formatter.h"
#include "core/values/unit_text.h"
#include "plugin/equalizer/band_point.h"

ZString FormatStandardQText(double width) {
  return Format("{0;.2}", QFromWidth(width));
}

ZString FormatQTextForType(const BandTypeTable& types, int type, double width) {
  return types.GetInfo(type).qAsPercent ? FormatPercents(width) : FormatStandardQText(width);
}

bool ZValueQ::IsPercentage() const {
  return band && types->GetInfo(band->Type).qAsPercent;
}

ZString ZValueQ::FormatNumber(double width) const {
  return IsPercentage() ? FormatPercents(width) : FormatStandardQText(width);
}

std::optional<double> ZValueQ::ReadNumber(const ZString& text) const {
  // Text without a number counts as 0, so this always returns a value.
  const double number = ::ReadNumber(text).value_or(0);
  return IsPercentage() ? number / 100 : WidthFromQ(number);
}
