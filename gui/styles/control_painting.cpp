// Which element a textured style paints for each type of control, and where.

#include <cmath>
#include <numbers>

#include "core/base/exception.h"
#include "gfx/clip_scope.h"
#include "gfx/span_ops.h"
#include "gui/base/control.h"
#include "gui/base/styled_controls.h"
#include "gui/styles/textured_style.h"

namespace {

// A control that does not implement ZStyledValue is painted with the default range. The clamping
// lets the painters multiply lengths and angles by these positions without leaving the element.
ZStyledValue::Range GetRange(const ZControl& control) {
  const auto* value = dynamic_cast<const ZStyledValue*>(&control);
  const auto range = value ? value->GetStyledRange() : ZStyledValue::Range();
  const auto clamp = [](double position) { return position > 0 ? std::min(position, 1.0) : 0.0; };  // also NaN
  return {clamp(range.start), clamp(range.end), clamp(range.neutral)};
}

uint8_t WithBit(uint8_t state, uint8_t bit, bool set) {
  return static_cast<uint8_t>(set ? state | bit : state & ~bit);
}

/// In the size of its picture.
void DrawCentered(const ZElementStates& element, ZDrawer& drawer, ZPoint center, uint8_t state) {
  const ZPoint size = element.GetImageSize();
  element.Draw(drawer, ZRect::FromSize({center.x - size.x / 2, center.y - size.y / 2}, size), state);
}

/// Position 0 is at the lower left, 0.5 straight up, 1 at the lower right.
void DrawPointer(const ZElementRotary& element, ZDrawer& drawer, ZPoint center, ZPoint radius, double position,
                 uint8_t state) {
  using std::numbers::pi;
  // With a BaseAngle of pi/4, position 0 gives -pi/4, which the negated cosine and sine below turn
  // into left and down. Position 0.5 gives pi/2, straight up, for any BaseAngle.
  const double angle = (2 * pi - 2 * element.BaseAngle) * position + element.BaseAngle - pi / 2;
  // The two ways differ by up to a pixel or so: a reach of 10.9 with a ratio of 0.8 is rounded to
  // 9 if KeepRound is set, and otherwise cut to 10 first and then to 8.
  const auto offset = [&](double reach) {
    if (element.KeepRound) return static_cast<int>(std::lround(reach * element.SelectorRatio));
    return static_cast<int>(std::trunc(reach) * element.SelectorRatio);
  };
  const ZPoint reach = {offset(radius.x * -std::cos(angle)), offset(radius.y * -std::sin(angle))};
  DrawCentered(element.Selector, drawer, center + reach, state);
}

/// `scale` is that of the picture.
void DrawArc(const ZElementRotary& element, ZDrawer& drawer, ZPoint center, const ZStyledValue::Range& range,
             uint8_t state, double scale = 1) {
  if (!element.Arc) return;
  const ZElementArc& arc = *element.Arc;
  // The arc leaves out twice the BaseAngle, just as the pointer does: with pi/4 it sweeps 1.5 pi,
  // from pi/4 to 7/4 pi.
  const double sweep = 2 * (std::numbers::pi - element.BaseAngle);
  const auto draw = [&](double from, double to, ZColor color) {
    drawer.Arc({center.x - 0.5, center.y - 0.5}, arc.Radius * scale, arc.Width * scale,
               element.BaseAngle + sweep * from, element.BaseAngle + sweep * to, color, ZColorOp::Alphablend);
  };
  const bool enabled = state & ZDrawState::Enabled;
  draw(0, 1, enabled ? arc.Color : arc.DisabledColor);
  // A value below the neutral position fills backwards: neutral 0.5 and end 0.3 paint 0.3 to 0.5.
  // The two names are references into `range`, so it must outlive them.
  const auto [from, to] = std::minmax(range.neutral, range.end);
  // A disabled control shows the bare arc, and so does one that stands at its neutral position.
  if (enabled && to > from) draw(from, to, arc.ValueColor);
}

void DrawRotator(const ZElementRotary& element, ZDrawer& drawer, const ZRect& rect, const ZStyledValue::Range& range,
                 uint8_t state) {
  // Centred in the height that remains above the value button.
  const ZPoint center = {rect.Width() / 2, (rect.Height() - element.ValueButton.Normal.Paint.Height) / 2};
  ZPoint size = element.Image.GetImageSize();
  double scale = 1;
  // Keeps the divisions below from meeting a zero, from an empty control or a missing picture. The
  // scale then stays 1.
  if (!rect.IsEmpty() && size.x != 0 && size.y != 0) {
    // The tighter direction decides, so the picture keeps its proportions: 100 x 100 in a control
    // of 60 x 40 gives 1 / 2.5 = 0.4 and a body of 40 x 40.
    scale = 1 / std::max(static_cast<double>(size.x) / rect.Width(), static_cast<double>(size.y) / rect.Height());
    size = {static_cast<int>(size.x * scale), static_cast<int>(size.y * scale)};
  }
  const ZRect body = {center.x - size.x / 2, center.y - size.y / 2, center.x + size.x / 2, center.y + size.y / 2};
  element.Background.Draw(drawer, rect, state);
  element.Image.Draw(drawer, body, state);
  // The arc's radius and width are given for the unscaled picture, so they need the same scale.
  // The pointer follows last and lies over the arc.
  DrawArc(element, drawer, center, range, state, scale);
  DrawPointer(element, drawer, center, {body.Width() / 2, body.Height() / 2}, range.end, state);
}

// Unlike the rotator, the knob keeps the width of its picture and sits at the left edge, with the
// background and value button drawn over the full rectangle.
void DrawKnob(const ZElementRotary& element, ZDrawer& drawer, const ZRect& rect, const ZStyledValue::Range& range,
              uint8_t state) {
  const ZPoint size = element.Image.GetImageSize();
  const ZPoint center = {size.x / 2, rect.Height() / 2};
  // With KeepRound the picture keeps its height and is centred: 24 pixels in a control of 40 start
  // at 20 - 12 = 8 and end at 31, as edges are inclusive. Otherwise the body stretches over the
  // whole height.
  const int top = element.KeepRound ? center.y - size.y / 2 : 0;
  const ZRect body = {0, top, size.x - 1, element.KeepRound ? top + size.y - 1 : rect.bottom};
  element.Background.Draw(drawer, rect, state);
  element.Image.Draw(drawer, body, state);
  element.ValueButton.Draw(drawer, rect, state);
  DrawArc(element, drawer, center, range, state);
  DrawPointer(element, drawer, center, {size.x / 2, body.Height() / 2}, range.end, state);
}

void DrawSizeGrip(ZDrawer& drawer, const ZRect& rect) {
  const int right = rect.right - 1, bottom = rect.bottom - 1;  // inside the outline
  const ZPoint corners[] = {{right - drawer.ScaleX(4), bottom}, {right, bottom}, {right, bottom - drawer.ScaleY(4)}};
  drawer.FillPolygon(corners, Faded(drawer.GetStyleColor(ZStdColor::Shape), 180), ZColorOp::Alphablend);
}

}  // namespace

