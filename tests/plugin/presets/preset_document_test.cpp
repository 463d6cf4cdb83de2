/*
 * Checks that preset files survive several writers, damage, a full disk and a process killed at a
 * bad moment. The file defines write, fsync, flock and rename itself and passes them on to the
 * kernel, so that a test can let a chosen number of calls through and make the next one fail. The
 * tests for a full disk and a killed writer repeat a save with one more call allowed until it
 * succeeds, and look at the file after each attempt. Results are mostly read through a new
 * document, so they show what is on the disk.
 */
#include "plugin/presets/preset_document.h"

#include <signal.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <climits>

#include "core/base/exception.h"
#include "plugin/presets/preset_file.h"
#include "tests/plugin/presets/presets_folder.h"

// What our own code asks of the disk comes through here. When the calls are used up, the process is killed in the
// middle of the next one, or the disk is full.

namespace {

int callsLeft = INT_MAX;
bool isDiskFull = false;
int lockError = 0;
std::function<void()> beforeNextWrite;

// With callsLeft at 2, two calls pass and the third fails. The counter then stays below zero, so
// later calls fail as well until a test sets it again. SIGKILL can't be caught, so no destructor
// tidies up.
bool IsAllowed() {
  if (callsLeft-- > 0) return true;
  if (!isDiskFull) kill(getpid(), SIGKILL);
  errno = ENOSPC;
  return false;
}

}  // namespace

extern "C" {
ssize_t write(int file, const void* data, size_t count) {
  // The hook is emptied before it runs, as it writes itself and would otherwise call itself
  // without end.
  if (beforeNextWrite) std::exchange(beforeNextWrite, {})();
  // The call that is about to fail still puts half of its data into the file, as a real one may.
  if (callsLeft == 0) syscall(SYS_write, file, data, count / 2);
  return IsAllowed() ? syscall(SYS_write, file, data, count) : -1;
}
int fsync(int file) {
  return IsAllowed() ? static_cast<int>(syscall(SYS_fsync, file)) : -1;
}
// Locks don't count as calls. They fail only when a test sets lockError.
int flock(int file, int operation) noexcept {
  if (lockError == 0) return static_cast<int>(syscall(SYS_flock, file, operation));
  errno = lockError;
  return -1;
}
int rename(const char* from, const char* to) noexcept {
  return IsAllowed() ? static_cast<int>(syscall(SYS_rename, from, to)) : -1;
}
}

