// Signal flow: the pass filters, then the bands in order. Adjacent static bands run as one biquad cascade, adjacent
// dynamic bands in SIMD lanes, the rest one by one. A pipeline at the end of the chain stays filled from one sub-block
// to the next.

#include <algorithm>
#include <cmath>
#include <numbers>

#include "dsp/math/sanitize.h"
#include "dsp/math/vector_ops.h"
#include "product/band_lanes.h"
#include "product/dynamic_eq.h"

using namespace ZAudioFilters;

namespace {

/// The level that a filter of this frequency takes for the one before these samples, when it begins with them. A sound
/// that is slower than the filter stood nearly where it now is. One sample of a faster sound would be a constant level
/// that ends now: an overshoot where bands lift the bass.
float GetSoundBefore(const float* samples, int frames, double frequency, double sampleRate) {
  // A sine's steps from sample to sample are the larger, the higher it is.
  const double octaveBelow = std::min(frequency / 2, sampleRate / 8);
  // For a sine, the largest step between samples is 2 * sin(pi * f / rate) times its peak. A 100
  // Hz filter at 48 kHz is tested with 50 Hz, which gives about 0.0065. From a quarter of the rate
  // upwards, the limit of rate / 8 holds the threshold at about 0.77.
  const double largestStep = 2 * std::sin(std::numbers::pi * octaveBelow / sampleRate);
  double power = 0, powerOfSteps = 0;
  // The loop starts at 1 because a step needs the sample before it. With a single frame both sums
  // stay 0, and so they do in silence.
  for (int i = 1; i < frames; i++) {
    const double sample = samples[i], step = sample - samples[i - 1];
    power += sample * sample;
    powerOfSteps += step * step;
  }
  // Both sides are sums of squares, so the threshold is squared and no root is needed. The
  // comparison is strict: with both sums at 0 the answer is 0, not the first sample.
  return powerOfSteps < largestStep * largestStep * power ? samples[0] : 0;
}

}  // namespace

// Cuts the call into pieces, runs each through ProcessPiece in place, and keeps count of the
// frames that the block still has to bring. The caller holds the equalizer's lock.
void ZDynamicEqProcessor::ProcessBands(const float* const* sideChain, float* const* outputs, int frames) {
  if (channels.empty() || frames == 0) return;
  BeginPlaying();
  // Switching the bands on or off is treated as a change of form for each of them. Setting
  // isSettling makes the loop below begin ticks, in which StartTick carries the change out.
  if (bandsOn != ranBands) {
    ranBands = bandsOn;
    for (BandGlide& glide : glides) glide.Follow(BandChange::Form);
    isSettling = true;
  }
  // `metered` is a record index, that of the band's first record. A meterBand of -1 gives a
  // negative product, which stands for none.
  if (metered != meterBand * RecordsPerBand) Arrange();
  // An idle equalizer leaves the samples as they are, but the frames still count as arrived.
  // Otherwise a later call within the same block would expect too many more.
  if (IsIdle()) {
    framesToCome = std::max(framesToCome - frames, 0);
    return;
  }
  framesOfCall = frames;
  // Without BeginBlock, or after a count that was too small, the block is at least as long as this
  // call.
  framesToCome = std::max(framesToCome, frames);
  float* piece[MaximumChannels] = {};
  const float* sidePiece[MaximumChannels] = {};
  for (int done = 0, count; done < frames; done += count) {
    // A new tick has to begin before `count` is computed, since the piece must end with the tick
    // at the latest. With 48 of 64 frames done, for example, the next piece has at most 16.
    if (isSettling && tick.done >= tick.length) StartTick();
    count = std::min({frames - done, BlockSize, isSettling ? tick.length - tick.done : BlockSize});
    const bool needsSides = (hearsSideChain || staticMeter.HearsSideChain()) && sideChain;
    for (int c = 0; c < GetChannelCount(); c++) piece[c] = outputs[c] + done;
    // A single processed channel can still listen to a stereo side-chain. So `sideChain`, where it
    // is used, needs two entries even then; the second may be null.
    for (int c = 0; c < std::max(GetChannelCount(), 2); c++) {
      sidePiece[c] = needsSides && sideChain[c] ? sideChain[c] + done : nullptr;
      // A piece with samples beyond LoudestSample is handled like a missing side-chain, so it
      // cannot drive the detectors. The next piece is tested afresh.
      if (sidePiece[c] && !vec::isWithin(sidePiece[c], vec::LoudestSample, count)) sidePiece[c] = nullptr;
    }
    ProcessPiece(sidePiece, piece, count);
    tick.done += count;
    framesToCome -= count;
  }
  // Output may lag behind only if the next call is sure to push it out. When this call was no
  // longer than the pipeline's lag, the pipeline is emptied now.
  if (!MayWait(static_cast<int>(lanes.GetBands().size()))) lanes.Finish();
}

