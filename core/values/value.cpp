/*
 * Behavior that the kinds of values share: storing under `name`, taking typed text through the
 * converter or ParseText, and spacing steps evenly over positions.
 */
#include "core/values/value.h"

#include "core/xml/xml_item.h"

void ZValue::Save(ZXMLItem& item) const {
  item.SetAttribute(name, ToText());
}

void ZValue::Load(const ZXMLItem& item) {
  if (const ZString* text = item.FindAttribute(name))
    FromText(*text);
  else
    SetToDefault();
}

void ZValue::LoadDefinition(const ZXMLItem& item) {
  if (const ZString* id = item.FindAttribute("id")) name = *id;
}

bool ZValue::SetFromText(const ZString& text) {
  // A converter reports no result, so its texts count as a change.
  bool changed = true;
  if (textConverter)
    textConverter.setFromText(text);
  else
    changed = ParseText(text);
  Clamp();
  return changed;
}

double ZValue::PositionOfStep(int step) const {
  const int count = GetStepCount();
  // The last step lies at 1: of 5 steps, number 3 is at 0.75. A single step would divide by zero.
  return count > 1 ? static_cast<double>(step) / (count - 1) : 0;
}
