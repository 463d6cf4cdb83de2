#include "product/dynamic_eq.h"

#include <algorithm>

#include "dsp/filters/biquad_design.h"

using namespace ZAudioFilters;

namespace {

/// Of a filter in front of a detector.
bool KeepsState(const std::optional<Filter>& from, const std::optional<Filter>& to) {
  return !to || (from && CanTakeOver(*from, *to));
}

/// True when a section of the new chain is too far from all old ones to take over a state.
bool Jumps(std::span<const Filter> from, std::span<const Filter> to) {
  return std::ranges::any_of(to, [from](const Filter& next) {
    return std::ranges::none_of(from, [&next](const Filter& old) { return CanTakeOver(old, next); });
  });
}

}  // namespace

ZDynamicEqProcessor::ZDynamicEqProcessor() : ZEqualizerBase(Kind::SevenDynamicBands), records(RecordCount) {
  UpdateCurves();
}

void ZDynamicEqProcessor::SetProcessing(double rate, int channelCount) {
  channelCount = std::clamp(channelCount, 0, MaximumChannels);
  std::vector<ChannelState> next(channelCount == GetChannelCount() ? 0 : channelCount);
  FilterFades nextFades(rate, channelCount);
  ZSynchronizerGuard hold(lock);
  lanes.Finish();
  std::swap(fades, nextFades);
  if (!next.empty() || channelCount == 0) channels.swap(next);
  // Bands are silent when they are built.
  for (ChannelState& channel : channels) channel.highPass = channel.lowPass = {};
  highPass = lowPass = {};
  sampleRate = rate;
  bandLevel.SetSampleRate(rate);
  bandGain.SetSampleRate(rate);
  WarmUp();
  // The followers' states must fit again.
  settings = {};
  isUsed = {};
  Arrange();
}

void ZDynamicEqProcessor::WarmUp() {
  if (channels.empty() || !(sampleRate > 0)) return;
  float silence[MaximumChannels][32] = {};
  float* samples[MaximumChannels];
  std::ranges::transform(silence, samples, [](float* channel) { return channel; });
  const bool wasPlaying = std::exchange(isPlaying, true);  // the band fades in
  for (const double depth : {0, 6}) {
    settings[0] = {
        .enabled = true, .sampleRate = sampleRate, .logFrequency = 3, .gain = 6, .width = 0.5, .depth = depth};
    BuildBand(0);
    Arrange();
    ProcessPiece(samples, samples, std::size(silence[0]));
    for (int c = 0; c < GetChannelCount(); c++) fades.StopChannel(c);
    ProcessPiece(samples, samples, std::size(silence[0]));
  }
  lanes.Finish();
  isPlaying = wasPlaying;
}

void ZDynamicEqProcessor::UpdateCurves() {
  auto bands = GetBands();
  for (int i = 0; i < BandCount; i++) gainCurves[i].Build(bands[i].DynamicGainShape);
}

BandChange ZDynamicEqProcessor::FollowSettings(int band) {
  const bool isListening = listening;
  if (const int solo = GetSoloBand(); !isListening && (solo < 0 || solo == band))
    return settings[band].Follow(*this, band, amount);
  BandSettings s;
  if (isListening && band == 0) {
    // A band-pass at the pointer takes the place of all bands.
    s.enabled = true;
    s.kind = FilterKind::BandPass;
    s.sampleRate = sampleRate;
    s.logFrequency = std::log10(listenFrequency);
    s.width = listenWidth;
  }
  return std::exchange(settings[band], s) == s ? BandChange::None : BandChange::Form;
}

void ZDynamicEqProcessor::UpdateFilters() {
  ZSynchronizerGuard hold(lock);
  if (sampleRate <= 0) return;
  bool isChanged = UpdatePassFilter(highPass, GetHighPass(), highPassType, false);
  isChanged |= UpdatePassFilter(lowPass, GetLowPass(), lowPassType, true);
  bool isRebuilt = false;
  for (int band = 0; band < BandCount; band++) {
    const BandChange change = FollowSettings(band);
    if (change == BandChange::None) continue;
    isChanged = true;
    if (TryMoveBand(band, change)) continue;
    BuildBand(band);
    isRebuilt = true;
  }
  if (isRebuilt) Arrange();
  if (isChanged) filtersChanged.store(true, std::memory_order_release);
}

bool ZDynamicEqProcessor::TryMoveBand(int band, BandChange change) {
  const int index = band * RecordsPerBand;
  BandRecord& record = records[index];
  if (!isUsed[index] || !settings[band].TryMove(record, change)) return false;
  if (change >= BandChange::Timing) TellManualRelease(index);
  return true;
}

