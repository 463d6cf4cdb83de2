/*
 * Builds a scrolling window of extra settings for one dynamic band: a general panel, a panel for
 * the detector's band-pass and a graph that reshapes the gain. The constructor adds the parts in
 * that order, and most controls name the band value they edit by its BandField. Which band is
 * monitored is one number in the equalizer, shared by all such windows, with -1 for none. Each
 * window mirrors it in its own flag for the play button, and hiding or destroying the window sets
 * the number back to -1.
 */
#include "editor/equalizer/advanced_window.h"

#include "core/base/exception.h"
#include "editor/equalizer/equalizer_view.h"
#include "editor/shapes/envelope_editor.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/fitting_scroller.h"

namespace {

// The four band-pass values thus make two rows, with each pass filter beside its own Q.
constexpr int ValuesPerRow = 2;

}  // namespace

// The flag has to be set before AddBandPassPanel hands its address to the play button. Taking it
// from the equalizer lets the button start pressed when this band is already monitored.
ZAdvancedDynamicSettingsWindow::ZAdvancedDynamicSettingsWindow(ZEqualizerView& view, int band)
    : ZBandWindowBase(view, band, "EqBandAdvancedDynamicSettings", "Band {0} advanced settings"),
      monitor(equalizer.monitoredBand == band) {
  CreateOkCancelButtons(*this, false);
  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameCaptionAndButton);
  SetClientControl(&scroller);
  AddGeneralPanel(scroller.Container);
  AddBandPassPanel(scroller.Container);
  AddLevelTransformation(scroller.Container);
}

// Covers a window that is destroyed without being hidden first. If OnHide has already run and
// nothing was monitored since, SetMonitoredBand returns at once and no further filter update
// follows.
ZAdvancedDynamicSettingsWindow::~ZAdvancedDynamicSettingsWindow() {
  SetMonitoredBand(-1);
}

void ZAdvancedDynamicSettingsWindow::AddGeneralPanel(ZControl& body) {
  ZControl& panel = AddPanel(body.AddLayout<ZLayoutTop>(), "GeneralSettings", "General settings",
                             "<name>General settings panel</name> contains additional parameters, which are too "
                             "scientific to be available from the main band settings.");
  AddSwitcher(panel,
              {"Shape", "Shape", BandField::DynamicsShape,
               "<name>Shape</name> affects the processing shape. The plug-in features special non-linear transfer "
               "shapes which affect the way the level is interpreted. <b>Logarithmic</b> is the most physical one, "
               "tends to high gains and needs the most CPU. <b>Linear</b> is the most aggressive one and needs the "
               "least CPU. <b>Squared</b> is a compromise between the two."});
}

void ZAdvancedDynamicSettingsWindow::AddBandPassPanel(ZControl& body) {
  ZControl& panel =
      AddPanel(body.AddLayout<ZLayoutTop>(), "Bandpass", "Band-pass",
               "<name>Band-pass panel</name> contains parameters of the band pass, which you can use to "
               "additionally process the signal used to measure the level of the band. For example, set the "
               "low-pass to 200 Hz to make a band at high frequencies react to the bass.");
  // The button is bound to the address of `monitor`, and the handler reads that flag as the state
  // after the click. For band 2 it passes 2 when switched on and -1 when switched off.
  ZCaptionButton& play = panel.AddCaptionButton("Monitor", ZStdIcon::Play, true, &monitor);
  play.Help = Translate(
      "<name><img icon=play> button</name> enables the band-pass monitoring and hence could be useful to tweak the "
      "band pass.");
  play.OnClick.AddHandler(this, [this](auto&) { SetMonitoredBand(monitor ? band : -1); });
  // Another such window may take the monitoring over, and ends it when it closes.
  watch.Add(equalizer.monitoredBand, [this, &play] {
    // If this window shows band 2 and another sets the number to 5, the flag becomes false here.
    // The caption button may have no control of its own at that moment, so only the redrawing
    // depends on it, not the flag.
    monitor = equalizer.monitoredBand == band;
    if (play.Button) play.Button->Actualise();
  });
  AddEnableButton(panel, BandField::DynamicsBandPassEnabled,
                  "<name><img icon=enable> button</name> enables the band-pass module. It is off by default to save "
                  "CPU resources.");
  AddValues(panel, ValuesPerRow,
            {{"HighPass", "High-pass", BandField::DynamicsHighPass},
             {"HighPassQ", "High-pass Q", BandField::DynamicsHighPassQ},
             {"LowPass", "Low-pass", BandField::DynamicsLowPass},
             {"LowPassQ", "Low-pass Q", BandField::DynamicsLowPassQ}});
}

void ZAdvancedDynamicSettingsWindow::AddLevelTransformation(ZControl& body) {
  // The callback captures the equalizer and not the window, so it only needs the equalizer to be
  // alive when the curve changes.
  const SharedEnvelope curve(point.DynamicGainShape, equalizer.lock, [&model = equalizer] { model.UpdateCurves(); });
  auto& editor = body.Add<ZEnvelopeEditorControl>("GainShapeGraph", curve);
  body.SetClientControl(&editor);
  editor.GraphEditor.MinClientSize = {350, 350};
  // The graph editor plays the part of a panel itself, so the two values and the enable button
  // below go straight into it.
  editor.SetControlType(ZControlType::Panel);
  editor.SetCaption(Translate("Level transformation"));
  editor.SetHelp(Translate(
      "<name>Level transformation</name> graph lets you transform the dynamic gain according to input level. X axis "
      "contains the input level, Y axis controls the output level, which is then used to set the dynamic gain."));
  // The callback given with the curve updates the curves; this handler then has the view update
  // the filters.
  editor.OnNotify.AddHandler(this, [this](auto&) { view.UpdateFilters(); });
  AddValues(editor, ValuesPerRow,
            {{"Shift", "Shift", BandField::DynamicsGainShapeShift,
              "<name>Shift</name> lets you virtually shift the whole graph vertically. This basically shifts the "
              "dynamic gain."},
             {"Scale", "Scale", BandField::DynamicsGainShapeScale,
              "<name>Scale</name> lets you virtually scale the whole graph vertically. This basically scales the "
              "dynamic gain."}});
  AddEnableButton(editor, BandField::DynamicsGainShapeEnabled,
                  "<name><img icon=enable> button</name> enables the level transformation module. It is off by default "
                  "to save CPU resources.");
}

void ZAdvancedDynamicSettingsWindow::SetMonitoredBand(int monitored) {
  if (equalizer.monitoredBand == monitored) return;
  equalizer.monitoredBand = monitored;
  equalizer.UpdateFilters();
}

// The click handler derives its band from `monitor`. With the flag cleared first, a click that
// arrives late passes -1 and cannot start the monitoring again in a hidden window.
void ZAdvancedDynamicSettingsWindow::OnHide() {
  monitor = false;  // a click may still be waiting
  SetMonitoredBand(-1);
  ZBandWindowBase::OnHide();
}
