/*
 * Connects markup to the item tree: SetText lets the parser append items below the root, and the
 * measuring and drawing calls walk that tree with a fresh ZSTMLContext. Pictures are looked up by
 * key, so they may be registered after parsing.
 */
#include "gui/styledtext/document.h"

#include "gfx/drawer.h"
#include "gui/styledtext/items.h"
#include "gui/styledtext/markup.h"

ZSTML::ZSTML() : root(std::make_unique<ZSTMLContainer>()) {}

ZSTML::ZSTML(const ZString& markup, bool singleLine)
    : root(std::make_unique<ZSTMLContainer>()), singleLine(singleLine) {
  SetText(markup);
}

ZSTML::~ZSTML() = default;

void ZSTML::SetText(const ZString& markup) {
  // Stored before parsing, so GetMarkup includes a text whose parsing threw.
  source += markup;
  ParseMarkup(markup, *root, singleLine);
}

const ZBitmap* ZSTML::FindObjectBitmap(int key, const ZDrawer& drawer) const {
  const auto found = objects.find(key);
  if (found == objects.end()) return nullptr;
  if (auto* icon = std::get_if<ZStdIcon>(&found->second)) return drawer.GetStyleIcon(*icon);
  if (auto* bitmap = std::get_if<ZStdBitmap>(&found->second)) return drawer.GetStyleBitmap(*bitmap);
  if (auto* provider = std::get_if<ZContentData::ImageProvider>(&found->second)) return (*provider)();
  return std::get<const ZBitmap*>(found->second);
}

int ZSTML::HeightForWidth(ZDrawer& drawer, int width, int font, int* usedWidth) const {
  ZSTMLContext context(*this, drawer, font);
  const ZPoint size = root->Measure(context, LimitLength(width));
  if (usedWidth) *usedWidth = size.x;
  return size.y;
}

int ZSTML::WidthForHeight(ZDrawer& drawer, int height, int font) const {
  ZSTMLContext context(*this, drawer, font);
  // Binary search that relies on wider text not being taller. Between 40 and 100 it tries 70, then
  // goes on with 40 to 70 or with 71 to 100. The natural width is not tested, so it is the result
  // when no tried width fits.
  int narrowest = root->GetMinWidth(context), enough = root->Measure(context, Unlimited).x;
  while (narrowest < enough) {
    const int width = narrowest + (enough - narrowest) / 2;
    if (root->Measure(context, width).y <= height)
      enough = width;
    else
      narrowest = width + 1;
  }
  return narrowest;
}

int ZSTML::MinWidth(ZDrawer& drawer, int font) const {
  ZSTMLContext context(*this, drawer, font);
  return root->GetMinWidth(context);
}

int ZSTML::MinHeight(ZDrawer& drawer, int font) const {
  ZSTMLContext context(*this, drawer, font);
  return root->GetMinHeight(context);
}

bool ZSTML::CanWrap() const {
  return root->CanWrap();
}

void ZSTML::Draw(ZDrawer& drawer, const ZRect& rect, bool selected, int font, ZColor color) const {
  ZSTMLContext context(*this, drawer, font, color);
  // Layout stores the heights by which Draw stacks the items, so it has to run first and with the
  // same width.
  root->Layout(context, {LimitLength(rect.Width()), LimitLength(rect.Height())});
  root->Draw(context, rect, selected);
}

ZString EscapeMarkup(const ZString& text) {
  ZString escaped = text;
  // The ampersand goes first; otherwise the one that begins an escaped less-than sign would be
  // escaped again.
  escaped.ReplaceChar('&', "&amp;");
  escaped.ReplaceChar('<', "&lt;");
  return escaped;
}

ZSharedContent StyledContent(const ZString& markup, ZAlignment alignment) {
  return ZContentData{.styledText = std::make_shared<ZSTML>(markup), .alignment = alignment};
}

void SetControlSTMLText(ZContentData& content, const ZString& markup) {
  // Parsing comes before Clear, so a malformed tag leaves the record as it was.
  auto document = std::make_shared<ZSTML>(markup, content.textFlags & ZTextFlags::SingleLine);
  content.Clear();
  content.styledText = std::move(document);
}
