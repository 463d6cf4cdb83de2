// Writes documents. Text is escaped while it is turned into UTF-8, straight into the output buffer; other encodings are
// made from the finished document.

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/memory_stream.h"
#include "core/text/encoding.h"
#include "core/xml/xml_item.h"
#include "core/xml/xml_syntax.h"
#include "platform/utf8.h"

namespace {

constexpr int MaxIndent = 32;
constexpr int LineLength = 60;

/// The reference to write for an ASCII character, empty for most.
constexpr auto References = [] {
  std::array<std::string_view, 128> table{};
  for (const ZMarkupReference& reference : MarkupReferences) table[reference.character] = reference.text;
  return table;
}();

class Writer {
 public:
  /// `codec` is what the document is encoded with afterwards, null for UTF-8.
  Writer(ZStream& stream, ZXMLItem::Form form, const ZEncoding* codec) : stream(stream), form(form), codec(codec) {}

  void Write(std::string_view text) {
    std::memcpy(Reserve(text.size()), text.data(), text.size());
    used += text.size();
  }
  void WriteItem(const ZXMLItem& item, int depth) {
    form == ZXMLItem::Form::Indented ? WriteIndented(item, depth) : WriteCompact(item, depth);
  }
  void Flush() {
    written += static_cast<int64_t>(used);
    if (written > MaxMarkupSize) throw ZException(Translate("The document is too large."));
    if (used > 0) stream.Write(buffer.get(), static_cast<int64_t>(used));
    used = 0;
  }

 private:
  /// Room for `size` more bytes.
  char* Reserve(size_t size) {
    if (capacity - used < size) {
      Flush();
      if (capacity < size) {
        capacity = std::max<size_t>(size, 1 << 16);
        buffer.reset(new char[capacity]);
      }
    }
    return buffer.get() + used;
  }

  /// The reader must find the name again: what would end it is written as "_".
  void WriteName(const ZString& given) {
    if (given.IsEmpty()) throw ZException(Translate("XML entity cannot have empty name."));
    // Characters that the encoding lacks are left out later. That must not leave an empty name.
    const ZString name = codec ? codec->Decode(codec->Encode(given)) : given;
    char* start = Reserve(3 * static_cast<size_t>(name.Length()) + 1);
    char* out = start;
    name.Visit([&](auto units) {
      EncodeUTF8<false>(units, name.Length(), [&](uint32_t byte) {
        char character = static_cast<char>(byte);
        *out++ = ClassOf(character) == ZMarkupClass::Word ? character : '_';
      });
    });
    // A name that begins with "?" is no element's.
    if (out == start || *start == '?') *start = '_';
    used += static_cast<size_t>(std::max(out, start + 1) - start);
  }

  void WriteEscaped(const ZString& text) {
    char* start = Reserve(LongestReference * static_cast<size_t>(text.Length()));
    char* out = start;
    text.Visit([&](auto units) {
      EncodeUTF8<false>(units, text.Length(), [&](uint32_t byte) {
        if (byte < References.size() && !References[byte].empty())
          out = std::copy(References[byte].begin(), References[byte].end(), out);
        else
          *out++ = static_cast<char>(byte);
      });
    });
    used += static_cast<size_t>(out - start);
  }

  void WriteStart(const ZXMLItem& item, int depth) {
    if (depth >= MaxMarkupDepth) throw ZException(Translate("Elements are nested too deeply."));
    nodes += 1 + std::ssize(item.GetAttributes());
    if (nodes > MaxMarkupNodes) throw ZException(Translate("Too many elements and attributes."));
    Write("<");
    WriteName(item.name);
    for (const ZXMLItem::Attribute& attribute : item.GetAttributes()) {
      Write(" ");
      WriteName(attribute.name);
      Write("=\"");
      WriteEscaped(attribute.value);
      Write("\"");
    }
  }

  void WriteEnd(const ZXMLItem& item) {
    Write("</");
    WriteName(item.name);
    Write(">");
  }

  void WriteCompact(const ZXMLItem& item, int depth) {
    WriteStart(item, depth);
    if (item.GetSubItems().IsEmpty() && item.text.IsEmpty()) {
      Write("/>");
    } else {
      Write(">");
      WriteEscaped(item.text);
      for (const auto& subItem : item.GetSubItems()) WriteCompact(*subItem, depth + 1);
      WriteEnd(item);
    }
    if (form == ZXMLItem::Form::Compact && depth <= 1) Write("\n");
  }

  void WriteIndent(int depth) {
    static constexpr char tabs[] = "\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t\t";
    static_assert(sizeof tabs == MaxIndent + 2);
    Write({tabs, static_cast<size_t>(std::min(depth, MaxIndent))});
  }

  void WriteIndented(const ZXMLItem& item, int depth) {
    WriteIndent(depth);
    WriteStart(item, depth);
    if (item.GetSubItems().IsEmpty() && item.text.IsEmpty()) {
      Write("/>\n");
      return;
    }
    Write(">\n");
    if (!item.text.IsEmpty()) WriteWrapped(item.text, depth + 1);
    for (const auto& subItem : item.GetSubItems()) WriteIndented(*subItem, depth + 1);
    WriteIndent(depth);
    WriteEnd(item);
    Write("\n");
  }

  /// Lines break at the first blank behind their first 60 characters. Reading gives the blank back.
  void WriteWrapped(const ZString& text, int indent) {
    if (text.FindChar(' ') < 0) {
      WriteIndent(indent);
      WriteEscaped(text);
      Write("\n");
      return;
    }
    ZMemoryStream escaped;
    Writer writer(escaped, form, codec);
    writer.WriteEscaped(text);
    writer.Flush();
    auto bytes = escaped.GetBytes();
    std::string_view rest(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    while (!rest.empty()) {
      size_t end = 0;
      for (int characters = 0; end < rest.size() && characters < LineLength; end++) {
        auto byte = static_cast<uint8_t>(rest[end]);
        // UTF-16 units: a byte that continues a character is none, one that begins a pair is two.
        characters += byte >= 0xF0 ? 2 : (byte & 0xC0) != 0x80;
      }
      end = std::min(rest.find(' ', end), rest.size());
      WriteIndent(indent);
      Write(rest.substr(0, end));
      Write("\n");
      rest.remove_prefix(std::min(end + 1, rest.size()));
    }
  }

  ZStream& stream;
  ZXMLItem::Form form;
  const ZEncoding* codec;
  std::unique_ptr<char[]> buffer;
  size_t capacity = 0;
  size_t used = 0;
  int64_t written = 0;
  int64_t nodes = 3;  // the declaration with its attributes
};

}  // namespace

void ZXMLItem::Save(ZStream& stream, Form form, const ZString& encoding) const {
  const ZEncoding codec = ZEncoding::GetCodec(encoding);
  const bool utf8 = EqualNoCase(encoding, "utf-8") || EqualNoCase(encoding, "utf8");
  ZMemoryStream document;
  Writer writer(utf8 ? stream : document, form, utf8 ? nullptr : &codec);
  writer.Write("<?xml version=\"1.0\" encoding=\"" + encoding.ToUTF8() + "\"?>");
  if (form != Form::Bare) writer.Write("\n");
  writer.WriteItem(*this, 0);
  writer.Flush();
  if (utf8) return;
  document.Seek(0);
  std::string text = document.ReadRest();
  std::erase(text, '\0');  // it would end the text for the reader
  const std::string bytes = std::string(codec.GetHeader()) + codec.Encode(ZString::FromUTF8(text));
  stream.Write(bytes.data(), static_cast<int64_t>(bytes.size()));
}
