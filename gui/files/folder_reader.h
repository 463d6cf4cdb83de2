// Looks into folders for a file dialog, without ever holding up the GUI thread: a folder may lie on a disk or server
// that does not answer.
//
//     if (const std::optional<bool> answer = reader.HasSubfolders(path))    // within 50 ms, as nearly always
//       Show(*answer);
//
// Later answers fire OnAnswer, and the same question then gets them, if it comes soon.
#pragma once

#include <any>
#include <functional>
#include <memory>
#include <optional>

#include "core/io/file_system.h"
#include "core/threads/event.h"
#include "gfx/bitmap.h"
#include "gfx/style_enums.h"
#include "platform/directory.h"

class ZDirectoryIcons;

/// On the GUI thread. A dialog's tree and list share one.
class ZFolderReader {
 public:
  struct Item {
    ZFile::FileEntry entry;
    ZBitmap icon;  // see ZDirectoryIcons; only folders can have one
  };
  struct Listing {
    std::vector<Item> items;
    bool isReadable = false;
  };
  struct Look {
    ZBitmap icon;
    std::optional<ZStdFont> font;
  };

  /// How long a question waits, in milliseconds.
  static inline int Patience = 50;
  /// How long a late answer is kept for its question, in milliseconds: the folder may change meanwhile.
  static inline int Freshness = 2000;

  ZFolderReader();
  ~ZFolderReader();
  ZFolderReader(const ZFolderReader&) = delete;
  ZFolderReader& operator=(const ZFolderReader&) = delete;

  std::optional<bool> HasSubfolders(const ZString& path);
  std::optional<bool> IsAccessible(const ZString& path);
  std::optional<PathKind> GetKind(const ZString& path);
  std::optional<Look> GetLook(const ZString& path);
  /// The names of its folders, sorted.
  std::optional<ZStringList> ListFolders(const ZString& path);
  /// Its files of these types, or all without types; with `folders` also those, with their icons.
  std::optional<Listing> List(const ZString& path, bool folders, const std::optional<ZFile::FileTypes>& types);

  ZEvent<ZOnNotifyParams> OnAnswer;

 private:
  struct Question;
  struct Desk;

  template <class Answer>
  std::optional<Answer> Ask(const ZString& question, std::function<Answer()> read);
  std::optional<std::any> Ask(const ZString& question, std::function<std::any()> read);

  const std::shared_ptr<Desk> desk;  // outlives this object when a folder does not answer
  const std::shared_ptr<ZDirectoryIcons> icons;
};
