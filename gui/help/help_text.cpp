#include "gui/help/help_text.h"

#include <algorithm>
#include <vector>

#include "core/base/exception.h"
#include "core/xml/xml_item.h"
#include "gui/base/caption_button.h"
#include "gui/base/control.h"

namespace {

constexpr char TagSets[] = R"(<tagset name="name"><b><cred></tagset>)"
                           R"(<tagset name="shortcut"><p><cgreen></tagset>)"
                           R"(<tagset name="shortcutnop"><cgreen></tagset>)"
                           R"(<tagset name="control"><cgreen></tagset>)"
                           R"(<tagset name="value"><cgreen></tagset>)"
                           R"(<tagset name="reference"><cred><i></tagset>)"
                           R"(<tagset name="symbol"><cgreen></tagset>)"
                           R"(<tagset name="example"><i></tagset>)"
                           R"(<tagset name="range"><cgreen></tagset>)";

/// A small gap, which also undoes the alignment that the text before may have left.
constexpr char Separator[] = "<justify><s/></justify>";

ZString GetInfo(const ZXMLItem& record) {
  const ZString* info = record.FindAttribute("info");
  return info ? Separator + *info : ZString();
}

ZString GetHeading(const char* text) {
  return "<center fillalpha=20 singleline=1><l2>" + Translate(text) + "</l2></center>";
}

/// Equal controls say the same: each text is told once.
void CollectChildrenHelp(const ZControl& control, std::vector<ZString>& texts) {
  if (!control.HasUsageHelp) return;
  auto add = [&texts](const ZString& text) {
    if (!text.IsEmpty() && std::ranges::find(texts, text) == texts.end()) texts.push_back(text);
  };
  for (const auto& button : control.CaptionButtons)
    if (button->Visible && !button->Help.IsEmpty()) add(Separator + button->Help);
  for (const ZControl* child : control.Children) {
    if (!child->IsVisible() || !child->InParentHelp || child->CaptionElement) continue;
    if (!child->Help.IsEmpty()) add(Separator + child->Help);
    if (child->Help.IsEmpty() || child->NoOwnHelp) CollectChildrenHelp(*child, texts);
  }
}

}  // namespace

ZHelpText CollectHelp(ZControl& control) {
  // The outermost control's texts win; the usage lines of all add up.
  ZXMLItem record;
  ZControl* subject = &control;
  for (; !subject->IsWindow() && subject->UseParentHelp; subject = subject->Parent) subject->GetUsageHelp(record);
  subject->GetUsageHelp(record);

  ZString body = GetInfo(record);
  std::vector<ZString> children;
  CollectChildrenHelp(*subject, children);
  for (const ZString& text : children) body += text;
  if (!children.empty())
    body += "<p/><p><i><cgreen>" +
            Translate(
                "Move mouse cursor on a control and press F1 to get detailed info about it. If the F1 key is captured "
                "by another application, try using Ctrl+F1, Shift+F1 or another combination.") +
            "</cgreen></i></p>";

  if (record.HasAttribute("control") || record.FindSubItem("controlitem")) {
    if (!body.IsEmpty()) body = GetHeading("Control meaning") + body + "<p/>";
    body += GetHeading("General control usage") + "<tr><td><justify></justify>" + record.GetAttribute("control");
    for (const ZXMLItem& line : ZXMLItemsNamed(record, "controlitem")) body += "<li>" + line.text + "</li>";
    body += "</td></tr>";
  }
  return {*subject, body.IsEmpty() ? body : TagSets + body};
}
