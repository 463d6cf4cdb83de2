#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/xml/xml_item.h"

/// Where a preset or a folder stands in a document of presets. Others change the file meanwhile: it is found again by
/// the names on the way, and by their order where several have one name. When such a group has grown or shrunk, nobody
/// knows which of them is meant.
struct ZPresetPlace {
  struct Step {
    ZString name;  // of a preset without a name, its whole content
    int index;     // among the items of its kind and name in that folder
    int count;     // of those items
  };
  std::vector<Step> folders;   // from the top
  std::optional<Step> preset;  // without one the folder itself is meant

  /// Of an item in the document.
  static ZPresetPlace Of(const ZXMLItem& item);
  /// From a folder to each of those directly in it, in one pass, however many there are.
  static std::vector<Step> StepsIntoFolders(const ZXMLItem& folder);
  /// Null when it is gone, or can't be told from others.
  ZXMLItem* Find(ZXMLItem& root) const;
  /// Throws "The preset doesn't exist any more.".
  ZXMLItem& Get(ZXMLItem& root) const;
};

/// An open presets file. Other windows, instances and hosts write the same file, so every change is applied atomically
/// to its current contents. A change that fails throws, and leaves file and document unchanged.
class ZPresetDocument {
 public:
  /// A missing or unreadable file gives an empty document. `root` names the top element of a new file.
  void Open(const ZString& path, const ZString& root);
  /// Reads the file again if it has changed, and tells so. Pointers into the document are void then.
  bool Refresh();
  ZXMLItem& Root() { return document; }
  /// Rewrites an undamaged file that holds plain presets, with the presets packed.
  void CompressFile();

  /// Has `change` work on a fresh copy, packs its presets, and writes it.
  void Change(const std::function<void(ZXMLItem& root)>& change);

  // Those that return a place tell where their item stands afterwards.

  /// Behind the folder's last item. The preset holds its name and its settings.
  ZPresetPlace AddPreset(const ZPresetPlace& folder, const ZXMLItem& preset);
  /// The preset keeps its name and its place. To the online exchange it is a new one.
  ZPresetPlace ReplacePreset(const ZPresetPlace& place, const ZXMLItem& settings);
  /// Of a folder with all that it holds, or of a preset. The top folder stays.
  void Delete(const ZPresetPlace& place);
  ZPresetPlace AddFolder(const ZPresetPlace& parent, const ZString& name);
  ZPresetPlace RenameFolder(const ZPresetPlace& folder, const ZString& name);

  // Folders that users exchange, as files of their own.

  void ExportFolder(const ZPresetPlace& folder, const ZString& path);
  /// Throws for a damaged file too, and for one without presets of this type: it would take the place of presets that
  /// are whole.
  ZXMLItem ReadExportedFolder(const ZString& path) const;
  /// Puts the children of `imported` in place of all that the folder held.
  void ImportFolder(const ZPresetPlace& folder, const ZXMLItem& imported);

 private:
  /// Change for a function that returns the item it worked on.
  ZPresetPlace ChangeItem(const std::function<ZXMLItem&(ZXMLItem& root)>& change);

  ZString path;
  ZString rootName;
  ZXMLItem document;
  std::optional<size_t> fileHash;  // of the file when it was read last; none after a change
  bool damaged = false;
};
