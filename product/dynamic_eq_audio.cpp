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

/// True when most of the sound lies above a frequency below a third of the sample rate.
bool IsAbove(double frequency, const float* samples, int frames, double sampleRate) {
  // A sine's steps from sample to sample are the larger, the higher it is.
  const double largestStep = 2 * std::sin(std::numbers::pi * frequency / sampleRate);
  double power = 0, powerOfSteps = 0;
  for (int i = 1; i < frames; i++) {
    const double sample = samples[i], step = sample - samples[i - 1];
    power += sample * sample;
    powerOfSteps += step * step;
  }
  return powerOfSteps >= largestStep * largestStep * power;  // also when there is nothing to tell it from
}

/// The level that a filter of this frequency takes for the one before these samples, when it begins with them. A sound
/// that is slower than the filter stood nearly where it now is. One sample of a faster sound would be a constant level
/// that ends now: a bang where bands lift the bass.
float GetSoundBefore(const float* samples, int frames, double frequency, double sampleRate) {
  const double octaveBelow = std::min(frequency / 2, sampleRate / 8);
  return IsAbove(octaveBelow, samples, frames, sampleRate) ? 0 : samples[0];
}

/// True when these samples go on from the one before them as smoothly as they go on behind the first one, which may be
/// an impulse. A constant level, as the step that a response is measured with, goes on from nothing.
bool GoesOnFrom(double before, const float* samples, int frames) {
  const auto bend = [](double a, double b, double c) { return std::abs(a - 2 * b + c); };
  double largestBend = 0;
  for (int i = 3; i < frames; i++)
    largestBend = std::max(largestBend, bend(samples[i - 2], samples[i - 1], samples[i]));
  return frames > 3 && bend(before, samples[0], samples[1]) < 2 * largestBend;
}

/// True when down-sampling may remove most of the sound: then its level tells nothing of how loud the output is.
bool IsUltrasound(const float* samples, int frames, double sampleRate) {
  constexpr double HighestSound = 20000;  // Hz
  return sampleRate >= 3 * HighestSound && IsAbove(HighestSound, samples, frames, sampleRate);
}

}  // namespace

void ZDynamicEqProcessor::ProcessBands(const float* const* sideChain, float* const* outputs, int frames) {
  if (channels.empty() || frames == 0) return;
  if (beginsFile && !isPlaying) wakesGuards = false;
  const bool beginsWithinSound = !isPlaying && wakesGuards;
  BeginPlaying();
  if (bandsOn != ranBands) {
    ranBands = bandsOn;
    for (BandGlide& glide : glides) glide.Follow(BandChange::Form);
    isSettling = true;
  }
  if (metered != meterBand * RecordsPerBand) Arrange();
  if (beginsWithinSound) JoinSound(outputs, frames);
  for (int c = 0; c < GetChannelCount(); c++) lastInputs[c] = outputs[c][frames - 1];
  if (IsIdle()) {
    StopSwellGuards();
    recentLevel = 0;
    framesToCome = std::max(framesToCome - frames, 0);
    return;
  }
  framesOfCall = frames;
  framesToCome = std::max(framesToCome, frames);
  float* piece[MaximumChannels] = {};
  const float* sidePiece[MaximumChannels] = {};
  for (int done = 0, count; done < frames; done += count) {
    if (isSettling || wakesGuards) WakeGuards();
    if (isSettling && tick.done >= tick.length) StartTick();
    count = std::min({frames - done, BlockSize, isSettling ? tick.length - tick.done : BlockSize});
    const bool needsSides = (hearsSideChain || staticMeter.HearsSideChain()) && sideChain;
    for (int c = 0; c < GetChannelCount(); c++) piece[c] = outputs[c] + done;
    for (int c = 0; c < std::max(GetChannelCount(), 2); c++) {
      sidePiece[c] = needsSides && sideChain[c] ? sideChain[c] + done : nullptr;
      if (sidePiece[c] && !vec::isWithin(sidePiece[c], vec::LoudestSample, count)) sidePiece[c] = nullptr;
    }
    ProcessPiece(sidePiece, piece, count);
    tick.done += count;
    framesToCome -= count;
  }
  wakesGuards = false;
  if (std::ranges::any_of(swells, [](const Swell& swell) { return swell.lift > 0; }))
    FollowLevel(outputs, frames);
  else
    recentLevel = 0;
  if (!MayWait(static_cast<int>(lanes.GetBands().size()))) lanes.Finish();
}

