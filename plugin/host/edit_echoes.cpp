#include "plugin/host/edit_echoes.h"

#include "platform/clock.h"

void ZSentValues::Add(int slot, float value) {
  const uint32_t number = ++count;
  Entry& entry = ring[number % Capacity];
  entry.number = 0;  // whoever reads the old value meanwhile notices
  entry.value = value;
  entry.time = GetMilliseconds();
  uint32_t before = slots[slot].newest;
  do {
    entry.previous = before;
    entry.number = number;
  } while (!slots[slot].newest.compare_exchange_weak(before, number));
}

void ZEditEchoes::BeginDrag(int identifier) {
  draggedSince[FindSlot(identifier)] = std::max(GetMilliseconds(), 1u);
}

void ZEditEchoes::Expect(int identifier, double value) {
  const int slot = FindSlot(identifier);
  draggedSince[slot] = 0;
  sent.Add(slot, static_cast<float>(value));
}

// Hosts may skip values, so whatever was sent before the match will not come any more. A value that was sent twice
// counts as the earlier one, since the later one may still come.
bool ZEditEchoes::Take(int identifier, double value) {
  const int slot = FindSlot(identifier);
  const uint32_t dragged = draggedSince[slot], now = GetMilliseconds();
  uint32_t newest = 0, match = 0;
  sent.VisitNewestFirst(slot, [&](const ZSentValues::Sent& edit) {
    if (newest == 0) newest = edit.number;
    if (now - edit.time > HostPatienceMilliseconds) return false;
    if (edit.value == static_cast<float>(value)) match = edit.number;
    return true;
  });
  if (newest) sent.Forget(slot, match ? match : newest);
  return match || (dragged && now - dragged <= HostPatienceMilliseconds);
}
