#pragma once

#include "core/xml/xml_item.h"
#include "dsp/analysis/spectrum_interpolator.h"

/// Saves a spectrum losslessly as an item's text, or loads it. States, files and the clipboard all use this format.
/// Returns false, and loads nothing, when the text holds no spectrum.
bool SerializeSpectrum(Spectrum& spectrum, const ZStoreRecord& store);
