/*
 * Draws a row of tabs, shows the page of the selected one and hides the other pages. Clicks, keys,
 * the menu and a loaded state all go through SetSelected, which stores the index and runs
 * Actualise to switch the pages, scroll the row and set the arrows. GetTabRect is the one source
 * of tab positions for painting, hit tests and scrolling, so these agree with each other. It
 * depends on the widths set by AddTab or GetMinimalContentSize and on scrollOffset, which
 * EnsureTabVisible alone changes.
 */
#include "gui/widgets/tab_set.h"

#include "gui/dialogs/menu.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/usage_help.h"
#include "gui/widgets/widget_support.h"

ZTabSet::ZTabSet(ZControl* parent, const ZString& name, bool fitAllButtons)
    : ZControl(parent, name),
      fitAllButtons(fitAllButtons),
      leftArrow(AddArrow("Down", ZStdIcon::Left)),
      rightArrow(AddArrow("Up", ZStdIcon::Right)) {
  ShowsPressed = true;
  LayoutRatio.y = 0;
  InitializeControlType(*this, ZControlType::TabSet);
  AddLayout<ZLayoutLeft>().PrepareControl(leftArrow);
  AddLayout<ZLayoutRight>().PrepareControl(rightArrow);
  leftArrow.OnClicked.AddHandler(this, [this](auto&) { ScrollLeft(); });
  rightArrow.OnClicked.AddHandler(this, [this](auto&) { ScrollRight(); });
}

ZTabSet::~ZTabSet() = default;

// Runs in the constructor's initialiser list, so nothing that the constructor body sets, such as
// the control type, is available yet.
ZButton& ZTabSet::AddArrow(const ZString& name, ZStdIcon icon) {
  auto& arrow = Add<ZRepeaterButton>(name, icon);
  arrow.AdaptSize();
  arrow.UseParentHelp = true;
  arrow.TabStop = false;
  return arrow;
}

// The deque grows only at its end, which leaves references to its elements valid, so a caller may
// keep the returned record while adding more tabs.
ZTabSet::TabItem& ZTabSet::AddTab(const ZSharedContent& content, ZControl* page, int width) {
  ZDrawer drawer = CreateDrawer();
  // A width given by the caller is left alone later, while 0 sets Measured and lets
  // GetMinimalContentSize renew it. Check can only be set on the returned record, so this first
  // width has no room for the mark.
  TabItem& tab = tabs.emplace_back(TabItem{
      .Content = content, .Page = page, .Width = width ? width : content->ComputeSize(drawer).x, .Measured = !width});
  if (content->alignment == ZAlignment::LeftTop) tab.Content.Edit().alignment = ZAlignment::CenterCenter;
  Actualise();
  return tab;
}

// Clamps on reading, so an index stored before its tab exists takes effect later: with 2 stored,
// the first tab is selected while it is alone, and the third once three have been added.
int ZTabSet::GetSelected() const {
  return ClampIndex(selected.Get(), GetTabCount());
}

// Null without tabs, and also for a tab without a page, such as those LoadFromXml adds.
ZControl* ZTabSet::GetSelectedPage() const {
  return tabs.empty() ? nullptr : tabs[GetSelected()].Page.Get();
}

void ZTabSet::SetSelected(const ZValueStorage<int>& index, bool notify) {
  if (!selected.Assign(index)) return;
  // Writes the clamped index back: 7 with three tabs becomes 2. Without tabs the index stays as
  // given, for GetSelected to clamp later.
  if (!tabs.empty()) selected.Assign(GetSelected());
  {
    // Layout is suspended only while the pages are switched. The scope has to end before
    // UpdateLayout below, and the notification comes last, after the new page has been laid out.
    ZSuspendLayout once(*this);
    Actualise();
  }
  Window->UpdateLayout();
  if (notify) PostNotify();
}

void ZTabSet::SetFitAllButtons(bool on) {
  if (std::exchange(fitAllButtons, on) != on) Actualise();
}

