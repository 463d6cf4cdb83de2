/*
 * Publishes the settings of a ZSignalGenerator as several families of host parameters. The methods
 * of SignalFamilies describe a family by its forms, getter, setter and editor events, and Add
 * builds the adapter from them and hands it to the plug-in. Add also wraps the setter so that a
 * write is followed by a request to render. Randomizing goes past that setter, so the randomize
 * functions make their own requests. The callbacks keep pointers and references into the
 * generator, which must therefore outlive the adapters and stay where it is.
 */
#include "core/base/random.h"
#include "core/base/string_compare.h"
#include "core/values/unit_text.h"
#include "dsp/generator/shape_position.h"
#include "dsp/generator/signal_generator.h"
#include "dsp/generator/signal_shapes.h"
#include "plugin/automation/model_editors.h"
#include "plugin/automation/model_parameters.h"
#include "plugin/base/audio_plugin.h"

namespace {

using Window = ZSignalEditorSlot::Window;

/// Step types are numbers that users know by name.
class StepTypeTexts final : public ZParameterTexts {
 public:
  // Truncates, so 2.7 is shown as type 2.
  ZString FormatValue(const ZParameterRecord&, double value) const override {
    return GetStepTypeName(static_cast<int>(value));
  }
  // Tries the names first, ignoring case, then a plain number; other text gives type 0.
  double ReadValue(const ZParameterRecord&, const ZString& text) const override {
    for (int type = 0; type < StepShapeCount; type++)
      if (EqualNoCase(text, GetStepTypeName(type))) return type;
    return ReadNumber(text).value_or(0);
  }
};
// Records keep a pointer to it, so it has to live as long as they do.
const StepTypeTexts stepTypeTexts;

void RandomizeShape(ZSignalGenerator& signal, double amount) {
  // The position is handled as a share of its range of 15. An amount of 0.1 moves it by at most
  // 0.1 of that, which is 1.5 shapes. EnvelopeDepth below is drawn afresh whatever the amount.
  const double position = signal.ShapePosition / 15 + (NextRandom01() - 0.5) * 2 * amount;
  signal.ShapePosition = std::clamp(position, 0.0, 1.0) * 15;
  signal.EnvelopeDepth = NextRandom01();
  const double step = NextRandom01();
  // Below 1 the depth moves from where it is, by at most a quarter of the amount: 0.4 allows 0.1
  // either way. At full amount it is drawn anew, and the 20th power turns 0.9 into about 0.12 and
  // 0.5 into about a millionth.
  signal.StepDepth = amount < 1 ? std::clamp(signal.StepDepth + (step - 0.5) * amount * 0.5, 0.0, 1.0)
                                : std::pow(step, 20);  // mostly near 0
  signal.RequestRender();
}

/// Adds the families of one signal generator.
struct SignalFamilies {
  void AddShape() const;
  void AddSteps() const;
  void AddTransformations() const;
  void AddShapeHarmonics() const;
  void AddHarmonics() const;

  /// What a family has besides its settings.
  struct Family {
    const char* word;  // ends its identifier
    Window window;     // shows it, besides the editor itself
    // A plain function pointer, so the lambdas given for it can't capture anything.
    void (*connect)(ModelParameters&, ZSignalEditorSlot&);
    bool late = true;  // numbered behind the parameters that users want most
  };
  ModelParameters& Add(const Family& family, ModelParameters::Forms forms, int settings, ModelParameters::Getter get,
                       std::function<void(int, double)> set) const;

