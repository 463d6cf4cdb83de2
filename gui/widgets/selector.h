#pragma once

#include <vector>

#include "gui/base/control.h"
#include "gui/widgets/value_holder.h"

/// A one-of-n choice as a strip of equal cells, which look like tabs. The user's changes post `OnNotify`.
///
/// With a value the items are the value's, and the selection follows it at every Actualise. Without one, the owner adds
/// the items and may bind the selection to a number:
///
///     for (auto text : {"Left", "Both", "Right"}) selector.AddItem(Translate(text));
///     selector.SetValueReference(&settings.channels);
class ZSelector : public ZControl {
 public:
  ZSelector(ZControl* parent, const ZString& name, ZValueHolder value = {});

  bool Vertical = false;  // the items are stacked

  ZValue* GetValue() const { return value.Get(); }
  /// Replaces the value and all items.
  void SetValue(ZValueHolder value);
  /// Neither lays out nor repaints.
  void AddItem(const ZSharedContent& content);
  int GetItemCount() const { return static_cast<int>(items.size()); }

  /// Always the index of an item; 0 when there are none.
  int GetSelected() const;
  /// Binds or sets the selection (ZValueStorage::Assign) and clamps it, if there are items.
  void SetValueReference(const ZValueStorage<int>& index, bool notify = false);

  /// Empty for an index without an item.
  ZRect GetItemRect(int index) const;
  /// -1 outside all items.
  int GetItemAt(ZPoint at) const;

  void Actualise() override;
  void UpdatePlacement() override;
  ZPoint GetMinimalContentSize() override;
  void Paint(ZDrawer& drawer) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint) override { return ZStdCursor::Link; }
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;

 private:
  void SetHovered(int index);

  ZValueHolder value;
  std::vector<ZSharedContent> items;
  ZValueStorage<int> selected = 0;
  int hovered = -1;
};
