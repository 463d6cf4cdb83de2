#pragma once

#include <map>
#include <set>

#include "tests/built/editor/monkey/restless_host.h"

/// A user who clicks, drags and types at random. Blind chance would hardly get past the second window, so the monkey
/// prefers what it has tried least, and remembers which action opened which window to return to those it knows least.
class Monkey {
 public:
  Monkey(VirtualDisplay& x, unsigned seed) : x(x), chance(seed) {}

  /// Looks at the host's editor and does one thing in one of its windows.
  void Step(RestlessHost& host);
  /// Whether the last step found a window that the step before had closed. Where two editors share a thread, a
  /// question or a menu of one waits for the later one of the other.
  bool IsStuck() const { return isStuck; }
  /// Lets go of the mouse button that a step may have left down.
  void LetGo();

  /// For each window that was seen, the number of steps taken in it.
  std::map<std::string, int> CountSteps() const;

  /// Prints every step.
  bool verbose = false;

 private:
  enum class Gesture { Click, RightClick, DoubleClick, Drag, Wheel, Keys, Text };
  /// A gesture on the control with a path.
  using Action = std::pair<std::string, Gesture>;

  struct KnownWindow {
    int steps = 0, size = 0;  // the most controls that it has shown
    int news = 0;             // the controls still to be opened: they keep the monkey there, and bring it back
    std::map<Action, int> tries;
    std::map<Action, std::string> doors;  // to the window that the action opened
  };
  struct OpenWindow {
    std::string name;
    std::vector<const SeenControl*> controls;  // the window itself comes first
  };
  struct Choice {
    const SeenControl* control;
    Gesture gesture;
  };

  static std::vector<OpenWindow> SplitIntoWindows(const std::vector<SeenControl>& controls);
  static Action GetAction(const Choice& choice);
  /// Buttons open their windows at a click, the things in a graph at a right click.
  static Gesture GetOpeningGesture(const SeenControl& control);
  /// The controls that never got their opening gesture.
  int CountNews(const OpenWindow& window);
  /// A label, or a panel with controls on it.
  static bool IsGround(const OpenWindow& window, const SeenControl* control);
  /// The fewest steps per 100 controls that were taken in this window or in one behind its doors; 0 where news wait.
  int CountFewestSteps(const std::string& window, std::set<std::string>& visited);
  std::optional<Choice> ChooseDoor(const OpenWindow& window);
  Choice ChooseLeastTried(const OpenWindow& window);
  void Perform(const OpenWindow& window, const Choice& choice);
  /// A point where no other control covers the chosen one. In large ones it has any of their colours, so that small
  /// things like the markers of a graph are met as often as its ground.
  NativePoint Aim(const OpenWindow& window, const Choice& choice);
  void Leave(const OpenWindow& window);
  /// Key names, separated by blanks; keys that are held together are joined by "+".
  void Press(const std::string& keys);

  VirtualDisplay& x;
  Chance chance;
  std::map<std::string, KnownWindow> known;
  const RestlessHost* lastHost = nullptr;
  std::set<std::string> lastWindows;
  std::optional<std::pair<std::string, Action>> lastAction;  // with its window
  std::string leftWindow;
  bool isStuck = false;
  int steps = 0, heldButton = 0;
};
