#pragma once

#include <array>
#include <cstdint>

class ZSignalGenerator;
struct ZSignalGeneratorSettings;

/// A step sequence by itself, as editors and presets handle it.
struct ZStepSequence {
  static constexpr int MaximumSteps = 32;

  int Count = 8;
  std::array<float, MaximumSteps> Values{};
  std::array<int8_t, MaximumSteps> Types{};  // shapes of the steps (dsp/generator/signal_shapes.h)
  bool BaseLowest = false;                   // shaped steps rise from -1 instead of from 0

  bool operator==(const ZStepSequence&) const = default;

  /// Takes over the fields and steps in which `after` differs from `before`, and keeps all others.
  void ApplyChanges(const ZStepSequence& before, const ZStepSequence& after);
};

void SetSteps(ZSignalGeneratorSettings& settings, const ZStepSequence& steps);

// These two hold the generator's lock.

ZStepSequence CopySteps(const ZSignalGenerator& generator);
/// ZStepSequence::ApplyChanges on the generator's steps. Requests a render.
void ChangeSteps(ZSignalGenerator& generator, const ZStepSequence& before, const ZStepSequence& after);
