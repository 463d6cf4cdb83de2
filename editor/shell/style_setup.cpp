/*
 * Starts the GUI with the stored style, and lets the user edit that style or return to the
 * default. InitializeZWindows loads the style only when no window system exists yet, since all
 * editors in the process share it. EditStyle compares the style's configuration before and after
 * its window was open, fits the open editors to the result, and writes the file if something
 * differs. ResetStyle merely deletes the file, which makes the next load fall back to the
 * defaults.
 */
#include "editor/shell/style_setup.h"

#include <cstdio>

#include "core/base/exception.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "editor/colors/color_editor.h"
#include "editor/colors/style_window.h"
#include "editor/host/plugin_editor.h"
#include "editor/shapes/signal_generator_editor.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "gui/start_gui.h"
#include "gui/styles/definition.h"
#include "gui/styles/textured_style.h"
#include "platform/clipboard.h"

namespace {

ZString GetStyleFilePath(const ZModule& module) {
  return GetPathIn(module.GetModuleDataPath(), "Style.cfg");
}

// A missing file, as at the first start, and an unreadable one end the same way. The handler
// builds a fresh item, so nothing half read gets into the defaults.
ZXMLItem LoadStyleConfiguration(const ZModule& module) try {
  ZXMLItem stored;
  stored.LoadFromFile(GetStyleFilePath(module));
  return stored;
} catch (const ZException&) {
  ZXMLItem defaults;
  defaults.SetAttribute("Style", ZTexturedStyle::BuiltInStyleName);
  for (int index = 0; const char* color : {"F9A002B6", "F9A002FF", "E7DE81DC", "2CE312FF"})
    defaults.SetAttribute(GetMainColorKey(index++), color);
  return defaults;
}

/// An open editor with its present size. All editors in the host's process share the style.
struct SizedEditor {
  // Tested before it is used in EditStyle, since an editor can close while the style window is
  // open.
  ZControlRef<ZPluginEditor> editor;
  ZPoint size;
};

std::vector<SizedEditor> GetEditors() {
  std::vector<SizedEditor> editors;
  // The list holds every kind of window; the cast picks out the plug-in editors.
  for (ZControl* window : ZWindows::Get()->Windows)
    if (auto* const editor = dynamic_cast<ZPluginEditor*>(window)) editors.push_back({editor, editor->GetSize()});
  return editors;
}

/// There is no window yet that could show it.
void Warn(const ZString& text) {
  std::fprintf(stderr, "%s: %s\n", ZModule::ProductName, text.ToUTF8().c_str());
}

}  // namespace

bool InitializeZWindows(const ZModule& module) try {
  ZBaseStyle::ConfigurationWindow = &ShowStyleConfiguration;
  RegisterColorElements();
  ZSignalGeneratorEditor::RegisterXmlElement();
  CloseOnDeactivateDefault = true;
  // The registrations above are repeated harmlessly by every call, but a running GUI keeps its
  // style, so none is passed here.
  if (ZWindows::Get()) return StartGui();
  if (const ZString folder = module.GetMakerDataPath(); !folder.IsEmpty())
    SetClipboardFile(PathToSystem(CombinePaths(folder, "Clipboard")));
  auto style = std::make_unique<ZTexturedStyle>();
  // A style that fails to load is reported as text, not thrown, so the start goes on with the
  // fallback after the warning.
  const ZString failure = style->LoadOrFallBack(LoadStyleConfiguration(module), nullptr);
  if (!failure.IsEmpty()) Warn(failure);
  return StartGui(std::move(style));
} catch (const ZException&) {
  Warn(
      Translate("Could not load required resources. The software hasn't been installed correctly. Please reinstall the "
                "software and contact our support if it won't help."));
  return false;
}

void EditStyle(ZPluginEditor& editor) {
  ZStyle& style = editor.GetStyle();
  const auto getConfiguration = [&style] {
    ZXMLItem configuration("StyleConfiguration");
    style.WriteConfiguration(configuration);
    return configuration;
  };
  const ZString configured = getConfiguration().ToHexText(false);
  // The sizes are taken now, before a new style can make the editors grow.
  const auto finish = [&editor, getConfiguration, configured, before = GetEditors()](bool changed) {
    // Lists the editors afresh, as some may have opened meanwhile. Rebuilding comes first, since
    // the loop below gives a size back only to editors that fit the scale. Without a change, only
    // the editor that opened the window gets its size back.
    for (const auto& [open, size] : GetEditors())
      if (!open->FitsScale()) open->RecreateEditor();
    // They have grown with the style, but never shrink by themselves.
    for (const auto& [open, size] : before)
      if (open && open->FitsScale() && (changed || open == &editor)) open->RequestSize(size);

    // Another host may have written the file since this one read it: a mere look must not bring the old style back.
    const ZXMLItem configuration = getConfiguration();
    if (configuration.ToHexText(false) != configured) configuration.SaveToFile(GetStyleFilePath(editor.GetModule()));
  };
  style.ShowConfigurationWindow(editor, finish);
}

void ResetStyle(const ZModule& module) {
  const ZString path = GetStyleFilePath(module);
  // No file means that the defaults apply already, so that is no error. The style in use stays
  // until the next start.
  if (ZFile::PathExists(path)) ZFile::Delete(path);
}
