#pragma once

#include <cstddef>
#include <vector>

/// Parameter changes for moments that lie ahead, in internal frames from the start of the next block on. Switches
/// change at their frame; whatever is ramped over a block changes only between blocks, at the start that is nearest.
/// Audio thread; allocates nothing after construction.
class ZTimedParameters {
 public:
  ZTimedParameters() { changes.reserve(MostChanges); }

  struct Change {
    int frame;
    int identifier;
    double value;
    bool betweenBlocks;
  };
  /// False: there is no room.
  bool Add(const Change& change);
  bool IsEmpty() const { return changes.empty(); }

  /// Hands over what belongs to the start of a block.
  template <class Apply>
  void BeginBlock(int frames, const Apply& apply) {
    TakeIf([=](const Change& change) { return change.betweenBlocks && change.frame <= frames / 2; }, apply);
  }
  /// Hands over the switches up to the frame `end`.
  template <class Apply>
  void TakeUntil(int end, const Apply& apply) {
    TakeIf([=](const Change& change) { return !change.betweenBlocks && change.frame < end; }, apply);
  }
  template <class Apply>
  void TakeAll(const Apply& apply) {
    TakeIf([](const Change&) { return true; }, apply);
  }
  /// That of the next switch, or INT_MAX.
  int GetNextFrame() const;
  void EndBlock(int frames);

 private:
  static constexpr size_t MostChanges = 4096;

  template <class Condition, class Apply>
  void TakeIf(const Condition& isDue, const Apply& apply) {
    size_t kept = 0;
    for (size_t i = 0; i < changes.size(); i++) {
      const Change change = changes[i];
      if (isDue(change))
        apply(change.identifier, change.value);
      else
        changes[kept++] = change;
    }
    changes.resize(kept);
  }

  std::vector<Change> changes;  // in the order of their frames
};
