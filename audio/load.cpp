#include "audio/load.h"

#include "audio/formats.h"
#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/file_stream.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"

namespace {

using Opener = std::unique_ptr<ZAudioReader> (*)(std::unique_ptr<ZStream>);

Opener FindOpener(const ZString& extension) {
  if (EqualNoCase(extension, "mp3")) return OpenMpeg;
  if (EqualNoCase(extension, "flac")) return OpenFlac;
  if (EqualNoCase(extension, "wav")) return OpenWav;
  if (CompareNoCase(extension, 0, "aif", 0, 3) == 0) return OpenAiff;
  if (EqualNoCase(extension, "zaf")) return OpenZaf;
  return nullptr;
}

/// A file that seems to end when a reader has searched long enough for the beginning of its sound. Without that, a film
/// or gigabytes of zeros would be read to their end.
class SearchedFile final : public ZStream {
 public:
  explicit SearchedFile(const ZString& path) : file(path, ZStdFileStream::Mode::Read) {}

  int64_t Read(void* data, int64_t count) override {
    constexpr int64_t LongestSearch = 1 << 26;  // bytes; longer than the pictures before any song
    if (!isFound && searched > LongestSearch) return 0;
    const int64_t done = file.Read(data, count);
    searched += done;
    return done;
  }
  void Seek(int64_t offset, ZSeekOrigin origin) override { file.Seek(offset, origin); }
  int64_t GetPosition() override { return file.GetPosition(); }
  int64_t GetSize() override { return file.GetSize(); }

  bool isFound = false;

 private:
  ZStdFileStream file;
  int64_t searched = 0;
};

/// What `use` makes of the reader that the extension names, else of the first one that doesn't fail.
template <class Use>
auto WithReader(const ZString& path, Use use) {
  auto open = [&](Opener opener) {
    auto owned = std::make_unique<SearchedFile>(path);
    SearchedFile& file = *owned;
    std::unique_ptr<ZAudioReader> reader = opener(std::move(owned));
    file.isFound = true;  // the reader keeps the file
    return use(std::move(reader));
  };
  if (Opener opener = FindOpener(GetFileExtension(path))) return open(opener);
  for (Opener opener : {OpenWav, OpenAiff, OpenZaf, OpenFlac, OpenMpeg}) {
    try {
      return open(opener);
    } catch (const ZException&) {
    }
  }
  throw ZException(Format(Translate("Unknown audio format {0}."), path));
}

void RequireSound(int64_t length) {
  if (length < 1) throw ZException("Empty audio file.");
}

}  // namespace

std::unique_ptr<ZAudioReader> OpenAudioFile(const ZString& path) {
  auto reader = WithReader(path, [](std::unique_ptr<ZAudioReader> reader) { return reader; });
  RequireSound(reader->GetFormat().length);
  return reader;
}

ZAudioData LoadAudioFile(const ZString& path) {
  ZAudioData data = WithReader(path, [](std::unique_ptr<ZAudioReader> reader) { return ReadWhole(*reader); });
  RequireSound(data.GetLength());
  return data;
}