// Brings pages, scroll position and arrows in line with the selection. Calls made while it runs
// return at once, which ends the recursion through the layout.
void ZTabSet::Actualise() {
  if (actualising || tabs.empty()) return;
  actualising = true;
  try {
    ZControl* shown = GetSelectedPage();
    // The old page is hidden before the new one appears, so the two don't compete for space.
    // Comparing pages rather than indices keeps a page visible that several tabs share.
    for (const TabItem& tab : tabs)
      if (tab.Page && tab.Page != shown) tab.Page->SetVisible(false);
    if (shown) shown->SetVisible(true);
    EnsureTabVisible(GetSelected());
    UpdateArrowButtons();
    Invalidate();
  } catch (...) {
    // A page that fails must not stop the placement of the window.
  }
  // Reached after an exception too, since the handler swallows it. If the flag stayed set, every
  // later call would return at the top.
  actualising = false;
}

void ZTabSet::UpdatePlacement() {
  ZControl::UpdatePlacement();
  Actualise();
  // Needed in addition to Actualise, which returns early without tabs and would then leave the
  // arrows visible.
  UpdateArrowButtons();
}

ZTabSet::Metrics ZTabSet::GetMetrics() const {
  return {GetMetric(ZStyleMetric::TabSetLeftSize), GetMetric(ZStyleMetric::TabSetRightSize),
          GetMetric(ZStyleMetric::TabSetOverlapSize)};
}

// Step is the distance between neighbouring tabs without their content, so the overlap is already
// taken off. In scroll mode the result may lie partly or wholly outside BorderRect, and an index
// without a tab throws from at().
ZRect ZTabSet::GetTabRect(int index) const {
  ZRect rect = BorderRect;
  if (tabs.empty()) return rect;
  const Metrics metrics = GetMetrics();
  const int margins = metrics.left + metrics.right, count = GetTabCount();
  const int left = rect.left + index * metrics.Step();
  if (fitAllButtons) {
    // What remains for the contents after all margins. For edges 0 and 299, three tabs, margins of
    // 10 and an overlap of 5, Step is 15 and shared is 249, giving 0 to 103, 98 to 201 and 196 to
    // 299. Multiplying before dividing spreads the rounding, so the last tab ends exactly at the
    // border.
    const int shared = rect.right - rect.left - (count - 1) * metrics.Step() - margins;
    rect.left = left + shared * index / count;
    rect.right = left + margins + shared * (index + 1) / count;
  } else {
    // With widths 40 and 60, Step 15, margins of 20 in total and an offset of 30, tab 1 starts at
    // 15 - 30 + 40 = 25 and ends at 25 + 60 + 20 - 1 = 104.
    rect.left = left - scrollOffset;
    for (int before = 0; before < index; ++before) rect.left += tabs.at(before).Width;
    rect.right = rect.left + tabs.at(index).Width + margins - 1;
  }
  return rect;
}

ZRect ZTabSet::GetTabContentRect(const ZRect& tab) const {
  const Metrics metrics = GetMetrics();
  return {tab.left + metrics.left, tab.top, tab.right - metrics.right, tab.bottom};
}

// The mark gets its own width but at most half of the content: 16 pixels in 0 to 100 start at 84,
// in 0 to 20 at 10. DrawTab and Press both use this rectangle, so the mark reacts where it is
// drawn.
ZRect ZTabSet::GetCheckRect(const ZRect& content) const {
  const ZBitmap* mark = GetStyle().GetIcon(ZStdIcon::Enable);
  if (!mark) return {};
  const int left = std::max((content.left + content.right) / 2, content.right - mark->GetSize().x);
  return {left, content.top, content.right, content.bottom};
}

// Where neighbours overlap, the lower index wins. BorderRect is not checked, so a tab scrolled out
// of view can still be found.
int ZTabSet::GetTabAt(ZPoint at) const {
  for (int index = 0; index < GetTabCount(); ++index)
    if (GetTabRect(index).Contains(at.x, at.y)) return index;
  return -1;
}