  // These references hold only during AddModelParameters. What the adapters keep must be copied
  // out of them, as Add does with the signal and editor pointers, and must not capture `this`.
  ZAudioPlugin& plugin;
  const ZModelPlace& place;
  const ZSignalModel& model;
};

ZParameterRecord Unipolar(ZString name) {
  return ModelParameters::Form(std::move(name), 0, 1);
}

ZParameterRecord Bipolar(ZString name) {
  return ModelParameters::Form(std::move(name), -1, 1);
}

ModelParameters& SignalFamilies::Add(const Family& family, ModelParameters::Forms forms, int settings,
                                     ModelParameters::Getter get, std::function<void(int, double)> set) const {
  constexpr int LateKey = 78;
  auto adapter = std::make_unique<ModelParameters>(place, std::move(forms), settings, std::move(get),
                                                   [signal = model.signal, set = std::move(set)](int i, double value) {
                                                     set(i, value);
                                                     signal->RequestRender();
                                                     return true;
                                                   });
  adapter->identifierText = JoinWithDash(place.identifierText, family.word);
  // Raises a small key and leaves a larger one: 5 becomes 78, while 90 stays.
  if (family.late) adapter->sortKey = std::max(place.sortKey, LateKey);
  adapter->updateEditor = [slot = model.editor, window = family.window] {
    // Looked up at each call, since the editor may have been opened or closed in between.
    ZSignalEditorSlot* const editor = GetOpenEditor(slot);
    if (!editor) return;
    editor->Actualise();
    editor->UpdateWindowLayout(window);
  };
  adapter->connectEvents = [slot = model.editor, connect = family.connect](ModelParameters& self) {
    if (ZSignalEditorSlot* const editor = GetOpenEditor(slot)) connect(self, *editor);
  };
  // The caller gets the adapter back to set `randomize`, although the plug-in owns it by now. The
  // cast relies on AddAutomationAdapter returning the very adapter it was given.
  return static_cast<ModelParameters&>(plugin.AddAutomationAdapter(std::move(adapter)));
}

void SignalFamilies::AddShape() const {
  // In the order of the forms below, as the index is used for both.
  static constexpr double ZSignalGenerator::*Settings[] = {&ZSignalGenerator::ShapePosition,
                                                           &ZSignalGenerator::EnvelopeDepth,
                                                           &ZSignalGenerator::StepDepth, &ZSignalGenerator::Smoothness};
  ZSignalGenerator& signal = *model.signal;
  const auto connect = [](auto& adapter, auto& editor) { adapter.SendAllOn(editor.ShapeParameterChanged); };
  ModelParameters& shape = Add(
      {.word = "", .window = Window::Advanced, .connect = connect, .late = false},
      {ModelParameters::Form("Shape", 0, 15, &SignalGeneratorShapeUnit), Unipolar("Custom morph"),
       Unipolar("Step sequencer"), Unipolar("Smoothness")},
      4, [&signal](int i) { return signal.*Settings[i]; },
      [&signal](int i, double value) { signal.*Settings[i] = value; });
  shape.randomize = [&signal](double amount) { RandomizeShape(signal, amount); };
}

void SignalFamilies::AddSteps() const {
  constexpr int Steps = ZSignalGenerator::MaximumSteps;
  ZSignalGenerator& signal = *model.signal;
  const auto connectValues = [](auto& adapter, auto& editor) { adapter.SendItemOn(editor.StepChanged); };
  // One form serves all steps, so GetName numbers them from "Value 1". No `randomize` is set here
  // or for the types, so randomizing leaves the steps alone.
  Add(
      {"Step sequencer", Window::StepSequencer, connectValues}, {Bipolar("Value")}, Steps,
      [&signal](int i) { return signal.StepValues[i]; },
      [&signal](int i, double value) { signal.StepValues[i] = static_cast<float>(value); });

  // Hosts have always had one type more than there is; it sounds as the last one.
  ZParameterRecord type = ModelParameters::Form("Shape", 0, StepShapeCount);
  type.kind = ZParameterKind::Integer;
  // ReadValue looks for names below StepShapeCount only. A host that hands back the name of the
  // extra last type keeps it through ParseValueName, which compares with the present value first.
  type.texts = &stepTypeTexts;
  const auto connectTypes = [](auto& adapter, auto& editor) { adapter.SendItemOn(editor.StepTypeChanged, 0, 1, true); };
  Add(
      {"Step sequencer", Window::StepSequencer, connectTypes}, {type}, Steps,
      [&signal](int i) { return signal.StepTypes[i]; },
      [&signal](int i, double value) { signal.StepTypes[i] = static_cast<int8_t>(value); });
}

void SignalFamilies::AddTransformations() const {
  using Operations = ZSignalGenerator::OperationSettings;
  static constexpr double Operations::*Settings[] = {&Operations::Phase, &Operations::Skew, &Operations::FullSkew,
                                                     &Operations::Halve};
  ZSignalGenerator& signal = *model.signal;
  const auto connect = [](auto& adapter, auto& editor) {
    adapter.SendAllOn(editor.ShapeModifierChanged);
    // Phase must stay first in Settings, because this sends index 0 alone.
    adapter.SendFirstOn(editor.PhaseChanged, 1);
  };
  ModelParameters& transformations = Add(
      {"Transformations", Window::Advanced, connect},
      {Bipolar("Phase"), Bipolar("Skew"), Bipolar("Full skew"), Bipolar("Halve")}, 4,
      [&signal](int i) { return signal.Operations.*Settings[i]; },
      [&signal](int i, double value) { signal.Operations.*Settings[i] = value; });
  // Leaves the four settings as they are and asks for a render.
  transformations.randomize = [&signal](double) { signal.RequestRender(); };
}

void SignalFamilies::AddShapeHarmonics() const {
  auto& operations = model.signal->Operations;
  const int harmonics = static_cast<int>(operations.HarmonicLevels.size());
  ModelParameters::Forms forms;
  // Level and phase alternate, which the index arithmetic below depends on. Number 1 is the first
  // added harmonic, so "Level 1" belongs to harmonic 2.
  for (int n = 1; n <= harmonics; n++) {
    forms.push_back(Bipolar(ZString("Level ") + ZString::FromInteger(n)));
    forms.push_back(Unipolar(ZString("Phase ") + ZString::FromInteger(n)));
  }
  // Index 5 is odd and so a phase, at 5 / 2 = 2: the one named "Phase 3". Returning a reference
  // lets the same lambda serve as getter and within the setter.
  const auto setting = [&operations](int i) -> double& {
    return (i % 2 ? operations.HarmonicPhases : operations.HarmonicLevels)[i / 2];
  };
  const auto connect = [](auto& adapter, auto& editor) {
    adapter.SendItemOn(editor.AddedHarmonicLevelChanged, 0, 2);
    adapter.SendItemOn(editor.AddedHarmonicPhaseChanged, 1, 2);
  };
  Add({"Shape harmonics", Window::Advanced, connect}, std::move(forms), 2 * harmonics, setting,
      [setting](int i, double value) { setting(i) = static_cast<float>(value); });
}

/// What the harmonics are made from, then level and phase of the lowest ones.
void SignalFamilies::AddHarmonics() const {
  constexpr int SynthesisSettings = 10, Harmonics = 64;
  ZSignalGenerator& signal = *model.signal;
  auto& harmonics = signal.Harmonics;
  auto& post = harmonics.PostProcess;
  // The order must match the first ten forms. The array is copied into the callbacks, but its
  // pointers lead into the generator itself.
  const std::array<double*, SynthesisSettings> synthesis = {
      &harmonics.Harmonicity, &harmonics.Slope, &harmonics.Fullness, &harmonics.FundamentalMinimum,
      &harmonics.SampleRatio, &post.Sharpen,    &post.Noise,         &post.Clean,
      &post.Compress,         &post.Harmonize};
  ModelParameters::Forms forms = {Bipolar("Generator - Harmonicity"),    Bipolar("Generator - Slope"),
                                  Unipolar("Generator - Fullness"),      Unipolar("Generator - Fundamental minimum"),
                                  Unipolar("Generator - Sample ratio"),  Bipolar("Post-processor - Sharpen"),
                                  Unipolar("Post-processor - Noise"),    Unipolar("Post-processor - Clean"),
                                  Unipolar("Post-processor - Compress"), Unipolar("Post-processor - Harmonize")};
  for (int n = 1; n <= Harmonics; n++)
    for (const char* name : {"Harmonics - Level ", "Harmonics - Phase "})
      forms.push_back(Unipolar(ZString(name) + ZString::FromInteger(n)));

  const auto harmonic = [&harmonics](int i) -> float& {
    // Index 13 becomes 3, which is odd: Phases[1], named "Harmonics - Phase 2".
    i -= SynthesisSettings;
    return (i % 2 ? harmonics.Phases : harmonics.Magnitudes)[i / 2];
  };
  const auto get = [synthesis, harmonic](int i) { return i < SynthesisSettings ? *synthesis[i] : harmonic(i); };
  const auto set = [&signal, synthesis, harmonic](int i, double value) {
    // The first ten settings are what harmonics are made from, so a change asks for a new
    // synthesis. A harmonic set directly cancels the synthesis instead. Add's wrapper requests the
    // render in both cases.
    if (i < SynthesisSettings) {
      *synthesis[i] = value;
      signal.RequestSynthesis();
    } else {
      harmonic(i) = static_cast<float>(value);
      signal.CancelSynthesis();
    }
  };
  const auto connect = [](auto& adapter, auto& editor) {
    adapter.SendFirstOn(editor.Randomized, SynthesisSettings);
    // Item 0, the fundamental, gives index 10 for its magnitude and 11 for its phase. Item 64
    // would give 138, which equals the count, so SendItemOn ignores harmonics beyond the 64 that
    // hosts know.
    adapter.SendItemOn(editor.HarmonicMagnitudeChanged, SynthesisSettings, 2);
    adapter.SendItemOn(editor.HarmonicPhaseChanged, SynthesisSettings + 1, 2);
  };
  ModelParameters& family =
      Add({"", Window::HarmonicsGenerator, connect}, std::move(forms), SynthesisSettings + 2 * Harmonics, get, set);
  family.randomize = [&signal](double amount) {
    signal.Randomize(amount);
    signal.RequestSynthesis();
  };
}

}  // namespace

void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZSignalModel& model) {
  // Set before any adapter is added, as the plug-in may use the generator from then on.
  model.signal->Lock = &plugin.channelCountLock;
  const SignalFamilies families{plugin, place, model};
  families.AddShape();
  families.AddSteps();
  families.AddTransformations();
  // Relies on the order of Extent, so that the largest one passes both tests. The first adds 14
  // parameters, the second 10 + 2 * 64 = 138.
  if (model.extent >= ZSignalModel::Extent::ShapeHarmonics) families.AddShapeHarmonics();
  if (model.extent >= ZSignalModel::Extent::Harmonics) families.AddHarmonics();
}
