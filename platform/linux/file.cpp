#include "platform/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <utility>

#include "platform/error_text.h"

namespace {

/// Answers whether a system call succeeded, and keeps its error.
bool Check(int64_t result) {
  if (result < 0) KeepLastError();
  return result >= 0;
}

/// Calls again when a signal came in between.
template <class Call>
auto Retry(Call call) {
  decltype(call()) result;
  do result = call();
  while (result < 0 && errno == EINTR);
  return result;
}

/// Another name of an open file, by which the system finds it.
std::string GetHandlePath(int handle) {
  return "/proc/self/fd/" + std::to_string(handle);
}

// The system transfers at most some 2 GB at once.
constexpr int64_t LargestTransfer = 1 << 30;

}  // namespace

File::File(File&& other) noexcept
    : handle(std::exchange(other.handle, -1)), laterPath(std::exchange(other.laterPath, {})) {}

File& File::operator=(File&& other) noexcept {
  std::swap(handle, other.handle);
  std::swap(laterPath, other.laterPath);
  return *this;
}

File::~File() {
  if (handle >= 0) close(handle);
}

bool File::Open(const std::string& path, Mode mode) {
  *this = File();
  struct stat status;
  const bool exists = stat(path.c_str(), &status) == 0;
  // Opening a pipe would wait until somebody opens its other end, and reading some devices never comes to an end.
  const bool mayHang = exists && (S_ISFIFO(status.st_mode) || (S_ISCHR(status.st_mode) && mode == Mode::Read));
  if (mayHang || (exists && S_ISDIR(status.st_mode))) {
    KeepLastError(S_ISDIR(status.st_mode) ? EISDIR : EOPNOTSUPP);
    return false;
  }
  const int flags = mode == Mode::Read        ? O_RDONLY
                    : mode == Mode::ReadWrite ? O_RDWR
                    : mode == Mode::Create    ? O_RDWR | O_CREAT | O_TRUNC
                                              : O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW;
  const auto tryToOpen = [&] { return Retry([&] { return open(path.c_str(), flags | O_CLOEXEC, 0666); }); };
  handle = tryToOpen();
  if (handle < 0 && errno == EACCES && mode == Mode::Create && unlink(path.c_str()) == 0) handle = tryToOpen();
  return Check(handle);
}

bool File::OpenUnseen(const std::string& path) {
  *this = File();
  const size_t slash = path.rfind('/');
  const std::string folder = slash == std::string::npos ? "." : path.substr(0, slash + 1);
  handle = Retry([&] { return open(folder.c_str(), O_RDWR | O_TMPFILE | O_CLOEXEC, 0666); });
  if (!Check(handle)) return false;
  laterPath = path;
  if (Check(access(GetHandlePath(handle).c_str(), F_OK))) return true;
  *this = File();  // it could never get a name
  return false;
}

bool File::Close() {
  bool isNamed = true;
  if (!laterPath.empty()) {
    unlink(laterPath.c_str());
    isNamed = Check(linkat(AT_FDCWD, GetHandlePath(handle).c_str(), AT_FDCWD, laterPath.c_str(), AT_SYMLINK_FOLLOW));
    laterPath.clear();
  }
  // The handle is gone even when the system reports an error or a signal.
  const int result = handle >= 0 ? close(std::exchange(handle, -1)) : 0;
  return isNamed && ((result < 0 && errno == EINTR) || Check(result));
}

int64_t File::Read(void* data, int64_t count) {
  int64_t done = 0;
  while (done < count) {
    const auto rest = std::min(count - done, LargestTransfer);
    const auto n = Retry([&] { return read(handle, static_cast<char*>(data) + done, rest); });
    if (!Check(n)) return -1;
    if (n == 0) break;
    done += n;
  }
  return done;
}

bool File::Write(const void* data, int64_t count) {
  for (int64_t done = 0; done < count;) {
    const auto rest = std::min(count - done, LargestTransfer);
    const auto n = Retry([&] { return write(handle, static_cast<const char*>(data) + done, rest); });
    if (!Check(n)) return false;
    done += n;
  }
  return true;
}

bool File::Seek(int64_t position) {
  return Check(lseek(handle, position, SEEK_SET));
}

int64_t File::GetPosition() const {
  const int64_t position = lseek(handle, 0, SEEK_CUR);
  return Check(position) ? position : -1;
}

int64_t File::GetSize() const {
  struct stat status;
  return Check(fstat(handle, &status)) ? status.st_size : -1;
}

bool File::Truncate(int64_t size) {
  return Check(Retry([&] { return ftruncate(handle, size); }));
}

bool File::Sync() {
  return Check(Retry([&] { return fsync(handle); }));
}

bool DeleteFile(const std::string& path) {
  return Check(unlink(path.c_str()));
}

bool ReplaceFile(const std::string& from, const std::string& to, bool sync) {
  constexpr mode_t Permissions = 07777;
  struct stat old, made;
  const bool exists = stat(to.c_str(), &old) == 0;
  // Where the host runs as root, the whole system would lose a device that a link leads to, such as /dev/null.
  if (exists && !S_ISREG(old.st_mode)) {
    KeepLastError(S_ISDIR(old.st_mode) ? EISDIR : EOPNOTSUPP);
    return false;
  }
  if (exists && stat(from.c_str(), &made) == 0) {
    // A host that runs as root once must not take the user's files away. Nobody else may give files to others.
    if (old.st_uid != made.st_uid) (void)!lchown(from.c_str(), old.st_uid, old.st_gid);
    // Some USB sticks and network folders give all files the same owner and permissions, and refuse to change them.
    if (((old.st_mode ^ made.st_mode) & Permissions) && !Check(chmod(from.c_str(), old.st_mode & Permissions)))
      return false;
  }
  if (!Check(rename(from.c_str(), to.c_str()))) return false;
  if (!sync) return true;
  // The new name, too, is to survive a crash. Some file systems cannot do this for a folder, which changes nothing
  // here.
  const size_t slash = to.rfind('/');
  const std::string folder = slash == std::string::npos ? "." : to.substr(0, slash + 1);
  const int handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (handle >= 0) {
    fsync(handle);
    close(handle);
  }
  return true;
}

std::string GetCurrentFolder() {
  const std::unique_ptr<char, decltype(&std::free)> path(getcwd(nullptr, 0), std::free);
  if (!path) KeepLastError();
  return path ? path.get() : "";
}
