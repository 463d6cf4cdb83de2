// Level and gain meters. The audio thread feeds a MeterLevels; the controls here only read it.
//
//     group.SetChannelCount(channels);
//     row.Add<PeakMeterAxis>(MeterLayout::Columns, ZAxisRendererVolumedB(0));
//     group.Add(row.Add<PeakMeter>(Translate("In"), inputLevels, MeterLayout::Columns));
//     ...
//     group.UpdateDisplay();    // at every tick of the editor
#pragma once

#include "gui/base/control.h"
#include "gui/graphs/axis_renderer.h"

class MeterGroup;
class MeterLevels;
class ZBarMeter;
class ZButton;

enum class MeterLayout {
  Rows,     // up to two horizontal bars, each with a readout; the title stands at the left
  Columns,  // up to eight upright bars over one readout; the title stands on top
};

/// The bars of some channels, each with its held peak, and the largest value since the last click on a readout. What is
/// shown, level, gain or reduction, follows from the scale of the MeterLevels.
class PeakMeter : public ZControl {
 public:
  /// At 100 %. Texts don't set these sizes, so that axes and other rows can line up with the bars.
  static constexpr int TitleWidth = 44, ReadoutWidth = 48, ReadoutHeight = 16;

  /// `levels` outlives the meter. `color` is that of the bars; levels near full scale and boosts are red.
  PeakMeter(ZControl* parent, const ZString& title, MeterLevels& levels, MeterLayout layout,
            ZStdColor color = ZStdColor::Shape);
  ~PeakMeter() override;

  /// How many bars the layout has.
  int GetBarCount() const { return static_cast<int>(bars.size()); }
  /// Shows as many of `count` channels from `first` on as there are bars.
  void ShowChannels(int first, int count);
  /// Moves the present levels onto bars and readouts. Repaints only what has changed.
  void UpdateDisplay();
  void ResetMaxima();

 private:
  friend class MeterGroup;
  void OnReadoutClicked();
  void ShowChannelMenu();

  MeterLevels& levels;
  const ZStdColor color;
  std::vector<ZBarMeter*> bars;
  ZButton* readout = nullptr;  // of the columns
  int firstChannel = 0, channelCount = 0;
  MeterGroup* group = nullptr;
  std::unique_ptr<ZControl> channelMenu;
};

/// The meters of one signal. A click on a readout resets them all, unless Ctrl is held. When the signal has more
/// channels than the meters have bars, a right click lets the user choose among them. Either side may die first.
class MeterGroup {
 public:
  MeterGroup() = default;
  ~MeterGroup();
  MeterGroup(const MeterGroup&) = delete;
  MeterGroup& operator=(const MeterGroup&) = delete;

  void Add(PeakMeter& meter);
  /// The channels of the signal; 2 at first. Another count resets the levels.
  void SetChannelCount(int count);
  int GetChannelCount() const { return channelCount; }
  void SetFirstChannel(int channel);
  int GetFirstChannel() const { return firstChannel; }
  void UpdateDisplay();
  void ResetMaxima();

 private:
  friend class PeakMeter;
  std::vector<PeakMeter*> meters;
  int channelCount = 2, firstChannel = 0;
};

/// The scale beside meters of the same layout. It leaves room for their title and readout, so labels and bars line up.
class PeakMeterAxis : public ZControl {
 public:
  /// Levels take ZAxisRendererVolumedB(0), gains and reductions DecibelLabels. `ticksOnOtherSide`: see ZStaticAxis.
  PeakMeterAxis(ZControl* parent, MeterLayout layout, ZAxisRenderer labels, bool ticksOnOtherSide = false,
                bool showTicks = true);

  /// Evenly spaced labels. A step below 1 stands for a quarter of the range.
  static ZAxisRenderer DecibelLabels(double minimum, double maximum, int step = 0);

 private:
  const ZAxisRenderer labels;
};
