// The adapter's editor opcodes. Hosts may send them on another thread than all other opcodes.

#include "plugin/base/audio_plugin.h"
#include "plugin/host/embedded_editor.h"
#include "plugin/vst2/adapter.h"

namespace vst2 {

intptr_t ZAudioPluginVSTAdapter::AnswerForEditor(ToEffect opcode, int index, intptr_t value, void* data) {
  switch (opcode) {
    case ToEffect::GetEditorRectangle:
      return data && GetEditorRectangle(*static_cast<Rectangle**>(data));
    case ToEffect::OpenEditor:
      if (!data || !editor->Open(reinterpret_cast<uintptr_t>(data))) return 0;
      calls.StartQueueing();
      return 1;
    case ToEffect::CloseEditor:
      editor->Close();
      calls.StopQueueing();
      return 0;
    case ToEffect::KeyDown:
    case ToEffect::KeyUp:
      return editor->ProcessVSTKeyDown({index, static_cast<uint8_t>(value), opcode == ToEffect::KeyDown});
    default:
      return 0;
  }
}

bool ZAudioPluginVSTAdapter::GetEditorRectangle(Rectangle*& result) {
  const std::optional<ZPoint> size = editor->GetSize();
  if (!size) return false;
  const auto narrow = [](int length) { return static_cast<int16_t>(std::min(length, INT16_MAX)); };
  editorRectangle = {0, 0, narrow(size->y), narrow(size->x)};
  result = &editorRectangle;
  hostSize = *size;
  return true;
}

// After a refusal the editor goes back to what the host's window has room for.
void ZAudioPluginVSTAdapter::RequestEditorSize(ZPoint size) {
  if (CallHost(ToHost::ResizeEditor, size.x, size.y))
    hostSize = size;
  else
    editor->Resize(hostSize);
}

bool ZAudioPluginVSTAdapter::ChangeEditorSize(int width, int height) {
  if (!plugin->IsEditorOpen()) return false;
  calls.Send({.kind = ZHostCall::Kind::ResizeEditor, .size = {width, height}});
  return true;
}

}  // namespace vst2
