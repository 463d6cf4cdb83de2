#pragma once

#include <functional>
#include <memory>

#include "core/base/string.h"
#include "core/threads/view_slot.h"
#include "plugin/effect/effect_protocol.h"

class ZPlugin;

/// Notifications from an effect to its host. Called on the thread that made the change: on any but the GUI thread the
/// listener may only set flags.
class ZEffectHost {
 public:
  virtual void OnEffectParameterChanged(int record) = 0;
  /// Everything may have changed: a state or a preset was read.
  virtual void OnEffectParametersRead() = 0;

 protected:
  ~ZEffectHost() = default;
};

/// Owns one effect, which it knows by its interface function alone.
class ZAudioEffectPluginHost {
 public:
  /// Throws "Error creating plugin." when the function is null or gives no effect.
  ZAudioEffectPluginHost(ZString name, ZEffectInterface function);
  /// The effect waits for its lock and is destroyed.
  ~ZAudioEffectPluginHost();
  ZAudioEffectPluginHost(const ZAudioEffectPluginHost&) = delete;
  ZAudioEffectPluginHost& operator=(const ZAudioEffectPluginHost&) = delete;

  ZPlugin& GetPlugin() const { return *plugin; }
  const ZString& GetName() const { return name; }

  int64_t Call(ZEffectOpcode opcode, uint64_t first = 0, uint64_t second = 0) const;

  /// Serves the opcodes that concern the plug-in: all but ParametersRead and ParameterChanged, which are for
  /// `listener`. Set before other threads know the effect; may be empty.
  std::function<void(ZEffectHostOpcode)> hook;
  ZViewSlot<ZEffectHost> listener{&listenerLock};

 private:
  static int64_t OnPluginCall(void* host, int opcode, ZEffectArguments* arguments);

  ZLock listenerLock;
  ZString name;
  ZEffectInterface function;
  void* effect = nullptr;
  ZPlugin* plugin = nullptr;
};
