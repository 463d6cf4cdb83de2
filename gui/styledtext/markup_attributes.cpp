/*
 * Translates the attribute texts of a tag into the fields of an item. The ReadAttributes overloads
 * pair attribute names with fields; Read looks up the name, and the field's type selects the Parse
 * overload that sets syntax and range. Attributes that are absent leave the fields alone, so
 * defaults and values set beforehand by the markup reader survive. Names that no overload asks for
 * have no effect.
 */
#include "gui/styledtext/markup_attributes.h"

#include <concepts>

#include "core/base/string_compare.h"
#include "core/text/number_text.h"

namespace {

using Attributes = ZMarkupParser::Attributes;

void Parse(const ZString& text, bool& field) {
  // Flags are written as numbers: 0 clears the field and other values set it.
  field = StringToInteger(text) != 0;
}
void Parse(const ZString& text, uint8_t& field) {
  field = static_cast<uint8_t>(StringToInteger(text));
}
template <std::signed_integral Length>
void Parse(const ZString& text, Length& field) {
  // Wider fields are held to the 16-bit range too, so 100000 becomes 32767. Sums such as padding
  // plus border then fit easily into an int.
  field = static_cast<Length>(std::clamp<int64_t>(StringToInteger(text), INT16_MIN, INT16_MAX));
}
void Parse(const ZString& text, double& field) {
  field = StringToDouble(text);
}
void Parse(const ZString& text, ZColor& field) {
  field = ParseHexadecimal(text);
}
void Parse(const ZString& text, ZSizeText& field) {
  field = ZSizeText::Parse(text);
}
template <class Enum>
requires std::is_enum_v<Enum>
void Parse(const ZString& text, Enum& field) {
  // Serves the enum fields, such as alignments; other types have overloads of their own above.
  field = ParseEnum<Enum>(text);
}

/// Reads an attribute in the syntax of the field's type. Without the attribute the field stays.
template <class Field>
void Read(const Attributes& attributes, const char* name, Field& field) {
  // Overload resolution happens here, so a field of a new type needs a matching Parse.
  if (const ZString* text = FindAttribute(attributes, name)) Parse(*text, field);
}

void ReadFill(ZSTMLItem& item, const Attributes& attributes) {
  // Several of these may be set together; DrawSTMLBackground decides which one is used.
  Read(attributes, "invert", item.inverted);
  Read(attributes, "fill", item.fillColor);
  // Read as hexadecimal, unlike the other alpha attributes, which is why it bypasses Read: 80
  // means 128 here, but 80 in borderalpha.
  if (const ZString* alpha = FindAttribute(attributes, "fillalpha"))
    item.fillAlpha = static_cast<uint8_t>(StringToInteger(*alpha, 16));
}

void ReadFrame(ZSTMLFrame& frame, const Attributes& attributes) {
  Read(attributes, "padding", frame.padding);
  Read(attributes, "border", frame.border);
  Read(attributes, "borderalpha", frame.borderAlpha);
}

void ReadObjectLayout(ZSTMLObject& object, const Attributes& attributes) {
  // These are the attributes that images, lines, rectangles and indicators have in common.
  Read(attributes, "width", object.requestedWidth);
  Read(attributes, "height", object.requestedHeight);
  Read(attributes, "align", object.horizontal);
  Read(attributes, "valign", object.vertical);
}

/// Up to four characters as one key, the first in the lowest byte.
int PackId(const ZString& id) {
  uint32_t key = 0;
  // The id abcd becomes 0x64636261. The mask keeps the low byte of each character, so that none
  // spills into its neighbour's place.
  for (int i = 0; i < 4; ++i) key |= (id[i] & 0xFFu) << (8 * i);
  return static_cast<int>(key);
}

}  // namespace

const ZString* FindAttribute(const Attributes& attributes, const char* name) {
  // The parser sorts a later duplicate in front of an earlier one.
  const auto found =
      std::ranges::find_if(attributes, [&](auto& attribute) { return EqualNoCase(attribute.name, name); });
  // The pointer leads into the attribute list and is valid no longer than that. Null means absent,
  // which callers can tell from an empty value.
  return found == attributes.end() ? nullptr : &found->value;
}

void ReadAttributes(ZSTMLParagraph& paragraph, const Attributes& attributes) {
  // Overrides the document's setting, which NewParagraph has already stored in the field.
  Read(attributes, "singleline", paragraph.singleLine);
  ReadFill(paragraph, attributes);
}

void ReadAttributes(ZSTMLTableRow& row, const Attributes& attributes) {
  Read(attributes, "height", row.requestedHeight);
  Read(attributes, "cellspaces", row.cellSpacing);
  // Rows read a frame but no fill; backgrounds are given to cells and paragraphs.
  ReadFrame(row.frame, attributes);
}

void ReadAttributes(ZSTMLTableCell& cell, const Attributes& attributes) {
  Read(attributes, "width", cell.width);
  Read(attributes, "valign", cell.alignment);
  Read(attributes, "autosize", cell.autosize);
  // Without a padding attribute a cell keeps its default of 2, while a row has 0.
  ReadFrame(cell.frame, attributes);
  ReadFill(cell, attributes);
}

void ReadAttributes(ZSTMLImage& image, const Attributes& attributes) {
  ReadObjectLayout(image, attributes);
  // Later lines win when a tag has several sources: number before id, id before icon, icon before
  // bitmap. An id and a number both end up as an int, the type of the keys for registered objects.
  if (auto* bitmap = FindAttribute(attributes, "bitmap")) image.source = ParseEnum<ZStdBitmap>(*bitmap);
  if (auto* icon = FindAttribute(attributes, "icon")) image.source = ParseEnum<ZStdIcon>(*icon);
  if (auto* id = FindAttribute(attributes, "id")) image.source = PackId(*id);
  if (auto* number = FindAttribute(attributes, "number")) image.source = static_cast<int>(StringToInteger(*number));
}

void ReadAttributes(ZSTMLLine& line, const Attributes& attributes) {
  ReadObjectLayout(line, attributes);
  // The thickness has a name of its own, because height already belongs to the object's layout.
  Read(attributes, "size", line.thickness);
  Read(attributes, "color", line.color);
  Read(attributes, "alpha", line.alpha);
  Read(attributes, "hspace", line.margin.x);
  Read(attributes, "vspace", line.margin.y);
}

void ReadAttributes(ZSTMLRectangle& rectangle, const Attributes& attributes) {
  ReadObjectLayout(rectangle, attributes);
  Read(attributes, "color", rectangle.color);
  Read(attributes, "bordercolor", rectangle.borderColor);
}

void ReadAttributes(ZSTMLIndicator& indicator, const Attributes& attributes) {
  ReadObjectLayout(indicator, attributes);
  Read(attributes, "color", indicator.color);
  Read(attributes, "bordercolor", indicator.borderColor);
  Read(attributes, "value", indicator.value);
  Read(attributes, "min", indicator.minimum);
  Read(attributes, "max", indicator.maximum);
  Read(attributes, "middle", indicator.middle);
}
