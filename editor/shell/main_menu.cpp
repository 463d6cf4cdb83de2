/*
 * Builds the editor's main menu anew each time it is shown, and carries out its commands. Show
 * first creates it with hints and falls back to bare captions when it does not fit on the screen.
 * Each command is a closure that its item keeps and that works on the editor, so the menu depends
 * on the editor staying alive. Entries that need the server remain in the menu without one, and
 * their hints say so.
 */
#include "editor/shell/main_menu.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/modulation/midi_settings.h"
#include "editor/shell/online_services.h"
#include "editor/shell/settings_window.h"
#include "editor/shell/shell_editor.h"
#include "editor/shell/style_setup.h"
#include "gui/dialogs/menu.h"
#include "gui/dialogs/message_box.h"
#include "gui/styledtext/document.h"
#include "plugin/shell/effect_shell.h"
#include "plugin/shell/server_address.h"

namespace {

/// The hint of an entry that needs the maker's server.
ZString GetServerHint(const ZShellEditor& editor, const char* hint) {
  const ZString text = Translate(hint);
  return HasServer(editor.GetConfiguration()) ? text : text + " " + Translate("No server is set up.");
}

// With a server, the hint is the address of the page itself. Otherwise GetServerHint makes the
// same test and appends its note to the description.
ZString GetHomeHint(const ZShellEditor& editor) {
  return HasServer(editor.GetConfiguration()) ? GetHomePage(editor) : GetServerHint(editor, "Opens Tarnwell web page.");
}

ZString GetMailHint(const ZConfiguration& configuration) {
  const ZString address = GetSupportMail(configuration);
  // The address may be missing from the configuration; a name takes its place then, so that the
  // sentence stays complete.
  return Format(Translate("Opens your mail client to write to {0}."), address.IsEmpty() ? "Tarnwell" : address);
}

}  // namespace

ZMainMenu::ZMainMenu(ZShellEditor& editor) : editor(editor) {}

// Defined here, where ZMenu and ZSettingsWindow are complete types, as deleting them through a
// smart pointer requires.
ZMainMenu::~ZMainMenu() = default;

void ZMainMenu::Show() {
  // "Style" and the reset must stay within reach at a scale that is too large for the screen.
  CreateMainMenu(true);
  // The second call replaces the menu that was just measured, before it has been shown. The
  // shorter one is shown without being measured again.
  if (!menu->FitsOnScreen(&editor)) CreateMainMenu(false);
  menu->TopLevel.ShowModeless(&editor);
}

