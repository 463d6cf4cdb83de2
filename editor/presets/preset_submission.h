// Sends the current settings to the makers, as a preset that they may publish.
#pragma once

class ZControl;
class ZPresetManagerBase;
struct ZContactPage;

/// Asks for the author's details, sends them with the settings of the manager's object, and reports the outcome in a
/// message box. Closing the editor ends the request. The manager outlives `owner`.
void SubmitPreset(ZPresetManagerBase& manager, const ZContactPage& page, ZControl& owner);
