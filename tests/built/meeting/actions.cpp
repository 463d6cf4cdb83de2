/*
 * Holds a table of named actions that work a plug-in the way a host or a user does, and runs one
 * of them for a given step. Run looks the action up by name and passes it the step's two numbers:
 * which often picks an entry from a list here, and value often sets how far something moves. Host
 * actions set parameters, load states and send MIDI; user actions find controls in the open editor
 * and click, drag or type. Several compare the state before and after and throw when it differs.
 */
#include "tests/built/meeting/actions.h"

namespace {

// Modulator m is switched by parameter 84 + 4 * m, so the four have their switches at 84, 88, 92
// and 96.
constexpr int Modulators = 4;
// The names must match Stage::Names() to the letter, since FindParameter looks them up there. The
// action "set a target" gives the length of this list as a plain 9, so that number has to change
// with it.
constexpr const char* targets[] = {"Equalizer band 4 - Gain 4",
                                   "Equalizer band 4 - Frequency 4",
                                   "Equalizer band 4 - Enable 4",
                                   "Equalizer band 4 - Dynamics 4",
                                   "Output gain",
                                   "Dry/wet",
                                   "High-pass",
                                   "MultiParameter 2",
                                   "LFO 2 - Frequency"};

/// Changes some settings of the state, as a project does that was saved with them. Modulators, controllers and
/// multiparameters are replaced whole. "@" stands for a parameter.
void ChangeState(Stage& stage, std::string changes, double value) {
  // Spreads value from 0 to 1 over the list and rounds: 0 gives the first target, 0.5 gives 8 *
  // 0.5 + 0.5 = 4.5 and so entry 4, "Output gain", and 1 gives entry 8, the last. Only the first
  // "@" is replaced, so a fragment may hold one at most.
  if (const size_t at = changes.find('@'); at != std::string::npos)
    changes.replace(at, 1, targets[static_cast<int>(value * (std::size(targets) - 1) + 0.5)]);
  // The opening tag is left unclosed here, so every fragment has to bring the closing bracket
  // itself, after its attributes or, if it has none, as its first character.
  const std::string text = "<settings " + changes + "</settings>";
  const ZXMLItem changed = ReadState({text.begin(), text.end()});
  ZXMLItem state = ReadState(stage.Save());
  for (const auto& [name, setting] : changed.GetAttributes()) state.SetAttribute(name, setting);
  for (const auto& holder : changed.GetSubItems()) {
    // The holder, such as LFOs, keeps its other items, but an item that the fragment names is
    // removed with all it contains and put in anew. Of two items with one name in a fragment, only
    // the second would remain.
    ZXMLItem& own = state.GetOrAddSubItem(holder->name);
    for (const auto& [name, setting] : holder->GetAttributes()) own.SetAttribute(name, setting);
    for (const auto& item : holder->GetSubItems()) {
      own.RemoveSubItems(item->name);
      own.AddSubItem(*item);
    }
  }
  stage.Load(WriteState(state));
}

constexpr const char* settings[] = {
    R"(AGC="0">)",
    R"(AGC="1">)",
    R"(upsampling="1">)",
    R"(upsampling="2">)",
    R"(upsampling="3" hqupsampling="0">)",
    R"(ChannelMode="Left + Right">)",
    R"(ChannelMode="Left">)",
    R"(ChannelMode="Mono">)",
    R"(ChannelMode="Stereo">)",
    R"(ChannelMode="Mono + Stereo">)",
    R"(ChannelMode="Surround" SurroundChannelsEnable="10111110">)",
    R"(MaxLFOBlockSize="32">)",
};

#define TARGET R"(<Parameter ParameterName="@" Value="0.3" MaxValue="0.7" FullRange="4"/>)"
// Each entry ends inside the open element of a modulator, so that "load a modulator" can append
// TARGET and the closing tag.
constexpr const char* modulatorSettings[] = {
    R"(Mode="Normal">)",        R"(Mode="Normal"><Sync Enabled="1"/>)",
    R"(Mode="Envelope">)",      R"(Mode="Envelope" SideChain="1">)",
    R"(Mode="MIDI Envelope">)", R"(Mode="MIDI Envelope"><AudioEnvelope Threshold="Audio"/>)",
    R"(Mode="Random">)",        R"(Mode="Pitch">)",
};
constexpr const char* multiParameters[] = {
    R"(><MultiParameters><MultiParameter0 Mode="Normal">)" TARGET "</MultiParameter0></MultiParameters>",
    R"(><MultiParameters><MultiParameter0 Mode="Switch" SwitchTime="0.05">)" TARGET
    "</MultiParameter0></MultiParameters>",
    R"(><MultiParameters><MultiParameter1 Mode="Trigger" Value="0" SwitchTime="0.05">)" TARGET
    "</MultiParameter1></MultiParameters>",
    R"(><MultiParameters><MultiParameter1 Mode="Normal">)" TARGET "</MultiParameter1></MultiParameters>",
    R"(><MultiParameters><MultiParameter1 Mode="Banks" BankCount="3"><Parameter ParameterName="@">)"
    "0000803E0000803F0000003F</Parameter></MultiParameter1></MultiParameters>",  // 0.25, 1, 0.5
};

// "Move a controller" knows their numbers.
constexpr const char* midiSettings[] = {
    R"(ControllersEnabled="1"><Controllers><Controller0 Enabled="1" Controller="1" ParameterName="@" MaxValue="0.8" )"
    R"(FullRange="4"/></Controllers>)",
    R"(NoteControllersEnabled="1"><NoteControllers><NoteController0 Enabled="1" ParameterName="@" MaxValue="1"/>)"
    "</NoteControllers>",
    R"(ControllersEnabled="1"><PreviousNextPresetController Enabled="1" Controller="20"/>)",
};
// Controllers 1 and 20 are the ones that midiSettings bind; 2 and 64 are bound by none of those
// entries.
constexpr int controllers[] = {1, 2, 20, 64};

constexpr double rates[] = {44100, 48000, 96000, 22050};
constexpr int blocks[] = {512, 64, 2048, 333};
constexpr int beats[] = {3, 4, 7};
constexpr int channelCounts[] = {1, 2, 6, 8};
constexpr const char* presetTriggers[] = {"Preset trigger - previous", "Preset trigger - next"};

// Click passes over what is missing or disabled, so a button may stand here although some states
// do not offer it. "enable4" and "AH" stand twice, so two values of which lead to each.
constexpr const char* buttons[] = {"enable1",
                                   "enable2",
                                   "enable4",
                                   "enable4",
                                   "AGC",
                                   "AH",
                                   "AH",
                                   "container/copy",
                                   "container/paste",
                                   "container/presets/0",
                                   "container/presets/1",
                                   "container/presets/2",
                                   "lfo0/enable0",
                                   "lfo1/enable1",
                                   "lfo2/enable2",
                                   "lfo3/enable3",
                                   "AutoListen",
                                   "Graph/Analyzer",
                                   "Graph/Pre",
                                   "CaptionPanel/Invert",
                                   "Bands/CaptionPanel/Reset",
                                   "CaptionPanel/Bypass",
                                   "CaptionPanel/Panic",
                                   "AutoEqualizer/CaptionPanel/Collapse",
                                   "Bands/CaptionPanel/Collapse",
                                   "upsampling/Up",
                                   "upsampling/Down",
                                   "AutoEqualizer/DrawSourceAnalysis",
                                   "Graph/Pause",
                                   "/CaptionPanel/presetnext",
                                   "/CaptionPanel/presetprevious"};
constexpr const char* knobs[] = {"fillcontainer/Gain",
                                 "GainOut",
                                 "gain4",
                                 "freq4",
                                 "Depth",
                                 "dynamics4",
                                 "q4",
                                 "SoftSaturation",
                                 "threshold4",
                                 "gain2",
                                 "multiparam0/Editors/value",
                                 "multiparam1/Editors/value"};
constexpr const char* windows[] = {"container/Morph",
                                   "AutoEqualizer/CaptionPanel/settings",
                                   "CaptionPanel/ChannelMode",
                                   "/CaptionPanel/settings",
                                   "type4",
                                   "Graph/Settings",
                                   "Graph/HPType"};

enum class Way { Press, Turn, Draw, Type };

/// Something in a window, and what is clicked on the way there: "right:" stands for the right button, "beside:" for the
/// button to the right, "value:" for Shift, which opens the entry of a value.
struct Spot {
  std::array<const char*, 4> doors;
  // The part before the first "/" names the window, which is how Leave finds the buttons that
  // belong to it.
  const char* control;
  Way way = Way::Press;
};

/// In windows with "Ok" and "Cancel". The automatic equalizer's settings have them too, but keep changes.
constexpr Spot undecided[] = {
    {{"container/Morph"}, "ABCDEditor", Way::Turn},
    {{"lfo0", "SignalGenerator/edit"}, "signalenvelopeeditor/graph", Way::Draw},
    {{"lfo0", "SignalGenerator/edit", "right:signalenvelopeeditor/graph", "EnvelopeMenu/StepSequencer"},
     "EnvelopeStepSequencerEditor/graph",
     Way::Turn},
    {{"lfo0", "beside:Trackers/StepDepth"}, "StepSequencerEditor/graph", Way::Turn},
    {{"lfo0", "beside:Trackers/StepDepth"}, "StepSequencerEditor/Types/Type5"},
    {{"lfo0", "beside:Trackers/StepDepth"}, "StepSequencerEditor/CaptionPanel/Random"},
    {{"lfo0", "List/add"}, "ParameterSelector/0"},
    {{"multiparam0", "List/add"}, "ParameterSelector/0"},
    {{"multiparam0", "global/Info"}, "EditDialogMultiLine/Editor", Way::Type},
    {{"value:GainOut"}, "EditDialog/Editor", Way::Type},
    {{"type4", "value:EqBandSettingsDynamic/freq"}, "EditDialog/Editor", Way::Type},
    {{"Graph/Areas", "Properties/Color"}, "ColorEditor/field", Way::Turn},
};

/// What other windows offer beyond the main one.
constexpr Spot details[] = {
    {{"type4"}, "bandtype/3"},
    {{"type4"}, "bandtype/7"},
    {{"type4"}, "Channels/0"},
    {{"type4"}, "Channels/2"},
    {{"type4"}, "InvertGain"},
    {{"type4"}, "CaptionPanel/SideChain"},
    {{"type4"}, "Dynamics/Mode/Up"},
    {{"type4"}, "EqBandSettingsDynamic/CaptionPanel/copy"},
    {{"type4"}, "EqBandSettingsDynamic/CaptionPanel/paste"},
    {{"type4"}, "CaptionPanel/Linear"},
    {{"type4"}, "Harmonics/Depth", Way::Turn},
    {{"type4"}, "Harmonics/Harmonics/1"},
    {{"type4"}, "Dynamics/LevelGain", Way::Turn},
    {{"type4"}, "Dynamics/LinkChannels", Way::Turn},
    {{"type4", "Dynamics/Advanced"}, "Bandpass/CaptionPanel/Enable"},
    {{"type4", "Dynamics/Advanced"}, "Bandpass/HighPass", Way::Turn},
    {{"type4", "Dynamics/Advanced", "GainShapeGraph/CaptionPanel/Enable"}, "GainShapeGraph/Graph", Way::Draw},
    {{"type4", "Dynamics/Advanced"}, "GainShapeGraph/Shift", Way::Turn},
    {{"lfo0"}, "CRight/Mode/0"},
    {{"lfo0"}, "CRight/Mode/1"},
    {{"lfo0"}, "CRight/Mode/2"},
    {{"lfo0"}, "CRight/Mode/3"},
    {{"lfo0"}, "CRight/Mode/4"},
    {{"lfo0", "CRight/Mode/0"}, "Trackers/Shape", Way::Turn},
    {{"lfo0", "CRight/Mode/0"}, "Trackers/EnvelopeDepth", Way::Turn},
    {{"lfo0", "CRight/Mode/0"}, "Trackers/StepDepth", Way::Turn},
    {{"lfo0", "CRight/Mode/0"}, "Trackers/Smoothness", Way::Turn},
    {{"lfo0", "CRight/Mode/0", "Trackers/Advanced"}, "Harmonics/2", Way::Turn},
    {{"lfo0", "CRight/Mode/0", "Trackers/Advanced", "container/Transform/CaptionPanel/Enabled"},
     "container/Transform/Graph",
     Way::Draw},
    {{"lfo0", "CRight/Mode/0"}, "Frequency/Frequency", Way::Turn},
    {{"lfo0", "CRight/Mode/0"}, "PhaseSyncGroup/2"},
    {{"lfo0", "CRight/Mode/0"}, "Sync/CaptionPanel/enabled"},
    {{"lfo0", "CRight/Mode/0"}, "Sync/synclength/Up"},
    {{"lfo0", "CRight/Mode/0"}, "MIDIResetEditor/CaptionPanel/enabled"},
    {{"lfo0"}, "AutomationR"},
    {{"lfo0"}, "AutomationW"},
    {{"lfo0"}, "RestoreWhenDisabled"},
    {{"lfo0"}, "ParameterSettings/Depth", Way::Turn},
    {{"lfo0"}, "ParameterSettings/Value", Way::Turn},
    {{"lfo0"}, "ParameterSettings/Invert"},
    {{"lfo0"}, "ParameterSettings/RangeMode/Up"},
    {{"lfo0", "LFOParameters/Shape/CaptionPanel/ShapeEnabled"}, "LFOParameters/Shape/Graph", Way::Draw},
    {{"lfo0"}, "LFOParameters/List/delete"},
    {{"lfo0"}, "ModulatorCopy"},
    {{"lfo1"}, "ModulatorPaste"},
    {{"lfo1"}, "ModulatorEditor2/CaptionPanel/random"},
    {{"lfo1", "CRight/Mode/0"}, "SignalGenerator/CaptionPanel/Random"},
    {{"lfo1", "CRight/Mode/1", "Follower/Advanced"}, "SideChainEq/CaptionPanel/Enabled"},
    {{"lfo1", "CRight/Mode/2"}, "Envelope.ADSR/Sustain", Way::Turn},
    {{"lfo1", "CRight/Mode/2", "Envelope.ADSR/CaptionPanel/CustomShape"}, "EditorCustom/envelope", Way::Draw},
    {{"multiparam0"}, "global/Mode/Up"},
    {{"multiparam0"}, "global/ValueMode/Up"},
    {{"multiparam0"}, "SetDefault"},
    {{"multiparam0"}, "Normal/Depth", Way::Turn},
    {{"multiparam0"}, "Normal/MaxValue", Way::Turn},
    {{"multiparam0", "Normal/Shape/CaptionPanel/ShapeEnabled"}, "Normal/Shape/Graph", Way::Draw},
    {{"multiparam0"}, "MultiParameterEditor1/CaptionPanel/Copy"},
    {{"multiparam1"}, "MultiParameterEditor2/CaptionPanel/Paste"},
    {{"Graph/Areas"}, "ListBox/CaptionPanel/Add"},
    {{"Graph/Areas"}, "ListBox/CaptionPanel/Delete"},
    {{"Graph/Areas", "ListBox/CaptionPanel/Add"}, "Properties/Max", Way::Turn},
    {{"Graph/Areas"}, "Globals/RowHeight", Way::Turn},
    {{"AutoEqualizer/CaptionPanel/settings"}, "EqSettings/envelope/Graph", Way::Draw},
    {{"AutoEqualizer/CaptionPanel/settings"}, "EqSettings/neveramplify"},
    {{"AutoEqualizer/CaptionPanel/settings"}, "EqSettings/maxbands", Way::Turn},
    {{"/CaptionPanel/settings", "MixerModeMenu/1"}, "Controllers/CaptionPanel/Enable"},
    {{"/CaptionPanel/settings", "MixerModeMenu/1"}, "Controllers/Values/MaxValue", Way::Turn},
    {{"/CaptionPanel/settings", "MixerModeMenu/1"}, "PresetSwitchTrigger/CaptionPanel/Enable"},
    {{"/CaptionPanel/settings", "MixerModeMenu/6"}, "okbutton"},  // "Set default settings"
    {{"CaptionPanel/ChannelMode"}, "ChannelModeMenu/0"},
    {{"CaptionPanel/ChannelMode"}, "ChannelModeMenu/4"},
    {{"CaptionPanel/ChannelMode"}, "ChannelModeMenu/5"},
    {{"CaptionPanel/ChannelMode"}, "ChannelModeMenu/7"},
};

/// The second takes back the first.
constexpr std::array<const char*, 2> reversible[] = {
    {"AH", "AH"},
    {"CaptionPanel/Invert", "CaptionPanel/Invert"},
    {"CaptionPanel/Bypass", "CaptionPanel/Bypass"},
    {"container/AGC", "container/AGC"},
    {"enable2", "enable2"},
    {"Graph/AutoListen", "Graph/AutoListen"},
    {"Graph/Analyzer", "Graph/Analyzer"},
    {"Graph/Side-chain", "Graph/Side-chain"},
    {"Graph/Sonogram", "Graph/Sonogram"},
    {"upsampling/Up", "upsampling/Down"},
};

/// What is copied, changed and pasted again, behind the same button.
constexpr struct {
  const char *door, *copy, *changed, *paste;
} copied[] = {
    {nullptr, "container/copy", "GainOut", "container/paste"},
    {"type4", "EqBandSettingsDynamic/CaptionPanel/copy", "Harmonics/Depth", "EqBandSettingsDynamic/CaptionPanel/paste"},
    {"lfo1", "ModulatorCopy", "ParameterSettings/Depth", "ModulatorPaste"},
    {"multiparam1", "MultiParameterEditor2/CaptionPanel/Copy", "Normal/Depth",
     "MultiParameterEditor2/CaptionPanel/Paste"},
};

constexpr const char* editorModes[] = {"Sliders", "Knobs", "Buttons"};
constexpr struct {
  const char *button, *row;
} menus[] = {
    {"LFOMenu", "Randomize"},
    {"LFOMenu", "Randomize (only"},
    {"LFOMenu", "Enable modulators"},
    {"multiparam0/Menu", "Reorder -> Multiparameter 2"},
    {"multiparam1/Menu", "Reorder -> Multiparameter 4"},
    {"multiparam0/Menu", "Attach MIDI controller"},
    {"Graph/HPType", "HP 48"},
    {"Graph/LPType", "LP 6"},
};

int FindParameter(const char* name) {
  // For an unknown name, find returns the end, so the result is the number of names, one past the
  // last parameter. Callers have to spell names as the list has them.
  return static_cast<int>(std::ranges::find(Stage::Names(), name) - Stage::Names().begin());
}

std::optional<SeenControl> FindEnabled(Stage& stage, const std::string& path) {
  // A missing control and a disabled one give the same empty answer, which lets callers skip what
  // the present state does not offer.
  const std::optional<SeenControl> control = stage.editor->TryFind(path);
  return control && control->enabled ? control : std::nullopt;
}

void SayYes(Stage& stage) {
  if (const auto yes = FindEnabled(stage, "yesbutton")) stage.editor->Click(yes->At());
}

/// Says yes to what the plug-in asks.
void Click(Stage& stage, const std::string& path) {
  const std::optional<SeenControl> control = FindEnabled(stage, path);
  // Nothing happens, and no error is raised, when the control cannot be used; actions that may
  // meet the editor in many states depend on that.
  if (!control) return;
  stage.editor->Click(control->At());
  SayYes(stage);
}

/// Buttons of the automatic equalizer share their names, so they go by their texts.
bool ClickText(Stage& stage, const std::string& text) {
  for (const SeenControl& control : stage.editor->Inspect())
    if (control.path.find("/AutoEqualizer/") != std::string::npos && control.text.starts_with(text) &&
        control.enabled) {
      stage.editor->Click(control.At(0.1));
      return true;
    }
  return false;
}

// For "beside:" the click lands at 1.1 of the found button's width, a tenth beyond its right edge,
// where the neighbour lies. Other clicks go to 0.3 of the width and 0.25 of the height, away from
// both ends. A door that is missing or disabled is passed over.
void Open(Stage& stage, const std::string& door) {
  // Without a colon, find gives npos, and npos + 1 wraps to 0, so way is empty and the whole door
  // is the path. "right:a/b" gives way "right:", 6 characters, and the path "a/b".
  const std::string way = door.substr(0, door.find(':') + 1);
  const auto found = FindEnabled(stage, door.substr(way.size()));
  if (!found) return;
  // Optional, so that Shift goes down for "value:" alone; it is held until the method ends and
  // thus through the click.
  std::optional<EditorDriver::HeldKey> shift;
  if (way == "value:") shift.emplace(stage.editor->x, "Shift_L");
  // Some buttons have others at their ends.
  stage.editor->Click(way == "beside:" ? found->At(1.1) : found->At(0.3, 0.25),
                      way == "right:" ? EditorDriver::Right : EditorDriver::Left);
}

/// Answers whether the control was there to be worked.
bool Work(Stage& stage, const Spot& spot, double value) {
  // Doors are opened in order, and one that cannot be clicked raises no error. Whether the way was
  // open shows only in whether the control is found at its end.
  for (const char* const door : spot.doors)
    if (door) Open(stage, door);
  const auto control = FindEnabled(stage, spot.control);
  if (!control) return false;
  // way runs from -60 to 60, and the 8 keep the drag away from 0, where it would be a mere click:
  // 0.25 gives -30 and then -38, 0.5 gives 0 and then 8, 1 gives 60 and then 68.
  const int way = static_cast<int>(120 * value) - 60, distance = way < 0 ? way - 8 : way + 8;
  switch (spot.way) {
    case Way::Press:
      stage.editor->Click(control->At());
      break;
    case Way::Turn:
      // A positive distance goes right and up at once, so one drag moves controls that follow
      // either direction.
      stage.editor->Drag(control->At(), {distance, -distance});
      break;
    case Way::Draw: {
      // Control has to be down before the drag begins and stays down until this block ends, which
      // is why the case has braces.
      const auto pencil = stage.editor->Hold("Control_L");
      // Starts at 0.2 of the width and 0.8 of the height for a value of 0, and at 0.6 and 0.2 for
      // 1. A quarter of the width is added, so the drag ends at 0.85 at most, still inside the
      // graph horizontally.
      stage.editor->Drag(control->At(0.2 + 0.4 * value, 0.8 - 0.6 * value), {control->box.width / 4, distance});
      break;
    }
    case Way::Type:
      // Types a whole number from 0 to 20 without clicking first, so the entry must already have
      // the keyboard. No Return follows; the caller decides with Leave whether the text is kept.
      stage.editor->Type(std::to_string(static_cast<int>(20 * value)));
      break;
  }
  SayYes(stage);
  return true;
}

// One look at the last control is enough. The list must not be empty, so the editor has to be
// open.
bool HasWindows(Stage& stage) {
  return !stage.editor->Inspect().back().path.starts_with("Tarnwell");  // the editor's own controls come first
}
void CloseWindows(Stage& stage) {
  // Sends one Escape for each window still open, four at most, so that a window which stays cannot
  // keep the loop going for ever. One that is left over is not reported.
  for (int i = 0; i < 4 && HasWindows(stage); i++) stage.editor->Key("Escape");
}
/// By the first of the buttons that the spot's window has.
void Leave(Stage& stage, const Spot& spot, std::initializer_list<const char*> buttons) {
  // "EditDialog/Editor" gives "EditDialog/". A path without a slash is taken whole, as find gives
  // npos, so "ABCDEditor" gives "ABCDEditor/".
  const std::string control = spot.control, window = control.substr(0, control.find('/')) + "/";
  // Windows name the same button differently, so the names are tried in turn. If none is there,
  // nothing is clicked, and the CloseWindows that follows in the callers has to end the window.
  for (const char* const button : buttons)
    if (FindEnabled(stage, window + button)) return Click(stage, window + button);
}
/// A window shows the progress of what takes long.
void AwaitResult(Stage& stage) {
  // Throws when WaitUntil gives up, so a window that does not go away fails the step instead of
  // passing for a result.
  if (!stage.editor->WaitUntil([&] { return !HasWindows(stage); })) throw std::runtime_error("no end is in sight");
}

/// A slot is written out when it is left, so the others are compared only where nobody goes there.
void ExpectState(Stage& stage, const std::vector<uint8_t>& before, bool withSlots = true) {
  // Parameters 84, 88, 92 and 96 are the switches. If one of them is on, nothing is compared and
  // the check passes.
  for (int modulator = 0; modulator < Modulators; modulator++)
    if (stage.plugin->GetValue(84 + 4 * modulator) >= 0.5) return;  // its targets go on moving
  ZXMLItem expected = ReadState(before), state = ReadState(stage.Save());
  // Of modulators that are off, nobody asks for it.
  for (ZXMLItem* const item : {&expected, &state}) {
    ZXMLItemTreeIterator iterator(*item);
    while (ZXMLItem* const below = iterator.Next()) below->RemoveAttribute("ValueBackup");
  }
  // What the host takes the parameters for is no setting.
  for (ZXMLItem* const item : {&expected, &state})
    for (int i = 0; i < Stage::Parameters; i++) item->RemoveAttribute("HostValue" + ZString::FromInteger(i));
  // Whatever loads settings ends a drawing, which becomes the source's analysis. Morphing loads all slots to begin
  // with.
  for (ZXMLItem* const item : {&expected, &state}) item->RemoveSubItems("AutoEqualizer");
  // The condition on withSlots stands in the loop, so with slots wanted it runs zero times;
  // otherwise Preset0 to Preset7 are removed from both sides.
  for (int slot = 0; !withSlots && slot < 8; slot++)
    for (ZXMLItem* const item : {&expected, &state}) item->RemoveSubItems("Preset" + ZString::FromInteger(slot));
  const std::string difference = Compare(expected, state);
  if (!difference.empty()) throw std::runtime_error(difference);
}

/// Whoever only looks changes nothing, and tells the host of nothing.
void ExpectOnlyLooks(Stage& stage, const std::function<void()>& look) {
  // Both checks are needed: the state alone would miss an edit that was announced but left the
  // values as they were. While a modulator is on, ExpectState compares nothing and only the count
  // of edits remains.
  const std::vector<uint8_t> before = stage.Save();
  // Takes in what has been told so far before the counter is read, so that earlier edits are not
  // blamed on the look.
  stage.Listen();
  const int edits = stage.needlessEdits;
  look();
  ExpectState(stage, before);
  stage.Listen();
  if (stage.needlessEdits != edits) throw std::runtime_error("the host was told of an edit");
}

// Each entry gives who acts, the name that steps use, the number of choices for which, and the
// function. which counts from 0 and stays below that number, so the number has to fit the list
// that which indexes. The first three cover parameters 0 to 83, then 40 to 50 among them, then 84
// to 103.
constexpr Action actions[] = {
    {Action::Host, "set a main parameter", 84, [](Stage& stage, int which, double value) { stage.Set(which, value); }},
    {Action::Host, "set band 4", 11, [](Stage& stage, int which, double value) { stage.Set(40 + which, value); }},
    {Action::Host, "set a driver", 20, [](Stage& stage, int which, double value) { stage.Set(84 + which, value); }},
    {Action::Host, "set any parameter", Stage::Parameters,
     [](Stage& stage, int which, double value) { stage.Set(which, value); }},
    {Action::Host, "repeat all values", 1, [](Stage& stage, int, double) { stage.RepeatValues(); }},
    {Action::Host, "keep the state", 1, [](Stage& stage, int, double) { stage.pocket = stage.Save(); }},
    {Action::Host, "load the kept state", 1, [](Stage& stage, int, double) { stage.Load(stage.pocket); }},
    {Action::Host, "set a target", 9,
     [](Stage& stage, int which, double value) { stage.Set(FindParameter(targets[which]), value); }},
    {Action::Host, "switch a modulator", 4,
     [](Stage& stage, int which, double value) { stage.Set(84 + 4 * which, value >= 0.5); }},
    {Action::Host, "load settings", std::size(settings),
     [](Stage& stage, int which, double value) { ChangeState(stage, settings[which], value); }},
    {Action::Host, "load a modulator", Modulators* std::size(modulatorSettings),
     [](Stage& stage, int which, double value) {
       // The remainder picks the modulator and the quotient its settings: 13 gives LFO1 and entry
       // 3, the envelope with the side chain.
       const std::string name = "LFO" + std::to_string(which % Modulators);
       ChangeState(stage,
                   "><LFOs><" + name + R"( RestoreWhenDisabled="1" )" + modulatorSettings[which / Modulators] +
                       TARGET "</" + name + "></LFOs>",
                   value);
       // The switch comes after the load, because the loaded item replaces the whole modulator.
       // From then on ExpectState compares nothing until all modulators are off again.
       stage.Set(84 + 4 * (which % Modulators), 1);
     }},
    {Action::Host, "load a multiparameter", std::size(multiParameters),
     [](Stage& stage, int which, double value) { ChangeState(stage, multiParameters[which], value); }},
    {Action::Host, "restart", 1, [](Stage& stage, int, double) { stage.Prepare(); }},
    {Action::Host, "change the rate", std::size(rates),
     [](Stage& stage, int which, double) {
       // The new rate is only noted here; Prepare has to follow for the plug-in to take it up. The
       // block and the offline mode below go the same way.
       stage.rate = rates[which];
       stage.Prepare();
     }},
    {Action::Host, "change the block", std::size(blocks),
     [](Stage& stage, int which, double) {
       stage.block = blocks[which];
       stage.Prepare();
     }},
    {Action::Host, "change the channels", std::size(channelCounts),
     [](Stage& stage, int which, double) { stage.SetChannels(channelCounts[which]); }},
    {Action::Host, "bypass", 2, [](Stage& stage, int which, double) { stage.SetBypass(which == 1); }},
    {Action::Host, "render offline", 2,
     [](Stage& stage, int which, double) {
       stage.plugin->offline = which == 1;
       stage.Prepare();
     }},
    {Action::Host, "change the tempo", 1,
     [](Stage& stage, int, double value) { stage.plugin->transport.tempo = 20 + 300 * value; }},
    {Action::Host, "change the time signature", std::size(beats),
     [](Stage& stage, int which, double) { stage.plugin->transport.numerator = beats[which]; }},
    {Action::Host, "jump", 1,
     [](Stage& stage, int, double value) { stage.plugin->transport.quarters = 100 * value - 10; }},
    {Action::Host, "play or stop", 2,
     [](Stage& stage, int which, double) { stage.plugin->transport.playing = which == 1; }},
    {Action::Host, "begin a note", 16,
     [](Stage& stage, int which, double value) { stage.plugin->SendMIDI(0, 0x90 + which, 60, 1 + 126 * value); }},
    {Action::Host, "end a note", 16,
     [](Stage& stage, int which, double) { stage.plugin->SendMIDI(0, 0x80 + which, 60, 0); }},
    {Action::Host, "move a pedal", 16,
     [](Stage& stage, int which, double value) { stage.plugin->SendMIDI(0, 0xB0 + which, 64, 127 * value); }},
    {Action::Host, "load MIDI settings", std::size(midiSettings),
     [](Stage& stage, int which, double value) { ChangeState(stage, midiSettings[which], value); }},
    {Action::Host, "move a controller", std::size(controllers),
     [](Stage& stage, int which, double value) {
       stage.plugin->SendMIDI(0, 0xB0, controllers[which], 127 * value);
       // Controller 20 steps through the presets once the last of midiSettings is loaded, so a
       // preset may be on its way here.
       stage.AwaitPreset();
     }},
    {Action::Host, "change the program", 16,
     [](Stage& stage, int which, double) {
       stage.plugin->SendMIDI(0, 0xC0, which, 0);
       stage.AwaitPreset();
     }},
    {Action::Host, "step through the presets", std::size(presetTriggers),
     [](Stage& stage, int which, double) {
       // First 0, then 1, so that the trigger sees a rise even if it was left at 1.
       for (const double value : {0, 1}) stage.Set(FindParameter(presetTriggers[which]), value);
       stage.AwaitPreset();
     }},
    {Action::Host, "play silence", 1,
     [](Stage& stage, int, double value) { stage.Play(static_cast<int>(10000 * value), 0); }},
    {Action::Host, "play what is no sound", 1,
     [](Stage& stage, int, double value) { stage.Play(512, value < 0.5 ? NAN : INFINITY); }},
    {Action::Host, "play for a while", 1,
     [](Stage& stage, int, double value) { stage.Play(static_cast<int>(50000 * value)); }},
    {Action::User, "click", std::size(buttons), [](Stage& stage, int which, double) { Click(stage, buttons[which]); }},
    {Action::User, "turn", std::size(knobs),
     [](Stage& stage, int which, double value) {
       const int way = static_cast<int>(120 * value) - 60;  // a few pixels are a click, which opens an entry
       if (const auto knob = FindEnabled(stage, knobs[which]))
         stage.editor->Drag(knob->At(), {0, way < 0 ? way - 8 : way + 8});
     }},
    {Action::User, "work the graph", 5,
     [](Stage& stage, int which, double value) {
       const auto graph = FindEnabled(stage, "fillcontainer/Graph");
       if (!graph) return;
       const int distance = static_cast<int>(200 * value);
       // The places are fractions of the graph, so they hold for any size of the window. Once the
       // band has moved, this point may be empty ground, which is no error.
       const NativePoint band4 = graph->At(0.474, 0.476);  // before anybody has moved it
       if (which == 0) stage.editor->Drag(band4, {distance - 100, 30});
       if (which == 1) stage.editor->Wheel(band4, value < 0.5 ? -3 : 3);
       if (which == 2) stage.editor->DoubleClick(graph->At(0.1 + 0.7 * value, 0.3));
       if (which == 3) stage.editor->Drag(graph->At(0.058, 0.6), {distance, 0});   // the high-pass
       if (which == 4) stage.editor->Drag(graph->At(0.893, 0.6), {-distance, 0});  // the low-pass
     }},
    {Action::User, "look and cancel", std::size(windows),
     [](Stage& stage, int which, double) {
       ExpectOnlyLooks(stage, [&] {
         Click(stage, windows[which]);
         stage.editor->Key("Escape");
       });
     }},
    {Action::User, "go to a slot and back", 8,
     [](Stage& stage, int which, double) {
       // Counts up to the slot whose button is on; the loop relies on one of them being so.
       int current = 0;
       while (!stage.editor->Find("container/presets/" + std::to_string(current)).on) current++;
       const std::vector<uint8_t> before = stage.Save();
       Click(stage, "container/presets/" + std::to_string(which));
       Click(stage, "container/presets/" + std::to_string(current));
       ExpectState(stage, before, false);
     }},
    {Action::User, "switch there and back", std::size(reversible),
     [](Stage& stage, int which, double) {
       const std::vector<uint8_t> before = stage.Save();
       for (const char* const button : reversible[which]) Click(stage, button);
       ExpectState(stage, before, false);
     }},
    {Action::User, "copy, change and paste", std::size(copied),
     [](Stage& stage, int which, double value) {
       const auto& [door, copy, changed, paste] = copied[which];
       const std::vector<uint8_t> before = stage.Save();
       // The window stays open until after the paste, since copy, knob and paste are all behind
       // this door.
       if (door) Open(stage, door);
       Click(stage, copy);
       if (const auto knob = FindEnabled(stage, changed)) stage.editor->Drag(knob->At(), {0, value < 0.5 ? -20 : 20});
       Click(stage, paste);
       CloseWindows(stage);
       ExpectState(stage, before, false);
     }},
    {Action::User, "change and cancel", std::size(undecided),
     [](Stage& stage, int which, double value) {
       const std::vector<uint8_t> before = stage.Save();
       // Leave runs only if the control was worked. CloseWindows follows either way, because
       // windows opened by earlier doors may still be there behind the cancelled one.
       if (Work(stage, undecided[which], value))
         Leave(stage, undecided[which], {"cancelbutton", "Cancel", "buttoncancel"});
       CloseWindows(stage);
       ExpectState(stage, before);
     }},
    {Action::User, "change and confirm", std::size(undecided),
     [](Stage& stage, int which, double value) {
       if (Work(stage, undecided[which], value)) Leave(stage, undecided[which], {"okbutton", "Ok", "buttonok"});
       CloseWindows(stage);
     }},
    {Action::User, "change the editor's mode", std::size(editorModes),
     [](Stage& stage, int which, double) {
       ExpectOnlyLooks(stage, [&] {
         stage.editor->Click("/CaptionPanel/settings");
         stage.editor->Choose(editorModes[which]);
         stage.editor->Find("fillcontainer/Graph");
       });
     }},
    {Action::User, "save a preset, and load it again", 1,
     [](Stage& stage, int, double value) {
       stage.editor->Click("presetbutton");
       stage.editor->Click("listbox/add");
       stage.editor->Find("Editor");
       stage.editor->Key("Return");
       if (!stage.editor->IsGone("listbox")) throw std::runtime_error("the presets stay open");
       // Taken after saving, so that it matches what the new preset holds, and before the knob
       // moves.
       const std::vector<uint8_t> before = stage.Save();
       if (const auto knob = FindEnabled(stage, knobs[static_cast<int>(value * 5)]))
         stage.editor->Drag(knob->At(), {0, 40});
       // Next and then previous comes back to the preset just saved and loads it, which has to
       // undo the knob.
       stage.editor->Click("/CaptionPanel/presetnext");
       stage.editor->Click("/CaptionPanel/presetprevious");
       ExpectState(stage, before);
     }},
    {Action::User, "replace a preset", 1,
     [](Stage& stage, int, double) {
       // The list has to hold a preset at its top, number 0. SayYes comes before CloseWindows so
       // that a question is answered before Escape is sent.
       stage.editor->Click("presetbutton");
       stage.editor->Click("listbox/0");
       stage.editor->Click("listbox/replace");
       SayYes(stage);
       CloseWindows(stage);
     }},
    {Action::User, "load a random preset", 1,
     [](Stage& stage, int, double) {
       // Control must be down during the click: without it the same button opens the list of
       // presets, as the two actions above use it.
       const auto control = stage.editor->Hold("Control_L");
       stage.editor->Click("presetbutton");
     }},
    {Action::User, "choose from a menu", std::size(menus),
     [](Stage& stage, int which, double) {
       stage.editor->Click(menus[which].button);
       stage.editor->Choose(menus[which].row);
       SayYes(stage);
       CloseWindows(stage);
     }},
    {Action::User, "work a window", std::size(details),
     [](Stage& stage, int which, double value) {
       Work(stage, details[which], value);
       CloseWindows(stage);
     }},
    {Action::User, "equalize", 3,
     [](Stage& stage, int which, double) {
       if (!stage.editor->TryFind("LoadSourceAnalysis")) stage.editor->Click("AutoEqualizer/CaptionPanel/Collapse");
       for (const char* const capture : {"Analyse source", "Analyse target"}) {
         ClickText(stage, capture);
         // The first click starts the capture and the second ends it, so each has about 300
         // milliseconds of sound to analyse.
         std::this_thread::sleep_for(std::chrono::milliseconds(300));
         ClickText(stage, capture);
       }
       CloseWindows(stage);  // nothing is heard while the host renders offline
       // The parsed state is a temporary that lives to the end of this expression, so the text has
       // to be made within it; a pointer to the sub-item must not be kept.
       const auto bands = [&] { return ReadState(stage.Save()).FindSubItem("Graph")->ToHexText(false); };
       const ZString before = bands();
       // 0 stops after the captures, 1 equalizes and 2 separates. A button that is missing or
       // disabled ends the action without an error.
       if (which == 0 || !ClickText(stage, which == 1 ? "Equalize" : "Separate")) return;
       // Once the question is answered, a change of the bands shows that the result is arriving,
       // and then the progress window has to go. If nothing changes within the limit, the action
       // ends without an error.
       SayYes(stage);
       // The second time, the result may be the same.
       if (Eventually([&] { return bands() != before; }, 10)) AwaitResult(stage);
     }},
    {Action::User, "set the gain by AGC", 1,
     [](Stage& stage, int, double) {
       stage.editor->Click("SetAGC");
       AwaitResult(stage);
     }},
    {Action::User, "work a bank", 3,
     [](Stage& stage, int which, double value) {
       stage.editor->Click(stage.editor->Find("multiparam1").At(0.3, 0.25));
       // Below 0.5 this gives bank 1, from 0.5 on bank 2, and a full 1 gives bank 3.
       const std::string bank = "Scroller/" + std::to_string(1 + static_cast<int>(2 * value));
       // The banks are there only in their own mode, so a missing one means that the mode has to
       // be chosen first.
       if (!stage.editor->TryFind(bank)) {
         stage.editor->Click(stage.editor->Find("global/Mode").At(0.3));
         stage.editor->Choose("Banks");
       }
       stage.editor->Click(bank + std::array{"/Load", "/Save", "/Random"}[which]);
       CloseWindows(stage);
     }},
    {Action::User, "reopen the editor", 1,
     [](Stage& stage, int, double) {
       ExpectOnlyLooks(stage, [&] {
         stage.editor->Close();
         stage.editor->Open();
       });
     }},
    {Action::User, "learn", 2 * Modulators,
     [](Stage& stage, int which, double value) {
       // 0 to 3 give lfo0 to lfo3, and 4 to 7 give multiparam0 to multiparam3, so 5 is
       // multiparam1. This takes as many multiparameters as modulators.
       const std::string button = (which < Modulators ? "lfo" : "multiparam") + std::to_string(which % Modulators);
       stage.editor->Click(button + "/Menu");
       stage.editor->Choose("Clear & Learn");
       SayYes(stage);
       if (const auto knob = FindEnabled(stage, knobs[static_cast<int>(value * 5)]))
         stage.editor->Drag(knob->At(), {0, 40});
       Open(stage, button);
     }},
};

}  // namespace

std::span<const Action> GetActions() {
  return actions;
}

void Run(const Step& step, Stage& stage) {
  const auto action = std::ranges::find(actions, step.action, &Action::name);
  if (action == std::end(actions)) throw std::invalid_argument(step.action);
  // Refers to step and stage and so may be called only before Run returns.
  const auto run = [&] { action->run(stage, step.which, step.value); };
  if (stage.editor) {
    ZLoopPlayer& player = *stage.editor->session->player;
    // A user's action runs while the sound goes on, since some wait for what the sound brings,
    // such as the captures of "equalize". A host's action is handed to the player, to fall between
    // two blocks.
    if (action->actor == Action::User)
      run();
    else
      player.BetweenBlocks(run);
    // Notes and values come with the next block, and what they move with the one after that.
    const int64_t enough = player.GetPlayedFrames() + 4 * 512;
    if (!stage.editor->WaitUntil([&] { return player.GetPlayedFrames() >= enough; }))
      throw std::runtime_error("the sound has stopped");
  } else {
    // Without an editor only host actions are possible, because the user's actions use
    // stage.editor without asking whether it is there.
    run();
  }
  stage.Listen();
}
