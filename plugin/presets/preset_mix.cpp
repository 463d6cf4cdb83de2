/*
 * Builds one preset from several: chooses a folder, expands one random preset into `settings` and
 * merges others over it. A drawn preset leaves the list, so none is drawn twice.
 */
#include "plugin/presets/preset_mix.h"

#include <cmath>

#include "core/base/random.h"
#include "plugin/presets/preset_file.h"

namespace {

/// Expands one of the presets, and takes it out of the list.
ZXMLItem TakeOne(std::vector<ZXMLItem*>& presets) {
  // The list must not be empty: the remainder would divide by zero.
  const auto place = presets.begin() + NextRandomWord() % presets.size();
  ZXMLItem plain = ExpandPresetItem(**place);
  presets.erase(place);
  return plain;
}

}  // namespace

ZPresetMix::ZPresetMix(const ZXMLItem& document) {
  const ZXMLItem* const ordinary = FindPresetFolder(document, "Randomizer");
  const ZXMLItem* source = ordinary ? ordinary : &document;
  bool isMulti = false;
  if (!ordinary || (NextRandomWord() & 1))
    if (const ZXMLItem* multi = FindPresetFolder(document, "Randomizer Multi")) {
      source = multi;
      isMulti = true;
    }

  std::vector<ZXMLItem*> presets = CollectPresetItems(*source);
  const int count = static_cast<int>(presets.size());
  if (count < 2) return;
  // How many to merge after the first: ten presets give 5 from the multi folder, else 2, as
  // 10^0.3333 is 2.15. Both stay below `count`, so the list can't run out.
  int further = isMulti ? std::clamp(count / 2, 1, 8) : std::clamp(static_cast<int>(std::pow(count, 0.3333)), 1, 5);

  settings = TakeOne(presets);
  for (; further > 0; further--) {
    ZXMLItem other = TakeOne(presets);
    settings.Merge(other, true);
  }
  settings.RemoveAttribute("ChannelMode");  // none fits the bands of several presets
  settings.GetOrAddSubItem("ActivePreset").SetAttribute("Edit", 1);
  weight = isMulti ? count * count : count;
}
