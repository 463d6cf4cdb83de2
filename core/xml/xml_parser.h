#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/xml/xml_item.h"

/// An event-driven (SAX-style) markup parser, shared by XML documents and the styled texts of the help.
///
/// It is lenient: it accepts unquoted values, unclosed elements at the end, and anything after the root element.
/// Runs of blanks and line ends in text become one blank. Errors throw "Invalid file contents. " and what is wrong.
class ZMarkupParser {
 public:
  using Attributes = std::vector<ZXMLItem::Attribute>;

  virtual ~ZMarkupParser() = default;

  /// A whole document: UTF-8, or what its byte-order mark or its declaration says.
  /// False when there was no markup at all.
  bool ParseDocument(std::string bytes);
  /// A text of UTF-8. Line feeds inside quoted values stay.
  bool ParseText(std::string_view utf8);
  /// After ParseDocument: more than blanks and comments came after the place where the parsing ended.
  bool HasRest() const { return hasRest; }

 protected:
  /// A start tag (`closing` false), an end tag, or both in turn for an empty element.
  /// The attributes are sorted by name; the handler may take them. True ends the parsing.
  virtual bool OnElement(const ZString& name, Attributes& attributes, bool closing) = 0;
  /// True ends the parsing.
  virtual bool OnText(const ZString& text) { return false; }

 private:
  bool Parse(std::string_view input);
  bool FindRest();
  bool ReadStartTag();
  bool ReadEndTag();
  void ReadDeclaration();
  void CountNode();
  void SortAttributes();
  void SwitchEncoding(const ZString& encoding);

  void SkipBlanks();
  std::string_view ReadToken();
  char ReadSpecial();
  std::string_view ReadUntil(std::string_view delimiter);
  std::string_view ReadQuoted();
  bool ReadText(ZString& text);
  const std::string& Fold(std::string_view text);
  ZString Decode(std::string_view text);
  ZString GetName(std::string_view token);

  const char* next = nullptr;
  const char* end = nullptr;
  bool hasRest = false;
  bool lines = false;  // a document: the line ends inside its quoted values are nothing
  bool encodingKnown = false;
  std::string recoded;  // the rest of a document in another encoding, as UTF-8
  int nodes = 0;        // elements and attributes so far
  std::string scratch;
  Attributes attributes;  // of the tag being read

  struct KnownName {
    std::string_view token;
    ZString name;
  };
  std::array<KnownName, 128> names;  // documents repeat few names
};

/// Builds the items of a document.
class ZXMLParser final : public ZMarkupParser {
 public:
  explicit ZXMLParser(ZXMLItem& root) : root(&root) {}

  /// The root element was read, maybe not to its end.
  bool HasRoot() const { return hasRoot; }
  /// The document ended inside an element.
  bool IsIncomplete() const { return current != nullptr; }

 private:
  bool OnElement(const ZString& name, Attributes& attributes, bool closing) override;
  bool OnText(const ZString& text) override;

  ZXMLItem* root;
  ZXMLItem* current = nullptr;  // the innermost open element
  bool hasRoot = false;
  int depth = 0;
};
