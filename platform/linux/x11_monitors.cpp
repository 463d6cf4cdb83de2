/*
 * Asks RandR for the monitors, or takes the default screen as one box, and derives from these
 * boxes how far they reach together and the usable part of one of them. Each call asks the server
 * anew, so a changed layout needs no notice. The work area is the chosen monitor cut with the
 * window manager's area for the current desktop.
 */
#include "platform/linux/x11_monitors.h"

#include <X11/extensions/Xrandr.h>

#include <algorithm>
#include <cmath>

namespace {

/// The primary one first; never empty.
std::vector<NativeBox> GetMonitors(X11Connection& x) {
  std::vector<NativeBox> boxes;
  int firstEvent = 0, firstError = 0, count = 0;
  if (XRRQueryExtension(x.display, &firstEvent, &firstError)) {
    if (XRRMonitorInfo* monitors = XRRGetMonitors(x.display, x.root, True, &count)) {
      for (const XRRMonitorInfo& m : std::span(monitors, count))
        boxes.insert(m.primary ? boxes.begin() : boxes.end(), {m.x, m.y, m.width, m.height});
      XRRFreeMonitors(monitors);
    }
  }
  const int screen = DefaultScreen(x.display);
  if (boxes.empty()) boxes.push_back({0, 0, DisplayWidth(x.display, screen), DisplayHeight(x.display, screen)});
  return boxes;
}

// Measures to the last pixel inside: for a box from 0 with width 1920, x = 1919 is 0 away and 1920
// is 1. The max keeps clamp's upper bound from falling below its lower one when a box is empty.
double Distance(const NativeBox& box, NativePoint point) {
  const double dx = double(point.x) - std::clamp(point.x, box.x, box.x + std::max(box.width - 1, 0));
  const double dy = double(point.y) - std::clamp(point.y, box.y, box.y + std::max(box.height - 1, 0));
  return std::hypot(dx, dy);
}

}  // namespace

NativePoint FindScreenSize(X11Connection& x) {
  NativePoint size{};
  for (const NativeBox& monitor : GetMonitors(x))
    size = {std::max(size.x, monitor.x + monitor.width), std::max(size.y, monitor.y + monitor.height)};
  return size;
}

NativeBox FindWorkArea(X11Connection& x, const NativePoint* point) {
  const std::vector<NativeBox> monitors = GetMonitors(x);
  const NativeBox monitor =
      point ? std::ranges::min(monitors, {}, [&](const NativeBox& box) { return Distance(box, *point); })
            : monitors.front();

  // Four numbers for each desktop, and one area for all monitors together.
  const std::vector<long> areas = x.GetProperty(x.root, "_NET_WORKAREA").numbers;
  const std::vector<long> current = x.GetProperty(x.root, "_NET_CURRENT_DESKTOP").numbers;
  const size_t desktop = current.empty() ? 0 : static_cast<size_t>(current[0]);
  // Covers a missing property too: then 0 >= 0 holds.
  if (desktop >= areas.size() / 4) return monitor;
  const long* area = &areas[desktop * 4];
  const long left = std::max<long>(monitor.x, area[0]), top = std::max<long>(monitor.y, area[1]);
  const long right = std::min<long>(monitor.x + monitor.width, area[0] + area[2]);
  const long bottom = std::min<long>(monitor.y + monitor.height, area[1] + area[3]);
  // With a panel of 32 rows on top of 1080, top is 32 and 1048 rows remain.
  return left < right && top < bottom ? NativeBox{int(left), int(top), int(right - left), int(bottom - top)} : monitor;
}
