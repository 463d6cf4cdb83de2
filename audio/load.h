#pragma once

#include <memory>

#include "audio/audio_data.h"
#include "core/base/string.h"

/// For file dialogs: the readable extensions, those that the dialogs for analyses and samples offer, and the name of
/// our own ZAF format.
inline constexpr char AudioFileExtensions[] = "wav;zaf;aif;aiff;mp3;flac";
inline constexpr char CommonAudioFileExtensions[] = "wav;mp3;flac";
inline constexpr char OwnAudioFileDescription[] = "Tarnwell Audio File";

/// Opens a sound file for reading block by block. The extension tells the format; with an unknown one, the first reader
/// that accepts the file gets it. Throws that reader's message, "Unknown audio format {0}.", "Empty audio file.", or
/// that the file cannot be opened.
std::unique_ptr<ZAudioReader> OpenAudioFile(const ZString& path);

/// The whole file at once. Throws as above.
ZAudioData LoadAudioFile(const ZString& path);
