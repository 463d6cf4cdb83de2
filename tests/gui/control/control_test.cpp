/*
 * Runs a small tree of controls in a simulated window and checks clicks, hovering, focus,
 * shortcuts, painting, frame drags, nested dialogs and the deletion of controls in the middle of
 * events. Probe counts what reaches it and lets a test step in through onInput before the normal
 * handling. Controls builds one tree for its tests: a beside a group that holds b above c. The
 * WindowState tests instead open windows of the same name one after another, where hiding a window
 * saves its state and showing the next one reads it back.
 */
#include "gui/base/control.h"

#include <filesystem>
#include <fstream>
#include <regex>

#include "core/xml/xml_item.h"
#include "gfx/drawer.h"
#include "gui/base/renderer.h"
#include "gui/base/style.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/panel.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/test_display.h"

namespace {

/// A coloured box that records what happens to it.
class Probe : public ZControl {
 public:
  Probe(ZControl* parent, const ZString& name, ZColor color = {200, 0, 0}) : ZControl(parent, name), color(color) {
    SetControlType(ZControlType::NoBackground);
    OnClick.AddHandler(this, [this](auto&) { clicks++; });
  }
  ZPoint GetMinimalContentSize() override { return {40, 30}; }
  uint8_t GetExpandFlags() override { return ZExpand::Both; }
  void Paint(ZDrawer& drawer) override {
    paints++;
    // Fills far more than its own area on purpose, so that a test can see that painting is clipped
    // to the control.
    drawer.FillRectangle({-100, -100, 2000, 2000}, color, ZColorOp::Alphablend);
  }
  bool ProcessInput(const ZSystemEvent& event) override {
    // Counted before onInput gets the event, so a handler that takes the move does not hide it
    // from the count.
    if (event.Type == ZSystemEvent::MouseMove && LeftPressed) dragMoves++;
    // When onInput returns true, ZControl never sees the event, and so no click or focus handling
    // follows from it.
    return (onInput && onInput(event)) || ZControl::ProcessInput(event);
  }

