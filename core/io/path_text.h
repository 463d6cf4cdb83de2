#pragma once

#include "core/base/string.h"

// Paths as texts. "/" and "\" both separate; a path that begins with "/" or with a drive ("X:") is absolute. The normal
// form is absolute, has "/" alone, and none at its end but for the root.

/// The normal form. A relative path is taken from the current directory; "." and ".." stay. Empty stays empty.
ZString NormalizePath(const ZString& path);
bool IsAbsolutePath(const ZString& path);
/// The bytes that the operating system gets for a path: its normal form, so that "\" separates there too.
std::string PathToSystem(const ZString& path);
/// A file name or path from the operating system, which may hold any bytes. PathToSystem gives the same bytes back:
/// "\" and bytes that are not valid UTF-8 become the private characters U+10FE00 + byte.
ZString PathFromSystem(std::string_view bytes);
/// The process's current directory, in normal form.
ZString GetCurrentDirectoryPath();
/// How to get from `base` to `path`, both in normal form: "../other/file". Empty when they are equal, `path` itself
/// when they have nothing in common.
ZString MakeRelativePath(const ZString& path, const ZString& base);
/// `b` below `a`. Each "../" in front of `b` goes up one directory in `a`.
ZString CombinePaths(const ZString& a, const ZString& b);
/// `name` inside `folder`. Empty when `folder` is empty, so that a missing folder never gives a relative path.
ZString GetPathIn(const ZString& folder, const ZString& name);

/// Without the last part and its separator; "/" for what lies in the root. Empty without a separator.
ZString GetPathDirectory(const ZString& path);
/// The last part.
ZString GetFileName(const ZString& path);
/// What follows the last dot of the file name: "wav".
ZString GetFileExtension(const ZString& path);
/// The file name without its extension and without directory.
ZString RemoveExtension(const ZString& path);
/// The whole path without extension.
ZString RemoveFileExtension(const ZString& path);
/// Puts `extension` (without dot) in the place of the old one, or behind the path.
ZString ChangeFileExtension(const ZString& path, const ZString& extension);
