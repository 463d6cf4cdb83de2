// The values that the editor's controls edit: one for each field of a band, made from the table of band fields.
#pragma once

#include <memory>

#include "core/values/value.h"
#include "plugin/equalizer/band_fields.h"

class ZEqualizerBase;

/// A value bound to a field of a band, with the field's range, curve, text, steps and reset default. Making it changes
/// nothing. It reads and writes the field atomically, and tells the host of each change; the control then has the
/// filters designed. The equalizer outlives the value.
///
///     std::unique_ptr<ZValue> gain = MakeBandValue(equalizer, 3, BandField::Gain);
std::unique_ptr<ZValue> MakeBandValue(ZEqualizerBase& equalizer, int band, BandField field);
/// The same for a check box or a switch button.
ZValueStorage<bool> GetBandSwitch(ZEqualizerBase& equalizer, int band, BandField field);
