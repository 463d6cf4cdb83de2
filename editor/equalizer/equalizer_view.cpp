/*
 * Connects an equalizer with its graph editor: it adds the graphs, the pass lines and the header
 * buttons, and opens the band windows. Edits made here call UpdateFilters, which recomputes the
 * filters and then calls Actualise. Actualise compares the equalizer with a stored picture of its
 * values, fires OnBandChanged for bands that differ and repaints if needed. A timer calls it as
 * well, so changes made elsewhere are found by comparison, without a notification.
 */
#include "editor/equalizer/equalizer_view.h"

#include "core/base/exception.h"
#include "core/values/unit_text.h"
#include "core/values/value_list.h"
#include "editor/equalizer/advanced_window.h"
#include "editor/equalizer/areas_window.h"
#include "editor/equalizer/band_ranges.h"
#include "editor/equalizer/band_window.h"
#include "editor/presets/preset_buttons.h"
#include "gui/base/loop_stack.h"
#include "gui/base/open_dialogs.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/value_button.h"
#include "product/dynamic_eq.h"

namespace {

constexpr ZColor FirstChannelColor(0, 60, 120), SecondChannelColor(0, 160, 0), PassLineColor(128, 0, 0);

// Flattens a band into numbers, harmonics first and then its fields, so that one comparison of
// vectors covers the whole band.
std::vector<double> ReadBand(const ZEqualizerBase& equalizer, const BandPoint& band) {
  std::vector<double> numbers(band.Harmonics.begin(), band.Harmonics.end());
  for (const BandFieldInfo& field : GetBandFields(equalizer.IsDynamic())) numbers.push_back(field.Get(band));
  return numbers;
}

/// Stores `next`, and answers whether that changed anything.
bool Renew(std::vector<double>& shown, const std::vector<double>& next) {
  // An empty vector differs from what is read, so the first comparison counts as a change.
  return std::exchange(shown, next) != next;
}

/// Text on the graph's own ground. The words stay together however wide the graph is.
void SetHeaderLook(ZControl& control) {
  control.SetButtonLook(false);
  control.LayoutRatio.x = 0;
}

}  // namespace

// The number of bands is fixed here by the size of shownBands. Its vectors start empty, so the
// final Actualise takes in all bands and sets up the curves before the first tick.
ZEqualizerView::ZEqualizerView(ZEqualizerBase& equalizer, ZGraphEditor& editor, ZValueControlKind valueControlKind)
    : Equalizer(equalizer),
      GraphEditor(editor),
      ValueControlKind(valueControlKind),
      bandGraph(equalizer),
      autoListenGraph(equalizer),
      firstShape(equalizer, 0),
      secondShape(equalizer, 1),
      areasGraph(equalizer.areas),
      shownBands(equalizer.GetBands().size()),
      watch(editor) {
  SetupGraphEditor();
  bandGraph.OnPointChange.AddHandler(this, [this](auto&) { Actualise(); });
  bandGraph.OnPointRightClick.AddHandler(this, [this](auto& params) {
    // Ctrl with the right button leads straight to the advanced settings, if the equalizer is
    // dynamic.
    if (Equalizer.IsDynamic() && params.ctrl)
      ShowAdvancedDynamicSettingsWindow(params.item, WindowKind::Popup);
    else
      ShowBandWindow(params.item, WindowKind::Popup);
  });
  watch.Add([this] { OnTick(); });
  Actualise();
}

// The windows go first, because they hold references to this view and its equalizer. The graph
// editor must still exist at this point.
ZEqualizerView::~ZEqualizerView() {
  advancedWindow.reset();
  bandWindow.reset();
  // Both renderers are members of this view, so the editor must not keep pointers to them.
  GraphEditor.AxisX.Renderer = GraphEditor.AxisY.Renderer = nullptr;
  // The event that ends a drag may still be waiting, and would leave its band playing alone.
  Equalizer.currentBand = -1;
  Equalizer.listening = false;
  Equalizer.UpdateFilters();
}

