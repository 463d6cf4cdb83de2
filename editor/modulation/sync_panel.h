// The controls that lock a modulator to the host's tempo.
#pragma once

class ZControl;
class ZLFO;

/// Gives the panel its caption with the on/off switch, and the controls of length, type and phase. Edits reach the host
/// and post the panel's OnNotify; the controls show by themselves what others change. The modulator outlives the panel.
void BuildSynchronizationPanel(ZLFO& modulator, ZControl& panel);
