/*
 * Plays the user for the toolkit, with a TestDisplay in place of a screen and a clock that moves
 * only when told to. Mouse and key helpers put raw input into the display's queue, and Settle then
 * pumps until nothing is left to do. Advance moves the clock from timer to timer and settles after
 * each step. Modal windows are answered by scripts queued beforehand with InModal, which run
 * either from Settle or, inside a modal loop, from OnIdle. Errors from handlers are collected and
 * fail the test at its end.
 */
#include "tests/support/gui/gui_test.h"

#include "core/io/file_stream.h"
#include "core/xml/xml_item.h"
#include "gfx/image_files.h"
#include "gui/base/caption_button.h"
#include "gui/base/gui_timer.h"
#include "gui/base/loop_stack.h"
#include "gui/base/style.h"
#include "gui/base/window_procedure.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "gui/files/folder_reader.h"
#include "platform/clock.h"
#include "tests/support/gui/test_display.h"

namespace {

using Action = RawInput::Type;

uint8_t Modifiers(uint8_t keys) {
  return keys & ZKeys::Modifiers;
}

// One byte carries the modifiers and the button together. With no button bits the left one is
// meant, so ZKeys::Shift alone is a left click with Shift.
RawInput Button(Action type, uint8_t keys) {
  const uint8_t button = keys & ~ZKeys::Modifiers;
  return {.type = type, .keys = Modifiers(keys), .button = button ? button : uint8_t(RawInput::Left)};
}

bool IsLetter(uint32_t code) {
  return code >= 'A' && code <= 'Z';
}

/// Whether the key's code is that of the character it types.
bool TypesItsCode(uint32_t code) {
  return (code >= '0' && code <= '9') || code == ZKeyCode::Space || code == ZKeyCode::Enter || code == ZKeyCode::Tab ||
         code == ZKeyCode::Backspace || code == ZKeyCode::Escape;
}

// Letter keys have the codes of capitals: 'A' types "a", and "A" with Shift. Ctrl and Alt make a
// key a command, which types nothing. Keypad keys index the string by their distance from Keypad0,
// so the eleventh types "*".
std::u16string GetTypedText(uint32_t code, uint8_t keys) {
  if (keys & (ZKeys::Ctrl | ZKeys::Alt)) return {};
  if (IsLetter(code)) return {char16_t(keys & ZKeys::Shift ? code : code - 'A' + 'a')};
  if (code >= ZKeyCode::Keypad0 && code < ZKeyCode::F1) return {u"0123456789*+,-./"[code - ZKeyCode::Keypad0]};
  return TypesItsCode(code) ? std::u16string{char16_t(code)} : std::u16string();
}

/// The buttons of a caption are numbered; their descriptions have the names.
ZControl* FindCaptionButton(const ZControl& root, const ZString& name) {
  for (const auto& description : root.CaptionButtons)
    if (description->Name == name) return description->Button;
  for (const ZControl* child : root.Children)
    if (ZControl* found = FindCaptionButton(*child, name)) return found;
  return nullptr;
}

void ConfigureScale(ZStyle& style, double scale) {
  ZXMLItem configuration("Configuration");
  for (const char* name : {"ResizeX", "ResizeY"}) configuration.SetAttribute(name, scale);
  style.ReadConfiguration(configuration);
}

}  // namespace

TestGui::TestGui(double scale) : homeVariable("HOME", home.GetPath("").ToUTF8()) {
  CloseOnDeactivateDefault = true;  // as in the product
  TabletMode = false;
  ZFolderReader::Patience = 20000;  // a busy machine must not change what a dialog shows
  auto newDisplay = std::make_unique<TestDisplay>();
  // ZWindows takes over the display below; this plain pointer stays for the helpers.
  display = newDisplay.get();
  display->onIdle = [this] { OnIdle(); };
  auto style = CreateDefaultStyle();
  // The scale must be in the style before ZWindows is created with it.
  if (scale != 1) ConfigureScale(*style, scale);
  ZWindows::Create(std::move(style), std::move(newDisplay))->ShowError = [this](ZControl*, const ZString& message) {
    errors.push_back(message);
  };
}

// A handler's exception does not reach the test's own code, and a script that never ran means that
// its checks never ran. Both therefore count as failures here.
TestGui::~TestGui() {
  for (const ZString& message : errors) ADD_FAILURE() << "A handler threw: " << message.ToUTF8();
  if (!scripts.empty()) ADD_FAILURE() << "No modal window opened for " << scripts.size() << " of the scripts";
}

