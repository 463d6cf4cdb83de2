#pragma once

#include <cstddef>
#include <vector>

/// Parameter changes for moments that lie ahead, in internal frames from the start of the next block on. Audio thread;
/// allocates nothing after construction.
class ZTimedParameters {
 public:
  ZTimedParameters() { changes.reserve(MostChanges); }

  bool IsEmpty() const { return changes.empty(); }
  bool IsFull() const { return changes.size() == MostChanges; }

  // Only while there is room. The changes of one parameter come in the order of their frames.

  /// The parameter jumps at the frame. `byMIDI`: a controller or a note moves it, not the host.
  void AddJump(int frame, int identifier, double value, bool byMIDI = false) {
    changes.push_back({identifier, frame, frame, value, value, false, byMIDI});
  }
  /// The next block ramps to the value: it changes at the start of the block that is nearest to the frame.
  void AddRamp(int frame, int identifier, double value);
  /// The parameter goes straight to the value: from its last change, or from `start`, where it has its `present` value.
  void AddLine(int start, int frame, int identifier, double present, double value);

  /// The last value that waits for the parameter; without one, the `present` value.
  double GetLast(int identifier, double present) const {
    for (const Change& change : changes)
      if (change.identifier == identifier) present = change.value;
    return present;
  }

  // `apply` gets identifier, value and `byMIDI`.

  /// Hands over what belongs to the start of a block.
  template <class Apply>
  void BeginBlock(int frames, const Apply& apply) {
    if (IsEmpty()) return;
    std::erase_if(changes, [&](const Change& change) {
      const bool isDue = change.isRamp && change.frame <= frames / 2;
      if (isDue) apply(change.identifier, change.value, false);
      return isDue;
    });
  }
  /// Hands over the values that parameters have come to at the frame.
  template <class Apply>
  void TakeUntil(int frame, const Apply& apply) {
    if (IsEmpty()) return;
    std::erase_if(changes, [&](const Change& change) {
      if (change.isRamp || change.start > frame) return false;
      apply(change.identifier, change.GetValue(frame), change.byMIDI);
      return change.frame <= frame;
    });
  }
  template <class Apply>
  void TakeAll(const Apply& apply) {
    for (const Change& change : changes) apply(change.identifier, change.value, change.byMIDI);
    changes.clear();
  }
  /// Where the sub-block that begins at the frame must end: at the next jump, or after a step of a line that moves.
  int GetNextFrame(int frame) const;
  void EndBlock(int frames);

 private:
  static constexpr size_t MostChanges = 8192;
  static constexpr int LineStep = 16;

  struct Change {
    int identifier;
    int start, frame;     // the ends of a line; the same for others
    double first, value;  // there
    bool isRamp = false;
    bool byMIDI = false;

    double GetValue(int at) const {
      return at < frame ? first + (value - first) * (at - start) / (frame - start) : value;
    }
  };

  std::vector<Change> changes;
};
