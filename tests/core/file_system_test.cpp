/*
 * Covers listing, deleting, moving and creating files, starting programs, looking up system
 * folders, the clipboard and shared documents. Tests with files work in a fresh temporary folder
 * and look at the result through the standard library, so the code under test does not vouch for
 * itself. Much of it concerns paths that mislead: links that form loops or lead nowhere,
 * backslashes, and names that are no valid UTF-8. Programs and desktop calls run for real, against
 * small scripts written into the folder.
 */
#include "core/io/file_system.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "core/base/exception.h"
#include "core/io/clipboard.h"
#include "core/io/file_stream.h"
#include "core/io/path_text.h"
#include "core/xml/shared_document.h"
#include "platform/folders.h"
#include "tests/support/failure_message.h"
#include "tests/support/variable.h"

namespace fs = std::filesystem;

namespace {

class FileSystemTest : public testing::Test {
 protected:
  void SetUp() override {
    // mkdtemp writes the final name over the X characters, so it needs a string of its own that it
    // may change.
    std::string pattern = (fs::temp_directory_path() / "brenvik-XXXXXX").string();
    folder = mkdtemp(pattern.data());
  }
  void TearDown() override { fs::remove_all(folder); }

  // Creates the parent folders first, so a test can name a deep path at once. An existing file is
  // overwritten.
  void Write(const std::string& name, const std::string& text = "") {
    fs::create_directories((folder / name).parent_path());
    std::ofstream(folder / name) << text;
  }
  std::string Read(const std::string& name) {
    std::ifstream file(folder / name);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  ZString At(const std::string& name) { return ZString::FromUTF8((folder / name).string()); }

  fs::path folder;
};

// Makes a listing one string, so that a comparison checks names and order together. The names must
// not contain spaces.
std::string Joined(const ZStringList& list) {
  return list.Join(" ").ToUTF8();
}

TEST_F(FileSystemTest, ListsNamesBelowABase) {
  for (const char* name : {"b.WAV", "A.wav", "c.txt", "none", ".a", "..x", ".hidden", "sub/d.wav"}) Write(name);
  fs::create_directory_symlink(folder, folder / "sub/up");  // must not be followed for ever
  const ZFile::FileTypes sounds(1, {"Sounds", [] {
                                      ZStringList list;
                                      list.Add("wav");
                                      return list;
                                    }()});
  // Lists the test folder. The base is cut from the front of what is found, so expectations do not
  // depend on the random folder name.
  auto find = [&](bool directories, bool recursive, const ZString& base, const ZFile::FileTypes* types,
                  const ZFile::DirectoryFilter& filter = {}) {
    ZStringList found;
    ZFile::FindFiles(directories, true, base, At(""), recursive, found, types, filter);
    return Joined(found);
  };
  // Without types, files of any extension are listed, in an order that ignores case. Of the three
  // names that begin with a dot, ".hidden" alone is expected.
  EXPECT_EQ(find(true, false, At(""), nullptr), ".hidden A.wav b.WAV c.txt none sub");
  EXPECT_EQ(find(false, false, At(""), &sounds), "A.wav b.WAV");
  // Types restrict files, not directories: "sub" is kept. "sub/up" leads back to the start, so it
  // is listed but not entered.
  EXPECT_EQ(find(true, true, At(""), &sounds), "A.wav b.WAV sub sub/d.wav sub/up");
  // A filter that returns false keeps the search out of a directory, so "sub/d.wav" is missing.
  EXPECT_EQ(find(false, true, At(""), &sounds, [&](const ZString& path) { return path != At("sub"); }), "A.wav b.WAV");
  // With an empty base nothing is cut off and whole paths come back.
  EXPECT_EQ(find(false, false, "", &sounds), Joined([&] {
              ZStringList whole;
              whole.Add(At("A.wav"));
              whole.Add(At("b.WAV"));
              return whole;
            }()));

  // A path that is a file lists itself. The second call adds nothing because txt is no sound, the
  // third because the file is missing, so one name remains.
  ZStringList itself;
  ZFile::FindFiles(false, true, At(""), At("c.txt"), false, itself);
  ZFile::FindFiles(false, true, At(""), At("c.txt"), false, itself, &sounds);
  ZFile::FindFiles(false, true, At(""), At("missing"), false, itself);
  EXPECT_EQ(Joined(itself), "c.txt");
  EXPECT_EQ(MessageOf([&] { ZFile::GetFileList(At("none"), true, true); }),
            "Could not access path \"" + (folder / "none").string() + "\" to get file list. Not a directory");
  EXPECT_EQ(ZFile::GetFileList("", true, true).size(), 1u);

  // Nor links that lead to each other.
  Write("one/x");
  Write("two/y");
  fs::create_directory_symlink(folder / "two", folder / "one/other");
  fs::create_directory_symlink(folder / "one", folder / "two/other");
  ZStringList linked;
  // From "one" the link to "two" is followed, which finds "other/y". There "other/other" leads
  // back to "one", where the search began, so it is listed and goes no deeper.
  ZFile::FindFiles(true, true, At("one"), At("one"), true, linked);
  EXPECT_EQ(Joined(linked), "other other/other other/y x");
}

TEST_F(FileSystemTest, DeletesTreesWithoutFollowingSymlinks) {
  // "..x" and ".a" must be deleted too, or their folder is not empty and cannot be removed.
  for (const char* name : {"tree/a/b/c", "tree/.a", "tree/..x", "kept/file"}) Write(name);
  fs::permissions(folder / "tree/a/b/c", fs::perms::owner_read);
  fs::create_directory_symlink(folder / "kept", folder / "tree/link");
  // This link is handed to DeleteTree itself, while the one above lies inside a tree. In both
  // cases the link goes and "kept/file" stays.
  fs::create_directory_symlink(folder / "kept", folder / "second");
  std::string order;
  ZFile::ForEachFile(At("tree/a"), [&](const ZString& path, bool isDirectory) {
    order += path.ToUTF8().back();
    order += isDirectory ? "/ " : " ";
  });
  // Contents come before their folder and the starting folder comes last, the order that deleting
  // needs.
  EXPECT_EQ(order, "c b/ a/ ");
  ZFile::DeleteTree(At("tree"));
  ZFile::DeleteTree(At("second"));
  EXPECT_FALSE(fs::exists(folder / "tree"));
  EXPECT_FALSE(fs::exists(folder / "second"));
  EXPECT_TRUE(fs::exists(folder / "kept/file"));
  // An empty path is refused, although PathExists accepts one and GetFileList takes it as a place
  // to list.
  EXPECT_THROW(ZFile::DeleteTree(""), ZException);
}

TEST_F(FileSystemTest, CreatesAndMovesWithoutHarm) {
  ZFile::CreatePath(At("x/y/z"));
  // Backslashes separate folders as well: this creates "w" beside "z".
  ZFile::CreatePath(At("x\\y\\w"));
  EXPECT_TRUE(ZFile::IsDirectory(At("x/y/z")));
  EXPECT_TRUE(ZFile::IsAccessibleDirectory(At("x/y/w")));
  EXPECT_FALSE(ZFile::IsAccessibleDirectory(At("x/y/v")));
  EXPECT_TRUE(ZFile::PathExists(""));

  Write("old", "1");
  Write("taken", "2");
  // Renaming a file to its own name does nothing and is no error.
  ZFile::Rename(At("old"), At("old"));
  // The system's own rename would silently replace the target. Here it must throw, and both files
  // keep their content.
  EXPECT_NE(MessageOf([&] { ZFile::Rename(At("old"), At("taken")); }).find("\"."), std::string::npos);
  EXPECT_EQ(Read("old") + Read("taken"), "12");
  ZFile::Rename(At("old"), At("x/new"));
  EXPECT_EQ(Read("x/new"), "1");

  // Memory is another volume on most systems.
  const fs::path other = "/dev/shm/" + folder.filename().string();
  // A rename cannot cross volumes, so there the whole tree has to be copied and then removed.
  ZFile::Rename(At("x"), ZString::FromUTF8(other.string()));
  EXPECT_FALSE(ZFile::PathExists(At("x")));
  // The target exists on the other volume, and it must not be overwritten there either.
  EXPECT_THROW(ZFile::Rename(At("taken"), ZString::FromUTF8(other.string())), ZException);
  ZFile::Rename(ZString::FromUTF8(other.string()), At("x"));
  EXPECT_EQ(Read("x/new"), "1");
  EXPECT_FALSE(fs::exists(other));
  EXPECT_THROW(ZFile::CreatePath(At("taken/below")), ZException);
  // The link leads nowhere, yet its name is taken, so no folder can be created there. The error
  // must come through instead of passing for success.
  fs::create_symlink("nowhere", folder / "dangling");
  EXPECT_EQ(MessageOf([&] { ZFile::CreatePath(At("dangling")); }),
            "Could not create path \"" + (folder / "dangling").string() + "\". File exists");
  // The folder still has content, and this call removes empty ones only.
  EXPECT_THROW(ZFile::RemoveDirectory(At("x")), ZException);
  EXPECT_THROW(ZFile::Delete(At("missing")), ZException);
  ZFile::Delete(At("taken"));
  EXPECT_FALSE(ZFile::PathExists(At("taken")));
}

TEST_F(FileSystemTest, RunsProgramsAndHandsTheRestToTheDesktop) {
  auto arguments = [](std::initializer_list<const char*> texts) {
    ZStringList list;
    for (const char* text : texts) list.Add(text);
    return list;
  };
  // "sh" is found through the search path and runs in the folder given as third argument. Waiting
  // for it makes its exit code the result.
  EXPECT_EQ(ZFile::Execute("sh", arguments({"-c", "pwd >where; exit 3"}), At(""), true), 3);
  EXPECT_EQ(Read("where"), folder.string() + "\n");

  Write("bin/seven", "#!/bin/sh\nexit 7\n");
  fs::permissions(folder / "bin/seven", fs::perms::owner_all);
  EXPECT_EQ(ZFile::Execute(At("bin\\seven"), {}, {}, true), 7);
  // A program that does not exist is reported even when nobody waits for it.
  EXPECT_THROW(ZFile::Execute(At("missing")), ZException);

  // A desktop that writes down what it is asked to open.
  Write("bin/xdg-open", "#!/bin/sh\necho \"$LD_LIBRARY_PATH$1\" >>" + (folder / "opened").string() + "\n");
  // The script writes the library path in front of its argument. The expected lines lack that
  // path, so it must not be passed on to programs of the desktop.
  fs::permissions(folder / "bin/xdg-open", fs::perms::owner_all);
  Write("a document.txt", "exit");
  fs::permissions(folder / "a document.txt", fs::perms::owner_all);  // it is no program all the same
  // Put first, so that the script above is found before a real xdg-open.
  const ScopedVariable searchPath("PATH", (folder / "bin").string() + ":" + getenv("PATH"));
  const ScopedVariable libraryPath("LD_LIBRARY_PATH", "/of/the/host");
  // Each call with the one argument that the desktop should get. "$(touch x)" must arrive letter
  // for letter, so no shell may see it, and in the mail subject a space becomes %20 and & becomes
  // %26.
  const struct {
    std::function<void()> open;
    std::string opened;
  } cases[] = {
      {[&] { ZFile::Execute(At("a document.txt")); }, (folder / "a document.txt").string()},
      {[&] { ZFile::Execute("https://example.org/$(touch x)"); }, "https://example.org/$(touch x)"},
      {[&] { ZFile::ExecuteWWW("example.org"); }, "http://example.org"},
      {[&] { ZFile::ExecuteWWW(At("help.html")); }, (folder / "help.html").string()},
      {[&] { ZFile::ExecuteMail("a@b.example", "Hi & bye"); }, "mailto:a@b.example?subject=Hi%20%26%20bye"},
  };
  // The script appends to its file, so the expected text grows with each case.
  std::string expected;
  for (const auto& c : cases) {
    c.open();
    expected += c.opened + "\n";
    // Nobody waits for the opened program, so its output is polled for up to 500 * 10 ms = 5
    // seconds.
    for (int i = 0; i < 500 && Read("opened") != expected; i++)
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(Read("opened"), expected);
  }
}

TEST_F(FileSystemTest, KnowsTheFoldersOfTheSystem) {
  // $HOME is replaced and the slash at the end dropped, which gives "/home/ann/Papers". The
  // relative entry is ignored, so the desktop falls back to a folder in the home directory.
  Write("user-dirs.dirs", "# comment\nXDG_DOCUMENTS_DIR=\"$HOME/Papers/\"\nXDG_DESKTOP_DIR=\"relative\"\n");
  // The configuration folder is where the file above was written. The data folder is relative, so
  // it is ignored in favour of ".local/share".
  const ScopedVariable home("HOME", "/home/ann"), config("XDG_CONFIG_HOME", folder.string()),
      data("XDG_DATA_HOME", "not/absolute");
  using enum ZFile::SpecialPath;
  auto path = [](ZFile::SpecialPath kind) { return ZFile::GetSpecialPath(kind).ToUTF8(); };
  EXPECT_EQ(path(UserData), "/home/ann/.local/share/Tarnwell");
  EXPECT_EQ(path(UserProfile), "/home/ann");
  EXPECT_EQ(path(UserDocuments), "/home/ann/Papers");
  EXPECT_EQ(path(CommonDocuments), "/home/ann/Papers");
  EXPECT_EQ(path(UserDesktop), "/home/ann/Desktop");
  // A folder set by hand wins over the default, and the program's own folder name is still
  // appended. Setting it to nothing brings the default back.
  SetKnownFolder(KnownFolder::CommonData, folder.string());
  EXPECT_EQ(path(CommonData), (folder / "Tarnwell").string());
  SetKnownFolder(KnownFolder::CommonData, {});
  EXPECT_EQ(path(CommonData), "/usr/local/share/Tarnwell");
}

TEST(ClipboardTest, HoldsOneThingAtATime) {
  // Registered types are numbered from 0xC000 up. The same name yields the same number again,
  // another name a different one.
  const uint32_t bands = RegisterClipboardType("Bands");
  EXPECT_GE(bands, 0xC000u);
  EXPECT_NE(RegisterClipboardType("Colours"), bands);
  EXPECT_EQ(RegisterClipboardType("Bands"), bands);

  // One character of two bytes and one of four. The second takes two units in UTF-16, so half of
  // it must not get lost.
  const ZString text = ZString::FromUTF8("\xC3\xA9\xF0\x9F\x8E\xB5");
  ZClipboard::SetText(text);
  EXPECT_EQ(ZClipboard::GetText(), text);
  ZClipboard::SetData(bands, {});  // nothing to copy
  EXPECT_EQ(ZClipboard::GetText(), text);
  // The type was registered but holds nothing, which is an error and not an empty buffer.
  EXPECT_THROW(ZClipboard::GetData(bands), ZException);

  // Replaces the text, which can no longer be read afterwards.
  ZClipboard::SetData(bands, ZByteBuffer({1, 2, 3}));
  EXPECT_EQ(ZClipboard::GetData(bands).Size(), 3);
  EXPECT_EQ(MessageOf([] { ZClipboard::GetText(); }), "No data present in clipboard. No data available");
  // Narrow text ends at its first zero, so the "c" is dropped, and the byte 0xE9 is read as the
  // character U+00E9.
  ZClipboard::SetData(ZClipboard::NarrowText, ZByteBuffer({'a', 0xE9, 0, 'c'}));
  EXPECT_EQ(ZClipboard::GetText(), ZString::FromUTF8("a\xC3\xA9"));
}

TEST_F(FileSystemTest, ListedNamesOfAnyBytesMeanTheirOwnFile) {
  // Linux allows any byte in a name but the slash and zero. Among these are backslashes, stray and
  // cut sequences, an overlong slash and an encoded surrogate, none of which may be mistaken for a
  // separator or for another name.
  const char* const names[] = {"..\\victim",
                               "a\\b",
                               "\x80",
                               "\x80..",
                               "caf\xE9.wav",
                               "caf\xC3\xA9.wav",
                               "\xEF\xBB\xBFmark",
                               "\xC0\xAF",
                               "\xED\xA0\x80",
                               "\xF4\x8F\xB8\xAF",
                               "\xF0\x9F\x8E\xB5",
                               "cut\xE2\x82",
                               "\xFF"};
  // These two lie outside the trees deleted below. A name such as "..\victim", read as a path,
  // would lead from those trees to the first of them.
  Write("victim");
  Write("neighbour/file");
  for (const std::string name : names) {
    // The file holds its own name without the "x", so whoever opens it can tell whether it is the
    // right one.
    Write("files/x" + name, name);
    Write("folders/" + name + "/inner");
    Write("files/" + name);
    // The path must turn back into exactly the bytes it came from, valid or not.
    EXPECT_EQ(PathFromSystem(name).ToUTF8(), name);
  }
  EXPECT_EQ(PathFromSystem("caf\xC3\xA9"), ZString::FromWide(u"caf\u00E9"));

  size_t found = 0;
  for (const ZFile::FileEntry& entry : ZFile::GetFileList(At("files"), false, true)) {
    // The empty files without the "x" are there for the deletion below.
    if (entry.name[0] != u'x') continue;
    found++;
    // The listed name goes back to the system here. If two names became equal on the way, one of
    // them would open the other's file.
    ZStdFileStream file(CombinePaths(At("files"), entry.name), ZStdFileStream::Mode::Read);
    EXPECT_EQ("x" + file.ReadRest(), entry.name.ToUTF8());
  }
  EXPECT_EQ(found, std::size(names));

  for (const char* tree : {"files", "folders"}) {
    ZFile::DeleteTree(At(tree));
    EXPECT_FALSE(fs::exists(folder / tree));
  }
  EXPECT_TRUE(fs::exists(folder / "victim"));
  EXPECT_TRUE(fs::exists(folder / "neighbour/file"));
}

TEST_F(FileSystemTest, BackslashSeparatesForEveryWriter) {
  fs::create_directory(folder / "dir");
  ZStdFileStream(At("dir\\plain"), ZStdFileStream::Mode::Create).Close();
  ZFileReplacement(At("dir\\replaced")).Commit();
  ChangeSharedDocument(At("dir\\shared"), "root", [](ZXMLItem&) {});
  for (const char* name : {"plain", "replaced", "shared"}) EXPECT_TRUE(fs::exists(folder / "dir" / name)) << name;
  // The folder "dir" is the only entry. A writer that took the backslash literally would have left
  // a file beside it.
  EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

TEST_F(FileSystemTest, NoChangeOfASharedDocumentIsLost) {
  fs::create_symlink("document", folder / "link");  // which leads nowhere at first
  std::vector<std::thread> writers;
  // Two writers use the file's own name and two the link. Changes must exclude each other by the
  // file they end up at, not by the name they were given.
  for (const char* name : {"document", "link", "document", "link"})
    writers.emplace_back([this, name] {
      for (int i = 0; i < 25; i++)
        ChangeSharedDocument(At(name), "root", [](ZXMLItem& root) { root.AddSubItem("change"); });
    });
  for (std::thread& writer : writers) writer.join();
  ZXMLItem document;
  document.LoadFromFile(At("document"));
  // Four writers with 25 changes each. Two that read the same state would overwrite each other and
  // leave fewer than 100.
  EXPECT_EQ(document.GetSubItems().Count(), 100);
  // Writing through the link must not put a regular file in its place.
  EXPECT_TRUE(fs::is_symlink(folder / "link"));
}

}  // namespace
