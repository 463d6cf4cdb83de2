/*
 * Drives the preset window through clicks, keys and dialogs, and compares the list it shows with
 * the file on disk. Dialogs block the click that opens them, so a test queues its answers first,
 * in the order in which the dialogs appear. Several of these answers rewrite the file while a
 * dialog is open, which stands for another window working on the same library. The window must
 * then find its preset or folder in the new content or report an error. Further tests cover
 * failing writes, windows that end early, the menu, the previews and the clipboard buttons.
 */
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>

#include "dsp/envelopes/shared_envelope.h"
#include "editor/presets/clipboard_buttons.h"
#include "editor/presets/preset_previews.h"
#include "editor/presets/preset_tree.h"
#include "gui/base/caption_button.h"
#include "gui/files/file_dialog.h"
#include "plugin/presets/curve_presets.h"
#include "tests/editor/presets/presets_test.h"

namespace {

// Drums holds a preset without a name attribute, which the window leaves out of its list, and one
// with an empty name, which it lists as "Unnamed preset". The folder inside Drums has no name and
// no presets.
const std::string Library =
    "<Testpresets><preset name='A' value='1'/><Directory Name='Drums'><preset value='0'/><preset name='B' value='2'/>"
    "<preset name='' value='3'/><Directory/></Directory><preset name='D' value='4'/></Testpresets>";

struct PresetWindow : PresetsTest {
  // Looks the tree up in the open window at each call, so no reference outlives a window that was
  // closed and opened again.
  ZPresetTree& Tree() { return dynamic_cast<ZPresetTree&>(Get("tree")); }
  // The index counts the rows of the tree from the root at 0. With the library above, 1 is Drums
  // and 2 the nameless folder inside it.
  void ClickFolder(int index) {
    const ZRect row = Tree().GetItemRect(Tree().GetItemAtIndex(index));
    Click({Tree(), {row.right - 5, (row.top + row.bottom) / 2}});
  }
  /// "Folder: first *current last".
  std::string Shown() {
    std::string text = Tree().GetFolder().GetContent()->GetText().ToUTF8() + ":";
    for (int i = 0; i < List().Count(); i++)
      text += (i == List().GetCurrentIndex() ? " *" : " ") + List().GetListItem(i).GetText().ToUTF8();
    return text;
  }
  // Answers the next file dialog with a name inside the test's folder. Exporting as "Drums"
  // creates "Drums.zpresets", so the extension is added on saving.
  void ChooseFile(const char* name) {
    InModal([=, this](ZControl& window) {
      auto& dialog = dynamic_cast<ZFileDialog&>(window);
      dialog.SetPath(folder.Path(), true);
      dialog.SetFileName(name, true);
      Click(Find(dialog, "ok"));
    });
  }
};

TEST_F(PresetWindow, AddsReplacesAndDeletesPresetsAndFolders) {
  Open();
  // The root can be neither renamed nor deleted, and an empty list has nothing to load, replace or
  // delete.
  for (const char* button : {"tree/rename", "tree/delete", "listbox/load", "listbox/replace", "listbox/delete"})
    EXPECT_FALSE(Get(button).IsEnabled()) << button;
  Enter("New folder ", "Drums");
  Click(Get("tree/add"));
  EXPECT_EQ(Shown(), "Drums:");

  // A blank name is not accepted, so the dialog comes back. It then proposes the trimmed text,
  // which is empty both times, and " Kick" is finally stored as "Kick".
  Enter("Preset 1", "");
  Enter("", "  ");
  Enter("", " Kick");
  Click(Get("listbox/add"));
  EXPECT_EQ(Stored(), "Drums(Kick=now)");
  // Adding a preset closes the window, so the test has to open it again.
  EXPECT_FALSE(FindWindow("Testpresets"));

  value = "later";
  Open();
  EXPECT_EQ(Shown(), "Drums: *Kick");
  Answer("nobutton");
  Click(Get("listbox/replace"));
  EXPECT_EQ(Stored(), "Drums(Kick=now)");
  Answer("yesbutton");
  Click(Get("listbox/replace"));

  Open();
  Enter("Drums", "Beats");
  Click(Get("tree/rename"));
  EXPECT_EQ(Stored(), "Beats(Kick=later)");
  EXPECT_EQ(Shown(), "Beats: *Kick");
  Answer("yesbutton");
  Click(Get("listbox/delete"));
  EXPECT_EQ(Stored(), "Beats()");
  EXPECT_FALSE(Get("listbox/load").IsEnabled());
  Answer("yesbutton");
  Click(Get("tree/delete"));
  EXPECT_EQ(Stored(), "");
  EXPECT_EQ(Shown(), "Default:");
}

TEST_F(PresetWindow, ClosedFoldersStayClosed) {
  folder.Write(File,
               "<p><Directory Name='A'><Directory Name='B'/></Directory>"
               "<Directory Name='A'><Directory Name='B'/></Directory></p>");
  Open();
  // Closes the second of two folders that have the same name and the same content, so that a name
  // alone can't tell which one was closed.
  Tree().GetRoot()->GetChildren()[1].SetOpen(false);
  Enter("New folder ", "C");
  Click(Get("tree/add"));
  std::string nodes;
  Tree().GetRoot()->ForEach([&](ZPresetFolder& node) { nodes += node.GetText().ToUTF8() + (node.Open ? "+" : "-"); });
  // Each folder gives its name and its state, beginning with the nameless root. Only the second A
  // is still closed after the new folder was added, and the B inside it keeps its own open state.
  EXPECT_EQ(nodes, "+A+B+A-B+C+");
}

TEST_F(PresetWindow, LoadsByButtonDoubleClickAndEnterAndArrowsStepOnFromThere) {
  folder.Write(File, Library);
  Open();
  EXPECT_EQ(Shown(), "Default: *A D");
  Key(ZKeyCode::Down);
  // Loading leaves the window open, so the next clicks still find it.
  Key(ZKeyCode::Enter);
  EXPECT_EQ(value, "4");
  ClickFolder(1);
  EXPECT_EQ(Shown(), "Drums: B *Unnamed preset");
  Click(Get("listbox/load"));
  EXPECT_EQ(value, "3");
  DoubleClick(Row(List(), 0));
  EXPECT_EQ(value, "2");
  Click(Get("closebutton"));

  std::string visited;
  for (const char* button : {"presetnext", "presetnext", "presetprevious", "presetprevious"}) {
    Click(Find(*editor, button));
    visited += value;
  }
  // The double click loaded B=2, and the arrows go on from there: 3, then 1, back to 3 and back to
  // 2. The step from 3 to 1 leaves Drums for A in the root.
  EXPECT_EQ(visited, "3132");
  value.clear();
  // With Ctrl the button loads a preset at once. The test doesn't fix which one, only that the
  // text is filled again, since no preset of the library has an empty value.
  Click(Find(*editor, "presetbutton"), ZKeys::Ctrl);
  EXPECT_FALSE(value.empty());
  EXPECT_FALSE(FindWindow("Testpresets"));
}

TEST_F(PresetWindow, CurrentPresetWinsOverTheSavedSelection) {
  folder.Write(File, Library);
  Open();
  ClickFolder(1);
  Click(Row(List(), 1));
  Click(Get("closebutton"));
  // With -1 there is no current preset, so the window returns to the folder and row that were
  // selected when it closed. With 1 the current preset D wins over that selection.
  manager.CurrentIndex = -1;
  Open();
  EXPECT_EQ(Shown(), "Drums: B *Unnamed preset");
  Click(Get("closebutton"));
  manager.CurrentIndex = 1;
  Open();
  EXPECT_EQ(Shown(), "Default: A *D");
  EXPECT_EQ(List().GetFirstVisible(), 0);
}

TEST_F(PresetWindow, TheFrameOfALongNameStaysInsideTheList) {
  folder.Write(File, "<p><preset name='" + std::string(300, 'x') + "'/></p>");
  Open();
  EXPECT_LE(List().GetItemRect(0).right, List().ClientRect.right);
}

TEST_F(PresetWindow, ImportReplacesTheFolderWithAnExportedOne) {
  folder.Write(File, Library);
  Open();
  ClickFolder(1);
  ChooseFile("Drums");
  Click(Get("tree/export"));
  // Selects the empty folder inside Drums as the target. It is filled with a copy of Drums,
  // including that folder as it was when it was still empty, hence the nesting in the expected
  // text.
  ClickFolder(2);
  ChooseFile("Drums.zpresets");
  Answer("yesbutton");
  Click(Get("tree/import"));
  const std::string imported = "A=1 Drums(=0 B=2 =3 (=0 B=2 =3 ())) D=4";
  EXPECT_EQ(Stored(), imported);
  EXPECT_EQ(Shown(), "Default: *A D");

  ChooseFile("Drums.zpresets");
  // The root is selected here, so importing would replace everything. Enter takes the default
  // button of the question, which therefore must not be the one that agrees.
  InModal([this](ZControl&) { Key(ZKeyCode::Enter); });
  Click(Get("tree/import"));
  EXPECT_EQ(Stored(), imported) << "Enter would delete the whole library";

  folder.Write("Cut.zpresets", "<Directory><preset name='X'/>");
  ChooseFile("Cut.zpresets");
  Click(Get("tree/import"));  // fails before the question
  EXPECT_EQ(TakeErrors(), std::vector<ZString>{"The file is damaged."});
  EXPECT_EQ(Stored(), imported);

  ClickFolder(1);
  ChooseFile("Drums.zpresets");
  // The target folder disappears while the question is open. The import is given up with an error,
  // and the window shows the file as it is now.
  Answer("yesbutton", [&] { folder.Write(File, "<p><preset name='E' value='5'/></p>"); });
  Click(Get("tree/import"));
  EXPECT_EQ(TakeErrors(), std::vector<ZString>{"The preset doesn't exist any more."});
  EXPECT_EQ(Shown(), "Default: *E");
}

TEST_F(PresetWindow, KeepsWhatOthersWroteWhileADialogWasOpen) {
  folder.Write(File, "<p><preset name='A' value='1'/><preset name='B' value='2'/></p>");
  Open();
  Click(Row(List(), 1));
  // B moves from index 1 to index 0 while the question is open. Deleting by the old index would
  // hit C, so the preset has to be looked up again.
  Answer("yesbutton", [&] { folder.Write(File, "<p><preset name='B' value='2'/><preset name='C' value='3'/></p>"); });
  Click(Get("listbox/delete"));
  EXPECT_EQ(Stored(), "C=3");

  folder.Write(File, "<p><preset name='E' value='5'/><preset name='C' value='new'/></p>");
  // Loading reads the file again: C has a new value there and has moved behind E.
  Click(Get("listbox/load"));
  EXPECT_EQ(value, "new");
  EXPECT_EQ(Shown(), "Default: E *C");

  // C is missing when the question is answered, so nothing is replaced and the file stays as the
  // other window left it. The selection stays at index 1, which is now F.
  Answer("yesbutton", [&] { folder.Write(File, "<p><preset name='E' value='5'/><preset name='F' value='6'/></p>"); });
  Click(Get("listbox/replace"));
  EXPECT_EQ(TakeErrors(), std::vector<ZString>{"The preset doesn't exist any more."});
  EXPECT_EQ(Stored(), "E=5 F=6");
  EXPECT_EQ(Shown(), "Default: E *F");
}

TEST_F(PresetWindow, ANewPresetIsKeptWhateverAnotherWindowDoesMeanwhile) {
  folder.Write(File, "<p><Directory Name='D'/></p>");
  Open();
  ClickFolder(1);
  // Replaces the file while the dialog for the name is open, then accepts the name that was
  // proposed before the change.
  const auto add = [this](const char* others) {
    InModal([=, this](ZControl&) {
      folder.Write(File, others);
      Key(ZKeyCode::Enter);  // the name as it is proposed
    });
    Click(Get("listbox/add"));
  };
  // "Preset 1" was free when it was proposed but is taken on Enter, so the new preset becomes
  // "Preset 2". It goes to the root because folder D no longer exists.
  add("<p><preset name='Preset 1' value='1'/></p>");  // the folder is gone, and the name is taken
  EXPECT_EQ(Stored(), "Preset 1=1 Preset 2=now");
}

TEST_F(PresetWindow, NamelessPresetsAreFoundAgainByTheirContent) {
  folder.Write(File, "<p><preset value='111111'/><preset value='222222'/><preset value='333333'/></p>");
  // With a preview the presets need no names, so the window can tell them apart only by their
  // content.
  ShowEditor({}, GetColorPreview);
  Open();
  Click(Row(List(), 1));
  // The chosen 222222 moves to index 0 meanwhile. Deleting index 1 would remove 333333 instead.
  Answer("yesbutton", [&] { folder.Write(File, "<p><preset value='222222'/><preset value='333333'/></p>"); });
  Click(Get("listbox/delete"));
  Click(Get("listbox/add"));  // asks no name
  EXPECT_EQ(Stored(), "=333333 =now");
  EXPECT_EQ(manager.CurrentIndex, 1);
}

TEST_F(PresetWindow, FailedWriteChangesNeitherFileNorWindow) {
  folder.Write(File, Library);
  Open();
  const std::string before = folder.Read(File);
  // Tries one addition and one deletion. Each has to report one error and leave both the list and
  // the bytes of the file as they were.
  const auto expectRefused = [&] {
    Enter("Preset 3", "New");
    Click(Get("listbox/add"));
    Answer("yesbutton");
    Click(Get("listbox/delete"));
    EXPECT_EQ(TakeErrors().size(), 2u);
    EXPECT_EQ(Shown(), "Default: *A D");
    EXPECT_EQ(folder.Read(File), before);
  };

  // A full disk.
  rlimit unlimited;
  getrlimit(RLIMIT_FSIZE, &unlimited);
  // Writes beyond 20 bytes fail from here on. Only the soft limit is lowered, because a process
  // without privileges could not raise the hard limit again.
  const rlimit full{20, unlimited.rlim_max};
  // Exceeding the limit raises SIGXFSZ, which ends the process by default. Ignored, it leaves the
  // write to fail with an error, so it must be ignored before the limit is set and restored after
  // the limit is lifted.
  const auto handler = std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  expectRefused();
  setrlimit(RLIMIT_FSIZE, &unlimited);
  std::signal(SIGXFSZ, handler);

  // A read-only folder, which means nothing to root.
  const bool root = geteuid() == 0;
  std::filesystem::permissions(folder.path, std::filesystem::perms(0555));
  // Root may write in spite of the permissions, so the test gives up that right for a while. Only
  // the effective user changes, which allows the way back, and that has to come before the
  // permissions are restored, since only the owner or root may set them.
  ASSERT_TRUE(!root || seteuid(65534) == 0);
  expectRefused();
  ASSERT_TRUE(!root || seteuid(0) == 0);
  std::filesystem::permissions(folder.path, std::filesystem::perms(0755));
}

TEST_F(PresetWindow, OpeningCompressesASoundFileAndLeavesADamagedOne) {
  folder.Write(File, "<p><preset name='A' value='1'/></p>");
  Open();
  EXPECT_NE(folder.Read(File).find("compressed"), std::string::npos);
  Click(Get("closebutton"));

  // The text breaks off inside a tag. Opening must keep such a file byte for byte, and the first
  // change that is saved puts a copy aside under a name with "damaged" in it.
  const std::string cut = Quoted("<p><preset name='A' value='1'/><pre");
  folder.Write(File, cut);
  Open();
  EXPECT_EQ(folder.Read(File), cut);
  Enter("New folder ", "X");
  Click(Get("tree/add"));
  EXPECT_EQ(folder.CountFiles("damaged"), 1);
}

TEST_F(PresetWindow, EndsWithItsEditorOrManagerEvenInADialog) {
  Open();
  // The editor goes away while the dialog for the name is open. The click must then return without
  // touching the deleted window and without writing a file.
  InModal([&](ZControl&) { editor.reset(); });
  Click(Get("listbox/add"));
  EXPECT_EQ(folder.Read(File), "");

  ZWindow other;
  Show(other);
  // This manager belongs to the test alone, so it can end before the window that shows its
  // presets, again while a dialog is open.
  auto shortLived = std::make_unique<ZPresetManagerBase>();
  shortLived->Setup(folder.Path(), "Test", [](const ZStoreRecord&) {});
  ShowPresetWindow(*shortLived, other);
  Settle();
  InModal([&](ZControl&) { shortLived.reset(); });
  Click(Get("tree/add"));
  EXPECT_FALSE(FindWindow("Testpresets"));
}

TEST_F(PresetWindow, MenuLoadsAddsAndLeadsToTheWindow) {
  ShowEditor({.menu = true});
  EXPECT_LT(editor->CaptionButtons.at(0)->Help.FindNoCase("Ctrl"), 0) << "the menu opens with Ctrl, too";
  Open();  // without a file there is no menu
  Click(Get("closebutton"));

  folder.Write(File, Library);
  // Picks a row of the menu that the next Open brings up, and checks the number of rows first,
  // because the position of the entries behind the presets depends on it.
  const auto choose = [&](int row, int rows) {
    InModal([=, this](ZControl& window) {
      auto& menu = dynamic_cast<ZListBoxBase&>(window);
      EXPECT_EQ(menu.Count(), rows);
      Click(Row(menu, row));
    });
  };
  choose(1, 5);
  Open();
  EXPECT_EQ(value, "4");
  EXPECT_EQ(manager.CurrentIndex, 0);
  choose(2, 5);
  // The text is still "4" from the preset chosen before, so E is stored with that value. The added
  // preset makes one more row, and the entry that leads to the window is now row 4 of 6.
  Enter("Preset 1", "E");
  Open();
  EXPECT_TRUE(Stored().ends_with("D=4 E=4"));
  choose(5, 6);
  Open();
  EXPECT_FALSE(FindWindow("Testpresets"));
  choose(4, 6);
  Open();
  EXPECT_TRUE(FindWindow("Testpresets"));
}

TEST_F(PresetWindow, PreviewsShowThePresetAtTheStyleScale) {
  SetScale(2);
  const auto image = [](const ZSharedContent& content) { return *std::get<const ZBitmap*>(content->image); };
  const ZBitmap swatch = image(GetColorPreview(Parse("<p value='FF000080'/>"), *editor));
  // The bitmap is in real pixels, so at scale 2 it is twice as large as the 48 by 24 of scale 1.
  // The last two digits of the colour are its alpha: hex 80 is 128.
  EXPECT_EQ(swatch.GetSize(), (ZPoint{96, 48}));
  EXPECT_EQ(swatch.GetRow(5)[5], ZColor(255, 0, 0, 128));
  const ZBitmap style = image(CreateStylePresetImage(Parse("<p value1='00FF00'/>"), *editor));
  EXPECT_EQ(style.GetRow(0)[47], ZColor(0, 0, 0));
  EXPECT_EQ(style.GetRow(0)[48], ZColor(0, 255, 0));
  const ZBitmap gradient = image(GetGradientPreview(Parse("<p Color2='00000000'/>"), *editor));
  EXPECT_GT(gradient.GetRow(1)[161].red, 240) << "the pattern shows through the transparent colour";
  EXPECT_LT(gradient.GetRow(0)[161].red, 10);
  EXPECT_NEAR(gradient.GetRow(0)[399].red, 128, 3);

  ZEnvelope curve;
  // The stored number is shorter than the one in the curve, so an exact comparison in the filter
  // would reject the very curve that the preset was made from.
  curve.MaxX = 1.0 / 3;  // has more digits than a preset keeps
  ResetCurveToLine(curve, 0, 1);
  ZXMLItem preset("preset");
  StoreEnvelopePreset({true, preset}, curve, nullptr);
  const SharedEnvelope same(curve), other;
  EXPECT_FALSE(MakeEnvelopeFilter(other)(preset));
  EXPECT_TRUE(MakeEnvelopeFilter(same)(preset));
  const ZBitmap rising = image(MakeEnvelopePreview(same)(preset, *editor));
  // The line rises from 0 to 1, so near the left edge it runs low: row 70 lies in the filled area
  // below it and row 25 in the empty area above.
  EXPECT_GT(rising.GetRow(70)[25].alpha, 100);
  EXPECT_EQ(rising.GetRow(25)[25].alpha, 0);
  EXPECT_NEAR(rising.GetRow(0)[25].alpha, 32, 1) << "the frame is faint";
}

TEST_F(PresetWindow, ClipboardButtonsMoveSettingsThroughClipboardAndFiles) {
  ZClipboardManager clipboard({.typeName = "Thing", .description = "Things", .extensions = "thing"},
                              [&](const ZStoreRecord& record) {
                                if (record.saving)
                                  record.item.text = ZString::FromUTF8(value);
                                else
                                  value = record.item.text.ToUTF8();
                              });
  int changes = 0;
  clipboard.OnChange.AddHandler(editor.get(), [&](auto&) { changes++; });
  clipboard.CreateButtons(*editor, true, true);
  Show(*editor);
  // Nothing of this type has been copied yet, so pasting reports an error and doesn't count as a
  // change.
  Click(Find(*editor, "paste"));
  EXPECT_EQ(TakeErrors().size(), 1u);
  Click(Find(*editor, "copy"));
  value = "saved";
  ChooseFile("a");
  Click(Find(*editor, "save"));
  Click(Find(*editor, "paste"));
  EXPECT_EQ(value, "now");
  ChooseFile("a.thing");
  Click(Find(*editor, "load"));
  EXPECT_EQ(value, "saved");

  folder.Write("b.thing", "rubbish");
  ChooseFile("b.thing");
  Answer("closebutton");
  Click(Find(*editor, "load"));
  EXPECT_EQ(value, "saved");
  // Counts one successful paste and one successful load. The failed paste and the failed load
  // don't raise the event.
  EXPECT_EQ(changes, 2);
}

}  // namespace
