// Tells MPEG audio from other data. A decoder searches far for anything like a frame header, and finds one in most
// files.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

/// Where the first frame begins: within 1,024 bytes, and followed without a gap by frames of the same format, or by the
/// end of the sound. `head` is the first 12 kB or more of the data, or all of it.
std::optional<size_t> FindFirstMpegFrame(std::span<const uint8_t> head);
