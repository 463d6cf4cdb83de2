/*
 * Shows a part of a container that may be larger than the view. The bars hold the scroll position;
 * a notification from one asks for a new layout, in which UpdatePlacement sets the ranges of the
 * bars and then the container's offset and size. ZViewer puts a wrapped text into such a scroller
 * and can size itself to that text.
 */
#include "gui/widgets/scroller.h"

#include <cmath>

#include "core/xml/xml_item.h"
#include "gfx/drawer.h"
#include "gfx/font.h"
#include "gui/layouts/axis.h"
#include "gui/layouts/corner_layout.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/static_controls.h"

namespace {

/// A size of about the content's area, shaped like `limit` and no larger.
ZPoint FitContent(const ZContentData& content, ZDrawer& drawer, ZPoint limit) {
  ZPoint size = content.ComputeSize(drawer);
  if (size.x > limit.x) size = {limit.x, content.ComputeHeight(drawer, limit.x)};
  if (size.y > limit.y) return limit;
  // Keeps the area but takes the limit's proportions: 800 x 40 within 800 x 400 gives the root of
  // 32000 * 2, so 252 wide. The cast comes first, so that the product is not computed in int.
  const double width = std::sqrt(static_cast<double>(size.x) * size.y * limit.x / limit.y);
  size.x = std::max(limit.x / 4, static_cast<int>(width));
  // Wrapped anew at this width, the text may come out higher than the area suggests, hence the
  // cap.
  return {size.x, std::min(content.ComputeHeight(drawer, size.x), limit.y)};
}

}  // namespace

ZScroller::ZScroller(ZControl* parent, const ZString& name, Bars bars, ZControlType type)
    : ZControl(parent, name),
      HorizontalScrollBar(Add<ZScrollBar>("hscrollbar", ZOrientation::Horizontal)),
      VerticalScrollBar(Add<ZScrollBar>("vscrollbar", ZOrientation::Vertical)),
      Container(Add<ZContainer>("container")) {
  InitializePassiveControl(*this, type);
  // The container may outgrow the view, so it must not stretch the scroller.
  SizeCoversChildren = false;
  auto& frame = AddLayout<ZLayoutCorner>();
  frame.Space = GetMetric(ZStyleMetric::ScrollerLayoutSpace);
  frame.Place(HorizontalScrollBar, ZLayoutCornerTarget::Bottom);
  frame.Place(VerticalScrollBar, ZLayoutCornerTarget::Right);
  // Visibility is also the mode: the other methods treat a direction whose bar is hidden as one
  // that does not scroll.
  HorizontalScrollBar.SetVisible(bars == Bars::Horizontal || bars == Bars::Both);
  VerticalScrollBar.SetVisible(bars == Bars::Vertical || bars == Bars::Both);
  for (ZScrollBar* bar : {&HorizontalScrollBar, &VerticalScrollBar})
    bar->OnNotify.AddHandler(this, [this](ZOnNotifyParams&) { UpdateLayout(); });
}

void ZScroller::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  for (ZScrollBar* bar : {&HorizontalScrollBar, &VerticalScrollBar})
    bar->SetVisible(item.GetInteger(bar->Name, bar->IsVisible(), -1, 1) != 0);
}

ZPoint ZScroller::GetMinimalContentSize() {
  // A direction with a bar may shrink freely; without one, the whole container has to fit.
  return {HorizontalScrollBar.IsVisible() ? 0 : Container.MinSize.x,
          VerticalScrollBar.IsVisible() ? 0 : Container.MinSize.y};
}

