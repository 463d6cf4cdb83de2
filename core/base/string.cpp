#include "core/base/string.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <charconv>
#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "core/base/char_filter.h"
#include "core/base/exception.h"
#include "core/base/list.h"
#include "core/base/string_compare.h"
#include "platform/utf8.h"

namespace {

constexpr char EmptyText[] = "";

constexpr char16_t Lower(char16_t c) {
  return c >= u'A' && c <= u'Z' ? c + 32 : c;
}
constexpr char16_t Upper(char16_t c) {
  return c >= u'a' && c <= u'z' ? c - 32 : c;
}
constexpr bool IsBlank(char16_t c) {
  return c <= 32;
}

[[noreturn]] void ThrowOutOfMemory() {
  throw ZException(Translate("Out of memory."));
}

template <class Unsigned>
ZString NumberText(Unsigned magnitude, bool negative, int radix, int width, char16_t fill) {
  char digits[64];
  const char* end = std::to_chars(digits, digits + sizeof digits, magnitude, std::clamp(radix, 2, 16)).ptr;
  std::u16string text;
  if (negative) text += u'-';
  const int count = static_cast<int>(end - digits);
  if (width > count) text.append(width - count, fill);
  for (const char* digit = digits; digit < end; digit++) text += Upper(*digit);
  return ZString::FromWide(text);
}

}  // namespace

struct ZString::Block {
  std::atomic<int32_t> holders;
  int32_t capacity;  // characters, without the final 0

  char16_t* Characters() { return reinterpret_cast<char16_t*>(this + 1); }
};

ZString::Block* ZString::NewBlock(int64_t characters) {
  if (characters > INT_MAX / 4) ThrowOutOfMemory();
  // Blocks have sizes of powers of two, so that texts grow by appending at a low cost.
  const size_t bytes = std::bit_ceil(sizeof(Block) + 2 * static_cast<size_t>(characters + 1));
  void* memory = std::malloc(bytes);
  if (!memory) ThrowOutOfMemory();
  return new (memory) Block{1, static_cast<int32_t>((bytes - sizeof(Block)) / 2 - 1)};
}

ZString::Block* ZString::GetBlock() const noexcept {
  return static_cast<Block*>(const_cast<void*>(data)) - 1;
}

void ZString::Release() noexcept {
  if (literal) return;
  Block* block = GetBlock();
  if (block->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) std::free(block);
}

char16_t* ZString::Reserve(int64_t characters) {
  if (!literal && GetBlock()->capacity >= characters && GetBlock()->holders.load(std::memory_order_acquire) == 1)
    return GetBlock()->Characters();
  Block* block = NewBlock(std::max<int64_t>(characters, length));
  Visit([&](auto source) { std::copy_n(source, length + 1, block->Characters()); });
  Release();
  data = block->Characters();
  literal = false;
  return block->Characters();
}

void ZString::SetLength(int characters) noexcept {
  length = characters;
  GetBlock()->Characters()[characters] = 0;
}

template <class Fill>
ZString ZString::Make(int64_t characters, Fill&& fill) {
  if (characters <= 0) return {};
  ZString result(NewBlock(characters));
  char16_t* start = result.GetBlock()->Characters();
  result.SetLength(static_cast<int>(fill(start) - start));
  return result;
}

ZString::ZString() noexcept : data(EmptyText), length(0), literal(true) {}

ZString::ZString(const char* text) noexcept
    : data(text ? text : EmptyText), length(text ? static_cast<int>(std::strlen(text)) : 0), literal(true) {}

ZString::ZString(Block* block) noexcept : data(block->Characters()), length(0), literal(false) {}

ZString::ZString(const ZString& other) noexcept : data(other.data), length(other.length), literal(other.literal) {
  if (!literal) GetBlock()->holders.fetch_add(1, std::memory_order_relaxed);
}

ZString::ZString(ZString&& other) noexcept : ZString() {
  *this = std::move(other);
}

ZString& ZString::operator=(const ZString& other) noexcept {
  return *this = ZString(other);
}

