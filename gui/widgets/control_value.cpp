/*
 * Connects one value, or a pair that forms an interval, with a control's text, dialogs and saved
 * state. A user's change goes into the value first; OnValueChanged then rebuilds the text through
 * Actualise and posts the notification. Actualise also keeps the lower limit at or below the upper
 * one, and tells derived classes when it had to exchange them. The menu and the text entry belong
 * to the present value, so they are closed before that value is replaced.
 */
#include "gui/widgets/control_value.h"

#include <cmath>

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/values/relative_edit.h"
#include "gui/base/cursor_scope.h"
#include "gui/base/style.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/text_entry.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/widget_support.h"
#include "gui/xml/value_loader.h"

ZControlValue::ZControlValue(ZControl* parent, const ZString& name, ZValueHolder value, ZValueHolder maxValue)
    : ZControlContent(parent, name), value(std::move(value)), maxValue(std::move(maxValue)) {
  // Runs before any derived part exists, so an exchange of limits here reaches only the empty
  // OnLimitsExchanged of this class.
  ZControlValue::Actualise();
}

ZControlValue::~ZControlValue() = default;

void ZControlValue::SetValue(ZValueHolder next) {
  // This must precede Assign: a running drag and both dialogs still refer to the old value.
  // Binding the same value again leaves them alone.
  if (next.Get() != value.Get()) {
    CancelPress();
    textEntry.reset();
    valueMenu.reset();
  }
  value.Assign(std::move(next));
  Actualise();
  UpdateLayout();  // its texts may need other room
}

void ZControlValue::OnValueChanged() {
  Actualise();
  PostNotify();
}

void ZControlValue::StepValue(int count, Limit limit) {
  ZValue* target = GetValue(limit);
  if (!target || count == 0) return;
  // The lambda ends the ZRelativeEdit scope before OnValueChanged runs, so it covers the increment
  // alone.
  const bool changed = [&] {
    const ZRelativeEdit edit;
    return target->Increment(count);
  }();
  if (changed) OnValueChanged();
}

void ZControlValue::SetNormalizedValue(double position, Limit limit) {
  ZValue* target = GetValue(limit);
  // The finite check comes first because clamp would let a NaN through.
  if (target && std::isfinite(position) && target->SetNormalized(std::clamp(position, 0.0, 1.0))) OnValueChanged();
}

void ZControlValue::SetDefaultValue() {
  if (!value) return;
  // Two separate statements, since a short-circuiting condition would skip the upper limit once
  // the lower one had changed.
  const bool bottomChanged = value->SetToDefault();
  const bool topChanged = maxValue && maxValue->SetToDefault();
  if (bottomChanged || topChanged) OnValueChanged();
}

void ZControlValue::StepBy(int delta) {
  if (!HasItemMenu()) return;
  const int64_t count = value->GetStepCount();
  // The sum is 64 bits wide so that a large delta cannot overflow. The remainder keeps the sign:
  // with 5 items, step 0 and delta -1 it is -1, which the next line turns into 4.
  const int64_t step = (int64_t{GetCurrentStep(*value)} + delta) % count;
  ChooseStep(static_cast<int>(step < 0 ? step + count : step));
}

void ZControlValue::ChooseStep(int step) {
  if (!value) return;
  value->SetStepOf(step);
  OnValueChanged();
  UpdateLayout();
}

bool ZControlValue::HasItemMenu() const {
  return value && !maxValue && value->GetStepCount() > 0;
}

void ZControlValue::EnterValueText(const ZString& text, Limit limit) {
  ZValue* target = GetValue(limit);
  if (!target) return;
  // The shown text is rounded: parsing it would move the value.
  if (text != target->GetDisplayText()) target->SetFromText(text);
  OnValueChanged();
}

