/*
 * Builds the settings window from three groups of check boxes: general options, channel mode and
 * modulation protection. General options go through AddOption, which pairs a function that reads
 * the current value with one that writes it; the two radio groups are bound to arrays of flags
 * instead. Actualise carries the values of the plug-in and the configuration back into the boxes,
 * once when the groups have been built and again whenever the editor has loaded settings. A click
 * writes straight to the plug-in or the configuration, so closing the window has nothing left to
 * store.
 */
#include "editor/shell/settings_window.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/presets/exchange_progress.h"
#include "editor/shell/shell_editor.h"
#include "editor/shell/surround_window.h"
#include "gui/base/open_dialogs.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/message_box.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/fitting_scroller.h"
#include "plugin/shell/effect_shell.h"
#include "plugin/shell/server_address.h"

namespace {

// One radio button of the protection group: its texts, and the value that a click writes to
// MaxLFOBlockSize.
struct Protection {
  const char *name, *description;
  int blockSize;  // samples between two steps of a modulator
};
// From the coarsest to the finest; entry i belongs to protectionChecks[i]. At 48000 Hz, 256
// samples let a modulator step about every 5.3 ms, 32 samples about every 0.67 ms. The block sizes
// must differ from each other, or Actualise would check two buttons at once.
constexpr Protection Protections[] = {
    {"Minimal protection", "Minimal quality, minimal CPU hit.", 2048},
    {"Normal protection", "Normal quality, average CPU hit, usually good enough.", 256},
    {"High protection", "High quality, higher CPU hit.", 32},
    {"Very high protection", "Very high quality, very high CPU hit, artifacts very rare.", 8},
    {"Extreme protection", "Maximum quality, extreme CPU hit, artifacts caused only by digital audio limitations.", 1},
};

// Translates the caption itself, so callers pass the English text. The name is an identifier and
// stays as it is.
ZControl& AddGroup(ZLayout& groups, const char* name, const char* caption) {
  auto& group = groups.Add<ZPanel>(name);
  group.SetCaption(Translate(caption));
  return group;
}

// Every box gets a top layout of its own, so the boxes of a group stack downwards in the order of
// the calls. The state is either a plain value, as AddOption passes, or the address of a flag that
// the box is bound to, as the radio groups pass.
ZCheckBox& AddBox(ZControl& group, const ZString& name, const ZString& markup, const ZCheckBox::State& state) {
  return group.AddLayout<ZLayoutTop>().Add<ZCheckBox>(name, StyledContent(markup, ZAlignment::LeftCenter), state);
}

ZButton& AddButton(ZControl& group, const char* name, const char* text) {
  return group.AddLayout<ZLayoutTop>().Add<ZButton>(name, text);
}

}  // namespace

ZSettingsWindow::ZSettingsWindow(ZShellEditor& editor) : ZWindow("Settings"), editor(editor), plugin(editor.Shell) {
  TopLevel.InitializeWindow(&editor, Translate("Settings"));
  SetHelp(
      Translate("<name>Settings</name> apply to all instances of the plugin. Only high-quality upsampling, the channel "
                "mode and the protection belong to this one, and are saved with your project."));
  SaveSubControlState = false;
  auto& body = Add<ZFittingScroller>("body", ZFittingScroller::FrameAndCaption);
  SetClientControl(&body);
  auto& groups = body.Container.AddLayout<ZLayoutGrid>(1);
  AddGeneralSettings(groups);
  AddChannelModes(groups);
  AddProtections(groups);
  // Has to follow the three calls above, because they fill optionUpdates and create the option
  // boxes unchecked. The qualified name shows that no override of a derived class can run from a
  // constructor.
  ZSettingsWindow::Actualise();
  editor.OnSettingsLoaded.AddHandler(this, [this](auto&) { Actualise(); });
}

// Options are set one by one through the stored functions. The radio buttons look at their flags
// themselves, so changing the flags and drawing anew is enough for them.
void ZSettingsWindow::Actualise() {
  for (const auto& update : optionUpdates) update();
  for (int i = 0; i < ChannelModeCount; i++) channelModeChecks[i] = plugin.channelMode == static_cast<ZChannelMode>(i);
  // A block size of 32 checks index 2 alone. One that the table lacks, such as 64, matches nothing
  // and leaves the whole group unchecked.
  for (int i = 0; i < ProtectionCount; i++) protectionChecks[i] = plugin.MaxLFOBlockSize == Protections[i].blockSize;
  Invalidate();
}

void ZSettingsWindow::AddOption(ZControl& group, const char* name, const char* markup,
                                const std::function<bool()>& read, std::function<void(bool)> write) {
  ZCheckBox& box = AddBox(group, name, Translate(markup), false);
  // Refers to the box, which must therefore live as long as the list is used. The reader is copied
  // because both functions need it; the writer is moved because only the click does.
  optionUpdates.push_back([&box, read] { box.SetState(read()); });
  box.OnNotify.AddHandler(this, [&box, read, write = std::move(write)](auto&) {
    try {
      write(box.IsChecked());
    } catch (const ZException&) {
      // The box has already changed when it notifies, so it is set back to the value that still
      // holds. The exception goes on, so that the failure is not hidden.
      box.SetState(read());
      throw;
    }
  });
}

