#pragma once

#include "core/threads/lock.h"
#include "core/xml/xml_item.h"
#include "dsp/generator/signal_generator.h"

// What presets of drawn curves hold. Managers use these as their store functions.

/// Of a generator's step sequence: "Count", all 32 values as "Item0" to "Item31", and a type for each step in use as
/// "Types0" on. Without a "Count" the sequence keeps its length. Holds the generator's lock and has it rendered anew.
void StoreStepSequence(const ZStoreRecord& record, ZSignalGenerator& generator);

/// Of an envelope, with its ranges once more as "minx" to "maxy": previews read them. `lock` guards it; null for none.
void StoreEnvelopePreset(const ZStoreRecord& record, ZEnvelope& envelope, ZSynchronizer* lock);
