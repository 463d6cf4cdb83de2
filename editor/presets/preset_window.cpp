/*
 * Builds the window from a folder tree and a preset list, and keeps both in step with the
 * document. A selection in the tree leads to Actualise, which refills the list from the folder's
 * element. The buttons go through Run, which shows the document anew if an action fails after the
 * file has changed. Nodes and rows refer to elements of the document, so ShowDocument must rebuild
 * both after each change.
 */
#include "editor/presets/preset_window.h"

#include "core/base/exception.h"
#include "editor/presets/preset_tree.h"
#include "gfx/drawer.h"
#include "gui/base/windows.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/strip_layout.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/button.h"
#include "gui/widgets/splitter.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_manager.h"

namespace {

// Valid only until the document changes, as the row refers to the preset's element and does not
// copy it.
struct PresetRow : ZListBoxItem {
  PresetRow(const ZContentData& content, const ZXMLItem& preset) : ZListBoxItem(content), preset(preset) {}
  const ZXMLItem& preset;
};

}  // namespace

class ZPresetWindow::List : public ZListBoxT<PresetRow> {
 public:
  using ZListBoxT::ZListBoxT;

  /// Lays the rows out once, not after each of thousands.
  void Fill(const ZXMLItem& folder, const ZPresetType& type) {
    // Read before Clear, since the rows are replaced and only the position can be carried over.
    const int previous = GetCurrentIndex();
    ZDrawer drawer = CreateDrawer();
    int width = 0;
    items.Clear();
    for (const ZXMLItem& preset : ZXMLItemsNamed(folder, "preset")) {
      const auto content = type.GetPresetMenuContent(preset, *this);
      // Presets left out here make row numbers differ from positions in the folder; that is why
      // each row carries its preset.
      if (!content) continue;
      width = std::max(width, (*content)->ComputeSize(drawer).x);
      items.Insert(items.Count(), std::make_unique<PresetRow>(**content, preset));
    }
    SetColumnWidth(width + ScaleX(10));
    // If the last of five rows is gone, index 4 is no longer valid and the selection returns to
    // the first row.
    SetSelected(IsValidIndex(previous) ? previous : 0, false);
    // Before its first placement the list has room for one row, so selecting scrolled further than needed.
    if (!std::exchange(hasSize, TopLevel.IsPrepared())) SetFirstVisible(0);
    EnsureVisible(GetCurrentIndex());
  }

  void Select(const ZXMLItem& preset) {
    // Finds the row by address. When the preset is not listed, the selection stays as it is.
    for (int i = 0; i < Count(); i++)
      if (&GetItem(i).preset == &preset) SetSelected(i, false);
  }

 private:
  bool hasSize = false;
};

// The type is copied, so a temporary one will do; its manager is only referred to.
ZPresetWindow::ZPresetWindow(const ZPresetType& type, std::unique_ptr<ZPresetDocument> opened, ZControl& owner)
    : ZWindow(type.manager.GetRootName()), type(type), document(std::move(opened)) {
  TopLevel.InitializeWindow(&owner, Translate("Presets"), true, {}, {1, 1});
  SetHelp(Translate("<name>Preset management window</name> provides management for your presets."));
  auto& splitter = Add<ZSplitter>("splitter");
  splitter.SetGrid(2, 1);
  SetClientControl(&splitter);
  CreateTree(splitter);
  CreateList(splitter);
  splitter.SetCellControl(0, 0, tree);
  splitter.SetCellControl(1, 0, list);
  CreateCloseButton(*this);

  // Tree and list must both exist by now, because SelectPreset uses the one to fill the other.
  tree->Rebuild(document->Root(), {});
  const std::vector<ZXMLItem*> presets = CollectPresetItems(document->Root());
  // The index counts through the presets as CollectPresetItems lists them, across all folders; a
  // negative one means that there is no current preset. It is selected now and also noted, since
  // LoadState may yet move the selection.
  if (const int index = type.manager.FindCurrentPreset(document->Root()); index >= 0) {
    pendingPreset = presets[index];
    SelectPreset(*pendingPreset);
  }
}

void ZPresetWindow::CreateTree(ZControl& parent) {
  tree = &parent.Add<ZPresetTree>("tree");
  tree->SetCaption(Translate("Folders"), ZCaptionType::Small);
  tree->SetHelp(
      Translate("<name>Folders tree</name> lets you organize your presets into any number of folders. Use the buttons "
                "in the bottom to create, rename or delete subfolders."));
  tree->OnSelect.AddHandler(this, [this](auto&) { Actualise(); });
  tree->AddLayout<ZLayoutBottom>();
  // Also makes the strip the front layout, where AddButton puts the buttons; they must therefore
  // be added after this.
  tree->MoveLastLayoutTo(0);  // below the scroll bar too
  AddButton(*tree, "add", "Add", ZStdIcon::Add, &ZPresetWindow::OnNewFolder);
  // Only these two need a folder below the top one. Adding, exporting and importing work in the
  // top folder too.
  folderButtons = {&AddButton(*tree, "rename", "Rename", ZStdIcon::Pencil, &ZPresetWindow::RenameSelectedFolder),
                   &AddButton(*tree, "delete", "Delete", ZStdIcon::Delete, &ZPresetWindow::DeleteSelectedFolder)};
  AddButton(*tree, "export", "Export", ZStdIcon::Save, &ZPresetWindow::ExportPresetDirectory);
  AddButton(*tree, "import", "Import", ZStdIcon::Load, &ZPresetWindow::ImportPresetDirectory);
}

