// Much of what hosts set is no news, and an old value would pull its parameter back, audibly and visibly. What a host
// may set, and who knows it:
//
//     an edit of ours, from within the call that tells of it   the marks `automating` (VST 2.4) and `editing` (VST 3)
//     the same, a block or more later                          ZEditEchoes
//     automation, until the host hears of a drag               ZEditEchoes; for Ardour's VST 2.4 also vst2::ZBlockEdits
//     in a VST 3 controller, what the plug-in had before       vst3::ZControllerEdits
//     all values after a state, or with each block             ZAudioPlugin::SetParameterFromHost
//     in a VST 3 controller, all values before a save          ZAudioPlugin::IsNewToHost
#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

/// How long a host may take to hand a value back, to send the next block, or to come for its calls. After that, a value
/// is news, and the plug-in goes on without the host.
constexpr uint32_t HostPatienceMilliseconds = 500;

/// The newest values that were sent for each of a number of slots, in a ring that all share. A change of all parameters
/// fits in several times, and the values of one slot are found without a look at the others. Any thread, lock-free;
/// only the constructor allocates.
class ZSentValues {
 public:
  struct Sent {
    uint32_t number;  // counts all that were sent
    float value;
    uint32_t time;  // in milliseconds
  };

  explicit ZSentValues(int slotCount) : slots(slotCount), ring(Capacity) {}

  void Add(int slot, float value);
  /// Calls `visit` with a Sent, the newest first, until it answers false.
  template <class Visit>
  void VisitNewestFirst(int slot, Visit&& visit) const {
    const uint32_t forgotten = slots[slot].forgotten;
    for (uint32_t number = slots[slot].newest; IsLater(number, forgotten);) {
      const Entry& entry = ring[number % Capacity];
      const Sent sent{number, entry.value, entry.time};
      const uint32_t previous = entry.previous;
      if (entry.number != number || !visit(sent)) return;  // a newer value has taken the place, or enough was seen
      number = previous;
    }
  }
  /// Forgets the value with this number, and the older ones of the slot.
  void Forget(int slot, uint32_t number) { slots[slot].forgotten = number; }

 private:
  static constexpr uint32_t Capacity = 4096;
  static bool IsLater(uint32_t a, uint32_t b) { return static_cast<int32_t>(a - b) > 0; }

  struct Slot {
    std::atomic<uint32_t> newest{0};
    std::atomic<uint32_t> forgotten{0};
  };
  struct Entry {
    std::atomic<uint32_t> number{0};
    std::atomic<uint32_t> previous{0};  // of the same slot
    std::atomic<uint32_t> time{0};
    std::atomic<float> value{0};
  };
  std::vector<Slot> slots;
  std::vector<Entry> ring;
  std::atomic<uint32_t> count{0};
};

/// Recognizes the user's own edits when the host hands them back, and the automation that it plays until it hears of a
/// drag. Any thread, lock-free.
class ZEditEchoes {
 public:
  /// All identifiers that are no parameters share one place.
  explicit ZEditEchoes(int parameterCount)
      : parameterCount(parameterCount), sent(parameterCount + 1), draggedSince(parameterCount + 1) {}

  /// The user drags a parameter, and the host is about to hear of it.
  void BeginDrag(int identifier);

  /// The host is being told of this edit.
  void Expect(int identifier, double value);
  /// Whether a value from the host is an expected echo, or older than a drag. Any other value means that the host has
  /// taken the parameter over, and ends the wait for its echoes.
  bool Take(int identifier, double value);

 private:
  int FindSlot(int identifier) const {
    return identifier >= 0 && identifier < parameterCount ? identifier : parameterCount;
  }

  const int parameterCount;
  ZSentValues sent;
  std::vector<std::atomic<uint32_t>> draggedSince;  // in milliseconds; 0 once the host has heard of the drag
};
