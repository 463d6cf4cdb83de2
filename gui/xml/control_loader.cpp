#include "gui/xml/control_loader.h"

#include <map>

#include "core/base/string_compare.h"
#include "core/xml/xml_item.h"
#include "gui/layouts/corner_layout.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/static_controls.h"

namespace {

struct LessNoCase {
  bool operator()(const ZString& a, const ZString& b) const { return CompareNoCase(a, b) < 0; }
};
template <class Creator>
using Creators = std::map<ZString, Creator, LessNoCase>;

template <class Layout>
ZLayout& CreateLayout(ZControl& owner) {
  return owner.AddLayout<Layout>();
}

template <class Control>
ZControl& Create(ZControl& parent) {
  return parent.Add<Control>(ZString());
}

/// With an empty text that the element's attributes fill in.
template <class Control, uint8_t textFlags = ZTextFlags::Middle | ZTextFlags::SingleLine>
ZControl& CreateWithText(ZControl& parent) {
  return parent.Add<Control>(ZString(), ZSharedContent("", textFlags));
}

const Creators<ZLayout& (*)(ZControl&)>& GetLayoutCreators() {
  static const Creators<ZLayout& (*)(ZControl&)> creators = {
      {"grid", CreateLayout<ZLayoutGrid>},         {"top", CreateLayout<ZLayoutTop>},
      {"left", CreateLayout<ZLayoutLeft>},         {"right", CreateLayout<ZLayoutRight>},
      {"bottom", CreateLayout<ZLayoutBottom>},     {"corner", CreateLayout<ZLayoutCorner>},
      {"vertical", CreateLayout<ZLayoutVertical>}, {"horizontal", CreateLayout<ZLayoutHorizontal>},
      {"overlay", CreateLayout<ZLayoutSwitch>},    {"occupyborder", CreateLayout<ZLayoutOccupyBorder>},
  };
  return creators;
}

Creators<ZControlCreator>& GetControlCreators() {
  static Creators<ZControlCreator> creators = {
      {"control", Create<ZControl>},
      {"panel", Create<ZPanel>},
      {"container", Create<ZContainer>},
      {"static", CreateWithText<ZStatic>},
      {"multilinestatic", CreateWithText<ZStaticMultiLine, ZTextFlags::Middle>},
  };
  return creators;
}

/// Layouts don't nest: with `addToLayout`, a control goes into the parent's most recent one.
void LoadChildren(ZControl& parent, const ZXMLItem& item, bool addToLayout) {
  for (const auto& subItem : item.GetSubItems()) {
    const ZXMLItem& element = *subItem;
    if (const auto layout = GetLayoutCreators().find(element.name); layout != GetLayoutCreators().end()) {
      layout->second(parent).LoadFromXml(element);
      LoadChildren(parent, element, true);
    } else if (const auto found = GetControlCreators().find(element.name); found != GetControlCreators().end()) {
      ZControl& control = found->second(parent);
      control.LoadFromXml(element);
      if (!addToLayout || parent.ClientControl == &control) continue;
      parent.Layouts.back()->PrepareControl(control);
      parent.Layouts.back()->LoadControlAttributes(control, element);
    }
  }
}

}  // namespace

void RegisterControlElement(const ZString& name, ZControlCreator creator) {
  GetControlCreators()[name] = creator;
}

void LoadChildrenFromXml(ZControl& parent, const ZXMLItem& item) {
  LoadChildren(parent, item, false);
}
