/*
 * Connects the automatic equalizer's core with the editor: it builds the panel's buttons, adds the
 * analysis curves to the analyzer's graph and starts the core's operations. Clicks and dropped
 * files only call the core, and longer jobs are handed to `jobs`, which shows their progress and
 * messages. The way back is AutoEqualizerChanged, which derives the state of the buttons and
 * curves from the core, so the panel keeps no copy of that state. The view is attached as the last
 * member, and the buttons must be built before the first refresh.
 */
#include "editor/product/auto_eq_panel.h"

#include "core/base/exception.h"
#include "editor/analyzer/analyzer_view.h"
#include "editor/equalizer/equalizer_view.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/product/auto_eq_settings.h"
#include "gfx/bitmap_adjust.h"
#include "gui/base/caption_button.h"
#include "gui/base/windows.h"
#include "gui/files/file_dialog.h"
#include "gui/graphs/graph_drawing.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "plugin/equalizer/band_parameters.h"
#include "product/analysis_files.h"

namespace {

using Analysis = FelquistCore::Analysis;

// The help texts call these the orange line (source) and the blue line (target), so a change here
// has to be made there too.
constexpr ZColor GetAnalysisColor(Analysis which) {
  return which == Analysis::Source ? ZColor(0xAC, 0x40, 0) : ZColor(0, 0x40, 0xAC);
}

/// The source's line is dashed: not everyone can tell its colour from that of the live analyzer.
constexpr bool IsDashed(Analysis which) {
  return which == Analysis::Source;
}

/// A piece of the line as a legend shows it, owned by the control. It outlives a change of the style, so its colour can
/// be seen on light and on dark buttons.
const ZBitmap* MakeSwatch(ZControl& control, Analysis which) {
  ZBitmap& swatch = control.AdoptObject(std::make_unique<ZBitmap>(control.ScaleX(16), control.ScaleY(4)));
  swatch.Fill(MakeLight(GetAnalysisColor(which)));
  if (IsDashed(which)) {
    // Cuts the gap out of the middle. With a width of 16 and a gap of 4, `left` is (16 - 4) / 2 =
    // 6 and columns 6 to 9 are cleared, leaving two dashes of 6. Copy replaces the pixels, where
    // blending an empty colour would leave the line whole.
    const int width = swatch.GetWidth(), gap = control.ScaleX(4), left = (width - gap) / 2;
    ZDrawer(swatch).FillRectangle({left, 0, left + gap - 1, swatch.GetHeight() - 1}, {}, ZColorOp::Copy);
  }
  return &swatch;
}

/// Styled text whose <img number=N> are these pictures.
ZContentData MakeCaption(const ZString& markup, std::initializer_list<const ZBitmap*> images) {
  // The numbers follow the order of the list: for {target, source}, number 0 is the target's
  // picture and 1 the source's.
  const auto text = std::make_shared<ZSTML>(markup, true);
  for (int number = 0; const ZBitmap* image : images) text->RegisterObject(number++, image);
  return {.styledText = text, .alignment = ZAlignment::CenterCenter};
}

/// Takes dropped files.
class ZButtonAnalyse final : public ZButton {
 public:
  using ZButton::ZButton;

  // Must be set before a file can be dropped, since calling an empty std::function throws.
  // AddAnalyseButton does so.
  std::function<void(const ZString& path)> OnFile;

  // Takes the first path and ignores the others. A button that is disabled, itself or through a
  // parent, refuses the drop.
  bool OnDropFiles(const std::vector<ZString>& paths) override {
    if (paths.empty() || !IsEnabledInTree()) return false;
    OnFile(paths.front());
    return true;
  }
  /// The gaps between the small buttons belong to those: who misses one must not start a capture.
  bool ProcessInput(const ZSystemEvent& event) override {
    // Compares only x with the left edges of the children, so everything right of the leftmost one
    // counts as beside them. With children starting at 100 and 150, a press at 145 is swallowed
    // and one at 80 reaches the button. A button without children swallows nothing.
    const auto isBeside = [x = ToControl(event).x](const ZControl* child) {
      return x >= child->GetRectInParent().left;
    };
    return (event.Type == ZSystemEvent::LeftDown && std::ranges::any_of(Children, isBeside)) ||
           ZButton::ProcessInput(event);
  }
};

/// Creates the folder of saved analyses. Empty when that is not possible.
ZString ProvideAnalysisFolder() {
  // A folder that can't be created must not keep the file dialog from opening: ChooseFile simply
  // suggests no folder when the result is empty.
  try {
    ZString folder = GetAnalysisFolder();
    if (!folder.IsEmpty()) ZFile::CreatePath(folder);
    return folder;
  } catch (const ZException&) {
    return {};
  }
}

}  // namespace

