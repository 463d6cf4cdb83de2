// The text entry of a value control in the built plug-in, under a window manager.

#include "tests/support/driver/editor_driver.h"
#include "tests/support/temporary_folder.h"

namespace {

struct ValueEntry : BuiltEditorTest {
  ValueEntry() : BuiltEditorTest(VirtualDisplay::WindowManager::Openbox) {}

  // Shift is held only while its guard lives, so it is up again when the method ends and later
  // keys arrive without it.
  void OpenEntry() {
    const auto shift = editor.Hold("Shift_L");
    editor.Click("Bands/freq4");
  }
  void ControlKey(const std::string& name) {
    const auto control = editor.Hold("Control_L");
    editor.Key(name);
  }
  bool ClipboardHolds(const std::string& text) {
    // Another program hands over the clipboard's text on request, so a fresh xclip asks again
    // until the text matches or the wait gives up.
    return editor.WaitUntil([&] { return ChildProcess({"xclip", "-o", "-selection", "clipboard"}).Read() == text; });
  }
};
BRENVIK_BOTH_FORMATS(ValueEntry);

TEST_P(ValueEntry, TakesTypedAndPastedUnits) {
  editor.TypeValue("Bands/freq4", "1k");
  ASSERT_TRUE(editor.Shows("Bands/freq4", "1000 Hz"));

  OpenEntry();
  ASSERT_TRUE(editor.Shows("EditDialog/Editor", "1000 Hz"));
  editor.SaveScreenshot("value-entry");
  ControlKey("c");
  ASSERT_TRUE(ClipboardHolds("1000 Hz"));

  // What another program copies afterwards replaces our own text.
  TemporaryFolder folder;
  // Under X11 the text stays with the program that offers it, and -quiet keeps xclip in the
  // foreground, so owner has to live until the paste is done.
  const ChildProcess owner({"xclip", "-quiet", "-selection", "clipboard", folder.Write("text", "12.5 kHz").ToUTF8()});
  ASSERT_TRUE(ClipboardHolds("12.5 kHz"));
  ControlKey("v");
  editor.Key("Return");
  EXPECT_TRUE(editor.Shows("Bands/freq4", "12.5 kHz"));
  EXPECT_TRUE(editor.WasEdited("band 4 - Frequency"));
}

}  // namespace
