/*
 * Holds a tree of XML items: each item owns its sub-items and points back to its parent, and
 * adding, copying or taking content keeps these links right. Names are compared without regard to
 * case, and attributes stay sorted by name for binary search. Content is replaced through
 * TakeContent, which also serves CopyFrom and Merge. ZXMLItemTreeIterator walks the tree depth
 * first and can delete items on the way.
 */
#include "core/xml/xml_item.h"

#include <algorithm>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "core/base/string_compare.h"
#include "core/text/formatter.h"
#include "core/text/number_text.h"

namespace {

// Finds where the name is or would be inserted. The result may be the end or another attribute, so
// callers compare the name again.
template <class Attributes>
auto FindPlace(Attributes& attributes, const ZString& name) {
  return std::lower_bound(attributes.begin(), attributes.end(), name,
                          [](const auto& attribute, const ZString& n) { return CompareNoCase(attribute.name, n) < 0; });
}

/// Three random bits.
uint32_t Draw() {
  return NextRandomWord() & 7;
}
bool TossCoin() {
  return Draw() & 1;
}

}  // namespace

ZXMLItem::~ZXMLItem() = default;

ZXMLItem& ZXMLItem::AddSubItem(const ZString& name) {
  ZXMLItem& item = subItems.Add(std::make_unique<ZXMLItem>(name));
  item.parent = this;
  return item;
}

// The copy is finished before it joins the list, so an item can be added to itself.
ZXMLItem& ZXMLItem::AddSubItem(const ZXMLItem& item) {
  auto copy = std::make_unique<ZXMLItem>(item);
  copy->parent = this;
  return subItems.Add(std::move(copy));
}

ZXMLItem& ZXMLItem::GetOrAddSubItem(const ZString& name) {
  ZXMLItem* item = FindSubItem(name);
  return item ? *item : AddSubItem(name);
}

ZXMLItem* ZXMLItem::FindSubItem(const ZString& name) const {
  for (const auto& item : subItems)
    if (EqualNoCase(item->name, name)) return item.get();
  return nullptr;
}

// Returns the first sub-item that matches; the attribute's value is compared without regard to
// case too.
ZXMLItem* ZXMLItem::FindSubItem(const ZString& name, const ZString& attribute, const ZString& value) const {
  for (ZXMLItem& item : ZXMLItemsNamed(*this, name)) {
    const ZString* found = item.FindAttribute(attribute);
    if (found && EqualNoCase(*found, value)) return &item;
  }
  return nullptr;
}

ZXMLItem& ZXMLItem::GetRequiredSubItem(const ZString& name) const {
  if (ZXMLItem* item = FindSubItem(name)) return *item;
  throw ZException(Format(Translate("Could not find required subitem ({0})."), name));
}

void ZXMLItem::RemoveSubItems(const ZString& name) {
  // Runs backwards, so a removal does not shift the items still to be checked.
  for (int i = subItems.Count() - 1; i >= 0; i--)
    if (EqualNoCase(subItems[i].name, name)) subItems.RemoveAt(i);
}

void ZXMLItem::RemoveAllSubItems() {
  subItems.Clear();
}

void ZXMLItem::Delete() {
  // An item without a parent is in no list: it is emptied and keeps its name.
  if (!parent) {
    CopyFrom(ZXMLItem(name));
    return;
  }
  // From the end: whoever deletes thousands begins with the last one.
  int index = parent->subItems.Count() - 1;
  while (&parent->subItems[index] != this) index--;
  // Destroys this item, so no member may be used afterwards. The search above has no lower bound:
  // it relies on the parent's list containing this item.
  parent->subItems.RemoveAt(index);
}

// The pointer leads into the attribute list, so do not keep it while attributes are added or
// removed.
const ZString* ZXMLItem::FindAttribute(const ZString& name) const {
  auto place = FindPlace(attributes, name);
  return place != attributes.end() && EqualNoCase(place->name, name) ? &place->value : nullptr;
}

ZString ZXMLItem::GetAttribute(const ZString& name, const ZString& missing) const {
  const ZString* value = FindAttribute(name);
  return value ? *value : missing;
}

ZString ZXMLItem::GetRequiredAttribute(const ZString& name) const {
  if (const ZString* value = FindAttribute(name)) return *value;
  throw ZException(Format(Translate("Could not find required attribute ({0})."), name));
}

// An existing attribute keeps the spelling of its name: setting "Gain" over "gain" changes only
// the value. A new one goes in at its sorted place.
void ZXMLItem::SetAttribute(const ZString& name, const ZString& value) {
  auto place = FindPlace(attributes, name);
  if (place != attributes.end() && EqualNoCase(place->name, name))
    place->value = value;
  else
    attributes.insert(place, {name, value});
}

void ZXMLItem::SetAttribute(const ZString& name, int64_t value) {
  SetAttribute(name, ZString::FromInteger(value));
}
void ZXMLItem::SetAttribute(const ZString& name, double value) {
  SetAttribute(name, ZString::FromDouble(value, 12));
}

void ZXMLItem::RemoveAttribute(const ZString& name) {
  auto place = FindPlace(attributes, name);
  if (place != attributes.end() && EqualNoCase(place->name, name)) attributes.erase(place);
}

