#include "tests/built/editor/monkey/monkey.h"

#include "tests/support/x11/desktop.h"

namespace {

constexpr int Left = 1, Middle = 2, Right = 3, WheelUp = 4, WheelDown = 5;

const char* const Modifiers[] = {"Shift_L", "Control_L", "Alt_L"};

const char* const Keys[] = {"Return",
                            "Escape",
                            "Tab",
                            "space",
                            "Delete",
                            "BackSpace",
                            "Insert",
                            "Up",
                            "Down",
                            "Left",
                            "Right",
                            "Home",
                            "End",
                            "Prior",
                            "Next",
                            "F1",
                            "F2",
                            "F5",
                            "Menu",
                            "a",
                            "1",
                            "Shift_L+Tab",
                            "Shift_L+End",
                            "Control_L+a",
                            "Control_L+c",
                            "Control_L+v",
                            "Control_L+x",
                            "Control_L+z",
                            "Control_L+Return",
                            "Control_L+Up",
                            "Control_L+Down"};

// Names, numbers in and out of range, markup, format fields and paths.
const char* const Texts[] = {"a",
                             "b",
                             "c",
                             "0",
                             "1",
                             "4 0",
                             "minus 3",
                             "0 period 0 1",
                             "9 9 9 9 9 9 9 9 9 9 9",
                             "1 e 3 0 8",
                             "minus 1 e 3 0",
                             "n a n",
                             "i n f",
                             "BackSpace",
                             "space",
                             "Shift_L+comma b Shift_L+period",
                             "Shift_L+7 Shift_L+comma",
                             "Shift_L+apostrophe",
                             "Shift_L+bracketleft 0 Shift_L+bracketright",
                             "period period",
                             "slash",
                             "a slash b",
                             "Shift_L+8",
                             "t o n e period w a v"};

// They lead to windows that chance would find late. In the main menu, 0 is "Settings" and 2 "Style".
const char* const HiddenDoors[] = {"CaptionPanel/settings", "MixerModeMenu/0",         "MixerModeMenu/2",
                                   "/SurroundSettings",     "Follower/Advanced",       "Trackers/Advanced",
                                   "Trackers/edit",         "ModeHarmonics/Generator", "/Process"};

bool IsWindow(const SeenControl& control) {
  return control.path.find('/') == std::string::npos;
}

bool IsRow(const SeenControl& control) {
  return !IsWindow(control) && control.path.find_last_not_of("0123456789") == control.path.rfind('/') &&
         control.path.back() != '/';
}

/// Graphs are large, and hold many things that are not controls.
double GetRelativeArea(const SeenControl& control) {
  return control.box.width * control.box.height / 15000.0;
}

std::string WithoutDigits(std::string text) {
  std::erase_if(text, [](unsigned char c) { return std::isdigit(c); });
  return text;
}

/// Controls without a name go by a number that is new at every opening. Like rows, they get their place among their
/// siblings instead, by which the monkey knows them again.
void RenumberRows(std::vector<SeenControl>& controls) {
  std::map<std::string, std::string> renamed;
  std::map<std::string, int> rows;
  for (SeenControl& control : controls) {
    if (IsWindow(control)) {
      renamed.clear();
      rows.clear();
      continue;
    }
    const size_t slash = control.path.rfind('/');
    const std::string parent = control.path.substr(0, slash);
    const auto found = renamed.find(parent);
    std::string path = (found == renamed.end() ? parent : found->second) + "/";
    path += IsRow(control) ? std::to_string(rows[path]++) : control.path.substr(slash + 1);
    renamed[std::exchange(control.path, path)] = path;
  }
}

}  // namespace

