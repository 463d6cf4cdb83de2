/*
 * Builds the settings window of one band: a chooser of filter types, panels of value controls, and
 * live meters if the equalizer is dynamic. Edits take two paths. Bound controls change the band in
 * place and report through OnBandValueChange, while type buttons, the channel selector and gain
 * inversion go through Edit. Both end in the view's Actualise, which fires OnBandChanged for a
 * changed band and so brings this window's Actualise to refresh the controls. The processor meters
 * one band at a time, so the window claims the meters when it is built and gives them up when it
 * is hidden or destroyed.
 */
#include "editor/equalizer/band_window.h"

#include "core/base/exception.h"
#include "core/xml/xml_item.h"
#include "editor/equalizer/advanced_window.h"
#include "editor/equalizer/band_help.h"
#include "editor/equalizer/band_pictures.h"
#include "editor/equalizer/equalizer_view.h"
#include "gfx/drawer.h"
#include "gui/base/caption_button.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/arrow_slider.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/static_controls.h"
#include "product/dynamic_eq.h"

namespace {

// Counts controls, not grid columns. The three values of the general panel fill one row, and the
// six of the dynamics panel two; sliders take a row each.
constexpr int ValuesPerRow = 3;

// Builds the picture and name of a type. The order counts from 0 in the band and from 1 in the
// text functions, hence order + 1. The picture is fetched by a callback when it is needed, because
// it changes with the scale; the callback holds references to the type's info and to the button,
// so both must outlive the content.
ZContentData GetTypeContent(const ZEqualizerBase& equalizer, int type, int order, const ZControl& button) {
  const char* const separator = "<p><i>";
  const ZString name = equalizer.IsDynamic()
                           ? FormatFilterTypeName(static_cast<DynamicBandType>(type), order + 1, separator)
                           : FormatFilterSlope(static_cast<ZAudioFilters::FilterType>(type), order + 1, separator);
  auto text = std::make_shared<ZSTML>("<tr><td valign=center autosize=1><img number=0><td valign=center><b>" + name);
  text->RegisterObject(
      0, [&info = equalizer.types.GetInfo(type), &button] { return &GetBandTypePicture(info, button, true); });
  return {.styledText = std::move(text), .alignment = ZAlignment::LeftCenter};
}

class TypeButton final : public ZButton {
 public:
  using ZButton::ZButton;

  ZContentData WidestContent;  // with the steepest slope, so that no choice of order wraps the text

  // Measures the widest text instead of the present one, so the chooser keeps its layout when
  // UpdateTypeButtons changes the texts.
  ZPoint GetMinimalContentSize() override {
    ZDrawer drawer = CreateDrawer();
    return WidestContent.ComputeSize(drawer);
  }

 private:
  void OnContentChanged(ZSharedContent&) override {}  // does not centre, so that the pictures line up
  /// Enter does what a double click does: it chooses the type and closes the window.
  void OnKeyReleased(ZPoint at) override {
    ZButton::OnKeyReleased(at);
    // Posted, not fired: the handler closes the window, and that should not happen while this
    // method of one of its buttons is still running.
    OnDoubleClick.Post(GlobalEventProcessor, {{nullptr, this}, at.x, at.y});
  }
};

}  // namespace

// The base class is initialised first, so the equalizer reference is ready for the cast. The cast
// gives null for a plain equalizer, and this null is what later leaves out the channels, the
// dynamics and the meters.
ZBandWindow::ZBandWindow(ZEqualizerView& view, int band)
    : ZBandWindowBase(view, band, view.Equalizer.IsDynamic() ? "EqBandSettingsDynamic" : "EqBandSettings",
                      "Band {0} settings"),
      processor(dynamic_cast<ZDynamicEqProcessor*>(&equalizer)),
      clipboard({.typeName = "EqBand", .description = "Equalizer band", .extensions = "zeqb"},
                [this](const ZStoreRecord& record) { StoreBand(record); }) {
  SetHelp(
      Translate("<name>Band settings</name> window contains settings for the particular band and can be displayed by "
                "right-clicking on a band or from a band list (if provided)."));
  clipboard.CreateButtons(*this, true, false);
  // A loaded band reaches the controls through the view: its Actualise finds the difference and
  // fires OnBandChanged, which refreshes this window.
  clipboard.OnChange.AddHandler(this, [this](auto&) { this->view.Actualise(); });

  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameAndCaption);
  SetClientControl(&scroller);
  body = &scroller.Container;
  AddTypeButtons();
  AddGeneralPanel();
  if (processor) AddDynamicsPanel();
  AddHarmonicsPanel();
  CreateOkCancelButtons(*body, false).first->SetFocus();  // else Enter would choose the first type
  body->MoveLastLayoutTo(1);                              // behind the type chooser, and ahead of the panels
  // The first refresh gives the type buttons their texts, since shownOrder starts at -1 and
  // differs from the band's order. It also sets which controls are enabled and which channels are
  // selected.
  ZBandWindow::Actualise();
}

