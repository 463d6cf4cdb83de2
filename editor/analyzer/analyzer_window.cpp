/*
 * Builds a dialog whose controls are bound straight to the fields of a ZSpectralAnalyzerAdvanced.
 * The constructor prepares the presets, adds the switches and main values, and then two pages
 * behind tabs, one for settings and one for the prefilter curve. Helpers such as AddValue create a
 * control, bind it and pass it to Connect, which covers both directions: a user's edit calls
 * analyzer.Update, and the watch brings outside changes of the setting to the control. A preset
 * change takes a third path, through a handler that updates the analyzer, checks the watch and
 * repaints the prefilter graph.
 */
#include "editor/analyzer/analyzer_window.h"

#include "core/base/exception.h"
#include "core/module/module.h"
#include "core/values/value_enum.h"
#include "core/values/value_units.h"
#include "dsp/envelopes/envelope_xml.h"
#include "editor/colors/gradient_editor.h"
#include "editor/presets/preset_buttons.h"
#include "editor/presets/preset_previews.h"
#include "gui/dialogs/button_rows.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tab_set.h"

namespace {

// Values are made with their default and bound to the setting afterwards, which leaves the setting as it is.

std::unique_ptr<ZValuePercents> Percents(double byDefault, double maximum = 1) {
  // Works in fractions, not in percent: Percents(0.01, 0.2) has the default 0.01 and the range 0
  // to 0.2.
  return std::make_unique<ZValuePercents>(byDefault, 0, maximum);
}

template <class T>
std::unique_ptr<ZValueNumber<T>> Decibels(T byDefault, T minimum, T maximum) {
  auto value = std::make_unique<ZValueNumber<T>>(byDefault, minimum, maximum);
  value->format = "{+0.2} dB";
  return value;
}

template <class Enum>
std::unique_ptr<ZValueEnum<Enum>> Choice(Enum byDefault) {
  return std::make_unique<ZValueEnum<Enum>>(byDefault);
}

}  // namespace

// Expects a control that is already bound to the setting, because it adds only the help, the
// reaction to edits and the watch. Callers pass the help untranslated, as it is translated here.
template <class T>
void ZAnalyzerWindow::Connect(ZControl& control, ZRelaxed<T>& setting, const char* help) {
  control.SetHelp(Translate(help));
  control.OnNotify.AddHandler(this, [this](auto&) { analyzer.Update(); });
  watch.Add(setting, control);
}

template <class T, class Value>
void ZAnalyzerWindow::AddValue(ZControl& parent, ZValueControlKind kind, const char* label, const char* name,
                               ZRelaxed<T>& setting, std::unique_ptr<Value> value, const char* help) {
  // Binding comes first, since the value is moved into the control on the next line and the
  // pointer is empty afterwards.
  value->Bind(&setting);
  Connect(*CreateValueControl(parent, kind, Translate(label), name, std::move(value)), setting, help);
}

// Differs from AddValue in that the control is made here and labelled separately, so no
// ZValueControlKind applies: a switcher stays a switcher whatever options.kind says.
template <class T, class Value>
void ZAnalyzerWindow::AddSwitcher(ZControl& parent, const char* label, const char* name, ZRelaxed<T>& setting,
                                  std::unique_ptr<Value> value, const char* help) {
  value->Bind(&setting);
  auto& switcher = parent.Add<ZSwitcher>(name, std::move(value));
  AddLabeledControl(parent, Translate(label), switcher);
  Connect(switcher, setting, help);
}