// Does its work once for each sound, with the first block after isPlaying was cleared. Nothing has
// been heard by then, so waiting settings jump, and the monitor is taken over at full volume
// without a ramp.
void ZDynamicEqProcessor::BeginPlaying() {
  if (isPlaying) return;
  if (isSettling || bandsOn != ranBands) JumpToSettings();
  isPlaying = true;
  playedMonitor = monitored;
  monitorVolume = 1;
}

// Chooses the path for one piece: joined filters as a rule, one by one during fades. A monitored
// detector replaces the bands, and the switching ramp goes over the result.
void ZDynamicEqProcessor::ProcessPiece(const float* const* sideChain, float* const* outputs, int frames) {
  const bool isMonitoring = IsMonitoring();
  // With 0 records to run, the bands fall silent while monitoring, but the pass filters still run,
  // so that the detector hears their output.
  const int end = isMonitoring ? 0 : activeCount.Get();  // of the records that run
  // This comes first because the filters work in place: afterwards the input of the equalizer
  // would be gone from `outputs`.
  if (!isMonitoring) MeterStaticBand(sideChain, outputs, frames);
  const bool isSwitching = IsSwitchingMonitor();
  const bool isFading = fades.IsActive() || wholeFade.IsActive();
  // The samples that the pipeline still holds belong to earlier outputs. They are completed before
  // another path takes over, or when the new outputs do not continue the old ones.
  if (isMonitoring || isSwitching || isFading || !lanes.CanContinue(outputs[0], outputs[1], frames)) lanes.Finish();
  const auto runOneByOne = [&] { ProcessOneByOne(sideChain, outputs, frames, end); };
  if (wholeFade.IsActive())
    wholeFade.Process(outputs, frames, runOneByOne);
  else if (isFading)
    runOneByOne();
  else
    ProcessJoined(sideChain, outputs, frames, end);
  if (isMonitoring) {
    // RestBands reads the sound from `outputs`, so it has to go before Monitor, which overwrites
    // that with the detector's signal.
    RestBands(outputs, frames);
    Monitor(playedMonitor, GetDetectorSource(playedMonitor, sideChain, outputs), outputs, frames);
  }
  if (isSwitching) {
    // ProcessJoined may just have left a pipeline filled. Its output must be complete before the
    // volume is applied, or late samples would miss the ramp.
    lanes.Finish();
    SwitchMonitor(outputs, frames);
  }
}

void ZDynamicEqProcessor::RestBands(const float* const* samples, int frames) {
  for (int i = 0; i < activeCount; i++) {
    const int index = active[i];
    BandRecord& record = records[index];
    const std::span<const Filter> sections = record.filter.Sections();
    if (record.isMoving && !record.isDynamic) {
      // The states are carried over to the filter's present taps. Then these become the origin
      // too, so that another piece of the same tick does not carry the states over again.
      for (ChannelState& channel : channels) Arrive(sections, record.origin.taps, channel.bands[index].filter);
      std::ranges::transform(sections, record.origin.taps.begin(), &Filter::taps);
    }
    BeginNewStates(index, samples, frames);
  }
}

void ZDynamicEqProcessor::MeterStaticBand(const float* const* sideChain, const float* const* inputs, int frames) {
  // A dynamic band reports its level itself as it runs, so measuring it here would feed the meters
  // twice. The range check covers any number that meterBand may be set to.
  if (metered < 0 || metered >= RecordCount || (isUsed[metered] && records[metered].isDynamic))
    return staticMeter.Reset();
  const int band = metered / RecordsPerBand;
  std::array<double, StaticBandMeter::MaximumChannels> levels;
  const int count = staticMeter.Measure(*this, band, inputs, sideChain, GetChannelCount(), frames, levels);
  // A single level is shown on both meters, 0 and 1; several go to one channel each. The gain
  // range reported after that is 0 to 0, since a static band adds no dynamic gain.
  for (int c = 0; c < count; c++) ReportLevel(c, count == 1 ? 1 : c, levels[c], frames);
  ReportGain(0, 1, 0, 0, frames);
}

