/*
 * Brings the running filters of an equalizer from one set of settings to the next while sound
 * passes through them. UpdateFilters reads the parameters into `wanted`; StartTick then moves
 * `settings` towards them tick by tick and adjusts or rebuilds the records, whose states lie in
 * the channels. A change that can be followed gradually glides, another crossfades from a copy of
 * the old filter, and FadeToSettings and BeginWithinSound put one fade over the whole set instead.
 * A record has the index band * RecordsPerBand + harmonic index and counts only while `isUsed` is
 * set, so Arrange must follow a change of `isUsed`. lanes.Finish() comes before the states of
 * records in the lanes are read, moved or cleared.
 */
#include "product/dynamic_eq.h"

#include <algorithm>
#include <cmath>

#include "dsp/filters/biquad_design.h"
#include "dsp/filters/moving_section.h"
#include "plugin/equalizer/band_parameters.h"

using namespace ZAudioFilters;

namespace {

// Default settings are not enabled and so not audible. GetNext hands them out while the bands are
// off, which makes switching off an ordinary change of settings.
const BandSettings switchedOff;

/// dB. A copy of a band that appears or goes with less than that does so within a tick; others fade.
constexpr double SmallGain = 0.5;

/// The filter in front of a detector.
void MoveState(const std::optional<Filter>& from, const std::optional<Filter>& to, FilterState& state) {
  // A state has meaning only together with the taps it was run with. Without a filter on both
  // sides there is nothing to convert, and the new one starts from zero.
  state = from && to ? PassOn(from->taps, to->taps, state) : FilterState();
}

}  // namespace

// The assertions tie the block size and channel count used here to the fixed arrays of the meter
// and of DetectorPowers; raising either constant alone stops the build.
ZDynamicEqProcessor::ZDynamicEqProcessor() : ZEqualizerBase(Kind::SevenDynamicBands), records(RecordCount) {
  static_assert(BlockSize <= StaticBandMeter::MaximumFrames);
  static_assert(MaximumChannels <= StaticBandMeter::MaximumChannels);
  static_assert(MaximumChannels <= std::extent_v<DetectorPowers> && BlockSize <= std::extent_v<DetectorPowers, 1>);
  UpdateCurves();
}

// The new buffers are built before the lock is taken and swapped in under it. They are declared
// before the guard, so the old ones, which they hold after the swap, are freed only once the lock
// is released.
void ZDynamicEqProcessor::SetProcessing(double rate, int channelCount) {
  channelCount = std::clamp(channelCount, 0, MaximumChannels);
  // An unchanged channel count leaves this empty, and the present channels stay. Zero channels
  // also give an empty vector, which is why the swap below tests for that case too.
  std::vector<ChannelState> next(channelCount == GetChannelCount() ? 0 : channelCount);
  std::vector<BandState> nextSide(channelCount == 1 ? RecordCount : 0);
  FilterFades nextFades(rate, channelCount);
  WholeFade nextWholeFade(rate, channelCount);
  ZSynchronizerGuard hold(lock);
  lanes.Finish();
  std::swap(fades, nextFades);
  std::swap(wholeFade, nextWholeFade);
  if (!next.empty() || channelCount == 0) channels.swap(next);
  otherSide.swap(nextSide);
  // Bands are silent when they are built.
  for (ChannelState& channel : channels) channel.highPass = channel.lowPass = {};
  // Resets the filters themselves along with their wanted values, so the next UpdateFilters finds
  // a frequency above 0 to be a change.
  highPass = lowPass = {};
  sampleRate = rate;
  ticks = GlideTicks(rate);
  bandLevel.SetSampleRate(rate);
  bandGain.SetSampleRate(rate);
  // Comes after the sample rate, the ticks and the channels are set, since it runs pieces of sound
  // with them. The band it tries out is dropped by the ForgetSettings that follows.
  WarmUp();
  // The followers' states must fit again.
  ForgetSettings();
}

// Clearing `isUsed` is enough to retire the records: their contents remain, but BuildBand then
// takes the way of StartRecord, which sets up filter and states anew. Arrange must come last, as
// it lists what is used.
void ZDynamicEqProcessor::ForgetSettings() {
  wanted = settings = {};
  glides = {};
  tick = NoTick;
  isSettling = isPlaying = false;
  isUsed = {};
  Arrange();
}

