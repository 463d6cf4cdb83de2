#include "core/number_text.h"
#include "core/random.h"
#include "core/string_compare.h"
#include "core/unit_text.h"
#include "dsp/signal_shapes.h"
#include "plugin/audio_plugin.h"
#include "plugin/modulators/model_editors.h"
#include "plugin/modulators/model_parameters.h"
#include "plugin/modulators/modulator.h"
#include "plugin/parameter_adapters.h"

namespace {

ZParameterRecord Form(const char* name, double minimum, double maximum, const ZUnit* unit = &PercentsUnit) {
  return MakeNumberParameter(name, "", "", minimum, maximum, 0, "", unit);
}

/// Step types are numbers that users know by name.
class StepTypeTexts final : public ZParameterTexts {
 public:
  ZString FormatValue(const ZParameterRecord&, double value) const override {
    return GetStepTypeName(static_cast<int>(value));
  }
  double ReadValue(const ZParameterRecord&, const ZString& text) const override {
    for (int type = 0; type < StepShapeCount; type++)
      if (EqualNoCase(text, GetStepTypeName(type))) return type;
    return StringToDouble(text);
  }
};
const StepTypeTexts stepTypeTexts;

void RandomizeShape(ZSignalGenerator& signal, double amount) {
  const double position = signal.ShapePosition / 15 + (NextRandom01() - 0.5) * 2 * amount;
  signal.ShapePosition = std::clamp(position, 0.0, 1.0) * 15;
  signal.EnvelopeDepth = NextRandom01();
  const double step = NextRandom01();
  signal.StepDepth = amount < 1 ? std::clamp(signal.StepDepth + (step - 0.5) * amount * 0.5, 0.0, 1.0)
                                : std::pow(step, 20);  // mostly near 0
  signal.RequestRender();
}

void RandomizeEnvelope(ZADSR& envelope) {
  const auto squared = [] {
    const double random = NextRandom01();
    return random * random;
  };
  const auto shape = [&] {
    const double size = squared();
    return NextRandom() & 1 ? -size : size;
  };
  envelope.Attack = squared() * 0.1;
  envelope.Hold = squared() * 0.01;
  envelope.Decay = squared() * 0.1;
  envelope.Release = squared() * 10;
  envelope.Sustain = NextRandom01();
  envelope.Smoothing = squared();
  envelope.AttackShape = shape();
  envelope.DecayShape = shape();
  envelope.ReleaseShape = shape();
  envelope.UpdateEnvelope();
}

}  // namespace

