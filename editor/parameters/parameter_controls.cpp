/*
 * Chooses a widget for a parameter record from its kind, its appearance flags and the editor mode,
 * and connects it to the edited field. Numbers and integers pass through a value object that
 * borrows the record's texts and range, enumerations through a list of names, and switches bind
 * the field directly. The result also says whether the caller still has to add a label. Help is
 * added at the end, in one place for all kinds.
 */
#include "editor/parameters/parameter_controls.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "core/values/value_list.h"
#include "core/values/value_number.h"
#include "core/values/value_scale.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/switcher.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/value_button.h"
#include "plugin/parameters/edited_field.h"
#include "plugin/parameters/parameter_record.h"

namespace {

/// A record's number, with the texts that hosts show for it.
template <class T>
class ZRecordNumber final : public ZValueNumber<T> {
 public:
  ZRecordNumber(const ZParameterRecord& record, ZEditedField& field)
      : ZValueNumber<T>(&field, static_cast<T>(record.minimum), static_cast<T>(record.maximum), record.unit),
        record(record) {
    this->defaultValue = static_cast<T>(record.defaultValue);
  }

 private:
  ZString FormatNumber(T value) const override { return record.GetText(value); }
  // Always gives a number, so no typed text is refused here. HoldToRange is applied before the
  // cast, to the number as the record parsed it.
  std::optional<T> ReadNumber(const ZString& text) const override {
    return static_cast<T>(record.HoldToRange(record.ParseText(text)));
  }

  const ZParameterRecord& record;
};

std::unique_ptr<ZValue> MakeNumberValue(const ZParameterRecord& record, ZEditedField& field) {
  if (record.kind == ZParameterKind::Integer) return std::make_unique<ZRecordNumber<int>>(record, field);
  auto number = std::make_unique<ZRecordNumber<double>>(record, field);
  // A range from 0 to 100 gives steps of 0.05 and, below, a maximum of 0.5. Integers have returned
  // already and keep the steps of their base class.
  number->increment = (record.maximum - record.minimum) * 0.0005;
  number->maximumIncrement = number->increment * 10;
  if (record.curve == ZValueCurve::Linear) return number;
  // The scale takes over the number, and `number` is null afterwards, so the steps have to be set
  // before this.
  return std::make_unique<ZValueScale>(std::move(number), record.curve);
}

// The order of the tests matters: an integer that asks for a switcher gets one in every mode.
// After that, Buttons and Knobs have their own widgets, and any other mode gets a tracker.
ZParameterControl CreateNumberControl(const ZParameterRecord& record, ZEditedField& field, ZControl& parent,
                                      ZEditorMode mode) {
  ZValueHolder value = MakeNumberValue(record, field);
  if (record.kind == ZParameterKind::Integer && record.appearance.useSwitcher)
    return {&parent.Add<ZSwitcher>(record.identifier, std::move(value))};
  if (mode == ZEditorMode::Buttons) return {&parent.Add<ZValueButton>(record.identifier, std::move(value))};
  if (mode != ZEditorMode::Knobs) return {&parent.Add<ZTracker>(record.identifier, std::move(value))};
  auto& knob = parent.Add<ZKnob>(record.identifier, std::move(value));
  knob.SetLabel(record.name);
  // The knob already shows the name as its label, so the caller must not add another.
  return {&knob, false};
}

ZControl& CreateEnumerationControl(const ZParameterRecord& record, ZEditedField& field, ZControl& parent) {
  auto value = std::make_unique<ZValueList>(&field, ZEnumNames(record.valueNames));
  value->defaultValue = static_cast<int>(record.defaultValue);
  if (!record.appearance.useSelector) return parent.Add<ZSwitcher>(record.identifier, std::move(value));
  auto& selector = parent.Add<ZSelector>(record.identifier, std::move(value));
  selector.MinClientSize.y = 24;
  return selector;
}

// Both forms show the record's name themselves, which is why CreateControl reports that no label
// is needed. The check box takes the field when it is made; the button needs a separate binding.
ZControl& CreateSwitchControl(const ZParameterRecord& record, ZEditedField& field, ZControl& parent) {
  if (!record.appearance.switchButton) return parent.Add<ZCheckBox>(record.identifier, record.name, &field);
  auto& button = parent.Add<ZButton>(record.identifier, record.name);
  button.Switchable = true;
  button.BindSwitchState(&field);
  return button;
}

ZParameterControl CreateControl(const ZParameterRecord& record, ZEditedField& field, ZControl& parent,
                                ZEditorMode mode) {
  switch (record.kind) {
    case ZParameterKind::Number:
    case ZParameterKind::Integer:
      return CreateNumberControl(record, field, parent, mode);
    case ZParameterKind::Enumeration:
      return {&CreateEnumerationControl(record, field, parent)};
    case ZParameterKind::Boolean:
      return {&CreateSwitchControl(record, field, parent), false};
    case ZParameterKind::Text:
      // The field is not used: ZPluginParameters moves the text itself, in OnEdited to the effect
      // and in UpdateControl back to the edit.
      return {&parent.Add<ZEdit>(record.identifier)};
    default:
      return {};
  }
}

// The range is added only to a number that has a help text; without one, the help stays empty
// instead of showing a bare range. Limits of 0 and 100 with a default of 50 append "Range: 0 to
// 100, default 50", written as the record formats them.
ZString GetHelp(const ZParameterRecord& record) {
  const bool isNumber = record.kind == ZParameterKind::Number || record.kind == ZParameterKind::Integer;
  if (!isNumber || record.helpText.IsEmpty()) return record.helpText;
  return record.helpText + Format(Translate("<p><range>Range: {0} to {1}, default {2}</range>"),
                                  record.GetText(record.minimum), record.GetText(record.maximum),
                                  record.GetText(record.defaultValue));
}

}  // namespace

ZParameterControl CreateParameterControl(const ZParameterRecord& record, ZEditedField& field, ZControl& parent,
                                         ZEditorMode mode) {
  const ZParameterControl result = CreateControl(record, field, parent, mode);
  if (result.control) result.control->SetHelp(GetHelp(record));
  return result;
}
