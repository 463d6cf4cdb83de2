// Every text that a value control of the editor shows can be typed back into it.

#include "gui/widgets/dragged_value.h"
#include "tests/support/editor/editor_test.h"

namespace {

// Walks through all controls below a root, sets each value control to several positions and types
// the text it showed back into it. The text must then read the same again. Each test demands a
// minimum of controls, so an empty walk cannot pass.
struct TypedValues : EditorTest {
  /// Returns the number of controls that were tried.
  int TypeBackAll(ZControl& root) {
    int tried = 0;
    for (ZControl* child : root.Children) tried += TypeBackAll(*child);
    auto* control = dynamic_cast<ZDraggedValue*>(&root);
    // Controls without text entry or with a second value for the maximum are left out.
    if (!control || !control->GetValue() || !control->TextEntryEnabled || control->GetMaxValue()) return tried;
    ZValue& value = *control->GetValue();
    for (const double position : {0.0, 0.37, 0.95, 1.0}) {
      control->SetNormalizedValue(position);
      Settle();
      const ZString shown = value.GetDisplayText();
      // Moves well away first, 0.37 to 0.8 and 0.95 to 0.2, so that only the typing can restore
      // the text.
      control->SetNormalizedValue(position < 0.5 ? 0.8 : 0.2);
      Settle();
      control->EditValueAsText();
      Settle();
      Type(shown);
      Key(ZKeyCode::Enter);
      EXPECT_EQ(value.GetDisplayText().ToUTF8(), shown.ToUTF8()) << control->Name.ToUTF8();
    }
    return tried + 1;
  }
};

TEST_F(TypedValues, InTheMainWindow) {
  EXPECT_GT(TypeBackAll(Editor()), 50);
}

TEST_F(TypedValues, InTheBandWindow) {
  RightClick(Get("enable4"));
  ZControl& window = *FindWindow("EqBandSettingsDynamic");
  // The window has to stay open when text entry takes the activation.
  window.TopLevel.CloseOnDeactivate = false;
  EXPECT_GT(TypeBackAll(window), 8);
}

TEST_F(TypedValues, InTheModulatorWindow) {
  Click({Get("lfo0"), {60, 8}});
  ZControl& window = *FindWindow("ModulatorEditor1");
  window.TopLevel.CloseOnDeactivate = false;
  EXPECT_GT(TypeBackAll(window), 15);
}

}  // namespace
