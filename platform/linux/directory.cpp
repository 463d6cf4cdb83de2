/*
 * Examines, lists, creates and moves files and folders, by system calls and std::filesystem. Most
 * failures pass through Check or Succeeded, which save the error for LastErrorText before clean-up
 * can change errno. The listing functions share ReadDirectory, which hands over one entry at a
 * time. A move is a plain rename where possible, and a copy followed by deletion between volumes.
 */
#include "platform/directory.h"

#include <dirent.h>
#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <memory>

#include "platform/error_text.h"

namespace fs = std::filesystem;

namespace {

bool Succeeded(const std::error_code& error) {
  if (error) KeepLastError(error.value());
  return !error;
}

bool Check(int result) {
  if (result < 0) KeepLastError();
  return result >= 0;
}

// On failure errno holds the reason, and callers must read it before any other call: MovePath
// looks for EXDEV in it.
bool RenameIfFree(const std::string& from, const std::string& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // Some network volumes cannot do it in one step.
  struct stat status;
  // lstat does not follow links, so a link that leads nowhere also counts as taken.
  if (lstat(to.c_str(), &status) == 0) {
    errno = EEXIST;
    return false;
  }
  return rename(from.c_str(), to.c_str()) == 0;
}

/// Returns when all that was written to the volume of this folder is on the disk.
bool SyncVolume(const fs::path& folder) {
  // The parent path of a bare name such as "notes" is empty and stands for the current folder.
  const int handle = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  const bool done = Check(handle) && Check(syncfs(handle));
  if (handle >= 0) close(handle);
  return done;
}

bool MoveToOtherVolume(const std::string& from, const std::string& to) {
  // Copied beside the target first, so that nothing half-made ever carries its name.
  const std::string copy = to + ".moving" + std::to_string(getpid());
  std::error_code error, ignored;
  fs::copy(from, copy, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
  bool done = Succeeded(error);
  // The source is deleted at the end, so its copy must be on the disk before that.
  if (done) done = SyncVolume(fs::path(to).parent_path());
  if (done) done = Check(RenameIfFree(copy, to) ? 0 : -1);
  if (!done) {
    // The cause has been saved already; an error of this clean-up goes to `ignored` and does not
    // replace it.
    fs::remove_all(copy, ignored);
    return false;
  }
  // If this fails, the result is false although the target is complete.
  fs::remove_all(from, error);
  return Succeeded(error);
}

/// Hands the entries to `take` for as long as it answers true. False when the folder could not be read.
template <class Take>
bool ReadDirectory(const std::string& path, Take take) {
  const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(path.c_str()), closedir);
  if (!folder) return Check(-1);
  for (;;) {
    // readdir returns null both at the end and for a failure, and only errno tells them apart. It
    // is reset for each entry because `take` or fstatat may have changed it.
    errno = 0;
    const dirent* entry = readdir(folder.get());
    if (!entry) return Check(errno ? -1 : 0);
    const std::string_view name = entry->d_name;
    if (name == "." || name == "..") continue;
    const auto askType = [&](int flags) -> int {
      struct stat status;
      return fstatat(dirfd(folder.get()), entry->d_name, &status, flags) == 0 ? IFTODT(status.st_mode)
                                                                              : unsigned{DT_REG};
    };
    // Some file systems do not tell the type. A link that leads nowhere is a file.
    const int type = entry->d_type == DT_UNKNOWN ? askType(AT_SYMLINK_NOFOLLOW) : entry->d_type;
    const bool isLink = type == DT_LNK;
    // A link is asked for again with flags 0, which follows it: a link to a folder has both
    // isFolder and isLink set. Stopping early counts as success.
    if (!take(DirectoryItem{std::string(name), (isLink ? askType(0) : type) == DT_DIR, isLink})) return true;
  }
}

}  // namespace

PathKind GetPathKind(const std::string& path, bool followLink) {
  struct stat status;
  // Any failure of the call gives Missing, also a folder on the way that may not be searched.
  if (!Check(followLink ? stat(path.c_str(), &status) : lstat(path.c_str(), &status))) return PathKind::Missing;
  return S_ISDIR(status.st_mode) ? PathKind::Folder : PathKind::File;
}

bool MayRead(const std::string& path) {
  // AT_EACCESS checks the effective user, as opening the file would, and not the real one.
  return Check(faccessat(AT_FDCWD, path.c_str(), R_OK, AT_EACCESS));
}

bool ListDirectory(const std::string& path, std::vector<DirectoryItem>& items) {
  items.clear();
  const bool complete = ReadDirectory(path, [&](DirectoryItem item) {
    items.push_back(std::move(item));
    return true;
  });
  // The order is by bytes, so "B" comes before "a". After a failure the entries read so far remain
  // in the list.
  std::ranges::sort(items, {}, &DirectoryItem::name);
  return complete;
}

bool AnyDirectoryItem(const std::string& path, const std::function<bool(const DirectoryItem&)>& matches) {
  bool found = false;
  // The negation ends the reading at the first match. A folder that cannot be read gives false.
  ReadDirectory(path, [&](const DirectoryItem& item) { return !(found = matches(item)); });
  return found;
}

bool CanListDirectory(const std::string& path) {
  std::error_code error;
  const fs::directory_iterator items(path, error);
  return !error;
}

std::string ResolvePath(const std::string& path) {
  std::error_code error;
  const fs::path resolved = fs::canonical(path, error);
  return Succeeded(error) ? resolved.string() : "";
}

std::string FollowLink(const std::string& path) {
  constexpr int LongestChain = 40;  // the system follows no longer one either
  fs::path place = path;
  std::error_code error;
  for (int links = 0; links < LongestChain && fs::is_symlink(place, error); links++)
    place = place.parent_path() / fs::read_symlink(place, error);
  return place;
}

bool MakeDirectory(const std::string& path) {
  if (mkdir(path.c_str(), 0777) == 0) return true;
  // GetPathKind overwrites errno and perhaps the saved error, so mkdir's own reason is put back
  // afterwards.
  const int error = errno;
  if (GetPathKind(path) == PathKind::Folder) return true;
  KeepLastError(error);
  return false;
}

bool RemoveEmptyDirectory(const std::string& path) {
  return Check(rmdir(path.c_str()));
}

bool MovePath(const std::string& from, const std::string& to) {
  if (RenameIfFree(from, to)) return true;
  if (errno == EXDEV) return MoveToOtherVolume(from, to);
  KeepLastError();
  return false;
}