void ZTexturedStyle::PaintControl(ZControl& control, ZDrawer& drawer) {
  const ZControlType type = control.GetControlType();
  const ZRect rect = ZRect::FromSize({}, control.GetSize());
  const uint8_t state = control.GetDrawState();
  // The kinds of element are tried in turn: framed ones, which may carry a caption, then buttons,
  // then the types with a painter of their own.
  if (const ZElementFramed* framed = elements.FindFramed(type)) {
    DrawFramed(*framed, control, drawer, rect, state);
    // Drawn after the frame, which would otherwise cover it. One resizable direction is enough.
    if (type == ZControlType::Window && (control.TopLevel.ResizableX || control.TopLevel.ResizableY))
      DrawSizeGrip(drawer, rect);
    return;
  }
  if (const ZElementButton* button = FindButtonElement(type))
    return button->GetImage(control.InvertedContent, control.GetSize().y).Draw(drawer, rect, state);
  switch (type) {
    case ZControlType::CheckBox:
      return DrawCheckBox(control, drawer, rect, state);
    case ZControlType::Tracker:
      return DrawSlider(elements.Tracker, control, drawer, rect, state);
    case ZControlType::ProgressBar:
      return DrawSlider(elements.ProgressBar, control, drawer, rect, state);
    case ZControlType::Rotator:
      return DrawRotator(elements.Rotator, drawer, rect, GetRange(control), state);
    case ZControlType::Knob:
      return DrawKnob(elements.Knob, drawer, rect, GetRange(control), state);
    case ZControlType::HScrollBar:
    case ZControlType::VScrollBar:
      return DrawScrollBar(control, drawer, rect, state);
    case ZControlType::TabSet:
      return elements.TabSet.Image.Draw(drawer, rect, state);
    case ZControlType::MenuBar:
      return elements.MenuBar.Image.Draw(drawer, rect, state);
    // The remaining types get nothing painted here.
    default:
      return;
  }
}