// Runs silence through the same steps as real sound: first a static 1 kHz peak (logFrequency 3),
// then the same band made dynamic, then a static high shelf. Without channels or a sample rate
// nothing can run, and it returns.
void ZDynamicEqProcessor::WarmUp() {
  if (channels.empty() || !(sampleRate > 0)) return;
  float silence[MaximumChannels][32] = {};
  float* samples[MaximumChannels];
  std::ranges::transform(silence, samples, [](float* channel) { return channel; });
  ForgetSettings();
  isPlaying = true;
  constexpr BandSettings band{.enabled = true, .logFrequency = 3, .gain = 6, .width = 0.5};
  BandSettings dynamic = band, other = band;
  dynamic.depth = 6;
  other.kind = FilterKind::HighShelf;
  // Each of the three settings gets three ticks of 32 frames, thus 288 silent frames in all. The
  // change is reported as Form, the one that includes all others.
  for (BandSettings next : {band, dynamic, other}) {
    next.sampleRate = sampleRate;
    wanted[0] = next;
    glides[0].Follow(BandChange::Form);
    for (int i = 0; i < 3; i++) {
      StartTick();
      ProcessPiece(samples, samples, std::size(silence[0]));
    }
  }
  lanes.Finish();
  // No lane and no fade of the trial may last into the sound that comes next.
  for (int c = 0; c < GetChannelCount(); c++) fades.StopChannel(c);
}

// One curve serves a whole band: BuildRecord passes the same one for the band and for its harmonic
// copies.
void ZDynamicEqProcessor::UpdateCurves() {
  auto bands = GetBands();
  for (int i = 0; i < BandCount; i++) gainCurves[i].Build(bands[i].DynamicGainShape);
}

// Updates `wanted[band]` and tells how much of it changed. While the user listens at the pointer,
// or another band is soloed, the band's own parameters are not read and it counts as switched off.
BandChange ZDynamicEqProcessor::FollowSettings(int band) {
  const bool isListening = listening;
  if (const int solo = GetSoloBand(); !isListening && (solo < 0 || solo == band)) {
    // A far jump must not hide in the ramp that the host's long blocks make of it: it needs a fade.
    if (!GetParameters().IsRamping()) {
      // The flag lasts until the ramp is over. Once a jump is recognized, the later blocks of the
      // same ramp must also take the end values and not fall back to values on the way.
      jumpsAhead[band] = false;
    } else if (!jumpsAhead[band]) {
      // A trial copy with ramping off shows where the ramp will end. Only if the band is audible
      // at both ends and cannot glide between them is the ramp skipped.
      BandSettings end = wanted[band];
      end.Follow(*this, band, amount, false);
      jumpsAhead[band] = settings[band].IsAudible() && end.IsAudible() && !settings[band].CanGlideTo(end);
    }
    // With a jump ahead the last argument is false, so the end values arrive in one step and the
    // glide sees the full distance.
    return wanted[band].Follow(*this, band, amount, !jumpsAhead[band]);
  }
  // These defaults stand for a band that is off; only band 0 gets more, and only while listening.
  BandSettings s;
  if (isListening && band == 0) {
    // A band-pass at the pointer takes the place of all bands.
    s.enabled = true;
    s.kind = FilterKind::BandPass;
    s.sampleRate = sampleRate;
    s.logFrequency = std::log10(listenFrequency);
    s.width = listenWidth;
  }
  // exchange stores the new settings and returns the old ones for the comparison. What differs is
  // not examined, so any difference asks for a full rebuild.
  return std::exchange(wanted[band], s) == s ? BandChange::None : BandChange::Form;
}

// Collects what is wanted and leaves the running filters alone while playing: StartTick brings
// them there. When nothing plays there is nothing to glide from, and the settings are applied at
// once.
void ZDynamicEqProcessor::UpdateFilters() {
  ZSynchronizerGuard hold(lock);
  if (sampleRate <= 0) return;
  bool isChanged = false;
  const auto follow = [&](PassFilter& filter, double frequency, int type) {
    // Both lines use |=, which evaluates its right side in any case; with || a changed frequency
    // would keep the next value from being stored.
    isChanged |= std::exchange(filter.wantedFrequency, frequency) != frequency;
    isChanged |= std::exchange(filter.wantedType, type) != type;
  };
  // A missing frequency becomes 0, which stands for a filter that is off throughout this code.
  follow(highPass, GetHighPass().value_or(0), highPassType);
  follow(lowPass, GetLowPass().value_or(0), lowPassType);
  for (int band = 0; band < BandCount; band++) {
    const BandChange change = FollowSettings(band);
    glides[band].Follow(change);
    isChanged |= change != BandChange::None;
  }
  if (!isChanged) return;
  isSettling = true;
  // Judged by `wanted`, not by `settings`, so the flag is already true while a band is still on
  // its way to being dynamic.
  hasMovingGain = std::ranges::any_of(
      wanted, [](const BandSettings& band) { return band.IsAudible() && band.HasDynamics() && !band.alone; });
  channelsDiffer = std::ranges::any_of(
      wanted, [](const BandSettings& band) { return band.enabled && (!band.left || !band.right || band.link != 1); });
  if (!isPlaying) JumpToSettings();
  filtersChanged.store(true, std::memory_order_release);
}

