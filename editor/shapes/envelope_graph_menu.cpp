/*
 * Builds the window for editing an envelope's points and carries its choices into the graph. Open
 * creates and shows it; the constructor fills the body row by row from one copy of the envelope.
 * The handlers change the envelope through Edit, which drops the change when GetGraph no longer
 * finds the graph in the editor. Changes to points take the longer path SetFlag or ChangePoints,
 * Edit, then the listed points, which store the new values so that the next change finds the same
 * points again. Inserting and clearing points wait until the window closes and are done in
 * OnClosed.
 */
#include "editor/shapes/envelope_graph_menu.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/shapes/curve_icons.h"
#include "editor/shapes/step_sequencer_editor.h"
#include "gui/base/open_dialogs.h"
#include "gui/dialogs/button_rows.h"
#include "gui/graphs/graph_editor.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/panel.h"
#include "gui/widgets/selector.h"

namespace {

// Modal values of the two buttons whose work is left to OnClosed, which tells them apart by these
// numbers, so they must differ from each other.
constexpr int InsertPointResult = 10, ClearPointsResult = 12;

// The order of the tests matters: one listed point in an envelope of one is titled as all points,
// not as a single one.
ZString GetTitle(size_t listed, size_t all) {
  if (listed == all) return Translate("Properties of all points");
  if (listed == 1) return Translate("Point properties");
  return Format(Translate("Properties of {0} points"), static_cast<int>(listed));
}

// The name serves both as the control's name and as the text to translate for the caption, so
// changing it changes both.
ZPanel& AddPanel(ZControl& body, const char* name) {
  auto& panel = body.AddLayout<ZLayoutTop>().Add<ZPanel>(name);
  panel.SetCaption(Translate(name));
  return panel;
}

}  // namespace

// The listed points are copied by value from the requested indexes here, so later changes of the
// indexes do no harm. Inside the body, graph means the parameter, which hides the member pointer
// of the same name.
ZEnvelopeGraphMenu::ZEnvelopeGraphMenu(ZEnvelopeGraph& graph, const ZOnEnvelopeMenuParams& request)
    : ZWindowMenu("EnvelopeMenu"),
      editor(request.editor),
      graph(&graph),
      position(request.position),
      points(graph.GetEnvelope(), request.points) {
  const ZEnvelope envelope = graph.GetEnvelope();
  SetCaption(GetTitle(points.Get().size(), envelope.Points.size()), ZCaptionType::Large);
  SetControlType(ZControlType::Window);
  SetShowHelp(ZCaptionFlags::Close);
  TopLevel.AutoSaveState = false;
  CreateOkCancelButtons(*this, false);
  auto& scroller = Add<ZFittingScroller>("body", ZFittingScroller::FrameCaptionAndButton);
  SetClientControl(&scroller);
  // Must be set before the Add methods below run, because they put their layouts into it and it is
  // null until now.
  body = &scroller.Container;
  AddOptions(envelope);
  AddOperations(envelope, request.offerInsert);
  // The first listed point stands for all of them in the controls below, even if the others
  // differ. With none listed, a default point of type Mode1 fills the controls.
  const ControlPoint first = points.Get().empty() ? ControlPoint{.Type = ZEnvelopePointType::Mode1} : points.Get()[0];
  AddCurvature(first.Type);
  AddSmoothing(first);
}

ZCheckBox& ZEnvelopeGraphMenu::AddCheckBox(ZLayout& row, const char* name, const char* title, const char* info,
                                           bool state, std::function<void(bool)> onChange) {
  auto& box = row.Add<ZCheckBoxWithInfo>(name, Translate(title), Translate(info), state);
  // The handler outlives this call, so it owns onChange and refers to the box itself, whose state
  // it reads at the time of the notification.
  box.OnNotify.AddHandler(this, [&box, onChange = std::move(onChange)](auto&) { onChange(box.IsChecked()); });
  return box;
}

