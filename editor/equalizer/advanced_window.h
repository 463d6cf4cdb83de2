#pragma once

#include "editor/equalizer/band_window_base.h"
#include "gui/base/setting_watch.h"

/// "Band n advanced settings": how a dynamic band measures its level, and the curve from that level to its gain.
/// Listening to the detector's band-pass ends when the window is hidden or destroyed.
class ZAdvancedDynamicSettingsWindow final : public ZBandWindowBase {
 public:
  ZAdvancedDynamicSettingsWindow(ZEqualizerView& view, int band);
  ~ZAdvancedDynamicSettingsWindow() override;

 private:
  void AddGeneralPanel(ZControl& body);
  void AddBandPassPanel(ZControl& body);
  void AddLevelTransformation(ZControl& body);
  void SetMonitoredBand(int monitored);
  void OnHide() override;

  bool monitor;  // whether the band's detector is heard
  ZSettingWatch watch{*this};
};
