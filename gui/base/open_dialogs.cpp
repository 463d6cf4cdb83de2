#include "gui/base/open_dialogs.h"

#include "core/base/never_destroyed.h"
#include "gui/base/control.h"
#include "gui/base/loop_stack.h"

namespace {

struct OpenDialog {
  const ZControl* owner;              // null once it is gone
  std::function<void(int)> onClosed;  // outlives the window, which may use what it holds
  std::unique_ptr<ZControl> window;
};

using List = std::vector<OpenDialog>;  // the newest last

List& All() {
  static NeverDestroyed<List> all;
  return *all;
}

OpenDialog Take(OpenDialog& dialog) {
  const auto place = All().begin() + (&dialog - All().data());
  OpenDialog taken = std::move(*place);
  All().erase(place);
  // A list that is never destroyed must hold no memory when the library is unloaded.
  if (All().empty()) All().shrink_to_fit();
  return taken;
}

/// The newest one that suits, or null.
OpenDialog* Find(const std::function<bool(const OpenDialog&)>& suits) {
  const auto found = std::find_if(All().rbegin(), All().rend(), suits);
  return found == All().rend() ? nullptr : &*found;
}

void Finish(OpenDialog& dialog) {
  const OpenDialog closed = Take(dialog);
  const ZControlRef<const ZControl> owner = closed.owner;  // hiding the window may delete it
  closed.window->TopLevel.HideWindow();
  if (owner && closed.onClosed) closed.onClosed(closed.window->TopLevel.ModalResult);
}

}  // namespace

void ShowDialog(ZControl& owner, std::unique_ptr<ZControl> dialog, std::function<void(int)> onClosed) {
  dialog->TopLevel.ShowUntilResult(&owner);
  All().push_back({&owner, std::move(onClosed), std::move(dialog)});
}

bool ZOpenDialogs::FinishClosed() {
  OpenDialog* const closed = Find([](const OpenDialog& dialog) {
    return dialog.window->TopLevel.ModalResult != ZResult::None && !ZLoopStack::HasLoopAbove(*dialog.window);
  });
  if (closed) Finish(*closed);
  return closed;
}

void ZOpenDialogs::FinishAbove(const ZControl& window) {
  while (OpenDialog* const dialog = Find([&](auto& each) { return IsAbove(each.window.get(), window); })) {
    dialog->window->TopLevel.CloseWithOwnedWindows();
    try {
      Finish(*dialog);
    } catch (...) {  // there is no window left that could show it
    }
  }
}

void ZOpenDialogs::DeleteOf(const ZControl& owner) {
  while (OpenDialog* const dialog = Find([&](auto& each) { return each.owner == &owner; })) {
    if (ZLoopStack::HasLoopAbove(*dialog->window)) {  // one of its handlers is still running
      dialog->owner = nullptr;
      dialog->window->TopLevel.CloseWithOwnedWindows();
    } else {
      Take(*dialog);
    }
  }
}
