// Small pictures of curves for buttons and selectors. They are drawn at every paint, in the style's colour and scale.
#pragma once

#include "dsp/envelopes/envelope.h"
#include "gfx/content.h"

/// 48 x 48, above the name of the type.
ZSharedContent GetCurveTypeIcon(ZEnvelopePointType type);
/// 32 x 32, for a step type from 0 to 36.
ZSharedContent GetStepShapeIcon(int type);
/// 20 x 20: a sine period, and a row of falling bars.
ZSharedContent GetWaveIcon();
ZSharedContent GetHarmonicsIcon();
