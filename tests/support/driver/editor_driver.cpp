/*
 * Operates the built plug-in's editor on a virtual display as a user and a host would. Controls
 * are found by paths in the list that the plug-in itself reports; real mouse and key events go to
 * the display, and Inspect then lets the editor catch up. Whatever may take time is polled through
 * WaitUntil, which keeps the session running between tries. The host's side is the session: its
 * player runs the sound, and its edits are gathered here for the tests to check.
 */
#include "tests/support/driver/editor_driver.h"

#include <map>

#include "core/base/exception.h"
#include "editor/host/inspection.h"
#include "tests/built/built_plugin.h"
#include "tests/support/plain_text.h"

namespace {

constexpr int BlockSize = 512;

/// The names of `wanted` occur in `path` in their order, and both end with the same one.
bool Matches(const std::string& path, const std::string& wanted) {
  // A leading slash asks for a control directly below its window: "/Graph" fits "Main/Graph", but
  // not "Main/Panel/Graph".
  if (wanted.starts_with('/')) return path.ends_with(wanted) && path.find('/') == path.size() - wanted.size();
  // Slashes at both ends let each name be searched as a whole, so that "Gain" does not fit "Gain
  // 4".
  const std::string names = "/" + path + "/";
  size_t at = 0;
  std::istringstream parts(wanted);
  for (std::string name; std::getline(parts, name, '/');) {
    // The end of the text is reached with the last name, which has to be the last of the path too.
    // "Band/Gain" fits "Main/Band/Knobs/Gain", with Knobs skipped.
    if (parts.eof()) return names.substr(at).ends_with("/" + name + "/");
    at = names.find("/" + name + "/", at);
    if (at == names.npos) return false;
    // Stops on the slash behind the name, which is also the one in front of the next.
    at += name.size() + 1;
  }
  // Reached when `wanted` is empty or ends with a slash.
  return false;
}

/// The first control that fits, in the newest window that has one.
std::optional<SeenControl> Search(const std::vector<SeenControl>& controls,
                                  const std::function<bool(const SeenControl&)>& fits) {
  std::optional<SeenControl> found;
  bool foundInWindow = false;
  for (const SeenControl& control : controls) {
    // A path without a slash is a window, and what follows belongs to it. A match in a later
    // window replaces the earlier one, so a menu on top wins over the editor below it.
    if (control.path.find('/') == std::string::npos) foundInWindow = false;
    if (foundInWindow || !fits(control)) continue;
    found = control;
    foundInWindow = true;
  }
  return found;
}

std::string Describe(const std::vector<SeenControl>& controls) {
  std::string text = " The screen shows:\n";
  for (const SeenControl& control : controls) text += "  " + control.path + "  '" + control.text + "'\n";
  return text;
}

ZSound MakeNamedSound(const std::string& name, double seconds) {
  ZSound sound{EditorDriver::SampleRate, {}};
  if (!MakeSound(name, seconds, sound)) throw std::runtime_error("There is no sound '" + name + "'");
  return sound;
}

double GetSecondHalfPower(const std::vector<float>& samples) {
  double power = 0;
  // The first half is left out, as latency and settling would falsify it. This is a sum and not a
  // mean, so only sounds of the same length can be compared.
  for (size_t i = samples.size() / 2; i < samples.size(); i++) power += samples[i] * samples[i];
  return power;
}

}  // namespace

NativePoint SeenControl::At(double x, double y) const {
  // Fractions of the box, where 1 is its last pixel and not the one behind it: with x 10 and width
  // 5, At(1, 0) has x 14.
  return {box.x + static_cast<int>(x * (box.width - 1)), box.y + static_cast<int>(y * (box.height - 1))};
}

EditorDriver::EditorDriver(VirtualDisplay& x, PluginFormat format, ZPoint position)
    : x(x),
      plugin(ZLoadedPlugin::Open(format == PluginFormat::VST2 ? BuiltLibrary() : BuiltBundle())),
      position(position) {
  plugin->Prepare(SampleRate, BlockSize);
  session = std::make_unique<ZEditorSession>(*plugin, MakeNamedSound("noise", 2), BlockSize);
  Open();
}

