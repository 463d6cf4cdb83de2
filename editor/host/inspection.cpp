/*
 * Walks the visible windows and controls of one editor on the GUI thread and passes their
 * rectangles to the receiver, while the calling thread sleeps on a semaphore. A repeating timer
 * starts the walk, because its function gets a turn only once waiting input has been handled. The
 * rows, cells or tabs of a control come right after it and before its child controls.
 */
#include "editor/host/inspection.h"

#include "core/threads/semaphore.h"
#include "editor/host/plugin_editor.h"
#include "editor/host/shown_text.h"
#include "gui/base/caption_button.h"
#include "gui/base/gui_thread.h"
#include "gui/base/windows.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/tab_set.h"
#include "plugin/base/guarded.h"

namespace {

/// The buttons of a caption are numbered; their descriptions have the names.
const ZString& GetName(const ZControl& control) {
  // A caption button is a grandchild of the window whose descriptions name it, hence the two steps
  // up. The control must have a parent, so VisitWindow takes the window's own name directly.
  if (control.Parent->CaptionElement && control.Parent->Parent)
    for (const auto& description : control.Parent->Parent->CaptionButtons)
      if (description->Button == &control) return description->Name;
  return control.Name;
}

bool IsOn(const ZControl& control) {
  if (auto* const button = dynamic_cast<const ZButton*>(&control)) return button->IsSwitched();
  auto* const box = dynamic_cast<const ZCheckBox*>(&control);
  return box && box->IsChecked();
}

struct Inspector {
  void Report(const ZControl& control, const ZString& path, const ZString& text, const ZRect& rect, bool on,
              bool enabled = true) const {
    // An empty rectangle drops this entry alone; Visit still goes on to the children.
    if (rect.IsEmpty()) return;
    const ZPoint origin = control.GetScreenPosition();
    // `rect` is relative to the control: an origin of 100, 50 and a row at 4, 20 give 104, 70. The
    // texts are temporaries, so the receiver has to copy what it keeps.
    receiver(context, {path.ToUTF8().c_str(), text.ToUTF8().c_str(), origin.x + rect.left, origin.y + rect.top,
                       rect.Width(), rect.Height(), enabled && control.IsEnabledInTree(), on, control.HasFocus()});
  }

  void Visit(const ZControl& control, const ZString& path) const {
    if (!control.IsVisible()) return;
    Report(control, path, GetShownText(control), control.VisibleRect, IsOn(control));
    const auto itemPath = [&](int index) { return path + "/" + ZString::FromInteger(index); };
    if (auto* const list = dynamic_cast<const ZListBoxBase*>(&control)) {
      // Rows out of view are left out, and the others keep their index in the whole list: of 10
      // rows, with 7 the first visible and room for 5, rows 7 to 9 are reported.
      const int end = std::min(list->Count(), list->GetFirstVisible() + list->GetVisibleCount());
      for (int i = list->GetFirstVisible(); i < end; i++) {
        const ZListItem& item = list->GetListItem(i);
        Report(control, itemPath(i), GetShownText(item.GetContent()), list->GetItemRect(i),
               i == list->GetCurrentIndex(), item.Enabled);
      }
    } else if (auto* const selector = dynamic_cast<const ZSelector*>(&control)) {
      // The texts come from the bound value; without one the cells are still reported, with empty
      // texts.
      for (int i = 0; i < selector->GetItemCount(); i++)
        Report(control, itemPath(i), selector->GetValue() ? selector->GetValue()->GetStepText(i) : ZString(),
               selector->GetItemRect(i), i == selector->GetSelected());
    } else if (auto* const tabs = dynamic_cast<const ZTabSet*>(&control)) {
      for (int i = 0; i < tabs->GetTabCount(); i++)
        Report(control, itemPath(i), ZString(), tabs->GetTabRect(i), i == tabs->GetSelected());
    }
    for (const ZControl* child : control.Children) Visit(*child, path + "/" + GetName(*child));
  }

  void VisitWindow(ZControl& window) const {
    // A hidden window ends this branch, so the windows that it owns are not reported either.
    if (!window.TopLevel.IsWindowVisible()) return;
    window.UpdateWindow();
    window.TopLevel.ReadNativeRect(false);
    Visit(window, window.Name);
    for (ZControl* owned : window.TopLevel.GetOwnedWindows()) VisitWindow(*owned);
  }

  ZInspectionReceiver receiver;
  void* context;
};

}  // namespace

void InspectEditor(uintptr_t parent, ZInspectionReceiver receiver, void* context) {
  Guarded([&] {
    const ZEventThreadUser guiThread;
    if (!ZWindows::Get()) return;
    ZSemaphore done;
    ZGuiTimer idle;  // timers run only when no input waits
    RunOnGuiThread([&] {
      ZControl::GetScreenCursorPosition();  // a round trip, which fetches the events that the display has sent
      idle.Every(1, [&] {
        // While the windows ignore the mouse, the timer keeps running and tries again on its next
        // turn.
        if (ZWindows::Get()->IgnoresMouse()) return;
        for (ZControl* window : ZWindows::Get()->Windows)
          if (auto* const editor = dynamic_cast<ZPluginEditor*>(window); editor && editor->GetHostWindow() == parent)
            Guarded([&] { Inspector{receiver, context}.VisitWindow(*editor); });
        // Reached also when no window belongs to `parent`, so the caller is not left waiting.
        idle.Stop();
        done.Unlock();
      });
    });
    // The timer's function unlocks this while it is still running and using the locals above by
    // reference, so the lock alone is not enough to let them go.
    done.Lock();
    RunOnGuiThread([] {});  // the timer's function has returned
  });
}
