// How large a control must be, and how large it would like to be. Both passes run from the leaves up and add the same
// things: what the layouts take, the larger of client control and content, and the frame.

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/layouts/layout.h"

namespace {

ZPoint Max(ZPoint a, ZPoint b) {
  return {std::max(a.x, b.x), std::max(a.y, b.y)};
}

}  // namespace

// Joins the flags of the visible client control, gathered recursively, with those of all layouts.
// ComputeMinimalSize asks for them to learn along which axes a window may stay larger than it
// needs.
uint8_t ZControl::GetExpandFlags() {
  uint8_t flags = ClientControl && ClientControl->visible ? ClientControl->GetExpandFlags() : 0;
  for (const auto& layout : Layouts) flags |= layout->GetExpandFlags();
  return flags;
}

// Reached through NegotiatePlasticSize for a client with Plastic, and through SearchPlasticSize
// with PlasticAdaptSize, so a control with either flag needs its own version. With `vertical`,
// `size` is a height and the answer a width; otherwise the reverse.
int ZControl::ComputePlasticSize(bool vertical, int size) {
  throw ZException(Format(Translate("Service \"{0}\" is not implemented."), "compute plastic control size"),
                   ZErrorCode::NotImplemented);
}

int ZControl::ComputePlasticSizeWithBorder(bool vertical, int size) {
  const ZStyle& style = GetStyle();
  // The border comes off along the given axis and goes back on along the other, hence the negated
  // flag.
  return style.AddBorder(*this, !vertical, ComputePlasticSize(vertical, style.SubtractBorder(*this, vertical, size)));
}

void ZControl::ApplyDefaultSizes() {
  if (PlacedByParent && UseDefaultSize) Size = GetStyle().GetDefaultControlSize(*this);
  for (ZControl* child : Children) child->ApplyDefaultSizes();
}

// Of fitting the height and fitting the width, takes what enlarges the room less.
ZPoint ZControl::NegotiatePlasticSize(ZPoint room) {
  const ZPoint least = Max(room, MinSize);
  const ZPoint byHeight{std::max(room.x, ComputePlasticSizeWithBorder(true, least.y)), least.y};
  // With a room of 100 x 50, if height 50 needs width 160 and width 100 needs height 80, the
  // candidates are 160 x 50 and 100 x 80. The sums 210 and 180 decide for the second; a tie also
  // goes to byWidth.
  const ZPoint byWidth{least.x, std::max(room.y, ComputePlasticSizeWithBorder(false, least.x))};
  return byHeight.x + byHeight.y < byWidth.x + byWidth.y ? byHeight : byWidth;
}

// Narrows the range between the narrowest shape and the widest one towards the aspect ratio of the screen.
ZPoint ZControl::SearchPlasticSize(ZPoint least) {
  // Asks for the height at this width, then for the width at that height, which drops width that
  // the content leaves unused.
  const auto tightAt = [this](int width) {
    const int height = ComputePlasticSize(false, width);
    return ZPoint{ComputePlasticSize(true, height), height};
  };
  const ZRect screen = Window->GetWorkArea();
  const double ratio = static_cast<double>(screen.Width()) / std::max(screen.Height(), 1) * PlasticRatio;
  // How many times too wide or too tall a shape is, 1 being perfect. At ratio 1.5, both 300 x 100
  // and 150 x 200 give 2.
  const auto error = [ratio](ZPoint size) {
    const double quotient = size.y * ratio / std::max(size.x, 1);
    return quotient < 1 ? 1 / quotient : quotient;
  };

  Plastic = true;
  ZPoint narrow{GetMinimalContentSize().x, 0};
  narrow.y = ComputePlasticSize(false, narrow.x);
  ZPoint wide = tightAt(GetStyle().SubtractBorder(*this, false, screen.Width()));
  for (int step = 0; step < 4; step++) {
    // The mean height times the ratio: heights 400 and 100 at ratio 1.5 give width 375. The sum is
    // formed as a double and capped, so that the cast to int cannot overflow.
    ZPoint middle = tightAt(static_cast<int>(std::min((0.0 + narrow.y + wide.y) * ratio + 0.5, 1e9)) / 2);
    // A shape as wide as one of the ends would not narrow the range, so the step halves the widths
    // instead. Below, the new shape replaces the end with the larger error.
    if (middle.x == narrow.x || middle.x == wide.x) middle = tightAt((narrow.x + wide.x) / 2);
    (error(narrow) > error(wide) ? narrow : wide) = middle;
  }
  Plastic = false;
  return Max(least, error(narrow) < error(wide) ? narrow : wide);  // the last step may have gone too far
}

