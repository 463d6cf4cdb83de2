/*
 * Builds the parameter record of a global control in two passes. MakeRecord chooses its texts,
 * range and default, with helpers for what the gains and the filter frequencies have in common.
 * MakeGlobalControl then sets smoothing and appearance by control, overwriting what the first pass
 * left in those fields. No state is kept between calls.
 */
#include "product/global_controls.h"

#include "core/values/unit_text.h"
#include "plugin/equalizer/band_point.h"
#include "product/auto_eq_parameters.h"

namespace {

// Both gains span the same range as a band's gain, symmetrical around their default of 0 dB.
ZParameterRecord MakeGain(ZString name, ZString identifier, ZString helpText) {
  ZParameterRecord record = MakeNumberParameter(std::move(name), std::move(identifier), std::move(helpText),
                                                -BandPoint::GainRange, BandPoint::GainRange, 0, "{+0.2} dB");
  record.updatesEffect = false;
  record.randomizable = false;
  return record;
}

// The name doubles as the identifier, so rewording it changes both. The default is the end of the
// range at which the filter is off: the lowest frequency for the high-pass, the highest for the
// low-pass.
ZParameterRecord MakeFrequency(const ZString& name, ZString helpText, double off) {
  return MakeNumberParameter(name, name, std::move(helpText), BandPoint::LowestFrequency, BandPoint::HighestFrequency,
                             off, ZString(), &LogFrequencyUnit);
}

ZParameterRecord MakeRecord(GlobalControl control) {
  switch (control) {
    case GlobalControl::DryWet:
      // Name and identifier differ here, as they do for the gains. The default of 1 leaves the
      // bands at their full gain.
      return MakeNumberParameter(
          "Dry/wet", "Depth",
          "<name>Dry/wet</name> scales the gain of the bands and the output gain. At 0% all bands are off; above, "
          "notch and pass bands act in full. Input gain, soft saturation, high-pass and low-pass are not affected.",
          0, 1, 1, ZString(), &PercentsUnit);
    case GlobalControl::InputGain:
      return MakeGain("Input gain", "Gain",
                      "<name>Input gain</name> defines input gain applied before the equalization. Therefore this "
                      "affects all dynamics-based processes.");
    case GlobalControl::OutputGain: {
      ZParameterRecord record =
          MakeGain("Output gain", "GainOut",
                   "<name>Output gain</name> defines output gain applied after the equalization. Note that the real "
                   "output gain is affected by dry/wet parameter, as opposed to input gain, which is not, because it "
                   "affects the resulting sound.");
      // Set here and not in MakeGain, because the input gain is built there too and must not carry
      // this mark.
      record.isOutputGain = true;
      return record;
    }
    case GlobalControl::SoftSaturation:
      return MakeNumberParameter(
          "Soft saturation", "SoftSaturation",
          "<name>Soft saturation</name> defines amount of saturation simulating analog equalizers.", 0, 1, 0, ZString(),
          &PercentsUnit);
    case GlobalControl::Smoothness:
      return MakeSmoothnessParameter();
    case GlobalControl::HighPass:
      return MakeFrequency("High-pass",
                           "<name>High-pass</name> controls the high-pass filter frequency. Specify 20Hz to disable "
                           "it.",
                           BandPoint::LowestFrequency);
    case GlobalControl::LowPass:
      return MakeFrequency("Low-pass",
                           "<name>Low-pass</name> controls the low-pass filter frequency. Specify 20kHz to disable "
                           "it.",
                           BandPoint::HighestFrequency);
  }
  // Reached only with a number outside the enumeration, which gets a default record. A new control
  // needs its own case above.
  return {};
}

}  // namespace

ZParameterRecord MakeGlobalControl(GlobalControl control) {
  using enum GlobalControl;
  ZParameterRecord record = MakeRecord(control);
  // Smoothness is the one exception, whatever MakeSmoothnessParameter has set.
  record.smoothed = control != Smoothness;
  record.appearance.bold = control == DryWet || control == Smoothness;
  record.appearance.hidden = control == HighPass || control == LowPass;  // they are dragged in the graph
  if (control == DryWet)
    for (auto& placement : record.appearance.placements) placement.columns = 5;
  return record;
}
