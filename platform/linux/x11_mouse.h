// The mouse on X11: buttons, double clicks, the wheel, moves, and presses anywhere on the screen.
#pragma once

#include <optional>

#include "platform/linux/x11_connection.h"

/// RawInput::Keys for the state field of an event.
uint8_t ToRawKeys(unsigned state);

class X11Mouse {
 public:
  /// Asks for the raw presses of the whole screen. They need no grab, so the host still gets its own.
  explicit X11Mouse(X11Connection& x);

  /// The time of a raw press of a button; nothing for the wheel and for other events.
  std::optional<Time> ReadRawPress(XEvent& event);
  /// The window of a press of this time that waits in the queue; 0 without one.
  Window FindQueuedPress(Time time);

  void DeliverButton(XButtonEvent event, WindowEvents& events);
  /// Of moves that follow each other in the queue only the last is delivered.
  void DeliverMotion(XEvent event, WindowEvents& events);
  /// Whether the event ends the pointer's stay in its window. While a button is held, only the end of the grab does.
  bool HasLeft(const XCrossingEvent& event);

  bool Warp(NativePoint onScreen);
  /// Whether a button that went down in a window of ours is still held.
  bool IsHeld() const { return heldIn != 0; }
  /// Lets a window that was opened by a press have the pointer while the button is still down.
  void ReleaseGrabUnlessIn(Window window);
  void Forget(Window window);

 private:
  void PlaceLatePress(XButtonEvent& press);
  /// Puts the release where the drag ends, and delivers the way there. False when the window is gone.
  bool DeliverOvertakenMotion(XButtonEvent& release, WindowEvents& events);
  /// A warp to the side, by which a drag finds out whether the next motion starts from where it led.
  struct Trial {
    unsigned long serial;
    int way, endsAt;  // on the screen, from left to right

    bool HasMoved(int x) const { return std::abs(x - endsAt) < std::abs(x - (endsAt - way)); }
  };

  /// Whether the display leaves the pointer where a warp has put it, as far as that is known.
  bool CanWarpInDrag();
  void StartTrial();
  /// Answers whether the motion is news.
  bool JudgeTrial(XMotionEvent& motion);
  void TakeBack(const Trial& done);
  void MoveBy(NativePoint distance);
  unsigned long GetLastWarp() const { return warps.empty() ? 0 : warps.back().serial; }
  /// How far the pointer has been put elsewhere since the event with this serial number.
  NativePoint GetShiftSince(unsigned long serial) const;
  /// For the second press of a double click, the window of the first; else 0.
  Window TakeFirstClick(const XButtonEvent& event);
  /// The windows are about to hear of the pointer's new place on the screen. False when they know it already.
  bool Follow(NativePoint pointer);

  X11Connection& x;
  int rawExtension = -1;
  Window heldIn = 0;
  std::optional<XButtonEvent> firstClick;
  struct PointerWarp {
    unsigned long serial;
    NativePoint distance;
  };
  std::vector<PointerWarp> warps;  // of which events in the queue may not know yet
  NativePoint delivered{};         // on the screen: where the windows believe the pointer to be
  NativePoint dragged{};           // the way since the last press, without warps
  std::optional<Trial> trial;
  std::optional<bool> warpsLast;   // the outcome of a trial
  std::optional<bool> isAbsolute;  // the device of the present drag: it tells places and no distances
};
