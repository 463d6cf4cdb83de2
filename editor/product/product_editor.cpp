/*
 * Assembles the equalizer graph, its buttons and two folding panels inside the area handed over by
 * the effect, and tears them down when the editor closes. The graph carries an analyzer view and
 * an equalizer view; the buttons and panels are built on these two, so the views come first and go
 * last. Fold states live in the effect and the zoom in the caller's ranges, so both survive a
 * closed editor. The Reset and Invert buttons change the equalizer itself, after which the view is
 * refreshed from it.
 */
#include "editor/product/product_editor.h"

#include "core/base/exception.h"
#include "editor/analyzer/analyzer_view.h"
#include "editor/equalizer/band_list.h"
#include "editor/equalizer/equalizer_view.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/product/analyzer_buttons.h"
#include "editor/product/auto_eq_panel.h"
#include "gui/base/caption_button.h"
#include "gui/base/setting_watch.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/panel.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/parameter_adapters.h"
#include "product/effect.h"

namespace {

/// A panel that folds up. Whether it is folded is one of the effect's settings, which a load may change.
class CollapsablePanel final : public ZPanel {
 public:
  CollapsablePanel(ZControl* parent, const ZString& name, const ZString& caption, ZRelaxed<bool>& setting)
      : ZPanel(parent, name), setting(setting) {
    SetCaption(caption);
    Collapsable = true;
    SetCollapsed(setting);
    watch.Add(setting, [this] { SetCollapsed(this->setting); });
  }

  std::function<void()> OnFolded;

 private:
  void OnCollapsedChanged() override {
    setting = IsCollapsed();
    // Runs on folding but not on unfolding, and ahead of the check below, so also while the window
    // is not prepared yet.
    if (setting && OnFolded) OnFolded();
    if (!TopLevel.IsPrepared()) return;
    // The window keeps its size, but the user can now shrink it by the height of a collapsed panel.
    const bool resizes = std::exchange(Window->UseDefaultSize, false);
    Window->ComputeMinimalSize();
    Window->UseDefaultSize = resizes;
    // The minimum may not exceed the present height: if unfolding computes 640 in a window 600
    // high, the limit becomes 600.
    Window->MinSize.y = std::min(Window->MinSize.y, Window->GetSize().y);
    Window->UpdateLayout();
  }

  ZRelaxed<bool>& setting;
  ZSettingWatch watch{*this};
};

}  // namespace

// The link is the last member, so the effect learns of this object after the other members exist,
// and the link is destroyed before them.
ZProductEditor::ZProductEditor(ZAdapterEditor& window, ZDynamicEqAudioEffectPlugin& effect, ZGraphRanges& graphView)
    : window(window), effect(effect), graphView(graphView), link(effect.editor.Attach(*this)) {}

ZProductEditor::~ZProductEditor() = default;

