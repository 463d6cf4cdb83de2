#include "plugin/base/timed_parameters.h"

#include <algorithm>
#include <climits>

bool ZTimedParameters::Add(const Change& change) {
  if (changes.size() == MostChanges) return false;
  changes.insert(std::ranges::upper_bound(changes, change.frame, {}, &Change::frame), change);
  return true;
}

int ZTimedParameters::GetNextFrame() const {
  const auto next = std::ranges::find(changes, false, &Change::betweenBlocks);
  return next == changes.end() ? INT_MAX : next->frame;
}

void ZTimedParameters::EndBlock(int frames) {
  for (Change& change : changes) change.frame = std::max(change.frame - frames, 0);
}
