// Bands and equalizers in files. The table of band fields gives each field's key, range and default.

#include <algorithm>
#include <climits>
#include <cmath>

#include "core/text/number_text.h"
#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope_xml.h"
#include "plugin/equalizer/equalizer_base.h"
#include "plugin/parameters/parameter_record.h"
#include "plugin/parameters/store_fields.h"

namespace {

// In log10 of Hz, like the band frequencies themselves. They are also the positions at which the
// low-pass and the high-pass count as off.
constexpr double Lowest = BandPoint::LowestFrequency, Highest = BandPoint::HighestFrequency;

// Must mirror LoadField: fields with names are written as text, and the width as its Q. Frequency
// and gain are written whatever their value, because LoadField has no default for them and keeps
// what the band had.
void SaveField(const BandPoint& band, const BandFieldInfo& info, ZXMLItem& item) {
  double value = info.Get(band);
  if (info.names)
    item.SetAttribute(info.key, info.names().GetName(static_cast<int>(value)));
  else if (info.field == BandField::Q)
    item.SetAttribute(info.key, ZString::FromDouble(QFromWidth(value), 6));
  else if (info.field == BandField::Frequency || info.field == BandField::Gain)
    item.SetAttribute(info.key, value);
  else
    StoreField({true, item}, info.key, value, info.defaultValue, info.minimum, info.maximum);
}

double LoadField(const BandPoint& band, const BandFieldInfo& info, const ZXMLItem& item) {
  const bool keepsWhenMissing =
      info.field == BandField::Frequency || info.field == BandField::Gain || info.field == BandField::Type;
  // Also the value for frequency, gain and type when the attribute is absent, so the caller must
  // have set these three in the band beforehand.
  const double missing = keepsWhenMissing ? info.Get(band) : info.defaultValue;
  if (keepsWhenMissing && !item.HasAttribute(info.key)) return missing;
  // A missing or unknown name is the first one, whatever the default.
  if (info.names) return std::max(0, info.names().Find(item.GetAttribute(info.key)));
  // Files hold a Q, but the band holds a width, hence the conversion here and its inverse in
  // SaveField.
  if (info.field == BandField::Q) return WidthFromQ(item.GetDouble(info.key, 0, 0, HighestBandQ));  // missing: widest
  if (info.IsContinuous()) return item.GetDouble(info.key, missing, info.minimum, info.maximum);
  if (info.IsSwitch()) return item.GetBool(info.key, missing != 0);
  // The range of the field is not applied to whole numbers here.
  return static_cast<double>(item.GetInteger(info.key, static_cast<int>(missing), INT_MIN, INT_MAX));
}

// Part of the file format, for saving and loading alike: index 2 is "Item2".
ZString HarmonicName(int index) {
  return "Item" + ZString::FromInteger(index);
}

/// Older documents hold each switch in an item of its own.
bool LoadHarmonic(const ZXMLItem& item, int index) {
  // The sub-item wins over an attribute of the same name. With neither, the harmonic is on, which
  // is also the default that SaveBand passes.
  if (const ZXMLItem* older = item.FindSubItem(HarmonicName(index))) return older->GetBool("value", true);
  return item.GetBool(HarmonicName(index), true);
}

}  // namespace

void ZEqualizerBase::SaveBand(const BandPoint& band, ZXMLItem& item, bool dynamic) {
  for (const BandFieldInfo& info : GetBandFields(dynamic))
    if (dynamic || !info.IsDynamics()) SaveField(band, info, item);
  const ZStoreRecord harmonics = ZStoreRecord{true, item}.Below("Harmonics");
  for (int i = 0; i < BandPoint::MaximumHarmonics; i++) {
    // A copy, as the band is const and StoreField serves both directions.
    bool isOn = band.Harmonics[i];
    StoreField(harmonics, HarmonicName(i), isOn, true);
  }
  if (!dynamic) return;

  // StoreEnvelope writes to its envelope when loading, so it gets a copy of the const band's
  // curve.
  ZEnvelope shape = band.DynamicGainShape;
  StoreEnvelope(shape, {true, item.GetOrAddSubItem("DynamicGainShape")});
}

