/*
 * Edits the list of parameters that a modulator or multiparameter controls, together with the
 * range and shape of the selected one. The controls are bound to the draft `selected`, not to the
 * model; a notification leads to UpdateControls, which syncs the draft, matches the list to the
 * model and switches the draft when another row is current. The same path picks up changes made
 * elsewhere, through the watch. List, parameter button, range controls and shape must have been
 * added before UpdateControls first runs, since it uses their pointers unchecked.
 */
#include "editor/modulation/target_panel.h"

#include "core/base/exception.h"
#include "core/values/value_enum.h"
#include "core/values/value_units.h"
#include "editor/modulation/range_mode_help.h"
#include "editor/modulation/target_value.h"
#include "editor/parameters/parameter_selector.h"
#include "editor/shapes/envelope_editor.h"
#include "gui/base/caption_button.h"
#include "gui/dialogs/message_box.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/switcher.h"
#include "plugin/parameters/edited_field.h"

namespace {

constexpr int LabelWidth = 96;  // lines up rows that lie in different layouts

constexpr char ListHelp[] =
    "<name>List of parameters</name> contains the controlled parameters. A parameter moves only while its box is "
    "ticked.";
constexpr char DeleteButtonHelp[] =
    "<name><img icon=delete> button</name> deletes the selected parameter from the list of controlled parameters.";
constexpr char ValueHelp[] = "<name>Value</name> defines center value of the modulation.";
constexpr char MaximalValueHelp[] =
    "<name>Maximal value</name> defines limit when <reference>interval mode</reference> is being used.";
constexpr char DepthHelp[] =
    "<name>Depth</name> defines modulation range, size of the interval from which the values are used. Higher depth "
    "causes higher modulation and more audible effect.";
constexpr char InvertHelp[] =
    "<name>Invert</name> checkbox inverts the modulator shape, so minimum becomes maximum etc.";
constexpr char UseFirstParametersRangeHelp[] =
    "<name>Use first parameter's range</name> makes the parameter use the same range as the first parameter in the "
    "list. This is often useful if you want to control the range somehow and apply the range to multiple parameters.";
constexpr char ShapeGraphHelp[] =
    "<name>Shape graph</name> lets you tweak the shape of the curve used to control selected parameter. X axis shows "
    "the original values, Y axis defines the results. Note that this takes some CPU, therefore you have to enable it "
    "using the <img icon=enable> button in the caption.";

}  // namespace

/// A row whose check mark reaches the model with the click, before any refresh could take it back.
class ZTargetPanel::Row final : public ZListItem {
 public:
  Row(const ZTargetModel& model, int entry) : target(model, entry) {}

  /// True when the target has changed.
  bool Sync() { return target.Sync(); }
  ZString GetText() const override { return target.Values.ParameterName; }
  ZCheckBoxState GetCheck() const override {
    return target.Values.ParameterEnabled ? ZCheckBoxState::On : ZCheckBoxState::Off;
  }
  void SetCheck(ZCheckBoxState state) override {
    target.Values.ParameterEnabled = state == ZCheckBoxState::On;
    target.Sync();
  }

 private:
  // A draft of its own for each row, apart from `selected`, so that a box can be ticked on a row
  // other than the one being edited.
  ZTargetDraft target;
};

ZTargetPanel::ZTargetPanel(ZControl* parent, const ZString& name, ZParameterToEditContainer& container)
    : ZPanel(parent, name), model(container) {
  SetCaption(Translate("Parameters"));
  watch.Add([this] { UpdateControls(); });
}

ZControl& ZTargetPanel::AddList(ZLayout& layout, const char* addHelp) {
  list = &layout.Add<ZListBoxT<Row>>("List");
  list->MinClientSize.x = 250;
  list->MinVisibleRows = 8;
  list->ItemChecks = true;
  list->SetHelp(Translate(ListHelp));
  list->OnSelect.AddHandler(this, [this](auto&) { UpdateControls(); });
  list->OnItemDoubleClick.AddHandler(this, [this](auto&) { ChooseParameter(); });

  auto& row = list->AddLayout<ZLayoutTop>();
  auto& add = row.Add<ZButton>("add", ZStdIcon::Add);
  add.SetHelp(Translate(addHelp));
  add.OnClicked.AddHandler(this, [this](auto&) { AddParameter(); });
  auto& remove = row.Add<ZButton>("delete", ZStdIcon::Delete);
  remove.SetHelp(Translate(DeleteButtonHelp));
  remove.OnClicked.AddHandler(this, [this](auto&) { DeleteParameter(); });
  return *list;
}

