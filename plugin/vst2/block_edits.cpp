/*
 * Keeps the newest value and a few flags for each parameter, and turns them into host calls later.
 * Add marks a parameter and then raises hasNews; SendAll takes `sending`, lowers hasNews and walks
 * the parameters. A caller that finds another one sending returns at once instead of waiting.
 */
#include "plugin/vst2/block_edits.h"

#include "platform/clock.h"

namespace vst2 {

using Kind = ZHostCall::Kind;

ZBlockEdits::ZBlockEdits(int parameterCount, std::function<void(const ZHostCall&)> send)
    : parameters(parameterCount), send(std::move(send)), lastBlock(GetMilliseconds() - HostPatienceMilliseconds) {}

void ZBlockEdits::Add(const ZHostCall& call) {
  Parameter& parameter = parameters.at(call.identifier);
  if (call.kind == Kind::Edit) {
    parameter.value = static_cast<float>(call.value);
    parameter.changed = true;
  } else {
    parameter.held = call.kind == Kind::BeginEdit;
  }
  hasNews = true;
}

void ZBlockEdits::SendInBlock() {
  lastBlock = GetMilliseconds();
  SendAll(true);
}

void ZBlockEdits::SendWithoutBlocks() {
  if (GetMilliseconds() - lastBlock >= HostPatienceMilliseconds) SendAll(false);
}

bool ZBlockEdits::IsUntoldDrag(int identifier) const {
  if (identifier < 0 || identifier >= static_cast<int>(parameters.size())) return false;
  return parameters[identifier].held && !parameters[identifier].begun;
}

void ZBlockEdits::SendAll(bool withGestures) {
  if (!hasNews || sending.test_and_set()) return;
  // Lowered before the walk, so that an Add during it raises the flag again for the next call.
  hasNews = false;
  for (int i = 0; i < static_cast<int>(parameters.size()); i++) {
    Parameter& parameter = parameters[i];
    const bool isChanged = parameter.changed.exchange(false);  // first, since a gesture begins before its first edit
    const bool isHeld = parameter.held;
    // A click between two blocks leaves `changed` set and `held` false: begin, edit and end then
    // go out in one pass.
    if (withGestures && (isHeld || isChanged) && !parameter.begun.exchange(true)) send({Kind::BeginEdit, i});
    if (isChanged) send({Kind::Edit, i, parameter.value});
    if (isHeld || !parameter.begun) continue;
    if (withGestures) {
      parameter.begun = false;
      send({Kind::EndEdit, i});
    } else {
      hasNews = true;
    }
  }
  sending.clear();
}

}  // namespace vst2
