/*
 * Saves and loads parameter records as attributes of an XML item. Write and Read each handle one
 * record and are counterparts: for every kind they must agree on the attribute's name and type.
 * The public functions only choose the records, all of them or one group, and whether names keep
 * their trailing numbers. Loaded values go through ZParameterRecord::Set, which holds them to the
 * range and reaches a group's switch; texts are assigned directly.
 */
#include "core/base/string_compare.h"
#include "core/xml/xml_item.h"
#include "plugin/parameters/parameter_record.h"

namespace {

enum class Naming { Whole, WithoutNumber };

ZString AttributeName(const ZParameterRecord& record, Naming naming) {
  ZString name = ZString("parameter") + record.identifier;
  if (naming == Naming::Whole) return name;
  // "parameterGain 2" becomes "parameterGain". Records of one group whose identifiers differ only
  // in the number at the end would share an attribute, so they must differ before it. The prefix
  // ends in a letter and is never cut.
  int length = name.Length();
  while (length > 0 && (name[length - 1] <= u' ' || (name[length - 1] >= u'0' && name[length - 1] <= u'9'))) length--;
  return name.Mid(0, length);
}

/// The index of an enumeration's value: by name, in older files by number.
double ReadIndex(const ZParameterRecord& record, const ZXMLItem& item, const ZString& name) {
  // Once the name is there it decides alone: an unknown one gives the default, and the number
  // isn't looked at.
  if (const ZString* text = item.FindAttribute(name + "Enum")) {
    for (size_t i = 0; i < record.valueNames.size(); i++)
      if (EqualNoCase(*text, record.valueNames[i])) return static_cast<double>(i);
    return record.defaultValue;
  }
  // Without names the last index would be -1, below the lower bound of 0.
  const auto last = std::max<int64_t>(static_cast<int64_t>(record.valueNames.size()) - 1, 0);
  return static_cast<double>(item.GetInteger(name, static_cast<int64_t>(record.defaultValue), 0, last));
}

void Write(const ZParameterRecord& record, ZXMLItem& item, Naming naming) {
  const ZString name = AttributeName(record, naming);
  switch (record.kind) {
    case ZParameterKind::Number:
      // The value that was set, so saving during a ramp doesn't catch a value in between.
      item.SetAttribute(name, record.value.Get());
      break;
    case ZParameterKind::Integer:
      item.SetAttribute(name, static_cast<int64_t>(record.value));
      break;
    case ZParameterKind::Enumeration: {
      const auto index = static_cast<size_t>(record.value);
      item.SetAttribute(name + "Enum",
                        index < record.valueNames.size() ? ZString(record.valueNames[index]) : ZString());
      break;
    }
    case ZParameterKind::Boolean:
    case ZParameterKind::Group:
      // Read needs no such check, since Set ignores a group without a switch.
      if (record.HasValue()) item.SetAttribute(name, record.Get() >= 0.5);
      break;
    case ZParameterKind::Text:
      item.SetAttribute(name, record.text);
      break;
    default:
      break;
  }
}

void Read(ZParameterRecord& record, const ZXMLItem& item, Naming naming) {
  const ZString name = AttributeName(record, naming);
  switch (record.kind) {
    case ZParameterKind::Number:
      record.Set(item.GetDouble(name, record.defaultValue, record.minimum, record.maximum));
      break;
    case ZParameterKind::Integer:
      record.Set(static_cast<double>(item.GetInteger(name, static_cast<int64_t>(record.defaultValue),
                                                     static_cast<int64_t>(record.minimum),
                                                     static_cast<int64_t>(record.maximum))));
      break;
    case ZParameterKind::Enumeration:
      record.Set(ReadIndex(record, item, name));
      break;
    case ZParameterKind::Boolean:
    case ZParameterKind::Group:
      record.Set(item.GetBool(name, record.defaultValue >= 0.5));
      break;
    case ZParameterKind::Text:
      record.text = item.GetAttribute(name);
      break;
    default:
      break;
  }
}

/// The record `first` and those behind it, up to the next group.
template <class Record>
std::span<Record> GetGroup(std::span<Record> records, int first) {
  // An index outside the records gives an empty group, so nothing is written or read.
  if (first < 0 || first >= static_cast<int>(records.size())) return {};
  const auto begin = records.begin() + first;
  // Starts behind `first`, which is normally a group itself and would end the search at once. For
  // the kinds Group, Number, Number, Group and `first` 0, the result is records 0 to 2.
  const auto end = std::find_if(begin + 1, records.end(), [](auto& r) { return r.kind == ZParameterKind::Group; });
  return {begin, end};
}

}  // namespace

void WriteParameters(std::span<const ZParameterRecord> records, ZXMLItem& item) {
  for (const ZParameterRecord& record : records) Write(record, item, Naming::Whole);
}

void ReadParameters(std::span<ZParameterRecord> records, const ZXMLItem& item) {
  for (ZParameterRecord& record : records) Read(record, item, Naming::Whole);
}

void WriteParameterGroup(std::span<const ZParameterRecord> records, int first, ZXMLItem& item) {
  for (const ZParameterRecord& record : GetGroup(records, first)) Write(record, item, Naming::WithoutNumber);
}

void ReadParameterGroup(std::span<ZParameterRecord> records, int first, const ZXMLItem& item) {
  for (ZParameterRecord& record : GetGroup(records, first)) Read(record, item, Naming::WithoutNumber);
}