/// The equalizer's sound and that of a detector have nothing in common: the one goes before the other comes.
void ZDynamicEqProcessor::SwitchMonitor(float* const* outputs, int frames) {
  // A full ramp takes 5 ms, which is 240 frames at 48 kHz. A piece of 60 frames then moves the
  // volume by a quarter.
  const auto step = static_cast<float>(1 / (0.005 * sampleRate));
  const float last = monitorVolume;
  const bool isLeaving = playedMonitor != monitored;
  // If `monitored` returns to what is played during the fall, the volume rises again from where it
  // is. The lower limit makes it exactly 0, which the test at the end relies on.
  monitorVolume = isLeaving ? std::max(last - step * frames, 0.0f) : std::min(last + step * frames, 1.0f);
  for (int c = 0; c < GetChannelCount(); c++)
    for (int i = 0; i < frames; i++) {
      const float volume = std::clamp(last + (isLeaving ? -step : step) * static_cast<float>(i + 1), 0.0f, 1.0f);
      // This curve is flat at both ends, so that the ramp begins and ends without a kink: 0.25
      // becomes about 0.16, and 0.5 stays 0.5. Only the linear value is kept from piece to piece.
      outputs[c][i] *= volume * volume * (3 - 2 * volume);
    }
  // The source changes only in silence. From the next piece on the two are equal, and the volume
  // rises.
  if (monitorVolume == 0) playedMonitor = monitored;
}

void ZDynamicEqProcessor::ProcessJoined(const float* const* sideChain, float* const* outputs, int frames, int end) {
  // Each call of ProcessFixed stops at a dynamic record or at the end, so the loop always starts
  // at a dynamic one. With static, dynamic, dynamic, static it returns 1; lanes may take positions
  // 1 and 2, and the next call runs position 3.
  int next = ProcessFixed(-1, end, outputs, frames);
  while (next < end) {
    int last = next + laneCounts[next];
    if (IsWorthwhile(next, last, frames)) {
      ProcessLanes(next, last, outputs, frames);
    } else {
      // Only one record runs alone here. The one after it is looked at anew, with its own lane
      // count.
      last = next + 1;
      ProcessDynamic(active[next], GetDetectorSource(active[next], sideChain, outputs), outputs, frames);
    }
    next = ProcessFixed(last, end, outputs, frames);
  }
}

void ZDynamicEqProcessor::ProcessPassFilter(int stage, PassFilter& filter, PassFilterStates ChannelState::*states,
                                            float* const* outputs, int frames) {
  // An empty bank still has work to do while the filter it had before fades out.
  if (filter.bank.count == 0 && !fades.IsFading(stage)) return;
  // The flag is shared by all channels, so it is taken once, before the loop over them. Cleared
  // inside, it would let only the first channel's states begin properly.
  const bool isNew = std::exchange(filter.isNew, false);
  fades.Process(stage, outputs, frames, [&] {
    for (int c = 0; c < GetChannelCount(); c++) {
      if (isNew)
        BeginFilter(filter.bank.Sections(), (channels[c].*states).data(),
                    GetSoundBefore(outputs[c], frames, filter.frequency, sampleRate));
      joined.Begin(outputs + c, 1, frames, filter.isMoving ? &tick : nullptr);
      joined.Add(filter.bank.Sections(), {(channels[c].*states).data()}, GetOrigin(filter));
      joined.Run();
    }
  });
}

// Sets up the states marked as new, once for each channel, from the sound that reaches the filter.
// It must run before the filter processes these same samples.
void ZDynamicEqProcessor::BeginNewStates(int index, const float* const* samples, int frames) {
  const BandRecord& record = records[index];
  for (int c = 0; c < GetChannelCount(); c++) {
    BandState& state = channels[c].bands[index];
    if (!std::exchange(state.isNew, false)) continue;
    FilterChain& filter = replaced[0];
    // The copy in `replaced` serves as scratch space: a dynamic band has its own gain in each
    // channel, and the record's filter must not take on any of them.
    filter = record.filter;
    if (record.isDynamic) filter.SetGain(state.gain);
    // Copies that swing begin time and again: all in one way, since a change of that clicks.
    const bool isSwinging = settings[index / RecordsPerBand].harmonics.depth != 0 && !wholeFade.IsActive();
    BeginFilter(filter.Sections(), state.filter.data(),
                isSwinging ? samples[c][0] : GetSoundBefore(samples[c], frames, record.frequency, sampleRate));
    if (record.isDynamic) state.StartMoving(filter);
  }
}