ZPoint ZControl::ComputeNeededSize(bool minimal) {
  ZLayoutSizes sizes;
  for (const auto& layout : Layouts) {
    if (!minimal)
      layout->ComputeCurrentSize(sizes);
    else if (LayoutsGiveMinimalSize)
      layout->ComputeMinimalSize(sizes);
  }
  ZPoint inner = Max(sizes.rest, {ScaleX(MinClientSize.x), ScaleY(MinClientSize.y)});

  bool followsLayouts = false;
  if (ZControl* client = ClientControl; client && client->visible) {
    if (client->Plastic)
      inner = client->NegotiatePlasticSize(inner);
    else
      inner = Max(inner, minimal ? client->MinSize : client->GetSize());
    inner = inner + client->LayoutBorder + client->LayoutBorder;
    followsLayouts = true;
  }
  for (const ZControl* child : Children) {
    // The other children count with their far corner, as they stand at a position of their own.
    if (!SizeCoversChildren || !child->visible || child->PlacedByParent || child->Overlay) continue;
    inner = Max(inner, child->Pos + child->GetSize());
    followsLayouts = true;
  }
  inner =
      PlasticAdaptSize ? SearchPlasticSize(inner) : Max(inner, minimal ? GetMinimalContentSize() : GetContentSize());

  // The spare part of the strips counts only if a visible client or a counted child follows them.
  const ZPoint strips = followsLayouts ? sizes.sum : sizes.sum - sizes.spare;
  const ZStyle& style = GetStyle();
  return style.GetOuterSize(*this, Max(strips + inner, style.GetMinimalControlSize(*this)), false);
}

void ZControl::ComputeMinimalSize() {
  // Children go first, since ComputeNeededSize reads the client's MinSize and the sizes of the
  // children.
  for (size_t i = 0; i < Children.size(); i++) Children[i]->ComputeMinimalSize();
  ZPoint needed = ComputeNeededSize(true);
  if (AutoDetectMinimalSize) {
    // A fixed MinSize stays as it is, and the size below then goes by it instead of by the
    // computed need.
    if (!FixedMinimalSize) MinSize = LimitMinimalSize(needed);
    needed = MinSize;
    if (RatioFromMinimalSize) LayoutRatio = MinSize;
  }
  if (!UseDefaultSize || Overlay) return;
  ZPoint size = ShrinkToMinimalSize ? needed : Max(Size, needed);
  if (IsWindow() && !TopLevel.KeepWindowSize) {
    const uint8_t expands = GetExpandFlags();
    // A window shrinks to its need along an axis where nothing expands. At 500 x 300 with a need
    // of 400 x 200 and only X expanding, it becomes 500 x 200.
    if (!(expands & ZExpand::X)) size.x = needed.x;
    if (!(expands & ZExpand::Y)) size.y = needed.y;
  }
  Resize(size);
}

void ZControl::AdaptSize() {
  Resize(Max(Size, ComputeNeededSize(false)));
}

void ZControl::ExpandAdaptSizes() {
  for (size_t i = 0; i < Children.size(); i++) Children[i]->ExpandAdaptSizes();
  if (AdaptsSize) AdaptSize();
}
