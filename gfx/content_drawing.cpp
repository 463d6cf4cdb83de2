// Measuring and drawing of content records. Both use the same arrangement, so content fits the size it asked for.

#include <ranges>

#include "core/text/code_points.h"
#include "gfx/clip_scope.h"
#include "gfx/content.h"
#include "gfx/drawer.h"
#include "gfx/font.h"
#include "gfx/span_ops.h"
#include "gfx/text_layout.h"

namespace {

using ImagePosition = ZContentData::ImagePosition;

int GetMetric(const ZDrawer& drawer, ZStyleMetric metric) {
  return static_cast<int>(drawer.GetStyleMetric(static_cast<int>(metric)));
}

ZPoint GetBorder(const ZContentData& content, const ZDrawer& drawer) {
  if (content.border) return *content.border;
  return {GetMetric(drawer, ZStyleMetric::XBorderInZContent), GetMetric(drawer, ZStyleMetric::YBorderInZContent)};
}

int GetFontNumber(const ZContentData& content) {
  return content.font ? static_cast<int>(*content.font) : -1;
}

// Null means that there is no image to show: none was set, the provider is empty, or the source it
// came from gave null.
const ZBitmap* FindImage(const ZContentData& content, const ZDrawer& drawer) {
  if (auto* image = std::get_if<const ZBitmap*>(&content.image)) return *image;
  if (auto* tinted = std::get_if<ZContentData::TintedImage>(&content.image)) return tinted->image;
  if (auto* icon = std::get_if<ZStdIcon>(&content.image)) return drawer.GetStyleIcon(*icon);
  if (auto* bitmap = std::get_if<ZStdBitmap>(&content.image)) return drawer.GetStyleBitmap(*bitmap);
  auto* provider = std::get_if<ZContentData::ImageProvider>(&content.image);
  return provider && *provider ? (*provider)() : nullptr;
}

/// The plain text and the image of a record, resolved through the drawer's style.
struct TextAndImage {
  TextAndImage(const ZContentData& content, const ZDrawer& drawer)
      : image(FindImage(content, drawer)),
        stacked(content.imagePosition == ImagePosition::Below || content.imagePosition == ImagePosition::Above) {
    // The font doubles as the sign that the record has a text, even an empty one. The text is
    // fetched only with a font, so whoever finds it not empty may use the font.
    if (content.text || content.textProvider) font = drawer.GetStyleFont(GetFontNumber(content));
    if (font) text = content.GetText();
    if (!image) return;
    imageSize = image->GetSize();
    // The gap stays 0 without an image, so GetImageRoom and With then leave the text's size as it
    // is.
    gap = std::max(content.spacing,
                   GetMetric(drawer, stacked ? ZStyleMetric::YSpaceInZContent : ZStyleMetric::XSpaceInZContent));
  }

  /// What the image and the gap take away from the text.
  ZPoint GetImageRoom() const { return stacked ? ZPoint{0, imageSize.y + gap} : ZPoint{imageSize.x + gap, 0}; }
  /// The size of the image together with a text of `textSize`.
  ZPoint With(ZPoint textSize) const {
    // The image adds to the text in one direction, and the larger of the two counts in the other.
    // An image of 16 x 16 with a gap of 4 and a text of 50 x 12 makes 70 x 16 side by side and 50
    // x 32 stacked.
    const ZPoint size = textSize + GetImageRoom();
    return {std::max(size.x, imageSize.x), std::max(size.y, imageSize.y)};
  }

