#pragma once

#include "core/xml/xml_item.h"

/// Crosses two to nine presets of a document at random into one. The top folders "Randomizer" and "Randomizer Multi",
/// where they exist, hold all that is drawn from; the second one mixes more of them.
struct ZPresetMix {
  explicit ZPresetMix(const ZXMLItem& presets);

  ZXMLItem settings;
  /// How many presets there were to draw from, squared for "Randomizer Multi". 0: too few, and there is no mix.
  int weight = 0;
};
