// Works on the bytes of the document: all that is markup is ASCII. Line ends are blanks like others, but inside quoted
// values of a document they are nothing.

#include "core/xml/xml_parser.h"

#include <algorithm>
#include <cstring>
#include <functional>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/text/encoding.h"
#include "core/xml/xml_syntax.h"
#include "platform/utf8.h"

namespace {

// Never returns, so callers carry on as if the checked condition holds. The two halves are
// translated apart and then joined.
[[noreturn]] void Fail(const char* reason) {
  throw ZException(Translate("Invalid file contents. ") + Translate(reason), ZErrorCode::StreamData);
}

bool IsBlank(char byte) {
  return ClassOf(byte) == ZMarkupClass::Blank;
}
bool IsLineEnd(char byte) {
  return byte == '\n' || byte == '\r' || byte == 0;
}

// Bit 0x20 alone separates the cases of an ASCII letter. The range check keeps pairs such as "@"
// and "`" different, which also differ in just that bit. Lengths must match too, so a reference
// cut off by the end of the text is not recognized.
bool EqualASCIINoCase(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) {
    return x == y || ((x ^ y) == 0x20 && (x | 0x20) >= 'a' && (x | 0x20) <= 'z');
  });
}

/// A document in another encoding as UTF-8. Characters that stand for raw bytes in file names stay characters.
std::string Recode(const ZEncoding& codec, std::string_view document) {
  const ZString text = codec.Decode(document);
  std::string bytes;
  text.Visit([&](auto units) {
    EncodeUTF8<false>(units, text.Length(), [&](uint32_t byte) { bytes += static_cast<char>(byte); });
  });
  return bytes;
}

/// Replaces the references. The text of a replacement is not searched again.
void DecodeReferences(std::string& text) {
  // Works in place: every reference shrinks to one byte, so `to` never overtakes `from`.
  // "a&amp;lt;b" becomes "a&lt;b" and stays that way, as reading goes on behind the replaced
  // reference. Without "&" both positions are npos, and neither the loop nor the resize runs.
  size_t from = text.find('&');
  size_t to = from;
  while (from < text.size()) {
    char character = text[from];
    size_t length = 1;
    if (character == '&')
      for (const ZMarkupReference& reference : MarkupReferences)
        if (EqualASCIINoCase(std::string_view(text).substr(from, reference.text.size()), reference.text)) {
          character = reference.character;
          length = reference.text.size();
          break;
        }
    text[to++] = character;
    from += length;
  }
  if (to < text.size()) text.resize(to);
}

}  // namespace

// A byte-order mark settles the encoding, and a declaration is then ignored. Without one the bytes
// count as UTF-8 until a declaration switches them.
bool ZMarkupParser::ParseDocument(std::string bytes) {
  lines = true;
  encodingKnown = true;
  std::string_view document = bytes;
  if (document.starts_with("\xFF\xFE")) {
    bytes = Recode(ZEncoding::GetCodec("utf-16"), document.substr(2));
    document = bytes;
  } else if (document.starts_with("\xEF\xBB\xBF")) {
    document.remove_prefix(3);
  } else {
    encodingKnown = false;
  }
  const bool found = Parse(document);
  // Must run before returning: `next` and `end` point into `bytes` or `recoded`, and `bytes` dies
  // with this call.
  hasRest = FindRest();
  return found;
}

bool ZMarkupParser::FindRest() {
  std::string_view rest(next, end);
  const auto skipBlanks = [&] {
    while (!rest.empty() && static_cast<uint8_t>(rest.front()) <= ' ') rest.remove_prefix(1);
  };
  for (skipBlanks(); rest.starts_with("<!--"); skipBlanks()) {
    const size_t comment = rest.find("-->");
    // A comment that is cut off holds nothing that could be lost, so it is no rest.
    if (comment == rest.npos) return false;
    rest.remove_prefix(comment + 3);
  }
  return !rest.empty();
}

