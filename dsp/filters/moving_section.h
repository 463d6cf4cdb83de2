#pragma once

#include <span>

#include "dsp/filters/biquad.h"

/// Biquads while their coefficients move. The state of a direct form holds products with the old coefficients: new ones
/// find the wrong state, which clicks, and a frequency that swings feeds energy into it until it explodes. This form
/// remembers the output itself, so that every design finds a state that fits.
///
///     RunMovingCascade(before, after, {0, 32}, states, samples, samples, 32);   // while the design changes
///     RunBiquadCascade(cascade, states, samples, samples, 512);                 // before that, and afterwards
namespace ZAudioFilters {

/// The same response as a biquad, from other quantities: the last output y, the last input x1, and the slope h of the
/// output, measured at the section's own frequency.
///
///     y' = yFromY y - turn h + yFromX x + yFromX1 x1
///     h' = turn y + hFromH h + hFromX x + hFromX1 x1
///
/// Without input, a step turns (y, h) and makes it no longer, whatever the design is. That also holds for every mixture
/// and sequence of designs, so nothing that moves can make the filter grow by itself.
struct MovingSection {
  double yFromY, turn, hFromH;
  double yFromX, yFromX1, hFromX, hFromX1;

  static constexpr double MovingSection::*All[] = {
      &MovingSection::yFromY,  &MovingSection::turn,   &MovingSection::hFromH, &MovingSection::yFromX,
      &MovingSection::yFromX1, &MovingSection::hFromX, &MovingSection::hFromX1};

  MovingSection() = default;
  explicit MovingSection(const Taps& taps);
  /// `part` is 0 for this section, 1 for `other`.
  MovingSection Mixed(const MovingSection& other, double part) const;

  /// The slope that a direct form with this section's taps has reached.
  double GetSlope(const FilterState& state) const { return (yFromY * state.y + yFromX1 * state.x - state.z1) / turn; }
  /// The state of the direct form with the same taps.
  static FilterState MakeState(const MovingSection& section, const Taps& taps, double x, double y, double slope) {
    return {section.yFromY * y - section.turn * slope + section.yFromX1 * x, taps.b2 * x - taps.a2 * y, x, y};
  }
};

/// How far a movement is: `done` of its `length` samples have passed.
struct Movement {
  int done = 0, length = 1;
};

/// Runs the samples through a cascade whose coefficients move from one design to the next, a step with each sample. A
/// movement may be cut into several calls; when it has ended, the states fit `to` in the direct form too. At most 12
/// sections at once are the fastest.
void RunMovingCascade(std::span<const Taps> from, std::span<const Taps> to, Movement movement,
                      std::span<FilterState> states, const float* source, float* destination, int count);

/// The state for another design that goes on with what the section has heard: the step of a filter that moves in steps.
FilterState PassOn(const Taps& from, const Taps& to, const FilterState& state);
/// The same at the end of a movement that is cut short: the section stands at `to` from now on.
FilterState PassOn(const Taps& from, const Taps& to, Movement movement, const FilterState& state);

/// The state of a section that begins in the middle of a sound, whose first sample is `x`: as if that had stood there
/// for long, or, for sections slower than most sounds, as if it belonged to a fast one. Returns the section's output.
double BeginSection(const Filter& section, FilterState& state, double x);

}  // namespace ZAudioFilters
