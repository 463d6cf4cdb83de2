#pragma once

#include <functional>
#include <vector>

#include "core/base/list.h"

/// One line of a file dialog's list of types.
struct ZFileType {
  ZString description;
  ZStringList extensions;  // without dot, compared ignoring case; none takes every file
};

/// Files, folders and programs. Paths are taken in every form that core/io/path_text.h knows; results are in normal
/// form. Failures throw a ZException that names the path and the system's reason.
class ZFile {
 public:
  enum class SpecialPath {
    CommonData,  // of this maker's products, for all users
    UserData,    // of this maker's products
    UserProfile,
    CommonDocuments,
    UserDocuments,
    ProgramFiles,
    CommonProgramFiles,
    CommonStartMenu,
    UserStartMenu,
    CommonPrograms,
    UserPrograms,
    CommonDesktop,
    UserDesktop,
    WindowsFolder,  // the system's own files
    Fonts,
    Temp,
  };
  struct FileEntry {
    ZString name;
    bool isDirectory;
  };
  using FileTypes = std::vector<ZFileType>;
  /// Called with a folder about to be listed; false leaves it out.
  using DirectoryFilter = std::function<bool(const ZString& path)>;

  /// Throws "Could not retrieve system path.". The folder need not exist.
  static ZString GetSpecialPath(SpecialPath kind);

  /// The entries of a folder, sorted by name; those of the empty path are the volumes. Hidden names of one character
  /// (".a") and names that begin with ".." are left out. Throws "Could not access path "{0}" to get file list.".
  static std::vector<FileEntry> GetFileList(const ZString& path, bool directories, bool files,
                                            const FileTypes* types = nullptr);
  /// Whether GetFileList would find a folder; stops at the first one. False when the path cannot be read.
  static bool HasSubdirectories(const ZString& path);

  /// Appends the names below `root` to `output`: absolute for an empty `base`, else relative to it. A flat listing
  /// sorts the whole output; a recursive one lists each folder's content right after the folder. A file as root lists
  /// itself.
  static void FindFiles(bool directories, bool files, const ZString& base, const ZString& root, bool recursive,
                        ZStringList& output, const FileTypes* types = nullptr, const DirectoryFilter& filter = {});

  /// Calls the function for everything below a folder, in post-order, and for the path itself unless `skipRoot` is set.
  /// Symbolic links are passed as files. An empty path throws: it would mean the whole file system.
  static void ForEachFile(const ZString& path,
                          const std::function<void(const ZString& path, bool isDirectory)>& function,
                          bool skipRoot = false);
  /// Deletes a file, or a folder recursively. Never follows symbolic links. Stops at the first failure.
  static void DeleteTree(const ZString& path);

  /// Starts a program, or opens a document or URL with the desktop's default application. Returns the program's exit
  /// code when `wait` is set, else 0. Throws "Could not execute file "{0}".".
  static int Execute(const ZString& file, const ZStringList& arguments = {}, const ZString& directory = {},
                     bool wait = false);
  /// Opens an address or a file in the browser; "http://" is put in front of a bare name. False when none could be
  /// started. Never throws.
  static bool ExecuteWWW(const ZString& address) noexcept;
  /// Opens a new message in the user's mail program. False when none could be started. Never throws.
  static bool ExecuteMail(const ZString& address, const ZString& subject) noexcept;

  /// Nothing when it exists. Throws "Could not create path "{0}".".
  static void CreateDirectory(const ZString& path);
  /// Also creates the parent folders. Those created before a failure stay.
  static void CreatePath(const ZString& path);
  /// Moves a file or folder, never onto another one. Throws "Could not rename file "{0}" to "{1}".".
  static void Rename(const ZString& from, const ZString& to);
  /// Also a read-only file. Throws "Could not delete file "{0}".".
  static void Delete(const ZString& path);
  /// Throws "Could not remove directory "{0}".", also when it holds something.
  static void RemoveDirectory(const ZString& path);

  // The empty path, which stands for all volumes, exists and is a folder.

  static bool PathExists(const ZString& path);
  static bool IsDirectory(const ZString& path);
  /// Whether it can be listed just now.
  static bool IsAccessibleDirectory(const ZString& path);
};