// The bands' goal as the running filters see it. It depends on `ranBands`, which JumpToSettings
// latches, and not directly on `bandsOn`.
const BandSettings& ZDynamicEqProcessor::GetNext(int band) const {
  return ranBands ? wanted[band] : switchedOff;
}

// Puts filters and bands at their goals without waiting for ticks. Under a whole fade, bands that
// were silent or need a fade are marked as jumping, while the others may still glide.
void ZDynamicEqProcessor::JumpToSettings() {
  ranBands = bandsOn;
  for (auto [filter, isLowPass] : {std::pair(&highPass, false), std::pair(&lowPass, true)}) {
    const double frequency = ranBands ? filter->wantedFrequency : 0;
    // Must be asked while the filter has its old type and frequency, which the following lines
    // overwrite.
    filter->isNew = wholeFade.IsActive() && frequency > 0 && filter->IsAnother(frequency);
    filter->type = filter->wantedType;
    // The lower limit of 1 keeps the logarithm finite when the filter is off: a frequency of 0
    // gives log2(1) = 0.
    filter->logFrequency.Jump(std::log2(std::max(filter->wantedFrequency, 1.0)));
    DesignPassFilter(*filter, frequency, isLowPass);
    filter->isMoving = false;
  }
  for (int band = 0; band < BandCount; band++) {
    const BandSettings& next = GetNext(band);
    const bool jumps =
        BandGlide::NeedsFade(settings[band], next) || (wholeFade.IsActive() && !settings[band].IsAudible());
    if (wholeFade.IsActive() && jumps)
      glides[band].Begin(next, settings[band]);
    else
      glides[band].Jump(next, settings[band]);
    BuildBand(band, jumps);
  }
  tick = NoTick;
  isSettling = false;
  Arrange();
}

// Returns true when one fade over the whole set has taken over the change, and false when there is
// no sound to fade, a detector is monitored, or ticks can glide the whole way.
bool ZDynamicEqProcessor::FadeToSettings() {
  ZSynchronizerGuard hold(lock);
  if (!isPlaying || IsMonitoring()) return false;
  bool needsFade = false;
  for (int band = 0; band < BandCount; band++) {
    const BandSettings& next = GetNext(band);
    needsFade |= BandGlide::NeedsFade(settings[band], next);
  }
  for (const PassFilter* const filter : {&highPass, &lowPass})
    needsFade |= filter->IsAnother(ranBands ? filter->wantedFrequency : 0);
  if (!needsFade) return false;
  // The old filters are about to be copied, so their states must first be back in the channels and
  // then fit the final taps of the current tick, in this order.
  lanes.Finish();
  EndTick();
  if (wholeFade.HasHardlyBegun())
    wholeFade.StartAgain();
  else
    KeepOldFilters();
  JumpUnheard();
  return true;
}

// Starts in the middle of a sound: all states are cleared, and the settings are forgotten so that
// every audible band counts as new.
void ZDynamicEqProcessor::BeginWithinSound() {
  if (channels.empty()) return;
  BeginPlaying();
  for (int c = 0; c < GetChannelCount(); c++) ResetChannel(c);
  // Has to follow the loop, because ResetChannel stops the whole fade.
  wholeFade.Start();
  settings = {};
  highPass.frequency = lowPass.frequency = 0;
  JumpUnheard();
}

// Applies the settings under the cover of the whole fade. With `isPlaying` false, Replace starts
// no crossfade from old filters and BuildRecord gives a glide of 0.
void ZDynamicEqProcessor::JumpUnheard() {
  for (int c = 0; c < GetChannelCount(); c++) fades.StopChannel(c);
  isPlaying = false;
  JumpToSettings();
  isPlaying = isSettling = true;
  // JumpToSettings leaves NoTick behind, so the tick is set after it; otherwise records marked as
  // moving would have no way to go.
  tick = {0, ticks.frames};  // filters that go on move to their new settings
}

