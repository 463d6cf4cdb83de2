// What holds for every window of modulators, multiparameters and MIDI: opening it changes nothing, it shows a load, and
// a repaint of any part fits the rest.

#include <random>

#include "core/xml/xml_item.h"
#include "editor/host/embedded_editor.h"
#include "editor/modulation/midi_settings.h"
#include "editor/product/brenvik_editor.h"
#include "gui/base/caption_button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/tab_set.h"
#include "product/product.h"
#include "tests/editor/modulation/each_control.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/settings.h"

namespace {

using Plugin = ZTarnwellAudioEffectPlugin;

/// The state, and the host parameters too: the state leaves out those that are not in use.
std::vector<std::string> Describe(Plugin& plugin) {
  // The hash shrinks the whole state to one short line, so a failed comparison stays readable. The
  // parameters follow with their names, and those lines say what has changed.
  std::vector<std::string> lines{std::to_string(std::hash<std::string>()(Save(plugin).ToHexText(false).ToUTF8()))};
  for (int i = 0; i < plugin.GetIdentifierCount(); i++)
    lines.push_back(plugin.GetParameterID(i).ToUTF8() + " = " + std::to_string(plugin.GetParameter(i)));
  return lines;
}

// Gives the new lines that were not there before, whatever their order. If "X = 0.250000" has
// become "X = 0.500000", the result holds the second line; an empty result means that nothing has
// changed.
std::vector<std::string> ChangesSince(const std::vector<std::string>& before, Plugin& plugin) {
  std::vector<std::string> changed = Describe(plugin);
  std::erase_if(changed, [&](const std::string& line) { return std::ranges::count(before, line) > 0; });
  return changed;
}

/// Moves every parameter to a place between the steps of its control.
void Scramble(Plugin& plugin, unsigned seed) {
  // A fixed seed gives the same values in each run, and different seeds give two instances
  // different settings.
  std::mt19937 random(seed);
  // 100003 is prime, so apart from 0 no value falls on a simple fraction: the nearest below one
  // half is 50001 / 100003, about 0.499995. The results run from 0 to just under 1.
  for (int i = 0; i < plugin.GetIdentifierCount(); i++) plugin.SetParameter(i, random() % 100003 / 100003.0);
}

/// The way to a window: the button in the editor, the modes that the model has, and the button in the first window.
struct Way {
  // Without an editorButton the way leads to the MIDI settings, which the editor opens itself.
  // Without a button the first window is already the one to test.
  const char *name, *editorButton, *button = nullptr;
  ZLFOMode mode = ZLFOMode::Normal;
  bool alternative = false;  // harmonics, drawn ADSR shapes, banks
};
// GoogleTest finds this by its name and prints the parameter with it; otherwise a failure would
// show the bytes of the struct.
void PrintTo(const Way& way, std::ostream* out) {
  *out << way.name;
}
const Way Ways[] = {{"Oscillator", "lfo0"},
                    {"Harmonics", "lfo0", nullptr, ZLFOMode::Normal, true},
                    {"Follower", "lfo0", nullptr, ZLFOMode::Follower},
                    {"Envelope", "lfo0", nullptr, ZLFOMode::Envelope},
                    {"DrawnEnvelope", "lfo0", nullptr, ZLFOMode::Envelope, true},
                    {"Random", "lfo0", nullptr, ZLFOMode::Random},
                    {"Pitch", "lfo0", nullptr, ZLFOMode::Pitch},
                    {"AdvancedShape", "lfo0", "Trackers/Advanced"},
                    {"Steps", "lfo0", "Trackers/edit"},
                    {"HarmonicsGenerator", "lfo0", "ModeHarmonics/Generator", ZLFOMode::Normal, true},
                    {"Detector", "lfo0", "Follower/Advanced", ZLFOMode::Follower},
                    {"MultiParameter", "multiparam0"},
                    {"Banks", "multiparam0", nullptr, ZLFOMode::Normal, true},
                    {"MIDI", nullptr}};

struct EveryWindow : EditorTest, testing::WithParamInterface<Way> {
  // Writes to the model directly and is called before Open, so the window comes up in the wanted
  // mode. The alternative is applied to the signal, the envelope and the multiparameter at once,
  // and the window under test shows the one that concerns it.
  void SetModes(Plugin& instance) {
    const Way& way = GetParam();
    ZLFO& modulator = instance.Modulators[0];
    modulator.Mode = way.mode;
    modulator.Signal.Mode = way.alternative ? ZSignalGeneratorMode::Harmonics : ZSignalGeneratorMode::Normal;
    modulator.MIDIEnvelope.SetCustomShape(way.alternative);
    instance.MultiParameters[0].Mode = way.alternative ? ZMultiParameterMode::Banks : ZMultiParameterMode::Normal;
  }

