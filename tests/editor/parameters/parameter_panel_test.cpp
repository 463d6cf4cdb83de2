/*
 * Checks how a panel builds controls from an effect's parameter records and keeps both sides in
 * step, using a made-up effect inside a real window. An edit travels from a control to its record,
 * then to the effect, which logs it in `applied`, and to the panel's callbacks, which log it in
 * `reported`. Changes made by the effect travel the other way, through its notifications, and
 * reach the controls with a timer tick. Controls are made from the records as they stand, so a
 * test sets what shapes them before it builds the panel.
 */
#include "editor/parameters/parameter_panel.h"

#include <climits>
#include <thread>

#include "editor/host/shown_text.h"
#include "editor/parameters/parameter_panel_builder.h"
#include "gui/base/caption_button.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tracker.h"
#include "plugin/effect/group_presets.h"
#include "tests/support/gui/gui_test.h"

namespace {

constexpr const char* Shapes[] = {"Sine", "Square", "Saw"};
// The order is part of the tests: each value indexes `records`, and the same number appears in the
// names of controls. Filter is 3 and gives `Group3`, Second is 7 and gives `Group7`, Clear is 10
// and gives `Button10`, so a record inserted in between changes those paths.
enum Record { Amount, Voices, Early, Filter, Shape, Solo, Invert, Second, Range, Title, Clear, Secret, RecordCount };

ZParameterRecord Make(ZParameterKind kind, const char* name) {
  return {.kind = kind, .name = name, .identifier = name};
}

/// One record of every kind.
class MadeUpEffect final : public ZPlugin, public ZEffectEditor {
 public:
  MadeUpEffect() {
    using enum ZParameterKind;
    records[Amount] = MakeNumberParameter("Amount", "Amount", "Help.", 0, 1, 0.5);
    // The curve makes position and value differ: a tracker at 0.5 must store 0.5 * 0.5 = 0.25.
    records[Amount].curve = ZValueCurve::Square;
    records[Voices] = Make(Integer, "Voices");
    records[Voices].maximum = 8;
    records[Voices].appearance.useSwitcher = true;
    records[Early] = Make(Boolean, "Early");
    records[Early].appearance.captionButton = true;
    // The record is tied to `filterOn`, so a click on the group's switch shows up in that member.
    records[Filter] = MakeSwitchParameter("Filter", "Filter", "", filterOn, true);
    records[Filter].appearance.border = records[Filter].appearance.collapsable = true;
    records[Shape] = MakeEnumParameter("Shape", "Shape", "", Shapes);
    records[Shape].appearance.useSelector = true;
    records[Solo] = Make(Boolean, "Solo");
    records[Solo].appearance.captionButton = true;
    records[Invert] = Make(Boolean, "Invert");
    records[Invert].appearance.switchButton = true;
    records[Second] = Make(Group, "Second");
    records[Second].appearance.border = records[Second].appearance.collapsable = true;
    // Placements are kept per editor mode: index 0 serves the sliders that `Build` asks for, index
    // 1 the knobs.
    records[Second].appearance.placements[0].besidePrevious = true;
    records[Range] = MakeEnumParameter("Range", "Range", "", Shapes);
    records[Title] = Make(Text, "Title");
    records[Title].text = "old";
    records[Clear] = Make(Action, "Clear");
    // The action receives the index of its record, which is why a click on the button leaves
    // `Clear` in `actions`.
    records[Clear].appearance.action = [this](int index) { actions.push_back(index); };
    records[Secret] = MakeNumberParameter("Secret", "Secret", "", 0, 1, 0);
    records[Secret].appearance.hidden = true;
    information.parameters = records;
  }

  using ZPlugin::information;
  using ZPlugin::NotifyParameterChanged;
  using ZPlugin::NotifyParametersRead;
  void Process(const ZEffectHostData&, const float* const*, float* const*, int) override {}
  void SetParameter(int index) override { applied.push_back(index); }
  // The button added here is a probe: `CloseEditor` looks at it to find out whether the controls
  // still exist. `area.right` is null unless the panel is split, hence the check.
  void CreateEditor(const ZEffectEditorArea& given) override {
    area = given;
    own = &area.user->Add<ZButton>("own");
    if (area.right) area.right->MinClientSize = {60, 20};
  }
  void CloseEditor() override { closings.push_back(own.Get() != nullptr); }

  ZRelaxed<bool> filterOn{true};
  std::array<ZParameterRecord, RecordCount> records;
  std::vector<int> applied, actions;
  ZEffectEditorArea area;
  ZControlRef<> own;
  std::vector<bool> closings;  // whether its own control still lived
  // Being declared last, the link is destroyed first, while the members that the editor functions
  // use still exist.
  ZViewLink link = editor.Attach(*this);
};

// Edits by the user and changes from the effect go into one list, so a test sees their common
// order and notices a report that comes twice.
struct Panel : ZPluginParameters {
  using ZPluginParameters::ZPluginParameters;
  void OnParameterEdited(int index, double) override { reported.push_back(index); }
  void OnParameterChanged(int index) override { reported.push_back(index); }
  std::vector<int> reported;
};

// Members are destroyed in reverse order, so the window and its panel go before the host that owns
// the effect. Keep `host` first, as `effect` is a reference into it.
struct ParameterPanel : GuiTest {
  void Build() {
    window.TopLevel.InitializeWindow(nullptr, "Effect", false, {100, 100}, {700, 320});
    window.SetClientControl(&panel);
    panel.CreateParameterControls(&host, ZEditorMode::Sliders);
    Show(window);
  }
  ZControl& Get(const std::string& path) { return Find(panel, path); }

