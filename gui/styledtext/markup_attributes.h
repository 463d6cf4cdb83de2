// Reads the attributes of markup tags into the items that they create. Unknown attributes are ignored.
#pragma once

#include "core/xml/xml_parser.h"
#include "gui/styledtext/paragraph.h"

/// Null when there is none; the last one when there are several.
const ZString* FindAttribute(const ZMarkupParser::Attributes& attributes, const char* name);

void ReadAttributes(ZSTMLParagraph& paragraph, const ZMarkupParser::Attributes& attributes);
void ReadAttributes(ZSTMLTableRow& row, const ZMarkupParser::Attributes& attributes);
void ReadAttributes(ZSTMLTableCell& cell, const ZMarkupParser::Attributes& attributes);
void ReadAttributes(ZSTMLImage& image, const ZMarkupParser::Attributes& attributes);
void ReadAttributes(ZSTMLLine& line, const ZMarkupParser::Attributes& attributes);
void ReadAttributes(ZSTMLRectangle& rectangle, const ZMarkupParser::Attributes& attributes);
void ReadAttributes(ZSTMLIndicator& indicator, const ZMarkupParser::Attributes& attributes);
