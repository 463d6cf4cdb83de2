// Every type of preset is saved and loaded from its own button or menu.

#include "editor/analyzer/analyzer_window.h"
#include "editor/colors/color_editor.h"
#include "editor/colors/style_window.h"
#include "editor/equalizer/areas_window.h"
#include "editor/modulation/midi_settings.h"
#include "editor/shapes/envelope_editor.h"
#include "editor/shapes/step_sequencer_editor.h"
#include "gui/base/window_system.h"
#include "gui/styles/textured_style.h"
#include "gui/widgets/tab_set.h"
#include "plugin/equalizer/areas.h"
#include "tests/support/editor/editor_test.h"

namespace {

// A test supplies three things: how to open the presets, how to read the object and how to spoil
// it. The round trip is the same for all types.
struct PresetTypes : EditorTest {
  // Flags that can be combined. Named means that a dialog asks for a name before the preset window
  // is used; Menu means that, once a preset exists, the button offers a menu to load from. Picture
  // is zero and stands for neither.
  enum Form { Named = 1, Menu = 2, Picture = 0 };

  /// Saves the object, calls `change`, and loads the preset: `read` must answer as at first. `open` clicks the button.
  template <class Read>
  void ExpectRoundTrip(const char* typeName, int form, const std::function<void()>& open, Read read,
                       const std::function<void()>& change) {
    SCOPED_TRACE(typeName);
    // Looked up at each use, and a missing window throws, so the test ends with the type's name
    // instead of using a null pointer.
    const auto window = [&]() -> ZControl& {
      ZControl* const found = FindWindow(ZString(typeName) + "presets");
      if (!found) throw std::runtime_error(std::string("No preset window of ") + typeName);
      return *found;
    };
    Tick();
    const auto saved = read();
    open();
    if (form & Named) InModal([&](ZControl&) { Key(ZKeyCode::Enter); });
    Click(Find(window(), "listbox/add"));

    change();
    Tick();
    // Without this check a `change` that does nothing would let the last comparison succeed even
    // if no preset were loaded.
    ASSERT_FALSE(read() == saved);
    // The answer is queued before the click that brings up the menu. Choosing there loads the
    // preset, so the list below is used only for types without a menu.
    if (form & Menu) InModal([&](ZControl& menu) { Click({menu, {20, 10}}); });
    open();
    if (!(form & Menu)) {
      Click(Find(window(), "listbox/load"));
      Click(Find(window(), "closebutton"));
    }
    Tick();
    EXPECT_TRUE(read() == saved);
  }
  // For objects whose preset button lies inside `carrier`. The click runs twice, once to save and
  // once to load.
  template <class Read>
  void ExpectRoundTrip(const char* typeName, int form, ZControl& carrier, Read read,
                       const std::function<void()>& change) {
    ExpectRoundTrip(
        typeName, form, [&] { Click(Find(carrier, "presetbutton")); }, read, change);
  }

