#include "core/io/file_system.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/path_text.h"
#include "core/io/url.h"
#include "core/text/formatter.h"
#include "platform/directory.h"
#include "platform/file.h"
#include "platform/folders.h"
#include "platform/programs.h"

namespace {

constexpr const char* Maker = "Tarnwell";

template <class... Arguments>
[[noreturn]] void Fail(const char* message, const Arguments&... arguments) {
  const ZString reason = GetLastErrorText();
  throw ZException(Format(Translate(message), arguments...) + " " + reason);
}

KnownFolder ToKnownFolder(ZFile::SpecialPath kind) {
  using enum ZFile::SpecialPath;
  switch (kind) {
    case CommonData:
      return KnownFolder::CommonData;
    case UserData:
      return KnownFolder::UserData;
    case UserProfile:
      return KnownFolder::Home;
    case CommonDocuments:  // there are none for all users
    case UserDocuments:
      return KnownFolder::Documents;
    case ProgramFiles:
    case CommonProgramFiles:
      return KnownFolder::Programs;
    case CommonStartMenu:
    case CommonPrograms:
      return KnownFolder::CommonMenu;
    case UserStartMenu:
    case UserPrograms:
      return KnownFolder::UserMenu;
    case CommonDesktop:
    case UserDesktop:
      return KnownFolder::Desktop;
    case WindowsFolder:
      return KnownFolder::System;
    case Fonts:
      return KnownFolder::Fonts;
    case Temp:
      break;
  }
  return KnownFolder::Temporary;
}

bool IsLeftOut(const std::string& name) {
  return name[0] == '.' && (name.size() == 2 || name.compare(0, 2, "..") == 0);
}

bool IsOfType(const ZString& name, const ZFile::FileTypes* types) {
  if (!types) return true;
  const ZString extension = GetFileExtension(name);
  return std::any_of(types->begin(), types->end(), [&extension](const ZFileType& type) {
    return type.extensions.IsEmpty() ||
           std::any_of(type.extensions.begin(), type.extensions.end(),
                       [&extension](const ZString& known) { return EqualNoCase(known, extension); });
  });
}

struct Search {
  bool directories, files, recursive;
  const ZFile::FileTypes* types;
  const ZFile::DirectoryFilter& filter;
  ZStringList& output;
  std::vector<std::string> open = {};  // the folders that are being listed, without links, with a final "/"

  void Collect(const ZString& path, const ZString& prefix) {
    if (filter && !filter(path)) return;
    std::string place = ResolvePath(PathToSystem(path));
    if (place != "/") place += "/";
    // A link that leads up, perhaps by way of others, would be listed without end.
    if (std::any_of(open.begin(), open.end(), [&](const std::string& folder) { return folder.starts_with(place); }))
      return;
    open.push_back(place);
    for (const auto& entry : ZFile::GetFileList(path, directories || recursive, files, types)) {
      const ZString name = CombinePaths(prefix, entry.name);
      if (!entry.isDirectory || directories) output.Add(name);
      if (entry.isDirectory && recursive) Collect(CombinePaths(path, entry.name), name);
    }
    open.pop_back();
  }
};

void Walk(const ZString& path, bool isDirectory, bool skipRoot,
          const std::function<void(const ZString&, bool)>& function) {
  if (isDirectory) {
    std::vector<DirectoryItem> items;
    if (!ListDirectory(PathToSystem(path), items)) Fail("Could not access path \"{0}\" to get file list.", path);
    for (const DirectoryItem& item : items)
      Walk(CombinePaths(path, PathFromSystem(item.name)), item.isFolder && !item.isLink, false, function);
  }
  if (!skipRoot) function(path, isDirectory);
}

}  // namespace

ZString ZFile::GetSpecialPath(SpecialPath kind) {
  const std::string path = GetKnownFolder(ToKnownFolder(kind));
  if (path.empty()) Fail("Could not retrieve system path.");
  const ZString result = NormalizePath(PathFromSystem(path));
  return kind == SpecialPath::CommonData || kind == SpecialPath::UserData ? CombinePaths(result, Maker) : result;
}

std::vector<ZFile::FileEntry> ZFile::GetFileList(const ZString& path, bool directories, bool files,
                                                 const FileTypes* types) {
  std::vector<FileEntry> result;
  if (path.IsEmpty()) {
    if (directories) result.push_back({"/", true});
    return result;
  }
  std::vector<DirectoryItem> items;
  if (!ListDirectory(PathToSystem(path), items)) Fail("Could not access path \"{0}\" to get file list.", path);
  for (const DirectoryItem& item : items) {
    if (IsLeftOut(item.name) || !(item.isFolder ? directories : files)) continue;
    ZString name = PathFromSystem(item.name);
    if (item.isFolder || IsOfType(name, types)) result.push_back({std::move(name), item.isFolder});
  }
  return result;
}