namespace {

constexpr const char* Old =
    "<p><preset name='A' x='1'/><Directory Name='D'><preset name='B'/><preset name='C'/></Directory></p>";

ZXMLItem Preset(const char* name) {
  ZXMLItem preset("preset");
  preset.SetAttribute("name", name);
  preset.SetAttribute("text", "settings of " + ZString(name));
  return preset;
}

class PresetDocument : public testing::Test {
 protected:
  void Open(ZPresetDocument& document) { document.Open(folder.Path("presets.xml"), "Testpresets"); }
  /// The presets that a new reader finds.
  std::string Names() {
    // A document of its own makes sure that the names come from the disk and not from what a
    // test's document remembers.
    ZPresetDocument document;
    Open(document);
    std::string names;
    for (const ZXMLItem* preset : CollectPresetItems(document.Root())) names += preset->GetAttribute("name").ToUTF8();
    return names;
  }
  PresetsFolder folder;
};

TEST_F(PresetDocument, EditsWhatOthersEditToo) {
  ZPresetDocument one, other;
  Open(one);
  Open(other);
  one.AddPreset({}, Preset("A"));
  // The search from position 2 skips the opening of the XML declaration, so the next tag must be
  // the root, named by the kind given to Open.
  EXPECT_EQ(folder.Read("presets.xml").find("<Testpresets"), folder.Read("presets.xml").find('<', 2));
  one.AddFolder({}, "D");
  other.AddFolder({}, "D");  // another one of the same name
  const ZPresetPlace first = ZPresetPlace::Of(other.Root().GetSubItems()[1]);
  const ZPresetPlace second = ZPresetPlace::Of(other.Root().GetSubItems()[2]);
  // The place was taken from the other document. It must mean the same folder here, though this
  // document hasn't read the second "D" yet.
  const ZPresetPlace b = one.AddPreset(first, Preset("B"));
  other.AddPreset(second, Preset("C"));
  EXPECT_EQ(Names(), "ABC");

  EXPECT_TRUE(one.Refresh());
  EXPECT_FALSE(one.Refresh());
  ZXMLItem settings("preset");
  settings.SetAttribute("text", "new");
  // These settings have no name, and the preset keeps its own: the names are still "ABC".
  other.ReplacePreset(b, settings);
  EXPECT_EQ(ExpandPresetItem(b.Get(other.Root())).GetAttribute("text"), "new");
  EXPECT_EQ(Names(), "ABC");

  // The second "D" goes with C in it, while the folder of the same name that holds B stays.
  one.Delete(second);
  one.RenameFolder(ZPresetPlace::Of(one.Root().GetSubItems()[1]), "E");
  EXPECT_EQ(Names(), "AB");
  EXPECT_THROW(other.ReplacePreset(b, settings), ZException);  // its folder has another name now
  EXPECT_EQ(Names(), "AB");
}

TEST_F(PresetDocument, NeverTakesANamesakeForTheItemThatWasMeant) {
  // The items are X, A and A with the ids 0, 1 and 2. When the other document deletes X, the A
  // that was meant moves up by one and must still be found: with 1 meant, "2" is left. When the
  // other has deleted the very item that was meant, the attempt must fail and spare its namesake.
  const struct {
    int meant, deletedByOther;
    const char* left;  // after our own attempt to delete
  } cases[] = {{1, 0, "2"}, {2, 0, "1"}, {1, 1, "02"}, {2, 2, "01"}};
  for (const std::string kind : {"preset", "Directory"})
    for (const auto& c : cases) {
      SCOPED_TRACE(kind + " " + c.left);
      folder.Write("presets.xml", "<p><" + kind + " name='X' id='0'/><" + kind + " name='A' id='1'/><" + kind +
                                      " name='A' id='2'/></p>");
      ZPresetDocument one, other;
      Open(one);
      Open(other);
      other.Delete(ZPresetPlace::Of(other.Root().GetSubItems()[c.deletedByOther]));
      // This document hasn't read the deletion yet, so the place still counts from the three old
      // items.
      const ZPresetPlace meant = ZPresetPlace::Of(one.Root().GetSubItems()[c.meant]);
      if (c.meant == c.deletedByOther)
        EXPECT_THROW(one.Delete(meant), ZException);
      else
        one.Delete(meant);
      one.Refresh();
      std::string left;
      for (const auto& item : one.Root().GetSubItems()) left += ExpandPresetItem(*item).GetAttribute("id").ToUTF8();
      EXPECT_EQ(left, c.left);
    }
}

TEST_F(PresetDocument, ExchangesFolders) {
  folder.Write("presets.xml", Old);
  ZPresetDocument document;
  Open(document);
  const ZPresetPlace place = ZPresetPlace::Of(document.Root().GetSubItems()[1]);
  document.ExportFolder(place, folder.Path("D.zpresets"));
  EXPECT_NE(folder.Read("D.zpresets").find("<Testpresets"), std::string::npos) << "the kind of its presets";
  // Importing at the root replaces what is there, so A is gone afterwards.
  document.ImportFolder({}, document.ReadExportedFolder(folder.Path("D.zpresets")));
  EXPECT_EQ(Names(), "BC");
  // Nothing, no XML, a cut file, one without presets and one of another kind: each must be refused
  // before the file changes.
  for (const char* text : {"", "no XML", "<p><preset name='", "<Testpresets><band/></Testpresets>",
                           "<Otherpresets><preset name='X'/></Otherpresets>"}) {
    folder.Write("D.zpresets", text);
    EXPECT_THROW(document.ImportFolder({}, document.ReadExportedFolder(folder.Path("D.zpresets"))), ZException) << text;
    EXPECT_EQ(Names(), "BC");
  }
}

TEST_F(PresetDocument, RefusesAFolderThatWouldMakeTheFileUnreadable) {
  std::string deep;
  // Each tree of 200 folders can be read by itself. Only one hung below the deepest folder of the
  // other goes deeper than the reader follows, so the import must be refused before it is saved.
  for (int i = 0; i < 200; i++) deep = "<Directory Name='D'>" + deep + "</Directory>";
  folder.Write("presets.xml", "<p><preset name='A'/>" + deep + "</p>");
  folder.Write("D.zpresets", deep);
  ZPresetDocument document;
  Open(document);
  const ZXMLItem* deepest = &document.Root();
  while (!deepest->GetSubItems().IsEmpty()) deepest = &deepest->GetSubItems()[deepest->GetSubItems().Count() - 1];
  const ZXMLItem imported = document.ReadExportedFolder(folder.Path("D.zpresets"));
  EXPECT_THROW(document.ImportFolder(ZPresetPlace::Of(*deepest), imported), ZException);
  EXPECT_EQ(Names(), "A");
}

TEST_F(PresetDocument, KeepsADamagedFile) {
  // What can be read of it goes on, and the old file stays under another name.
  struct {
    const char *cut, *names, *kept;
  } cases[] = {{"<p><preset name='A'/><Directory Name='D'><preset name='B'/>", "ACB", "presets damaged 1.xml"},
               {"<p><preset name='A'/><pres", "C", "presets damaged 2.xml"}};
  for (auto& c : cases) {
    folder.Write("presets.xml", c.cut);
    ZPresetDocument document;
    Open(document);
    // Opening leaves a damaged file as it is; the first change moves it to another name.
    EXPECT_EQ(folder.Read("presets.xml"), Quoted(c.cut));
    document.AddPreset({}, Preset("C"));
    EXPECT_EQ(Names(), c.names);
    // The second round gets the number 2, as the file kept by the first is still there and must
    // not be overwritten.
    EXPECT_EQ(folder.Read(c.kept), Quoted(c.cut));
  }
}

TEST_F(PresetDocument, AnEndlessFileIsNotReadToItsEnd) {
  constexpr int64_t Terabyte = int64_t{1} << 40;
  folder.Write("presets.xml", "");
  // This sets the length without writing data. Reading it all would take far too long, so it has
  // to be given up early and treated as damaged.
  std::filesystem::resize_file(folder.Path("presets.xml").ToUTF8(), Terabyte);
  ZPresetDocument document;
  Open(document);
  document.AddPreset({}, Preset("C"));
  EXPECT_EQ(Names(), "C");
  EXPECT_EQ(std::filesystem::file_size(folder.Path("presets damaged 1.xml").ToUTF8()), Terabyte);
}

TEST_F(PresetDocument, ASoundFileThatCannotBeOpenedForAMomentIsNotDamaged) {
  folder.Write("presets.xml", Old);
  ZPresetDocument document;
  Open(document);
  // dup returns the lowest free descriptor. A limit of that number plus count leaves room for just
  // count more files, provided none above it is free.
  const int lowestFree = dup(STDIN_FILENO);
  close(lowestFree);
  rlimit usual;
  getrlimit(RLIMIT_NOFILE, &usual);
  const auto leaveHandles = [&](int count) {
    const rlimit few{static_cast<rlim_t>(lowestFree + count), usual.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
  };
  leaveHandles(0);
  EXPECT_FALSE(document.Refresh());
  leaveHandles(1);  // for the lock, until others are closed
  // Taken for damaged, the file would be replaced by one without A, B and C. The callback lifts
  // the limit, so that such a save would succeed and show up in the names below.
  EXPECT_THROW(document.Change([&](ZXMLItem&) { setrlimit(RLIMIT_NOFILE, &usual); }), ZException);
  setrlimit(RLIMIT_NOFILE, &usual);
  EXPECT_EQ(Names(), "ABC");
}

TEST_F(PresetDocument, LosesNothingWhenTheDiskIsFull) {
  folder.Write("presets.xml", Old);
  ZPresetDocument document;
  Open(document);
  int calls = 0;
  // Each round allows one call more than the last, until the preset is saved. This makes each step
  // of a save fail once.
  for (bool done = false; !done; calls++) {
    const std::string before = folder.Read("presets.xml");
    isDiskFull = true;
    callsLeft = calls;
    try {
      document.AddPreset({}, Preset("N"));
      done = true;
    } catch (const ZException&) {
    }
    callsLeft = INT_MAX;
    if (!done) {
      EXPECT_EQ(folder.Read("presets.xml"), before) << calls;
    }
  }
  // The count ends one above the round that succeeded, so 4 means that a save takes at least three
  // calls.
  EXPECT_GE(calls, 4);
  EXPECT_EQ(Names(), "ANBC");

  // A damaged file keeps its name until the new one is on the disk.
  const std::string cut = Quoted("<p><preset name='A'/><pres");
  folder.Write("presets.xml", cut);
  // The disk is still full from above. With no call or one allowed, the new file isn't safely
  // written, so the old one must not have been renamed yet.
  for (callsLeft = calls = 0; calls < 2; callsLeft = ++calls) {
    EXPECT_THROW(document.AddPreset({}, Preset("N")), ZException);
    EXPECT_EQ(folder.Read("presets.xml"), cut) << calls;
  }
  callsLeft = INT_MAX;
  EXPECT_EQ(folder.CountFiles(".tmp"), 0);
}

TEST_F(PresetDocument, SavesWhereTheFileSystemHasNoLocks) {
  ZPresetDocument document, other;
  Open(document);
  Open(other);
  // The other document saves in the middle of our first write, which no lock prevents here.
  beforeNextWrite = [&] { other.AddPreset({}, Preset("O")); };
  for (const int error : {ENOLCK, EOPNOTSUPP}) {
    lockError = error;
    document.AddPreset({}, Preset("N"));
  }
  EXPECT_EQ(folder.CountFiles("damaged"), 1) << "the file that another one has made meanwhile";
  EXPECT_EQ(Names(), "NN");

  // Two at once: the last one wins, and the file is whole.
  beforeNextWrite = [&] { other.AddPreset({}, Preset("A much longer name")); };
  // The other file is the longer one, so an end of it left behind ours would make the result
  // unreadable.
  document.AddPreset({}, Preset("M"));
  lockError = 0;
  EXPECT_EQ(Names(), "NNM");
}

TEST_F(PresetDocument, LosesNothingWhenAWriterIsKilled) {
  // Of a sound file, and of a damaged one, which gets another name first.
  for (const char* text : {Old, "<p><preset name='A'/><preset name='B'/><pres"}) {
    int calls = 0;
    for (bool done = false; !done; calls++) {
      // A copy kept by an earlier round would take the name and could make the check below pass
      // wrongly.
      std::filesystem::remove(folder.path / "presets damaged 1.xml");
      folder.Write("presets.xml", text);
      const pid_t writer = fork();
      if (writer == 0) {
        // An earlier test may have left this set, and then the child would get an error where it
        // has to be killed.
        isDiskFull = false;
        callsLeft = calls;
        ZPresetDocument document;
        Open(document);
        document.AddPreset({}, Preset("N"));
        // Ends the child without running destructors or the rest of the tests, which belong to the
        // parent.
        _exit(0);
      }
      int status = 0;
      ASSERT_EQ(waitpid(writer, &status, 0), writer);
      done = WIFEXITED(status);
      const bool isOld = folder.Read("presets.xml") == Quoted(text);
      if (text == Old) {
        EXPECT_TRUE(isOld || Names() == "ANBC") << calls;
      } else {
        // Between the two renames there may be no file under the usual name, but the damaged one
        // must then be whole under its new name.
        EXPECT_TRUE(isOld || folder.Read("presets damaged 1.xml") == Quoted(text)) << calls;
      }
    }
    EXPECT_GE(calls, 4);
    EXPECT_NE(Names().find('N'), std::string::npos);
    EXPECT_EQ(folder.CountFiles(".tmp"), 0);  // the last one has taken what the others left
  }
}

TEST_F(PresetDocument, TakesTheChangesOfManyAtOnce) {
  constexpr int Writers = 4, Presets = 10;
  std::vector<pid_t> writers;
  for (int i = 0; i < Writers; i++) {
    writers.push_back(fork());
    if (writers.back() != 0) continue;
    ZPresetDocument document;
    Open(document);
    // The writers never refresh by themselves, so a change based on an outdated copy would drop
    // presets of the others, and fewer than 4 * 10 = 40 names would be left.
    for (int n = 0; n < Presets; n++) document.AddPreset({}, Preset("N"));
    _exit(0);
  }
  for (pid_t writer : writers) {
    int status = 0;
    ASSERT_EQ(waitpid(writer, &status, 0), writer);
    EXPECT_EQ(status, 0);
  }
  EXPECT_EQ(Names(), std::string(Writers * Presets, 'N'));
}

}  // namespace
