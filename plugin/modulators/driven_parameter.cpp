/*
 * Turns a control value into a parameter value and keeps the settings that this needs. Map sends
 * the value through the optional curve, then ApplyRangeMode places it within the range, taken from
 * this entry or from the first of the list. Store writes and reads the same fields in one pass,
 * with the record telling the direction. The curve and the computer built from it have to change
 * together.
 */
#include "plugin/modulators/driven_parameter.h"

#include "core/base/exception.h"
#include "core/io/hexa.h"
#include "core/values/unit_text.h"
#include "dsp/envelopes/envelope_xml.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/parameters/store_fields.h"

double ApplyRangeMode(double x, double value, double maxValue, double range, ZRangeMode mode, bool invert) {
  if (invert) x = -x;
  const double half = range / 2;
  const double upwards = (x + 1) / 2;
  switch (mode) {
    case ZRangeMode::UpAndDown:
      return value + x * std::min({half, value, 1 - value});
    case ZRangeMode::FullRange:
      // The middle moves until the whole range fits into 0 to 1. With value 0.9 and range 0.5 it
      // becomes 0.75, and the parameter runs from 0.5 to 1.
      return std::max(half, std::min(value, 1 - half)) + x * half;
    case ZRangeMode::UpOnly:
      return value + upwards * std::min(range, 1 - value);
    case ZRangeMode::DownOnly:
      return value - upwards * std::min(range, value);
    case ZRangeMode::Interval:
      // The range is not used here. A maxValue below value makes the movement go downwards.
      return value + upwards * (maxValue - value);
  }
  return value;
}

ZValueRangeParameters::ZValueRangeParameters(const ZParameterTexts& texts)
    : Value(MakeNumberParameter("Value", "", "", 0, 1, 0.5)),
      MaxValue(MakeNumberParameter("MaxValue", "", "", 0, 1, 0.5)),
      Range(MakeNumberParameter("Range", "", "", 0, 1, 1, "", &PercentsUnit)) {
  // Only the address is kept, so the owner's texts must outlive this entry.
  Value.texts = MaxValue.texts = &texts;
  ResetCurveToLine(Shape, 0, 1);
  ShapeComputer.Build(Shape);
  Banks.fill(0.5f);
}

double ZValueRangeParameters::Map(double x, const ZValueRangeParameters& first) {
  // The curve works on 0 to 1: an x of 0 looks it up at 0.5, and a result of 0.8 goes on as 0.6.
  // Inversion comes later, so it flips the curve's output and not its input.
  if (ShapeEnabled) x = 2 * ShapeComputer.GetValueAt((x + 1) / 2) - 1;
  const ZValueRangeParameters& source = UseFirstRange ? first : *this;
  return ApplyRangeMode(x, source.Value.value, source.MaxValue.value, source.Range.value, source.RangeMode, Invert);
}

bool ZValueRangeParameters::IsOverridden() const {
  // Disabled entries move nothing, so they are skipped and can't override this one.
  const ZValueRangeParameters* next = NextOfParameter;
  while (next && !next->ParameterEnabled) next = next->NextOfParameter;
  return next;
}

void ZValueRangeParameters::TakeSettings(ZValueRangeParameters& source) {
  ParameterID = source.ParameterID;
  ParameterName = source.ParameterName;
  Value.value = source.Value.value;
  MaxValue.value = source.MaxValue.value;
  Range.value = source.Range.value;
  RangeMode = source.RangeMode;
  Invert = source.Invert;
  UseFirstRange = source.UseFirstRange;
  ParameterEnabled = source.ParameterEnabled;
  ShapeEnabled = source.ShapeEnabled;
  // Curve and computer are swapped as a pair, so that on both sides the computer still matches its
  // curve. NextOfParameter stays out of this, as it belongs to the list.
  std::swap(Shape, source.Shape);
  std::swap(ShapeComputer, source.ShapeComputer);
  ValueBackup = source.ValueBackup;
  Banks = source.Banks;
  Interpolate = source.Interpolate;
  Low = source.Low;
  High = source.High;
  IsPlaceholder = source.IsPlaceholder;
}

void ZValueRangeParameters::Choose(const ZAudioPlugin& plugin, int identifier) {
  ParameterID = identifier;
  ParameterName = plugin.GetParameterID(identifier);
  // Needs the new ParameterID, so it comes last. A disabled entry gets -1.
  TakeValueBackup(plugin);
}

void ZValueRangeParameters::TakeValueBackup(const ZAudioPlugin& plugin) {
  ValueBackup = ParameterEnabled ? plugin.GetValueBackup(ParameterID) : -1;
}

void ZValueRangeParameters::Store(const ZStoreRecord& record, const ZAudioPlugin& plugin, int banks, bool withBackup) {
  ZXMLItem& item = record.item;
  StoreField(record, "ParameterEnabled", ParameterEnabled, true);
  if (record.saving) {
    item.SetAttribute("ParameterName", ParameterName);
  } else {
    ParameterName = item.GetAttribute("ParameterName");
    // The number itself is not stored; it is looked up from the name on each load.
    ParameterID = plugin.ResolveParameterName(ParameterName);
  }
  StoreField(record, "Value", Value, 0.5);
  StoreField(record, "MaxValue", MaxValue, 1);
  StoreField(record, "Range", Range, 1);
  if (record.saving)
    item.SetAttribute("FullRange", static_cast<int>(RangeMode.Get()));
  else
    RangeMode = static_cast<ZRangeMode>(item.GetInteger("FullRange", 0, 0, NamesOf(ZRangeMode()).Count() - 1));
  StoreField(record, "Invert", Invert, false);
  StoreField(record, "UseFirstRange", UseFirstRange, false);

  // When an item without a curve is loaded, ShapeEnabled and the present curve stay as they are.
  if (record.saving || item.FindSubItem("Shape")) {
    StoreField(record, "ShapeEnabled", ShapeEnabled, false);
    StoreEnvelope(Shape, record.Below("Shape"));
    if (!record.saving) ShapeComputer.Build(Shape);
  }
  if (withBackup) StoreField(record, "ValueBackup", ValueBackup, -1, -1, 1);

  if (banks > 0) {
    StoreField(record, "Interpolate", Interpolate, true);
    // A view of the array itself: decoding into its bytes fills Banks directly, four bytes for
    // each bank.
    const std::span<float> values(Banks.data(), static_cast<size_t>(std::min(banks, MaximumBanks)));
    const std::span<uint8_t> bytes(reinterpret_cast<uint8_t*>(values.data()), values.size_bytes());
    if (record.saving) {
      item.text = EncodeHex(bytes, false);
    } else {
      DecodeHexToMemory(item.text, bytes, false);
      // Any bit pattern can come out of the text. NaN would pass through clamp, so it is caught
      // first and becomes 0.5, the constructor's default.
      for (float& value : values) value = std::isfinite(value) ? std::clamp(value, 0.f, 1.f) : 0.5f;
    }
  }
}

const ZEnumNames& NamesOf(ZRangeMode) {
  // In the order of ZRangeMode. Files hold the mode's number, so reordering would change what
  // saved ones mean.
  static constexpr const char* names[] = {"Up and down", "Full range", "Up only", "Down only", "Interval"};
  return EnumTable<names>;
}
