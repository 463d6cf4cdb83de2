#pragma once

#include "editor/equalizer/band_window_base.h"
#include "editor/presets/clipboard_buttons.h"
#include "gui/base/gui_timer.h"
#include "gui/graphs/peak_meter.h"

class ZButton;
class ZDynamicEqProcessor;
class ZSelector;

/// "Band n settings": type, filter settings and harmonics of a band; for a dynamic band also its channels, its dynamics
/// and two meters. Every edit takes effect at once.
class ZBandWindow final : public ZBandWindowBase {
 public:
  ZBandWindow(ZEqualizerView& view, int band);
  ~ZBandWindow() override;

  void Actualise() override;

 private:
  void AddTypeButtons();
  void AddGeneralPanel();
  void AddChannelSelector(ZControl& panel);
  void NameChannels();
  void AddDynamicsPanel();
  void AddMeters(ZControl& panel);
  void AddHarmonicsPanel();

  void UpdateTypeButtons();
  void StoreBand(const ZStoreRecord& record);
  void OnInvertGain();
  void Edit(std::initializer_list<std::pair<BandField, double>> values);
  void ResetMeters();
  void OnAdvanced();
  void OnBandValueChange() override;
  void OnHide() override;
  void StopMetering();

  ZDynamicEqProcessor* const processor;  // null for plain bands
  ZClipboardManager clipboard;
  ZControl* body = nullptr;           // scrolls where the screen is too small
  std::vector<ZButton*> typeButtons;  // by type
  int shownOrder = -1;                // in their texts
  ZSelector* channels = nullptr;
  MeterGroup meters;
  ZGuiTimer meterTick;
};