void ZProductEditor::CreateEditor(const ZEffectEditorArea& area) {
  ZControl& container = *area.user;
  auto& graph = container.Add<ZGraphEditor>("Graph");
  graph.MinClientSize.y = 300;
  graph.SetView(graphView);
  container.SetClientControl(&graph);
  const auto kind = window.GetValueControlKind();
  FelquistCore& core = effect.GetAutomaticEqualizer();
  analyzerView = std::make_unique<ZAnalyzerView>(core.analyzer, core.sonogram, graph, ZAnalyzerView::Axes::Right);
  equalizerView = std::make_unique<ZEqualizerView>(effect.GetEqualizer(), graph, kind);
  equalizerView->IsMidSide = [this] {
    const ZChannelMode mode = window.Adapter.channelMode;
    return mode == ZChannelMode::Mono || mode == ZChannelMode::Stereo || mode == ZChannelMode::MonoStereo;
  };
  // Registered under the equalizer view rather than this object, because the handler uses the
  // view, which CloseEditor destroys while this object lives on.
  window.OnProcessingInitialized.AddHandler(equalizerView.get(), [this](ZAdapterEditor::ProcessingParams& format) {
    equalizerView->OnChannelsChanged.Fire({{nullptr, equalizerView.get()}, format.channels});
  });
  window.OnSettingsLoaded.AddHandler(equalizerView.get(), [this](auto&) { equalizerView->Actualise(); });

  auto& buttons = graph.AddLayout<ZLayoutTop>();
  equalizerView->CreatePassTypeControls(buttons);
  equalizerView->CreateGraphButtons(buttons, window.GetModule().GetMakerDataPath());
  // The analyzer's smoothness is the effect's parameter.
  analyzerButtons = std::make_unique<ZAnalyzerButtons>(
      *analyzerView, buttons, ZAnalyzerButtons::Options{.window = {.smoothness = false, .kind = kind}});

  // Made from top to bottom, as Tab goes through them. The first bottom layout lies lowest.
  CreateBandsPanel(container);
  auto& panel = container.AddLayout<ZLayoutBottom>().Add<CollapsablePanel>(
      "AutoEqualizer", Translate("Automatic equalizer"), effect.autoEqPanelCollapsed);
  // Swaps the last two layouts without touching the order of creation: of five layouts, the new
  // one moves from index 4 to 3 and Bands ends at 4. The automatic equalizer thus lies below
  // Bands, yet Tab reaches Bands first.
  container.MoveLastLayoutTo(static_cast<int>(container.Layouts.size()) - 2);
  autoEqPanel = std::make_unique<ZAutoEqPanel>(window, core, panel, *analyzerView, *equalizerView);
  panel.OnFolded = [&core] { core.EndWork(); };  // its buttons are gone, and the bands rest during a capture

  // Last, so that the lines get a press before all other graphs.
  const auto getFrequency = [this](GlobalControl control) {
    return GetEditedStorage<double>(window.Adapter, effect.GetControl(control));
  };
  equalizerView->InsertPassLines(getFrequency(GlobalControl::HighPass), getFrequency(GlobalControl::LowPass));
}

// Saves the zoom while the view still exists; the null check covers a close without a built
// editor. The panel and the buttons hold references to the views, so they must be destroyed before
// them.
void ZProductEditor::CloseEditor() {
  if (equalizerView) graphView = equalizerView->GraphEditor.GetView();
  autoEqPanel.reset();
  analyzerButtons.reset();
  equalizerView.reset();
  analyzerView.reset();
}

void ZProductEditor::CreateBandsPanel(ZControl& container) {
  auto& panel = container.AddLayout<ZLayoutBottom>().Add<CollapsablePanel>("Bands", Translate("Bands"),
                                                                           effect.bandsPanelCollapsed);
  BuildBandListPanel(*equalizerView, panel, true);

  // The click handler copies `action` because it outlives this function. The refresh follows the
  // action unconditionally, so it also runs when the user declines the reset.
  const auto addButton = [&](const char* name, const char* help, void (ZProductEditor::*action)()) {
    ZCaptionButton& button = panel.AddCaptionButton(name, Translate(name));
    button.Help = Translate(help);
    button.OnClick.AddHandler(equalizerView.get(), [this, action](auto&) {
      (this->*action)();
      equalizerView->Actualise();
    });
  };
  addButton("Reset", "<name>Reset button</name> restores the original equalizer settings.",
            &ZProductEditor::OnResetBands);
  addButton("Invert", "<name>Invert button</name> inverts gains of all bands.", &ZProductEditor::OnInvertBands);
}

void ZProductEditor::OnResetBands() {
  if (!window.ConfirmLoss("Are you sure you want to reset all bands? This cannot be undone.")) return;
  ZEqualizerBase& equalizer = effect.GetEqualizer();
  equalizer.Edit(equalizer.MakeDefaultBands());
}

void ZProductEditor::OnInvertBands() {
  ZEqualizerBase& equalizer = effect.GetEqualizer();
  std::vector<BandPoint> bands = equalizer.CopyUnmodulatedBands();
  // A gain of 6 becomes -6, and a second press restores it. Subtracting from 0 turns 0 into +0,
  // where a unary minus would give -0.
  for (BandPoint& band : bands) band.Gain = 0 - band.Gain;  // never a negative zero
  equalizer.Edit(std::move(bands));
}