  ZFont* font = nullptr;  // null without a text
  ZString text;
  const ZBitmap* image;
  ZPoint imageSize;
  bool stacked;
  int gap = 0;
};

/// Narrows the range `first` to `last` to `size` pixels. Content at the start needs no narrowing.
void Align(int& first, int& last, int size, bool atStart, bool atEnd) {
  if (atStart) return;
  // Both ends are part of the range. For 0 to 99 and a size of 40, 60 pixels are free: content at
  // the end gets 60 to 99, centred content 30 to 69. Content that is too large keeps the whole
  // range.
  const int free = std::max(last - first + 1 - size, 0);
  const int before = atEnd ? free : free / 2;
  first += before;
  last -= free - before;
}

void DrawContentImage(const ZContentData& content, ZDrawer& drawer, const ZRect& rect, const ZBitmap& image) {
  const auto alpha = static_cast<uint8_t>(GetWeight(static_cast<int>(drawer.GetStateAlpha()), content.imageAlpha));
  auto* tinted = std::get_if<ZContentData::TintedImage>(&content.image);
  if (!tinted) {
    drawer.AlignedBitBlt(rect, image, image.GetBounds(), content.imageLayout, alpha, ZColorOp::Alphablend);
    return;
  }
  const ZColor tint = drawer.GetStyleColor(tinted->tint);
  const int tintAlpha = GetWeight(tint.alpha, alpha);
  // The image belongs to others, so a copy is coloured. Of its pixels only the alpha counts; their
  // own colours are replaced by the tint.
  ZBitmap copy = image;
  for (ZColor& pixel : copy.GetPixels())
    pixel = ZColor(tint.red, tint.green, tint.blue, static_cast<uint8_t>(GetWeight(tintAlpha, pixel.alpha)));
  // The alpha here is 255 because the pixels already carry that of the tint, the record and the
  // drawer; passing it again would fade the image twice.
  drawer.AlignedBitBlt(rect, copy, copy.GetBounds(), content.imageLayout, 255, ZColorOp::Alphablend);
}

void DrawTextAndImage(const ZContentData& content, ZDrawer& drawer, const ZRect& rect, ZColor color) {
  const TextAndImage parts(content, drawer);
  ZRect textRect = rect, imageRect = rect;
  // Only a text and an image together divide the rectangle. One alone gets all of it and is placed
  // by its own flags.
  if (parts.font && parts.image) {
    const ZPoint room = parts.GetImageRoom(), size = parts.imageSize;
    switch (content.imagePosition) {
      case ImagePosition::Right:
        textRect.right -= room.x;
        // The image gets a strip of just its own size, and the gap stays free between it and the
        // text. Edges are inclusive, hence the 1: with a right edge of 99, a width of 16 starts at
        // 84.
        imageRect.left = rect.right - size.x + 1;
        break;
      case ImagePosition::Left:
        textRect.left += room.x;
        imageRect.right = rect.left + size.x - 1;
        break;
      case ImagePosition::Below:
        textRect.bottom -= room.y;
        imageRect.top = rect.bottom - size.y + 1;
        break;
      case ImagePosition::Above:
        textRect.top += room.y;
        imageRect.bottom = rect.top + size.y - 1;
        break;
    }
  }
  if (parts.font)
    drawer.AlignedTextOut(*parts.font, textRect, parts.text, content.textFlags, color, ZColorOp::Alphablend);
  if (parts.image) DrawContentImage(content, drawer, imageRect, *parts.image);
}

}  // namespace

bool ZContentData::IsEmpty() const {
  // Any kind of image counts, even a provider that would return null. The text comes last, so its
  // provider runs only when all else is absent.
  return !custom && !customDraw && !styledText && image.index() == 0 && GetText().IsEmpty();
}

bool ZContentData::CanWrap() const {
  // The order of these tests is the order of precedence in Draw. The measuring methods follow it
  // too, and a change in one place has to be made in all.
  if (customDraw) return false;
  if (custom) return custom->CanWrap();
  if (styledText) return styledText->CanWrap();
  return (text || textProvider) && !(textFlags & ZTextFlags::SingleLine);
}

ZPoint ZContentData::ComputeSize(ZDrawer& drawer) const {
  const ZPoint margin = GetBorder(*this, drawer);
  if (customDraw) return {0, 2 * margin.y};
  ZPoint size;
  if (custom) {
    size = custom->ComputeSize(drawer);
  } else if (styledText) {
    // The unlimited width yields the height without wrapping; the least width for that height is
    // then the natural one.
    size.y = styledText->HeightForWidth(drawer, ZStyledText::Unlimited, GetFontNumber(*this));
    size.x = styledText->WidthForHeight(drawer, size.y, GetFontNumber(*this));
  } else if (const TextAndImage parts(*this, drawer); parts.font) {
    // An empty text still takes the height of one line.
    size = parts.With(parts.text.IsEmpty() ? ZPoint{0, parts.font->GetLineHeight()}
                                           : MeasureText(*parts.font, parts.text));
  } else {
    size = parts.imageSize;
  }
  // Content without a width gets no side borders either, but its height always includes them.
  return {size.x > 0 ? size.x + 2 * margin.x : 0, size.y + 2 * margin.y};
}

int ZContentData::ComputeWidth(ZDrawer& drawer, int height) const {
  if (customDraw) return 0;
  const ZPoint margin = GetBorder(*this, drawer);
  // The height given includes the borders, while content is measured without them; they come off
  // here and are added to the resulting width.
  height -= 2 * margin.y;
  if (custom) return custom->ComputeWidth(drawer, height) + 2 * margin.x;
  if (styledText) return styledText->WidthForHeight(drawer, height, GetFontNumber(*this)) + 2 * margin.x;
  const TextAndImage parts(*this, drawer);
  if (parts.text.IsEmpty()) return parts.imageSize.x + 2 * margin.x;
  // A stacked image leaves less height for the lines, so the text may need more width. Beside the
  // text it takes no height, and With adds its width afterwards.
  const int textWidth = GetTextBalancedWidth(*parts.font, parts.text, height - parts.GetImageRoom().y, textFlags);
  return parts.With({textWidth, 0}).x + 2 * margin.x;
}

