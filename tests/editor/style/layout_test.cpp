// The layout of the editor and its windows holds, and Tab follows it, at the smallest, some middle and the largest
// scale, and with each kind of control for values. With BRENVIK_SCREENSHOTS, each window is saved into that folder;
// with BRENVIK_STYLE, all are in the style of that file.

#include "core/io/file_stream.h"
#include "core/module/resource_container.h"
#include "editor/colors/style_window.h"
#include "editor/equalizer/equalizer_view.h"
#include "editor/modulation/follower_settings.h"
#include "editor/shell/surround_window.h"
#include "gui/base/control_content.h"
#include "gui/dialogs/message_box.h"
#include "gui/dialogs/note_window.h"
#include "gui/dialogs/progress_window.h"
#include "gui/dialogs/text_entry.h"
#include "gui/files/choose_file.h"
#include "gui/graphs/graph_editor.h"
#include "gui/styles/base_style.h"
#include "gui/widgets/arrow_slider.h"
#include "gui/widgets/knob.h"
#include "gui/widgets/value_button.h"
#include "plugin/modulators/follower.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/gui/test_display.h"

namespace {

// One case of the tests: `mode` is also the text of the menu row that chooses the kind of control,
// and `percent` is the scale.
struct Look {
  const char* mode;
  int percent;
};

// GoogleTest finds this by its name and signature. The result, such as "Knobs80", becomes part of
// the test's name and of the screenshot's file name, so it should consist of letters and digits
// only.
void PrintTo(const Look& look, std::ostream* out) {
  *out << look.mode << look.percent;
}

// Opens the editor at the scale of the parameter and closes it again, to set up the screen and the
// style before it is opened for the tests. The checks then go through one window after another and
// close each before the next.
struct Layout : EditorTest, testing::WithParamInterface<Look> {
  Layout() : EditorTest(GetParam().percent / 100.0), style(dynamic_cast<ZBaseStyle&>(Editor().GetStyle())) {
    CloseEditor();
    // Small scales have to do with a small screen, and the largest gets a bigger one, which is
    // wider still for the sliders. At 125 and 150 percent the work area is left as it is.
    if (GetParam().percent <= 100) GetDisplay().workArea = {0, 0, 1024, 600};
    // Compared as a string, since comparing two char pointers would compare addresses.
    const bool wide = GetParam().mode == std::string("Sliders");
    if (GetParam().percent >= 200) GetDisplay().workArea = {0, 0, wide ? 1920 : 1600, 1000};
    if (const char* file = getenv("BRENVIK_STYLE")) {
      // Keeps the present scale, because loading the file replaces it. The two attributes are
      // written back before the style is loaded from its resources, so the file gives the look and
      // the parameter still gives the size.
      ZXMLItem scale("Configuration");
      style.WriteConfiguration(scale);
      ZStdFileStream stream(ZString::FromUTF8(file), ZStdFileStream::Mode::Read);
      style.LoadResources(stream);
      for (const char* name : {"ResizeX", "ResizeY"})
        style.CheckStyleResources().GetIndex().SetAttribute(name, scale.GetAttribute(name));
      style.Load(style.Owner);
    }
    OpenEditor();
  }

  // The right and bottom edges are inclusive: a control 100 wide at x = 50 reaches from 50 to 149,
  // and a neighbour at 150 does not overlap it.
  static ZRect GetBox(const ZControl& control) {
    return ZRect{0, 0, control.GetSize().x - 1, control.GetSize().y - 1}.Moved(control.AbsPos.x, control.AbsPos.y);
  }

  static void ExpectWholeContent(ZControlContent& control, const std::string& path) {
    const int width = control.BorderRect.Width();
    if (dynamic_cast<ZKnob*>(&control)) {
      EXPECT_LE(control.GetMinimalContentSize().x, width) << path << ": label or value";
    }
    // A copy, so that dropping the border for the measurement does not change the control itself.
    ZContentData content = *control.GetContent();
    content.border = ZPoint();  // it may be eaten into
    ZDrawer drawer = control.CreateDrawer();
    EXPECT_LE(content.ComputeMinimalWidth(drawer), width) << path << ": " << TextOf(control);
    // The height is computed for the width that the control really has, since text that wraps gets
    // higher as the space gets narrower.
    EXPECT_LE(content.ComputeHeight(drawer, width), control.BorderRect.Height()) << path << ": " << TextOf(control);
  }

