// Settings change while a sound plays, and nothing but the change itself may be heard. What sees to that depends on
// what changes:
//
//     a setting moves                     BandGlide: numbers glide, and the filters follow them from tick to tick. For
//                                         the frequencies of pass filters AdvancePassFilter does that
//     a filter becomes another one        FilterFades: a crossfade of that filter, or of its band with all copies
//     all settings are loaded anew        WholeFade, begun by FadeToSettings: one crossfade of the whole equalizer
//     the sound comes back from a bypass  the same, begun by BeginWithinSound
//     a detector is monitored             SwitchMonitor: the volume falls to 0 and rises again
//     other channels, another rate, Panic SetProcessing: all filters begin at once; ZOutputSeam hides the step
//     the host restarts processing        BeginSound: the same, but nothing hides the step
//
// Each of these leaves transients of other frequencies in the sound, and so do fast dynamics. Low slopes and copies
// that overlap can lift some of those by up to hundreds of dB. So while anything moves, the effect's Limiter holds what
// is more than 30 dB above both the input and the sound just before. Ordinary settings never reach that. It knows
// nothing of what is set, and no other code is there for the settings that do.
#pragma once

#include <array>
#include <utility>
#include <vector>

#include "dsp/filters/pass_filters.h"
#include "dsp/levels/meter_levels.h"
#include "plugin/equalizer/equalizer_base.h"
#include "product/band_glide.h"
#include "product/band_lanes.h"
#include "product/filter_fades.h"
#include "product/joined_filters.h"
#include "product/static_band_meter.h"
#include "product/whole_fade.h"

/// The dynamic equalizer: a high-pass and a low-pass, then seven bands whose gains can follow a level. Zero latency.
///
///     equalizer.SetProcessing(48000, 2);              // may allocate
///     equalizer.UpdateFilters();                      // after changes of the settings: the filters glide there
///     equalizer.ProcessBands(sideChain, outputs, n);  // audio thread, in place
///
/// The first two take the equalizer's lock; whoever calls the third holds it.
class ZDynamicEqProcessor : public ZEqualizerBase {
 public:
  static constexpr int MaximumChannels = 8;

  ZDynamicEqProcessor();

  /// Also resets all filter states.
  void SetProcessing(double rate, int channelCount);
  /// Takes note of what is set. The next blocks move the filters there; without any, they jump.
  void UpdateFilters() override;
  /// After UpdateFilters, when all settings may be others and the sound GoesOn: begins a WholeFade if any filter would
  /// have to fade. False: they all get there as after any other change.
  bool FadeToSettings();
  /// For gains before and behind the bands that jump with such a fade: see WholeFade.
  void ScaleOldSound(double input, double output) { wholeFade.Scale(input, output); }
  void UpdateCurves() override;
  /// A missing side-chain is silent.
  void ProcessBands(const float* const* sideChain, float* const* outputs, int frames);

  // Announces a block that arrives as several calls of ProcessBands with contiguous outputs, so that the SIMD pipeline
  // stays filled between them. While IsWaiting, the last call's output is incomplete; the next call or FinishBlock
  // completes it.

  void BeginBlock(int frames) { framesToCome = frames; }
  bool IsWaiting() const { return lanes.IsRunning(); }
  void FinishBlock();

  /// True when no filter runs and no meter is fed.
  bool IsIdle() const {
    return activeCount + highPass.bank.count + lowPass.bank.count == 0 && !isSettling && !fades.IsActive() &&
           !wholeFade.IsActive() && metered < 0 && bandsOn == ranBands && !IsSwitchingMonitor();
  }

  /// True while anything leaves transients in the sound: a setting, a fade, dynamics.
  bool IsMoving() const {
    return isSettling || hasMovingGain || fades.IsActive() || wholeFade.IsActive() || bandsOn != ranBands ||
           IsSwitchingMonitor();
  }

  /// True while a detector is heard in place of the bands.
  bool IsMonitoring() const { return playedMonitor >= 0; }

  /// True while a sound plays that SetProcessing with these values would cut.
  bool GoesOn(double rate, int channelCount) const {
    return isPlaying && rate == sampleRate && channelCount == GetChannelCount();
  }
  /// The next block goes on from a sound that has not been processed: the bands begin anew, and fade in.
  void BeginWithinSound();
  /// The next block does not go on from the last one, so that nothing has to fade in.
  void BeginSound() {
    isPlaying = false;
    wholeFade.Stop();
  }
  /// Clears the channel's filter and follower states.
  void ResetChannel(int channel);

  int GetChannelCount() const { return static_cast<int>(channels.size()); }
  /// Bands and harmonic copies that change the sound.
  int GetRecordCount() const { return activeCount; }
  /// True while a band is dynamic, so that the response curve needs continuous repainting.
  bool HasMovingGain() const { return hasMovingGain; }
  void GetResponse(int channel, std::vector<ZAudioFilters::Filter>& sections) const override;