ZAnalyzerWindow::ZAnalyzerWindow(ZControl* owner, ZSpectralAnalyzerAdvanced& analyzer,
                                 const ZAnalyzerWindowOptions& options)
    : ZWindow("AnalyzerSettings"), analyzer(analyzer), options(options) {
  TopLevel.InitializeWindow(owner, Translate("Analyzer settings"));
  CreateOkCancelButtons(*this, false);
  // The managers are set up before a button offers them; the one for the prefilter gets its button
  // later, in AddPrefilterControls.
  SetupPresets();
  CreatePresetsButton(settingsPresets, *this);
  // The rest goes into the scroller's container, so content higher than the window can be
  // scrolled, while the OK button stays outside it.
  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameCaptionAndButton);
  SetClientControl(&scroller);
  ZControl& body = scroller.Container;
  AddSwitches(body);
  AddMainValues(body);

  auto& tabs = body.AddLayout<ZLayoutTop>().Add<ZTabSet>("Header", true);
  tabs.SetHelp(Translate(
      "<name>Settings tab</name> contains the main analyzer settings - measurement & display options. "
      "<name>Prefiltering tab</name> contains a weighting filter settings. This basically lets you adjust gain to each "
      "frequency and can be used to simulate human auditory system for example."));
  auto& pages = body.AddLayout<ZLayoutSwitch>();
  auto& settings = pages.Add<ZContainer>("SettingsPage");
  AddBasicPanel(settings);
  AddAppearancePanel(settings);
  AddSonogramPanel(settings);
  auto& prefiltering = pages.Add<ZContainer>("PrefilteringPage");
  AddPrefilterControls(prefiltering);
  tabs.AddTab(Translate("Settings"), &settings);
  tabs.AddTab(Translate("Prefiltering"), &prefiltering);
  pages.ShowOnly(&settings, false);
}

void ZAnalyzerWindow::SetupPresets() {
  const ZString folder = ZModuleUser()->GetMakerDataPath();
  settingsPresets.Setup(folder, "ZSpectralAnalyzer", [this](const ZStoreRecord& record) {
    // The value read before the call is written back after it, so whatever SerializeSettings does
    // to smoothness is undone when the window has no control for it. If smoothness is 0.05 and a
    // preset brings 0.1, the analyzer keeps 0.05.
    const double smoothness = analyzer.smoothness;
    analyzer.SerializeSettings(record);
    if (!options.smoothness) analyzer.smoothness = smoothness;  // it goes on following its owner's control
  });
  prefilterPresets.Setup(folder, "ZSpectralAnalyzerPrefilter", [this](const ZStoreRecord& record) {
    // AddPrefilterControls gives this same lock to the graph along with the envelope, so a preset
    // and an edit in the graph use one lock for the same data.
    ZSynchronizerGuard hold(analyzer.GetLock());
    StoreEnvelope(analyzer.prefilter, record);
  });
  for (ZPresetManagerBase* presets : {&settingsPresets, &prefilterPresets})
    presets->OnChange.AddHandler(this, [this](auto&) {
      // The analyzer takes in the new settings first. The check then brings the controls up to
      // date at once, and the graph needs a repaint of its own because it is not in the watch.
      analyzer.Update();
      watch.Check();
      prefilterGraph.Invalidate();
    });
}

void ZAnalyzerWindow::AddSwitches(ZControl& body) {
  auto& row = body.AddLayout<ZLayoutTop>();
  // Switch buttons have no value object: BindSwitchState ties the pressed state to the setting
  // itself, which is why they go to Connect directly and not through AddValue.
  const auto add = [&](const char* name, const char* text, ZStdIcon icon, ZRelaxed<bool>& setting, const char* help) {
    auto& button = row.Add<ZButton>(name, ZContentData{.text = Translate(text), .image = icon});
    button.MinClientSize.y = 32;
    button.Switchable = true;
    button.BindSwitchState(&setting);
    Connect(button, setting, help);
  };
  if (options.extended)
    add("enabled", "Enable", ZStdIcon::Enable, analyzer.enabled, "<name>Enable button</name> enables the analyzer.");
  add("freeze", "Freeze", ZStdIcon::Pause, analyzer.freeze, "<name>Freeze button</name> stops processing temporarily.");
  add("normalize", "Normalize", ZStdIcon::Up, analyzer.normalize,
      "<name>Normalize button</name> makes the loudest frequency reach 0dB.");
}