  /// Not only the present value's text must fit.
  static void ExpectRoomForAllValues(ZControlValue& control, const std::string& path) {
    if (!control.GetValue() || control.GetMaxValue()) return;
    if (dynamic_cast<ZValueButton*>(&control)) return;  // small on purpose: it shortens long texts
    ZContentData content = *control.GetContent();
    content.border = ZPoint();
    // Measured in bold, so that a knob's values have room in the wider font as well.
    if (dynamic_cast<ZKnob*>(&control)) content.font = ZStdFont::Bold;
    ZDrawer drawer = control.CreateDrawer();
    ZString widest;
    int width = 0;
    // Tries 101 positions from 0 to 1 and keeps the widest text, so that a failure names the value
    // that does not fit.
    for (int percent = 0; percent <= 100; percent++) {
      const ZString text = control.GetValue()->GetDisplayTextOf(percent / 100.0);
      content.text = text;
      if (const int needed = content.ComputeSize(drawer).x; needed > width) {
        width = needed;
        widest = text;
      }
    }
    EXPECT_LE(width, control.BorderRect.Width()) << path << ": " << widest.ToUTF8();
  }

  // Checks the control itself, then its children, and theirs in turn. The path grows with each
  // level, so a failure tells where in the window the control is.
  static void ExpectSound(ZControl& control, const std::string& path) {
    if (dynamic_cast<ZArrowSlider*>(&control)) return;  // it shows no text
    if (auto* shown = dynamic_cast<ZControlContent*>(&control)) ExpectWholeContent(*shown, path);
    if (auto* value = dynamic_cast<ZControlValue*>(&control)) ExpectRoomForAllValues(*value, path);
    std::vector<ZControl*> placed;
    for (ZControl* child : control.Children) {
      // Hidden children have no part in the layout, and neither have those of a collapsed control,
      // apart from its caption.
      if (!child->IsVisible() || (control.IsCollapsed() && !child->CaptionElement)) continue;
      const std::string name = path + "/" + child->Name.ToUTF8();
      ExpectSound(*child, name);
      // The inside of such a child has been checked by now. Only its position is left out, since
      // its parent does not determine it.
      if (!child->PlacedByParent) continue;
      EXPECT_GE(child->GetSize().x + 1, child->MinSize.x) << name << " is squeezed";  // shares are rounded down
      const ZRect box = GetBox(*child);
      // A box that equals its intersection with the parent lies wholly inside it. Empty boxes take
      // no space and may be anywhere.
      EXPECT_TRUE(box.IsEmpty() || box.Intersect(GetBox(control)) == box) << name << " sticks out";
      // Compares with the earlier siblings only, so that each pair is looked at once.
      for (ZControl* other : placed)
        EXPECT_TRUE(box.Intersect(GetBox(*other)).IsEmpty()) << name << " overlaps " << other->Name.ToUTF8();
      placed.push_back(child);
    }
  }

  /// Along rows and down columns, and only once back to the start. Neighbours are compared by the outermost controls
  /// that hold only one of them, since a scroller's content may be longer than the scroller.
  static void ExpectTabFollowsTheEye(ZControl& window, const std::string& name) {
    // Lists the ancestors from the window down to the control, so that two paths begin alike and
    // part where the controls do.
    const auto getPath = [](ZControl* control) {
      std::vector<ZControl*> path;
      for (; control; control = control->Parent) path.insert(path.begin(), control);
      return path;
    };
    ZControl* const start = window.FindNextFocusControl();
    std::vector<std::string> jumps;
    for (ZControl* from = start; from;) {
      ZControl* const to = from->FindNextFocusControl();
      if (!to) break;
      const auto fromPath = getPath(from), toPath = getPath(to);
      // The first difference gives the outermost controls that hold only one of the two. If one
      // path ends there, one control lies inside the other and there is nothing to compare.
      const auto [first, second] = std::ranges::mismatch(fromPath, toPath);
      if (first != fromPath.end() && second != toPath.end()) {
        const ZRect a = GetBox(**first), b = GetBox(**second);
        // Going up is fine if it leads to a column further right. It counts as a jump if the new
        // box ends above the old one and begins no further right than the old one's right edge.
        const bool up = b.bottom < a.top && b.left <= a.right;
        // Going left counts only within a row, that is, if the boxes share some height. From y 10
        // to 29 to a box at the left from 40 to 59 is the normal step to the next row.
        const bool left = b.right < a.left && b.top <= a.bottom && a.top <= b.bottom;
        if (up || left) jumps.push_back(from->Name.ToUTF8() + " > " + to->Name.ToUTF8());
      }
      from = to == start ? nullptr : to;
    }
    // The one jump allowed is the step from the last control back to the first.
    EXPECT_LE(jumps.size(), 1u) << name << ": " << testing::PrintToString(jumps);
  }

  // Settles first, so that sizes and positions are final before they are measured.
  void CheckWindow(ZControl& window, const std::string& name) {
    Settle();
    ExpectSound(window, name);
    ExpectTabFollowsTheEye(window, name);
    EXPECT_LE(window.GetSize().x, GetDisplay().workArea.width) << name;
    EXPECT_LE(window.GetSize().y, GetDisplay().workArea.height) << name;
    if (const char* folder = getenv("BRENVIK_SCREENSHOTS"))
      SavePng(window, folder + ("/layout-" + name + "-" + testing::PrintToString(GetParam()) + ".png"));
  }

