// Which hosts get something else than all others, though the interfaces don't ask for it, and why. The adapters know a
// host by the maker that it names with VST 2.4, and by its own name with VST 3.
#pragma once

#include <cstdint>
#include <string_view>

/// With VST 2.4, Ardour records only between the begin and the end of a gesture in touch and latch mode, and crashes
/// when a gesture reaches it on the thread that serves editors, which doesn't know the song's tempo. The audio thread
/// does, so edits go with the blocks (`vst2::ZBlockEdits`). Ardour then takes a lock and allocates there, but only once
/// a gesture.
constexpr std::string_view MakerOfArdour = "Linux Audio Systems";

/// Right after the call `Open`, MusE 4.2 reads the values of a VST 2.4 effect, and then looks for each of them as many
/// places further back as the effect has channels. Until the next call, it therefore finds them there, and it is told
/// of as many parameters more, which have no name and do nothing.
constexpr std::string_view MakerOfMusE = "MusE";

/// With VST 3, Ardour loads its presets under the lock that it takes when it hears of the latency, so another thread
/// tells it of that.
constexpr std::u16string_view NameOfArdour = u"Ardour";

/// Qtractor looks for edits every 66 ms, and moves the last point along when that lies less than 3200 frames back: of a
/// drag of six seconds it kept two to six points. It therefore gets edits for every second look only. With VST 3, it
/// stops the run loop of all editors when it closes one. Another thread then brings the edits.
constexpr std::string_view MakerOfQtractor = "rncbc.org";
constexpr std::u16string_view NameOfQtractor = u"qtractorVst3PluginHost";
constexpr uint32_t SpacingForQtractor = 125;

/// For each plug-in that is removed, Ardour walks through all parameters of the whole session: with 60 instances its
/// window stood still for 18 seconds. It therefore hears only of the first ones. Behind them are the settings of MIDI
/// controllers and the steps, shapes and tempo of the modulators, which hardly anybody automates. The number is that of
/// Brenvik: a plug-in with more parameters of its own needs a larger one. Songs know "Bypass" by its place behind them.
/// Nor does it hear of those that stand for MIDI controllers with VST 3: Ardour 8 would set them to 0 after each state.
/// It finds them by `getMidiControllerAssignment`.
constexpr int MostParametersForArdour = 408;
