#include "editor/modulation/unsaved_changes.h"

#include "editor/modulation/adapter_editor.h"
#include "gui/base/loop_stack.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/adapter/unautomated_state.h"
#include "plugin/base/guarded.h"

namespace {

// The worker may still be busy with what a click has asked for.
constexpr uint32_t SettlingMilliseconds = 250;
constexpr uint32_t ReportMilliseconds = 1000;

}  // namespace

ZUnsavedChanges::ZUnsavedChanges(ZAdapterEditor& editor) : editor(editor) {
  ZWindows::Get()->OnUserInput.AddHandler(this, [this](ZOnItemParams<const ZControl*>& input) {
    if (IsAbove(input.item, this->editor)) BeforeInput();
  });
  // What the user has chosen to load is compared with what was there before. A project that the host loads is saved.
  editor.OnSettingsLoaded.AddHandler(this, [this](auto&) {
    if (isCompared) Rest();
  });
}

ZUnsavedChanges::~ZUnsavedChanges() {
  if (before) Compare();
}

void ZUnsavedChanges::BeforeInput() {
  lastInput = GuiMilliseconds();
  isCompared = false;
  if (before) return;
  Guarded([this] {
    before = SaveUnautomatedState(editor.Adapter);
    timer.Every(SettlingMilliseconds, [this] { OnTimer(); });
  });
}

void ZUnsavedChanges::OnTimer() {
  const uint32_t now = GuiMilliseconds();
  if (now - lastInput < SettlingMilliseconds || IsAbove(WindowSystem().GetMouseCapture(), editor)) return;
  if (lastReport && now - *lastReport < ReportMilliseconds) return;
  // A dialog may stay open for long, and what it was opened for changes something only after it has closed.
  const bool goesOn = ZLoopStack::HasLoopOf(&editor);
  if (goesOn && isCompared) return;
  Compare();
  isCompared = true;
  if (!goesOn) Rest();
}

void ZUnsavedChanges::Rest() {
  before.reset();
  timer.Stop();
}

void ZUnsavedChanges::Compare() {
  Guarded([this] {
    ZByteBuffer now = SaveUnautomatedState(editor.Adapter);
    if (std::ranges::equal(now.View(), before->View())) return;
    before = std::move(now);
    lastReport = GuiMilliseconds();
    if (ZAudioPluginAdapter* const host = editor.Adapter.GetHost()) host->SendStateChange();
  });
}
