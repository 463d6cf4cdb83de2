// The colour editor, the colour button, the gradient editor and the style windows.

#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/module/resource_container.h"
#include "editor/colors/color_editor.h"
#include "editor/colors/color_field.h"
#include "editor/colors/color_select_button.h"
#include "editor/colors/gradient_editor.h"
#include "editor/colors/style_window.h"
#include "gui/base/window_system.h"
#include "gui/base/windows.h"
#include "gui/base/xml_loader.h"
#include "gui/files/file_dialog.h"
#include "gui/styles/textured_style.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/tracker.h"
#include "tests/support/gui/gui_test.h"

namespace {

// Eight digits in the order red, green, blue, alpha: ZColor(1, 2, 3) becomes 010203FF, since alpha
// is 255 unless given.
std::string Hex(ZColor color) {
  return ToHexadecimal(color).ToUTF8();
}

std::string SliderText(ZControl& root, const char* name) {
  return TestGui::Find<ZTracker>(root, name).GetValue()->GetText().ToUTF8();
}

// Everything is selected first, so that the typed text replaces the old one instead of adding to
// it. It works on any control that contains an edit named hex.
void TypeColor(TestGui& gui, ZControl& editor, const char* text) {
  auto& edit = TestGui::Find<ZEdit>(editor, "hex");
  gui.Click(edit);
  edit.SelectAll();
  gui.Type(text);
}

// The editor works directly on the colour it is given a pointer to, so tests read the result from
// that field. Alpha starts at 200, which shows whether changes of the other components leave it
// alone.
struct ColorEditor : GuiTest {
  ColorEditor() {
    window.SetClientControl(&editor);
    editor.SetCaption("Color");
    editor.OnNotify.AddHandler(&window, [this](auto&) { notifications++; });
    Show(window);
  }
  // The three sliders run from 0 to 255, the hue as well: green is 85 and blue 170.
  std::string HSV() {
    return SliderText(editor, "Hue") + " " + SliderText(editor, "Saturation") + " " + SliderText(editor, "Value");
  }