// Both an absent attribute and unreadable text give `missing`, which is returned without clamping.
double ZXMLItem::GetDouble(const ZString& name, double missing, double minimum, double maximum) const {
  const ZString* text = FindAttribute(name);
  auto value = text ? ReadDouble(*text) : std::nullopt;
  return value ? std::clamp(*value, minimum, maximum) : missing;
}

// Only an absent attribute gives `missing`, again without clamping.
int64_t ZXMLItem::GetInteger(const ZString& name, int64_t missing, int64_t minimum, int64_t maximum) const {
  const ZString* text = FindAttribute(name);
  return text ? std::clamp(StringToInteger(*text), minimum, maximum) : missing;
}

bool ZXMLItem::GetBool(const ZString& name, bool missing) const {
  const ZString* text = FindAttribute(name);
  // Flags were always stored in a byte: 256 is off.
  return text ? (StringToInteger(*text) & 0xFF) != 0 : missing;
}

// Name, text and attributes are replaced, but sub-items are added to those already there; CopyFrom
// therefore calls it on a new item.
void ZXMLItem::CopyContent(const ZXMLItem& source) {
  name = source.name;
  text = source.text;
  attributes = source.attributes;
  CopySubItems(source);
}

// Leaves the source without name, text, attributes and sub-items. The parent of this item does not
// change.
void ZXMLItem::TakeContent(ZXMLItem& source) {
  // The source may be an item below this one: it is emptied before the old items go.
  ZXMLItem taken;
  std::swap(taken.name, source.name);
  std::swap(taken.text, source.text);
  std::swap(taken.attributes, source.attributes);
  std::swap(taken.subItems, source.subItems);
  name = std::move(taken.name);
  text = std::move(taken.text);
  attributes = std::move(taken.attributes);
  // The old sub-items are destroyed here, perhaps with the source among them, so the source must
  // not be used from here on.
  subItems = std::move(taken.subItems);
  // The items that moved still point to their former parent.
  for (const auto& item : subItems) item->parent = this;
}

ZXMLItem& ZXMLItem::CopyFrom(const ZXMLItem& source) {
  // Built aside: the source may be this item, or lie below it.
  ZXMLItem copy;
  copy.CopyContent(source);
  TakeContent(copy);
  return *this;
}

void ZXMLItem::CopySubItems(const ZXMLItem& source) {
  // The count is read once: if the source is this item, the list grows with each copy and the loop
  // would not end.
  for (int i = 0, count = source.subItems.Count(); i < count; i++) AddSubItem(source.subItems[i]);
}

// Mixes the other item into this one at random and uses it up: matched sub-items are deleted from
// `other`, so the second loop sees only those without a partner.
void ZXMLItem::Merge(ZXMLItem& other, bool recursive) {
  if (&other == this) return;
  if (TossCoin()) text = other.text;
  for (const auto& item : subItems) {
    ZXMLItem* match = other.FindSubItem(item->name);
    if (!match) continue;
    // Of eight equally likely draws, 0 keeps the item, 1 takes the other's content, and 2 to 7
    // merge the two if `recursive` is set, else keep the item.
    uint32_t choice = Draw();
    if (choice == 1)
      item->TakeContent(*match);
    else if (choice > 1 && recursive)
      item->Merge(*match, true);
    match->Delete();
  }
  for (const auto& item : other.subItems) {
    if (!TossCoin()) continue;
    // Takes over name, text and attributes, but not the sub-items below.
    ZXMLItem& added = AddSubItem(item->name);
    added.text = item->text;
    added.attributes = item->attributes;
  }
  for (const Attribute& attribute : other.attributes)
    if (TossCoin()) SetAttribute(attribute.name, attribute.value);
}

// Stops at the next item with the name, or at the count, which means the end.
void ZXMLItemsNamed::Iterator::Skip() {
  const ZList<ZXMLItem>& items = range.item.GetSubItems();
  while (index < items.Count() && !EqualNoCase(items[index].name, range.name)) index++;
}

// `path` holds one index for each level below the starting item and is empty at that item itself.
// `parent` is the item whose list the last index refers to. For a root with a and c, and b inside
// a, the paths are empty, 0, 0-0 and 1: after b, index 1 is past the end of a, so the walk climbs
// and advances to c.
ZXMLItem* ZXMLItemTreeIterator::Next() {
  if (!current) return nullptr;
  ZXMLItem* parent = current;
  if (removed) {
    // The item behind the deleted one has taken its place.
    removed = false;
  } else if (!current->GetSubItems().IsEmpty()) {
    path.push_back(0);
  } else if (!path.empty()) {
    parent = current->GetParent();
    path.back()++;
  }
  while (!path.empty()) {
    if (path.back() < parent->GetSubItems().Count()) return current = &parent->GetSubItems()[path.back()];
    parent = parent->GetParent();
    path.pop_back();
    if (!path.empty()) path.back()++;
  }
  return current = nullptr;
}

// After DeleteCurrent this throws until Next has moved on.
ZXMLItem& ZXMLItemTreeIterator::GetItem() const {
  if (!current || removed) throw ZException("XML item iterator has not been initialized.");
  return *current;
}

void ZXMLItemTreeIterator::DeleteCurrent() {
  ZXMLItem& item = GetItem();
  // The starting item itself cannot be deleted.
  if (path.empty()) throw ZException("XML item iterator has not been initialized.");
  // The parent is read before Delete destroys the item. Next then goes on from the parent with the
  // last index unchanged.
  current = item.GetParent();
  removed = true;
  item.Delete();
}