void ZDynamicEqProcessor::FollowLevel(const float* const* outputs, int frames) {
  if (playedMonitor >= 0) return;  // the bands rest, and will be as loud again
  constexpr double Decay = -300;   // dB a second
  // What moves may be louder than what stands: meanwhile the level lasts, but doesn't rise.
  const double loudest = wholeGuard.IsMoving()   ? recentLevel
                         : wholeGuard.IsActive() ? wholeGuard.GetLevel()
                                                 : vec::LoudestSample;
  recentLevel *= std::pow(10, Decay / 20 * frames / sampleRate);
  for (int c = 0; c < GetChannelCount(); c++)
    if (const double level = std::min<double>(vec::maxAbs(outputs[c], frames), loudest);
        level > recentLevel && !IsUltrasound(outputs[c], frames, sampleRate))
      recentLevel = level;
}

void ZDynamicEqProcessor::BeginPlaying() {
  if (isPlaying) return;
  if (isSettling || bandsOn != ranBands) JumpToSettings();
  isPlaying = true;
  if (wakesGuards) WakeGuardsAnew();
  playedMonitor = monitored;
  monitorVolume = 1;
}

void ZDynamicEqProcessor::JoinSound(const float* const* samples, int frames) {
  for (int c = 0; c < GetChannelCount(); c++) {
    if (!GoesOnFrom(lastInputs[c], samples[c], std::min(frames, BlockSize))) continue;
    joinsSound = true;
    for (int i = 0; i < activeCount; i++) {
      const int index = active[i];
      // A low slope lifts far what stands still, and little of what comes.
      channels[c].bands[index].isNew = !IsLowSlope(index) && records[index].ActsOn(c, GetChannelCount());
    }
  }
}

int ZDynamicEqProcessor::ExpectMovement() {
  wakesGuards = true;
  return WakeSwellGuards();
}

void ZDynamicEqProcessor::WakeGuards() {
  if (lastLowSlope >= 0) rumbleGuard.Wake();
  isWaitingForLevel = WakeSwellGuards() > 0;
}

void ZDynamicEqProcessor::WakeGuardsAnew() {
  if (lastLowSlope >= 0) rumbleGuard.Wake(recentLevel);
  WakeSwellGuards(true);
}

int ZDynamicEqProcessor::WakeSwellGuards(bool isNew) {
  constexpr double FarthestTogether = 48;  // dB
  int timeToHear = 0;
  double lift = 0;
  for (int band = 0; band < BandCount; band++) {
    const Swell &now = swells[band], &next = nextSwells[band];
    lift += std::max(now.lift, next.lift);
    if (!now.isFar && !next.isFar) continue;
    // New filters tell nothing yet of how loud the band was.
    bandGuards[band].Wake(isNew || wholeFade.IsActive() ? recentLevel : 0);
    timeToHear = std::max(timeToHear, bandGuards[band].GetTimeToHear());
  }
  wholeGuard.SetTraceSeconds(std::ranges::max(traceSeconds));
  // New filters hear the first sample as a step, which holds far more of all frequencies than a movement.
  const bool mayBang = lift > (isNew ? 0 : FarthestTogether);
  // From a movement on, guarded bands run one by one, and what each of them rounds may be lifted above the sound. So
  // the level is that of before, if it is known.
  if (mayBang && (isNew || (recentLevel > 0 && !wholeGuard.IsActive())))
    wholeGuard.Begin(recentLevel);
  else if (mayBang)
    wholeGuard.Wake();
  return std::max(timeToHear, wholeGuard.GetTimeToHear());
}

