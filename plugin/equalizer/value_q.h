#pragma once

#include "core/values/value_number.h"

struct BandPoint;
class BandTypeTable;

/// "0.71": the Q of a width.
ZString FormatStandardQText(double width);
/// The same, or "50.0%" for the types whose width sets an order.
ZString FormatQTextForType(const BandTypeTable& types, int type, double width);

/// The width of a band, shown and typed as its type has it.
///
///     ZValueQ q(&band.Q, DynamicBandTypes, &band);
class ZValueQ : public ZValueNumber<double> {
 public:
  /// `band` outlives the value. Without one it always is a Q.
  explicit ZValueQ(ZValueStorage<double> width) : ZValueNumber(width, 0, 1) {}
  ZValueQ(ZValueStorage<double> width, const BandTypeTable& types, const BandPoint* band)
      : ZValueNumber(width, 0, 1), types(&types), band(band) {}

 protected:
  ZString FormatNumber(double width) const override;
  std::optional<double> ReadNumber(const ZString& text) const override;

 private:
  bool IsPercentage() const;

  const BandTypeTable* types = nullptr;
  const BandPoint* band = nullptr;
};
