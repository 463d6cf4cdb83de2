#include "platform/linux/x11_keyboard.h"

#include <X11/XKBlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>

#include <clocale>
#include <system_error>

#include "platform/limited_wait.h"
#include "platform/linux/x11_mouse.h"

namespace {

constexpr uint32_t ShiftCode = 16, CtrlCode = 17, AltCode = 18;
constexpr char16_t DeleteCharacter = 127;

/// Consecutive symbols with consecutive virtual key codes, which are those of ZKeyCode in gui/base/system_event.h.
struct KeyRange {
  KeySym first;
  uint32_t code;
  uint32_t count = 1;
};

constexpr KeyRange KeyRanges[] = {{XK_a, 'A', 26},          {XK_A, 'A', 26},         {XK_0, '0', 10},
                                  {XK_space, 32},           {XK_BackSpace, 8},       {XK_Tab, 9},
                                  {XK_ISO_Left_Tab, 9},     {XK_Return, 13},         {XK_Escape, 27},
                                  {XK_Prior, 33, 3},        {XK_Home, 36, 5},        {XK_Insert, 45},
                                  {XK_Delete, 46},          {XK_F1, 112, 12},        {XK_KP_Enter, 13},
                                  {XK_KP_Prior, 33, 3},     {XK_KP_Home, 36, 5},     {XK_KP_Insert, 45},
                                  {XK_KP_Delete, 46},       {XK_KP_0, 96, 10},       {XK_KP_Multiply, 106, 6},
                                  {XK_Shift_L, ShiftCode},  {XK_Shift_R, ShiftCode}, {XK_Control_L, CtrlCode},
                                  {XK_Control_R, CtrlCode}, {XK_Alt_L, AltCode},     {XK_Alt_R, AltCode}};

uint32_t ToKeyCode(KeySym symbol) {
  for (const KeyRange& range : KeyRanges)
    if (symbol - range.first < range.count) return range.code + static_cast<uint32_t>(symbol - range.first);
  return 0;
}

uint8_t ToModifier(uint32_t code) {
  return code == ShiftCode ? RawInput::Shift : code == CtrlCode ? RawInput::Ctrl : code == AltCode ? RawInput::Alt : 0;
}

/// Whether the present choice of an input method can be opened. One that hangs would hold up all editors for ever, so a
/// thread tries it first, on a connection of its own.
bool DoesInputMethodAnswer() {
  constexpr int Patience = 1000;  // ms
  try {
    return RunWithin(Patience, [] {
      if (const auto connection = X11Connection::Open())
        if (const XIM method = XOpenIM(connection->display, nullptr, nullptr, nullptr)) XCloseIM(method);
    });
  } catch (const std::system_error&) {  // there is no thread to be had
    return false;
  }
}

/// While it lives, a process that the host has left at the locale "C" has one with all letters. An input method can
/// then hand over any text, and still does so later.
class FullLocale {
 public:
  explicit FullLocale(bool wanted) {
    const std::string_view present = setlocale(LC_CTYPE, nullptr);
    if (wanted && (present == "C" || present == "POSIX")) isSet = setlocale(LC_CTYPE, "C.UTF-8");
  }
  ~FullLocale() {
    if (isSet) setlocale(LC_CTYPE, "C");
  }
  FullLocale(const FullLocale&) = delete;
  FullLocale& operator=(const FullLocale&) = delete;

 private:
  bool isSet = false;
};

}  // namespace

X11Keyboard::X11Keyboard(X11Connection& x) : x(x) {
  XkbSetDetectableAutoRepeat(x.display, True, nullptr);  // a held key sends presses only
}

X11Keyboard::~X11Keyboard() {
  Forget(contextWindow);
  if (method) XCloseIM(method);
}

void X11Keyboard::Forget(Window window) {
  if (window != contextWindow) return;
  if (context) XDestroyIC(std::exchange(context, nullptr));
  contextWindow = 0;
  contextFocused = false;
}

void X11Keyboard::FocusInputContext(bool focused) {
  if (!context || std::exchange(contextFocused, focused) == focused) return;
  focused ? XSetICFocus(context) : XUnsetICFocus(context);
}

void X11Keyboard::EndComposition(WindowEvents& events) {
  if (!context || !contextFocused) return;
  const std::unique_ptr<char, int (*)(void*)> rest(Xutf8ResetIC(context), XFree);
  if (rest && *rest) events.Input({.type = RawInput::Type::KeyDown, .text = ToUTF16(rest.get())});
}

// The user's input method or, where that does not run, the one inside Xlib, which composes accents in any locale. Which
// of them Xlib opens is a setting of the whole process, and so the host's.
void X11Keyboard::OpenInputMethod() {
  const std::string_view user = getenv("XMODIFIERS") ? getenv("XMODIFIERS") : "";
  const FullLocale locale(user.find("@im=") != user.npos);  // first, since each locale has a choice of its own
  const char* const present = XSetLocaleModifiers(nullptr);
  std::string hostsChoice = present ? present : "";
  if (hostsChoice.ends_with(user)) hostsChoice.erase(hostsChoice.size() - user.size());  // Xlib appends it each time
  for (const char* choice : {"", "@im=none"}) {
    XSetLocaleModifiers(choice);
    const bool needsServer = !*choice && user.find("@im=") != user.npos;
    if (!method && (!needsServer || DoesInputMethodAnswer())) method = XOpenIM(x.display, nullptr, nullptr, nullptr);
  }
  XSetLocaleModifiers(hostsChoice.c_str());
  XIMCallback onServerEnd{reinterpret_cast<XPointer>(this), [](XIM, XPointer data, XPointer) {
                            auto& keyboard = *reinterpret_cast<X11Keyboard*>(data);
                            keyboard.method = nullptr;
                            keyboard.context = nullptr;
                            keyboard.contextWindow = 0;
                            keyboard.contextFocused = keyboard.triedInputMethod = false;  // the next key opens another
                          }};
  if (method) XSetIMValues(method, XNDestroyCallback, &onServerEnd, nullptr);
}

