/*
 * Turns an effect's parameter records into controls in one pass over the display order.
 * BuildParameterEditor makes the containers and a first grid; after that a shown record either
 * opens a group, which becomes the new parent with its own grid, or adds a control to what is
 * open. The members for parent, grid, previous block and bordered group carry this state from
 * record to record, so the steps depend on their order. Controls are bound to fields of the panel
 * and report edits to it by record index.
 */
#include "editor/parameters/parameter_panel_builder.h"

#include <numeric>

#include "core/base/exception.h"
#include "editor/parameters/parameter_controls.h"
#include "editor/presets/preset_buttons.h"
#include "gui/base/caption_button.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/static_controls.h"
#include "plugin/effect/effect.h"
#include "plugin/presets/preset_manager.h"

std::vector<int> GetDisplayOrder(std::span<const ZParameterRecord> records, ZEditorMode mode) {
  const int count = static_cast<int>(records.size());
  std::vector<int> order(count);
  std::iota(order.begin(), order.end(), 0);
  std::vector<bool> moved(count);
  // A record that moves down meets the loop again at its new place, where `moved` turns its move
  // into 0, so the loop ends. With A, B, C and a move of 2 for A, the order becomes B, C, A while
  // `position` stays 0, and the rest of the walk changes nothing. A move of -2 for C gives C, A,
  // B.
  for (int position = 0; position < count;) {
    const int index = order[position];
    const int move = moved[index] ? 0 : records[index].appearance.placements[static_cast<int>(mode)].move;
    moved[index] = true;
    order.erase(order.begin() + position);
    // The 64-bit sum can't overflow, and clamping stops a move that is too large at the first or
    // last place.
    order.insert(order.begin() + std::clamp<int64_t>(int64_t{position} + move, 0, count - 1), index);
    if (move <= 0) position++;  // otherwise the next record has slid into this place
  }
  return order;
}

ZParameterPanelBuilder::ZParameterPanelBuilder(ZPluginParameters& panel, ZEditorMode mode)
    : panel(panel), mode(mode), records(panel.host->GetPlugin().GetParameters()) {}

const ZParameterAppearance::Placement& ZParameterPanelBuilder::GetPlacement(int index) const {
  return records[index].appearance.placements[static_cast<int>(mode)];
}

bool ZParameterPanelBuilder::IsShown(int index) const {
  const ZParameterAppearance& appearance = records[index].appearance;
  if (appearance.hidden) return false;
  // A record that names no view appears in the main panel and in the advanced window; otherwise it
  // appears just where it is named.
  if (!appearance.standardView && !appearance.advancedView) return true;
  return panel.mainPanel == &panel ? appearance.standardView : appearance.advancedView;
}

void ZParameterPanelBuilder::BuildParameterEditor() {
  // Entries follow the record index, not the display position. Records that are not shown keep an
  // empty one.
  panel.entries.assign(records.size(), {});
  CreateContainers();
  if (records.empty()) return;
  const std::vector<int> order = GetDisplayOrder(records, mode);
  StartFirstGrid(order);
  for (int position = 0; position < std::ssize(order); position++)
    if (IsShown(order[position])) AddRecord(order[position], position);
  const auto isAdvanced = [](const ZParameterRecord& record) { return record.appearance.advancedView; };
  // The advanced window fails the first test, so it never gets an advanced window of its own.
  if (panel.mainPanel == &panel && std::ranges::any_of(records, isAdvanced)) AddAdvancedButton();
}

void ZParameterPanelBuilder::CreateContainers() {
  ZControl& target = panel.GetTarget();
  const ZPanelAppearance& appearance = panel.host->GetPlugin().GetInformation().panel;
  ZEffectEditorArea& area = panel.area;
  if (!appearance.split) {
    content = area.user = &target;
    return;
  }
  // With one column, `left` is the target itself, and the three containers become siblings in it.
  ZControl& left = appearance.twoColumns ? target.Add<ZContainer>("left") : target;
  content = &left.Add<ZContainer>("standard");
  area.user = &left.Add<ZContainer>("user");
  area.right = &target.Add<ZContainer>("right");

  if (appearance.twoColumns) {
    auto& columns = target.AddLayout<ZLayoutHorizontal>();
    columns.PrepareControl(left);
    columns.PrepareControl(*area.right);
    if (appearance.rightColumnPriority)
      area.right->LayoutRatio.x = 0;
    else
      left.RatioFromMinimalSize = area.right->RatioFromMinimalSize = true;
  } else if (appearance.rightColumnPriority) {
    target.AddLayout<ZLayoutRight>().PrepareControl(*area.right);
  } else {
    target.SetClientControl(area.right);
  }
  ZLayout& column = appearance.twoColumns || appearance.rightColumnPriority
                        ? static_cast<ZLayout&>(left.AddLayout<ZLayoutVertical>())
                        : left.AddLayout<ZLayoutLeft>();
  column.PrepareControl(*content);
  column.PrepareControl(*area.user);
  content->LayoutRatio.y = 0;
}

