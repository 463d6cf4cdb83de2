/*
 * Walks trees of presets and folders to list, pack, mark, clean of local paths and merge them.
 * CollectPresetItems sets the order that positions refer to, and most of the other functions build
 * on it. Packing puts a whole preset into hex text and repeats only its name and its exchange mark
 * outside, so merging and marking need not unpack anything. All of this works on items in memory,
 * except for MergePresetsFile, which loads two files and writes one.
 */
#include "plugin/presets/preset_file.h"

#include <map>
#include <set>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/hexa.h"
#include "core/io/memory_stream.h"
#include "core/xml/shared_document.h"

namespace {

// Makes "Warm" and "WARM" one key in the sets and maps below.
struct LessNoCase {
  bool operator()(const ZString& a, const ZString& b) const { return CompareNoCase(a, b) < 0; }
};

// The packed text holds the attributes as they are at this moment. A mark that is set later
// changes only the outer item, so the two can differ.
void Compress(ZXMLItem& preset) {
  ZMemoryStream packed;
  preset.SaveCompressed(packed);
  ZXMLItem compressed("preset");
  // Without its mark, a preset that was received or sent would count as a new one of the user's.
  for (const char* key : {"name", "ExchangeIndex"})
    if (const ZString* value = preset.FindAttribute(key)) compressed.SetAttribute(key, *value);
  compressed.SetAttribute("compressed", 1);
  compressed.text = EncodeHex(packed.GetBytes(), false);
  preset.CopyFrom(compressed);
}

/// False as soon as a preset has no name.
bool CompressBelow(ZXMLItem& folder, int& count) {
  for (const auto& item : folder.GetSubItems()) {
    if (!EqualNoCase(item->name, "preset")) {
      if (!CompressBelow(*item, count)) return false;
      continue;
    }
    // Ends the walk at all levels. Presets that came before this one are packed by then and stay
    // so.
    if (!item->HasAttribute("name")) return false;
    // Packing twice would need unpacking twice, and ExpandPresetItem unpacks once.
    if (item->HasAttribute("compressed")) continue;
    Compress(*item);
    count++;
  }
  return true;
}

}  // namespace

std::vector<ZXMLItem*> CollectPresetItems(const ZXMLItem& folder) {
  std::vector<ZXMLItem*> presets;
  for (ZXMLItem& preset : ZXMLItemsNamed(folder, "preset")) presets.push_back(&preset);
  // Folders come second wherever they stand in the file: a folder holding X, followed by a preset
  // Y, gives Y, X.
  for (ZXMLItem& below : ZXMLItemsNamed(folder, "Directory")) {
    const std::vector<ZXMLItem*> more = CollectPresetItems(below);
    presets.insert(presets.end(), more.begin(), more.end());
  }
  return presets;
}

// Goes from the preset up to the top item, whose name is left out. Escaping keeps different places
// apart: preset "C" in folder "A/B" gives "A%2FB/C", and preset "B/C" in folder "A" gives
// "A/B%2FC". Going byte by byte is enough, as no byte of a longer UTF-8 character equals "/" or
// "%".
ZString GetPresetPath(const ZXMLItem& preset) {
  std::string path;
  const char* key = "name";
  for (const ZXMLItem* item = &preset; item->GetParent(); item = item->GetParent()) {
    std::string name;
    for (const char byte : item->GetAttribute(key).ToUTF8())
      if (byte == '/' || byte == '%')
        name += byte == '/' ? "%2F" : "%25";
      else
        name += byte;
    path = item == &preset ? name : name + "/" + path;
    key = "Name";
  }
  return ZString::FromUTF8(path);
}

ZXMLItem* FindPresetFolder(const ZXMLItem& parent, const ZString& name) {
  return parent.FindSubItem("Directory", "Name", name);
}

int CompressPresetItems(ZXMLItem& folder) {
  int count = 0;
  return CompressBelow(folder, count) ? count : 0;
}

