#include "core/threads/view_slot.h"

ZViewLink& ZViewLink::operator=(ZViewLink&& other) noexcept {
  if (this == &other) return *this;
  Detach();
  slot = std::exchange(other.slot, nullptr);
  if (slot) slot->link = this;
  return *this;
}

void ZViewLink::Detach() {
  if (!slot) return;
  slot->link = nullptr;
  std::exchange(slot, nullptr)->SetView(nullptr);
}

ZViewSlotBase::~ZViewSlotBase() {
  DetachEvents();
  if (link) link->slot = nullptr;
}

ZViewLink ZViewSlotBase::AttachObject(void* next) {
  if (link) link->slot = nullptr;
  ZViewLink result;
  result.slot = this;
  link = &result;
  SetView(next);
  return result;
}

void ZViewSlotBase::SetView(void* next) {
  const ZSynchronizerGuard hold(lock);
  view.store(next, std::memory_order_relaxed);
}