  /// `open` shows one window, and returns at once.
  void CheckModeless(const std::string& name, const std::function<void()>& open) {
    open();
    ZControl* window = GetActiveWindow();
    // If nothing has opened, the active window may be the editor itself, and going on would check
    // and then close that.
    ASSERT_TRUE(window && window != &Editor()) << name;
    CheckWindow(*window, name);
    Close(*window);
  }

  void CheckModal(const std::string& name, const std::function<void()>& open) {
    // Queued before `open` is called, because that call does not return until the handler has
    // closed the window.
    InModal([=, this](ZControl& window) {
      CheckWindow(window, name);
      Close(window);
    });
    open();
  }

  void Close(ZControl& window) {
    window.TopLevel.CloseWithOwnedWindows();
    Settle();
  }

  // Returns a function instead of running the command, so that the checks can queue their handler
  // first. To run it at once, call the result: Command("Style")().
  auto Command(const char* text) {
    return [=, this] {
      Click(Get("settings"));
      ChooseFromMenu(text);
    };
  }
  auto Button(const char* path) {
    // The control is looked up when the function runs, not when it is made. The click goes to a
    // spot at two fifths of the width and near the top, not to the middle.
    return [=, this] { Click({Get(path), {Get(path).GetSize().x * 2 / 5, Editor().ScaleY(8)}}); };
  }

