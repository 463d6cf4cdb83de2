/*
 * Draws one period of a generator's wave and lets the mouse shift its phase. The picture comes
 * from a private copy of the wave table, which Actualise replaces when the watch or the owner
 * calls it and the wave differs. Input only changes the phase and posts events; the new wave
 * appears after the owner has rendered it.
 */
#include "editor/shapes/signal_generator_viewer.h"

#include <algorithm>
#include <cmath>

#include "gui/graphs/graph_drawing.h"

// The parameter is already moved from when table is initialised, hence this->generator, which is
// declared before table.
ZSignalGeneratorViewer::ZSignalGeneratorViewer(ZControl* parent, const ZString& name, SharedGenerator generator)
    : ZControl(parent, name), generator(std::move(generator)), table(this->generator.CopyTable()) {
  SetControlType(ZControlType::NoBackground);
  TabStop = false;
  watch.Add([this] { Actualise(); });
}

void ZSignalGeneratorViewer::Actualise() {
  const SharedGenerator::Table now = generator.CopyTable();
  if (now == table) return;
  table = now;
  Invalidate();
}

// Interpolates between neighbouring entries: in a period of 1000, phase 0.1234 gives position
// 123.4, which is entry 123 and 40% of the way to 124. The limit on index lets phase 1 read the
// last pair, so the table needs one entry more than the period.
double ZSignalGeneratorViewer::GetWaveAt(double phase) const {
  const double position = phase * ZSignalGenerator::PeriodSize;
  const int index = std::min(static_cast<int>(position), ZSignalGenerator::PeriodSize - 1);
  return std::lerp(table[index], table[index + 1], static_cast<float>(position - index));
}

void ZSignalGeneratorViewer::Paint(ZDrawer& drawer) {
  const ZRect area = BorderRect.Grown(-ScaleX(5));
  const int width = area.Width(), halfHeight = (area.bottom - area.top) / 2;
  if (width <= 0) return;

  const ZColor color = drawer.GetStyleColor(ZStdColor::Shape);
  const int middle = area.bottom - halfHeight;
  drawer.FillRectangle({area.left, middle, area.right, middle + GetLineWidth(drawer) - 1}, Faded(color, 80),
                       ZColorOp::Alphablend);
  if (halfHeight <= 0) return;

  std::vector<ZVector2DT<double>> points;
  for (int i = 0; i < width; i++)
    points.push_back({double(area.left + i), middle - GetWaveAt(double(i) / width) * halfHeight});
  drawer.FillCurve(points, middle, Faded(color, 100), ZColorOp::Alphablend);
  drawer.StrokeCurve(points, GetCurveWidth(drawer), Faded(color, 200), ZColorOp::Alphablend);
}

// The phase stops at -1 and 1 and does not wrap round.
void ZSignalGeneratorViewer::SetPhase(double phase) {
  Phase->Set(std::clamp(phase, -1.0, 1.0));
  PostNotify();
  PhaseChanged.Post(GlobalEventProcessor, {{nullptr, this}});
}

bool ZSignalGeneratorViewer::ProcessInput(const ZSystemEvent& event) {
  if (!Phase) return ZControl::ProcessInput(event);
  const ZPoint at = ToControl(event);
  switch (event.Type) {
    case ZSystemEvent::LeftDown:
      anchor = at;
      RefreshCursor();
      return true;
    case ZSystemEvent::LeftUp:
      anchor.reset();
      RefreshCursor();
      return true;
    case ZSystemEvent::LeftDoubleClick:
      SetPhase(0);
      return true;
    case ZSystemEvent::MouseWheel:
      SetPhase(Phase->Get() + 0.01 * GetWheelSteps(event));
      return true;
    case ZSystemEvent::MouseMove:
      if (!anchor) break;
      // A drag across the whole width is one period: 50 of 200 pixels add 0.25. The pointer then
      // returns to the anchor, so the edge of the screen does not end a long drag.
      SetPhase(Phase->Get() + double(at.x - anchor->x) / std::max(Size.x, 1));
      // Where the pointer cannot be put back, the next move is measured from here.
      if (at != *anchor && !SetCursorPosition(*anchor)) anchor = at;
      return true;
    default:
      break;
  }
  return ZControl::ProcessInput(event);
}

void ZSignalGeneratorViewer::CancelPress() {
  anchor.reset();
  ZControl::CancelPress();
}

ZCursorChoice ZSignalGeneratorViewer::GetCursor(ZPoint point) {
  if (anchor) return ZStdCursor::Hollow;
  return Phase ? ZStdCursor::ArrowLR : ZControl::GetCursor(point);
}
