/*
 * Edits frequency areas on a private copy and hands the whole copy to the shared model after each
 * change. The global controls work on `edited`, the property controls on `selected`, a separate
 * copy of the current area. Commit first puts `selected` back into `edited`, then offers the
 * result to the model together with `stored`, the state it was based on. If the model refuses,
 * Actualise reads it anew. Code that moves, adds or removes areas must therefore keep `selected`
 * and `selectedIndex` in step before it calls Commit.
 */
#include "editor/equalizer/areas_window.h"

#include "core/base/exception.h"
#include "core/values/value_units.h"
#include "editor/colors/color_select_button.h"
#include "editor/presets/preset_buttons.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/button_rows.h"
#include "gui/layouts/strip_layout.h"
#include "gui/lists/list_box.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/panel.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"

namespace {

/// A row of the list. The window copies name and check state from the area, and the check state back.
using AreaRow = ZStringListBoxItem;

ZValueHolder IntegerValue(int* variable, int minimum, int maximum) {
  // Bound afterwards: a new value would bring a loaded number into its range without anybody having edited it.
  auto value = std::make_unique<ZValueNumber<int>>(minimum, minimum, maximum);
  // The window creates these values before its first Actualise, so the variable still holds the
  // initial value of its struct, and that becomes the default.
  value->defaultValue = std::clamp(*variable, minimum, maximum);
  value->maximumIncrement = 10;
  value->Bind(variable);
  return value;
}

}  // namespace

/// Dragging a row also moves its area.
class ZAreasWindow::List : public ZListBoxT<AreaRow> {
 public:
  List(ZControl* parent, const ZString& name, ZAreasWindow& window) : ZListBoxT(parent, name), window(window) {
    SavesItemState = false;  // the checks belong to the areas
  }

 private:
  // `to` is the index after the removal: moving 1 to 3 in A B C D first leaves A C D, then gives A
  // C D B. The list and `edited` have to end in the same order, since rows and areas are matched
  // by index alone.
  void MoveItem(int from, int to) override {
    ZListBoxT::MoveItem(from, to);
    auto& areas = window.edited.items;
    ZAreaSettings::Item moved = std::move(areas[from]);
    areas.erase(areas.begin() + from);
    areas.insert(areas.begin() + to, std::move(moved));
    // Must come before Commit, which would otherwise write the previously selected area over
    // whatever now stands at the old index.
    window.selected = areas[to];
    window.selectedIndex = to;
    window.Commit();
  }

  ZAreasWindow& window;
};

ZAreasWindow::ZAreasWindow(ZControl* owner, ZAreas& areas, const ZString& presetFolder) : areas(areas) {
  TopLevel.InitializeWindow(owner, Translate("Area settings"));
  SaveSubControlState = false;
  SetHelp(Translate(
      "<name>Area settings</name> window lets you mark frequency ranges in the graph with colored areas, for example "
      "the range of a voice. Areas do not change the sound."));
  CreateOkCancelButtons(*this, false);
  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameCaptionAndButton);
  SetClientControl(&scroller);
  AddGlobals(scroller.Container);
  AddList(scroller.Container);
  AddProperties(scroller.Container);
  // Runs after the three parts have filled `boundControls`. The list and the name field are not
  // among them; they have handlers of their own, which do more than commit.
  for (ZControl* control : boundControls) control->OnNotify.AddHandler(this, [this](auto&) { Commit(); });
  // Needs the list, the name field, the properties panel and the delete button, so it can only
  // follow their creation. The qualified call shows that no override of a derived class can run
  // from a constructor.
  ZAreasWindow::Actualise();

  areas.SetupPresets(Presets, presetFolder);
  CreatePresetsButton(Presets, *this);
  // The preset changes the model behind the window's copy, so the copy is read again before the
  // listeners are told.
  Presets.OnChange.AddHandler(this, [this](auto&) {
    Actualise();
    PostNotify();
  });
  // Compares with `stored` rather than `edited`. A successful Commit updates `stored`, so the
  // window's own changes do not count as foreign ones and do not rebuild the list during an edit.
  watch.Add([this] {
    if (this->areas.Copy() != stored) Actualise();
  });
}

// Being in `boundControls` gives a control both its Commit handler and its redrawing in
// BindSelected. A control left out would keep showing the previous area.
void ZAreasWindow::AddTracker(ZControl& panel, const ZString& name, const char* label, ZValueHolder value) {
  auto& tracker = panel.Add<ZTracker>(name, std::move(value));
  AddLabeledControl(panel, Translate(label), tracker);
  boundControls.push_back(&tracker);
}

void ZAreasWindow::AddGlobals(ZControl& body) {
  auto& panel = body.AddLayout<ZLayoutTop>().Add<ZPanel>("Globals");
  panel.SetCaption(Translate("Global settings"));
  AddTracker(panel, "RowHeight", "Row height", IntegerValue(&edited.rowHeight, 2, 64));
  AddTracker(panel, "Opacity", "Opacity", std::make_unique<ZValuePercents>(&edited.alpha));

  const auto addSwitch = [&](const char* name, const char* title, const char* info, bool* state) {
    boundControls.push_back(
        &panel.AddLayout<ZLayoutTop>().Add<ZCheckBoxWithInfo>(name, Translate(title), Translate(info), state));
  };
  addSwitch("MaximizeRows", "Maximize rows", "Makes the rows cover the entire area if possible.", &edited.maximizeRows);
  addSwitch("FromTop", "Start on the top", "Makes the first row at the top of the editor as opposed to bottom.",
            &edited.fromTop);
  addSwitch("InvertRows", "Invert rows", "Inverts the row order making the bottom one appear at the top.",
            &edited.invertRows);
}

