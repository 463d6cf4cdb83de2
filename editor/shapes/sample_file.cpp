#include "editor/shapes/sample_file.h"

#include "audio/load.h"
#include "core/base/exception.h"
#include "core/threads/worker.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/progress_window.h"
#include "gui/files/choose_file.h"
#include "platform/limited_wait.h"

namespace {

using Sound = ZSignalGenerator::Sound;

/// The generator keeps the sound, and a file of a few kilobytes may hold days of silence.
void CheckLength(int64_t samples) {
  constexpr int64_t Longest = 1 << 28;  // an hour and a half, which is a gigabyte
  if (samples > Longest) throw ZException(Translate("Out of memory."));
}

std::shared_ptr<const Sound> ReadFirstChannel(const ZString& path, ZJobProgress& progress) {
  constexpr int BlockSize = 16384;
  const auto reader = OpenAudioFile(path);
  const ZAudioFormat format = reader->GetFormat();
  CheckLength(format.length);
  std::vector<float> block(static_cast<size_t>(format.channelCount) * BlockSize);
  std::array<float*, ZAudioFormat::MaxChannels> channels{};
  for (int i = 0; i < format.channelCount; i++) channels[i] = &block[i * BlockSize];

  Sound sound{.sampleRate = format.sampleRate};
  while (const int count = reader->Read(channels.data(), BlockSize)) {
    CheckLength(std::ssize(sound.samples) + count);
    sound.samples.insert(sound.samples.end(), block.begin(), block.begin() + count);
    progress.SetProgress(double(sound.samples.size()) / double(std::max<int64_t>(format.length, 1)));
  }
  if (sound.samples.empty()) throw ZException(Translate("Specified sample is empty"));
  return std::make_shared<Sound>(std::move(sound));
}

/// The file may lie on a disk that never answers, and the host must not wait for it.
struct LeaveWorker {
  void operator()(ZWorker* worker) const {
    constexpr int Patience = 20;  // ms; a job that reads notices at once that nobody wants it any more
    try {
      RunWithin(Patience, [worker] { delete worker; });
    } catch (const std::system_error&) {  // there is no thread to be had
      delete worker;
    }
  }
};

}  // namespace

std::optional<SampleFile> LoadSampleFile(ZControl& owner, const ZString& path) {
  const ZControlRef<> alive = &owner;
  const std::unique_ptr<ZWorker, LeaveWorker> worker(new ZWorker);
  ZProgressWindow progress(Translate("Loading..."), &owner);
  const auto sound =
      progress.RunJobForResult(*worker, [path](ZJobProgress& job) { return ReadFirstChannel(path, job); });
  if (!sound || !alive) return std::nullopt;
  return SampleFile{path, *sound};
}

void ChooseSampleFile(ZControl& owner, const ZString& title, std::function<void(const SampleFile& file)> onLoaded) {
  const auto load = [&owner, onLoaded = std::move(onLoaded)](const ZString& path) {
    const ZControlRef<> alive = &owner;
    try {
      if (const auto file = LoadSampleFile(owner, path)) onLoaded(*file);
    } catch (const ZException& error) {
      if (alive) ZMessageDialogWindow::ShowError(error.message, &owner);
    }
  };
  ChooseFile(owner, "AudioFileAnalysis", ZFileMode::Load, title, Translate("Audio files"), CommonAudioFileExtensions,
             load);
}
