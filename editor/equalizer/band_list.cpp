/*
 * Builds a table with one row per band: a numbered switch, a button for the filter type and a
 * slider for each column. BuildBandListPanel creates the scrolling grid and its headers, then one
 * BandRow per band, which adds its controls to the same grid and is owned by the panel. Cells are
 * filled in the order of the calls, so headers, buttons and sliders must be added in step. Edits
 * go through bound values and end in the view's UpdateFilters; OnBandChanged brings changes of a
 * band back to its row.
 */
#include "editor/equalizer/band_list.h"

#include "core/base/exception.h"
#include "editor/equalizer/band_help.h"
#include "editor/equalizer/band_pictures.h"
#include "editor/equalizer/equalizer_view.h"
#include "editor/host/plugin_editor.h"
#include "gui/layouts/grid_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"
#include "plugin/equalizer/band_value.h"

namespace {

// `name` is the stem of the control names: "freq" gives the header "headerfreq" and, for the first
// band, the slider "freq1".
struct Column {
  const char* name;
  const char* title;
  BandField field;
};
constexpr Column Columns[] = {
    {"freq", "Frequency", BandField::Frequency},
    {"q", "Q", BandField::Q},
    {"gain", "Gain", BandField::Gain},
    {"dynamics", "Dynamics", BandField::DynamicsDepth},
    {"attack", "Attack", BandField::DynamicsAttack},
    {"release", "Release", BandField::DynamicsRelease},
    {"threshold", "Threshold", BandField::DynamicsThreshold},
};
// Without dynamics only the first entries of Columns are used, so their order matters: the basic
// columns have to stay in front.
constexpr size_t BasicColumnCount = 4;
// Has to match the number of buttons that BandRow adds ahead of its sliders, or the headers no
// longer stand above their values.
constexpr int ButtonColumnCount = 2;
constexpr uint8_t DisabledMarkerAlpha = 158;
constexpr int RestOfEditor = 420;  // its height, with a graph in which one can still work

// All fields other than frequency and Q follow hasGain, including attack, release and threshold: a
// filter without gain has nothing for the dynamics to move.
bool TakesEffect(BandField field, const FilterKindInfo& type) {
  return field == BandField::Frequency || (field == BandField::Q ? type.hasQ : type.hasGain);
}

class BandRow final : public ZEventTarget {
 public:
  // The initializers already add the two buttons to the grid. Members are initialized in the order
  // of their declaration, so `number` must stay declared before the buttons that use it, and
  // `enable` before `type` to get the left cell.
  BandRow(ZEqualizerView& view, int band, ZLayout& grid, std::span<const Column> columns)
      : view(view),
        band(band),
        number(ZString::FromInteger(band + 1)),
        enable(grid.Add<ZButton>("enable" + number, BandMarkerContent(band, DisabledMarkerAlpha))),
        type(grid.Add<ZButton>("type" + number)) {
    SetupButtons();
    for (const Column& column : columns) {
      auto& slider = grid.Add<ZTracker>(column.name + number, MakeBandValue(view.Equalizer, band, column.field));
      slider.SetHelp(Translate(GetBandFieldHelp(column.field)));
      // Only the first row takes part in the help of the panel; otherwise the same texts would
      // appear once per band.
      slider.InParentHelp = band == 0;
      ServeEdits(slider);
      sliders.emplace_back(&slider, column.field);
    }
    view.OnBandChanged.AddHandler(this, [this](auto& params) {
      if (params.item == this->band) UpdateBandControls();
    });
    UpdateBandControls();
  }

