#pragma once

class ZControl;

/// Asks before something is lost that nothing brings back; `question` is given untranslated. True at once when the user
/// has switched these questions off. Questions that are always asked don't come through here.
bool ConfirmLoss(ZControl& owner, const char* question);