// Metering must also end for a window that is destroyed without having been hidden. After OnHide
// the second call does no harm.
ZBandWindow::~ZBandWindow() {
  StopMetering();
}

// Makes one button for each type, in rows. A type whose info has startsRow opens a new row, and
// the types after it join that row. Type 0 must open one, because the row pointer is null until
// then.
void ZBandWindow::AddTypeButtons() {
  const auto side = processor ? ZLayoutSide::Side::Left : ZLayoutSide::Side::Top;
  auto& chooser = body->AddLayout<ZLayoutSide>(side).Add<ZContainer>("bandtype");
  chooser.SetHelp(Translate(
      "<name>Filter types</name> define what the band does. <value>Peak</value> changes the surroundings of its "
      "frequency, and <value>shelf</value> types all that lies below or above it. <value>Band-shelf</value> types "
      "change a whole range evenly; in type B, <reference>Order</reference> sets how steep its edges are. "
      "<value>Slope</value> types change the level steadily towards the end of the spectrum. <value>Band-pass</value> "
      "leaves only the surroundings of the frequency, and <value>notch</value> removes them. <value>Low-pass</value> "
      "removes what lies above the frequency, and <value>high-pass</value> what lies below. <value>All-pass</value> "
      "changes only the phase.<p>Click selects a type. Double-click also closes the window."));
  auto& rows = chooser.AddLayout<ZLayoutVertical>();
  const auto highestOrder = static_cast<int>(equalizer.GetFieldInfo(BandField::Order).maximum);
  ZLayout* row = nullptr;
  for (int type = 0; type <= equalizer.GetFieldInfo(BandField::Type).maximum; type++) {
    if (equalizer.types.GetInfo(type).startsRow) {
      auto& line = rows.Add<ZContainer>(ZString::FromInteger(type));
      line.UseParentHelp = true;
      row = &line.AddLayout<ZLayoutHorizontal>();
    }
    auto& button = row->Add<TypeButton>(ZString());
    button.UseParentHelp = true;
    button.MinClientSize.y = 35;
    // Measured with the highest order that the field allows, whatever the band's order is now.
    button.WidestContent = GetTypeContent(equalizer, type, highestOrder, button);
    button.OnClicked.AddHandler(this, [this, type](auto&) { Edit({{BandField::Type, type}}); });
    // Closes without touching the band; the type itself is set by the handler of OnClicked.
    button.OnDoubleClick.AddHandler(this, [this](auto&) { TopLevel.CloseWithOk(); });
    // Buttons are added in ascending order of type from 0, so the index is the type.
    // UpdateTypeButtons relies on this.
    typeButtons.push_back(&button);
  }
}

void ZBandWindow::AddGeneralPanel() {
  ZControl& panel = AddPanel(body->AddLayout<ZLayoutTop>(), "settings", "General",
                             "<name>General panel</name> contains standard filter settings such as frequency or Q.");
  ZCaptionButton& invert = panel.AddCaptionButton("InvertGain", Translate("Invert gain"));
  invert.Help = Translate("<name>Invert gain</name> inverts the gain of the band, e.g. makes -6dB from +6dB.");
  invert.OnClick.AddHandler(this, [this](auto&) { OnInvertGain(); });

  AddValues(panel, ValuesPerRow,
            {{"freq", "Frequency", BandField::Frequency, GetBandFieldHelp(BandField::Frequency)},
             {"Q", "Q", BandField::Q, GetBandFieldHelp(BandField::Q)},
             {"Gain", "Gain", BandField::Gain, GetBandFieldHelp(BandField::Gain)}});
  AddSwitcher(panel,
              {"Order", "Order", BandField::Order,
               "<name>Order</name> defines how steep the filter is: 12 dB/oct uses 2-pole filters, 24 dB/oct uses "
               "4-pole filters."});
  if (processor) AddChannelSelector(panel);
}

// Offers the two channel switches of the band as one choice of three: the first, both or the
// second.
void ZBandWindow::AddChannelSelector(ZControl& panel) {
  channels = &panel.Add<ZSelector>("Channels");
  NameChannels();
  AddLabeledControl(panel, Translate("Channels"), *channels);
  channels->SetHelp(Translate("<name>Channels</name> defines which channels the band changes."));
  channels->OnNotify.AddHandler(this, [this](auto&) {
    const int selected = channels->GetSelected();
    // Choice 0 sets Left alone, 1 sets both and 2 sets Right alone. Both fields go into one edit,
    // so a change from 0 to 2 does not pass through a state with both or neither.
    Edit({{BandField::Left, selected < 2}, {BandField::Right, selected > 0}});
  });
}