bool ZMarkupParser::ParseText(std::string_view utf8) {
  lines = false;
  encodingKnown = true;
  return Parse(utf8);
}

bool ZMarkupParser::Parse(std::string_view input) {
  next = input.data();
  end = next + input.size();
  // The cached tokens are views into the previous input, which may be gone by now.
  names.fill({});
  nodes = 0;
  bool found = false;
  for (;;) {
    ZString text;
    bool tagFollows = ReadText(text);
    if (!text.IsEmpty() && OnText(text)) return found;
    if (!tagFollows) return found;
    found = true;
    // "?" is a word character, so "<?xml" arrives as a start tag. After another special character,
    // as in "<=b>", that character is dropped and "b>" is read as text.
    switch (ReadSpecial()) {
      case 0:
        if (ReadStartTag()) return true;
        break;
      case '/':
        if (ReadEndTag()) return true;
        break;
      case '!':
        ReadDeclaration();
        break;
      default:
        break;
    }
  }
}

// For <a x="1"/> the handler is called twice: first with x and `closing` false, then without
// attributes and `closing` true. The second call is left out when the first one ends the parsing.
// Instructions such as "?xml" never reach the handler.
bool ZMarkupParser::ReadStartTag() {
  std::string_view token = ReadToken();
  if (token.empty()) Fail("No element name found.");
  const ZString name = GetName(token);
  bool instruction = token.front() == '?';
  attributes.clear();
  CountNode();
  bool closing = false;
  for (;;) {
    SkipBlanks();
    if (next != end && ClassOf(*next) == ZMarkupClass::Special) {
      char special = *next++;
      if (special == '>') break;
      if (special != '/') Fail("Special character found where attribute expected.");
      if (ReadSpecial() != '>') Fail("Invalid element finishing sequence.");
      SortAttributes();
      if (!instruction && OnElement(name, attributes, false)) return true;
      // The handler may have moved the strings out, and the closing call must not see the remains.
      attributes.clear();
      closing = true;
      break;
    }
    std::string_view attribute = ReadToken();
    // The "?" stands alone only behind a blank or a quoted value. Behind an unquoted one it
    // becomes part of the value, and the ">" alone ends the tag.
    if (attribute == "?") {
      if (ReadSpecial() != '>') Fail("Invalid special element sequence.");
      closing = true;
      break;
    }
    SkipBlanks();
    // A document that ends inside a tag also fails here, since the token is empty and no "=" can
    // follow.
    if (next == end || *next != '=') Fail("Invalid character found where attribute expected.");
    next++;
    // Any other special character here is dropped.
    ZString value = Decode(ReadSpecial() == '"' ? ReadQuoted() : ReadToken());
    CountNode();
    attributes.push_back({GetName(attribute), std::move(value)});
  }
  SortAttributes();
  if (!instruction) return OnElement(name, attributes, closing);
  // After sorting, the later of two encoding attributes is found first and wins.
  for (const ZXMLItem::Attribute& attribute : attributes)
    if (EqualNoCase(attribute.name, "encoding")) {
      SwitchEncoding(attribute.value);
      break;
    }
  return false;
}

// Instructions count too: a declaration with version and encoding makes 3, the number the writer
// starts from. Counting comes before storing, so the limit also bounds the memory.
void ZMarkupParser::CountNode() {
  if (++nodes > MaxMarkupNodes) Fail("Too many elements and attributes.");
}

/// Of equal names the later one comes first.
void ZMarkupParser::SortAttributes() {
  const auto isBefore = [](const auto& a, const auto& b) { return CompareNoCase(a.name, b.name) < 0; };
  // Written documents have them in order already.
  if (std::ranges::adjacent_find(attributes, std::not_fn(isBefore)) == attributes.end()) return;
  // Reversing first lets the stable sort put later duplicates in front: a=1 b=2 a=3 turns into a=3
  // b=2 a=1, then a=3 a=1 b=2.
  std::ranges::reverse(attributes);
  std::ranges::stable_sort(attributes, isBefore);
}

