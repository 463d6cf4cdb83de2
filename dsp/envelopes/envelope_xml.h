#pragma once

#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope.h"

/// Saves an envelope into an item, or loads it: the one form that curves have in settings, presets and on the
/// clipboard.
///
///     <Envelope DrawingMode="1"><Point y="0.5" Flags="13"/><Point x="1" c="0.3" Type="Mode 2" Flags="13"/></Envelope>
///
/// Saving takes the place of points that the item had. What loading does not find gets its default, and points are
/// brought into range and order. The owner's lock is held where other threads use the envelope.
void StoreEnvelope(ZEnvelope& envelope, const ZStoreRecord& store);