// The style has to be loaded anew at the changed scale before the windows take their measures from
// it again.
void TestGui::SetScale(double scale) {
  ConfigureScale(DefaultStyle(), scale);
  DefaultStyle().Load(ZWindows::Get());
  for (ZControl* window : ZWindows::Get()->Windows) window->ReapplyStyle();
  Settle();
}

void TestGui::Show(ZControl& window, ZPoint size) {
  // The size counts only at the first showing; a window that already has its native one keeps its
  // place and size.
  if (!window.TopLevel.Native) window.TopLevel.InitializeWindow(nullptr, window.Name, false, {100, 100}, size);
  window.TopLevel.ShowWindow();
  window.TopLevel.ActivateWindow();
  Settle();
}

// Handlers and scripts may queue more input or open further dialogs, so the pump repeats until a
// round leaves neither. A script is only looked for once the queue is empty, when the dialog has
// received all earlier input.
void TestGui::Settle() {
  do {
    WindowSystem().ProcessMessages();
    // Deleting an editor waits for the end of a pump, as it does for that of a modal loop.
    ZWindows::RunGuarded([] { GlobalEventProcessor.ProcessEvents(); });
  } while (!display->queue.empty() || RunDialogScript());
}

void TestGui::Advance(int milliseconds) {
  Settle();
  while (milliseconds > 0) {
    const int next = ZGuiTimer::GetMillisecondsToNext();
    // Stops at each timer on the way: with one timer every 50 ms, 120 ms pass as 50, 50 and 20. A
    // negative answer means that no timer runs, and the rest passes at once. A timer that is due
    // already still costs 1 ms, so the loop comes to its end.
    const int step = next < 0 ? milliseconds : std::clamp(next, 1, milliseconds);
    display->now += step;
    milliseconds -= step;
    Settle();
  }
}

// For work that other threads do. Each round moves the test clock by a tick for the GUI's timers
// and sleeps for 1 ms to give those threads time.
bool TestGui::WaitUntil(const std::function<bool()>& condition) {
  Settle();
  for (const uint32_t start = GetMilliseconds(); !condition(); SleepMilliseconds(1)) {
    if (GetMilliseconds() - start > 20000) return false;
    Advance(ZGuiTimer::TickMilliseconds);
  }
  return true;
}

// No user is fast enough to press within the moment after a window has closed, in which presses are swallowed.
void TestGui::AwaitMouse() {
  const auto until = ZWindows::Get()->IgnoreMouseUntil;
  // A moment that has passed gives a negative difference, for which Advance only settles.
  Advance(until ? static_cast<int32_t>(*until - display->now) : 0);
}

void TestGui::QueueMoveTo(Spot spot, uint8_t keys) {
  AwaitMouse();
  // The position is read after the wait, during which timers may have moved the control.
  const ZPoint point = spot.control.AbsPos + spot.point;
  display->QueueMoveTo(GetNative(spot.control).handle, {point.x, point.y}, Modifiers(keys));
}

void TestGui::MoveTo(Spot spot, uint8_t keys) {
  QueueMoveTo(spot, keys);
  Settle();
}

void TestGui::MoveBy(ZPoint distance, uint8_t keys) {
  display->QueueMoveBy({distance.x, distance.y}, Modifiers(keys));
  Settle();
}

void TestGui::Press(Spot spot, uint8_t keys) {
  QueueMoveTo(spot, keys);
  display->QueueMouse(Button(Action::Press, keys));
  Settle();
}

void TestGui::Release(uint8_t keys) {
  display->QueueMouse(Button(Action::Release, keys));
  Settle();
}

void TestGui::Click(Spot spot, uint8_t keys) {
  // With no steps, Drag queues just the move, the press and the release.
  Drag(spot, {}, keys, 0);
}

void TestGui::DoubleClick(Spot spot, uint8_t keys) {
  QueueMoveTo(spot, keys);
  for (const Action type : {Action::Press, Action::Release, Action::DoubleClick, Action::Release})
    display->QueueMouse(Button(type, keys));
  Settle();
}

