/*
 * Keeps the texts of the channel modes in one table and makes labels and a menu from them. The
 * enum value serves as the table index and as the item's id, and choosing an item ends in
 * SetChannelMode.
 */
#include "editor/shell/channel_modes.h"

#include "core/base/exception.h"
#include "gui/dialogs/menu.h"
#include "gui/styledtext/document.h"

namespace {

struct ModeTexts {
  const char *name, *shortName, *description;
};
// The rows must follow the order of ZChannelMode. A surplus row does not compile, but a forgotten
// one leaves null pointers at the end.
constexpr ModeTexts Modes[ChannelModeCount] = {
    {"Left + Right", "L+R", "Default setting for stereo (or mono) processing."},
    {"Left", "L", "Processes the left channel only."},
    {"Right", "R", "Processes the right channel only."},
    {"Mid", "M", "Processes mono content."},
    {"Side", "S", "Processes stereo content."},
    {"Mid + Side", "M+S", "Processes mono & stereo contents separately."},
    {"Left + Right (neg)", "L+R-", "Processes both channels, but inverts the right one."},
    {"Surround", "7.1", "Surround processing of up to 8 channels."},
};

}  // namespace

const char* GetChannelModeShortName(ZChannelMode mode) {
  return Modes[static_cast<int>(mode)].shortName;
}

ZString GetChannelModeMarkup(ZChannelMode mode) {
  const ModeTexts& texts = Modes[static_cast<int>(mode)];
  // The description is escaped after translation because it may hold characters such as the "&" in
  // "mono & stereo". The name goes in as it is, so it must be free of markup characters.
  return ZString("<p><b>") + texts.name + "</b><p>" + EscapeMarkup(Translate(texts.description));
}

void SetChannelMode(ZAudioPlugin& plugin, ZChannelMode mode) {
  // Set first, so that InitProcessing already finds the new mode.
  plugin.channelMode = mode;
  plugin.InitProcessing();
}

std::unique_ptr<ZMenu> CreateChannelModeMenu(ZAudioPlugin& plugin, bool surround) {
  auto menu = std::make_unique<ZMenu>(nullptr, "ChannelModeMenu");
  for (int index = 0; index < ChannelModeCount; index++) {
    const auto mode = static_cast<ZChannelMode>(index);
    ZMenuItem& item = menu->Emplace(StyledContent(GetChannelModeMarkup(mode), ZAlignment::LeftCenter), index);
    item.Enabled = surround || mode != ZChannelMode::Surround;
    // The item's handler keeps a reference to the plug-in, which must therefore outlive the menu.
    item.OnChosen.AddHandler(&item, [&plugin, mode](auto&) { SetChannelMode(plugin, mode); });
  }
  return menu;
}