  ZColor color{255, 0, 0, 200};
  int notifications = 0;
  ZWindow window;
  ZColorEditor& editor = window.Add<ZColorEditor>("editor", &color);
};

// Black has neither hue nor saturation and grey has no hue, so these must be remembered from the
// colour before. After {255, 0, 100} black keeps 240 and 255, and the grey that follows keeps the
// 240.
TEST_F(ColorEditor, GreyKeepsTheHueAndBlackTheSaturationToo) {
  const std::pair<ZColor, const char*> steps[] = {
      {{0, 0, 255}, "170 255 255"},   {{0, 255, 0}, "85 255 255"}, {{255, 255, 0}, "42 255 255"},
      {{255, 0, 100}, "240 255 255"}, {{0, 0, 0}, "240 255 0"},    {{90, 90, 90}, "240 0 90"},
  };
  for (const auto& [next, expected] : steps) {
    editor.SetColor(next);
    EXPECT_EQ(HSV(), expected) << Hex(next);
    EXPECT_EQ(color, next);
  }
  Settle();
  // Setting the colour from code does not notify; that is for changes by the user.
  EXPECT_EQ(notifications, 0);
}

TEST_F(ColorEditor, FieldAndStripSetTheComponentsOfTheirMode) {
  auto& field = Find(editor, "field");
  // In the field x gives one component and 255 - y another; in the strip to its right 255 - y
  // gives the third. In hue mode {100, 55} means saturation 100 and value 200, and {264, 170} in
  // the strip means hue 85. At 263 the pointer is still in the field and the hue stops at 255.
  const struct {
    const char* mode;
    ZPoint point;
    const char* hsv;
  } steps[] = {
      {"Huelabel", {100, 55}, "0 100 200"},       {"Huelabel", {264, 170}, "85 100 200"},
      {"Saturationlabel", {10, 5}, "10 100 250"}, {"Saturationlabel", {280, 0}, "10 255 250"},
      {"Valuelabel", {263, 155}, "255 100 250"},  {"Valuelabel", {300, 205}, "255 100 50"},
  };
  for (const auto& step : steps) {
    Click(Find(editor, step.mode));
    Click({field, step.point});
    EXPECT_EQ(HSV(), step.hsv) << step.mode;
    EXPECT_EQ(color, FromHSV(static_cast<ZColorEditorField&>(field).GetHSV(), 200));
  }
  EXPECT_EQ(notifications, std::ssize(steps));
  // The mode is still value, at 50, so x is the hue and the height above the bottom the
  // saturation.
  EXPECT_EQ(GetPixel({field, {40, 255 - 70}}), FromHSV(ZColorHSV{40, 70, 50}));

  MoveTo({field, {20, 20}});
  EXPECT_EQ(HSV(), "255 100 50") << "a move without the button";
  // Ends far outside to the lower left, where both components stop at 0.
  Drag({field, {20, 20}}, {-200, 900});
  EXPECT_EQ(HSV(), "0 0 50");
  // A stroke belongs to the part in which it began. This one ends over the strip at x = 290, but
  // sets the hue to its limit of 255 and the saturation to 100.
  Drag({field, {20, 155}}, {270, 0});
  EXPECT_EQ(HSV(), "255 100 50") << "a stroke over the edge must not change the strip";
  // The reverse: begun in the strip, the stroke changes the value to 255 - 55 = 200 and leaves hue
  // and saturation alone, though it ends in the field.
  Drag({field, {280, 55}}, {-270, 0});
  EXPECT_EQ(HSV(), "255 100 200");
}

TEST_F(ColorEditor, FieldGrowsWithTheScale) {
  SetScale(2);
  auto& field = Find(editor, "field");
  // At double scale two pixels make one step, so this is saturation 100 and value 255 - 55 = 200.
  Click({field, {200, 110}});
  EXPECT_EQ(HSV(), "0 100 200");
  EXPECT_EQ(GetPixel({field, {511, 0}}), ZColor(255, 0, 0));
  Click({field, {2 * 280, 2 * 170}});
  EXPECT_EQ(HSV(), "85 100 200");
}

TEST_F(ColorEditor, HueOfADarkColorMovesStepByStep) {
  editor.SetColor(ZColor(10, 0, 0));
  for (int i = 0; i < 3; i++) {
    // With a value of 10, one step of the hue changes green by about a quarter, which rounding to
    // whole numbers loses. The hue must be kept beside the colour, or the slider would fall back
    // to 0.
    Find<ZTracker>(editor, "Hue").StepValue(1);
    Settle();
  }
  EXPECT_EQ(HSV(), "3 255 10");
}

TEST_F(ColorEditor, TypedTextStaysUntilTheEditLosesTheFocus) {
  auto& edit = Find<ZEdit>(editor, "hex");
  // The colour follows while the text is typed, but the text itself is completed only when the
  // focus leaves. Six digits mean full alpha.
  TypeColor(*this, editor, "10a020");
  EXPECT_EQ(edit.GetText(), "10a020");
  EXPECT_EQ(Hex(color), "10A020FF");
  EXPECT_EQ(SliderText(editor, "Green"), "160");
  Key(ZKeyCode::Tab);
  EXPECT_EQ(edit.GetText(), "10A020FF");
  TypeColor(*this, editor, "10a02080");
  EXPECT_EQ(SliderText(editor, "Alpha"), "128");
  for (const char* copied : {"#FF8800", " FF8800", "0xFF8800", "0XFF8800 "}) {
    // Another colour comes first, so that a text that is not understood cannot pass with the
    // result of the one before.
    TypeColor(*this, editor, "0");
    TypeColor(*this, editor, copied);
    EXPECT_EQ(Hex(color), "FF8800FF") << copied;
  }
}

TEST_F(ColorEditor, ClipboardAndPresetsCarryTheColor) {
  Click(Find(editor, "paste"));
  EXPECT_EQ(Hex(color), "FF0000C8") << "nothing to paste";
  Click(Find(editor, "copy"));
  editor.SetColor(ZColor(1, 2, 3, 4));
  // Stores the colour 01020304 that was set just before. The paste then changes it, and the preset
  // brings it back.
  editor.Presets.AddPreset(ZString());
  Click(Find(editor, "paste"));
  EXPECT_EQ(Hex(color), "FF0000C8");
  Click(Find(editor, "presetnext"));
  EXPECT_EQ(Hex(color), "01020304");
  // The successful paste and the preset count. The paste without content, the copy and SetColor do
  // not notify.
  EXPECT_EQ(notifications, 2);
}

TEST_F(GuiTest, ColorButtonFollowsItsEditorAndCancelTakesThatBack) {
  ZColor color(1, 2, 3);
  ZWindow window;
  auto& button = window.Add<ZColorSelectButton>("tint", &color);
  window.SetClientControl(&button);
  Show(window);
  // The second opening finds the first one's colour in the window's state.
  for (const auto& [answer, expected] : {std::pair{"buttoncancel", "010203FF"}, {"buttonok", "00FF00FF"}}) {
    // The colour behind the button changes while the editor is still open, so cancel has to
    // restore it and not merely drop the input.
    InModal([&](ZControl& editor) {
      EXPECT_EQ(Find<ZEdit>(editor, "hex").GetText(), "010203FF");
      TypeColor(*this, editor, "00ff00");
      EXPECT_EQ(Hex(color), "00FF00FF");
      Click(Find(editor, answer));
    });
    Click(button);
    EXPECT_EQ(Hex(color), expected);
  }
  InModal([&](ZControl&) { Key(ZKeyCode::Enter); });
  Click(button);
  EXPECT_EQ(Hex(color), "00FF00FF") << "Enter at once keeps it";
  // A setting shared by the windows, so it is set back once the click below has returned.
  CloseOnDeactivateDefault = true;  // as in the plug-in
  InModal([&](ZControl& editor) {
    TypeColor(*this, editor, "00ffff");
    ClickOutside();
    EXPECT_EQ(Hex(color), "00FFFFFF") << "a look at another window keeps it";
    Click(Find(editor, "buttonok"));
  });
  Click(button);
  CloseOnDeactivateDefault = false;
  EXPECT_EQ(Hex(color), "00FFFFFF");
  InModal([&](ZControl& editor) {
    TypeColor(*this, editor, "0000ff");
    // The colour changes from elsewhere while the editor is open. Escape may take back the
    // editor's own change, but must not overwrite this newer one.
    color = ZColor(4, 5, 6);
    Key(ZKeyCode::Escape);
  });
  Click(button);
  EXPECT_EQ(Hex(color), "040506FF") << "loaded meanwhile";
}

TEST_F(GuiTest, GradientEditorShowsEditsAndPresets) {
  ZValueToColorEditor::Gradient gradient;
  for (auto& color : gradient) color = ZColor(0, 0, 200);
  ZWindow window;
  auto& editor = window.Add<ZValueToColorEditor>("Colors", &gradient);
  editor.SetCaption("Colors");
  editor.CreatePresetsButton();
  window.SetClientControl(&editor);
  int notifications = 0;
  editor.OnNotify.AddHandler(&window, [&](auto&) { notifications++; });
  Show(window);
  // Stores the gradient while it is blue throughout, as the state to return to.
  editor.Presets.AddPreset(ZString());
  // A point near the right end of the preview, where the last colour, number 4, dominates.
  const Spot rightEnd{editor, {editor.ClientRect.right - 10, editor.ClientRect.bottom - 10}};

  InModal([&](ZControl& dialog) {
    TypeColor(*this, dialog, "ff0000");
    Click(Find(dialog, "buttonok"));
  });
  Click(Find(editor, "4"));
  EXPECT_EQ(Hex(gradient[4]), "FF0000FF");
  EXPECT_GT(GetPixel(rightEnd).red, 250);

  notifications = 0;
  Click(Find(editor, "presetnext"));
  EXPECT_EQ(Hex(gradient[4]), "0000C8FF");
  EXPECT_LT(GetPixel(rightEnd).red, 5);
  // The preset replaces the whole gradient but notifies once, not for each colour.
  EXPECT_EQ(notifications, 1);
}

TEST_F(GuiTest, DefinitionsCreateColorControls) {
  // The elements have to be registered before the definition is loaded, which creates the controls
  // by these names.
  RegisterColorElements();
  ZXMLItem definition("panel");
  for (const char* element : {"coloreditor", "colorselectbutton"}) {
    ZXMLItem& item = definition.GetOrAddSubItem(element);
    item.SetAttribute("id", element);
    item.SetAttribute("color", "00FF00");
  }
  ZWindow window;
  LoadChildrenFromXml(window, definition);
  EXPECT_EQ(Find<ZColorEditor>(window, "coloreditor").GetEditedColor(), ZColor(0, 255, 0));
  EXPECT_EQ(Find<ZColorSelectButton>(window, "colorselectbutton").GetSwatchColor(), ZColor(0, 255, 0));
}

// Works on the style that the windows of the test share, not on a copy. Its folder is a temporary
// one, so the list of styles holds just what a test writes there.
struct StyleWindow : GuiTest {
  StyleWindow() {
    style.StylesFolder = styles.GetPath("");
    Show(owner);
  }
  /// Opens the window for the next script. Answers whether the style was changed.
  bool Configure() {
    std::optional<bool> changed;
    ShowStyleConfiguration(style, owner, [&](bool result) { changed = result; });
    Settle();
    // The script must have closed the window by now; without an answer value() throws.
    return changed.value();
  }
  void SetFirstColor(ZControl& window, const char* text) {
    // Queued first, because the click below opens the colour editor on top of the style window.
    InModal([=, this](ZControl& editor) {
      TypeColor(*this, editor, text);
      Click(Find(editor, "buttonok"));
    });
    Click(Find(window, "maincoloreditor0"));
  }
  void ChooseStyle(ZControl& window, int index) {
    // Index 0 is followed by the files of the folder, so the first file has index 1.
    auto& list = Find<ZStringListBox>(window, "styles");
    const ZRect row = list.GetItemRect(index);
    Click({list, {row.left + 10, row.top + 5}});
  }