// Scrolls just far enough to show the tab. The index may be out of range, as it is clamped below.
void ZTabSet::EnsureTabVisible(int index) {
  if (GetTabCount() < 2) scrollOffset = 0;
  if (GetTabCount() < 2 || fitAllButtons || BorderRect.IsEmpty()) return;
  const ZRect area = BorderRect;
  const int before = scrollOffset;
  // If the last tab ends at 179 in an area that ends at 199, an offset of 50 drops to 30. For a
  // row shorter than the area the offset goes negative here, and the final max brings it back to
  // 0.
  scrollOffset += std::min(GetTabRect(GetTabCount() - 1).right - area.right, 0);  // no gap after the last tab

  const ZRect tab = GetTabRect(ClampIndex(index, GetTabCount()));
  // A tab at least as wide as the area is aligned by its left edge, so that its beginning is what
  // shows.
  if (tab.left < area.left || tab.Width() >= area.Width())
    scrollOffset += tab.left - area.left;
  else if (tab.right > area.right)
    scrollOffset += tab.right - area.right;
  scrollOffset = std::max(scrollOffset, 0);

  if (scrollOffset == before) return;
  Invalidate();
  UpdateArrowButtons();
}

void ZTabSet::UpdateArrowButtons() {
  const bool scrolls = !fitAllButtons && !tabs.empty();
  leftArrow.SetVisible(scrolls);
  rightArrow.SetVisible(scrolls);
  if (!scrolls) return;
  const Metrics metrics = GetMetrics();
  // Both probes lie inside the border by the width of a tab margin, so a neighbour that shows no
  // more than its margin doesn't count as visible. Past the end of a short row the result is -1,
  // which disables the right arrow.
  const int first = GetTabAt({BorderRect.left + metrics.right, BorderRect.top});
  const int last = GetTabAt({BorderRect.right - metrics.left, BorderRect.bottom});
  leftArrow.SetEnabled(first > 0);
  rightArrow.SetEnabled(last >= 0 && last < GetTabCount() - 1);
}

void ZTabSet::ScrollLeft() {
  if (scrollOffset > 0) EnsureTabVisible(GetTabAt({BorderRect.left, BorderRect.top}) - 1);
}

// Beyond the last tab this passes the tab count, which EnsureTabVisible clamps. ScrollLeft relies
// on the same for -1.
void ZTabSet::ScrollRight() {
  EnsureTabVisible(GetTabAt({BorderRect.right, BorderRect.bottom}) + 1);
}

// Also renews the width of measured tabs, now including the check mark, so GetTabRect depends on
// this having run after a change of content or style.
ZPoint ZTabSet::GetMinimalContentSize() {
  if (tabs.empty()) return {};
  ZDrawer drawer = CreateDrawer();
  ZPoint largest;
  for (TabItem& tab : tabs) {
    ZPoint size = tab.Content->ComputeSize(drawer);
    if (const ZBitmap* mark = drawer.GetStyleIcon(ZStdIcon::Enable); tab.Check && mark) size.x += mark->GetSize().x;
    if (tab.Measured) tab.Width = size.x;
    largest = {std::max(largest.x, size.x), std::max(largest.y, size.y)};
  }
  const Metrics metrics = GetMetrics();
  const int count = fitAllButtons ? GetTabCount() : 1;
  // All tabs get the width of the widest in fit mode: three of 50 with Step 15 and overlap 5 need
  // 3 * 65 + 5 = 200. A scrolling row only has to hold its widest tab.
  return {count * (largest.x + metrics.Step()) + metrics.overlap, largest.y};
}

