#include "platform/clipboard.h"

#include <cerrno>
#include <mutex>

#include "platform/error_text.h"

namespace {

struct Clipboard {
  std::mutex lock;
  std::vector<std::string> names;  // formats, from FirstNamed on
  uint32_t format = 0;
  std::vector<uint8_t> bytes;
};

constexpr uint32_t FirstNamed = 0xC000;

Clipboard& TheClipboard() {
  static Clipboard clipboard;
  return clipboard;
}

}  // namespace

uint32_t RegisterClipboardFormat(const std::string& name) {
  if (name.empty()) return 0;
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  auto& names = clipboard.names;
  size_t index = 0;
  while (index < names.size() && names[index] != name) index++;
  if (index == names.size()) names.push_back(name);
  return FirstNamed + static_cast<uint32_t>(index);
}

void PutOnClipboard(uint32_t format, std::vector<uint8_t> bytes) {
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  clipboard.format = format;
  clipboard.bytes = std::move(bytes);
}

std::optional<std::vector<uint8_t>> GetFromClipboard(uint32_t format) {
  Clipboard& clipboard = TheClipboard();
  std::lock_guard hold(clipboard.lock);
  if (format == 0 || clipboard.format != format) {
    KeepLastError(ENODATA);
    return {};
  }
  return clipboard.bytes;
}