void X11Keyboard::PrepareInputContext(Window window) {
  // Only at the first key of a text, since the input method reads a large table.
  if (!std::exchange(triedInputMethod, true)) OpenInputMethod();
  if (!method || window == contextWindow) return;
  Forget(contextWindow);
  contextWindow = window;
  context = XCreateIC(method, XNInputStyle, XIMPreeditNothing | XIMStatusNothing, XNClientWindow, window, XNFocusWindow,
                      window, nullptr);
}

bool X11Keyboard::Filter(XEvent& event, bool editsText) {
  if (event.type == KeymapNotify) {  // comes with the focus: keys may have gone up while another window had it
    for (size_t i = 8; i < keys.size(); i++) keys[i].down &= event.xkeymap.key_vector[i / 8] >> i % 8 & 1;
    return true;
  }
  if (event.type == MappingNotify) {
    XRefreshKeyboardMapping(&event.xmapping);
    return true;
  }
  const bool isKey = event.type == KeyPress || event.type == KeyRelease;
  if (event.type == KeyPress && editsText) PrepareInputContext(event.xkey.window);
  if (isKey || (event.type == FocusOut && event.xfocus.mode == NotifyNormal)) FocusInputContext(editsText);
  return (editsText || !isKey) && triedInputMethod && XFilterEvent(&event, None);
}

std::u16string X11Keyboard::LookUp(XKeyEvent& event, KeySym& symbol) {
  std::string text(256, '\0');
  Status status = XLookupBoth;
  const auto look = [&] {
    const int size = static_cast<int>(text.size());
    return context ? Xutf8LookupString(context, &event, text.data(), size, &symbol, &status)
                   : XLookupString(&event, text.data(), size, &symbol, nullptr);
  };
  int length = look();
  if (status == XBufferOverflow) {  // an input method hands over whole sentences
    text.resize(length);
    length = look();
  }
  if (!context && symbol >= XK_nobreakspace && symbol <= XK_ydiaeresis) return {static_cast<char16_t>(symbol)};
  if (status != XLookupChars && status != XLookupBoth) return {};
  return ToUTF16({text.data(), static_cast<size_t>(length)});
}

// Shortcuts such as Ctrl+C must also work where the layout has other letters, or digits only with Shift.
uint32_t X11Keyboard::FindKeyCode(const XKeyEvent& event, KeySym symbol) {
  if (const uint32_t code = ToKeyCode(symbol); code || event.keycode == 0) return code;
  for (const int group : {int(XkbGroupForCoreState(event.state)), 0, 1, 2, 3})
    for (const int level : {0, 1})
      if (const uint32_t code = ToKeyCode(XkbKeycodeToKeysym(x.display, event.keycode, group, level))) return code;
  return 0;
}

void X11Keyboard::Deliver(XKeyEvent event, WindowEvents& events, Window host) {
  Key& key = keys[event.keycode % keys.size()];
  RawInput input{.position = {event.x, event.y}, .keys = ToRawKeys(event.state)};
  if (event.type == KeyRelease) {
    const Key released = std::exchange(key, {});
    if (released.forwarded && host) Forward(event, host);
    input.type = RawInput::Type::KeyUp;
    input.keyCode = released.code;
    input.keys &= ~ToModifier(released.code);
    if (released.code) events.Input(input);
    return;
  }
  KeySym symbol = NoSymbol;
  input.type = RawInput::Type::KeyDown;
  input.text = LookUp(event, symbol);
  std::erase(input.text, DeleteCharacter);
  if (input.keys & (RawInput::Ctrl | RawInput::Alt)) input.text.clear();
  input.keyCode = key.code = FindKeyCode(event, symbol);
  input.keys |= ToModifier(key.code);
  const bool isRealKey = event.keycode != 0;  // else the input method hands over a composed text
  input.repeat = std::exchange(key.down, isRealKey);
  // A key that was sent to us came from the host, which would send it back again.
  if (events.Input(input) || !host || !isRealKey || event.send_event) return;
  key.forwarded = true;
  Forward(event, host);
}

// To the nearest window of the host that listens to keys. Toolkits that read them through an extension listen to none
// in this sense; the event then goes to whoever made the host's top-level window.
void X11Keyboard::Forward(XKeyEvent event, Window host) {
  long mask = NoEventMask;
  for (const Window window : x.GetAncestry(host)) {
    event.window = window;
    XWindowAttributes attributes;
    if (XGetWindowAttributes(x.display, window, &attributes) && attributes.all_event_masks & KeyPressMask) {
      mask = KeyPressMask | KeyReleaseMask;
      break;
    }
    if (x.GetProperty(window, "WM_STATE").type) break;
  }
  event.subwindow = None;
  XEvent sent{.xkey = event};
  XSendEvent(x.display, event.window, False, mask, &sent);
}
