/*
 * Runs the file functions and the lock against real files, pipes and devices, since the outcome
 * depends on the system's own rules. Each test gets a new folder that is removed with the fixture.
 * Failing calls answer false, and the tests read the reason directly afterwards, before another
 * call can replace it. Two tests go beyond one ordinary process: one changes its user and needs
 * root, the other forks to see who keeps a lock.
 */
#include "platform/file.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include "platform/error_text.h"
#include "platform/file_lock.h"

class FileTest : public testing::Test {
 protected:
  FileTest() {
    // An array rather than a literal, because mkdtemp writes the final name into it.
    char name[] = "/tmp/file_test_XXXXXX";
    folder = mkdtemp(name);
  }
  ~FileTest() override { std::filesystem::remove_all(folder); }

  std::string folder;
};

TEST_F(FileTest, ReadsWhatWasWritten) {
  File file;
  ASSERT_TRUE(file.Open(folder + "/\xC4\x8D", File::Mode::Create));
  ASSERT_TRUE(file.Write("0123456789", 10));
  // Writing at 2 turns the text into "01xx456789", and the cut at 6 leaves "01xx45". The position
  // stays at 4, behind the last byte written.
  ASSERT_TRUE(file.Seek(2));
  ASSERT_TRUE(file.Write("xx", 2));
  ASSERT_TRUE(file.Truncate(6));
  EXPECT_EQ(file.GetSize(), 6);
  EXPECT_EQ(file.GetPosition(), 4);
  ASSERT_TRUE(file.Sync());
  ASSERT_TRUE(file.Close());
  EXPECT_FALSE(file.IsOpen());

  ASSERT_TRUE(file.Open(folder + "/\xC4\x8D", File::Mode::Read));
  char bytes[10];
  ASSERT_EQ(file.Read(bytes, 10), 6);
  EXPECT_EQ(std::string(bytes, 6), "01xx45");
  // The end of the file is 0 bytes, not an error.
  EXPECT_EQ(file.Read(bytes, 10), 0);
  EXPECT_FALSE(file.Write("a", 1));
}

TEST_F(FileTest, FailuresSayWhy) {
  File file;
  EXPECT_FALSE(file.Open(folder + "/none", File::Mode::ReadWrite));
  EXPECT_EQ(LastErrorText(), "No such file or directory");
  EXPECT_FALSE(file.Open(folder, File::Mode::Read));
  EXPECT_EQ(LastErrorText(), "Is a directory");
  EXPECT_FALSE(DeleteFile(folder));
  ASSERT_EQ(mkfifo((folder + "/pipe").c_str(), 0666), 0);  // opening it would wait for a writer
  EXPECT_FALSE(file.Open(folder + "/pipe", File::Mode::Read));
  EXPECT_EQ(LastErrorText(), "Operation not supported");
  EXPECT_FALSE(file.Open("/dev/zero", File::Mode::Read)) << "it has no end";
  // A full disk is told where it happens.
  ASSERT_TRUE(file.Open("/dev/full", File::Mode::ReadWrite));
  EXPECT_FALSE(file.Write("a", 1));
  EXPECT_EQ(LastErrorText(), "No space left on device");
  // A number that the system does not know gives an empty text.
  KeepLastError(99999);
  EXPECT_EQ(LastErrorText(), "");
}

TEST_F(FileTest, ReplacesInOneStep) {
  const std::string from = folder + "/new", to = folder + "/old";
  std::ofstream(from) << "new";
  std::ofstream(to) << "old";
  // A mode that a new file would not normally get, so the check below can tell whether the old
  // file's mode was kept.
  chmod(to.c_str(), 0600);
  ASSERT_TRUE(ReplaceFile(from, to));
  std::string content;
  std::ifstream(to) >> content;
  EXPECT_EQ(content, "new");
  struct stat status;
  ASSERT_EQ(stat(to.c_str(), &status), 0);
  EXPECT_EQ(status.st_mode & 0777, 0600u);
  // The first call has used up the new file. A replacement that fails must leave the old one in
  // place.
  EXPECT_FALSE(ReplaceFile(from, to));
  EXPECT_TRUE(std::filesystem::exists(to));
  const std::string pipe = folder + "/pipe";  // stands for a device, which root could replace
  ASSERT_EQ(mkfifo(pipe.c_str(), 0666), 0);
  EXPECT_FALSE(ReplaceFile(to, pipe));
  EXPECT_TRUE(std::filesystem::is_fifo(pipe));
  // Deleting needs write permission for the folder, not for the file, so a read-only file can go.
  chmod(to.c_str(), 0400);
  EXPECT_TRUE(DeleteFile(to));
  EXPECT_FALSE(std::filesystem::exists(to));
}

// As on volumes where all files belong to root, or after the host has once run as root.
TEST_F(FileTest, ReplacesAndLocksFilesOfRoot) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can make such files";
  const std::string from = folder + "/new", to = folder + "/old";
  std::ofstream(from) << "new";
  std::ofstream(to) << "old";
  // mkdtemp lets only the owner in. The other user must be able to replace files here, though the
  // files themselves stay root's.
  chmod(folder.c_str(), 0777);
  // Changes only the effective user, which is why root can be regained below.
  ASSERT_EQ(seteuid(65534), 0);
  FileLock lock;
  // The results are kept and checked only after the return to root, so that no failed check can
  // leave the process as the other user.
  const bool locked = lock.Lock(to, 0), replaced = ReplaceFile(from, to);
  ASSERT_EQ(seteuid(0), 0);
  EXPECT_TRUE(locked);
  EXPECT_TRUE(replaced);

  // What root replaces stays the user's.
  std::ofstream(from) << "newer";
  ASSERT_EQ(chown(to.c_str(), 65534, 65534), 0);
  ASSERT_TRUE(ReplaceFile(from, to));
  struct stat status;
  ASSERT_EQ(stat(to.c_str(), &status), 0);
  EXPECT_EQ(status.st_uid, 65534u);
}

TEST_F(FileTest, NoProcessKeepsALockBeyondItsHolder) {
  const std::string path = folder + "/lock";
  auto lock = std::make_unique<FileLock>();
  ASSERT_TRUE(lock->Lock(path, 0));
  // The child inherits the open file of the lock. It then sleeps for good, so that it never runs
  // the rest of the test.
  const pid_t forked = fork();
  if (forked == 0)
    for (;;) pause();
  ASSERT_GT(forked, 0);
  // Refused even within the same process: the lock belongs to the object that took it.
  EXPECT_FALSE(FileLock().Lock(path, 0));
  lock.reset();
  EXPECT_TRUE(FileLock().Lock(path, 0)) << "the forked process has the file open";
  kill(forked, SIGKILL);
  waitpid(forked, nullptr, 0);

  const pid_t dying = fork();
  if (dying == 0) {
    FileLock held;
    // _exit runs no destructors, so only the end of the process can release the lock. The exit
    // code tells whether it was ever held.
    _exit(held.Lock(path, 0) ? 0 : 1);
  }
  int status = -1;
  waitpid(dying, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_TRUE(FileLock().Lock(path, 0)) << "its holder is dead";
}
