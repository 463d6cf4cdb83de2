/*
 * Creates the control for a value and puts it with its caption into the parent's layout. Trackers
 * and value buttons go through AddLabeled, which adds a separate label, while a knob carries its
 * caption itself.
 */
#include "gui/widgets/value_controls.h"

#include "gui/layouts/grid_layout.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/value_button.h"

namespace {

template <class Control>
Control* AddLabeled(ZControl& parent, const ZSharedContent& caption, const ZString& name, ZValueHolder value) {
  auto& control = parent.Add<Control>(name, std::move(value));
  AddLabeledControl(parent, caption, control);
  return &control;
}

ZKnob* AddKnob(ZControl& parent, const ZSharedContent& caption, const ZString& name, ZValueHolder value) {
  // Continues in the layout added last and creates a two-column grid only if the parent has none.
  // Any other kind of layout is used as it is, without a span.
  ZLayout& layout = parent.Layouts.empty() ? parent.AddLayout<ZLayoutGrid>(2) : *parent.Layouts.back();
  auto& knob = layout.Add<ZKnob>(name, std::move(value));
  knob.SetLabel(caption);
  if (auto* grid = dynamic_cast<ZLayoutGrid*>(&layout)) grid->SetSpan(knob, 2);
  return &knob;
}

}  // namespace

ZControlValue* CreateValueControl(ZControl& parent, ZValueControlKind kind, const ZSharedContent& caption,
                                  const ZString& name, ZValueHolder value) {
  // Has no default case, so compilers can warn when a new kind is not handled. Only one case runs,
  // so the value is moved once.
  switch (kind) {
    case ZValueControlKind::Tracker:
      return AddLabeled<ZTracker>(parent, caption, name, std::move(value));
    case ZValueControlKind::Knob:
      return AddKnob(parent, caption, name, std::move(value));
    case ZValueControlKind::ValueButton:
      return AddLabeled<ZValueButton>(parent, caption, name, std::move(value));
  }
  return nullptr;
}

ZControlValue* CreateTrackerOrValueButton(ZControl& parent, ZValueControlKind kind, const ZSharedContent& caption,
                                          const ZString& name, ZValueHolder value) {
  // Only Knob is replaced. Any other kind passes through, so a number that is no kind still gives
  // null.
  if (kind == ZValueControlKind::Knob) kind = ZValueControlKind::Tracker;
  return CreateValueControl(parent, kind, caption, name, std::move(value));
}