void ZTexturedStyle::DrawFramed(const ZElementFramed& element, const ZControl& control, ZDrawer& drawer, ZRect rect,
                                uint8_t state) {
  const ZElementCaption* caption = element.FindCaption(control.GetCaptionType());
  if (!caption) return element.Image.Draw(drawer, rect, state);
  // The bottom edge is inclusive: a caption image of 30 covers rows 0 to 29, and the content
  // begins at row 30.
  const ZRect bar = {rect.left, rect.top, rect.right, caption->CaptionImageHeight - 1};
  if (caption->BackgroundUnderCaption) {
    // Called before `rect.top` moves, so the caption is given the full height of the control in
    // both branches.
    caption->DrawTop(drawer, bar, state, rect.Height());
    rect.top = caption->CaptionImageHeight;
    element.Image.Draw(drawer, rect, state);
  } else {
    // Here the frame fills the whole control and the caption is painted over it, so the order must
    // not be swapped.
    element.Image.Draw(drawer, rect, state);
    caption->DrawTop(drawer, bar, state, rect.Height());
  }
  DrawCaptionText(*caption, control, drawer, state);
}

void ZTexturedStyle::DrawSlider(const ZElementSlider& element, const ZControl& control, ZDrawer& drawer, ZRect rect,
                                uint8_t state) {
  element.Background.Draw(drawer, rect, state);
  const ZRect whole = rect;  // the filled part ends straight at the value's box, however round its corners are
  // Two shapes share this method. With a TrackHeight the slider is a strip along the bottom and
  // has no value box; without one it fills the height and may give up its right end to the box.
  if (element.TrackHeight != 0) {
    // Inclusive edges again: a bottom of 19 and a height of 4 give the rows 16 to 19.
    rect.top = rect.bottom - element.TrackHeight + 1;
  } else if (const auto box = GetValueButtonWidth(element, control)) {
    element.ValueButton.Draw(drawer, {rect.right - *box, rect.top, rect.right, rect.bottom}, state);
    // One pixel more than the box's offset, so the two do not share a column: with a right edge of
    // 199 and a box of 40, the box starts at 159 and the bar ends at 158.
    rect.right -= *box + 1;
  }
  ZStyledValue::Range range = GetRange(control);
  if (element.FillFromZero && range.neutral > 0) {
    // Start is set first because both lines read `range.end`. With neutral 0.5 and end 0.3 this
    // gives 0.3 to 0.5; in the other order start would become 0.5 too and the filled part would
    // vanish.
    range.start = std::min(range.neutral, range.end);
    range.end = std::max(range.neutral, range.end);
  }
  // Hosts keep values with 32 bits, and one at its default must not leave a line.
  constexpr double HostsRounding = 1e-3;
  const int length = rect.right - rect.left - 2 * element.BorderSize;
  // For a length of 196 with neutral 0.5 and a value of 0.49999997, plain truncation gives 98 and
  // 97, a line one pixel wide. With the rounding both become 98 and nothing is filled.
  const int start = element.BorderSize + static_cast<int>(length * range.start + HostsRounding);
  const int end = element.BorderSize + static_cast<int>(length * range.end + HostsRounding);
  if (element.TrackHeight != 0) {
    element.Image.Draw(drawer, {element.BorderSize, rect.top, rect.right - element.BorderSize, rect.bottom}, state);
    if (start < end) element.Selector.Draw(drawer, {start, rect.top, end, rect.bottom}, state);
    return;
  }
  // Each part is drawn at the size of the whole slider and then clipped, so its picture is not
  // squeezed or shifted as the value moves.
  const auto drawBetween = [&](const ZElementStates& part, int left, int right) {
    const ZClipScope clip(drawer, {left, rect.top, right, rect.bottom});
    part.Draw(drawer, whole, state);
  };
  // With SelectorOverlay the filled part lies on top of the complete base image. Otherwise the
  // base is left out beneath it, which shows if the selector is translucent: a fill from 30 to 80
  // leaves the base up to 29 and from 81 on.
  if (element.SelectorOverlay) {
    element.Image.Draw(drawer, rect, state);
  } else {
    drawBetween(element.Image, rect.left, start - 1);
    drawBetween(element.Image, end + 1, rect.right);
  }
  if (start < end) drawBetween(element.Selector, start, end);
}

