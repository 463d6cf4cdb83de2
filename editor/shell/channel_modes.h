// The channel modes as the editor names and describes them, and their menu.
#pragma once

#include <memory>

#include "plugin/base/audio_plugin.h"

class ZMenu;

inline constexpr int ChannelModeCount = static_cast<int>(ZChannelMode::Surround) + 1;

/// "L+R", "M+S".
const char* GetChannelModeShortName(ZChannelMode mode);
/// The name in bold, with the description below it.
ZString GetChannelModeMarkup(ZChannelMode mode);
/// Prepares the sound anew, also when the mode stays the same.
void SetChannelMode(ZAudioPlugin& plugin, ZChannelMode mode);

/// A menu whose items set the plug-in's mode. Without `surround`, that mode is shown but cannot be chosen.
std::unique_ptr<ZMenu> CreateChannelModeMenu(ZAudioPlugin& plugin, bool surround);
