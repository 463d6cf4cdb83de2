#include "tests/built/meeting/rules.h"

#include "tests/dsp/signals.h"

namespace {

template <class... Values>
std::string Format(const char* format, Values... values) {
  char text[500];
  std::snprintf(text, sizeof text, format, values...);
  return text;
}

/// A new instance with the settings and the surroundings of another one.
std::unique_ptr<Stage> MakeCopy(Stage& stage) {
  auto copy = std::make_unique<Stage>(stage.format);
  copy->rate = stage.rate;
  copy->block = stage.block;
  copy->plugin->offline = stage.plugin->offline;
  copy->SetChannels(stage.channels);
  copy->Load(stage.Save());
  return copy;
}

/// The texts of the main window's knobs are those that the host shows. Closes the editor, since what follows wants the
/// stage for itself.
std::string CheckScreen(Stage& stage) {
  if (!stage.editor) return "";
  static constexpr struct {
    const char *control, *parameter;
  } global[] = {{"fillcontainer/Depth", "Dry/wet"},
                {"fillcontainer/Gain", "Input gain"},
                {"fillcontainer/GainOut", "Output gain"},
                {"fillcontainer/SoftSaturation", "Soft saturation"}},
    ofBand[] = {{"freq", "Frequency"}, {"gain", "Gain"},       {"dynamics", "Dynamics"},
                {"attack", "Attack"},  {"release", "Release"}, {"threshold", "Threshold"}};
  std::map<std::string, std::string> parameters;  // by control
  for (const auto& [control, parameter] : global) parameters[control] = parameter;
  for (int band = 1; band <= 7; band++)
    for (const auto& [control, parameter] : ofBand)
      parameters["Bands/" + (control + std::to_string(band))] =
          Format("Equalizer band %d - %s %d", band, parameter, band);

  const std::set<int> driven = stage.FindDriven();
  std::string wrong;
  const bool agree = Eventually(
      [&] {
        stage.editor->session->Idle();
        const std::vector<SeenControl> controls = stage.editor->Inspect();
        wrong.clear();
        for (const auto& [path, name] : parameters) {
          const int index = static_cast<int>(std::ranges::find(Stage::Names(), name) - Stage::Names().begin());
          const auto seen = std::ranges::find_if(
              controls, [&](const SeenControl& control) { return control.path.ends_with("/" + path); });
          if (seen == controls.end() || driven.contains(index)) continue;
          if (const std::string text = stage.plugin->GetText(index); text != seen->text)
            wrong += name + " is " + text + ", and the screen shows " + seen->text + ". ";
        }
        return wrong.empty();
      },
      3);
  stage.CloseEditor();
  return agree ? "" : wrong;
}

/// The random settings may lift transients by hundreds of dB: the limiter lets out 30, and more as its limit rises.
std::string CheckLevel(Stage& stage) {
  constexpr double Loudest = 178;  // 45 dB
  if (!stage.isFinite) return "a sample is not a number";
  const double heard = stage.loudest;
  stage.loudest = 0;
  stage.Play(static_cast<int>(stage.rate / 2));
  const double steady = std::max(stage.loudest, stage.steady);
  return heard > Loudest * steady ? Format("%.3g is heard, and %.3g lasts", heard, steady) : "";
}

std::string CheckKnown(Stage& stage) {
  if (stage.plugin->GetGestures().mistakes > 0) return "edits that no host can record";
  return stage.FindUnknown();
}

std::string CheckState(Stage& stage) {
  const auto copy = MakeCopy(stage);
  const ZXMLItem own = ReadState(stage.Save()), loaded = ReadState(copy->Save());
  return Compare(own, loaded);
}

bool HoldsMode(const ZXMLItem& state, const char* mode) {
  const ZXMLItem* const modulators = state.FindSubItem("LFOs");
  return modulators && std::ranges::any_of(modulators->GetSubItems(), [=](const auto& modulator) {
           return modulator->GetAttribute("Mode", "Normal") == mode;
         });
}
/// Some modulator is wherever it happens to be. The pitch of noise is another one for each FFT.
bool RunsFreely(const ZXMLItem& state) {
  return HoldsMode(state, "Normal") || HoldsMode(state, "Pitch");
}

/// Modulators step with the blocks, so other blocks give them slightly other steps; the first one, from what was set to
/// where the modulator is, can be large. On noise, the pitch jumps from one step to the next: there only equal blocks
/// are compared. "AGC" multiplies rounding errors by up to 100.
std::string CheckRender(Stage& stage) {
  const ZXMLItem state = ReadState(stage.Save());
  const bool isModulated = !stage.FindDriven().empty();
  const double rounding = state.GetBool("AGC", false) ? 1e-4 : 1e-6;
  const double allowedOfOthers = HoldsMode(state, "Pitch") ? INFINITY : isModulated ? 0.03 : rounding;
  std::vector<float> first[2];
  for (const int block : {512, 512, 100}) {
    const auto copy = MakeCopy(stage);
    copy->block = block;
    copy->Prepare();
    for (std::vector<float>& before : first) {
      const std::vector<float> sound = copy->Play(10240);  // whole blocks of 512
      if (before.empty()) before = sound;
      const bool isStart = &before == first;
      const double louder = std::max(GetPeak(before) / Stage::Input, 1.);  // than what plays, after a gain
      const double allowed = block == 512 ? 0 : isStart && isModulated ? INFINITY : allowedOfOthers * louder;
      if (const double difference = LargestDifference(before, sound); difference > allowed)
        return Format("%g apart in blocks of %d", difference, block);
    }
  }
  return "";
}

void LetGo(Stage& stage) {
  for (const int modulator : {84, 88, 92, 96}) stage.Set(modulator, 0);
}

/// Modulators that go off give back what was set, in the project that was saved meanwhile too.
std::string CheckLettingGo(Stage& stage) {
  static constexpr const char *modulators[] = {"LFOs"},
                              *others[] = {"Controllers", "NoteControllers", "MultiParameters"};
  const std::set<int> modulated = stage.FindDriven(modulators), alsoDriven = stage.FindDriven(others);
  // Modulators begin anew in the copy. There they may trigger a multiparameter that rests here, and it glides on.
  const bool movesMultiParameter =
      std::ranges::any_of(modulated, [](int i) { return Stage::Names()[i].starts_with("MultiParameter "); });
  const std::map<int, double> set = stage.set;
  const auto copy = MakeCopy(stage);
  Stage plain(stage.format);
  plain.Load(WriteState(ZXMLItem("settings")));  // the user may have stored others for new instances
  LetGo(stage);
  LetGo(*copy);
  const ZXMLItem state = ReadState(stage.Save());
  if (const ZXMLItem* const modulatorItems = state.FindSubItem("LFOs"))
    for (const auto& modulator : modulatorItems->GetSubItems())
      if (!modulator->GetBool("RestoreWhenDisabled", false)) return "";  // it leaves its last value
  for (const int i : modulated) {
    if (movesMultiParameter && alsoDriven.contains(i)) continue;
    const double value = stage.plugin->GetValue(i), loaded = copy->plugin->GetValue(i);
    const char* const name = Stage::Names()[i].c_str();
    if (std::abs(value - loaded) > 1e-5) return Format("%s is %g here and %g in a copy", name, value, loaded);
    if (alsoDriven.contains(i) || !set.contains(i)) continue;
    plain.Set(i, set.at(i));
    if (const double expected = plain.plugin->GetValue(i); std::abs(value - expected) > 1e-5)
      return Format("%s is %g, but was set to %g", name, value, expected);
  }
  return "";
}

/// Plays both until they have forgotten what came before: a band's release can take 10 seconds, and more than one.
std::string CompareWithCopy(Stage& stage) {
  const auto copy = MakeCopy(stage);
  stage.Rewind();
  copy->Rewind();
  std::string wrong;
  for (const double seconds : {2, 10, 20, 40}) {
    std::vector<float> sounds[2];
    for (Stage* const each : {&stage, copy.get()}) {
      each->Play(static_cast<int>(seconds * stage.rate));
      sounds[each == &stage] = each->Play(4000);
    }
    const float loudest = std::max(GetPeak(sounds[0]), 0.01f);
    const double difference = LargestDifference(sounds[0], sounds[1]);
    if (difference <= 0.01 * loudest) return "";
    wrong = Format("%g apart from a new instance, at a level of %g", difference, loudest);
  }
  return wrong;
}

/// Modulators that listen to notes or sound are where new ones are.
std::string CheckListening(Stage& stage) {
  for (int channel = 0; channel < 16; channel++) {
    stage.plugin->SendMIDI(0, 0x80 + channel, 60, 0);
    stage.plugin->SendMIDI(0, 0xB0 + channel, 64, 0);
  }
  stage.Play(1000);
  return RunsFreely(ReadState(stage.Save())) ? "" : CompareWithCopy(stage);
}

std::string CheckSound(Stage& stage) {
  LetGo(stage);
  stage.Play(static_cast<int>(stage.rate / 2));
  return CompareWithCopy(stage);
}

std::string CheckSilence(Stage& stage) {
  stage.block = 2048;
  stage.Prepare();
  stage.Play(2000);
  stage.Play(static_cast<int>(10 * stage.rate), 0);
  stage.loudest = 0;
  stage.Play(2000, 0);
  return stage.loudest > 1e-5 ? Format("%g is heard after ten seconds of silence", stage.loudest) : "";
}

constexpr Rule rules[] = {
    {"the screen shows what the host sees", CheckScreen},
    {"no sound of its own", CheckLevel},
    {"the host knows all values", CheckKnown},
    {"a state brings the same state", CheckState},
    {"renders repeat", CheckRender},
    {"modulators hear what is there", CheckListening},
    {"modulators give back what was set", CheckLettingGo},
    {"the sound is that of the settings", CheckSound},
    {"silence stays silent", CheckSilence},
};

}  // namespace

std::span<const Rule> GetRules() {
  return rules;
}
