/*
 * Loads short XML texts and checks the controls, layouts and values that come out, as well as the
 * messages for wrong input. Load wraps its elements in one window element and reads them into the
 * fixture's window, where the tests look controls up by their id. Positions are compared after the
 * window has been shown. Values are made directly from an element, without a window.
 */
#include "core/values/value.h"
#include "gui/help/help_text.h"
#include "gui/layouts/grid_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "gui/widgets/static_controls.h"
#include "gui/xml/control_loader.h"
#include "gui/xml/value_loader.h"
#include "tests/support/failure_message.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/xml_text.h"

namespace {

struct XmlLoader : GuiTest {
  // Each call adds to the same window, so ids must differ between calls whose controls are looked
  // up.
  void Load(const std::string& elements) { window.LoadFromXml(ParseXml("<window>" + elements + "</window>")); }
  ZWindow window;
};

TEST_F(XmlLoader, ControlsGoIntoTheMostRecentLayout) {
  // The first button comes before any layout and gets none. The unknown element is left out with
  // all it contains.
  Load(R"(<Button id="free"/><unknown><button id="skipped"/></unknown>
          <left><button id="first" space="7"/><panel id="client" clientlayout="1"/><top/><button id="last"/></left>)");
  ASSERT_EQ(window.Layouts.size(), 2);
  EXPECT_EQ(Find<ZButton>(window, "free").OwnerLayout, nullptr);
  EXPECT_EQ(window.FindControl("skipped"), nullptr);
  EXPECT_EQ(window.Layouts[0]->GetControls(), std::vector{&Find(window, "first")});
  // The top layout opens inside the left one and is the most recent from then on, so "last" goes
  // there although it is written within the left one. The client control belongs to neither list.
  EXPECT_EQ(window.Layouts[1]->GetControls(), std::vector{&Find(window, "last")});
  EXPECT_EQ(Find(window, "first").LayoutSpace, 7);
  EXPECT_EQ(window.ClientControl, &Find(window, "client"));
}

TEST_F(XmlLoader, LayoutAttributesPlaceTheControls) {
  Load(R"(<occupyborder x1="30" y1="20" x2="1" y2="40"/><corner><static id="foot" target="BOTTOM"/></corner>
          <grid columns="2"><panel id="wide" hspan="2"/><panel id="a"/><panel id="b"/></grid>)");
  window.TopLevel.KeepWindowSize = true;
  Show(window);
  const ZRect area = window.LayoutRect;
  const ZControl &wide = Find(window, "wide"), &a = Find(window, "a"), &b = Find(window, "b");
  // The border takes 30 pixels at the left and 20 at the top, so the grid begins there. The
  // spanning panel fills the first row, and the other two share the second.
  EXPECT_EQ(wide.Pos, (ZPoint{area.left + 30, area.top + 20}));
  EXPECT_EQ(wide.GetRectInParent().right, area.right - 1);
  EXPECT_GT(a.Pos.y, wide.Pos.y);
  EXPECT_EQ(b.Pos.y, a.Pos.y);
  // The corner control keeps clear of the 40 pixels taken at the bottom.
  EXPECT_EQ(Find(window, "foot").GetRectInParent().bottom, area.bottom - 40);
}

TEST_F(XmlLoader, ContentAttributesHaveAnOrderOfPrecedence) {
  Load(R"(<static id="styled" stml="&lt;b>a b" text="c" icon="ok"/>
          <static id="plain" text="c" icon="ok" bitmap="yes" borderx="-7px" bordery="x" font="bold"/>)");
  const ZSharedContent styled = Find<ZStatic>(window, "styled").GetContent();
  // The styled text wins over both text and icon, which are not stored at all.
  EXPECT_TRUE(styled->styledText && !styled->text && styled->image.index() == 0 && !styled->CanWrap());
  const ZSharedContent plain = Find<ZStatic>(window, "plain").GetContent();
  EXPECT_EQ(plain->GetText(), "c");
  EXPECT_EQ(std::get<ZStdIcon>(plain->image), ZStdIcon::Ok);
  // A number is read up to its unit, so "-7px" gives -7, and "x" without digits gives 0. The icon
  // wins over the bitmap.
  EXPECT_EQ(plain->border, (ZPoint{-7, 0}));
  EXPECT_EQ(plain->font, ZStdFont::Bold);
}

TEST_F(XmlLoader, WrongDefinitionsThrow) {
  const char* cases[][2] = {
      {"<occupyborder><panel/></occupyborder>", "Service \"add control to occupy-space layout\" is not implemented."},
      {"<corner><panel/></corner>", "Could not find required attribute (target)."},
      {"<corner><panel target=\"middle\"/></corner>", "Invalid target for corner layout."},
      {"<static alignment=\"up\"/>", "Invalid ZAlignment identifier to parse (up)."},
  };
  for (const auto& c : cases) EXPECT_EQ(MessageOf([&] { Load(c[0]); }), c[1]);
}

TEST_F(XmlLoader, EveryElementMakesAControlThatCanBeShownAndHasValidHelp) {
  // An element registered here must load like the built-in ones; it stands first in the list
  // below.
  RegisterControlElement("custom", [](ZControl& parent) -> ZControl& { return parent.Add<ZColorBox>(""); });
  std::string elements;
  const char* names[] = {
      "custom",        "control",        "panel",        "container",   "static",        "multilinestatic",
      "button",        "repeaterbutton", "checkbox",     "comboedit",   "edit",          "multilineedit",
      "tabset",        "listbox",        "treecontrol",  "menubar",     "progressbar",   "scrollbar",
      "tracker",       "rotator",        "knob",         "zoomer",      "splitter",      "switcher",
      "directorytree", "filelistbox",    "fileselector", "grapheditor", "vector2deditor"};
  for (const std::string name : names) elements += "<" + name + " id=\"the" + name + "\"/>";
  Load("<grid columns=\"4\">" + elements + "</grid>");
  // Every name must have given exactly one control in the grid, so an element that is not known
  // would show as a lower count.
  EXPECT_EQ(window.Layouts[0]->GetControls().size(), std::size(names));
  Show(window);
  for (ZControl* control : window.Children)
    EXPECT_NO_THROW(StyledContent(CollectHelp(*control).markup)) << control->Name.ToUTF8();
}

TEST(ValueLoader, TypesHaveTheirDefaultsAndReadTheirDefinition) {
  const struct {
    const char* attributes;
    double number;
  } cases[] = {
      {"type=\"Frequency\"", 1000},
      {"type=\"frequencylog\"", 2},
      {"type=\"pitch\"", 1},
      {"type=\"signalgeneratorshape\"", 5},
      {"type=\"int16\" value=\"50\"", 50},
      {"type=\"double\" max=\"900\" value=\"500.5\"", 500.5},
  };
  for (const auto& c : cases) {
    const auto value = CreateValueFromXml(ParseXml(std::string("<value ") + c.attributes + "/>"));
    // The conversion reads the leading number and ignores a unit after it. Types without a value
    // attribute show their default, and the capital in "Frequency" makes no difference.
    EXPECT_DOUBLE_EQ(std::stod(value->ToText().ToUTF8()), c.number) << c.attributes;
  }
  EXPECT_EQ(CreateValueFromXml(ParseXml(R"(<value type="stdcolor" value="red"/>)"))->GetText(), "red");
  // This type gives no value and no exception, whereas an element without a type throws.
  EXPECT_EQ(CreateValueFromXml(ParseXml(R"(<value type="frequencies"/>)")), nullptr);
  EXPECT_EQ(MessageOf([] { CreateValueFromXml(ParseXml("<value/>")); }), "Could not find required attribute (type).");
}

}  // namespace