// The second half of a double click, where the pointer is. Plainly called, it expects that the
// test has sent the first click. With `closedMenu` that first click goes into closing a menu
// opened here, so the window below gets a DoubleClick without the press that belongs to it.
void TestGui::PressAgain(bool closedMenu) {
  if (closedMenu) {
    ZWindow menu;
    // Centring would override the position that keeps the menu away from the pointer.
    menu.TopLevel.MoveToScreenCenter = false;
    menu.TopLevel.InitializeWindow(nullptr, "Menu", false, {-200, -200}, {100, 100});
    menu.TopLevel.ShowModeless(GetActiveWindow());
    Settle();
    for (const Action type : {Action::Press, Action::Release}) display->QueueMouse(Button(type, 0));
    Settle();
    EXPECT_FALSE(menu.TopLevel.IsShown());
  }
  for (const Action type : {Action::DoubleClick, Action::Release}) display->QueueMouse(Button(type, 0));
  Settle();
}

void TestGui::Drag(Spot from, ZPoint distance, uint8_t keys, int steps) {
  QueueMoveTo(from, keys);
  display->QueueMouse(Button(Action::Press, keys));
  for (; steps > 0; steps--) {
    // Divides what is left by the steps left, so that rounding loses nothing: 10 pixels in 4 steps
    // go as 2, 2, 3 and 3.
    const ZPoint step{distance.x / steps, distance.y / steps};
    display->QueueMoveBy({step.x, step.y}, Modifiers(keys));
    distance = distance - step;
  }
  display->QueueMouse(Button(Action::Release, keys));
  Settle();
}

void TestGui::Wheel(Spot spot, int notches, uint8_t keys) {
  QueueMoveTo(spot, keys);
  // Each notch is an event of its own, so -3 sends three of -120. Zero only moves the pointer.
  for (int i = 0; i < std::abs(notches); i++)
    display->QueueMouse({.type = Action::Wheel, .keys = Modifiers(keys), .wheel = notches > 0 ? 120 : -120});
  Settle();
}

void TestGui::ClickOutside() {
  display->QueueMoveTo(0, {-1, -1}, 0);
  for (const Action type : {Action::Press, Action::Release}) display->QueueMouse(Button(type, 0));
  Settle();
}

bool TestGui::DropFiles(Spot spot, const std::vector<ZString>& paths) {
  MoveTo(spot);
  std::vector<std::string> names;
  for (const ZString& path : paths) names.push_back(path.ToUTF8());
  TestWindow& native = GetNative(spot.control);
  // False both for a window that takes no files, which is then not asked, and for a handler that
  // declines them.
  const bool taken = native.acceptsFiles && native.events.Dropped(names);
  Settle();
  return taken;
}

void TestGui::QueueKey(uint32_t code, uint8_t keys, std::u16string text) {
  display->QueueKey({.type = Action::KeyDown, .keys = keys, .keyCode = code, .text = std::move(text)});
  display->QueueKey({.type = Action::KeyUp, .keys = keys, .keyCode = code});
}

void TestGui::Key(uint32_t code, uint8_t keys) {
  QueueKey(code, keys, GetTypedText(code, keys));
  Settle();
}

void TestGui::KeyDown(uint32_t code, uint8_t keys, bool repeat) {
  display->QueueKey(
      {.type = Action::KeyDown, .keys = keys, .keyCode = code, .repeat = repeat, .text = GetTypedText(code, keys)});
  Settle();
}

void TestGui::KeyUp(uint32_t code, uint8_t keys) {
  display->QueueKey({.type = Action::KeyUp, .keys = keys, .keyCode = code});
  Settle();
}

void TestGui::Type(const ZString& text) {
  for (const char16_t unit : text.ToWide()) {
    const uint32_t capital = unit >= 'a' && unit <= 'z' ? unit - 'a' + 'A' : unit;
    // "a" goes as code 'A' without Shift, "A" as the same code with Shift. A character such as "-"
    // has no code here and goes as 0, so only its text tells what was typed.
    QueueKey(IsLetter(capital) || TypesItsCode(unit) ? capital : 0, IsLetter(unit) ? ZKeys::Shift : 0, {unit});
  }
  Settle();
}

void TestGui::InModal(std::function<void(ZControl&)> script) {
  scripts.push_back(std::move(script));
}

