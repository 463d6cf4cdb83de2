#pragma once

#include "core/values/value_storage.h"
#include "gui/base/control.h"

/// Edits a direction: a vector of unit length, drawn as a line from the centre of a circle. Positive y points down.
/// Every press and every move of a drag posts `OnNotify`.
class ZVector2DEditor : public ZControl {
 public:
  using Vector = ZVector2DT<double>;

  /// The initial vector is not normalized.
  ZVector2DEditor(ZControl* parent, const ZString& name, const ZValueStorage<Vector>& vector = {});

  bool InvertY = false;  // positive y points up

  Vector GetValue() const { return vector.Get(); }
  /// Binds or sets the vector (ZValueStorage::Assign) and normalizes it. Does not notify.
  void SetValue(const ZValueStorage<Vector>& vector);
  /// Points the vector at a point in window coordinates. The centre changes nothing.
  void SetFromPoint(ZPoint point);

  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  bool HasHelp() const override { return true; }

 private:
  ZPoint GetCenter() const;

  ZValueStorage<Vector> vector;
};
