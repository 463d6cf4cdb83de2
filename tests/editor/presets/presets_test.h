// An editor of one text, with the presets of that text.
#pragma once

#include "editor/presets/preset_buttons.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/edit.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_manager.h"
#include "tests/plugin/presets/presets_folder.h"
#include "tests/support/gui/gui_test.h"

struct PresetsTest : GuiTest {
  static constexpr const char* File = "Testpresets.xml";

  PresetsTest() {
    // One callback serves both directions: it writes the text into the record on saving and takes
    // it from there on loading. It holds a pointer to the fixture, which owns the manager and so
    // outlives it.
    manager.Setup(folder.Path(), "Test", [this](const ZStoreRecord& record) {
      if (record.saving)
        record.item.SetAttribute("value", ZString::FromUTF8(value));
      else
        value = record.item.GetAttribute("value").ToUTF8();
    });
    editor->TopLevel.InitializeWindow(nullptr, "Editor", false, {50, 50}, {500, 200});
    editor->TopLevel.PluginEditor = true;
  }

  void ShowEditor(ZPresetsButtonOptions options = {}, ZPresetPreview preview = {}) {
    CreatePresetsButton({manager, std::move(preview)}, *editor, options);
    Show(*editor);
  }
  void Open() {
    // Shows the editor with default options only if the test hasn't shown it yet. A test that
    // needs a menu or a preview calls ShowEditor first.
    if (!editor->TopLevel.IsShown()) ShowEditor();
    Click(Find(*editor, "presetbutton"));
  }
  ZControl& Get(const std::string& path) {
    ZControl* const window = FindWindow("Testpresets");
    if (!window) throw std::runtime_error("The preset window is not open");
    return Find(*window, path);
  }
  ZListBoxBase& List() { return dynamic_cast<ZListBoxBase&>(Get("listbox")); }
  static Spot Row(ZListBoxBase& list, int index) {
    const ZRect row = list.GetItemRect(index);
    return {list, {row.left + 5, (row.top + row.bottom) / 2}};
  }

  /// For the next text entry. `meanwhile` runs while it is open.
  void Enter(const char* proposal, const char* text, std::function<void()> meanwhile = {}) {
    // The captured strings are only pointers and have to live until the dialog opens, as literals
    // do. The proposal is checked before `meanwhile` can change anything.
    InModal([=, this](ZControl& dialog) {
      auto& edit = Find<ZEdit>(dialog, "Editor");
      EXPECT_EQ(edit.GetText().ToUTF8(), proposal);
      if (meanwhile) meanwhile();
      edit.SetText(text);
      Click(Find(dialog, "Ok"));
    });
  }
  void Answer(const char* button, std::function<void()> meanwhile = {}) {
    InModal([=, this](ZControl& box) {
      // Runs before the click, so the file can change between the question and its answer.
      if (meanwhile) meanwhile();
      Click(Find(box, button));
    });
  }

  /// The file in short: "A=1 Drums(B=2)".
  std::string Stored() {
    ZXMLItem root;
    root.LoadFromFile(folder.Path(File));
    return Describe(root);
  }
  // Calls itself for folders, and a nameless item leaves its name empty: "Drums(=0 B=2 ())".
  // Compressed presets are expanded first, so the text doesn't depend on how the file stores them.
  static std::string Describe(const ZXMLItem& parent) {
    std::string text;
    for (const auto& item : parent.GetSubItems()) {
      text += (text.empty() ? "" : " ") + item->GetAttribute("name").ToUTF8();
      text += item->name == "preset" ? "=" + ExpandPresetItem(*item).GetAttribute("value").ToUTF8()
                                     : "(" + Describe(*item) + ")";
    }
    return text;
  }

  // The members are destroyed from the last to the first, so the editor and its preset button go
  // before the manager they use.
  PresetsFolder folder;
  std::string value = "now";
  ZPresetManagerBase manager;
  std::unique_ptr<ZWindow> editor = std::make_unique<ZWindow>();
};
