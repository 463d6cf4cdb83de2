// The windows of modulators and multiparameters, their list of targets, and smart learn.

#include "core/xml/xml_item.h"
#include "gui/base/caption_button.h"
#include "gui/lists/list_box.h"
#include "gui/styledtext/document.h"
#include "gui/trees/list_with_tree.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/control_value.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tab_set.h"
#include "plugin/host/embedded_editor.h"
#include "tests/editor/modulation/each_control.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/settings.h"

namespace {

// Works the windows of a modulator and a multiparameter inside the plug-in's editor, and checks
// that clicks, typed values, automation and loaded states agree between the model, the shown texts
// and the edits reported to the host. Cases for both kinds run through BothEditors, which opens
// the window in its constructor; the others call Open themselves, because the lookup helpers need
// a window. What to do in a modal window is handed to InModal before the click that opens it.
// Edited names are often read just to discard those of the setup, and saved states are compared as
// text to show that nothing else has changed.
const std::string Gain4 = "Equalizer band 4 - Gain 4", Frequency4 = "Equalizer band 4 - Frequency 4";

ZPoint MiddleOf(const ZRect& rect) {
  return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

/// The two kinds of windows have the same list of targets.
struct Kind {
  // The button is a path in the main editor, the window is the name of what it opens, and the
  // group starts the names of the host's parameters, as in "LFO 1 - Range".
  const char *button, *window, *group;
};
// GoogleTest finds this function by its name and argument, and uses it to print the parameter of a
// failed test.
void PrintTo(const Kind& kind, std::ostream* out) {
  *out << kind.group;
}
constexpr Kind Modulator{"lfo0", "ModulatorEditor1", "LFO 1"};
constexpr Kind MultiParameter{"multiparam0", "MultiParameterEditor1", "MultiParameter 1"};

struct TargetEditors : EditorTest {
  ZControl& Open(const Kind& kind) {
    Editor().TopLevel.ActivateWindow();
    Click({Get(kind.button), {60, 8}});
    window = FindWindow(kind.window);
    // Throws instead of using a fatal assertion, which works only in functions returning void.
    // Going on would dereference an empty reference.
    if (!window) throw std::runtime_error("The window did not open");
    return *window;
  }
  template <class T = ZControl>
  T& In(const std::string& path) {
    return Find<T>(*window, path);
  }
  /// A control of the panel "Parameters". The mode pages have some of the same names.
  ZControl& Setting(const std::string& name) { return Find(*In("List").Parent, name); }
  void Choose(const std::string& control, const std::string& item) {
    Click({In(control), {20, 8}});
    ChooseFromMenu(item);
  }
  /// Clicks the button, and picks the parameter in the selector.
  void Pick(const char* button, const std::string& parameter) {
    // Must come before the click below, which opens the selector this function then operates.
    InModal([&](ZControl& selector) {
      dynamic_cast<ZStringListBoxWithTree&>(selector).SelectValue(FindParameter(parameter));
      Click(Find(selector, "okbutton"));
    });
    Click(In(button));
  }
  void SelectRow(int row) { Click({In("List"), MiddleOf(In<ZListBoxBase>("List").GetItemRect(row))}); }
  void SelectTab(int tab) { Click({In("Mode"), MiddleOf(In<ZTabSet>("Mode").GetTabRect(tab))}); }
  // Lists the rows from top to bottom, with "+" for a checked box and "-" for any other state, as
  // in "+Output gain".
  Names Rows() {
    Names rows;
    auto& list = In<ZListBoxBase>("List");
    for (int i = 0; i < list.Count(); i++) {
      const ZListItem& item = list.GetListItem(i);
      rows.push_back((item.GetCheck() == ZCheckBoxState::On ? "+" : "-") + item.GetText().ToUTF8());
    }
    return rows;
  }
  // Hides the free function of the same name, hence the qualified call inside. Settling lets open
  // windows take over the new state before a test looks at them.
  void Load(const ZXMLItem& state) {
    ::Load(plugin, state);
    Settle();
  }
  // Covers everything the plug-in saves, so equal texts mean that no saved setting differs.
  ZString SavedText() { return Save(plugin).ToHexText(false); }

  ZLFO& lfo = plugin.Modulators[0];
  ZMultiParameter& multi = plugin.MultiParameters[0];
  // Becomes empty when the window is destroyed, which the test of closing the editor checks.
  ZControlRef<> window;
};

struct BothEditors : TargetEditors, testing::WithParamInterface<Kind> {
  BothEditors() { Open(GetParam()); }

  ZParameterToEditContainer& Model() {
    // Compares the characters; comparing the two pointers would depend on where the literals are
    // stored.
    if (std::string_view(GetParam().button) == Modulator.button) return lfo;
    return multi;
  }
  std::string InGroup(const char* name) const { return GetParam().group + std::string(" - ") + name; }
};
// Test names may contain only letters, digits and underscores, so they use the window's name and
// not the group, which has a space.
INSTANTIATE_TEST_SUITE_P(, BothEditors, testing::Values(Modulator, MultiParameter),
                         [](const auto& test) { return test.param.window; });

TEST_P(BothEditors, TargetsAreChosenAddedCheckedAndDeleted) {
  // Answers the box that deleting the only target brings up. The list must be unchanged
  // afterwards.
  InModal([&](ZControl& box) { Key(ZKeyCode::Enter); });
  Click(In("delete"));
  EXPECT_EQ(Rows(), Names{"-Dry/wet"}) << "the only target stays";

  Pick("Parameter", "Output gain");
  Pick("add", Gain4);
  SelectRow(0);
  Pick("add", Frequency4);
  // A new target goes right below the selected row: with the first row selected, the frequency
  // lands between the output gain and the gain added earlier. It also becomes the selected one.
  EXPECT_EQ(Rows(), (Names{"-Output gain", "+" + Frequency4, "+" + Gain4}));
  EXPECT_EQ(TextOf(In("Parameter")), Frequency4);

  const Spot checkBox{In("List"), MiddleOf(In<ZListBoxBase>("List").GetCheckBoxRect(2))};
  DoubleClick(checkBox);  // switches twice, and opens nothing
  EXPECT_TRUE(Model().GetParameters()[2]->ParameterEnabled);
  // Lets a second pass, so that the next click counts as a single one and not as part of the
  // double click before it.
  Advance(1000);
  Click(checkBox);
  EXPECT_FALSE(Model().GetParameters()[2]->ParameterEnabled);
  SelectRow(0);
  Click(In("delete"));
  EXPECT_EQ(Rows(), (Names{"+" + Frequency4, "-" + Gain4}));
  SelectRow(1);
  Click(In("delete"));
  EXPECT_EQ(Rows(), Names{"+" + Frequency4});
  // The last row was selected and deleted, so the selection has to move to the row that remains.
  EXPECT_EQ(TextOf(In("Parameter")), Frequency4);
}

TEST_P(BothEditors, SelectorStartsAtTheTargetAndCancelChangesNothing) {
  Pick("Parameter", Gain4);
  Pick("add", "Output gain");  // the selector's saved state must not bring this choice back
  SelectRow(0);
  const ZString before = SavedText();
  InModal([&](ZControl& selector) {
    auto& chooser = dynamic_cast<ZStringListBoxWithTree&>(selector);
    EXPECT_EQ(chooser.GetSelectedValue(), FindParameter(Gain4));
    // Moves the choice away from the target first, as cancelling an untouched selector would prove
    // nothing.
    chooser.SelectValue(1);
    Click(Find(selector, "cancelbutton"));
  });
  Click(In("Parameter"));
  InModal([&](ZControl&) { Key(ZKeyCode::Escape); });
  Click(In("add"));
  EXPECT_EQ(SavedText(), before);

  InModal([&](ZControl& selector) {
    auto& chooser = dynamic_cast<ZStringListBoxWithTree&>(selector);
    DoubleClick({chooser.Tree, MiddleOf(chooser.Tree.GetItemRect(chooser.Tree.GetSelected()))});  // chooses nothing
    // The list shows the group of the current target, equalizer band 4, and its item 1 is the
    // frequency. Double-clicking it chooses and closes in one step.
    DoubleClick({chooser.List, MiddleOf(chooser.List.GetItemRect(1))});
  });
  DoubleClick({In("List"), MiddleOf(In<ZListBoxBase>("List").GetItemRect(0))});
  EXPECT_EQ(TextOf(In("Parameter")), Frequency4);
}

TEST_P(BothEditors, RangesUseTheTargetsUnitsAndTheFirstFourReachTheHost) {
  Pick("Parameter", Frequency4);
  TypeValue(In("Value"), "2 kHz");
  EXPECT_EQ(TextOf(In("Value")), "2000 Hz");
  // On a logarithmic scale from 20 Hz to 20 kHz, 2 kHz lies two of three decades up, which is 2/3.
  EXPECT_NEAR(Model().GetFirst().Value.Get(), 2.0 / 3, 1e-9);
  EXPECT_EQ(TakeEditedNames(), Names{InGroup("Value")});

  Pick("add", "Output gain");
  // Adding a target may report edits of its own; they are dropped so that the next check sees just
  // the typed depth.
  TakeEditedNames();
  TypeValue(Setting("Depth"), "25");
  EXPECT_EQ(TakeEditedNames(), Names{InGroup("Parameter 2 Range")});
  EXPECT_EQ(ParameterText(InGroup("Parameter 2 Range")), "25.0%");
  Automate(InGroup("Parameter 2 Range"), "60%");
  EXPECT_EQ(TextOf(Setting("Depth")), "60.0%");
  EXPECT_EQ(TakeEditedNames(), Names{}) << "automation is not reported back";

  // Makes five targets, the last of them selected. Index 4 is beyond the four that have host
  // parameters, so its value changes, limited to 1, without any report.
  for (int i = 0; i < 3; i++) Pick("add", Gain4);
  TakeEditedNames();
  TypeValue(In("Value"), "99");
  EXPECT_EQ(Model().GetParameters()[4]->Value.Get(), 1);
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_P(BothEditors, OnlyControlsThatTakeEffectAreEnabled) {
  const auto enabled = [&] {
    Names names;
    for (const char* name : {"RangeMode", "Value", "MaxValue", "Depth", "UseFirstRange"})
      if (Setting(name).IsEnabledInTree()) names.push_back(name);
    return names;
  };
  EXPECT_EQ(enabled(), (Names{"RangeMode", "Value", "Depth"}));
  Choose("RangeMode", "Interval");
  // An interval is set by its two ends, so the maximum takes the place of the depth.
  EXPECT_EQ(enabled(), (Names{"RangeMode", "Value", "MaxValue"}));
  Pick("add", Gain4);
  // The added target has a range mode of its own, so the depth is back. Sharing the first range is
  // offered only here, since the first target has nothing to share with.
  EXPECT_EQ(enabled(), (Names{"RangeMode", "Value", "Depth", "UseFirstRange"}));
  Click(In("UseFirstRange"));
  EXPECT_EQ(enabled(), Names{"UseFirstRange"});
}

TEST_P(BothEditors, ShapeOfTheSelectedTargetIsEditedAndApplied) {
  Pick("add", Gain4);
  ZControl& shape = Setting("Shape");
  ZControl& graph = Find(shape, "Graph");
  EXPECT_FALSE(graph.IsEnabledInTree());
  Click(Find(shape, "ShapeEnabled"));
  // An eighth of the height from the top is about 0.875, so the new point in the middle lifts the
  // mapped value well above 0.75.
  DoubleClick({graph, {graph.Size.x / 2, graph.Size.y / 8}});
  ZValueRangeParameters &first = Model().GetFirst(), &second = *Model().GetParameters()[1];
  EXPECT_GT(second.Map(0, first), 0.75);
  // Switches on the first target's shape too: it must still be the untouched line, which maps 0 to
  // 0.5, or the point went to the wrong target.
  first.ShapeEnabled = true;
  EXPECT_NEAR(first.Map(0, first), 0.5, 1e-6);
}

TEST_P(BothEditors, LoadIsShownAtOnceEvenDuringADragOrUnderTheSelector) {
  Pick("Parameter", "Output gain");
  TypeValue(Setting("Depth"), "40");
  const ZXMLItem single = Save(plugin);
  Pick("add", Gain4);
  Pick("add", Frequency4);
  const ZXMLItem three = Save(plugin);

  // The third target is selected here, and the state loaded during the drag has only one, so the
  // target under the mouse disappears.
  Press({Setting("Depth"), {20, 8}});
  MoveBy({0, 30});
  Load(single);
  EXPECT_EQ(Rows(), Names{"-Output gain"});
  EXPECT_EQ(TextOf(Setting("Depth")), "40.0%");
  MoveBy({0, -30});
  Release();
  EXPECT_EQ(Model().GetFirst().Range.Get(), 0.4) << "the drag belonged to a target that is gone";

  // This time the dragged target exists before and after the load. The check in between proves
  // that the drag was working until then.
  Press({Setting("Depth"), {20, 8}});
  MoveBy({0, -30});
  EXPECT_GT(Model().GetFirst().Range.Get(), 0.4);
  Load(single);
  MoveBy({0, -30});
  Release();
  EXPECT_EQ(Model().GetFirst().Range.Get(), 0.4) << "the drag belonged to other settings";

  Load(three);
  // The selector is opened for a row that the loaded state doesn't have.
  SelectRow(2);
  InModal([&](ZControl& selector) {
    Load(single);
    Click(Find(selector, "okbutton"));
  });
  Click(In("Parameter"));
  EXPECT_EQ(Rows(), Names{"-Output gain"}) << "the choice belonged to a target that is gone";
}

TEST_P(BothEditors, ClosingTheEditorEndsTheSelectorAndLearning) {
  // Closes the whole editor from within the modal selector, so the click below has to return
  // although its window is gone.
  InModal([&](ZControl&) { embedded->Close(); });
  Click(In("add"));
  Settle();
  EXPECT_FALSE(window);
  EXPECT_EQ(Model().GetParameters().size(), 1u);

  OpenEditor();
  Click(Get(GetParam().button + std::string("/Menu")));
  ChooseFromMenu("Learn");
  ASSERT_TRUE(Model().IsLearning());
  CloseEditor();
  EXPECT_FALSE(Model().IsLearning());
}

TEST_P(BothEditors, LearningClosesTheWindowAndRecordsWhatWasMoved) {
  // Runs one round of learning: starts it from the button's menu, moves a control to -6 and then
  // to 3, ends it with the menu button and reopens the window, which learning has closed.
  const auto learn = [&](const char* command, const char* control) {
    Editor().TopLevel.ActivateWindow();
    RightClick({Get(GetParam().button), {60, 8}});
    ChooseFromMenu(command);
    EXPECT_FALSE(FindWindow(GetParam().window));
    EXPECT_EQ(TextOf(GetParam().button), "REC");
    for (const char* text : {"-6", "3"}) TypeValue(Get(control), text);
    Click(Get(GetParam().button + std::string("/Menu")));
    EXPECT_EQ(GetActiveWindow(), &Editor()) << "ending opens nothing";
    Open(GetParam());
  };
  learn("Learn", "GainOut");
  EXPECT_EQ(Rows(), (Names{"-Dry/wet", "+Output gain"})) << "nobody asked for Dry/wet";
  // Prepared ahead, because "Clear & Learn" asks for confirmation inside the next call.
  InModal([this](ZControl& question) { Click(Find(question, "yesbutton")); });
  learn("Clear & Learn", "MainPluginParameters/Gain");
  EXPECT_EQ(Rows(), Names{"+Input gain"});
  // The lowest and highest values seen while learning become the two ends of the range.
  EXPECT_EQ(TextOf(In("Value")) + " " + TextOf(In("MaxValue")), "-6.00 dB +3.00 dB");
}

TEST_P(BothEditors, PasteBringsBackWhatWasCopied) {
  // The copy and paste buttons have this prefix in the modulator's window only.
  const std::string prefix = &Model() == &lfo ? "Modulator" : "";
  Pick("add", Gain4);
  Click(In(prefix + "Copy"));
  const ZString copied = SavedText();
  // Spoils both the list and the depth, so that pasting has something to restore in each.
  Click(In("delete"));
  TypeValue(Setting("Depth"), "10");
  TakeEditedNames();
  Click(In(prefix + "Paste"));
  EXPECT_EQ(Rows(), (Names{"-Dry/wet", "+" + Gain4}));
  EXPECT_EQ(SavedText(), copied);
  // The depth went from its copied value to 10 and back by pasting, which the host must hear about
  // exactly once.
  EXPECT_EQ(std::ranges::count(TakeEditedNames(), InGroup("Range")), 1);

  // The other kind of window finds nothing of its own on the clipboard.
  Open(prefix.empty() ? Modulator : MultiParameter);
  Click(In(prefix.empty() ? "ModulatorPaste" : "Paste"));
  EXPECT_EQ(TakeErrors().size(), 1u);
  EXPECT_EQ(SavedText(), copied);
}

TEST_P(BothEditors, LongNamesOfValuesDontWidenTheWindow) {
  for (const ZEditorMode mode : {ZEditorMode::Knobs, ZEditorMode::Buttons, ZEditorMode::Sliders}) {
    Editor().GetConfiguration().SetEditorMode(mode);
    // The editor is closed and opened again after the target is set, so the minimum width belongs
    // to a layout made with that name.
    const auto measureWith = [&](const char* target) {
      Model().ChooseParameter(0, FindParameter(target));
      CloseEditor();
      OpenEditor();
      return Open(GetParam()).MinSize.x;
    };
    const int usual = measureWith("Output gain");
    EXPECT_LE(measureWith("LFO 2 - Shape - Shape"), usual * 1.2) << TextOf(Setting("Value"));
  }
}

TEST_P(BothEditors, HelpTextsAreValidMarkup) {
  ForEachControl(*window, [](ZControl& control) {
    // Building the object parses the text, and invalid markup makes it throw.
    EXPECT_NO_THROW(ZSTML{control.Help}) << control.Name.ToUTF8();
    for (const auto& button : control.CaptionButtons) EXPECT_NO_THROW(ZSTML{button->Help}) << button->Name.ToUTF8();
  });
}

TEST_F(TargetEditors, OpeningChangesNothingWhateverTheWindowsShowedLast) {
  const ZXMLItem fresh = Save(plugin);
  Open(Modulator);
  // Leaves the controls in states other than the defaults, so that a window bringing back what it
  // showed last would alter the fresh project loaded below.
  for (const char* name : {"AutomationR", "RestoreWhenDisabled", "Invert", "High-speed", "MIDIResetEditor/enabled"})
    Click(In(name));
  SelectTab(4);
  TypeValue(In("Octaves"), "2");
  Open(MultiParameter);
  Choose("Mode", "Banks");
  CloseEditor();

  Load(fresh);
  const ZString before = SavedText();
  TakeEditedNames();
  for (ZEditorMode mode : {ZEditorMode::Knobs, ZEditorMode::Buttons, ZEditorMode::Sliders}) {
    OpenEditor();
    for (const Kind& kind : {Modulator, MultiParameter}) Open(kind);
    Tick();
    // Switched while both windows are open, so rebuilding their controls must not write to the
    // model either.
    Editor().GetConfiguration().SetEditorMode(mode);
    CloseEditor();
    EXPECT_EQ(SavedText(), before);
  }
  EXPECT_FALSE(lfo.AutomationR);
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_F(TargetEditors, EveryValueOfTheModePagesEditsItsOwnHostParameter) {
  // Each entry pairs a control's path within its page with the end of its parameter's name.
  // "Threshold" and "Phase" occur on several pages, so a control wired to the wrong page would
  // report another name.
  const struct {
    const char *page, *prefix;
    std::vector<std::pair<const char*, const char*>> values;
  } pages[] = {{"Normal", "", {{"Frequency/Frequency", "Frequency"}}},
               {"Follower",
                "Follower - ",
                {{"Attack", "Attack"},
                 {"Release", "Release"},
                 {"Hold", "Hold"},
                 {"RMSLength", "RMS length"},
                 {"LevelMin", "Level min"},
                 {"LevelMax", "Level max"},
                 {"LFOAmount", "LFO modulation"},
                 {"Threshold", "Threshold"},
                 {"Phase", "Phase"},
                 {"Interval", "Interval size"},
                 {"Minimum", "Bandpass min"},
                 {"Maximum", "Bandpass max"},
                 {"Q", "Bandpass Q"}}},
               {"Envelope",
                "Envelope - ",
                {{"Threshold On", "Threshold on"},
                 {"Threshold Off", "Threshold off"},
                 {"RMSLength", "RMS length"},
                 {"LFOAmount", "LFO modulation"},
                 {"Phase", "Phase"},
                 {"Interval", "Interval size"}}},
               {"Random",
                "Randomizer - ",
                {{"Speed", "Speed"},
                 {"Smoothness", "Smoothness"},
                 {"LFOAmount", "LFO modulation"},
                 {"Phase", "Phase"},
                 {"Interval", "Interval size"}}},
               {"Pitch",
                "Pitch - ",
                {{"MinFrequency", "Min frequency"},
                 {"MaxFrequency", "Max frequency"},
                 {"LFOAmount", "LFO modulation"},
                 {"MinFrequencyRec", "Min recognized frequency"},
                 {"MaxFrequencyRec", "Max recognized frequency"},
                 {"Stabilization", "Stabilization"},
                 {"Detector/Speed", "Speed"},
                 {"Accuracy", "Detection accuracy"},
                 {"Threshold", "Threshold"},
                 {"Octaves", "Shift octaves"},
                 {"Semitones", "Shift semitones"},
                 {"Cents", "Shift cents"},
                 {"Auto-tune/Speed", "Auto-tune speed"},
                 {"Auto-tune/Depth", "Auto-tune depth"}}}};
  Open(Modulator);
  for (int mode = 0; const auto& page : pages) {
    SelectTab(mode);
    // The macro evaluates the increment once, so from here on the counter is one ahead and the
    // page is found at mode - 1.
    EXPECT_EQ(lfo.Mode, static_cast<ZLFOMode>(mode++));
    ZControl& shown = *In("ModePanel").Children[mode - 1];
    ASSERT_TRUE(shown.IsShowing() && shown.Name == page.page) << page.page;
    for (const auto& [path, name] : page.values) {
      const std::string parameter = std::string("LFO 1 - ") + page.prefix + name;
      auto& control = Find<ZControlValue>(shown, path);
      control.SetNormalizedValue(0.2);
      Settle();
      EXPECT_EQ(TakeEditedNames(), Names{parameter});
      // The host sets a different value from the control's 0.2, so the text can match only if the
      // control has followed.
      plugin.SetParameter(FindParameter(parameter), 0.75);
      Tick();
      EXPECT_EQ(TextOf(control), ParameterText(parameter)) << parameter;
    }
  }
}

TEST_F(TargetEditors, FollowerKeepsAnRMSLengthBeyondTheHostsRange) {
  Open(Modulator);
  SelectTab(1);
  TypeValue(In("Follower/RMSLength"), "50");
  // Hands the reported values back as a host does. A parameter whose range ends below 50 ms would
  // cut the length if its own echo counted as a change.
  for (const auto& edit : host.TakeEdits()) plugin.SetParameterIfChanged(edit.identifier, edit.value);  // the echo
  Click(Get("lfo0/enable0"));
  MeasureGain(1000, -18, 0.05);
  EXPECT_DOUBLE_EQ(lfo.Follower.RMSLength.Current(), 0.05);
  Load(Save(plugin));
  EXPECT_DOUBLE_EQ(lfo.Follower.RMSLength.Current(), 0.05);
}

TEST_F(TargetEditors, ModePagesEnableWhatTakesEffectAndFollowALoad) {
  const ZXMLItem fresh = Save(plugin);
  Open(Modulator);
  const auto isEnabled = [&](const char* path) { return In(path).IsEnabledInTree(); };
  // Checks the same controls in both states: the first group takes effect by default and the
  // second only after the edits, so each must flip together with the page and the envelope's mode.
  const auto expectState = [&](bool edited) {
    for (const char* path : {"Frequency/Frequency", "High-speed", "PhaseSyncGroup", "Threshold On"})
      EXPECT_EQ(isEnabled(path), !edited) << path;
    for (const char* path : {"MinNote", "Envelope/Project/Phase"}) EXPECT_EQ(isEnabled(path), edited) << path;
    EXPECT_EQ(In("ModePanel/Normal").IsShowing(), !edited);
    EXPECT_EQ(TextOf(In("Envelope/Mode")), edited ? "MIDI" : "Audio");
  };
  Click(In("Sync/enabled"));
  Click(In("MIDIResetEditor/enabled"));
  SelectTab(2);
  Choose("Envelope/Mode", "MIDI");
  Click(In("Envelope/Project/enabled"));
  expectState(true);
  Load(fresh);
  expectState(false);
}

TEST_F(TargetEditors, RandomMixesPresetsAndShiftUndoesItOnce) {
  const ZXMLItem project = Save(plugin);
  // Both presets hold the pitch mode, so any random mixture of them has it too and the result can
  // be predicted.
  for (const char* name : {"one", "two"}) {
    lfo.Mode = ZLFOMode::Pitch;
    lfo.Presets.AddPreset(name);
  }
  lfo.Mode = ZLFOMode::Random;
  Open(Modulator);
  Pick("add", Gain4);
  ZControl& random = *window->CaptionButtons.front()->Button;
  // Nothing has been randomized yet, so undoing must do nothing.
  Click(random, ZKeys::Shift);
  EXPECT_EQ(lfo.Mode, ZLFOMode::Random);
  Click(random);
  EXPECT_TRUE(In("Auto-tune").IsShowing());
  // Randomizing changes the settings but keeps the list of targets.
  EXPECT_EQ(Rows().size(), 2u);
  Click(random, ZKeys::Shift);
  EXPECT_EQ(lfo.Mode, ZLFOMode::Random);
  // The undo has been used up. A second one must not replace the mode chosen since then.
  SelectTab(1);
  Click(random, ZKeys::Shift);
  EXPECT_EQ(lfo.Mode, ZLFOMode::Follower);

  Click(random);
  ASSERT_EQ(lfo.Mode, ZLFOMode::Pitch);
  Load(project);
  ASSERT_EQ(lfo.Mode, ZLFOMode::Normal);
  Click(random, ZKeys::Shift);
  EXPECT_EQ(lfo.Mode, ZLFOMode::Normal) << "a project that the host has loaded";
}

TEST_F(TargetEditors, StepsOfAModulatedRangeStartFromWhatTheUserHasSet) {
  Open(Modulator);
  Automate("LFO 1 - Range", "30%");
  ZLFO& other = Modulate("LFO 1 - Range", 1);
  // Audio has to run for the other modulator to move the range, and the next line makes sure that
  // it did.
  MeasureGain(1000);
  ASSERT_NE(ParameterText("LFO 1 - Range"), "30.0%");
  dynamic_cast<ZControlValue&>(Setting("Depth")).StepValue(25);
  MeasureGain(1000);
  other.SwitchOff();
  // The step adds 2.5 points to the 30% set through automation. Had it started from the modulated
  // value, the sum would be different.
  EXPECT_EQ(ParameterText("LFO 1 - Range"), "32.5%");
}

TEST_F(TargetEditors, CopyAndPasteWorkWithTheUsersValueOfWhatAModulatorMoves) {
  multi.SwitchTime.value = 2;
  Open(MultiParameter);
  // These buttons sit in the window's caption and are found by name among its caption buttons.
  const auto click = [&](const char* name) {
    for (const auto& button : window->CaptionButtons)
      if (button->Name == name) Click(*button->Button);
  };
  Modulate("MultiParameter 1 - Switch time");
  MeasureGain(1000);
  click("Copy");
  // Replaces the 2 seconds that were copied, so that the final value can only come from pasting.
  Automate("MultiParameter 1 - Switch time", "1 s");
  MeasureGain(1000);
  click("Paste");
  MeasureGain(1000);
  lfo.SwitchOff();
  EXPECT_DOUBLE_EQ(multi.SwitchTime.Get(), 2);
}

TEST_F(TargetEditors, NameModeAndInformationReachTheModelAndFollowAReorder) {
  Open(MultiParameter);
  Click({In("Name"), {20, 8}});
  Type("Air");
  EXPECT_EQ(TextOf("multiparam0"), "Air");
  EXPECT_FALSE(In("SwitchTime").IsEnabledInTree());
  Choose("Mode", "Switch");
  EXPECT_TRUE(Get("multiparam0/switch").IsShowing());
  TakeEditedNames();
  TypeValue(In("SwitchTime"), "250");
  // Typed in milliseconds, stored in seconds: 250 becomes 0.25.
  EXPECT_EQ(multi.SwitchTime.Get(), 0.25);
  EXPECT_EQ(TakeEditedNames(), Names{"MultiParameter 1 - Switch time"});

  // The second round begins with "top" already stored, and cancelling has to leave it so.
  for (const char* button : {"Ok", "Cancel"}) {
    Click(In("Info"));
    Type("top");
    Click(Find(*GetActiveWindow(), button));
    EXPECT_EQ(multi.Info, "top");
  }
  Click(In("Info"));
  // Changes the model behind the open text window. Confirming without typing must not write the
  // older text over it.
  multi.Info = "of another slot";
  Click(Find(*GetActiveWindow(), "Ok"));
  EXPECT_EQ(multi.Info, "of another slot");

  Editor().TopLevel.ActivateWindow();
  Click(Get("multiparam0/Menu"));
  ChooseFromMenu("Reorder -> Multiparameter 3");
  EXPECT_EQ(TextOf("multiparam2"), "Air");
  EXPECT_EQ(TextOf(In("Name")), "");
  // The window stays with its slot, and shows the multiparameter that has moved into it.
  EXPECT_EQ(TextOf(In("Mode")), "Normal");
}

TEST_F(TargetEditors, ChoosingASwitchMovesNothing) {
  Open(MultiParameter);
  Pick("Parameter", "Output gain");
  Click({In("List"), MiddleOf(In<ZListBoxBase>("List").GetCheckBoxRect(0))});
  for (const char* mode : {"Switch", "Trigger"}) {
    // Returns to the normal mode in each round, so that choosing the next one is a real change
    // from a value of 60%.
    Choose("Mode", "Normal");
    Automate("MultiParameter 1", "60%");
    Automate("Output gain", "-3 dB");
    TakeEditedNames();
    Choose("Mode", mode);
    // The gain set by the host has to hold while the multiparameter itself drops to zero, which is
    // the only edit reported.
    EXPECT_NEAR(MeasureGain(1000, -18, 2), -3, 0.01) << mode;
    EXPECT_EQ(TakeEditedNames(), Names{"MultiParameter 1"});
    EXPECT_EQ(ParameterText("MultiParameter 1"), "0.00%");
  }
}

TEST_F(TargetEditors, SliderHasRoomForTheFirstParametersTexts) {
  Open(MultiParameter);
  Pick("Parameter", "Output gain");
  auto& slider = Get<ZControlValue>("multiparam0/value");
  const int before = slider.GetValueTextWidth();
  Choose("ValueMode", "By first parameter");
  EXPECT_GT(slider.GetValueTextWidth(), before);
  Choose("ValueMode", "Percents");
  EXPECT_EQ(slider.GetValueTextWidth(), before);
}

TEST_F(TargetEditors, LongNamesOnMultiparametersDontWidenTheEditor) {
  const auto measureWith = [&](const char* target) {
    for (ZMultiParameter& shown : plugin.MultiParameters) {
      shown.ChooseParameter(0, FindParameter(target));
      shown.ValueMode = ZMultiParameterValueMode::ByFirstParameter;
    }
    CloseEditor();
    OpenEditor();
    return Editor().MinSize.x;
  };
  const int usual = measureWith("Output gain");
  // Gives the long-named target a long value text as well, since the multiparameters show the text
  // of their first target.
  Automate("LFO 2 - Shape - Shape", "50% Disharmonics");
  EXPECT_EQ(measureWith("LFO 2 - Shape - Shape"), usual) << TextOf("multiparam0/value");
}

struct Banks : TargetEditors {
  Banks() {
    Open(MultiParameter);
    Pick("add", "Output gain");
    Choose("Mode", "Banks");
    for (int bank = 0; const char* text : {"3", "-6", "9", "0"}) TypeValue(Cell(bank++), text);
  }
  ZControl& Column(int bank) { return *In("Scroller/container").Children[bank]; }
  // The second row belongs to the output gain that the constructor added; the first one is
  // Dry/wet.
  ZControl& Cell(int bank) { return *Find(Column(bank), "values").Children[1]; }
  // Reads the visible banks from left to right. Conversion stops at the decimal point, so "-6.00
  // dB" gives -6 and only whole decibels can be compared.
  std::vector<int> Gains() {
    std::vector<int> gains;
    for (int bank = 0; bank < 32; bank++)
      if (Column(bank).IsVisible()) gains.push_back(std::stoi(TextOf(Cell(bank))));
    return gains;
  }
  std::vector<int> Lights() {
    std::vector<int> lights;
    for (int bank = 0; bank < multi.BankCount; bank++)
      lights.push_back(dynamic_cast<ZColorBox&>(*Column(bank).Children[0]).Opacity);
    return lights;
  }
};

TEST_F(Banks, AreLoadedSavedSortedReversedAndMoved) {
  using Numbers = std::vector<int>;
  // Lights show each bank's share out of 255. Midway along four banks is position 0.5 * 3 = 1.5,
  // so the second and third share it as 127 and 128.
  EXPECT_EQ(Lights(), (Numbers{0, 127, 128, 0}));
  TakeEditedNames();
  Click(Find(Column(1), "Load"));
  EXPECT_NEAR(MeasureGain(1000), -6, 0.01);
  EXPECT_EQ(Lights(), (Numbers{0, 255, 0, 0}));
  EXPECT_EQ(TakeEditedNames(), Names{"MultiParameter 1"});

  // Saving takes the current value of the target, so it is changed first to tell it from what the
  // bank held.
  Automate("Output gain", "-12 dB");
  Click(Find(Column(3), "Save"));
  EXPECT_EQ(Gains(), (Numbers{3, -6, 9, -12}));
  Click(In("Reverse"));
  EXPECT_EQ(Gains(), (Numbers{-12, 9, -6, 3}));
  Click(In("SortDown"));
  EXPECT_EQ(Gains(), (Numbers{9, 3, -6, -12}));
  Click(In("SortUp"));
  EXPECT_EQ(Gains(), (Numbers{-12, -6, 3, 9}));

  Click(Find(Column(0), "Process"));
  // The first item would move bank 1 onto itself.
  EXPECT_FALSE(dynamic_cast<ZListBoxBase&>(*GetActiveWindow()).GetListItem(0).Enabled);
  ChooseFromMenu("Move to bank 3");
  // Bank 1 with -12 goes to the third place, and the two it passes move one place to the left.
  EXPECT_EQ(Gains(), (Numbers{-6, 3, -12, 9}));
  EXPECT_EQ(Lights(), (Numbers{0, 0, 255, 0}));

  TypeValue(In("Banks/Banks"), "2");
  EXPECT_EQ(Gains(), (Numbers{-6, 3}));
  TypeValue(In("Banks/Banks"), "5");
  // The third and fourth banks come back as they were; the fifth was never set and shows 0.
  EXPECT_EQ(Gains(), (Numbers{-6, 3, -12, 9, 0})) << "hidden banks keep their values";
}

TEST_F(Banks, RandomChangesOneBankAndNothingElse) {
  const std::string before = TextOf(Cell(2));
  Click(Find(Column(2), "Random"));
  ASSERT_TRUE(window && window->IsShowing());
  EXPECT_NE(TextOf(Cell(2)), before);
  // The random bank is also applied: the output gain itself now has the value in the cell.
  EXPECT_EQ(TextOf(Cell(2)), ParameterText("Output gain"));
  EXPECT_EQ(TextOf(Cell(1)), "-6.00 dB");
  EXPECT_EQ(ParameterText("Input gain"), "0.00 dB");
}

}  // namespace
