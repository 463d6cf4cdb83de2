/*
 * Builds level and gain meters from bars, titles and readouts, and keeps the meters of one signal
 * in step. PeakMeter copies positions and texts from its MeterLevels into its child controls when
 * UpdateDisplay runs, so the owner has to call that regularly to show moving levels. MeterGroup
 * hands channel choice and resets down to its meters, and a click in one meter travels up to the
 * group to reach the others. Meter and group hold plain pointers to each other, and each
 * destructor clears the other's pointer.
 */
#include "gui/graphs/peak_meter.h"

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "core/text/formatter.h"
#include "dsp/levels/meter_levels.h"
#include "gui/dialogs/menu.h"
#include "gui/graphs/bar_meter.h"
#include "gui/graphs/static_axis.h"
#include "gui/layouts/strip_layout.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/button.h"
#include "gui/widgets/static_controls.h"

namespace {

// Returns the control it was given, so that it can wrap a call to Add and still yield the concrete
// type.
template <class Control>
Control& AsPart(Control& control, ZPoint minClientSize = {}) {
  control.ShrinkToMinimalSize = control.UseParentHelp = true;
  control.MinClientSize = minClientSize;
  return control;
}

/// What meters and axes have in common: an unpainted frame with a title.
void BuildFrame(ZControl& frame, const ZString& title, MeterLayout layout) {
  frame.SetControlType(ZControlType::Empty);
  frame.TabStop = false;
  frame.ShrinkToMinimalSize = true;
  // Without a title no room is set aside for one. The axis passes a single blank instead, to
  // reserve the same room as the meters beside it.
  if (title.IsEmpty()) return;
  if (layout == MeterLayout::Rows)
    AsPart(frame.AddLayout<ZLayoutLeft>().Add<ZStatic>("name", title), {PeakMeter::TitleWidth, 0});
  else
    AsPart(frame.AddLayout<ZLayoutTop>().Add<ZStatic>("name", MeterText(title), true));
}

// Gives two ranges for one bar: the level, and the held peak, whose two ends coincide. Positions
// snap to steps of 1/1024: 0.7503 * 1024 = 768.3 becomes 768, which is 0.75.
std::vector<ZBarMeter::Range> GetRanges(const MeterLevels& levels, int channel, ZStdColor color) {
  // Finer than any bar, yet coarse enough for a fading level to come to rest and stop the repainting.
  const auto coarse = [](double position) { return RoundedHalfUp(position * 1024) / 1024; };
  const MeterLevels::Bar bar = levels.GetBar(channel);
  ZBarMeter::Range level{coarse(bar.from), coarse(bar.to), color}, mark{coarse(bar.mark), coarse(bar.mark), color};
  if (levels.GetScale() == MeterLevels::Scale::Level) level.threshold = mark.threshold = 0.9;
  if (levels.GetScale() == MeterLevels::Scale::GainRange) {
    mark.threshold = coarse(levels.GetGainPosition(0));
    // A position of 0 is raised by one step, to 1/1024.
    mark.from = mark.to = std::max(mark.to, 1.0 / 1024);  // the deepest cut keeps its marker
  }
  return {level, mark};
}

}  // namespace

PeakMeter::PeakMeter(ZControl* parent, const ZString& title, MeterLevels& levels, MeterLayout layout, ZStdColor color)
    : ZControl(parent, title), levels(levels), color(color) {
  BuildFrame(*this, title, layout);
  const bool rows = layout == MeterLayout::Rows;
  // In rows the readout stays null, and UpdateDisplay takes that as the sign to write the values
  // onto the bars instead.
  if (!rows) {
    readout =
        &AsPart(AddLayout<ZLayoutBottom>().Add<ZButton>("Content", MeterText(" ")), {ReadoutWidth, ReadoutHeight});
    readout->SetButtonLook(false);
    readout->LayoutRatio = {100, 0};
    readout->OnClicked.AddHandler(this, [this](auto&) { OnReadoutClicked(); });
    readout->OnRightClick.AddHandler(this, [this](auto&) { ShowChannelMenu(); });
  }

  auto& strip = AddLayout<ZLayoutClient>(rows);
  for (int i = 0; i < (rows ? 2 : MeterLevels::ChannelCount); ++i) {
    auto& bar = AsPart(strip.Add<ZBarMeter>(Format("Channel{0}", i),
                                            rows ? ZBarMeter::LabelPlace::Beside : ZBarMeter::LabelPlace::None,
                                            ZStdFont::Small, ReadoutWidth));
    bar.OnLabelClick.AddHandler(this, [this](auto&) { OnReadoutClicked(); });
    bar.OnRightClick.AddHandler(this, [this](auto&) { ShowChannelMenu(); });
    bars.push_back(&bar);
  }
  // Has to follow the loop: the count is limited to the bars that exist, and until this call
  // channelCount is 0, so an update would fill none of them.
  ShowChannels(0, GetBarCount());
}

PeakMeter::~PeakMeter() {
  // Otherwise the group would go on calling a destroyed meter.
  if (group) std::erase(group->meters, this);
}

void PeakMeter::ShowChannels(int first, int count) {
  // The count is limited first because the limit of the first channel depends on it. With eight
  // channels and two bars shown, a request to start at 7 ends up at 6.
  channelCount = std::clamp(count, 0, GetBarCount());
  firstChannel = std::clamp(first, 0, MeterLevels::ChannelCount - channelCount);
  for (int i = 0; i < GetBarCount(); ++i) bars[i]->SetVisible(i < channelCount);
  UpdateDisplay();
}

