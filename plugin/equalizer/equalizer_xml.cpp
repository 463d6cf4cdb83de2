// Bands and equalizers in files. One row of a table says how a field is stored, limited and reset.

#include <algorithm>
#include <cmath>

#include "core/text/number_text.h"
#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope_xml.h"
#include "plugin/equalizer/equalizer_base.h"

namespace {

constexpr double lowest = BandPoint::LowestFrequency, highest = BandPoint::HighestFrequency;

struct NumberRow {
  const char* name;
  ZRelaxed<double> BandPoint::*field;
  double minimum, maximum, usual;  // the usual value is not written
};
struct IntegerRow {
  const char* name;
  ZRelaxed<int> BandPoint::*field;
  int minimum, maximum;
};
struct SwitchRow {
  const char* name;
  ZRelaxed<bool> BandPoint::*field;
  bool usual;
};

constexpr NumberRow plainNumbers[] = {
    {"Harmonics.Depth", &BandPoint::HarmonicsDepth, -1, 1, 0},
    {"Harmonics.Semitones", &BandPoint::HarmonicsSemitones, 1, 48, 12},
};
constexpr SwitchRow plainSwitches[] = {
    {"enabled", &BandPoint::Enabled, true},
    {"Harmonics.Linear", &BandPoint::HarmonicsLinear, false},
    {"L", &BandPoint::Left, true},
    {"R", &BandPoint::Right, true},
};

const NumberRow dynamicNumbers[] = {
    {"Dynamics.Depth", &BandPoint::DynamicsDepth, -24, 24, 0},
    {"Dynamics.Attack", &BandPoint::DynamicsAttack, 0, 1, 0},
    {"Dynamics.Release", &BandPoint::DynamicsRelease, 0, 10, 0},
    {"Dynamics.Threshold", &BandPoint::DynamicsThreshold, 0, 1, 0},
    {"Dynamics.LevelGain", &BandPoint::DynamicsLevelGain, -96, 96, 0},
    {"Dynamics.LinkChannels", &BandPoint::DynamicsLinkChannels, 0, 1, 1},
    {"Dynamics.HighPass", &BandPoint::DynamicsHighPass, lowest, highest, lowest},
    {"Dynamics.HighPassQ", &BandPoint::DynamicsHighPassQ, 0, 1, DefaultWidth},
    {"Dynamics.LowPass", &BandPoint::DynamicsLowPass, lowest, highest, highest},
    {"Dynamics.LowPassQ", &BandPoint::DynamicsLowPassQ, 0, 1, DefaultWidth},
    {"Dynamics.GainShapeShift", &BandPoint::DynamicsGainShapeShift, -1, 1, 0},
    {"Dynamics.GainShapeScale", &BandPoint::DynamicsGainShapeScale, -100, 100, 1},
};
constexpr SwitchRow dynamicSwitches[] = {
    {"Dynamics.Enabled", &BandPoint::DynamicsEnabled, true},
    {"Dynamics.SideChain", &BandPoint::DynamicsSideChain, false},
    {"Dynamics.BandPassEnabled", &BandPoint::DynamicsBandPassEnabled, false},
    {"Dynamics.GainShapeEnabled", &BandPoint::DynamicsGainShapeEnabled, false},
};

template <class T>
void SaveUnless(ZXMLItem& item, const ZString& name, T value, T usual) {
  if (value == usual)
    item.RemoveAttribute(name);
  else
    item.SetAttribute(name, value);
}

void SaveRows(const BandPoint& band, ZXMLItem& item, std::span<const NumberRow> numbers,
              std::span<const SwitchRow> switches) {
  for (const NumberRow& row : numbers) SaveUnless(item, row.name, (band.*row.field).Get(), row.usual);
  for (const SwitchRow& row : switches) SaveUnless(item, row.name, (band.*row.field).Get(), row.usual);
}

void LoadRows(BandPoint& band, const ZXMLItem& item, std::span<const NumberRow> numbers,
              std::span<const SwitchRow> switches) {
  for (const NumberRow& row : numbers) band.*row.field = item.GetDouble(row.name, row.usual, row.minimum, row.maximum);
  for (const SwitchRow& row : switches) band.*row.field = item.GetBool(row.name, row.usual);
}

ZString HarmonicName(int index) {
  return "Item" + ZString::FromInteger(index);
}

/// Older documents hold each switch in an item of its own.
bool LoadHarmonic(const ZXMLItem& item, int index) {
  if (const ZXMLItem* older = item.FindSubItem(HarmonicName(index))) return older->GetBool("value", true);
  return item.GetBool(HarmonicName(index), true);
}

}  // namespace

