#pragma once

#include <memory>
#include <vector>

#include "core/base/list.h"
#include "core/base/string.h"

class ZStream;

/// User data attached to an item. It is not copied with the item.
class ZXMLAttachment {
 public:
  virtual ~ZXMLAttachment() = default;
};

/// An element of an XML document, with all below it. Names compare ignoring case and accents.
///
///     ZXMLItem settings("settings");
///     settings.SetAttribute("Version", 7);
///     settings.GetOrAddSubItem("Graph").SetAttribute("Gain", -3.5);
///     settings.SaveToFile(path);
class ZXMLItem {
 public:
  struct Attribute {
    ZString name;
    ZString value;
  };

  explicit ZXMLItem(ZString name = ZString()) : name(std::move(name)) {}
  ~ZXMLItem();
  ZXMLItem(const ZXMLItem& other) : ZXMLItem() { CopyFrom(other); }
  ZXMLItem& operator=(const ZXMLItem& other) { return CopyFrom(other); }

  ZString name;
  ZString text;
  std::unique_ptr<ZXMLAttachment> attachment;

  // Items below this one, in the order of the document. They stay where they are until removed.

  ZXMLItem* GetParent() const { return parent; }
  const ZList<ZXMLItem>& GetSubItems() const { return subItems; }
  ZXMLItem& AddSubItem(const ZString& name);
  /// Adds a copy.
  ZXMLItem& AddSubItem(const ZXMLItem& item);
  ZXMLItem& GetOrAddSubItem(const ZString& name);
  /// The first of that name, null without one.
  ZXMLItem* FindSubItem(const ZString& name) const;
  ZXMLItem* FindSubItem(const ZString& name, const ZString& attribute, const ZString& value) const;
  /// Throws "Could not find required subitem ({0}).".
  ZXMLItem& GetRequiredSubItem(const ZString& name) const;
  void RemoveSubItems(const ZString& name);
  void RemoveAllSubItems();
  /// Takes this item out of its parent and destroys it.
  void Delete();

  // Attributes, sorted by name.

  const std::vector<Attribute>& GetAttributes() const { return attributes; }
  bool HasAttribute(const ZString& name) const { return FindAttribute(name) != nullptr; }
  /// Null when there is none. Valid until an attribute is added or removed.
  const ZString* FindAttribute(const ZString& name) const;
  ZString GetAttribute(const ZString& name, const ZString& missing = ZString()) const;
  /// Throws "Could not find required attribute ({0}).".
  ZString GetRequiredAttribute(const ZString& name) const;
  /// An attribute that exists keeps the spelling of its name.
  void SetAttribute(const ZString& name, const ZString& value);
  void SetAttribute(const ZString& name, const char* value) { SetAttribute(name, ZString(value)); }
  void SetAttribute(const ZString& name, int value) { SetAttribute(name, static_cast<int64_t>(value)); }
  void SetAttribute(const ZString& name, int64_t value);
  /// Twelve significant digits.
  void SetAttribute(const ZString& name, double value);
  /// "1" or "0".
  void SetAttribute(const ZString& name, bool value) { SetAttribute(name, ZString(value ? "1" : "0")); }
  void RemoveAttribute(const ZString& name);

  // For untrusted numbers: `missing` when the attribute is absent, NaN or infinite; otherwise clamped to the range.

  double GetDouble(const ZString& name, double missing, double minimum, double maximum) const;
  int64_t GetInteger(const ZString& name, int64_t missing, int64_t minimum, int64_t maximum) const;
  bool GetBool(const ZString& name, bool missing) const;

  /// A deep copy; parent and attachments stay as they are.
  ZXMLItem& CopyFrom(const ZXMLItem& source);
  /// Copies of the source's items, behind the own ones.
  void CopySubItems(const ZXMLItem& source);
  /// Mixes the other item's content into this one at random; uses the other item up.
  void Merge(ZXMLItem& other, bool recursive);

