/*
 * Builds the row of level meters and connects it to the adapter's audio processing. The adapter is
 * handed a sink that takes peaks on the audio thread into four sets of levels, and a GUI timer
 * draws the meters from those same sets. The sink is attached as the last step, once all that it
 * feeds is in place. A new processing format changes the channel count, clears the levels and lays
 * out the window again.
 */
#include "editor/modulation/meters_panel.h"

#include "core/base/exception.h"
#include "dsp/levels/meter_levels.h"
#include "editor/modulation/adapter_editor.h"
#include "gui/graphs/peak_meter.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/panel.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/effect/effect.h"

namespace {

// Serves both the scale of the reduction levels and the labels of their axis, so the two stay in
// step.
constexpr double DeepestReduction = -20;  // dB

/// What the audio thread feeds and the meters read.
class MeterSet final : public ZMeterSink {
 public:
  explicit MeterSet(const ZAudioEffectPluginToAudioPluginAdapter& adapter) : adapter(adapter) {}

  /// By ZMeterSink::Meter.
  std::array<MeterLevels, 4> Levels{MeterLevels(), MeterLevels(), MeterLevels(),
                                    MeterLevels(MeterLevels::Scale::ReductionInDecibels, DeepestReduction, 0)};
  MeterGroup Group;

 private:
  // Levels is indexed by the enumerator, so the entry with the reduction scale has to stand at the
  // position of GainReduction.
  void AddPeak(Meter meter, int channel, double level, int frames) override {
    // The exchange stores the new rate and compares the old one. It starts at 0, so a first peak
    // at 48000 sets the rate of all four levels, and later peaks at 48000 skip the loop.
    if (const double now = adapter.GetProcessingRate(); std::exchange(rate, now) != now)
      for (MeterLevels& levels : Levels) levels.SetSampleRate(rate);
    Levels[meter].AddPeak(channel, level, frames);
  }
  void UpdateDisplay() override {}  // the editor's tick does it

  const ZAudioEffectPluginToAudioPluginAdapter& adapter;
  double rate = 0;  // audio thread
};

}  // namespace

ZMetersPanel::ZMetersPanel(ZControl* parent, const ZString& name, ZAdapterEditor& editor) : ZControl(parent, name) {
  InitializePassiveControl(*this, ZControlType::NoBackground);
  SetHelp(Translate(
      "<name>Meters panel</name> contains a powerful metering system for up to 8 surround channels. The meter always "
      "shows actual channels being processed, thus in M/S mode, it shows mid and side channels. Each of the meters "
      "contains a box with maximum value. Click on the box to reset the value. <p><value>In</value> shows an input "
      "peak meter. <p><value>Out</value> shows an output peak meter. It is recommended to keep the output below 0dB."));
  auto& adapter = editor.Adapter;
  // The panel adopts the sink because the handlers below and the audio link refer to it after the
  // constructor has returned.
  MeterSet& meters = AdoptObject(std::make_unique<MeterSet>(adapter));
  // An adapter that reports 0 channels still gets meters with one.
  meters.Group.SetChannelCount(std::max(adapter.GetProcessedChannels(), 1));

  AddLayout<ZLayoutOccupyBorder>(0, 0, 0, ScaleY(4));
  auto& row = AddLayout<ZLayoutHorizontal>();
  // The output meter is the last in the row, so it alone gets no spacer after it.
  const auto addMeter = [&](const char* title, ZMeterSink::Meter meter) {
    meters.Group.Add(row.Add<PeakMeter>(Translate(title), meters.Levels[meter], MeterLayout::Columns));
    if (meter != ZMeterSink::Output) row.Add<ZSpacer>("Spacer", ZPoint{2, 2});
  };
  // With reduction the row reads: reduction axis, R, volume axis, In, Side, Out. Without it the
  // volume axis stands at both ends instead.
  const bool showsReduction = adapter.GetEffect()->GetInformation().reportsGainReduction;
  if (showsReduction) {
    row.Add<PeakMeterAxis>(MeterLayout::Columns, PeakMeterAxis::DecibelLabels(DeepestReduction, 0));
    addMeter("R", ZMeterSink::GainReduction);
  }
  row.Add<PeakMeterAxis>(MeterLayout::Columns, ZAxisRendererVolumedB(0));
  addMeter("In", ZMeterSink::Input);
  if (adapter.GetInputBuses() == 2) addMeter("Side", ZMeterSink::SideChain);
  addMeter("Out", ZMeterSink::Output);
  if (!showsReduction) row.Add<PeakMeterAxis>(MeterLayout::Columns, ZAxisRendererVolumedB(0), true);

  // Peaks keep arriving while the panel is hidden; only the drawing is skipped.
  tick.EveryTick([this, &meters] {
    if (IsShowing()) meters.Group.UpdateDisplay();
  });
  // The channel count affects the width of the meters, so the minimal size is computed anew before
  // the window is laid out.
  editor.OnProcessingInitialized.AddHandler(this, [this, &meters](ZAdapterEditor::ProcessingParams& format) {
    meters.Group.SetChannelCount(format.channels);
    for (MeterLevels& levels : meters.Levels) levels.Reset();
    ComputeMinimalSize();
    Window->UpdateLayout();
  });
  // From here on peaks can arrive on the audio thread. As a member, the link is destroyed before
  // the ZControl base.
  link = adapter.meters.Attach(meters);
}