void ZEqualizerBase::SaveBand(const BandPoint& band, ZXMLItem& item, bool dynamic) {
  const BandTypeTable& types = dynamic ? DynamicBandTypes : GenericBandTypes;
  BandPoint fresh;
  fresh.Reset(dynamic);
  item.SetAttribute("x", band.Frequency.Get());
  item.SetAttribute("y", band.Gain.Get());
  item.SetAttribute("q", ZString::FromDouble(QFromWidth(band.Q), 6));
  item.SetAttribute("type", types.names.GetName(band.Type));
  SaveUnless(item, "Order", band.Order.Get(), fresh.Order.Get());
  SaveUnless(item, "Harmonics.MaxCount", band.HarmonicsMaxCount.Get(), BandPoint::MaximumHarmonics);
  SaveRows(band, item, plainNumbers, plainSwitches);
  ZXMLItem& harmonics = item.GetOrAddSubItem("Harmonics");
  for (int i = 0; i < BandPoint::MaximumHarmonics; i++)
    SaveUnless(harmonics, HarmonicName(i), band.Harmonics[i].Get(), true);
  if (!dynamic) return;

  SaveRows(band, item, dynamicNumbers, dynamicSwitches);
  item.SetAttribute("Dynamics.Mode", NamesOf(ZDynamicBandEqMode()).GetName(band.DynamicsMode));
  item.SetAttribute("Dynamics.Shape", NamesOf(ZDynamicBandEqShape()).GetName(band.DynamicsShape));
  ZEnvelope shape = band.DynamicGainShape;
  StoreEnvelope(shape, {true, item.GetOrAddSubItem("DynamicGainShape")});
}

void ZEqualizerBase::LoadBand(BandPoint& band, const ZXMLItem& item, bool dynamic) {
  const BandTypeTable& types = dynamic ? DynamicBandTypes : GenericBandTypes;
  BandPoint fresh;
  fresh.Reset(dynamic);
  band.Frequency = item.GetDouble("x", band.Frequency, lowest, highest);
  band.Gain = item.GetDouble("y", band.Gain, -BandPoint::GainRange, BandPoint::GainRange);
  band.Q = WidthFromQ(item.GetDouble("q", 0, 0, 20));  // without one: the widest
  if (const ZString* type = item.FindAttribute("type")) band.Type = types.names.Parse(*type);
  band.Order = static_cast<int>(item.GetInteger("Order", fresh.Order, 0, 9));
  band.HarmonicsMaxCount = static_cast<int>(
      item.GetInteger("Harmonics.MaxCount", BandPoint::MaximumHarmonics, 0, BandPoint::MaximumHarmonics));
  LoadRows(band, item, plainNumbers, plainSwitches);
  if (const ZXMLItem* harmonics = item.FindSubItem("Harmonics"))
    for (int i = 0; i < BandPoint::MaximumHarmonics; i++) band.Harmonics[i] = LoadHarmonic(*harmonics, i);
  if (!dynamic) return;

  LoadRows(band, item, dynamicNumbers, dynamicSwitches);
  band.DynamicsMode = std::max(0, NamesOf(ZDynamicBandEqMode()).Find(item.GetAttribute("Dynamics.Mode")));
  band.DynamicsShape = std::max(0, NamesOf(ZDynamicBandEqShape()).Find(item.GetAttribute("Dynamics.Shape")));
  band.DynamicGainShape = ZEnvelope();
  if (ZXMLItem* shape = item.FindSubItem("DynamicGainShape")) StoreEnvelope(band.DynamicGainShape, {false, *shape});
  if (band.DynamicGainShape.Points.empty()) ResetCurveToLine(band.DynamicGainShape, 0, 1);
}

void ZEqualizerBase::Serialize(ZStoreRecord& record) {
  ZXMLItem& item = record.item;
  if (record.saving) {
    ZXMLItem& graph = item.GetOrAddSubItem("Graph");
    graph.RemoveAllSubItems();
    for (const BandPoint& band : CopyBands()) SaveBand(band, graph.AddSubItem("point"), IsDynamic());
    SaveUnless(item, "AutoListenEnabled", autoListenEnabled.Get(), false);
  } else {
    std::vector<BandPoint> loaded = MakeDefaultBands();
    for (BandPoint& band : loaded) band.Enabled = false;
    size_t next = 0;
    if (const ZXMLItem* graph = item.FindSubItem("Graph"))
      for (const ZXMLItem& point : ZXMLItemsNamed(*graph, "point"))
        if (next < loaded.size()) LoadBand(loaded[next++], point, IsDynamic());
    SetBands(std::move(loaded));
    autoListenEnabled = item.GetBool("AutoListenEnabled", false);
  }
  ZStoreRecord areasRecord{record.saving, item.GetOrAddSubItem("Areas")};
  areas.Store(areasRecord);
  SerializePassFilter(record, highPassFrequency, highPassType, false);
  SerializePassFilter(record, lowPassFrequency, lowPassType, true);
}

void ZEqualizerBase::SerializePassFilter(ZStoreRecord& record, ZRelaxed<double>* frequency, ZRelaxed<int>& type,
                                         bool lowPass) {
  if (!frequency) return;
  const char* frequencyName = lowPass ? "LowPassF" : "HighPassF";
  const char* typeName = lowPass ? "LowPassType" : "HighPassType";
  const ZEnumNames& names = lowPass ? NamesOf(ZAudioFilters::LowPassType()) : NamesOf(ZAudioFilters::HighPassType());
  double off = lowPass ? highest : lowest;
  if (record.saving) {
    SaveUnless(record.item, frequencyName, frequency->Get(), off);
    record.item.SetAttribute(typeName, names.GetName(type));
  } else {
    *frequency = record.item.GetDouble(frequencyName, off, lowest, highest);
    if (const ZString* name = record.item.FindAttribute(typeName)) type = names.Parse(*name);
  }
}
