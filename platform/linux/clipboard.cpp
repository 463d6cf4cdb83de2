/*
 * Holds one clipboard for the whole process, with data in a single format at a time. A read takes
 * what the shared clipboard reports as held elsewhere, else the process's own bytes, else what
 * KeepClipboard left in a file. One mutex guards the state and is released before a read turns to
 * the shared clipboard or the file. Format numbers follow the order of registration, so the file
 * identifies its data by name.
 */
#include "platform/clipboard.h"

#include <algorithm>
#include <cerrno>
#include <mutex>

#include "platform/error_text.h"
#include "platform/file.h"
#include "platform/linux/shared_clipboard.h"
#include "platform/thread.h"

namespace {

struct Clipboard {
  std::mutex lock;
  std::vector<std::string> names;  // formats, from FirstNamed on
  // 0 at the start; only while it is 0 may a read fall back to the file.
  uint32_t format = 0;
  std::vector<uint8_t> bytes;
  SharedClipboard* shared = nullptr;
  // Reads use `shared` on this thread alone, but Announce runs on whichever thread puts data.
  uint32_t sharingThread = 0;
  std::string file;  // see SetClipboardFile
};

constexpr uint32_t FirstNamed = 0xC000;
constexpr int64_t LargestKept = 64 << 20;

Clipboard& TheClipboard() {
  static Clipboard clipboard;
  return clipboard;
}

/// The caller holds the lock.
std::string GetName(const Clipboard& clipboard, uint32_t format) {
  // 0xC002 gives index 2. A number below FirstNamed wraps to a huge index, which the first test
  // below refuses.
  const size_t index = format - FirstNamed;
  return format >= FirstNamed && index < clipboard.names.size() ? clipboard.names[index] : std::string();
}

/// The file holds the format's name, a line feed and the data.
std::optional<std::vector<uint8_t>> ReadKept(const std::string& path, const std::string& name) {
  File file;
  if (path.empty() || !file.Open(path, File::Mode::Read)) return {};
  // For the name "abc", start is 4: three letters and the line feed. A file of just 4 bytes yields
  // empty data, which is not the same as no result. A failed GetSize gives -1 and is refused as
  // too short.
  const int64_t size = file.GetSize(), start = static_cast<int64_t>(name.size()) + 1;
  if (size < start || size > LargestKept) return {};
  std::vector<uint8_t> content(size);
  if (file.Read(content.data(), size) != size || content[start - 1] != '\n') return {};
  if (!std::equal(name.begin(), name.end(), content.begin())) return {};
  content.erase(content.begin(), content.begin() + start);
  return content;
}

}  // namespace

void SetClipboardFile(const std::string& path) {
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  clipboard.file = path;
}

void KeepClipboard(bool isLost) {
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  if (clipboard.file.empty()) return;
  const std::string name = GetName(clipboard, clipboard.format);
  // Without a registered name the data could not be recognised later. The old file goes, too, so
  // that it cannot bring back outdated content.
  if (!isLost || name.empty()) {
    (void)DeleteFile(clipboard.file);
    return;
  }
  const std::string head = name + "\n";
  File file;
  const bool isWritten = file.Open(clipboard.file, File::Mode::Create) &&
                         file.Write(head.data(), static_cast<int64_t>(head.size())) &&
                         file.Write(clipboard.bytes.data(), static_cast<int64_t>(clipboard.bytes.size()));
  // Close stands first so that it runs even after a failed write, and its own failure also means a
  // damaged file.
  if (!file.Close() || !isWritten) (void)DeleteFile(clipboard.file);
}

uint32_t RegisterClipboardFormat(const std::string& name) {
  if (name.empty()) return 0;
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  auto& names = clipboard.names;
  size_t index = 0;
  while (index < names.size() && names[index] != name) index++;
  // Names are only appended, so a number once given stays valid.
  if (index == names.size()) names.push_back(name);
  return FirstNamed + static_cast<uint32_t>(index);
}

void PutOnClipboard(uint32_t format, std::vector<uint8_t> bytes) {
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  clipboard.format = format;
  clipboard.bytes = std::move(bytes);
  // Announce runs with the lock held: calling GetOwnClipboardContent on this thread from within it
  // would deadlock.
  if (clipboard.shared) clipboard.shared->Announce();
}

std::optional<std::vector<uint8_t>> GetFromClipboard(uint32_t format) {
  Clipboard& clipboard = TheClipboard();
  std::unique_lock hold(clipboard.lock);
  std::optional<std::vector<uint8_t>> bytes;
  if (format != 0 && clipboard.format == format) bytes = clipboard.bytes;
  SharedClipboard* shared = clipboard.sharingThread == CurrentThreadId() ? clipboard.shared : nullptr;
  const std::string name = GetName(clipboard, format);
  const std::string kept = clipboard.format == 0 && !name.empty() ? clipboard.file : "";
  hold.unlock();
  // Content held elsewhere replaces our own bytes, even when Fetch returns nothing.
  if (shared && shared->IsHeldElsewhere())
    bytes = shared->Fetch(format, name);
  else if (!bytes)
    bytes = ReadKept(kept, name);
  if (!bytes) KeepLastError(ENODATA);
  return bytes;
}

void ShareClipboard(SharedClipboard* shared) {
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  // Taking the lock ensures that no PutOnClipboard still uses the old pointer once this returns.
  clipboard.shared = shared;
  clipboard.sharingThread = CurrentThreadId();
}

ClipboardContent GetOwnClipboardContent() {
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  return {clipboard.format, GetName(clipboard, clipboard.format), clipboard.bytes};
}
