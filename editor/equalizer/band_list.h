#pragma once

#include "gui/base/control.h"

class ZEqualizerView;

/// Fills `panel` with a table of the bands of a dynamic equalizer: in each row the band's switch, its type and a slider
/// for each main setting. `showDynamics` adds attack, release and threshold. The rows stop working with the view.
void BuildBandListPanel(ZEqualizerView& view, ZControl& panel, bool showDynamics);