void ZEqualizerView::SetupGraphEditor() {
  // A press is offered to the graphs in this order, and they are painted in the opposite one.
  for (ZGraph* graph :
       std::initializer_list<ZGraph*>{&bandGraph, &autoListenGraph, &firstShape, &secondShape, &areasGraph}) {
    if (graph != &autoListenGraph) graph->Layer = ZGraph::ZLayer::Top;
    GraphEditor.AddGraph(*graph);
  }
  secondShape.OwnColor = SecondChannelColor;

  gainAxis.BuildLabels(BandRanges.MinY, BandRanges.MaxY, 6, true);
  GraphEditor.Extent = BandRanges;
  GraphEditor.AxisX.Renderer = &frequencyAxis;
  GraphEditor.AxisY.Renderer = &gainAxis;
  GraphEditor.SetXValueFormatter(FormatLogFrequency);
  GraphEditor.SetYValueFormatter(FormatSignedDecibels);
  GraphEditor.SetHelp(Translate(
      "<name>Equalizer shape graph</name> defines the frequency response. You can use it to edit each eq band or you "
      "can use the separate editors underneath. Double-click on a band point to enable or disable it. Double-click "
      "anywhere in the graph to put a band there. Click using the right mouse button on a band point to edit "
      "additional settings."));
  GraphEditor.NoOwnHelp = true;  // the window's help tells of the buttons inside, too
}

void ZEqualizerView::InsertPassLines(const ZValueStorage<double>& highPass, const ZValueStorage<double>& lowPass) {
  // Each line is inserted at the front. The low-pass line comes second and so lies before the
  // high-pass line, and both are offered a press before the bands.
  for (const bool isLowPass : {false, true}) {
    ZLineGraphVertical& line = isLowPass ? lowPassLine : highPassLine;
    line.Value = isLowPass ? lowPass : highPass;
    line.OwnColor = PassLineColor;
    line.Wide = true;
    // Lets a line learn what part of a band lies under the pointer: the marker itself, one of the
    // band's other handles, or nothing.
    line.FindOther = [this](const ZGraphEditor& editor, ZPoint point) {
      using enum ZLineGraphVertical::Other;
      const auto hit = bandGraph.HitTest(editor, point);
      return !hit ? Nothing : hit->part == ZPullPointGraph::Part::Marker ? Point : Handle;
    };
    line.OnChange.AddHandler(this, [this](auto&) { UpdateFilters(); });
    GraphEditor.InsertGraph(0, line);
  }
  Actualise();  // or the first tick would take the lines for a change, and paint the graph again
}

// The buttons write straight into the equalizer's types. They are also remembered in
// settingControls, so that Actualise repaints them when a type changes elsewhere.
void ZEqualizerView::CreatePassTypeControls(ZLayout& layout) {
  const auto add = [&](const char* name, ZRelaxed<int>& type, const ZEnumNames& names, const char* help) {
    auto& button = layout.Add<ZValueButton>(name, std::make_unique<ZValueList>(&type, names));
    SetHeaderLook(button);
    button.SetHelp(Translate(help));
    button.MinClientSize.x = 48;  // for the longest name, so that the row stands still
    button.OnNotify.AddHandler(this, [this](auto&) { UpdateFilters(); });
    settingControls.push_back(&button);
  };
  add("HPType", Equalizer.highPassType, NamesOf(ZAudioFilters::HighPassType()),
      "<name>High-pass button</name> sets the slope of the high-pass. Drag the graph's left edge to set its "
      "frequency.");
  add("LPType", Equalizer.lowPassType, NamesOf(ZAudioFilters::LowPassType()),
      "<name>Low-pass button</name> sets the slope of the low-pass. Drag the graph's right edge to set its "
      "frequency.");
}

void ZEqualizerView::CreateGraphButtons(ZLayout& layout, const ZString& presetFolder) {
  auto& areas = layout.Add<ZButton>("Areas", Translate("Areas"));
  SetHeaderLook(areas);
  areas.SetHelp(
      Translate("<name>Areas button</name> displays settings of visual areas, which are useful for better "
                "orientation in the frequency spectrum."));
  // The folder is captured by value, because the handler runs long after this method has returned.
  areas.OnClicked.AddHandler(this, [this, &areas, presetFolder](auto&) { ShowAreasEditor(areas, presetFolder); });

  auto& listen = layout.Add<ZButton>("AutoListen", Translate("Auto-listen"));
  SetHeaderLook(listen);
  listen.SetHelp(Translate(
      "<name>Auto-listen button</name> enables auto-listen feature, which temporarily changes the equalizer shape when "
      "dragging a band to let you hear what the particular band is actually doing. A peak filter, for example, becomes "
      "a band pass while you drag it, so that you hear only the frequencies it affects. With auto-listen on, or while "
      "you hold <control>Shift</control>, you can also click anywhere in the graph to listen at that position. The "
      "vertical position then sets the band width."));
  listen.Switchable = true;
  // The switch writes the equalizer's flag itself and needs no handler here: Actualise compares
  // the flag with the rest of the settings and repaints on a change.
  listen.BindSwitchState(&Equalizer.autoListenEnabled);
  settingControls.push_back(&listen);
}