void ZAnalyzerWindow::AddMainValues(ZControl& body) {
  // Six columns need both the extended set and a kind other than trackers. The default options,
  // extended with trackers, give two.
  body.AddLayout<ZLayoutGrid>(options.extended && options.kind != ZValueControlKind::Tracker ? 6 : 2);
  AddValue(body, options.kind, "Opacity", "Opacity", analyzer.opacity, Percents(0.5),
           "<name>Opacity</name> controls opacity of all analyzer graphs.");
  if (options.extended)
    AddValue(body, options.kind, "Averaging", "Averaging", analyzer.averageLength,
             std::make_unique<ZValueTimeMS>(0.1, 0, 1),
             "<name>Averaging</name> makes the analyser show mean values over a specified period of time, which makes "
             "the values \"jump\" less and display more user-friendly value, which is however not so accurate in the "
             "time-domain.");
  // Left out when the owner has its own control for it; SetupPresets tests the same option to keep
  // presets from changing a value that has no control here.
  if (options.smoothness)
    AddValue(body, options.kind, "Smoothness", "Smoothness", analyzer.smoothness, Percents(0.01, 0.2),
             "<name>Smoothness</name> makes the analyser smooth out the curve, so it contains less bumping. It "
             "approximates energy in each frequency and resulting graph should be easier to understand.");

  // The items carry no values of their own, so their order alone ties them to what viewType holds.
  auto& viewType = body.Add<ZSelector>("ViewType");
  for (const char* text : {"Normal", "1/3 oct", "1 oct"}) viewType.AddItem(Translate(text));
  viewType.SetValueReference(&analyzer.viewType);
  AddLabeledControl(body, Translate("View type"), viewType);
  Connect(viewType, analyzer.viewType,
          "<name>View type</name> controls the way the spectrum is displayed. By default a smooth curve is presented. "
          "This view provides the best resolution and detail, but other modes (1/3 octave, 1 octave) may be easier to "
          "read.");
}

