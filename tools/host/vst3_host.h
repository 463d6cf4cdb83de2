/*
 * Implements the interfaces through which a VST 3 plug-in talks to its host. The objects record
 * what the plug-in reports, or serve data that the host has put in, and pass some reports on
 * through optional callbacks. Reference counts are kept but never delete anything, so the owner
 * has to keep each object alive for as long as the plug-in may use it. The component handler and
 * the frame each hold a further object, which they hand out when asked for an interface they lack.
 */
#pragma once

#include <poll.h>

#include <atomic>
#include <functional>

#include "plugin/vst3/abi.h"

/// What a VST 3 host hands to plug-ins: plain objects whose owner outlives the plug-in's use of them.
template <class Interface>
class ZHostObject : public Interface {
 public:
  // Identifiers are 16 bytes and are compared as such. Success adds a reference that the caller
  // has to release; for an unknown interface the object becomes null and the count stays.
  vst3::Result queryInterface(const uint8_t* identifier, void** object) override {
    bool known = std::memcmp(identifier, Interface::ID.data(), 16) == 0 ||
                 std::memcmp(identifier, vst3::FUnknown::ID.data(), 16) == 0;
    *object = known ? static_cast<Interface*>(this) : nullptr;
    if (known) references++;
    return known ? vst3::Ok : vst3::NoInterface;
  }
  uint32_t addRef() override { return ++references; }
  // Reaching 0 has no effect, as the objects are members or locals of their owner.
  uint32_t release() override { return --references; }

  // Starts at 1 for the owner. Atomic, because a plug-in may count from several threads.
  std::atomic<uint32_t> references{1};
};

class ZHostApplication final : public ZHostObject<vst3::IHostApplication> {
 public:
  vst3::Result getName(char16_t* name) override {
    std::u16string_view text = u"Host";
    // At most 127 characters are copied, which leaves room for the terminator in the interface's
    // 128. The copy returns its length, 4 here, so the terminator lands right behind the text.
    name[text.copy(name, 127)] = 0;
    return vst3::Ok;
  }
  vst3::Result createInstance(const uint8_t*, const uint8_t*, void** object) override {
    *object = nullptr;
    return vst3::False;
  }
};

/// The part of the component handler that hears of changes beyond parameters.
class ZHostSong final : public ZHostObject<vst3::IComponentHandler2> {
 public:
  vst3::Result setDirty(uint8_t state) override {
    // A state of 0 says that nothing is unsaved, so only other values are passed on.
    if (state && onDirty) onDirty();
    return vst3::Ok;
  }
  vst3::Result requestOpenEditor(const char*) override { return vst3::False; }
  vst3::Result startGroupEdit() override { return vst3::False; }
  vst3::Result finishGroupEdit() override { return vst3::False; }

  std::function<void()> onDirty;
};

/// Keeps what the plug-in reports.
class ZHostComponentHandler final : public ZHostObject<vst3::IComponentHandler> {
 public:
  struct Edit {
    uint32_t parameter;
    double value;
  };
  vst3::Result queryInterface(const uint8_t* identifier, void** object) override {
    if (ZHostObject::queryInterface(identifier, object) == vst3::Ok) return vst3::Ok;
    // The extended handler is an object of its own with its own count, so the reference is added
    // there.
    return song.queryInterface(identifier, object);
  }
  vst3::Result beginEdit(uint32_t parameter) override { return OnGesture(parameter, true); }
  vst3::Result performEdit(uint32_t parameter, double value) override {
    // Recorded even without a callback, and before it runs, so the callback already finds its edit
    // in the list.
    edits.push_back({parameter, value});
    if (onEdit) onEdit(parameter, value);
    return vst3::Ok;
  }
  vst3::Result endEdit(uint32_t parameter) override { return OnGesture(parameter, false); }
  vst3::Result restartComponent(int32_t flags) override {
    // Flags gather over several calls: 2 and then 8 leave 10. Nothing here resets them.
    restarts |= flags;
    return vst3::Ok;
  }

