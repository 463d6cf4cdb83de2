/*
 * Works the tree control, the list with a tree and the file dialog with simulated input, the
 * dialog on real files below the home folder of the test. FileDialog::Run builds a dialog,
 * publishes it, its tree and its list in members, registers the script and blocks until the dialog
 * closes, so scripts may use these members only while Run is active. Questions and name prompts
 * are modal too, hence their answer is registered before the click or key that opens them. A Run
 * without a start folder shows what the dialog before it left behind.
 */
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "core/io/file_stream.h"
#include "core/io/path_text.h"
#include "core/xml/xml_item.h"
#include "gfx/image_files.h"
#include "gui/dialogs/text_entry.h"
#include "gui/files/file_dialog.h"
#include "gui/trees/list_with_tree.h"
#include "gui/widgets/edit.h"
#include "tests/support/gui/gui_test.h"

namespace {

namespace fs = std::filesystem;

// The default x hits the text of a row. On a group row, 8 hits the sign that opens it and 20 its
// check box.
Spot RowOf(ZTreeControlBase& tree, const ZTreeNode* node, int x = 150) {
  return {tree, {tree.ClientRect.left + x, tree.GetItemRect(node).top + 4}};
}

// Thirty closed groups give more rows than the window shows. Each has the children "one", "two"
// and "Two", of which the last two differ in case alone.
class Tree : public GuiTest {
 protected:
  Tree() {
    window.SetClientControl(&tree);
    ZTreeNode& root = tree.CreateRoot();
    for (int i = 0; i < 30; i++) {
      auto& group = root.AddChild<ZTreeControlItem>("group " + ZString::FromInteger(i));
      group.Open = false;
      for (const char* name : {"one", "two", "Two"}) group.AddChild<ZTreeControlItem>(name);
    }
    tree.ShowRoot = false;
    tree.ItemChecks = true;
    Show(window);
  }
  ZTreeNode& Group(int index) { return tree.GetRoot()->GetChildren()[index]; }

