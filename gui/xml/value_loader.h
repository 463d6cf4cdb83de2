// Builds the values of value controls from a window definition: <value type="frequency" min="40" value="440"/>.
#pragma once

#include <memory>

class ZValue;
class ZXMLItem;

/// The value keeps its number itself. Null for an unknown "type"; throws without one.
std::unique_ptr<ZValue> CreateValueFromXml(const ZXMLItem& item);
