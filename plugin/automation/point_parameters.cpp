/*
 * Presents the first five points of a ZEnvelope as 20 parameters, four in a row for each point.
 * Plain writes go through Set, ramps through ChangeRamp, and both rely on SetAspect to respect
 * locked points, fixed axes and neighbours. While a ramp runs, the envelope holds the moved points
 * and `kept` the points as set, which are what Get reports. The two functions at the end differ in
 * where they find the envelope and its graph.
 */
#include "core/text/formatter.h"
#include "dsp/envelopes/envelope.h"
#include "plugin/automation/model_editors.h"
#include "plugin/automation/model_parameters.h"
#include "plugin/base/audio_plugin.h"

namespace {

using Point = ZEnvelope::ControlPoint;

constexpr int PointCount = 5;
// The order matches MakeForms. Index 6 is aspect 6 % 4 = 2, the curvature, of point 6 / 4 = 1,
// which hosts see as "Point 2 curvature".
enum Aspect { X, Y, Curvature, Smoothness, AspectCount };

ModelParameters::Forms MakeForms() {
  ModelParameters::Forms forms;
  for (int n = 1; n <= PointCount; n++) {
    forms.push_back(ModelParameters::Form(Format("Point {0} X", n), 0, 1));
    forms.push_back(ModelParameters::Form(Format("Point {0} Y", n), 0, 1));
    forms.push_back(ModelParameters::Form(Format("Point {0} curvature", n), -1, 1));
    forms.push_back(ModelParameters::Form(Format("Point {0} smoothness", n), 0, 1));
  }
  return forms;
}

// An empty range gives 0 instead of a division by zero.
double GetRatio(double value, double minimum, double maximum) {
  return maximum > minimum ? (value - minimum) / (maximum - minimum) : 0;
}

/// A point stops beside its neighbours, and stays where they leave it no room. So none is ever dropped or renumbered.
void MovePoint(const ZEnvelope& ranges, std::span<Point> points, size_t n, double ratio) {
  // Keeps X strictly ascending. Between neighbours at 0.2 and 0.6 in a range of 0 to 1, a ratio of
  // 0.9 ends just below 0.6.
  constexpr double Distance = 1e-10;
  const double left = n > 0 ? points[n - 1].X + Distance : ranges.MinX;
  const double right = n + 1 < points.size() ? points[n + 1].X - Distance : ranges.MaxX;
  if (left <= right) points[n].X = std::clamp(std::lerp(ranges.MinX, ranges.MaxX, ratio), left, right);
}

/// False when there is no such point.
bool SetAspect(const ZEnvelope& ranges, std::span<Point> points, int index, double value) {
  const size_t n = index / AspectCount;
  if (n >= points.size()) return false;
  Point& point = points[n];
  // The point exists, so this counts as handled although nothing moves.
  if (point.Has(ZEnvelope::Locked)) return true;
  switch (index % AspectCount) {
    case X:
      if (!point.Has(ZEnvelope::XFixed)) MovePoint(ranges, points, n, value);
      break;
    case Y:
      if (!point.Has(ZEnvelope::YFixed)) point.Y = std::lerp(ranges.MinY, ranges.MaxY, value);
      break;
    case Curvature:
      point.Curvature = value;
      break;
    default:
      // One parameter sets both values; Get reads back the first.
      point.SmoothX1 = point.SmoothX2 = value;
  }
  return true;
}

/// The first points of an envelope. Ramps move the envelope itself, within one block and so under the lock; meanwhile
/// the points as they were set are kept aside.
class PointParameters final : public ModelParameters {
 public:
  /// `getGraph` answers null while there is none.
  PointParameters(const ZModelPlace& place, std::function<ZEnvelope&()> getEnvelope,
                  std::function<ZEnvelopeGraphSlot*()> getGraph, ZEditorPlace<ZParameterEditorSlot> editor)
      : ModelParameters(
            place, MakeForms(), PointCount * AspectCount, [this](int i) { return Get(i); },
            [this](int i, double value) { return Set(i, value); }),
        getEnvelope(std::move(getEnvelope)),
        getGraph(std::move(getGraph)) {
    // Reserved up front, so that a ramp starting on the audio thread needn't allocate: assign
    // never takes more than KeptCount points, and clear leaves the capacity.
    kept.reserve(KeptCount);
    updateEditor = [editor] {
      if (auto* open = GetOpenEditor(editor)) open->Actualise();
    };
  }

  bool IsInterpolated(int) const override { return true; }

