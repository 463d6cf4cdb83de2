#pragma once

#include <optional>

#include "core/values/value_storage.h"
#include "dsp/generator/shared_generator.h"
#include "gui/base/control.h"
#include "gui/base/setting_watch.h"

/// Shows one period of a generator's wave, and follows its renders. With a phase, dragging sideways and the wheel shift
/// that, and a double click resets it; the owner renders the wave on OnNotify.
class ZSignalGeneratorViewer : public ZControl {
 public:
  ZSignalGeneratorViewer(ZControl* parent, const ZString& name, SharedGenerator generator);

  /// In periods, -1 to 1.
  std::optional<ZValueStorage<double>> Phase;
  /// Posted after OnNotify.
  ZEvent<ZOnNotifyParams> PhaseChanged;

  /// Repaints if the wave has changed.
  void Actualise() override;
  ZPoint GetMinimalContentSize() override { return {1, ScaleY(92)}; }
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  ZCursorChoice GetCursor(ZPoint point) override;

 private:
  double GetWaveAt(double phase) const;
  void SetPhase(double phase);

  const SharedGenerator generator;
  SharedGenerator::Table table;
  std::optional<ZPoint> anchor;  // where a drag holds the pointer
  ZSettingWatch watch{*this};
};