EditorDriver::~EditorDriver() {
  // Ends the session first, so that gestures made while the editor closes are checked too.
  session.reset();
  EXPECT_EQ(plugin->GetGestures().mistakes, 0) << "edits that no host can record";
}

void EditorDriver::Open(bool parentWithAlpha) {
  // The plug-in lets a host wait for ten seconds, in which a busy machine may not build an editor.
  const auto patienceEnd = std::chrono::steady_clock::now() + std::chrono::seconds(10);
  const auto opens = [&] {
    try {
      session->OpenEditor(position, parentWithAlpha);
      return true;
    } catch (const ZException&) {
      // An error within the ten seconds is a real one and is passed on. Later it may just mean
      // that the time ran out, so the editor is opened again.
      if (std::chrono::steady_clock::now() < patienceEnd) throw;
      return false;
    }
  };
  if (!Eventually(opens) || !WaitUntil([&] { return x.CanBeSeen(session->window->GetHandle()) && !Inspect().empty(); }))
    throw std::runtime_error("The editor does not show");
}

// Looking

std::vector<SeenControl> InspectControls(ZLoadedPlugin& plugin, XWindow parent) {
  // Looked up by name in the loaded library, so the plug-in's own copy of the function runs. The
  // declaration in the header gives its type, and both have to agree.
  const auto inspect = reinterpret_cast<decltype(&InspectEditor)>(plugin.FindExport("ZInspectEditor"));
  // Captures nothing, so that it can be passed as a plain function pointer. The list travels
  // through the void pointer.
  const auto receive = [](void* list, const ZInspectedControl& c) {
    static_cast<std::vector<SeenControl>*>(list)->push_back(
        {c.path, PlainText(c.text), {c.x, c.y, c.width, c.height}, c.enabled, c.on, c.focused});
  };
  std::vector<SeenControl> controls;
  inspect(parent, receive, &controls);
  return controls;
}

std::vector<SeenControl> EditorDriver::Inspect() {
  // Without an open editor there are no controls, which callers see as nothing found.
  if (!session->window) return {};
  std::vector<SeenControl> controls = InspectControls(*plugin, session->window->GetHandle());
  session->Idle();
  return controls;
}

std::optional<SeenControl> EditorDriver::TryFind(const std::string& path) {
  return Search(Inspect(), [&](const SeenControl& control) { return Matches(control.path, path); });
}

SeenControl EditorDriver::Find(const std::string& path) {
  std::optional<SeenControl> found;
  // Tries again until the control shows up, so a test may ask for one right after the click that
  // opens it.
  if (!WaitUntil([&] { return (found = TryFind(path)).has_value(); }))
    throw std::runtime_error("There is no control '" + path + "'." + Describe(Inspect()));
  return *found;
}

ZBitmap EditorDriver::Screenshot() {
  Inspect();  // paints
  Inspect();  // its round trip lets the display take the pixels
  return session->window->CaptureScreen();
}

void EditorDriver::SaveScreenshot(const std::string& name) {
  // Without the variable no picture is taken at all.
  if (const char* folder = getenv("BRENVIK_SCREENSHOTS"))
    WritePng(std::string(folder) + "/" + name + ".png", Screenshot());
}

// Waiting

bool EditorDriver::WaitUntil(const std::function<bool()>& condition) {
  return Eventually([&] {
    // The editor gets its turn before each look, or nothing that is waited for could happen.
    session->Idle();
    return condition();
  });
}

testing::AssertionResult EditorDriver::Shows(const std::string& path, const std::string& text) {
  std::string shown;
  // Find throws if the control does not exist, so only a wrong text ends as a failed assertion.
  if (WaitUntil([&] { return (shown = Find(path).text) == text; })) return testing::AssertionSuccess();
  return testing::AssertionFailure() << path << " shows '" << shown << "'";
}

testing::AssertionResult EditorDriver::IsGone(const std::string& path) {
  if (WaitUntil([&] { return !TryFind(path); })) return testing::AssertionSuccess();
  return testing::AssertionFailure() << path << " is still shown";
}

