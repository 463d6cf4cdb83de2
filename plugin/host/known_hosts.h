// What single hosts need, though the interfaces don't ask for it.
#pragma once

/// For each plug-in that is removed, Ardour 7 walks through all parameters of the whole session: with 60 instances its
/// window stood still for 18 seconds. It therefore gets only the first ones. Behind them are the settings of MIDI
/// controllers and the steps, shapes and tempo of the modulators, which hardly anybody automates. The number is that of
/// Brenvik: a plug-in with more parameters of its own needs a larger one.
constexpr int MostParametersForArdour = 408;