// Assigning to `menu` destroys the one from the last call, together with its handlers. The entries
// appear in the order in which they are added below.
void ZMainMenu::CreateMainMenu(bool withHints) {
  menu = std::make_unique<ZMenu>(nullptr, "MixerModeMenu");
  // Expects texts that are already translated. The hint is escaped because it is shown as markup,
  // and an address or a translation may hold special characters.
  const auto add = [&](const ZString& caption, const ZString& hint, ZStdIcon icon, std::function<void()> command) {
    ZMenuItem& item = withHints ? menu->Emplace(caption, EscapeMarkup(hint), icon, 0) : menu->Emplace(caption, icon, 0);
    item.OnChosen.AddHandler(this, [command = std::move(command)](auto&) { command(); });
  };
  // For fixed texts; entries whose hint is put together at run time call `add` directly.
  const auto addTranslated = [&](const char* caption, const char* hint, ZStdIcon icon, std::function<void()> command) {
    add(Translate(caption), Translate(hint), icon, std::move(command));
  };

  addTranslated("Settings", "Displays plugin processing settings defining mostly audio quality and performance.",
                ZStdIcon::Process, [this] { ShowSettings(); });
  addTranslated("MIDI settings", "Displays a setup for external MIDI controllers.", ZStdIcon::Process,
                [this] { editor.GetControllerEditor().Open(); });
  addTranslated("Style", "Shows a style configuration, which defines appearance and size of the plugin.", ZStdIcon::Eye,
                [this] { EditStyle(editor); });
  menu->AddSeparator();

  // One resizable direction is enough. A window of fixed size has nothing to store as a default,
  // so the entry is left out.
  if (editor.TopLevel.ResizableX || editor.TopLevel.ResizableY)
    addTranslated("Set default editor size",
                  "Sets current size of the GUI as default for all new instances of this plugin.", ZStdIcon::Save,
                  [this] { SetDefaultSize(); });
  addTranslated("Reset default editor size and style", "Reverts to original style and default size of the GUI.",
                ZStdIcon::Default, [this] { ResetDefaultSizeAndStyle(); });
  addTranslated("Set default settings", "Sets current settings as defaults for all new instances of this plugin.",
                ZStdIcon::Save, [this] { SetDefaultSettings(); });
  menu->AddSeparator();

  // Relies on the enum values running from 0 without gaps, as the index is cast to the mode. The
  // box of the current mode is ticked while the menu is built, which suffices because Show builds
  // it every time.
  for (int index = 0; index < NamesOf(ZEditorMode()).Count(); index++) {
    const auto mode = static_cast<ZEditorMode>(index);
    add(EnumText(mode),
        Translate("Changes the editor mode for all instances of the plugin, the change may need restart of your host."),
        mode == editor.GetEditorMode() ? ZStdIcon::CheckBoxOn : ZStdIcon::CheckBoxOff,
        [this, mode] { SetEditorMode(mode); });
  }
  menu->AddSeparator();

  // The server entries use `add`, since GetServerHint and its relatives return texts that are
  // translated already.
  add(Translate("Check for updates"), GetServerHint(editor, "Checks Tarnwell server for potential updates."),
      ZStdIcon::WWW, [this] { CheckForUpdates(editor); });
  add(Translate("Home"), GetHomeHint(editor), ZStdIcon::WWW, [this] { OpenHomePage(editor); });
  add(Translate("Audio tutorials"), GetServerHint(editor, "Opens Tarnwell audio processing tutorials page."),
      ZStdIcon::WWW, [this] { OpenTutorials(editor); });
  add(Translate("Contact support"), GetServerHint(editor, "Lets you write a message to Tarnwell."), ZStdIcon::Pencil,
      [this] { ShowContactForm(editor); });
  add(Translate("Mail support"), GetMailHint(editor.GetConfiguration()), ZStdIcon::Mail,
      [this] { MailSupport(editor); });
}

void ZMainMenu::ShowSettings() {
  // Replaces the window of an earlier call, so this menu keeps no more than one settings window.
  // The new one is constructed before the old one is destroyed.
  settingsWindow = std::make_unique<ZSettingsWindow>(editor);
  settingsWindow->TopLevel.ShowModeless(&editor);
}

void ZMainMenu::SetDefaultSize() {
  editor.SetDefaultSizeToCurrent();
  Inform("Default editor size has successfully been set.");
}

void ZMainMenu::ResetDefaultSizeAndStyle() {
  // Nothing has been touched yet at this point, so declining leaves both the size and the style as
  // they are.
  if (!ZMessageDialogWindow::ShowQuestion(
          Translate("Are you sure you want to reset the default editor size and style?"), &editor))
    return;
  // The size is stored under the plug-in's name, while the style is reset for the module; the two
  // need separate calls.
  editor.GetConfiguration().ResetDefaultSize(editor.Shell.name);
  ResetStyle(editor.GetModule());
  Inform(
      "Default editor size and style has successfully been reverted to original settings. Please restart your host for "
      "the changes to take effect.");
}

void ZMainMenu::SetDefaultSettings() {
  editor.Shell.SetDefaultSettingsToCurrent();
  Inform("Default settings have successfully been set.");
}

void ZMainMenu::SetEditorMode(ZEditorMode mode) {
  // The mode is stored before the editor is created again, so that the new editor can start in it.
  editor.GetConfiguration().SetEditorMode(mode);
  editor.RecreateEditor();
}

// Takes the untranslated text and translates it here, so callers must not pass a translation.
void ZMainMenu::Inform(const char* text) {
  ZMessageDialogWindow::ShowInformation(Translate(text), &editor);
}
