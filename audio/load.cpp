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

/// What `use` makes of the reader that the extension names, else of the first one that doesn't fail.
template <class Use>
auto WithReader(const ZString& path, Use use) {
  auto open = [&](Opener opener) {
    return use(opener(std::make_unique<ZStdFileStream>(path, ZStdFileStream::Mode::Read)));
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
