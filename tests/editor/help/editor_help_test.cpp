// The help of the real editor and of the windows around its graph.

#include "core/io/file_stream.h"
#include "core/io/path_text.h"
#include "gui/help/documentation.h"
#include "gui/help/help_text.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/control_value.h"
#include "gui/widgets/selector.h"
#include "platform/programs.h"
#include "product/effect.h"
#include "tests/support/editor/editor_test.h"

namespace {

// Checks the help of the real editor and its windows: that it can be opened, has the right parts
// in the right order, covers the controls that react, and can be exported as HTML. CollectHelp
// gives the text for a control, and recursive walks apply it to all visible ones. The constructor
// unfolds the panel of the automatic equalizer, as the walks skip what is not visible.
struct EditorHelp : EditorTest {
  EditorHelp() {
    Effect().autoEqPanelCollapsed = false;
    Tick();
  }

  /// Runs `check` on the editor, and on each window while it is open.
  void ForEachWindow(const std::function<void(ZControl& window)>& check) {
    check(Editor());
    for (const char* button : {"Graph/Settings", "AutoEqualizer/settings"}) {
      // What to do in the window is prepared first, because the click below does not return until
      // the window is closed.
      InModal([&](ZControl& window) {
        check(window);
        Click(Find(window, "okbutton"));
      });
      Click(Get(button));
    }
  }