void ZParameterPanelBuilder::StartFirstGrid(const std::vector<int>& order) {
  parent = content;
  const auto firstGroup = std::ranges::find_if(
      order, [this](int index) { return IsShown(index) && records[index].kind == ZParameterKind::Group; });
  // A first group that stands beside its predecessor needs a block there, so the controls before
  // it get a container, which PlaceGroup then treats like a group. Otherwise they lie directly in
  // `content`.
  if (firstGroup != order.end() && GetPlacement(*firstGroup).besidePrevious)
    parent = previousBlock = rowStart = &content->AddLayout<ZLayoutTop>().Add<ZContainer>("MainContainer");
  // A column takes two cells, for the label and the control: 3 columns give 6 cells, and 0 counts
  // as one column. Groups without a number of their own use this width too.
  firstGridCells = 2 * std::max(GetPlacement(order[0]).columns, 1);
  StartGrid(firstGridCells);
}

void ZParameterPanelBuilder::StartGrid(int cells) {
  grid = &parent->AddLayout<ZLayoutGrid>(cells);
}

void ZParameterPanelBuilder::AddRecord(int index, int position) {
  const ZParameterRecord& record = records[index];
  if (record.kind == ZParameterKind::Group) return AddGroup(index, position);
  // A column number on a later record starts a new grid in the same parent. For the first record,
  // StartFirstGrid has already used the number.
  if (const int columns = GetPlacement(index).columns; position > 0 && columns > 0) StartGrid(2 * columns);
  if (record.kind == ZParameterKind::Action)
    AddActionButton(index, position);
  else if (record.kind == ZParameterKind::Boolean && record.appearance.captionButton && borderedGroup)
    AddCaptionSwitch(index);
  else
    AddValueControl(index);
}

void ZParameterPanelBuilder::AddValueControl(int index) {
  ZParameterRecord& record = records[index];
  const auto [control, needsLabel] = CreateParameterControl(record, panel.AddField(index, record.value), *parent, mode);
  if (!control) return;
  if (needsLabel) {
    ZContentData text{.text = record.name, .textFlags = ZTextFlags::Middle | ZTextFlags::SingleLine};
    if (mode != ZEditorMode::Sliders) text.textFlags |= ZTextFlags::Center;
    if (record.appearance.bold) text.font = ZStdFont::Bold;
    // The control already has its parent but takes its cell in PrepareControl, so the label added
    // here gets the cell before it.
    auto& label = grid->Add<ZStatic>(record.identifier + "Label", text);
    label.LayoutBorder.x = 2;
    if (mode == ZEditorMode::Knobs) label.LayoutPlacement = ZAlignment::CenterCenter;
    control->LinkedControl = &label;
    grid->PrepareControl(*control);
  } else {
    PlaceWithoutLabel(*control);
  }
  control->SetEnabled(record.appearance.enabled);
  control->OnNotify.AddHandler(&panel,
                               [&panel = panel, index, source = control](auto&) { panel.OnEdited(index, *source); });
  // UpdateControl gets just the index, so the entry must name the control before that call.
  panel.entries[index].control = control;
  panel.UpdateControl(index);
}

void ZParameterPanelBuilder::PlaceWithoutLabel(ZControl& control) {
  grid->PrepareControl(control);
  // Filling both cells of a column keeps the label and control pairs that follow aligned.
  grid->SetSpan(control, 2);
}

// AddRecord comes here only when there is a bordered group. The switch takes no grid cell, and its
// group stands in as the control that edits are reported for.
void ZParameterPanelBuilder::AddCaptionSwitch(int index) {
  ZParameterRecord& record = records[index];
  auto& button =
      borderedGroup->AddCaptionButton(record.identifier, record.name, true, &panel.AddField(index, record.value));
  button.Help = record.helpText;
  button.Enabled = record.appearance.enabled;
  ReportClicks(button, index, *borderedGroup);
  panel.entries[index] = {borderedGroup, &button};
}

void ZParameterPanelBuilder::ReportClicks(ZCaptionButton& button, int index, ZControl& group) {
  button.OnClick.AddHandler(&panel, [&panel = panel, index, &group](auto&) { panel.OnEdited(index, group); });
}

