#pragma once

#include <initializer_list>

class ZXMLItem;

/// Describes a kind of control for the help window. Overrides of ZControl::GetUsageHelp call the base, then this.
/// All texts are translated. Lines mark keys and mouse buttons with the tag "control"; null texts are left out.
void WriteUsageHelp(ZXMLItem& item, const char* title, const char* description,
                    std::initializer_list<const char*> lines = {});
