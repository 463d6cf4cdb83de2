#pragma once

#include "plugin/equalizer/band_fields.h"

/// What the band window and the band list say of the fields that both show, untranslated.
const char* GetBandFieldHelp(BandField field);
