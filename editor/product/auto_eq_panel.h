// The automatic equalizer in the editor: the buttons of its panel, and its curves in the analyzer's graph.
#pragma once

#include "core/io/file_system.h"
#include "editor/product/auto_eq_jobs.h"
#include "editor/shapes/envelope_graph.h"
#include "gfx/bitmap.h"
#include "gui/files/choose_file.h"
#include "product/auto_eq.h"

class ZAdapterEditor;
class ZAnalyzerCurveGraph;
class ZAnalyzerView;
class ZButton;
class ZEqualizerView;
class ZLayout;

class ZAutoEqPanel final : public ZEventTarget, private AutoEqualizerView {
 public:
  /// Fills `panel`, and puts the drawn curve in front of the graphs added so far. All five outlive this object.
  ZAutoEqPanel(ZAdapterEditor& editor, FelquistCore& core, ZControl& panel, ZAnalyzerView& analyzerView,
               ZEqualizerView& equalizerView);

 private:
  using Analysis = FelquistCore::Analysis;

  void BuildPanel();
  ZButton& AddAnalyseButton(ZLayout& row, Analysis which, const char* help);
  ZButton& AddEqualizeButton(ZLayout& row, bool separate, const char* markup, const char* help);
  void AddSourceButtons();
  ZAnalyzerCurveGraph& AddAnalysisCurve(Analysis which);
  const ZBitmap* GetSwatch(Analysis which) const { return swatches[static_cast<int>(which)]; }

  /// The dialog starts in `folder` until it remembers another. Errors of `onChosen` are shown.
  void ChooseFile(const char* name, ZFileMode mode, const char* title, ZFile::FileTypes types, const ZString& folder,
                  std::function<void(const ZString& path)> onChosen);
  void AnalyseAudioFile();
  void LoadAndAnalyseAudioFile(const ZString& path, Analysis which);
  void LoadSourceAnalysis();
  void SaveSourceAnalysis();
  void ToggleDrawMode();

  void AutoEqualizerChanged() override;
  void ShowInformation(const ZString& text) override { jobs.ShowMessage(text, false); }
  void ShowError(const ZString& text) override { jobs.ShowMessage(text, true); }

  ZAdapterEditor& editor;
  FelquistCore& core;
  ZControl& panel;
  ZAnalyzerView& analyzerView;
  ZEqualizerView& equalizerView;

  ZAnalyzerCurveGraph &liveCurve, &targetCurve, &sourceCurve;
  ZEnvelopeGraph drawnCurve;
  const ZBitmap* swatches[2];  // the panel owns them
  ZButton *sourceButton, *targetButton, *equalizeButton, *separateButton;
  ZButton *fileButton, *drawButton, *loadButton, *saveButton;
  ZAutoEqJobs jobs;
  ZViewLink link;
};
