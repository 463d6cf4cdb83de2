// The analyzer's switches and actions along the top edge of its graph.
#pragma once

#include "editor/analyzer/analyzer_window.h"

class ZAnalyzerView;
class ZButton;

class ZAnalyzerButtons final : public ZEventTarget {
 public:
  struct Options {
    ZAnalyzerWindowOptions window;  // its `comparison` also decides on "Copy" and "Paste"
    bool sideChain = true;
    bool pre = true;
  };

  /// Appends the buttons to `layout`. They and the view outlive this object.
  ZAnalyzerButtons(ZAnalyzerView& view, ZLayout& layout, const Options& options);

 private:
  ZButton& AddButton(const char* name, const ZSharedContent& content, const char* help);
  ZButton& AddSwitch(const char* name, const ZSharedContent& content, ZRelaxed<bool>& setting, const char* help);
  /// Runs `action` for each click, and shows the result at once.
  void OnClick(ZButton& button, std::function<void()> action);

  ZAnalyzerView& view;
  ZLayout& layout;
  ZSettingWatch watch;
};
