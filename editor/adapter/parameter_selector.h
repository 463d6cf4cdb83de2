// The dialog in which users choose one of the plug-in's parameters.
#pragma once

#include <optional>

class ZAudioPlugin;
class ZControl;

/// Shows all parameters, grouped by the parts of their identifiers, and answers the number of the chosen one. Nothing
/// when the user cancels or chooses none. Modal. Throws "Unknown item to set." when no parameter is `current`.
std::optional<int> SelectParameter(const ZAudioPlugin& plugin, ZControl& owner, int current);
