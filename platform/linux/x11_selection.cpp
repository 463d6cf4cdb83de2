/*
 * Exchanges the clipboard with other X programs through one small window, which owns the selection
 * and receives the answers. A new copy is only announced at first; the claim follows when
 * ownership is next asked about. Reading asks the owner for its targets and then for the data,
 * both through the same property, so one request must end before the next begins. In the other
 * direction, requests are answered from the program's own content. Waiting blocks the caller
 * within fixed limits and leaves unrelated events in the queue.
 */
#include "platform/linux/x11_selection.h"

#include <X11/Xatom.h>

#include <cstring>

#include "platform/clipboard.h"
#include "platform/clock.h"
#include "platform/utf8.h"

namespace {

// The GUI thread waits meanwhile, and all editors with it.
constexpr int FirstAnswerMilliseconds = 500;
// Counted from the start of a read, first answer included. Fetch also leaves a slow owner alone
// for this long.
constexpr int AllPiecesMilliseconds = 2000;
constexpr size_t LargestTransfer = 64 << 20;
constexpr const char* TransferProperty = "_TARNWELL_TRANSFER";

// The size plus one takes in the zero that c_str() guarantees: two char16_t units give 6 bytes.
template <class Text>
std::vector<uint8_t> WithFinalZero(const Text& text) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(text.c_str());
  return {bytes, bytes + (text.size() + 1) * sizeof text[0]};
}

// Narrow text is widened byte by byte. For Unicode an odd last byte is dropped, so 5 bytes give 2
// units.
std::u16string GetText(const ClipboardContent& content) {
  std::u16string text(content.bytes.begin(), content.bytes.end());
  if (content.format == UnicodeTextFormat) {
    text.resize(content.bytes.size() / sizeof(char16_t));
    std::memcpy(text.data(), content.bytes.data(), text.size() * sizeof(char16_t));
  }
  // Without a zero, find gives npos and the whole text stays.
  return text.substr(0, text.find(u'\0'));
}

// Latin-1 has no unit from 256 on, so a surrogate pair becomes two question marks.
std::string Encode(const std::u16string& text, bool latin1) {
  std::string bytes;
  if (latin1)
    for (const char16_t unit : text) bytes += unit < 256 ? static_cast<char>(unit) : '?';
  else
    EncodeUTF8(text.data(), static_cast<int>(text.size()), [&](uint32_t byte) { bytes += static_cast<char>(byte); });
  return bytes;
}

}  // namespace

// Made on first use and never mapped here. It needs PropertyChangeMask for the pieces of large
// data; selection events come without a mask.
Window X11Selection::GetWindow() {
  if (window) return window;
  XSetWindowAttributes attributes{.event_mask = PropertyChangeMask};
  return window = XCreateWindow(x.display, x.root, 0, 0, 1, 1, 0, 0, InputOnly, nullptr, CWEventMask, &attributes);
}

// Makes no X request itself: the flag waits for ClaimIfAnnounced.
void X11Selection::Announce() {
  announced = true;
  wakeUp();
}

void X11Selection::ClaimIfAnnounced() {
  // The flag is cleared before the claim, so an announcement that comes meanwhile leads to another
  // claim.
  if (!announced.exchange(false)) return;
  XSetSelectionOwner(x.display, x.GetAtom("CLIPBOARD"), GetWindow(), CurrentTime);
  claimed = true;
}

bool X11Selection::IsOwner() {
  if (x.IsLost()) return false;
  ClaimIfAnnounced();
  // Before a first claim the window may still be 0, which equals None and would make an unowned
  // clipboard look like ours.
  return claimed && XGetSelectionOwner(x.display, x.GetAtom("CLIPBOARD")) == window;
}

// Uses the window as it is, so a claim or a request must have created it before.
bool X11Selection::HandOver() {
  const Atom manager = x.GetAtom("CLIPBOARD_MANAGER");
  if (XGetSelectionOwner(x.display, manager) == None) return false;
  XConvertSelection(x.display, manager, x.GetAtom("SAVE_TARGETS"), x.GetAtom(TransferProperty), window, CurrentTime);
  // It answers when it has pasted all that it wants.
  const uint32_t start = GetMilliseconds();
  XEvent event;
  while (!XCheckTypedWindowEvent(x.display, window, SelectionNotify, &event)) {
    // The manager fetches the content from us before it answers, so without serving here both
    // sides would wait for each other.
    if (XCheckTypedWindowEvent(x.display, window, SelectionRequest, &event)) {
      Serve(event.xselectionrequest);
      continue;
    }
    const int rest = FirstAnswerMilliseconds - static_cast<int>(GetMilliseconds() - start);
    if (rest <= 0) return false;
    x.Poll(rest);
  }
  return event.xselection.property != None;
}

bool X11Selection::IsHeldElsewhere() {
  if (x.IsLost()) return false;
  // Claiming first makes content that was just announced count as ours, not as that of the
  // previous owner.
  ClaimIfAnnounced();
  const Window owner = XGetSelectionOwner(x.display, x.GetAtom("CLIPBOARD"));
  // No owner after our claim: another program has copied something and ended. Our older content must not come back.
  return owner == None ? claimed : owner != window;
}

