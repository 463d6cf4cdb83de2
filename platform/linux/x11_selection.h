// Selections on X11: the clipboard that all programs share, and the reading of dragged data.
//
// Text travels as UTF8_STRING or STRING, and each registered format under a target of its name, so that settings that
// were copied in one host can be pasted in another.
#pragma once

#include <atomic>
#include <functional>

#include "platform/linux/shared_clipboard.h"
#include "platform/linux/x11_connection.h"

class X11Selection final : public SharedClipboard {
 public:
  /// `wakeUp` has the display's thread call ClaimIfAnnounced soon.
  X11Selection(X11Connection& x, std::function<void()> wakeUp) : x(x), wakeUp(std::move(wakeUp)) {}

  void Announce() override;
  bool IsHeldElsewhere() override;
  std::optional<std::vector<uint8_t>> Fetch(uint32_t format, const std::string& name) override;

  void ClaimIfAnnounced();
  /// Whether the clipboard holds what was copied in this process.
  bool IsOwner();
  /// Before the connection ends, the desktop's clipboard manager takes that over. False when there is none, or it does
  /// not do so within half a second.
  bool HandOver();
  /// Another program pastes.
  void Serve(const XSelectionRequestEvent& request);
  /// Asks the owner of a selection for its data. Waits half a second for an answer, and 2 seconds for all of it.
  std::optional<std::string> Read(Atom selection, Atom target, Time time);

 private:
  Window GetWindow();
  bool Write(Window requestor, Atom property, Atom target);
  bool Await(int type, XEvent& event, uint32_t start, int milliseconds);
  /// Nothing when the owner does not answer; a property without a type when it refuses.
  std::optional<X11Connection::Property> Request(Atom selection, Atom target, Time time);
  /// Whether the owner of the clipboard has this target.
  bool IsOffered(Atom target);

  X11Connection& x;
  const std::function<void()> wakeUp;
  std::atomic<bool> announced{false};
  bool claimed = false;  // this connection has owned the clipboard
  Window slowOwner = 0;  // of the clipboard: one format was waited for in vain, so no other is asked for
  uint32_t slowSince = 0;
  Window window = 0;  // never shown; it ends with the connection
};
