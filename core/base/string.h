#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class ZCharFilter;
class ZStringList;

/// The string class of the whole system: UTF-16, reference-counted, copy-on-write.
///
///     ZString name = "Gain";                 // refers to the literal, copies nothing
///     name += ZString::FromInteger(band);    // now owns its text
///     file.Write(name.ToUTF8());
///
/// Copies may live on different threads; one object belongs to one thread at a time.
/// An 8-bit character is widened by sign extension (0xE9 becomes 0xFFE9), so bytes -> text -> ToNarrow is lossless.
/// Text from outside that is not plain ASCII comes through FromUTF8 or FromWide.
class ZString {
 public:
  ZString() noexcept;
  /// Refers to `text` without copying it: for literals and other static text only. Null is the empty text.
  ZString(const char* text) noexcept;
  ZString(const ZString& other) noexcept;
  ZString(ZString&& other) noexcept;
  ZString& operator=(const ZString& other) noexcept;
  ZString& operator=(ZString&& other) noexcept;
  ~ZString();

  /// Copies 8-bit text, each byte widened by sign extension.
  static ZString FromNarrow(std::string_view text);
  static ZString FromUTF8(std::string_view text);
  static ZString FromWide(std::u16string_view text);
  static ZString FromChar(char16_t character);
  /// Radix 2 to 16. Fill characters go between the sign and the digits until digits and fill are `width` long.
  static ZString FromInteger(int64_t value, int radix = 10, int width = 0, char16_t fill = ' ');
  static ZString FromUnsigned(uint64_t value, int radix = 10, int width = 0, char16_t fill = ' ');
  /// 16 hexadecimal digits, as addresses are written.
  static ZString FromPointer(uint64_t value) { return FromUnsigned(value, 16, 16, u'0'); }
  /// 0 to 9 decimals: fixed notation. 10 and more: that many significant digits, as in all stored settings (12).
  static ZString FromDouble(double value, int decimals);
  /// As printf, cut after 8,191 bytes. Follows the host's locale: not for numbers that are stored.
  [[gnu::format(printf, 1, 2)]] static ZString FormatPrintf(const char* format, ...);

  int Length() const noexcept { return length; }
  bool IsEmpty() const noexcept { return length == 0; }
  /// Calls `function` with a pointer to the characters, which end with a 0: signed bytes or UTF-16 units.
  /// Either converts to the right char16_t. For loops over long texts.
  template <class Function>
  decltype(auto) Visit(Function&& function) const {
    return literal ? function(static_cast<const signed char*>(data)) : function(static_cast<const char16_t*>(data));
  }
  /// The character at `index`; 0 outside the text.
  char16_t operator[](int index) const noexcept {
    if (index < 0 || index >= length) return 0;
    return Visit([index](auto characters) { return static_cast<char16_t>(characters[index]); });
  }

  void Clear() noexcept;
  ZString& Append(const ZString& other);
  ZString& operator+=(const ZString& other) { return Append(other); }
  /// Appends one line feed.
  void AppendNewLine();
  /// `index` is clamped to 0..Length().
  void Insert(int index, const ZString& other);
  /// Removes up to `count` characters; nothing for an index outside the text.
  void Delete(int index, int count);
  /// Replaces the character at `index`; nothing outside the text.
  void SetAt(int index, char16_t character);

  /// At most `count` characters from `start`; empty when `start` lies outside.
  ZString Mid(int start, int count = 0x7FFFFFFF) const;
  /// Only a-z and A-Z change.
  ZString ToUpper() const;
  ZString ToLower() const;

  /// The last `character` at or before `start`, -1 without one.
  int FindLastChar(char16_t character, int start = 0x7FFFFFFF) const;
  /// The first exact `character` at or after `start`, -1 without one.
  int FindChar(char16_t character, int start = 0) const;
  /// Ignores the case of a-z only. -1 without a match and for an empty pattern.
  int FindNoCase(const ZString& pattern, int start = 0) const;
  /// Number of replacements. Inserted text is not searched again.
  int ReplaceNoCase(const ZString& pattern, const ZString& replacement);
  int ReplaceChar(char16_t character, const ZString& replacement);

  /// Appends the pieces to `list`: leading separators and an empty last piece are dropped, empty inner pieces stay.
  void Split(char16_t separator, ZStringList& list) const;
  /// As Split, but a leading separator gives an empty first piece.
  void SplitByText(const ZString& separator, ZStringList& list) const;
  /// Removes characters of code 32 and below.
  void TrimLeft();
  void Trim();
  /// Keeps only the accepted characters.
  void Filter(const ZCharFilter& filter);

  std::string ToUTF8() const;
  /// One byte a character: accented letters become their base letters, all others their low eight bits.
  std::string ToNarrow() const;
  std::string ToASCII() const { return ToNarrow(); }
  std::u16string ToWide() const;

  /// Exact comparison. CompareNoCase in core/base/string_compare.h ignores case and accents.
  friend bool operator==(const ZString& a, const ZString& b) noexcept;
  friend ZString operator+(ZString a, const ZString& b) {
    a.Append(b);
    return a;
  }

 private:
  struct Block;  // a counted buffer of UTF-16 characters

  explicit ZString(Block* block) noexcept;
  static Block* NewBlock(int64_t characters);
  Block* GetBlock() const noexcept;
  void Release() noexcept;
  /// Unshares the buffer, makes room for `characters`, and returns a pointer to the characters.
  char16_t* Reserve(int64_t characters);
  void SetLength(int characters) noexcept;
  /// Builds a string through `fill`, which gets room for `characters` and returns the end of what it wrote.
  template <class Fill>
  static ZString Make(int64_t characters, Fill&& fill);
  /// Replaces every match of `find`, which returns the index of the next match at or after an index, or -1.
  template <class Find>
  int Replace(Find&& find, int matchLength, const ZString& replacement);

  const void* data;  // bytes of a literal, or the characters of a block; a 0 follows them
  int length;
  bool literal;
};
