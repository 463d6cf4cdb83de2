#pragma once

#include <initializer_list>
#include <memory>

#include "gui/base/control_content.h"
#include "gui/base/styled_controls.h"
#include "gui/widgets/value_holder.h"

/// Base of the controls that show and edit a ZValue: tracker, knob, rotator, value button, arrow slider and switcher.
///
/// The user's changes go to the value at once and post `OnNotify`. The control does not observe its value: whoever
/// changes the value in another way calls Actualise. Without a value every operation does nothing.
class ZControlValue : public ZControlContent, public ZStyledValue {
 public:
  /// Only the interval tracker has a top limit. The value of every other control counts as the bottom one.
  enum class Limit { Bottom, Top };

  ZControlValue(ZControl* parent, const ZString& name, ZValueHolder value = {}, ZValueHolder maxValue = {});
  ~ZControlValue() override;

  bool ValueMenuEnabled = true;
  bool TextEntryEnabled = true;

  /// Null when there is none.
  ZValue* GetValue(Limit limit = Limit::Bottom) const { return (limit == Limit::Top ? maxValue : value).Get(); }
  ZValue* GetMaxValue() const { return maxValue.Get(); }
  /// Binds another value, or none, and closes the menu and the text entry of the old one. Does not notify.
  void SetValue(ZValueHolder value);

  // The user's actions. Each refreshes the text and notifies when the value has changed.

  /// Moves by fine steps (ZValue::Increment).
  void StepValue(int count, Limit limit = Limit::Bottom);
  /// Clamps the position to 0..1.
  void SetNormalizedValue(double position, Limit limit = Limit::Bottom);
  /// Resets both limits.
  void SetDefaultValue();
  /// Moves through the items of the value and wraps around at the ends. Always notifies.
  void StepBy(int delta);
  /// Parses typed text and notifies, even if the text is invalid. The text that the value shows changes nothing.
  void EnterValueText(const ZString& text, Limit limit = Limit::Bottom);

  /// Whether there is a single value with discrete items.
  bool HasItemMenu() const;
  /// Lets the user pick an item: from a menu, or from rows of buttons when many items fall into groups.
  void ShowValueMenu();
  /// Opens the text entry dialog, which is modeless.
  void EditValueAsText(Limit limit = Limit::Bottom);

  /// Rebuilds the text, after putting the limits of an interval in order.
  void Actualise() override;
  void UpdatePlacement() override;
  void Paint(ZDrawer& drawer) override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  /// Calls `NotifyCallback` at once.
  void LoadState(const ZXMLItem& item) override;
  Range GetStyledRange() const override;

 protected:
  /// Actualise, then PostNotify.
  void OnValueChanged();
  /// Called when Actualise has swapped the limits of an interval.
  virtual void OnLimitsExchanged() {}

 private:
  void ChooseStep(int step);

  ZValueHolder value, maxValue;
  // Declared after the values that they show, so that they are destroyed first.
  std::unique_ptr<ZControl> valueMenu, textEntry;
};