// Visits all stages in their fixed order, including records that have ended but still fade out.
// ProcessPiece uses it while any fade is active.
void ZDynamicEqProcessor::ProcessOneByOne(const float* const* sideChain, float* const* outputs, int frames, int end) {
  ProcessPassFilter(HighPassStage, highPass, &ChannelState::highPass, outputs, frames);
  ProcessPassFilter(LowPassStage, lowPass, &ChannelState::lowPass, outputs, frames);
  int next = 0;  // in `active`
  // Also those that are gone, as long as they fade.
  const auto runRecord = [&](int index) {
    // Indexes are visited in ascending order, and `next` moves on only at a match. That needs
    // `active` to be sorted, or records would be skipped.
    const bool runs = next < end && active[next] == index;
    if (!runs && !fades.IsFading(index)) return;
    fades.Process(index, outputs, frames, [&] {
      // For a record that is gone there is no new filter to run; only the fade of its old one is
      // heard.
      if (!runs) return;
      BeginNewStates(index, outputs, frames);
      if (records[index].isDynamic)
        ProcessDynamic(index, GetDetectorSource(index, sideChain, outputs), outputs, frames);
      else
        ProcessFixed(next, next + 1, outputs, frames);
    });
    next += runs;
  };
  // A detector that is monitored would hear the fades.
  for (int first = 0; first < RecordCount && !IsMonitoring(); first += RecordsPerBand) {
    const int last = first + RecordsPerBand - 1;
    fades.ProcessShared(first, last, outputs, frames, [&] {
      for (int i = first; i <= last; i++) runRecord(i);
    });
  }
  // Time moves on once, after all stages have used the same position of the fades for this piece.
  fades.Advance(frames);
}

void ZDynamicEqProcessor::BeginFilter(std::span<const Filter> sections, FilterState* states, float firstSample) {
  double x = firstSample;
  // The sections form a cascade: what BeginSection returns for one is the level at which the next
  // begins.
  for (const Filter& section : sections) x = BeginSection(section, *states++, x);
}

std::span<const BandLanes::Lane> ZDynamicEqProcessor::GetLanes(int first, int last, LaneArray& bands) {
  // Needs two channels, and no more records than LaneArray holds. The span that is returned points
  // into `bands`, which must outlive it.
  for (int i = first; i < last; i++)
    bands[i - first] = {&records[active[i]], &channels[0].bands[active[i]], &channels[1].bands[active[i]]};
  return {bands.data(), size_t(last - first)};
}

bool ZDynamicEqProcessor::IsWorthwhile(int first, int last, int frames) const {
  const int bands = last - first;
  // A pipeline that already runs goes on whatever its length, since the cost of filling it has
  // been paid.
  if (bands == 0 || lanes.IsRunning()) return bands > 0;
  // The cost of filling and emptying is spread over all frames until the pipeline must end: this
  // piece, the rest of the block, or the call if it may not wait beyond that.
  const int framesToRun = !DoLanesLast(first, frames) ? frames : MayWait(bands) ? framesToCome : framesOfCall;
  return BandLanes::IsWorthwhile(bands, framesToRun);
}

void ZDynamicEqProcessor::ProcessLanes(int first, int last, float* const* outputs, int frames) {
  if (!lanes.IsRunning()) {
    LaneArray bands;
    lanes.Start(GetLanes(first, last, bands));
  }
  lanes.Continue(outputs[0], outputs[1], frames);
  // framesToCome still includes this piece here, so a pipeline that may last is finished with the
  // last piece of the block.
  if (!DoLanesLast(first, frames)) lanes.Finish();
  MeterLanes(frames);
}

/// As MoveGain does for bands that run alone.
void ZDynamicEqProcessor::MeterLanes(int frames) {
  const std::optional<BandLanes::Levels> levels = lanes.TakeLevels();
  if (!levels) return;
  const BandDynamics& dynamics = records[metered].dynamics;
  ReportLevel(0, 1, levels->highest * dynamics.levelGain, frames);
  // Two levels are enough for the range of gains. Their order can turn round, as a louder sound
  // may mean a lower gain, hence the minimum and maximum below.
  float gains[] = {levels->lowest, levels->highest};
  dynamics.LevelsToGains(gains, 2);
  ReportGain(0, 1, std::min(gains[0], gains[1]), std::max(gains[0], gains[1]), frames);
}

void ZDynamicEqProcessor::FinishBlock() {
  lanes.Finish();
  // Forgets a remainder when the host sent less than it announced, so that the next block does not
  // count on those frames.
  framesToCome = 0;
}

