// The building block of a textured style: pictures, a fill and an outline for each drawing state.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "gfx/bitmap.h"
#include "gfx/drawing_enums.h"

class ZDrawer;
class ZStyleDefinition;
class ZXMLItem;

/// How a picture is cut into nine parts, and how it and its colours follow the user's main colours.
struct ZElementLayout {
  int MinWidth = 0, MinHeight = 0;  // the picture is used for targets at least this large
  int CornerX = 0, CornerY = 0;
  ZBitmapFill EdgeFillH = ZBitmapFill::Stretch, EdgeFillV = ZBitmapFill::Stretch, CenterFill = ZBitmapFill::Stretch;
  std::array<int, 4> ChangeColorToMain{};  // 256ths of the main colour's own alpha
  bool ColorizeWithSaturation = true;
  bool TintLight = false;  // a dark main colour tints as if it were a light one of the same hue

  /// What the item does not give stays as it is.
  void Read(const ZXMLItem& item, const ZStyleDefinition& definition);
  /// Moves a colour towards the main colours. Its brightness and its alpha stay.
  ZColor Tint(ZColor color, const ZStyleDefinition& definition) const;
};

/// Size, operation and colours of one state.
struct ZElementPaint {
  int Width = 0, Height = 0;  // those of the first picture, if there is one
  bool MinimalSizeByCorners = false;
  int CornerRadius = 0;
  ZColorOp Op = ZColorOp::Alphablend;
  uint8_t Alpha = 255;
  ZColor FillColor, OutlineColor;
  int OutlineInsetX = 0, OutlineInsetY = 0;
  int Gradient = 16;

  /// What the item does not give stays as it is.
  void Read(const ZXMLItem& item, const ZStyleDefinition& definition);
};

struct ZElementImage {
  ZElementLayout Layout;
  ZBitmap Bitmap;
};

/// The look of an element in one drawing state.
struct ZElementState {
  ZElementPaint Paint;
  std::vector<ZElementImage> Images;  // alternatives: the first whose minimal size the target meets is drawn

  /// The picture stretched over the rectangle, then fill and outline.
  void Draw(ZDrawer& drawer, ZRect rect, uint8_t alpha) const;
  /// The picture keeps its proportions and is aligned by ZImageFlags; there are no insets and no gradient.
  void DrawFitted(ZDrawer& drawer, const ZRect& rect, uint8_t flags, uint8_t alpha) const;
};

/// An element. `state` is a control's drawing state; what the definition leaves out falls back towards Normal.
struct ZElementStates {
  ZElementStates() = default;
  /// Throws when the item has no "normal".
  ZElementStates(const ZXMLItem& item, const ZStyleDefinition& definition);

  ZElementState Normal;
  std::optional<ZElementState> Focused, Highlighted, FocusedHighlighted, Clicked, ClickedHighlighted, Disabled;
  std::optional<ZElementState> ClickedFocused, ClickedDisabled;  // for switches, which look pressed while they are on
  std::array<uint8_t, 7> StateAlpha{255, 255, 255, 255, 255, 255, 255};  // Normal to Disabled
  ZPoint Border, ContentOffset;

  /// What a control must measure at least to show the element.
  ZPoint GetNaturalSize() const;
  /// Of the first picture of Normal; 0 x 0 without one.
  ZPoint GetImageSize() const;

  /// The colour behind a control's content, translucent maybe. Nothing where pictures give it.
  std::optional<ZColor> GetFill(uint8_t state) const;

  void Draw(ZDrawer& drawer, const ZRect& rect, uint8_t state) const;
  void DrawFitted(ZDrawer& drawer, const ZRect& rect, uint8_t flags, uint8_t state) const;
  /// In its natural height at the top of the rectangle, and clipped to it. A state without pictures is drawn at most
  /// `heightLimit` high, so that the caption of a collapsed control has round corners below too.
  void DrawTop(ZDrawer& drawer, const ZRect& rect, uint8_t state, int heightLimit) const;

 private:
  const ZElementState& Choose(uint8_t state) const;
  uint8_t GetAlpha(uint8_t state) const;
};

/// Repeats or stretches a part of a picture.
void DrawImagePart(ZDrawer& drawer, const ZRect& to, const ZBitmap& image, const ZRect& part, ZBitmapFill fill,
                   uint8_t alpha, ZColorOp op);
/// Unscaled corners; edges and centre filled as the layout says.
void DrawNinePatch(ZDrawer& drawer, const ZRect& to, const ZBitmap& image, const ZElementLayout& layout, uint8_t alpha,
                   ZColorOp op);