void ZEqualizerBase::LoadBand(BandPoint& band, const ZXMLItem& item, bool dynamic) {
  for (const BandFieldInfo& info : GetBandFields(dynamic))
    if (dynamic || !info.IsDynamics()) info.Set(band, LoadField(band, info, item));
  // Without this item the switches stay as the caller set them, so callers pass in a band that is
  // already initialized.
  if (const ZXMLItem* harmonics = item.FindSubItem("Harmonics"))
    for (int i = 0; i < BandPoint::MaximumHarmonics; i++) band.Harmonics[i] = LoadHarmonic(*harmonics, i);
  if (!dynamic) return;

  // Points from before must not survive the load, and an empty curve is how the last line
  // recognizes that the item brought none. It then becomes a line from 0 to 1.
  band.DynamicGainShape = ZEnvelope();
  if (ZXMLItem* shape = item.FindSubItem("DynamicGainShape")) StoreEnvelope(band.DynamicGainShape, {false, *shape});
  if (band.DynamicGainShape.Points.empty()) ResetCurveToLine(band.DynamicGainShape, 0, 1);
}

void ZEqualizerBase::SerializePoints(const ZStoreRecord& record, std::vector<BandPoint>& points, const ZString& name,
                                     bool dynamic, bool clearFirst) {
  if (record.saving) {
    for (const BandPoint& point : points) SaveBand(point, record.item.AddSubItem(name), dynamic);
    return;
  }
  if (clearFirst) points.clear();
  for (const ZXMLItem& item : ZXMLItemsNamed(record.item, name)) {
    BandPoint point;
    // LoadBand may leave the frequency alone, so a point without one needs a value from here.
    point.Frequency = Lowest;
    point.Reset(dynamic);
    LoadBand(point, item, dynamic);
    points.push_back(std::move(point));
  }
}

// Loading only replaces the settings; designing the filters afterwards is up to the caller.
void ZEqualizerBase::Serialize(ZStoreRecord& record) {
  ZXMLItem& item = record.item;
  if (record.saving) {
    ZXMLItem& graph = item.GetOrAddSubItem("Graph");
    // SerializePoints appends, so saving twice into the same item would otherwise double the
    // bands.
    graph.RemoveAllSubItems();
    std::vector<BandPoint> points = CopyBands();
    SerializePoints({true, graph}, points, "point", IsDynamic(), false);
  } else {
    // The number of bands is fixed, whatever the document holds. With six bands and four points,
    // the first four are loaded and the last two stay at their default places, switched off; with
    // eight points, the last two are ignored.
    std::vector<BandPoint> loaded = MakeDefaultBands();
    for (BandPoint& band : loaded) band.Enabled = false;
    size_t next = 0;
    if (const ZXMLItem* graph = item.FindSubItem("Graph"))
      for (const ZXMLItem& point : ZXMLItemsNamed(*graph, "point"))
        if (next < loaded.size()) LoadBand(loaded[next++], point, IsDynamic());
    SetBands(std::move(loaded));
  }
  StoreField(record, "AutoListenEnabled", autoListenEnabled, false);
  ZXMLItem none;  // loading leaves the document as it is
  // Only saving may add the item. When loading finds none, the areas are read from the empty one
  // above, which has to outlive the record that refers to it.
  ZXMLItem* const areasItem = record.saving ? &item.GetOrAddSubItem("Areas") : item.FindSubItem("Areas");
  areas.Store({record.saving, areasItem ? *areasItem : none});
  SerializePassFilter(record, highPassFrequency, highPassType, false);
  SerializePassFilter(record, lowPassFrequency, lowPassType, true);
}

void ZEqualizerBase::SerializePassFilter(ZStoreRecord& record, ZParameterRecord* frequency, ZRelaxed<int>& type,
                                         bool lowPass) {
  // With no frequency bound, the slope is neither saved nor loaded.
  if (!frequency) return;
  const char* frequencyName = lowPass ? "LowPassF" : "HighPassF";
  const char* typeName = lowPass ? "LowPassType" : "HighPassType";
  const ZEnumNames& names = lowPass ? NamesOf(ZAudioFilters::LowPassType()) : NamesOf(ZAudioFilters::HighPassType());
  // The default is the end of the range where the filter is off: the top for a low-pass, the
  // bottom for a high-pass. A document that lacks the frequency thus leaves the filter off.
  double off = lowPass ? Highest : Lowest;
  StoreField(record, frequencyName, frequency->value, off, Lowest, Highest);
  // The slope has no default: if its attribute is missing, the current one stays.
  if (record.saving)
    record.item.SetAttribute(typeName, names.GetName(type));
  else if (const ZString* name = record.item.FindAttribute(typeName))
    type = names.Parse(*name);
}
