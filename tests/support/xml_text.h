#pragma once

#include "core/xml/xml_parser.h"

/// The root element of a document. Throws for a damaged one.
inline ZXMLItem ParseXml(const std::string& text) {
  ZXMLItem item;
  ZXMLParser(item).ParseDocument(text);
  return item;
}