// Fills the selector when it is made and again when the channels change. The order of the names is
// fixed by the selector's handler, which reads the index: first channel, both, second channel.
void ZBandWindow::NameChannels() {
  // The view's callback is optional; without it the names are Left and Right.
  const bool midSide = view.IsMidSide && view.IsMidSide();
  channels->SetValue({});  // without the names so far
  using Texts = std::array<const char*, 3>;
  for (const char* text : midSide ? Texts{"Mid", "Mid + Side", "Side"} : Texts{"Left", "Left + Right", "Right"})
    channels->AddItem(Translate(text));
}

// Order matters here: the value controls come before the meters, because AddMeters looks up the
// threshold control.
void ZBandWindow::AddDynamicsPanel() {
  ZControl& panel =
      AddPanel(body->AddLayout<ZLayoutTop>(), "Dynamics", "Dynamics",
               "<name>Dynamics panel</name> contains settings of the dynamics processing which control "
               "how the filter behaves depending on input signal. Pass filters, notches and all-passes have no gain, "
               "and therefore no dynamics.");
  AddCaptionSwitch(panel, {"SideChain", "Side-chain", BandField::DynamicsSideChain,
                           "<name>Side-chain</name> switch makes the band measure input from the side-chain instead of "
                           "the input it is processing. For example, a bass can make room for the bass drum only while "
                           "the drum sounds."});
  ZCaptionButton& advanced = panel.AddCaptionButton("Advanced", Translate("Advanced"));
  advanced.Help = Translate("<name>Advanced button</name> displays additional settings for this band.");
  advanced.OnClick.AddHandler(this, [this](auto&) { OnAdvanced(); });
  // The panel's other controls follow this switch: the base class enables or disables them at each
  // Actualise.
  AddEnableButton(panel, BandField::DynamicsEnabled,
                  "<name><img icon=enable> button</name> enables the dynamic processing. Use it to compare the band "
                  "with and without its dynamics.");

  AddValues(
      panel, ValuesPerRow,
      {{"Dynamics", "Dynamics", BandField::DynamicsDepth, GetBandFieldHelp(BandField::DynamicsDepth)},
       {"Attack", "Attack", BandField::DynamicsAttack, GetBandFieldHelp(BandField::DynamicsAttack)},
       {"Release", "Release", BandField::DynamicsRelease, GetBandFieldHelp(BandField::DynamicsRelease)},
       {"Threshold", "Threshold", BandField::DynamicsThreshold, GetBandFieldHelp(BandField::DynamicsThreshold)},
       {"LevelGain", "Level gain", BandField::DynamicsLevelGain,
        "<name>Level gain</name> controls gain applied on the detector, which can be used for example when the input "
        "level is too low, so that dynamic processing becomes negligible."},
       {"LinkChannels", "Link channels", BandField::DynamicsLinkChannels,
        "<name>Link channels</name> controls how much the signal level for each channel is controlled by the other "
        "channels. At 0% each channel is processed on its own. At 100% all channels get the same gain."}});
  AddSwitcher(panel,
              {"Mode", "Mode", BandField::DynamicsMode,
               "<name>Mode</name> controls the way the band reacts on input signal. It has no meaning if the dynamic "
               "gain is 0dB. <b>Filtered compensated</b>, the default, measures the part of the spectrum that the band "
               "works on, and makes up for the lower level of narrow or low bands. <b>Filtered</b> does the same "
               "without the compensation. <b>Entire spectrum</b> measures the unfiltered input."});
  AddMeters(panel);
}

