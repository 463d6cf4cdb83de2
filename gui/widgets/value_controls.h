// How editors create the control for a value, with its caption, in the two-column grid of a panel.
//
//     CreateValueControl(panel, ZValueControlKind::Tracker, Translate("Depth"), "Depth",
//                        std::make_unique<ZValuePercents>(&settings.depth))
//         ->OnNotify.AddHandler(this, [this](auto&) { Update(); });
#pragma once

#include "gui/widgets/control_value.h"

enum class ZValueControlKind { Tracker, Knob, ValueButton };

/// A tracker or value button stands beside a label; a knob shows the caption itself and takes the whole row.
/// Null for a number that is no kind.
ZControlValue* CreateValueControl(ZControl& parent, ZValueControlKind kind, const ZSharedContent& caption,
                                  const ZString& name, ZValueHolder value);
/// The same for places without room for a knob: a tracker stands in for it.
ZControlValue* CreateTrackerOrValueButton(ZControl& parent, ZValueControlKind kind, const ZSharedContent& caption,
                                          const ZString& name, ZValueHolder value);
