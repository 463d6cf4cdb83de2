/*
 * Picks the help text of a band field with a plain switch, so that the wording of each field
 * stands in one place. The results are string literals, which live as long as the program, so
 * callers may keep the pointer.
 */
#include "editor/equalizer/band_help.h"

const char* GetBandFieldHelp(BandField field) {
  switch (field) {
    case BandField::Frequency:
      return "<name>Frequency</name> defines band central frequency, which has different meaning depending on the "
             "filter type.";
    case BandField::Q:
      return "<name>Q</name> defines bandwidth. The higher the Q, the narrower the band. The control runs the other "
             "way, so that the band widens as you move it to the right. The value it displays is the real Q. Some "
             "types show a percentage instead: the higher, the wider.";
    case BandField::Gain:
      return "<name>Gain</name> defines how the particular frequencies are amplified or attenuated. Pass filters, "
             "notches and all-passes have no gain.";
    // This text and the next three belong to the dynamics; a band list built without them still
    // shows this one, as its fourth column.
    case BandField::DynamicsDepth:
      return "<name>Dynamics</name> defines the maximum gain of the filter caused by the input signal. With -24 dB, "
             "for example, the band leaves silence alone and attenuates by up to 24 dB as the level rises. It then "
             "works like a compressor for its part of the spectrum.";
    case BandField::DynamicsAttack:
      return "<name>Attack</name> controls how quickly can the input level rise in that band causing the gain you "
             "specified in <reference>Dynamics</reference> parameter.";
    case BandField::DynamicsRelease:
      return "<name>Release</name> controls how quickly can the input level fall in that band.";
    case BandField::DynamicsThreshold:
      return "<name>Threshold</name> controls minimum level at which the dynamic gain actually starts working.";
    // Fields without a text get an empty string and never null, so the result can be passed on
    // without a test. A field newly added to the enum also lands here until it has its own case.
    default:
      return "";
  }
}
