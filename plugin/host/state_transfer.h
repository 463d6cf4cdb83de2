#pragma once

#include <span>

#include "core/base/byte_buffer.h"

class ZAudioPlugin;

// The state that hosts keep with their projects, the same bytes for every host interface: one element "settings" as
// XML in UTF-8, compressed with zlib.

/// Throws when the plug-in could not save all of it.
ZByteBuffer SaveHostState(ZAudioPlugin& plugin);
/// Throws, and leaves the plug-in as it was, when the bytes hold no settings.
void LoadHostState(ZAudioPlugin& plugin, std::span<const uint8_t> state);