// Converts states from where the tick stands to the final taps of the sections. A tick that is
// done needs no conversion.
void ZDynamicEqProcessor::Arrive(std::span<const Filter> sections, std::span<const Taps> origin,
                                 std::span<FilterState> states) {
  if (tick.done >= tick.length) return;
  for (size_t i = 0; i < sections.size(); i++) states[i] = PassOn(origin[i], sections[i].taps, tick, states[i]);
}

// Cuts the tick short: filters under way arrive at once and their states are converted to match.
// Dynamic records are left out of the conversion, as their way is kept in their motion.
void ZDynamicEqProcessor::EndTick() {
  for (ChannelState& channel : channels) {
    if (highPass.isMoving) Arrive(highPass.bank.Sections(), highPass.origin, channel.highPass);
    if (lowPass.isMoving) Arrive(lowPass.bank.Sections(), lowPass.origin, channel.lowPass);
    for (int i = 0; i < activeCount; i++)
      if (const BandRecord& record = records[active[i]]; record.isMoving && !record.isDynamic)
        Arrive(record.filter.Sections(), record.origin.taps, channel.bands[active[i]].filter);
  }
  for (BandRecord& record : records) record.isMoving = false;
  tick = NoTick;
}

// Expects FadeToSettings to have finished lanes and tick, since it pairs the final sections with
// the states as they are.
void ZDynamicEqProcessor::KeepOldFilters() {
  wholeFade.Start();
  for (int c = 0; c < GetChannelCount(); c++) {
    ChannelState& state = channels[c];
    wholeFade.Add(c, highPass.bank.Sections(), state.highPass);
    wholeFade.Add(c, lowPass.bank.Sections(), state.lowPass);
    for (int i = 0; i < activeCount; i++) {
      const BandRecord& record = records[active[i]];
      if (!record.ActsOn(c, GetChannelCount())) continue;
      // A copy, because StopMoving converts the states to those of a static filter while the live
      // ones are still needed by the rebuild that follows.
      BandState band = state.bands[active[i]];
      // Taken afresh for each channel: StopMoving writes the gain reached by that channel into the
      // chain, and channels can differ.
      replaced[0] = record.filter;
      if (record.isDynamic) band.StopMoving(replaced[0]);
      wholeFade.Add(c, replaced[0].Sections(), band.filter);
    }
  }
}

// One step of all glides. `isSettling` stays true as long as a filter or band has further to go,
// and a single Arrange at the end serves all bands that were rebuilt.
void ZDynamicEqProcessor::StartTick() {
  tick = {0, ticks.frames};
  bool isRebuilt = false;
  isSettling = AdvancePassFilter(highPass, false);
  isSettling |= AdvancePassFilter(lowPass, true);
  for (int band = 0; band < BandCount; band++) isSettling |= AdvanceBand(band, isRebuilt);
  if (isRebuilt) Arrange();
}

// Returns false only when the band is at rest. It tries the quick change of one record first and
// falls back to BuildBand.
bool ZDynamicEqProcessor::AdvanceBand(int band, bool& isRebuilt) {
  const int first = band * RecordsPerBand, last = first + RecordsPerBand - 1;
  bool hasLeavingSections = false;
  // The last tick's movement is over. Sections that were only fading out with it must now be
  // removed, which takes a rebuild even if no setting has changed.
  for (int i = first; i <= last; i++)
    if (isUsed[i] && std::exchange(records[i].isMoving, false))
      hasLeavingSections |= HasLeavingSections(records[i].filter);
  // The second argument tells the glide whether the band's records are free of fades, so that a
  // new one need not start on top of one still running.
  const auto [change, jumps] = glides[band].Advance(GetNext(band), !fades.IsFading(first, last), ticks, settings[band]);
  if (change == BandChange::None && !hasLeavingSections) return !glides[band].IsResting();
  if (!jumps && !hasLeavingSections && TryMoveBand(band, change)) return true;
  BuildBand(band, jumps);
  isRebuilt = true;
  return true;
}

