/*
 * Builds the window with the settings of the automatic equalization and hands it to ShowDialog.
 * The value controls, the switcher and the check boxes are bound directly to fields of the core
 * and registered with a watch that the window owns. The transformation curve is shared with the
 * core under its lock instead. There is thus no step that copies values from the window to the
 * core, and the core has to outlive the window.
 */
#include "editor/product/auto_eq_settings.h"

#include "core/base/exception.h"
#include "core/values/value_enum.h"
#include "core/values/value_units.h"
#include "editor/shapes/envelope_editor.h"
#include "gui/base/open_dialogs.h"
#include "gui/base/setting_watch.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "product/auto_eq.h"

void ShowAutoEqSettingsWindow(ZControl& owner, FelquistCore& core, ZValueControlKind kind) {
  auto shown = std::make_unique<ZWindow>("EqSettings");
  // Moving `shown` at the end hands over the pointer, not the window, so this reference and those
  // to the controls stay valid while the window lives.
  ZWindow& window = *shown;
  window.TopLevel.InitializeWindow(&owner, Translate("Settings"));
  // The values shown here belong to the core, so the window doesn't save them with its own state.
  window.SaveSubControlState = false;
  // Owned by the window, because it has to live as long as the controls registered with it and not
  // just until this function returns.
  auto& watch = window.AdoptObject(std::make_unique<ZSettingWatch>(window));

  // Values are made with their default and bound to the setting afterwards.
  const auto addValue = [&](const char* name, const char* label, auto& setting, auto value, const char* help) {
    // Binding comes first because `value` is empty once it has been moved into the control. `auto`
    // lets the same steps serve frequencies, whole numbers and gains.
    value->Bind(&setting);
    ZControl& control = *CreateValueControl(window, kind, Translate(label), name, std::move(value));
    control.SetHelp(Translate(help));
    watch.Add(setting, control);
  };
  const bool trackers = kind == ZValueControlKind::Tracker;
  window.AddLayout<ZLayoutGrid>(trackers ? 2 : 4);
  addValue("bottomfreq", "Bottom frequency", core.lowestFrequency, std::make_unique<ZValueFrequency>(20),
           "<name>Bottom frequency</name> defines lowest frequency taken into account when performing automatic "
           "equalization. Use it to avoid unnecessary processing the bottom-end.");
  addValue("topfreq", "Top frequency", core.highestFrequency, std::make_unique<ZValueFrequency>(20000),
           "<name>Top frequency</name> defines highest frequency taken into account when performing automatic "
           "equalization. Use it to avoid unnecessary processing the high-end.");
  // The default comes first, then the range: 4 bands, adjustable from 1 to 7. The gain below
  // follows the same order, with -40 dB between -100 and 0.
  addValue("maxbands", "Maximum bands", core.maximumBands, std::make_unique<ZValueNumber<int>>(4, 1, 7),
           "<name>Maximum bands</name> defines maximal number of bands generated during the automatic equalization. "
           "More bands match the source analysis more closely, which is not always what you want. The "
           "<reference>Smoothness</reference> parameter also controls how much detail is matched.");
  // Made outside the call because its format has to be set before ownership passes to `addValue`.
  auto limit = std::make_unique<ZValueGain>(-40, -100, 0);
  limit->format = "{+0.2} dB";
  addValue("SpaceInMixLimit", "Space in mix limit", core.spaceInMixLimit, std::move(limit),
           "<name>Space in mix limit</name> defines minimal volume at which the mix analysis is considered empty. With "
           "a limit of -20 dB for example, a mix that measures -20 dB at 1000 Hz counts as empty there, and Separate "
           "leaves 1000 Hz alone. At -10 dB it counts as 50% occupied, and Separate may cut 1000 Hz from the track if "
           "the target contains it.");

  // Trackers already have a grid of 2 and go on filling it. The other kinds used a grid of 4 for
  // the values, so the algorithm needs a new one.
  if (!trackers) window.AddLayout<ZLayoutGrid>(2);
  // Done by hand since `addValue` would create a control of the given `kind`, while this choice
  // needs a switcher with a separate label. As there, the value is bound before it is moved.
  auto choice = std::make_unique<ZValueEnum<ZFAAlgorithm>>(ZFAAlgorithm::Default);
  choice->Bind(&core.algorithm);
  auto& algorithm = window.Add<ZSwitcher>("Algorithm", std::move(choice));
  AddLabeledControl(window, Translate("Algorithm"), algorithm);
  algorithm.SetHelp(Translate(
      "<name>Algorithm</name> controls which algorithm is used to determine actual analog filters for your graph. "
      "<b>Default</b> tries every filter at every frequency and is the most accurate. <b>Optimized</b> estimates the "
      "best frequency of each filter, which takes much less processing but may match less closely."));
  watch.Add(core.algorithm, algorithm);

  // A check box takes the address of its setting directly, so it needs no value object and no
  // Bind.
  auto& neverAmplify =
      window.AddLayout<ZLayoutTop>().Add<ZCheckBox>("neveramplify", Translate("Never amplify"), &core.neverAmplify);
  neverAmplify.SetHelp(Translate(
      "<name>Never amplify</name> means that automatic equalization only attenuates frequencies, no amplification "
      "occurs. Amplification also raises the noise, but without it the output level will be lower."));
  watch.Add(core.neverAmplify, neverAmplify);

  // Decided when the window is built: where pass and notch filters are unavailable anyway, the
  // choice is left out rather than shown disabled.
  if (!core.passNotchUnavailable) {
    auto& box = window.AddLayout<ZLayoutTop>().Add<ZCheckBox>("disablepassnotch", Translate("Disable pass/notch"),
                                                              &core.disablePassNotch);
    box.SetHelp(Translate(
        "<name>Disable pass/notch</name> makes automatic equalization use only peak and shelf filters. The dry/wet "
        "parameter then works without linear phase too."));
    watch.Add(core.disablePassNotch, box);
  }

  // Edits the core's own curve, so the lock is passed along with it. Unlike the controls above, it
  // isn't registered with the watch.
  auto& curve = window.Add<ZEnvelopeEditorControl>("envelope", SharedEnvelope(core.adaptionCurve, &core.GetLock()));
  window.SetClientControl(&curve);
  curve.SetControlType(ZControlType::Panel);
  curve.GraphEditor.MinClientSize = {360, 200};
  curve.SetCaption(Translate("Transformation"));
  curve.SetHelp(Translate(
      "<name>Transformation</name> changes the requested frequency response. The x axis is the requested response "
      "before the transformation, and the y axis the response after it. A single curvature point is enough to "
      "exaggerate or sharpen the result."));

  CreateOkCancelButtons(window, true);
  // Gives the window away, so all controls have to be in place before this call.
  ShowDialog(owner, std::move(shown));
}