void ZPresetWindow::CreateList(ZControl& parent) {
  list = &parent.Add<List>("listbox");
  list->SetCaption(Translate("Presets"), ZCaptionType::Small);
  list->SetHelp(
      Translate("<name>Presets list</name> contains all presets available in selected folder. "
                "<control>Double-click</control> on a preset or use <control>Load</control> button to load a preset. "
                "Use buttons in the bottom of the list to perform additional changes."));
  list->SetItemHeight(0);
  list->SetComputeColumnCount(true);
  list->MinClientSize = {150, 300};
  list->OnItemDoubleClick.AddHandler(this, [this](auto&) { Run(&ZPresetWindow::LoadSelectedPreset); });
  list->OnEnterKey.AddHandler(this, [this](auto&) { Run(&ZPresetWindow::LoadSelectedPreset); });
  list->SetFocus();
  list->AddLayout<ZLayoutBottom>();
  list->MoveLastLayoutTo(0);
  ZButton& load = AddButton(*list, "load", "Load", ZStdIcon::Load, &ZPresetWindow::LoadSelectedPreset);
  AddButton(*list, "add", "Add", ZStdIcon::Add, &ZPresetWindow::AddNewPreset);
  // "Add" is not among them, because it must work in an empty folder.
  presetButtons = {&load,
                   &AddButton(*list, "replace", "Replace", ZStdIcon::Save, &ZPresetWindow::ReplaceSelectedPreset),
                   &AddButton(*list, "delete", "Delete", ZStdIcon::Delete, &ZPresetWindow::DeleteSelectedPreset)};
}

// Expects the button strip as the parent's first layout. The handler keeps its own copy of the
// action, as it runs long after this call.
ZButton& ZPresetWindow::AddButton(ZControl& parent, const char* name, const char* text, ZStdIcon icon,
                                  const Action& action) {
  auto& button = parent.Layouts.front()->Add<ZButton>(name, ZContentData{.text = Translate(text), .image = icon});
  button.TabStop = false;
  button.UseParentHelp = true;
  button.OnClicked.AddHandler(this, [this, action](auto&) { Run(action); });
  return button;
}

void ZPresetWindow::Run(Action action) {
  const ZControlRef<> self = this;
  const auto run = [&] {
    try {
      action(*this);
    } catch (const ZException&) {
      // The action may have deleted the window, so `self` is tested before any member is touched.
      // The selected folder can still be asked for after Refresh, since its place is put together
      // from the steps in the nodes and not from the elements. Rethrowing leaves the report to
      // RunGuarded.
      if (self && document->Refresh()) ShowDocument(GetSelectedFolder());
      throw;
    }
  };
  ZWindows::RunGuarded(run, this);
}

void ZPresetWindow::ShowDocument(const ZPresetPlace& folder) {
  // The pointer leads into the document as it was before the change; LoadState must not follow it
  // any more.
  pendingPreset = nullptr;
  tree->Rebuild(document->Root(), folder);
  Actualise();
}

void ZPresetWindow::SelectPreset(const ZXMLItem& preset) {
  // The order matters: the folder decides which rows Actualise creates, and only then can one be
  // selected. SelectFolder raises no event, hence the explicit call.
  tree->SelectFolder(*preset.GetParent());
  Actualise();
  list->Select(preset);
}

int ZPresetWindow::CountListedPresets() const {
  return list->Count();
}

ZPresetPlace ZPresetWindow::GetSelectedFolder() const {
  return tree->GetFolder().GetPlace();
}

std::optional<ZPresetPlace> ZPresetWindow::GetSelectedPreset() const {
  const PresetRow* const row = list->GetCurrentItem();
  // An empty list has no current row and gives no place.
  return row ? std::optional(ZPresetPlace::Of(row->preset)) : std::nullopt;
}

void ZPresetWindow::Actualise() {
  ZPresetFolder& folder = tree->GetFolder();
  list->Fill(folder.DirectoryItem, type);
  // The top folder has no parent, which disables renaming and deleting.
  SetControlsEnabled(folderButtons, folder.Parent);
  SetControlsEnabled(presetButtons, list->Count() > 0);
  Invalidate();
}

void ZPresetWindow::UpdatePlacement() {
  // Placement comes first, because Fill measures rows in scaled pixels and scrolls within the
  // list's height.
  ZWindow::UpdatePlacement();
  Actualise();
}

// The restored folder decides which presets the list has when its own selection is restored.
void ZPresetWindow::LoadState(const ZXMLItem& item) {
  // Applies the saved state to all controls but one. Two passes are needed: the first restores the
  // tree, Actualise then fills the list for that folder, and the second restores the list while
  // leaving the tree alone.
  const auto loadWithout = [&](ZControl& control) {
    control.EnableSaveState = false;
    ZWindow::LoadState(item);
    control.EnableSaveState = true;
  };
  loadWithout(*list);
  Actualise();
  loadWithout(*tree);
  // The manager's current preset wins over the saved selection, but only once, as the exchange
  // clears it.
  if (pendingPreset) SelectPreset(*std::exchange(pendingPreset, nullptr));
}
