/*
 * Saves or loads step sequences and envelopes, with `record.saving` giving the direction.
 */
#include "plugin/presets/curve_presets.h"

#include "core/values/store_fields.h"
#include "dsp/envelopes/envelope_xml.h"
#include "dsp/generator/numbered_attributes.h"

void StoreStepSequence(const ZStoreRecord& record, ZStepSequence& steps, bool withTypes) {
  StoreKept(record, "Count", steps.Count, 1, ZStepSequence::MaximumSteps);
  SerializeFloatList(record, steps.Values, "Item");
  // Must follow "Count", which sets how many types are handled: 5 steps use "Types0" to "Types4".
  if (withTypes) SerializeValueList(record, std::span(steps.Types).first(static_cast<size_t>(steps.Count)), "Types");
}

void StoreEnvelopePreset(const ZStoreRecord& record, ZEnvelope& envelope, ZSynchronizer* lock) {
  ZSynchronizerGuard hold(lock);
  // Only written: loading leaves the ranges to StoreEnvelope.
  if (record.saving) {
    record.item.SetAttribute("minx", envelope.MinX);
    record.item.SetAttribute("maxx", envelope.MaxX);
    record.item.SetAttribute("miny", envelope.MinY);
    record.item.SetAttribute("maxy", envelope.MaxY);
  }
  StoreEnvelope(envelope, record);
}
