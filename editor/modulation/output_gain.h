// Commands that set the output gain so that the sound that is playing comes out as loud as it goes in.
//
// Each lets the automatic gain compensation (AGC) listen for some seconds behind a modal progress window, then moves
// the factor that it found into the output gain. Closing the editor ends a command, and the period in progress has no
// effect.
#pragma once

class ZAdapterEditor;
class ZControl;

/// Four seconds; with the AGC switched on already, at once.
void ComputeOutputGainByAGC(ZAdapterEditor& editor);
/// Four seconds for each bank of a multiparameter, which then stores the values of its parameters.
void AutoGainBanks(ZAdapterEditor& editor, ZControl& owner, int multiParameter);
/// Five seconds for each of the plug-in's presets, which is then written back. Can be cancelled, and leaves the AGC on.
/// Throws for a preset that cannot be loaded or written; those before it stay stored.
void ProcessPresets(ZAdapterEditor& editor);
