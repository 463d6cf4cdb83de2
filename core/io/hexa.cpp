#include "core/io/hexa.h"

#include <algorithm>
#include <array>

#include "core/base/exception.h"
#include "core/io/memory_stream.h"
#include "core/io/zlib_stream.h"
#include "core/text/number_text.h"

namespace {

constexpr char Digits[] = "0123456789ABCDEF";

/// The text's bytes. An odd last digit is no byte.
std::vector<uint8_t> BytesOf(const ZString& text) {
  std::string digits = text.ToUTF8();
  std::vector<uint8_t> bytes(digits.size() / 2);
  for (size_t i = 0; i < bytes.size(); i++)
    bytes[i] = static_cast<uint8_t>(HexDigitValue(digits[2 * i]) << 4 | HexDigitValue(digits[2 * i + 1]));
  return bytes;
}

}  // namespace

ZString EncodeHexFromStream(ZStream& source, bool compress) {
  ZMemoryStream digits;
  ZHexaStream hexa(digits);
  source.Seek(0);
  if (compress) {
    ZZLibStream compressor;
    compressor.OpenForWriting(hexa);
    source.CopyTo(compressor);
    compressor.Finish();
  } else {
    source.CopyTo(hexa);
  }
  auto bytes = digits.GetBytes();
  return ZString::FromUTF8({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

ZString EncodeHex(std::span<const uint8_t> bytes, bool compress) {
  ZMemoryStream source;
  source.SetData(bytes.data(), static_cast<int64_t>(bytes.size()));
  return EncodeHexFromStream(source, compress);
}

void DecodeHexToStream(const ZString& text, ZStream& target, bool decompress) {
  ZMemoryStream decoded(ZByteBuffer(BytesOf(text)));
  if (decompress) {
    ZZLibStream inflater;
    inflater.OpenForReading(decoded);
    ZMemoryStream inflated;
    inflater.CopyTo(inflated);
    decoded.SetBuffer(inflated.GetBuffer());
  }
  int64_t start = target.GetPosition();
  target.Write(decoded.GetBytes().data(), decoded.GetSize());
  target.Seek(start);
}

void DecodeHexToMemory(const ZString& text, std::span<uint8_t> target, bool decompress) {
  ZMemoryStream decoded(ZByteBuffer(BytesOf(text)));
  auto size = static_cast<int64_t>(target.size());
  if (!decompress) {
    decoded.Read(target.data(), size);
    return;
  }
  ZZLibStream inflater;
  inflater.OpenForReading(decoded);
  if (inflater.Read(target.data(), size) < size) throw ZException("Value doesn't have correct format.");
}

void ZHexaStream::Write(const void* data, int64_t count) {
  auto bytes = static_cast<const uint8_t*>(data);
  std::array<char, 4096> digits;
  while (count > 0) {
    int64_t part = std::min<int64_t>(count, digits.size() / 2);
    for (int64_t i = 0; i < part; i++) {
      digits[2 * i] = Digits[bytes[i] >> 4];
      digits[2 * i + 1] = Digits[bytes[i] & 15];
    }
    target->Write(digits.data(), 2 * part);
    bytes += part;
    count -= part;
  }
}

int64_t ZHexaStream::Read(void* data, int64_t count) {
  auto bytes = static_cast<uint8_t*>(data);
  std::array<char, 4096> digits;
  int64_t delivered = 0;
  while (delivered < count) {
    int64_t missing = 2 * (count - delivered) - (pendingDigit >= 0);
    int64_t received = target->Read(digits.data(), std::min<int64_t>(missing, digits.size()));
    if (received < 1) break;
    for (int64_t i = 0; i < received; i++) {
      int digit = HexDigitValue(digits[i]);
      if (pendingDigit < 0) {
        pendingDigit = digit;
      } else {
        bytes[delivered++] = static_cast<uint8_t>(pendingDigit << 4 | digit);
        pendingDigit = -1;
      }
    }
  }
  return delivered;
}

void ZHexaStream::Seek(int64_t offset, ZSeekOrigin origin) {
  target->Seek(offset, origin);
  pendingDigit = -1;
}
