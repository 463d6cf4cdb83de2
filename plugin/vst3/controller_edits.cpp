#include "plugin/vst3/controller_edits.h"

#include "platform/clock.h"

namespace vst3 {

bool ZControllerEdits::Set(int parameter, double value) {
  if (!(value >= 0 && value <= 1)) return false;
  auto kept = static_cast<float>(value);
  if (!TakeEcho(parameter, kept)) edits.at(parameter) = Edit{time, kept};
  return true;
}

std::optional<double> ZControllerEdits::Find(int parameter) const {
  Edit edit = edits.at(parameter);
  return edit.time == time ? std::optional<double>(edit.value) : std::nullopt;
}

void ZControllerEdits::MarkTaken(int parameter, double value) {
  const auto taken = static_cast<float>(value);
  Edit edit{time, taken};
  edits.at(parameter).compare_exchange_strong(edit, Edit{1, taken});
}

void ZControllerEdits::Override(int parameter, double value) {
  auto known = static_cast<float>(value);
  Edit edit = edits.at(parameter).exchange({});
  // The host's own edit, which it now hands over, has been in the controller already.
  if (edit.time == 0 || edit.value != known) echoes.Add(parameter, known);
}

// Hosts may leave out all but the newest value, so older ones are not waited for any longer.
bool ZControllerEdits::TakeEcho(int parameter, float value) {
  bool found = false;
  echoes.VisitNewestFirst(parameter, [&](const ZSentValues::Sent& echo) {
    // Later on, the user undoes in the host what came after this value.
    if (GetMilliseconds() - echo.time > HostPatienceMilliseconds) return false;
    found = echo.value == value;
    if (found) echoes.Forget(parameter, echo.number);
    return !found;
  });
  return found;
}

}  // namespace vst3
