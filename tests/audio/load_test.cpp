#include "audio/load.h"

#include <filesystem>
#include <fstream>
#include <random>

#include "tests/audio/sound_files.h"

namespace {

class LoadAudio : public testing::Test {
 protected:
  LoadAudio() { std::filesystem::create_directories(folder); }
  ~LoadAudio() override { std::filesystem::remove_all(folder); }

  ZString Write(const std::string& name, std::string_view bytes) {
    std::ofstream(folder / name, std::ios::binary) << bytes;
    return ZString::FromUTF8((folder / name).string());
  }

  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("audio-" + std::to_string(std::random_device()()));
};

std::string SmallWav(int size) {
  FileBytes file;
  file.Text("RIFF").Zeros(4).Text("WAVEfmt ").Little(16, 4).Little(1, 2).Little(1, 2).Little(48000, 4).Zeros(6);
  return file.Little(16, 2).Text("data").Little(size, 4).Zeros(size).bytes;
}

}  // namespace

TEST_F(LoadAudio, ChoosesTheReaderByExtension) {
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
    const ZString path = Write(c.name, c.bytes);
    EXPECT_EQ(MessageOf([&] { LoadAudioFile(path); }), c.message) << c.name;
    EXPECT_EQ(MessageOf([&] { OpenAudioFile(path); }), c.message) << c.name;
  }
  const ZString noise = Write("noise.raw", std::string(5000, 'n'));
  EXPECT_EQ(MessageOf([&] { LoadAudioFile(noise); }), "Unknown audio format " + noise.ToUTF8() + ".");
  EXPECT_NE(MessageOf([&] { LoadAudioFile(noise + ".wav"); }).find("could not be open"), std::string::npos);
}
