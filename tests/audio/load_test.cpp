/*
 * Writes small files into a temporary folder and tells by the message which reader LoadAudioFile
 * and OpenAudioFile have chosen. The extension decides, even in mixed case, and not the contents:
 * WAV bytes named "song.Flac" fail as FLAC, while a name without an extension is read as WAV.
 */
#include "audio/load.h"

#include "tests/audio/sound_files.h"
#include "tests/support/temporary_folder.h"

namespace {

// `size` is in bytes, at 2 to a sample: 8 make four samples, while 1 makes none and the file
// counts as empty.
std::string SmallWav(int size) {
  FileBytes file;
  file.Text("RIFF").Zeros(4).Text("WAVEfmt ").Little(16, 4).Little(1, 2).Little(1, 2).Little(48000, 4).Zeros(6);
  return file.Little(16, 2).Text("data").Little(size, 4).Zeros(size).bytes;
}

}  // namespace

TEST(LoadAudio, ChoosesTheReaderByExtension) {
  const TemporaryFolder folder;
  const std::string invalid = "Invalid file contents. ";
  struct {
    const char* name;
    std::string bytes, message;
  } cases[] = {
      {"song.Wav", SmallWav(8), "no exception"},
      {"song.wave", SmallWav(8), "no exception"},
      {"song", SmallWav(8), "no exception"},
      {"song.MP3", "no sound", invalid + "Error initializing MPEG decoder."},
      {"song.aifc", "FORM----AIFC", invalid + "The stream is not an AIFF standard file."},
      {"song.Flac", SmallWav(8), "Could not load flac file."},
      {"song.zaf", SmallWav(8), invalid + "No ZAF header found."},
      {"empty.wav", SmallWav(1), "Empty audio file."},
  };
  for (auto& c : cases) {
    const ZString path = folder.Write(c.name, c.bytes);
    EXPECT_EQ(MessageOf([&] { LoadAudioFile(path); }), c.message) << c.name;
    EXPECT_EQ(MessageOf([&] { OpenAudioFile(path); }), c.message) << c.name;
  }
  const ZString noise = folder.Write("noise.raw", std::string(5000, 'n'));
  EXPECT_EQ(MessageOf([&] { LoadAudioFile(noise); }), "Unknown audio format " + noise.ToUTF8() + ".");
  // Only "noise.raw" was written, so this name leads to no file.
  EXPECT_NE(MessageOf([&] { LoadAudioFile(noise + ".wav"); }).find("could not be open"), std::string::npos);
}

// Such as a film: the plug-in's other jobs wait until the search for its sound has ended.
TEST(LoadAudio, DoesNotSearchAHugeFileToItsEnd) {
  const TemporaryFolder folder;
  const std::pair<const char*, std::string> cases[] = {
      {"zeros.mkv", ""}, {"chunks.wav", "RIFF----WAVE"}, {"film.mp3", {0, 0, 1, '\xBA'}}};
  for (const auto& [name, head] : cases) {
    const ZString path = folder.Write(name, head);
    // Sets the size to 2^40 bytes without writing them; where the file system keeps sparse files,
    // they take hardly any space.
    std::filesystem::resize_file(path.ToUTF8(), uintmax_t{1} << 40);
    EXPECT_NE(MessageOf([&] { OpenAudioFile(path); }), "no exception") << name;
  }
}