ZButton& ZEnvelopeGraphMenu::AddButton(ZLayout& row, const char* name, const char* title, const char* info,
                                       ZStdIcon icon, std::function<void()> onClick) {
  auto& button = row.Add<ZButtonWithInfo>(name, Translate(title), Translate(info), icon);
  // Buttons without onClick get no handler; they act through the ModalValue that the caller sets
  // on the returned button.
  if (onClick) button.OnClicked.AddHandler(this, [onClick = std::move(onClick)](auto&) { onClick(); });
  return button;
}

void ZEnvelopeGraphMenu::AddOptions(const ZEnvelope& envelope) {
  auto& row = body->AddLayout<ZLayoutTop>();
  AddCheckBox(row, "DrawingMode", "Drawing mode",
              "Drawing mode hides smoothing and curvatures and lets you draw the shape.", envelope.DrawingMode,
              [this](bool on) { Edit([on](ZEnvelope& target) { target.DrawingMode = on; }, false); });
  // A mixed selection starts unchecked: with two of three points locked, the box is off, and
  // checking it locks all three.
  const bool allLocked = std::ranges::all_of(points.Get(), [](auto& point) { return point.Has(ZEnvelope::Locked); });
  AddCheckBox(row, "Locked", "Locked", "Locked points cannot be moved or changed.", allLocked,
              [this](bool on) { SetFlag(ZEnvelope::Locked, on); });

  auto& snapRow = body->AddLayout<ZLayoutTop>();
  // Whether an axis gets its option is decided once, while the window is built.
  if (editor->CanSnapX())
    AddSnapOption(snapRow, "SnaptogridX", "Snap to grid X", &ZEnvelope::SnapToGridX, &ZEnvelope::OverrideUnitsX);
  if (editor->CanSnapY())
    AddSnapOption(snapRow, "SnaptogridY", "Snap to grid Y", &ZEnvelope::SnapToGridY, &ZEnvelope::OverrideUnitsY);
}

// The member pointers let one method serve both axes: snap selects the switch that the box
// toggles, units the number that the grid menu sets. The handlers capture them by value because
// they run after this method has returned.
void ZEnvelopeGraphMenu::AddSnapOption(ZLayout& row, const char* name, const char* title, bool ZEnvelope::*snap,
                                       int ZEnvelope::*units) {
  auto& box = AddCheckBox(row, name, title, "In snap to grid mode most operations are moved to the nearest grid.",
                          graph->GetEnvelope().*snap,
                          [this, snap](bool on) { Edit([&](ZEnvelope& target) { target.*snap = on; }, false); });
  auto& button = box.AddLayout<ZLayoutRight>().Add<ZButton>("Menu", ZStdIcon::Process);
  button.OnClicked.AddHandler(this, [this, units](auto&) { OnGridMenu(units); });
}

// Both limits are compared with the point count at the time the window is built, and the buttons
// are not updated afterwards.
void ZEnvelopeGraphMenu::AddOperations(const ZEnvelope& envelope, bool offerInsert) {
  const auto count = std::ssize(envelope.Points);
  auto& first = body->AddLayout<ZLayoutTop>();
  if (offerInsert) {
    auto& insert = AddButton(first, "Insert", "Insert point", "Creates a point at mouse position.", ZStdIcon::Pencil);
    insert.ModalValue = InsertPointResult;
    insert.SetEnabled(count < graph->MaximumPointCount);
  }
  AddButton(first, "StepSequencer", "Step sequencer", "Generates the envelope from step sequencer.", ZStdIcon::Process,
            [this] { OnStepSequencer(); });

  auto& second = body->AddLayout<ZLayoutTop>();
  AddButton(second, "Distribute", "Distribute points", "Makes all points equally spaced.", ZStdIcon::Process,
            [this] { Edit([this](ZEnvelope& target) { points.Distribute(target); }); });
  AddButton(second, "Randomize", "Randomize", "Modifies Y coordinates slightly.", ZStdIcon::Process,
            [this] { Edit([this](ZEnvelope& target) { points.Randomize(target); }); });
  auto& clear = AddButton(second, "Clear", "Clear points", "Deletes all points.", ZStdIcon::Delete);
  clear.ModalValue = ClearPointsResult;
  // The count covers the whole envelope, not just the listed points that would be deleted.
  clear.SetEnabled(count > graph->MinimumPointCount);
}

