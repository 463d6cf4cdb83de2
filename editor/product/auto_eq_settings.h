#pragma once

#include "gui/widgets/value_controls.h"

class FelquistCore;

/// Opens the dialog "EqSettings". Its controls edit the core directly; changes stay whichever button closes it. The
/// core outlives `owner`.
void ShowAutoEqSettingsWindow(ZControl& owner, FelquistCore& core, ZValueControlKind kind);
