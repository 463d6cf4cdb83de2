/*
 * Keeps a state of off, on or grayed as a number that may be bound to a variable, and toggles it
 * on a left press or Enter. SetState is the way in for changes that concern the group, while Store
 * changes a single box and leaves the others alone. Boxes in a group share one list of members,
 * and SetState walks it to leave just the changed box on.
 */
#include "gui/widgets/check_box.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "gui/styledtext/document.h"
#include "gui/widgets/widget_support.h"

namespace {

ZCheckBoxState ToState(int number) {
  // Numbers outside the range go to the nearest state: -3 becomes 0 and 7 becomes 2.
  return static_cast<ZCheckBoxState>(std::clamp(number, 0, 2));
}

size_t ImageIndex(ZCheckBoxState state) {
  // ToState clamps, so an invalid number no longer equals itself: 5 becomes 2 and throws. This
  // protects the array of three images.
  if (state != ToState(static_cast<int>(state))) throw ZException(Translate("Invalid checkbox state to get image to."));
  return static_cast<size_t>(state);
}

}  // namespace

void ZCheckBoxGroup::Add(ZCheckBox& box) {
  // Uses Store, since SetState would check the box again if it already belonged to a group.
  if (GetCurrent()) box.Store(ZCheckBoxState::Off);
  members->push_back(&box);
  box.group = members;
}

ZCheckBox* ZCheckBoxGroup::GetCurrent() const {
  for (ZCheckBox* member : *members)
    if (member && member->IsChecked()) return member;
  return nullptr;
}

ZCheckBox::ZCheckBox(ZControl* parent, const ZString& name, const ZSharedContent& content, const State& initial)
    : ZControlContent(parent, name, content), state(initial), defaultState(GetState()) {
  // Writes the clamped number back, so an initial 7 is stored as 2.
  Store(defaultState);
  ShowsPressed = true;
  LayoutRatio.y = 0;
  InitializeControlType(*this, ZControlType::CheckBox);
}

ZCheckBoxState ZCheckBox::GetState() const {
  return ToState(state.Get());
}

void ZCheckBox::Store(ZCheckBoxState next) {
  if (state.Assign(next)) Invalidate();
}

void ZCheckBox::SetState(const State& next) {
  if (!state.Assign(next)) return;
  // Brings a number outside the range back to a valid state in the storage itself.
  Store(GetState());
  Invalidate();
  if (!group) return;
  // Whatever value was set, this member ends up on. A click on a checked radio button first stores
  // 0 and is then set back to 1 here, so it cannot be switched off that way.
  for (ZCheckBox* member : *group)
    if (member) member->Store(member == this ? ZCheckBoxState::On : ZCheckBoxState::Off);
}

void ZCheckBox::Toggle() {
  const int current = static_cast<int>(GetState());
  // With three states the order is 0, 1, 2, 0. With two, 0 becomes 1, and both 1 and 2 become 0.
  SetState(ThreeState ? (current + 1) % 3 : static_cast<int>(current == 0));
  PostNotify();
}

const ZCheckBox::StateImage& ZCheckBox::GetStateImage(ZCheckBoxState of) const {
  return stateImages[ImageIndex(of)];
}

void ZCheckBox::SetStateImage(ZCheckBoxState of, StateImage image) {
  stateImages[ImageIndex(of)] = image;
  Invalidate();
}

ZStyledCheckBox::Mark ZCheckBox::GetStyledMark() const {
  const ZCheckBoxState current = GetState();
  const StateImage& own = GetStateImage(current);
  return {current, IsRadioButton(), own.image, own.alpha};
}

ZPoint ZCheckBox::GetMinimalContentSize() {
  return ZControlContent::GetMinimalContentSize() + ZPoint{GetMetric(ZStyleMetric::CheckBoxIconSize), 0};
}

void ZCheckBox::AdjustRects(ZRect& border, ZRect& client) {
  const int box = GetMetric(ZStyleMetric::CheckBoxIconSize);
  // Makes room for the box on the left. GetMinimalContentSize adds the same width, and the two
  // must agree.
  border.left += box;
  client.left += box;
}

bool ZCheckBox::ProcessInput(const ZSystemEvent& event) {
  if (event.Type == ZSystemEvent::LeftDown) {
    // A press outside the button's shape is consumed without toggling.
    if (StyleHitTest(event.Pos())) Toggle();
    return true;
  }
  if (IsKeyStroke(event, {ZKeyCode::Enter})) {
    // Key repeats and the release are consumed too, so holding Enter toggles once.
    if (event.Type == ZSystemEvent::KeyDown && !event.Repeat) Toggle();
    return true;
  }
  return ZControlContent::ProcessInput(event);
}

void ZCheckBox::LoadFromXml(const ZXMLItem& item) {
  ZControlContent::LoadFromXml(item);
  ThreeState = ReadFlag(item, "threestate", ThreeState);
  defaultState = ToState(ReadInt(item, "default", static_cast<int>(defaultState)));
  // Without the attribute the present number is set again, which changes nothing unless it has to
  // be clamped.
  SetState(ToState(ReadInt(item, "check", state.Get())));
}

bool ZCheckBox::SaveState(ZXMLItem& item) {
  ZControlContent::SaveState(item);
  item.SetAttribute("check", static_cast<int>(GetState()));
  return true;
}

void ZCheckBox::LoadState(const ZXMLItem& item) {
  ZControlContent::LoadState(item);
  // Store and not SetState, because SetState checks a radio button on any change, even when the
  // saved state turns it off.
  Store(ToState(ReadInt(item, "check", static_cast<int>(defaultState))));
}

ZCheckBoxWithInfo::ZCheckBoxWithInfo(ZControl* parent, const ZString& name, const ZString& title, const ZString& info,
                                     const State& state)
    : ZCheckBox(parent, name, StyledContent(Format("<b>{0}</b><p>{1}", title, info), ZAlignment::LeftCenter), state) {}
