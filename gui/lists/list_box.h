// List boxes: rows in one or several columns, with selection, check boxes and reordering by drag.
//
//     auto& list = panel.Add<ZStringListBox>("Targets");
//     list.MinClientSize.x = 150;    // a list does not measure its texts
//     list.Emplace("Gain").Data = parameterIndex;
//     list.OnSelect.AddHandler(this, [&](auto&) { Show(list.GetCurrentItem()); });
//
// A list of anything else is a ZListBoxT over a subclass of ZListItem. All events are posted. Indices outside the items
// are ignored. The cost of scrolling and painting does not depend on the number of items.
#pragma once

#include "core/base/list.h"
#include "gui/base/control.h"
#include "gui/lists/list_items.h"

class ZScrollBar;

/// Everything of a list box that does not depend on the type of its items.
class ZListBoxBase : public ZControl {
 public:
  ZEvent<ZOnNotifyParams> OnSelect;
  ZEvent<ZOnNotifyParams> OnScroll;      // the first visible item changed
  ZEvent<ZOnNotifyParams> OnItemMove;    // each step of a drag that reorders
  ZEvent<ZOnNotifyParams> OnItemsMoved;  // the end of such a drag
  ZEvent<ZOnNotifyParams> OnEnterKey;    // without a handler, Enter goes to the default button
  /// The current item was double-clicked: not its check box, nor the ground below the last row.
  ZEvent<ZOnNotifyParams> OnItemDoubleClick;

  // Settings. Call Actualise after changing them in a list that is shown.

  bool MultiSelect = false;
  bool SelectOnMove = false;  // the current item follows the pointer
  bool ItemChecks = false;
  bool ItemsMovable = false;
  bool SkipDisabledItems = false;  // the mouse never makes them current
  bool SavesItemState = true;      // the current item, checks and selection go into the window's state
  int MinVisibleRows = 2;
  int CheckBoxMargin = 4;  // at 100 %

  /// At 100 %. 0 measures each item's content. At first the style's default.
  void SetItemHeight(int height);
  void SetColumnCount(int count);
  /// In pixels; used while the column count is computed.
  void SetColumnWidth(int width);
  void SetComputeColumnCount(bool compute);
  int GetColumnCount() const { return columnCount; }

  // Items (list_box.cpp).

  int Count() const { return items.Count(); }
  bool IsValidIndex(int index) const { return index >= 0 && index < Count(); }
  /// Throws "Index out of range.".
  const ZListItem& GetListItem(int index) const { return items[index]; }
  /// -1 for an item of another list.
  int IndexOf(const ZListItem* item) const { return items.IndexOf(item); }
  /// An exact match, or else the first that differs only in case. -1 without one, and for an empty text.
  int FindItemByText(const ZString& text) const;
  /// Empty without items.
  ZString GetCurrentItemText() const;
  void RemoveItem(const ZListItem* item);
  void RemoveAllItems();

  // Selection and checks.

  /// The selected item or, with MultiSelect, the one that has the focus. 0 in an empty list.
  int GetCurrentIndex() const { return current; }
  /// Makes an item current and scrolls it into view. Leaves the flags of a multi-selection alone.
  void SetSelected(int index, bool notify);
  /// These three are for multi-selection lists.
  void SetItemSelected(int index, bool selected, bool notify);
  void SelectAll(bool selected, bool notify);
  int GetFirstSelectedIndex() const;
  void SetItemCheck(int index, ZCheckBoxState state, bool notify);
  /// For the selected, enabled items of a multi-selection list.
  void SetCheckOfSelected(ZCheckBoxState state, bool notify);
  /// What a click on the item's check box does.
  void ToggleCheck(int index, bool notify);

  // Scrolling and geometry (list_layout.cpp).

  int GetFirstVisible() const { return view.first; }
  /// Items that are shown at least in part, and those that are shown whole.
  int GetVisibleCount() const { return view.visible; }
  int GetPageCount() const { return view.page; }
  void SetFirstVisible(int index);
  /// Scrolls as little as is needed to show the whole item.
  void EnsureVisible(int index);
  ZScrollBar& GetScrollBar() const { return scrollBar; }
  /// In pixels; 0 with measured heights.
  int GetRowHeight() const;
  /// The measured height, at least 1.
  virtual int GetItemHeight(int index) const;
  /// Empty for an item that is not visible.
  ZRect GetItemRect(int index) const;
  ZRect GetCheckBoxRect(int index) const { return GetCheckBoxRectIn(GetItemRect(index)); }
  /// The nearest item, also for points outside the list; -1 without items.
  int ItemFromPoint(ZPoint point) const;
  void InvalidateItem(int index) { InvalidateRectangle(GetItemRect(index)); }

  /// Brings the current item, the columns and the scroll bar in line with the items, and repaints.
  void Actualise() override;
  void UpdatePlacement() override;
  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  void Paint(ZDrawer& drawer) override;
  ZCursorChoice GetCursor(ZPoint point) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  void CancelPress() override;
  bool HasHelp() const override { return true; }
  void GetUsageHelp(ZXMLItem& item) const override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;

