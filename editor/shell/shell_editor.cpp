/*
 * Puts the shared header around the adapter's editor: a title with the version, two caption
 * buttons with their menus, and a bar at the bottom. CreateEditor lets the base class build its
 * frame first, then settles the preset exchange where nothing is stored about it, and adds the
 * header last. The buttons live in a part of the editor that also follows the channel mode, by
 * listening for each new preparation of the processing.
 */
#include "editor/shell/shell_editor.h"

#include "core/base/exception.h"
#include "editor/shell/bottom_bar.h"
#include "editor/shell/channel_modes.h"
#include "editor/shell/main_menu.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/menu.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "plugin/shell/effect_shell.h"
#include "plugin/shell/server_address.h"

namespace {

/// The caption buttons for the channel mode and the main menu, with their menus.
class ZHeaderButtons : public ZEventTarget {
 public:
  // The order of the members matters: the caption of channelButton comes from GetModeName, which
  // reads the member `editor`, so that one has to be declared and set before it.
  explicit ZHeaderButtons(ZShellEditor& editor)
      : editor(editor), channelButton(editor.AddCaptionButton("ChannelMode", GetModeName())), mainMenu(editor) {
    channelButton.Help = editor.GetDocumentation(
        "FChannelMode",
        "<name>Channel mode button</name> chooses what is processed: the left and the right channel, only one of them, "
        "the mid or the side signal, both of these separately, or all channels of a surround sound.");
    channelButton.OnClick.AddHandler(this, [this](auto&) { ShowChannelModeMenu(); });
    // Whoever changes the mode prepares the sound anew.
    editor.OnProcessingInitialized.AddHandler(this, [this](auto&) { UpdateChannelModeCaption(); });

    ZCaptionButton& settings = editor.AddCaptionButton("settings", Translate("Settings"));
    settings.Help = editor.GetDocumentation(
        "FPluginSettings",
        "<name>Settings button</name> displays a menu with the settings of the plugin, its style and size, the editor "
        "mode, updates and support.");
    settings.GapBefore = true;
    settings.OnClick.AddHandler(this, [this](auto&) { mainMenu.Show(); });
  }

 private:
  ZString GetModeName() const { return GetChannelModeShortName(editor.Shell.channelMode); }

  void ShowChannelModeMenu() {
    // Made anew at each opening, so it shows the present mode and surround setting. The member
    // keeps the menu alive after this method has returned, and assigning a new one destroys the
    // one before.
    channelMenu = CreateChannelModeMenu(editor.Shell, editor.GetConfiguration().GetSurround());
    channelMenu->TopLevel.ShowModeless(&editor);
  }

  void UpdateChannelModeCaption() {
    // Processing is also prepared for changes that leave the mode alone, such as the upsampling
    // option. An unchanged caption then costs no new layout.
    if (channelButton.Content->GetText() == GetModeName()) return;
    channelButton.Content = GetModeName();
    editor.UpdateLayout();
  }

  ZShellEditor& editor;
  ZCaptionButton& channelButton;
  std::unique_ptr<ZMenu> channelMenu;
  ZMainMenu mainMenu;
};

}  // namespace

ZShellEditor::ZShellEditor(ZTarnwellAudioEffectPlugin& shell, ZPoint minimalClientSize, ZString version)
    : ZAdapterEditor(shell, minimalClientSize, ZEditorMode::Knobs), Shell(shell), Version(std::move(version)) {}

ZString ZShellEditor::GetDocumentation(const char* subject, const char* text) const {
  const ZString installed = GetModule().LoadDocumentation(subject);
  return installed.IsEmpty() ? Translate(text) : installed;
}

void ZShellEditor::CreateEditor() {
  ZAdapterEditor::CreateEditor();
  SetUpPresetExchange();
  CreateHeaderBar();
}

void ZShellEditor::SetUpPresetExchange() {
  // Only the presence of the attribute counts, so a choice that is already stored stays, whether
  // on or off. Without one, the exchange is switched off until the user enables it.
  if (GetConfiguration().plugins.Load().HasAttribute("OnlinePresetExchange")) return;
  try {
    Shell.SetOnlinePresetExchange(false);
  } catch (const ZException&) {
    // The editor works without a configuration file.
  }
}

void ZShellEditor::CreateHeaderBar() {
  // The name is escaped because it becomes part of markup, where a "<" in it would start a tag.
  // "Abc" with version "1.0" is shown as "Abc (1.0)".
  const ZString title = ZString("<p singleline=1>") + EscapeMarkup(Shell.name) + " <normal>(" + Version + ")";
  SetCaptionContent(StyledContent(title, ZAlignment::LeftCenter));
  SetHelp(GetModule().LoadDocumentation(Shell.name));
  AddPart<ZHeaderButtons>(*this);
  AddLayout<ZLayoutBottom>().Add<ZBottomBar>("container", *this);
  // The layout of the bottom bar has just been added at the end. Index 0 puts it ahead of the
  // layouts that the base class made.
  MoveLastLayoutTo(0);
}