// Handles only the band's first record, and only if it is dynamic with a single section. On false,
// BuildBand does the work.
bool ZDynamicEqProcessor::TryMoveBand(int band, BandChange change) {
  const int index = band * RecordsPerBand;
  BandRecord& record = records[index];
  if (!isUsed[index] || !record.isDynamic || record.filter.Count() != 1) return false;
  const bool hasDetector = record.dynamics.filter.Count() == 1;
  // Copied before TryMove, which may redesign the detector; the old taps are needed to convert its
  // states.
  const Taps detector = hasDetector ? record.dynamics.filter.Sections()[0].taps : Taps();
  if (!settings[band].TryMove(record, change)) return false;
  record.glide = ticks.frames;
  if (change >= BandChange::Timing) TellManualRelease(index);
  // Without new tuning the detector's taps stay, and for a record in the lanes the channels'
  // states are not touched here.
  if (change < BandChange::Tuning || !hasDetector || IsInLanes(index)) return true;
  for (ChannelState& channel : channels) {
    FilterState& state = channel.bands[index].detector[0];
    state = PassOn(detector, record.dynamics.filter.Sections()[0].taps, state);
  }
  return true;
}

/// What attacks, and how adapted releases move, is the settings' alone. A manual release stands in the states too.
void ZDynamicEqProcessor::TellManualRelease(int index) {
  const BandDynamics& dynamics = records[index].dynamics;
  if (dynamics.followerSettings.ReleaseTimeMode != ZReleaseTimeMode::Manual) return;
  for (ChannelState& channel : channels) dynamics.follower.AttachStateToSettings(channel.bands[index].follower);
}

// Derives everything that depends on which records are used. `active` holds their indices in
// ascending order, and the first monitored one wins.
void ZDynamicEqProcessor::Arrange() {
  metered = meterBand * RecordsPerBand;
  lanes.Watch(metered >= 0 && metered < RecordCount ? &records[metered] : nullptr);
  monitored = -1;
  hearsSideChain = false;
  int count = 0;
  for (int i = 0; i < RecordCount; i++) {
    if (!isUsed[i]) continue;
    const BandSettings& band = settings[i / RecordsPerBand];
    if (band.monitored && monitored < 0) monitored = i;
    hearsSideChain |= band.sideChain;
    active[count++] = i;
  }
  activeCount = count;
  ArrangeLanes();
}

// Walks from the back so that laneCounts[i] is the number of fitting records in a row from i on,
// at most Width. If the last three of five fit and Width allows it, the counts are 0, 0, 3, 2, 1.
void ZDynamicEqProcessor::ArrangeLanes() {
  const int count = activeCount;
  lastingLanes = -1;
  for (int i = count - 1, inRow = 0; i >= 0; i--) {
    const int index = active[i];
    const bool fits =
        GetChannelCount() == 2 && !settings[index / RecordsPerBand].sideChain && BandLanes::Fits(records[index]);
    laneCounts[i] = inRow = fits ? std::min(inRow + 1, BandLanes::Width) : 0;
    // Ends as the start of the only run if that run reaches the end of the list and is no longer
    // than Width: 2 in the case above. Another fitting record further forward makes it -1.
    if (fits) lastingLanes = i + inRow == count ? i : -1;
  }
  // Filled lanes go on only with the same records.
  if (!lanes.IsRunning()) return;
  LaneArray bands;
  if (lastingLanes < 0 || !std::ranges::equal(GetLanes(lastingLanes, count, bands), lanes.GetBands())) lanes.Finish();
}

// Goes through the harmonics that the settings call for, up to half the sample rate, and starts or
// rebuilds their records. Used records not called for are ended, which for an inaudible band is
// all of them.
void ZDynamicEqProcessor::BuildBand(int band, bool jumps) {
  const int first = band * RecordsPerBand;
  std::array<bool, RecordsPerBand> isWanted{};
  if (const BandSettings& next = settings[band]; next.IsAudible()) {
    HarmonicSeries series = next.GetSeries();
    do {
      // In a do loop, continue goes to the condition, so a harmonic that is off is still stepped
      // over by series.Next.
      if (!series.IsOn()) continue;
      isWanted[series.index] = true;
      const int index = first + series.index;
      if (isUsed[index])
        RebuildRecord(index, series, jumps);
      else
        StartRecord(index, series, jumps);
      isUsed[index] = true;
    } while (!next.alone && series.Next(next.sampleRate / 2));
  }
  for (int i = 0; i < RecordsPerBand; i++)
    if (isUsed[first + i] && !isWanted[i]) EndRecord(first + i, jumps);
}

void ZDynamicEqProcessor::BuildRecord(int index, const HarmonicSeries& series) {
  const int band = index / RecordsPerBand;
  settings[band].Build(records[index], series, gainCurves[band]);
  // Replace sets this back to 0 when a crossfade takes the place of the glide.
  records[index].glide = isPlaying ? ticks.frames : 0;
}