  /// Shows a control with a caption bar in a window of its own.
  template <class T, class... Arguments>
  T& ShowAlone(ZWindow& window, Arguments&&... arguments) {
    auto& control = window.Add<T>("edited", std::forward<Arguments>(arguments)...);
    control.SetControlType(ZControlType::Panel);
    control.SetCaption("Edited");
    window.SetClientControl(&control);
    Show(window, {600, 400});
    return control;
  }
};

TEST_F(PresetTypes, Color) {
  ZWindow window;
  auto& editor = ShowAlone<ZColorEditor>(window, ZColor(10, 20, 30, 40));
  ExpectRoundTrip(
      "zcolor", Picture, editor, [&] { return editor.GetEditedColor(); }, [&] { editor.SetColor(ZColor()); });
}

TEST_F(PresetTypes, Style) {
  // This is the shared default style, not a copy, so the load at the end also puts back the main
  // colors for whatever runs later. The cast throws if the default style is of another type.
  auto& style = dynamic_cast<ZTexturedStyle&>(DefaultStyle());
  ZTexturedStyleConfiguration window(&Editor(), style);
  Show(window);
  ZXMLItem other("preset");
  other.SetAttribute("value1", "123456");
  ExpectRoundTrip(
      "zbasestyleconfiguration", Picture, window, [&] { return style.GetMainColors(); },
      [&] { window.PresetManager.LoadPresetData(other); });
}

TEST_F(PresetTypes, Envelope) {
  ZEnvelope curve;
  // The value at 0 identifies the curve: 0.25 when saved, 1 after the change.
  ResetCurveToLine(curve, 0.25, 1);
  ZWindow window;
  auto& editor = ShowAlone<ZEnvelopeEditorControl>(window, SharedEnvelope(curve, nullptr));
  ExpectRoundTrip(
      "zenvelope", Picture, editor, [&] { return curve.GetValueAt(0); }, [&] { ResetCurveToLine(curve, 1, 0); });

  // One file holds the curves of all graphs: the arrows and chance leave those of other ranges alone.
  ZEnvelope wide;
  wide.MinX = wide.MinY = -1;
  ResetCurveToLine(wide, -1, 1);
  ZWindow wideWindow;
  auto& wideEditor = ShowAlone<ZEnvelopeEditorControl>(wideWindow, SharedEnvelope(wide, nullptr));
  // The preset on file was saved from the curve above, whose range differs, so neither the arrows
  // nor the Ctrl click may find anything to load here.
  const ZEnvelope drawn = wide;
  for (const char* button : {"presetnext", "presetprevious"}) Click(Find(wideEditor, button));
  Click(Find(wideEditor, "presetbutton"), ZKeys::Ctrl);
  Tick();
  EXPECT_EQ(wide, drawn);
}

// The preset window must not outlive the editor it was opened from, and a new editor must be able
// to open it again.
TEST_F(PresetTypes, ClosingTheEditorEndsThePresetWindow) {
  Click(Get("presetbutton"));
  ASSERT_TRUE(FindWindow("Brenvikpresets"));
  CloseEditor();
  EXPECT_FALSE(FindWindow("Brenvikpresets"));
  OpenEditor();
  Click(Get("presetbutton"));
  EXPECT_TRUE(FindWindow("Brenvikpresets"));
}

TEST_F(PresetTypes, StepSequence) {
  ZStepSequence steps{.Values = {0.5f}};
  ZStepSequencerEditor window(&Editor(), "steps", steps, {});
  Show(window);
  // The change replaces the whole sequence, so 0.5 is lost along with the count, and the
  // comparison covers the complete object.
  ExpectRoundTrip(
      "ZStepSequence", Named, window, [&] { return steps; }, [&] { steps = {.Count = 3}; });
}

TEST_F(PresetTypes, Areas) {
  ZAreas areas;
  areas.rowHeight = 33;
  ZAreasWindow window(&Editor(), areas, GetHome().GetPath(""));
  Show(window);
  ExpectRoundTrip(
      "ZEqualizerAreasEditor", Named, window, [&] { return areas.rowHeight; }, [&] { areas.rowHeight = 5; });
}

TEST_F(PresetTypes, AreasFromTheMenuOfTheirButton) {
  // The inner lambda runs later, when the menu is up and `choose` has returned, so it takes `row`
  // by copy.
  const auto choose = [&](const char* row) { InModal([=, this](ZControl&) { ChooseFromMenu(row); }); };
  const auto acceptName = [&] { InModal([&](ZControl&) { Key(ZKeyCode::Enter); }); };
  // After the check, 5 is entered and accepted. The next preset then has to bring its own height,
  // as one left over from the previous round would show up as 5.
  const auto rowHeightIsShown = [&](const char* text) {
    InModal([=, this](ZControl& window) {
      EXPECT_EQ(TextOf(Find(window, "RowHeight")), text);
      TypeValue(Find(window, "RowHeight"), "5");
      Click(Find(window, "okbutton"));
    });
  };
  // There is a menu once there is a file.
  InModal([&](ZControl& window) {
    // The preset is saved while the row height is still the initial 20, under the proposed name
    // "Preset 1". Only then is 33 entered and accepted, which the menu's Add stores as "Tall"
    // below.
    Click(Find(window, "presetbutton"));
    acceptName();
    Click(Find(*FindWindow("ZEqualizerAreasEditorpresets"), "listbox/add"));
    TypeValue(Find(window, "RowHeight"), "33");
    Click(Find(window, "okbutton"));
  });
  Click(Get("Areas"));

  // Answers are queued in the order in which the menu and the dialog appear; the click on the
  // button afterwards sets them off.
  choose("Add");
  InModal([&](ZControl&) {
    Type("Tall");
    Key(ZKeyCode::Enter);
  });
  Click(Get("Areas"));

  // Each round needs two clicks on the button: one menu to choose the preset, another to open the
  // editor that shows its height.
  for (const auto& [preset, rowHeight] : {std::pair{"Preset 1", "20"}, {"Tall", "33"}}) {
    choose(preset);
    Click(Get("Areas"));
    choose("Edit");
    rowHeightIsShown(rowHeight);
    Click(Get("Areas"));
  }
}

TEST_F(PresetTypes, AnalyzerSettingsGradientAndPrefilter) {
  const auto analyzer = std::make_unique<ZSpectralAnalyzerAdvanced>();
  ZAnalyzerWindow window(&Editor(), *analyzer, {});
  Show(window);
  ExpectRoundTrip(
      "ZSpectralAnalyzer", Named, window, [&] { return analyzer->slope.Get(); }, [&] { analyzer->slope = 1; });
  ExpectRoundTrip(
      "ZValueToColor5", Picture | Menu, Find(window, "SettingsPage/Sonogram"),
      [&] { return analyzer->sonogramColors[2].Get(); }, [&] { analyzer->sonogramColors[2] = ZColor(1, 2, 3); });
  // The prefilter has its button on the second page, so that page is selected before the button is
  // clicked.
  Find<ZTabSet>(window, "Header").SetSelected(1, true);
  ExpectRoundTrip(
      "ZSpectralAnalyzerPrefilter", Named | Menu, Find(window, "Prefiltering"),
      [&] { return analyzer->prefilter.GetValueAt(3); }, [&] { ResetCurveToLine(analyzer->prefilter, -7, -7); });
}

TEST_F(PresetTypes, ModulatorsAndSignalShape) {
  ZLFO& modulator = plugin.Modulators[0];
  const auto read = [&] { return modulator.HiSpeed.Get(); };
  // Flipping the value differs from the saved state whichever it was, so the same lambda serves
  // both the set of modulators and the single one.
  const auto change = [&] { modulator.HiSpeed = !modulator.HiSpeed; };
  const auto openFromMenu = [&] {
    Click(Get("LFOMenu"));
    ChooseFromMenu("Presets");
  };
  ExpectRoundTrip("ZModulators", Named, openFromMenu, read, change);

  Click(Get("lfo0"));
  ZControl* const window = FindWindow("ModulatorEditor1");
  ASSERT_TRUE(window);
  ExpectRoundTrip("ZModulator", Named, *window, read, change);
  ExpectRoundTrip(
      "ZSignalGenerator", Named, Find(*window, "SignalGenerator"), [&] { return modulator.Signal.ShapePosition; },
      [&] {
        // The shape is guarded by the generator's lock, which is held for the write and released
        // when the lambda returns.
        ZSynchronizerGuard hold(modulator.Signal.Lock);
        modulator.Signal.ShapePosition = 2;
      });
}

TEST_F(PresetTypes, MIDIControllers) {
  ControllerEditor window(Editor());
  window.Open();
  Settle();
  auto& controller = plugin.MIDIControllers.Controllers[0];
  controller.Enabled.value = 1;
  // The channel of the first controller stands for the whole set, which is saved and loaded as one
  // preset.
  ExpectRoundTrip(
      "BrenvikControllers", Named, window, [&] { return controller.Channel.Get(); }, [&] { controller.Channel = 7; });
}

}  // namespace