// Serves dialogs that are shown without a modal loop of their own; those inside one are left to
// OnIdle. Answers whether a script ran, so that Settle pumps again for what it did.
bool TestGui::RunDialogScript() {
  const auto isOpen = [](const ZControl* window) {
    return window->TopLevel.IsShown() && window->TopLevel.IsDialog() && !window->TopLevel.IsModeless() &&
           !ZWindowDescriptor::Of(*window)->inModalLoop;
  };
  const auto& windows = ZWindows::Get()->Windows;
  const auto newest = std::find_if(windows.rbegin(), windows.rend(), isOpen);
  if (scripts.empty() || newest == windows.rend() || *newest == scriptedDialog) return false;
  // A script calls helpers that settle and so come back here. Remembering the dialog keeps the
  // next script from running on it meanwhile, while a second dialog opened by the script does get
  // that next one. The outer dialog is restored afterwards for such nesting.
  const ZControl* const outer = std::exchange(scriptedDialog, *newest);
  const auto script = std::move(scripts.front());
  scripts.pop_front();
  {
    const ZLoopScope scope(*newest, [] {});  // keeps the dialog, as a modal loop does
    ZWindows::RunGuarded([&] { script(**newest); });
  }
  scriptedDialog = outer;
  return true;
}

// Without a modal window, quitting ends the pump, and Settle goes on. With one, nothing but a
// script can bring the loop further, so a missing script is reported and the window cancelled, or
// the test would hang.
void TestGui::OnIdle() {
  const ZControlRef<> window = WindowSystem().GetModalWindow();
  if (!window) return WindowSystem().PostQuit();
  if (scripts.empty()) {
    ADD_FAILURE() << "The modal window '" << window->Name.ToUTF8() << "' (" << window->GetCaption().ToUTF8()
                  << ") waits for the user";
    return WindowSystem().EndModal(*window, ZResult::Cancel);
  }
  const auto script = std::move(scripts.front());
  // Taken off before it runs, since the script may open another modal window that needs the next
  // one.
  scripts.pop_front();
  ZWindows::RunGuarded([&] { script(*window); });
}

// Resolves one name per call: "Bands/gain4" finds "Bands" below the root, then "gain4" below that.
// The exception names the part of the path that was left and the control where the search stopped.
ZControl& TestGui::FindByPath(ZControl& root, const std::string& path) {
  const size_t slash = path.find('/');
  const ZString name = ZString::FromUTF8(path.substr(0, slash));
  ZControl* found = root.FindControl(name);
  if (!found) found = FindCaptionButton(root, name);
  if (!found) throw std::runtime_error("No control '" + path + "' in '" + root.Name.ToUTF8() + "'");
  return slash == std::string::npos ? *found : FindByPath(*found, path.substr(slash + 1));
}

ZControl* TestGui::FindWindow(const ZString& name) {
  ZControl* found = nullptr;
  for (ZControl* window : ZWindows::Get()->Windows)
    if (WindowSystem().IsVisible(*window) && (window->Name == name || window->GetCaption() == name)) found = window;
  return found;
}

ZControl* TestGui::GetActiveWindow() {
  return WindowSystem().GetForegroundControl();
}

TestWindow& TestGui::GetNative(ZControl& control) {
  TestWindow* native = display->Find(WindowSystem().GetNativeHandle(*control.Window));
  if (!native) throw std::runtime_error("The window of '" + control.Name.ToUTF8() + "' is not initialized");
  return *native;
}

ZBitmap TestGui::GetPixels(ZControl& control) {
  Settle();
  const ZBitmap& screen = GetNative(control).screen;
  ZBitmap pixels(control.GetSize().x, control.GetSize().y);
  const ZPoint origin = control.AbsPos;
  // Only the part on the window's bitmap is copied. A control at x = -10 has its first visible
  // column at 0, which lands in column 10 of the result. The rectangle's edges are inclusive,
  // hence the separate test for an empty one.
  const ZRect area = pixels.GetBounds().Moved(origin.x, origin.y).Intersect(screen.GetBounds());
  for (int y = area.top; y <= area.bottom && !area.IsEmpty(); y++)
    std::copy_n(screen.GetRow(y) + area.left, area.Width(), pixels.GetRow(y - origin.y) + area.left - origin.x);
  return pixels;
}

// A point outside the window's bitmap gives a default ZColor instead of an error.
ZColor TestGui::GetPixel(Spot spot) {
  Settle();
  const ZBitmap& screen = GetNative(spot.control).screen;
  const ZPoint point = spot.control.AbsPos + spot.point;
  return screen.GetBounds().Contains(point.x, point.y) ? screen.GetRow(point.y)[point.x] : ZColor();
}

void TestGui::SavePng(ZControl& control, const std::string& path) {
  ZStdFileStream file(ZString::FromUTF8(path), ZStdFileStream::Mode::Create);
  SavePNG(GetPixels(control), file);
  file.Close();
}