void ZTabSet::Paint(ZDrawer& drawer) {
  if (tabs.empty()) return;
  if (GetControlType() != ZControlType::TabSet)
    drawer.FillRectangle(drawer.GetClipRect(), Faded(drawer.GetStyleColor(ZStdColor::Shape), 30), ZColorOp::Alphablend);
  for (int index = 0; index < GetTabCount(); ++index)
    if (index != GetSelected()) PaintTab(drawer, index);
  PaintTab(drawer, GetSelected());  // last, as it overlaps its neighbours
}

void ZTabSet::PaintTab(ZDrawer& drawer, int index) {
  const ZRect tab = GetTabRect(index), outerClip = drawer.GetClipRect();
  const int bottom = GetSize().y - 1;
  const ZRect band{tab.left, 0, tab.right, bottom};
  // The tab is painted over the full height of the control, but horizontally it is cut at
  // BorderRect, because scrolled tabs reach beyond it.
  const ZRect clip = band.Intersect(outerClip).Intersect({BorderRect.left, 0, BorderRect.right, bottom});
  if (clip.IsEmpty()) return;

  // Only the tab under the pointer reacts to it.
  const uint8_t state = GetDrawState() & ~(index == hovered ? 0 : ZDrawState::Highlighted | ZDrawState::Clicked);
  ZDrawer tabDrawer = drawer;
  tabDrawer.SetEnabled(state);
  drawer.SetClipRect(clip);
  if (GetControlType() == ZControlType::TabSet)
    GetStyle().DrawTabItem(*this, tabDrawer, band, index == GetSelected());
  else if (index == GetSelected())
    drawer.FillRectangle(band, drawer.GetStyleColor(ZStdColor::Shape), ZColorOp::Alphablend);
  DrawTab(drawer, index, GetTabContentRect(tab), tabDrawer.GetEnabled());
  // The next tab intersects its band with the current clip, so leaving this one set would cut that
  // tab away.
  drawer.SetClipRect(outerClip);
}

void ZTabSet::DrawTab(ZDrawer& drawer, int index, const ZRect& rect, uint8_t state) {
  const TabItem& tab = tabs[index];
  ZDrawer tabDrawer = drawer;
  tabDrawer.SetEnabled(state);
  const ZBitmap* mark = drawer.GetStyleIcon(ZStdIcon::Enable);
  if (!tab.Check || !mark) return tab.Content->Draw(tabDrawer, rect);
  const ZRect check = GetCheckRect(rect);
  tab.Content->Draw(tabDrawer, {rect.left, rect.top, check.left, rect.bottom});
  // An unset flag is drawn faintly instead of being left out. At a state alpha of 128 a set mark
  // gets 128 and an unset one 60 * 128 / 255 = 30.
  const auto alpha = static_cast<uint8_t>((tab.Check->Get() ? 255 : 60) * drawer.GetStateAlpha() / 255);
  drawer.AlignedBitBlt(check, *mark, mark->GetBounds(), ZImageFlags::Right, alpha, ZColorOp::Alphablend);
}

void ZTabSet::SetHovered(int index) {
  if (std::exchange(hovered, index) != index) Invalidate();
}

// BorderRect is tested first because GetTabAt also finds tabs that are scrolled out of it. A click
// on the mark toggles the flag and posts OnItem without selecting the tab.
void ZTabSet::Press(ZPoint at) {
  const int index = BorderRect.Contains(at.x, at.y) ? GetTabAt(at) : -1;
  if (index < 0) return;
  auto& check = tabs[index].Check;
  if (!check || !GetCheckRect(GetTabContentRect(GetTabRect(index))).Contains(at.x, at.y))
    return SetSelected(index, true);
  check->Set(!check->Get());
  Invalidate();
  OnItem.Post(GlobalEventProcessor, {{nullptr, this}, index});
}

