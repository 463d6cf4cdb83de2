/*
 * Converts, joins and cuts file paths as plain text; the current directory is the one thing it
 * asks the system for. Texts from the system enter through PathFromSystem and go back through
 * PathToSystem, which normalizes them first. The functions that take a directory, name or
 * extension from a path accept both separators, while MakeRelativePath and CombinePaths look for
 * "/" alone and so expect normalized separators.
 */
#include "core/io/path_text.h"

#include <algorithm>
#include <bit>

#include "core/base/list.h"
#include "platform/file.h"

namespace {

/// -1 when the path is a mere file name.
int FindLastSeparator(const ZString& path) {
  return std::max(path.FindLastChar('/'), path.FindLastChar('\\'));
}

bool EndsWith(const ZString& path, const ZString& end) {
  return path.Mid(path.Length() - end.Length()) == end;
}

ZString WithoutLastSeparator(const ZString& path) {
  // The length test keeps the root "/" from becoming empty.
  return path.Length() > 1 && path[path.Length() - 1] == u'/' ? path.Mid(0, path.Length() - 1) : path;
}

}  // namespace

ZString NormalizePath(const ZString& path) {
  if (path.IsEmpty()) return path;
  ZString result = path;
  result.ReplaceChar('\\', "/");
  if (!IsAbsolutePath(result)) {
    const ZString directory = GetCurrentDirectoryPath();
    // The root already ends in "/"; adding another would give "//name".
    result = (directory == "/" ? directory : directory + "/") + result;
  }
  return WithoutLastSeparator(result);
}

bool IsAbsolutePath(const ZString& path) {
  return !path.IsEmpty() && (path[0] == u'/' || path[0] == u'\\' || path[1] == u':');
}

std::string PathToSystem(const ZString& path) {
  return NormalizePath(path).ToUTF8();
}

ZString PathFromSystem(std::string_view bytes) {
  // Plain ASCII without a backslash needs no escapes, so it is converted in one go.
  if (std::ranges::all_of(bytes, [](uint8_t byte) { return byte < 128 && byte != '\\'; }))
    return ZString::FromUTF8(bytes);
  ZString path;
  while (!bytes.empty()) {
    const auto lead = static_cast<uint8_t>(bytes[0]);
    // The leading one bits of a UTF-8 lead byte give the length: 0xE2 has three, so three bytes.
    // ASCII has none and counts as one. At the end of the text substr returns fewer bytes.
    const std::string_view sequence = bytes.substr(0, std::max(std::countl_one(lead), 1));
    const ZString character = ZString::FromUTF8(sequence);
    // A sequence that begins with a lead byte and encodes back to itself is one whole character.
    if (lead != '\\' && character.ToUTF8() == sequence) {
      path += character;
      bytes.remove_prefix(sequence.size());
    } else {
      // A backslash, 0x5C, gives the pair DBFF DE5C, which is U+10FE5C.
      const char16_t escape[] = {0xDBFF, static_cast<char16_t>(0xDE00 + lead)};  // U+10FE00 + byte
      path += ZString::FromWide({escape, 2});
      // Only one byte is consumed, so the next one is tried as a lead byte of its own.
      bytes.remove_prefix(1);
    }
  }
  return path;
}

ZString GetCurrentDirectoryPath() {
  return WithoutLastSeparator(PathFromSystem(GetCurrentFolder()));
}

ZString MakeRelativePath(const ZString& path, const ZString& base) {
  if (path == base) return {};
  ZStringList to, from;
  path.Split('/', to);
  base.Split('/', from);
  int common = 0;
  while (common < to.Count() && common < from.Count() && to[common] == from[common]) common++;
  if (common == 0) return path;
  ZStringList parts;
  // Each part left in `base` costs one step up: from "/a/d" to "/a/b/c" gives "../b/c".
  for (int i = common; i < from.Count(); i++) parts.Add("..");
  for (int i = common; i < to.Count(); i++) parts.Add(to[i]);
  return parts.Join("/");
}

ZString CombinePaths(const ZString& a, const ZString& b) {
  if (a.IsEmpty()) return b;
  if (b.IsEmpty()) return a;
  ZString directory = EndsWith(a, "/") ? a : a + "/";
  ZString rest = b[0] == u'/' ? b.Mid(1) : b;
  while (directory.Length() >= 2 && (rest == ".." || rest.Mid(0, 3) == "../")) {
    // What goes up itself cannot be shortened.
    if (directory == "../" || EndsWith(directory, "/../")) break;
    rest = rest.Mid(3);
    // Drops the last directory but keeps the slash before it: "/x/y/" with "../z" becomes "/x/"
    // with "z".
    directory = directory.Mid(0, directory.FindLastChar('/', directory.Length() - 2) + 1);
  }
  return directory + rest;
}

ZString GetPathIn(const ZString& folder, const ZString& name) {
  return folder.IsEmpty() ? folder : CombinePaths(folder, name);
}

ZString GetPathDirectory(const ZString& path) {
  const int separator = FindLastSeparator(path);
  // For "/file" the separator is at 0, and cutting there would lose the root.
  return separator == 0 ? path.Mid(0, 1) : path.Mid(0, separator);
}

ZString GetFileName(const ZString& path) {
  return path.Mid(FindLastSeparator(path) + 1);
}

ZString GetFileExtension(const ZString& path) {
  const ZString name = GetFileName(path);
  const int dot = name.FindLastChar('.');
  return dot < 0 ? ZString() : name.Mid(dot + 1);
}

ZString RemoveExtension(const ZString& path) {
  const ZString name = GetFileName(path);
  const int dot = name.FindLastChar('.');
  return dot < 0 ? name : name.Mid(0, dot);
}

ZString RemoveFileExtension(const ZString& path) {
  const int length = GetFileExtension(path).Length();
  // The extra 1 is the dot. A name that ends in a dot has an empty extension and stays unchanged.
  return length == 0 ? path : path.Mid(0, path.Length() - length - 1);
}

ZString ChangeFileExtension(const ZString& path, const ZString& extension) {
  const int dot = path.FindLastChar('.');
  // A dot in a directory name doesn't count: "a.b/c" with "txt" becomes "a.b/c.txt".
  return (dot > FindLastSeparator(path) ? path.Mid(0, dot) : path) + "." + extension;
}
