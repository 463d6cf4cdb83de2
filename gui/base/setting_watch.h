// How a view follows its model. It shows its own edits at once, and compares what it shows with the model at every
// tick. So whoever else changes the model (a loaded state, a preset, the host, a modulator, another window), the view
// follows without being told.
//
//     ZSettingWatch watch{*this};                     // a member of the view
//
//     watch.Add(analyzer.freeze, button);             // a setting, and the control that is bound to it
//     watch.Add(analyzer.slope, [this] { ... });      // a setting, and what follows from its change
//     watch.Add([this] {                              // whatever takes another comparison
//       if (areas.Copy() != stored) Actualise();
//     });
//
// What cannot be compared, such as an error or the end of a job, reaches the view through a ZViewSlot.
#pragma once

#include <vector>

#include "core/base/relaxed.h"
#include "gui/base/control.h"
#include "gui/base/gui_timer.h"

/// Settings and controls outlive the watch.
class ZSettingWatch {
 public:
  /// Compares only while the view's window is shown.
  explicit ZSettingWatch(const ZControl& view) {
    tick.EveryTick([this, &view] {
      if (view.TopLevel.IsShown()) Check();
    });
  }

  /// Calls `onChange` whenever the setting has changed.
  template <class T>
  void Add(const ZRelaxed<T>& setting, std::function<void()> onChange) {
    checks.push_back([&setting, last = setting.Get(), onChange = std::move(onChange)]() mutable {
      const T now = setting;
      if (std::exchange(last, now) != now) onChange();
    });
  }
  /// The control shows the setting, and so keeps no value of its own in the window's state.
  template <class T>
  void Add(const ZRelaxed<T>& setting, ZControl& control) {
    control.EnableSaveState = false;
    Add(setting, [&control] { control.Actualise(); });
  }
  /// Calls `compare`, which renews what has changed.
  void Add(std::function<void()> compare) { checks.push_back(std::move(compare)); }

  /// Compares now.
  void Check() {
    for (const auto& check : checks) check();
  }

 private:
  std::vector<std::function<void()>> checks;
  ZGuiTimer tick;
};
