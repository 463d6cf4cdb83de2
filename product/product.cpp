/*
 * Defines the exported entry that serves the effect, and the factory that hands this same entry to
 * the plug-in object.
 */
#include "product/product.h"

#include "core/base/exception.h"
#include "plugin/shell/effect_shell.h"
#include "product/effect.h"

int64_t ZDynamicEqAudioEffectPluginInterface(void* effect, int opcode, ZEffectArguments* arguments) {
  return ServeEffectInterface<ZDynamicEqAudioEffectPlugin>(effect, opcode, arguments);
}

std::unique_ptr<ZAudioPlugin> CreatePluginObject() {
  auto plugin = std::make_unique<ZTarnwellAudioEffectPlugin>();
  // If this fails, the throw also destroys the object.
  if (!plugin->Initialize(BrenvikName, BrenvikMaker, &ZDynamicEqAudioEffectPluginInterface))
    throw ZException("Error creating plugin.");
  return plugin;
}
