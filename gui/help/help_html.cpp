#include "gui/help/help_html.h"

#include <cctype>

#include "core/base/string_compare.h"
#include "core/xml/xml_item.h"
#include "gui/base/caption_button.h"
#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/help/picture_folder.h"
#include "gui/styledtext/document.h"

namespace {

constexpr int MaxNamePartLength = 56;

/// Replaces each tag that begins with `start` by what `replacement` returns. False when there was none.
bool ReplaceTags(ZString& text, const ZString& start, const std::function<ZString()>& replacement) {
  bool replaced = false;
  for (int at = text.FindNoCase(start), end; at >= 0 && (end = text.FindChar('>', at)) >= 0; replaced = true) {
    const ZString inserted = replacement();
    text.Delete(at, end - at + 1);
    text.Insert(at, inserted);
    at = text.FindNoCase(start, at + inserted.Length());
  }
  return replaced;
}

/// Replaces a tag's opening forms, with and without attributes, and its closing form.
void ReplaceElement(ZString& text, const ZString& tag, const ZString& opening, const ZString& closing) {
  text.ReplaceNoCase("<" + tag + ">", opening);
  text.ReplaceNoCase("<" + tag + "/>", opening + closing);
  ReplaceTags(text, "<" + tag + " ", [&] { return opening; });
  text.ReplaceNoCase("</" + tag + ">", closing);
}

ZString GetTitle(const ZString& help) {
  const ZString opening = "<name>";
  const int start = help.FindNoCase(opening), end = help.FindNoCase("</name>");
  return start < 0 || end < start ? ZString() : help.Mid(start + opening.Length(), end - start - opening.Length());
}

ZString EncodeForURL(const ZString& path) {
  ZString encoded;
  for (const unsigned char byte : path.ToUTF8()) {
    const bool plain =
        byte < 128 && (std::isalnum(byte) || std::string_view("/._-").find(byte) != std::string_view::npos);
    encoded += plain ? ZString::FromChar(byte) : "%" + ZString::FromInteger(byte, 16, 2, '0');
  }
  return encoded;
}

ZString GetImageTag(const ZString& path, bool centered = false) {
  if (path.IsEmpty()) return {};
  return "<img src=\"images/" + EncodeForURL(path) + (centered ? "\" align=\"center\" />" : "\" />");
}

/// The picture stands in place of the title's icons, or else in front of the title.
ZString GetSmallHeading(ZString title, const std::function<ZString()>& exportImage) {
  const auto image = [&] { return GetImageTag(exportImage()); };
  if (ReplaceTags(title, "<img icon", image)) return "<h3>" + title + "</h3>";
  return "<h3>" + image() + "\n" + title + "</h3>";
}

}  // namespace

ZString ConvertHelpMarkupToHTML(ZString text) {
  for (const ZString tag : {"name", "shortcut", "shortcutnop", "control", "value", "range", "reference", "symbol",
                            "example", "cred", "cblue", "cgreen"})
    ReplaceElement(text, tag, "<span class=\"" + tag + "\">", "</span>");
  ReplaceElement(text, "p", "<br />", "");
  ReplaceElement(text, "l1", "<h2>", "</h2>");
  for (const char* tag : {"l2", "l3", "l4"}) ReplaceElement(text, tag, "<h1>", "</h1>");
  ReplaceElement(text, "s", "<small>", "</small>");  // a browser would strike the text out
  ReplaceElement(text, "hline", "<hr />", "");
  for (const char* tag : {"normal", "cd", "clight", "cdark", "ci", "alpha", "left", "right", "justify", "rectangle",
                          "indicator", "tagset"})
    ReplaceElement(text, tag, "", "");
  return text;
}

ZHelpExport::ZHelpExport(ZControl& window, ZPictureFolder& pictures, ZString productName)
    : capture(window.CaptureImage()),
      style(window.GetStyle()),
      pictures(pictures),
      productName(std::move(productName)) {}

ZString ZHelpExport::ExportHelpToHTML(const ZControl& control) {
  if (!control.InParentHelp) return {};
  ZXMLItem record;
  control.GetUsageHelp(record);
  ZString html = DescribeControl(control, record.GetAttribute("info"));
  if (control.GetCaptionType() != ZCaptionType::None)
    for (const auto& button : control.CaptionButtons)
      if (button->Visible) html += DescribeCaptionButton(control, *button);
  if (!control.TopLevel.GetOwner()) CollectControlType(control, record);
  for (const ZControl* child : control.Children)
    if (child->IsVisible() && !child->CaptionElement) html += ExportHelpToHTML(*child);
  return html;
}