void ZEnvelopeGraphMenu::AddCurvature(ZEnvelopePointType type) {
  auto& panel = AddPanel(*body, "Curvature");
  auto& selector = panel.AddLayout<ZLayoutTop>().Add<ZSelector>("Value");
  // Items are added in the order of the enum's values from 0, so an item's index is its type. The
  // handler below relies on this when it casts the selected index back.
  for (int item = 0; item < ZEnvelope::ControlPointTypeCount; item++)
    selector.AddItem(GetCurveTypeIcon(static_cast<ZEnvelopePointType>(item)));
  selector.SetValueReference(type);
  selector.OnNotify.AddHandler(this, [this, &selector](auto&) {
    ChangePoints([&](ControlPoint& point) { point.Type = static_cast<ZEnvelopePointType>(selector.GetSelected()); });
  });
  AddButton(panel.AddLayout<ZLayoutTop>(), "Clear", "Clear curvature",
            "Makes the curvature default value, thus straight line.", ZStdIcon::Delete,
            [this] { ChangePoints([](ControlPoint& point) { point.Curvature = point.CurvatureX = 0; }); });
}

// The boxes start with the state of the one point shown, but a click writes the new state to all
// listed points.
void ZEnvelopeGraphMenu::AddSmoothing(const ControlPoint& shown) {
  auto& panel = AddPanel(*body, "Smoothing");
  auto& row = panel.AddLayout<ZLayoutTop>();
  AddCheckBox(row, "LockSides", "Lock sides", "If enabled smoothing factor will be equal on both sides.",
              shown.Has(ZEnvelope::LockSides), [this](bool on) { SetFlag(ZEnvelope::LockSides, on); });
  AddCheckBox(row, "Proportional", "Proportional",
              "If enabled the smoothing area size will be defined by the smaller side.",
              shown.Has(ZEnvelope::Proportional), [this](bool on) { SetFlag(ZEnvelope::Proportional, on); });
  // Any type other than Mode1 shows as on, while a click writes only Mode1 or Mode2.
  AddCheckBox(panel.AddLayout<ZLayoutTop>(), "FasterSmoothness", "Faster smoothing",
              "Enables slightly faster algorithm, which can however often cause unnecessary curving.",
              shown.SmoothingType != ZEnvelopeSmoothingType::Mode1, [this](bool on) {
                const auto type = on ? ZEnvelopeSmoothingType::Mode2 : ZEnvelopeSmoothingType::Mode1;
                ChangePoints([type](ControlPoint& point) { point.SmoothingType = type; });
              });
  AddButton(panel.AddLayout<ZLayoutTop>(), "Clear", "Clear smoothing",
            "Makes the smoothing length zero, thus disabled.", ZStdIcon::Delete,
            [this] { ChangePoints([](ControlPoint& point) { point.SmoothX1 = point.SmoothX2 = 0; }); });
}

void ZEnvelopeGraphMenu::Open(ZEnvelopeGraph& graph, const ZOnEnvelopeMenuParams& request) {
  auto window = std::make_unique<ZEnvelopeGraphMenu>(graph, request);
  // Taken before the window is moved away, since the closing callback still needs the menu after
  // ownership has passed on.
  ZEnvelopeGraphMenu& menu = *window;
  menu.MoveToPointer(request.editor);
  ShowDialog(*request.editor, std::move(window), [&menu](int result) { menu.OnClosed(result); });
}