/// Runs the static records from `first` up to the next dynamic one, whose position is returned. Position -1 stands for
/// the pass filters.
int ZDynamicEqProcessor::ProcessFixed(int first, int end, float* const* outputs, int frames) {
  int next = std::max(first, 0);
  while (next < end && !records[active[next]].isDynamic) next++;
  // Nothing to do if the record at `first` is dynamic or the end is reached. From -1, `next`
  // cannot equal `first`, so that case is tested by itself: no static record in front and no pass
  // filter either.
  if (next == first || (next == 0 && highPass.bank.count + lowPass.bank.count == 0)) return next;
  bool isMoving = first < 0 && (highPass.isMoving || lowPass.isMoving);
  bool isForBothSides = true;
  for (int i = std::max(first, 0); i < next; i++) {
    const BandRecord& record = records[active[i]];
    isMoving |= record.isMoving;
    isForBothSides &= record.left == record.right;
  }
  for (int c = 0, count; c < GetChannelCount(); c += count) {
    // Two channels share a run only if every record here treats both sides alike. Three channels
    // then run as 0 with 1, and 2 alone; a single one-sided record makes all of them run singly.
    count = isForBothSides ? std::min(GetChannelCount() - c, 2) : 1;
    ChannelState &left = channels[c], &right = channels[c + count - 1];
    joined.Begin(outputs + c, count, frames, isMoving ? &tick : nullptr);
    if (first < 0) {
      joined.Add(highPass.bank.Sections(), {left.highPass.data(), right.highPass.data()}, GetOrigin(highPass));
      joined.Add(lowPass.bank.Sections(), {left.lowPass.data(), right.lowPass.data()}, GetOrigin(lowPass));
    }
    for (int i = std::max(first, 0); i < next; i++) {
      const int index = active[i];
      const BandRecord& record = records[index];
      // A record that stands still gets no origin even when others in the run move, so that only
      // those that move are interpolated over the tick.
      if (record.ActsOn(c, GetChannelCount()))
        joined.Add(record.filter.Sections(), {left.bands[index].filter.data(), right.bands[index].filter.data()},
                   record.isMoving ? record.origin.taps.data() : nullptr);
    }
    joined.Run();
  }
  return next;
}

void ZDynamicEqProcessor::Detect(int index, const float* const* sources, float* const* destinations, int count,
                                 int frames) {
  BandState* states[MaximumChannels];
  // A side-chain can have more channels than are processed. The detector of the additional one
  // keeps its state in otherSide.
  for (int c = 0; c < count; c++) states[c] = c < GetChannelCount() ? &channels[c].bands[index] : &otherSide[index];
  BandState::Detect(records[index].dynamics, {states, size_t(count)}, sources, destinations, frames);
}

void ZDynamicEqProcessor::Monitor(int index, const float* const* source, float* const* outputs, int frames) {
  float loudest = 0;
  // The detector writes straight into `outputs`, which may also be its source. From here on the
  // equalizer's sound is gone, and the peak is that of the detector.
  Detect(index, source, outputs, GetChannelCount(), frames);
  for (int c = 0; c < GetChannelCount(); c++) loudest = std::max(loudest, vec::maxAbs(outputs[c], frames));
  if (IsMetered(index)) ReportLevel(0, 1, loudest, frames);
}

void ZDynamicEqProcessor::ProcessDynamic(int index, const float* const* source, float* const* outputs, int frames) {
  BandRecord& record = records[index];
  // Follow prepares the motion that MoveGain reads, and Advance uses up the frames afterwards. The
  // other way round, this piece would be filtered with the position of the next.
  record.motion.Follow(record, frames);
  MoveGains(index, source, outputs, frames);
  record.motion.Advance(record, frames);
  record.settling = std::max(record.settling - frames, 0);
}

