/*
 * Wraps the shell editor in a threaded editor whose factory initializes the windowing library
 * first, gives back null if that fails, and otherwise builds the shell with the product's own part
 * inside.
 */
#include "editor/product/brenvik_editor.h"

#include "editor/host/embedded_editor.h"
#include "editor/product/product_editor.h"
#include "editor/shell/shell_editor.h"
#include "editor/shell/style_setup.h"
#include "gui/graphs/graph.h"
#include "plugin/shell/effect_shell.h"
#include "product/effect.h"
#include "product/product.h"

namespace {

class ZBrenvikEditor final : public ZShellEditor {
 public:
  ZBrenvikEditor(ZTarnwellAudioEffectPlugin& shell, ZGraphRanges& graphView)
      : ZShellEditor(shell, {750, 600}, BrenvikVersion), graphView(graphView) {}

 private:
  void CreateEditor() override {
    AddPart<ZProductEditor>(*this, dynamic_cast<ZDynamicEqAudioEffectPlugin&>(*Shell.GetEffect()), graphView);
    ZShellEditor::CreateEditor();
  }

  ZGraphRanges& graphView;
};

}  // namespace

std::unique_ptr<ZEmbeddedEditor> CreateBrenvikEditor(ZAudioPlugin& plugin) {
  auto& shell = dynamic_cast<ZTarnwellAudioEffectPlugin&>(plugin);
  // The closure owns the ranges and is mutable, so successive editors share one zoom; each editor
  // holds a reference into it and must not outlive it.
  return std::make_unique<ZThreadedEditor>(
      [&shell, graphView = ZGraphRanges()]() mutable -> std::unique_ptr<ZPluginEditor> {
        if (!InitializeZWindows(*ZModuleUser())) return nullptr;
        return std::make_unique<ZBrenvikEditor>(shell, graphView);
      });
}
