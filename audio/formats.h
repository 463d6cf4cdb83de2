#pragma once

#include <memory>

#include "audio/audio_reader.h"
#include "core/io/stream.h"

// One reader for each format. They begin at the stream's position. All that a header tells is checked before it is
// used: what cannot be true of a file of this size throws "Invalid file contents. " and what is wrong.

/// With the plain format record or the extended one, which most programs write for 24 bits and more than two channels.
std::unique_ptr<ZAudioReader> OpenWav(std::unique_ptr<ZStream> stream);
std::unique_ptr<ZAudioReader> OpenAiff(std::unique_ptr<ZStream> stream);
/// The house's own format.
std::unique_ptr<ZAudioReader> OpenZaf(std::unique_ptr<ZStream> stream);
/// Layers I to III, raw or within RIFF files and MPEG program streams. Damaged parts are passed over, unless they are
/// longer than any tag.
std::unique_ptr<ZAudioReader> OpenMpeg(std::unique_ptr<ZStream> stream);
/// Throws "Could not load flac file." for everything that is wrong.
std::unique_ptr<ZAudioReader> OpenFlac(std::unique_ptr<ZStream> stream);