 private:
  void SetupButtons() {
    using enum ZEqualizerView::WindowKind;
    // The marker is opaque while the band is on; while it is off, the content from the constructor
    // shows at 158 of 255, about 62 percent.
    enable.SetSwitchedContent(BandMarkerContent(band, 255));
    enable.SetButtonLook(false);
    enable.NoOverlay = enable.Switchable = true;
    enable.BindSwitchState(GetBandSwitch(view.Equalizer, band, BandField::Enabled));
    enable.LayoutRatio.x = type.LayoutRatio.x = 0;
    enable.InParentHelp = type.InParentHelp = band == 0;
    enable.SetHelp(
        Translate("<name>Number</name> of a band: click it to switch the band on or off. A right click opens the "
                  "band's window."));
    type.SetHelp(
        Translate("<name>Icon</name> of the filter type: click it to open the band's window, where you choose another. "
                  "A right click opens the advanced settings. Both work while the band is on."));
    ServeEdits(enable);
    enable.OnRightClick.AddHandler(&view, [this](auto&) { view.ShowBandWindow(band, Floating); });
    type.OnClicked.AddHandler(&view, [this](auto&) { view.ShowBandWindow(band, Floating); });
    type.OnRightClick.AddHandler(&view, [this](auto&) { view.ShowAdvancedDynamicSettingsWindow(band, Floating); });
  }

  // The bound values and the switch state change the model themselves, so after an edit only the
  // filters need updating.
  void ServeEdits(ZControl& control) {
    control.OnNotify.AddHandler(&view, [this](auto&) { view.UpdateFilters(); });
  }

  void UpdateBandControls() {
    const BandPoint& point = view.Equalizer.GetBands()[band];
    const FilterKindInfo& info = view.Equalizer.types.GetInfo(point.Type);
    enable.Actualise();
    // The picture is set anew only when the type differs from the one shown; `shownType` starts as
    // null, so the first call sets it. The content keeps a reference to the type's info, which
    // therefore has to outlive the button.
    if (std::exchange(shownType, &info) != &info)
      type.SetContent(ZContentData{.image = [&info, &button = type] { return &GetBandTypePicture(info, button); }});
    type.SetEnabled(point.Enabled);
    for (const auto& [slider, field] : sliders) {
      // A slider that has no effect is disabled but still refreshed, so it shows the current
      // value.
      slider->SetEnabled(point.Enabled && TakesEffect(field, info));
      slider->Actualise();
    }
  }

  ZEqualizerView& view;
  const int band;
  const ZString number;
  ZButton& enable;
  ZButton& type;
  std::vector<std::pair<ZTracker*, BandField>> sliders;
  const FilterKindInfo* shownType = nullptr;
};

}  // namespace

void BuildBandListPanel(ZEqualizerView& view, ZControl& panel, bool showDynamics) {
  const std::span<const Column> columns(Columns, showDynamics ? std::size(Columns) : BasicColumnCount);
  panel.SaveSubControlState = false;
  // Turns a height in pixels into units that will be scaled again: where ScaleY(1000) is 1500, 30
  // pixels become 20 units. The factor 1000 keeps the precision in integer arithmetic.
  const int hostFrame = ZPluginEditor::HostFrameHeight * 1000 / panel.ScaleY(1000);  // does not grow with the style
  auto& scroller = panel.Add<ZFittingScroller>("list", ZPoint{0, RestOfEditor + hostFrame});
  scroller.MinClientSize.y = 70;  // three rows
  panel.SetClientControl(&scroller);
  auto& grid = scroller.Container.AddLayout<ZLayoutGrid>(ButtonColumnCount + static_cast<int>(columns.size()));
  grid.Space = -panel.ScaleY(2);  // a dense table, so that the editor fits a screen of 768 lines
  // Leaves the cells above the two buttons empty, so the first title stands above the first
  // slider.
  grid.SkipCells(ButtonColumnCount);
  ZContentData title{.textFlags = ZTextFlags::Right | ZTextFlags::Middle, .textAlpha = 185};
  title.border = {panel.GetMetric(ZStyleMetric::ValueBorderX), 0};  // above the numbers
  for (const Column& column : columns) {
    title.text = Translate(column.title);
    auto& header = grid.Add<ZStaticMultiLine>(ZString("header") + column.name, title);
    header.SetHelp(Translate(GetBandFieldHelp(column.field)));
    // The sliders of the first row already bring the same texts into the help of the panel.
    header.InParentHelp = false;
  }
  for (int band = 0; band < std::ssize(view.Equalizer.GetBands()); band++)
    panel.AdoptObject(std::make_unique<BandRow>(view, band, grid, columns));
}