void ZDynamicEqProcessor::MoveGains(int index, const float* const* source, float* const* outputs, int frames) {
  const BandRecord& record = records[index];
  const int count = GetChannelCount();
  if (!record.left && !record.right) return;

  // One processed channel still hears both sides of a side-chain.
  const int heard = count == 1 && source != outputs && source[1] ? 2 : count;
  float* detected[MaximumChannels]{};
  for (int c = 0; c < heard; c++) detected[c] = buffers.detected[c];
  Detect(index, source, detected, heard, frames);
  // Powers, not amplitudes, are what JoinPowers and LinkPowers combine into one level for the
  // follower.
  for (int c = 0; c < heard; c++) vec::square(detected[c], detected[c], frames);
  if (record.dynamics.HasSharedLevel(count)) {
    BandDynamics::JoinPowers(buffers.detected, heard, buffers.gains, frames);
    // A stereo band on one side still follows the joined level of both, but only its own channel
    // is filtered: 1 for the right, 0 for the left.
    const bool isOneSided = count == 2 && record.left != record.right;
    MoveGain(index, isOneSided && record.right ? 1 : 0, isOneSided ? 1 : count, outputs, frames);
    return;
  }
  for (int c = 0; c < count; c++) {
    if (count == 2 && !record.ActsOn(c, count)) continue;  // with more channels the gain is for all of them
    record.dynamics.LinkPowers(buffers.detected, count, c, buffers.gains, frames);
    MoveGain(index, c, 1, outputs, frames);
  }
}

/// Turns the detector level in the gain buffer into a gain curve, and filters `count` channels with it.
void ZDynamicEqProcessor::MoveGain(int index, int first, int count, float* const* outputs, int frames) {
  BandRecord& record = records[index];
  BandDynamics& dynamics = record.dynamics;
  float* const gains = buffers.gains;
  // One level for all channels is that of the first.
  const bool isShared = dynamics.HasSharedLevel(GetChannelCount());
  // After a change the gain comes from where it was.
  const int left = record.motion.left;
  BandState& heard = channels[isShared ? 0 : first].bands[index];
  // Read before the loop further down stores the new gain, since the distance is measured from the
  // last one.
  const float distance = left > 0 ? record.GetGainDistance(heard) : 0;
  const double levelBefore = heard.follower.Level;
  dynamics.follower.Process(heard.follower, gains, frames);
  // Shortly after a change the level may rise but not fall below where it stood before this piece.
  // The follower is lifted as well, or the next piece would start from the lower value.
  if (record.settling > 0) {
    vec::raiseBelow(gains, static_cast<float>(levelBefore), frames);
    heard.follower.Level = std::max(heard.follower.Level, levelBefore);
  }
  const bool isMetered = IsMetered(index);
  const int firstMeter = isShared ? 0 : first, lastMeter = isShared ? 1 : first;
  // The level must be reported now, because LevelsToGains turns the same buffer into gains.
  // levelGain scales only what the meter shows.
  if (isMetered) ReportLevel(firstMeter, lastMeter, vec::maxAbs(gains, frames) * dynamics.levelGain, frames);
  dynamics.LevelsToGains(gains, frames);
  if (isMetered)
    ReportGain(firstMeter, lastMeter, vec::minimumAt(gains, frames).value, vec::maximumAt(gains, frames).value, frames);
  // The dynamic gain comes on top of the band's set gain. The meter has been fed before this, so
  // it shows the dynamic part alone.
  vec::addConstant(gains, static_cast<float>(record.gain), frames);
  if (distance != 0)
    for (int i = 0; i < frames; i++) gains[i] += distance * (1 - static_cast<float>(i + 1) / static_cast<float>(left));

  FilterState* states[MaximumChannels];
  for (int i = 0; i < count; i++) {
    BandState& state = channels[first + i].bands[index];
    states[i] = state.filter.data();
    // The last gain is where the next piece goes on from, and what a new state or a change of the
    // filter starts with.
    state.gain = gains[frames - 1];
  }
  if (isShared) channels[0].bands[index].gain = gains[frames - 1];  // also of a band that is on the right only
  ProcessChainSections(record.filter.Sections(), record.filter.Shares(),
                       {record.motion.tunings, record.motion.shares, record.motion.isRetuning ? left : 0},
                       {states, size_t(count)}, outputs + first, gains, frames);
}

void ZDynamicEqProcessor::ReportLevel(int first, int last, double level, int frames) {
  const int base = meterChannelBase;
  // Channels become meter slots by subtracting the base, and those outside the shown range are
  // dropped. With a base of 2, channel 3 feeds slot 1, while channels 0 to 1 feed none.
  for (int slot = std::max(first - base, 0); slot <= last - base && slot < meterChannelCount; slot++)
    bandLevel.AddPeak(slot, level, frames);
}

void ZDynamicEqProcessor::ReportGain(int first, int last, double lowest, double highest, int frames) {
  const int base = meterChannelBase;
  for (int slot = std::max(first - base, 0); slot <= last - base && slot < meterChannelCount; slot++)
    bandGain.AddGainRange(slot, lowest, highest, frames);
}
