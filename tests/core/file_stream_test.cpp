/*
 * Checks the file stream and the file replacement against real files in a temporary folder.
 * Failures are provoked with process limits: a cap on file size stands for a full disk, and a cap
 * on descriptors makes opening fail. The stream is also compared with a string through thousands
 * of random steps. The replacement tests look at the folder itself, its links, permissions and
 * number of entries, to see that a file changes as a whole or stays as it was.
 */
#include "core/io/file_stream.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>

#include "core/base/exception.h"

namespace fs = std::filesystem;

namespace {

class FileStream : public testing::Test {
 protected:
  FileStream() {
    // A random number in the name keeps test processes that run side by side out of each other's
    // folder.
    folder = fs::temp_directory_path() / ("file_stream_test_" + std::to_string(std::random_device()()));
    fs::create_directory(folder);
  }
  ~FileStream() override { fs::remove_all(folder); }

  ZString Path(const char* name) { return ZString::FromUTF8((folder / name).string()); }
  std::string Content(const char* name) {
    std::ifstream file(folder / name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  // Counts links and leftover temporary files as well, which is what the replacement tests rely
  // on.
  size_t FileCount() { return static_cast<size_t>(std::distance(fs::directory_iterator(folder), {})); }

  fs::path folder;
};

/// Writing beyond `size` fails as on a full disk.
class FullDisk {
 public:
  explicit FullDisk(rlim_t size) {
    // By default this signal ends the process when the limit is passed. Ignored, it lets the write
    // fail with an error that the stream can report.
    handler = std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &old);
    // Lowers the soft limit and keeps the hard one, so that the destructor may raise it again
    // without privileges. The limit holds for the whole process, so keep the scope of such an
    // object small.
    rlimit limit{size, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, handler);
  }

 private:
  rlimit old;
  void (*handler)(int);
};

// Hands back a copy of the exception so that message and code can be checked apart. If nothing is
// thrown, the replacement text makes a comparison of messages fail.
template <class Action>
ZException Thrown(Action action) {
  try {
    action();
  } catch (const ZException& e) {
    return e;
  }
  return ZException("no exception");
}

}  // namespace

TEST_F(FileStream, ReportsWhatIsWrong) {
  ZStdFileStream stream;
  ZException missing = Thrown([&] { stream.Open(Path("none"), ZStdFileStream::Mode::Read); });
  EXPECT_EQ(missing.message, "File \"" + Path("none") + "\" could not be open. Make sure it exists.");
  EXPECT_EQ(missing.code, ZErrorCode::CannotOpen);
  EXPECT_FALSE(stream.IsOpen());
  ZException closed = Thrown([&] { stream.GetSize(); });
  EXPECT_EQ(closed.message, "File stream is not initialized.");
  EXPECT_EQ(closed.code, ZErrorCode::NotOpen);
  // The parent folder does not exist, so nothing can be created in it.
  EXPECT_EQ(Thrown([&] { stream.Open(Path("no/folder"), ZStdFileStream::Mode::Create); }).message,
            "File \"" + Path("no/folder") +
                "\" could not be created. Make sure there is no write-protected file already existing.");
  // Linux lets a directory be opened for reading, so refusing it takes more than a plain open.
  EXPECT_EQ(Thrown([&] { stream.Open(Path("."), ZStdFileStream::Mode::Read); }).code, ZErrorCode::CannotOpen);
}

// Every operation against the same one on a string.
TEST_F(FileStream, BehavesLikeItsContent) {
  // A fixed seed repeats the same steps in each run, so a failing step number can be found again.
  std::mt19937 random(5);
  std::string model;
  size_t position = 0;
  ZStdFileStream stream(Path("file"), ZStdFileStream::Mode::Create);
  for (int step = 0; step < 3000; step++) {
    // About one count in twenty may go up to 39999, the others stay below 600, which mixes many
    // small operations with a few large ones.
    size_t count = random() % (random() % 20 == 0 ? 40000 : 600);
    switch (random() % 8) {
      case 0:
      case 1:
      case 2: {
        std::string bytes(count, static_cast<char>(random()));
        stream.Write(bytes.data(), static_cast<int64_t>(count));
        // Writing inside the content overwrites and grows it where needed: with 100 bytes,
        // position 80 and count 50, the model becomes 130 long. The position never passes the end,
        // so no gap arises.
        if (model.size() < position + count) model.resize(position + count);
        model.replace(position, count, bytes);
        position += count;
        break;
      }
      case 3:
      case 4:
      case 5: {
        std::string bytes(count, 0);
        // Near the end the stream returns fewer bytes than asked for, and substr below clips in
        // the same way.
        bytes.resize(static_cast<size_t>(stream.Read(bytes.data(), static_cast<int64_t>(count))));
        ASSERT_EQ(bytes, model.substr(position, count)) << step;
        position += bytes.size();
        break;
      }
      case 6:
        position = random() % (model.size() + 1);
        // The offset from the end is zero or negative: position 30 of 100 becomes -70.
        stream.Seek(static_cast<int64_t>(position) - static_cast<int64_t>(model.size()), ZSeekOrigin::End);
        break;
      default:
        // Truncates in about one of 160 steps. If it came more often, the file would hardly grow.
        if (random() % 20 > 0) break;
        stream.Truncate();
        model.resize(position);
    }
    ASSERT_EQ(stream.GetPosition(), static_cast<int64_t>(position)) << step;
    ASSERT_EQ(stream.GetSize(), static_cast<int64_t>(model.size())) << step;
    // The end is reported as soon as the position gets there, without a read that fails first.
    ASSERT_EQ(stream.IsEnd(), position == model.size()) << step;
  }
  stream.Close();
  // Read after closing, so bytes that were still buffered must have reached the disk.
  EXPECT_EQ(Content("file"), model);
}

TEST_F(FileStream, ReportsAFullDisk) {
  FullDisk disk(5000);
  std::string bytes(3000, 'x');
  ZStdFileStream stream(Path("file"), ZStdFileStream::Mode::Create);
  stream.Write(bytes.data(), 3000);
  stream.Write(bytes.data(), 3000);  // still in the buffer
  // Both writes were accepted, and 6000 bytes exceed the limit of 5000 when the buffer is written
  // out. Closing must report that and still leave the stream closed.
  ZException e = Thrown([&] { stream.Close(); });
  EXPECT_EQ(e.message, "Error writing to file \"" + Path("file") + "\". Probably disk full.");
  EXPECT_EQ(e.code, ZErrorCode::StreamData);
  EXPECT_FALSE(stream.IsOpen());
}

TEST_F(FileStream, ReplacesAtomically) {
  // Without a commit the replacement is simply destroyed, which must leave the old content alone.
  // It works through the link, so the file behind it is the one to change.
  auto replace = [&](int size, bool commit) {
    ZFileReplacement file(Path("link"));
    file.Stream().Write(std::string(static_cast<size_t>(size), 'n').data(), size);
    if (commit) file.Commit();
  };
  std::ofstream(folder / "file") << "old";
  // The new content has to arrive with these permissions, although they forbid writing to the old
  // file.
  fs::permissions(folder / "file", fs::perms::owner_read);
  fs::create_symlink("file", folder / "link");
  replace(5, false);
  EXPECT_EQ(Content("file"), "old");
  {
    FullDisk disk(5000);
    EXPECT_EQ(Thrown([&] { replace(6000, true); }).message,
              "Error writing to file \"" + Path("link") + "\". Probably disk full.");
  }
  EXPECT_EQ(Content("file"), "old");
  replace(5, true);
  EXPECT_EQ(Content("file"), "nnnnn");
  EXPECT_TRUE(fs::is_symlink(folder / "link"));
  EXPECT_EQ(fs::status(folder / "file").permissions(), fs::perms::owner_read);
  // The file and its link: neither the abandoned replacement nor the failed one has left anything
  // behind.
  EXPECT_EQ(FileCount(), 2u);

  ZFileReplacement quick(Path("file"));
  quick.Stream().Write("quick", 5);
  quick.CommitWithoutSync();
  EXPECT_EQ(Content("file"), "quick");

  // The link of a file that is not there, perhaps on a disk that is not connected.
  fs::remove(folder / "link");
  fs::create_symlink("missing", folder / "link");
  replace(5, true);
  EXPECT_EQ(Content("missing"), "nnnnn");
  fs::remove(folder / "link");
  fs::create_symlink("disk/file", folder / "link");
  // The folder "disk" does not exist. The commit must fail rather than put a regular file where
  // the link is.
  EXPECT_EQ(Thrown([&] { replace(5, true); }).code, ZErrorCode::CannotOpen);
  EXPECT_TRUE(fs::is_symlink(folder / "link"));
}

TEST_F(FileStream, NobodySeesAFileThatIsNotFinishedNorFollowsALinkInItsPlace) {
  std::ofstream(folder / "file") << "old";
  std::ofstream(folder / "other") << "other";
  // A link in the place of a temporary file: writing through it would change "other".
  fs::create_symlink("other", folder / "~file.tmp");
  ZFileReplacement replacement(Path("file"), true);
  replacement.Stream().Write("new", 3);
  replacement.Stream().Flush();
  // The file, "other" and the link. The new data is flushed, yet it has no name in the folder.
  EXPECT_EQ(FileCount(), 3u) << "a process that dies now leaves nothing";
  replacement.Commit();
  EXPECT_EQ(Content("file"), "new");
  EXPECT_FALSE(fs::is_symlink(folder / "file"));
  EXPECT_EQ(Content("other"), "other");
  // The link is gone after the commit, which leaves the file and "other".
  EXPECT_EQ(FileCount(), 2u);
}

TEST_F(FileStream, KeepsTheOldFileWhenNoneCanBeOpened) {
  std::ofstream(folder / "file") << "old";
  rlimit usual;
  ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &usual), 0);
  // No further descriptor can be opened, while those already open keep working.
  const rlimit none{0, usual.rlim_max};
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &none), 0);
  const ZErrorCode code = Thrown([&] { ZStdFileStream(Path("file"), ZStdFileStream::Mode::Create); }).code;
  // The limit is restored before anything is checked, since reading the content needs a descriptor
  // too.
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &usual), 0);
  EXPECT_EQ(code, ZErrorCode::CannotOpen);
  // A failed Create must not have emptied the file.
  EXPECT_EQ(Content("file"), "old");
}