testing::AssertionResult EditorDriver::WasEdited(const std::string& parameter) {
  const int index = plugin->FindParameter(parameter);
  std::optional<double> told;
  const bool agrees = WaitUntil([&] {
    // The last edit of the parameter counts. Edits pile up until ForgetEdits, so one from an
    // earlier step can satisfy this if it still agrees with the value.
    for (const ZEditorSession::Edit& edit : GetEdits())
      if (edit.index == index) told = edit.value;
    return told && std::abs(*told - plugin->GetValue(index)) < 1e-6;
  });
  if (agrees) return testing::AssertionSuccess();
  if (!told) return testing::AssertionFailure() << "the host was not told of " << parameter;
  return testing::AssertionFailure() << "the host was told " << *told << ", but the value is "
                                     << plugin->GetValue(index);
}

// The mouse and the keys

NativePoint EditorDriver::Resolve(const Target& target) {
  return target.path.empty() ? target.point : Find(target.path).At();
}

// Only time keeps two presses at one place apart.
void EditorDriver::AvoidDoubleClick(NativePoint point) {
  using namespace std::chrono_literals;
  // Only a press within 4 pixels of the last one has to wait, and only for what is left of the 520
  // ms.
  if (std::abs(point.x - lastPress.x) <= 4 && std::abs(point.y - lastPress.y) <= 4)
    std::this_thread::sleep_until(lastPressTime + 520ms);
}

void EditorDriver::MoveTo(const Target& target) {
  x.MoveTo(Resolve(target));
  Inspect();
}

void EditorDriver::MoveBy(NativePoint distance) {
  x.MoveBy(distance);
  Inspect();
}

void EditorDriver::BeginPress(const Target& target, Button button) {
  NativePoint point = Resolve(target);
  MoveTo(point);
  // A new window is elsewhere until the window manager has put it into its frame.
  x.AwaitWindowManager();
  // Looks for the control again until it is found where the mouse already is. For a target that is
  // a point, this ends at once.
  for (NativePoint now; (now = Resolve(target)) != point; point = now) MoveTo(now);
  AvoidDoubleClick(point);
  // Leaves the press unhandled by this driver: Press inspects afterwards, while Click and
  // DoubleClick send further events first.
  x.SetButton(button, true);
  lastPress = point;
  lastPressTime = std::chrono::steady_clock::now();
}

void EditorDriver::Press(const Target& target, Button button) {
  BeginPress(target, button);
  Inspect();
}

void EditorDriver::Release(Button button) {
  x.SetButton(button, false);
  Inspect();
}

void EditorDriver::Click(const Target& target, Button button) {
  // Users let go while the editor still works on the press. A button that is held until then repeats its step.
  BeginPress(target, button);
  Release(button);
}

void EditorDriver::DoubleClick(const Target& target) {
  BeginPress(target, Left);
  // Together with the press above this is down, up, down, up. The second press skips
  // AvoidDoubleClick on purpose, and its time is noted below, so that a later click keeps its
  // distance from it.
  for (bool down : {false, true, false}) x.SetButton(Left, down);
  lastPressTime = std::chrono::steady_clock::now();
  Inspect();
}

void EditorDriver::Drag(const Target& from, NativePoint distance, int steps) {
  Press(from);
  for (; steps > 0; steps--) {
    // Divides what is left by the steps left, so that rounding loses nothing: 10 pixels in 3 steps
    // become 3, 3 and 4.
    const NativePoint step{distance.x / steps, distance.y / steps};
    MoveBy(step);
    distance = {distance.x - step.x, distance.y - step.y};
  }
  Release();
}

void EditorDriver::Wheel(const Target& target, int notches) {
  // X reports the wheel as buttons, with one press and release for each notch.
  constexpr int WheelUp = 4, WheelDown = 5;
  MoveTo(target);
  for (int i = 0; i < std::abs(notches); i++)
    for (bool down : {true, false}) x.SetButton(notches > 0 ? WheelUp : WheelDown, down);
  Inspect();
}