// Sets up a record that was not in use. Its old contents are stale, so the optional detector
// filters are cleared before the build and the states after it.
void ZDynamicEqProcessor::StartRecord(int index, const HarmonicSeries& series, bool jumps) {
  lanes.Finish();
  BandRecord& record = records[index];
  record.dynamics.filter.Clear();  // a static band leaves the dynamics as they are
  record.dynamics.highPass = record.dynamics.lowPass = std::nullopt;
  record.settling = 0;
  BuildRecord(index, series);
  // Both parts count: 0.2 dB static with -0.2 dB dynamic gives 0.4 and comes in within a tick,
  // while 0.3 and 0.3 give 0.6 and fade in.
  const bool isQuiet = !jumps && settings[index / RecordsPerBand].HasGain() &&
                       !settings[index / RecordsPerBand].alone &&
                       std::abs(series.gain) + std::abs(series.dynamics) < SmallGain;
  FilterChain& none = replaced[0];
  none.Clear();
  // Connecting from an empty chain lets the new sections grow out of nothing, so no fade is
  // needed.
  record.isMoving = isPlaying && isQuiet && !record.isDynamic && Connect(none, record.filter, record.origin);
  record.motion.Begin(record.filter);
  for (int c = 0; c < GetChannelCount(); c++) {
    BandState& state = channels[c].bands[index];
    std::fill_n(state.filter.begin(), record.filter.Count(), FilterState());
    state.ResetDetector(record.dynamics);
    state.gain = isPlaying && isQuiet ? 0 : static_cast<float>(record.gain);
    state.isNew = record.ActsOn(c, GetChannelCount()) && !isQuiet && FadeIn(index, c, jumps);
  }
}

void ZDynamicEqProcessor::EndRecord(int index, bool jumps) {
  // Also at 0 dB, where it still rings.
  const BandRecord& record = records[index];
  if (IsInLanes(index)) lanes.Finish();
  // Cleared before Replace, which reads it and then does not mark the state as new.
  isUsed[index] = false;
  replaced[0] = record.filter;
  Replace(index, replaced[0], record.isDynamic, {record.left, record.right}, jumps);
}

// Redesigns a record in use and carries its states over. All that is needed of the old design is
// copied first, because BuildRecord overwrites it in place.
void ZDynamicEqProcessor::RebuildRecord(int index, const HarmonicSeries& series, bool jumps) {
  BandRecord& record = records[index];
  auto& [before, detectorBefore] = replaced;
  before = record.filter;
  detectorBefore = record.dynamics.filter;
  const ZReleaseTimeMode oldRelease = record.dynamics.followerSettings.ReleaseTimeMode;
  const std::optional<Filter> highPassBefore = record.dynamics.highPass, lowPassBefore = record.dynamics.lowPass;
  const bool wasDynamic = record.isDynamic;
  const bool wasLinked = record.dynamics.link == 1;
  const std::array<bool, 2> actedOn{record.left, record.right};
  const auto gainBefore = static_cast<float>(record.gain);
  BuildRecord(index, series);
  TellManualRelease(index);
  const bool isHeard = isPlaying || wholeFade.IsActive();
  // A time that is already running is not started again, so a detector under steady modulation
  // still gets to the end of it.
  if (isHeard && wasDynamic && record.settling == 0 && !HaveSameSections(detectorBefore, record.dynamics.filter))
    record.settling = record.dynamics.GetSettlingTime();

  const bool keepsRelease = oldRelease == record.dynamics.followerSettings.ReleaseTimeMode;
  const bool endsLink = wasLinked && record.dynamics.link != 1;
  if (IsInLanes(index)) {
    // The lanes can go on only if the sections, release mode, linking and channels all stay as
    // they were; then no state has to be converted.
    if (!jumps && record.isDynamic && keepsRelease && !endsLink && HaveSameSections(before, record.filter) &&
        HaveSameSections(detectorBefore, record.dynamics.filter) && actedOn == std::array{record.left, record.right})
      return;
    lanes.Finish();
  }
  for (ChannelState& channel : channels) {
    BandState& state = channel.bands[index];
    MoveState(highPassBefore, record.dynamics.highPass, state.highPass);
    MoveState(lowPassBefore, record.dynamics.lowPass, state.lowPass);
    ZDynamicEqProcessorFilters::MoveStates(detectorBefore, record.dynamics.filter, state.detector);
    if (!keepsRelease) record.dynamics.follower.AttachStateToSettings(state.follower);
    // While the link was 1, the first channel's follower served all, so the others take its state
    // and not their own outdated one.
    if (endsLink) state.follower = channels[0].bands[index].follower;  // it was that of all channels
  }
  // Dynamics that are switched off must not come back with the level of long ago.
  if (const BandSettings& next = wanted[index / RecordsPerBand];
      wasDynamic && !record.isDynamic && !next.HasDynamics() && !next.monitored)
    for (ChannelState& channel : channels) channel.bands[index].ResetDetector(record.dynamics);

  // A static band does not keep up its state's gain, so the dynamics set out from the static gain
  // that was heard until now.
  if (!wasDynamic)
    for (ChannelState& channel : channels) channel.bands[index].gain = gainBefore;
  if (jumps || !isHeard || !TryGlide(index, before, wasDynamic)) Replace(index, before, wasDynamic, actedOn, jumps);
}

