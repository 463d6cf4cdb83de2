// The dialog in which users choose one of the plug-in's parameters.
#pragma once

#include <functional>

class ZAudioPlugin;
class ZControl;

/// Shows all parameters, grouped by the parts of their identifiers. `onChosen` gets the number of the chosen one,
/// unless the user cancels or chooses none, or `owner` is gone by then. Throws "Unknown item to set." when no parameter
/// is `current`.
void SelectParameter(const ZAudioPlugin& plugin, ZControl& owner, int current,
                     std::function<void(int parameter)> onChosen);
