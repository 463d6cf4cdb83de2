/*
 * Checks how help texts are collected from a tree of controls, shown in a modal viewer and written
 * as an HTML page with pictures. The same small window serves throughout, with controls that have
 * help, lack it or are hidden. Whatever is to happen inside a modal window is registered before
 * the action that opens it. Pages and pictures mostly go to a temporary folder, and the browser is
 * replaced through the search path.
 */
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/module/module.h"
#include "gfx/image_files.h"
#include "gui/base/caption_button.h"
#include "gui/base/cursor_scope.h"
#include "gui/base/window_system.h"
#include "gui/help/documentation.h"
#include "gui/help/help_html.h"
#include "gui/help/help_text.h"
#include "gui/help/picture_folder.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/zoomer.h"
#include "platform/programs.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/variable.h"

namespace {

bool Contains(const ZString& text, const ZString& part) {
  return text.FindNoCase(part) >= 0;
}

struct Help : GuiTest {
  Help() {
    window.TopLevel.InitializeWindow(nullptr, "Main window", true, {}, {400, 300});
    window.AddCaptionButton("bypass", ZSharedContent("Bypass")).Help = "<name>Bypass</name> switches off.";
    // Mixes an icon within a name, characters beyond ASCII and several formatting tags, so one
    // text exercises the collector and the HTML writer alike.
    label.Help = ZString::FromUTF8(
        "<name>Level <img icon=pencil></name> in <value>µV 🎵</value>.<p/><hline><justify><s>small</s><l4>big</l4>");
    hidden.Help = "<name>Hidden</name>";
    hidden.SetVisible(false);
    zoomer.Help =
        "<name>Zoom</name> the <reference><img icon=eye> view</reference>, its <img icon=save> button, or "
        "<img icon=load> button";
    Show(window);
  }

  ZString Read(const ZString& path) { return ZStdFileStream(path, ZStdFileStream::Mode::Read).ReadAllText(); }
  std::string ListPictures() {
    ZStringList files;
    ZFile::FindFiles(false, true, folder.GetPath("images"), folder.GetPath("images"), true, files);
    return files.Join(" ").ToUTF8();
  }