std::vector<Monkey::OpenWindow> Monkey::SplitIntoWindows(const std::vector<SeenControl>& controls) {
  std::vector<OpenWindow> windows;
  for (const SeenControl& control : controls) {
    // Numbered windows are alike: one for each band, modulator or multiparameter.
    if (IsWindow(control)) windows.push_back({WithoutDigits(control.path)});
    if (!windows.empty()) windows.back().controls.push_back(&control);
  }
  // A window without a name goes by its title, and a menu by its first row.
  for (OpenWindow& window : windows) {
    if (!window.name.empty()) continue;
    const auto row = std::ranges::find_if(window.controls, [](const SeenControl* c) { return IsRow(*c); });
    const std::string& title = window.controls[0]->text;
    const bool isMenu = title.empty() && row != window.controls.end();
    window.name = (isMenu ? "menu: " : "titled: ") + WithoutDigits(isMenu ? (*row)->text : title).substr(0, 24);
  }
  return windows;
}

Monkey::Action Monkey::GetAction(const Choice& choice) {
  // Rows differ by their numbers; numbered controls are alike, and so are the keys of a keyboard on the screen.
  const std::string& path = choice.control->path;
  if (const size_t keys = path.find("Keyboard/"); keys != path.npos) return {path.substr(0, keys), choice.gesture};
  const size_t row = IsRow(*choice.control) ? path.rfind('/') : path.size();
  return {WithoutDigits(path.substr(0, row)) + path.substr(row), choice.gesture};
}

std::map<std::string, int> Monkey::CountSteps() const {
  std::map<std::string, int> counts;
  for (const auto& [name, window] : known) counts[name] = window.steps;
  return counts;
}

void Monkey::Step(RestlessHost& host) {
  std::vector<SeenControl> controls = host.Inspect();
  RenumberRows(controls);
  const std::vector<OpenWindow> windows = SplitIntoWindows(controls);
  const bool sameHost = std::exchange(lastHost, &host) == &host;
  const bool opened = !windows.empty() && !lastWindows.contains(windows.back().name);
  lastWindows.clear();
  for (const OpenWindow& window : windows) lastWindows.insert(window.name);
  const auto previous = std::exchange(lastAction, std::nullopt);
  const std::string left = std::exchange(leftWindow, {});
  isStuck = sameHost && !windows.empty() && windows.back().controls[0]->path == left;
  if (windows.empty()) return std::this_thread::sleep_for(std::chrono::milliseconds(20));
  if (sameHost && previous && opened && windows.size() > 1)
    known[previous->first].doors[previous->second] = windows.back().name;
  if (verbose && opened)
    for (const SeenControl* control : windows.back().controls)
      if (control->path.ends_with("/Info"))
        std::printf("%s says: %s\n", windows.back().name.c_str(), control->text.c_str());
  if (windows.size() == 1) RaiseWindow(x, host.GetWindow());

  const OpenWindow& window = chance.OneIn(25) ? chance.Of(windows) : windows.back();
  KnownWindow& memory = known[window.name];
  memory.steps++;
  memory.size = std::max(memory.size, static_cast<int>(window.controls.size()));
  steps++;
  memory.news = CountNews(window);
  if (&window != &windows.front() && chance.OneIn(2 + memory.news / 2)) return Leave(window);

  std::optional<Choice> choice = chance.OneIn(memory.news ? 5 : 2) ? ChooseDoor(window) : std::nullopt;
  if (!choice) choice = ChooseLeastTried(window);
  lastAction = {window.name, GetAction(*choice)};
  memory.tries[lastAction->second]++;
  if (verbose)
    std::printf("%s: gesture %d on %s\n", window.name.c_str(), static_cast<int>(choice->gesture),
                choice->control->path.c_str());
  Perform(window, *choice);
}

Monkey::Gesture Monkey::GetOpeningGesture(const SeenControl& control) {
  return GetRelativeArea(control) > 2 ? Gesture::RightClick : Gesture::Click;
}

int Monkey::CountNews(const OpenWindow& window) {
  const auto& tries = known[window.name].tries;
  return static_cast<int>(std::ranges::count_if(window.controls, [&](const SeenControl* control) {
    return control->enabled && !IsGround(window, control) &&
           !tries.contains(GetAction({control, GetOpeningGesture(*control)}));
  }));
}

