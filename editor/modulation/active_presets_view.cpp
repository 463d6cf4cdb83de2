/*
 * Puts two views into one switch layout of the adapter's editor: this one, with a preset selector,
 * a picture, meters and controls for the named multiparameters, and the container that
 * CreateSidePanels returns. The model's Edit flag chooses between them. Both edit buttons are
 * bound to that flag, and their handlers call ApplyEditMode, which shows the chosen view. Leaving
 * the edit mode deletes the multiparameter controls and builds them anew, so they follow what has
 * changed meanwhile; loaded settings take the same path.
 */
#include "editor/modulation/active_presets_view.h"

#include <cmath>

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/meters_panel.h"
#include "editor/modulation/multiparameter_controls.h"
#include "gui/base/caption_button.h"
#include "gui/layouts/occupy_border_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/static_controls.h"
#include "plugin/adapter/effect_adapter.h"

namespace {

/// A new instance marks the first preset without having loaded it, so a click on the marked one notifies too.
class ZPresetSelector final : public ZSelector {
 public:
  using ZSelector::ZSelector;

  bool ProcessInput(const ZSystemEvent& event) override {
    // Compared before the base handles the click, which may select the item under the pointer.
    // Tested afterwards, a click on another item could pass for one on the marked item.
    if (event.Type == ZSystemEvent::LeftDown && GetItemAt(ToControl(event)) == GetSelected()) PostNotify();
    return ZSelector::ProcessInput(event);
  }
};

struct NamedMultiParameter {
  // The position in the adapter's MultiParameters, kept because sorting moves the entries.
  int index;
  ZMultiParameter::Texts texts;
};

/// Sorted by group. A leading asterisk hides a multiparameter.
std::vector<NamedMultiParameter> CollectNamed(const ZAudioEffectPluginToAudioPluginAdapter& adapter) {
  std::vector<NamedMultiParameter> named;
  for (const ZMultiParameter& model : adapter.MultiParameters)
    if (auto texts = model.GetTexts(); !texts.name.IsEmpty() && texts.name[0] != '*')
      named.push_back({model.index, std::move(texts)});
  // Brings equal groups together, which AddGroups relies on; "Delay" and "delay" count as one.
  // Being stable, it keeps the adapter's order within a group.
  std::ranges::stable_sort(named, [](auto& a, auto& b) { return CompareNoCase(a.texts.group, b.texts.group) < 0; });
  return named;
}

void CenterInCell(ZControl& control) {
  control.LayoutRatio = {0, 0};
  control.LayoutPlacement = ZAlignment::CenterCenter;
}

// Returns the button and not its frame, because AddRows attaches the help text to the result. The
// signature must stay that of AddKnob, since AddRows picks one of the two through a function
// pointer.
ZControl& AddSwitch(ZControl& frame, ZAdapterEditor& editor, const NamedMultiParameter& named) {
  ZSharedContent content(named.texts.name);
  auto& button = frame.Add<ZButton>(named.texts.name, content);
  frame.SetClientControl(&button);
  button.MinClientSize = {120, 80};
  CenterInCell(button);
  content.Edit().textAlpha = 127;
  button.SetSwitchedContent(content);
  BindMultiParameterSwitch(button, editor, named.index);
  return button;
}

ZControl& AddKnob(ZControl& frame, ZAdapterEditor& editor, const NamedMultiParameter& named) {
  auto& knobFrame = frame.Add<ZContainer>(named.texts.name);
  frame.SetClientControl(&knobFrame);
  CenterInCell(knobFrame);
  auto& column = knobFrame.AddLayout<ZLayoutVertical>();
  CenterInCell(column.Add<ZStatic>("Label", named.texts.name));
  auto& knob = column.Add<ZRotator>(named.texts.name);
  CenterInCell(knob);
  BindMultiParameterValue(knob, editor, named.index);
  return knob;
}

/// Rows of at most `rowLength` controls.
void AddRows(ZLayout& column, ZAdapterEditor& editor, std::span<const NamedMultiParameter> group, size_t rowLength) {
  ZLayout* row = nullptr;
  for (size_t i = 0; i < group.size(); i++) {
    // The first pass always starts a row, so `row` is set before its first use. Seven controls
    // with a row length of 3 make rows of 3, 3 and 1.
    if (i % rowLength == 0) row = &column.Add<ZContainer>().AddLayout<ZLayoutHorizontal>();
    const NamedMultiParameter& named = group[i];
    auto& frame = row->Add<ZContainer>(named.texts.name);
    const auto add = editor.Adapter.MultiParameters[named.index].IsSwitch() ? AddSwitch : AddKnob;
    // The info text is escaped, so that a "<" in it is shown and does not start a tag.
    add(frame, editor, named).SetHelp(EscapeMarkup(named.texts.info));
  }
}

/// Multiparameters without a group stand directly in `parent`, the others in a panel for each group.
void AddGroups(ZControl& parent, ZAdapterEditor& editor, std::span<const NamedMultiParameter> all) {
  // Counted over all groups, so that their panels share one row length: 10 multiparameters give
  // ceil(3.16) = 4, and a group of 6 among them takes rows of 4 and 2. An empty span gives 0, but
  // then the loop below does not run.
  const auto rowLength = static_cast<size_t>(std::ceil(std::sqrt(all.size())));
  auto& column = parent.AddLayout<ZLayoutVertical>();
  for (auto first = all.begin(); first != all.end();) {
    const ZString& group = first->texts.group;
    // The search starts at `first`, which matches its own group, so `end` lies at least one
    // further and the loop advances. In an unsorted span, a scattered group would get several
    // panels.
    const auto end = std::find_if(first, all.end(), [&](auto& m) { return CompareNoCase(m.texts.group, group) != 0; });
    ZLayout* rows = &column;
    if (!group.IsEmpty()) {
      if (first != all.begin()) column.Add<ZSpacer>("spacer", ZPoint{8, 8});
      auto& panel = column.Add<ZPanel>(group);
      panel.SetCaption(group, ZCaptionType::Small);
      rows = &panel.AddLayout<ZLayoutVertical>();
    }
    AddRows(*rows, editor, {first, end}, rowLength);
    first = end;
  }
}

}  // namespace

