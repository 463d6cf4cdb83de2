/*
 * Queues parameter changes in call order and says where a block must be cut. EndBlock then counts
 * the waiting frames from the next block's start.
 */
#include "plugin/base/timed_parameters.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "plugin/base/automation_adapter.h"

void ZTimedParameters::AddRamp(int frame, int identifier, double value) {
  // A ramp behind a jump or line of the same parameter becomes a jump; otherwise BeginBlock, which
  // takes ramps alone, could apply it first.
  const bool followsLine = std::ranges::any_of(
      changes, [=](const Change& change) { return change.identifier == identifier && !change.isRamp; });
  changes.push_back({identifier, frame, frame, value, value, !followsLine});
}

void ZTimedParameters::AddLine(int start, int frame, int identifier, double present, double value) {
  for (Change& change : changes) {
    if (change.identifier != identifier) continue;
    change.isRamp = false;  // the next block might begin too late for it
    start = std::max(start, change.frame);
    present = change.value;
  }
  changes.push_back({identifier, start, frame, present, value});
}

int ZTimedParameters::GetNextFrame(int frame) const {
  int next = INT_MAX;
  for (const Change& change : changes) {
    if (change.isRamp) continue;
    // A moving line cuts at the next multiple of LineStep: from frame 20, (20 / 16 + 1) * 16 = 32.
    if (change.start == change.frame)
      next = std::min(next, change.frame);
    else if (std::abs(change.value - change.first) > AutomationAdapter::SmallestChange)
      next = std::min(next, (frame / LineStep + 1) * LineStep);
  }
  return next;
}

void ZTimedParameters::EndBlock(int frames) {
  for (Change& change : changes) {
    change.start -= frames;
    change.frame -= frames;
  }
}
