/*
 * Carries the shared behaviour of the modulation windows: naming, clipboard transfer and
 * refreshing. Copy and paste turn the settings into an XML item and back through the virtual
 * SaveTo and LoadFrom of the derived window. Both a paste and a load in the main editor end in
 * Reload, which brings the controls up to date.
 */
#include "editor/modulation/target_editor.h"

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/xml/xml_item.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/presets/clipboard_buttons.h"
#include "gui/base/caption_button.h"
#include "plugin/adapter/target_model.h"

// The container's index counts from 0 and the name and title from 1, so index 0 gives a window
// name ending in 1.
ZTargetEditor::ZTargetEditor(ZAdapterEditor& editor, ZParameterToEditContainer& container, const Names& names)
    : ZWindow(names.window + ZString::FromInteger(container.index + 1)),
      editor(editor),
      kind(editor.GetValueControlKind()),
      container(container),
      names(names) {
  TopLevel.InitializeWindow(&editor, Translate(names.title) + ZString::FromInteger(container.index + 1));
  SetHelp(editor.GetModule().LoadDocumentation(names.documentation));
  SaveSubControlState = false;
  TopLevel.CloseOnDeactivate = false;
  InputWhenInactive = true;
  editor.OnSettingsLoaded.AddHandler(this, [this](auto&) { Reload(); });
}

void ZTargetEditor::AddClipboardButtons(const ZString& copyName, const ZString& pasteName) {
  auto& copy = AddCaptionButton(copyName, ZStdIcon::ClipboardCopy);
  copy.Help = Translate(CopySettingsHelp);
  copy.OnClick.AddHandler(this, [this](auto&) { CopyToClipboard(); });
  auto& paste = AddCaptionButton(pasteName, ZStdIcon::ClipboardPaste);
  paste.Help = Translate(PasteSettingsHelp);
  paste.GapBefore = true;
  paste.OnClick.AddHandler(this, [this](auto&) { PasteFromClipboard(); });
}

void ZTargetEditor::CopyToClipboard() {
  ZXMLItem item(names.clipboardElement);
  SaveTo(item);
  item.CopyToClipboard(RegisterClipboardType(names.clipboardFormat));
}

void ZTargetEditor::PasteFromClipboard() {
  ZXMLItem item;
  item.PasteFromClipboard(RegisterClipboardType(names.clipboardFormat));
  LoadFrom(item);
  OnSettingsReplaced();
}

// Expects the model to hold the new settings already, because the host and the editor are told
// before this window refreshes itself.
void ZTargetEditor::OnSettingsReplaced() {
  SendGroupToHost(container);
  NotifyEditor();
  Reload();
}

void ZTargetEditor::Reload() {
  Actualise();
  UpdateLayout();
}