std::optional<std::vector<uint8_t>> X11Selection::Fetch(uint32_t format, const std::string& name) {
  const std::string target = format == UnicodeTextFormat ? "UTF8_STRING" : format == NarrowTextFormat ? "STRING" : name;
  if (target.empty()) return {};
  const Window owner = XGetSelectionOwner(x.display, x.GetAtom("CLIPBOARD"));
  const uint32_t start = GetMilliseconds();
  // An owner that timed out at 10000 is not asked again before 12000, so repeated pastes don't
  // block each time. A new owner is asked at once.
  if (owner == slowOwner && start - slowSince < AllPiecesMilliseconds) return {};
  const auto data =
      IsOffered(x.GetAtom(target)) ? Read(x.GetAtom("CLIPBOARD"), x.GetAtom(target), CurrentTime) : std::nullopt;
  const uint32_t end = GetMilliseconds();
  // A quick refusal is not slowness, and a success clears the mark even if it took long.
  slowOwner = !data && end - start >= FirstAnswerMilliseconds ? owner : None;
  slowSince = end;
  if (!data) return {};
  if (format == UnicodeTextFormat) return WithFinalZero(ToUTF16(*data));
  if (format == NarrowTextFormat) return WithFinalZero(*data);
  return std::vector<uint8_t>(data->begin(), data->end());
}

// Some programs answer every target with their text.
bool X11Selection::IsOffered(Atom target) {
  const auto targets = Request(x.GetAtom("CLIPBOARD"), x.GetAtom("TARGETS"), CurrentTime);
  // An owner that refuses to list its targets is still asked for the data. One that doesn't answer
  // at all is not, which saves a second wait.
  return targets && (targets->type == None ||
                     std::ranges::find(targets->numbers, static_cast<long>(target)) != targets->numbers.end());
}

void X11Selection::Serve(const XSelectionRequestEvent& request) {
  const Atom property = request.property != None ? request.property : request.target;  // old programs name none
  // Write runs while the answer is being built, so the property is in place before the requestor
  // hears of it. A refusal is answered too, with None.
  XEvent answer{.xselection = {.type = SelectionNotify,
                               .requestor = request.requestor,
                               .selection = request.selection,
                               .target = request.target,
                               .property = Write(request.requestor, property, request.target) ? property : None,
                               .time = request.time}};
  XSendEvent(x.display, request.requestor, False, NoEventMask, &answer);
}

bool X11Selection::Write(Window requestor, Atom property, Atom target) {
  const ClipboardContent content = GetOwnClipboardContent();
  const bool isText = content.format == UnicodeTextFormat || content.format == NarrowTextFormat;
  std::vector<long> targets;
  const auto offer = [&](const std::string& name) { targets.push_back(static_cast<long>(x.GetAtom(name))); };
  if (isText)
    for (const char* name : {"UTF8_STRING", "text/plain;charset=utf-8", "STRING"}) offer(name);
  if (!content.name.empty()) offer(content.name);

  // Must come before the check below, as the list doesn't name TARGETS itself.
  if (target == x.GetAtom("TARGETS")) {
    offer("TARGETS");
    x.SetProperty(requestor, property, XA_ATOM, targets);
    return true;
  }
  if (std::ranges::find(targets, static_cast<long>(target)) == targets.end()) return false;
  const std::string bytes =
      isText ? Encode(GetText(content), target == XA_STRING) : std::string(content.bytes.begin(), content.bytes.end());
  constexpr long RequestHeaderWords = 16;
  // Both limits count words of four bytes, and the extended one is 0 where the server lacks it. A
  // limit of 65535 leaves 65519 words, just under 256 KB; larger content is refused.
  const long maxWords = std::max(XExtendedMaxRequestSize(x.display), XMaxRequestSize(x.display)) - RequestHeaderWords;
  if (static_cast<long>(bytes.size() / 4) > maxWords) return false;
  x.SetBytesProperty(requestor, property, target, bytes);
  return true;
}

// Other events stay in the queue.
bool X11Selection::Await(int type, XEvent& event, uint32_t start, int milliseconds) {
  // The caller sets the start, so several waits can share one limit. An event already queued is
  // taken even when the time is up.
  while (!XCheckTypedWindowEvent(x.display, window, type, &event)) {
    const int rest = milliseconds - static_cast<int>(GetMilliseconds() - start);
    if (rest <= 0) return false;
    x.Poll(rest);
  }
  return true;
}

std::optional<X11Connection::Property> X11Selection::Request(Atom selection, Atom target, Time time) {
  const Atom property = x.GetAtom(TransferProperty);
  XEvent event;
  // One left over from a request that timed out would pass for the answer to this one.
  while (XCheckTypedWindowEvent(x.display, GetWindow(), SelectionNotify, &event)) {
  }  // late answers to earlier requests
  XConvertSelection(x.display, selection, target, property, window, time);
  if (!Await(SelectionNotify, event, GetMilliseconds(), FirstAnswerMilliseconds)) return {};
  // Nothing means no answer in time, while type None means a refusal; IsOffered relies on the
  // difference.
  return event.xselection.property == None ? X11Connection::Property() : x.GetProperty(window, property, true);
}

std::optional<std::string> X11Selection::Read(Atom selection, Atom target, Time time) {
  const uint32_t start = GetMilliseconds();
  auto data = Request(selection, target, time);
  if (!data || data->type == None) return {};
  if (data->type != x.GetAtom("INCR")) return std::move(data->bytes);

  // Large data comes in pieces, each after we have deleted the one before. An empty piece is the last.
  std::string bytes;
  XEvent event;
  while (bytes.size() <= LargestTransfer && Await(PropertyNotify, event, start, AllPiecesMilliseconds)) {
    // Our own deletions raise this event as well.
    if (event.xproperty.state != PropertyNewValue) continue;
    data = x.GetProperty(window, x.GetAtom(TransferProperty), true);
    // Type None means that the property is already gone, as when the event belongs to a value read
    // before. Only an existing empty one ends the transfer.
    if (data->type != None && data->bytes.empty()) return bytes;
    bytes += data->bytes;
  }
  // Out of time or too large: the pieces so far are dropped, as half of the data would pass for
  // all of it.
  return {};
}
