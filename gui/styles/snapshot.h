// Screenshots of our own windows.
#pragma once

class ZControl;
class ZString;

/// Saves the control's window as a PNG file in the user's home folder. A failure is shown in an error box.
void SaveWindowSnapshot(ZControl& control);
/// The first of "NAME00.png" to "NAME99.png" that `folder` does not hold, else the last one. NAME is the module's name
/// without the maker's.
ZString GetSnapshotPath(const ZString& folder, const ZString& moduleName);