void ZTexturedStyle::DrawCheckBox(const ZControl& control, ZDrawer& drawer, const ZRect& rect, uint8_t state) const {
  const auto* checkBox = dynamic_cast<const ZStyledCheckBox*>(&control);
  const auto mark = checkBox ? checkBox->GetStyledMark() : ZStyledCheckBox::Mark();
  const ZElementCheckBox& element = mark.radio ? elements.RadioButton : elements.CheckBox;
  element.Image.Draw(drawer, rect, state);
  // The state is used as an index into the three marks below, so anything outside their range must
  // stop here.
  if (mark.state < ZCheckBoxState::Off || mark.state > ZCheckBoxState::Grayed)
    throw ZException("Invalid checkbox state to get image to.");
  const ZRect box = {0, 0, GetTables().Metrics[ZStyleMetric::CheckBoxIconSize], rect.bottom};
  // An image supplied by the control replaces the mark of the style, whatever the state.
  if (mark.image)
    return drawer.AlignedBitBlt(box, *mark.image, mark.image->GetBounds(), 0, mark.imageAlpha, ZColorOp::Alphablend);
  // Indexed by the state's number, so the order has to follow the enumeration.
  const ZElementStates* marks[] = {&element.Off, &element.On, &element.Grayed};
  marks[static_cast<int>(mark.state)]->DrawFitted(drawer, box, 0, state);
}

void ZTexturedStyle::DrawCheckBoxIcon(const ZControl&, ZDrawer& drawer, ZCheckBoxState state, const ZRect& rect) {
  const ZBitmap* icons[] = {&elements.CheckIconOff, &elements.CheckIconOn, &elements.CheckIconGrayed,
                            &elements.CheckIconOn};
  // The mask keeps the index within the four entries for any value; 3 shows the same icon as On.
  const ZBitmap& icon = *icons[static_cast<int>(state) & 3];
  // The colour only carries the alpha through WithStateAlpha, so its other channels can be zero.
  const uint8_t alpha = WithStateAlpha({0, 0, 0, elements.CheckIconAlpha}, drawer.GetEnabled()).alpha;
  drawer.StretchBlt(rect, icon, icon.GetBounds(), alpha, ZColorOp::Alphablend);
}

