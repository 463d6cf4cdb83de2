/*
 * Writes a generator's settings to an XML item and reads them back. The same Store functions serve
 * both directions and branch on store.saving, so attribute names and order cannot drift apart.
 * Both directions work on a copy of the settings outside the lock. Loading starts from the current
 * settings, brings the result into range as a whole and swaps it in at the end, so an exception on
 * the way leaves the generator as it was. Counts are handled before the lists whose length they
 * set.
 */
#include <cmath>

#include "core/base/random.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "core/io/zlib_stream.h"
#include "core/text/number_text.h"
#include "core/values/store_fields.h"
#include "dsp/envelopes/envelope_xml.h"
#include "dsp/generator/numbered_attributes.h"
#include "dsp/generator/signal_generator.h"
#include "dsp/math/vector_ops.h"

//     <Signal Mode="Normal" value="5" Smoothness="0" EnvelopeDepth="0" CurrentPresetIndex="0">
//       <Envelope>...</Envelope>
//       <Step StepItemCount="2" StepDepth="0" Item0="1.000000" Item1="-1.000000" Types1="3"/>
//       <Operations Skew="0.5"><Transform>...</Transform><AmplitudeTransform>...</AmplitudeTransform></Operations>
//       <Harmonics Count="32" ...>...</Harmonics>
//     </Signal>
//
// Older documents hold the settings of their mode alone; those of the other one then stay as they are.