void ZDynamicEqProcessor::ProcessPiece(const float* const* sideChain, float* const* outputs, int frames) {
  dynamicsGuard.BeginPiece();
  const bool isMonitoring = playedMonitor >= 0;
  const int end = isMonitoring ? 0 : activeCount.Get();  // of the records that run
  if (!isMonitoring) MeterStaticBand(sideChain, outputs, frames);
  const bool isSwitching = IsSwitchingMonitor();
  const bool runsOneByOne = fades.IsActive() || wholeFade.IsActive() || rumbleGuard.IsActive() ||
                            wholeGuard.IsActive() || joinsSound ||
                            std::ranges::any_of(bandGuards, &SwellGuard::IsActive);
  if (isMonitoring || isSwitching || runsOneByOne || !lanes.CanContinue(outputs[0], outputs[1], frames)) lanes.Finish();
  const auto runOneByOne = [&] { ProcessOneByOne(sideChain, outputs, frames, end); };
  const auto runWithOldSound = [&] {
    if (wholeFade.IsActive())
      wholeFade.Process(outputs, frames, runOneByOne);
    else
      runOneByOne();
  };
  if (wholeGuard.IsActive()) {
    wholeGuard.Process(outputs, frames, guardedParts, [&] {
      runWithOldSound();
      HearBandGuards();
      guardedParts.Begin(frames);
    });
    guardedParts.Take(outputs, frames);
  } else if (runsOneByOne) {
    runWithOldSound();
  } else {
    ProcessJoined(sideChain, outputs, frames, end);
  }
  if (isMonitoring) {
    RestBands(outputs, frames);
    Monitor(playedMonitor, GetDetectorSource(playedMonitor, sideChain, outputs), outputs, frames);
  }
  if (isSwitching) {
    lanes.Finish();
    SwitchMonitor(outputs, frames);
  }
}

void ZDynamicEqProcessor::HearBandGuards() {
  for (int c = 0; c < GetChannelCount(); c++) {
    double all = 1, opening = 1;
    for (const SwellGuard& guard : bandGuards) {
      const double part = guard.GetPart(c);
      all *= part;
      if (guard.IsOpening()) opening *= part;
    }
    wholeGuard.SetBandParts(c, all, opening);
  }
}

void ZDynamicEqProcessor::RestBands(const float* const* samples, int frames) {
  for (int i = 0; i < activeCount; i++) {
    const int index = active[i];
    BandRecord& record = records[index];
    const std::span<const Filter> sections = record.filter.Sections();
    if (record.isMoving && !record.isDynamic) {
      for (ChannelState& channel : channels) Arrive(sections, record.origin.taps, channel.bands[index].filter);
      std::ranges::transform(sections, record.origin.taps.begin(), &Filter::taps);
    }
    BeginNewStates(index, samples, frames);
  }
}

void ZDynamicEqProcessor::MeterStaticBand(const float* const* sideChain, const float* const* inputs, int frames) {
  if (metered < 0 || metered >= RecordCount || (isUsed[metered] && records[metered].isDynamic))
    return staticMeter.Reset();
  const int band = metered / RecordsPerBand;
  std::array<double, StaticBandMeter::MaximumChannels> levels;
  const int count = staticMeter.Measure(*this, band, inputs, sideChain, GetChannelCount(), frames, levels);
  for (int c = 0; c < count; c++) ReportLevel(c, count == 1 ? 1 : c, levels[c], frames);
  ReportGain(0, 1, 0, 0, frames);
}

/// The equalizer's sound and that of a detector have nothing in common: the one goes before the other comes.
void ZDynamicEqProcessor::SwitchMonitor(float* const* outputs, int frames) {
  const auto step = static_cast<float>(1 / (0.005 * sampleRate));
  const float last = monitorVolume;
  const bool isLeaving = playedMonitor != monitored;
  monitorVolume = isLeaving ? std::max(last - step * frames, 0.0f) : std::min(last + step * frames, 1.0f);
  for (int c = 0; c < GetChannelCount(); c++)
    for (int i = 0; i < frames; i++) {
      const float volume = std::clamp(last + (isLeaving ? -step : step) * static_cast<float>(i + 1), 0.0f, 1.0f);
      outputs[c][i] *= volume * volume * (3 - 2 * volume);
    }
  if (monitorVolume > 0 || playedMonitor == monitored) return;
  playedMonitor = monitored;
  WakeGuardsAnew();  // the bands have rested
}