void ZSettingsWindow::AddGeneralSettings(ZLayout& groups) {
  ZControl& group = AddGroup(groups, "general", "General settings");
  // A local of its own, since the functions below copy it and run long after this method has
  // returned.
  const ZConfiguration configuration = editor.GetConfiguration();
  // No flag is read here: the exchange counts as enabled when its address is not empty.
  AddOption(
      group, "enableonlinepresetexchange",
      "<p><b>Enable online preset exchange</b><p>This feature shares your presets and receives presets from other "
      "users.",
      [this] { return !plugin.Presets.OnlineExchangeUrl().IsEmpty(); },
      [this](bool on) { plugin.SetOnlinePresetExchange(on); });
  AddButton(group, "onlinepresetexchangenow", "Exchange now!").OnClicked.AddHandler(this, [=, this](auto&) {
    ExchangePresetsNow(plugin.Presets, GetExchangePage(configuration), *this);
  });
  AddOption(
      group, "showconfirmations",
      "<p><b>Show confirmations for destructive actions</b><p>Should a confirmation window be shown when resetting "
      "settings etc.?",
      [=] { return configuration.GetConfirmationEnabled(); },
      [=](bool on) { configuration.SetConfirmationEnabled(on); });
  AddOption(
      group, "hqupsampling",
      "<p><b>High-quality upsampling</b><p>Provides maximum quality when upsampling, but requires more CPU and induces "
      "latency.",
      [this] { return plugin.highQualityUpsampling.Get(); },
      [this](bool on) {
        // Set before InitProcessing, so that the processing is prepared with the new value.
        plugin.highQualityUpsampling = on;
        plugin.InitProcessing();
      });
  AddOption(
      group, "automationcompatibilitymode",
      "<p><b>Automation compatibility mode</b><p>Fixes host automation assignments. Note that it is a system global "
      "setting.",
      [this] { return plugin.GetAutomationCompatibilityMode(); },
      [this](bool on) {
        // Comes before the message: if it throws, the user is not told of a change, and AddOption
        // sets the box back.
        plugin.SetAutomationCompatibilityMode(on);
        ZMessageDialogWindow::ShowInformation(
            Translate("The automation compatibility mode has been changed. You need to restart the plugin in order for "
                      "the settings to take effect. Note that this setting should be disabled only if your host does "
                      "not select correct parameters after updating the plugin."),
            this);
      });
  AddOption(
      group, "TabletMode",
      "<p><b>Tablet mode</b><p>Enables better support for tablets at the expense of worse support for mouse.",
      [] { return TabletMode; },
      [=](bool on) {
        // Stored first: if that throws, the global keeps its old value, and the reader above,
        // which answers from the global, puts the box back to it.
        configuration.SetTabletMode(on);
        TabletMode = on;
      });
  AddOption(
      group, "SurroundActivated",
      "<p><b>Activate surround</b><p>Offers hosts up to 8 channels. To process them, choose the channel mode "
      "Surround.",
      [=] { return configuration.GetSurround(); },
      [=, this](bool on) {
        configuration.SetSurround(on);
        ZMessageDialogWindow::ShowInformation(Translate("Please restart your host for the settings to take effect. You "
                                                        "may also need to make your host rescan the plugins."),
                                              this);
      });
}

void ZSettingsWindow::AddChannelModes(ZLayout& groups) {
  ZControl& group = AddGroup(groups, "Channel", "Channel mode");
  // Read once while the window is built. Changing the surround option in the general group
  // therefore alters this group only in a new window.
  const bool surround = editor.GetConfiguration().GetSurround();
  ZCheckBoxGroup boxes;
  for (int index = 0; index < ChannelModeCount; index++) {
    const auto mode = static_cast<ZChannelMode>(index);
    ZCheckBox& box = AddBox(group, ZString(), GetChannelModeMarkup(mode), &channelModeChecks[index]);
    // The surround box stays visible but disabled when surround is off, so a project that uses the
    // mode still shows it as the chosen one.
    box.SetEnabled(surround || mode != ZChannelMode::Surround);
    box.OnNotify.AddHandler(this, [this, mode](auto&) { SetChannelMode(plugin, mode); });
    boxes.Add(box);
  }
  if (!surround) return;
  AddButton(group, "SurroundSettings", "Surround settings").OnClicked.AddHandler(this, [this](auto&) {
    ShowDialog(*this, std::make_unique<ZSurroundSettingsWindow>(*this, editor));
  });
}

void ZSettingsWindow::AddProtections(ZLayout& groups) {
  // The header fixes the number of flags, this table the number of levels. Adding a level to only
  // one of them stops the build instead of writing past the flags.
  static_assert(std::size(Protections) == ProtectionCount);
  ZControl& group = AddGroup(groups, "Modulator", "Modulator & automation protection");
  ZCheckBoxGroup boxes;
  for (int index = 0; const Protection& protection : Protections) {
    const ZString markup = Format("<p><b>{0}</b><p>{1}", protection.name, protection.description);
    // The index runs from 0 to 4 beside the loop and gives each level the flag that Actualise sets
    // for it.
    ZCheckBox& box = AddBox(group, ZString(), markup, &protectionChecks[index++]);
    box.OnNotify.AddHandler(this, [this, size = protection.blockSize](auto&) { plugin.MaxLFOBlockSize = size; });
    boxes.Add(box);
  }
}