bool ZTabSet::ProcessInput(const ZSystemEvent& event) {
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      // The hover is worked out after the press, since selecting a tab may have scrolled another
      // one under the pointer.
      Press(ToControl(event));
      [[fallthrough]];
    case ZSystemEvent::MouseMove:
      SetHovered(GetTabAt(ToControl(event)));
      return true;
    case ZSystemEvent::RightDown:
      return true;
    case ZSystemEvent::RightUp:
      if (RightPressed && !fitAllButtons) ShowContextMenu();
      return true;
    default:
      if (!IsKeyStroke(event, {ZKeyCode::Left, ZKeyCode::Right})) return ZControl::ProcessInput(event);
      if (!TopLevel.TakesHostKey(event.Keys)) return false;
      if (const auto index = GetNeighbourByKey(event, GetSelected(), GetTabCount())) SetSelected(*index, true);
      return true;
  }
}

// Offers keys to the shortcuts of the selected page only, so those of hidden pages stay inactive.
bool ZTabSet::PreviewInput(ZControl*, const ZSystemEvent& event) {
  ZControl* page = GetSelectedPage();
  const bool key = event.Type == ZSystemEvent::KeyDown || event.Type == ZSystemEvent::KeyUp;
  return page && key && ProcessShortcut(page->OnKeyboardShortcut, event, false);
}

void ZTabSet::ShowContextMenu() {
  auto menu = std::make_unique<ZMenu>(nullptr, "ZTabSetContextMenu");
  for (int index = 0; index < GetTabCount(); ++index) menu->Emplace(tabs[index].Content, index);
  // Result holds the index given to Emplace, or a negative number if nothing was chosen. The
  // reference stays valid because contextMenu keeps the menu object alive after the move below.
  // The notification is posted separately, so it is sent even if SetSelected returns early.
  menu->OnHidden.AddHandler(this, [this, &result = menu->Result](auto&) {
    if (result < 0) return;
    SetSelected(static_cast<int>(result));
    PostNotify();
  });
  contextMenu = std::move(menu);
  contextMenu->TopLevel.ShowModeless(this);
}

ZCursorChoice ZTabSet::GetCursor(ZPoint at) {
  return GetTabAt(at) >= 0 ? ZStdCursor::Link : ZControl::GetCursor(at);
}

void ZTabSet::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  SetFitAllButtons(ReadFlag(item, "fitallbuttons", fitAllButtons));
  // Items may stand directly under the element or inside "items". If both are present, the direct
  // ones come first. Without a "size" the width is 0, so the tab is measured.
  const auto addTabs = [this](const ZXMLItem& list) {
    for (const ZXMLItem& tab : ZXMLItemsNamed(list, "item")) {
      ZContentData content;
      ReadContentAttributes(content, tab);
      AddTab(content, nullptr, static_cast<int>(tab.GetInteger("size", 0, 0, INT16_MAX)));
    }
  };
  addTabs(item);
  if (const ZXMLItem* items = item.FindSubItem("items")) addTabs(*items);
}

bool ZTabSet::SaveState(ZXMLItem& item) {
  ZControl::SaveState(item);
  item.SetAttribute("selected", GetSelected());
  return true;
}

void ZTabSet::LoadState(const ZXMLItem& item) {
  ZControl::LoadState(item);
  // Tabs have to exist before the state is loaded, otherwise the saved index is ignored. A missing
  // attribute keeps the current selection, and no notification is sent.
  if (!tabs.empty()) SetSelected(ClampIndex(ReadInt(item, "selected", GetSelected()), GetTabCount()));
}

void ZTabSet::GetUsageHelp(ZXMLItem& item) const {
  ZControl::GetUsageHelp(item);
  WriteUsageHelp(item, "Tab-set",
                 "Tab-set is typically used wherever there is too much to edit, but not enough space to fit. It can "
                 "be also used to switch between possible alternatives.",
                 {"<control>Left mouse button</control> selects a tab.",
                  "After <control>Tab</control>, <control>left and right arrows</control> select neighboring tab.",
                  "When there are too many tabs to fit in the control, <control>right mouse button</control> shows a "
                  "menu containing all of them, and the buttons on the border scroll."});
}
