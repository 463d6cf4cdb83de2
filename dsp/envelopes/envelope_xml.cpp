/*
 * Moves envelopes between memory and XML, with one routine per kind of value serving both
 * directions, so that saving and loading cannot drift apart. StoreEnvelope handles the settings
 * and passes the points on to the list function, which calls StorePoint for each one. Attributes
 * left out on saving depend on loading to assume the same default. Within a point the order
 * counts, as later attributes are interpreted through the curvature and flags handled before them.
 */
#include "dsp/envelopes/envelope_xml.h"

#include <cmath>

#include "core/values/store_fields.h"

namespace {

constexpr double Largest = 1e12;  // keeps the distances between points finite

// One attribute, in both directions. A value that equals its default is not written.

void StoreNumber(const ZStoreRecord& store, const ZString& name, double& value, double missing,
                 double limit = Largest) {
  // Removing the attribute matters when an existing item is saved into again: an old value left
  // there would be loaded in place of the default.
  if (!store.saving)
    value = store.item.GetDouble(name, missing, -limit, limit);
  else if (std::abs(value - missing) < 1e-50)
    store.item.RemoveAttribute(name);
  else
    store.item.SetAttribute(name, value);
}

void StoreInteger(const ZStoreRecord& store, const ZString& name, int& value) {
  StoreField(store, name, value, 0, INT32_MIN, INT32_MAX);
}

// Older documents hold bytes.
void StoreFlag(const ZStoreRecord& store, const ZString& name, bool& value) {
  // Only the low byte counts: 256 loads as false, 257 as true. On saving, the flag passes through
  // as 0 or 1 and comes back unchanged.
  int number = value;
  StoreInteger(store, name, number);
  value = (number & 0xFF) != 0;
}

void StorePoint(ZEnvelope::ControlPoint& point, const ZStoreRecord& store) {
  StoreNumber(store, "x", point.X, 0);
  StoreNumber(store, "y", point.Y, 0);
  StoreNumber(store, "c", point.Curvature, 0, 1);
  StoreNumber(store, "cx", point.CurvatureX, 0, 1);

  // A curved point without a type is of the oldest kind of curve.
  ZXMLItem& item = store.item;
  // Needs the curvature from above, in both directions. A straight Mode2 or a curved Mode3 point
  // is written without a type; a Mode2 point with curvature 0.3 has to name it.
  ZEnvelopePointType missing =
      std::abs(point.Curvature) < 1e-50 ? ZEnvelopePointType::Mode2 : ZEnvelopePointType::Mode3;
  if (!store.saving)
    point.Type = item.HasAttribute("Type") ? ParseEnum<ZEnvelopePointType>(item.GetAttribute("Type")) : missing;
  else if (point.Type != missing)
    item.SetAttribute("Type", EnumText(point.Type));

  // Flags are written even when 0, because their absence marks the older form, which had only
  // "fixed" and behaved as if both other flags were set.
  if (store.saving)
    item.SetAttribute("Flags", point.Flags);
  else if (item.HasAttribute("Flags"))
    point.Flags = static_cast<uint8_t>(item.GetInteger("Flags", 0, INT32_MIN, INT32_MAX));
  else
    point.Flags = static_cast<uint8_t>(item.GetInteger("fixed", 0, INT32_MIN, INT32_MAX)) | ZEnvelope::LockSides |
                  ZEnvelope::Proportional;

  if (!store.saving)
    point.SmoothingType = ParseEnum<ZEnvelopeSmoothingType>(item.GetAttribute("SmoothingType"));
  else if (point.SmoothingType != ZEnvelopeSmoothingType::Mode1)
    item.SetAttribute("SmoothingType", EnumText(point.SmoothingType));

  StoreNumber(store, "SmoothX1", point.SmoothX1, 0);
  // The flags must be known by now. A locked point stores one side only, and the other is copied
  // from it, on saving too.
  if (point.Has(ZEnvelope::LockSides))
    point.SmoothX2 = point.SmoothX1;
  else
    StoreNumber(store, "SmoothX2", point.SmoothX2, 0);
}

}  // namespace

void SerializeEnvelopePointList(const ZStoreRecord& store, std::vector<ZEnvelope::ControlPoint>& points,
                                const ZString& elementName, bool clearFirst) {
  if (store.saving) {
    // Each point gets a new subitem, so StorePoint may skip a default type without removing an old
    // attribute.
    for (ZEnvelope::ControlPoint& point : points) StorePoint(point, {true, store.item.AddSubItem(elementName)});
    return;
  }
  if (clearFirst) points.clear();
  for (ZXMLItem& item : ZXMLItemsNamed(store.item, elementName)) StorePoint(points.emplace_back(), {false, item});
}

void StoreEnvelope(ZEnvelope& envelope, const ZStoreRecord& store) {
  StoreFlag(store, "DrawingMode", envelope.DrawingMode);
  StoreFlag(store, "SnapToGridX", envelope.SnapToGridX);
  StoreFlag(store, "SnapToGridY", envelope.SnapToGridY);
  StoreInteger(store, "OverrideUnitsX", envelope.OverrideUnitsX);
  StoreInteger(store, "OverrideUnitsY", envelope.OverrideUnitsY);
  // StoreRanges is not stored itself: the owner has to set it before loading as well, or the
  // ranges in the document are ignored.
  if (envelope.StoreRanges) {
    StoreNumber(store, "MinX", envelope.MinX, 0);
    StoreNumber(store, "MinY", envelope.MinY, 0);
    StoreNumber(store, "MaxX", envelope.MaxX, 1);
    StoreNumber(store, "MaxY", envelope.MaxY, 1);
  }

  // The list function appends, so without this a second save into the same item would double the
  // points.
  if (store.saving) store.item.RemoveSubItems("Point");
  SerializeEnvelopePointList(store, envelope.Points, "Point", true);
  if (store.saving) return;
  envelope.SortPoints();
  envelope.ClampPoints();
}

void StoreKept(const ZStoreRecord& store, const ZString& name, ZEnvelope& envelope) {
  // Loading looks for the subitem first, since StoreEnvelope would clear the points if it were
  // given an empty item.
  if (store.saving)
    StoreEnvelope(envelope, store.Below(name));
  else if (ZXMLItem* const item = store.item.FindSubItem(name))
    StoreEnvelope(envelope, {false, *item});
}