bool ZMarkupParser::ReadEndTag() {
  const ZString name = GetName(ReadToken());
  if (ReadSpecial() != '>') Fail("Invalid closing element syntax.");
  attributes.clear();
  return OnElement(name, attributes, true);
}

void ZMarkupParser::ReadDeclaration() {
  SkipBlanks();
  char kind = next == end ? '\0' : *next++;
  if (kind == '-') {
    ReadUntil("-->");
  } else if (kind == '[') {
    // In <![CDATA[a]]> the keyword lies between the two brackets. Sections with another keyword
    // are skipped up to their "]]>".
    const char* bracket = std::find(next, end, '[');
    std::string_view keyword(next, static_cast<size_t>(bracket - next));
    next = bracket == end ? end : bracket + 1;
    std::string_view content = ReadUntil("]]>");
    if (!EqualASCIINoCase(keyword, "CDATA")) return;
    // References are not decoded here: "&amp;" in such a section stays five characters.
    ZString text = ZString::FromUTF8(Fold(content));
    text.Trim();
    if (!text.IsEmpty()) OnText(text);
  } else {
    ReadUntil(">");
  }
}

void ZMarkupParser::SwitchEncoding(const ZString& encoding) {
  if (encodingKnown) return;
  // Set before anything else, so that the encoding changes once at most. Hence `recoded` is never
  // the source of its own conversion below.
  encodingKnown = true;
  const ZEncoding codec = ZEncoding::GetCodec(encoding);
  if (EqualNoCase(encoding, "utf-8") || EqualNoCase(encoding, "utf8")) return;
  // The line of the declaration is finished before the new encoding begins.
  const char* lineEnd = std::find(next, end, '\n');
  if (lineEnd != end && std::all_of(next, lineEnd, IsBlank)) next = lineEnd + 1;
  // Kept in a member because the parser reads from it until the end. The old bytes must stay alive
  // as well, since cached names still refer to them.
  recoded = Recode(codec, {next, static_cast<size_t>(end - next)});
  next = recoded.data();
  end = next + recoded.size();
}

void ZMarkupParser::SkipBlanks() {
  while (next != end && IsBlank(*next)) next++;
}

/// A word, or a special character, which stays to be read. Empty at the end.
std::string_view ZMarkupParser::ReadToken() {
  SkipBlanks();
  const char* start = next;
  if (next != end && ClassOf(*next) == ZMarkupClass::Special) return {start, 1};
  while (next != end && ClassOf(*next) == ZMarkupClass::Word) next++;
  return {start, static_cast<size_t>(next - start)};
}

/// 0 when a word follows, or nothing.
char ZMarkupParser::ReadSpecial() {
  SkipBlanks();
  return next != end && ClassOf(*next) == ZMarkupClass::Special ? *next++ : '\0';
}

std::string_view ZMarkupParser::ReadUntil(std::string_view delimiter) {
  std::string_view rest(next, static_cast<size_t>(end - next));
  size_t length = rest.find(delimiter);
  if (length == rest.npos) {
    // A document that ends right here is cut, not damaged.
    if (!std::all_of(next, end, IsLineEnd)) Fail("No ending delimiter found.");
    next = end;
    return {};
  }
  next += length + delimiter.size();
  return rest.substr(0, length);
}

std::string_view ZMarkupParser::ReadQuoted() {
  std::string_view value = ReadUntil("\"");
  // Raw line ends go before references are decoded, so a line feed written as "&#10;" survives.
  // The result may be a view of `scratch`, valid until the next call that fills it.
  if (!lines || std::none_of(value.begin(), value.end(), IsLineEnd)) return value;
  scratch.clear();
  std::copy_if(value.begin(), value.end(), std::back_inserter(scratch), [](char byte) { return !IsLineEnd(byte); });
  return scratch;
}

