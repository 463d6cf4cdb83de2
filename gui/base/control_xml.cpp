// The attributes that every control takes from a GUI definition.

#include "core/text/number_text.h"
#include "core/xml/xml_item.h"
#include "gui/base/control.h"
#include "gui/base/xml_loader.h"

void ZControl::LoadFromXml(const ZXMLItem& item) {
  // A missing attribute yields `missing`. Others are clamped to 16777216 either way while still 64
  // bits wide, so that the cast to int keeps the value.
  const auto number = [&](const char* key, int missing) {
    const ZString* text = item.FindAttribute(key);
    return text ? static_cast<int>(std::clamp<int64_t>(StringToInteger(*text), -(1 << 24), 1 << 24)) : missing;
  };
  // The field's present value is the default, so an absent attribute changes nothing; any number
  // but 0 means true.
  const auto flag = [&](const char* key, bool& field) { field = number(key, field) != 0; };
  // Each coordinate stands alone: with only "posx" given, Pos.y keeps its value.
  const auto point = [&](const char* keyX, const char* keyY, ZPoint& field) {
    field = {number(keyX, field.x), number(keyY, field.y)};
  };

  Name = item.GetAttribute("id", Name);
  // The setter is called even without the attribute, then with the present value.
  SetVisible(number("visible", visible));
  if (const ZString* type = item.FindAttribute("controltype")) SetControlType(ParseEnum<ZControlType>(*type));
  SetEnabled(number("enabled", enabled));
  flag("tabstop", TabStop);
  if (const ZString* font = item.FindAttribute("font")) SetFont(ParseEnum<ZStdFont>(*font));

  point("posx", "posy", Pos);
  point("sizex", "sizey", Size);
  point("minclientsizex", "minclientsizey", MinClientSize);
  flag("autodetectminimalsize", AutoDetectMinimalSize);
  flag("overlaycontrol", Overlay);
  flag("adaptsize", AdaptsSize);
  flag("plastic", Plastic);
  flag("plasticadaptsize", PlasticAdaptSize);
  flag("collapsable", Collapsable);
  SetCollapsed(number("collapsed", collapsed));

  point("layoutratiox", "layoutratioy", LayoutRatio);
  point("layoutborderx", "layoutbordery", LayoutBorder);
  // Needs a parent. A value of 0 does not take the role away from a control that already has it.
  if (Parent && number("clientlayout", 0)) Parent->SetClientControl(this);
  if (const ZString* placement = item.FindAttribute("layoutplacement"))
    LayoutPlacement = ParseEnum<ZAlignment>(*placement);
  flag("layoutsaveratio", LayoutSaveRatio);

  if (const ZString* caption = item.FindAttribute("caption")) SetCaption(*caption);
  if (const ZString* type = item.FindAttribute("captiontype")) SetCaptionType(ParseEnum<ZCaptionType>(*type));
  // Unlike the flags above, this one counts as set when absent. A 0 merely adds nothing: Help
  // stays if helpFlags already holds it.
  if (number("showhelp", 1)) SetShowHelp(helpFlags | ZCaptionFlags::Help);
  Help = item.GetAttribute("help", Help);
  flag("useparenthelp", UseParentHelp);

  flag("closeonescape", TopLevel.CloseOnEscape);
  flag("movetoscreencenter", TopLevel.MoveToScreenCenter);
  flag("autosavestate", TopLevel.AutoSaveState);
  flag("savewindowpos", TopLevel.SaveWindowPos);
  flag("savewindowsize", TopLevel.SaveWindowSize);
  flag("enablesavestate", EnableSaveState);
  flag("savesubcontrolstate", SaveSubControlState);

  // Children load last, when the attributes of this control are already in place.
  LoadChildrenFromXml(*this, item);
}

// Without a help text the item gets no "info" attribute at all.
void ZControl::GetUsageHelp(ZXMLItem& item) const {
  if (!Help.IsEmpty()) item.SetAttribute("info", Help);
}
