/*
 * Offers the plug-in's parameters in a tree with lists and hands the index of the chosen one to
 * the caller. SelectParameter fills the window, selects the current entry and gives the window to
 * ShowDialog, whose callback reads the selection when the dialog closes.
 */
#include "editor/parameters/parameter_selector.h"

#include "core/base/exception.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/button_rows.h"
#include "gui/trees/list_with_tree.h"
#include "plugin/base/audio_plugin.h"

namespace {

class ZStringListBoxWithTreeWindow final : public ZStringListBoxWithTree {
 public:
  ZStringListBoxWithTreeWindow(const ZString& name, const ZString& title, const ZString& rootText)
      : ZStringListBoxWithTree(nullptr, name, rootText) {
    SetControlType(ZControlType::Control);
    TopLevel.InitializeWindow(nullptr, title);
    // A saved selection would replace the caller's.
    Tree.EnableSaveState = List.EnableSaveState = SingleList.EnableSaveState = false;
    Tree.MinClientSize = List.MinClientSize = {240, 360};
    for (ZStringListBox* list : {&List, &SingleList})
      list->OnItemDoubleClick.AddHandler(this, [this](auto&) { TopLevel.CloseWithOk(); });
    Tree.OnItemDoubleClick.AddHandler(this, [this](auto&) {
      // A branch of the tree has no value of its own, so a double click there leaves the dialog
      // open.
      if (GetSelectedValue()) TopLevel.CloseWithOk();
    });
    CreateOkCancelButtons(*this, true);
  }
};

}  // namespace

void SelectParameter(const ZAudioPlugin& plugin, ZControl& owner, int current, std::function<void(int)> onChosen) {
  auto shown = std::make_unique<ZStringListBoxWithTreeWindow>("ParameterSelector", Translate("Select parameter"),
                                                              Translate("Global"));
  // Taken before `shown` is moved away; the window itself stays where it is, so the callback can
  // use the reference.
  ZStringListBoxWithTreeWindow& window = *shown;
  for (int i = 0; i < plugin.GetIdentifierCount(); i++) {
    ZStringList path;
    // "Filter - Cutoff" becomes the path "Filter", "Cutoff", and the entry's value is the
    // parameter's index.
    plugin.GetParameterID(i).SplitByText(" - ", path);
    window.AddEntry(path, i);
  }
  window.SelectValue(current);
  ShowDialog(owner, std::move(shown), [&window, onChosen = std::move(onChosen)](int result) {
    const std::optional<int> chosen = window.GetSelectedValue();
    if (result == ZResult::Ok && chosen) onChosen(*chosen);
  });
}