void EditorDriver::Choose(const std::string& text) {
  const auto isRow = [&](const SeenControl& control) {
    // Rows are recognized by a last name made of digits only. A path without a slash is taken
    // whole, as npos + 1 is 0.
    const std::string name = control.path.substr(control.path.rfind('/') + 1);
    return name.find_first_not_of("0123456789") == name.npos && control.text.starts_with(text);
  };
  std::optional<SeenControl> row;
  if (!WaitUntil([&] { return (row = Search(Inspect(), isRow)).has_value(); }))
    throw std::runtime_error("There is no row '" + text + "'." + Describe(Inspect()));
  Click(row->At());
}

void EditorDriver::Key(const std::string& name) {
  x.Key(name);
  Inspect();
}

void EditorDriver::Type(const std::string& text) {
  static const std::map<char, std::string> names{{' ', "space"}, {'-', "minus"}, {'.', "period"},
                                                 {',', "comma"}, {'+', "equal"}, {'%', "5"}};
  for (const char c : text) {
    std::optional<HeldKey> shift;
    // Plus and percent are typed as shifted "equal" and "5", as on a US keyboard. Shift is held
    // for this one character only.
    if (std::isupper(c) || c == '+' || c == '%') shift.emplace(x, "Shift_L");
    Key(names.contains(c) ? names.at(c) : std::string(1, static_cast<char>(std::tolower(c))));
  }
}

void EditorDriver::TypeValue(const Target& target, const std::string& text) {
  const XWindow focusBefore = x.GetFocus();
  {
    // Shift has to be up again before the text is typed, hence the scope.
    const HeldKey shift = Hold("Shift_L");
    Click(target);
  }
  // The plug-in's own window inside the host's. The click may give it the focus, which does not
  // yet mean that a text entry is open.
  const XWindow embedded = x.GetChildren(session->window->GetHandle()).at(0);
  if (!WaitUntil([&] { return x.GetFocus() != focusBefore && x.GetFocus() != embedded; }))
    throw std::runtime_error("No text entry has taken the keyboard." + Describe(Inspect()));
  Type(text);
  Key("Return");
}

// The host

void EditorDriver::Automate(const std::string& parameter, const std::string& text) {
  // Changes the value between two blocks of the player, as this thread is not the one that plays.
  session->player->BetweenBlocks([&] { plugin->SetText(plugin->FindParameter(parameter), text); });
}

std::string EditorDriver::ParameterText(const std::string& parameter) {
  return plugin->GetText(plugin->FindParameter(parameter));
}

const std::vector<ZEditorSession::Edit>& EditorDriver::GetEdits() {
  Inspect();
  // Taking the edits removes them from the session, so they are added to the driver's own list.
  // The answer refers to that list, and later calls change it.
  for (const ZEditorSession::Edit& edit : session->TakeEdits()) edits.push_back(edit);
  return edits;
}

void EditorDriver::ForgetEdits() {
  // Collects what is still on its way first, or it would turn up as a new edit afterwards.
  GetEdits();
  edits.clear();
}

double EditorDriver::MeasureGain(double hertz, double levelDb) {
  constexpr double MadeLevelDb = -18;
  ZSound sine = MakeNamedSound("sine:" + std::to_string(hertz), 0.8);
  // Scales from the level at which the sine is made: for -6 dB it is raised by 12 dB, a factor of
  // about 4.
  const auto factor = static_cast<float>(std::pow(10, (levelDb - MadeLevelDb) / 20));
  for (auto& channel : sine.channels)
    for (float& sample : channel) sample *= factor;
  Inspect();
  // The player has to pause for this, since both would otherwise run the same plug-in at once.
  const ZSound result = session->player->BetweenBlocks([&] { return ::Play(*plugin, sine, BlockSize); });
  // A ratio of powers, hence 10 and not 20: four times the power is 6 dB. Only the first channel
  // is measured.
  return 10 * std::log10(GetSecondHalfPower(result.channels[0]) / GetSecondHalfPower(sine.channels[0]));
}

void EditorDriver::Play(const std::string& sound) {
  session->player->SetSound(MakeNamedSound(sound, 2));
}