  ZColor color;
  int paints = 0, clicks = 0, dragMoves = 0;
  std::function<bool(const ZSystemEvent&)> onInput;
};

class Controls : public GuiTest {
 protected:
  // The references below are set up in this order, each from the one before, and the window owns
  // the controls behind them.
  ZWindow window{"window"};
  ZLayout& row = window.AddLayout<ZLayoutHorizontal>();
  Probe& a = row.Add<Probe>("a");
  ZContainer& group = row.Add<ZContainer>("group");
  ZLayout& column = group.AddLayout<ZLayoutVertical>();
  Probe& b = column.Add<Probe>("b");
  Probe& c = column.Add<Probe>("c");
};

TEST_F(Controls, AClickNeedsPressAndReleaseInsideAndDragsFollowTheCapture) {
  Show(window);
  Click(b);
  Press(b);
  MoveTo(a);
  Release();
  EXPECT_EQ(b.clicks, 1);
  // The move over a still goes to b, which holds the capture from its press. The release outside b
  // adds no click, so b stays at the 1 from before.
  EXPECT_EQ(b.dragMoves, 1);
  EXPECT_EQ(a.clicks, 0);
  EXPECT_TRUE(a.Hovered);
  EXPECT_FALSE(b.Hovered);

  DoubleClick(c);
  // Both presses of a double click count as clicks.
  EXPECT_EQ(c.clicks, 2);
  EXPECT_FALSE(c.LeftPressed || group.LeftPressed || window.LeftPressed);
}

TEST_F(Controls, EveryWayOutEndsAPressWithoutAClick) {
  ZWindow dialog;
  dialog.TopLevel.InitializeWindow(&window, "Dialog");
  // The first two act on the group, the parent of b, so the press has to end in a child as well.
  // The others hide the window or put a dialog over it.
  const std::function<void()> interruptions[] = {
      [&] { group.SetEnabled(false), group.SetEnabled(true); },
      [&] { group.SetVisible(false), group.SetVisible(true); },
      [&] { window.TopLevel.HideWindow(), Show(window); },
      [&] { dialog.TopLevel.ShowModeless(&window), dialog.TopLevel.Close(ZResult::Cancel); },
  };
  Show(window);
  for (const auto& interrupt : interruptions) {
    Press(b);
    ASSERT_TRUE(b.LeftPressed);
    interrupt();
    EXPECT_FALSE(b.LeftPressed);
    // Longer than the 100 ms in which presses are swallowed after a window hides, so that the
    // press of the next round counts.
    Advance(200);
    MoveBy({2, 2});
    Release();
    // The counters are never reset, so 0 here covers all rounds so far.
    EXPECT_EQ(b.clicks + b.dragMoves, 0);
  }
}

TEST_F(Controls, TabVisitsWhatCanTakeTheFocusAndWrapsAround) {
  Show(window);
  ASSERT_EQ(window.TopLevel.GetFocusedControl(), &a);
  b.SetEnabled(false);
  Key(ZKeyCode::Tab);
  // b is disabled, so Tab goes from a straight to c. The group counts as focused through its
  // child.
  EXPECT_EQ(window.TopLevel.GetFocusedControl(), &c);
  EXPECT_TRUE(group.HasFocus());
  Key(ZKeyCode::Tab);
  // The Tab before wrapped from c to a, and going back from a wraps to c again.
  Key(ZKeyCode::Tab, ZKeys::Shift);
  EXPECT_EQ(window.TopLevel.GetFocusedControl(), &c);
  // The focus cannot stay in a hidden group and falls to a.
  group.SetVisible(false);
  EXPECT_EQ(window.TopLevel.GetFocusedControl(), &a);
}

TEST_F(Controls, PreviewShortcutsComeBeforeTheFocusedControlAndOthersAfterIt) {
  std::string heard;
  // The focused control takes A and B but refuses C. A is still heard, as kind 1 comes before the
  // control; B is lost to it, and C reaches the window after it.
  a.onInput = [&](const ZSystemEvent& event) { return event.Type == ZSystemEvent::KeyDown && event.KeyCode != 'C'; };
  window.OnKeyboardShortcut.AddHandler(&window, {.keyCode = 'A', .kind = 1}, [&](auto&) { heard += "A"; });
  window.OnKeyboardShortcut.AddHandler(&window, {.keyCode = 'B'}, [&](auto&) { heard += "B"; });
  window.OnKeyboardShortcut.AddHandler(&window, {.keyCode = 'C'}, [&](auto&) { heard += "C"; });
  Show(window);
  for (char key : {'A', 'B', 'C'}) Key(key);
  EXPECT_EQ(heard, "AC");
}

TEST_F(Controls, ADeletedControlIsForgottenEverywhere) {
  a.LinkedControl = &b;
  // The three form a ring. Deleting b must join a to c, so that collapsing a still collapses c,
  // and the walk round the ring must come to an end.
  a.CollapseNext = &b, b.CollapseNext = &c, c.CollapseNext = &a;
  b.RegisterDefaultButton();
  b.SetTimer(10);
  Show(window);
  Press(b);
  // At this moment b is pressed, has a running timer and is linked from a. The steps below touch
  // each of these.
  delete &b;
  Advance(50);
  MoveBy({1, 1});
  Release();
  Key('X');
  // The focus is given up and not passed to a neighbour.
  EXPECT_EQ(window.TopLevel.GetFocusedControl(), nullptr);
  a.SetCollapsed(true);
  EXPECT_TRUE(c.IsCollapsed());
  a.SetVisible(false);
  EXPECT_EQ(column.GetControls(), std::vector<ZControl*>{&c});
}

TEST_F(Controls, OnlyWhatChangedIsPaintedAndOverlappingSiblingsStayOnTop) {
  // Half transparent, so leaving it out of a repaint or blending it twice over itself would change
  // the pixels compared below.
  auto& cover = window.Add<Probe>("cover", ZColor(0, 0, 200, 128));
  cover.Overlay = true;
  cover.Pos = {0, 0};
  cover.Size = {60, 120};
  Show(window);
  const ZBitmap before = GetPixels(window);
  a.paints = b.paints = 0;
  Advance(1000);
  // With nothing changed, a second of idle time must cost no painting.
  EXPECT_EQ(a.paints + b.paints, 0);

  // Ten requests before the queue runs are merged into one paint.
  for (int i = 0; i < 10; i++) a.Invalidate();
  Settle();
  EXPECT_EQ(a.paints, 1);
  EXPECT_EQ(b.paints, 0);
  EXPECT_EQ(GetPixels(window).GetPixels(), before.GetPixels());
  EXPECT_NE(GetPixel({window, {window.Size.x - 2, 60}}), a.color) << "a control paints outside itself";
}

TEST_F(Controls, ANewWindowTakesTheMemoryOfTheLastOneAndNothingOfItsPicture) {
  Show(window);
  // The address of the first row identifies the memory of the bitmap; it is only compared later,
  // not read.
  const ZColor* const memory = window.TopLevel.Renderer->GetBitmap().GetRow(0);
  window.TopLevel.CloseWithOwnedWindows();
  Settle();
  ZWindow next("next");
  // Half transparent, so remains of the earlier picture would shine through.
  next.AddLayout<ZLayoutHorizontal>().Add<Probe>("pale", ZColor(0, 0, 200, 128));
  Show(next);
  EXPECT_EQ(next.TopLevel.Renderer->GetBitmap().GetRow(0), memory);
  EXPECT_EQ(GetPixels(next).GetPixels(), next.CaptureImage().GetPixels());
}

TEST_F(Controls, FrameDragsMoveAndResizeWithinTheMinimalSize) {
  Show(window);
  const ZRect start = window.GetRectInParent();
  // A point 10 pixels below the top edge moves the window instead of resizing it.
  Drag({window, {100, 10}}, {30, 20});
  ASSERT_EQ(window.GetRectInParent(), start.Moved(30, 20));
  // Pulls the left edge far to the right. The width stops at the minimum, and the right edge stays
  // where the first drag has put it, 30 further than at the start.
  Drag({window, {1, 150}}, {1000, 0});
  EXPECT_EQ(window.Size.x, window.MinSize.x);
  EXPECT_EQ(window.GetRectInParent().right, start.right + 30);
  EXPECT_EQ(GetNative(window).box.width, window.Size.x);
  const ZPoint least = window.Size;
  Drag({window, least - ZPoint{2, 2}}, {40, 30});
  EXPECT_EQ(window.Size, least + ZPoint(40, 30)) << "the corner keeps its distance from the pointer";
  EXPECT_FALSE(window.TopLevel.IsTracking());
}

TEST_F(Controls, ADialogBlocksItsOwnerWhoseOwnResultSurvives) {
  Show(window);
  ZWindow outer, inner;
  outer.TopLevel.InitializeWindow(&window, "Outer");
  inner.TopLevel.InitializeWindow(&outer, "Inner");
  outer.TopLevel.CloseOnDeactivate = inner.TopLevel.CloseOnDeactivate = false;
  InModal([&](ZControl&) {
    // Swallowed, because outer blocks its owner; a.clicks is still 0 at the end.
    Click(a);
    InModal([&](ZControl&) {
      // Outer gets its result while the loop of inner is still running on top of it. Escape then
      // cancels only inner, and outer must still return Yes.
      outer.TopLevel.Close(ZResult::Yes);
      Key(ZKeyCode::Escape);
    });
    EXPECT_EQ(inner.TopLevel.ShowModal(&outer), ZResult::Cancel);
  });
  EXPECT_EQ(outer.TopLevel.ShowModal(&window), ZResult::Yes);
  EXPECT_EQ(a.clicks, 0);
  EXPECT_EQ(GetActiveWindow(), &window);
}

TEST_F(Controls, ADialogThatCannotBeShownLeavesItsOwnerUsable) {
  Show(window);
  ZWindow dialog;
  dialog.TopLevel.InitializeWindow(&window, "Dialog");
  auto& content = dialog.Add<ZControl>("content");
  content.Plastic = true;  // measuring it throws
  dialog.SetClientControl(&content);
  dialog.TopLevel.CloseOnDeactivate = true;
  // The exception leaves ShowModal after the dialog was given its owner, and the owner must not
  // stay blocked.
  EXPECT_ANY_THROW(dialog.TopLevel.ShowModal(&window));
  Click(a);
  EXPECT_EQ(a.clicks, 1);

  // The same dialog must work normally after the failure, including closing on a click outside
  // with Cancel.
  content.Plastic = false;
  InModal([&](ZControl&) { ClickOutside(); });
  EXPECT_EQ(dialog.TopLevel.ShowModal(&window), ZResult::Cancel);
  EXPECT_GT(dialog.MinSize.y, 0);
}

TEST_F(Controls, LeavingOneControlMayDeleteTheNext) {
  ZWindow other;
  auto& row = other.AddLayout<ZLayoutTop>();
  auto &left = row.Add<Probe>("left"), &right = row.Add<Probe>("right");
  Show(other);
  MoveTo(left);
  // Leaving left deletes right at the moment when the pointer is about to enter it.
  left.onInput = [doomed = ZControlRef<>(&right)](const ZSystemEvent& event) {
    if (event.Type == ZSystemEvent::MouseLeave) delete doomed.Get();
    return false;
  };
  MoveTo(right);
  // The window must not remember the deleted control as the one under the pointer.
  ASSERT_EQ(std::exchange(other.MouseChild, nullptr), nullptr);
}

TEST_F(Controls, TabPassesOverWhatACollapsedPanelHides) {
  ZWindow other;
  auto& panel = other.AddLayout<ZLayoutTop>().Add<ZPanel>("panel");
  panel.SetCaption("Panel");
  // Keeps the panel itself out of the tab order, so the first focus goes to the control inside it.
  panel.TabStop = false;
  auto& inside = panel.AddLayout<ZLayoutTop>().Add<Probe>("inside");
  auto& outside = other.AddLayout<ZLayoutTop>().Add<Probe>("outside");
  Show(other);
  ASSERT_TRUE(inside.HasFocus());
  panel.SetCollapsed(true);
  EXPECT_TRUE(outside.HasFocus());
  // While the panel is collapsed, outside is the only stop, so Tab comes back to it.
  Key(ZKeyCode::Tab);
  EXPECT_FALSE(inside.HasFocus());
  panel.SetCollapsed(false);
  Key(ZKeyCode::Tab);
  EXPECT_TRUE(inside.HasFocus());
}

class WindowState : public GuiTest {
 protected:
  struct Sample : ZWindow {
    explicit Sample(const ZString& name) : ZWindow(name) {
      named.Collapsable = unnamed.Collapsable = true;
      TopLevel.InitializeWindow(nullptr, "Sample", false, {}, {300, 200});
    }
    ZLayout& column = AddLayout<ZLayoutVertical>();
    // The name has characters that carry meaning in XML, so it must survive being written to the
    // state file and read back.
    Probe& named = column.Add<Probe>("a <b>");
    // Without a name there is nothing to find its state by, so its collapsing is not restored.
    Probe& unnamed = column.Add<Probe>("");
    Probe& other = column.Add<Probe>("other");
  };
};

TEST_F(WindowState, ComesBackForNamedWindowsAndControls) {
  {
    Sample window("../a/b");
    Show(window);
    Advance(1000);
    GetNative(window).events.Moved({1800, 50, 400, 300});  // with the help of a window manager
    window.named.SetCollapsed(true);
    window.unnamed.SetCollapsed(true);
    window.TopLevel.HideWindow();
    // The slashes of the name are replaced, so it names one file and cannot lead into another
    // folder.
    EXPECT_TRUE(window.TopLevel.GetStateFilePath().ToUTF8().ends_with("/.._a_b.winstate"));
  }
  Sample window("../a/b");
  Show(window);
  // 400 wide from 1800 would reach 2199. On a screen 1920 wide the window is moved left to 1520
  // and keeps its size.
  EXPECT_EQ(window.GetRectInParent(), (ZRect{1520, 50, 1919, 349})) << "moved into the screen";
  EXPECT_TRUE(window.named.IsCollapsed());
  EXPECT_FALSE(window.unnamed.IsCollapsed());
  EXPECT_TRUE(Sample("").TopLevel.GetStateFilePath().IsEmpty());
}

TEST_F(WindowState, AWindowManagerMayMoveANewWindowButNotOverTheEdgeOfTheScreen) {
  Sample window("sample");
  Show(window);
  // The window is 200 high on a screen of 1080. A move from 400 to 420 is accepted; one from 870
  // to 890 would end at 1090, so 870 is kept.
  for (const auto& [asked, given, kept] : {std::tuple{400, 420, 420}, {870, 890, 870}}) {
    window.TopLevel.SetWindowPosition({500, asked});
    GetNative(window).events.Moved({502, given, 300, 200});
    EXPECT_EQ(window.Pos.y, kept);
  }
}

TEST_F(WindowState, WindowsOpenWhereTheUserHasMovedThemAndElseOverTheirOwner) {
  ZWindow owner;
  Show(owner);
  // Opens a window over an owner at ownerPos and returns its offset from that owner. The offset is
  // taken before the drag, so a drag shows only in later openings.
  const auto openOver = [&](ZPoint ownerPos, ZPoint drag = {}) {
    owner.TopLevel.SetWindowPosition(ownerPos);
    Sample window("sample");
    window.TopLevel.SetOwner(&owner);
    Show(window);
    const ZPoint pos = window.Pos;
    if (drag != ZPoint()) Drag({window, {100, 10}}, drag);
    window.TopLevel.HideWindow();
    return pos - ownerPos;
  };
  const ZPoint middle = openOver({100, 100});
  EXPECT_EQ(openOver({700, 500}, {-200, -300}), middle) << "nobody has moved it";
  // A dragged window is remembered by its place on the screen, not by its offset: the second
  // opening was at 700, 500 plus middle, and the drag moved it by -200, -300.
  const ZPoint chosen = ZPoint{700, 500} + middle - ZPoint{200, 300};
  EXPECT_EQ(openOver({100, 100}), chosen - ZPoint(100, 100));
  // The chosen place lies outside this work area, so the window opens over its owner again.
  GetDisplay().workArea = {1920, 0, 1600, 1000};
  EXPECT_EQ(openOver({2000, 100}), middle) << "the owner is on another monitor";
  GetDisplay().workArea = {0, 0, 1920, 1080};
  // Opening on the other monitor without a drag has not replaced the chosen place.
  EXPECT_EQ(openOver({100, 100}), chosen - ZPoint(100, 100));
}

TEST_F(WindowState, WindowsOfTwoEditorsDontCoverEachOther) {
  for (const bool inCorner : {false, true}) {
    Sample first("sample"), second("sample");
    Show(first);
    // In the lower right corner there is no room to shift down and right, so the second window has
    // to go up and left.
    if (inCorner) Drag({first, {100, 10}}, {1000, 630});
    first.TopLevel.HideWindow();
    Show(first);
    Show(second);
    const ZPoint shift = second.Pos - first.Pos;
    // The shift is as large as a collapsed window is high, in both directions.
    EXPECT_EQ(std::abs(shift.x), first.GetStyle().GetCollapsedSize(first).y);
    EXPECT_EQ(shift.x, shift.y);
    EXPECT_EQ(shift.x < 0, inCorner);
    second.TopLevel.HideWindow();
    Show(second);
    // Shown again, the second window keeps its distance and does not move on by another step.
    EXPECT_EQ(second.Pos - first.Pos, shift);
  }
}

TEST_F(WindowState, AMaximizedWindowStillHasAPlaceToGoBackTo) {
  // The first round opens normally and is hidden maximized. The second opens maximized from the
  // saved state and must still know the rectangle from before.
  for (const bool maximized : {false, true}) {
    Sample window("sample");
    Show(window);
    EXPECT_EQ(window.TopLevel.IsWindowMaximized(), maximized);
    window.TopLevel.ToggleMaximize();
    // Edges are inclusive: 300 by 200 in the middle of 1920 by 1080 runs from 809 to 1108 and from
    // 439 to 638.
    EXPECT_EQ(window.GetRectInParent(), maximized ? ZRect(809, 439, 1108, 638) : ZRect(0, 0, 1919, 1079));
    window.TopLevel.HideWindow();
  }
}

TEST_F(WindowState, TheSizeGrowsWithTheScale) {
  const struct {
    double left, opened;
    bool withoutScale;  // as in files of older versions
    // A window of 500 by 400 left at scale 1 opens at scale 2 with 1000 by 800, and the other way
    // round. Without a saved scale the size is taken as it stands.
    ZPoint size;
  } cases[] = {{1, 2, false, {1000, 800}}, {2, 1, false, {500, 400}}, {1, 2, true, {500, 400}}};
  for (const auto& c : cases) {
    // A name for each case gives each its own state file.
    const ZString name = "scale" + ZString::FromInteger(&c - cases);
    SetScale(c.left);
    ZString path;
    {
      Sample window(name);
      Show(window);
      window.TopLevel.SetWindowRect(ZRect::FromSize({50, 50}, c.left == 2 ? ZPoint{1000, 800} : ZPoint{500, 400}));
      window.TopLevel.HideWindow();
      path = window.TopLevel.GetStateFilePath();
    }
    if (c.withoutScale) {
      std::stringstream text;
      // The whole file is read here, before the next line opens the same path for writing and
      // empties it.
      text << std::ifstream(path.ToUTF8()).rdbuf();
      std::ofstream(path.ToUTF8()) << std::regex_replace(text.str(), std::regex(" windowscale.=\"[0-9]*\""), "");
    }
    SetScale(c.opened);
    Sample window(name);
    Show(window);
    EXPECT_EQ(window.Size, c.size) << &c - cases;
    window.TopLevel.HideWindow();
  }
}

TEST_F(WindowState, BadFilesLeaveTheWindowCenteredAndDamagedOnesAreKept) {
  // A place off the screen, XML that breaks off, and a width too large for 32 bits.
  for (const char* text : {R"(<s windowposx="-5000" windowposy="0"/>)", "<s windowposx='5'><cut",
                           R"(<s windowposx="0" windowposy="0" windowsizex="99999999999"/>)"}) {
    Sample window("sample");
    // Written before Show, which is where the state is read.
    std::ofstream(window.TopLevel.GetStateFilePath().ToUTF8()) << text;
    Show(window);
    EXPECT_EQ(window.Pos, (ZPoint{809, 439})) << text;
  }
  const auto folder = std::filesystem::path(Sample("sample").TopLevel.GetStateFilePath().ToUTF8()).parent_path();
  // Only the file that broke off is set aside as damaged; the other two are well-formed and just
  // hold unusable numbers.
  EXPECT_EQ(
      std::ranges::count_if(std::filesystem::directory_iterator(folder),
                            [](const auto& file) { return file.path().string().find("damaged") != std::string::npos; }),
      1);
}

}  // namespace