  ZWindow window;
  ZTreeControl& tree = window.Add<ZTreeControl>("tree");
};

TEST_F(Tree, KeysAndMouseSelectOpenAndCheck) {
  Key(ZKeyCode::Up);
  EXPECT_EQ(tree.GetSelected(), &Group(0)) << "the hidden root is no row";
  // The sign and the check box work without selecting their row, so Group(0) stays selected
  // through both clicks.
  Click(RowOf(tree, &Group(1), 8));
  Click(RowOf(tree, &Group(2), 20));
  EXPECT_TRUE(Group(1).Open);
  EXPECT_EQ(Group(2).CheckState, ZCheckBoxState::On);
  EXPECT_EQ(tree.GetSelected(), &Group(0));

  Click(RowOf(tree, Group(1).FindChild("Two")));
  // The search respects case: it finds the third child and not "two".
  EXPECT_EQ(tree.GetSelected(), Group(1).GetChildren().Last());
  // Closing the group hides the selected child, so the selection moves up to the group instead of
  // staying on a row that cannot be seen.
  Click(RowOf(tree, &Group(1), 8));
  EXPECT_EQ(tree.GetSelected(), &Group(1));

  Key(ZKeyCode::End);
  // Whole rows in the client area, less one because the index starts at 0.
  const int bottomRow = tree.ClientRect.Height() / tree.GetRowHeight() - 1;
  EXPECT_EQ(tree.GetVisibleIndex(&Group(29)), bottomRow);
  // Opening the last group scrolls its children into view, and closing it scrolls back, so the
  // last row stays at the bottom both times.
  Key(ZKeyCode::Enter);
  EXPECT_EQ(tree.GetVisibleIndex(Group(29).GetChildren().Last()), bottomRow);
  Key(ZKeyCode::Enter);
  EXPECT_EQ(tree.GetVisibleIndex(&Group(29)), bottomRow) << "empty rows after closing";
}

TEST_F(Tree, DoubleClickIsAnEventAndOpensTheNode) {
  int clicks = 0;
  // The counter sees double clicks alone: the first click leaves it at 0.
  tree.OnItemDoubleClick.AddHandler(&window, [&](auto&) { clicks++; });
  const Spot row = RowOf(tree, &Group(1));
  Click(row);
  EXPECT_EQ(clicks, 0);
  DoubleClick(row);
  EXPECT_EQ(clicks, 1);
  EXPECT_TRUE(Group(1).Open);
}

TEST_F(GuiTest, TreeLeavesNodesThatItDoesNotOwn) {
  // Counts its deletions in a variable that outlives it.
  struct Node final : ZTreeNode {
    explicit Node(int& deleted) : deleted(deleted) {}
    ~Node() override { deleted++; }
    ZString GetText() const override { return "node"; }
    int& deleted;
  };
  int deleted = 0;
  // These live on the stack and outside the block, so they are still valid when the tree is
  // destroyed. Deleting either of them through the tree would be an error.
  Node first(deleted), second(deleted);
  {
    ZTreeControlT<Node> tree(nullptr);
    tree.SetRoot(std::make_unique<Node>(deleted));
    tree.SetRoot(nullptr);
    // The tree owns its root by default and deletes it when it is replaced. The counter starts
    // again at 0 for the second part.
    EXPECT_EQ(std::exchange(deleted, 0), 1);
    // From here on the tree must let go of its nodes: the first when it is replaced and the second
    // in the destructor of the tree.
    tree.OwnsItems = false;
    tree.SetRoot(std::unique_ptr<Node>(&first));
    tree.SetRoot(std::unique_ptr<Node>(&second));
  }
  // Has to be checked before the end of the test, where the two nodes count their own regular
  // destruction.
  EXPECT_EQ(deleted, 0);
}

TEST(TreeItem, ChecksMeanTheSameAsInLists) {
  // Both classes read the same attribute, so each number must lead to the same state in a tree as
  // in a list.
  for (int check = -1; check < 5; check++) {
    ZXMLItem definition("item");
    definition.SetAttribute("check", check);
    ZTreeControlItem node;
    node.LoadFromXml(definition);
    ZListBoxItem row;
    row.LoadFromXml(definition);
    EXPECT_EQ(node.CheckState, row.GetCheck()) << check;
  }
}

// The state names nodes by text, so it still fits after Group(0) is gone and each later index has
// moved down by one: 25 becomes 24 and 3 becomes 2.
TEST_F(Tree, StateRestoresByTextAndEventsDieWithTheirNode) {
  tree.Reveal(*Group(25).FindChild("Two"), false);
  tree.ToggleCheck(*Group(3).FindChild("one"));
  const ZTreeNode* first = tree.GetFirstVisibleItem();
  ZXMLItem state("tree");
  ASSERT_TRUE(tree.SaveState(state));

  int events = 0;
  tree.OnItemOpen.AddHandler(&tree, [&](auto&) { events++; });
  // The event is not delivered at once. Its node is removed before Settle, and the event has to
  // vanish with it rather than point to a deleted node. The one that is counted belongs to the
  // other toggle.
  tree.ToggleOpen(Group(0));
  tree.RemoveNode(Group(0), false);
  tree.ToggleOpen(Group(1));
  tree.LoadState(state);
  Settle();
  EXPECT_EQ(events, 1);
  // This group was opened after the state was saved, so loading closes it again.
  EXPECT_FALSE(Group(1).Open);
  EXPECT_EQ(tree.GetSelected(), Group(24).GetChildren().Last());
  EXPECT_EQ(tree.GetFirstVisibleItem(), first);
  EXPECT_EQ(Group(2).FindChild("one")->CheckState, ZCheckBoxState::On);
}

TEST_F(GuiTest, ListWithTreeKeepsEntriesOfEqualTextApart) {
  ZWindow window;
  auto& chooser = window.Add<ZStringListBoxWithTree>("chooser", "All");
  window.SetClientControl(&chooser);
  int value = 0;
  // The values follow the order: 0, 1, 2, 3. Entries 1 and 2 have the same last part and differ
  // above it in case alone.
  for (const char* name : {"Mix", "Band 1/Gain", "band 1/Gain", "Band 1/Dynamics/Depth"}) {
    ZStringList path;
    ZString(name).Split(u'/', path);
    chooser.AddEntry(path, value++);
  }
  // Selecting before the window is shown must survive the first layout.
  chooser.SelectValue(2);
  Show(window);
  // "Band 1" and "band 1" share one group, and "Mix" needs none. The two equal entries in it
  // remain separate, so value 2 and not 1 is selected, and Down goes on to 3.
  EXPECT_EQ(chooser.Tree.GetRoot()->GetChildren().Count(), 1);
  EXPECT_EQ(chooser.GetSelectedValue(), 2);
  Key(ZKeyCode::Down);
  EXPECT_EQ(chooser.GetSelectedValue(), 3);
}

class FileDialog : public GuiTest {
 protected:
  // Creates the folders that are needed and stores the name as content, which is neither a picture
  // nor XML.
  void Write(const std::string& name) {
    fs::create_directories((folder / name).parent_path());
    std::ofstream(folder / name) << name;
  }
  // Looks at a link itself and not at its target, so a link counts as existing even if it leads
  // nowhere.
  bool Exists(const std::string& name) { return fs::exists(fs::symlink_status(folder / name)); }
  // Names are raw bytes on disk and need not be valid UTF-8, so they pass through the conversion
  // of the library.
  ZString Path(const std::string& name) { return PathFromSystem((folder / name).string()); }

