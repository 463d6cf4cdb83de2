// Keeps controls that are bound to settings up to date when something else changes those: a loaded state, a preset,
// or a control in another window.
#pragma once

#include <vector>

#include "core/base/relaxed.h"
#include "gui/base/control.h"
#include "gui/base/gui_timer.h"

/// Compares the settings with their last values at every tick. Settings and controls outlive the watch.
class ZSettingWatch {
 public:
  ZSettingWatch() {
    tick.EveryTick([this] { Check(); });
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

  /// Compares now.
  void Check() {
    for (const auto& check : checks) check();
  }

 private:
  std::vector<std::function<void()>> checks;
  ZGuiTimer tick;
};
