// Caption buttons that move the settings of one object through the clipboard and through files.
#pragma once

#include <functional>

#include "core/base/string.h"
#include "core/threads/event.h"
#include "gui/base/control_ref.h"
#include "gui/files/choose_file.h"

class ZXMLItem;
struct ZStoreRecord;

/// Of all buttons that copy or paste settings, untranslated.
inline constexpr char CopySettingsHelp[] =
    "<name><img icon=clipboardcopy> button</name> copies the settings to the clipboard.";
inline constexpr char PasteSettingsHelp[] =
    "<name><img icon=clipboardpaste> button</name> replaces the settings by those from the clipboard.";

/// A member of the window that shows the object.
///
///     ZClipboardManager clipboard{{.typeName = "EqBand", .description = "Equalizer band", .extensions = "zeqb"},
///                                 [this](const ZStoreRecord& record) { ... }};
///     clipboard.OnChange.AddHandler(this, [this](auto&) { Actualise(); });
///     clipboard.CreateButtons(*this, true, false);
class ZClipboardManager : public ZEventTarget {
 public:
  struct Settings {
    ZString typeName;              // of the clipboard format and the XML element
    ZString description;           // of the file type
    ZString extensions;            // separated by ";"
    ZString loadTitle, saveTitle;  // of the file dialogs; empty for "Load" and "Save"
    bool relayout = true;          // the owner is laid out again after a paste or load
  };

  /// `store` writes the object into an element or reads it from one.
  ZClipboardManager(Settings settings, std::function<void(const ZStoreRecord&)> store)
      : settings(std::move(settings)), store(std::move(store)) {}

  /// Posted after settings were pasted or loaded.
  ZEvent<ZOnNotifyParams> OnChange;

  /// Adds "copy" and "paste", and "load" and "save", to the owner's caption bar.
  void CreateButtons(ZControl& owner, bool copyAndPaste, bool loadAndSave);

  /// Both throw when they fail; a failed paste leaves the object unchanged.
  void Copy();
  void Paste();
  /// Both ask for the file and show their own errors. Only after CreateButtons.
  void LoadFromFile();
  void SaveToFile();

 private:
  void Apply(ZXMLItem& item);
  void ChooseFile(ZFileMode mode, const std::function<void(const ZString& path)>& onChosen);

  const Settings settings;
  const std::function<void(const ZStoreRecord&)> store;
  ZControlRef<> owner;
};
