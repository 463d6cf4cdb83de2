// The buttons, the menu and the window through which users reach the presets of any type.
//
//     Presets.Setup(folder, "ZStepSequence", [this](const ZStoreRecord& record) { ... });
//     Presets.OnChange.AddHandler(this, [this](auto&) { Actualise(); });    // a preset was loaded
//     CreateRandomButton(Presets, *this);
//     CreatePresetsButton(Presets, *this);
//     CreatePresetsButton({Presets, GetColorPreview}, *this, {.menu = true});    // pictures in place of names
//
// The manager outlives the buttons, or is a member of the control that carries them or of one of its ancestors.
#pragma once

#include "editor/presets/preset_type.h"

class ZCaptionButton;

struct ZPresetsButtonOptions {
  bool full = true;   // false: the icon alone, without the previous and next buttons
  bool menu = false;  // a click shows the preset menu instead of the window
};

/// Adds "presetbutton", "presetprevious" and "presetnext" to the control's caption bar. Returns the first.
ZCaptionButton& CreatePresetsButton(const ZPresetType& type, ZControl& control, ZPresetsButtonOptions options = {});
/// Adds "Random", which mixes new settings from the presets. It belongs directly before the presets button.
ZCaptionButton& CreateRandomButton(ZPresetManagerBase& manager, ZControl& control);

/// Opens a new preset window, modeless, in place of the manager's previous one. It ends with the manager or with the
/// owner's window.
void ShowPresetWindow(const ZPresetType& type, ZControl& owner);
/// Shows the presets outside of all folders in a modal menu and carries out the choice. True when the caller is to open
/// an editor: "Edit" was chosen, or there is no readable presets file.
bool ShowPresetMenu(const ZPresetType& type, ZControl& owner);
