#include "core/io/file_stream.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>
#include <random>

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "platform/directory.h"
#include "platform/file.h"

struct ZStdFileStream::Buffer {
  File file;
  int64_t start = 0;     // where the buffer lies in the file
  int64_t fill = 0;      // bytes in it
  int64_t offset = 0;    // the stream's position in it
  bool changed = false;  // the bytes wait to be written, and the position is behind them
  std::array<uint8_t, 1 << 14> bytes;

  int64_t Position() const { return start + offset; }
  void MoveTo(int64_t position) {
    start = position;
    fill = offset = 0;
  }
};

namespace {

[[noreturn]] void Throw(const char* message, const ZString& path, ZErrorCode code = ZErrorCode::StreamData) {
  throw ZException(Format(Translate(message), path), code);
}
[[noreturn]] void ThrowWriting(const ZString& path) {
  Throw("Error writing to file \"{0}\". Probably disk full.", path);
}
[[noreturn]] void ThrowCreating(const ZString& path) {
  Throw("File \"{0}\" could not be created. Make sure there is no write-protected file already existing.", path,
        ZErrorCode::CannotOpen);
}

}  // namespace

ZStdFileStream::ZStdFileStream() = default;
ZStdFileStream::ZStdFileStream(const ZString& path, Mode mode) {
  Open(path, mode);
}

ZStdFileStream::~ZStdFileStream() {
  try {
    Close();
  } catch (const ZException&) {
  }
}

void ZStdFileStream::Open(const ZString& newPath, Mode mode) {
  Close();
  if (!newPath.IsEmpty()) path = newPath;
  OpenFile(PathToSystem(path), mode);
}

void ZStdFileStream::OpenFile(const std::string& systemPath, Mode mode) {
  auto opened = std::make_unique<Buffer>();
  const File::Mode how = mode == Mode::Create ? File::Mode::Create
                         : mode == Mode::Read ? File::Mode::Read
                                              : File::Mode::ReadWrite;
  if (opened->file.Open(systemPath, how))
    buffer = std::move(opened);
  else if (mode == Mode::Create)
    ThrowCreating(path);
  else
    Throw("File \"{0}\" could not be open. Make sure it exists.", path, ZErrorCode::CannotOpen);
}

void ZStdFileStream::Close() {
  if (!buffer) return;
  auto closing = std::move(buffer);
  bool written = !closing->changed ||
                 (closing->file.Seek(closing->start) && closing->file.Write(closing->bytes.data(), closing->fill));
  if (!closing->file.Close() || !written) ThrowWriting(path);
}

ZStdFileStream::Buffer& ZStdFileStream::GetBuffer() {
  if (!buffer) throw ZException(Translate("File stream is not initialized."), ZErrorCode::NotOpen);
  return *buffer;
}

void ZStdFileStream::WriteBuffer() {
  Buffer& b = GetBuffer();
  if (!b.changed) return;
  // After a failure the bytes stay, so that Close fails too.
  if (!b.file.Seek(b.start) || !b.file.Write(b.bytes.data(), b.fill)) ThrowWriting(path);
  b.MoveTo(b.Position());
  b.changed = false;
}

void ZStdFileStream::Write(const void* data, int64_t count) {
  Buffer& b = GetBuffer();
  if (count < 1) return;
  auto capacity = static_cast<int64_t>(b.bytes.size());
  if (!b.changed) b.MoveTo(b.Position());
  if (b.fill + count > capacity) WriteBuffer();
  if (count > capacity) {
    if (!b.file.Seek(b.start) || !b.file.Write(data, count)) ThrowWriting(path);
    b.MoveTo(b.start + count);
    return;
  }
  std::memcpy(b.bytes.data() + b.fill, data, static_cast<size_t>(count));
  b.fill += count;
  b.offset = b.fill;
  b.changed = true;
}

