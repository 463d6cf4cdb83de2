/*
 * Connects a plug-in with a player for its sound and a window for its editor. Edits that the
 * plug-in reports are stored until TakeEdits and also queued for the player. The lock guards the
 * edits and the player's pointer, but not the window.
 */
#include "tools/host/editor_session.h"

#include "core/base/exception.h"

ZEditorSession::ZEditorSession(ZLoadedPlugin& plugin, ZSound sound, int blockSize) : plugin(plugin) {
  plugin.SetEditListener([this](int index, double value) {
    const std::lock_guard hold(lock);
    edits.push_back({index, value});
    if (player) player->QueueValue(index, value);
  });
  plugin.onResize = [this](ZPoint size) {
    if (window) window->Resize(size);
    return window != nullptr;
  };
  const std::lock_guard hold(lock);
  player = std::make_unique<ZLoopPlayer>(plugin, std::move(sound), blockSize);
}

ZEditorSession::~ZEditorSession() {
  CloseEditor();
  // The player is taken out under the lock but destroyed without it, so an edit reported meanwhile
  // can get the lock and finds no player.
  std::unique_lock hold(lock);
  std::unique_ptr<ZLoopPlayer> stopping = std::move(player);
  hold.unlock();
  stopping.reset();
  plugin.SetEditListener(nullptr);
  plugin.onResize = [](ZPoint) { return false; };
}

void ZEditorSession::OpenEditor(ZPoint position, bool withAlpha) {
  auto opened = std::make_unique<ZHostWindow>(plugin.GetName(), position, withAlpha);
  const std::optional<ZPoint> size = plugin.GetEditorSize();
  if (!size || !plugin.OpenEditor(opened->GetHandle())) throw ZException("The plug-in shows no editor.");
  // Kept only once the editor is open, so a refusal destroys the new window and leaves `window` as
  // it was.
  window = std::move(opened);
  window->Resize(*size);
  window->onResized = [this](ZPoint wish) {
    if (const ZPoint taken = plugin.ResizeEditor(wish); taken != wish) window->Resize(taken);
  };
  window->Show();
}

void ZEditorSession::CloseEditor() {
  plugin.CloseEditor();
  window.reset();
}

void ZEditorSession::Idle() {
  if (window) window->ProcessEvents();
  plugin.Idle();
}

std::vector<ZEditorSession::Edit> ZEditorSession::TakeEdits() {
  const std::lock_guard hold(lock);
  return std::exchange(edits, {});
}