/// Hosts number the parameters by these keys, equal ones in this order.
void ZLFO::CreateModulatorParameters(const std::function<void()>& onChange) {
  const ZString group = ZString("LFO ") + ZString::FromInteger(index + 1);
  // For all that editors show, which is all but the host's copies of ranges and the output.
  const auto add = [&](ZParameterRecord& record, int sortKey) -> ParameterBaseCustom& {
    ParameterBaseCustom& adapter = CreateCustomParameter(plugin, record, group, sortKey);
    adapter.onChange.AddHandler(this, [onChange](ZOnNotifyParams&) { onChange(); });
    return adapter;
  };

  add(Enabled, 0).changeCallbacks.push_back([this](ParameterBaseCustom&) { OnEnabledChanged(); });
  add(GetFirst().Value, 0);
  add(GetFirst().MaxValue, 3);
  add(GetFirst().Range, 0);
  for (RangeRecords& copies : hostCopies)
    for (ZParameterRecord& record : copies) CreateCustomParameter(plugin, record, group, 71);
  add(Frequency, 0);
  for (ZParameterRecord* record : {&SyncLength, &SyncType, &SyncPhase}) add(*record, 75);
  CreateSignalParameters(group);
  add(SideChain, 61);
  automatedValueAdapter = &CreateCustomParameter(plugin, AutomatedValue, group, 76);

  add(Follower.LFOModulation, 10);
  add(Follower.Attack, 5);
  add(Follower.Release, 5);
  add(Follower.Hold, 62);
  add(Follower.RMSLength, 62);
  add(Follower.Phase, 5);
  add(Follower.IntervalSize, 5);
  add(Follower.Threshold, 5);
  add(Follower.LevelMin, 9);
  add(Follower.LevelMax, 9);
  add(Follower.BandPassMin, 6);
  add(Follower.BandPassMax, 6);
  add(Follower.BandPassQ, 6);

  add(Envelope.LFOModulation, 10);
  for (ZParameterRecord* record :
       {&Envelope.ThresholdOn, &Envelope.ThresholdOff, &Envelope.RMSLength, &Envelope.Phase, &Envelope.IntervalSize})
    add(*record, 5);
  CreateEnvelopeParameters(group);

  for (ZParameterRecord* record :
       {&Random.LFOModulation, &Random.Speed, &Random.Smoothness, &Random.Phase, &Random.IntervalSize})
    add(*record, 10);

  for (ZParameterRecord* record : {&Pitch.LFOModulation, &Pitch.ShiftOctaves, &Pitch.ShiftSemitones, &Pitch.ShiftCents,
                                   &Pitch.MinFrequency, &Pitch.MaxFrequency})
    add(*record, 50);
  for (ZParameterRecord* record : {&Pitch.MinRecognized, &Pitch.MaxRecognized}) add(*record, 54);
  add(Pitch.Stabilization, 55);
  add(Pitch.Speed, 74);
  for (ZParameterRecord* record : {&Pitch.Threshold, &Pitch.Accuracy}) add(*record, 51);
  for (ZParameterRecord* record : {&Pitch.AutoTuneSpeed, &Pitch.AutoTuneDepth}) add(*record, 50);
}

void ZLFO::CreateSignalParameters(const ZString& group) {
  const auto add = [&](ModelParameters::Forms forms, int settings, const char* identifier, int sortKey,
                       std::function<double(int)> get, std::function<void(int, double)> set) -> ModelParameters& {
    auto adapter = std::make_unique<ModelParameters>(std::move(forms), settings, std::move(get),
                                                     [this, set = std::move(set)](int i, double value) {
                                                       set(i, value);
                                                       Signal.RequestRender();
                                                     });
    adapter->groupText = group;
    adapter->identifierText = identifier;
    adapter->sortKey = sortKey;
    return static_cast<ModelParameters&>(plugin.AddAutomationAdapter(std::move(adapter)));
  };
  // The editor shows the settings, in one of its windows too, and `connect` has the host hear what it changes.
  using Window = ZSignalEditorSlot::Window;
  const auto show = [this](ModelParameters& adapter, Window window,
                           void (*connect)(ModelParameters&, ZSignalEditorSlot&)) {
    adapter.updateEditor = [this, window] {
      if (signalEditor) signalEditor->Actualise();
      if (auto* editor = dynamic_cast<ZSignalEditorSlot*>(signalEditor)) editor->UpdateWindowLayout(window);
    };
    adapter.connectEvents = [this, connect](ModelParameters& self) {
      if (auto* editor = dynamic_cast<ZSignalEditorSlot*>(signalEditor)) connect(self, *editor);
    };
  };

  static constexpr double ZSignalGenerator::*Settings[] = {&ZSignalGenerator::ShapePosition,
                                                           &ZSignalGenerator::EnvelopeDepth,
                                                           &ZSignalGenerator::StepDepth, &ZSignalGenerator::Smoothness};
  ModelParameters& shape = add(
      {Form("Shape", 0, 15, &SignalGeneratorShapeUnit), Form("Custom morph", 0, 1), Form("Step sequencer", 0, 1),
       Form("Smoothness", 0, 1)},
      4, "Shape", 5, [this](int i) { return Signal.*Settings[i]; },
      [this](int i, double value) { Signal.*Settings[i] = value; });
  shape.randomize = [this](double amount) { RandomizeShape(Signal, amount); };
  show(shape, Window::Advanced, [](auto& adapter, auto& editor) { adapter.SendAllOn(editor.ShapeParameterChanged); });

  constexpr int Steps = ZSignalGenerator::MaximumSteps;
  constexpr const char* StepSequencer = "Shape - Step sequencer";
  ModelParameters& values = add(
      {Form("Value", -1, 1)}, Steps, StepSequencer, 78, [this](int i) { return Signal.StepValues[i]; },
      [this](int i, double value) { Signal.StepValues[i] = static_cast<float>(value); });
  show(values, Window::StepSequencer,
       [](auto& adapter, auto& editor) { adapter.SendItemOn(editor.StepChanged, false); });

  // Hosts have always had one type more than there is; it sounds as the last one.
  ZParameterRecord type = Form("Shape", 0, StepShapeCount);
  type.kind = ZParameterKind::Integer;
  type.texts = &stepTypeTexts;
  ModelParameters& types = add(
      {type}, Steps, StepSequencer, 78, [this](int i) { return Signal.StepTypes[i]; },
      [this](int i, double value) { Signal.StepTypes[i] = static_cast<int8_t>(value); });
  show(types, Window::StepSequencer,
       [](auto& adapter, auto& editor) { adapter.SendItemOn(editor.StepTypeChanged, true); });

  using Operations = ZSignalGenerator::OperationSettings;
  static constexpr double Operations::*Transformations[] = {&Operations::Phase, &Operations::Skew,
                                                            &Operations::FullSkew, &Operations::Halve};
  ModelParameters& transformations = add(
      {Form("Phase", -1, 1), Form("Skew", -1, 1), Form("Full skew", -1, 1), Form("Halve", -1, 1)}, 4,
      "Shape - Transformations", 78, [this](int i) { return Signal.Operations.*Transformations[i]; },
      [this](int i, double value) { Signal.Operations.*Transformations[i] = value; });
  show(transformations, Window::Advanced, [](auto& adapter, auto& editor) {
    adapter.SendAllOn(editor.ShapeModifierChanged);
    adapter.SendOn(editor.PhaseChanged, 0);
  });
}