/// What attacks, and how adapted releases move, is the settings' alone. A manual release stands in the states too.
void ZDynamicEqProcessor::TellManualRelease(int index) {
  const BandDynamics& dynamics = records[index].dynamics;
  if (dynamics.followerSettings.ReleaseTimeMode != ZReleaseTimeMode::Manual) return;
  for (ChannelState& channel : channels) dynamics.follower.AttachStateToSettings(channel.bands[index].follower);
}

void ZDynamicEqProcessor::Arrange() {
  metered = meterBand * RecordsPerBand;
  monitored = -1;
  hearsSideChain = false;
  int count = 0;
  bool isMoving = false;
  for (int i = 0; i < RecordCount; i++) {
    if (!isUsed[i]) continue;
    const BandSettings& band = settings[i / RecordsPerBand];
    if (band.monitored && monitored < 0) monitored = i;
    hearsSideChain |= band.sideChain;
    isMoving |= records[i].isDynamic;
    active[count++] = i;
  }
  activeCount = count;
  hasMovingGain = isMoving;
  channelsDiffer = std::any_of(settings.begin(), settings.end(), [](const BandSettings& band) {
    return band.enabled && (!band.left || !band.right || band.link != 1);
  });
  ArrangeLanes();
}

void ZDynamicEqProcessor::ArrangeLanes() {
  const int count = activeCount;
  lastingLanes = -1;
  for (int i = count - 1, inRow = 0; i >= 0; i--) {
    const int index = active[i];
    const bool fits = GetChannelCount() == 2 && !IsMetered(index) && !settings[index / RecordsPerBand].sideChain &&
                      BandLanes::Fits(records[index]);
    laneCounts[i] = inRow = fits ? std::min(inRow + 1, BandLanes::Width) : 0;
    if (fits) lastingLanes = i + inRow == count ? i : -1;
  }
  // Filled lanes go on only with the same records.
  if (!lanes.IsRunning()) return;
  LaneArray bands;
  if (lastingLanes < 0 || !std::ranges::equal(GetLanes(lastingLanes, count, bands), lanes.GetBands())) lanes.Finish();
}

void ZDynamicEqProcessor::BuildBand(int band) {
  const int first = band * RecordsPerBand;
  std::array<bool, RecordsPerBand> wanted{};
  if (const BandSettings& next = settings[band]; next.IsAudible()) {
    HarmonicSeries series = next.GetSeries();
    do {
      if (!series.IsOn()) continue;
      wanted[series.index] = true;
      const int index = first + series.index;
      if (isUsed[index])
        RebuildRecord(index, series);
      else
        StartRecord(index, series);
    } while (!next.alone && series.Next(next.sampleRate / 2));
  }
  for (int i = 0; i < RecordsPerBand; i++) {
    const int index = first + i;
    if (isUsed[index] && !wanted[i]) {
      lanes.Finish();
      for (int c = 0; c < GetChannelCount(); c++)
        if (records[index].ActsOn(c)) Retire(index, c, records[index].filter, records[index].isDynamic);
    }
    isUsed[index] = wanted[i];
  }
}

void ZDynamicEqProcessor::BuildRecord(int index, const HarmonicSeries& series) {
  const int band = index / RecordsPerBand;
  settings[band].Build(records[index], series, gainCurves[band]);
}

void ZDynamicEqProcessor::StartRecord(int index, const HarmonicSeries& series) {
  lanes.Finish();
  BandRecord& record = records[index];
  record.dynamics.filter.Clear();  // a static band leaves the dynamics as they are
  record.dynamics.highPass = record.dynamics.lowPass = std::nullopt;
  BuildRecord(index, series);
  // No filter sounds like one at 0 dB, whose states are 0. So a band that is dragged away from 0 dB begins with a step
  // like those that follow.
  constexpr double SmallStep = 0.25;  // dB
  const bool isSmallStep = !settings[index / RecordsPerBand].alone && !record.isDynamic && record.gain != 0 &&
                           std::abs(record.gain) < SmallStep;
  for (int c = 0; c < GetChannelCount(); c++) {
    BandState& state = channels[c].bands[index];
    std::fill_n(state.filter.begin(), record.filter.Count(), FilterState());
    std::fill_n(state.detector.begin(), record.dynamics.filter.Count(), FilterState());
    state.highPass = state.lowPass = {};
    ZDynamicsProcessorFollower::ResetState(state.follower);
    record.dynamics.follower.AttachStateToSettings(state.follower);
    state.gain = static_cast<float>(record.gain);
    if (record.ActsOn(c) && !isSmallStep) FadeIn(index, c);
  }
}

