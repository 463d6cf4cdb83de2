#pragma once

#include "core/threads/lock.h"
#include "core/xml/xml_item.h"
#include "dsp/envelopes/envelope.h"
#include "dsp/generator/step_sequence.h"

// What presets of drawn curves hold. Managers use these as their store functions.

/// Of a step sequence: "Count", all 32 values as "Item0" to "Item31", and on request a type for each step in use as
/// "Types0" on. Without a "Count" the sequence keeps its length. Values are loaded as they stand, whatever their range.
void StoreStepSequence(const ZStoreRecord& record, ZStepSequence& steps, bool withTypes);

/// Of an envelope, with its ranges once more as "minx" to "maxy": previews read them. `lock` guards it; null for none.
void StoreEnvelopePreset(const ZStoreRecord& record, ZEnvelope& envelope, ZSynchronizer* lock);
