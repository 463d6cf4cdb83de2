/*
 * Implements the handles through which editors copy, share and edit a generator, and the mirror
 * that passes commits and refreshes on to its entries.
 */
#include "dsp/generator/shared_generator.h"

#include <algorithm>

SharedGenerator SharedGenerator::MakePrivate(const ZSignalGenerator* source) {
  auto own = std::make_shared<ZSignalGenerator>();
  if (source) own->CopyFrom(*source);
  return SharedGenerator(std::move(own));
}

// The callback holds the handle's pointer, so a private generator lives at least as long as the
// callback.
SharedEnvelope SharedGenerator::ShareCurve(ZEnvelope& curve) const {
  return SharedEnvelope(curve, generator->Lock, [owner = generator] { owner->RequestRender(); });
}

SharedGenerator::Table SharedGenerator::CopyTable() const {
  Table copy;
  ZSynchronizerGuard hold(generator->Lock);
  std::ranges::copy(generator->GetTable(), copy.begin());
  return copy;
}

void GeneratorMirror::Commit() {
  for (const auto& entry : entries) entry->Commit(generator);
}

bool GeneratorMirror::Refresh() {
  bool changed = false;
  // Unlike ||, |= refreshes the remaining entries even after one has changed.
  for (const auto& entry : entries) changed |= entry->Refresh(generator);
  return changed;
}