  ZAudioEffectPluginHost host{"MadeUp", &ServeEffectInterface<MadeUpEffect>};
  MadeUpEffect& effect = static_cast<MadeUpEffect&>(host.GetPlugin());
  ZWindow window;
  Panel& panel = window.Add<Panel>("panel");
};

TEST_F(ParameterPanel, EveryKindOfControlEditsItsRecord) {
  Build();
  EXPECT_EQ(Get("Amount").Help, "Help.<p><range>Range: 0.000000 to 1.000000, default 0.500000</range>");
  EXPECT_EQ(panel.FindControl("Secret"), nullptr);
  EXPECT_NO_THROW(Find<ZCheckBox>(panel, "Early")) << "there is no caption for it yet";

  Find<ZTracker>(panel, "Amount").SetNormalizedValue(0.5);
  // 99 lies above the maximum of 8 and must end up as 8.
  Find<ZSwitcher>(panel, "Voices").EnterValueText("99");
  Click(Get("Early"));
  Click(Get("Group3/Shape"));
  Click(Get("Group3/Solo"));
  Click(Get("Group3/Invert"));
  // Range starts at the first of three shapes, so one step back wraps around to index 2.
  Find<ZSwitcher>(panel, "Group7/Range").StepBy(-1);
  Click(Get("Title"));
  Type("!");
  Click(Get("Button10"));

  const std::pair<Record, double> values[] = {{Amount, 0.25}, {Voices, 8}, {Early, 1}, {Shape, 1},
                                              {Solo, 1},      {Invert, 1}, {Range, 2}};
  for (const auto& [record, value] : values) EXPECT_EQ(effect.records[record].Get(), value) << record;
  EXPECT_EQ(effect.records[Title].text, "old!");
  EXPECT_EQ(effect.actions, std::vector<int>{Clear});
  // Clear is absent because its button runs an action and sets no value.
  EXPECT_EQ(effect.applied, (std::vector<int>{Amount, Voices, Early, Shape, Solo, Invert, Range, Title}));
  effect.applied.pop_back();  // no host knows a text
  EXPECT_EQ(panel.reported, effect.applied);
}

TEST_F(ParameterPanel, GroupsShareARowAndFollowTheirSwitch) {
  Build();
  EXPECT_EQ(Get("Group3").AbsPos.y, Get("Group7").AbsPos.y);
  Click(Get("Group3/enable"));
  EXPECT_FALSE(effect.filterOn);
  EXPECT_FALSE(Get("Shape").IsEnabledInTree());
  EXPECT_EQ(panel.reported, std::vector<int>{Filter});
  // Writing the member tells nobody, so the control has to be updated by hand before the group's
  // contents are enabled again.
  effect.filterOn = true;
  panel.UpdateParameterControl(Filter);
  EXPECT_TRUE(Get("Shape").IsEnabledInTree());

  // Both records ask to be collapsable, but the groups share a row: here Group7 does the folding
  // and takes Group3 with it.
  EXPECT_FALSE(Get("Group3").Collapsable);
  Get("Group7").SetCollapsed(true);
  EXPECT_TRUE(Get("Group3").IsCollapsed());
}

TEST_F(ParameterPanel, ChangesOnTheAudioThreadArriveOnceWithTheTick) {
  Build();
  // The focus is put on a control that is about to be disabled, to see that it does not stay
  // there.
  Get("Voices").SetFocus();
  // Two values are set before any tick, so the panel must show the last one, 0.2, and report
  // Amount once. The join ends all writing before the clock advances.
  std::thread([&] {
    for (double value : {0.1, 0.2}) {
      effect.records[Amount].Set(value);
      effect.NotifyParameterChanged(Amount);
    }
    effect.records[Voices].appearance.enabled = effect.records[Solo].appearance.enabled = false;
    effect.NotifyParametersRead();
  }).join();
  Advance(ZGuiTimer::TickMilliseconds);
  EXPECT_EQ(GetShownText(Get("Amount")), "0.200000");
  EXPECT_EQ(panel.reported, std::vector<int>{Amount});
  EXPECT_FALSE(Get("Voices").IsEnabled() || Get("VoicesLabel").IsEnabled() || Get("Solo").IsEnabled());
  EXPECT_FALSE(Get("Voices").HasFocus());
}

TEST_F(ParameterPanel, AdvancedWindowStaysInStepAndReportsThroughTheMainPanel) {
  // Amount is shown in both views, Voices in the advanced one alone and Early in the standard one
  // alone.
  effect.records[Amount].appearance.standardView = effect.records[Amount].appearance.advancedView = true;
  effect.records[Voices].appearance.advancedView = true;
  effect.records[Early].appearance.standardView = true;
  Build();
  Click(Get("AdvancedButton"));
  ZControl* const advanced = FindWindow("Advanced settings");
  ASSERT_EQ(advanced, panel.GetAdvancedWindow());
  EXPECT_TRUE(advanced->FindControl("Voices") && !panel.FindControl("Voices"));
  EXPECT_TRUE(panel.FindControl("Early") && !advanced->FindControl("Early"));
  EXPECT_TRUE(advanced->TopLevel.IsActive());
  for (const char* name : {"Amount", "Voices"}) {
    // A control that is cut off would have a visible height below its full height.
    const ZControl& control = Find(*advanced, name);
    EXPECT_GT(control.Size.y, 10);
    EXPECT_EQ(control.VisibleRect.Height(), control.Size.y) << name;
  }

  // The edit is made in the second window, yet the control in the main panel must follow and the
  // main panel must report it, once.
  Find<ZTracker>(*advanced, "Amount").SetNormalizedValue(1);
  Settle();
  EXPECT_EQ(GetShownText(Get("Amount")), "1.000000");
  EXPECT_EQ(panel.reported, std::vector<int>{Amount});

  // The first call removes the controls and says so; the second finds nothing to remove.
  EXPECT_TRUE(panel.Clear());
  EXPECT_FALSE(panel.Clear());
  EXPECT_EQ(effect.closings, std::vector{true}) << "told once, before its controls die";
  EXPECT_EQ(FindWindow("Advanced settings"), nullptr);
}

TEST_F(ParameterPanel, SplitPanelsGiveTheEffectContainersOfItsOwn) {
  Build();
  EXPECT_EQ(effect.area.user, &Get("fillcontainer"));
  EXPECT_EQ(effect.area.right, nullptr);
  for (bool twoColumns : {false, true})
    for (bool priority : {false, true}) {
      // The layout is read when controls are created, so each combination passes through a call
      // without a host before it is built.
      panel.CreateParameterControls(nullptr, ZEditorMode::Sliders);
      effect.information.panel = {.split = true, .rightColumnPriority = priority, .twoColumns = twoColumns};
      panel.CreateParameterControls(&host, ZEditorMode::Sliders);
      EXPECT_EQ(effect.area.user, &Get(twoColumns ? "left/user" : "user"));
      EXPECT_EQ(effect.area.right, &Get("right"));
      ZControl& standard = Get("standard");
      EXPECT_TRUE(standard.FindControl("Amount"));
      // The effect's own area lies below the standard controls and the right one beside them, in
      // all four combinations.
      EXPECT_GE(effect.area.user->AbsPos.y, standard.AbsPos.y + standard.Size.y);
      EXPECT_GE(effect.area.right->AbsPos.x, standard.AbsPos.x + standard.Size.x);
    }
}

// A move counts places and is limited to the list, so INT_MAX leads to the end and -9 to the
// start. With {2, 1, 0}, record 0 goes two places to the end and record 1 goes one place past
// record 2, which gives 2, 1, 0.
TEST(DisplayOrder, MovesEachRecordOnceAndStopsAtTheEnds) {
  const struct {
    std::vector<int> moves, expected;
  } cases[] = {{{0, 0, 0}, {0, 1, 2}},  {{1, 0, 0}, {1, 0, 2}}, {{INT_MAX, 0, 0}, {1, 2, 0}},
               {{0, 0, -9}, {2, 0, 1}}, {{2, 1, 0}, {2, 1, 0}}, {{0, 0, 5}, {0, 1, 2}}};
  for (const auto& c : cases) {
    std::vector<ZParameterRecord> records(c.moves.size());
    for (size_t i = 0; i < records.size(); i++) records[i].appearance.placements[1].move = c.moves[i];
    EXPECT_EQ(GetDisplayOrder(records, ZEditorMode::Knobs), c.expected) << testing::PrintToString(c.moves);
  }
}

TEST_F(ParameterPanel, GroupPresetsHoldTheirGroupAlone) {
  ZPresetManagerPluginGroupBase presets;
  presets.Setup(GetHome().GetPath(""), "Filter", effect, Filter);
  Build();
  // The value is written past the panel, so `reported` stays empty until the preset is loaded.
  effect.records[Shape].value = 2;
  Click(Get("Group3/presetbutton"));
  InModal([&](ZControl&) { Key(ZKeyCode::Enter); });
  Click(Find(*FindWindow("Filterpresets"), "listbox/add"));

  effect.records[Shape].value = effect.records[Range].value = 1;
  // With Ctrl the button loads a preset at once instead of opening the list, and the one just
  // saved is the only choice.
  Click(Get("Group3/presetbutton"), ZKeys::Ctrl);
  EXPECT_EQ(effect.records[Shape].Index(), 2);
  EXPECT_EQ(effect.records[Range].Index(), 1);
  // Loading reports the whole group, unchanged members included, but not Range, which belongs to
  // the next group.
  EXPECT_EQ(panel.reported, (std::vector<int>{Filter, Shape, Solo, Invert}));
}

}  // namespace