void ZAreasWindow::AddList(ZControl& body) {
  list = &body.AddLayout<ZLayoutLeft>().Add<List>("ListBox", *this);
  list->MinClientSize.x = 200;
  list->ItemChecks = list->ItemsMovable = true;
  list->SetCaption(Translate("Areas"));
  // Nothing has to be saved before the switch to another row, because each edit has been committed
  // when it was made.
  list->OnSelect.AddHandler(this, [this](auto&) { BindSelected(); });
  list->OnCheck.AddHandler(this, [this](auto& params) {
    const int index = list->IndexOf(params.item);
    if (index < 0) return;
    // For the selected row the change must go into `selected`: Commit copies that over the item in
    // `edited` and would undo a change made there.
    auto& area = index == selectedIndex ? selected : edited.items[index];
    area.enabled = params.item->GetCheck() != ZCheckBoxState::Off;
    Commit();
  });

  const auto addButton = [&](const char* name, ZStdIcon icon, const char* help, void (ZAreasWindow::*action)()) {
    auto& button = list->AddCaptionButton(name, icon);
    button.Help = Translate(help);
    button.OnClick.AddHandler(this, [this, action](auto&) { (this->*action)(); });
    return &button;
  };
  addButton("Add", ZStdIcon::Plus, "<name><img icon=plus> button</name> adds a new area.", &ZAreasWindow::OnAdd);
  deleteButton = addButton("Delete", ZStdIcon::Minus, "<name><img icon=minus> button</name> deletes selected area.",
                           &ZAreasWindow::OnDelete);
}

void ZAreasWindow::AddProperties(ZControl& body) {
  properties = &body.Add<ZPanel>("Properties");
  properties->SetCaption(Translate("Area properties"));
  properties->MinClientSize.x = 200;
  body.SetClientControl(properties);

  nameEdit = &properties->Add<ZEdit>("Name");
  AddLabeledControl(*properties, Translate("Name"), *nameEdit);
  nameEdit->OnNotify.AddHandler(this, [this](auto&) {
    if (selectedIndex < 0) return;
    // Only the one row is updated in place. Rebuilding through Actualise would also set the text
    // of the field in which the user is typing.
    list->GetItem(selectedIndex).Text = selected.name = nameEdit->GetText();
    list->InvalidateItem(selectedIndex);
    Commit();
  });

  // Like the trackers below, bound to `selected` and not to an element of `edited.items`. The
  // vector may move its elements when areas come and go, while the address of the member stays the
  // same.
  auto& color = properties->Add<ZColorSelectButton>("Color", &selected.color);
  AddLabeledControl(*properties, Translate("Color"), color);
  boundControls.push_back(&color);
  AddTracker(*properties, "Min", "Min", std::make_unique<ZValueFrequencyLog>(&selected.minimum));
  AddTracker(*properties, "Max", "Max", std::make_unique<ZValueFrequencyLog>(&selected.maximum));
  AddTracker(*properties, "Row", "Row", IntegerValue(&selected.row, 0, 16));
  AddTracker(*properties, "Height", "Height", IntegerValue(&selected.height, 1, 16));
}

void ZAreasWindow::Actualise() {
  edited = stored = areas.Copy();
  const int current = list->GetCurrentIndex();
  list->RemoveAllItems();
  for (const auto& area : edited.items)
    list->Emplace(area.name).SetCheck(area.enabled ? ZCheckBoxState::On : ZCheckBoxState::Off);
  // If the list has become shorter, the last row is taken: index 4 with three rows left becomes 2,
  // and an empty list gives -1.
  list->SetSelected(std::min(current, list->Count() - 1), false);
  BindSelected();
}

void ZAreasWindow::BindSelected() {
  selectedIndex = list->GetCurrentItem() ? list->GetCurrentIndex() : -1;
  // The property controls stay bound to `selected` even when no row is chosen, so it then gets a
  // blank area, with the name emptied explicitly.
  selected = selectedIndex >= 0 ? edited.items[selectedIndex] : ZAreaSettings::Item{.name = ZString()};
  nameEdit->SetText(selected.name);
  const bool hasArea = selectedIndex >= 0;
  properties->SetEnabled(hasArea);
  // The layout of the list is renewed only when the delete button really changes between enabled
  // and disabled.
  if (std::exchange(deleteButton->Enabled, hasArea) != hasArea) list->UpdateLayout();
  InvalidateControls(boundControls);
}

// A refusal means that the model no longer matches `stored`; the user's last change is then
// dropped in favour of the newer state. Listeners are notified in both cases.
void ZAreasWindow::Commit() {
  if (selectedIndex >= 0) edited.items[selectedIndex] = selected;
  if (areas.ReplaceIf(stored, edited))
    stored = edited;
  else
    Actualise();
  PostNotify();
}

void ZAreasWindow::OnAdd() {
  // The new area goes to the end, so `selectedIndex` still fits when Commit writes `selected`
  // back. Actualise then restores the old row, which is why the last one is selected afterwards.
  edited.items.emplace_back();
  Commit();
  Actualise();
  list->SetSelected(list->Count() - 1, false);
  BindSelected();
  nameEdit->SetFocus();
  nameEdit->SelectAll();
}

void ZAreasWindow::OnDelete() {
  if (selectedIndex < 0) return;
  // The index is reset before Commit runs. Otherwise, after deleting B from A B C, Commit would
  // write B over C, which has moved into its place. Actualise then selects the area that followed,
  // or the last one.
  edited.items.erase(edited.items.begin() + std::exchange(selectedIndex, -1));
  Commit();
  Actualise();
}