// The window is created before the menu, which works on its presets. If the menu asks for the
// editor, the window passes to the dialog; otherwise it is dropped, and the graph is repainted in
// case a preset changed the areas.
void ZEqualizerView::ShowAreasEditor(ZControl& button, const ZString& presetFolder) {
  auto window = std::make_unique<ZAreasWindow>(&button, Equalizer.areas, presetFolder);
  window->OnNotify.AddHandler(this, [this](auto&) { GraphEditor.Invalidate(); });
  if (ShowPresetMenu(window->Presets, button)) return ShowDialog(button, std::move(window));
  GraphEditor.Invalidate();
}

void ZEqualizerView::ShowBands(bool show) {
  bandGraph.Show(show);
  UpdateShapeGraphs();
}

void ZEqualizerView::ShowPassLines(bool show) {
  for (ZLineGraphVertical* line : {&highPassLine, &lowPassLine}) line->Show(show);
}

// One curve is enough while the channels are equal. When they differ, the second appears and the
// first takes a colour of its own; if the bands are hidden, so are both.
void ZEqualizerView::UpdateShapeGraphs() {
  const bool twoCurves = Equalizer.channelsDiffer;
  firstShape.Visible = bandGraph.Visible;
  firstShape.OwnColor = twoCurves ? FirstChannelColor : ZColor();
  secondShape.Visible = bandGraph.Visible && twoCurves;
}

void ZEqualizerView::ShowBandWindow(int band, WindowKind kind) {
  bandWindow.reset();  // first, since the old window gives the meters back
  bandWindow = std::make_unique<ZBandWindow>(*this, band);
  ShowWindow(*bandWindow, kind);
}

void ZEqualizerView::ShowAdvancedDynamicSettingsWindow(int band, WindowKind kind) {
  advancedWindow.reset();
  advancedWindow = std::make_unique<ZAdvancedDynamicSettingsWindow>(*this, band);
  ShowWindow(*advancedWindow, kind);
}

// A popup is shown modeless over the graph. The other kind stays open when it loses the focus and
// accepts input while inactive; both properties are set before it is shown.
void ZEqualizerView::ShowWindow(ZControl& window, WindowKind kind) {
  if (kind == WindowKind::Popup) return window.TopLevel.ShowModeless(&GraphEditor);
  window.TopLevel.CloseOnDeactivate = false;
  window.InputWhenInactive = true;
  window.TopLevel.ShowWindow();
  window.TopLevel.ActivateWindow();
}

// For edits that are already written into the equalizer: the filters are computed first, so that
// Actualise paints the new curve.
void ZEqualizerView::UpdateFilters() {
  Equalizer.UpdateFilters();
  Actualise();
}

void ZEqualizerView::Actualise() {
  // Reading and clearing is one atomic step, so a change that is flagged afterwards is kept for
  // the next call.
  bool changed = Equalizer.filtersChanged.exchange(false);
  for (int band = 0; band < std::ssize(shownBands); band++) {
    // The new values are stored before the event is fired. A handler that leads back here finds
    // the band unchanged, so the calls do not go round in circles.
    if (!Renew(shownBands[band], ReadBand(Equalizer, Equalizer.GetBands()[band]))) continue;
    OnBandChanged.Fire({{nullptr, this}, band});
    changed = true;
  }
  // The lines have no value until InsertPassLines was called; 0 stands in for them, and likewise
  // for a missing display range.
  const auto position = [](const ZLineGraphVertical& line) { return line.Value ? line.Value->Get() : 0; };
  if (Renew(shownSettings, {double(Equalizer.highPassType), double(Equalizer.lowPassType), position(highPassLine),
                            position(lowPassLine), double(Equalizer.autoListenEnabled),
                            Equalizer.displayRange ? Equalizer.displayRange->Get() : 0})) {
    InvalidateControls(settingControls);
    changed = true;
  }
  if (!changed) return;
  UpdateShapeGraphs();
  GraphEditor.Invalidate();
}

// Frees band windows that were closed, but keeps one that still has a loop running above it, since
// its code has yet to return; a later tick frees it. Then it looks for changes.
void ZEqualizerView::OnTick() {
  // Closed windows would go on following their band.
  for (auto* window : {&bandWindow, &advancedWindow})
    if (*window && !(*window)->TopLevel.IsShown() && !ZLoopStack::HasLoopAbove(**window)) window->reset();
  Actualise();
  const auto* const processor = dynamic_cast<const ZDynamicEqProcessor*>(&Equalizer);
  // Dynamic gains move the curve while no field changes, so Actualise does not notice and the
  // graph is repainted at each tick.
  if (processor && processor->HasMovingGain()) GraphEditor.Invalidate();
}
