/*
 * Exports the effect's entry point by forwarding each call to ServeEffectInterface.
 */
#include "product/effect.h"
#include "product/product.h"

int64_t ZDynamicEqAudioEffectPluginInterface(void* effect, int opcode, ZEffectArguments* arguments) {
  return ServeEffectInterface<ZDynamicEqAudioEffectPlugin>(effect, opcode, arguments);
}