namespace {

using Settings = ZSignalGeneratorSettings;
constexpr double Largest = 1e12;  // the settings are brought into their ranges as a whole

void StoreNumber(const ZStoreRecord& store, const ZString& name, double& value) {
  StoreKept(store, name, value, -Largest, Largest);
}

/// 0 is not written.
void StoreAmount(const ZStoreRecord& store, const ZString& name, double& value) {
  // Loading gives 0 when the attribute is missing, the counterpart of not writing it. Saving
  // removes it explicitly, as the item may still hold an earlier value.
  if (!store.saving)
    value = store.item.GetDouble(name, 0, -Largest, Largest);
  else if (std::abs(value) < 1e-50)
    store.item.RemoveAttribute(name);
  else
    store.item.SetAttribute(name, value);
}

/// The numbers' bytes, compressed, as hexadecimal text. Numbers that the text does not have load as 0.
void StoreBytes(const ZStoreRecord& store, std::span<float> values) {
  // The floats go out as they lie in memory, 4 bytes each, so the text depends on the platform's
  // byte order. Loaded bytes may form NaN or infinity; callers have to see to that.
  const std::span bytes(reinterpret_cast<uint8_t*>(values.data()), values.size_bytes());
  if (store.saving) {
    store.item.text = EncodeHex(bytes, true);
    return;
  }
  ZMemoryStream packed;
  DecodeHexToStream(store.item.text, packed, false);
  ZZLibStream numbers;
  numbers.OpenForReading(packed);
  std::ranges::fill(values, 0.f);
  numbers.Read(bytes.data(), std::ssize(bytes));
}

void StoreSteps(Settings& settings, const ZStoreRecord& store) {
  if (store.saving) store.item.RemoveAllSubItems();  // of other makes: they would hide the values
  // First, as it sets the length of both lists below, and its limit keeps them inside the arrays.
  // Steps beyond the count are not written, and loading leaves them as they were.
  StoreKept(store, "StepItemCount", settings.StepItemCount, 1, Settings::MaximumSteps);
  StoreNumber(store, "StepDepth", settings.StepDepth);
  StoreField(store, "StepBaseLowest", settings.StepBaseLowest, true);
  SerializeFloatList(store, std::span(settings.StepValues).first(settings.StepItemCount), "Item");
  SerializeValueList(store, std::span(settings.StepTypes).first(settings.StepItemCount), "Types");
}

void StoreCustomSample(Settings& settings, const ZStoreRecord& store) {
  // An item left from an earlier save would otherwise bring the old sample back on loading.
  if (store.saving && !settings.CustomSample) return store.item.RemoveSubItems("CustomSample");
  ZXMLItem* const item =
      store.saving ? &store.item.GetOrAddSubItem("CustomSample") : store.item.FindSubItem("CustomSample");
  // Unlike a missing Step item, which leaves the steps alone, a missing sample item means that
  // there is none.
  if (!item) {
    settings.CustomSample = nullptr;
    settings.CustomSampleDepth = 0;
    return;
  }
  const ZStoreRecord sampleStore{store.saving, *item};
  StoreNumber(sampleStore, "Depth", settings.CustomSampleDepth);
  // The current period is const and may be shared with a generator or a render, so loading fills a
  // new one. Saving copies it because StoreBytes takes writable numbers.
  auto sample =
      store.saving ? std::make_shared<Settings::Period>(*settings.CustomSample) : std::make_shared<Settings::Period>();
  StoreBytes(sampleStore, *sample);
  // HoldToRanges does not look into the sample, so its values are made finite here.
  vec::makeFinite(sample->data(), Settings::PeriodSize);
  settings.CustomSample = std::move(sample);
}

void StoreOperations(Settings::OperationSettings& operations, const ZStoreRecord& store) {
  StoreAmount(store, "Phase", operations.Phase);
  StoreAmount(store, "Skew", operations.Skew);
  StoreAmount(store, "FullSkew", operations.FullSkew);
  StoreAmount(store, "Halve", operations.Halve);
  for (size_t i = 0; i < operations.HarmonicLevels.size(); i++) {
    // The names carry the multiple of the frequency, not the index: entry 0 is Harmonic2, entry 6
    // is Harmonic8.
    const ZString multiple = ZString::FromInteger(static_cast<int64_t>(i) + 2);
    StoreAmount(store, "Harmonic" + multiple, operations.HarmonicLevels[i]);
    StoreAmount(store, "HarmonicPhase" + multiple, operations.HarmonicPhases[i]);
  }
  StoreField(store, "TransformEnable", operations.TransformEnable, false);
  StoreField(store, "AmplitudeTransformEnable", operations.AmplitudeTransformEnable, false);
  StoreKept(store, "Transform", operations.Transform);
  StoreKept(store, "AmplitudeTransform", operations.AmplitudeTransform);
}

void StoreHarmonics(Settings::HarmonicsSettings& harmonics, const ZStoreRecord& store) {
  ZXMLItem& item = store.item;
  // Before the spans below, which take their length from it. Harmonics beyond the count are not
  // stored.
  StoreKept(store, "Count", harmonics.Count, 0, Settings::MaximumHarmonics);
  const auto magnitudes = std::span(harmonics.Magnitudes).first(harmonics.Count);
  const auto phases = std::span(harmonics.Phases).first(harmonics.Count);
  if (store.saving || item.FindSubItem("Magnitudes")) {
    StoreBytes(store.Below("Magnitudes"), magnitudes);
    // A random mix of presets takes the count from one and the numbers from another, or leaves some out.
    if (store.saving || item.FindSubItem("Phases"))
      StoreBytes(store.Below("Phases"), phases);
    else
      std::ranges::fill(phases, 0.f);
  } else {
    // The form of older documents.
    SerializeFloatList(store, magnitudes, "X");
    SerializeFloatList(store, phases, "Y");
  }

  StoreNumber(store, "Harmonicity", harmonics.Harmonicity);
  StoreNumber(store, "Slope", harmonics.Slope);
  StoreNumber(store, "Fullness", harmonics.Fullness);
  StoreNumber(store, "FundamentalMinimum", harmonics.FundamentalMinimum);
  if (store.saving)
    item.SetAttribute("Seed", ZString::FromUnsigned(harmonics.Seed));
  else if (const ZString* const seed = item.FindAttribute("Seed"))
    harmonics.Seed = static_cast<uint64_t>(StringToInteger(*seed));
  StoreNumber(store, "SampleRatio", harmonics.SampleRatio);
  StoreNumber(store, "SamplePosition", harmonics.SamplePosition);
  if (store.saving) {
    item.SetAttribute("SampleFilePath", harmonics.SampleFilePath);
  } else if (const ZString* const path = item.FindAttribute("SampleFilePath")) {
    // With the same path the sound already in memory is kept. The document holds the path but not
    // the sound, so after a change of path Sample stays null until it is set again.
    if (*path != harmonics.SampleFilePath) harmonics.Sample = nullptr;  // it is the sound of another file
    harmonics.SampleFilePath = *path;
  }
  StoreAmount(store, "PostProcess.Sharpen", harmonics.PostProcess.Sharpen);
  StoreAmount(store, "PostProcess.Noise", harmonics.PostProcess.Noise);
  StoreAmount(store, "PostProcess.Clean", harmonics.PostProcess.Clean);
  StoreAmount(store, "PostProcess.Compress", harmonics.PostProcess.Compress);
  StoreAmount(store, "PostProcess.Harmonize", harmonics.PostProcess.Harmonize);
}

/// Whether nobody has touched them. The seed is another one in each generator.
bool AreAsNew(const Settings::HarmonicsSettings& harmonics) {
  // Compares what would be saved, so a setting added to StoreHarmonics is covered without a change
  // here. The copy is taken by value, as its seed is overwritten.
  const auto save = [](Settings::HarmonicsSettings copy) {
    copy.Seed = 0;
    ZXMLItem item("Harmonics");
    StoreHarmonics(copy, {true, item});
    return item.ToHexText(false);
  };
  return save(harmonics) == save({});
}

/// In the other mode. Harmonics as new are an empty item, so that new generators are stored alike.
void StoreUnheardHarmonics(Settings::HarmonicsSettings& harmonics, const ZStoreRecord& store) {
  if (store.saving && AreAsNew(harmonics)) {
    // Removed and added anew to get an item without attributes, the sign that loading looks for
    // below.
    store.item.RemoveSubItems("Harmonics");
    store.item.AddSubItem("Harmonics");
    return;
  }
  const ZXMLItem* const item = store.item.FindSubItem("Harmonics");
  if (!store.saving && !item) return;
  // StoreHarmonics writes at least a Seed, so an item that it saved is not taken for an empty one.
  // Empty means defaults with a seed of its own, while no item at all leaves the harmonics as they
  // are.
  if (!store.saving && item->GetAttributes().empty())
    harmonics = {.Seed = NextSeed()};
  else
    StoreHarmonics(harmonics, store.Below("Harmonics"));
}

void StoreNormal(Settings& settings, const ZStoreRecord& store) {
  StoreNumber(store, "value", settings.ShapePosition);
  StoreNumber(store, "Smoothness", settings.Smoothness);
  // Cleared first so that a document without the attribute loads 0 instead of keeping the current
  // depth.
  if (!store.saving) settings.EnvelopeDepth = 0;
  StoreNumber(store, "EnvelopeDepth", settings.EnvelopeDepth);
  StoreKept(store, "Envelope", settings.Envelope);
  // Without a Step item the present steps stay. store.Below is not reached then, nor are the step
  // settings touched.
  if (store.saving || store.item.FindSubItem("Step")) StoreSteps(settings, store.Below("Step"));
  StoreCustomSample(settings, store);
  StoreOperations(settings.Operations, store.Below("Operations"));
}

void StoreSettings(Settings& settings, const ZStoreRecord& store) {
  ZXMLItem& item = store.item;
  if (store.saving)
    item.SetAttribute("Mode", EnumText(settings.Mode));
  else
    settings.Mode = ParseEnum<ZSignalGeneratorMode>(item.GetAttribute("Mode"));

  // Decided after Mode has been loaded, as it selects what is read next.
  const bool isNormal = settings.Mode == ZSignalGeneratorMode::Normal;
  // The "value" attribute tells whether a Harmonics document also holds the Normal settings. An
  // older one lacks it, and the shape, curves and steps then stay. Saving writes both modes.
  if (store.saving || isNormal || item.HasAttribute("value")) StoreNormal(settings, store);
  if (isNormal)
    StoreUnheardHarmonics(settings.Harmonics, store);
  else
    StoreHarmonics(settings.Harmonics, store.Below("Harmonics"));
}

}  // namespace

