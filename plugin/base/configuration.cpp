/*
 * Preferences are read from their XML file for each query and written back for each change.
 * Getters go through Load, which swallows errors of reading, so that their own fallbacks answer.
 * Setters go through Change, which edits the document under the protection of ChangeSharedDocument
 * and lets its errors out to the caller. Sizes, editor mode and default settings lie in `global`,
 * the default settings as hex text in an element of their own.
 */
#include "plugin/base/configuration.h"

#include "core/base/exception.h"
#include "core/io/path_text.h"
#include "core/text/formatter.h"
#include "core/text/text_scanner.h"
#include "core/xml/shared_document.h"

namespace {

constexpr int LargestSize = 0x7FFF;

/// Every plug-in has a key of its own. Names in keys have no blanks.
ZString DefaultSizeKey(const ZString& pluginName) {
  // "My Filter 2" gives "DefaultSizeMyFilter2". Control characters are dropped along with the
  // blanks.
  ZString key = "DefaultSize";
  for (int i = 0; i < pluginName.Length(); i++)
    if (pluginName[i] > ' ') key += ZString::FromChar(pluginName[i]);
  return key;
}

}  // namespace

ZXMLItem ZConfigurationFile::Load() const {
  ZXMLItem configuration("Configuration");
  try {
    configuration.LoadFromFile(path);
  } catch (const ZException&) {
  }
  return configuration;
}

void ZConfigurationFile::Change(const std::function<void(ZXMLItem&)>& change) const {
  ChangeSharedDocument(path, "Configuration", [&](ZXMLItem& configuration) {
    change(configuration);
    // Set after the callback, which may assign a whole other item: the root keeps its name even
    // then.
    configuration.name = "Configuration";
  });
}

ZString ZConfigurationFile::GetAttribute(const ZString& name, const ZString& missing) const {
  return Load().GetAttribute(name, missing);
}

ZConfiguration::ZConfiguration(const ZModule& module)
    : plugins(GetPathIn(module.GetMakerDataPath(), "ZPluginConfiguration.xml")),
      global(GetPathIn(module.GetModuleDataPath(), "GlobalConfiguration.xml")) {}

ZPoint ZConfiguration::GetDefaultSize(const ZString& pluginName) const {
  // The file may hold any numbers: -5 by 100000 becomes 0 by 32767.
  const ZPoint size = ParsePointText(global.GetAttribute(DefaultSizeKey(pluginName)));
  return {std::clamp(size.x, 0, LargestSize), std::clamp(size.y, 0, LargestSize)};
}

void ZConfiguration::SetDefaultSize(const ZString& pluginName, ZPoint size) const {
  global.SetAttribute(DefaultSizeKey(pluginName), Format("{0.6},{1.6}", size.x, size.y));
}

void ZConfiguration::ResetDefaultSize(const ZString& pluginName) const {
  global.Change([&](ZXMLItem& configuration) { configuration.RemoveAttribute(DefaultSizeKey(pluginName)); });
}

ZEditorMode ZConfiguration::GetEditorMode(ZEditorMode missing) const {
  // Kept in a local, because `name` points into it until the parse is done. `missing` answers for
  // an absent attribute only, not for a name that is unknown.
  const ZXMLItem configuration = global.Load();
  const ZString* name = configuration.FindAttribute("EditorMode");
  return name ? static_cast<ZEditorMode>(NamesOf(ZEditorMode{}).Parse(*name)) : missing;
}

void ZConfiguration::SetEditorMode(ZEditorMode mode) const {
  global.SetAttribute("EditorMode", NamesOf(mode).GetName(static_cast<int>(mode)));
}

std::optional<ZXMLItem> ZConfiguration::GetDefaultSettings() const {
  const ZXMLItem configuration = global.Load();
  const ZXMLItem* stored = configuration.FindSubItem("DefaultSettings");
  if (!stored) return {};
  try {
    ZXMLItem settings;
    settings.LoadFromHexText(stored->text, true);
    return settings;
  } catch (const ZException&) {
    return {};
  }
}

void ZConfiguration::SetDefaultSettings(const ZXMLItem& settings) const {
  // Encoded before Change, so that the file is not held meanwhile and a failure here leaves it
  // untouched.
  const ZString text = settings.ToHexText(true);
  global.Change([&](ZXMLItem& configuration) { configuration.GetOrAddSubItem("DefaultSettings").text = text; });
}

const ZEnumNames& NamesOf(ZEditorMode) {
  // In the order of the enum, whose values serve as indices. These words are stored in the file,
  // so a renamed one no longer matches what users have saved.
  static constexpr const char* names[] = {"Sliders", "Knobs", "Buttons"};
  return EnumTable<names>;
}