int ZContentData::ComputeHeight(ZDrawer& drawer, int width, int* usedWidth) const {
  if (customDraw) return 0;
  const ZPoint margin = GetBorder(*this, drawer);
  width -= 2 * margin.x;
  ZPoint size;
  if (custom) {
    size = custom->ComputeSizeForWidth(drawer, width);
  } else if (styledText) {
    size.y = styledText->HeightForWidth(drawer, width, GetFontNumber(*this), &size.x);
  } else if (const TextAndImage parts(*this, drawer); !parts.text.IsEmpty()) {
    ZPlainText elements(*parts.font, parts.text);
    // The right edge is inclusive: a width of 100 with 20 for image and gap gives 0 to 79, which
    // is 80 pixels of text. The height is what the layout finds out, so the bottom is 0.
    const ZTextLayout layout(elements, {0, 0, width - parts.GetImageRoom().x - 1, 0}, textFlags);
    size = parts.With({layout.widestLine, layout.totalHeight});
  } else {
    size = parts.imageSize;
  }
  if (usedWidth) *usedWidth = size.x + 2 * margin.x;
  return size.y + 2 * margin.y;
}

int ZContentData::ComputeMinimalWidth(ZDrawer& drawer) const {
  if (customDraw) return 0;
  const int margins = 2 * GetBorder(*this, drawer).x;
  if (custom) return custom->ComputeMinimalWidth(drawer) + margins;
  if (styledText) return styledText->MinWidth(drawer, GetFontNumber(*this)) + margins;
  const TextAndImage parts(*this, drawer);
  if (parts.text.IsEmpty()) return parts.imageSize.x + margins;
  // Only the width is used, so the text's height can be 0. A stacked image that is wider than the
  // longest word decides the result.
  return parts.With({GetTextMinWidth(*parts.font, parts.text, textFlags), 0}).x + margins;
}

int ZContentData::ComputeMaximalHeight(ZDrawer& drawer) const {
  if (customDraw) return 0;
  const int margins = 2 * GetBorder(*this, drawer).y;
  if (custom) return custom->ComputeMaximalHeight(drawer) + margins;
  if (styledText) return styledText->HeightForWidth(drawer, ZStyledText::Unlimited, GetFontNumber(*this)) + margins;
  const TextAndImage parts(*this, drawer);
  return (parts.font ? parts.With(MeasureText(*parts.font, parts.text)) : parts.imageSize).y + margins;
}

void ZContentData::Draw(ZDrawer& drawer, const ZRect& rect) const {
  ZRect inner = rect;
  if (alignment != ZAlignment::LeftTop && !customDraw) {  // a drawing callback has no size to align
    // The height for the full width comes first, then the width needed at that height, so wrapped
    // text is aligned by what its lines take up.
    const int height = ComputeHeight(drawer, rect.Width());
    const auto bits = static_cast<uint8_t>(alignment);
    // Bits 1 and 2 stand for the left and right edge, 4 and 8 for top and bottom. With neither bit
    // of a pair, the content is centred in that direction.
    Align(inner.left, inner.right, ComputeWidth(drawer, height), bits & 1, bits & 2);
    Align(inner.top, inner.bottom, height, bits & 4, bits & 8);
  }
  const ZPoint margin = GetBorder(*this, drawer);
  // The borders come off only after aligning, because the sizes used there include them.
  inner = {inner.left + margin.x, inner.top + margin.y, inner.right - margin.x, inner.bottom - margin.y};

  const ZColor color = Faded(ownTextColor ? *ownTextColor : drawer.GetStyleColor(textColor), textAlpha);

  // The clip is the whole rectangle and not the inner one, so content may reach into the borders
  // but not past them. It ends with the method, even when a callback throws.
  const ZClipScope clip(drawer, rect);
  if (customDraw)
    customDraw(drawer, inner);
  else if (custom)
    custom->Draw(drawer, inner);
  else if (styledText)
    styledText->Draw(drawer, inner, false, GetFontNumber(*this), ownTextColor ? color : ZColor());
  else
    DrawTextAndImage(*this, drawer, inner, color);
}

void ZContentData::DrawShortened(ZDrawer& drawer, const ZRect& rect) const {
  const bool isLine = !customDraw && !custom && !styledText && (textFlags & ZTextFlags::SingleLine);
  // The natural width includes image and borders, so these count against the room for the text.
  if (!isLine || ComputeSize(drawer).x <= rect.Width()) return Draw(drawer, rect);
  const ZString whole = GetText();
  ZContentData shortened = *this;
  // A provider would take precedence over `text`, and each attempt would measure the whole text
  // again.
  shortened.textProvider = nullptr;
  // The cut moves back by one where SplitsPair reports that it would divide a pair.
  const auto shortenTo = [&](int length) {
    shortened.text = whole.Mid(0, length - SplitsPair(whole, length)) + ZString::FromChar(u'…');
  };
  const auto fits = [&](int length) {
    shortenTo(length);
    return shortened.ComputeSize(drawer).x <= rect.Width();
  };
  // The whole text is known not to fit, so a text of 10 is tried at 1 to 9. The lower limit of 1
  // makes the range empty, not invalid, for an empty text.
  const auto lengths = std::views::iota(1, std::max(whole.Length(), 1));
  // The binary search relies on longer texts being wider. If 1 to 6 fit, it stops at 7, whose
  // offset in the range is 6, the longest that fits. If none fits the offset is 0 and only the "…"
  // remains. The text is set once more because the last attempt may have had another length.
  shortenTo(static_cast<int>(std::ranges::partition_point(lengths, fits) - lengths.begin()));
  shortened.Draw(drawer, rect);
}
