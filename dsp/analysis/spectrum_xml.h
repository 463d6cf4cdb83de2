#pragma once

#include "core/xml/xml_item.h"
#include "dsp/analysis/spectrum_interpolator.h"

/// Saves a spectrum as an item's text, exactly, or loads it: the one form of states, files and clipboard. False when
/// the text holds no spectrum: nothing was loaded.
bool SerializeSpectrum(Spectrum& spectrum, const ZStoreRecord& store);
