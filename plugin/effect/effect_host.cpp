/*
 * Creates an effect through its interface function, keeps it until destruction, and sorts the
 * calls that come back from it. Plug-in matters go to the hook, parameter changes to the listener.
 */
#include "plugin/effect/effect_host.h"

#include "core/base/exception.h"
#include "core/threads/event_thread.h"
#include "plugin/effect/effect.h"

ZAudioEffectPluginHost::ZAudioEffectPluginHost(ZString name, ZEffectInterface function)
    : name(std::move(name)), function(function) {
  const auto asArgument = [](auto pointer) { return static_cast<uint64_t>(reinterpret_cast<uintptr_t>(pointer)); };
  // `effect` is still null here, so this call makes the interface function create the object,
  // whose address Connect returns.
  const int64_t object = function ? Call(ZEffectOpcode::Connect, asArgument(this), asArgument(&OnPluginCall)) : 0;
  if (object == 0 || object == -1) throw ZException(Translate("Error creating plugin."));
  effect = reinterpret_cast<void*>(object);
  if (Call(ZEffectOpcode::GetInformation) == 0) {
    // A constructor that throws gets no destructor call, so the effect has to be destroyed here.
    Call(ZEffectOpcode::Destroy);
    throw ZException(Translate("Error creating plugin."));
  }
  Call(ZEffectOpcode::Open);
  plugin = reinterpret_cast<ZPlugin*>(Call(ZEffectOpcode::GetObject));
}

ZAudioEffectPluginHost::~ZAudioEffectPluginHost() {
  Call(ZEffectOpcode::Destroy);
}

int64_t ZAudioEffectPluginHost::Call(ZEffectOpcode opcode, uint64_t first, uint64_t second) const {
  ZEffectArguments arguments{{{1, first}, {1, second}}};
  return function(effect, static_cast<int>(opcode), &arguments);
}

int64_t ZAudioEffectPluginHost::OnPluginCall(void* host, int opcode, ZEffectArguments* arguments) {
  using enum ZEffectHostOpcode;
  const auto call = static_cast<ZEffectHostOpcode>(opcode);
  // Depends on the order of the enumeration: only opcodes after Query, up to and including
  // MaximumBlockChanged, pass.
  if (call <= Query || call > MaximumBlockChanged) return -1;
  auto& self = *static_cast<ZAudioEffectPluginHost*>(host);
  if (call != ParametersRead && call != ParameterChanged) {
    if (self.hook) self.hook(call);
    return 0;
  }
  if (!self.listener) return 0;
  // The check above ran without the lock, so the listener is fetched again under it. The event
  // thread passes no lock.
  const ZSynchronizerGuard hold(IsEventThread() ? nullptr : &self.listenerLock);
  if (ZEffectHost* listener = self.listener.Get()) {
    if (call == ParametersRead)
      listener->OnEffectParametersRead();
    else
      listener->OnEffectParameterChanged(static_cast<int>(arguments->slots[0].value));
  }
  return 0;
}