bool Monkey::IsGround(const OpenWindow& window, const SeenControl* control) {
  if (control->path.ends_with("Label")) return true;
  // Small parents are buttons with buttons on them, and graphs have zoomers.
  const std::string below = control->path + "/", zoomer = below + "ZoomerX";
  const auto has = [&](auto&& condition) { return std::ranges::any_of(window.controls, condition); };
  return GetRelativeArea(*control) > 1 && has([&](const SeenControl* c) { return c->path.starts_with(below); }) &&
         !has([&](const SeenControl* c) { return c->path == zoomer; });
}

int Monkey::CountFewestSteps(const std::string& window, std::set<std::string>& visited) {
  if (!visited.insert(window).second) return INT32_MAX;
  const KnownWindow& memory = known[window];
  int fewest = memory.news ? 0 : 100 * memory.steps / (1 + memory.size);
  for (const auto& [action, next] : memory.doors) fewest = std::min(fewest, CountFewestSteps(next, visited));
  return fewest;
}

std::optional<Monkey::Choice> Monkey::ChooseDoor(const OpenWindow& window) {
  const KnownWindow& memory = known[window.name];
  std::optional<Choice> best;
  double lowest = INFINITY;
  for (const SeenControl* control : window.controls)
    for (const Gesture gesture : {Gesture::Click, Gesture::RightClick, Gesture::DoubleClick}) {
      const auto door = memory.doors.find(GetAction({control, gesture}));
      if (!control->enabled || door == memory.doors.end()) continue;
      std::set<std::string> visited{window.name};
      // A door that is used often counts less, since what lies behind it may be out of reach by now.
      const double score = (20.0 + CountFewestSteps(door->second, visited)) * (3 + memory.tries.at(door->first)) *
                           (0.5 + chance.Value());
      if (score < lowest) lowest = score, best = {control, gesture};
    }
  return best;
}

Monkey::Choice Monkey::ChooseLeastTried(const OpenWindow& window) {
  using enum Gesture;
  static constexpr Gesture gestures[] = {Click, Click, Click, RightClick, RightClick, DoubleClick,
                                         Drag,  Drag,  Wheel, Keys,       Text};
  const KnownWindow& memory = known[window.name];
  const bool opens = chance.OneIn(2);
  const Gesture other = chance.Of(gestures);
  Choice best{};
  double lowest = INFINITY;
  for (const SeenControl* control : window.controls) {
    const Choice choice{control, opens ? GetOpeningGesture(*control) : other};
    const auto tries = memory.tries.find(GetAction(choice));
    double size = IsGround(window, control) ? 0.3 : std::clamp(GetRelativeArea(*control), 1.0, 6.0);
    if (choice.gesture == Click) {
      // Tabs are rows, with a whole page behind each; but so are check boxes, which must not keep the rest waiting.
      if (IsRow(*control)) size = 2;
      if (std::ranges::any_of(HiddenDoors, [&](const char* door) { return control->path.ends_with(door); })) size = 4;
    }
    const double score = (1 + (tries == memory.tries.end() ? 0 : tries->second)) / size * (control->enabled ? 1 : 8) *
                         (1 + chance.Value());
    if (score < lowest) lowest = score, best = choice;
  }
  return best;
}

