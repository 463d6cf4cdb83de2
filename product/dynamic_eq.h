#pragma once

#include <array>
#include <vector>

#include "dsp/filters/pass_filters.h"
#include "dsp/levels/meter_levels.h"
#include "plugin/equalizer/equalizer_base.h"
#include "product/band_lanes.h"
#include "product/filter_fades.h"

/// Seven bands whose gains can follow a level, and a high-pass and a low-pass around them.
///
///     equalizer.SetProcessing(48000, 2);              // may allocate
///     equalizer.UpdateFilters();                      // after changes of the settings
///     equalizer.ProcessBands(sideChain, outputs, n);  // audio thread, in place
///
/// All three under the equalizer's lock.
class ZDynamicEqProcessor : public ZEqualizerBase {
 public:
  static constexpr int MaximumChannels = 8;

  ZDynamicEqProcessor();

  /// Silences all filters.
  void SetProcessing(double rate, int channelCount);
  /// Builds what differs from the last time.
  void UpdateFilters() override;
  void UpdateCurves() override;
  /// A missing side-chain is silent.
  void ProcessBands(const float* const* sideChain, float* const* outputs, int frames);

  // A block that comes in many calls of ProcessBands takes less time when this is known. Their outputs lie one behind
  // the other. While IsWaiting, the last call's sound is incomplete; the next call completes it, or FinishBlock.

  void BeginBlock(int frames) { framesToCome = frames; }
  bool IsWaiting() const { return lanes.IsRunning(); }
  void FinishBlock();

  /// True when no filter runs and no meter is fed.
  bool IsIdle() const {
    return activeCount + highPass.bank.count + lowPass.bank.count == 0 && !fades.IsActive() && metered < 0;
  }

  /// Its filters forget what they have heard.
  void ResetChannel(int channel);

  int GetChannelCount() const { return static_cast<int>(channels.size()); }
  /// Bands and harmonic copies that change the sound.
  int GetRecordCount() const { return activeCount; }
  /// True while a band's gain may move: its curve should be drawn again and again.
  bool HasMovingGain() const { return hasMovingGain; }
  void GetResponse(int channel, std::vector<ZAudioFilters::Filter>& sections) const override;

  /// How much of the bands' gains is applied, 0 to 1; at 0 there are no bands.
  ZRelaxed<double> amount{1};

  // One band is measured: its detector's level, and the gain that it adds.
  ZRelaxed<int> meterBand{-1};
  ZRelaxed<int> meterChannelBase{0};  // the channel that the first meter shows
  ZRelaxed<int> meterChannelCount{MaximumChannels};
  MeterLevels bandLevel{MeterLevels::Scale::Level};
  MeterLevels bandGain{MeterLevels::Scale::GainRange};

 private:
  using FilterState = ZAudioFilters::FilterState;
  using FilterChain = ZDynamicEqProcessorFilters::FilterChain;
  static constexpr int BandCount = 7;
  static constexpr int RecordsPerBand = 1 + BandPoint::MaximumHarmonics;
  static constexpr int RecordCount = BandCount * RecordsPerBand;
  static constexpr int BlockSize = FilterFades::MaximumFrames;  // longer ones are cut
  static constexpr int HighPassStage = -2, LowPassStage = -1;   // of fades; the stage of a record is its place

  struct ChannelState {
    std::array<BandState, RecordCount> bands;
    std::array<FilterState, 10> highPass, lowPass;
  };
  struct PassFilter {
    ZAudioFilters::PassFilterBank bank;
    double frequency = 0, sampleRate = 0;
    int type = -1;
  };
  struct Buffers {
    float detected[MaximumChannels][BlockSize];
    float gains[BlockSize];
  };

  BandChange FollowSettings(int band);
  /// The short way, after which nothing needs to be arranged. False: it takes BuildBand and Arrange.
  bool TryMoveBand(int band, BandChange change);
  void BuildBand(int band);
  void TellManualRelease(int index);
  /// Decides which records run, and how. After one was built, and when another band is metered.
  void Arrange();
  void ArrangeLanes();
  /// False when nothing has changed.
  bool UpdatePassFilter(PassFilter& filter, std::optional<double> frequency, int type, bool isLowPass);

  void ProcessPiece(const float* const* sideChain, float* const* outputs, int frames);
  /// The fast way: cascades and lanes across records.
  void ProcessJoined(const float* const* sideChain, float* const* outputs, int frames, int end);
  /// One filter after the other, while some of them fade.
  void ProcessFading(const float* const* sideChain, float* const* outputs, int frames, int end);
  const float* const* GetDetectorSource(int index, const float* const* sideChain, float* const* outputs) const {
    return settings[index / RecordsPerBand].sideChain ? sideChain : outputs;
  }
  using LaneArray = std::array<BandLanes::Lane, BandLanes::Width>;
  std::span<const BandLanes::Lane> GetLanes(int first, int last, LaneArray& bands);
  bool IsWorthwhile(int first, int last, int frames) const;
  /// True when the lanes that begin there stay filled for the block's next piece.
  bool DoLanesLast(int first, int frames) const { return first == lastingLanes && framesToCome > frames; }
  void ProcessLanes(int first, int last, float* const* outputs, int frames);
  int ProcessFixed(int first, int end, float* const* outputs, int frames);
  void ProcessDynamic(int index, const float* const* source, float* const* outputs, int frames);
  void Monitor(int index, const float* const* source, float* const* outputs, int frames);
  /// What the detector hears, through its filters; not squared.
  void Detect(int index, int channel, const float* source, float* destination, int frames);
  void MoveGain(int index, int first, int count, float* const* outputs, int frames);
  /// For the meters of the channels `first` to `last`, as far as they are shown.
  void ReportLevel(int first, int last, double level, int frames);
  void ReportGain(int first, int last, double lowest, double highest, int frames);
  bool IsMetered(int index) const { return index == metered; }

  std::vector<BandRecord> records;  // by band, then by harmonic; a place of its own for each
  std::array<bool, RecordCount> isUsed{};

  // As Arrange leaves them.
  std::array<int, RecordCount> active{};      // the places in use
  std::array<int, RecordCount> laneCounts{};  // for each of those: how many from there on can run side by side
  /// Where in `active` the lanes begin that may stay filled between pieces, else -1. They must be the only lanes, and
  /// nothing may follow them: their sound is late.
  int lastingLanes = -1;
  int metered = -1, monitored = -1;  // places; below 0 without one
  bool hearsSideChain = false;
  ZRelaxed<int> activeCount = 0;
  ZRelaxed<bool> hasMovingGain = false;

  std::array<BandSettings, BandCount> settings;  // that the records were built from
  std::array<ZEnvelopeComputer, BandCount> gainCurves;
  PassFilter highPass, lowPass;

  std::vector<ChannelState> channels;
  BandLanes lanes;
  FilterFades fades;
  int framesToCome = 0;                                 // of the block
  ZDynamicEqProcessorFilters::FilterChain replaced[2];  // what a record had before: filter, detector
  Buffers buffers;
};
