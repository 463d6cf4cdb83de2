/*
 * Copies an envelope out and swaps an edited one in, each under the owner's lock if there is one.
 * `find` is called anew inside the lock each time, so no pointer to the envelope is kept between
 * calls.
 */
#include "dsp/envelopes/shared_envelope.h"

#include <memory>

#include "core/threads/lock.h"

// The lambda holds the shared_ptr, so copied handles keep the same envelope alive.
SharedEnvelope::SharedEnvelope(ZEnvelope own)
    : find([envelope = std::make_shared<ZEnvelope>(std::move(own))] { return envelope.get(); }) {}

SharedEnvelope::SharedEnvelope(ZEnvelope& envelope, ZSynchronizer* lock, Rebuild rebuild)
    : SharedEnvelope([&envelope] { return &envelope; }, lock, std::move(rebuild)) {}

SharedEnvelope::SharedEnvelope(std::function<ZEnvelope*()> find, ZSynchronizer* lock, Rebuild rebuild)
    : find(std::move(find)), lock(lock), rebuild(std::move(rebuild)) {}

void SharedEnvelope::CopyTo(ZEnvelope& copy) const {
  ZSynchronizerGuard hold(lock);
  if (const ZEnvelope* envelope = find())
    copy = *envelope;
  else
    copy = {};
}

bool SharedEnvelope::Swap(const ZEnvelope* expected, ZEnvelope& next) const {
  ZSynchronizerGuard hold(lock);
  ZEnvelope* envelope = find();
  if (!envelope || (expected && *envelope != *expected)) return false;
  // The old contents leave through `next`, which the callers destroy after the lock is released.
  std::swap(*envelope, next);
  if (rebuild) rebuild();
  return true;
}
