/*
 * Checks the functions that work on paths as text: normal form, relative paths, joining and taking
 * apart. Both slashes are understood as separators, and letter case matters.
 */
#include "core/io/path_text.h"

#include <gtest/gtest.h>

TEST(PathText, NormalForm) {
  // A relative path is set behind the current directory, but its ".." stays as it is. Just one
  // separator is taken off the end, so "/home//" keeps one.
  const ZString here = GetCurrentDirectoryPath();
  ASSERT_EQ(here[0], u'/');
  struct {
    ZString path, normal;
  } cases[] = {{"", ""},
               {"/", "/"},
               {"/home/", "/home"},
               {"/home//", "/home/"},
               {"\\home\\me\\", "/home/me"},
               {"C:\\Sounds\\", "C:/Sounds"},
               {"C:\\", "C:"},
               {"a/../b", here + "/a/../b"}};
  for (auto& c : cases) EXPECT_EQ(NormalizePath(c.path), c.normal) << c.path.ToUTF8();
}

TEST(PathText, Relative) {
  struct {
    const char *path, *base, *relative;
  } cases[] = {{"/home/me", "/home/me", ""},          {"/home/me/a/b", "/home/me", "a/b"},
               {"/home/me", "/home/me/a/b", "../.."}, {"/home/me/a", "/home/you", "../me/a"},
               {"/home/Me", "/home/me", "../Me"},     {"/home/me", "/usr", "/home/me"}};
  for (auto& c : cases) {
    EXPECT_EQ(MakeRelativePath(c.path, c.base), c.relative) << c.path << " from " << c.base;
    // Joining the base and the relative path must lead back to the path. Without a common first
    // folder the result is absolute, as for "/usr", and is joined to nothing.
    EXPECT_EQ(NormalizePath(CombinePaths(c.relative[0] == '/' ? "" : c.base, c.relative)), c.path)
        << c.path << " from " << c.base;
  }
}

TEST(PathText, Combined) {
  struct {
    // Each leading ".." of the second path takes one part off the first, and those left over stay
    // in front, except at the root, which is its own parent. A leading slash does not make the
    // second path absolute.
    const char *a, *b, *both;
  } cases[] = {{"a/b/", "../c", "a/c"}, {"a/b", "/c", "a/b/c"}, {"../", "../c", "../../c"}, {"", "b", "b"},
               {"a", "", "a"},          {"/", "b", "/b"},       {"a", "../../b", "../b"},   {"/usr", "..", "/"}};
  for (auto& c : cases) EXPECT_EQ(CombinePaths(c.a, c.b), c.both) << c.a << " " << c.b;
}

TEST(PathText, Parts) {
  struct {
    // A dot in a folder name starts no extension. For "/a/b." the bare name loses the final dot
    // while the bare path keeps it, and the new extension is set behind that dot instead of adding
    // another.
    const char *path, *directory, *name, *extension, *bareName, *barePath, *asWav;
  } cases[] = {
      {"/a/b.mp3", "/a", "b.mp3", "mp3", "b", "/a/b", "/a/b.wav"},
      {"b", "", "b", "", "b", "b", "b.wav"},
      {"/b", "/", "b", "", "b", "/b", "/b.wav"},
      {"/a.x/b", "/a.x", "b", "", "b", "/a.x/b", "/a.x/b.wav"},
      {"/a/b.", "/a", "b.", "", "b", "/a/b.", "/a/b.wav"},
      {"a\\b.c.d", "a", "b.c.d", "d", "b.c", "a\\b.c", "a\\b.c.wav"},
      {"C:\\a/.d", "C:\\a", ".d", "d", "", "C:\\a/", "C:\\a/.wav"},
  };
  for (auto& c : cases) {
    EXPECT_EQ(GetPathDirectory(c.path), c.directory) << c.path;
    EXPECT_EQ(GetFileName(c.path), c.name) << c.path;
    EXPECT_EQ(GetFileExtension(c.path), c.extension) << c.path;
    EXPECT_EQ(RemoveExtension(c.path), c.bareName) << c.path;
    EXPECT_EQ(RemoveFileExtension(c.path), c.barePath) << c.path;
    EXPECT_EQ(ChangeFileExtension(c.path, "wav"), c.asWav) << c.path;
  }
}
