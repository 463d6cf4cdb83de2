/*
 * Moves step sequences in and out of a generator and merges edits into them. ChangeSteps reads,
 * merges and writes back under one lock, so no other holder of it can change the steps in between.
 */
#include "dsp/generator/step_sequence.h"

#include "dsp/generator/signal_generator.h"

void ZStepSequence::ApplyChanges(const ZStepSequence& before, const ZStepSequence& after) {
  // If an edit changed step 3 and the generator's step 5 has changed since, both changes survive.
  const auto apply = [](auto& field, auto old, auto next) {
    if (old != next) field = next;
  };
  apply(Count, before.Count, after.Count);
  apply(BaseLowest, before.BaseLowest, after.BaseLowest);
  for (int i = 0; i < MaximumSteps; i++) {
    apply(Values[i], before.Values[i], after.Values[i]);
    apply(Types[i], before.Types[i], after.Types[i]);
  }
}

ZStepSequence CopySteps(const ZSignalGenerator& generator) {
  const ZSynchronizerGuard hold(generator.Lock);
  return {generator.StepItemCount, generator.StepValues, generator.StepTypes, generator.StepBaseLowest};
}

void SetSteps(ZSignalGeneratorSettings& settings, const ZStepSequence& steps) {
  settings.StepItemCount = steps.Count;
  settings.StepValues = steps.Values;
  settings.StepTypes = steps.Types;
  settings.StepBaseLowest = steps.BaseLowest;
}

void ChangeSteps(ZSignalGenerator& generator, const ZStepSequence& before, const ZStepSequence& after) {
  const ZSynchronizerGuard hold(generator.Lock);
  // CopySteps takes the same lock again, so the lock has to allow that to its own thread.
  ZStepSequence steps = CopySteps(generator);
  steps.ApplyChanges(before, after);
  SetSteps(generator, steps);
  generator.RequestRender();
}