  /// Runs `script` in a dialog for ".txt" files that stands in `start`, if one is given.
  std::optional<ZString> Run(ZFileMode mode, const std::string& start, std::function<void()> script) {
    ZFileType type{"Texts"};
    type.extensions.Add("txt");
    ZFileDialog made("files", mode, "Files", {}, {type});
    // These point into a local dialog and are invalid as soon as Run returns.
    dialog = &made;
    tree = made.Selector->Tree;
    list = made.Selector->List;
    // Without a start folder the dialog opens where the last one ended.
    if (!start.empty()) made.SetPath(Path(start), true);
    InModal([&](ZControl&) {
      script();
      made.TopLevel.Close(ZResult::Cancel);  // unless it has a result already
    });
    // A cancelled dialog gives no value, which keeps it apart from any path.
    return made.TopLevel.ShowModal(nullptr) == ZResult::Ok ? std::optional(made.GetFilePath()) : std::nullopt;
  }
  Spot FileRow(int index) { return {*list, {30, list->GetItemRect(index).top + 4}}; }
  // Registers a click on a button of the next box, so it has to be called before the action that
  // opens the box.
  void Answer(const char* button) {
    InModal([this, button](ZControl& box) { Click(Find(box, button)); });
  }
  void Dismiss() {
    InModal([this](ZControl&) { Key(ZKeyCode::Escape); });
  }
  // Fills in the next name prompt. `then` runs before Enter is pressed, which is the moment to
  // register an answer to a message that the name will cause. Text and function are copied because
  // the script runs later.
  void Enter(
      const ZString& text, std::function<void()> then = [] {}) {
    InModal([=, this](ZControl& box) {
      dynamic_cast<ZEditTextDialog&>(box).GetEdit().SetText(text);
      then();
      Key(ZKeyCode::Enter);
    });
  }
  /// Asks for the files of the folder, and leaves the answer lying.
  void ListTooLate(ZFolderReader& reader, const ZString& path) {
    // Receives the answer and ends the subscription with this method, so the handler cannot use
    // the local flag later.
    ZEventTarget target;
    bool isAnswered = false;
    reader.OnAnswer.AddHandler(&target, [&](auto&) { isAnswered = true; });
    // With no patience List gives up at once and returns nothing, while the reading goes on. The
    // old value is put back before anything else is read.
    const int patience = std::exchange(ZFolderReader::Patience, 0);
    const bool isLate = !reader.List(path, false, {});
    ZFolderReader::Patience = patience;
    // The folder may still be read in time, and then there is no late answer to wait for.
    if (isLate) {
      EXPECT_TRUE(WaitUntil([&] { return isAnswered; }));
    }
  }

