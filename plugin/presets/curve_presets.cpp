#include "plugin/presets/curve_presets.h"

#include "core/values/store_fields.h"
#include "dsp/envelopes/envelope_xml.h"
#include "dsp/generator/numbered_attributes.h"

void StoreStepSequence(const ZStoreRecord& record, ZSignalGenerator& generator) {
  {
    ZSynchronizerGuard hold(generator.Lock);
    ZRelaxed<int> count = generator.StepItemCount;
    StoreKept(record, "Count", count, 1, ZSignalGenerator::MaximumSteps);
    generator.StepItemCount = count;
    SerializeFloatList(record, generator.StepValues, "Item");
    SerializeValueList(record, std::span(generator.StepTypes).first(static_cast<size_t>(count.Get())), "Types");
    if (record.saving) return;
    generator.HoldToRanges();
  }
  generator.RequestRender();
}

void StoreEnvelopePreset(const ZStoreRecord& record, ZEnvelope& envelope, ZSynchronizer* lock) {
  ZSynchronizerGuard hold(lock);
  if (record.saving) {
    record.item.SetAttribute("minx", envelope.MinX);
    record.item.SetAttribute("maxx", envelope.MaxX);
    record.item.SetAttribute("miny", envelope.MinY);
    record.item.SetAttribute("maxy", envelope.MaxY);
  }
  StoreEnvelope(envelope, record);
}
