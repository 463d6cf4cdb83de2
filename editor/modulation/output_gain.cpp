#include "editor/modulation/output_gain.h"

#include "core/base/exception.h"
#include "editor/modulation/adapter_editor.h"
#include "gui/base/cursor_scope.h"
#include "gui/dialogs/progress_window.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/presets/preset_file.h"

namespace {

constexpr int StepMilliseconds = 100;
constexpr int StepsPerMeasurement = 40, StepsPerPreset = 50;

/// The gain compensation runs, and the pointer shows the wait cursor, for the length of a scope. The user's "AGC" stays
/// as it is: a project may be saved or loaded meanwhile.
class ZMeasurementScope {
 public:
  explicit ZMeasurementScope(ZAdapterEditor& editor) : adapter(editor.Adapter) { Switch(true); }
  ~ZMeasurementScope() { Switch(false); }

 private:
  void Switch(bool on) {
    adapter.measuresGain = on;
    adapter.InitProcessing();
  }

  ZAudioPlugin& adapter;
  const ZCursorScope waiting{ZStdCursor::Wait};
};

void ApplyMeasuredGain(ZAdapterEditor& editor) {
  editor.Adapter.ApplyGainCompensation(editor.Adapter.GetCompensationGain());
}

/// Shows the window modally and calls `step` with 1 to `count`, one every StepMilliseconds. Ends early when the window
/// is cancelled or closed. Rethrows what `step` throws.
void RunSteps(ZProgressWindow& progress, int count, const std::function<void(int)>& step) {
  std::exception_ptr failure;
  int done = 0;
  ZGuiTimer timer;
  timer.Every(StepMilliseconds, [&] {
    const auto isEnding = [&] { return progress.IsCancelled() || progress.TopLevel.ModalResult != ZResult::None; };
    try {
      if (!isEnding()) step(++done);
    } catch (...) {
      failure = std::current_exception();
    }
    if (done < count && !failure && !isEnding()) return;
    timer.Stop();
    progress.TopLevel.CloseWithOwnedWindows();
  });
  progress.TopLevel.ShowModal(progress.TopLevel.GetOwner());
  if (failure) std::rethrow_exception(failure);
}

/// Measures `count` times. `begin` prepares a measurement, and `end` follows when its gain has been applied. Ends early
/// when other settings are loaded: they keep theirs.
void Measure(ZAdapterEditor& editor, ZControl& owner, int count, const std::function<void(int)>& begin,
             const std::function<void(int)>& end) {
  const ZMeasurementScope scope(editor);
  const int steps = count * StepsPerMeasurement;
  ZProgressWindow progress(Translate("Computing optimal output gain using AGC"), &owner,
                           {.maximum = static_cast<double>(steps), .cancellable = false});
  const int loads = editor.Adapter.CountLoads();
  begin(0);
  RunSteps(progress, steps, [&](int step) {
    if (loads != editor.Adapter.CountLoads()) return progress.TopLevel.CloseWithOwnedWindows();
    if (step % StepsPerMeasurement == 0) {
      const int next = step / StepsPerMeasurement;
      ApplyMeasuredGain(editor);
      end(next - 1);
      if (next < count) begin(next);
    }
    progress.SetProgress(step);
  });
}

}  // namespace

void ComputeOutputGainByAGC(ZAdapterEditor& editor) {
  const auto nothing = [](int) {};
  if (editor.Adapter.gainCompensation)
    ApplyMeasuredGain(editor);
  else
    Measure(editor, editor, 1, nothing, nothing);
}

void AutoGainBanks(ZAdapterEditor& editor, ZControl& owner, int multiParameter) {
  ZMultiParameter& model = editor.Adapter.MultiParameters.at(multiParameter);
  const auto show = [&] { editor.OnMultiParameterChanged.Fire({{nullptr, &editor}, multiParameter}); };
  const auto load = [&](int bank) {
    editor.ReportEdit(model.Value, model.LoadBank(bank));
    show();
  };
  Measure(editor, owner, model.BankCount, load, [&](int bank) { model.SaveBank(bank); });
  show();
}

void ProcessPresets(ZAdapterEditor& editor) {
  auto& adapter = editor.Adapter;
  adapter.gainCompensation = true;
  adapter.InitProcessing();
  editor.Invalidate();  // the AGC button
  ZPresetManagerBase& presets = adapter.Presets;
  const int count = presets.CountPresets();
  if (count == 0) return;

  // Others may change the file meanwhile, so the preset is found again by its folders and name.
  std::optional<ZPresetPlace> loaded;
  ZString loadedContent;
  const int states = adapter.CountLoadedStates();
  const ZString mode = EnumText(adapter.channelMode.Get());
  int loads = adapter.CountLoads();
  const auto load = [&](int position) {
    loaded.reset();
    ZPresetDocument document = presets.OpenDocument();
    const std::vector<ZXMLItem*> items = CollectPresetItems(document.Root());
    if (position >= std::ssize(items)) return;
    const auto loadNow = [&](ZXMLItem& settings) {
      // One without a mode must not get that of the preset before it.
      if (!settings.HasAttribute("ChannelMode")) settings.SetAttribute("ChannelMode", mode);
      return adapter.LoadFrom(settings, loads);
    };
    if (!presets.LoadPresetData(*items[position], loadNow)) return;
    adapter.TellHostOfChanges();
    loads++;
    presets.SetCurrentPreset(document.Root(), items[position]);
    loaded = ZPresetPlace::Of(*items[position]);
    loadedContent = items[position]->ToHexText(false);
  };
  const auto store = [&] {
    if (!loaded) return;
    ZPresetDocument document = presets.OpenDocument();
    const ZXMLItem* const present = loaded->Find(document.Root());
    if (!present || present->ToHexText(false) != loadedContent) return;  // others have saved something else meanwhile
    ApplyMeasuredGain(editor);
    const ZXMLItem processed = presets.MakePreset({});
    if (loads == adapter.CountLoads()) document.ReplacePreset(*loaded, processed);
  };

  ZProgressWindow progress(Translate("Processing presets"), &editor, {.maximum = count - 1.0});
  load(0);
  RunSteps(progress, count * StepsPerPreset, [&](int step) {
    const int present = adapter.CountLoads();
    // The next preset would take the place of a project that the host has loaded.
    if (states != adapter.CountLoadedStates()) return progress.TopLevel.CloseWithOwnedWindows();
    if (step % StepsPerPreset != 0) return;
    const int next = step / StepsPerPreset;
    // A MIDI controller may have stepped to another preset.
    if (std::exchange(loads, present) == present) store();
    if (next < count) load(next);
    progress.SetProgress(next - 1);
  });
}