// Tries to lead the old filter into the new one. If the two cannot be connected it returns false,
// and RebuildRecord crossfades instead.
bool ZDynamicEqProcessor::TryGlide(int index, FilterChain& before, bool wasDynamic) {
  BandRecord& record = records[index];
  // The origin is shared by all channels, so one must supply the gain: the first if the band acts
  // there, else the second.
  const int heard = record.left || GetChannelCount() == 1 ? 0 : 1;
  if (wasDynamic) before.SetGain(channels[heard].bands[index].gain);
  record.isMoving = Connect(before, record.filter, record.origin);
  if (!record.isMoving) return false;
  for (ChannelState& channel : channels) {
    BandState& state = channel.bands[index];
    // Conversion between static and moving states must come before the origin reorders them, since
    // it goes by the sections of `before`.
    if (wasDynamic && !record.isDynamic) state.StopMoving(before);
    if (!wasDynamic && record.isDynamic) state.StartMoving(before);
    record.origin.MoveStates(record.filter.Count(), state.filter);
  }
  if (!wasDynamic) record.motion.Begin(before);
  if (record.isDynamic) record.motion.Rearrange(record.filter, record.origin);
  return true;
}

// Swaps filters by a crossfade, channel by channel. If a stereo band goes from left only to right
// only, the first channel fades from the old filter and is not new, while the second has no old
// filter and fades in.
void ZDynamicEqProcessor::Replace(int index, FilterChain& before, bool wasDynamic, std::array<bool, 2> actedOn,
                                  bool jumps) {
  BandRecord& record = records[index];
  record.isMoving = false;
  record.glide = 0;
  for (int c = 0; c < GetChannelCount(); c++) {
    BandState& state = channels[c].bands[index];
    if (wasDynamic) state.StopMoving(before);
    const bool hasFade = isPlaying && ActsOn(actedOn[0], actedOn[1], c, GetChannelCount())
                             ? fades.Start(index, c, before.Sections(), state.filter, jumps)
                             : record.ActsOn(c, GetChannelCount()) && FadeIn(index, c, jumps);
    state.isNew = hasFade && isUsed[index] && record.ActsOn(c, GetChannelCount());
    if (state.isNew) state.gain = static_cast<float>(record.gain);  // that of another filter tells nothing
    // Only after fades.Start, which is given the old states.
    std::fill_n(state.filter.begin(), record.filter.Count(), FilterState());
  }
}

// Records the frequency that now runs. At 0 the bank gets no sections.
void ZDynamicEqProcessor::DesignPassFilter(PassFilter& filter, double frequency, bool isLowPass) {
  filter.frequency = frequency;
  if (frequency <= 0)
    filter.bank.count = 0;
  else if (isLowPass)
    DesignLowPass(filter.bank, frequency, sampleRate, static_cast<LowPassType>(filter.type));
  else
    DesignHighPass(filter.bank, frequency, sampleRate, static_cast<HighPassType>(filter.type));
}