/// Makes one blank of each run of blanks, also of those at the ends. A document's carriage returns are nothing.
const std::string& ZMarkupParser::Fold(std::string_view text) {
  scratch.clear();
  for (size_t i = 0; i < text.size();) {
    bool blank = false;
    // A run of carriage returns alone vanishes from a document: "a\rb" gives "ab", while "a\r\nb"
    // gives "a b".
    for (; i < text.size() && IsBlank(text[i]); i++) blank |= !(lines && text[i] == '\r');
    if (blank) scratch += ' ';
    size_t start = i;
    while (i < text.size() && !IsBlank(text[i])) i++;
    scratch.append(text, start, i - start);
  }
  return scratch;
}

/// The text before the next tag. False when none follows.
bool ZMarkupParser::ReadText(ZString& text) {
  auto tag = static_cast<const char*>(next == end ? nullptr : std::memchr(next, '<', static_cast<size_t>(end - next)));
  const char* textEnd = tag ? tag : end;
  if (std::all_of(next, textEnd, IsBlank)) {
    // The blank between two tags is reported, as it may separate words; at the end of the input it
    // is not.
    text = tag && next != tag ? " " : "";
  } else {
    Fold({next, static_cast<size_t>(textEnd - next)});
    if (!tag && scratch.back() == ' ') scratch.pop_back();
    // Decoding follows folding, so that a line feed from "&#10;" is not turned into a blank.
    DecodeReferences(scratch);
    text = ZString::FromUTF8(scratch);
  }
  next = tag ? tag + 1 : end;
  return tag != nullptr;
}

ZString ZMarkupParser::Decode(std::string_view text) {
  if (text.find('&') == text.npos) return ZString::FromUTF8(text);
  std::string decoded(text);
  DecodeReferences(decoded);
  return ZString::FromUTF8(decoded);
}

ZString ZMarkupParser::GetName(std::string_view token) {
  if (token.empty()) return {};
  // A slot holds the last name that fell on it; a collision merely converts again. "point" gives 5
  // * 7 + 112 + 116 * 3 = 495, slot 111 of 128. Tokens must be views of the input, never of
  // `scratch`, which changes under them.
  size_t hash = token.size() * 7 + static_cast<uint8_t>(token.front()) + static_cast<uint8_t>(token.back()) * 3;
  KnownName& known = names[hash % names.size()];
  if (known.token != token) {
    known = {token, ZString::FromUTF8(token)};
    // Damaged characters are dropped; an item without a name could not be saved.
    if (known.name.IsEmpty()) known.name = "_";
  }
  return known.name;
}

bool ZXMLParser::OnElement(const ZString& name, Attributes& attributes, bool closing) {
  if (closing) {
    if (!current || !(current->name == name || EqualNoCase(current->name, name))) Fail("Invalid closing element name.");
    // The root may itself have a parent outside this document, so depth decides where to stop and
    // not GetParent. Closing the root ends the parsing, and what follows is left to HasRest.
    current = depth == 1 ? nullptr : current->GetParent();
    depth--;
    return !current;
  }
  // The root is level 1; level 256 is still accepted and the next one throws before an item is
  // added.
  if (depth == MaxMarkupDepth) Fail("Elements are nested too deeply.");
  depth++;
  if (current) {
    current = &current->AddSubItem(name);
  } else {
    current = root;
    root->name = name;
    hasRoot = true;
  }
  // Duplicate names are all kept, in the sorted order they arrive in.
  current->attributes.assign(std::move_iterator(attributes.begin()), std::move_iterator(attributes.end()));
  return false;
}

bool ZXMLParser::OnText(const ZString& text) {
  ZString trimmed = text;
  trimmed.Trim();
  if (trimmed.IsEmpty()) return false;
  if (!current) throw ZException(Translate("Text outside of any element."));
  // Pieces split by subitems are joined by one blank: <a>x<b/>y</a> gives a the text "x y".
  if (!current->text.IsEmpty()) current->text += " ";
  current->text += trimmed;
  return false;
}