int64_t ZStdFileStream::Read(void* data, int64_t count) {
  WriteBuffer();
  Buffer& b = *buffer;
  auto target = static_cast<uint8_t*>(data);
  int64_t done = 0;
  while (done < count) {
    if (b.offset == b.fill) {
      b.MoveTo(b.Position());
      int64_t received = b.file.Seek(b.start) ? b.file.Read(b.bytes.data(), b.bytes.size()) : -1;
      if (received < 0) Throw("Error reading from file \"{0}\".", path);
      if (received == 0) break;
      b.fill = received;
    }
    int64_t part = std::min(count - done, b.fill - b.offset);
    std::memcpy(target + done, b.bytes.data() + b.offset, static_cast<size_t>(part));
    b.offset += part;
    done += part;
  }
  return done;
}

void ZStdFileStream::Seek(int64_t offset, ZSeekOrigin origin) {
  Buffer& b = GetBuffer();
  int64_t from = origin == ZSeekOrigin::Begin ? 0 : origin == ZSeekOrigin::Current ? b.Position() : GetSize();
  int64_t position;
  if (__builtin_add_overflow(from, offset, &position) || position < 0)
    throw ZException(Translate("Could not perform file seek."), ZErrorCode::StreamData);
  if (!b.changed && position >= b.start && position <= b.start + b.fill) {
    b.offset = position - b.start;
    return;
  }
  WriteBuffer();
  b.MoveTo(position);
}

int64_t ZStdFileStream::GetPosition() {
  return GetBuffer().Position();
}

int64_t ZStdFileStream::GetSize() {
  Buffer& b = GetBuffer();
  int64_t size = b.file.GetSize();
  return b.changed ? std::max(size, b.Position()) : size;
}

bool ZStdFileStream::IsEnd() {
  return GetPosition() >= GetSize();
}
void ZStdFileStream::Flush() {
  WriteBuffer();
}
bool ZStdFileStream::IsOpen() {
  return buffer != nullptr;
}

void ZStdFileStream::Truncate() {
  WriteBuffer();
  int64_t position = buffer->Position();
  if (!buffer->file.Truncate(position)) ThrowWriting(path);
  buffer->MoveTo(position);
}

void ZStdFileStream::Sync() {
  WriteBuffer();
  if (!buffer->file.Sync()) ThrowWriting(path);
}

ZFileReplacement::ZFileReplacement(const ZString& path, bool isOnlyWriter)
    : path(FollowLink(PathToSystem(path))) {  // a link stays a link
  if (path.IsEmpty()) ThrowCreating(path);
  // Beside the old file, under a name that nobody else makes at the same time.
  std::filesystem::path newPath = this->path;
  std::string name = "~";
  name += isOnlyWriter ? newPath.filename().string() : std::to_string(std::random_device()());
  newPath.replace_filename(name + ".tmp");
  stream.path = path;
  auto opened = std::make_unique<ZStdFileStream::Buffer>();
  if (!opened->file.OpenUnseen(newPath)) {
    (void)DeleteFile(newPath);  // of a killed process, or a link, which would be followed
    if (!opened->file.Open(newPath, File::Mode::CreateNew)) ThrowCreating(path);
  }
  stream.buffer = std::move(opened);
  temporaryPath = std::move(newPath);
}

ZFileReplacement::~ZFileReplacement() {
  stream.buffer.reset();  // without closing it, which would give the new file its name
  if (!temporaryPath.empty()) (void)DeleteFile(temporaryPath);
}

void ZFileReplacement::Finish() {
  if (!stream.IsOpen()) return;
  stream.Sync();
  stream.Close();
}

void ZFileReplacement::Commit() {
  Finish();
  Replace(true);
}

void ZFileReplacement::CommitWithoutSync() {
  stream.Close();
  Replace(false);
}

void ZFileReplacement::Replace(bool sync) {
  if (!ReplaceFile(temporaryPath, path, sync)) ThrowCreating(stream.GetPath());
  temporaryPath.clear();
}

void KeepDamagedFile(const ZString& path) {
  const ZString name = RemoveFileExtension(path), extension = path.Mid(name.Length());
  ZString kept;
  for (int number = 1; kept.IsEmpty() || ZFile::PathExists(kept); number++)
    kept = Format("{0} damaged {1}{2}", name, number, extension);
  ZFile::Rename(path, kept);
}
