/*
 * Answers the messages of a drag from another program. XdndEnter settles whether files are on
 * offer, and `offersFiles` keeps that for the XdndPosition and XdndDrop messages that follow. A
 * drop reads the list through the selection, turns its lines into paths, replies, and only then
 * calls the window's events. The static methods set the window properties by which sources find a
 * target.
 */
#include "platform/linux/x11_drop.h"

#include <X11/Xatom.h>

#include <charconv>
#include <sstream>

#include "platform/linux/x11_selection.h"

namespace {

constexpr long Version[] = {5};

std::string DecodePercent(std::string_view text) {
  std::string decoded;
  for (size_t i = 0; i < text.size(); i++) {
    const char* digits = text.data() + i + 1;
    uint8_t byte = 0;
    // "a%20b" becomes "a b". A sign without two hex digits after it stays as it is, and so does
    // "%00", which would put a 0 into the path.
    const bool isEscape = text[i] == '%' && i + 2 < text.size() &&
                          std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2 && byte;
    decoded += isEscape ? static_cast<char>(byte) : text[i];
    if (isEscape) i += 2;
  }
  return decoded;
}

/// The paths of the lines "file:/path" and "file://host/path".
std::vector<std::string> ReadFileList(const std::string& list) {
  std::vector<std::string> paths;
  std::istringstream lines(list.c_str());  // some programs end it with a 0
  for (std::string line; std::getline(lines, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (!line.starts_with("file:/")) continue;
    const size_t start = line.find('/', line.starts_with("file://") ? sizeof "file://" - 1 : 0);
    if (start != std::string::npos) paths.push_back(DecodePercent(std::string_view(line).substr(start)));
  }
  return paths;
}

}  // namespace

void X11Drop::SetAware(X11Connection& x, Window window, bool aware) {
  if (aware)
    x.SetProperty(window, x.GetAtom("XdndAware"), XA_ATOM, Version);
  else
    XDeleteProperty(x.display, window, x.GetAtom("XdndAware"));
}

bool X11Drop::TakeFromHost(X11Connection& x, Window host, Window editor) {
  // After false nothing has been changed, so GiveBackToHost must not follow: it would delete
  // properties that the host set itself.
  if (x.GetProperty(host, "XdndAware").type || x.GetProperty(host, "XdndProxy").type) return false;
  const long proxy[] = {static_cast<long>(editor)};
  // XDND requires the proxy window to name itself too, so that a source can tell a valid proxy
  // from a leftover property.
  for (const Window window : {editor, host}) x.SetProperty(window, x.GetAtom("XdndProxy"), XA_WINDOW, proxy);
  SetAware(x, host, true);
  return true;
}

void X11Drop::GiveBackToHost(X11Connection& x, Window host) {
  SetAware(x, host, false);
  XDeleteProperty(x.display, host, x.GetAtom("XdndProxy"));
}

void X11Drop::Handle(const XClientMessageEvent& message, WindowEvents& events) {
  const long* data = message.data.l;
  const auto source = static_cast<Window>(data[0]);
  const auto self = static_cast<long>(message.window);
  const Atom fileList = x.GetAtom("text/uri-list");
  const auto copy = static_cast<long>(x.GetAtom("XdndActionCopy"));

  if (message.message_type == x.GetAtom("XdndEnter")) {
    const bool moreThanThree = data[1] & 1;
    // The message has room for three types, in data[2] to data[4]; a longer list is in a property
    // of the source.
    const auto types = moreThanThree ? x.GetProperty(source, "XdndTypeList").numbers : std::vector(data + 2, data + 5);
    offersFiles = std::ranges::find(types, static_cast<long>(fileList)) != types.end();
  } else if (message.message_type == x.GetAtom("XdndPosition")) {
    const bool taken = offersFiles && events.TakesFiles();
    // The empty rectangle asks the source to keep sending positions, so the answer can change
    // during the drag.
    x.SendMessage(source, "XdndStatus", {self, taken, 0, 0, taken ? copy : 0});
  } else if (message.message_type == x.GetAtom("XdndDrop")) {
    const auto list = offersFiles ? selection.Read(x.GetAtom("XdndSelection"), fileList, data[2]) : std::nullopt;
    const std::vector<std::string> paths = ReadFileList(list.value_or(""));
    // Answered first: taking the files may open a dialog, and the other program waits for this message.
    x.SendMessage(source, "XdndFinished", {self, !paths.empty(), paths.empty() ? 0 : copy});
    // Without this the reply could sit in Xlib's buffer for as long as Dropped runs.
    XFlush(x.display);
    if (!paths.empty()) events.Dropped(paths);
  }
}
