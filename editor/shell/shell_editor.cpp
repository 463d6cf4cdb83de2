#include "editor/shell/shell_editor.h"

#include "gui/styledtext/document.h"
#include "plugin/shell/effect_shell.h"

ZShellEditor::ZShellEditor(ZTarnwellAudioEffectPlugin& shell, ZPoint minimalClientSize, ZString version)
    : ZAdapterEditor(shell, minimalClientSize, ZEditorMode::Knobs), Shell(shell), Version(std::move(version)) {}

void ZShellEditor::CreateEditor() {
  ZAdapterEditor::CreateEditor();
  CreateHeaderBar();
}

void ZShellEditor::CreateHeaderBar() {
  const ZString title = ZString("<p singleline=1>") + EscapeMarkup(Shell.name) + " <normal>(" + Version + ")";
  SetCaptionContent(StyledContent(title, ZAlignment::LeftCenter));
  SetHelp(GetModule().LoadDocumentation(Shell.name));
}