ZControl* ZActivePresetsView::CreateSidePanels(ZAdapterEditor& editor) {
  // Without preset records the editor gets no switch layout, and the caller has to cope with null.
  if (editor.Adapter.ActivePresets.GetRecords().empty()) return nullptr;
  auto& views = editor.AddLayout<ZLayoutSwitch>();
  auto& view = views.Add<ZActivePresetsView>(editor, views);
  // Set before ApplyEditMode, which hands it to the switch layout in edit mode. The container is
  // added after this view has been constructed, so the constructor cannot make that call itself.
  view.normalView = &views.Add<ZContainer>("ActivePresetsEditor");
  view.ApplyEditMode();
  return view.normalView;
}

ZActivePresetsView::ZActivePresetsView(ZControl* parent, ZAdapterEditor& editor, ZLayoutSwitch& views)
    : ZContainer(parent, "ActivePresets"), editor(editor), views(views) {
  SaveSubControlState = false;
  auto& column = AddLayout<ZLayoutLeft>();
  AddEditButtons(column);
  AddSelector(column);
  AddLayout<ZLayoutOccupyBorder>(ScaleX(10), ScaleY(10), ScaleX(10), ScaleY(10));
  AddLayout<ZLayoutRight>().Add<ZMetersPanel>("Meters", editor);

  pictureFrame = &AddLayout<ZLayoutLeft>().Add<ZColorBox>("ImageBg");
  pictureFrame->OwnColor = ZColor(0, 0, 0, 255);
  pictureFrame->SetVisible(false);
  picture = &pictureFrame->Add<ZStatic>("Image");
  pictureFrame->SetClientControl(picture);

  // A container of their own lets ShowMultiParameterEditors delete the multiparameter controls
  // without touching the selector, the picture or the meters.
  editors = &Add<ZContainer>("Editors");
  SetClientControl(editors);
  editor.OnSettingsLoaded.AddHandler(this, [this](auto&) {
    ApplyEditMode();
    selector->Actualise();
  });
}

void ZActivePresetsView::AddEditButtons(ZLayout& column) {
  ZSharedContent content(Translate("Edit"));
  content.Edit().image = ZStdIcon::Pencil;
  // Both buttons share the address of this one flag, which has to outlive them. Their handlers
  // don't set it: they count on its having been switched before they run.
  ZRelaxed<bool>* const edit = &editor.Adapter.ActivePresets.Edit;

  // This button belongs to the editor's caption and so stays in reach during the edit mode, when
  // this view and the other button in it are hidden.
  ZCaptionButton& inCaption = editor.AddCaptionButton("EditButton", content, true, edit);
  inCaption.Help = editor.GetModule().LoadDocumentation("FActivePresets");
  inCaption.OnClick.AddHandler(this, [this](auto&) { ApplyEditMode(); });

  auto& button = column.Add<ZButton>("Edit", content);
  button.LayoutRatio.y = 0;
  button.Switchable = true;
  button.BindSwitchState(edit);
  button.OnClicked.AddHandler(this, [this](auto&) { ApplyEditMode(); });
}

void ZActivePresetsView::AddSelector(ZLayout& column) {
  ZActivePresets& model = editor.Adapter.ActivePresets;
  selector = &column.Add<ZPresetSelector>("Selector");
  selector->Vertical = true;
  selector->MinClientSize.x = 100;
  // Items are added in the order of the records, so the selected index is also the index of the
  // preset that the handler below loads. Leaving out a record here would shift the ones after it.
  for (const ActivePresetRecord& record : model.GetRecords())
    selector->AddItem(StyledContent("<center><b>" + EscapeMarkup(record.Name), ZAlignment::CenterCenter));
  selector->SetValueReference(&model.CurrentActivePreset);
  selector->OnNotify.AddHandler(this, [this](auto&) { editor.Adapter.LoadActivePreset(selector->GetSelected()); });
}

void ZActivePresetsView::ApplyEditMode() {
  const bool edit = editor.Adapter.ActivePresets.Edit;
  views.ShowOnly(edit ? normalView : this, false);
  // In edit mode the old controls stay as they are, hidden, until the switch back replaces them.
  if (!edit) ShowMultiParameterEditors();
  editor.UpdateLayout();
}

void ZActivePresetsView::ShowMultiParameterEditors() {
  const ZSuspendLayout suspend(*this);
  pictureFrame->SetVisible(editor.SidePanelPicture != nullptr);
  if (editor.SidePanelPicture) picture->SetContent(ZContentData{.image = editor.SidePanelPicture});

  // This runs again at each return to the view, so without the deletion the controls would pile
  // up.
  editors->DeleteChildren();
  // Multiparameters that are all unnamed or hidden by an asterisk count as none, and the hint is
  // shown in their place.
  if (const auto named = CollectNamed(editor.Adapter); !named.empty()) {
    AddGroups(*editors, editor, named);
  } else {
    const ZString text = Translate(
        "<l1>No editor available</l1><p>There are no named multiparameters, therefore there are no controls "
        "here.<p>Switch to the edit mode to define some.");
    editors->SetClientControl(&editors->Add<ZStatic>("NoEditor", StyledContent(text, ZAlignment::CenterCenter), true));
  }
  // The new controls need their sizes before the minimal size of the view is computed from them.
  editors->ApplyDefaultSizes();
  ComputeMinimalSize();
}
