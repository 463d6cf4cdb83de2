/*
 * Checks how the points of an envelope are put in order, edited, and written to and read from XML.
 * StoreEnvelope goes both ways over one ZXMLItem: true in its braces writes, false reads. Small
 * curves come from MakeCurve, and Positions reduces a curve to its x values, enough to see which
 * points are left and where.
 */
#include "dsp/envelopes/envelope.h"

#include <gtest/gtest.h>

#include "dsp/envelopes/envelope_xml.h"

namespace {

using Point = ZEnvelope::ControlPoint;

// Each row is {x, y, flags}.
ZEnvelope MakeCurve(std::initializer_list<std::array<double, 3>> points) {
  ZEnvelope curve;
  for (auto [x, y, flags] : points) {
    Point& point = curve.Points.emplace_back();
    point.X = x;
    point.Y = y;
    point.Flags = static_cast<uint8_t>(flags);
  }
  return curve;
}

std::vector<double> Positions(const ZEnvelope& curve) {
  std::vector<double> result;
  for (const Point& point : curve.Points) result.push_back(point.X);
  return result;
}

TEST(Envelope, ClampsPointsIntoRangeAndOrder) {
  ZEnvelope curve = MakeCurve({{0.5, 2, 0}, {1.5, 0.5, 0}});
  curve.ClampPoints();
  EXPECT_EQ(Positions(curve), (std::vector{0.5, 1.0}));
  EXPECT_EQ(curve.Points[0].Y, 1);

  // Neighbours keep a gap of 1e-10, so of two points at 0.5 the first moves to 0.5 - 1e-10. Where
  // the range leaves no room for the gap, as with two points at 1, one is dropped.
  struct {
    const char* what;
    ZEnvelope curve;
    std::vector<double> positions;
  } cases[] = {
      {"equal points move apart",
       MakeCurve({{0, 0, 1}, {0.5, 0, 0}, {0.5, 0, 0}, {1, 0, 1}}),
       {0, 0.5 - 1e-10, 0.5, 1}},
      {"a dragged point stops at its neighbour",
       MakeCurve({{0, 0, 1}, {0.7, 0, 0}, {0.5, 0, 64}, {1, 0, 1}}),
       {0, 0.5 - 1e-10, 0.5, 1}},
      {"no room behind the end", MakeCurve({{0, 0, 1}, {1, 0, 1}, {1, 0, 0}}), {0, 1}},
      {"no room before the start", MakeCurve({{0, 0, 0}, {0, 0, 1}, {1, 0, 1}}), {0, 1}},
  };
  for (auto& c : cases) {
    c.curve.ClampPoints();
    // Has to stop the test on a mismatch, as the loop below indexes Points by the expected size.
    ASSERT_EQ(c.curve.Points.size(), c.positions.size()) << c.what;
    for (size_t i = 0; i < c.positions.size(); i++) EXPECT_NEAR(c.curve.Points[i].X, c.positions[i], 1e-15) << c.what;
  }
}

TEST(Envelope, SortsWithFixedPointsFirst) {
  // The y values serve as labels: of the two points at 0.5, the one with flags 3 has y 3 and must
  // come first, though it stands later in the list.
  ZEnvelope curve = MakeCurve({{0.8, 1, 0}, {0.5, 2, 0}, {0.5, 3, 3}, {0.2, 4, 0}});
  curve.SortPoints();
  EXPECT_EQ(Positions(curve), (std::vector{0.2, 0.5, 0.5, 0.8}));
  EXPECT_EQ(curve.Points[1].Y, 3);
}

TEST(Envelope, DeletesWhatIsSelectedAndFree) {
  // Selecting takes in all four, but flag 1 or 2 keeps a point from being deleted, so just 0.3
  // goes.
  ZEnvelope curve = MakeCurve({{0, 0, 1}, {0.3, 0, 0}, {0.6, 0, 2}, {1, 0, 1}});
  curve.SelectAll();
  EXPECT_EQ(curve.CountSelected(), 4);
  curve.DeleteSelected();
  EXPECT_EQ(Positions(curve), (std::vector{0.0, 0.6, 1.0}));
  curve.DeselectAll();
  EXPECT_EQ(curve.CountSelected(), 0);
}

TEST(Envelope, RoundTripsThroughXML) {
  ZEnvelope curve;
  curve.StoreRanges = true;
  curve.MinX = -2.5;
  curve.MaxX = 20000;
  curve.MaxY = 4;
  curve.DrawingMode = curve.SnapToGridY = true;
  curve.OverrideUnitsX = 12;
  for (int i = 0; i < 12; i++) {
    Point& point = curve.Points.emplace_back();
    // The points stay inside the ranges above, at most 11001.375 and 11 / 3, so that clamping to
    // them would change nothing.
    point.X = i * 1000.125;
    point.Y = i / 3.0;
    point.Type = ZEnvelopePointType(i);
    point.Curvature = i % 3 * 0.25 - 0.25;
    point.CurvatureX = i * 0.01;
    point.Flags = static_cast<uint8_t>(i * 8);
    point.SmoothX1 = 0.5;
    // Reading gives a locked point one value for both sides, so unequal ones would not survive the
    // round trip.
    point.SmoothX2 = point.Has(ZEnvelope::LockSides) ? 0.5 : 0.25;
    point.SmoothingType = ZEnvelopeSmoothingType(i % 2);
  }
  // 1 / 3 has no finite decimal form: y is first rounded through text, so that the exact
  // comparison below can hold.
  for (Point& point : curve.Points) point.Y = std::strtod(ZString::FromDouble(point.Y, 12).ToUTF8().c_str(), nullptr);

  ZXMLItem item("Envelope");
  StoreEnvelope(curve, {true, item});
  StoreEnvelope(curve, {true, item});  // saving again replaces
  ZEnvelope loaded;
  loaded.StoreRanges = true;
  StoreEnvelope(loaded, {false, item});
  EXPECT_TRUE(loaded == curve);

  const size_t count = curve.Points.size();
  for (const bool clearFirst : {false, true}) {
    // Without clearFirst the points are added to those already loaded: 12 become 24, and clearing
    // brings them back to 12.
    SerializeEnvelopePointList({false, item}, loaded.Points, "point", clearFirst);
    EXPECT_EQ(loaded.Points.size(), clearFirst ? count : 2 * count);
  }
}

TEST(Envelope, ReadsPointsOfOldAndDamagedDocuments) {
  auto read = [](std::initializer_list<std::pair<const char*, const char*>> attributes) {
    ZXMLItem item("Envelope");
    ZXMLItem& point = item.AddSubItem("point");
    for (auto [name, value] : attributes) point.SetAttribute(name, value);
    ZEnvelope curve;
    StoreEnvelope(curve, {false, item});
    return curve.Points.at(0);
  };
  EXPECT_EQ(read({}), Point());
  EXPECT_EQ(read({{"c", "0.5"}}).Type, ZEnvelopePointType::Mode3);
  EXPECT_EQ(read({{"c", "3"}}).Curvature, 1);
  EXPECT_EQ(read({{"Type", "stairs"}}).Type, ZEnvelopePointType::Stairs);
  EXPECT_EQ(read({{"Type", "Bogus"}}).Type, ZEnvelopePointType::Mode1);
  // The attribute adds 1 to the default flags, 12.
  EXPECT_EQ(read({{"fixed", "1"}}).Flags, 13);
  EXPECT_EQ(read({{"SmoothX1", "0.5"}, {"SmoothX2", "0.1"}}).SmoothX2, 0.5);
  EXPECT_EQ(read({{"x", "nan"}, {"y", "inf"}}).X, 0);

  // Out of order: no position is lost.
  ZXMLItem item("Envelope");
  item.SetAttribute("DrawingMode", 257);
  for (double x : {0.8, 0.5, 0.2}) item.AddSubItem("Point").SetAttribute("x", x);
  ZEnvelope curve;
  StoreEnvelope(curve, {false, item});
  // Clamping alone would pull 0.8 and 0.5 down towards 0.2 to get them in order; sorting keeps all
  // three.
  EXPECT_EQ(Positions(curve), (std::vector{0.2, 0.5, 0.8}));
  EXPECT_TRUE(curve.DrawingMode);
}

TEST(Envelope, WritesOnlyWhatDiffersFromTheDefault) {
  ZEnvelope curve;
  ZXMLItem item("Envelope");
  StoreEnvelope(curve, {true, item});
  EXPECT_TRUE(item.GetAttributes().empty() && item.GetSubItems().IsEmpty());

  curve.Points.emplace_back();
  StoreEnvelope(curve, {true, item});
  const ZXMLItem& point = item.GetRequiredSubItem("Point");
  ASSERT_EQ(point.GetAttributes().size(), 1u);
  // Flags is written even at its default, so a default point still leaves one attribute.
  EXPECT_EQ(point.GetAttribute("Flags"), "12");
}

}  // namespace