  ZBaseStyle& style;
};

INSTANTIATE_TEST_SUITE_P(, Layout,
                         testing::Values(Look{"Knobs", 80}, Look{"Knobs", 100}, Look{"Knobs", 125}, Look{"Knobs", 150},
                                         Look{"Knobs", 200}, Look{"Buttons", 80}, Look{"Buttons", 200},
                                         Look{"Sliders", 100}, Look{"Sliders", 200}),
                         testing::PrintToStringParamName());

TEST_P(Layout, NothingIsCutAndNothingOverlaps) {
  Command(GetParam().mode)();
  Tick();
  CheckWindow(Editor(), "editor");
  CheckModeless("menu", Button("settings"));
  CheckModeless("settings", Command("Settings"));
  CheckModeless("midi", Command("MIDI settings"));
  CheckModal("style", Command("Style"));
  CheckModal("basestyle", [&] { ZBaseStyleConfiguration(&Editor(), style).TopLevel.ShowModal(&Editor()); });
  CheckModeless("band", [&] { RightClick(Get("enable1")); });
  for (int page = 0; page < 5; page++) {
    CheckModeless("modulator" + std::to_string(page), [&] {
      Button("lfo0")();
      ZControl& tabs = Find(*GetActiveWindow(), "CRight/Mode");
      // Five tabs share the width, so the middle of each is at an odd tenth: page 0 is clicked at
      // 1/10, page 2 at 5/10 and page 4 at 9/10.
      Click({tabs, {tabs.GetSize().x * (2 * page + 1) / 10, Editor().ScaleY(10)}});
    });
  }
  CheckModeless("multiparameter", Button("multiparam0"));
  CheckModeless("presets", Button("presetbutton"));
  CheckModal("help", [&] {
    Editor().ShowContextHelp(1, Get("Graph"));
    Settle();
  });
  CheckModal("analyzer", Button("Graph/Settings"));
  CheckModal("autoeq", Button("AutoEqualizer/settings"));

  // Swaps the two panels, so that the layout of the main window is checked in its other form too.
  Get("Bands").SetCollapsed(true);
  Get("AutoEqualizer").SetCollapsed(false);
  CheckWindow(Editor(), "capture");
}

TEST_P(Layout, HoldsInTheWindowsBehindOtherWindows) {
  Command(GetParam().mode)();
  Tick();
  // Looks the button up right away, in the window that is active at that time, and clicks it
  // later. That window therefore has to stay open until the function has run.
  const auto press = [this](ZControl& window, const char* path) {
    return [this, &button = Find(window, path)] { Click(button); };
  };

  RightClick(Get("enable1"));
  CheckModal("advancedband", press(*GetActiveWindow(), "Dynamics/Advanced"));
  Close(*GetActiveWindow());

  // Set directly in the plugin before the window opens, so that it shows its layout for banks. The
  // second multiparameter, opened next, is left in its own mode.
  plugin.MultiParameters[0].Mode = ZMultiParameterMode::Banks;
  CheckModeless("banks", Button("multiparam0"));
  Button("multiparam1")();
  CheckModeless("information", press(*GetActiveWindow(), "Info"));
  CheckModal("selector", press(*GetActiveWindow(), "Parameter"));
  Close(*GetActiveWindow());

  Button("lfo0")();
  ZControl& modulator = *GetActiveWindow();
  std::vector<ZControl*> shapes = Find(modulator, "Trackers").Children;
  // Works on a copy of the children and keeps those named "edit". The first opens a modal window
  // and the second a modeless one, hence the different checks below.
  std::erase_if(shapes, [](ZControl* child) { return child->Name != "edit"; });
  InModal([&](ZControl& window) {
    CheckWindow(window, "customshape");
    // A modal window on top of another: its handler is queued while the outer one runs, and the
    // outer window is closed last.
    CheckModal("points", [&] { RightClick({Find(window, "graph"), {Editor().ScaleX(200), Editor().ScaleY(100)}}); });
    Close(window);
  });
  Click(*shapes.at(0));
  CheckModeless("steps", [&] { Click(*shapes.at(1)); });
  CheckModeless("advancedshape", press(modulator, "Trackers/Advanced"));
  // Switched while the window is open; the Tick lets the window show the other panel before it is
  // checked again.
  plugin.Modulators[0].Signal.Mode = ZSignalGeneratorMode::Harmonics;
  Tick();
  CheckWindow(modulator, "harmonics");
  CheckModeless("generator", press(modulator, "ModeHarmonics/Generator"));
  Close(modulator);

  ZLFO& follower = plugin.Modulators[0];
  const ZDetectorOptions before = follower.GetFollower().GetOptions();
  ZDetectorOptions options = before;
  options.SideChainEqEnabled = true;
  follower.GetFollower().ReplaceOptions(before, options, follower.Follower);
  // The windows below are created here and not by the editor, so the kind of control has to be
  // derived from the parameter by hand.
  const ZValueControlKind kind = GetParam().mode == std::string("Sliders")   ? ZValueControlKind::Tracker
                                 : GetParam().mode == std::string("Buttons") ? ZValueControlKind::ValueButton
                                                                             : ZValueControlKind::Knob;
  ZDynamicsProcessorAdvancedSettings detector(&Editor(), follower, kind);
  CheckModeless("detector", [&] { detector.TopLevel.ShowModeless(&Editor()); });
  ZWindow owner("owner");
  owner.TopLevel.InitializeWindow(&Editor(), "Side-chain equalizer");
  ZEqualizerView sideChain(follower.GetFollower().SideChainEq, owner.Add<ZGraphEditor>("graph"), kind);
  CheckModeless("plainband", [&] { sideChain.ShowBandWindow(3, ZEqualizerView::WindowKind::Popup); });

  const auto workArea = GetDisplay().workArea;
  // The style may have got its size on a larger screen.
  if (GetParam().percent >= 200) GetDisplay().workArea = {0, 0, 1440, 800};
  CheckModal("areas", Button("Graph/Areas"));
  InModal([this](ZControl& window) {
    // Only this key's label is checked in this window. The handler is queued for the dialog that
    // Execute opens below.
    ZControl& key = Find(window, "Keyboard/W");
    EXPECT_LE(key.GetMinimalContentSize().x, key.BorderRect.Width());
    Close(window);
  });
  ZEditTextDialog::Execute(&Editor(), "Enter name of the new preset", "");
  GetDisplay().workArea = workArea;
  CheckModal("morphing", Button("Morph"));
  CheckModal("surround", [&] { ZSurroundSettingsWindow(Editor(), Editor()).TopLevel.ShowModal(&Editor()); });
  // Without a server the command would end in an error instead of opening the form. No request is
  // sent, since the form is only checked and closed.
  Editor().GetConfiguration().plugins.SetAttribute("Server", "http://localhost");
  CheckModal("contact", Command("Contact support"));
  CheckModal("submission", [&] { ZNoteWindowWithAttachement("SendPreset").TopLevel.ShowModal(&Editor()); });
  CheckModal("file", [&] {
    ChooseFile(Editor(), "file", ZFileMode::Load, "Open", "Audio files", "wav;flac;mp3", {});
    Settle();
  });
  CheckModal("question", [&] { ZMessageDialogWindow::ShowQuestion("Are you sure?", &Editor()); });
  CheckModeless("value", [&] { Click(Get("GainOut"), ZKeys::Shift); });
  ZProgressWindow progress("Searching for internet connection for online preset exchange", &Editor(), {.barCount = 2});
  CheckModal("progress", [&] { progress.TopLevel.ShowModal(&Editor()); });
  // The outer handler belongs to the style window, which the last line opens. The colour window is
  // opened from inside it, checked and closed first.
  InModal([&](ZControl& window) {
    CheckModal("color", press(window, "maincoloreditor0"));
    Close(window);
  });
  Command("Style")();
}

}  // namespace