void ZEnvelopeGraphMenu::OnClosed(int result) {
  // GetGraph succeeds only if the editor exists too, so the editor can be dereferenced here. The
  // deletion below needs no check of its own, as Edit makes it.
  if (result == InsertPointResult && GetGraph()) graph->AddPointAt(*editor.Get(), position);
  if (result == ClearPointsResult) Edit([this](ZEnvelope& target) { points.Delete(target); });
}

ZEnvelopeGraph* ZEnvelopeGraphMenu::GetGraph() const {
  // Only compares the stored address with the editor's list and never dereferences it, so the test
  // works for a graph that has been destroyed. A vanished editor ends the test before its list is
  // read.
  return editor && std::ranges::count(editor->GetGraphs(), graph) > 0 ? graph : nullptr;
}

void ZEnvelopeGraphMenu::Edit(const std::function<void(ZEnvelope&)>& change, bool notify) {
  if (GetGraph()) graph->Edit(change, notify);
}

void ZEnvelopeGraphMenu::ChangePoints(const std::function<void(ControlPoint&)>& change) {
  Edit([&](ZEnvelope& target) { points.Change(target, change); });
}

void ZEnvelopeGraphMenu::SetFlag(ZEnvelope::Flag flag, bool on) {
  // Touches only the given flag. With a flag worth 4, switching off turns flags 5 into 1, and
  // switching on turns 1 back into 5.
  ChangePoints([&](ControlPoint& point) { point.Flags = on ? point.Flags | flag : point.Flags & ~flag; });
}

void ZEnvelopeGraphMenu::OnGridMenu(int ZEnvelope::*units) {
  if (!GetGraph()) return;
  // Read once to tick the matching entry; 0 stands for the disabled entry, and a number that the
  // menu does not offer leaves all entries unticked.
  const int current = graph->GetEnvelope().*units;
  ZMenu menu;
  const auto add = [&](const ZString& text, int count) {
    menu.Emplace(text, count == current ? ZStdIcon::CheckBoxOn : ZStdIcon::CheckBoxOff, count);
  };
  add(Translate("Disable"), 0);
  for (int count = 3; count <= 16; count++) add(ZString::FromInteger(count), count);
  // Each entry's result is its grid count, so the result can be stored directly. Edit looks for
  // the graph again, because it may have gone while the menu was open.
  if (menu.TopLevel.ShowModal(this) == ZResult::Ok)
    Edit([&](ZEnvelope& target) { target.*units = static_cast<int>(menu.Result); }, false);
}

void ZEnvelopeGraphMenu::OnStepSequencer() {
  if (!GetGraph()) return;
  // The first use starts with a flat sequence at the base value; later uses continue with the
  // steps kept in the graph.
  if (!graph->Steps) graph->Steps.emplace().Values.fill(static_cast<float>(graph->BaseValue));
  // A shared copy, held by the callback as well, so the dialog's data does not depend on the graph
  // staying alive.
  const auto steps = std::make_shared<ZStepSequence>(*graph->Steps);
  const ZGraphRanges ranges = graph->GetRanges();
  const ZStepSequencerEditor::Range range{ranges.MinY, ranges.MaxY, graph->BaseValue};
  auto window = std::make_unique<ZStepSequencerEditor>(this, "EnvelopeStepSequencerEditor", *steps, range,
                                                       editor->AxisY.Renderer);
  ShowDialog(*this, std::move(window), [this, steps](int result) {
    // The steps are kept even when the dialog is cancelled; only Ok goes on to rebuild the
    // envelope.
    if (GetGraph()) graph->Steps = *steps;
    if (result != ZResult::Ok) return;
    Edit([&](ZEnvelope& target) { BuildStaircase(target, *steps); });
    // The staircase has replaced the points that this menu was opened for, so the menu closes as
    // well.
    TopLevel.CloseWithOk();
  });
}