  // Documents. Loading replaces the content when the document could be read, and leaves it alone otherwise.
  // Documents that are damaged, nested deeper than 256 levels, or inflate to more than 64 MB throw.
  // Saving throws for those that loading would refuse: too deep, or of more than 2 million elements and attributes.

  enum class Form {
    Indented,  // for people: files, clipboard
    Compact,   // a line for each first-level item
    Bare,      // no line feeds: what hosts keep as the plug-in's state
  };
  void Save(ZStream& stream, Form form = Form::Indented, const ZString& encoding = "utf-8") const;
  /// False when there was no markup at all. Throws "The XML does not contain any elements." when it holds no element.
  bool Load(ZStream& stream);
  void SaveCompressed(ZStream& stream, Form form = Form::Compact, const ZString& encoding = "utf-8") const;
  /// Reads plain documents too. Throws "The XML does not contain any elements." also when there was no markup.
  void LoadCompressed(ZStream& stream);

  /// The old file stays until the new one is complete.
  void SaveToFile(const ZString& path, Form form = Form::Indented, const ZString& encoding = "utf-8") const;
  void SaveCompressedToFile(const ZString& path, const ZString& encoding = "utf-8") const;
  /// Plain or compressed, as LoadCompressed. `incomplete` reports a truncated file: its content is loaded, but writing
  /// it back would lose the rest.
  void LoadFromFile(const ZString& path, bool* incomplete = nullptr);

  /// As an indented document, under a format of RegisterClipboardType.
  void CopyToClipboard(uint32_t format) const;
  /// Throws when the clipboard holds no such document, or not all of it.
  void PasteFromClipboard(uint32_t format);

  /// The document as hexadecimal text, for keeping one inside another.
  ZString ToHexText(bool compress) const;
  void LoadFromHexText(const ZString& text, bool compressed);

 private:
  friend class ZXMLParser;

  void CopyContent(const ZXMLItem& source);
  /// Takes over everything but parent and attachment.
  void TakeContent(ZXMLItem& source);
  bool Parse(std::string document, bool* incomplete);

  ZXMLItem* parent = nullptr;
  ZList<ZXMLItem> subItems;
  std::vector<Attribute> attributes;
};

/// All subitems of one name: for (ZXMLItem& band : ZXMLItemsNamed(item, "point")) ...
class ZXMLItemsNamed {
 public:
  ZXMLItemsNamed(const ZXMLItem& item, ZString name) : item(item), name(std::move(name)) {}

  class Iterator {
   public:
    Iterator(const ZXMLItemsNamed& range, int index) : range(range), index(index) { Skip(); }
    ZXMLItem& operator*() const { return range.item.GetSubItems()[index]; }
    Iterator& operator++() {
      index++;
      Skip();
      return *this;
    }
    bool operator!=(const Iterator& other) const { return index != other.index; }

   private:
    void Skip();
    const ZXMLItemsNamed& range;
    int index;
  };
  Iterator begin() const { return Iterator(*this, 0); }
  Iterator end() const { return Iterator(*this, item.GetSubItems().Count()); }

 private:
  const ZXMLItem& item;
  ZString name;
};

/// Pre-order traversal of a whole tree, without the root.
class ZXMLItemTreeIterator {
 public:
  explicit ZXMLItemTreeIterator(ZXMLItem& root) : current(&root) {}

  /// Null at the end.
  ZXMLItem* Next();
  /// Throws "XML item iterator has not been initialized." past the end and after DeleteCurrent.
  ZXMLItem& GetItem() const;
  /// The next step goes on with the item behind it.
  void DeleteCurrent();

 private:
  ZXMLItem* current;
  std::vector<int> path;  // the index on each level
  bool removed = false;
};

/// The argument of a two-way serializer: one function both saves and loads an object's settings.
struct ZStoreRecord {
  bool saving;
  ZXMLItem& item;

  /// For a part of the object, in a subitem. It is added when there is none.
  ZStoreRecord Below(const ZString& name) const { return {saving, item.GetOrAddSubItem(name)}; }
};