bool ZFile::HasSubdirectories(const ZString& path) {
  return AnyDirectoryItem(PathToSystem(path),
                          [](const DirectoryItem& item) { return item.isFolder && !IsLeftOut(item.name); });
}

void ZFile::FindFiles(bool directories, bool files, const ZString& base, const ZString& root, bool recursive,
                      ZStringList& output, const FileTypes* types, const DirectoryFilter& filter) {
  const ZString path = NormalizePath(root);
  const ZString prefix = base.IsEmpty() ? path : MakeRelativePath(path, NormalizePath(base));
  if (!IsDirectory(path)) {
    if (PathExists(path) && files && IsOfType(path, types)) output.Add(prefix);
    return;
  }
  Search{directories, files, recursive, types, filter, output}.Collect(path, prefix);
  if (!recursive) output.Sort();
}

void ZFile::ForEachFile(const ZString& path, const std::function<void(const ZString&, bool)>& function, bool skipRoot) {
  if (path.IsEmpty()) throw ZException(Format(Translate("Could not access path \"{0}\" to get file list."), path));
  const bool isDirectory = GetPathKind(PathToSystem(path)) == PathKind::Folder;
  Walk(path, isDirectory, skipRoot && isDirectory, function);
}

void ZFile::DeleteTree(const ZString& path) {
  if (!path.IsEmpty() && GetPathKind(PathToSystem(path), false) == PathKind::File) return Delete(path);
  ForEachFile(path, [](const ZString& each, bool isDirectory) {
    if (isDirectory)
      RemoveDirectory(each);
    else
      Delete(each);
  });
}

int ZFile::Execute(const ZString& file, const ZStringList& arguments, const ZString& directory, bool wait) {
  if (!HasScheme(file)) {
    ZString program = file;  // not normalized: a bare name is looked up in PATH
    program.ReplaceChar('\\', "/");
    std::vector<std::string> command = {program.ToUTF8()};
    for (const ZString& argument : arguments) command.push_back(argument.ToUTF8());
    const std::string folder = directory.IsEmpty() ? "" : PathToSystem(directory);
    if (!wait && StartProgram(command, folder)) return 0;
    if (wait)
      if (const auto result = RunProgram(command, folder)) return *result;
    // No program, so perhaps a document.
    if (file.IsEmpty() || !PathExists(file)) Fail("Could not execute file \"{0}\".", file);
  }
  if (!OpenExternally(HasScheme(file) ? file.ToUTF8() : PathToSystem(file)))
    Fail("Could not execute file \"{0}\".", file);
  return 0;
}

bool ZFile::ExecuteWWW(const ZString& address) noexcept {
  try {
    if (address.IsEmpty()) return false;
    const bool complete = address[0] == u'/' || address.FindChar(':') >= 0;
    return OpenExternally((complete ? address : "http://" + address).ToUTF8());
  } catch (...) {
    return false;
  }
}

bool ZFile::ExecuteMail(const ZString& address, const ZString& subject) noexcept {
  try {
    ZString text = "mailto:" + EncodeMailText(address);
    if (!subject.IsEmpty()) text += "?subject=" + EncodeMailText(subject);
    return OpenExternally(text.ToUTF8());
  } catch (...) {
    return false;
  }
}

void ZFile::CreateDirectory(const ZString& path) {
  if (!IsDirectory(path) && !MakeDirectory(PathToSystem(path))) Fail("Could not create path \"{0}\".", path);
}

void ZFile::CreatePath(const ZString& path) {
  const ZString whole = NormalizePath(path);
  if (IsDirectory(whole)) return;
  for (int i = whole.FindChar('/'); i >= 0; i = whole.FindChar('/', i + 1)) CreateDirectory(whole.Mid(0, i));
  CreateDirectory(whole);
}

void ZFile::Rename(const ZString& from, const ZString& to) {
  if (from == to) return;
  if (!MovePath(PathToSystem(from), PathToSystem(to))) Fail("Could not rename file \"{0}\" to \"{1}\".", from, to);
}

void ZFile::Delete(const ZString& path) {
  if (!DeleteFile(PathToSystem(path))) Fail("Could not delete file \"{0}\".", path);
}

void ZFile::RemoveDirectory(const ZString& path) {
  if (!RemoveEmptyDirectory(PathToSystem(path))) Fail("Could not remove directory \"{0}\".", path);
}

bool ZFile::PathExists(const ZString& path) {
  return path.IsEmpty() || GetPathKind(PathToSystem(path)) != PathKind::Missing;
}

bool ZFile::IsDirectory(const ZString& path) {
  // A mere drive name counts as one, so that no folder is ever made in its place.
  if (path.IsEmpty() || (path.Length() == 2 && path[1] == u':')) return true;
  return GetPathKind(PathToSystem(path)) == PathKind::Folder;
}

bool ZFile::IsAccessibleDirectory(const ZString& path) {
  return path.IsEmpty() || CanListDirectory(PathToSystem(path));
}
