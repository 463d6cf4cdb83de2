// The help texts of the multiparameter editor, in styled markup.
#pragma once

namespace MultiParameterHelp {

// These constants are inline, so several source files can include the header without duplicate
// definitions. The asterisk is ordinary text to the editor: AddTextField hands the name over
// exactly as typed.
inline constexpr char Name[] =
    "<name>Name</name> specifies name of the parameter, which is shown on the multiparameter button. A multiparameter "
    "with a name also becomes a parameter of the active presets, where it appears beside the preset list. To give it a "
    "name without showing it there, start the name with \"*\".";
inline constexpr char Group[] =
    "<name>Group</name> can be used to put some multiparameters into the same group, which results in placing them in "
    "the same panel on the active preset editor.";
// One paragraph for each mode, to be kept in step with UpdateModeControls: Switch and Trigger
// enable the switch time, and Banks exchanges the range page for the bank page.
inline constexpr char Mode[] =
    "<name>Mode</name> controls the behaviour of the multiparameter.<p><value>Normal</value> mode makes it work like "
    "any other slider.<p><value>Switch</value> mode shows a button with two states instead. Switching it on moves the "
    "value from 0% to 100% over the <reference>switch time</reference>, and switching it off moves the value "
    "back.<p><value>Trigger</value> mode also shows a button, but a single push moves the value to 100% and back to "
    "0%.<p><value>Banks</value> mode stores several settings of all the parameters, and the slider moves through them.";
// The two modes can give texts of different length, which is why a bound value control updates its
// layout after a change.
inline constexpr char ValueMode[] =
    "<name>Value mode</name> controls units displayed on the multiparameter.<p><value>Percents</value> shows the "
    "position of the multiparameter from 0% to 100%, or the number of the bank.<p><value>By first parameter</value> "
    "shows the current value of the first parameter in the list, in its own units. For example a multiparameter that "
    "mainly controls a frequency can be displayed in Hz.";
// The last sentence matches the editor, which disables the tracker unless IsSwitch holds for the
// multiparameter.
inline constexpr char SwitchTime[] =
    "<name>Switch time</name> defines time needed to switch from the minimum value to the maximum one, or conversely. "
    "It is used only in <value>switch</value> and <value>trigger</value> modes.";
// The button copies the current value into the default and leaves the value itself where it is.
inline constexpr char SetDefault[] =
    "<name>Set current value as default</name> stores current value as default one for the multiparameter.";
// Set on the whole target panel, which contains the list as well as the range and bank pages, so
// it has to fit every mode.
inline constexpr char ParametersPanel[] =
    "<name>Parameters panel</name> configures how the multiparameter assigns values to the target parameters.";
inline constexpr char AddButton[] =
    "<name><img icon=add> button</name> adds a parameter to the list of controlled parameters. Alternatively you can "
    "use the learn feature available by right clicking the multiparameter button for example.";
inline constexpr char Parameter[] =
    "<name>Parameter</name> defines target parameter being controlled. The set contains all automatable parameters. It "
    "moves only while its box in the list is ticked.";
// At 30% the first bank is the nearer one, 30 away against 70, hence 0% without interpolation. At
// 70% the results would be 70% and 100%.
inline constexpr char Interpolate[] =
    "<name>Interpolate values</name> controls if the parameter value will be interpolated between banks or if it will "
    "take the value from the nearest bank. For example, if the parameter is 0% in the first bank and 100% in the "
    "second one, and the multiparameter is 30% of the way between them, the result is 30% with interpolation and 0% "
    "without it.";
// The order of the steps matters: a bank stores values for the parameters in the list, so the list
// has to be filled before the first bank is saved.
inline constexpr char BankPanel[] =
    "<name>Bank control panel</name> contains tools to access the banks between which the multiparameter is "
    "interpolating.<p>To define the banks, first add the parameters to the list. Then set them up in the plugin as you "
    "want them for the first bank and press its <img icon=save> button. Do the same for each of the other banks.<p>To "
    "change a bank later, load it using its <img icon=load> button, adjust the parameters and save it again. You can "
    "also edit the stored values directly below the buttons.";
// If the first and last banks stand at the ends of the range, three banks lie at 0%, 50% and 100%,
// and five lie 25% apart. Automation resting at 50% then moves from the second bank to the third.
inline constexpr char BankCount[] =
    "<name>Number of banks</name> controls the number of settings the multiparameter stores for all parameters. The "
    "banks are spread evenly over the range of the multiparameter. Note that changing their number therefore "
    "redistributes the range from 0% to 100%, so existing automation will lead to different settings.";
// Differs from SortDown only in the icon and the direction, so a change to one text belongs in the
// other too.
inline constexpr char SortUp[] =
    "<name><img icon=up> Sort banks button</name> reorders the banks so that values of selected parameters are "
    "increasing.";
inline constexpr char SortDown[] =
    "<name><img icon=down> Sort banks button</name> reorders the banks so that values of selected parameters are "
    "decreasing.";
// Banks A, B, C become C, B, A, whatever values they hold. A second press restores the order.
inline constexpr char Reverse[] =
    "<name>Reverse button</name> reverses the order of banks, so that the first bank contains values of the previously "
    "last one and vice versa.";
// The editor offers this button only when its constructor receives an autoGain function. The
// conditions named here are left to the user: the gain must be among the targets, and sound must
// be playing.
inline constexpr char AutoGain[] =
    "<name>Auto-gain button</name> automatically sets up main plugin gain to ensure all banks provide similar output "
    "loudness. To use it, ensure the main gain parameter is attached to the multiparameter, enable playback of your "
    "sound material and press this button. It will take several seconds to complete depending on number of banks you "
    "use.";
// Load and Save work in opposite directions: this one changes the plugin's parameters from the
// bank, while Save overwrites the bank from the parameters.
inline constexpr char Load[] =
    "<name><img icon=load> button</name> loads the bank settings by setting all associated parameters to the values in "
    "particular bank.";
inline constexpr char Save[] =
    "<name><img icon=save> button</name> saves the bank settings by storing current values of all associated "
    "parameters into the particular bank.";
// The target is the bank, as with Save, and not the plugin's current parameters, as with Load.
inline constexpr char Random[] = "<name>R button</name> loads random settings to the bank.";
inline constexpr char Process[] =
    "<name><img icon=Process> button</name> provides some additional options related to the bank.";

}  // namespace MultiParameterHelp
