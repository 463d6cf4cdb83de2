#pragma once

#include <functional>
#include <optional>

#include "core/base/geometry.h"
#include "core/module/module.h"
#include "core/values/enum_catalogue.h"

enum class ZEditorMode { Sliders, Knobs, Buttons };
const ZEnumNames& NamesOf(ZEditorMode);

/// A small file of settings that outlive an instance: attributes of an XML element "Configuration". Nothing is kept in
/// memory: other instances and processes change it, too.
class ZConfigurationFile {
 public:
  explicit ZConfigurationFile(ZString path) : path(std::move(path)) {}

  /// Never throws: a file that is missing or damaged gives an empty element.
  ZXMLItem Load() const;
  /// Loads, changes and replaces the file while nobody else does. A damaged file is kept beside the new one, with
  /// "damaged" in its name. Throws when the file can't be written; then it is as it was.
  void Change(const std::function<void(ZXMLItem& configuration)>& change) const;

  ZString GetAttribute(const ZString& name, const ZString& missing = ZString()) const;
  bool GetBool(const ZString& name, bool missing) const { return Load().GetBool(name, missing); }
  template <class Value>
  void SetAttribute(const ZString& name, const Value& value) const {
    Change([&](ZXMLItem& configuration) { configuration.SetAttribute(name, value); });
  }

 private:
  ZString path;
};

/// The user's preferences. Getters never throw; setters throw when the setting could not be stored. Reads and writes
/// files: not for the audio thread.
class ZConfiguration {
 public:
  explicit ZConfiguration(const ZModule& module);

  /// Shared by all plug-ins of the maker. Also "OnlinePresetExchange" and "Server".
  const ZConfigurationFile plugins;
  /// This product's. Also "AutomationCompatibilityMode".
  const ZConfigurationFile global;

  /// Eight channels a bus instead of two.
  bool GetSurround() const { return plugins.GetBool("Surround", false); }
  void SetSurround(bool on) const { plugins.SetAttribute("Surround", on); }
  bool GetConfirmationEnabled() const { return plugins.GetBool("ConfirmationEnabled", true); }
  void SetConfirmationEnabled(bool on) const { plugins.SetAttribute("ConfirmationEnabled", on); }
  /// Whether controls leave the mouse pointer where it is.
  bool GetTabletMode(bool missing) const { return plugins.GetBool("TabletMode", missing); }
  void SetTabletMode(bool on) const { plugins.SetAttribute("TabletMode", on); }

  /// Of the editor of one plug-in, in pixels; 0 by 0 when the user has set none.
  ZPoint GetDefaultSize(const ZString& pluginName) const;
  void SetDefaultSize(const ZString& pluginName, ZPoint size) const;
  void ResetDefaultSize(const ZString& pluginName) const;

  ZEditorMode GetEditorMode(ZEditorMode missing) const;
  void SetEditorMode(ZEditorMode mode) const;

  /// What a new instance starts with; none when the user has stored nothing, or it is damaged.
  std::optional<ZXMLItem> GetDefaultSettings() const;
  void SetDefaultSettings(const ZXMLItem& settings) const;
};