// The initializers follow the order of the members. `link` comes last, so the core can report to
// this view only once `jobs` exists, and it is destroyed first, before the `jobs` that the
// messages go through.
ZAutoEqPanel::ZAutoEqPanel(ZAdapterEditor& editor, FelquistCore& core, ZControl& panel, ZAnalyzerView& analyzerView,
                           ZEqualizerView& equalizerView)
    : editor(editor),
      core(core),
      panel(panel),
      analyzerView(analyzerView),
      equalizerView(equalizerView),
      liveCurve(analyzerView.AddExtraCurve(core.GetCaptureSet(), BlockProcessorKind::AverageInfinite)),
      targetCurve(AddAnalysisCurve(Analysis::Target)),
      sourceCurve(AddAnalysisCurve(Analysis::Source)),
      swatches{MakeSwatch(panel, Analysis::Target), MakeSwatch(panel, Analysis::Source)},
      jobs(core, panel),
      link(core.view.Attach(*this)) {
  // The graph works on the core's own curve rather than a copy, and is given the core's lock
  // because the curve is shared.
  drawnCurve.SetEnvelope(SharedEnvelope(core.drawnCurve, &core.GetLock()));
  drawnCurve.OwnColor = GetAnalysisColor(Analysis::Source);
  drawnCurve.Filled = false;
  analyzerView.GraphEditor.InsertGraph(0, drawnCurve, false);
  // Sets the button pointers, which have no value until then. AutoEqualizerChanged dereferences
  // them, so its first call has to come after this one.
  BuildPanel();
  // `this->` selects the members: the constructor's parameters have the same names and are not
  // captured, as the handler runs after they are gone.
  core.onBandsChanged.AddHandler(
      this, [this](auto&) { this->equalizerView.Equalizer.GetParameters().SendIfChanged(this->core.GetLastFit()); });
  analyzerView.OnResolutionChanged = [&core] { core.FitDrawingToDisplay(); };
  // Brings the new buttons and curves in line with whatever the core already holds or is doing.
  AutoEqualizerChanged();
}

ZAnalyzerCurveGraph& ZAutoEqPanel::AddAnalysisCurve(Analysis which) {
  // The curve asks the core for its spectrum instead of holding one, so a new analysis needs no
  // further call than a redraw. Without an analysis it gets an empty spectrum, and
  // AutoEqualizerChanged hides it.
  ZAnalyzerCurveGraph& curve =
      analyzerView.AddExtraCurve([&core = core, which] { return core.GetAnalysis(which).value_or(Spectrum{}); });
  curve.SetLook({.color = GetAnalysisColor(which), .dashed = IsDashed(which)});
  return curve;
}

void ZAutoEqPanel::BuildPanel() {
  panel.SetHelp(Translate(
      "<name>Automatic equalizer panel</name> contains long-term analysis and automatic equalization functions."));
  auto& settings = panel.AddCaptionButton("settings", "Settings");
  settings.Help = Translate("<name>Settings button</name> shows settings of the automatic equalization.");
  settings.OnClick.AddHandler(this, [this](auto&) {
    ShowAutoEqSettingsWindow(analyzerView.GraphEditor, core, equalizerView.ValueControlKind);
  });

  auto& row = panel.AddLayout<ZLayoutTop>();
  sourceButton = &AddAnalyseButton(
      row, Analysis::Source,
      "<name>Analyse source button</name> starts or stops the source analysis, which defines what you want your audio "
      "to sound like. Start the playback, press the button, wait until the line stops moving and press it again. You "
      "can also drop an audio file on the button to have the entire file analysed.");
  targetButton = &AddAnalyseButton(
      row, Analysis::Target,
      "<name>Analyse target button</name> starts or stops the target analysis, which defines the audio you want to "
      "process. Start the playback, press the button, wait until the line stops moving and press it again. You can "
      "also drop an audio file on the button to have the entire file analysed.");
  equalizeButton = &AddEqualizeButton(
      row, false, "<center><l1>Equalize</l1><center><img number=0> to sound like <img number=1>",
      "<name>Equalize button</name> performs automatic equalization. First analyse your recording, which gives the "
      "blue line. Then create the source analysis, the orange line, and press this button. Use the "
      "<reference>Smoothness</reference> parameter to control how much detail is matched.");
  separateButton = &AddEqualizeButton(
      row, true, "<center><l1>Separate</l1><center><img number=0> to not sound like <img number=1>",
      "<name>Separate button</name> fits a track into your mix by removing frequencies existing in both. Mute the "
      "track, add this plugin to the master track, analyse the mix there as the source and click "
      "<reference>Save</reference>. Then unmute the track, click <reference>Load</reference> here, analyse the track "
      "itself as the target, and press this button. Use the <reference>Dry/wet</reference> parameter to control the "
      "amount of the separation.");
  // Puts its buttons inside `sourceButton`, which therefore has to exist already.
  AddSourceButtons();
}

