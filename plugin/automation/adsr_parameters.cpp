/*
 * Lets hosts reach ten settings of a ZADSR, plus an inert extra one, through a single
 * ModelParameters adapter. A parameter's index picks both its form and its member pointer, so the
 * two lists must keep the same order. The envelope gets the plug-in's lock and its room first, and
 * only then is the adapter handed over. A write to a real setting ends in UpdateEnvelope, as does
 * a randomization.
 */
#include "core/base/random.h"
#include "dsp/envelopes/adsr.h"
#include "plugin/automation/model_editors.h"
#include "plugin/automation/model_parameters.h"
#include "plugin/base/audio_plugin.h"

namespace {

// Squaring favours small values: a draw of 0.5 becomes 0.25, so Attack gets 0.025 and Release 2.5.
// Delay keeps its value.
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

/// Builds it once with all its stages: then no setting from the audio thread makes it grow.
void MakeRoom(ZADSR& envelope) {
  // The explicit template argument makes the exchange work on the ZADSRSettings part alone; the
  // rest of the envelope stays in place.
  const ZADSRSettings settings = std::exchange<ZADSRSettings>(envelope, {.Delay = 1, .Hold = 1});
  const bool customShape = std::exchange(envelope.CustomShape, false);
  envelope.UpdateEnvelope();
  static_cast<ZADSRSettings&>(envelope) = settings;
  envelope.CustomShape = customShape;
  envelope.UpdateEnvelope();
}

}  // namespace

void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZADSRModel& model) {
  static constexpr double ZADSR::*Settings[] = {
      &ZADSR::Delay,   &ZADSR::Attack,    &ZADSR::Hold,        &ZADSR::Decay,      &ZADSR::Release,
      &ZADSR::Sustain, &ZADSR::Smoothing, &ZADSR::AttackShape, &ZADSR::DecayShape, &ZADSR::ReleaseShape};
  constexpr int Count = static_cast<int>(std::size(Settings));
  ModelParameters::Forms forms;
  for (const char* name : {"Delay", "Attack", "Hold", "Decay", "Release"}) {
    forms.push_back(ModelParameters::Form(name, 0, 10, &TimeMSUnit));
    forms.back().curve = ZValueCurve::FourthPower;
  }
  for (const char* name : {"Sustain", "Smoothing"}) forms.push_back(ModelParameters::Form(name, 0, 1));
  for (const char* name : {"Attack shape", "Decay shape", "Release shape"})
    forms.push_back(ModelParameters::Form(name, -1, 1));
  // Hosts know a last one that does nothing: the numbers of all others rely on it.
  forms.push_back(ModelParameters::Form("Reserved", 0, 1, nullptr));
  // Shared because getter and setter are separate function objects that must see the same number.
  const auto reserved = std::make_shared<double>(0.5);

  ZADSR& envelope = *model.envelope;
  envelope.Lock = &plugin.channelCountLock;
  MakeRoom(envelope);
  auto adapter = std::make_unique<ModelParameters>(
      place, std::move(forms), Count + 1,
      [&envelope, reserved](int i) { return i < Count ? envelope.*Settings[i] : *reserved; },
      [&envelope, reserved](int i, double value) {
        if (i == Count) {
          *reserved = value;
          // SetValue then skips onChange and the editor, yet the host reads back what it wrote.
          return false;
        }
        envelope.*Settings[i] = value;
        envelope.UpdateEnvelope();
        return true;
      });
  adapter->randomize = [&envelope](double) { RandomizeEnvelope(envelope); };
  adapter->updateEditor = [model] {
    if (auto* editor = GetOpenEditor(model.editor)) editor->Actualise();
  };
  adapter->connectEvents = [model](ModelParameters& self) {
    if (auto* editor = GetOpenEditor(model.editor)) self.SendAllOn(editor->EnvelopeChanged);
  };
  plugin.AddAutomationAdapter(std::move(adapter));
}
