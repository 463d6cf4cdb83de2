/*
 * Creates the plug-in object and connects it to the effect's interface; a failed start throws
 * instead of returning it.
 */
#include "core/exception.h"
#include "plugin/shell/effect_shell.h"
#include "product/product.h"

std::unique_ptr<ZAudioPlugin> CreatePluginObject() {
  auto plugin = std::make_unique<ZTarnwellAudioEffectPlugin>();
  if (!plugin->Initialize("Brenvik", "Tarnwell", &ZDynamicEqAudioEffectPluginInterface))
    throw ZException("Error creating plugin.");
  return plugin;
}
