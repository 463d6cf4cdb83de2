#include "gui/dialogs/menu_item.h"

#include "core/text/formatter.h"
#include "gui/dialogs/menu.h"
#include "gui/styledtext/document.h"

namespace {

ZString GetIconMarkup(std::optional<ZStdIcon> icon) {
  if (!icon) return {};
  return Format("<img icon={0} align=center valign=center>", EnumText(*icon));
}

ZString GetTextCell(const ZString& text) {
  return "<td valign=center padding=3>" + text + "</td>";
}

/// A table row of the icon column and the text cell, without a border of its own.
ZContentData MakeRow(const ZString& iconMarkup, const ZString& textCell, const ZBitmap* image = nullptr) {
  auto row = std::make_shared<ZSTML>();
  if (image) row->RegisterObject(0, image);
  // A picture that is wider than its cell is not drawn at all, so the caller's pictures get a cell of their own width.
  const ZString width = image ? "autosize=1" : "width=MaxStdIconSizeX";
  row->SetText("<tr padding=0 cellspaces=0 height=100%><td valign=center " + width + " padding=3>" + iconMarkup +
               "</td>" + textCell + "</tr>");
  return {.styledText = std::move(row), .border = ZPoint{0, 0}};
}

}  // namespace

ZMenuItem::ZMenuItem(const ZSharedContent& content, int64_t id) : Id(id), Content(content) {}

ZMenuItem::ZMenuItem(const ZString& text, std::optional<ZStdIcon> icon, int64_t id)
    : ZMenuItem(MakeRow(GetIconMarkup(icon), GetTextCell(text)), id) {}

ZMenuItem::ZMenuItem(const ZString& text, const ZString& hint, std::optional<ZStdIcon> icon, int64_t id)
    : ZMenuItem(MakeRow(GetIconMarkup(icon),
                        "<td valign=center autosize=1 padding=3><p><b>" + text + "</b><p>" + hint + "</td>"),
                id) {}

ZMenuItem::ZMenuItem(const ZString& text, const ZBitmap& image, int64_t id)
    : ZMenuItem(MakeRow("<img number=0 align=center valign=center>", GetTextCell(text), &image), id) {}

ZMenuItem::~ZMenuItem() = default;

ZMenu* ZMenuItem::GetSubmenu() const {
  return submenu;
}

ZMenu& ZMenuItem::CreateSubmenu() {
  ownedSubmenu = std::make_unique<ZMenu>();
  submenu = ownedSubmenu.get();
  return *ownedSubmenu;
}

void ZMenuItem::SetSubmenu(ZMenu* menu) {
  if (menu != ownedSubmenu.get()) ownedSubmenu.reset();
  submenu = menu;
}

int64_t ZMenuItem::PostClick() {
  OnChosen.Post(GlobalEventProcessor, {{nullptr, this}});
  return Id;
}
