/*
 * Limits the output of bands to a multiple of a reference level, from a movement until its traces
 * have faded. Wake starts or renews the hold, Limit follows the levels of each channel and
 * multiplies its part into `parts`, and Advance then moves the shared timers and the limit on by
 * the same frames. The samples themselves change only in GuardedParts::Take.
 */
#include "product/swell_guard.h"

#include <cmath>
#include <utility>

#include "dsp/math/sanitize.h"
#include "product/limiting_factor.h"

namespace {

constexpr double BandLimit = 5, AllBandsLimit = 7, Open = 1e5;          // as factors of the level
constexpr double BandOpening = 40, AllBandsOpening = 120, Decay = -60;  // dB a second
constexpr double HalfWaveSeconds = 0.008;                               // of a low tone
constexpr double BandHold = 0.3, AllBandsHold = 0.6;  // seconds at least, until traces have grown and faded
constexpr double ShortestRest = 0.1;                  // seconds between two movements
constexpr double SmoothingSeconds = 0.001, SilencingSeconds = 0.01;
constexpr double Whole = 1 - 1e-9, NearlySilent = 1e-15;

}  // namespace

void GuardedParts::Take(float* const* samples, int frames) const {
  for (size_t c = 0; c < parts.size(); c++)
    for (int i = 0; i < frames; i++)
      if (parts[c][i] < Whole) samples[c][i] = static_cast<float>(samples[c][i] * parts[c][i]);
}

SwellGuard::SwellGuard(Scope scope, double sampleRate, int channelCount)
    : sampleRate(sampleRate), scope(scope), watches(channelCount), inputs(channelCount) {
  if (!(sampleRate > 0)) return;
  const auto perSample = [=](double decibels) { return std::pow(10, decibels / 20 / sampleRate); };
  decay = perSample(Decay);
  opening = perSample(scope == Scope::Band ? BandOpening : AllBandsOpening);
  smoothing = std::min(1 / (SmoothingSeconds * sampleRate), 1.0);
  silencing = std::min(1 / (SilencingSeconds * sampleRate), 1.0);
  // At 48 kHz these are 384 frames, half a wave of 62.5 Hz.
  halfWave = static_cast<int>(HalfWaveSeconds * sampleRate);
  shortestRest = static_cast<int>(ShortestRest * sampleRate);
  SetTraceSeconds(0);
}

void SwellGuard::SetTraceSeconds(double seconds) {
  hold = static_cast<int>(std::max(seconds, scope == Scope::Band ? BandHold : AllBandsHold) * sampleRate);
  held = std::min(held, hold);
}

void SwellGuard::Wake(double level) {
  const bool goesOn = isActive && rested < shortestRest;
  rested = 0;
  // A movement that goes on doesn't renew the hold here, so the limit can open meanwhile. With
  // Scope::Band each call renews it.
  if (goesOn && scope == Scope::AllBands) return;
  if (!isActive) {
    isActive = true;
    toHear = halfWave / 2;
    std::ranges::fill(watches, Watch{.level = level <= vec::LoudestSample ? level : 0});
  } else if (held == 0) {
    // What has grown since the last movement may stay, and what has faded doesn't come back.
    for (Watch& watch : watches) watch.level = watch.GetSound() * watch.part;
  }
  held = hold;
  limit = scope == Scope::Band ? BandLimit : AllBandsLimit;
}

void SwellGuard::Begin(double level) {
  // Without this an active guard would keep its old watches, as Wake fills them only from a rest.
  Stop();
  Wake(level);
  toHear = 0;
}

void SwellGuard::ScaleLevels(double factor) {
  for (Watch& watch : watches)
    for (double* const level : {&watch.level, &watch.peak, &watch.lastPeak}) *level *= factor;
}

void SwellGuard::Advance(int frames) {
  toHear = std::max(toHear - frames, 0);
  rested = std::min(rested + frames, shortestRest);
  // Tested before `held` shrinks, since Limit has used the same test for these frames. The other
  // way round, the limit would rise by a piece that no sample has seen.
  if (held == 0) limit = std::min(limit * std::pow(opening, frames), Open);
  held = std::max(held - frames, 0);
  // The minimum above makes the exact comparison work. From 5 to 1e5 are 86 dB, about 2.2 seconds
  // at 40 dB a second.
  if (limit == Open && rested == shortestRest && !AwaitsBands()) isActive = false;
}

void SwellGuard::Limit(Watch& watch, const float* input, const float* output, double* parts, int frames) const {
  Watch w = watch;
  double factor = limit;
  const double step = held > 0 ? 1 : opening;
  for (int i = 0; i < frames; i++) {
    factor *= step;
    const double heardInput = std::abs(input[i] * parts[i]), heardOutput = std::abs(output[i] * parts[i]);
    // The louder of two half waves counts, so the level doesn't drop at each zero crossing of a
    // low tone.
    if (++w.age > halfWave) {
      w.age = 0;
      w.lastPeak = std::exchange(w.peak, 0);
    }
    w.peak = std::max(w.peak, heardOutput);
    const double sound = w.GetSound();
    // What is too loud to be let out at all is silence, and comes back as such.
    const bool isLetOut = scope == Scope::Band || sound <= vec::LoudestSample;
    // So is what the bands' guards hold down only until they have opened.
    const double bands = w.silence > 0 ? w.bands : w.openingBands;
    // Asks whether the sound would be too loud without the bands' guards: at a part of 0.01, a
    // hundredth of the loudest sample is enough. Each such sample restarts the count. Two of its
    // three half waves are silent; in the last one the sound returns, still tested against all
    // guards.
    if (bands < Whole && heardOutput > vec::LoudestSample * bands)
      w.silence = 3 * halfWave;
    else if (w.silence > 0)
      w.silence--;
    const bool isSilent = w.silence > halfWave;
    // While it hears, the level follows the output up. Later it only decays, and only while what
    // is let out lies below it, so a swelling output can't raise its own limit.
    if (i < toHear && isLetOut)
      w.level = std::max(w.level, sound);
    else if (sound * w.part < w.level)
      w.level *= decay;
    w.level = std::max(w.level, inputShare * heardInput);
    const double part = isSilent ? 0 : GetLimitingFactor(sound / (factor * w.level + NearlySilent));
    // Less takes effect at once, except that silence fades in over about 10 ms. More returns
    // within about 1 ms, so that the part doesn't jump.
    if (!isLetOut)
      w.part = 0;
    else if (part < w.part)
      w.part = isSilent ? w.part * (1 - silencing) : part;
    else
      w.part += (part - w.part) * smoothing;
    parts[i] *= w.part;
  }
  watch = w;
}
