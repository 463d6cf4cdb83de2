#pragma once

#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope.h"

/// Saves an envelope into an item, or loads it. Settings, presets and the clipboard all use this format.
///
///     <Envelope DrawingMode="1"><Point y="0.5" Flags="13"/><Point x="1" c="0.3" Type="Mode 2" Flags="13"/></Envelope>
///
/// Saving replaces the item's points. On load, missing attributes get their defaults and the points are clamped and
/// sorted. The caller holds the owner's lock if other threads use the envelope.
void StoreEnvelope(ZEnvelope& envelope, const ZStoreRecord& store);
/// The points alone, as subitems of that name. Saving appends them to those that are there; loading appends what it
/// reads to `points` unless `clearFirst` is set, and neither clamps nor sorts.
void SerializeEnvelopePointList(const ZStoreRecord& store, std::vector<ZEnvelope::ControlPoint>& points,
                                const ZString& elementName, bool clearFirst);
/// In a subitem. Without it, loading leaves the envelope as it is.
void StoreKept(const ZStoreRecord& store, const ZString& name, ZEnvelope& envelope);
