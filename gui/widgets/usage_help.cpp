/*
 * Writes the translated title and description as attributes and each line as a sub-item, skipping
 * a null description or line so callers can pass optional texts.
 */
#include "gui/widgets/usage_help.h"

#include "core/base/exception.h"
#include "core/xml/xml_item.h"

void WriteUsageHelp(ZXMLItem& item, const char* title, const char* description,
                    std::initializer_list<const char*> lines) {
  item.SetAttribute("controlname", Translate(title));
  if (description) item.SetAttribute("control", Translate(description));
  for (const char* line : lines)
    if (line) item.AddSubItem("controlitem").text = Translate(line);
}
