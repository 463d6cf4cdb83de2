// The keyboard on X11: virtual key codes, typed text with dead keys, and the keys that go on to the host.
#pragma once

#include <array>

#include "platform/linux/x11_connection.h"

class X11Keyboard {
 public:
  explicit X11Keyboard(X11Connection& x);
  ~X11Keyboard();
  X11Keyboard(const X11Keyboard&) = delete;
  X11Keyboard& operator=(const X11Keyboard&) = delete;

  /// Sees every event first. True when that is all: the input method has taken it, or it only describes the keyboard.
  /// `editsText`: the event is a key for a text.
  bool Filter(XEvent& event, bool editsText);
  /// A press that `events` does not use goes on to `host`, unless that is 0, and so does its release.
  void Deliver(XKeyEvent event, WindowEvents& events, Window host);
  /// Before a press moves the focus: hands over the syllable that is still being composed.
  void EndComposition(WindowEvents& events);
  void Forget(Window window);

 private:
  struct Key {
    bool down = false;
    bool forwarded = false;
    uint32_t code = 0;  // virtual
  };

  void OpenInputMethod();
  void PrepareInputContext(Window window);
  /// Tells the input method whether the user is typing here, so that it shows its choices only then.
  void FocusInputContext(bool focused);
  std::u16string LookUp(XKeyEvent& event, KeySym& symbol);
  uint32_t FindKeyCode(const XKeyEvent& event, KeySym symbol);
  void Forward(XKeyEvent event, Window host);

  X11Connection& x;
  bool triedInputMethod = false;
  XIM method = nullptr;
  XIC context = nullptr;
  Window contextWindow = 0;
  bool contextFocused = false;
  std::array<Key, 256> keys;  // by the server's key code
};