 protected:
  static constexpr int ItemInset = 2;  // left and right of an item's content, at 100 %

  ZListBoxBase(ZControl* parent, const ZString& name);

  /// Ground, check box and content of one row.
  virtual void PaintItem(ZDrawer& drawer, const ZRect& rect, int index);
  /// The content of one row. The drawer is in the item's state.
  virtual void DrawItem(ZDrawer& drawer, const ZContentData& content, ZRect rect, int index);
  /// Applies the selection rules to the item that an input designates.
  virtual void OnItemAction(const ZSystemEvent& event, int index);
  /// One step of a drag. A list that mirrors a model overrides it to move the model's record too.
  virtual void MoveItem(int from, int to);
  /// Fires the typed OnCheck.
  virtual void FireCheck(ZListItem& item) = 0;

  /// A row height that is not scaled any more, until the next SetItemHeight or ResetRowHeight. 0 measures each item.
  void FixRowHeight(int pixels) { fixedRowHeight = pixels; }
  void ResetRowHeight() { fixedRowHeight.reset(); }
  /// A check box with its two margins.
  int GetCheckColumnWidth() const;

  ZList<ZListItem> items;

 private:
  struct View {
    int first = 0;
    int visible = 1;
    int page = 1;
  };

  bool HasMeasuredHeights() const { return (fixedRowHeight ? fixedRowHeight : itemHeight) == 0; }
  /// How far apart the indices of two items are that stand above each other.
  int GetRowStep() const { return HasMeasuredHeights() ? 1 : columnCount; }
  int GetColumnWidth() const;
  ZRect GetCheckBoxRectIn(const ZRect& itemRect) const;
  bool ShowsCheckBox(int index) const { return ItemChecks && items[index].HasCheckBox; }
  bool IsOnCheckBox(int index, ZPoint point) const;
  /// With measured heights: the rectangles of the items that are visible from `first` on.
  std::vector<ZRect> PlaceMeasuredItems(int first) const;
  View FitMeasuredItems() const;
  int MeasuredItemFromPoint(int column, int y) const;
  void UpdateVisibleRows();

  bool ProcessKey(const ZSystemEvent& event);
  bool ProcessEnter(const ZSystemEvent& event);
  /// The item that a navigation key leads to, which may lie outside the list.
  int GetKeyTarget(uint32_t keyCode) const;
  /// In the column to the left (-1) or right (1) of the current item.
  int GetItemBeside(int direction) const;
  void PressAt(const ZSystemEvent& event);
  /// None when it has left.
  void SetPointer(std::optional<ZPoint> point);
  void DragTo(int index);
  void EndItemDrag();
  void Post(ZEvent<ZOnNotifyParams>& event) { event.Post(GlobalEventProcessor, {{nullptr, this}}); }

  ZScrollBar& scrollBar;
  std::optional<int> itemHeight;  // none: the style's default
  std::optional<int> fixedRowHeight;
  int columnCount = 1;
  int wantedColumnWidth = 10;
  bool computeColumnCount = false;
  int current = 0;
  int anchor = 0;                 // where a range selected with Shift starts
  std::optional<ZPoint> pointer;  // while it is over the list
  View view;
  bool itemPressed = false;  // until the release, moves drag the current item
  ZPoint pressPoint;
  bool itemClicked = false;  // by the last press, so the second half of a double click means the current item
  bool moved = false;        // the running drag has moved items
};

/// A list box that owns items of one subclass of ZListItem.
template <class Item>
class ZListBoxT : public ZListBoxBase {
 public:
  explicit ZListBoxT(ZControl* parent, const ZString& name = ZString()) : ZListBoxBase(parent, name) {}

  ZEvent<ZOnItemParams<Item*>> OnCheck;

  Item& InsertItem(int index, std::unique_ptr<Item> item) {
    auto& inserted = static_cast<Item&>(items.Insert(index, std::move(item)));
    ZListBoxBase::Actualise();
    return inserted;
  }
  Item& AddItem(std::unique_ptr<Item> item) { return InsertItem(Count(), std::move(item)); }
  /// Appends Item(arguments...).
  template <class... Arguments>
  Item& Emplace(Arguments&&... arguments) {
    return AddItem(std::make_unique<Item>(std::forward<Arguments>(arguments)...));
  }
  /// Throws "Index out of range.".
  Item& GetItem(int index) const { return static_cast<Item&>(items[index]); }
  /// Null without items.
  Item* GetCurrentItem() const { return IsValidIndex(GetCurrentIndex()) ? &GetItem(GetCurrentIndex()) : nullptr; }

 private:
  void FireCheck(ZListItem& item) final { OnCheck.Fire({{&GlobalEventProcessor, this}, static_cast<Item*>(&item)}); }
};

using ZStringListBox = ZListBoxT<ZStringListBoxItem>;

/// The list box of GUI definitions, which reads its items from XML.
class ZListBox : public ZListBoxT<ZListBoxItem> {
 public:
  using ZListBoxT::ZListBoxT;

  void LoadFromXml(const ZXMLItem& item) override;
};