  ZControl& Open(ZShellEditor& editor) {
    const Way& way = GetParam();
    // The window that opens is recognized by being the active one, so the editor has to be active
    // first. Another instance may have left its own window in front.
    editor.TopLevel.ActivateWindow();
    if (way.editorButton)
      Click({Find(editor, way.editorButton), {60, 8}});
    else
      editor.GetControllerEditor().Open();
    Tick();
    // Looked up in the window that the first click has opened, not in the editor.
    ZControl* button = way.button ? &Find(*GetActiveWindow(), way.button) : nullptr;
    if (button && button->Name == "edit") {  // the second of that name; the first opens a modal window
      for (ZControl* other : button->Parent->Children)
        if (other->Name == "edit") button = other;
    }
    if (button) Click(*button);
    Tick();
    // Returning the editor here would let the tests pass on the wrong window.
    if (GetActiveWindow() == &editor) throw std::runtime_error("The window did not open");
    return *GetActiveWindow();
  }

  /// Changes the settings that are no host parameters.
  void FlipSwitches(ZControl& window) {
    // The controls are collected first and clicked afterwards, because a click may remove controls
    // while the walk goes through their parents' lists. A reference becomes empty when its control
    // is gone.
    std::vector<ZControlRef<>> switches;
    ForEachControl(window, [&](ZControl& control) {
      for (const auto& button : control.CaptionButtons)
        if (button->Switch && button->Button && button->Name != "CustomShape")
          switches.emplace_back(button->Button.Get());
      if (dynamic_cast<ZCheckBox*>(&control)) switches.emplace_back(&control);
    });
    // Asked again before each click, since an earlier switch may have hidden or removed this one.
    for (const auto& control : switches)
      if (control && control->IsShowing()) Click(*control.Get());
  }
};
// The names of the ways become part of the test names, so they have to be unique and consist of
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, EveryWindow, testing::ValuesIn(Ways), [](const auto& test) { return test.param.name; });

TEST_P(EveryWindow, OpeningChangesNothingInThisInstanceOrAnother) {
  // The first instance leaves its window states behind, and keeps the windows open.
  Scramble(plugin, 1);
  SetModes(plugin);
  FlipSwitches(Open(Editor()));
  CloseEditor();
  const auto first = Describe(plugin);
  // Drops the edits made by the preparation, so that the last check hears only of those that
  // opening the window causes.
  TakeEditedNames();
  OpenEditor();
  Open(Editor());

  // Declared before the plugin that gets a pointer to it, so it is destroyed after that plugin.
  RecordingHost otherHost;
  const std::unique_ptr<ZAudioPlugin> owned(CreatePluginObject());
  auto& other = static_cast<Plugin&>(*owned);
  other.SetHost(&otherHost);
  // Another seed than in the first instance: a setting that leaked from there would differ from
  // the values here and show up as a change.
  Scramble(other, 2);
  SetModes(other);
  const auto second = Describe(other);
  otherHost.TakeEdits();
  const auto otherEditor = CreateBrenvikEditor(other);
  ASSERT_TRUE(otherEditor->Open(0x5000000));
  Open(static_cast<ZShellEditor&>(*static_cast<ZThreadedEditor&>(*otherEditor).GetWindow()));
  // Closed before the comparison, so that a value written on closing is found too.
  otherEditor->Close();
  Settle();

  EXPECT_EQ(ChangesSince(first, plugin), Names{});
  EXPECT_EQ(ChangesSince(second, other), Names{});
  EXPECT_EQ(TakeEditedNames(), Names{});
  EXPECT_TRUE(otherHost.TakeEdits().empty());
}