  /// Dry/wet, 0 to 1: scales the bands' gains; at 0 the bands are bypassed.
  ZRelaxed<double> amount{1};

  // Metering of one band: its detector level and its dynamic gain.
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

  using PassFilterStates = std::array<FilterState, 10>;
  struct ChannelState {
    std::array<BandState, RecordCount> bands;
    PassFilterStates highPass, lowPass;
  };
  struct PassFilter {
    ZAudioFilters::PassFilterBank bank;
    double frequency = 0;  // Hz; 0 without a filter
    int type = -1;
    double wantedFrequency = 0;
    int wantedType = -1;
    Glide logFrequency;
    std::array<ZAudioFilters::Taps, 10> origin;
    bool isMoving = false;  // from `origin` to `bank`, within a tick
    bool isNew = false;     // has heard nothing yet, and fades in

    /// The wanted one at this frequency, 0 for none.
    bool IsAnother(double next) const { return next != frequency || (next > 0 && wantedType != type); }
  };
  struct Buffers {
    DetectorPowers detected;
    float gains[BlockSize];
  };

  /// Builds and runs a band without sound. What waits for its first use, such as code that is not in memory yet, does
  /// so now and not on the audio thread.
  void WarmUp();
  void ForgetSettings();
  /// What is set for a band now, into `wanted`.
  BandChange FollowSettings(int band);
  /// Where a band's settings move to.
  const BandSettings& GetNext(int band) const;
  /// All at once. While `wholeFade` plays the old sound, filters that are others begin within it; otherwise nothing was
  /// heard yet.
  void JumpToSettings();
  /// Moves all filters one tick further towards what is wanted. At the end of the tick they are where they then stand.
  void StartTick();
  /// These return false when everything stands where it is wanted.
  bool AdvanceBand(int band, bool& isRebuilt);
  bool AdvancePassFilter(PassFilter& filter, bool isLowPass);
  /// Fast path that needs no Arrange. False: BuildBand and Arrange are needed.
  bool TryMoveBand(int band, BandChange change);
  /// `jumps`: the band's filters are others than before, so that they fade.
  void BuildBand(int band, bool jumps);
  void BuildRecord(int index, const HarmonicSeries& series);
  void StartRecord(int index, const HarmonicSeries& series, bool jumps);
  void RebuildRecord(int index, const HarmonicSeries& series, bool jumps);
  void EndRecord(int index, bool jumps);
  /// From now on, what changes glides or fades.
  void BeginPlaying();
  /// All at once, while `wholeFade` still plays the old sound alone.
  void JumpUnheard();
  /// What moves within the current tick arrives now.
  void EndTick();
  /// The same for the states of one filter.
  void Arrive(std::span<const ZAudioFilters::Filter> sections, std::span<const ZAudioFilters::Taps> origin,
              std::span<FilterState> states);
  /// All that is heard goes on in `wholeFade`.
  void KeepOldFilters();
  /// Prepares the way to the record's new filter. False when that needs a fade.
  bool TryGlide(int index, FilterChain& before, bool wasDynamic);
  /// The filter that a record had before fades out, and the new one begins.
  void Replace(int index, FilterChain& before, bool wasDynamic, std::array<bool, 2> actedOn, bool jumps);
  void DesignPassFilter(PassFilter& filter, double frequency, bool isLowPass);
  void TellManualRelease(int index);
  bool IsInLanes(int index) const {
    return std::ranges::any_of(lanes.GetBands(),
                               [&](const BandLanes::Lane& lane) { return lane.record == &records[index]; });
  }
  /// A filter begins at a stage that had none. False when nothing was heard before, so that it may begin from silence.
  bool FadeIn(int stage, int channel, bool isShared = false) {
    return isPlaying ? fades.Start(stage, channel, {}, {}, isShared) : wholeFade.IsActive();
  }
  /// Decides which records run, and which of them in SIMD lanes. Needed after a rebuild or a change of meterBand.
  void Arrange();
  void ArrangeLanes();