void ZAnalyzerWindow::AddBasicPanel(ZControl& page) {
  auto& panel = page.AddLayout<ZLayoutTop>().Add<ZPanel>("Basic");
  panel.SetCaption(Translate("Basic settings"));

  auto& boxes = panel.AddLayout<ZLayoutTop>();
  const auto addBox = [&](const char* label, const char* name, ZRelaxed<bool>& setting, const char* help) {
    Connect(boxes.Add<ZCheckBox>(name, Translate(label), &setting), setting, help);
  };
  addBox("Super-resolution mode", "SuperResolution", analyzer.superResolution,
         "<name>Super-resolution mode</name> activates a special processing algorithm, which provides high resolution "
         "even in low frequency spectrum. Using standard FFT algorithms you can increase FFT size to get better bass "
         "resolution, but this also slows down the response. Super-resolution mode performs complicated processing, "
         "which keeps quick response in high frequencies as they are naturally quicker, but also highly enhances bass "
         "spectrum resolution. It requires additional CPU power.");
  addBox("Analytical smoothing", "MaximizedSmoothing", analyzer.maximizedSmoothing,
         "<name>Analytical smoothing mode</name> activates a more complicated smoothing algorithm, which provides more "
         "accurate results, however it may require much more CPU power. Unlike normal smoothing this method doesn't "
         "change proportions of frequencies with higher magnitudes. It is useful mostly for technical analysis and for "
         "most musical signals it is often better to use the default smoothing method.");
  addBox("Enable when hidden", "EnableWhenHidden", analyzer.enableWhenHidden,
         "<name>Enable when hidden</name> causes the engine to process even when GUI is hidden. Otherwise the sonogram "
         "is stopped, therefore will not be immediately available when the GUI is shown again.");

  // Four rows of knobs would make the window higher than a small screen.
  const ZValueControlKind kind = options.kind == ZValueControlKind::Knob ? ZValueControlKind::Tracker : options.kind;
  // AddValue adds to the panel's last layout, so the grid has to be created after the check boxes'
  // layout and before the first value. The boxes are added through `boxes` and do not depend on
  // this order.
  panel.AddLayout<ZLayoutGrid>(4);
  AddValue(panel, kind, "Slope", "Slope", analyzer.slope, Decibels(3.0, -9.0, 9.0),
           "<name>Slope</name> makes the analyser increase magnitude of higher frequencies, since they are typically "
           "lower in energy. 3dB per octave is a typical value, which makes pink noise horizontal as pink noise "
           "contains equal energy in each octave. Therefore if you set slope to 3dB, the response would be the same "
           "for the FFT and 1/3 octave graphs.");
  AddValue(panel, kind, "Deharmonize", "Deharmonize", analyzer.deharmonize, Percents(0),
           "<name>Deharmonize</name> tries to remove harmonics in the content and leave only fundamentals. This may "
           "help you find the dominant frequencies in the signal.");
  AddValue(panel, kind, "Decay", "Decay", analyzer.decay, Percents(0),
           "<name>Decay</name> controls the speed the magnitudes return to the minimum value, the silence. It is an "
           "alternative to averaging, which affects both the speed the frequencies gain and lose their magnitudes. "
           "With 0% the magnitude goes to minimum immediately. With 100% it stays the same forever, so it "
           "basically computes the maximum.");
  AddValue(panel, kind, "Gain", "Gain", analyzer.gain, Decibels(0.0, -48.0, 48.0),
           "<name>Gain</name> makes all frequencies change magnitude by specified amount. This has no meaning when "
           "normalization is enabled.");
  // Kept in a variable because maximumIncrement has to be set before the value is moved into
  // AddValue. The number is the lower end of a display that ends at 0, so -60 shows 60 dB and the
  // minimum of -180 gives the widest range.
  auto resolution = Decibels(-60, -180, -30);
  resolution->maximumIncrement = 10;
  AddValue(panel, kind, "Resolution", "Resolution", analyzer.resolution, std::move(resolution),
           "<name>Resolution</name> defines vertical range on the display. Human auditory system has a resolution of "
           "about 90dB and the relevant range is usually less than 60dB. However you may want to use a higher "
           "resolution to check for technical problems - aliasing, distortion etc.");
  AddValue(panel, kind, "Time resolution", "TimeResolution", analyzer.timeResolution, Percents(0),
           "<name>Time resolution</name> improves time resolution, but lowers spectral resolution. This is typically "
           "useful for more scientific analyses, where the signal is moving quickly and you need to follow its "
           "movements quickly. This is often advantageous for sonograms with very high FFT sizes.");
  AddValue(panel, kind, "Peak detection", "PeakDetection", analyzer.peakDetection, Percents(0),
           "<name>Peak detection</name> tries to remove skirts of separate sinusoids letting you view the frequencies "
           "contained in your audio material. This may be handy when performing more scientific analyses.");
  AddValue(panel, kind, "Peak threshold", "PeakDetectionThreshold", analyzer.peakDetectionThreshold,
           Decibels(-40.0, -100.0, 0.0),
           "<name>Peak threshold</name> defines the level of a peak below the maximum used for peak detection. You can "
           "use this to control which peaks get through and get rid of small insignificant ones.");

  // With LeftAndRight, ZAnalyzerView shows a second curve for each processor whose main curve is
  // visible. It reads the mode at each update, so nothing here has to tell it.
  AddSwitcher(panel, "Channel mode", "ChannelMode", analyzer.channelMode, Choice(ZSpectralAnalyzerChannelMode::Mix),
              "<name>Channel mode</name> defines which channels should be analyzed. By default all channels are merged "
              "into a mono sum, which is then analyzed. However you may want to analyze separate channels or display "
              "left and right channel at once.");
  // The setting holds an exponent of two, not the factor: the default 2 stands for 4x, 0 for 1x
  // and the limit 12 for 4096x.
  auto overlap = std::make_unique<ZValue2Pow>(2, 0, 12);
  overlap->format = "{0}x";
  AddSwitcher(panel, "Overlap", "Overlap", analyzer.overlapPower, std::move(overlap),
              "<name>Overlapping</name> makes the analyser perform multiple FFT processing on the same data which "
              "results in better precision at the cost of higher CPU impact. With higher overlapping the response also "
              "speeds up.");
  // Again an exponent: 12 stands for 4096 samples, and the range 10 to 18 for 1024 to 262144.
  AddSwitcher(panel, "FFT size", "FFTSize", analyzer.blockSizePower, std::make_unique<ZValue2Pow>(12, 10, 18),
              "<name>FFT size</name> defines FFT processing block size. It basically controls the resolution. However "
              "for higher resolution in bass content it is recommended to use super-resolution mode instead as it "
              "keeps the quick response in higher frequencies.");
  AddSwitcher(panel, "Window type", "WindowType", analyzer.windowType, Choice(ZSignalWindowType::Hann),
              "<name>Window type</name> defines type of the window used to preprocess source samples. This has several "
              "consequences in the frequency response, but it is a little scientific parameter. If you do not have "
              "specific requirements you can just leave this default.");
}