// Stacks an axis, the level meter, the threshold arrow, the gain meter and its axis in one frame,
// then starts metering. It needs a processor and a threshold control that is already bound.
void ZBandWindow::AddMeters(ZControl& panel) {
  // The gain scale runs from -24 to 24 dB, so steps of 4 dB divide it into 12 parts and meet 0 dB
  // exactly.
  constexpr int DecibelsPerDivision = 4;
  auto& frame = panel.AddLayout<ZLayoutTop>().Add<ZContainer>("meters");
  frame.SetControlType(ZControlType::Edit);
  frame.ShrinkToMinimalSize = panel.ShrinkToMinimalSize = true;  // with a single channel
  frame.SetHelp(
      Translate("<name>Meters</name> show the level that the band measures, and the gain that its dynamics add. Drag "
                "the arrow between them to set the threshold."));
  auto& rows = frame.AddLayout<ZLayoutVertical>();
  meters.SetChannelCount(processor->GetChannelCount());

  rows.Add<PeakMeterAxis>(MeterLayout::Rows, ZAxisRendererVolumedB(0));
  meters.Add(rows.Add<PeakMeter>("Level", processor->bandLevel, MeterLayout::Rows));

  // Indented like a meter, so that the arrow points at the level from which the dynamics act.
  auto& thresholdRow = rows.Add<ZContainer>("Custom");
  thresholdRow.AddLayout<ZLayoutLeft>().Add<ZStatic>("name", " ").MinClientSize.x = PeakMeter::TitleWidth;
  thresholdRow.AddLayout<ZLayoutRight>().Add<ZContainer>("spacer").MinClientSize.x = PeakMeter::ReadoutWidth;
  // This is the control that AddValues made. The arrow takes over its value and its help, so both
  // edit the same setting.
  auto& threshold = static_cast<ZControlValue&>(GetControl(BandField::DynamicsThreshold));
  auto& arrow = thresholdRow.Add<ZArrowSlider>("Threshold", threshold.GetValue());
  arrow.SetHelp(threshold.Help);
  thresholdRow.SetClientControl(&arrow);
  // Bound later than the control above, so GetControl, which returns the first match, still finds
  // that one. Both are refreshed when the threshold changes.
  Bind(arrow, BandField::DynamicsThreshold);

  rows.Add<ZSpacer>("Spacer", ZPoint{5, 5});
  meters.Add(rows.Add<PeakMeter>("Gain", processor->bandGain, MeterLayout::Rows));
  rows.Add<PeakMeterAxis>(
      MeterLayout::Rows, PeakMeterAxis::DecibelLabels(-BandPoint::GainRange, BandPoint::GainRange, DecibelsPerDivision),
      true);
  // Runs after the last row was added, so that it reaches all of them. The help set on the frame
  // then serves for its rows.
  for (ZControl* row : frame.Children) {
    row->LayoutRatio.y = 0;
    row->UseParentHelp = true;
  }

  // The meters may still hold values of another band, so they are cleared before the processor is
  // told to measure this one.
  ResetMeters();
  processor->meterBand = band;
  meterTick.EveryTick([this] { meters.UpdateDisplay(); });
  // The event carries the new number of channels. It can change the channel names and the height
  // of the meters, so the minimal size is computed again before the layout is updated.
  view.OnChannelsChanged.AddHandler(this, [this](auto& params) {
    NameChannels();
    meters.SetChannelCount(params.item);
    ComputeMinimalSize();
    UpdateLayout();
  });
}

// The value controls edit named fields; the row of check boxes below them edits the band's
// harmonics one by one.
void ZBandWindow::AddHarmonicsPanel() {
  ZControl& panel =
      AddPanel(body->AddLayout<ZLayoutVertical>(), "Harmonics", "Harmonics",
               "<name>Harmonics panel</name> contains parameters of harmonics - cloned bands created at "
               "defined higher frequencies. They help to remove natural noises such as hum, which consist "
               "of a fundamental frequency and its overtones.");
  panel.MinClientSize.x = 450;
  AddCaptionSwitch(panel, {"Linear", "Linear", BandField::HarmonicsLinear,
                           "<name>Linear button</name> enables the linear harmonics spacing. With logarithmic spacing "
                           "a band at 100 Hz has harmonics at 200, 400 and 800 Hz. With linear spacing they lie at "
                           "200, 300, 400 and 500 Hz; only a limited set is created, and their Q is modified."});
  AddValues(panel, ValuesPerRow,
            {{"Depth", "Depth", BandField::HarmonicsDepth,
              "<name>Depth</name> defines gain of the created harmonics. At full depth each has the gain of the band. "
              "At a lower depth the gain falls from one harmonic to the next, and a negative depth alternates its "
              "sign."},
             {"Semitones", "Semitones", BandField::HarmonicsSemitones,
              "<name>Semitones</name> defines frequency of the harmonics. With 12 semitones a band at 100 Hz has "
              "harmonics at 200 Hz, 400 Hz and so on, and with linear spacing at 200, 300, 400 and 500 Hz."},
             {"maxcount", "Maximal count", BandField::HarmonicsMaxCount,
              "<name>Maximal count</name> defines maximum number of harmonics created."}});

  // Knobs leave a grid of six columns behind, so a new one with two columns is started for the
  // label and its row of boxes. The sliders' grid has two already and goes on being used.
  UseTwoColumns(panel);
  auto& boxes = panel.Add<ZContainer>("Harmonics");
  AddLabeledControl(panel, Translate("Harmonics"), boxes);
  auto& row = boxes.AddLayout<ZLayoutTop>();
  for (int i = 0; i < BandPoint::MaximumHarmonics; i++) {
    // The box works directly on the band's element in the equalizer, so its edit needs no field
    // and no call of Edit.
    auto& box = row.Add<ZCheckBox>(ZString::FromInteger(i), ZString(), &point.Harmonics[i]);
    box.LayoutRatio.x = 0;
    // Without a field the box is still refreshed and its edits are reported, but GetControl cannot
    // find it.
    Bind(box, {});
  }
  for (ZControl* box : boxes.Children) {
    box->SetHelp(
        Translate("<name>Harmonics checkboxes</name> are useful to manually turn on/off particular harmonics."));
    // All boxes share one text, so the panel's help takes it from the first box alone.
    box->InParentHelp = box == boxes.Children.front();
  }
}

