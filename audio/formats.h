#pragma once

#include <memory>

#include "audio/audio_reader.h"
#include "core/io/stream.h"

// One reader for each format. They begin at the stream's position. Every header field is validated before use: values
// that are impossible for the file's size throw "Invalid file contents. " and the reason.

/// Plain or extensible WAV; most programs write the latter for 24 bits and for more than two channels.
std::unique_ptr<ZAudioReader> OpenWav(std::unique_ptr<ZStream> stream);
std::unique_ptr<ZAudioReader> OpenAiff(std::unique_ptr<ZStream> stream);
/// Our own ZAF format.
std::unique_ptr<ZAudioReader> OpenZaf(std::unique_ptr<ZStream> stream);
/// MPEG audio layers I to III (MP3), raw or within RIFF files and MPEG program streams. Damaged parts are skipped,
/// unless they are longer than any tag.
std::unique_ptr<ZAudioReader> OpenMpeg(std::unique_ptr<ZStream> stream);
/// Throws "Could not load flac file." for everything that is wrong.
std::unique_ptr<ZAudioReader> OpenFlac(std::unique_ptr<ZStream> stream);