void ZAnalyzerWindow::AddSonogramPanel(ZControl& page) {
  auto& panel = page.AddLayout<ZLayoutTop>().Add<ZPanel>("Sonogram");
  panel.SetCaption(Translate("Sonogram settings"));
  auto& row = panel.AddLayout<ZLayoutTop>();
  // The editor works on the analyzer's own colors through the pointer. It has to exist before the
  // presets button, which offers the editor's own Presets.
  auto& colors = row.Add<ZValueToColorEditor>("Colors", &analyzer.sonogramColors);
  colors.SetControlType(ZControlType::NoBackground);
  CreatePresetsButton({colors.Presets, GetGradientPreview}, panel, {.menu = true});
  // One editor shows several settings, so each color is watched with the same control; a change of
  // one is enough to refresh it.
  for (const auto& color : analyzer.sonogramColors) watch.Add(color, colors);
  // AddValue needs a control as its parent and `row` is a layout, so the tracker gets a container
  // of its own inside the row. Its kind is fixed and does not follow options.kind.
  AddValue(row.Add<ZContainer>(), ZValueControlKind::Tracker, "Opacity", "Opacity", analyzer.sonogramOpacity,
           Percents(1), "<name>Opacity</name> controls opacity of the sonogram.");
}

void ZAnalyzerWindow::AddPrefilterControls(ZControl& page) {
  AddValue(page, ZValueControlKind::Tracker, "Depth", "Depth", analyzer.prefilterDepth, Percents(1),
           "<name>Depth</name> controls the amount of prefiltering. 100% makes the analyzer follow the prefiltering "
           "graph precisely, 0% essentially disables this feature.");

  auto& editor = page.Add<ZGraphEditor>("Prefiltering");
  page.SetClientControl(&editor);
  editor.SetCaption(Translate("Prefiltering"));
  editor.MinClientSize = {500, 300};
  editor.HoverReadout = true;
  // The graph edits the analyzer's envelope itself, not a copy, so it also gets the lock that goes
  // with it.
  prefilterGraph.SetEnvelope(SharedEnvelope(analyzer.prefilter, &analyzer.GetLock()));
  // The graph does not pass through Connect, so it needs its own call of Update after an edit.
  prefilterGraph.OnChange.AddHandler(this, [this](auto&) { analyzer.Update(); });
  editor.AddGraph(prefilterGraph);
  // Gains can be positive, so this axis reaches up to 20 dB, while the level axis of ZAnalyzerView
  // ends at 0.
  gainAxis.BuildLabels(-90, 20, 10, true);
  editor.AxisX.Renderer = &frequencyAxis;
  editor.AxisY.Renderer = &gainAxis;
  // As in ZAnalyzerView, x is the base-10 logarithm of the frequency, so 2 stands for 100 Hz.
  editor.SetXValueFormatter(FormatLogFrequency);
  editor.SetYValueFormatter(FormatSignedDecibels);
  CreatePresetsButton(prefilterPresets, editor, {.menu = true});
}