ZString ZHelpExport::DescribeControl(const ZControl& control, const ZString& help) {
  const bool isWindow = control.GetControlType() == ZControlType::Window;
  const bool isContainer =
      isWindow || control.GetControlType() == ZControlType::Panel || control.GetControlType() == ZControlType::Control;
  if (help.IsEmpty() && !isContainer) return {};
  const bool isEditor = control.IsWindow() && control.TopLevel.PluginEditor;
  ZString title = isEditor ? EscapeMarkup(productName) : ConvertHelpMarkupToHTML(GetTitle(help));
  if (title.IsEmpty() && isWindow) title = EscapeMarkup(control.GetCaption());
  if (help.IsEmpty() && title.IsEmpty()) return {};

  const auto exportImage = [&] { return ExportControlImage(control); };
  constexpr int SmallestSection = 8;
  if (!(isContainer || control.NoOwnHelp) || std::max(control.GetSize().x, control.GetSize().y) < SmallestSection)
    return "\n\n" + GetSmallHeading(title, exportImage) + GetParagraph(help);
  ReplaceTags(title, "<img icon", [&] { return GetImageTag(exportImage()); });
  const ZString level = isWindow ? "h1" : "h2";
  return "\n\n<" + level + ">" + title + "</" + level + ">\n" + GetImageTag(exportImage(), true) + "\n" +
         GetParagraph(help);
}

ZString ZHelpExport::DescribeCaptionButton(const ZControl& control, const ZCaptionButton& button) {
  const ZString title = ConvertHelpMarkupToHTML(GetTitle(button.Help));
  if (title.IsEmpty()) return {};
  return "\n\n" + GetSmallHeading(title, [&] { return ExportCaptionButtonImage(control, button); }) +
         GetParagraph(button.Help);
}

ZString ZHelpExport::GetParagraph(const ZString& help) {
  return help.IsEmpty() ? help : "\n<p>\n" + ExportIcons(ConvertHelpMarkupToHTML(help)) + "\n</p>";
}

ZString ZHelpExport::ExportIcons(ZString html) {
  const ZString start = "<img icon=";
  for (int at, end; (at = html.FindNoCase(start)) >= 0 && (end = html.FindChar('>', at)) >= 0;) {
    const ZString name = html.Mid(at + start.Length(), end - at - start.Length());
    const auto icon = ParseEnum<ZStdIcon>(name);
    auto [saved, isNew] = icons.try_emplace(icon);
    if (isNew) {
      ZBitmap picture = *style.GetIcon(icon);
      for (ZColor& pixel : picture.GetPixels()) pixel = ZColor(0, 0, 0, pixel.alpha);  // as the page's text
      saved->second = GetImageTag(pictures.Save(picture, "icon_" + name));
    }
    html.ReplaceNoCase(start + name + ">", saved->second);
  }
  return html;
}

void ZHelpExport::CollectControlType(const ZControl& control, const ZXMLItem& record) {
  const ZString name = record.GetAttribute("controlname");
  if (name.IsEmpty() || std::ranges::any_of(controlTypes, [&](auto& type) { return EqualNoCase(type.name, name); }))
    return;
  ZString html = "<h2>" + name + "</h2>\n\n" + GetImageTag(ExportControlImage(control, true), true) +
                 "\n\n<div class=\"controltypeinfo\">" + record.GetAttribute("control") + "</div>\n\n<ul>";
  for (const ZXMLItem& line : ZXMLItemsNamed(record, "controlitem")) html += "<li>" + line.text + "</li>\n";
  controlTypes.push_back({name, ExportIcons(ConvertHelpMarkupToHTML(html + "</ul>"))});
}

std::vector<ZString> ZHelpExport::GetControlTypes() const {
  // The chapter's established order: by the low bits of the name's hash, then by name.
  std::vector<ControlType> sorted = controlTypes;
  std::ranges::sort(sorted, [](const ControlType& a, const ControlType& b) {
    const int order = (CaseInsensitiveHash(a.name) & 31) - (CaseInsensitiveHash(b.name) & 31);
    return (order != 0 ? order : CompareNoCase(a.name, b.name)) < 0;
  });
  std::vector<ZString> texts;
  for (const ControlType& type : sorted) texts.push_back(type.html);
  return texts;
}

ZString ZHelpExport::ExportControlImage(const ZControl& control, bool ofControlType) {
  if (capture.IsEmpty()) return {};
  const ZRect& shown = control.VisibleRect;  // empty in a folded panel
  ZBitmap picture(shown.Width(), shown.Height());
  const ZPoint place = control.AbsPos + ZPoint{shown.left, shown.top};
  ZDrawer(picture).BitBlt(capture.GetBounds().Moved(-place.x, -place.y), capture, {}, 255, ZColorOp::Copy);
  return pictures.Save(picture, GetQualifiedName(control, MaxNamePartLength), ofControlType);
}

ZString ZHelpExport::ExportCaptionButtonImage(const ZControl& control, const ZCaptionButton& button) {
  if (const ZControl* shown = style.GetCaptionButtonControl(button)) return ExportControlImage(*shown);
  ZDrawer measuring = control.CreateDrawer();
  const ZPoint size = button.Content->ComputeSize(measuring);
  ZBitmap picture(size.x, size.y);
  ZDrawer drawer(picture, style, &control, static_cast<int>(control.GetStandardFont()), ZDrawState::Enabled);
  button.Content->Draw(drawer, picture.GetBounds());
  return pictures.Save(picture, GetQualifiedName(control, MaxNamePartLength) + "_" + button.Name);
}
