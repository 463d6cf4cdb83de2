#pragma once

#include <functional>
#include <optional>

#include "core/base/relaxed.h"
#include "core/values/relative_edit.h"

/// A parameter's field, as a control is bound to it. `onEdit` gets what the user sets, at once: by the time that the
/// control notifies, a modulator may have moved the field on. `findUnmodulated` gives what the field returns to after
/// the modulation, or nothing while no modulator moves it: relative edits start from there.
///
///     ZEditedField gain(band.Gain, [&](double edited) { parameters.SendGain(edited); }, [&] { return ...; });
///     panel.Add<ZTracker>("gain", std::make_unique<ZValueNumber<double>>(&gain, -24, 24));
class ZEditedField {
 public:
  /// A ZRelaxed, or the number that a draft has of one.
  template <class Field>
  ZEditedField(Field& field, std::function<void(double edited)> onEdit,
               std::function<std::optional<double>()> findUnmodulated)
      : read([&field, findUnmodulated = std::move(findUnmodulated)] {
          const auto unmodulated = ZRelativeEdit::IsRunning() ? findUnmodulated() : std::nullopt;
          return unmodulated.value_or(static_cast<double>(field));
        }),
        write([&field, onEdit = std::move(onEdit)](double edited) {
          field = edited;
          onEdit(edited);
        }) {}

  operator double() const { return read(); }

  // A ZValueStorage makes a variable of the new value and assigns it to the bound one.

  explicit ZEditedField(double edited) : edited(edited) {}
  ZEditedField(const ZEditedField&) = default;
  ZEditedField& operator=(const ZEditedField& next) {
    write(next.edited);
    return *this;
  }

 private:
  std::function<double()> read;
  std::function<void(double)> write;
  double edited = 0;
};