  // One level below home, so that its parent is the home folder itself.
  const fs::path folder = fs::path(ZFile::GetSpecialPath(ZFile::SpecialPath::UserProfile).ToUTF8()) / "files";
  ZFileDialog* dialog;
  ZDirectoryTreeControl* tree;
  ZFileListBox* list;
};

TEST_F(FileDialog, ChoosesExactlyTheFileThatWasClicked) {
  // The names hold markup, a backslash, a byte that is not valid UTF-8, and one word in three
  // spellings. Mixing up any two of them would return the path of another file.
  const std::string names[] = {"a <b> c.txt", "a\\b.txt", "caf\xE9.txt", "Lead.txt", "lead.txt", "lead.TXT"};
  for (const auto& name : names) Write("d/" + name);
  Write("d/other.wav");
  for (const auto& name : names) {
    const auto saved = Run(ZFileMode::Save, "d", [&] {
      // The .wav file is filtered out.
      ASSERT_EQ(list->Count(), 6);
      Click(FileRow(list->FindItemByText("Lead.txt")));
      // Without the pause, the second click on "Lead.txt" would count as a double click in the
      // round where it is the wanted file.
      Advance(1000);
      Click(FileRow(list->FindItemByText(PathFromSystem(name))));
      // Saving over an existing file asks first.
      Answer("yesbutton");
      Click(Find(*dialog, "ok"));
    });
    ASSERT_TRUE(saved);
    // Compared as bytes on disk, so a name that merely looks the same does not pass.
    EXPECT_EQ(PathToSystem(*saved), (folder / "d" / name).string());
  }
}

TEST_F(FileDialog, LateAnswerGoesToItsOwnQuestion) {
  Write("d/a.txt");
  fs::create_directory(folder / "d/inner");
  ZFolderReader reader;
  // Leaves an answer that holds files only. The next question also asks for folders and must not
  // be given that answer: it expects 2 items, the file and "inner", and the last question 1.
  ListTooLate(reader, Path("d"));
  EXPECT_EQ(reader.List(Path("d"), true, {}).value().items.size(), 2u);
  EXPECT_EQ(reader.List(Path("d"), false, {}).value().items.size(), 1u);
}

TEST_F(FileDialog, FolderIsReadAnewWhenItsLateAnswerIsOld) {
  Write("d/a.txt");
  ZFolderReader reader;
  ListTooLate(reader, Path("d"));
  // Written after the late answer was prepared, so that answer knows one file.
  Write("d/b.txt");
  // At 0 the answer that lies ready is too old to be used, so the folder is read again and both
  // files are found.
  const int freshness = std::exchange(ZFolderReader::Freshness, 0);
  EXPECT_EQ(reader.List(Path("d"), false, {}).value().items.size(), 2u);
  ZFolderReader::Freshness = freshness;
}

TEST_F(FileDialog, ChoosesTheFileThatKeysSelected) {
  for (const char* name : {"a", "b", "c"}) Write(std::string("d/") + name + ".txt");
  const auto saved = Run(ZFileMode::Save, "d", [&] {
    Click(FileRow(0));
    // Two steps down from "a" lead to "c", and the name to be saved has to follow the selection by
    // keys as it does by mouse.
    Key(ZKeyCode::Down);
    Key(ZKeyCode::Down);
    Answer("yesbutton");
    Click(Find(*dialog, "ok"));
  });
  EXPECT_EQ(saved, Path("d/c.txt"));
  Run(ZFileMode::Save, "", [&] {
    Type("mine");
    // A refresh selects "a.txt" in the list but must not overwrite a name that the user has typed.
    dialog->Selector->RefreshFileList("a.txt");
    Settle();
    EXPECT_EQ(Find<ZEdit>(*dialog, "filename").GetText(), "mine");
  });
}

TEST_F(FileDialog, PathOfAFileSelectsIt) {
  Write("d/a.txt");
  Write("d/b.txt");
  for (const ZFileMode mode : {ZFileMode::Load, ZFileMode::Save}) {
    const auto chosen = Run(mode, "", [&] {
      Find<ZEdit>(*dialog, "path").SetText(Path("d/b.txt"));
      Click(Find(*dialog, "path"));
      // Enter in the path field opens the folder of the file and selects the file, but does not
      // accept it. That takes the second Enter, and the answer is registered between the two
      // because saving asks only then.
      Key(ZKeyCode::Enter);
      EXPECT_EQ(dialog->GetCurrentPath(), Path("d"));
      if (mode == ZFileMode::Save) Answer("yesbutton");
      Key(ZKeyCode::Enter);
    });
    EXPECT_EQ(chosen, Path("d/b.txt"));
  }
}

TEST_F(FileDialog, NameMayBeAWholePath) {
  Write("d/a.txt");
  const auto enterName = [&](const ZString& name) {
    Find<ZEdit>(*dialog, "filename").SetText(name);
    Key(ZKeyCode::Enter);
  };
  const auto saved = Run(ZFileMode::Save, "", [&] {
    Dismiss();  // there is no such folder
    // The folder does not exist, so a message comes and the dialog stays open for the next name.
    enterName(Path("missing/b"));
    // The missing extension is added, which gives "d/b.txt".
    enterName(Path("d/b"));
  });
  EXPECT_EQ(saved, Path("d/b.txt"));
  // The next dialog starts in the folder of the full path that was typed, with the name shown
  // without its extension.
  Run(ZFileMode::Save, "", [&] {
    EXPECT_EQ(dialog->GetCurrentPath(), Path("d"));
    EXPECT_EQ(Find<ZEdit>(*dialog, "filename").GetText(), "b");
  });
}

TEST_F(FileDialog, HasRoomToMoveItsSplitter) {
  Run(ZFileMode::Load, "", [&] {
    const int width = list->GetSize().x;
    // The splitter starts right after the tree, so the drag begins one pixel beyond the tree's
    // width.
    Drag({Find(*dialog, "splitter"), {tree->GetSize().x + 1, 100}}, {60, 0});
    EXPECT_NEAR(list->GetSize().x, width - 60, 1);  // shares are rounded
  });
}

TEST_F(FileDialog, AcceptsNothingThatWasNotChosen) {
  Write("d/a.txt");
  // A double click on the empty part of the list must neither choose the nearest file nor close
  // the dialog.
  EXPECT_FALSE(Run(ZFileMode::Load, "d", [&] { DoubleClick({*list, {30, 150}}); })) << "below the last row";
  EXPECT_FALSE(Run(ZFileMode::Save, "d", [&] {
    Dismiss();  // there is no name
    Key(ZKeyCode::Enter);
    // Completed to "a.txt", which exists, so the last Enter leads to the question. Its default
    // refuses, and the dialog is left without a result.
    Type("a");
    InModal([&](ZControl&) { Key(ZKeyCode::Enter); });  // "No" is the default
    Key(ZKeyCode::Enter);
  }));
  EXPECT_EQ(Run(ZFileMode::Load, "d", [&] { DoubleClick(FileRow(0)); }), Path("d/a.txt"));
}

TEST_F(FileDialog, RemembersFullPathsAndIgnoresAFolderThatIsGone) {
  Write("d/e/a.txt");
  Write("d/e/b.txt");
  Run(ZFileMode::Load, "", [&] {
    // With another root the same file has another place in the tree. Remembering the full path is
    // what makes the next dialog find it.
    Click(Find(*tree, "2"));  // the home folder becomes the root
    Find<ZEdit>(*dialog, "path").SetText(Path("d/e"));
    Click(Find(*dialog, "path"));
    Key(ZKeyCode::Enter);
    DoubleClick(FileRow(1));
  });
  const auto ok = [&] { Click(Find(*dialog, "ok")); };
  EXPECT_EQ(Run(ZFileMode::Load, "", ok), Path("d/e/b.txt"));
  fs::remove_all(folder / "d/e");
  // The folder is gone, and the dialog opens in the nearest one that still exists.
  Run(ZFileMode::Load, "", [&] { EXPECT_EQ(dialog->GetCurrentPath(), Path("d")); });
}

TEST_F(FileDialog, RemembersNamesOfAnyBytes) {
  // The backslash is part of the file name here. If it were read as a separator, or the odd byte
  // were lost, the remembered path would lead elsewhere.
  const std::string name = "caf\xE9/a\\b.txt";
  Write(name);
  Write("caf\xE9/a.txt");
  Run(ZFileMode::Load, "caf\xE9", [&] { DoubleClick(FileRow(list->FindItemByText(PathFromSystem("a\\b.txt")))); });
  Run(ZFileMode::Save, "", [&] {
    EXPECT_EQ(dialog->GetFilePath(), Path(name));
    EXPECT_EQ(Find<ZEdit>(*dialog, "filename").GetText(), "a\\b");
    EXPECT_EQ(list->GetCurrentItem()->GetContent()->GetText(), "a\\b");
    // The single byte is shown as the letter with the same code, while the path keeps the byte
    // itself.
    EXPECT_EQ(tree->GetSelected()->GetContent()->GetText(), ZString::FromWide(u"caf\u00E9"));
  });
}

TEST_F(FileDialog, StartsAtHomeAndNeverRemovesIt) {
  Write("a.txt");
  const ZString home = PathFromSystem(folder.parent_path().string());
  Run(ZFileMode::Save, "", [&] {
    EXPECT_EQ(Find<ZEdit>(*dialog, "path").GetText(), home);
    Click(Find(*tree, "delete"));  // no question comes
    Click(Find(*tree, "rename"));
  });

  ZFileDialog later("later", ZFileMode::Save, "Files");
  ZXMLItem state("ControlState");
  // The saved folder does not exist, so loading falls back to home, although the state also
  // describes an opened tree.
  state.SetAttribute("Path", "/unplugged/disk");
  state.AddSubItem("Selector").AddSubItem("splitter").AddSubItem("DirectoryTree").SetAttribute("open", true);
  later.LoadState(state);
  EXPECT_EQ(later.GetCurrentPath(), home);
}

TEST_F(FileDialog, RenameAndDeleteAreDisabledWithoutAFileOrOnTheHomeFolder) {
  Write("d/a.txt");
  // Lists the enabled ones of the four buttons, so one comparison covers those that should be on
  // and those that should be off.
  const auto listEnabled = [this] {
    std::string names;
    for (ZControl* owner : {static_cast<ZControl*>(tree), static_cast<ZControl*>(list)})
      for (const char* name : {"rename", "delete"})
        if (Find(*owner, name).IsEnabled()) names += owner->Name.ToUTF8() + "/" + name + " ";
    return names;
  };
  Run(ZFileMode::Load, "d", [&] {
    EXPECT_EQ(listEnabled(), "DirectoryTree/rename DirectoryTree/delete FileList/rename FileList/delete ");
    Answer("yesbutton");
    // The only file goes, and with it the selection in the list. The folder is still selected, so
    // the buttons of the tree stay on.
    Click(Find(*list, "delete"));
    EXPECT_EQ(listEnabled(), "DirectoryTree/rename DirectoryTree/delete ");
    Click(Find(*tree, "2"));  // "Home"
    EXPECT_EQ(listEnabled(), "");
  });
}

TEST_F(FileDialog, TypedPathLeadsToExactlyThatFolder) {
  Write("d/mix/a.txt");
  Write("closed/mine/a.txt");
  // Lets another user pass through the home folder after the change of user below.
  fs::permissions(folder.parent_path(), fs::perms::others_read | fs::perms::others_exec, fs::perm_options::add);
  // The folder may be entered but not listed, so "mine" cannot be found by listing its parent.
  fs::permissions(folder / "closed", fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec);
  Run(ZFileMode::Save, "d/mix", [&] {
    // The listing does not know this folder and holds one that differs only in case.
    Write("d/Mix/a.txt");  // newer than the listing
    // Root may list any folder, so the script gives up that right for the loop and takes it back
    // afterwards. Without root rights the change fails and is ignored, and the mode set above
    // still forbids listing.
    const uid_t user = geteuid();
    (void)!seteuid(65534);
    // The first is missing in the listing, the second cannot be listed, and the last differs from
    // the first in case only. Each must be reached under exactly its own name.
    for (const char* name : {"d/Mix", "closed/mine", "d/mix"}) {
      dialog->SetPath(Path(name), false);
      EXPECT_EQ(dialog->GetCurrentPath(), Path(name));
    }
    (void)!seteuid(user);
  });
  // The folder has to be readable again before it can be removed.
  fs::permissions(folder / "closed", fs::perms::owner_all);
}

TEST_F(FileDialog, FoldersChooseTheirIconAndFont) {
  Write("d/inner/.directoryicon");  // no picture
  Write("d/inner/.dirsettings");    // no XML
  std::ofstream(folder / "d/.dirsettings") << R"(<settings font="Bold"/>)";
  {
    // The block closes the stream, so the picture is complete on disk before the dialog reads it.
    ZStdFileStream stream(Path("d/.directoryicon"), ZStdFileStream::Mode::Create);
    SavePNG(ZBitmap(64, 32), stream);
  }
  Run(ZFileMode::Load, "d/inner", [&] {
    const ZSharedContent inner = tree->GetSelected()->GetContent();
    // The unusable icon file of "inner" is passed over and the picture of its parent is used. It
    // is reduced from 64 x 32 to 16 x 8 with its proportions kept, and the rectangle names the
    // last pixel, hence 15 and 7.
    EXPECT_EQ(std::get<const ZBitmap*>(inner->image)->GetBounds(), (ZRect{0, 0, 15, 7}));
    // Unlike the icon, the font is not taken over from the parent.
    EXPECT_FALSE(inner->font);
    EXPECT_EQ(tree->GetSelected()->Parent->GetContent()->font, ZStdFont::Bold);
  });
}

TEST_F(FileDialog, DeletesOnlyTheSelectedFolderAndFollowsNoLink) {
  // "Gone" differs from the folder to be deleted in case only. "..\\keep" is one file name; with
  // the backslash read as a separator it would lead out of the folder.
  for (const char* name : {"keep/a.txt", "Gone/a.txt", "gone/..\\keep", "gone/\x80/b.txt"}) Write(name);
  // One link leads out to a folder that must survive, one back to the folder itself, which would
  // never end if it were followed, and the third is deleted directly.
  fs::create_directory_symlink(folder / "keep", folder / "gone/outside");
  fs::create_directory_symlink(folder / "gone", folder / "gone/loop");
  fs::create_directory_symlink(folder / "keep", folder / "link");
  for (const char* name : {"gone", "link"}) {
    Run(ZFileMode::Load, name, [&] {
      Answer("yesbutton");
      Click(Find(*tree, "delete"));
    });
    EXPECT_FALSE(Exists(name));
  }
  Run(ZFileMode::Load, "keep", [&] {
    Click(Find(*tree, "2"));
    Click(Find(*tree, "delete"));  // on the root row: no question comes
    Click(Find(*tree, "rename"));
  });
  // Had a link been followed, the file in "keep" would be gone.
  EXPECT_TRUE(Exists("keep/a.txt") && Exists("Gone/a.txt"));
}

TEST_F(FileDialog, CreatesAndRenamesWithoutReplacingOrLeavingTheFolder) {
  Write("d/a.txt");
  Write("d/b.txt");
  Write("d/ blank.txt");
  Run(ZFileMode::Load, "d", [&] {
    // Confirming the name unchanged must leave the leading blank alone, although blanks around a
    // newly typed name are removed.
    InModal([this](ZControl&) { Key(ZKeyCode::Enter); });  // the name as it is
    Click(Find(*list, "rename"));
    EXPECT_TRUE(Exists("d/ blank.txt"));
    list->SelectFile("a.txt");
    // "b" becomes "b.txt", which exists, and "../a" would move the file out of its folder. Both
    // bring a message, which is dismissed from within the prompt's script.
    for (const char* refused : {"b", "../a"}) {
      Enter(refused, [&] { Dismiss(); });
      Click(Find(*list, "rename"));
    }
    // The blanks are cut off and the extension is kept, so the list selects "c.txt".
    Enter(" c ");
    Click(Find(*list, "rename"));
    EXPECT_EQ(list->GetSelectedText(), "c.txt");
    Enter("new");
    Click(Find(*tree, "create"));
    Enter("newer");
    Click(Find(*tree, "rename"));
    // The selection goes to the created folder and follows it through the renaming.
    EXPECT_EQ(dialog->GetCurrentPath(), Path("d/newer"));
  });
  EXPECT_TRUE(Exists("d/b.txt") && Exists("d/c.txt") && Exists("d/newer"));
  EXPECT_FALSE(Exists("a.txt") || Exists("d/a.txt"));
}

TEST_F(FileDialog, UnreadableAndVanishedFoldersShowAnEmptyDisabledList) {
  for (const char* name : {"d/a.txt", "d/closed/a.txt", "d/vanishing/inner/a.txt"}) Write(name);
  // The other user needs to get through the home folder; otherwise "d" itself could not be read.
  fs::permissions(folder.parent_path(), fs::perms::others_read | fs::perms::others_exec, fs::perm_options::add);
  fs::permissions(folder / "d/closed", fs::perms::none);
  Run(ZFileMode::Load, "d", [&] {
    ZTreeNode* top = tree->GetSelected();
    // Opened before the folder is removed, so the tree still has a row for it that can be clicked.
    tree->ToggleOpen(*top);
    fs::remove_all(folder / "d/vanishing");
    const uid_t user = geteuid();
    (void)!seteuid(65534);  // root could read it; others stay who they are
    for (const char* name : {"closed", "vanishing"}) {
      // Returns to a folder with one file first, so an empty list afterwards is the effect of the
      // next click and not left over.
      Click(RowOf(*tree, top));
      EXPECT_EQ(list->Count(), 1);
      DoubleClick(RowOf(*tree, top->FindChild(name)));
      EXPECT_EQ(list->Count(), 0) << name;
      EXPECT_FALSE(list->IsEnabled()) << name;
    }
    (void)!seteuid(user);
  });
  // Gives the rights back so that the folder can be removed later.
  fs::permissions(folder / "d/closed", fs::perms::owner_all);
}

}  // namespace
