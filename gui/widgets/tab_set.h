#pragma once

#include <deque>
#include <memory>
#include <optional>

#include "core/values/value_storage.h"
#include "gui/base/control.h"

class ZButton;

/// A row of tabs that shows the page of the selected tab and hides the others. The user's choice posts `OnNotify`.
///
/// In fit mode the tabs share the width equally. Otherwise each has its own width, two arrows scroll the row, and the
/// right mouse button opens a menu of all tabs.
class ZTabSet : public ZControl {
 public:
  struct TabItem {
    ZSharedContent Content;
    ZControlRef<> Page;
    int Width = 0;          // of the content, in pixels
    bool Measured = false;  // Width follows the content and the style
    /// When set, the tab shows a check mark for this flag, and a click on the mark toggles it.
    std::optional<ZValueStorage<bool>> Check;
  };

  ZTabSet(ZControl* parent, const ZString& name, bool fitAllButtons = false);
  ~ZTabSet() override;

  /// Posted with the index of the tab whose check mark was toggled.
  ZEvent<ZOnItemParams<int>> OnItem;

  /// Content of the default alignment is centred. A width of 0 is replaced by the measured one.
  /// The record lives as long as the tab set.
  TabItem& AddTab(const ZSharedContent& content, ZControl* page = nullptr, int width = 0);
  int GetTabCount() const { return static_cast<int>(tabs.size()); }
  TabItem& GetTab(int index) { return tabs.at(index); }

  /// Always the index of a tab; 0 when there are none.
  int GetSelected() const;
  /// Binds or sets the selection (ZValueStorage::Assign) and clamps it, if there are tabs.
  void SetSelected(const ZValueStorage<int>& index, bool notify = false);
  void SetFitAllButtons(bool on);

  /// In control coordinates. Neighbours overlap as the style says.
  ZRect GetTabRect(int index) const;
  /// -1 outside all tabs.
  int GetTabAt(ZPoint at) const;
  void EnsureTabVisible(int index);
  virtual void ShowContextMenu();

  void Actualise() override;
  void UpdatePlacement() override;
  ZPoint GetMinimalContentSize() override;
  uint8_t GetExpandFlags() override { return fitAllButtons ? 0 : ZExpand::Both; }
  void Paint(ZDrawer& drawer) override;
  bool PreviewInput(ZControl* child, const ZSystemEvent& event) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint at) override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  void GetUsageHelp(ZXMLItem& item) const override;
  bool HasHelp() const override { return true; }

 protected:
  /// Draws the content and the check mark of a tab into its content rectangle.
  virtual void DrawTab(ZDrawer& drawer, int index, const ZRect& rect, uint8_t state);
  ZRect GetTabContentRect(const ZRect& tab) const;

 private:
  struct Metrics {
    int left, right, overlap;
    int Step() const { return left + right - overlap; }
  };
  Metrics GetMetrics() const;
  ZRect GetCheckRect(const ZRect& content) const;
  ZButton& AddArrow(const ZString& name, ZStdIcon icon);
  void UpdateArrowButtons();
  void ScrollLeft();
  void ScrollRight();
  void PaintTab(ZDrawer& drawer, int index);
  ZControl* GetSelectedPage() const;
  void Press(ZPoint at);
  void SetHovered(int index);

  std::deque<TabItem> tabs;
  ZValueStorage<int> selected = 0;
  int hovered = -1;
  int scrollOffset = 0;  // pixels by which the row is moved to the left
  bool fitAllButtons;
  bool actualising = false;  // showing a page or an arrow lays the window out again, which actualises the tab set
  ZButton& leftArrow;
  ZButton& rightArrow;
  std::unique_ptr<ZControl> contextMenu;
};