TEST_P(EveryWindow, LoadsAndAutomationLeaveNothingStaleOnTheScreen) {
  SetModes(plugin);
  // Saved after the modes are set, so that loading it keeps the mode for which the window was
  // opened.
  const ZXMLItem fresh = Save(plugin);
  ZControl& window = Open(Editor());
  // Takes a picture of the window as it came up to date by itself, then makes all its controls
  // refresh and repaint and takes another. A control that looks different in the second picture
  // was stale.
  const auto expectCurrent = [&](const char* after) {
    // Four ticks of the interface's timer are all the time that the window gets to follow the
    // model.
    Advance(4 * ZGuiTimer::TickMilliseconds);
    const ZBitmap shown = GetPixels(window);
    ForEachControl(window, [](ZControl& control) {
      control.Actualise();
      control.Invalidate();
    });
    Settle();
    const ZBitmap current = GetPixels(window);
    std::string stale;
    // Compares controls without children, so that a difference is reported by the name of the
    // smallest part. The ranges are cut to the picture: a control at y = -5 with a height of 20 is
    // compared in rows 0 to 14. The first pixel that differs settles the matter for a control.
    ForEachControl(window, [&](ZControl& control) {
      if (!control.Children.empty() || !control.IsShowing()) return;
      const ZPoint at = control.AbsPos;
      for (int y = std::max(at.y, 0); y < std::min(at.y + control.Size.y, shown.GetHeight()); y++)
        for (int x = std::max(at.x, 0); x < std::min(at.x + control.Size.x, shown.GetWidth()); x++)
          if (shown.GetRow(y)[x] != current.GetRow(y)[x])
            return void(stale += " " + control.Parent->Name.ToUTF8() + "/" + control.Name.ToUTF8());
    });
    EXPECT_EQ(stale, "") << "after " << after;
  };

  Scramble(plugin, 3);
  expectCurrent("automation");
  FlipSwitches(window);
  // These two are set in the model without a click, so the window can learn of them only through
  // the load.
  plugin.MultiParameters[0].BankCount = 3;
  plugin.Modulators[0].PhaseSyncGroup = 2;
  const ZXMLItem edited = Save(plugin);
  // The plugin holds the edited settings before the first load. The order therefore shows a change
  // in both directions: edited to fresh, fresh to edited, and back.
  for (const ZXMLItem& state : {fresh, edited, fresh}) {
    Load(plugin, state);
    expectCurrent("a load");
  }
}

TEST_P(EveryWindow, EachTabStopShowsThatItHasTheFocus) {
  constexpr int LeastDifference = 30;  // out of 255
  SetModes(plugin);
  ZControl& window = Open(Editor());
  // The strongest channel decides: from (100, 100, 100) to (100, 130, 100) counts, to (100, 129,
  // 100) does not.
  const auto differs = [](ZColor a, ZColor b) {
    return std::max({std::abs(a.red - b.red), std::abs(a.green - b.green), std::abs(a.blue - b.blue)}) >=
           LeastDifference;
  };
  std::set<const ZControl*> stops;
  for (;;) {
    Key(ZKeyCode::Tab);
    ZControl& focused = *window.TopLevel.GetFocusedControl();
    // Tab goes round in a circle, so the walk is complete when it comes to a control that it has
    // seen before.
    if (!stops.insert(&focused).second) break;
    const ZBitmap with = GetPixels(focused);
    // Steps back and forth to get a picture of the same control without the focus. The ASSERT
    // below makes sure that the walk goes on from where it was.
    Key(ZKeyCode::Tab, ZKeys::Shift);
    const ZBitmap without = GetPixels(focused);
    Key(ZKeyCode::Tab);
    ASSERT_EQ(window.TopLevel.GetFocusedControl(), &focused);
    int changed = 0;
    for (int y = 0; y < with.GetHeight(); y++)
      for (int x = 0; x < with.GetWidth(); x++) changed += differs(with.GetRow(y)[x], without.GetRow(y)[x]);
    EXPECT_GT(changed, 10) << focused.Parent->Name.ToUTF8() << "/" << focused.Name.ToUTF8();
  }
  // A window in which Tab hardly moves would otherwise pass after checking next to nothing.
  EXPECT_GT(stops.size(), 3u);
}

TEST_P(EveryWindow, RepaintingPartsChangesNoPixel) {
  Scramble(plugin, 4);
  SetModes(plugin);
  ZControl& window = Open(Editor());
  std::mt19937 random(1);
  // The cast gives both pointers the same type, as the braced list requires.
  for (ZControl* painted : {&window, static_cast<ZControl*>(&Editor())}) {
    painted->Invalidate();
    Settle();
    const ZBitmap whole = GetPixels(*painted);
    for (int i = 0; i < 50; i++) {
      const int x = static_cast<int>(random() % whole.GetWidth()), y = static_cast<int>(random() % whole.GetHeight());
      // Rectangles may reach past the edge: one that starts in the last column extends 69 pixels
      // beyond it. This has to be harmless too.
      painted->InvalidateRectangle({x, y, x + 70, y + 40});
      Settle();
    }
    EXPECT_TRUE(GetPixels(*painted).GetPixels() == whole.GetPixels()) << painted->Name.ToUTF8();
  }
}

}  // namespace
