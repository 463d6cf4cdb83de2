// The pictures by which presets of colours and curves are listed. Each is a ZPresetPreview.
#pragma once

#include "editor/presets/preset_type.h"

class SharedEnvelope;

/// A swatch of the colour in "value".
ZSharedContent GetColorPreview(const ZXMLItem& preset, const ZControl& control);
/// The gradient of "Color0" to "Color4".
ZSharedContent GetGradientPreview(const ZXMLItem& preset, const ZControl& control);
/// Swatches of a style's main colours, "value0" to "value3".
ZSharedContent CreateStylePresetImage(const ZXMLItem& preset, const ZControl& control);
/// The preset's curve in the ranges of `envelope`, which outlives the buttons.
ZPresetPreview MakeEnvelopePreview(const SharedEnvelope& envelope);
/// Only presets with the ranges of `envelope`, which outlives the buttons. A curve of others would come out crushed.
ZPresetFilter MakeEnvelopeFilter(const SharedEnvelope& envelope);