void Monkey::Perform(const OpenWindow& window, const Choice& choice) {
  const auto click = [&](int button) {
    for (const bool down : {true, false}) x.SetButton(button, down);
  };
  const NativePoint point = Aim(window, choice);
  if (choice.gesture != Gesture::Keys && choice.gesture != Gesture::Wheel) LetGo();
  x.MoveTo(point);
  std::vector<const char*> held;
  if (choice.gesture != Gesture::Text && chance.OneIn(6))
    for (const char* modifier : Modifiers)
      if (chance.OneIn(2)) held.push_back(modifier);
  for (const char* key : held) x.SetKey(key, true);

  switch (choice.gesture) {
    case Gesture::Click:
      click(Left);
      break;
    case Gesture::RightClick:
      click(chance.OneIn(10) ? Middle : Right);
      break;
    case Gesture::DoubleClick:
      click(Left);
      click(Left);
      break;
    case Gesture::Drag: {
      heldButton = chance.OneIn(5) ? Middle + chance.Draw(2) : Left;
      x.SetButton(heldButton, true);
      const int reach = chance.OneIn(6) ? 400 : 30;
      for (int moves = 1 + chance.Draw(5); moves > 0; moves--) {
        x.MoveBy({chance.Draw(2 * reach) - reach, chance.Draw(2 * reach) - reach});
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
      }
      if (chance.OneIn(8)) click(heldButton == Left ? Right : Left);
      // Otherwise the next step, and the host, come in the middle of the drag.
      if (chance.OneIn(2)) LetGo();
      break;
    }
    case Gesture::Wheel:
      for (int notches = 1 + chance.Draw(8), button = chance.OneIn(2) ? WheelUp : WheelDown; notches > 0; notches--)
        click(button);
      break;
    case Gesture::Keys:
      if (!heldButton && chance.OneIn(2)) click(Left);
      for (int count = 1 + chance.Draw(4); count > 0; count--) Press(chance.Of(Keys));
      break;
    case Gesture::Text:
      if (chance.OneIn(2)) {
        x.SetKey("Shift_L", true);  // opens the text entry of a value
        click(Left);
        x.SetKey("Shift_L", false);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
      }
      Press(chance.Of(Texts));
      Press("Return");
  }
  for (const char* key : held) x.SetKey(key, false);
}

NativePoint Monkey::Aim(const OpenWindow& window, const Choice& choice) {
  const SeenControl& control = *choice.control;
  // A right click on the ground of a graph does nothing; on the things in it, it opens their windows.
  const bool byColor = GetRelativeArea(control) > 1 && (choice.gesture == Gesture::RightClick || chance.OneIn(2));
  std::vector<uint32_t> pixels;
  try {
    if (byColor) pixels = x.GetPixels(control.box);
  } catch (const std::runtime_error&) {
    // partly off the screen
  }
  std::map<uint32_t, NativePoint> places;  // one of each colour
  for (int i = 0; i < 1000; i++) {
    const NativePoint point = control.At(chance.Value(), chance.Value());
    const auto top = std::find_if(window.controls.rbegin(), window.controls.rend(),
                                  [&](const SeenControl* c) { return c->box.Contains(point); });
    if (*top != &control) continue;
    const int pixel = (point.y - control.box.y) * control.box.width + point.x - control.box.x;
    places[pixels.empty() ? 0 : pixels[pixel] & 0xC0C0C0] = point;
  }
  return places.empty() ? control.At()
                        : std::next(places.begin(), chance.Draw(static_cast<int>(places.size())))->second;
}

void Monkey::LetGo() {
  if (heldButton) x.SetButton(std::exchange(heldButton, 0), false);
}

void Monkey::Leave(const OpenWindow& window) {
  LetGo();
  leftWindow = window.controls[0]->path;
  std::vector<const SeenControl*> buttons;
  for (const SeenControl* control : window.controls)
    for (const char* name : {"/buttonok", "/buttoncancel", "/okbutton", "/Close"})
      if (control->path.ends_with(name)) buttons.push_back(control);
  if (verbose) std::printf("%s: leaving\n", window.name.c_str());
  if (buttons.empty() || chance.OneIn(3))
    Press("Escape");
  else
    x.Click(chance.Of(buttons)->At());
}

void Monkey::Press(const std::string& keys) {
  std::istringstream chords(keys);
  for (std::string chord; chords >> chord;) {
    const size_t plus = chord.find('+');
    if (plus != chord.npos) x.SetKey(chord.substr(0, plus), true);
    x.Key(chord.substr(plus + 1));
    if (plus != chord.npos) x.SetKey(chord.substr(0, plus), false);
  }
}