  std::function<void(uint32_t parameter, double value)> onEdit;
  std::function<void(uint32_t parameter, bool begins)> onGesture;
  ZHostSong song;
  // Grows with each edit; emptying it is up to the owner.
  std::vector<Edit> edits;
  int32_t restarts = 0;

 private:
  vst3::Result OnGesture(uint32_t parameter, bool begins) {
    if (onGesture) onGesture(parameter, begins);
    return vst3::Ok;
  }
};

/// Watches descriptors; it has no timers.
class ZHostRunLoop final : public ZHostObject<vst3::IRunLoop> {
 public:
  vst3::Result registerEventHandler(vst3::IEventHandler* handler, int32_t descriptor) override {
    handlers.emplace_back(handler, descriptor);
    return vst3::Ok;
  }
  vst3::Result unregisterEventHandler(vst3::IEventHandler* handler) override {
    // Removes the handler with all its descriptors, and returns False if it had none.
    return std::erase_if(handlers, [&](const auto& entry) { return entry.first == handler; }) ? vst3::Ok : vst3::False;
  }
  vst3::Result registerTimer(vst3::ITimerHandler*, uint64_t) override { return vst3::NotImplemented; }
  vst3::Result unregisterTimer(vst3::ITimerHandler*) override { return vst3::NotImplemented; }

  /// Calls the handlers whose descriptors are readable. Does not wait.
  void Poll() {
    // A handler may register or unregister handlers while it is called. Hence the index instead of
    // iterators, the size read anew each time and the copy of the entry.
    for (size_t i = 0; i < handlers.size(); i++) {
      const auto [handler, descriptor] = handlers[i];
      pollfd watched{descriptor, POLLIN, 0};
      // The timeout of 0 makes poll return at once. A closed or broken descriptor also counts as
      // an event, so its handler is called too.
      if (poll(&watched, 1, 0) == 1) handler->onFDIsSet(descriptor);
    }
  }

  // Holds no references: a handler has to be unregistered before it is destroyed.
  std::vector<std::pair<vst3::IEventHandler*, int32_t>> handlers;
};

class ZHostFrame final : public ZHostObject<vst3::IPlugFrame> {
 public:
  vst3::Result queryInterface(const uint8_t* identifier, void** object) override {
    if (ZHostObject::queryInterface(identifier, object) == vst3::Ok) return vst3::Ok;
    return offersRunLoop ? runLoop.queryInterface(identifier, object) : vst3::NoInterface;
  }
  vst3::Result resizeView(vst3::IPlugView* view, vst3::ViewRect* size) override {
    // The window is asked first, and the view learns its new size only if the callback agrees.
    // Without a callback each request is refused.
    if (!onResize || !onResize(*size)) return vst3::False;
    view->onSize(size);
    return vst3::Ok;
  }

  std::function<bool(vst3::ViewRect size)> onResize;  // false refuses
  ZHostRunLoop runLoop;
  bool offersRunLoop = true;  // some hosts have none
};

// A stream in memory, used for saving and loading states. The position stays between 0 and the
// number of bytes, which read relies on when it subtracts. The limits below let it behave like a
// stream that is full or moves data in small steps.
class ZHostStream final : public ZHostObject<vst3::IBStream> {
 public:
  explicit ZHostStream(std::span<const uint8_t> content = {}) : bytes(content.begin(), content.end()) {}

