#include "gui/base/control_invalidator.h"

#include "core/base/never_destroyed.h"
#include "gui/base/control.h"
#include "gui/base/windows.h"

namespace {

std::vector<ZControlInvalidator*>& Registry() {
  static NeverDestroyed<std::vector<ZControlInvalidator*>> registry;
  return *registry;
}

}  // namespace

ZControlInvalidator::ZControlInvalidator(ZControl* control) : control(control) {
  if (!control) return;
  Registry().push_back(this);
  tick.EveryTick([] {});
}

ZControlInvalidator::~ZControlInvalidator() {
  std::erase(Registry(), this);
  // A list that is never destroyed must hold no memory when the library is unloaded.
  if (Registry().empty()) Registry().shrink_to_fit();
}

bool ZControlInvalidator::IsAttached() const {
  return control && ZWindows::Get();
}

void ZControlInvalidator::ServeAll() {
  for (ZControlInvalidator* invalidator : Registry())
    if (invalidator->requested.exchange(false, std::memory_order_acquire)) invalidator->control->Invalidate();
}