// Returns true while the filter must be looked at again in the next tick. Near changes of the same
// type glide; others, including on and off, fade.
bool ZDynamicEqProcessor::AdvancePassFilter(PassFilter& filter, bool isLowPass) {
  constexpr double FarthestGlide = 2;  // octaves
  filter.isMoving = false;
  const double wantedFrequency = ranBands ? filter.wantedFrequency : 0;
  // The type of a filter that is off makes no difference, so changing it then asks for nothing.
  if (wantedFrequency == filter.frequency && (wantedFrequency == 0 || filter.wantedType == filter.type) &&
      filter.logFrequency.IsResting())
    return false;
  const double target = std::log2(std::max(wantedFrequency, 1.0));
  // From 100 Hz, 400 Hz is exactly 2 octaves away and glides; 500 Hz is about 2.3 away and fades.
  const bool glides = wantedFrequency > 0 && filter.frequency > 0 && filter.wantedType == filter.type &&
                      std::abs(target - std::log2(filter.frequency)) <= FarthestGlide;
  if (glides) {
    // The old taps are saved before the design below replaces them; the way of this tick starts
    // there.
    for (int i = 0; i < filter.bank.count; i++) filter.origin[i] = filter.bank.filters[i].taps;
    const double next = filter.logFrequency.Advance(target, ticks);
    // At the end the wanted value itself is used, as exp2 of a logarithm might miss it by
    // rounding, and the comparison above would then not find the filter at rest.
    DesignPassFilter(filter, filter.logFrequency.IsResting() ? wantedFrequency : std::exp2(next), isLowPass);
    filter.isMoving = true;
    return true;
  }
  const int stage = isLowPass ? LowPassStage : HighPassStage;
  // The change waits until the running fade is over; true asks for another try.
  if (fades.IsFading(stage)) return true;
  bool isHeard = false;
  for (int c = 0; c < GetChannelCount(); c++) {
    auto& states = isLowPass ? channels[c].lowPass : channels[c].highPass;
    isHeard |= filter.bank.count > 0 ? fades.Start(stage, c, filter.bank.Sections(), states) : FadeIn(stage, c);
    states = {};
  }
  filter.type = filter.wantedType;
  filter.logFrequency.Jump(target);
  DesignPassFilter(filter, wantedFrequency, isLowPass);
  filter.isNew = isHeard;
  return true;
}

// Clears one channel's states but keeps all designs. The whole fade is stopped for every channel.
void ZDynamicEqProcessor::ResetChannel(int channel) {
  lanes.Finish();
  fades.StopChannel(channel);
  wholeFade.Stop();
  ChannelState& state = channels[channel];
  state.highPass = state.lowPass = {};
  if (highPass.bank.count > 0) FadeIn(HighPassStage, channel);
  if (lowPass.bank.count > 0) FadeIn(LowPassStage, channel);
  for (int i = 0; i < RecordCount; i++) {
    if (!isUsed[i]) continue;
    BandState& band = state.bands[i];
    band.isNew = records[i].ActsOn(channel, GetChannelCount()) && FadeIn(i, channel);
    band.filter = {};
    band.ResetDetector(records[i].dynamics);
  }
}

// Collects a channel's sections from `wanted`, designed separately from the running filters. A
// soloed band is added for any channel, whatever its left and right switches say.
void ZDynamicEqProcessor::GetResponse(int channel, std::vector<Filter>& sections) const {
  sections.clear();
  const auto add = [&](std::span<const Filter> more) { sections.insert(sections.end(), more.begin(), more.end()); };
  // The filters may still be on their way, or wait for blocks: what is drawn is where they go.
  for (int band = 0; band < BandCount; band++) {
    const BandSettings& next = wanted[band];
    if (!next.IsAudible() || !(next.alone || ActsOn(next.left, next.right, channel, GetChannelCount()))) continue;
    HarmonicSeries series = next.GetSeries();
    do {
      if (!series.IsOn()) continue;
      FilterChain filter;
      next.BuildFilter(filter, series);
      const int index = band * RecordsPerBand + series.index;
      if (next.HasGain() && !next.alone && series.dynamics != 0) {
        const bool moves = isPlaying && channel < GetChannelCount() && isUsed[index] && records[index].isDynamic;
        // The movement is the gain reached less the record's static gain, added to the wanted
        // static gain: with 5 dB wanted, 3 dB in the record and -1 dB reached, the result is 5 - 4
        // = 1 dB.
        filter.SetGain(series.gain + (moves ? channels[channel].bands[index].gain - records[index].gain : 0));
      }
      add(filter.Sections());
    } while (!next.alone && series.Next(next.sampleRate / 2));
  }
  for (auto [filter, isLowPass] : {std::pair(&highPass, false), std::pair(&lowPass, true)}) {
    PassFilterBank bank;
    if (filter->wantedFrequency <= 0) continue;
    if (isLowPass)
      DesignLowPass(bank, filter->wantedFrequency, sampleRate, static_cast<LowPassType>(filter->wantedType));
    else
      DesignHighPass(bank, filter->wantedFrequency, sampleRate, static_cast<HighPassType>(filter->wantedType));
    add(bank.Sections());
  }
}
