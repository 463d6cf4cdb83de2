#pragma once

#include <chrono>
#include <optional>

#include "platform/ready_signal.h"
#include "plugin/vst3/component.h"

namespace vst3 {

/// The view that a host gets for the editor. It draws nothing: it embeds the editor's window, and has the host's run
/// loop deliver the calls to the host. Hosts make views that they never attach, so there may be several; one at a time
/// shows the editor. Each keeps the adapter alive. On the host's GUI thread.
class ZAudioPluginVST3Adapter::ZEditor final : public IPlugView, public IEventHandler {
 public:
  explicit ZEditor(ZAudioPluginVST3Adapter& adapter);

  Result queryInterface(const uint8_t* identifier, void** object) override;
  uint32_t addRef() override { return ++references; }
  uint32_t release() override;

  // IPlugView
  Result isPlatformTypeSupported(const char* type) override;
  Result attached(void* parent, const char* type) override;
  Result removed() override;
  Result onWheel(float distance) override { return False; }
  Result onKeyDown(char16_t character, int16_t key, int16_t modifiers) override;
  Result onKeyUp(char16_t character, int16_t key, int16_t modifiers) override;
  Result getSize(ViewRect* size) override;
  Result onSize(ViewRect* size) override;
  Result onFocus(uint8_t state) override { return False; }
  Result setFrame(IPlugFrame* frame) override;
  Result canResize() override { return Ok; }
  Result checkSizeConstraint(ViewRect* size) override;

  // IEventHandler
  void onFDIsSet(int32_t descriptor) override;

  /// The editor has taken a new size: asks the host to follow, and goes back to the host's size if it refuses.
  void RequestSize(ZPoint size);

 private:
  /// Keeps the view alive for a scope: the host may drop its last reference in any call that it gets from us.
  class Hold {
   public:
    explicit Hold(ZEditor& view) : view(view) { view.addRef(); }
    ~Hold() { view.release(); }
    Hold(const Hold&) = delete;

   private:
    ZEditor& view;
  };
  struct SizeRequest {
    ZPoint before, wish;
    std::chrono::steady_clock::time_point time;
  };

  ~ZEditor();

  bool IsShown() const { return adapter.shownView == this; }
  /// Runs an operation of the host on the editor, then delivers the calls that this has caused.
  template <class Body>
  Result Serve(Body&& body);
  void JoinRunLoop();
  void LeaveRunLoop();
  void AskFrame(ZPoint size);
  std::optional<ZPoint> TakeForgottenWish();

  ZAudioPluginVST3Adapter& adapter;
  std::atomic<uint32_t> references{1};
  IPlugFrame* frame = nullptr;  // both with a reference
  IRunLoop* runLoop = nullptr;  // some hosts take the frame away before they remove the view
  ReadySignal callsWaiting;
  ZPoint hostSize;  // the size that the host knows
  bool resizing = false;
  std::optional<SizeRequest> lastRequest;
  std::optional<ZPoint> forgottenWish;  // to be asked for once more by the run loop
};

}  // namespace vst3