void ZParameterPanelBuilder::AddActionButton(int index, int position) {
  const ZParameterRecord& record = records[index];
  auto& button = parent->Add<ZButton>(ZString("Button") + ZString::FromInteger(position), record.name);
  button.SetHelp(record.helpText);
  button.SetEnabled(record.appearance.enabled);
  // `record` lies in the effect, which outlives the button, so the reference holds after the
  // build. The action is looked up at the click and may be empty.
  button.OnClicked.AddHandler(&panel, [&record, index](auto&) {
    if (record.appearance.action) record.appearance.action(index);
  });
  PlaceWithoutLabel(button);
  panel.entries[index].control = &button;
}

void ZParameterPanelBuilder::AddGroup(int index, int position) {
  ZParameterRecord& record = records[index];
  const ZParameterAppearance& appearance = record.appearance;
  const auto& placement = GetPlacement(index);
  auto& group = content->Add<ZPanel>(ZString("Group") + ZString::FromInteger(position), appearance.border);
  group.MinClientSize.x = 195;
  group.SetCaption(record.name, ZCaptionType::Small);
  group.Collapsable = appearance.collapsable;
  PlaceGroup(group, placement.besidePrevious);

  // A group without a border leaves `borderedGroup` alone, so its caption switches go to the last
  // bordered group before it.
  if (appearance.border)
    borderedGroup = &group;
  else if (placement.besidePrevious)
    group.AddLayout<ZLayoutOccupyBorder>(group.ScaleX(8));
  if (appearance.icon) group.AddLayout<ZLayoutRight>().Add<ZStatic>("icon", ZContentData{.image = appearance.icon});
  parent = &group;
  StartGrid(placement.columns > 0 ? 2 * placement.columns : firstGridCells);

  if (appearance.presets) AddPresetButtons(index, group);
  if (record.groupSwitch) {
    ReportClicks(group.AddCaptionButton("enable", ZStdIcon::Enable, true, &panel.AddField(index, *record.groupSwitch)),
                 index, group);
    group.SetChildrenEnabled(record.IsOn());
  }
  if (record.helpText.IsEmpty()) group.SetShowHelp(ZCaptionFlags::All & ~ZCaptionFlags::Help);
  group.SetHelp(record.helpText);
  group.SetEnabled(appearance.enabled);
  panel.entries[index].control = &group;
}

void ZParameterPanelBuilder::AddPresetButtons(int index, ZControl& group) {
  ZPresetManagerBase& presets = *records[index].appearance.presets;
  CreateRandomButton(presets, group);
  CreatePresetsButton(presets, group, {.full = false});
  // The effect has the controls refreshed; the host must record the new values too.
  presets.OnChange.AddHandler(&group, [&mainPanel = *panel.mainPanel, records = records, index](auto&) {
    // Covers the group's own record and those up to the next group, in record order: with groups
    // at 3 and 7, records 3 to 6 are reported if they have values.
    for (int i = index; i < std::ssize(records) && (i == index || records[i].kind != ZParameterKind::Group); i++)
      if (records[i].HasValue()) mainPanel.OnParameterChanged(i);
  });
}

// Only the last block of a row has a collapse button, and it collapses the whole row.
void ZParameterPanelBuilder::PlaceGroup(ZControl& group, bool besidePrevious) {
  if (previousBlock) previousBlock->AdaptSize();
  // `CollapseNext` forms a ring through the row. For A, B and C side by side, B first leads back
  // to A; when C arrives, B is redirected to C, and C leads back to A.
  if (previousBlock && besidePrevious) {
    previousBlock->OwnerLayout->PrepareControl(group);
    previousBlock->Collapsable = false;
    previousBlock->CollapseNext = &group;
    group.CollapseNext = rowStart;
  } else {
    content->AddLayout<ZLayoutTop>().PrepareControl(group);
    rowStart = &group;
  }
  previousBlock = &group;
}

void ZParameterPanelBuilder::AddAdvancedButton() {
  // The click handler keeps a reference to the window, so the window must exist before the button.
  panel.CreateAdvancedWindow(mode);
  auto& button = content->AddLayout<ZLayoutTop>().Add<ZButton>("AdvancedButton", Translate("Advanced settings"));
  button.SetFont(ZStdFont::Large3);
  button.OnClicked.AddHandler(&panel, [&window = *panel.advancedWindow](auto&) {
    window.TopLevel.ShowWindow();
    window.TopLevel.ActivateWindow();
  });
}
