/*
 * Builds a value object from a definition element in two steps. The "type" attribute picks a
 * creator from a fixed table, which makes the object with its starting settings, and the object
 * then reads the rest of the element itself. The caller gets sole ownership.
 */
#include "gui/xml/value_loader.h"

#include "core/base/string_compare.h"
#include "core/values/system_enums.h"
#include "core/values/value_enum.h"
#include "core/values/value_units.h"
#include "core/xml/xml_item.h"
#include "dsp/generator/shape_position.h"
#include "gfx/style_enums.h"
#include "gui/base/control_enums.h"

namespace {

// Needs a class that can be constructed without arguments; the pointer to the base class gives the
// creators one signature for the table.
template <class Value>
std::unique_ptr<ZValue> Create() {
  return std::make_unique<Value>();
}

// Plain numbers have no such constructor call here and start from 0, 0 and 100, each in the
// number's own type; 100 fits even the smallest of them, int16_t.
template <class Number>
std::unique_ptr<ZValue> CreateNumber() {
  return std::make_unique<ZValueNumber<Number>>(Number{0}, Number{0}, Number{100});
}

// Searched from the top, and the first match wins. Two names may share a creator, as "int" and
// "int32" do. A new type needs just a line here.
constexpr struct {
  const char* type;
  std::unique_ptr<ZValue> (*create)();
} Creators[] = {
    {"int", CreateNumber<int>},
    {"int32", CreateNumber<int>},
    {"int64", CreateNumber<int64_t>},
    {"int16", CreateNumber<int16_t>},
    {"float", CreateNumber<float>},
    {"double", CreateNumber<double>},
    {"stepdouble", Create<ZValueStepDouble>},
    {"percents", Create<ZValuePercents>},
    {"signalgeneratorshape", Create<ZValueSignalGeneratorShape>},
    {"frequency", Create<ZValueFrequency>},
    {"frequencylog", Create<ZValueFrequencyLog>},
    {"frequencylinear", Create<ZValueFrequencyLinear>},
    {"volume", Create<ZValueVolume>},
    {"panorama", Create<ZValuePan>},
    {"pitch", Create<ZValuePitch>},
    {"timems", Create<ZValueTimeMS>},
    {"stdicon", Create<ZValueEnum<ZStdIcon>>},
    {"stdbitmap", Create<ZValueEnum<ZStdBitmap>>},
    {"stdcursor", Create<ZValueEnum<ZStdCursor>>},
    {"stdfont", Create<ZValueEnum<ZStdFont>>},
    {"stdcolor", Create<ZValueEnum<ZStdColor>>},
    {"horizontalobjectlayout", Create<ZValueEnum<ZHorizontalObjectLayout>>},
    {"verticalobjectlayout", Create<ZValueEnum<ZVerticalObjectLayout>>},
    {"language", Create<ZValueEnum<ZLocale::Language>>},
    {"country", Create<ZValueEnum<ZLocale::Country>>},
    {"threadpriority", Create<ZValueEnum<ZThread::Priority>>},
    {"controltype", Create<ZValueEnum<ZControlType>>},
    {"captiontype", Create<ZValueEnum<ZCaptionType>>},
    {"modalvalue", Create<ZValueEnum<ZModalValue>>},
    {"checkboxstate", Create<ZValueEnum<ZCheckBoxState>>},
};

}  // namespace

std::unique_ptr<ZValue> CreateValueFromXml(const ZXMLItem& item) {
  const ZString type = item.GetRequiredAttribute("type");
  for (const auto& creator : Creators) {
    // Case is ignored, so "Frequency" finds "frequency".
    if (!EqualNoCase(type, creator.type)) continue;
    std::unique_ptr<ZValue> value = creator.create();
    // Runs after construction, so what the element sets replaces the starting settings.
    value->LoadDefinition(item);
    return value;
  }
  // An unknown type is no exception, unlike a missing one, so callers have to test the result.
  return nullptr;
}
