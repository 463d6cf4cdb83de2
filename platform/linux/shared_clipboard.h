// How the process's own clipboard is joined to that of a display.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class SharedClipboard {
 public:
  /// Something was copied in this process. Any thread; never blocks.
  virtual void Announce() = 0;
  /// Whether another program has copied something since.
  virtual bool IsHeldElsewhere() = 0;
  /// From that program. `name` is that of a registered format.
  virtual std::optional<std::vector<uint8_t>> Fetch(uint32_t format, const std::string& name) = 0;

 protected:
  ~SharedClipboard() = default;
};

/// Null ends the sharing. Only the calling thread asks `shared` for data.
void ShareClipboard(SharedClipboard* shared);

struct ClipboardContent {
  uint32_t format = 0;
  std::string name;  // of a registered format
  std::vector<uint8_t> bytes;
};

/// What was last copied in this process.
ClipboardContent GetOwnClipboardContent();

/// Before the display is closed: writes data of a named format into the file of SetClipboardFile when it would be lost
/// otherwise, and deletes that file when not.
void KeepClipboard(bool isLost);