ZButton& ZAutoEqPanel::AddAnalyseButton(ZLayout& row, Analysis which, const char* help) {
  // The leading ZString is needed for the concatenation, because two literals can't be joined with
  // +.
  const ZString markup =
      ZString("<tr><td valign=center autosize=1><img number=0></td><td><center><l1>Analyse</l1><p>") +
      (which == Analysis::Source ? "source" : "target") + "</td></tr>";
  auto& button = row.Add<ZButtonAnalyse>("analyse", MakeCaption(markup, {GetSwatch(which)}));
  button.Switchable = button.AcceptFiles = true;
  // Whether the button is pressed follows from the core's capture state, which
  // AutoEqualizerChanged applies. A restored state could claim a capture that isn't running.
  button.EnableSaveState = false;
  button.MinClientSize.y = 40;
  button.SetFont(ZStdFont::Large1);
  button.SetHelp(Translate(help));
  button.OnClicked.AddHandler(this, [this, which](auto&) {
    // The same click starts and stops a capture. A result of false is answered with advice, not
    // treated as an error.
    if (!core.ToggleAnalysis(which))
      ShowInformation(
          Translate("No sound was heard. Start the playback, press the button, wait until the line stops moving and "
                    "press it again."));
  });
  button.OnFile = [this, which](const ZString& path) { LoadAndAnalyseAudioFile(path, which); };
  return button;
}

ZButton& ZAutoEqPanel::AddEqualizeButton(ZLayout& row, bool separate, const char* markup, const char* help) {
  auto& button =
      row.Add<ZButton>("equalize", MakeCaption(markup, {GetSwatch(Analysis::Target), GetSwatch(Analysis::Source)}));
  button.SetFont(ZStdFont::Bold);
  button.SetHelp(Translate(help));
  button.OnClicked.AddHandler(this, [this, separate](auto&) {
    // The question is asked only if bands would be lost, and before the job starts, so that
    // declining leaves everything as it was.
    if (core.WouldReplaceBands() &&
        !editor.ConfirmLoss("Are you sure you want to replace the present bands? This cannot be undone."))
      return;
    core.Equalize(separate);
    // Has to follow the start of the job: Await takes negative progress for a finished job and
    // would show nothing.
    jobs.Await("Analysing...");
  });
  return button;
}

// Places four small buttons in two columns on the source button. `add` always uses the newest
// layout, so each AddLayout call decides where the buttons after it go: Load and Save in the first
// column, File and Draw in the second.
void ZAutoEqPanel::AddSourceButtons() {
  const auto add = [this](const char* name, const char* text, void (ZAutoEqPanel::*action)(), const char* help) {
    auto& button = sourceButton->Layouts.back()->Add<ZButton>(name, Translate(text));
    button.SetHelp(Translate(help));
    button.OnClicked.AddHandler(this, [this, action](auto&) { (this->*action)(); });
    return &button;
  };
  const int margin = panel.ScaleX(2);
  sourceButton->AddLayout<ZLayoutOccupyBorder>(0, margin, margin, margin);
  sourceButton->AddLayout<ZLayoutRight>();
  loadButton = add("LoadSourceAnalysis", "Load", &ZAutoEqPanel::LoadSourceAnalysis,
                   "<name>Load button</name> loads a source analysis graph which you can then use for automatic "
                   "equalization.");
  saveButton = add("SaveSourceAnalysis", "Save", &ZAutoEqPanel::SaveSourceAnalysis,
                   "<name>Save button</name> stores current source analysis graph (orange line). It is worth saving "
                   "the analyses that you have drawn, so that you can use them again.");
  sourceButton->AddLayout<ZLayoutRight>();
  fileButton = add("analyse", "File", &ZAutoEqPanel::AnalyseAudioFile,
                   "<name>File button</name> lets you choose a file in your file system and analyse it completely "
                   "resulting in source analysis.");
  drawButton = add("DrawSourceAnalysis", "Draw", &ZAutoEqPanel::ToggleDrawMode,
                   "<name>Draw button</name> enables drawing mode, which you can use to draw requested frequency "
                   "response instead of comparing it to spectrum of another recording.");
  drawButton->Switchable = true;
  drawButton->EnableSaveState = false;
  // With the border layout at index 0 and the Load column at 1, this moves the File column from 2
  // to 1 and the Load column to 2. It has to stay last: afterwards `Layouts.back()` is the Load
  // column again, and a further `add` would put its button there.
  sourceButton->MoveLastLayoutTo(1);  // the outer column, which Tab reaches last
}

