// Small helpers that the source files of the widgets share.
#pragma once

#include <algorithm>
#include <initializer_list>

#include "core/base/rounding.h"
#include "core/values/color.h"
#include "core/values/value.h"
#include "core/xml/xml_item.h"
#include "gfx/span_ops.h"
#include "gui/base/control.h"
#include "gui/base/style.h"

/// Text flags of one line, centred both ways.
inline constexpr uint8_t CenteredLine = ZTextFlags::Center | ZTextFlags::Middle | ZTextFlags::SingleLine;

/// Whether the event is the press or the release of one of these keys. A control that acts on the press also consumes
/// the release, which would otherwise reach the default button or the host.
inline bool IsKeyStroke(const ZSystemEvent& event, std::initializer_list<uint32_t> keys) {
  return (event.Type == ZSystemEvent::KeyDown || event.Type == ZSystemEvent::KeyUp) &&
         std::find(keys.begin(), keys.end(), event.KeyCode) != keys.end();
}

/// Gives a new control its type and the style's size for that type.
inline void InitializeControlType(ZControl& control, ZControlType type) {
  control.SetControlType(type);
  control.Size = control.GetStyle().GetDefaultControlSize(control);
  control.MinSize = {};
}

/// The outline of a focused control that has no background of the style's. On a ground that is filled it lies inside,
/// where it can be seen.
inline void PaintFocusOutline(ZControl& control, ZDrawer& drawer, ZColor color, bool inside) {
  constexpr int Opacity = 190;  // out of 256
  const int inset = inside ? std::max(control.ScaleX(1), 1) : 0;
  const ZPoint size = control.GetSize();
  drawer.RoundRectangle({inset, inset, size.x - 1 - inset, size.y - 1 - inset}, control.ScaleX(3) - inset,
                        Faded(Faded(color, Opacity), drawer.GetStateAlpha()), ZColorOp::Alphablend);
}

/// How a control without background shows its state: the ground tells on, off and the pointer, an outline the focus.
inline void PaintOverlay(ZControl& control, ZDrawer& drawer, ZColor color, int state, bool faintWhenIdle = false) {
  const int opacity = state & ZDrawState::Clicked       ? 230
                      : state & ZDrawState::Highlighted ? 30
                      : faintWhenIdle                   ? 10
                                                        : 0;  // out of 256
  if (opacity != 0)
    drawer.FillRoundRectangle(ZRect::FromSize({}, control.GetSize()), control.ScaleX(3),
                              Faded(Faded(color, opacity), drawer.GetStateAlpha()), ZColorOp::Alphablend);
  const bool filled = state & ZDrawState::Clicked;
  if (state & ZDrawState::Focused) PaintFocusOutline(control, drawer, filled ? GetContrastColor(color) : color, filled);
}

inline int ReadInt(const ZXMLItem& item, const ZString& name, int missing) {
  return static_cast<int>(item.GetInteger(name, missing, INT_MIN, INT_MAX));
}

/// Any number but 0 is true.
inline bool ReadFlag(const ZXMLItem& item, const ZString& name, bool missing) {
  return ReadInt(item, name, missing) != 0;
}

/// Always finite, and small enough that sums and differences are finite too.
inline double ReadNumber(const ZXMLItem& item, const ZString& name, double missing) {
  return item.GetDouble(name, missing, -1e300, 1e300);
}

/// The pixel from `first` to `last` that stands for a normalized position.
inline int PixelAt(double position, int first, int last) {
  return first + RoundHalfUp(std::clamp(position, 0.0, 1.0) * std::max(last - first, 0));
}

/// The index held to `count` items; 0 when there are none.
inline int ClampIndex(int index, int count) {
  return std::max(std::min(index, count - 1), 0);
}

/// The item that a discrete value is at.
inline int GetCurrentStep(const ZValue& value) {
  const int count = value.GetStepCount();
  return ClampIndex(RoundHalfUp(value.GetNormalized() * (count - 1)), count);
}

/// For a stroke of the key Left or Right in a row of `count` items: the item that it moves to, if any.
inline std::optional<int> GetNeighbourByKey(const ZSystemEvent& event, int current, int count) {
  const int next = current + (event.KeyCode == ZKeyCode::Left ? -1 : 1);
  if (event.Type != ZSystemEvent::KeyDown || next < 0 || next >= count) return std::nullopt;
  return next;
}
