/*
 * Moves one object's settings as XML through the clipboard or a file. `store` converts in both
 * directions: with true it writes the object into the element, with false it reads it back. Copy
 * and SaveToFile fill an element and send it out, while Paste and LoadFromFile obtain one and end
 * in Apply. CreateButtons also sets the owner, which the file dialogs need.
 */
#include "editor/presets/clipboard_buttons.h"

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/text/formatter.h"
#include "core/xml/xml_item.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/message_box.h"

void ZClipboardManager::CreateButtons(ZControl& control, bool copyAndPaste, bool loadAndSave) {
  owner = &control;
  ZCaptionButton* last = nullptr;
  const auto add = [&](const char* name, ZStdIcon icon, void (ZClipboardManager::*action)(), const char* help) {
    last = &control.AddCaptionButton(name, icon);
    last->Help = Translate(help);
    last->OnClick.AddHandler(this, [this, action](auto&) { (this->*action)(); });
  };
  if (copyAndPaste) {
    add("copy", ZStdIcon::ClipboardCopy, &ZClipboardManager::Copy, CopySettingsHelp);
    add("paste", ZStdIcon::ClipboardPaste, &ZClipboardManager::Paste, PasteSettingsHelp);
  }
  if (loadAndSave) {
    add("load", ZStdIcon::Load, &ZClipboardManager::LoadFromFile,
        "<name><img icon=load> button</name> loads the settings from a file.");
    add("save", ZStdIcon::Save, &ZClipboardManager::SaveToFile,
        "<name><img icon=save> button</name> saves the settings into a file.");
  }
  // This is "save" if that pair was added, else "paste", and null when neither pair was wanted.
  if (last) last->GapBefore = true;
}

void ZClipboardManager::Apply(ZXMLItem& item) {
  // The object comes first: if `store` throws, there is no new layout and no OnChange. Handlers of
  // OnChange can count on the new settings.
  store({false, item});
  if (settings.relayout && owner) owner->UpdateLayout();
  OnChange.Post(GlobalEventProcessor, {{nullptr, this}});
}

void ZClipboardManager::Copy() {
  ZXMLItem item(settings.typeName);
  store({true, item});
  item.CopyToClipboard(RegisterClipboardType(settings.typeName));
}

void ZClipboardManager::Paste() {
  ZXMLItem item;
  // An exception here skips Apply, so the object keeps its settings.
  item.PasteFromClipboard(RegisterClipboardType(settings.typeName));
  Apply(item);
}

void ZClipboardManager::ChooseFile(ZFileMode mode, const std::function<void(const ZString& path)>& onChosen) {
  const bool loading = mode == ZFileMode::Load;
  ZString title = loading ? settings.loadTitle : settings.saveTitle;
  if (title.IsEmpty()) title = Translate(loading ? "Load" : "Save");
  ::ChooseFile(*owner, settings.typeName + "io", mode, title, settings.description, settings.extensions,
               [=, this](const ZString& path) {
                 // The callback holds copies of `onChosen` and `loading`, not references to the
                 // locals of ChooseFile. Errors end here as a message with the path.
                 try {
                   onChosen(path);
                 } catch (const ZException&) {
                   const char* const error = loading ? "Error loading file \"{0}\"." : "Error saving file \"{0}\".";
                   ZMessageDialogWindow::ShowError(Format(Translate(error), path), owner);
                 }
               });
}

void ZClipboardManager::LoadFromFile() {
  ChooseFile(ZFileMode::Load, [this](const ZString& path) {
    ZXMLItem item;
    bool incomplete = false;
    item.LoadFromFile(path, &incomplete);
    // Thrown before Apply, so a partly read file never reaches the object. ChooseFile catches it
    // and shows its own text instead.
    if (incomplete) throw ZException("The file is damaged.");
    Apply(item);
  });
}

void ZClipboardManager::SaveToFile() {
  ChooseFile(ZFileMode::Save, [this](const ZString& path) {
    ZXMLItem item(settings.typeName);
    store({true, item});
    item.SaveCompressedToFile(path);
  });
}