void ZAutoEqPanel::ChooseFile(const char* name, ZFileMode mode, const char* title, ZFile::FileTypes types,
                              const ZString& folder, std::function<void(const ZString& path)> onChosen) {
  auto dialog = std::make_unique<ZFileDialog>(name, mode, Translate(title), ZString(), std::move(types));
  // Without a folder the dialog is left to choose where it starts.
  if (!folder.IsEmpty()) dialog->SetPath(folder, false);
  // The callback owns `onChosen`, so it can run after ChooseFile has returned. RunGuarded
  // surrounds only the action on the chosen file, which is where reading or writing may throw.
  OpenFileDialog(panel, std::move(dialog), [this, onChosen = std::move(onChosen)](const ZString& path) {
    ZWindows::RunGuarded([&] { onChosen(path); }, &panel);
  });
}

void ZAutoEqPanel::AnalyseAudioFile() {
  ChooseFile("AudioFileAnalysis", ZFileMode::Load, "Analyse audio file", GetAudioFileTypes(), {},
             [this](const ZString& path) { LoadAndAnalyseAudioFile(path, Analysis::Source); });
}

void ZAutoEqPanel::LoadAndAnalyseAudioFile(const ZString& path, Analysis which) {
  // The capture ended here is normally that of `which` itself: during one, AutoEqualizerChanged
  // disables the other analysis's button, and a disabled button takes no drops. The result is
  // ignored, so a capture without sound brings no advice when a file is about to replace it.
  if (core.IsCapturing()) core.ToggleAnalysis(which);  // else its end would overwrite the file's analysis
  core.LoadAndAnalyseAudioFile(path, which);
  jobs.Await("Loading the file...");
}

void ZAutoEqPanel::LoadSourceAnalysis() {
  ChooseFile("SourceAnalysis", ZFileMode::Load, "Load source analysis", GetAnalysisFileTypes(), ProvideAnalysisFolder(),
             [this](const ZString& path) { core.LoadSourceAnalysis(path); });
}

void ZAutoEqPanel::SaveSourceAnalysis() {
  // Checked before the dialog opens, so that nobody picks a file name for an analysis that doesn't
  // exist.
  if (!core.GetAnalysis(Analysis::Source))
    return ShowInformation(Translate("You have to analyse your recording first using Analyse button."));
  ChooseFile("SourceAnalysis", ZFileMode::Save, "Save source analysis", GetAnalysisFileTypes(), ProvideAnalysisFolder(),
             [this](const ZString& path) { core.SaveAnalysis(path); });
}

void ZAutoEqPanel::ToggleDrawMode() {
  // Only asks the core to change. The button's pressed look and the drawn curve follow in
  // AutoEqualizerChanged.
  core.SwitchDrawing(!core.IsDrawing());
}

// Recomputes everything from the core, so it can be called at any time and any number of times.
// For example, while the target is captured, `idle` is false: the target button stays enabled and
// pressed, the source button with its small buttons is unavailable, the live curve is solid blue,
// and the stored curves and the bands are hidden.
void ZAutoEqPanel::AutoEqualizerChanged() {
  const bool capturing = core.IsCapturing(), capturingSource = core.IsCapturingSource(), drawing = core.IsDrawing();
  const bool idle = !capturing && !drawing;
  const bool hasSource = core.GetAnalysis(Analysis::Source).has_value();

  // Draw sits inside this button and depends on it being enabled, so the source button must stay
  // enabled during drawing, or the mode could not be left there.
  sourceButton->SetEnabled(!capturing || capturingSource || drawing);
  sourceButton->SetSwitched(capturingSource);
  targetButton->SetEnabled(!capturingSource && !drawing);
  // The core reports a capture and whether it is the source's; a capture that is not the source's
  // is the target's.
  targetButton->SetSwitched(capturing && !capturingSource);
  for (ZButton* button : {equalizeButton, separateButton}) button->SetEnabled(core.CanEqualize());
  for (ZButton* button : {loadButton, fileButton}) button->SetEnabled(idle);
  saveButton->SetEnabled(idle && hasSource);
  drawButton->SetEnabled(!capturing);
  drawButton->SetSwitched(drawing);

  // Without a capture this yields the target, which has no effect because the live curve is hidden
  // then.
  const Analysis captured = capturingSource ? Analysis::Source : Analysis::Target;
  liveCurve.SetLook({.color = GetAnalysisColor(captured), .strip = true, .dashed = IsDashed(captured)});
  liveCurve.SetVisible(capturing);
  // Unlike the source curve, the target's stays visible during drawing, so the user can draw
  // against it. The drawn curve takes the place of the source's.
  targetCurve.SetVisible(!capturing && core.GetAnalysis(Analysis::Target));
  sourceCurve.SetVisible(idle && hasSource);
  drawnCurve.Show(drawing);
  equalizerView.ShowBands(idle);
  equalizerView.ShowPassLines(!drawing);  // they stand over the ends of the drawn curve
  analyzerView.UpdateGraphs();
}