  void SetRamp(int index, double value) override { ChangeRamp(index, GetForm(index).FromNormalized(value)); }
  void ClearRamp(int index) override { ChangeRamp(index, std::nullopt); }

 private:
  // MovePoint needs the sixth point to stop the fifth one in `kept` just as in the envelope.
  static constexpr size_t KeptCount = PointCount + 1;  // with the last one's neighbour

  std::optional<double> Get(int index) const {
    const ZEnvelope& envelope = getEnvelope();
    const std::vector<Point>& points = kept.empty() ? envelope.Points : kept;
    const size_t n = index / AspectCount;
    if (n >= points.size()) return std::nullopt;
    switch (index % AspectCount) {
      case X:
        return GetRatio(points[n].X, envelope.MinX, envelope.MaxX);
      case Y:
        return GetRatio(points[n].Y, envelope.MinY, envelope.MaxY);
      case Curvature:
        return points[n].Curvature;
      default:
        return points[n].SmoothX1;
    }
  }

  bool Set(int index, double value) {
    ZEnvelope& envelope = getEnvelope();
    if (!SetAspect(envelope, envelope.Points, index, value)) return false;
    // The next ChangeRamp starts from `kept`, so a value set during a ramp would be lost without
    // this. With no ramp `kept` is empty and the call does nothing.
    SetAspect(envelope, kept, index, value);
    TellGraph();
    return true;
  }

  void TellGraph() const {
    if (ZEnvelopeGraphSlot* const graph = getGraph()) graph->OnPointSet();
  }

  /// Lays all ramps over the points as they were set: one that has ended leaves no trace.
  void ChangeRamp(int index, std::optional<double> value) {
    ZSynchronizerGuard hold(owner->channelCountLock);
    ramps[index] = value;
    ZEnvelope& envelope = getEnvelope();
    std::vector<Point>& points = envelope.Points;
    // Taken when the first ramp starts. Later calls must not take it again, as the envelope's
    // points are already moved by then.
    if (kept.empty()) kept.assign(points.begin(), points.begin() + std::min(points.size(), KeptCount));
    std::copy_n(kept.begin(), std::min(kept.size(), points.size()), points.begin());
    bool isRamping = false;
    // With points at 0.2 and 0.4 and ramps to 0.5 and 0.8, this pass stops the first just below
    // 0.4 and brings the second to 0.8. The pass after it handles X alone, from the last point to
    // the first, and so gets the first to 0.5. Ramps on points that don't exist don't count as
    // running.
    for (int i = 0; i < count; i++)
      if (ramps[i]) isRamping |= SetAspect(envelope, points, i, *ramps[i]);
    // A point may have been stopped by the next one, which has made room since.
    for (int i = count - AspectCount + X; i >= 0; i -= AspectCount)
      if (ramps[i]) SetAspect(envelope, points, i, *ramps[i]);
    if (!isRamping) kept.clear();
    TellGraph();
    if (onChange) onChange();
  }

  const std::function<ZEnvelope&()> getEnvelope;
  const std::function<ZEnvelopeGraphSlot*()> getGraph;
  std::array<std::optional<double>, PointCount * AspectCount> ramps;
  std::vector<Point> kept;  // empty unless a ramp runs
};

}  // namespace

void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZEnvelopeModel& model) {
  auto adapter = std::make_unique<PointParameters>(
      place, [model]() -> ZEnvelope& { return *model.envelope; }, [model] { return GetOpenEditor(model.graph); },
      model.editor);
  adapter->connectEvents = [model](ModelParameters& self) {
    if (auto* graph = GetOpenEditor(model.graph)) self.SendAllOn(graph->EnvelopeChanged);
  };
  plugin.AddAutomationAdapter(std::move(adapter));
}

void AddModelParameters(ZAudioPlugin& plugin, const ZModelPlace& place, const ZEnvelopeGraphModel& model) {
  // The graph is asked for its envelope at each access, so it may come to show another one. The
  // editor's place merely decides whether there are events to connect to.
  auto adapter = std::make_unique<PointParameters>(
      place, [model]() -> ZEnvelope& { return model.graph->GetEnvelope(); }, [model] { return model.graph; },
      model.editor);
  adapter->connectEvents = [model](ModelParameters& self) {
    if (GetOpenEditor(model.editor)) self.SendAllOn(model.graph->EnvelopeChanged);
  };
  plugin.AddAutomationAdapter(std::move(adapter));
}