  TemporaryFolder styles;
  ZTexturedStyle& style = dynamic_cast<ZTexturedStyle&>(*ZWindows::Get()->DefaultStyle);
  ZWindow owner;
};

TEST_F(StyleWindow, ChangesApplyAtOnceAndOnlyCancelTakesThemBack) {
  InModal([this](ZControl&) { Key(ZKeyCode::Enter); });
  EXPECT_FALSE(Configure());

  // Cancel restores the first colour and the scale of 1. Both answers report a change, since the
  // style was altered in the meantime even if it was put back.
  for (const auto& [answer, color, scale] : {std::tuple{"cancel", "F9A002B6", 1.0}, {"ok", "2040FFFF", 2.0}}) {
    InModal([&](ZControl& window) {
      SetFirstColor(window, "2040ff");
      EXPECT_EQ(Hex(style.GetMainColors()[0]), "2040FFFF");
      Press({Find(window, "resizex"), {20, 5}});
      // The scale must wait for the release. Applied during the drag it would resize the window,
      // and the slider would move away from under the pointer.
      MoveBy({2000, 0});
      Advance(200);
      EXPECT_EQ(style.GetResize().x, 1) << "the slider must hold still under the pointer";
      Release();
      Advance(100);
      EXPECT_EQ(style.GetResize().x, 2);
      Click(Find(window, answer));
    });
    EXPECT_TRUE(Configure());
    EXPECT_EQ(Hex(style.GetMainColors()[0]), color);
    EXPECT_EQ(style.GetResize().x, scale);
  }
}

TEST_F(StyleWindow, MaximizedWindowStaysSoInAnotherScale) {
  InModal([&](ZControl& window) {
    window.TopLevel.Maximize();
    const ZRect screen = window.GetWorkArea();
    for (const char* scale : {"resizex", "resizey"}) {
      // The double click changes the scale, and the window has to fill the screen as before
      // instead of growing or shrinking with it.
      DoubleClick({Find(window, scale), {150, 5}});
      Advance(200);
      EXPECT_EQ(window.GetRectInParent(), screen) << scale;
    }
    EXPECT_NE(style.GetResize(), (ZVector2DT<double>{1, 1}));
    window.TopLevel.Restore();
    EXPECT_LT(window.Size.x, screen.Width());
    Click(Find(window, "cancel"));
  });
  Configure();
}

TEST_F(StyleWindow, ClickOnTheCurrentStyleReadsItsFileAnew) {
  // Saves the current style with another row height under the same name. The stream goes out of
  // scope at the end, so the file is complete when the window reads it.
  const auto writeCopy = [&](const char* rowHeight) {
    style.CheckStyleResources().GetIndex().SetAttribute("defaultlistboxitemheight", rowHeight);
    ZStdFileStream file(styles.GetPath("Copy.zrf"), ZStdFileStream::Mode::Create);
    style.SaveResources(file);
  };
  writeCopy("20");
  InModal([&](ZControl& window) {
    // The first round selects Copy. The second clicks the row that is already selected, and 24
    // appears only if the file is read again.
    for (const char* rowHeight : {"22", "24"}) {
      writeCopy(rowHeight);
      Advance(600);  // else the second click would make a double click
      ChooseStyle(window, 1);
      EXPECT_EQ(ZString::FromInteger(style.GetMetric(ZStyleMetric::DefaultListBoxItemHeight)), rowHeight);
    }
    Click(Find(window, "cancel"));
  });
  Configure();
}

TEST_F(StyleWindow, ADamagedStyleIsRefusedAndLeavesTheOneInUse) {
  ZStdFileStream file(styles.GetPath("Copy.zrf"), ZStdFileStream::Mode::Create);
  style.SaveResources(file);
  // The file is closed before the window reads it.
  file.Close();
  styles.Write("Damaged.zrf", "no style");
  InModal([&](ZControl& window) {
    ChooseStyle(window, 1);
    EXPECT_EQ(style.GetStyleName(), "Copy");
    ChooseStyle(window, 2);
    // Takes the expected error out of the list. The selection has to return to Copy, the style
    // still in use.
    EXPECT_EQ(TakeErrors().size(), 1u);
    EXPECT_EQ(Find<ZStringListBox>(window, "styles").GetCurrentItemText(), "Copy");
    Click(Find(window, "cancel"));
  });
  Configure();
  EXPECT_EQ(style.GetStyleName(), ZTexturedStyle::BuiltInStyleName);
}

TEST_F(StyleWindow, AStyleWithoutAFileStaysInUse) {
  ZXMLItem configuration;
  configuration.SetAttribute("Style", "Copy");
  ZStdFileStream file(styles.GetPath("Copy.zrf"), ZStdFileStream::Mode::Create);
  // Leaves out a value that a style need not have, so the window must also cope with its absence.
  style.CheckStyleResources().GetIndex().RemoveAttribute("maincolor2");  // optional
  style.SaveResources(file);
  file.Close();
  style.ReadConfiguration(configuration);
  style.Load(style.Owner);
  // From here on the style exists only in memory. Changing the scale must not fall back to another
  // style because the file cannot be found.
  ZFile::Delete(styles.GetPath("Copy.zrf"));

  InModal([&](ZControl& window) {
    Find<ZTracker>(window, "resizex").SetNormalizedValue(1);
    Settle();
    Click(Find(window, "ok"));
  });
  EXPECT_TRUE(Configure());
  EXPECT_EQ(style.GetResize().x, 2);
  EXPECT_EQ(style.GetStyleName(), "Copy");
}

TEST_F(StyleWindow, PresetsAndDefinitionFilesBringColorsBack) {
  ZBaseStyleConfiguration window(nullptr, style);
  Show(window);
  // Queues the script for the file dialog and returns the button that opens it. The caller clicks
  // that button afterwards, so both fit into one line.
  const auto chooseFile = [&](const char* button, const char* name) {
    InModal([=, this](ZControl& dialog) {
      auto& files = dynamic_cast<ZFileDialog&>(dialog);
      files.SetPath(styles.GetPath(""), true);
      files.SetFileName(name, true);
      Click(Find(dialog, "ok"));
    });
    return &Find(window, button);
  };
  SetFirstColor(window, "111111");
  // The preset holds 111111 and the file written below holds 222222, so the colour tells which of
  // them was applied.
  window.PresetManager.AddPreset(ZString());
  SetFirstColor(window, "222222");
  Click(*chooseFile("savedef", "dark"));

  Click(Find(window, "presetnext"));
  EXPECT_EQ(Hex(style.GetMainColors()[0]), "111111FF");
  Click(*chooseFile("loaddef", "dark.zrf"));
  EXPECT_EQ(Hex(style.GetMainColors()[0]), "222222FF");
  EXPECT_EQ(Hex(Find<ZColorButton>(window, "maincoloreditor0").GetSwatchColor()), "222222FF");

  styles.Write("dark.zrf", "no style");
  // Two scripts wait now, the dialog's and then the one for the message box, in the order in which
  // these windows open. The click comes last.
  ZControl* load = chooseFile("loaddef", "dark.zrf");
  InModal([&](ZControl& box) {
    EXPECT_EQ(Find<ZControlContent>(box, "Info").GetContent()->GetText(), "Error loading specified style definition.");
    Click(Find(box, "closebutton"));
  });
  Click(*load);
  EXPECT_EQ(Hex(style.GetMainColors()[0]), "222222FF");
}

}  // namespace