  /// Opens the help of every visible control that has some, and returns their number.
  int OpenAllHelp(ZControl& control) {
    if (!control.IsVisible()) return 0;
    SCOPED_TRACE(control.Name.ToUTF8());
    const ZHelpText help = CollectHelp(control);
    // A control with a text of its own must find it in what was collected, unless it leaves the
    // word to its parent.
    if (!control.Help.IsEmpty() && !control.UseParentHelp) {
      EXPECT_GE(help.markup.FindNoCase(control.Help), 0);
    }
    int count = 0;
    // The collected help may belong to another control, such as a parent. It is opened for its own
    // subject only, so the same help is not counted once more for each child.
    if (!help.markup.IsEmpty() && &help.subject == &control) {
      InModal([&](ZControl& viewer) {
        // Counts only if the window that opened really is the help viewer.
        count += viewer.Name == "help";
        EXPECT_LE(viewer.GetSize().x, 1366);
        Key(ZKeyCode::Escape);
      });
      control.ShowContextHelp(0, control);
      Settle();
    }
    for (ZControl* child : control.Children) count += OpenAllHelp(*child);
    return count;
  }
};

TEST_F(EditorHelp, OpensForEveryControlThatHasSome) {
  ForEachWindow([&](ZControl& window) { EXPECT_GT(OpenAllHelp(window), &window == &Editor() ? 100 : 5); });
}

TEST_F(EditorHelp, WindowTellsOfEachPartOnceInItsOrder) {
  const ZString markup = CollectHelp(Editor()).markup;
  int last = 0;
  for (const ZString part : {"Bypass button", "Input gain", "Equalizer shape graph", "Areas button", "Invert button",
                             "Frequency", "Threshold", "Automatic equalizer panel", "Modulator button", "AGC button"}) {
    const ZString title = "<name>" + part + "</name>";
    const int at = markup.FindNoCase(title);
    // Each title has to come after the one before it, which also fails for a missing title, as its
    // position is negative.
    EXPECT_GT(at, last) << part.ToUTF8();
    // Searching again from the next character must find nothing, so no part is told twice.
    EXPECT_LT(markup.FindNoCase(title, at + 1), 0) << part.ToUTF8();
    last = at;
  }
}

/// Buttons, values, boxes and selectors, except those whose pictures are the same in all windows.
bool NeedsHelp(ZControl& control) {
  const std::string name = control.Name.ToUTF8();
  for (const char* known : {"okbutton", "cancelbutton", "closebutton", "Key"})
    if (name == known) return false;
  // Leaves out controls that sit in a parent with a caption element.
  if (control.Parent && control.Parent->CaptionElement) return false;
  return dynamic_cast<ZButton*>(&control) || dynamic_cast<ZControlValue*>(&control) ||
         dynamic_cast<ZCheckBox*>(&control) || dynamic_cast<ZSelector*>(&control);
}

// The path is passed by value, so each branch extends its own copy and a failure names the whole
// way to the control.
void ExpectHelpOfAll(ZControl& control, std::string path) {
  if (!control.IsVisible()) return;
  path += "/" + control.Name.ToUTF8();
  if (NeedsHelp(control)) {
    EXPECT_FALSE(CollectHelp(control).markup.IsEmpty()) << path;
  }
  for (ZControl* child : control.Children) ExpectHelpOfAll(*child, path);
}

TEST_F(EditorHelp, F1ExplainsWhateverReacts) {
  ExpectHelpOfAll(Editor(), "");
  const auto expectInWindow = [&](const std::function<void()>& open) {
    open();
    ZControl& window = *GetActiveWindow();
    // Makes sure that a window did open. Otherwise the lines below would close the editor itself.
    ASSERT_NE(&window, &Editor());
    ExpectHelpOfAll(window, "");
    window.TopLevel.CloseWithOwnedWindows();
    Settle();
  };
  expectInWindow([&] { RightClick(Get("enable4")); });
  expectInWindow([&] { Click(Get("presetbutton")); });
  for (const char* button : {"lfo0", "multiparam0"}) expectInWindow([&] { Click({Get(button), {60, 8}}); });
  // This window is modal, so it is checked and closed from inside, before the click on the button
  // returns.
  InModal([](ZControl& morphing) {
    EXPECT_FALSE(CollectHelp(morphing).markup.IsEmpty());
    morphing.TopLevel.CloseWithOwnedWindows();
  });
  Click(Get("Morph"));
}

TEST_F(EditorHelp, F1OverTheGraphExplainsBandsButtonsAndZoom) {
  const ZString markup = CollectHelp(Get("Graph")).markup;
  for (const char* part : {"Equalizer shape graph", "Sonogram button", "point width", "Zoomers"})
    EXPECT_GE(markup.FindNoCase(part), 0) << part;
  EXPECT_LT(CollectHelp(Get("HPType")).markup.FindNoCase("as text"), 0) << "any click opens its menu";
  InModal([&](ZControl& viewer) {
    EXPECT_EQ(viewer.Name, "help");
    Click(Find(viewer, "okbutton"));
  });
  // F1 explains what lies under the pointer, so the pointer has to be moved to the graph first.
  MoveTo(Get("Graph"));
  Key(ZKeyCode::F1);
}

TEST_F(EditorHelp, AClickOnHelpWithAllModifiersExportsToTheChosenFile) {
  InModal([&](ZControl& dialog) {
    Click(Find(dialog, "filename"));
    // Typed without an extension, while the file is then read as "manual.htm".
    Type("manual");
    Key(ZKeyCode::Enter);
  });
  Click(Get("Bands/Help"), ZKeys::Modifiers);
  EXPECT_GE(
      ZStdFileStream(GetHome().GetPath("manual.htm"), ZStdFileStream::Mode::Read).ReadAllText().FindNoCase("<h2>"), 0);
}

TEST_F(EditorHelp, ExportIsValidHtml) {
  const ZString page = GetHome().GetPath("page.htm"), report = GetHome().GetPath("tidy.txt");
  const auto read = [](const ZString& path) { return ZStdFileStream(path, ZStdFileStream::Mode::Read).ReadAllText(); };
  ForEachWindow([&](ZControl& window) {
    WriteDocumentation(window, page);
    EXPECT_GE(read(page).FindNoCase(window.Name == "EqSettings" ? "Never amplify" : "Sonogram"), 0);
    // The exit status of tidy is 0 for a clean page, 1 for warnings and 2 for errors. The optional
    // is empty if the program could not be run, which the next line tells apart from a bad page.
    const auto status = RunProgram({"tidy", "-errors", "-quiet", "-file", PathToSystem(report), PathToSystem(page)});
    ASSERT_TRUE(status) << "tidy is not installed";
    EXPECT_LE(*status, 1) << read(report).ToUTF8();  // 1: warnings only
  });
}

// Else they would show what lies below the panel.
TEST_F(EditorHelp, ButtonsOfAFoldedPanelAreToldWithoutAPicture) {
  const ZString page = GetHome().GetPath("page.htm");
  // The unfolded round proves that the picture is there at all, so its absence in the folded one
  // means something. The text has to be there in both.
  for (const bool isFolded : {false, true}) {
    Effect().autoEqPanelCollapsed = isFolded;
    Tick();
    WriteDocumentation(Editor(), page);
    const ZString html = ZStdFileStream(page, ZStdFileStream::Mode::Read).ReadAllText();
    EXPECT_GE(html.FindNoCase("performs automatic equalization"), 0);
    EXPECT_EQ(html.FindNoCase("AutoEqualizer_equalize") < 0, isFolded);
  }
}

}  // namespace
