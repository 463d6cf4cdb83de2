#pragma once

#include <vector>

#include "core/xml/xml_item.h"

// Documents of presets. "preset" items hold an object's settings, plain or packed; "Directory" items are folders and
// hold the same mix again.
//
//     <Brenvikpresets>
//      <preset name="Warm" compressed="1">78DA...</preset>
//      <Directory Name="Drums"> ... </Directory>
//     </Brenvikpresets>

/// The presets below a folder: its own ones first, then those of each folder in it. Users step through them in this
/// order. Valid until the folder changes.
std::vector<ZXMLItem*> CollectPresetItems(const ZXMLItem& folder);
/// The names of a preset's folders and its own, as one text that is only to be compared: "Drums/Warm". A "/" in a name
/// is written "%2F", and a "%" "%25".
ZString GetPresetPath(const ZXMLItem& preset);
/// The first folder of that name directly in `parent`, null without one.
ZXMLItem* FindPresetFolder(const ZXMLItem& parent, const ZString& name);

/// Packs the plain presets below `folder`, and returns how many. It ends, and returns 0, at the first one without a
/// name.
int CompressPresetItems(ZXMLItem& folder);
/// The plain form. Throws when a packed preset is damaged.
ZXMLItem ExpandPresetItem(const ZXMLItem& preset);

/// From the item and all below it. False when none had it.
bool RemoveAttributeBelow(ZXMLItem& item, const ZString& key);
/// Takes out of all presets below `folder` where files lie on this computer. For presets that are sent to others; those
/// without such a path stay as they are, byte for byte.
void RemoveLocalPaths(ZXMLItem& folder);

/// Copies of those presets and folders of `source` whose names `target` does not have, folder by folder, without empty
/// folders. Each copied preset is marked with the number of the exchange that it came with, 0 for those that are never
/// sent. Returns how many.
int MergePresetItems(ZXMLItem& target, const ZXMLItem& source, int exchangeIndex);
/// Marks presets, also those in folders below: all of them, or only those without a mark. Returns how many.
int SetExchangeIndex(ZXMLItem& folder, bool overwrite, int exchangeIndex);
/// Merges one file into another, which exists, and leaves it alone when there is nothing new. Returns how many presets
/// came over. Throws when either can't be read.
int MergePresetsFile(const ZString& target, const ZString& source, int exchangeIndex);
