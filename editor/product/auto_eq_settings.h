#pragma once

#include "gui/widgets/value_controls.h"

class FelquistCore;

/// Shows the modal window "EqSettings". Its controls edit the core directly; changes stay whichever button closes it.
void ShowAutoEqSettingsWindow(ZControl& owner, FelquistCore& core, ZValueControlKind kind);
