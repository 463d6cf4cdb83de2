/*
 * Lets the user pick a step of a control's value from a pop-up. ShowValueMenu collects the step
 * texts and asks GroupValueMenuRows for a split into rows. If there is one, a modal window of
 * buttons opens and its result is applied on return; otherwise a modeless menu opens and applies
 * the choice when it is hidden. In both, the index of a text is the number of its step, so the
 * order of the texts must stay that of the steps.
 */
#include "gui/widgets/value_menu.h"

#include <algorithm>

#include "core/base/string_compare.h"
#include "gui/dialogs/menu.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/control_value.h"
#include "gui/widgets/widget_support.h"

namespace {

constexpr int LeastGroupedItems = 20, LeastGroupedRun = 5;
/// The button of step i closes the grouped window with this plus i.
constexpr int FirstStepResult = 100;

/// The first word, if the text begins with an ASCII letter.
ZString GroupKey(const ZString& text) {
  // Setting bit 0x20 turns 'A' to 'Z' into lower case, so one range test serves both cases.
  const char16_t first = text.IsEmpty() ? 0 : text[0] | 0x20;
  if (first < 'a' || first > 'z') return {};
  const int blank = text.FindChar(' ');
  return blank < 0 ? text : text.Mid(0, blank);
}

/// Modal. Returns the chosen step, or a negative number.
int ChooseFromRows(ZControl& owner, const std::vector<ZString>& texts, const std::vector<int>& rowStarts) {
  // Needs rowStarts in ascending order for the binary search, and 0 among them, so that row is set
  // before the first button is added.
  ZWindowMenu window(owner.Name + "Menu");
  ZLayout* row = nullptr;
  for (int step = 0; step < std::ssize(texts); ++step) {
    if (std::ranges::binary_search(rowStarts, step)) row = &window.AddLayout<ZLayoutLeft>();
    row->Add<ZButton>(ZString::FromInteger(step), texts[step]).ModalValue = FirstStepResult + step;
  }
  window.MoveToPointer(&owner);
  // The button of step 7 closes with 107, which gives 7 again; results below 100 come out
  // negative.
  return window.TopLevel.ShowModal(&owner) - FirstStepResult;
}

}  // namespace

std::vector<int> GroupValueMenuRows(const std::vector<ZString>& texts) {
  const int count = static_cast<int>(texts.size());
  if (count < LeastGroupedItems) return {};
  std::vector<ZString> keys(count);
  std::ranges::transform(texts, keys.begin(), GroupKey);

  // Sine 1, Sine 2, Sine 3, Noise, Click, Saw 1, Saw 2 give the starts 0, 3 and 5: a run ends
  // before Noise, Click joins Noise, and a run begins at Saw 1.
  std::vector<int> rowStarts{0};
  int run = 1, longestRun = 1;
  for (int i = 1; i < count; ++i) {
    if (!keys[i].IsEmpty() && EqualNoCase(keys[i], keys[i - 1])) {
      longestRun = std::max(longestRun, ++run);
      continue;
    }
    // A lone first item keeps row 0 to itself, hence the test for i == 1.
    const bool runEnded = run > 1 || i == 1;
    const bool runBegins = i + 1 < count && EqualNoCase(keys[i], keys[i + 1]);
    if (runEnded || runBegins) rowStarts.push_back(i);
    run = 1;
  }
  return longestRun >= LeastGroupedRun ? rowStarts : std::vector<int>();
}

void ZControlValue::ShowValueMenu() {
  if (!ValueMenuEnabled || !HasItemMenu()) return;
  std::vector<ZString> texts(value->GetStepCount());
  for (int step = 0; step < std::ssize(texts); ++step) texts[step] = value->GetStepText(step);

  if (const std::vector<int> rowStarts = GroupValueMenuRows(texts); !rowStarts.empty()) {
    const ZControlRef<> alive = this;  // handlers run while the window is open, and may rebuild the panel
    const int step = ChooseFromRows(*this, texts, rowStarts);
    if (alive && step >= 0) ChooseStep(step);
    return;
  }

  auto menu = std::make_unique<ZMenu>();
  for (int step = 0; step < std::ssize(texts); ++step) menu->Emplace(ZSharedContent(texts[step]), step);
  menu->SetSelected(GetCurrentStep(*value), false);
  if (const int columns = value->GetMenuColumns(); columns > 0) menu->SetColumnCount(columns);
  // Moving the unique_ptr below leaves the menu object where it is, so the reference to its Result
  // stays good.
  menu->OnHidden.AddHandler(this, [this, &result = menu->Result](auto&) {
    if (result >= 0) ChooseStep(static_cast<int>(result));
  });
  valueMenu = std::move(menu);
  valueMenu->TopLevel.ShowModeless(this);
}