ZString& ZString::operator=(ZString&& other) noexcept {
  std::swap(data, other.data);
  std::swap(length, other.length);
  std::swap(literal, other.literal);
  return *this;
}

ZString::~ZString() {
  Release();
}

ZString ZString::FromNarrow(std::string_view text) {
  return Make(text.size(), [&](char16_t* out) {
    return std::transform(text.begin(), text.end(), out, [](char c) { return static_cast<signed char>(c); });
  });
}

ZString ZString::FromUTF8(std::string_view text) {
  return Make(text.size(), [&](char16_t* out) {
    ZUTF8Decoder decoder;
    for (const char byte : text) decoder.Feed(byte, [&out](char16_t c) { *out++ = c; });
    return out;
  });
}

ZString ZString::FromWide(std::u16string_view text) {
  return Make(text.size(), [&](char16_t* out) { return std::copy(text.begin(), text.end(), out); });
}

ZString ZString::FromChar(char16_t character) {
  return character ? FromWide({&character, 1}) : ZString();
}

ZString ZString::FormatPrintf(const char* format, ...) {
  char buffer[8192];
  va_list arguments;
  va_start(arguments, format);
  const int length = std::vsnprintf(buffer, sizeof buffer, format, arguments);
  va_end(arguments);
  return length < 0 ? ZString() : FromNarrow(buffer);
}

ZString ZString::FromInteger(int64_t value, int radix, int width, char16_t fill) {
  const uint64_t magnitude = value < 0 ? -static_cast<uint64_t>(value) : value;
  return NumberText(magnitude, value < 0, radix, width, fill);
}

ZString ZString::FromUnsigned(uint64_t value, int radix, int width, char16_t fill) {
  return NumberText(value, false, radix, width, fill);
}

ZString ZString::FromDouble(double value, int decimals) {
  // Room for the largest number with nine decimals.
  char text[512];
  const auto format = decimals < 10 ? std::chars_format::fixed : std::chars_format::general;
  const auto end = std::to_chars(text, text + sizeof text, value, format, std::clamp(decimals, 0, 99)).ptr;
  return FromNarrow({text, static_cast<size_t>(end - text)});
}

void ZString::Clear() noexcept {
  *this = ZString();
}

ZString& ZString::Append(const ZString& other) {
  if (length == 0) return *this = other;
  Insert(length, other);
  return *this;
}

void ZString::AppendNewLine() {
  Append("\n");
}

void ZString::Insert(int index, const ZString& other) {
  if (&other == this) return Insert(index, ZString(other));
  if (other.length == 0) return;
  index = std::clamp(index, 0, length);
  char16_t* characters = Reserve(int64_t{length} + other.length);
  std::copy_backward(characters + index, characters + length, characters + length + other.length);
  other.Visit([&](auto source) { std::copy_n(source, other.length, characters + index); });
  SetLength(length + other.length);
}

void ZString::Delete(int index, int count) {
  if (index < 0 || index >= length || count <= 0) return;
  count = std::min(count, length - index);
  char16_t* characters = Reserve(length);
  std::copy(characters + index + count, characters + length, characters + index);
  SetLength(length - count);
}

void ZString::SetAt(int index, char16_t character) {
  if (index >= 0 && index < length) Reserve(length)[index] = character;
}

ZString ZString::Mid(int start, int count) const {
  if (start < 0 || start >= length || count <= 0) return {};
  count = std::min(count, length - start);
  if (count == length) return *this;
  return Visit([&](auto characters) {
    return Make(count, [&](char16_t* out) { return std::copy_n(characters + start, count, out); });
  });
}

ZString ZString::ToUpper() const {
  return Visit([&](auto characters) {
    return Make(length, [&](char16_t* out) { return std::transform(characters, characters + length, out, Upper); });
  });
}

ZString ZString::ToLower() const {
  return Visit([&](auto characters) {
    return Make(length, [&](char16_t* out) { return std::transform(characters, characters + length, out, Lower); });
  });
}

