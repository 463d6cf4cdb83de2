// The help texts of the modulator editor, in styled markup.
#pragma once

namespace ModulatorHelp {

// LFOEditor keeps a single randomBackup, so the Shift undo described here goes back one step and
// no further. The text should go on saying that the targets stay untouched, because that sets this
// button apart from copy and paste.
inline constexpr char RandomButton[] =
    "<name>Random button</name> generates random settings. Note that unlike copy & paste, presets & randomization does "
    "NOT affect the set of parameters being modified, hence it serves to optimize adjustment of modulator behaviour "
    "assuming you already specified set of parameters to control.<p>If you hold <control>Shift</control>, the plugin "
    "will undo previous randomization.";
// Recording comes first and reading second: without a recorded value there is nothing to read
// back, so the text sends the reader to the W button before it explains the override.
inline constexpr char RButton[] =
    "<name>R button</name> enables automation read. This way you can actually automate the modulation value. First you "
    "use <reference>W button</reference> to record the modulator value. After that you can modify it anyhow and enable "
    "automation read to override the normal modulator behaviour. Note that the results may be different when "
    "automation is used with potentially lower audio quality and slower response.";
// The closing warning about quality and response is the same as in RButton, since recording and
// reading are two halves of one workflow. Carry a change in one to the other.
inline constexpr char WButton[] =
    "<name>W button</name> enables automation write. This way you can actually automate the modulation value. Use the "
    "button to record the modulator value. After that you can modify it anyhow and enable automation read to override "
    "the normal modulator behaviour. Note that the results may be different when automation is used with potentially "
    "lower audio quality and slower response.";
inline constexpr char ParametersPanel[] =
    "<name>Parameters panel</name> configures how the modulator assigns values to the target parameters.";
// Two ways of disabling are told apart. By hand, the original values normally come back; by
// automation or modulation they come back only with this button on, so a modulated enable state
// can also leave the parameters where they are.
inline constexpr char RestoreWhenDisabled[] =
    "<name>Restore when disabled button</name> makes the LFO restore the original parameter values when disabled by "
    "automation or modulation. Normally when you manually disable the LFO, the original values are restored as it is "
    "usually desired. However when you control the LFO enable state by automation or modulation, you may or may not "
    "want this to happen.";
// The img tag stands inside the name, so the button is named by its picture and not by a word.
// ProjectionEnable and AutoTuneEnable do the same with another icon.
inline constexpr char AddButton[] =
    "<name><img icon=add> button</name> adds a parameter to the list of controlled parameters. Alternatively you can "
    "use the learn feature available by right clicking the modulator button for example.";
inline constexpr char Parameter[] =
    "<name>Parameter</name> defines target parameter being modulated. The set contains all automatable parameters. It "
    "moves only while its box in the list is ticked.";
// Shown on the tab set itself, while each page carries the text of its own mode. The five values
// named here have to match the five tabs added in the ZModulatorPages constructor, so a new or
// renamed mode needs a change here too.
inline constexpr char Mode[] =
    "<name>Mode</name> defines the way the modulator works. <value>Normal</value> mode uses a standard oscillator to "
    "drive the parameters. <value>Follower</value> mode uses level of input signal. <value>Envelope</value> generates "
    "an envelope using MIDI notes or following input signal level. <value>Random</value> generates randomized output "
    "which is however the same every time you render the song. <value>Pitch</value> detects and follows pitch of the "
    "input.";
// The other modes send the reader back here from their LFO modulation texts, because the shape and
// speed of the oscillator are set on this page alone.
inline constexpr char NormalMode[] =
    "<name>Normal mode</name> makes the modulator work as a traditional low-frequency oscillator (LFO).";
inline constexpr char SignalGenerator[] = "<name>Signal generator</name> defines modulation LFO shape.";
// UpdateEnabledStates keeps this promise: it disables the frequency, the high-speed box and the
// sync group while HostSync.enabled is set.
inline constexpr char FrequencyPanel[] =
    "<name>Frequency panel</name> controls the LFO frequency and is available only when the to-host synchronization is "
    "off.";
inline constexpr char Frequency[] = "<name>Frequency</name> defines modulation speed.";
// The factor applies to the frequency set beside it: 2 Hz with the box ticked runs at 20 Hz.
inline constexpr char HighSpeed[] = "<name>High-speed</name> checkbox makes the modulator 10x faster.";
// The selector offers "Disabled" and then the group numbers. Modulators run together only if they
// share a number: two in group 1 stay in step, while one in group 2 is independent of them.
inline constexpr char SyncGroup[] =
    "<name>Sync group</name> lets you synchronize the modulators between each other and potentially with other parts "
    "of the plugin. It can be controlled only when to-host synchronization is disabled, because in that case it "
    "doesn't make sense to use it. By using the same group for all modulators you ensure they will always be in-sync "
    "despite no other synchronization is used. This can be useful, for example, when you want to modulate different "
    "parameters with different shapes or using some more advanced method, such as using a follower. When the "
    "synchronization is enabled, it works on the 'first is the leader' basis, hence the first modulator controls the "
    "rest of them.";
inline constexpr char FollowerMode[] = "<name>Follower mode</name> makes the modulator follow the input level.";
// One text serves the box on the follower, envelope and pitch pages. The box is created only when
// the plugin has at least two input buses, so with a single input this help does not appear.
inline constexpr char SideChain[] =
    "<name>Use side-chain</name> makes any detection in follower or envelope modes use side-chain instead of regular "
    "input.";
// Attack governs the way up and Release the way down, so the two can differ: a short attack with a
// long release catches a peak at once and lets it fade slowly.
inline constexpr char Attack[] =
    "<name>Attack</name> defines level follower attack time, thus how quickly the level can rise.";
inline constexpr char Release[] =
    "<name>Release</name> defines level follower release time, thus how quickly the level can fall.";
inline constexpr char Hold[] =
    "<name>Hold</name> defines level follower hold time, thus how long the maximum input level should be held. It is "
    "useful to stabilize the level and keep it high longer even after the actual level falls.";
// RMS is the root of the mean square, so a lone peak counts for less the longer the window is: one
// sample of 1 among 99 zeros gives the root of 1/100, which is 0.1.
inline constexpr char FollowerRMSLength[] =
    "<name>RMS length</name> defines window length used for smoothing the input. In most cases the input waveform "
    "contains lots of separate peaks and short transients. RMS can be used to smoothen them out.";
// The example spans 30 dB and both ends clamp: -70 dB still gives 0% and -10 dB still gives 100%.
// LevelMax repeats the same numbers, so edit the two together.
inline constexpr char LevelMin[] =
    "<name>Level min</name> defines the minimum input level transformed into 0%. For example when you set the range to "
    "-50dB..-20dB, then input level of -50dB or lower results in value 0% and input level at -20dB or above results in "
    "100%.";
inline constexpr char LevelMax[] =
    "<name>Level max</name> defines the maximum input level transformed into 100%. For example when you set the range "
    "to -50dB..-20dB, then input level of -50dB or lower results in value 0% and input level at -20dB or above results "
    "in 100%.";
// The percentage blends two sources, the follower alone at 0% and the oscillator alone at 100%.
// Envelope, random and pitch modes have copies of this text that differ in the name of the source,
// so new wording belongs in all four.
inline constexpr char FollowerLFOModulation[] =
    "<name>LFO modulation</name> defines the amount of LFO modulation in addition to the follower. With 0% the "
    "modulator uses only the follower, with 100% the modulator does the same job as being in <value>Normal</value> "
    "mode. Switch to normal mode temporarily to set LFO features.";
inline constexpr char AdvancedPanel[] =
    "<name>Advanced panel</name> contains some more advanced features of the level follower.";
// The figures can be recomputed when the example is edited: -40 dB is 10^(-40/20) = 0.01, or 1%;
// the root of 0.01 is 0.1, or 10%; and (-40 + 60) / 60 is about 0.33, or 33%. For the direct mode,
// a block between -0.2 and 0.6 gives (-0.2 + 0.6) / 2 = 0.2.
inline constexpr char FollowerModeSwitcher[] =
    "<name>Mode</name> controls the way the audio level is treated. <value>Linear</value> mode takes the audio level "
    "and uses it directly. This often tends to result in very low values. <value>Squared</value> mode treats the "
    "squared levels. This is some kind of compromise between linear and logarithmic modes. <value>Logarithmic</value> "
    "mode is the most aggressive one and usually also the most natural as it emulates the human logarithmic audition "
    "system behaviour.<p><value>Direct</value> mode is quite different as it doesn't really follow the level but "
    "instead takes the audio directly without any attack/release processing. It always takes the average value, (min + "
    "max)/2, from each audio block. This is mostly useful for control signals.<p><example>For example, let's say your "
    "audio level is now -40dB. Then in linear mode it is treated as 1%, because the value of -40dB equals 0.01. In "
    "squared mode it becomes 10%. And finally in logarithmic mode it is 33%, because -40dB is in 33% from -60dB to "
    "0dB.</example>";
// Used for both the check box and the threshold beside it; the threshold is kept out of the
// parent's help so that the text is not told twice. With a threshold of 0.5, samples of 0.2 and
// 0.7 count as 0 and 1.
inline constexpr char Maximize[] =
    "<name>Maximize</name> enables threshold-based maximization. Normally the input signal is used to drive the level "
    "follower. In this mode however each input sample is treated as 0 or 1, depending on if it is above the threshold. "
    "As a result you can get very fast and sharp transitions.";
// The generated value picks a place on the oscillator shape, and the height of the shape there
// becomes the result. EnvelopeProjectPanel and RandomProjectPanel say the same of their own
// sources.
inline constexpr char FollowerProjectPanel[] =
    "<name>Project onto the LFO shape panel</name> contains parameters of projection onto the LFO oscillator shape, "
    "which takes the value generated by the follower and puts it onto the oscillator shape. This feature is useful for "
    "several creative effects.";
// Shared by the projection sections of the follower, envelope and random pages. Switching the
// button off also disables the phase and interval below it.
inline constexpr char ProjectionEnable[] =
    "<name><img icon=enable> button</name> enables or disables the projection onto the LFO oscillator shape.";
// Positions are parts of one period: a sine at 75% is sin(270°) = -1, its minimum, and at 25% it
// is sin(90°) = 1, its maximum. With the default, a value of zero therefore lands on the lowest
// point.
inline constexpr char Phase[] =
    "<name>Phase</name> defines offset of zero on the signal curve. By default it is 75%, because when you look at "
    "common oscillator shapes, such as a sine or triangle, at position 75% its value is minimal. Then when you look at "
    "the right side, the value is growing up to the 25%, where it becomes maximum.";
// Phase and interval add up and wrap at the end of the period: 75% + 50% = 125%, which is position
// 25%. With the defaults a sine thus only rises as the follower rises; an interval of 100% would
// take it up and down again.
inline constexpr char FollowerInterval[] =
    "<name>Interval</name> defines size of the interval from the oscillator shape in addition to "
    "<control>Phase</control>. As a result, phase defines where you start on the shape and interval specifies size of "
    "the window on the shape. Default value is 50% as for example sine grows from minimum to maximum in 50% of the "
    "period.";
inline constexpr char BandpassPanel[] =
    "<name>Bandpass panel</name> contains parameters of the follower band-pass. Using this feature you can make the "
    "follower detect level of just part of the spectrum instead of the all frequencies. For example, when using "
    "band-pass from 20Hz to 100Hz the modulator will react mainly to bass-drum.";
// Both limits have to be set for the filter to be off: 20 Hz with a maximum of 5 kHz still
// filters. Maximum repeats the sentence, so keep the two alike.
inline constexpr char Minimum[] =
    "<name>Minimum</name> defines the high-pass filter cutoff frequency. The bandpass is disabled if both frequencies "
    "are set to their limits, thus from 20Hz to 20kHz.";
inline constexpr char Maximum[] =
    "<name>Maximum</name> defines the low-pass filter cutoff frequency. The bandpass is disabled if both frequencies "
    "are set to their limits, thus from 20Hz to 20kHz.";
inline constexpr char Q[] = "<name>Q</name> defines the bandwidth for the high-pass and low-pass filters.";
inline constexpr char EnvelopeMode[] =
    "<name>Envelope mode</name> makes the modulator generate arbitrary envelopes from input MIDI or by analyzing audio "
    "input level.";
inline constexpr char ThresholdOn[] =
    "<name>Threshold On</name> defines level which, when reached, starts the envelope, thus it reacts like note-on "
    "event.";
// Two levels keep a wavering input from starting the envelope again and again. With On at -20 dB
// and Off at -30 dB, a level that falls to -25 dB still sustains, and the release begins only
// below -30 dB.
inline constexpr char ThresholdOff[] =
    "<name>Threshold Off</name> defines note off level. When input level reaches <reference>Threshold on</reference>, "
    "the envelope is started. Then it stays in sustain until the level goes below this threshold off, when the release "
    "stage is initiated.";
// Kept apart from FollowerRMSLength because the smoothing has another effect here: it decides how
// many notes are started, not just how steady the level is.
inline constexpr char EnvelopeRMSLength[] =
    "<name>RMS length</name> defines window length used for smoothing the input. In most cases the input waveform "
    "contains lots of separate peaks and short transients. All of them would generate note-on events and spaces "
    "between them would similarly cause note-offs. Therefore RMS is used to smoothen the input. The longer the window "
    "is, the longer interval it takes and the longer delay it exhibits. If it is too short, an unpredictable behaviour "
    "can be expected.";
inline constexpr char EnvelopeLFOModulation[] =
    "<name>LFO modulation</name> defines the amount of LFO modulation in addition to the envelope. With 0% the "
    "modulator uses only the envelope, with 100% the modulator does the same job as being in <value>Normal</value> "
    "mode. Switch to normal mode temporarily to set LFO features.";
inline constexpr char EnvelopeProjectPanel[] =
    "<name>Project onto the LFO shape panel</name> contains parameters of projection onto the LFO oscillator shape, "
    "which takes the value generated by the envelope and puts it onto the oscillator shape. This feature is useful for "
    "several creative effects.";
// The random page shows this text too, so it must not name the envelope as the source of the
// value.
inline constexpr char EnvelopeInterval[] =
    "<name>Interval</name> defines size of the interval from the oscillator shape in addition to "
    "<control>Phase</control>. As a result, phase defines where you start on the shape and interval specifies size of "
    "the window on the shape. Default value is 50% as for example sine grows from minimum to maximum on 50% of the "
    "period.";
inline constexpr char RandomMode[] = "<name>Random mode</name> makes the modulator generate pseudorandom sequence.";
// The reference is the tempo and not a frequency in Hz, so 0% is the pace of the song and not a
// standstill.
inline constexpr char RandomSpeed[] =
    "<name>Speed</name> defines speed of the random changes proportional to the current tempo. 0% means the speed is "
    "the same as your song's tempo.";
inline constexpr char Smoothness[] =
    "<name>Smoothness</name> defines amount of smoothing of the randomizer curve in order to minimize abrupt edges.";
inline constexpr char RandomLFOModulation[] =
    "<name>LFO modulation</name> defines the amount of LFO modulation in addition to the random generator. With 0% the "
    "modulator uses only the randomizer, with 100% the modulator does the same job as being in <value>Normal</value> "
    "mode. Switch to normal mode temporarily to set LFO features.";
inline constexpr char RandomProjectPanel[] =
    "<name>Project onto the LFO shape panel</name> contains parameters of projection onto the LFO oscillator shape, "
    "which takes the value generated by the randomizer and puts it onto the oscillator shape. This feature is useful "
    "for several creative effects.";
inline constexpr char PitchMode[] = "<name>Pitch mode</name> makes the modulator detect input pitch.";
// This pair sets the output range, not what the detector accepts: with 100 Hz and 1000 Hz, a
// detected 100 Hz gives the parameters their minimum and 1000 Hz their maximum. The limits of
// detection have the same captions but sit in the Detector section.
inline constexpr char PitchMinFrequency[] =
    "<name>Min frequency</name> defines the frequency, which will cause the modulated parameters to have minimum "
    "value. This basically manipulates the range of the parameters, but it is based on frequency rather than parameter "
    "values.";
inline constexpr char PitchMaxFrequency[] =
    "<name>Max frequency</name> defines the frequency, which will cause the modulated parameters to have maximum "
    "value. This basically manipulates the range of the parameters, but it is based on frequency rather than parameter "
    "values.";
inline constexpr char PitchLFOModulation[] =
    "<name>LFO modulation</name> defines the amount of LFO modulation in addition to the pitch detector. With 0% the "
    "modulator uses only the pitch detector, with 100% the modulator does the same job as being in "
    "<value>Normal</value> mode. Switch to normal mode temporarily to set LFO features.";
inline constexpr char DetectorPanel[] =
    "<name>Detector panel</name> contains parameters affecting the pitch detection. These you can use to make the "
    "detector work well with your audio material.";
// Unlike PitchMinFrequency, this limit discards readings: set to 100 Hz, it ignores a 50 Hz hum
// instead of letting it pull the parameters to their minimum.
inline constexpr char RecognizableMinFrequency[] =
    "<name>Min frequency</name> defines the minimum recognizable frequency. Any frequency below this value will be "
    "considered an error and ignored. For example fundamental frequency of female vocals rarely goes below 100 Hz, so "
    "it may be useful to set this value to this limit to ensure the detector won't pick hum or vocal tract noises.";
inline constexpr char RecognizableMaxFrequency[] =
    "<name>Max frequency</name> defines the maximum recognizable frequency. Any frequency above this value will be "
    "considered an error and ignored. For example the fundamental frequency of female vocals rarely goes above 1000 "
    "Hz, so this limit keeps the detector from picking hiss or consonants.";
// Easily confused with PitchSpeed, which stands next to it: this one holds back big jumps, while
// the speed limits how quickly the pitch moves at all.
inline constexpr char Stabilization[] =
    "<name>Stabilization</name> specifies how quickly can the pitch make bigger changes. This can be useful for more "
    "complicated material, such as voice, which often contains short pieces of inharmonic material, which would "
    "normally make the detector jump too quickly.";
inline constexpr char PitchSpeed[] =
    "<name>Speed</name> specifies how quickly can the pitch change. By lowering this value the pitch won't be able to "
    "change quickly, which can improve audio quality when modulating parameters, which are not handling abrupt changes "
    "well. It can also be used creatively.";
inline constexpr char Accuracy[] =
    "<name>Accuracy</name> defines how quickly and accurately the detector will work at the expense of higher CPU "
    "usage.";
inline constexpr char PitchThreshold[] =
    "<name>Threshold</name> controls the minimum input level for the pitch to change. This is provided to minimize "
    "artifacts caused by beginning and ending sections of vocals for example, where the pitch usually fluctuates a "
    "lot. It also makes the detector ignore noise in between actual performances.";
// The three units measure one quantity: an octave is 12 semitones or 1200 cents. An octave up, 2
// semitones down and 50 cents up come to 1200 - 200 + 50 = 1050 cents.
inline constexpr char ShiftPanel[] =
    "<name>Shift panel</name> lets you shift the detected frequency by specified different amounts. All parameters do "
    "basically the same thing, but in different units.";
// Each octave doubles or halves the frequency: from 220 Hz, +1 leads to 440 Hz and -1 to 110 Hz.
inline constexpr char Octaves[] = "<name>Octaves</name> shifts the detected pitch by specified number of octaves.";
// A semitone is a factor of 2^(1/12), about 1.0595, so +1 takes 440 Hz to about 466.2 Hz.
inline constexpr char Semitones[] =
    "<name>Semitones</name> shifts the detected pitch by specified number of semitones.";
inline constexpr char Cents[] =
    "<name>Cents</name> shifts the detected pitch by specified number of cents of a semitone.";
// With A tuned to 440 Hz, a detected 450 Hz lies about 39 cents above it, less than half a
// semitone, and so moves down to 440 Hz.
inline constexpr char AutoTunePanel[] =
    "<name>Auto-tune panel</name> moves the detected pitch to the nearest semitone, as an automatic tuner does. The "
    "sound itself is not tuned, only the pitch that the modulator follows.";
inline constexpr char AutoTuneEnable[] = "<name><img icon=enable> button</name> enables or disables the auto-tuner.";
inline constexpr char AutoTuneSpeed[] =
    "<name>Speed</name> defines how quickly the plugin adjusts, when a note has been changed. Higher speed makes the "
    "results immediately in tune, but can cause less natural results.";
// AutoTuneSpeed tells how soon the pitch arrives and this how close it gets, so a high speed with
// a low depth still leaves a deviation.
inline constexpr char AutoTuneDepth[] =
    "<name>Depth</name> defines how accurate the output should be. With 100% depth the output of the detector shall be "
    "exactly in tune. With lower depth the plugin tolerates more deviations.";

}  // namespace ModulatorHelp
