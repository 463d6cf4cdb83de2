// The plug-in's preferences, its channel mode and the precision of modulation. Every control acts at once.
#pragma once

#include <array>

#include "editor/shell/channel_modes.h"
#include "gui/base/window.h"

class ZShellEditor;
class ZTarnwellAudioEffectPlugin;

class ZSettingsWindow : public ZWindow {
 public:
  explicit ZSettingsWindow(ZShellEditor& editor);

  void Actualise() override;

 private:
  static constexpr int ProtectionCount = 5;

  void AddGeneralSettings(ZLayout& groups);
  void AddChannelModes(ZLayout& groups);
  void AddProtections(ZLayout& groups);
  /// `write` may throw; the box then shows what `read` answers again.
  void AddOption(ZControl& group, const char* name, const char* markup, const std::function<bool()>& read,
                 std::function<void(bool)> write);

  ZShellEditor& editor;
  ZTarnwellAudioEffectPlugin& plugin;
  std::vector<std::function<void()>> optionUpdates;
  // The radio buttons are bound to these, since none of a group may be checked.
  std::array<bool, ChannelModeCount> channelModeChecks{};
  std::array<bool, ProtectionCount> protectionChecks{};
};