void ZScroller::UpdatePlacement() {
  // First, since the code below reads the ClientRect that the placement leaves.
  ZControl::UpdatePlacement();
  if (!HorizontalScrollBar.IsVisible() && !VerticalScrollBar.IsVisible()) return;
  ZPoint needed = Container.MinSize;
  // Wrapped content is as high as the present width makes it.
  if (ZControl* content = Container.ClientControl; content && content->Plastic && !HorizontalScrollBar.IsVisible())
    needed.y = content->ComputePlasticSizeWithBorder(false, ClientRect.Width() - 2 * content->LayoutBorder.x) +
               2 * content->LayoutBorder.y;
  for (ZScrollBar* bar : {&HorizontalScrollBar, &VerticalScrollBar}) {
    const ZLayoutAxis axis(!bar->IsHorizontal());
    bar->LineStep = GetFont().GetLineHeight();
    const int visible = axis.Length(ClientRect);
    const int length = bar->IsVisible() ? std::max(visible, needed.*axis.of) : visible;
    // With 200 pixels in view of 500, the range is 0 to 499 with a page of 200, so the position
    // ends at 300. No notification is asked for, as that would start another layout from within
    // this one.
    if (length > visible)
      bar->SetRange(0, length - 1, bar->Position, visible);
    else if (bar->IsVisible())
      bar->Deactivate();
    // Read after SetRange, which may have moved the position back when the content shrank.
    Container.ScrollOffset.*axis.of = bar->IsVisible() ? -bar->Position : 0;
    Container.Size.*axis.of = length;
  }
}

void ZScroller::Actualise() {
  // Must come first: UpdatePlacement works from the container's MinSize.
  Container.ComputeMinimalSize();
  UpdateLayout();
}

void ZScroller::Reveal(const ZControl& inside) {
  const ZPoint start = ToControl(inside.AbsPos), size = inside.GetSize();
  for (ZScrollBar* bar : {&HorizontalScrollBar, &VerticalScrollBar}) {
    if (!bar->IsVisible()) continue;
    const ZLayoutAxis axis(!bar->IsHorizontal());
    const int before = start.*axis.of - ClientRect.*axis.first;
    // How far the end lies past the view. In a view of 200, a control of 50 at 180 gives 30 and
    // scrolls by 30; one of 300 at 20 gives 120 but scrolls by 20 only; one that starts at -30
    // scrolls back by 30.
    const int beyond = before + size.*axis.of - axis.Length(ClientRect);
    // Of a control that is longer than the view, the start shows.
    bar->SetPosition(bar->Position + std::min(before, std::max(beyond, 0)));
  }
  // SetPosition was silent, so the new positions take effect only here.
  UpdateLayout();
}

bool ZScroller::ProcessInput(const ZSystemEvent& event) {
  return event.Type == ZSystemEvent::MouseWheel ? VerticalScrollBar.ProcessInput(event) : ZControl::ProcessInput(event);
}

ZViewer::ZViewer(ZControl* parent, const ZString& name, const ZSharedContent& content, bool fit)
    : ZScroller(parent, name, Bars::Vertical) {
  AddLayout<ZLayoutOccupyBorder>(ScaleX(10), ScaleY(10), ScaleX(10), ScaleY(10));
  auto& label = Container.Add<ZStaticMultiLine>("static", content);
  label.MinClientSize.x = 200;
  label.Plastic = true;
  // Makes the label the ClientControl, whose wrapped height UpdatePlacement asks for.
  Container.SetClientControl(&label);
  if (!fit) return;
  ZDrawer drawer = CreateDrawer();
  const ZRect screen = Window->GetWorkArea();
  // At least 1 each way, because FitContent divides by the height.
  const ZPoint size = FitContent(*content, drawer, {std::max(screen.Width() / 2, 1), std::max(screen.Height() / 2, 1)});
  // The content was measured with scaled fonts, and the sizing passes scale MinClientSize once more.
  const auto unscale = [](int pixels, int perMille) { return (pixels * 1000 + perMille - 1) / perMille; };
  // Rounded up: at 150%, 301 pixels become 201, which scales back to 301.5. With 200 the label
  // would be a pixel short and might wrap into another line.
  label.MinClientSize = {unscale(size.x, ScaleX(1000)), unscale(size.y, ScaleY(1000))};
  // The corner layout leaves a gap beside the bar that its minimal size lacks. A narrower text would need more lines.
  const int gap = GetMetric(ZStyleMetric::DefLayoutSpace) + GetMetric(ZStyleMetric::ScrollerLayoutSpace);
  MinClientSize = {unscale(size.x + gap, ScaleX(1000)), label.MinClientSize.y};
}