  ZWindow window{"Main"};
  ZPanel& group = window.AddLayout<ZLayoutVertical>().Add<ZPanel>("group");
  ZLayout& column = group.AddLayout<ZLayoutVertical>();
  // The slash, space and hash in the name test how picture files and their links are named.
  ZStatic& label = column.Add<ZStatic>("../a #1", "Level");
  ZStatic& hidden = column.Add<ZStatic>("hidden");
  ZStatic& plain = column.Add<ZStatic>("plain", "No help");
  ZZoomer& zoomer = column.Add<ZZoomer>("zoomer");
  ZProgressBar& progress = column.Add<ZProgressBar>("progress");
  TemporaryFolder folder;
  // Built from the folder, so it must be declared after it.
  const ZString page = folder.GetPath("page.htm");
};

TEST_F(Help, WindowListsItsCaptionButtonsAndVisibleDescendants) {
  const ZString text = CollectHelp(window).markup;
  for (const char* part : {"Bypass</name>", "Level", "Zoom</name>", "press F1"})
    EXPECT_TRUE(Contains(text, part)) << part;
  EXPECT_FALSE(Contains(text, "Hidden"));
  // A second control with the same text must leave the collected help unchanged.
  plain.Help = label.Help;
  EXPECT_EQ(CollectHelp(window).markup, text) << "rows of equal controls are told once";
  window.HasUsageHelp = false;
  EXPECT_TRUE(CollectHelp(window).markup.IsEmpty());
}

TEST_F(Help, HeadingsAppearOnlyWhereTheySeparateSomething) {
  const struct {
    ZControl& control;
    // The label has just its own text and needs no heading. The progress bar has only usage lines,
    // which get theirs, and the zoomer has both kinds.
    bool meaning, usage;
  } cases[] = {{label, false, false}, {progress, false, true}, {zoomer, true, true}};
  for (const auto& c : cases) {
    const ZString text = CollectHelp(c.control).markup;
    EXPECT_EQ(Contains(text, "Control meaning"), c.meaning) << c.control.Name.ToUTF8();
    EXPECT_EQ(Contains(text, "General control usage"), c.usage) << c.control.Name.ToUTF8();
  }
}

TEST_F(Help, ParentsTextWinsAndUsageLinesStay) {
  group.Help = "of the group";
  // Switching off usage help on the parent doesn't silence the child: the subject and the text
  // come from the group, the usage lines still from the zoomer.
  group.HasUsageHelp = false;
  zoomer.UseParentHelp = true;
  const ZHelpText help = CollectHelp(zoomer);
  EXPECT_EQ(&help.subject, &group);
  EXPECT_TRUE(Contains(help.markup, "of the group"));
  EXPECT_FALSE(Contains(help.markup, "Zoom</name>"));
  EXPECT_TRUE(Contains(help.markup, "zooms-in"));
}

TEST_F(Help, F1OpensTheHelpOfTheControlUnderThePointer) {
  MoveTo(plain);
  // No modal handler is registered yet, as none is needed when the control has no help.
  Key(ZKeyCode::F1);  // opens nothing
  InModal([&](ZControl& viewer) {
    EXPECT_EQ(viewer.Name, "help");
    EXPECT_LT(Find(viewer, "Generate").Pos.x, Find(viewer, "okbutton").Pos.x);
    Click(Find(viewer, "okbutton"));
  });
  MoveTo(label);
  Key(ZKeyCode::F1);

  InModal([&](ZControl& viewer) {
    EXPECT_EQ(Find<ZStatic>(viewer, "static").GetContent()->GetText(), "Sorry, no help is defined for this control.");
    EXPECT_EQ(viewer.FindControl("Generate"), nullptr);
    Key(ZKeyCode::Escape);
  });
  // Asked for directly, the viewer opens even without help. It then shows an apology and has no
  // button for a page, as there is nothing to write.
  plain.ShowContextHelp(1, plain);
  Settle();
}

// One editor's job can end while the help of another is open.
TEST_F(Help, ShowsTheCursorsOfControlsDuringAJobAndAfterIt) {
  // Held by pointer so that the job can end while the viewer is still open, out of the usual
  // nesting.
  auto job = std::make_unique<ZCursorScope>(ZStdCursor::Wait);
  label.ShowContextHelp(0, label);
  // -1 means that no cursor is forced, so the viewer shows its controls' own cursors although the
  // job is still running. Ending the job or closing the viewer must not bring the waiting cursor
  // back.
  EXPECT_EQ(WindowSystem().GetCursorOverride(), -1);
  job.reset();
  Key(ZKeyCode::Escape);
  Settle();
  EXPECT_EQ(WindowSystem().GetCursorOverride(), -1);
}

TEST_F(Help, BrowserButtonOpensAPageNamedAfterTheControl) {
  folder.Write("xdg-open", "#!/bin/sh\necho \"$1\" > \"$0.log\"\n");
  std::filesystem::permissions(PathToSystem(folder.GetPath("xdg-open")), std::filesystem::perms::owner_all);
  const ScopedVariable searchPath("PATH", PathToSystem(folder.GetPath("")));
  label.Name = "Tarnwell ../Level";
  InModal([&](ZControl& viewer) { Click(Find(viewer, "Generate")); });
  label.ShowContextHelp(0, label);
  Settle();

  // The first word of the control's name and the slash don't appear in the file name, so the page
  // stays in its folder.
  const ZString expected = ZModuleUser()->GetMakerDataPath() + "/Documentations/..Level_documentation.htm";
  EXPECT_TRUE(Contains(Read(expected), "<h3>Level"));
  const ZString log = folder.GetPath("xdg-open.log");
  // The script runs on its own, and the shell creates the log before echo fills it. Waiting for
  // the file alone could therefore read it empty.
  EXPECT_TRUE(WaitUntil([&] { return ZFile::PathExists(log) && Read(log) == expected + "\n"; }));
}

TEST_F(Help, SaysWhereThePageIsWhenNoBrowserOpens) {
  // The folder is empty, so no browser can be found.
  const ScopedVariable searchPath("PATH", PathToSystem(folder.GetPath("")));
  InModal([&](ZControl& viewer) { Click(Find(viewer, "Generate")); });
  // This box opens while the viewer is still handling its click, hence the second handler.
  InModal([&](ZControl& box) {
    EXPECT_TRUE(Contains(Find<ZControlContent>(box, "Info").GetContent()->GetText(), "/Documentations/"));
    Key(ZKeyCode::Enter);
  });
  label.ShowContextHelp(0, label);
  Settle();
}

TEST_F(Help, MarkupBecomesHtml) {
  // Tags are matched regardless of case, and l1 becomes the smaller heading, l3 the larger.
  // Unknown tags vanish but their content stays, entities are kept, and a tag that is never
  // finished is copied as it stands.
  const char* cases[][2] = {
      {"<NAME>a</Name><p>b</p>", "<span class=\"name\">a</span><br />b"},
      {"<shortcutnop>a</shortcutnop>", "<span class=\"shortcutnop\">a</span>"},
      {"<l1>a</l1><L3>b</L3>", "<h2>a</h2><h1>b</h1>"},
      {"<b>a</b><li>&lt;", "<b>a</b><li>&lt;"},
      {"<alpha value=3>a</alpha><s/><hline size=2><p x", "a<small></small><hr /><p x"},
  };
  for (const auto& [markup, html] : cases) EXPECT_EQ(ConvertHelpMarkupToHTML(markup).ToUTF8(), html);
}

TEST_F(Help, PageIsValidHtmlWithAPictureOfEachControl) {
  WriteDocumentation(window, page);
  const ZString html = Read(page);
  // Spaces and hashes are escaped in the link but not in the file name, which merely loses its
  // slash. Characters beyond ASCII become numeric references.
  for (const char* part : {"<h1>Main window</h1>", "<h3>Level <img src=\"images/Main_group_..a%20%231.png\" /></h3>",
                           "&#181;V &#127925;", "its <img src=\"images/icon_save.png\" /> button", "Bypass</h3>",
                           "<h2>Zoomer</h2>", "images/controls/Main_group_progress.png"})
    EXPECT_TRUE(Contains(html, part)) << part << html.ToUTF8();
  EXPECT_FALSE(Contains(html, "Hidden"));

  ZStdFileStream picture(folder.GetPath("images/Main_group_..a #1.png"), ZStdFileStream::Mode::Read);
  // The picture must match the control on the screen pixel for pixel.
  EXPECT_EQ(LoadPNG(picture).GetPixels(), GetPixels(label).GetPixels());

  const ZString report = folder.GetPath("tidy.txt");
  const auto status = RunProgram({"tidy", "-errors", "-quiet", "-file", PathToSystem(report), PathToSystem(page)});
  ASSERT_TRUE(status) << "tidy is not installed";
  EXPECT_LE(*status, 1) << Read(report).ToUTF8();  // 1: warnings only
}

TEST_F(Help, SecondRunDeletesOnlyThePagesOwnOldPictures) {
  ZFile::CreatePath(folder.GetPath("images"));
  // Neither file was made by the page. The first occupies a name the page would like to use, so
  // its picture becomes Main0.png instead.
  const ZString own = folder.Write("images/Main.png", "mine"), outside = folder.Write("outside.png", "mine");
  // The list of the page's old pictures names a file outside the folder, once directly and once by
  // a detour. Neither entry may lead to a deletion.
  folder.Write("images/page_pictures.txt", "../outside.png\ncontrols/../../outside.png\n");
  WriteDocumentation(label, folder.GetPath("other.htm"));
  WriteDocumentation(window, page);
  const std::string first = ListPictures();
  EXPECT_NE(first.find("Main0.png"), first.npos) << first;
  WriteDocumentation(window, page);
  // The old pictures go before new names are chosen. Otherwise Main0.png would still be taken and
  // the names would change with every run.
  EXPECT_EQ(ListPictures(), first);

  WriteDocumentation(plain, page);
  // A page about a control without help needs no pictures, so this page's own are gone. Those of
  // the other page, listed in its own file, stay.
  EXPECT_EQ(ListPictures(), "Main.png Main_group_..a #1.png icon_pencil.png other_pictures.txt page_pictures.txt");
  EXPECT_EQ(Read(own), "mine");
  EXPECT_EQ(Read(outside), "mine");
}

TEST_F(Help, DialogPageHasInstalledFragmentsButNoControlChapter) {
  const ZString installed = ZModuleUser()->GetGlobalDataPath() + "/DocEffects";
  ZFile::CreatePath(installed);
  ZStdFileStream(installed + "/GENDOC_3.txt", ZStdFileStream::Mode::Create).WriteString("third fragment");
  ZWindow dialog("dialog");
  dialog.TopLevel.InitializeWindow(&window, "Dialog");
  Show(dialog);
  WriteDocumentation(dialog, page);
  // The fragment comes last, right before the end of the body. The dialog has no controls, so the
  // chapter about them is left out.
  EXPECT_TRUE(Contains(Read(page), "third fragment\n</body>\n"));
  EXPECT_FALSE(Contains(Read(page), "Control specification"));
}

TEST_F(Help, FailureIsShownAndKeepsTheOldPage) {
  folder.Write("page.htm", "old");
  // A file with the name of the picture folder keeps that folder from being created. The failure
  // must be reported once and must come before the old page is touched.
  folder.Write("images", "a file in the way");
  EXPECT_FALSE(GenerateDocumentation(window, page));
  EXPECT_EQ(TakeErrors().size(), 1);
  EXPECT_EQ(Read(page), "old");
}

}  // namespace