void PeakMeter::UpdateDisplay() {
  // Hidden bars are skipped and keep old ranges; they catch up when ShowChannels reveals them, as
  // it ends with an update.
  for (int i = 0; i < channelCount; ++i) {
    bars[i]->SetRanges(GetRanges(levels, firstChannel + i, color));
    if (!readout) bars[i]->SetText(levels.FormatValue(levels.GetMaximum(firstChannel + i)));
  }
  if (!readout) return;
  const ZString text = levels.FormatValue(levels.GetMaximum(firstChannel, channelCount));
  // At most ticks the text is the same, and the comparison spares building and setting new
  // content.
  if (readout->GetContent()->GetText() != text) readout->SetContent(MeterText(text));
}

void PeakMeter::ResetMaxima() {
  levels.ResetMaxima();
  UpdateDisplay();
}

// Serves the readout of the columns as well as the labels beside the bars in rows.
void PeakMeter::OnReadoutClicked() {
  if (group && !(GetModifierKeys() & ZKeys::Ctrl))
    group->ResetMaxima();
  else
    ResetMaxima();
}

void PeakMeter::ShowChannelMenu() {
  if (!group || group->GetChannelCount() <= channelCount) return;
  auto menu = std::make_unique<ZMenu>();
  // The choices overlap: four channels on two bars give 1 & 2, 2 & 3 and 3 & 4. Channels count
  // from 0 inside and from 1 in the text.
  for (int first = 0; first + channelCount <= group->GetChannelCount(); ++first) {
    ZString text = Translate("Show channels ");
    for (int i = 0; i < channelCount; ++i) text += Format(i == 0 ? "{0}" : " & {0}", first + i + 1);
    menu->AddCommand(EscapeMarkup(text), first == firstChannel ? ZStdIcon::CheckBoxOn : ZStdIcon::CheckBoxOff,
                     [this, first] {
                       // The menu is modeless, so the group may have been destroyed while it was
                       // open; its destructor has then set this pointer to null.
                       if (group) group->SetFirstChannel(first);
                     });
  }
  // The member keeps the menu alive after this method returns, and replaces the one shown before.
  channelMenu = std::move(menu);
  channelMenu->TopLevel.ShowModeless(this);
}

MeterGroup::~MeterGroup() {
  for (PeakMeter* meter : meters) meter->group = nullptr;
}

void MeterGroup::Add(PeakMeter& meter) {
  // Taking the meter out of its present group first also covers adding it twice to the same group:
  // it moves to the end and is not listed twice.
  if (meter.group) std::erase(meter.group->meters, &meter);
  meter.group = this;
  meters.push_back(&meter);
  // Brings the new meter to the group's channels, and moves all meters back if this one has more
  // bars than fit from the present first channel on.
  SetFirstChannel(firstChannel);
}

void MeterGroup::SetChannelCount(int count) {
  count = std::clamp(count, 0, MeterLevels::ChannelCount);
  // Stores the new count and compares the old one, so calling this repeatedly with the same count
  // does not disturb the levels.
  if (std::exchange(channelCount, count) == count) return;
  for (PeakMeter* meter : meters) meter->levels.Reset();
  SetFirstChannel(firstChannel);
}

void MeterGroup::SetFirstChannel(int channel) {
  // The meter with the most bars sets the limit. With six channels, a start of 5 becomes 4 if the
  // largest meter has two bars; with eight bars the limit is -2, which the next line raises to 0.
  for (const PeakMeter* meter : meters) channel = std::min(channel, channelCount - meter->GetBarCount());
  firstChannel = std::max(channel, 0);
  for (PeakMeter* meter : meters) meter->ShowChannels(firstChannel, channelCount);
}

void MeterGroup::UpdateDisplay() {
  for (PeakMeter* meter : meters) meter->UpdateDisplay();
}

void MeterGroup::ResetMaxima() {
  for (PeakMeter* meter : meters) meter->ResetMaxima();
}

PeakMeterAxis::PeakMeterAxis(ZControl* parent, MeterLayout layout, ZAxisRenderer axisLabels, bool ticksOnOtherSide,
                             bool showTicks)
    : ZControl(parent), labels(std::move(axisLabels)) {
  BuildFrame(*this, " ", layout);
  if (layout == MeterLayout::Rows)
    AsPart(AddLayout<ZLayoutRight>().Add<ZStatic>("Content", MeterText(" ")), {PeakMeter::ReadoutWidth, 0});
  else
    AsPart(AddLayout<ZLayoutBottom>().Add<ZStatic>("Content", MeterText(" ")), {0, PeakMeter::ReadoutHeight});

  // The axis gets a pointer to the member and no copy, so the labels have to be in place before
  // and stay where they are.
  auto& axis = Add<ZStaticAxis>("dB", &labels);
  axis.ShowTicks = showTicks;
  axis.TicksOnOtherSide = ticksOnOtherSide;
  axis.UseParentHelp = true;
  SetClientControl(&axis);
}

ZAxisRenderer PeakMeterAxis::DecibelLabels(double minimum, double maximum, int step) {
  ZAxisRendererVolumedBValues labels;
  // With no step given, -24 to 24 is labelled every 48 / 4 = 12.
  labels.BuildLabels(minimum, maximum, step >= 1 ? step : RoundHalfUp((maximum - minimum) / 4), true);
  return labels;
}
