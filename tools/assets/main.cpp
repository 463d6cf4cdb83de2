// Makes the library's resources: the style "Default (light)" and the module's pictures. The build runs it.
//
//     assets DEFINITION.xml OUTPUT.cpp    the source that defines GetBuiltInPackage
//     assets DEFINITION.xml OUTPUT.zrf    the style alone, as a file for the styles folder

#include <cstdio>
#include <fstream>
#include <sstream>

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "gfx/font.h"
#include "tools/assets/package.h"
#include "tools/assets/pictures.h"
#include "tools/assets/style_check.h"

namespace {

/// Gives `item` the attributes and subitems of `model` that it lacks, on all levels.
void Inherit(ZXMLItem& item, const ZXMLItem& model) {
  for (const auto& [name, value] : model.GetAttributes())
    if (!item.HasAttribute(name)) item.SetAttribute(name, value);
  const ZXMLItem own = item;  // the model may have several subitems of one name
  for (const auto& subItem : model.GetSubItems()) {
    if (own.FindSubItem(subItem->name))
      Inherit(*item.FindSubItem(subItem->name), *subItem);
    else
      item.AddSubItem(*subItem);
  }
}

/// Resolves the two shorthands of the source: like="path/from/the/root" and the value "$name" for a palette colour.
void Expand(ZXMLItem& item, const ZXMLItem& root) {
  for (const auto& subItem : item.GetSubItems()) Expand(*subItem, root);
  if (item.HasAttribute("like")) {
    ZStringList path;
    item.GetAttribute("like").Split('/', path);
    item.RemoveAttribute("like");
    const ZXMLItem* model = &root;
    for (const ZString& name : path) model = &model->GetRequiredSubItem(name);
    Inherit(item, *model);
  }
  for (const auto& [name, value] : std::vector(item.GetAttributes()))
    if (!value.IsEmpty() && value[0] == '$')
      item.SetAttribute(name, root.GetRequiredSubItem("palette").GetRequiredAttribute(value.Mid(1)));
}

/// The style takes along the installed fonts that its definition names by "id".
void AddFonts(Package& style, const ZXMLItem& fonts) {
  for (const auto& font : fonts.GetSubItems()) {
    const ZString name = font->GetAttribute("id");
    if (name.IsEmpty() || style.GetIndex().GetRequiredSubItem("resources").FindSubItem("resource", "id", name))
      continue;
    ZStdFileStream file(FindSystemFont(name, false, false, true).fileName, ZStdFileStream::Mode::Read);
    std::vector<uint8_t> bytes(static_cast<size_t>(file.GetSize()));
    file.ReadExact(bytes.data(), std::ssize(bytes));
    style.Add(name, bytes, false);  // read in place
  }
}

/// Puts what `changes` names into `item`, on all levels.
void Change(ZXMLItem& item, const ZXMLItem& changes) {
  for (const auto& [name, value] : changes.GetAttributes()) item.SetAttribute(name, value);
  for (const auto& subItem : changes.GetSubItems()) Change(item.GetOrAddSubItem(subItem->name), *subItem);
}

/// A definition with a "base", which is a file beside it, only names what differs from that.
ZXMLItem LoadDefinition(const ZString& path) {
  ZXMLItem definition;
  bool isIncomplete = false;
  definition.LoadFromFile(path, &isIncomplete);
  if (isIncomplete) throw ZException(Format("</{0}> is missing, or something follows it.", definition.name));
  const ZString base = definition.GetAttribute("base");
  if (base.IsEmpty()) return definition;
  definition.RemoveAttribute("base");
  ZXMLItem whole = LoadDefinition(CombinePaths(GetPathDirectory(path), base));
  Change(whole, definition);
  return whole;
}

std::vector<uint8_t> MakeStyle(const ZString& definitionPath, ZFont& icons) {
  const ZXMLItem source = LoadDefinition(definitionPath);
  ZXMLItem definition = source;
  Expand(definition, definition);
  const ZXMLItem palette = definition.GetRequiredSubItem("palette");
  definition.RemoveSubItems("palette");
  Package style(definition);
  AddStylePictures(style, icons, palette);
  if (const ZXMLItem* fonts = definition.FindSubItem("fonts")) AddFonts(style, *fonts);
  CheckStyle(source, style.GetIndex().GetRequiredSubItem("resources"));
  return style.GetBytes();
}

std::string ToSource(const std::vector<uint8_t>& bytes) {
  std::string source =
      "// Written by tools/assets.\n#include <cstdint>\n#include <span>\n\n"
      "std::span<const uint8_t> GetBuiltInPackage() {\n  static const uint8_t bytes[] = \"";
  for (size_t i = 0; i < bytes.size(); ++i) {
    char escape[5];
    std::snprintf(escape, sizeof escape, "\\x%02x", bytes[i]);
    source += i % 28 == 0 ? std::string("\"\n      \"") + escape : escape;
  }
  return source + "\";\n  return {bytes, sizeof bytes - 1};\n}\n";
}

/// An unchanged file keeps its date, so that nothing is compiled or linked again.
void WriteIfChanged(const char* path, const std::string& content) {
  std::ostringstream old;
  old << std::ifstream(path, std::ios::binary).rdbuf();
  if (old.str() == content) return;
  if (!(std::ofstream(path, std::ios::binary) << content << std::flush))
    throw ZException("Could not write the output.");
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 3) {
    std::fputs("usage: assets DEFINITION.xml OUTPUT.cpp|OUTPUT.zrf\n", stderr);
    return 2;
  }
  try {
    ZFont icons;
    icons.LoadSystemFont("Material Icons", false, false, false);
    const std::vector<uint8_t> style = MakeStyle(ZString::FromUTF8(arguments[1]), icons);
    if (std::string_view(arguments[2]).ends_with(".zrf")) {
      WriteIfChanged(arguments[2], {style.begin(), style.end()});
      return 0;
    }
    Package module(ZXMLItem("package"));
    AddModulePictures(module, icons);
    module.Add("zstyle", style, false);
    WriteIfChanged(arguments[2], ToSource(module.GetBytes()));
    return 0;
  } catch (const ZException& failure) {
    std::fprintf(stderr, "assets: %s\n", failure.message.ToUTF8().c_str());
    return 1;
  }
}
