// Binds controls to a multiparameter. The editor's row and the view of the active presets each have their own.
#pragma once

class ZAdapterEditor;
class ZButton;
class ZControlValue;

/// The control shows and edits the value with the multiparameter's own texts, and follows all changes of it.
void BindMultiParameterValue(ZControlValue& control, ZAdapterEditor& editor, int index);
/// For the modes Switch and Trigger: a click starts the transition, and the button shows its direction.
void BindMultiParameterSwitch(ZButton& button, ZAdapterEditor& editor, int index);
