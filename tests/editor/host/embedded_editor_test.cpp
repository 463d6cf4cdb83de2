/*
 * Drives the plugin's editor from the host's side and checks its controls, sizes, windows,
 * painting and keys. The fixture has an editor open when a test body starts; Editor() gives that
 * editor, and Get finds a control in it by name or path. Input goes in as clicks, drags, typed
 * text, automation or calls to embedded, then Settle, Tick or Advance lets deferred work run
 * before the result is read. What the host has heard collects in host, and TakeEdits and
 * TakeEditedNames empty that record as they return it, so a later check sees just the edits made
 * since.
 */
#include "plugin/host/embedded_editor.h"

#include <climits>

#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "gui/graphs/graph_editor.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/value_button.h"
#include "product/effect.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/gui/test_display.h"
#include "tests/support/settings.h"

namespace {

TEST_F(EditorTest, ShowsTitleAndOneRowOfFiveKnobs) {
  EXPECT_EQ(TextOf(Editor()), "Brenvik (7.10)");
  const std::pair<const char*, const char*> knobs[] = {{"Depth", "100.0%"},
                                                       {"Gain", "0.00 dB"},
                                                       {"GainOut", "0.00 dB"},
                                                       {"SoftSaturation", "0.00%"},
                                                       {"smooth", "5.0%"}};
  // Holds the right edge of the knob before, so the loop proves that the knobs follow each other
  // from left to right without overlapping.
  int right = 0;
  for (const auto& [name, text] : knobs) {
    auto& knob = Get<ZKnob>(std::string("MainPluginParameters/") + name);
    EXPECT_EQ(TextOf(knob), text);
    EXPECT_EQ(knob.AbsPos.y, Get("Depth").AbsPos.y) << name;
    EXPECT_GE(knob.AbsPos.x, right) << name;
    right = knob.AbsPos.x + knob.Size.x;
  }
  // After the loop this is the edge of the last knob, so the whole row has to end inside the
  // window.
  EXPECT_LE(right, Editor().Size.x);
  EXPECT_GE(Editor().LayoutRect.Width(), 750);
  EXPECT_GE(Editor().LayoutRect.Height(), 600);
}

TEST_F(EditorTest, KnobEditsAreHeardAndReportedButAutomationIsNotEchoed) {
  TypeValue(Get("GainOut"), "-6");
  EXPECT_NEAR(MeasureGain(1000), -6, 0.01);
  // The control is called GainOut, but the host knows the parameter as "Output gain". A list of
  // exactly one name also shows that nothing else was reported with it.
  EXPECT_EQ(TakeEditedNames(), Names{"Output gain"});

  Drag({Get("Depth"), {15, 15}}, {0, 30});
  // A knob that the drag had not moved would pass the comparison of texts below, and TakeEdits
  // might then have no last element to look at.
  ASSERT_NE(TextOf("Depth"), "100.0%");
  EXPECT_EQ(TextOf("Depth"), ParameterText("Dry/wet"));
  // Taking the edits here also clears them, which the last check needs: it expects that automation
  // adds no name.
  EXPECT_EQ(host.TakeEdits().back().value, plugin.GetParameter(FindParameter("Dry/wet")));

  Automate("Input gain", "3 dB");
  EXPECT_EQ(TextOf("MainPluginParameters/Gain"), "+3.00 dB");
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_F(EditorTest, PassFilterMovedInTheGraphIsReported) {
  auto& graph = Get<ZGraphEditor>("Graph");
  const ZRect area = graph.GetGraphArea();
  // The drag starts one pixel inside the right edge of the graph's area, where the low-pass is
  // caught, and pulls it 50 pixels to the left.
  Drag({graph, {area.right - 1, area.top + 5}}, {-50, 0});
  EXPECT_EQ(TakeEditedNames(), Names{"Low-pass"});
}

TEST_F(EditorTest, LoadedStateShowsInTheKnobs) {
  // Saved before the automation, so this state holds 0 dB. The load has to take the 5 dB out of
  // the knob as well as out of the plugin.
  const ZXMLItem state = Save(plugin);
  Automate("Output gain", "5 dB");
  Load(plugin, state);
  Settle();
  EXPECT_EQ(TextOf("GainOut"), "0.00 dB");
}

TEST_F(EditorTest, RebuildingChangesTheControlsAndAsksForOneSize) {
  const ZPoint initial = Editor().Size;
  embedded->Resize(initial + ZPoint{100, 50});
  // The stored default outlives the shrinking in the next step: the rebuilt editor comes back with
  // a height of initial.y + 50 and not with the minimal one.
  Editor().SetDefaultSizeToCurrent();
  embedded->Resize({10, 10});
  EXPECT_EQ(embedded->GetSize(), embedded->GetMinimalSize());
  EXPECT_TRUE(host.sizeRequests.empty()) << "the host's own sizes are not reported back";

  Editor().GetConfiguration().SetEditorMode(ZEditorMode::Buttons);
  Editor().RecreateEditor();
  Settle();
  EXPECT_NO_THROW(Get<ZValueButton>("Depth"));
  EXPECT_EQ(TextOf("DepthLabel"), "Dry/wet");
  // The list was empty before the rebuild, so the host is asked exactly once, and for the final
  // size rather than for one in between.
  EXPECT_EQ(host.sizeRequests, std::vector{Editor().Size});
  EXPECT_EQ(Editor().Size.y, initial.y + 50);

  // Without this the editor would be rebuilt from the stored default, 50 pixels higher than at the
  // start, and the last comparison would fail.
  Editor().GetConfiguration().ResetDefaultSize(plugin.name);
  Editor().GetConfiguration().SetEditorMode(ZEditorMode::Knobs);
  Editor().RecreateEditor();
  Settle();
  EXPECT_EQ(Editor().Size, initial);
}

TEST_F(EditorTest, OnALowScreenTheGraphGivesWay) {
  const ZPoint initial = Editor().Size;
  // The height of all that is not the graph. It has to stay the same below, so the graph alone
  // pays for the missing room.
  const int others = initial.y - Get("Graph").Size.y;
  GetDisplay().workArea.height = initial.y;  // without room for the host's frame
  Editor().RecreateEditor();
  Settle();
  EXPECT_LT(Editor().Size.y, initial.y);
  EXPECT_EQ(Editor().Size.y - Get("Graph").Size.y, others);

  const ZPoint size = Editor().Size;
  Editor().ReapplyStyle();
  Settle();
  EXPECT_EQ(Editor().Size, size) << "a new colour needs no more room";
}

TEST_F(EditorTest, ItsWindowsCannotMinimizeTheHostsWindow) {
  ZWindow window, dialog;
  window.TopLevel.InitializeWindow(&Editor(), "Window");
  // The dialog belongs to the window and reaches the editor only through it, so the rule is
  // checked for an indirect child too.
  dialog.TopLevel.InitializeWindow(&window, "Dialog", true);
  EXPECT_FALSE(window.TopLevel.CanMinimize());
  EXPECT_FALSE(dialog.TopLevel.CanMinimize());
}

// Some hosts only hide their window when the user closes it, and tell nobody.
TEST_F(EditorTest, ItsWindowsGoAndComeBackWithTheHostsWindow) {
  Click(Get("lfo0"));
  // The controls count from 0 and the windows from 1: lfo0 opens ModulatorEditor1.
  ZControl& modulator = *FindWindow("ModulatorEditor1");
  Click(Find(modulator, "edit"));
  // These references are taken once and used to the end, which works because the windows are
  // hidden and shown again here but not closed.
  TestWindow &editor = GetNative(Editor()), &window = GetNative(modulator),
             &dialog = GetNative(*FindWindow("Edit signal shape"));

  // Setting the flag sends no event, so the editor has to notice it by its own timers. It gets a
  // second to hide its windows, while a single Tick must be enough to bring them back.
  editor.hiddenByHost = true;
  Advance(1000);
  EXPECT_FALSE(window.shown || dialog.shown);
  editor.hiddenByHost = false;
  Tick();
  EXPECT_TRUE(window.shown && dialog.shown);

  // Windows that are made anew take the keyboard.
  editor.hiddenByHost = window.hiddenByHost = dialog.hiddenByHost = true;
  Advance(1000);
  EXPECT_TRUE(window.shown && dialog.shown) << "the window manager has minimized them, and will bring them back";
}

TEST_F(EditorTest, ReopeningKeepsTheSizeAndClosingDetachesAllViews) {
  const ZPoint size = Editor().Size + ZPoint{40, 30};
  embedded->Resize(size);
  CloseEditor();
  EXPECT_FALSE(plugin.IsEditorOpen());
  // The plugin lives on after its editor. A pointer left in one of these four places would lead to
  // a view that is gone.
  EXPECT_FALSE(plugin.view || plugin.GetEffectHost().listener || Effect().parametersView || Effect().editor);
  EXPECT_TRUE(ZWindows::Get()->Windows.empty());
  OpenEditor();
  EXPECT_EQ(Editor().Size, size);
}

TEST_F(EditorTest, OpeningPaintsEachPixelOnceAndAnIdleEditorNone) {
  // The editor of the fixture has been painted already. Opening another one gives a new native
  // window, whose count of pixels covers this opening alone.
  CloseEditor();
  ASSERT_TRUE(embedded->Open(1));
  Settle();
  const ZPoint size = Editor().Size;
  // The total must equal the area: a window of 750 by 600 has to end at 450000, and a second pass
  // over a part would exceed that. One factor is widened first so that the product is computed in
  // 64 bits.
  EXPECT_EQ(GetNative(Editor()).putPixels, int64_t(size.x) * size.y);
  for (int i = 0; i < 20; i++) Tick();
  // The same total after twenty ticks means that the idle editor has painted nothing more.
  EXPECT_EQ(GetNative(Editor()).putPixels, int64_t(size.x) * size.y);
}

TEST_F(EditorTest, SizesFromTheHostEndAtTheScreensEdges) {
  // The two directions are limited separately: the width falls to the 1920 of the screen, the
  // height rises to the minimum. With INT_MAX, adding even 1 before the limit is applied would
  // overflow.
  embedded->Resize({INT_MAX, -5});
  EXPECT_EQ(Editor().Size, (ZPoint{1920, Editor().MinSize.y}));
  embedded->Resize({});
  EXPECT_EQ(Editor().Size, Editor().MinSize);
}

TEST_F(EditorTest, ClosingDuringADialogDeletesTheEditorOnlyAfterItsHandler) {
  // Lives as long as the editor that it is added to, and reports the end of that life through a
  // flag which belongs to the test and outlasts both.
  struct Part {
    bool& destroyed;
    ~Part() { destroyed = true; }
    explicit Part(bool& destroyed) : destroyed(destroyed) {}
  };
  bool destroyed = false;
  int result = 0;
  ZShellEditor& editor = Editor();
  editor.AddPart<Part>(destroyed);
  // Has to be set up before the dialog opens, because ShowModal returns only when the dialog has
  // ended. The editor is thus closed from inside the modal loop.
  InModal([&](ZControl&) { embedded->Close(); });
  // Posted, so that the dialog runs inside an event handler, as it would after a click. The
  // captured locals are still there, since Settle runs the handler before the test goes on.
  GlobalEventProcessor.Post([&] {
    ZWindow dialog;
    dialog.TopLevel.InitializeWindow(&editor, "Dialog", false, {}, {100, 100});
    result = dialog.TopLevel.ShowModal(&editor);
    // The closing has ended the dialog, but this handler still stands on the editor, so its parts
    // must not be destroyed before it returns.
    EXPECT_FALSE(destroyed);
  });
  Settle();
  EXPECT_EQ(result, ZResult::Cancel);
  EXPECT_TRUE(destroyed);
}

TEST_F(EditorTest, HostKeysCountOnlyWhileTheHostHasTheFocus) {
  auto& edit = Get("UserControls").Add<ZEdit>("edit");
  Get("UserControls").SetClientControl(&edit);
  // The edit was added to a finished layout. The sizes and the layout are computed again to give
  // it a place before it takes the focus.
  Editor().ComputeMinimalSize();
  Editor().UpdateLayout();
  edit.SetFocus();
  EXPECT_FALSE(embedded->ProcessVSTKeyDown({'a'})) << "the display delivers this key itself";
  ClickOutside();
  EXPECT_TRUE(embedded->ProcessVSTKeyDown({'b'}));
  // The text is "b" and not "ab", which also proves that the refused key was not inserted.
  EXPECT_EQ(edit.GetText(), "b");
}

// Opcode 59 and onKeyDown bring the keys that the host has no use for itself.
TEST_F(EditorTest, HostKeysChangeNoValueThatTabHasNotChosen) {
  const ZHostKey tab{.virtualKey = 2}, end{.virtualKey = 10}, home{.virtualKey = 11}, right{.virtualKey = 14};
  const auto state = [&] {
    std::vector<double> values;
    for (int i = 0; i < plugin.GetParameterCount(); i++) values.push_back(plugin.GetParameter(i));
    return values;
  };
  ClickOutside();
  const auto before = state();
  // False tells the host that the key was not used. The values are compared as well, since a key
  // could be refused and still have moved something.
  for (const ZHostKey& key : {end, home, right, ZHostKey{' '}, ZHostKey{'1'}})
    EXPECT_FALSE(embedded->ProcessVSTKeyDown(key)) << key.virtualKey;
  EXPECT_EQ(state(), before);

  while (!Get("GainOut").HasFocus()) ASSERT_TRUE(embedded->ProcessVSTKeyDown(tab));
  EXPECT_TRUE(embedded->ProcessVSTKeyDown(end));
  EXPECT_NE(state(), before);
  // Giving the focus back to the host ends the choice made by Tab, so the next key is refused
  // again although GainOut had taken one just before.
  ClickOutside();
  EXPECT_FALSE(embedded->ProcessVSTKeyDown(home));
}

// Some hosts play by Enter.
TEST_F(EditorTest, EnterWorksNothingThatWasOnlyClicked) {
  const auto state = [&] { return Save(plugin).ToHexText(false); };
  const ZString initial = state();
  for (const char* path : {"AGC", "lfo0/enable0", "enable2"}) {
    SCOPED_TRACE(path);
    ZControl& control = Get(path);
    Click(control);
    const ZString clicked = state();
    // If the click had changed nothing, the check that Enter leaves the state alone would say
    // little about this control.
    ASSERT_FALSE(clicked == initial);
    GetDisplay().unusedKeys.clear();
    Key(ZKeyCode::Enter);
    EXPECT_TRUE(state() == clicked);
    EXPECT_EQ(GetDisplay().unusedKeys, std::vector<uint32_t>{ZKeyCode::Enter});

    // Tab from the control before reaches the same control by keyboard. Now Enter does work it and
    // undoes the click, so the state is the initial one again, also for the next path.
    control.FindPreviousFocusControl()->SetFocus();
    for (const uint32_t key : {ZKeyCode::Tab, ZKeyCode::Enter}) Key(key);
    EXPECT_TRUE(state() == initial);
  }
}

TEST_F(EditorTest, ArrowsChooseNothingWhereTheMouseHasChosen) {
  for (const auto& [path, clicked] : {std::pair("HPType", "HPType"), std::pair("upsampling", "upsampling/Up")}) {
    SCOPED_TRACE(path);
    Click(Get(clicked));
    if (path == clicked) ChooseFromMenu("HP 48");
    const std::string chosen = TextOf(path);
    GetDisplay().unusedKeys.clear();
    Key(ZKeyCode::Down);
    EXPECT_EQ(TextOf(path), chosen);
    // The key has to come out unused, not just without effect, or the host would not get it.
    EXPECT_EQ(GetDisplay().unusedKeys.size(), 1) << "in hosts, it goes to the next track";

    // Leaves the control and comes back with Shift+Tab. The focus is now chosen by keyboard, and
    // the same arrow that did nothing before changes the value.
    Key(ZKeyCode::Tab);
    EXPECT_FALSE(Get(path).HasFocus());
    Key(ZKeyCode::Tab, ZKeys::Shift);
    Key(ZKeyCode::Down);
    EXPECT_NE(TextOf(path), chosen);
  }
}

TEST_F(EditorTest, KeysOfTheHostMoveTheGraphOnlyAfterTab) {
  auto& graph = Get<ZGraphEditor>("Graph");
  // Counts how many of three keys came back unused: 3 means that the graph took none, 0 that it
  // took them all. The list is cleared first so that earlier keys do not count.
  const auto presses = [&] {
    GetDisplay().unusedKeys.clear();
    // The casts give the character and the key codes one common type, which the braced list needs.
    for (const uint32_t key : {uint32_t('5'), uint32_t(ZKeyCode::Right), uint32_t(ZKeyCode::Up)}) Key(key);
    return GetDisplay().unusedKeys.size();
  };
  const auto view = [&] { return std::pair(graph.GetView().MinX, graph.GetView().MinY); };
  Click(Get("ZoomerX/ZoomIn"));
  for (const char* clicked : {"Graph", "ZoomerX/ScrollBar"}) {
    Click(Get(clicked));
    const auto before = view();
    EXPECT_EQ(presses(), 3) << "the playhead and the markers, after a click on " << clicked;
    EXPECT_EQ(view(), before);
  }
  const auto before = view();

  graph.FindPreviousFocusControl()->SetFocus();
  Key(ZKeyCode::Tab);
  EXPECT_EQ(presses(), 0);
  EXPECT_NE(view(), before);
}

TEST_F(EditorTest, TabGoesThroughTheRowsAsTheyStandOnTheScreen) {
  std::vector<std::string> names;
  ZControl* control = &Get("lfo0");
  // Walks five stops from lfo0. The first row's button, check box and menu have to come before the
  // button of the second row.
  for (int i = 0; i < 5; i++, control = control->FindNextFocusControl()) names.push_back(control->Name.ToUTF8());
  EXPECT_EQ(names, (std::vector<std::string>{"lfo0", "enable0", "Menu", "lfo1", "enable1"}));
  EXPECT_EQ(Get("LFOMenu").FindNextFocusControl(), &Get("multiparam0"));
}

}  // namespace
