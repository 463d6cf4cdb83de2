// The signal generator editor and its windows, on a modulator of the real plug-in.

#include "editor/shapes/signal_generator_editor.h"

#include <complex>
#include <filesystem>
#include <numbers>

#include "core/io/path_text.h"
#include "editor/shapes/signal_generator_viewer.h"
#include "gui/base/style.h"
#include "gui/files/file_dialog.h"
#include "gui/graphs/axis_renderer.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "tests/audio/file_bytes.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/failure_message.h"
#include "tests/support/xml_text.h"

namespace {

constexpr double TwoPi = 2 * std::numbers::pi;

// Shows an editor on the signal of the plug-in's first modulator. That signal outlives the
// windows, so a test can close one, change the signal and open the next on it.
class GeneratorEditor : public EditorTest {
 protected:
  // Used as indices into the first layout of the editor, so the order must be that of its buttons.
  enum ModeButton { Shape, Convert, Harmonics };

  GeneratorEditor() { Open(); }

  // Replaces the window and the editor in it; references that Part returned before are no longer
  // valid. The editor is attached to its modulator before the events are connected and the window
  // is shown.
  void Open(ZValueControlKind kind = ZValueControlKind::Tracker) {
    if (window) window->TopLevel.HideWindow();
    window = std::make_unique<ZWindow>("Generator");
    editor = &window->Add<ZSignalGeneratorEditor>("Signal", signal, &plugin.SignalPresets[0], kind);
    editor->SetControlType(ZControlType::Panel);
    editor->SetCaption("Modulator shape");
    editor->AttachTo(plugin.Modulators[0].signalEditor);
    plugin.ConnectEvents();
    window->SetClientControl(editor);
    Show(*window, {560, 320});
  }
  template <class T = ZControl>
  T& Part(const std::string& path) {
    return Find<T>(*editor, path);
  }
  ZButton& Mode(ModeButton button) { return dynamic_cast<ZButton&>(*editor->Layouts[0]->GetControls()[button]); }
  ZControl& EditButton(int index) {
    // Both buttons are named "edit", so a path cannot tell them apart. This is a copy of the list,
    // and erasing from it leaves the panel as it is. Index 0 opens the envelope, index 1 the
    // steps.
    std::vector<ZControl*> buttons = Part("Trackers").Children;
    std::erase_if(buttons, [](ZControl* child) { return child->Name != "edit"; });
    return *buttons.at(index);
  }
  ZControl& OpenAdvanced() {
    Click(Part("Advanced"));
    return *FindWindow("AdvancedShapeEditor");
  }
  ZControl& OpenHarmonicsGenerator() {
    Click(Mode(Harmonics));
    Click(Part("ModeHarmonics/Generator"));
    return *FindWindow("ZSignalGeneratorHarmonicsGenerator");
  }
  // Expects the first graph of the control to be the one that is meant.
  static Spot At(ZControl& control, double x, double y) {
    auto& graph = dynamic_cast<ZGraphEditor&>(control);
    return {graph, graph.GetGraphs()[0]->GetMapping(graph).ToNearestPixel({x, y})};
  }
  void Load(const std::string& settings) {
    ZXMLItem item = ParseXml(settings);
    signal.ReadXml(item);
    // The editor takes over a changed signal at its tick, so without this the controls would still
    // show the old settings.
    Tick();
  }

  /// 250 Hz with its third harmonic at half the amplitude.
  ZString WriteTone(const std::string& name, int length) {
    std::vector<float> samples;
    // 192 samples a period at 48000 Hz make 250 Hz, so a length of 192 is exactly one period and
    // 48000 is 250 of them.
    for (int i = 0; i < length; i++)
      samples.push_back(float(0.5 * std::sin(TwoPi * i / 192) + 0.25 * std::sin(3 * TwoPi * i / 192)));
    return GetHome().Write(name, FloatWav(48000, samples));
  }
  // Like InModal, this has to be called before the action that opens the box, as that action does
  // not return until the box is closed.
  void AwaitProgress() {
    InModal(
        [this](ZControl& box) { EXPECT_TRUE(WaitUntil([&] { return box.TopLevel.ModalResult != ZResult::None; })); });
  }
  // Prepares the answers to two boxes, the file dialog and then the progress. The click that opens
  // the dialog follows in the test.
  void ChooseFile(const char* name) {
    InModal([this, name](ZControl& box) {
      auto& dialog = dynamic_cast<ZFileDialog&>(box);
      dialog.SetPath(GetHome().GetPath(""), true);
      dialog.SetFileName(name, true);
      Click(Find(dialog, "ok"));
    });
    AwaitProgress();
  }