void ZDynamicEqProcessor::RebuildRecord(int index, const HarmonicSeries& series) {
  BandRecord& record = records[index];
  auto& [oldFilter, oldDetector] = replaced;
  oldFilter = record.filter;
  oldDetector = record.dynamics.filter;
  const ZReleaseTimeMode oldRelease = record.dynamics.followerSettings.ReleaseTimeMode;
  const std::optional<Filter> oldHighPass = record.dynamics.highPass, oldLowPass = record.dynamics.lowPass;
  const bool wasDynamic = record.isDynamic, actedOn[] = {record.left, record.right};
  BuildRecord(index, series);
  for (ChannelState& channel : channels) {
    BandState& state = channel.bands[index];
    if (!KeepsState(oldHighPass, record.dynamics.highPass)) state.highPass = {};
    if (!KeepsState(oldLowPass, record.dynamics.lowPass)) state.lowPass = {};
  }
  TellManualRelease(index);

  const bool keepsFilter = KeepsStates(oldFilter, record.filter),
             keepsDetector = KeepsStates(oldDetector, record.dynamics.filter),
             keepsRelease = oldRelease == record.dynamics.followerSettings.ReleaseTimeMode,
             keepsSides = actedOn[0] == record.left && actedOn[1] == record.right;
  if (keepsFilter && keepsDetector && keepsRelease && keepsSides) return;
  lanes.Finish();
  const bool jumps = !keepsFilter && Jumps(oldFilter.Sections(), record.filter.Sections());
  for (int c = 0; c < GetChannelCount(); c++) {
    BandState& state = channels[c].bands[index];
    const bool acted = actedOn[c % 2], acts = record.ActsOn(c);
    if (acted && (jumps || !acts)) Retire(index, c, oldFilter, wasDynamic);
    if (!acted && acts) {
      FadeIn(index, c);
      state.filter = {};
    }
    if (!keepsFilter) MoveStates(oldFilter, record.filter, state.filter);
    if (!keepsDetector) MoveStates(oldDetector, record.dynamics.filter, state.detector);
    if (!keepsRelease) record.dynamics.follower.AttachStateToSettings(state.follower);
  }
}

void ZDynamicEqProcessor::Retire(int index, int channel, FilterChain& filter, bool wasDynamic) {
  const BandState& state = channels[channel].bands[index];
  if (wasDynamic) filter.SetGain(state.gain);
  fades.Start(index, channel, filter.Sections(), state.filter);
}

bool ZDynamicEqProcessor::UpdatePassFilter(PassFilter& filter, std::optional<double> frequency, int type,
                                           bool isLowPass) {
  const double next = frequency.value_or(0);
  if (next == filter.frequency && type == filter.type && sampleRate == filter.sampleRate) return false;
  const PassFilterBank old = filter.bank;
  filter.frequency = next;
  filter.type = type;
  filter.sampleRate = sampleRate;
  if (!frequency)
    filter.bank.count = 0;
  else if (isLowPass)
    DesignLowPass(filter.bank, next, sampleRate, static_cast<LowPassType>(type));
  else
    DesignHighPass(filter.bank, next, sampleRate, static_cast<HighPassType>(type));
  if (old.count == filter.bank.count && CanTakeOver(old.filters[0], filter.bank.filters[0])) return true;
  for (int c = 0; c < GetChannelCount(); c++) {
    auto& states = isLowPass ? channels[c].lowPass : channels[c].highPass;
    const int stage = isLowPass ? LowPassStage : HighPassStage;
    if (old.count > 0)
      fades.Start(stage, c, old.Sections(), states);
    else
      FadeIn(stage, c);
    states = {};
  }
  return true;
}

void ZDynamicEqProcessor::ResetChannel(int channel) {
  lanes.Finish();
  fades.StopChannel(channel);
  ChannelState& state = channels[channel];
  state.highPass = state.lowPass = {};
  if (highPass.bank.count > 0) FadeIn(HighPassStage, channel);
  if (lowPass.bank.count > 0) FadeIn(LowPassStage, channel);
  for (int i = 0; i < RecordCount; i++) {
    if (!isUsed[i]) continue;
    if (records[i].ActsOn(channel)) FadeIn(i, channel);
    BandState& band = state.bands[i];
    band.filter = band.detector = {};
    band.highPass = band.lowPass = {};
    ZDynamicsProcessorFollower::ResetState(band.follower);
    records[i].dynamics.follower.AttachStateToSettings(band.follower);  // a manual release was reset with it
  }
}

void ZDynamicEqProcessor::GetResponse(int channel, std::vector<Filter>& sections) const {
  sections.clear();
  const auto add = [&](std::span<const Filter> more) { sections.insert(sections.end(), more.begin(), more.end()); };
  for (int i = 0; i < activeCount; i++) {
    const BandRecord& record = records[active[i]];
    if (!record.ActsOn(channel)) continue;
    if (!record.isDynamic) {
      add(record.filter.Sections());
      continue;
    }
    FilterChain moved = record.filter;
    moved.SetGain(channel < GetChannelCount() ? channels[channel].bands[active[i]].gain : record.gain);
    add(moved.Sections());
  }
  add(highPass.bank.Sections());
  add(lowPass.bank.Sections());
}
