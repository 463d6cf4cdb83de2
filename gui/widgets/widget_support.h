// Small helpers that the source files of the widgets share.
#pragma once

#include <algorithm>
#include <initializer_list>

#include "core/values/color.h"
#include "core/xml/xml_item.h"
#include "gui/base/control.h"
#include "gui/base/style.h"

/// Text flags of one line, centred both ways.
inline constexpr uint8_t CenteredLine = ZTextFlags::Center | ZTextFlags::Middle | ZTextFlags::SingleLine;

/// The colour with its alpha scaled by `opacity` / 256.
inline ZColor Faded(ZColor color, unsigned opacity) {
  color.alpha = static_cast<uint8_t>((color.alpha + 1) * opacity >> 8);
  return color;
}

/// Whether the event is the press or the release of one of these keys. A control that acts on the press also consumes
/// the release, which would otherwise reach the default button or the host.
inline bool IsKeyStroke(const ZSystemEvent& event, std::initializer_list<uint32_t> keys) {
  return (event.Type == ZSystemEvent::KeyDown || event.Type == ZSystemEvent::KeyUp) &&
         std::find(keys.begin(), keys.end(), event.KeyCode) != keys.end();
}

/// Gives a new control its type and the style's size for that type.
inline void InitializeControlType(ZControl& control, ZControlType type) {
  control.ControlType = type;
  control.Size = control.GetStyle().GetDefaultControlSize(control);
  control.MinSize = {};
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
