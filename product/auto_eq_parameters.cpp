/*
 * Builds the records of two host parameters from fixed names, help texts, ranges and units; it
 * keeps no state, so the values themselves live elsewhere.
 */
#include "product/auto_eq_parameters.h"

#include "core/values/unit_text.h"

ZParameterRecord MakeSmoothnessParameter() {
  // The 0.05 equals the initial CorrectionSettings::smoothness, whose scale runs to 1, far beyond
  // the 0.2 here.
  return MakeNumberParameter(
      "Smoothness", "smooth",
      "<name>Smoothness</name> makes the analyser smooth out the curve, so it contains less bumping. It "
      "approximates the energy for each frequency and affects the automatic equalization too. Higher values "
      "usually sound more natural.",
      0, 0.2, 0.05, ZString(), &PercentsUnit);
}

ZParameterRecord MakeAverageLengthParameter() {
  return MakeNumberParameter(
      "Average length", "average",
      "<name>Averaging</name> makes the analyser show mean values over a specified period of time, which makes the "
      "values \"jump\" less and display more user-friendly value, which is however not so accurate in the time-domain.",
      0, 5, 1, ZString(), &TimeMSUnit);
}
