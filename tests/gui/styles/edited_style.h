// Styles for tests: the built-in definition with changes.
#pragma once

#include "core/module/resource_container.h"
#include "gui/styles/textured_style.h"
#include "tests/support/xml_text.h"

using DefinitionEdit = std::function<void(ZXMLItem& root)>;

/// The bytes of a style file.
inline std::string MakeStyleFile(const DefinitionEdit& edit = {}) {
  ZTexturedStyle style;
  style.Load(nullptr);
  if (edit) edit(style.CheckStyleResources().GetIndex());
  ZMemoryStream stream;
  style.SaveResources(stream);
  return {stream.GetBytes().begin(), stream.GetBytes().end()};
}

inline void LoadStyleFile(ZStyle& style, const std::string& bytes) {
  ZMemoryStream stream;
  stream.SetData(bytes.data(), std::ssize(bytes));
  style.LoadResources(stream);
  style.Load(style.Owner);
}

/// Puts `xml` in the place of the subitem of the same name.
inline void Replace(ZXMLItem& parent, const std::string& xml) {
  const ZXMLItem item = ParseXml(xml);
  parent.RemoveSubItems(item.name);
  parent.AddSubItem(item);
}

inline void SetScale(ZXMLItem& item, double scale) {
  item.SetAttribute("ResizeX", scale);
  item.SetAttribute("ResizeY", scale);
}

inline ZXMLItem& GetEntry(ZXMLItem& root, const char* id) {
  return *root.GetRequiredSubItem("resources").FindSubItem("resource", "id", id);
}