void ZTargetPanel::AddParameterButton(ZControl& parent, const char* help) {
  parameterButton = &parent.Add<ZButton>("Parameter");
  parameterButton->SetHelp(Translate(help));
  parameterButton->OnClicked.AddHandler(this, [this](auto&) { ChooseParameter(); });
  AddLabeledControl(parent, Translate("Parameter"), *parameterButton).MinClientSize.x = LabelWidth;
}

// The controls keep pointers into `selected.Values`. Selecting another target changes the contents
// of that draft but not its address, so nothing has to be bound again.
void ZTargetPanel::AddRangeControls(ZControl& parent, ZValueControlKind kind) {
  ZTargetValues& values = selected.Values;
  auto modes = std::make_unique<ZValueEnum<ZRangeMode>>(&values.RangeMode);
  modes->defaultValue = 0;
  rangeMode = &parent.Add<ZSwitcher>("RangeMode", std::move(modes));
  AddLabeledControl(parent, Translate("Range mode"), *rangeMode).MinClientSize.x = LabelWidth;
  Watch(*rangeMode, RangeModeHelp);

  if (kind != ZValueControlKind::Tracker) parent.AddLayout<ZLayoutGrid>(6);
  const auto add = [&](const char* name, const char* caption, ZValueHolder shown, const char* help) {
    ZControl* control = CreateValueControl(parent, kind, Translate(caption), name, std::move(shown));
    Watch(*control, help);
    return control;
  };
  // Gives a value control access to one field of the draft. Writing has no further effect at that
  // moment: the control's notification reaches UpdateControls, whose Sync hands the edit on. The
  // unmodulated value is looked up with the entry selected at the time of the call, so it follows
  // the selection. The panel owns the field object, which therefore outlives the building of the
  // controls.
  const auto storageOf = [&](double ZTargetValues::*field) -> ZValueStorage<double> {
    const auto findUnmodulated = [this, field] { return model.FindUnmodulated(selected.GetEntry(), field); };
    const auto waitForSync = [](double) {};
    return &AdoptObject(std::make_unique<ZEditedField>(values.*field, waitForSync, findUnmodulated));
  };
  // Takes the address of the parameter's ID rather than its present value, so the units can follow
  // when another target is selected or another parameter chosen.
  const auto inTargetUnits = [&](double ZTargetValues::*field) {
    return std::make_unique<ZTargetValue<double>>(model.Container.plugin, &values.ParameterID, storageOf(field), 0.5);
  };
  // The depth is the size of an interval and not a position in it, so it shows percents whatever
  // the units of the target are.
  auto range = std::make_unique<ZValuePercents>(storageOf(&ZTargetValues::Range));
  range->defaultValue = 1;
  value = add("Value", "Value", inTargetUnits(&ZTargetValues::Value), ValueHelp);
  maxValue = add("MaxValue", "Maximal value", inTargetUnits(&ZTargetValues::MaxValue), MaximalValueHelp);
  depth = add("Depth", "Depth", std::move(range), DepthHelp);

  auto& row = parent.AddLayout<ZLayoutTop>();
  row.PrepareControl(AddFlag(parent, "Invert", "Invert", &ZTargetValues::Invert, InvertHelp));
  useFirstRange = &AddFlag(parent, "UseFirstRange", "Use first parameter's range", &ZTargetValues::UseFirstRange,
                           UseFirstParametersRangeHelp);
  useFirstRange->LayoutRatio.x = 200;
  row.PrepareControl(*useFirstRange);
}

ZControl& ZTargetPanel::AddShape(ZControl& parent) {
  shape = &parent.Add<ZEnvelopeEditorControl>("Shape");
  shape->SetControlType(ZControlType::Panel);
  shape->SetCaption(Translate("Shape"), ZCaptionType::Small);
  shape->SetHelp(Translate(ShapeGraphHelp));
  auto& enable = shape->AddCaptionButton("ShapeEnabled", ZStdIcon::Enable, true, &selected.Values.ShapeEnabled);
  enable.Help = Translate("<name><img icon=enable> button</name> enables or disables the shape.");
  enable.OnClick.AddHandler(this, [this](auto&) { UpdateControls(); });
  return *shape;
}

ZCheckBox& ZTargetPanel::AddFlag(ZControl& parent, const ZString& name, const char* text, bool ZTargetValues::*flag,
                                 const char* help) {
  auto& box = parent.Add<ZCheckBox>(name, Translate(text), &(selected.Values.*flag));
  Watch(box, help);
  return box;
}

// Registers a control that edits the draft. Membership in `boundControls` matters: those controls
// lose a running drag when the target changes, and are redrawn when the draft's values do.
void ZTargetPanel::Watch(ZControl& control, const char* help) {
  control.SetHelp(Translate(help));
  control.OnNotify.AddHandler(this, [this](auto&) { UpdateControls(); });
  boundControls.push_back(&control);
}

