/*
 * Turns the elements of a window definition into layouts and controls by looking up their names in
 * two tables of creator functions. A layout element adds a layout to the parent and has its own
 * sub-elements loaded into the same parent; a control element makes a child and hands the element
 * to its LoadFromXml, so this walk does not descend into controls. An element found in neither
 * table is skipped together with what it contains. Further control classes join through
 * RegisterControlElement, which must run before a definition that uses them is loaded.
 */
#include "gui/xml/control_loader.h"

#include <map>

#include "core/base/string_compare.h"
#include "core/xml/xml_item.h"
#include "gui/dialogs/menu_bar.h"
#include "gui/files/directory_tree.h"
#include "gui/files/file_list_box.h"
#include "gui/files/file_selector.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/corner_layout.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/lists/list_box.h"
#include "gui/trees/tree_control.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/combo_edit.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/splitter.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tab_set.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/vector_editor.h"
#include "gui/widgets/zoomer.h"

namespace {

// Also decides which names are the same: two that differ just in case are one key, so "Button"
// finds "button".
struct LessNoCase {
  bool operator()(const ZString& a, const ZString& b) const { return CompareNoCase(a, b) < 0; }
};
template <class Creator>
using Creators = std::map<ZString, Creator, LessNoCase>;

// Gives each layout class a plain function of one signature, so that its address fits in the
// table.
template <class Layout>
ZLayout& CreateLayout(ZControl& owner) {
  return owner.AddLayout<Layout>();
}

// A class fits here if it can be added with a name alone, which is why ZZoomer has a second, short
// constructor.
template <class Control>
ZControl& Create(ZControl& parent) {
  return parent.Add<Control>(ZString());
}

/// With an empty text that the element's attributes fill in.
template <class Control, uint8_t textFlags = ZTextFlags::Middle | ZTextFlags::SingleLine>
ZControl& CreateWithText(ZControl& parent) {
  return parent.Add<Control>(ZString(), ZSharedContent("", textFlags));
}

// Constant, unlike the table of controls: there is no way to register a layout.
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

// Handed out for writing because RegisterControlElement adds to it. As a static inside the
// function it is built at the first call, so even a registration made while globals are being
// initialized finds the built-in names in place.
Creators<ZControlCreator>& GetControlCreators() {
  static Creators<ZControlCreator> creators = {
      {"control", Create<ZControl>},
      {"panel", Create<ZPanel>},
      {"container", Create<ZContainer>},
      {"static", CreateWithText<ZStatic>},
      {"multilinestatic", CreateWithText<ZStaticMultiLine, ZTextFlags::Middle>},
      {"button", CreateWithText<ZButton>},
      {"repeaterbutton", CreateWithText<ZRepeaterButton>},
      {"checkbox", CreateWithText<ZCheckBox>},
      {"comboedit", Create<ZComboEdit>},
      {"edit", Create<ZEdit>},
      {"multilineedit", Create<ZMultiLineEdit>},
      {"tabset", Create<ZTabSet>},
      {"listbox", Create<ZListBox>},
      {"treecontrol", Create<ZTreeControl>},
      {"menubar", Create<ZMenuBar>},
      {"progressbar", Create<ZProgressBar>},
      {"scrollbar", Create<ZScrollBar>},
      {"tracker", Create<ZTracker>},
      {"rotator", Create<ZRotator>},
      {"knob", Create<ZKnob>},
      {"zoomer", Create<ZZoomer>},
      {"splitter", Create<ZSplitter>},
      {"switcher", Create<ZSwitcher>},
      {"directorytree", Create<ZDirectoryTreeControl>},
      {"filelistbox", Create<ZFileListBox>},
      {"fileselector", Create<ZFileSelector>},
      {"grapheditor", Create<ZGraphEditor>},
      {"vector2deditor", Create<ZVector2DEditor>},
  };
  return creators;
}

/// Layouts don't nest: with `addToLayout`, a control goes into the parent's most recent one.
void LoadChildren(ZControl& parent, const ZXMLItem& item, bool addToLayout) {
  for (const auto& subItem : item.GetSubItems()) {
    const ZXMLItem& element = *subItem;
    // Layouts are looked up first, so a control registered under the name of a layout is not
    // reached.
    if (const auto layout = GetLayoutCreators().find(element.name); layout != GetLayoutCreators().end()) {
      layout->second(parent).LoadFromXml(element);
      // Passes the same parent on, since a layout arranges the parent's children and is no parent
      // itself. In <top><button/><left><button/></left><button/></top> the last button goes into
      // the left layout, which is by then the most recent.
      LoadChildren(parent, element, true);
    } else if (const auto found = GetControlCreators().find(element.name); found != GetControlCreators().end()) {
      ZControl& control = found->second(parent);
      control.LoadFromXml(element);
      // Tested after LoadFromXml, which may have made the control the parent's client control.
      // Such a control is kept out of the layout.
      if (!addToLayout || parent.ClientControl == &control) continue;
      parent.Layouts.back()->PrepareControl(control);
      // The control's element is read a second time, now by the layout, for the attributes that
      // concern the placing.
      parent.Layouts.back()->LoadControlAttributes(control, element);
    }
  }
}

}  // namespace

// A name that exists already, even a built-in one, gets the new creator.
void RegisterControlElement(const ZString& name, ZControlCreator creator) {
  GetControlCreators()[name] = creator;
}

// Controls directly under the item go into no layout, even if the parent has some from before.
void LoadChildrenFromXml(ZControl& parent, const ZXMLItem& item) {
  LoadChildren(parent, item, false);
}
