#pragma once

#include "core/xml/xml_item.h"

/// Mixes two to nine random presets of a document into one. Where the top folders "Randomizer" or "Randomizer Multi"
/// exist, presets are drawn only from them; the second one mixes more presets.
struct ZPresetMix {
  explicit ZPresetMix(const ZXMLItem& presets);

  ZXMLItem settings;
  /// How many presets there were to draw from, squared for "Randomizer Multi". 0: too few, and there is no mix.
  int weight = 0;
};