void ZLFO::CreateEnvelopeParameters(const ZString& group) {
  static constexpr double ZADSR::*Settings[] = {
      &ZADSR::Delay,   &ZADSR::Attack,    &ZADSR::Hold,        &ZADSR::Decay,      &ZADSR::Release,
      &ZADSR::Sustain, &ZADSR::Smoothing, &ZADSR::AttackShape, &ZADSR::DecayShape, &ZADSR::ReleaseShape};
  constexpr int Count = static_cast<int>(std::size(Settings));
  ModelParameters::Forms forms;
  for (const char* name : {"Delay", "Attack", "Hold", "Decay", "Release"}) {
    forms.push_back(Form(name, 0, 10, &TimeMSUnit));
    forms.back().curve = ZParameterCurve::FourthPower;
  }
  for (const char* name : {"Sustain", "Smoothing"}) forms.push_back(Form(name, 0, 1));
  for (const char* name : {"Attack shape", "Decay shape", "Release shape"}) forms.push_back(Form(name, -1, 1));
  // Hosts know a last one that does nothing: the numbers of all others rely on it.
  forms.push_back(Form("Reserved", 0, 1, nullptr));

  auto adapter = std::make_unique<ModelParameters>(
      std::move(forms), Count + 1, [this](int i) { return i < Count ? MIDIEnvelope.*Settings[i] : reservedParameter; },
      [this](int i, double value) {
        if (i == Count) {
          reservedParameter = value;
          return;
        }
        MIDIEnvelope.*Settings[i] = value;
        MIDIEnvelope.UpdateEnvelope();
      });
  adapter->groupText = group;
  adapter->identifierText = "Envelope";
  adapter->sortKey = 5;
  adapter->randomize = [this](double) { RandomizeEnvelope(MIDIEnvelope); };
  adapter->updateEditor = [this] {
    if (envelopeEditor) envelopeEditor->Actualise();
  };
  adapter->connectEvents = [this](ModelParameters& self) {
    if (auto* editor = dynamic_cast<ZADSREditorSlot*>(envelopeEditor)) self.SendAllOn(editor->EnvelopeChanged);
  };
  plugin.AddAutomationAdapter(std::move(adapter));
}