void ZSignalGenerator::WriteXml(ZXMLItem& item) const {
  ZSignalGeneratorSettings settings;
  int presetIndex;
  {
    ZSynchronizerGuard hold(Lock);
    settings = *this;
    presetIndex = CurrentPresetIndex;
  }
  // Works on the copy, so the lock is not held while numbers are compressed and turned into text.
  StoreSettings(settings, {true, item});
  item.SetAttribute("CurrentPresetIndex", presetIndex);
}

void ZSignalGenerator::ReadXml(ZXMLItem& item) {
  ZSignalGeneratorSettings settings;
  {
    ZSynchronizerGuard hold(Lock);
    // The starting point for loading: whatever the document leaves out keeps its present value.
    settings = *this;
  }
  StoreSettings(settings, {false, item});
  // Before the swap, so that other threads do not get to see values out of range, which were
  // loaded with very wide limits.
  settings.HoldToRanges();
  {
    ZSynchronizerGuard hold(Lock);
    // Under the same lock as the swap: a synthesis begun with the old settings then cannot
    // overwrite the loaded harmonics.
    CancelSynthesis();
    // The old settings end up in the local and are freed after the lock is released.
    std::swap<ZSignalGeneratorSettings>(*this, settings);
    CurrentPresetIndex =
        static_cast<int>(item.GetInteger("CurrentPresetIndex", CurrentPresetIndex, INT32_MIN, INT32_MAX));
  }
  // After the swap and before the render: an earlier request is covered by this render, while one
  // that arrives from now on sets the flag again. If loading throws, the request stays pending.
  renderPending = false;  // what was asked for before is done here
  RenderWaveTable();
}
