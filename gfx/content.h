#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <variant>

#include "core/base/geometry.h"
#include "core/values/color.h"
#include "gfx/drawing_enums.h"
#include "gfx/style_enums.h"

class ZBitmap;
class ZDrawer;
class ZSTML;
class ZValue;

/// How text lies in its rectangle. Without a bit for a direction: left, top.
namespace ZTextFlags {
enum : uint8_t {
  CenterX = 1,
  Right = 2,
  Justify = 3,
  Bottom = 4,
  CenterY = 8,
  SingleLine = 16,
};
}

/// Content that measures and draws itself. The windows' code says how.
class ZCustomContent {
 public:
  virtual ~ZCustomContent() = default;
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
  uint8_t textFlags = ZTextFlags::CenterY;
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

  std::shared_ptr<const ZSTML> styledText;
  std::shared_ptr<const ZCustomContent> custom;
  std::function<void(ZDrawer&, const ZRect&)> customDraw;  // draws in place of `custom`, and measures nothing

  std::optional<ZPoint> border;  // else the style's
  ZAlignment alignment = ZAlignment::LeftTop;
  std::shared_ptr<void> attachment;  // whatever the record's owner hangs on it

  /// The text to show; empty without one.
  ZString GetText() const { return textProvider ? textProvider() : text.value_or(ZString()); }
};

/// A content record that many hold at once. Whoever changes it gets a copy of its own first.
/// Handles may live on different threads; one handle belongs to one thread at a time.
class ZSharedContent {
 public:
  /// Shows nothing by default.
  ZSharedContent(ZContentData data = {}) : data(std::make_shared<ZContentData>(std::move(data))) {}
  /// Text as values show it.
  ZSharedContent(ZString text, uint8_t textFlags = ZTextFlags::CenterY | ZTextFlags::SingleLine)
      : ZSharedContent(ZContentData{.text = std::move(text), .textFlags = textFlags}) {}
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