ZXMLItem ExpandPresetItem(const ZXMLItem& preset) {
  if (!preset.HasAttribute("compressed")) return preset;
  ZMemoryStream packed;
  DecodeHexToStream(preset.text, packed, false);
  ZXMLItem plain;
  plain.LoadCompressed(packed);
  return plain;
}

bool RemoveAttributeBelow(ZXMLItem& item, const ZString& key) {
  bool found = item.HasAttribute(key);
  item.RemoveAttribute(key);
  // The |= calls the function for each child. With || the search would end at the first find and
  // leave the attribute in the rest.
  for (const auto& child : item.GetSubItems()) found |= RemoveAttributeBelow(*child, key);
  return found;
}

void RemoveLocalPaths(ZXMLItem& folder) {
  for (ZXMLItem* const preset : CollectPresetItems(folder)) {
    ZXMLItem plain;
    try {
      plain = ExpandPresetItem(*preset);
    } catch (const ZException&) {  // nobody can read the path either
      continue;
    }
    if (!RemoveAttributeBelow(plain, "SampleFilePath")) continue;
    // Only the text is taken over. The outer attributes stay, because the mark may have been set
    // after packing and be missing from the unpacked copy.
    if (preset->HasAttribute("compressed")) {
      Compress(plain);
      preset->text = plain.text;
    } else {
      preset->CopyFrom(plain);
    }
  }
}

int MergePresetItems(ZXMLItem& target, const ZXMLItem& source, int exchangeIndex) {
  int count = 0;
  // Holds the names from before the merge and is not extended: if the source has two presets of
  // one new name, both come over.
  std::set<ZString, LessNoCase> known;
  for (const ZXMLItem& preset : ZXMLItemsNamed(target, "preset")) known.insert(preset.GetAttribute("name"));
  for (const ZXMLItem& preset : ZXMLItemsNamed(source, "preset")) {
    // A preset without a name can't be compared, and would come again with each merge.
    if (!preset.HasAttribute("name") || known.contains(preset.GetAttribute("name"))) continue;
    target.AddSubItem(preset).SetAttribute("ExchangeIndex", exchangeIndex);
    count++;
  }

  // Of several folders with one name, the first takes what is merged. A folder that is new to the
  // target is copied whole, and its marks are overwritten, since those in the source belong to
  // other exchanges.
  std::map<ZString, ZXMLItem*, LessNoCase> folders;
  for (ZXMLItem& folder : ZXMLItemsNamed(target, "Directory"))
    folders.try_emplace(folder.GetAttribute("Name"), &folder);
  for (const ZXMLItem& folder : ZXMLItemsNamed(source, "Directory")) {
    const auto same = folders.find(folder.GetAttribute("Name"));
    if (same != folders.end())
      count += MergePresetItems(*same->second, folder, exchangeIndex);
    else if (!CollectPresetItems(folder).empty())
      count += SetExchangeIndex(target.AddSubItem(folder), true, exchangeIndex);
  }
  return count;
}

int SetExchangeIndex(ZXMLItem& folder, bool overwrite, int exchangeIndex) {
  int count = 0;
  for (ZXMLItem* preset : CollectPresetItems(folder)) {
    if (!overwrite && preset->HasAttribute("ExchangeIndex")) continue;
    preset->SetAttribute("ExchangeIndex", exchangeIndex);
    count++;
  }
  return count;
}

int MergePresetsFile(const ZString& target, const ZString& source, int exchangeIndex) {
  ZXMLItem offered, present;
  offered.LoadFromFile(source);
  bool incomplete = false;
  present.LoadFromFile(target, &incomplete);
  // Writing would make the loss of the unread part final.
  if (incomplete) throw ZException(Translate("The file is damaged."));
  // A trial on the copy just read, which spares the file a write when nothing is new. The merge
  // that counts is done again on the file's current contents, so its number can differ if others
  // wrote in between.
  if (MergePresetItems(present, offered, exchangeIndex) == 0) return 0;
  int count = 0;
  ChangeSharedDocument(target, present.name,
                       [&](ZXMLItem& presets) { count = MergePresetItems(presets, offered, exchangeIndex); });
  return count;
}
