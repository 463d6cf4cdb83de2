#pragma once

#include <functional>
#include <string>
#include <vector>

// Paths are UTF-8. A result of false is a failure, and LastErrorText() in platform/error_text.h says why.

enum class PathKind { Missing, File, Folder };

/// A symbolic link that is not followed counts as a file.
PathKind GetPathKind(const std::string& path, bool followLink = true);
/// Whether the permissions let this process read it.
bool MayRead(const std::string& path);

struct DirectoryItem {
  std::string name;
  bool isFolder;  // also a link to a folder
  bool isLink;
};

/// All entries but "." and "..", sorted by name.
[[nodiscard]] bool ListDirectory(const std::string& path, std::vector<DirectoryItem>& items);

/// Whether `matches` returns true for any entry. Entries are tried in no particular order, up to the first match.
bool AnyDirectoryItem(const std::string& path, const std::function<bool(const DirectoryItem&)>& matches);

bool CanListDirectory(const std::string& path);

/// The canonical path, without symbolic links, "." and ".."; empty when it does not exist.
std::string ResolvePath(const std::string& path);
/// Where a file lies, or would be made, to which a symbolic link leads; any other path as it is.
std::string FollowLink(const std::string& path);

/// True also when there is one already.
[[nodiscard]] bool MakeDirectory(const std::string& path);
/// Only an empty folder, never a file or a link.
[[nodiscard]] bool RemoveEmptyDirectory(const std::string& path);

/// Moves a file or a folder, also to another volume, and never onto something that exists. False: both paths are as
/// they were, but a folder that could be copied and not wholly deleted is left twice.
[[nodiscard]] bool MovePath(const std::string& from, const std::string& to);
