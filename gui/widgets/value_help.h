// The usage lines that several value controls have in common.
#pragma once

namespace ZValueHelp {

// Suits controls that only react to dragging. The tracker has its own line, because there a click
// alone already changes the value.
inline constexpr const char* Change = "<control>Drag using left mouse button</control> to change the value.";
inline constexpr const char* Reset = "<control>Right mouse button</control> selects default value.";
// Worded for a single value; the interval tracker describes the same input for its bottom limit.
inline constexpr const char* FineSteps =
    "<control>Mouse wheel</control>, <control>arrow keys</control> and vertical drag using <control>middle mouse "
    "button</control> or using <control>left mouse button while holding Ctrl</control> modifies the value more "
    "accurately.";
inline constexpr const char* Ends =
    "After <control>Tab</control>, <control>Home key</control> configures minimal possible value, conversely "
    "<control>end key</control> sets the maximal one.";
// Only for controls whose drags are set up with escapeRestores, as in the tracker. The value
// button doesn't set it and leaves this line out.
inline constexpr const char* UndoDrag =
    "<control>Esc or Backspace keys</control> restore the original value when hit during dragging.";
inline constexpr const char* TextEntry =
    "<control>Shift + left mouse button</control> lets you edit the value as text.";
// Replaces TextEntry where the number has a box of its own.
inline constexpr const char* NumberEntry =
    "<control>Shift + left mouse button</control>, or a click on the number, lets you edit the value as text. You can "
    "also drag the number up and down.";

}  // namespace ZValueHelp