void ZControlValue::EditValueAsText(Limit limit) {
  const ZValue* target = GetValue(limit);
  if (!target) return;
  const ZString shown = target->GetDisplayText();
  const ZString prompt = Translate(limit == Limit::Top ? "Enter new maximum value" : "Enter new value");
  auto dialog =
      std::make_unique<ZEditTextDialog>(this, prompt, shown, ZTextEntryOptions{.filter = &target->GetCharFilter()});
  // The filter only chooses the on-screen keys. Units and words must be typeable: "1k", "30% left", "silence".
  dialog->GetEdit().SetFilter(ZCharFilter::AllFilter);
  // The comparison uses the text from when the dialog opened. If that was 5 and the value has
  // since moved to 7, leaving the 5 untouched does not set the value back.
  dialog->OnText.AddHandler(this, [this, limit, shown](ZOnStringParams& entered) {
    entered.text.Trim();
    if (!entered.text.IsEmpty() && entered.text != shown) EnterValueText(entered.text, limit);
  });
  dialog->TopLevel.ResultWhenLeft = ZResult::Yes;
  textEntry = std::move(dialog);

  const ZCursorScope ownCursors(std::nullopt);
  textEntry->TopLevel.ShowModeless(this);
}

void ZControlValue::Actualise() {
  if (!value) {
    Content = ZString();
  } else if (!maxValue) {
    Content = ZSharedContent(value->GetDisplayText(), CenteredLine);
  } else {
    // The range is a copy, so the first assignment does not spoil the second. Limits of 0.7 and
    // 0.4 become 0.4 and 0.7.
    if (const Range range = GetStyledRange(); range.start > range.end) {
      value->SetNormalized(range.end);
      maxValue->SetNormalized(range.start);
      OnLimitsExchanged();
    }
    Content = ZSharedContent(value->GetDisplayText() + " .. " + maxValue->GetDisplayText(), CenteredLine);
  }
  Invalidate();
}

ZStyledValue::Range ZControlValue::GetStyledRange() const {
  if (!value) return {};
  if (maxValue) return {value->GetNormalized(), maxValue->GetNormalized()};
  // A single value occupies the range from 0 to its position, so its position is in `end`, not in
  // `start`. RestoreDragStart depends on this.
  return {0, value->GetNormalized(), value->GetNeutralPosition()};
}

void ZControlValue::UpdatePlacement() {
  ZControlContent::UpdatePlacement();
  Actualise();
}

void ZControlValue::Paint(ZDrawer& drawer) {
  // A text may need all the room. One that is still too long is shortened: if it were cut on both sides, a number would
  // lose its sign.
  ZContentData content = *GetContent();
  ZRect room = GetStyle().OffsetContentRect(*this, BorderRect);
  // Works on a copy of the content, so these changes last for this painting only.
  content.border = ZPoint();
  const bool isSlider = GetControlType() == ZControlType::Tracker;
  // A tracker whose style has a value border shows its text right-aligned in front of that border.
  // Otherwise the text stays centred.
  if (const int border = isSlider ? GetMetric(ZStyleMetric::ValueBorderX) : 0) {
    content.textFlags = ZTextFlags::Right | ZTextFlags::Middle | ZTextFlags::SingleLine;
    room.right -= border;
  }
  if (content.ComputeSize(drawer).x > room.Width()) content.border = {ScaleX(3), 0};
  content.DrawShortened(drawer, room);
}

void ZControlValue::LoadFromXml(const ZXMLItem& item) {
  ZControlContent::LoadFromXml(item);
  textEntry.reset();
  valueMenu.reset();
  for (auto [holder, name] : {std::pair{&value, "value"}, std::pair{&maxValue, "maxvalue"}}) {
    // An owned value goes even if the XML defines no successor. A bound one stays unless there is
    // a definition.
    if (holder->IsOwned()) *holder = {};
    if (const ZXMLItem* definition = item.FindSubItem(name)) *holder = CreateValueFromXml(*definition);
  }
  Actualise();
}

bool ZControlValue::SaveState(ZXMLItem& item) {
  const bool saved = ZControlContent::SaveState(item);
  if (value) value->Save(item);
  // The upper limit gets its own sub-item, so that it cannot overwrite what the lower one has
  // written into `item`.
  if (maxValue) maxValue->Save(item.GetOrAddSubItem("MaxValue"));
  return saved || value || maxValue;
}

void ZControlValue::LoadState(const ZXMLItem& item) {
  ZControlContent::LoadState(item);
  if (value) value->Load(item);
  if (maxValue) {
    const ZXMLItem* saved = item.FindSubItem("MaxValue");
    // Without a saved upper limit, Load still runs, on an empty item.
    maxValue->Load(saved ? *saved : ZXMLItem());
  }
  Actualise();
  NotifyCallback.Fire(static_cast<ZControl*>(this));
}
