#include "plugin/vst3/controller_edits.h"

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

void ZControllerEdits::Override(int parameter, double value) {
  auto known = static_cast<float>(value);
  Edit edit = edits.at(parameter).exchange({});
  // The host's own edit, which it now hands over, has been in the controller already.
  if (edit.time == 0 || edit.value != known) echoes[nextEcho++ % echoes.size()] = Echo{parameter, known};
}

// Hosts may leave out all but the newest value, so older ones are not waited for any longer.
bool ZControllerEdits::TakeEcho(int parameter, float value) {
  bool found = false;
  for (uint32_t end = nextEcho, back = 1; back <= echoes.size(); back++) {
    auto& place = echoes[(end - back) % echoes.size()];
    Echo echo = place;
    if (echo.parameter != parameter) continue;
    found = found || echo.value == value;
    if (found) place = Echo{};
  }
  return found;
}

}  // namespace vst3
