#include "editor/presets/clipboard_buttons.h"

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/text/formatter.h"
#include "core/xml/xml_item.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/message_box.h"
#include "gui/files/choose_file.h"

namespace {

std::optional<ZString> AskForFile(ZControl* owner, ZClipboardManager::Settings settings, ZFileMode mode) {
  const bool loading = mode == ZFileMode::Load;
  ZString title = loading ? settings.loadTitle : settings.saveTitle;
  if (title.IsEmpty()) title = Translate(loading ? "Load" : "Save");
  const ZControlRef<> survivor = owner;
  const auto path = ChooseFile(owner, settings.typeName + "io", mode, title, settings.description, settings.extensions);
  // The manager is gone with its window if that was deleted while the dialog was open.
  return owner && !survivor ? std::nullopt : path;
}

}  // namespace

void ZClipboardManager::CreateButtons(ZControl& control, bool copyAndPaste, bool loadAndSave) {
  owner = &control;
  ZCaptionButton* last = nullptr;
  const auto add = [&](const char* name, ZStdIcon icon, void (ZClipboardManager::*action)()) {
    last = &control.AddCaptionButton(name, icon);
    last->OnClick.AddHandler(this, [this, action](auto&) { (this->*action)(); });
  };
  if (copyAndPaste) {
    add("copy", ZStdIcon::ClipboardCopy, &ZClipboardManager::Copy);
    add("paste", ZStdIcon::ClipboardPaste, &ZClipboardManager::Paste);
  }
  if (loadAndSave) {
    add("load", ZStdIcon::Load, &ZClipboardManager::LoadFromFile);
    add("save", ZStdIcon::Save, &ZClipboardManager::SaveToFile);
  }
  if (last) last->GapBefore = true;
}

void ZClipboardManager::Apply(ZXMLItem& item) {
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
  item.PasteFromClipboard(RegisterClipboardType(settings.typeName));
  Apply(item);
}

void ZClipboardManager::LoadFromFile() {
  const auto path = AskForFile(owner, settings, ZFileMode::Load);
  if (!path) return;
  try {
    ZXMLItem item;
    bool incomplete = false;
    item.LoadFromFile(*path, &incomplete);
    if (incomplete) throw ZException("The file is damaged.");
    Apply(item);
  } catch (const ZException&) {
    ZMessageDialogWindow::ShowError(Format(Translate("Error loading file \"{0}\"."), *path), owner);
  }
}

void ZClipboardManager::SaveToFile() {
  const auto path = AskForFile(owner, settings, ZFileMode::Save);
  if (!path) return;
  try {
    ZXMLItem item(settings.typeName);
    store({true, item});
    item.SaveCompressedToFile(*path);
  } catch (const ZException&) {
    ZMessageDialogWindow::ShowError(Format(Translate("Error saving file \"{0}\"."), *path), owner);
  }
}