int ZString::FindLastChar(char16_t character, int start) const {
  return Visit([&](auto characters) {
    for (int i = std::min(start, length - 1); i >= 0; i--)
      if (static_cast<char16_t>(characters[i]) == character) return i;
    return -1;
  });
}

int ZString::FindChar(char16_t character, int start) const {
  return Visit([&](auto characters) {
    for (int i = std::max(start, 0); i < length; i++)
      if (static_cast<char16_t>(characters[i]) == character) return i;
    return -1;
  });
}

int ZString::FindNoCase(const ZString& pattern, int start) const {
  if (pattern.length == 0) return -1;
  const auto equal = [](char16_t a, char16_t b) { return Lower(a) == Lower(b); };
  return Visit([&](auto text) {
    return pattern.Visit([&](auto wanted) {
      for (int i = std::max(start, 0); i <= length - pattern.length; i++)
        if (std::equal(wanted, wanted + pattern.length, text + i, equal)) return i;
      return -1;
    });
  });
}

template <class Find>
int ZString::Replace(Find&& find, int matchLength, const ZString& replacement) {
  int count = 0, start = 0;
  ZString result;
  for (int match; (match = find(start)) >= 0; start = match + matchLength) {
    result += Mid(start, match - start);
    result += replacement;
    count++;
  }
  if (count > 0) *this = std::move(result += Mid(start));
  return count;
}

int ZString::ReplaceNoCase(const ZString& pattern, const ZString& replacement) {
  return Replace([&](int start) { return FindNoCase(pattern, start); }, pattern.length, replacement);
}

int ZString::ReplaceChar(char16_t character, const ZString& replacement) {
  return Replace([&](int start) { return FindChar(character, start); }, 1, replacement);
}

void ZString::Split(char16_t separator, ZStringList& list) const {
  int start = 0;
  while (start < length && (*this)[start] == separator) start++;
  while (start < length) {
    int end = FindChar(separator, start);
    if (end < 0) end = length;
    list.Add(Mid(start, end - start));
    start = end + 1;
  }
}

void ZString::SplitByText(const ZString& separator, ZStringList& list) const {
  for (int start = 0; start < length;) {
    int end = FindNoCase(separator, start);
    if (end < 0) end = length;
    list.Add(Mid(start, end - start));
    start = end + separator.length;
  }
}

void ZString::TrimLeft() {
  int start = 0;
  while (start < length && IsBlank((*this)[start])) start++;
  if (start > 0) *this = Mid(start);
}

void ZString::Trim() {
  int end = length;
  while (end > 0 && IsBlank((*this)[end - 1])) end--;
  if (end < length) *this = Mid(0, end);
  TrimLeft();
}

void ZString::Filter(const ZCharFilter& filter) {
  *this = Visit([&](auto characters) {
    return Make(length, [&](char16_t* out) {
      return std::copy_if(characters, characters + length, out, [&](char16_t c) { return filter.Accept(c); });
    });
  });
}

std::string ZString::ToUTF8() const {
  std::string result;
  result.reserve(length);
  Visit([&](auto characters) {
    EncodeUTF8(characters, length, [&result](uint32_t byte) { result += static_cast<char>(byte); });
  });
  return result;
}

std::string ZString::ToNarrow() const {
  std::string result(length, '\0');
  Visit([&](auto characters) {
    std::transform(characters, characters + length, result.begin(),
                   [](char16_t c) { return static_cast<char>(GetBaseLetter(c)); });
  });
  return result;
}

std::u16string ZString::ToWide() const {
  return Visit([&](auto characters) { return std::u16string(characters, characters + length); });
}

bool operator==(const ZString& a, const ZString& b) noexcept {
  if (a.length != b.length) return false;
  if (a.data == b.data && a.literal == b.literal) return true;
  return a.Visit([&](auto left) {
    return b.Visit([&](auto right) {
      return std::equal(left, left + a.length, right, [](char16_t x, char16_t y) { return x == y; });
    });
  });
}
