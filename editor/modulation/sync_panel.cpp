/*
 * Fills a panel with the tempo synchronization controls of a modulator and binds them to its
 * parameter records. Edits go through storage obtained from GetEditedStorage, while one
 * ZSettingWatch, owned by the panel, follows the same values for changes made elsewhere.
 * Notifications of the controls are passed on as the panel's own, so its owner has one event to
 * listen to.
 */
#include "editor/modulation/sync_panel.h"

#include "core/base/exception.h"
#include "core/values/value_list.h"
#include "core/values/value_units.h"
#include "gui/base/caption_button.h"
#include "gui/base/setting_watch.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tracker.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/modulators/modulator.h"

namespace {

std::unique_ptr<ZValueList> MakeList(const ZLFO& modulator, ZParameterRecord& record) {
  auto list =
      std::make_unique<ZValueList>(GetEditedStorage<int>(modulator.plugin, record), ZEnumNames(record.valueNames));
  list->defaultValue = static_cast<int>(record.defaultValue);
  return list;
}

// The control must already be a child of the panel, since the label and the forwarded notification
// both go to its parent.
void AddParameter(const ZParameterRecord& record, ZControl& control, ZSettingWatch& watch) {
  ZControl& panel = *control.Parent;
  AddLabeledControl(panel, Translate(record.name), control);
  control.SetHelp(Translate(record.helpText));
  control.OnNotify.AddHandler(&panel, [&panel](auto&) { panel.PostNotify(); });
  watch.Add(record.value, control);
}

}  // namespace

void BuildSynchronizationPanel(ZLFO& modulator, ZControl& panel) {
  panel.SetCaption(Translate(modulator.SyncSwitch.name));
  panel.SetHelp(Translate(modulator.SyncSwitch.helpText));
  panel.SaveSubControlState = false;

  ZRelaxed<bool>& enabled = modulator.HostSync.enabled;
  const auto followSwitch = [&panel, &enabled] { panel.SetChildrenEnabled(enabled); };
  // Called once by hand for the initial state; later calls come from the watch, or from the click,
  // which also posts the panel's notification.
  followSwitch();
  auto& watch = panel.AdoptObject(std::make_unique<ZSettingWatch>(panel));
  watch.Add(enabled, followSwitch);
  auto& enable = panel.AddCaptionButton("enabled", ZStdIcon::Enable, true, &enabled);
  enable.Help = Translate("<name><img icon=enable> button</name> enables or disables the synchronization.");
  enable.OnClick.AddHandler(&panel, [=, &panel](auto&) {
    followSwitch();
    panel.PostNotify();
  });

  // The record keeps the phase as 0 to 1 and the control shows degrees, so a stored 0.25 reads as
  // 90.
  auto phase = std::make_unique<ZValueDegreesFrom01>(GetEditedStorage<double>(modulator.plugin, modulator.SyncPhase));
  phase->defaultValue = modulator.SyncPhase.defaultValue;
  const auto addList = [&](const char* name, ZParameterRecord& record) {
    AddParameter(record, panel.Add<ZSwitcher>(name, MakeList(modulator, record)), watch);
  };
  addList("synclength", modulator.SyncLength);
  addList("synctype", modulator.SyncType);
  AddParameter(modulator.SyncPhase, panel.Add<ZTracker>("syncphase", std::move(phase)), watch);
}