// Fields that the type does not use are disabled, but their values stay in the band and are there
// again when a type that uses them is chosen.
void ZBandWindow::Actualise() {
  ZBandWindowBase::Actualise();
  UpdateTypeButtons();
  const FilterKindInfo& type = equalizer.types.GetInfo(point.Type);
  GetControl(BandField::Order).SetEnabled(type.hasOrder);
  GetControl(BandField::Gain).SetEnabled(type.hasGain);
  GetControl(BandField::Q).SetEnabled(type.hasQ);
  // Reverses the mapping of the selector's handler: Left alone gives 0, both give 1, Right alone
  // gives 2.
  if (channels) channels->SetValueReference(!point.Left ? 2 : point.Right ? 1 : 0);
}

void ZBandWindow::UpdateTypeButtons() {
  const int order = point.Order;
  // Stores the new order and compares the old one with it. The texts name the slope, so those of
  // all types are rebuilt when the order changes; a change of type just moves the switched state.
  const bool newTexts = std::exchange(shownOrder, order) != order;
  for (int type = 0; type < std::ssize(typeButtons); type++) {
    ZButton& button = *typeButtons[type];
    if (newTexts) button.SetContent(GetTypeContent(equalizer, type, order, button));
    button.SetSwitched(type == point.Type);
  }
}

// Serves both directions of the clipboard and of band files. It works on a copy, which replaces
// the band in one step after loading; if loading throws, the band is unchanged.
void ZBandWindow::StoreBand(const ZStoreRecord& record) {
  BandPoint copy = equalizer.CopyUnmodulatedBands()[band];
  if (record.saving) return ZEqualizerBase::SaveBand(copy, record.item, equalizer.IsDynamic());
  ZEqualizerBase::LoadBand(copy, record.item, equalizer.IsDynamic());
  equalizer.Edit(band, std::move(copy));
}

// Turns around the static gain and the dynamic gain together: a band with +6 dB and -3 dB of
// dynamics becomes -6 dB with +3 dB.
void ZBandWindow::OnInvertGain() {
  // Subtracting from 0 never gives a negative zero.
  const auto invert = [this](BandField field) { return 0 - equalizer.GetUnmodulatedField(band, field); };
  Edit({{BandField::Gain, invert(BandField::Gain)}, {BandField::DynamicsDepth, invert(BandField::DynamicsDepth)}});
}

void ZBandWindow::OnAdvanced() {
  ShowDialog(*this, std::make_unique<ZAdvancedDynamicSettingsWindow>(view, band));
}

// The way for edits that do not come from a bound control. The equalizer takes all the values in
// one call, and the view then finds the change and refreshes this window.
void ZBandWindow::Edit(std::initializer_list<std::pair<BandField, double>> values) {
  ResetMeters();
  equalizer.Edit(band, values);
  view.Actualise();
}

// The way for bound controls, which have already written their value. The meters start again,
// since their readings belong to the former settings.
void ZBandWindow::OnBandValueChange() {
  ResetMeters();
  ZBandWindowBase::OnBandValueChange();
}

// Called before each edit and before metering starts; does nothing for plain bands.
void ZBandWindow::ResetMeters() {
  if (!processor) return;
  processor->bandLevel.Reset();
  processor->bandGain.Reset();
}

void ZBandWindow::OnHide() {
  StopMetering();
  ZBandWindowBase::OnHide();
}

// Stops the display first, then tells the processor with -1 that no band is metered. The processor
// has a single meterBand, so an old window must do this before a new one sets its own band.
void ZBandWindow::StopMetering() {
  meterTick.Stop();
  if (processor) processor->meterBand = -1;
}
