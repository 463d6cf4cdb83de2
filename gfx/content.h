#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <variant>

#include "core/base/geometry.h"
#include "core/values/color.h"
#include "gfx/drawing_enums.h"
#include "gfx/line_breaker.h"
#include "gfx/style_enums.h"

class ZBitmap;
class ZDrawer;
class ZValue;

/// Content that measures and draws itself. Sizes exclude the record's borders. The defaults suit a fixed size.
class ZCustomContent {
 public:
  virtual ~ZCustomContent() = default;

  virtual void Draw(ZDrawer& drawer, const ZRect& rect) const = 0;
  virtual ZPoint ComputeSize(ZDrawer& drawer) const = 0;
  virtual bool CanWrap() const { return false; }
  virtual int ComputeWidth(ZDrawer& drawer, int /*height*/) const { return ComputeSize(drawer).x; }
  /// Returns the height for `width` in y, and the width really used in x.
  virtual ZPoint ComputeSizeForWidth(ZDrawer& drawer, int /*width*/) const { return ComputeSize(drawer); }
  virtual int ComputeMinimalWidth(ZDrawer& drawer) const { return ComputeSize(drawer).x; }
  virtual int ComputeMaximalHeight(ZDrawer& drawer) const { return ComputeSize(drawer).y; }
};

/// What a content record needs of a styled-text document (ZSTML). `font` is a ZStdFont number; -1 means Normal.
class ZStyledText {
 public:
  /// A width at which no line wraps.
  static constexpr int Unlimited = 1 << 24;

  virtual ~ZStyledText() = default;

  /// `usedWidth`, when given, receives the width that the lines really take.
  virtual int HeightForWidth(ZDrawer& drawer, int width, int font, int* usedWidth = nullptr) const = 0;
  /// The least width at which the text is no higher than `height`.
  virtual int WidthForHeight(ZDrawer& drawer, int height, int font) const = 0;
  /// The least width that keeps all words whole.
  virtual int MinWidth(ZDrawer& drawer, int font) const = 0;
  virtual bool CanWrap() const = 0;
  /// `selected` draws in reverse video. A colour with alpha 0 means the style's text colour.
  virtual void Draw(ZDrawer& drawer, const ZRect& rect, bool selected, int font, ZColor color) const = 0;
};

/// What a control, a menu entry, a list item or a tab shows, and how.
///
///     ZContentData{.text = "Save", .image = ZStdIcon::Save}
///
/// The first that is there is shown: custom content, styled text, text and image. Copies share the parts that they
/// point to, which nobody changes any more.
struct ZContentData {
  /// An image coloured with one of the style's colours.
  struct TintedImage {
    const ZBitmap* image;
    ZStdColor tint = ZStdColor::Shape;
  };
  using ImageProvider = std::function<const ZBitmap*()>;
  enum class ImagePosition { Right, Left, Below, Above };  // as seen from the text

  std::optional<ZString> text;
  std::function<ZString()> textProvider;  // stands in for `text`
  uint8_t textFlags = ZTextFlags::Middle;
  uint8_t textAlpha = 255;
  ZStdColor textColor = ZStdColor::Text;
  std::optional<ZColor> ownTextColor;  // stands in for `textColor`
  std::optional<ZStdFont> font;        // else that of the style's element

  /// Images belong to others and outlive the record.
  std::variant<std::monostate, const ZBitmap*, TintedImage, ZStdIcon, ZStdBitmap, ImageProvider> image;
  ImagePosition imagePosition = ImagePosition::Left;
  uint8_t imageLayout = 0;  // the drawer's placement flags; 0 centers
  uint8_t imageAlpha = 255;
  int spacing = 0;  // least distance between text and image; the style may ask for more

  std::shared_ptr<const ZStyledText> styledText;
  std::shared_ptr<const ZCustomContent> custom;
  std::function<void(ZDrawer&, const ZRect&)> customDraw;  // draws in place of `custom`, and measures nothing

  std::optional<ZPoint> border;  // else the style's
  ZAlignment alignment = ZAlignment::LeftTop;
  std::shared_ptr<void> attachment;  // whatever the record's owner hangs on it

  /// The text to show; empty without one.
  ZString GetText() const { return textProvider ? textProvider() : text.value_or(ZString()); }
  /// No custom content, styled text or image, and no text or an empty one.
  bool IsEmpty() const;
  /// Whether the width depends on the height given.
  bool CanWrap() const;
  /// Shows nothing again; keeps border and alignment.
  void Clear() { *this = {.border = border, .alignment = alignment}; }

  // Measuring and drawing, with the fonts, icons and metrics of the drawer's style. All sizes include the borders.

  /// The natural size: nothing wraps.
  ZPoint ComputeSize(ZDrawer& drawer) const;
  int ComputeWidth(ZDrawer& drawer, int height) const;
  /// `usedWidth`, when given, receives the width that the content really takes.
  int ComputeHeight(ZDrawer& drawer, int width, int* usedWidth = nullptr) const;
  /// The least width that keeps all words whole.
  int ComputeMinimalWidth(ZDrawer& drawer) const;
  /// The height without a width limit.
  int ComputeMaximalHeight(ZDrawer& drawer) const;
  /// Clips to `rect`.
  void Draw(ZDrawer& drawer, const ZRect& rect) const;
  /// For names of any length: a single line that is too long ends in "…".
  void DrawShortened(ZDrawer& drawer, const ZRect& rect) const;
};

/// A content record that many hold at once. Whoever changes it gets a copy of its own first.
/// Handles may live on different threads; one handle belongs to one thread at a time.
class ZSharedContent {
 public:
  /// Shows nothing by default.
  ZSharedContent(ZContentData data = {}) : data(std::make_shared<ZContentData>(std::move(data))) {}
  /// Text as values show it.
  ZSharedContent(ZString text, uint8_t textFlags = ZTextFlags::Middle | ZTextFlags::SingleLine)
      : ZSharedContent(ZContentData{.text = std::move(text), .textFlags = textFlags}) {}
  ZSharedContent(const char* text) : ZSharedContent(ZString(text)) {}
  /// A centred icon.
  ZSharedContent(ZStdIcon icon) : ZSharedContent(ZContentData{.image = icon}) {}
  // Copied, never moved from: there always is a record.
  ZSharedContent(const ZSharedContent&) = default;
  ZSharedContent& operator=(const ZSharedContent&) = default;

  const ZContentData& operator*() const { return *data; }
  const ZContentData* operator->() const { return data.get(); }
  /// The record for changing it: other handles don't see the changes. Valid until this handle is copied.
  ZContentData& Edit();

 private:
  std::shared_ptr<ZContentData> data;
};

/// The display text of a value, on one line.
ZSharedContent GetContent(const ZValue& value);
