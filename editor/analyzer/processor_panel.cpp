// The panel "Appearance" of the analyzer's settings: a column for each processor, and one for the comparison.

#include "core/base/exception.h"
#include "editor/analyzer/analyzer_window.h"
#include "editor/colors/color_select_button.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/panel.h"
#include "product/analysis_files.h"

// Builds one column per processor kind and, with the comparison option, a further one for the
// pasted spectrum. Each column is a toggle in the upper layout and a panel in the lower one, both
// made by BuildProcessorPanel; the copy and paste buttons are added to the returned panel
// afterwards.
void ZAnalyzerWindow::AddAppearancePanel(ZControl& page) {
  // Indexed by the value of BlockProcessorKind, so the entries must stay in that enum's order.
  static constexpr struct {
    const char *title, *help;
  } Columns[BlockProcessorKinds] = {
      {"Average",
       "<name>Average</name> shows the mean spectrum over the time that is set as <reference>Averaging</reference>."},
      {"Average (infinite)", "<name>Average (infinite)</name> shows the mean spectrum since the last reset."},
      {"Maximum", "<name>Maximum</name> shows the highest levels, which fall slowly."},
      {"Maximum (infinite)", "<name>Maximum (infinite)</name> shows the highest levels since the last reset."}};
  auto& appearance = page.AddLayout<ZLayoutTop>().Add<ZPanel>("Appearance");
  appearance.SetCaption(Translate("Appearance"));
  auto& toggles = appearance.AddLayout<ZLayoutTop>();
  auto& panels = appearance.AddLayout<ZLayoutTop>();
  // Beside the colour button, which is in the panel's last row.
  const auto addButton = [](ZControl& panel, const char* name, ZStdIcon icon, const char* help) -> ZButton& {
    // Relies on the colour button's layout being the last one in the panel. A row added after it
    // in BuildProcessorPanel would draw the copy and paste buttons along.
    auto& button = panel.Layouts.back()->Add<ZButton>(name, icon);
    button.SetHelp(Translate(help));
    return button;
  };

  for (int kind = 0; kind < BlockProcessorKinds; kind++) {
    auto& processor = analyzer.processors[kind];
    // The boxes and their texts are the same in every column, so just the first column marks them
    // for the parent's help.
    ZControl& panel = BuildProcessorPanel(toggles, panels, Columns[kind].title, processor.enabled, processor,
                                          Columns[kind].help, kind == 0);
    if (!options.comparison) continue;
    ZButton& copy =
        addButton(panel, "comparecopy", ZStdIcon::ClipboardCopy,
                  "<name><img icon=clipboardcopy> button</name> copies current state into a clipboard so you can paste "
                  "into another analyzer for comparison.");
    // `kind` is captured by value because the handler runs long after the loop has ended.
    copy.OnClicked.AddHandler(this, [this, kind](auto&) { CopyComparison(analyzer, BlockProcessorKind(kind)); });
    // The watch reports changes, not the present value, so the initial state is set here. The
    // button needs a watch of its own because BuildProcessorPanel collected the controls it
    // switches before this one existed.
    copy.SetEnabled(processor.enabled);
    watch.Add(processor.enabled, [&copy, &processor] { copy.SetEnabled(processor.enabled); });
  }
  if (!options.comparison) return;
  ZControl& panel =
      BuildProcessorPanel(toggles, panels, "Comparison", analyzer.comparisonEnabled, analyzer.comparisonLook,
                          "<name>Comparison</name> shows the spectrum that was pasted from an analyzer.", false);
  addButton(panel, "comparepaste", ZStdIcon::ClipboardPaste,
            "<name><img icon=clipboardpaste> button</name> pastes a comparison from system clipboard.")
      .OnClicked.AddHandler(this, [this](auto&) {
        PasteComparison(analyzer);
        // Shows the pasted state at once instead of at the next tick.
        watch.Check();
      });
}

// The controls are bound to `enabled` and `look` by address, so both must outlive them.
ZControl& ZAnalyzerWindow::BuildProcessorPanel(ZLayout& toggles, ZLayout& panels, const char* title,
                                               ZRelaxed<bool>& enabled, ZSpectralAnalyzerAdvanced::CurveLook& look,
                                               const char* help, bool documented) {
  // The control's name is built from the untranslated title and so does not depend on the
  // language; the visible text is translated.
  auto& toggle = toggles.Add<ZButton>(ZString("Enable ") + title,
                                      ZContentData{.text = Translate(title), .image = ZStdIcon::Enable});
  toggle.SetFont(ZStdFont::Bold);
  toggle.SetHelp(Translate(help));
  toggle.MinClientSize.y = 24;
  toggle.Switchable = true;
  toggle.BindSwitchState(&enabled);
  // The analyzer is updated first, then the watch compares, so the panel's controls follow the
  // click without waiting for a tick.
  toggle.OnNotify.AddHandler(this, [this](auto&) {
    analyzer.Update();
    watch.Check();
  });
  watch.Add(enabled, toggle);

  auto& panel = panels.Add<ZContainer>(title);
  // The box names repeat from panel to panel; the containers around them differ by title.
  const auto addBox = [&](const char* label, const char* name, ZRelaxed<bool>& setting, const char* help) {
    auto& box = panel.AddLayout<ZLayoutTop>().Add<ZCheckBox>(name, Translate(label), &setting);
    box.SetHelp(Translate(help));
    box.InParentHelp = documented;
    watch.Add(setting, box);
  };
  // The 20 dB and the 4 in this help text mirror the factor 0.1 and MostPeaks in FindPeaks, and
  // have to change together with them.
  addBox("Show peaks", "ShowPeaks", look.peaks,
         "<name>Show peaks</name> enables detection of frequencies with highest magnitudes. Displayed are those "
         "frequencies, which are at most 20dB lower than the maximum, and there may be at most 4 of them. Note that "
         "this feature requires additional CPU power. ");
  addBox("Show sonogram", "ShowColorValues", look.showColorValues,
         "<name>Show sonogram</name> displays a small single-state sonogram in the bottom of the graph. This may help "
         "you compare relevant frequencies, because it is usually easier to compare colors than graph values.");
  addBox("Full sonogram", "ShowColorValuesFill", look.showColorValuesFill,
         "<name>Full sonogram</name> makes the sonogram enabled by <reference>Show sonogram</reference> fill the whole "
         "area.");
  addBox("Fill interior", "FillInterior", look.fill,
         "<name>Fill interior</name> makes the resulting graph filled. Note that this takes additional CPU power.");
  addBox("Override color", "OverrideColor", look.overrideColor,
         "<name>Override color</name> changes color of the graph to the one editable below.");
  watch.Add(look.color, panel.AddLayout<ZLayoutTop>().Add<ZColorSelectButton>("Color", &look.color));

  // Without the buttons that are added later: pasting is what switches the comparison on.
  const auto updateState = [controls = panel.Children, &enabled] { SetControlsEnabled(controls, enabled); };
  watch.Add(enabled, updateState);
  // Adding to the watch records the present value as already seen, so the first run has to be made
  // by hand.
  updateState();
  return panel;
}
