#include "core/exception.h"
#include "plugin/adapter/effect_adapter.h"
#include "product/product.h"

namespace {

class ZBrenvikPlugin final : public ZAudioEffectPluginToAudioPluginAdapter {
 public:
  ~ZBrenvikPlugin() override { Finish(); }
};

}  // namespace

std::unique_ptr<ZAudioPlugin> CreatePluginObject() {
  auto plugin = std::make_unique<ZBrenvikPlugin>();
  if (!plugin->Initialize("Brenvik", "Tarnwell", &ZDynamicEqAudioEffectPluginInterface))
    throw ZException("Error creating plugin.");
  return plugin;
}
