/*
 * Fills a layout with the controls of a spectral analyzer: switches bound directly to the
 * analyzer's own settings, and buttons that run an action. A switch is a plain button that is also
 * tied to a setting and registered with one shared watch. Actions pass through OnClick, which
 * checks that watch and redraws the graphs after them. The options are read once, during
 * construction, to decide which optional buttons exist.
 */
#include "editor/product/analyzer_buttons.h"

#include "core/base/exception.h"
#include "editor/analyzer/analyzer_view.h"
#include "gui/base/open_dialogs.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/layout.h"
#include "gui/widgets/button.h"
#include "product/analysis_files.h"

ZAnalyzerButtons::ZAnalyzerButtons(ZAnalyzerView& view, ZLayout& layout, const Options& options)
    : view(view), layout(layout), watch(view.GraphEditor) {
  ZSpectralAnalyzerAdvanced& analyzer = view.Analyzer;
  // Captures the analyzer itself, not the local reference, so the copies kept by the buttons stay
  // valid after the constructor returns.
  const auto update = [&analyzer] { analyzer.Update(); };

  OnClick(AddSwitch("Analyzer", Translate("Analyzer"), analyzer.enabled,
                    "<name>Analyzer button</name> enables or disables the analyzer."),
          update);
  // A click also turns the analyzer on, whichever way the fill was switched. That changes a
  // setting whose own button was not clicked, which is why OnClick checks the watch after the
  // action.
  OnClick(AddSwitch("Fill", Translate("Fill"), analyzer.processors[0].showColorValuesFill,
                    "<name>Fill button</name> enables or disables the full-sized analyzer microsonogram."),
          [&analyzer] {
            analyzer.enabled = true;
            analyzer.Update();
          });
  OnClick(AddSwitch("Sonogram", Translate("Sonogram"), analyzer.sonogramEnabled,
                    "<name>Sonogram button</name> enables or disables the sonogram."),
          update);
  // The window options are copied into the handler because `options` is only a reference, which
  // may be gone by the time of a click.
  OnClick(AddButton("Settings", Translate("Settings"),
                    "<name>Settings button</name> shows settings of the analyzer and sonogram."),
          [&view, window = options.window] {
            ShowDialog(view.GraphEditor, std::make_unique<ZAnalyzerWindow>(&view.GraphEditor, view.Analyzer, window));
          });

  // The switches without OnClick just change their bound setting: no Update and no redraw is
  // requested from here.
  if (options.sideChain)
    AddSwitch("Side-chain", Translate("Side-chain"), analyzer.useSideChain,
              "<name>Side-chain button</name> makes the analyzer & sonogram work with the sidechain signal instead of "
              "the normal input.");
  if (options.pre)
    AddSwitch(
        "Pre", Translate("Pre"), analyzer.pre,
        "<name>Pre button</name> makes the analyzer & sonogram work with the input signal instead of the output.");

  AddSwitch("Pause", ZStdIcon::Pause, analyzer.freeze,
            "<name><img icon=pause> button</name> stops the analyzer temporarily.");
  AddSwitch("Normalize", ZStdIcon::Up, analyzer.normalize,
            "<name><img icon=up> button</name> controls the normalization, which makes the loudest frequency reach "
            "0dB.");
  OnClick(AddButton("Reset", ZStdIcon::Cancel,
                    "<name><img icon=Cancel> button</name> resets analyzer state. This is particularly useful when "
                    "analyzing infinite average and maximum."),
          [&analyzer] { analyzer.Reset(); });
  // Everything below this return exists only with comparison enabled, so buttons meant for every
  // analyzer belong above it.
  if (!options.window.comparison) return;
  OnClick(AddButton("Copy", ZStdIcon::ClipboardCopy,
                    "<name><img icon=ClipboardCopy> button</name> copies current analysis to clipboard. Then you can "
                    "use the paste button to show the analysis in any analyzer."),
          [&analyzer] { CopyComparison(analyzer); });
  OnClick(AddButton("Paste", ZStdIcon::ClipboardPaste,
                    "<name><img icon=ClipboardPaste> button</name> pastes analysis from the system clipboard and "
                    "displays it in the graph."),
          [&analyzer] { PasteComparison(analyzer); });
}

// `help` is translated here but `content` is not: callers pass a translated text or an icon.
ZButton& ZAnalyzerButtons::AddButton(const char* name, const ZSharedContent& content, const char* help) {
  auto& button = layout.Add<ZButton>(name, content);
  button.SetButtonLook(false);
  button.SetHelp(Translate(help));
  button.LayoutRatio.x = 0;
  return button;
}

ZButton& ZAnalyzerButtons::AddSwitch(const char* name, const ZSharedContent& content, ZRelaxed<bool>& setting,
                                     const char* help) {
  ZButton& button = AddButton(name, content, help);
  button.Switchable = true;
  // The button keeps the address of the setting, so the setting must outlive it.
  button.BindSwitchState(&setting);
  watch.Add(setting, button);
  return button;
}

void ZAnalyzerButtons::OnClick(ZButton& button, std::function<void()> action) {
  button.OnClicked.AddHandler(this, [this, action = std::move(action)](auto&) {
    // The order matters: the action may change settings, the watch then compares them with their
    // controls, and the redraw comes last so that it shows the result.
    action();
    watch.Check();
    view.UpdateGraphs();
  });
}
