#pragma once

#include <functional>
#include <mutex>

#include "core/base/relaxed.h"
#include "core/threads/event.h"
#include "core/threads/view_slot.h"
#include "plugin/presets/preset_document.h"

/// The holder of a manager's preset window. Called on the GUI thread.
class ZPresetView {
 public:
  /// The manager is being destroyed, or opens another window.
  virtual void DeletePresetWindow() = 0;

 protected:
  ~ZPresetView() = default;
};

/// The presets of one type: its file, and how an object's settings get into a preset and out of one. Whatever shows or
/// steps through presets works through a manager.
///
/// Reads and writes files on each call, on any thread but the audio thread. Loading throws when a preset is damaged,
/// adding when the file can't be written.
class ZPresetManagerBase {
 public:
  using StoreFunction = std::function<void(const ZStoreRecord&)>;
  /// Loads settings in place of the store function, or answers false.
  using LoadFunction = std::function<bool(ZXMLItem& settings)>;
  /// Whether a preset suits the object.
  using Filter = std::function<bool(const ZXMLItem& preset)>;
  static bool AllFit(const ZXMLItem&) { return true; }

  /// An object that keeps the position of its preset itself gives it here.
  explicit ZPresetManagerBase(ZRelaxed<int>* index = nullptr) : CurrentIndex(index ? *index : ownIndex) {}
  ~ZPresetManagerBase() {
    if (view) view->DeletePresetWindow();
  }
  ZPresetManagerBase(const ZPresetManagerBase&) = delete;
  ZPresetManagerBase& operator=(const ZPresetManagerBase&) = delete;

  /// Once, before any other use. The file lies in `folder` and is named after the type. `store` must keep threads
  /// apart by itself.
  void Setup(const ZString& folder, const ZString& typeName, StoreFunction store);

  ZString TypeName;
  /// Of the preset that was loaded last, among all presets of the file. Stored with the plug-in's state, so it may lie
  /// anywhere, and others change the file: FindCurrentPreset knows where that preset is now.
  ZRelaxed<int>& CurrentIndex;
  /// Posted after the object has got other settings.
  ZEvent<ZOnNotifyParams> OnChange;
  ZViewSlot<ZPresetView> view;

  /// Answers the address of the page where presets of this type are exchanged; empty: they are not. On the event
  /// thread.
  std::function<ZString()> OnlineExchangeUrl = [] { return ZString(); };
  int OnlineExchangeDays = 7;  // between two exchanges

  /// The file's path, empty when there is no place for it. Presets from where older versions kept them join the file
  /// first.
  ZString GetPresetRootDirectory();
  /// The name of the file's top element.
  ZString GetRootName() const { return TypeName + "presets"; }
  /// What the file holds now; empty when it can't be read. A file that has not changed is not parsed again.
  ZPresetDocument OpenDocument();

  /// Gives the object the settings of a preset. False when `load` does.
  bool LoadPresetData(const ZXMLItem& preset, const LoadFunction& load = {});
  /// The object's settings as a preset, without a name when that is empty.
  ZXMLItem MakePreset(const ZString& name) const;

  // The preset that was loaded last, among those of a document.

  /// Its position. -1 when it is gone; states of older versions only know a position.
  int FindCurrentPreset(const ZXMLItem& root) const;
  /// Null for none.
  void SetCurrentPreset(const ZXMLItem& root, const ZXMLItem* preset);
  /// "CurrentPresetIndex" and "CurrentPresetPath" of an object's settings.
  void StoreCurrentPreset(const ZStoreRecord& record);

  // By position. False, and nothing changed, when there is no such preset or no readable file.

  int CountPresets();
  bool LoadPresetAt(int position);
  /// Round at both ends. Presets that don't fit are passed over.
  bool LoadNextPreset(int step, const Filter& fits = AllFit, const LoadFunction& load = {});
  bool LoadRandomPreset(const Filter& fits = AllFit);
  /// Puts the object's settings in the place of the current preset, which keeps its name.
  bool ReplaceCurrentPreset();
  /// Behind all others, outside of all folders.
  void AddPreset(const ZString& name);

  /// Gives the object a random mix of presets. 0: there are too few, and nothing has changed; else ZPresetMix::weight.
  int ApplyRandomPresetMix();

 private:
  /// `choose` gets the document and its presets, at least one, and answers a position.
  using Choose = std::function<int64_t(const ZXMLItem& root, const std::vector<ZXMLItem*>& presets)>;
  bool LoadPreset(const Choose& choose, const LoadFunction& load = {});
  bool Apply(ZXMLItem& settings, const LoadFunction& load = {});
  void SetCurrentPreset(int index, const ZString& path);
  /// Empty when it is not known.
  ZString GetCurrentPath() const;
  void TakeOverOldFile(const ZString& path);

  ZString folder;
  StoreFunction store;
  ZRelaxed<int> ownIndex{0};
  mutable std::mutex pathLock;
  ZString currentPath;   // see GetPresetPath; under pathLock, as the line below
  int indexOfPath = -1;  // the CurrentIndex that the path was set with: objects may load another one by themselves
  std::atomic<bool> lookedForOldFile{false};
  std::mutex cacheLock;
  std::optional<ZPresetDocument> cache;  // under cacheLock
};
