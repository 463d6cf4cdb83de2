// A connection to the X server, with the queries that all parts of the X11 layer use.
#pragma once

#include <X11/Xlib.h>

#include <map>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/window.h"

/// Errors on this connection vanish: a host may destroy its window, and ours with it, at any moment. Requests with a
/// reply answer failure then. The process's error handler, which is the host's, never hears of them.
///
/// The same holds for all requests once the server has ended, or has thrown this client out.
class X11Connection {
 public:
  /// Null without a server, or when it cannot show 24-bit colour.
  static std::shared_ptr<X11Connection> Open();
  ~X11Connection();
  X11Connection(const X11Connection&) = delete;
  X11Connection& operator=(const X11Connection&) = delete;

  /// From then on nothing may be created on the connection.
  bool IsLost();
  Atom GetAtom(const std::string& name);

  struct Property {
    Atom type = 0;  // 0 when there is no such property
    std::string bytes;
    std::vector<long> numbers;  // in place of bytes, for 32-bit items
  };
  Property GetProperty(Window window, Atom name, bool remove = false);
  Property GetProperty(Window window, const char* name) { return GetProperty(window, GetAtom(name)); }
  void SetProperty(Window window, Atom name, Atom type, std::span<const long> numbers);
  void SetBytesProperty(Window window, Atom name, Atom type, std::string_view bytes);
  void SendMessage(Window window, const char* type, std::initializer_list<long> data);

  /// The window and those above it, without the root.
  std::vector<Window> GetAncestry(Window window);
  /// The windows that contain the pointer, from the top level down.
  std::vector<Window> GetWindowsUnderPointer();
  NativePoint GetScreenPosition(Window window);
  struct Pointer {
    NativePoint position;  // in the window that was asked about
    unsigned state = 0;    // buttons and modifiers
    Window child = 0;
  };
  Pointer QueryPointer(Window window);
  /// Sleeps until the server sends something, `otherFile` can be read or the time is over. True for `otherFile`.
  bool Poll(int milliseconds, int otherFile = -1);

  Display* const display;
  const Window root;
  Visual* visual = nullptr;  // of Depth
  Colormap colormap = 0;
  static constexpr int Depth = 24;

 private:
  explicit X11Connection(Display* display) : display(display), root(DefaultRootWindow(display)) {}

  std::map<std::string, Atom> atoms;
};

/// Describes pixels for XPutImage, without copying them.
XImage DescribeImage(NativePixels pixels, int depth);

std::u16string ToUTF16(std::string_view text);
