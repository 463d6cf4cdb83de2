#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What was copied, for all instances in the process. Any thread. While a display is open, other programs can paste it,
// and the display's thread reads what they have copied.

constexpr uint32_t NarrowTextFormat = 1;    // one byte a character, with a final 0
constexpr uint32_t UnicodeTextFormat = 13;  // UTF-16 with a final 0

/// The number of a named format, the same on every call; 0 for an empty name.
uint32_t RegisterClipboardFormat(const std::string& name);

/// Replaces all that is on the clipboard.
void PutOnClipboard(uint32_t format, std::vector<uint8_t> bytes);

/// Nothing when the clipboard holds no data of this format.
std::optional<std::vector<uint8_t>> GetFromClipboard(uint32_t format);

/// Where data of a named format outlives the process on desktops that do not keep the clipboard. It is read for as long
/// as nobody has copied anything else.
void SetClipboardFile(const std::string& path);