  vst3::Result read(void* buffer, int32_t count, int32_t* done) override {
    // With 10 bytes and position 8, a request for 4 gives 2. At the end it gives 0 and still
    // returns Ok, so only the count tells the end.
    auto take = static_cast<int32_t>(std::min<size_t>(std::min(count, largestStep), bytes.size() - position));
    std::copy_n(bytes.begin() + position, take, static_cast<uint8_t*>(buffer));
    position += take;
    if (done) *done = take;
    return vst3::Ok;
  }
  vst3::Result write(void* buffer, int32_t count, int32_t* done) override {
    // The inner minimum keeps the unsigned difference from wrapping when the position is beyond
    // the room. With room for 10 and position 8, 2 of 4 bytes are taken.
    auto take = static_cast<int32_t>(std::min<size_t>(std::min(count, largestStep), room - std::min(room, position)));
    // Grows only as needed; writing in the middle overwrites and keeps what follows.
    bytes.resize(std::max(bytes.size(), position + take));
    std::copy_n(static_cast<const uint8_t*>(buffer), take, bytes.begin() + position);
    position += take;
    // When tellsWritten is false, the plug-in's variable stays untouched.
    if (done && tellsWritten) *done = take;
    return vst3::Ok;
  }
  vst3::Result seek(int64_t to, int32_t mode, int64_t* result) override {
    // Mode 0 counts from the start, 1 from the position, others from the end. With 10 bytes, -3
    // from the end leads to 7; targets outside the content stop at its edges.
    int64_t base = mode == 0 ? 0 : mode == 1 ? position : bytes.size();
    position = std::clamp<int64_t>(base + to, 0, bytes.size());
    if (result) *result = position;
    return vst3::Ok;
  }
  vst3::Result tell(int64_t* result) override {
    *result = position;
    return vst3::Ok;
  }

  std::vector<uint8_t> bytes;
  size_t position = 0;
  size_t room = SIZE_MAX;            // bytes that it can hold
  int32_t largestStep = 0x7FFFFFFF;  // bytes that one call moves
  bool tellsWritten = true;
};

// The changes of one parameter within a block, as pairs of frame and value.
class ZHostValueQueue final : public ZHostObject<vst3::IParamValueQueue> {
 public:
  explicit ZHostValueQueue(uint32_t parameter) : parameter(parameter) {}

  uint32_t getParameterId() override { return parameter; }
  int32_t getPointCount() override { return static_cast<int32_t>(points.size()); }
  vst3::Result getPoint(int32_t index, int32_t* frame, double* value) override {
    if (index < 0 || index >= getPointCount()) return vst3::False;
    *frame = points[index].first;
    *value = points[index].second;
    return vst3::Ok;
  }
  vst3::Result addPoint(int32_t frame, double value, int32_t* index) override {
    // The count before adding is the index of the new point.
    if (index) *index = getPointCount();
    points.emplace_back(frame, value);
    return vst3::Ok;
  }

 private:
  uint32_t parameter;
  std::vector<std::pair<int32_t, double>> points;
};

class ZHostParameterChanges final : public ZHostObject<vst3::IParameterChanges> {
 public:
  int32_t getParameterCount() override { return static_cast<int32_t>(queues.size()); }
  vst3::IParamValueQueue* getParameterData(int32_t index) override {
    return index >= 0 && index < getParameterCount() ? queues[index].get() : nullptr;
  }
  vst3::IParamValueQueue* addParameterData(const uint32_t* parameter, int32_t* index) override {
    if (index) *index = getParameterCount();
    // Queues are held by pointer, so the addresses given out stay valid when the vector grows.
    // They end with Clear.
    return queues.emplace_back(std::make_unique<ZHostValueQueue>(*parameter)).get();
  }
  void Add(uint32_t parameter, double value, int frame = 0) {
    addParameterData(&parameter, nullptr)->addPoint(frame, value, nullptr);
  }
  void Clear() { queues.clear(); }

 private:
  std::vector<std::unique_ptr<ZHostValueQueue>> queues;
};

class ZHostEventList final : public ZHostObject<vst3::IEventList> {
 public:
  int32_t getEventCount() override { return static_cast<int32_t>(events.size()); }
  vst3::Result getEvent(int32_t index, vst3::Event* event) override {
    if (index < 0 || index >= getEventCount()) return vst3::False;
    *event = events[index];
    return vst3::Ok;
  }
  vst3::Result addEvent(vst3::Event* event) override {
    // Copies the event, so the caller may reuse its own.
    events.push_back(*event);
    return vst3::Ok;
  }

  std::vector<vst3::Event> events;
};