void ZDynamicEqProcessor::ProcessJoined(const float* const* sideChain, float* const* outputs, int frames, int end) {
  int next = ProcessFixed(-1, end, outputs, frames);
  while (next < end) {
    int last = next + laneCounts[next];
    if (IsWorthwhile(next, last, frames)) {
      const bool needsGuard = NeedsGuard(active[next]);
      if (needsGuard) {
        dynamicsGuard.Join(outputs, frames);
        for (int i = next; i < last; i++) dynamicsGuard.Run(active[i], records[active[i]], frames);
      }
      ProcessLanes(next, last, outputs, frames);
      if (needsGuard) dynamicsGuard.Leave(outputs, frames);
    } else {
      last = next + 1;
      ProcessDynamic(active[next], GetDetectorSource(active[next], sideChain, outputs), outputs, frames);
    }
    next = ProcessFixed(last, end, outputs, frames);
  }
  LimitDynamics(outputs, frames);
}

void ZDynamicEqProcessor::ProcessPassFilter(int stage, PassFilter& filter, PassFilterStates ChannelState::*states,
                                            float* const* outputs, int frames) {
  if (filter.bank.count == 0 && !fades.IsFading(stage)) return;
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

void ZDynamicEqProcessor::BeginNewStates(int index, const float* const* samples, int frames) {
  const BandRecord& record = records[index];
  for (int c = 0; c < GetChannelCount(); c++) {
    BandState& state = channels[c].bands[index];
    if (!std::exchange(state.isNew, false)) continue;
    FilterChain& filter = replaced[0];
    filter = record.filter;
    if (record.isDynamic) filter.SetGain(state.gain);
    // Copies that swing begin time and again: all in one way, since a change of that clicks.
    const bool isSwinging =
        settings[index / RecordsPerBand].harmonics.depth != 0 && !joinsSound && !wholeFade.IsActive();
    BeginFilter(filter.Sections(), state.filter.data(),
                isSwinging ? samples[c][0] : GetSoundBefore(samples[c], frames, record.frequency, sampleRate));
    if (record.isDynamic) state.StartMoving(filter);
  }
}

Rumble ZDynamicEqProcessor::GetRumble(int band) const {
  double before = 0, all = 0;
  for (int other = 0; other < BandCount; other++) {
    const Rumble& rumble = rumbles[other];
    const double lift = rumble.grows ? HUGE_VAL : std::max(rumble.lift, 0.0);
    if (other < band) before += lift;
    all += lift;
  }
  return rumbles[band].Among(before, all);
}

void ZDynamicEqProcessor::ProcessOneByOne(const float* const* sideChain, float* const* outputs, int frames, int end) {
  // Copies can lift the rounding noise of a filter's output by hundreds of dB. So the other static filters run as one
  // cascade here too. Those before position `done` have run; -1 stands for the pass filters.
  int next = 0, done = -1;
  const auto runWaiting = [&] { done = ProcessFixed(done, next, outputs, frames); };
  if (fades.IsFading(HighPassStage, LowPassStage) || highPass.isNew || lowPass.isNew) {
    ProcessPassFilter(HighPassStage, highPass, &ChannelState::highPass, outputs, frames);
    ProcessPassFilter(LowPassStage, lowPass, &ChannelState::lowPass, outputs, frames);
    done = 0;
  }
  // Also those that are gone, as long as they fade.
  const auto runRecord = [&](int index) {
    const bool runs = next < end && active[next] == index;
    if (!runs && !fades.IsFading(index)) return;
    const auto isNew = [=](const ChannelState& channel) { return channel.bands[index].isNew; };
    if (!records[index].isDynamic && !fades.IsFading(index) && !(rumbleGuard.IsActive() && IsLowSlope(index)) &&
        std::ranges::none_of(channels, isNew)) {
      next++;
      return;
    }
    runWaiting();
    const auto run = [&] {
      if (!runs) return;
      BeginNewStates(index, outputs, frames);
      if (records[index].isDynamic)
        ProcessDynamic(index, GetDetectorSource(index, sideChain, outputs), outputs, frames);
      else
        ProcessFixed(next, next + 1, outputs, frames);
    };
    if (rumbleGuard.IsActive() && IsLowSlope(index)) {
      const int band = index / RecordsPerBand;
      rumbleGuard.Process(GetRumble(band), index, outputs, frames, [&] {
        fades.Process(index, outputs, frames, run);
        if (dynamicsGuard.IsRunning()) dynamicsGuard.Join(outputs, frames);
      });
      // The still sound keeps what the RumbleGuard takes away: else it would hold that with the other sign.
      if (dynamicsGuard.IsRunning()) dynamicsGuard.Leave(outputs, frames);
    } else {
      fades.Process(index, outputs, frames, run);
    }
    next += runs;
    done = next;
  };
  guardedParts.Begin(frames);
  for (int band = 0; band < BandCount; band++) {
    const int first = band * RecordsPerBand, last = first + RecordsPerBand - 1;
    const bool isFading = fades.IsFading(first, last);
    SwellGuard& guard = bandGuards[band];
    if (playedMonitor >= 0) {
      guard.Rest(frames);
      continue;
    }
    // With a tight limit, the guard must hear what the bands before have lifted.
    if (isFading || (next > 0 && guard.IsHolding())) runWaiting();
    const auto run = [&] {
      fades.ProcessShared(first, last, outputs, frames, [&] {
        for (int i = first; i <= last; i++) runRecord(i);
        if (isFading || guard.IsActive()) runWaiting();
      });
    };
    if (!guard.IsActive()) {
      run();
      continue;
    }
    guard.Process(outputs, frames, guardedParts, run);
  }
  runWaiting();
  LimitDynamics(outputs, frames);
  guardedParts.Take(outputs, frames);
  joinsSound = false;
  fades.Advance(frames);
  if (rumbleGuard.IsActive()) rumbleGuard.Advance(frames);
}

void ZDynamicEqProcessor::BeginFilter(std::span<const Filter> sections, FilterState* states, float firstSample) {
  double x = firstSample;
  for (const Filter& section : sections) x = BeginSection(section, *states++, x);
}

std::span<const BandLanes::Lane> ZDynamicEqProcessor::GetLanes(int first, int last, LaneArray& bands) {
  for (int i = first; i < last; i++)
    bands[i - first] = {&records[active[i]], &channels[0].bands[active[i]], &channels[1].bands[active[i]]};
  return {bands.data(), size_t(last - first)};
}

bool ZDynamicEqProcessor::IsWorthwhile(int first, int last, int frames) const {
  const int bands = last - first;
  if (bands == 0 || lanes.IsRunning()) return bands > 0;
  const int framesToRun = !DoLanesLast(first, frames) ? frames : MayWait(bands) ? framesToCome : framesOfCall;
  return BandLanes::IsWorthwhile(bands, framesToRun);
}

void ZDynamicEqProcessor::ProcessLanes(int first, int last, float* const* outputs, int frames) {
  if (!lanes.IsRunning()) {
    LaneArray bands;
    lanes.Start(GetLanes(first, last, bands));
  }
  lanes.Continue(outputs[0], outputs[1], frames);
  if (!DoLanesLast(first, frames)) lanes.Finish();
  MeterLanes(frames);
}

/// As MoveGain does for bands that run alone.
void ZDynamicEqProcessor::MeterLanes(int frames) {
  const std::optional<BandLanes::Levels> levels = lanes.TakeLevels();
  if (!levels) return;
  const BandDynamics& dynamics = records[metered].dynamics;
  ReportLevel(0, 1, levels->highest * dynamics.levelGain, frames);
  float gains[] = {levels->lowest, levels->highest};
  dynamics.LevelsToGains(gains, 2);
  ReportGain(0, 1, std::min(gains[0], gains[1]), std::max(gains[0], gains[1]), frames);
}

void ZDynamicEqProcessor::FinishBlock() {
  lanes.Finish();
  framesToCome = 0;
}

template <class GetStates>
void ZDynamicEqProcessor::RunFixed(int first, int last, float* const* samples, int frames, GetStates&& getStates) {
  bool isMoving = first < 0 && (highPass.isMoving || lowPass.isMoving);
  bool isForBothSides = true;
  for (int i = std::max(first, 0); i < last; i++) {
    const BandRecord& record = records[active[i]];
    isMoving |= record.isMoving;
    isForBothSides &= record.left == record.right;
  }
  for (int c = 0, count; c < GetChannelCount(); c += count) {
    count = isForBothSides ? std::min(GetChannelCount() - c, 2) : 1;
    joined.Begin(samples + c, count, frames, isMoving ? &tick : nullptr);
    if (first < 0) {
      ChannelState &left = channels[c], &right = channels[c + count - 1];
      joined.Add(highPass.bank.Sections(), {left.highPass.data(), right.highPass.data()}, GetOrigin(highPass));
      joined.Add(lowPass.bank.Sections(), {left.lowPass.data(), right.lowPass.data()}, GetOrigin(lowPass));
    }
    for (int i = std::max(first, 0); i < last; i++) {
      const int index = active[i];
      const BandRecord& record = records[index];
      if (record.ActsOn(c, GetChannelCount()))
        joined.Add(record.filter.Sections(), {getStates(index, c), getStates(index, c + count - 1)},
                   record.isMoving ? record.origin.taps.data() : nullptr);
    }
    joined.Run();
  }
}

/// Runs the static records from `first` up to the next dynamic one, whose position is returned. Position -1 stands for
/// the pass filters.
int ZDynamicEqProcessor::ProcessFixed(int first, int end, float* const* outputs, int frames) {
  int next = std::max(first, 0);
  while (next < end && !records[active[next]].isDynamic) next++;
  if (next == first || (next == 0 && highPass.bank.count + lowPass.bank.count == 0)) return next;
  RunFixed(first, next, outputs, frames, [&](int index, int c) { return channels[c].bands[index].filter.data(); });
  if (dynamicsGuard.IsRunning() && first <= lastGuarded) GuardFixed(first, next, outputs, frames);
  return next;
}

void ZDynamicEqProcessor::GuardFixed(int first, int last, float* const* outputs, int frames) {
  dynamicsGuard.RunStatic(
      [&](float* const* samples, auto getStates) { RunFixed(first, last, samples, frames, getStates); });
  for (int i = last - 1; i >= std::max(first, 0); i--) {
    if (!IsLowSlope(active[i])) continue;
    dynamicsGuard.Join(outputs, frames);
    return LimitLowDynamics(active[i], outputs, frames);
  }
}

void ZDynamicEqProcessor::LimitLowDynamics(int slope, float* const* outputs, int frames) {
  // What a movement leaves in the still sound must not allow a bang.
  if (rumbleGuard.IsActive()) rumbleGuard.LimitUnheard(slope, dynamicsGuard.GetStillSamples().data(), frames);
  dynamicsGuard.LimitLow(slope, records[slope], outputs, frames);
}

void ZDynamicEqProcessor::LimitDynamics(float* const* outputs, int frames) {
  if (!limitsDynamics || !dynamicsGuard.IsRunning()) return;
  dynamicsGuard.Join(outputs, frames);
  dynamicsGuard.LimitAll(outputs, frames);
}

void ZDynamicEqProcessor::Detect(int index, int channel, const float* source, float* destination, int frames) {
  BandState& state = channel < GetChannelCount() ? channels[channel].bands[index] : otherSide[index];
  state.Detect(records[index].dynamics, source, destination, frames);
}

void ZDynamicEqProcessor::Monitor(int index, const float* const* source, float* const* outputs, int frames) {
  float loudest = 0;
  for (int c = 0; c < GetChannelCount(); c++) {
    Detect(index, c, source[c], outputs[c], frames);
    loudest = std::max(loudest, vec::maxAbs(outputs[c], frames));
  }
  if (IsMetered(index)) ReportLevel(0, 1, loudest, frames);
}

void ZDynamicEqProcessor::ProcessDynamic(int index, const float* const* source, float* const* outputs, int frames) {
  BandRecord& record = records[index];
  record.motion.Follow(record, frames);
  const bool needsGuard = NeedsGuard(index);
  if (needsGuard) {
    dynamicsGuard.Join(outputs, frames);
    dynamicsGuard.Run(index, record, frames);
  }
  MoveGains(index, source, outputs, frames);
  if (IsLowSlope(index))
    LimitLowDynamics(index, outputs, frames);
  else if (needsGuard)
    dynamicsGuard.Leave(outputs, frames);
  record.motion.Advance(record, frames);
  record.settling = std::max(record.settling - frames, 0);
}

void ZDynamicEqProcessor::MoveGains(int index, const float* const* source, float* const* outputs, int frames) {
  const BandRecord& record = records[index];
  const int count = GetChannelCount();
  if (!record.left && !record.right) return;

  // One processed channel still hears both sides of a side-chain.
  const int heard = count == 1 && source != outputs && source[1] ? 2 : count;
  for (int c = 0; c < heard; c++) {
    Detect(index, c, source[c], buffers.detected[c], frames);
    vec::square(buffers.detected[c], buffers.detected[c], frames);
  }
  if (record.dynamics.HasSharedLevel(count)) {
    BandDynamics::JoinPowers(buffers.detected, heard, buffers.gains, frames);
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
  const float distance = left > 0 ? record.GetGainDistance(heard) : 0;
  const double levelBefore = heard.follower.Level;
  dynamics.follower.Process(heard.follower, gains, frames);
  if (record.settling > 0) {
    vec::raiseBelow(gains, static_cast<float>(levelBefore), frames);
    heard.follower.Level = std::max(heard.follower.Level, levelBefore);
  }
  const bool isMetered = IsMetered(index);
  const int firstMeter = isShared ? 0 : first, lastMeter = isShared ? 1 : first;
  if (isMetered) ReportLevel(firstMeter, lastMeter, vec::maxAbs(gains, frames) * dynamics.levelGain, frames);
  if (!IsLowSlope(index) && swells[index / RecordsPerBand].lift > 0)
    dynamics.RiseFromSilence(levelBefore, heard.risen, gains, frames);
  else
    heard.risen = 0;
  dynamics.LevelsToGains(gains, frames);
  if (isMetered)
    ReportGain(firstMeter, lastMeter, vec::minimumAt(gains, frames).value, vec::maximumAt(gains, frames).value, frames);
  vec::addConstant(gains, static_cast<float>(record.gain), frames);
  if (distance != 0)
    for (int i = 0; i < frames; i++) gains[i] += distance * (1 - static_cast<float>(i + 1) / static_cast<float>(left));

  FilterState* states[MaximumChannels];
  for (int i = 0; i < count; i++) {
    BandState& state = channels[first + i].bands[index];
    states[i] = state.filter.data();
    state.gain = gains[frames - 1];
  }
  if (isShared) channels[0].bands[index].gain = gains[frames - 1];  // also of a band that is on the right only
  ProcessChainSections(record.filter.Sections(), record.filter.Shares(),
                       {record.motion.tunings, record.motion.shares, record.motion.isRetuning ? left : 0},
                       {states, size_t(count)}, outputs + first, gains, frames);
}

void ZDynamicEqProcessor::ReportLevel(int first, int last, double level, int frames) {
  const int base = meterChannelBase;
  for (int slot = std::max(first - base, 0); slot <= last - base && slot < meterChannelCount; slot++)
    bandLevel.AddPeak(slot, level, frames);
}

void ZDynamicEqProcessor::ReportGain(int first, int last, double lowest, double highest, int frames) {
  const int base = meterChannelBase;
  for (int slot = std::max(first - base, 0); slot <= last - base && slot < meterChannelCount; slot++)
    bandGain.AddGainRange(slot, lowest, highest, frames);
}
