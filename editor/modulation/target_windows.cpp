/*
 * Opens the editor windows and learn menus of modulators and multiparameters, and keeps them alive
 * for as long as their handlers may run. An entry point first tries StopLearning and goes on only
 * if nothing was learning. An editor then replaces the one in the slot of its index, while a menu
 * is built anew with commands that run later. Closing a window only hides it: the list still owns
 * it until DeleteClosedWindows finds no running loop of the editor. Changes made here end in
 * UpdateButtons, which tells the rest of the editor.
 */
#include "editor/modulation/target_windows.h"

#include "core/base/exception.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/modulator_editor.h"
#include "editor/modulation/multiparameter_editor.h"
#include "gui/base/loop_stack.h"
#include "gui/dialogs/menu.h"
#include "gui/styledtext/document.h"
#include "plugin/adapter/effect_adapter.h"
#include "plugin/adapter/target_model.h"

namespace {

// False for an empty list and for one whose entries are all disabled, so "Clear & Learn" then
// starts without a question. The lock is held for the whole scan.
bool HasTarget(const ZParameterToEditContainer& container) {
  const ZSynchronizerGuard hold(container.plugin.channelCountLock);
  return std::ranges::any_of(container.GetParameters(),
                             [](const auto& entry) { return bool(entry->ParameterEnabled); });
}

}  // namespace

ZTargetWindows::ZTargetWindows(ZAdapterEditor& editor)
    : editor(editor),
      modulatorEditors(editor.Adapter.Modulators.size()),
      multiParameterEditors(editor.Adapter.MultiParameters.size()) {
  // Picks up the windows that the user closes, and those that Close had to leave because a dialog
  // was running.
  tick.EveryTick([this] { DeleteClosedWindows(); });
}

ZTargetWindows::~ZTargetWindows() {
  // Without its "REC" button, nobody would know why it moves nothing.
  for (ZLFO& modulator : editor.Adapter.Modulators)
    if (modulator.IsLearning()) modulator.StopLearning();
  for (ZMultiParameter& multiParameter : editor.Adapter.MultiParameters)
    if (multiParameter.IsLearning()) multiParameter.StopLearning();
}

// Windows

void ZTargetWindows::ShowLFOEditor(int index) {
  // A wrong index throws here, before anything has changed. The slot lists were sized from the
  // same lists in the constructor, so they are indexed without a check.
  ZLFO& modulator = editor.Adapter.Modulators.at(index);
  if (StopLearning(modulator)) return;
  Close(modulatorEditors[index]);
  modulatorEditors[index] = &Show(std::make_unique<LFOEditor>(editor, modulator));
}

void ZTargetWindows::OpenMultiParameterEditor(int index) {
  ZMultiParameter& multiParameter = editor.Adapter.MultiParameters.at(index);
  if (StopLearning(multiParameter)) return;
  Close(multiParameterEditors[index]);
  multiParameterEditors[index] = &Show(std::make_unique<MultiParameterEditor>(editor, multiParameter, AutoGainBanks));
}

// The returned reference stays valid when the list grows, because the vector moves only the
// pointers and not the controls.
ZControl& ZTargetWindows::Show(std::unique_ptr<ZControl> created) {
  ZControl& window = *windows.emplace_back(std::move(created));
  window.TopLevel.ShowWindow();
  window.TopLevel.ActivateWindow();
  return window;
}

void ZTargetWindows::Close(ZControl* window) {
  if (window) window->TopLevel.CloseWithOwnedWindows();
  DeleteClosedWindows();
}

void ZTargetWindows::DeleteClosedWindows() {
  // One of their handlers may be waiting in a dialog.
  if (!ZLoopStack::HasLoopOf(&editor))
    std::erase_if(windows, [](const auto& window) { return !window->TopLevel.IsShown(); });
}

// Smart learn

void ZTargetWindows::ShowModulatorSmartLearnMenu(int index, ZControl& owner) {
  ZLFO& modulator = editor.Adapter.Modulators.at(index);
  if (StopLearning(modulator)) return;
  CreateLearnMenu(modulator, modulatorEditors[index]);
  menu->TopLevel.ShowModeless(&owner);
}

void ZTargetWindows::ShowMultiParameterSmartLearnMenu(int index, ZControl& owner) {
  ZMultiParameter& multiParameter = editor.Adapter.MultiParameters.at(index);
  if (StopLearning(multiParameter)) return;
  CreateLearnMenu(multiParameter, multiParameterEditors[index]);
  if (AttachController)
    AddMenuItem("Attach MIDI controller", "Opens MIDI settings, selects a free parameter and activates MIDI learn.",
                ZStdIcon::Process, [this, index] { AttachController(index); });
  menu->AddSeparator();
  for (int to = 0; to < std::ssize(editor.Adapter.MultiParameters); to++) {
    const ZString text = EscapeMarkup(Translate("Reorder -> Multiparameter ")) + ZString::FromInteger(to + 1);
    // The text counts from 1 and Reorder from 0: in the menu of index 2, "3" is disabled and "1"
    // calls Reorder(2, 0).
    menu->AddCommand(text, std::nullopt, [this, index, to] { Reorder(index, to); }).Enabled = to != index;
  }
  menu->TopLevel.ShowModeless(&owner);
}

// The commands run after this function has returned and still refer to `container` and `window`,
// so callers must pass elements of lasting lists, never temporaries. The slot is read when the
// command is chosen, so it is the editor of that moment that closes.
void ZTargetWindows::CreateLearnMenu(ZParameterToEditContainer& container, const ZControlRef<>& window) {
  const auto learn = [&](bool clear) {
    return [this, &container, &window, clear] {
      // A refusal returns before the editor closes or learning starts, so it changes nothing.
      if (clear && HasTarget(container) &&
          !editor.ConfirmLoss("Are you sure you want to replace the chosen parameters? This cannot be undone."))
        return;
      Close(window);
      container.StartLearning(clear);
      UpdateButtons();
    };
  };
  menu = std::make_unique<ZMenu>();
  AddMenuItem("Learn", "Records any parameters including ranges.", ZStdIcon::Pencil, learn(false));
  AddMenuItem("Clear & Learn", "Clears current parameters and then records parameters.", ZStdIcon::Pencil, learn(true));
}

void ZTargetWindows::AddMenuItem(const char* text, const char* hint, ZStdIcon icon, std::function<void()> command) {
  menu->Emplace(EscapeMarkup(Translate(text)), Translate(hint), icon, 0)
      .OnChosen.AddHandler(this, [command = std::move(command)](auto&) { command(); });
}

bool ZTargetWindows::StopLearning(ZParameterToEditContainer& container) {
  if (!container.IsLearning()) return false;
  container.StopLearning();
  // Sent only after learning has ended, and only if there was any; the early return above leaves
  // the host alone.
  ZTargetModel(container).SendRangesToHost();
  UpdateButtons();
  return true;
}

void ZTargetWindows::Reorder(int from, int to) {
  editor.Adapter.MoveMultiParameter(from, to);
  // A move can change what stands at each index between the two, not just at the ends: from 4 to
  // 1, the groups 1, 2, 3 and 4 are sent.
  for (int i = std::min(from, to); i <= std::max(from, to); i++) SendGroupToHost(editor.Adapter.MultiParameters[i]);
  UpdateButtons();
}

void ZTargetWindows::UpdateButtons() {
  editor.OnModulatorsChanged.Fire(this);
  for (const ZMultiParameter& multiParameter : editor.Adapter.MultiParameters)
    editor.OnMultiParameterChanged.Fire({{nullptr, this}, multiParameter.index});
}