void ZTexturedStyle::DrawListItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, ItemState item) {
  // A disabled item loses the Enabled bit, but an enabled one does not gain it: in a disabled
  // control it still looks disabled.
  const uint8_t state = item.enabled ? drawer.GetEnabled() : WithBit(drawer.GetEnabled(), ZDrawState::Enabled, false);
  const ZElementRows& rows = control.GetControlType() == ZControlType::Menu ? elements.MenuRows : elements.ListRows;
  // Selected and current are independent. An item that is both gets both pictures, with the
  // current marker on top.
  if (item.selected) rows.SelectedItem.Draw(drawer, rect, state);
  if (item.current) rows.Selector.Draw(drawer, rect, state);
}

void ZTexturedStyle::DrawTreeExpander(const ZControl&, ZDrawer& drawer, const ZRect& box, ZPoint cross, bool expanded) {
  // A picture from the style takes precedence; without one the expander is drawn as a circle with
  // a plus or minus sign.
  if (const auto& picture = expanded ? elements.TreeExpanded : elements.TreeCollapsed)
    return DrawCentered(*picture, drawer, cross, drawer.GetEnabled());
  const ZColor line = WithStateAlpha(elements.TreeLineColor, drawer.GetEnabled());
  const ZPoint center = {(box.left + box.right) / 2, (box.top + box.bottom) / 2};
  // Leaves a margin inside the box: a width of 16 gives a radius of 6.
  const int radius = box.Width() / 2 - 2, inset = elements.TreeParentCrossOffset;
  drawer.FillCircle(center, radius, WithStateAlpha(elements.TreeFillColor, drawer.GetEnabled()), ZColorOp::Alphablend);
  drawer.Circle(center, radius, line, ZColorOp::Alphablend);
  drawer.MoveTo({box.left + inset, cross.y});
  drawer.LineTo({box.right - inset - 1, cross.y}, line, ZColorOp::Alphablend);
  // The horizontal stroke alone is the minus of an expanded node; a collapsed one gets the
  // vertical stroke as well.
  if (expanded) return;
  drawer.MoveTo({cross.x, box.bottom - inset - 1});
  drawer.LineTo({cross.x, box.top + inset}, line, ZColorOp::Alphablend);
}

void ZTexturedStyle::DrawTreeLine(const ZControl&, ZDrawer& drawer, ZPoint from, ZPoint to) {
  const ZColor strong = WithStateAlpha(elements.TreeLineColor, drawer.GetEnabled());
  // The dots alternate with half the alpha, rounded up: 255 gives 128, and 1 stays 1 instead of
  // disappearing.
  drawer.DottedLine(from, to, strong, ZColor(strong.red, strong.green, strong.blue, (strong.alpha + 1) / 2));
}

void ZTexturedStyle::DrawTabItem(const ZControl& control, ZDrawer& drawer, const ZRect& rect, bool selected) {
  const ZElementStates& item = selected ? elements.TabSet.GetSelectedItem(rect.Height()) : elements.TabSet.Item;
  const uint8_t state = drawer.GetEnabled();
  item.Draw(drawer, rect, state);
  // Set after the item is drawn, which uses the plain state. The drawer keeps the added bit when
  // the method returns, so it also applies to what is drawn on the tab next.
  drawer.SetEnabled(state | (IsDark(item, control, state) ? OnDarkFill : OnLightFill));
}

void ZTexturedStyle::DrawMenuBarItem(const ZControl&, ZDrawer& drawer, const ZRect& rect, bool selected, bool enabled) {
  const uint8_t state = enabled ? drawer.GetEnabled() : WithBit(drawer.GetEnabled(), ZDrawState::Enabled, false);
  (selected ? elements.MenuBar.SelectedItem : elements.MenuBar.Item).Draw(drawer, rect, state);
}

// The Clicked bit follows `pressed` alone: it is cleared as well as set, whatever state the drawer
// brings along.
void ZTexturedStyle::DrawSplitter(const ZControl&, ZDrawer& drawer, const ZRect& rect, bool vertical, bool pressed) {
  (vertical ? elements.SplitterVImage : elements.SplitterHImage)
      .Draw(drawer, rect, WithBit(drawer.GetEnabled(), ZDrawState::Clicked, pressed));
}
