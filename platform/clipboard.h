#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What was copied, for all instances in the process. Any thread.

/// The number of a named format, the same on every call; 0 for an empty name.
uint32_t RegisterClipboardFormat(const std::string& name);

/// Replaces all that is on the clipboard.
void PutOnClipboard(uint32_t format, std::vector<uint8_t> bytes);

/// Nothing when the clipboard holds no data of this format.
std::optional<std::vector<uint8_t>> GetFromClipboard(uint32_t format);
