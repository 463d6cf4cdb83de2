#include "gui/base/control_content.h"

#include "core/xml/xml_item.h"
#include "gfx/span_ops.h"
#include "gui/base/style.h"
#include "gui/styledtext/document.h"

void ZControlContent::SetContent(const ZSharedContent& content) {
  ReplaceContent(content);
  Invalidate();
}

void ZControlContent::ReplaceContent(const ZSharedContent& content) {
  Content = content;
  OnContentChanged(Content);
}

void ZControlContent::LoadFromXml(const ZXMLItem& item) {
  ZControl::LoadFromXml(item);
  ReadContentAttributes(Content.Edit(), item);
}

ZPoint ZControlContent::GetMinimalContentSize() {
  ZDrawer drawer = CreateDrawer();
  const ZSharedContent content = GetContent();
  if (!Plastic) return content->ComputeSize(drawer);
  return {content->ComputeMinimalWidth(drawer), content->ComputeMaximalHeight(drawer)};
}

int ZControlContent::ComputePlasticSize(bool vertical, int size) {
  ZDrawer drawer = CreateDrawer();
  const ZSharedContent content = GetContent();
  return vertical ? content->ComputeWidth(drawer, size) : content->ComputeHeight(drawer, size);
}

void ZControlContent::PaintBackground(ZDrawer& drawer) {
  if (!InvertedBackground) return ZControl::PaintBackground(drawer);
  const ZColor ground = Inverted(drawer.GetStyleColor(ZStdColor::Shape));
  drawer.FillRectangle(ZRect::FromSize({}, GetSize()), Faded(ground, static_cast<int>(drawer.GetStateAlpha())),
                       ZColorOp::Alphablend);
}

void ZControlContent::Paint(ZDrawer& drawer) {
  GetContent()->Draw(drawer, GetStyle().OffsetContentRect(*this, BorderRect));
}

void ReadContentAttributes(ZContentData& content, const ZXMLItem& item) {
  if (const ZString* markup = item.FindAttribute("stml")) {
    SetControlSTMLText(content, *markup);
  } else {
    if (const ZString* text = item.FindAttribute("text")) {
      content.text = *text;
      content.textProvider = nullptr;
    }
    if (const ZString* icon = item.FindAttribute("icon"))
      content.image = ParseEnum<ZStdIcon>(*icon);
    else if (const ZString* bitmap = item.FindAttribute("bitmap"))
      content.image = ParseEnum<ZStdBitmap>(*bitmap);
  }
  if (const ZString* font = item.FindAttribute("font")) content.font = ParseEnum<ZStdFont>(*font);
  if (const ZString* alignment = item.FindAttribute("alignment")) content.alignment = ParseEnum<ZAlignment>(*alignment);

  const auto read = [&](const char* name, int missing) {
    return static_cast<int>(item.GetInteger(name, missing, INT16_MIN, INT16_MAX));
  };
  if (item.HasAttribute("borderx") || item.HasAttribute("bordery")) {
    const ZPoint border = content.border.value_or(ZPoint());
    content.border = {read("borderx", border.x), read("bordery", border.y)};
  }
  content.spacing = read("spacebetweentextandbitmap", content.spacing);
}