// The order matters. Syncing comes first, while the draft still belongs to the old entry, so that
// a pending edit reaches the target it was made for. Going from row 2 to row 0, for example, syncs
// entry 2, cancels the drags and then selects entry 0. When neither the values nor the entry have
// changed it returns early, which keeps repeated calls cheap.
void ZTargetPanel::UpdateControls() {
  const bool changed = selected.Sync();
  UpdateList();
  const int entry = list->GetCurrentIndex();
  if (entry != shownEntry) {
    // A running drag was meant for the other target.
    for (ZControl* control : boundControls) control->CancelPress();
    shownEntry = entry;
    selected.Select(entry);
    shape->SetEnvelope(model.GetShape(entry));
  } else if (!changed) {
    return;
  }
  ShowSelected();
}

// Rows stand for positions, not for particular targets, so it is enough to add or remove them at
// the end. After the second of four targets is deleted, the last row goes, and the middle two find
// new contents in Sync and are redrawn.
void ZTargetPanel::UpdateList() {
  const int count = model.Count(), current = list->GetCurrentIndex();
  while (list->Count() > count) list->RemoveItem(&list->GetItem(list->Count() - 1));
  while (list->Count() < count) list->Emplace(model, list->Count());
  // With 5 rows, the last selected, and 3 targets left, the current index 4 is past the end and
  // the selection moves to 2.
  if (current >= count) list->SetSelected(count - 1, false);
  for (int i = 0; i < count; i++)
    if (list->GetItem(i).Sync()) list->InvalidateItem(i);
}

void ZTargetPanel::ShowSelected() {
  const ZTargetValues& values = selected.Values;
  // The first target has its own range even if its flag is set, as it is the one the others borrow
  // from. For entry 2 with the flag set, mode, value, maximal value and depth are all disabled.
  const bool isFirst = selected.GetEntry() == 0, hasOwnRange = isFirst || !values.UseFirstRange;
  const bool isInterval = values.RangeMode == ZRangeMode::Interval;
  useFirstRange->SetEnabled(!isFirst);
  rangeMode->SetEnabled(hasOwnRange);
  value->SetEnabled(hasOwnRange);
  // Maximal value and depth exclude each other: an interval is given by its two ends, the other
  // modes by a value and a size.
  maxValue->SetEnabled(hasOwnRange && isInterval);
  depth->SetEnabled(hasOwnRange && !isInterval);
  // The bound fields were changed underneath the controls, which need a repaint to show them.
  InvalidateControls(boundControls);
  if (parameterButton->GetContent()->GetText() != values.ParameterName) {
    parameterButton->SetContent(values.ParameterName);
    UpdateLayout();  // the texts of another unit may need more room
  }
  shape->SetChildrenEnabled(values.ShapeEnabled);
}

// A load may change the list while the selector is open: the model ignores a target that is gone by then.

void ZTargetPanel::ChooseParameter() {
  // Brings the draft up to date first, so that the selector opens on the current parameter and the
  // entry captured below is the one shown.
  UpdateControls();
  // The entry is fixed when the selector opens, so a choice goes to that entry even if another row
  // has been selected meanwhile.
  const auto choose = [this, entry = GetSelected()](int parameter) {
    model.Container.ChooseParameter(entry, parameter);
    UpdateControls();
    PostNotify();
  };
  SelectParameter(model.Container.plugin, *this, selected.Values.ParameterID, choose);
}

void ZTargetPanel::AddParameter() {
  SelectParameter(model.Container.plugin, *this, 0, [this](int parameter) {
    // Unlike in ChooseParameter, the selection is read when the choice is made: the new target
    // goes in relative to the row that is current then.
    UpdateControls();
    model.Container.AddParameter(GetSelected(), parameter);
    // The new row must exist before it can be selected. With entry 1 selected, the selection moves
    // to entry 2.
    UpdateList();
    list->SetSelected(GetSelected() + 1, false);
    OnListEdited();
  });
}

void ZTargetPanel::DeleteParameter() {
  UpdateControls();
  // A refused removal leaves the list as it was, so the message is shown and neither the host nor
  // the listeners are told of an edit.
  if (!model.Container.RemoveParameter(GetSelected()))
    return ZMessageDialogWindow::ShowInformation(Translate("There must be at least one parameter for each modulator."),
                                                 this);
  OnListEdited();
}

// Common end of adding and deleting. The ranges go to the host before the controls refresh and the
// panel's listeners hear of the edit.
void ZTargetPanel::OnListEdited() {
  model.SendRangesToHost();
  UpdateControls();
  PostNotify();
}