  // A copy, so that waves from before and after a change can be compared.
  SharedGenerator::Table Wave() { return SharedGenerator(signal).CopyTable(); }
  /// Of the rendered wave.
  double Amplitude(int harmonic) {
    std::complex<double> sum;
    // One term of a Fourier transform over 1024 samples of a period. A sine of amplitude 0.5 sums
    // up to 0.5 * 1024 / 2 = 256, and dividing by 512 gives 0.5 again, whatever its phase.
    for (int i = 0; i < 1024; i++) sum += std::polar(1.0, TwoPi * harmonic * i / 1024) * signal.GetValue(i / 1024.0);
    return std::abs(sum) / 512;
  }
  // Takes the names out of the list, so a second call sees only what was edited since the first.
  bool WasEdited(const std::string& name) { return std::ranges::count(TakeEditedNames(), name) > 0; }

  // Refers into the plug-in of the base class, which is destroyed after the window declared below.
  ZSignalGenerator& signal = plugin.Modulators[0].Signal;
  std::unique_ptr<ZWindow> window;
  ZSignalGeneratorEditor* editor = nullptr;
};

TEST_F(GeneratorEditor, ValuesGoBothWaysBetweenEditorAndHost) {
  const auto sine = Wave();
  TypeValue(Part("StepDepth"), "40");
  EXPECT_DOUBLE_EQ(signal.StepDepth, 0.4);
  EXPECT_NE(Wave(), sine);
  EXPECT_EQ(TakeEditedNames(), Names{"LFO 1 - Shape - Step sequencer"});

  const ZBitmap picture = GetPixels(Part("Viewer"));
  Automate("LFO 1 - Shape - Shape", "Rectangle");
  EXPECT_EQ(TextOf(Part("Shape")), "Rectangle");
  EXPECT_NE(GetPixels(Part("Viewer")).GetPixels(), picture.GetPixels());
  // A value that comes from the host is shown but not reported back as an edit.
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_F(GeneratorEditor, AnEditKeepsWhatWasLoadedUnderIt) {
  Press(Part("Viewer"));
  ZXMLItem item = ParseXml(R"(<Signal Mode="Normal" value="11" Smoothness="0.25"/>)");
  signal.ReadXml(item);
  MoveBy({20, 0}, ZKeys::LeftButton);  // before the editor's next tick
  Release();
  EXPECT_GT(signal.Operations.Phase, 0);
  // The drag may write its phase only. If the editor wrote back everything it still showed, the
  // loaded shape would be lost.
  EXPECT_EQ(signal.ShapePosition, 11);
  EXPECT_EQ(TextOf(Part("Smoothness")), "25.0%");

  Load(R"(<Signal Mode="Harmonics"><Harmonics Count="0"/></Signal>)");
  EXPECT_TRUE(Part("Magnitudes").IsShowing());
  EXPECT_FALSE(Part("Viewer").IsShowing());
  // Showing the bars must not raise a count of zero.
  EXPECT_EQ(signal.Harmonics.Count, 0);
}

TEST_F(GeneratorEditor, OpeningWindowsChangesNothing) {
  // Windows that showed other settings leave their state files behind.
  TypeValue(Part("EnvelopeDepth"), "70");
  ZControl& first = OpenAdvanced();
  Click(Find(first, "Transform/Enabled"));
  TypeValue(Find(first, "Skew"), "30");
  Find<ZGraphEditor>(first, "Transform/Graph").SetView({0, 0.5, 0, 1});
  Click(Find(first, "okbutton"));
  Click(Find(OpenHarmonicsGenerator(), "closebutton"));
  // Hiding the window leaves a state with a transformation, a skew and a zoomed view, which the
  // next windows must not apply to other settings.
  window->TopLevel.HideWindow();

  ZXMLItem item = ParseXml(R"(<Signal Mode="Normal" value="2.345"><Operations HarmonicPhase3="-0.5"/></Signal>)");
  signal.ReadXml(item);
  const auto wave = Wave();
  // Drops the names collected so far, so the check at the end covers only the opening and closing.
  TakeEditedNames();

  Open();
  ZControl& second = OpenAdvanced();
  // The view does come back from the state, while the values below come from the signal.
  EXPECT_NEAR(Find<ZGraphEditor>(second, "Transform/Graph").GetView().MaxX, 0.5, 0.01);
  EXPECT_FALSE(Find<ZButton>(second, "Transform/Enabled").IsSwitched());
  EXPECT_EQ(TextOf(Find(second, "Skew")), "0.00%");
  Click(Find(second, "okbutton"));
  Tick();
  EXPECT_EQ(signal.Mode, ZSignalGeneratorMode::Normal);
  // The position lies between two whole numbers, and a control that rounded it would show here.
  EXPECT_EQ(signal.ShapePosition, 2.345);
  // The list starts with the second harmonic, so the third is at index 1.
  EXPECT_EQ(signal.Operations.HarmonicPhases[1], -0.5);
  EXPECT_FALSE(signal.Operations.TransformEnable);
  EXPECT_EQ(Wave(), wave);
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_F(GeneratorEditor, ViewerShiftsThePhase) {
  ZControl& viewer = Part("Viewer");
  // The full width stands for one period, so a quarter of it gives 0.25, where a sine is at its
  // peak.
  Drag(viewer, {viewer.Size.x / 4, 0}, 0, 1);
  EXPECT_NEAR(signal.Operations.Phase, 0.25, 0.005);
  EXPECT_NEAR(std::abs(signal.GetValue(0)), 1, 0.01);
  EXPECT_EQ(TakeEditedNames(), Names{"LFO 1 - Shape - Transformations - Phase"});
  Advance(1000);
  // One and a half widths would lead past the end of the range, so the phase stops at 1. Each
  // notch of the wheel then takes 0.01.
  Drag(viewer, {viewer.Size.x * 3 / 2, 0}, 0, 6);
  EXPECT_EQ(signal.Operations.Phase, 1);
  Wheel(viewer, -2);
  EXPECT_DOUBLE_EQ(signal.Operations.Phase, 0.98);
  Advance(1000);
  DoubleClick(viewer);
  EXPECT_EQ(signal.Operations.Phase, 0);

  // Without a phase to work on, the viewer ignores the wheel.
  Part<ZSignalGeneratorViewer>("Viewer").Phase.reset();
  Wheel(viewer, 1);
  EXPECT_EQ(signal.Operations.Phase, 0);
}

TEST_F(GeneratorEditor, MenuChoosesAShape) {
  RightClick(Part("Viewer"));
  // A menu that is left without a choice must neither change the shape nor report an edit.
  Key(ZKeyCode::Escape);
  EXPECT_EQ(TextOf(Part("Shape")), "Sine");
  EXPECT_EQ(TakeEditedNames(), Names{});

  RightClick(Part("Viewer"));
  ChooseFromMenu("Rectangle");
  EXPECT_EQ(signal.ShapePosition, 11);
  EXPECT_EQ(TextOf(Part("Shape")), "Rectangle");
  // A rectangle has odd harmonics only, each with 1/n of the amplitude of the first.
  EXPECT_NEAR(Amplitude(3) / Amplitude(1), 1.0 / 3, 0.01);
  EXPECT_TRUE(WasEdited("LFO 1 - Shape - Shape"));

  RightClick(Part("Viewer"));
  ChooseFromMenu("Presets");
  EXPECT_TRUE(plugin.SignalPresets[0].view);
}

TEST_F(GeneratorEditor, LoadedPresetIsShownAndReachesTheHost) {
  Load(R"(<Signal Mode="Normal" value="1"/>)");
  plugin.SignalPresets[0].AddPreset("Triangle");
  Load(R"(<Signal Mode="Harmonics"/>)");
  Click(Part("presetnext"));
  // The preset was stored in the other mode than the one now shown, so the editor has to switch
  // back as well.
  EXPECT_TRUE(Mode(Shape).IsSwitched());
  EXPECT_EQ(TextOf(Part("Shape")), "Triangle");
  EXPECT_TRUE(WasEdited("LFO 1 - Shape - Shape"));
}

TEST_F(GeneratorEditor, DrawnShapeIsRenderedAndCancelRestoresIt) {
  // At full depth the drawn envelope has its effect on the wave; the copy is taken after this, so
  // only the drawing can make a difference.
  TypeValue(Part("EnvelopeDepth"), "100");
  const auto before = Wave();
  for (const bool keep : {false, true}) {
    // The handler is set up first, as the click on the button below runs it while the box is open.
    // The wave has to follow the drag at once, before either button is pressed.
    InModal([&](ZControl& box) {
      Drag(At(Find(box, "graph"), 0.25, 1), {40, 60});
      EXPECT_NE(Wave(), before);
      Click(Find(box, keep ? "okbutton" : "cancelbutton"));
    });
    Click(EditButton(0));
    EXPECT_EQ(Wave() != before, keep);
  }
}

TEST_F(GeneratorEditor, StepsAreRenderedAndReachTheHost) {
  TypeValue(Part("StepDepth"), "100");
  Click(EditButton(1));
  // The middle of the third of eight steps, at half height. The name for the host counts from one.
  Click(At(Find(*FindWindow("StepSequencerEditor"), "graph"), 2.5 / 8, 0.5));
  EXPECT_NEAR(signal.GetValue(2.5 / 8), 0.5, 0.02);
  EXPECT_TRUE(WasEdited("LFO 1 - Shape - Step sequencer - Value 3"));
}

TEST_F(GeneratorEditor, ConvertedShapeIsEditedAsBars) {
  Load(R"(<Signal Mode="Normal" value="11"/>)");
  Click(Mode(Convert));
  EXPECT_TRUE(Mode(Harmonics).IsSwitched());
  EXPECT_FALSE(Mode(Convert).IsEnabled());
  EXPECT_NEAR(Amplitude(3) / Amplitude(1), 1.0 / 3, 0.02);

  // With four harmonics left, the fifth of the rectangle must vanish.
  TypeValue(Part("Count"), "4");
  EXPECT_NEAR(Amplitude(5), 0, 0.001);
  EXPECT_EQ(Part<ZGraphEditor>("Phases").AxisX.Renderer->Labels.size(), 5);
  int changed = -1;
  editor->HarmonicMagnitudeChanged.AddHandler(editor, [&](auto& bar) { changed = bar.item; });
  // The middle of the third bar. A right click clears it, and the event gives its index counted
  // from zero.
  RightClick(At(Part("Magnitudes"), 2.5 / 4, 0.5));
  EXPECT_NEAR(Amplitude(3), 0, 0.001);
  EXPECT_EQ(changed, 2);

  Click(Mode(Shape));
  // The rectangle is still there after the conversion, with the fifth harmonic that the bars had
  // lost.
  EXPECT_NEAR(Amplitude(5) / Amplitude(1), 1.0 / 5, 0.01);
}

TEST_F(GeneratorEditor, AnyNumberOfHarmonicsIsSeenAndEdited) {
  Click(Mode(Harmonics));
  auto& graph = Part<ZGraphEditor>("Magnitudes");
  // The view is a part of the whole range, so its width times the count gives the number of bars
  // in it.
  const auto countShown = [&] { return (graph.GetView().MaxX - graph.GetView().MinX) * signal.Harmonics.Count; };
  // The counts go up and down, so the view has to adapt in both directions.
  for (const char* count : {"256", "16", "200", "32"}) {
    TypeValue(Part("Count"), count);
    Tick();
    // Up to 32 bars must all be in view, with half a bar of tolerance; of more, at least 60 must
    // be.
    EXPECT_GT(countShown(), signal.Harmonics.Count <= 32 ? signal.Harmonics.Count - 0.5 : 60.0) << count;
    signal.Harmonics.Magnitudes[0] = 0;
    Click(At(Part("Magnitudes"), 0.5 / countShown(), 0.8));
    EXPECT_GT(signal.Harmonics.Magnitudes[0], 0.7) << count;
  }
  Click(Find(graph, "ZoomIn"));
  const double zoomed = countShown();
  Tick();
  // A tick must not undo the zoom that the user chose.
  EXPECT_EQ(countShown(), zoomed);
}

TEST_F(GeneratorEditor, RandomizeWithCtrlKeepsTheTimbre) {
  Click(Mode(Harmonics));
  const auto before = signal.Harmonics;
  const auto sine = Wave();
  Click(Part("ModeHarmonics/Random"), ZKeys::Ctrl);
  // The same seed keeps the character of the sound, and the slope moves by 0.1 at most; the rest
  // of the tolerance is for rounding. Without Ctrl the seed changes.
  EXPECT_EQ(signal.Harmonics.Seed, before.Seed);
  EXPECT_NEAR(signal.Harmonics.Slope, before.Slope, 0.1001);
  EXPECT_NE(Wave(), sine);
  Click(Part("ModeHarmonics/Random"));
  EXPECT_NE(signal.Harmonics.Seed, before.Seed);
}

TEST_F(GeneratorEditor, AdvancedSettingsAreRenderedAndFollowTheModel) {
  ZControl& advanced = OpenAdvanced();
  int changed = -1;
  editor->AddedHarmonicLevelChanged.AddHandler(editor, [&](auto& harmonic) { changed = harmonic.item; });
  TypeValue(Find(advanced, "Harmonics/5"), "50");
  EXPECT_NEAR(Amplitude(5) / Amplitude(1), 0.5, 0.01);
  // The added harmonics start at the second, so the fifth is item 3.
  EXPECT_EQ(changed, 3);
  TypeValue(Find(advanced, "Skew"), "30");
  EXPECT_TRUE(WasEdited("LFO 1 - Shape - Transformations - Skew"));

  ZControl& graph = Find(advanced, "Transform/Graph");
  EXPECT_FALSE(graph.IsEnabledInTree());
  Click(Find(advanced, "Transform/Enabled"));
  EXPECT_TRUE(graph.IsEnabledInTree());
  const auto straight = Wave();
  // Adds a point off the diagonal; switching on the transformation alone may not be what changes
  // the wave, so the copy was taken after that.
  DoubleClick(At(graph, 0.3, 0.7));
  EXPECT_NE(Wave(), straight);

  // Loaded while the window is open: a setting that the XML leaves out, such as the
  // transformation, goes back to its default.
  Load(R"(<Signal Mode="Normal"><Operations Halve="0.2"/></Signal>)");
  EXPECT_EQ(TextOf(Find(advanced, "Halve")), "20.0%");
  EXPECT_FALSE(graph.IsEnabledInTree());
  EXPECT_FALSE(Find<ZButton>(advanced, "Transform/Enabled").IsSwitched());
}

TEST_F(GeneratorEditor, ValueBoxesBelowEachOtherLineUp) {
  ZControl& advanced = OpenAdvanced();
  Settle();
  const auto boxOf = [](const ZControl& tracker) { return tracker.GetStyle().GetTrackerValueButtonRect(tracker); };
  const ZControl& phase = Find(advanced, "Shape/Phase");
  for (const char* name : {"Shape/Skew", "Shape/FullSkew", "Shape/Halve"}) {
    const ZControl& tracker = Find(advanced, name);
    EXPECT_EQ(boxOf(tracker), boxOf(phase)) << name;
    EXPECT_EQ(tracker.ClientRect, phase.ClientRect) << name << ": where the text stands";
  }
}

TEST_F(GeneratorEditor, CustomSampleSurvivesAFileThatCannotBeRead) {
  WriteTone("period.wav", 192);
  GetHome().Write("text.wav", "no sound");
  // At 44100 samples a second this is about 6800 seconds, nearly two hours.
  constexpr int Hours = 300'000'000;  // samples of one byte
  FileBytes header;
  header.Text("RIFF").Zeros(4).Text("WAVEfmt ").Little(16, 4).Little(1, 2).Little(1, 2).Little(44100, 4).Zeros(6);
  GetHome().Write("hours.wav", header.Little(8, 2).Text("data").Little(Hours, 4).bytes);
  // Extends the file with zeros to the length its header promises, without holding that much in
  // memory.
  std::filesystem::resize_file(PathToSystem(GetHome().GetPath("hours.wav")), header.bytes.size() + Hours);
  ZControl& advanced = OpenAdvanced();
  EXPECT_FALSE(Find(advanced, "Depth").IsEnabledInTree());
  ChooseFile("period.wav");
  Click(Find(advanced, "Load"));
  TypeValue(Find(advanced, "Depth"), "100");
  // The file holds exactly one period, so its harmonics are those of the tone: 0.25 / 0.5.
  EXPECT_NEAR(Amplitude(3) / Amplitude(1), 0.5, 0.01);

  const auto sample = signal.CustomSample;
  for (const char* name : {"text.wav", "hours.wav"}) {
    ChooseFile(name);
    // The third answer, after the file dialog and the progress: the message about the failure.
    InModal([this](ZControl& box) { Click(Find(box, "closebutton")); });
    Click(Find(advanced, "Load"));
    // A failed load must leave the earlier sample in use.
    EXPECT_EQ(signal.CustomSample, sample) << name;
  }
}

TEST_F(GeneratorEditor, GeneratorSettingsMakeNewHarmonics) {
  ZControl& generator = OpenHarmonicsGenerator();
  int reports = 0;
  editor->Randomized.AddHandler(editor, [&](auto&) { reports++; });
  auto wave = Wave();
  TypeValue(Find(generator, "Slope"), "20");
  EXPECT_NE(wave, Wave());
  wave = Wave();
  // Generating works without a sample; the log only says that there is none to use.
  EXPECT_EQ(TextOf(Find(generator, "Log")), "Sample not loaded or too short.");
  EXPECT_EQ(reports, 1);
  Click(Find(generator, "NewSeed"));
  EXPECT_NE(wave, Wave());
  RightClick(Find(generator, "Slope"));
  // A right click puts the slope back to its default.
  EXPECT_EQ(signal.Harmonics.Slope, -0.5);
}

TEST_F(GeneratorEditor, HarmonicsComeFromAnAudioFile) {
  const ZString path = WriteTone("tone.wav", 48000);
  ZControl& generator = OpenHarmonicsGenerator();
  ChooseFile("tone.wav");
  Click(Find(generator, "File"));
  EXPECT_EQ(signal.Harmonics.SampleFilePath, path);
  EXPECT_NEAR(Amplitude(3) / Amplitude(1), 0.5, 0.05);
  // The tone has no second harmonic, so hardly anything may appear there.
  EXPECT_NEAR(Amplitude(2), 0, 0.02);
  Drag(At(Find(generator, "Sample"), 0.2, 0.5), {60, 0});
  EXPECT_GT(signal.Harmonics.SamplePosition, 0.3);

  // Settings name their sample by its path. A file that is gone is tried once, without a message.
  const auto settings = [](const ZString& file) {
    return R"(<Signal Mode="Harmonics"><Harmonics SampleFilePath=")" + file.ToUTF8() + R"("/></Signal>)";
  };
  // Loading settings that name a file opens a progress box, too, so its answer has to be ready.
  AwaitProgress();
  Load(settings(GetHome().GetPath("gone.wav")));
  // Leaves time for a second attempt, which must not come.
  Advance(500);
  EXPECT_EQ(signal.Harmonics.Sample, nullptr);
  AwaitProgress();
  Load(settings(path));
  ASSERT_NE(signal.Harmonics.Sample, nullptr);
  EXPECT_EQ(signal.Harmonics.Sample->samples.size(), 48000);
}

TEST_F(GeneratorEditor, DefinitionMakesAnEditorWithItsOwnGenerator) {
  ZWindow defined;
  defined.LoadFromXml(ParseXml(R"(<window><top><signalgeneratoreditor id="wave" type="tRIANGLE"/></top></window>)"));
  Show(defined);
  EXPECT_EQ(TextOf(Find(defined, "wave/Shape")), "Triangle");
  // The modulator is still at the sine it started with, as the defined editor changes its own
  // generator. The name of the shape is read without regard to case.
  EXPECT_EQ(signal.ShapePosition, 5);
  EXPECT_EQ(MessageOf([&] { Find(defined, "wave").LoadFromXml(ParseXml(R"(<e type="Blob"/>)")); }),
            "Unknown signal shape Blob.");
}

TEST_F(GeneratorEditor, OnlyAPrivateGeneratorIsKeptInTheWindowState) {
  ZWindow defined;
  defined.LoadFromXml(ParseXml(R"(<window><top><signalgeneratoreditor id="saved" type="Triangle"/>
                                            <signalgeneratoreditor id="loaded"/></top></window>)"));
  auto& bound =
      defined.AddLayout<ZLayoutTop>().Add<ZSignalGeneratorEditor>("bound", signal, nullptr, ZValueControlKind::Tracker);
  Show(defined);
  ZXMLItem state("state");
  // The signal of this editor belongs to the plug-in, so nothing of it goes into the window state,
  // and the state loaded below does not reach it either.
  bound.SaveState(state);
  EXPECT_FALSE(state.FindSubItem("value"));

  EXPECT_TRUE(Find(defined, "saved").SaveState(state));
  Find(defined, "loaded").LoadState(state);
  EXPECT_EQ(TextOf(Find(defined, "loaded/Shape")), "Triangle");
  bound.LoadState(state);
  EXPECT_EQ(signal.ShapePosition, 5);
}

TEST_F(GeneratorEditor, ValueButtonsStandInTwoRows) {
  // Trackers stand below each other, value buttons side by side, two to a row in the pairs checked
  // here.
  EXPECT_GT(Part("EnvelopeDepth").Pos.y, Part("Shape").Pos.y);
  Open(ZValueControlKind::ValueButton);
  EXPECT_EQ(Part("EnvelopeDepth").Pos.y, Part("Shape").Pos.y);
  EXPECT_EQ(Part("StepDepth").Pos.y, Part("Smoothness").Pos.y);
}

}  // namespace
