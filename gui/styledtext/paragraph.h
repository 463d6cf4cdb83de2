// A paragraph of styled text: runs of characters in one style each, and inline images.
#pragma once

#include "gui/styledtext/objects.h"

struct ZSTMLRun {
  struct Style {
    int font = -1;                   // a ZStdFont; -1: the context's
    std::optional<ZStdColor> color;  // else the context's
    uint8_t alpha = 255;
    bool inverse = false;
  };

  ZString text;  // one blank with an object
  std::unique_ptr<ZSTMLObject> object;
  Style style;
};

class ZSTMLParagraph final : public ZSTMLItem {
 public:
  ZPoint Measure(ZSTMLContext& context, int width) const override;
  int GetMinWidth(ZSTMLContext& context) const override;
  int GetMinHeight(ZSTMLContext& context) const override;
  bool CanWrap() const override { return !singleLine; }
  void Draw(ZSTMLContext& context, ZRect rect, bool selected) const override;

  std::vector<ZSTMLRun> runs{1};  // never empty
  uint8_t alignment = ZTextFlags::Justify;
  bool singleLine = false;

 private:
  uint8_t GetFlags() const { return alignment | (singleLine ? ZTextFlags::SingleLine : 0); }
  int ComputeHeight(ZSTMLContext& context, ZPoint available) override { return Measure(context, available.x).y; }
};
