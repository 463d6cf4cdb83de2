// The user's choice of style, scale and colours, which "Style.cfg" in the product's data folder keeps.
#pragma once

class ZModule;
class ZPluginEditor;

/// Starts the GUI with the user's style, unless it runs already. False when it cannot be started. GUI thread.
bool InitializeZWindows(const ZModule& module);
/// Opens the style window. When it has closed, the editor follows the new style, which is stored.
void EditStyle(ZPluginEditor& editor);
/// The next start has the default style. Throws when the stored choice cannot be deleted.
void ResetStyle(const ZModule& module);
