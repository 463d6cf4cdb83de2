// Puts Brenvik's editor together.
#pragma once

#include <memory>

class ZAudioPlugin;
class ZEmbeddedEditor;

/// ZProduct::createEditor, for a plug-in that CreatePluginObject has made. Builds no window yet.
std::unique_ptr<ZEmbeddedEditor> CreateBrenvikEditor(ZAudioPlugin& plugin);