  void ProcessPiece(const float* const* sideChain, float* const* outputs, int frames);
  /// The fast path: adjacent static bands as one biquad cascade, adjacent dynamic bands in SIMD lanes.
  void ProcessJoined(const float* const* sideChain, float* const* outputs, int frames, int end);
  /// The slow path during crossfades: each filter runs by itself.
  void ProcessOneByOne(const float* const* sideChain, float* const* outputs, int frames, int end);
  const float* const* GetDetectorSource(int index, const float* const* sideChain, float* const* outputs) const {
    return settings[index / RecordsPerBand].sideChain ? sideChain : outputs;
  }
  using LaneArray = std::array<BandLanes::Lane, BandLanes::Width>;
  std::span<const BandLanes::Lane> GetLanes(int first, int last, LaneArray& bands);
  bool IsWorthwhile(int first, int last, int frames) const;
  /// True when the pipeline that starts at `first` stays filled after these frames.
  bool DoLanesLast(int first, int frames) const { return first == lastingLanes && framesToCome > frames; }
  /// The next call of ProcessBands must complete this one's output, so each has to push the last one out.
  bool MayWait(int bands) const { return framesOfCall > BandLanes::GetLag(bands); }
  void ProcessLanes(int first, int last, float* const* outputs, int frames);
  int ProcessFixed(int first, int end, float* const* outputs, int frames);
  static const ZAudioFilters::Taps* GetOrigin(const PassFilter& filter) {
    return filter.isMoving ? filter.origin.data() : nullptr;
  }
  void ProcessPassFilter(int stage, PassFilter& filter, PassFilterStates ChannelState::*states, float* const* outputs,
                         int frames);
  /// Where a record's filter begins within a sound, its states do so with the first of these samples.
  void BeginNewStates(int index, const float* const* samples, int frames);
  /// The states of a filter that fades in.
  void BeginFilter(std::span<const ZAudioFilters::Filter> sections, FilterState* states, float firstSample);
  void ProcessDynamic(int index, const float* const* source, float* const* outputs, int frames);
  void MoveGains(int index, const float* const* source, float* const* outputs, int frames);
  /// In place of running the bands, while a detector is monitored: their states go with what moves.
  void RestBands(const float* const* samples, int frames);
  bool IsSwitchingMonitor() const { return playedMonitor != monitored || monitorVolume < 1; }
  void SwitchMonitor(float* const* outputs, int frames);
  void Monitor(int index, const float* const* source, float* const* outputs, int frames);
  /// For the metered band, when it has no dynamics.
  void MeterStaticBand(const float* const* sideChain, const float* const* inputs, int frames);
  /// The detector signals of the first `count` channels after the filters, before squaring.
  void Detect(int index, const float* const* sources, float* const* destinations, int count, int frames);
  void MoveGain(int index, int first, int count, float* const* outputs, int frames);
  /// For the meters of the channels `first` to `last`, as far as they are shown.
  void ReportLevel(int first, int last, double level, int frames);
  void ReportGain(int first, int last, double lowest, double highest, int frames);
  bool IsMetered(int index) const { return index == metered; }
  void MeterLanes(int frames);

  std::vector<BandRecord> records;  // a fixed index for each band and harmonic
  std::array<bool, RecordCount> isUsed{};

  // As Arrange leaves them.
  std::array<int, RecordCount> active{};      // indexes of the records in use
  std::array<int, RecordCount> laneCounts{};  // for each of those: how many from there on fit into SIMD lanes
  /// Where in `active` the pipeline starts that may stay filled between sub-blocks, else -1. It must be the only
  /// pipeline, and the last stage, since its output lags.
  int lastingLanes = -1;
  int metered = -1, monitored = -1;  // record indexes; negative for none
  int playedMonitor = -1;            // follows `monitored` when its volume has reached 0
  float monitorVolume = 1;
  bool hearsSideChain = false;
  ZRelaxed<int> activeCount = 0;
  ZRelaxed<bool> hasMovingGain = false;

  std::array<BandSettings, BandCount> wanted;    // as set
  std::array<BandSettings, BandCount> settings;  // that the records were built from, on their way to those wanted
  std::array<BandGlide, BandCount> glides;
  std::array<bool, BandCount> jumpsAhead{};  // the host's ramp is not followed
  std::array<ZEnvelopeComputer, BandCount> gainCurves;
  PassFilter highPass, lowPass;

  std::vector<ChannelState> channels;
  std::vector<BandState> otherSide;  // the detectors' for the right side of a side-chain, with one channel alone
  BandLanes lanes;
  FilterFades fades;
  WholeFade wholeFade;
  GlideTicks ticks;
  static constexpr ZAudioFilters::Movement NoTick{1, 1};
  ZAudioFilters::Movement tick = NoTick;                // the current one
  bool isSettling = false;                              // something glides, fades or waits: blocks are cut into ticks
  bool ranBands = true;                                 // bandsOn as of the last block
  bool isPlaying = false;                               // what changes glides
  int framesToCome = 0;                                 // of the block
  int framesOfCall = 0;                                 // of ProcessBands
  ZDynamicEqProcessorFilters::FilterChain replaced[2];  // what a record had before: filter, detector
  JoinedFilters joined;
  Buffers buffers;
  StaticBandMeter staticMeter;
};
