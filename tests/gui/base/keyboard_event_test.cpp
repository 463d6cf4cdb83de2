/*
 * Checks which handlers of a keyboard shortcut hear a key press. Each handler is registered with a
 * filter and a value, and writes that value to `heard` when it is called. IsTaken and Post must
 * both tell whether any handler matches, and ProcessEvents runs before `heard` is read.
 */
#include "gui/base/keyboard_event.h"

#include "gui/base/system_event.h"

namespace {

TEST(KeyboardEventTest, ReachesOnlyWhomTheKeyIsFor) {
  ZEventProcessor processor;
  ZOnKeyboardShortcut event;
  ZEventTarget target;
  std::string heard;
  auto hear = [&](ZOnKeyboardShortcutParams& params) { heard += std::to_string(params.value) + " "; };
  event.AddHandler(&target, {.keyCode = 65, .value = 1}, hear);
  event.AddHandler(&target, {.keyCode = 65, .modifiers = ZKeys::Ctrl, .allowMoreModifiers = true, .value = 2}, hear);
  event.AddHandler(&target, {.keyCode = 65, .modifiers = ZKeys::Ctrl | ZKeys::Alt, .value = 3}, hear);
  event.AddHandler(&target, {.keyCode = 66, .kind = 1, .value = 4}, hear);

  // Mouse buttons among the modifiers are ignored. Alt alone reaches nobody, since handler 1
  // allows no modifiers, and key 66 fails because handler 4 wants another kind.
  const struct {
    uint32_t keyCode;
    uint8_t modifiers;
    const char* heard;
  } cases[] = {{65, 0, "1 "},           {65, ZKeys::LeftButton | ZKeys::RightButton, "1 "},
               {65, ZKeys::Ctrl, "2 "}, {65, ZKeys::Ctrl | ZKeys::Alt | ZKeys::MiddleButton, "2 3 "},
               {65, ZKeys::Alt, ""},    {66, 0, ""}};
  for (const auto& c : cases) {
    heard.clear();
    ZOnKeyboardShortcutParams pressed;
    pressed.keyCode = c.keyCode;
    pressed.modifiers = c.modifiers;
    EXPECT_EQ(event.IsTaken(pressed), *c.heard != 0);
    EXPECT_EQ(event.Post(processor, pressed), *c.heard != 0);
    processor.ProcessEvents();
    EXPECT_EQ(heard, c.heard) << c.keyCode << " " << int(c.modifiers);
  }
}

}  // namespace
