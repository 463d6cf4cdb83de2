#pragma once

#include <memory>

#include "core/base/string.h"
#include "plugin/effect/effect_protocol.h"

class ZPlugin;

/// Told by an effect to whoever hosts it. Not on the audio thread.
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
  /// Throws "Error creating plugin." when the function is null or gives no effect. `listener` may be null.
  ZAudioEffectPluginHost(ZString name, ZEffectInterface function, ZEffectHost* listener = nullptr);
  /// The effect waits for its lock and is destroyed.
  ~ZAudioEffectPluginHost();
  ZAudioEffectPluginHost(const ZAudioEffectPluginHost&) = delete;
  ZAudioEffectPluginHost& operator=(const ZAudioEffectPluginHost&) = delete;

  ZPlugin& GetPlugin() const { return *plugin; }
  const ZString& GetName() const { return name; }

 private:
  static int64_t OnPluginCall(void* host, int opcode, ZEffectArguments* arguments);
  int64_t Call(ZEffectOpcode opcode, uint64_t first = 0, uint64_t second = 0) const;

  ZString name;
  ZEffectInterface function;
  ZEffectHost* listener;
  void* effect = nullptr;
  ZPlugin* plugin = nullptr;
};
