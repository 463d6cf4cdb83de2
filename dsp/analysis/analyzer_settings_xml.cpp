// Numbers are kept as they were read, so that saving gives them back. The analyzer clamps them where it uses them.

#include <bit>
#include <climits>
#include <limits>

#include "core/text/formatter.h"
#include "core/values/store_fields.h"
#include "dsp/analysis/advanced_analyzer.h"
#include "dsp/analysis/spectrum_xml.h"
#include "dsp/envelopes/envelope_xml.h"

namespace {

// Shared by the four processors and the comparison. No fallbacks are passed, because the looks
// start out different: the constructor gives the first processor a fill and a colour of its own.
void StoreLook(const ZStoreRecord& store, ZSpectralAnalyzerAdvanced::CurveLook& look) {
  StoreKept(store, "Fill", look.fill);
  StoreKept(store, "Peaks", look.peaks);
  StoreKept(store, "ShowColorValues", look.showColorValues);
  StoreKept(store, "ShowColorValuesFill", look.showColorValuesFill);
  StoreKept(store, "OverrideColor", look.overrideColor);
  StoreKept(store, "Color", look.color);
}

// Allows the whole range of T. `lowest` matters for floating point, where `min` would be the
// smallest positive number. `type_identity_t` keeps `missing` out of the deduction, so an integer
// literal can serve a double.
template <class T>
void StoreNumber(const ZStoreRecord& store, const ZString& key, ZRelaxed<T>& value, std::type_identity_t<T> missing) {
  StoreField(store, key, value, missing, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max());
}

/// Saved as a power of two. Older states hold the number itself, under another name.
void StorePower(const ZStoreRecord& store, const ZString& key, const ZString& oldKey, ZRelaxed<int>& power,
                int missing) {
  // The new key is read first, and when loading, an old attribute that is present overrides it.
  StoreNumber(store, key, power, missing);
  if (store.saving || !store.item.HasAttribute(oldKey)) return;
  // Rounds down to a power of two: 4096 has a bit width of 13 and gives 12, and so does 5000. The
  // lower limit of 1 keeps the power from becoming -1.
  power = int(std::bit_width(static_cast<uint64_t>(store.item.GetInteger(oldKey, 1, 1, INT_MAX)))) - 1;
}

}  // namespace

void ZSpectralAnalyzerAdvanced::SerializeSettings(const ZStoreRecord& store) {
  // The prefilter and the comparison spectrum are guarded by this lock.
  ZSynchronizerGuard hold(GetLock());
  StoreKept(store, "Enabled", enabled);
  StoreKept(store, "UseSideChain", useSideChain);
  StoreKept(store, "Pre", pre);
  StoreKept(store, "EnableWhenHidden", enableWhenHidden);
  StoreEnum(store, "AnalyzerChannelMode", channelMode, ZSpectralAnalyzerChannelMode::Mix);

  StorePower(store, "FFTSizePow", "FFTSize", blockSizePower, 12);
  StorePower(store, "OverlapPow", "Overlap", overlapPower, 2);
  StoreField(store, "SuperResolution", superResolution, false);
  StoreEnum(store, "WindowType", windowType, ZSignalWindowType::Hann);
  StoreNumber(store, "TimeResolution", timeResolution, 0);
  StoreNumber(store, "AverageLength", averageLength, 0.1);
  StoreNumber(store, "Smoothness", smoothness, 0.01);
  StoreNumber(store, "PeakDetection", peakDetection, 0);
  StoreNumber(store, "PeakDetectionThreshold", peakDetectionThreshold, -40);

  StoreNumber(store, "Slope", slope, 3);
  StoreNumber(store, "Gain", gain, 0);
  StoreNumber(store, "Deharmonize", deharmonize, 0);
  StoreNumber(store, "Decay", decay, 0);
  // Stored as a number, so the order of the enumerators is part of the saved format. The limits 0
  // and 2 keep the cast within the enum.
  int view = int(viewType.Get());
  StoreField(store, "ViewType", view, 0, 0, 2);
  viewType = ViewType(view);
  StoreField(store, "MaximizedSmoothing", maximizedSmoothing, false);
  StoreField(store, "Normalize", normalize, true);
  StoreNumber(store, "ResolutiondB", resolution, -60);
  StoreNumber(store, "Alpha", opacity, 1);

  const ZStoreRecord prefiltering = store.Below("Prefiltering");
  StoreEnvelope(prefilter, prefiltering);
  StoreNumber(prefiltering, "Depth", prefilterDepth, 1);

  for (int i = 0; i < BlockProcessorKinds; i++) {
    // The index is the BlockProcessorKind, so reordering the kinds would swap saved settings.
    const ZStoreRecord processor = store.Below(Format("Processor{0}", i));
    StoreKept(processor, "Enabled", processors[i].enabled);
    StoreLook(processor, processors[i]);
  }

  StoreField(store, "ComparisonEnable", comparisonEnabled, false);
  // When loading, this other name takes precedence if present; otherwise the value just read
  // stays.
  if (!store.saving) comparisonEnabled = store.item.GetBool("ShowComparison", comparisonEnabled);
  // While the comparison is off, its spectrum and look are neither saved nor loaded, and those in
  // memory stay as they are.
  if (comparisonEnabled) {
    const ZStoreRecord compared = store.Below("Comparison");
    // On failure the spectrum is cleared, so that an earlier comparison doesn't linger under the
    // newly loaded settings.
    if (!SerializeSpectrum(comparison, compared)) comparison.fill(0);
    StoreLook(compared, comparisonLook);
  }

  const ZStoreRecord sonogram = store.Below("Sonogram");
  StoreKept(sonogram, "Enabled", sonogramEnabled);
  StoreNumber(sonogram, "Alpha", sonogramOpacity, 0.5);
  // The colours lie beside the sonogram's item, not inside it.
  const ZStoreRecord colors = store.Below("Colors");
  for (size_t i = 0; i < sonogramColors.size(); i++) StoreKept(colors, Format("Color{0}", i), sonogramColors[i]);
}
