// What hosts do to the window around the editor: they resize it, or refuse to, and hide it.

#include "tests/support/driver/editor_driver.h"
#include "tests/support/driver/picture_counter.h"
#include "tests/support/x11/desktop.h"

namespace {

struct HostWindow : BuiltEditorTest {
  ZHostWindow& Host() { return *editor.session->window; }
  XWindow Embedded() { return x.GetChildren(Host().GetHandle()).at(0); }
  ZPoint EditorSize() { return editor.plugin->GetEditorSize().value(); }

  void DragCorner(NativePoint distance, int steps) {
    const NativePoint corner = editor.Inspect().at(0).At(1, 1);
    editor.Drag(NativePoint{corner.x - 2, corner.y - 2}, distance, steps);
  }

  std::vector<uint32_t> GetPicture() {
    editor.MoveTo(NativePoint{0, 0});
    editor.Screenshot();
    return x.GetPixels(x.GetBox(Host().GetHandle()));
  }

  /// The host's window, ours and the layout have one size, the picture is that of an editor opened at this size, and a
  /// click in the corner that has moved furthest hits its control.
  void ExpectSettled() {
    const auto agree = [&] {
      const NativeBox host = x.GetBox(Host().GetHandle());
      return host == x.GetBox(Embedded()) && host == editor.Inspect().at(0).box &&
             EditorSize() == ZPoint{host.width, host.height};
    };
    ASSERT_TRUE(editor.WaitUntil(agree));
    editor.SaveScreenshot("settled");
    const std::vector<uint32_t> picture = GetPicture();

    editor.Click("Bypass");
    EXPECT_TRUE(editor.WaitUntil([&] { return editor.Find("Bypass").on; }));
    editor.Click("Bypass");
    editor.Click("enable7");
    EXPECT_TRUE(editor.WasEdited("band 7 enable"));
    editor.Click("enable7");

    editor.Close();
    editor.Open();
    EXPECT_TRUE(editor.WaitUntil([&] { return GetPicture() == picture; }));
  }

  const ZPoint opened = Host().GetSize();
};
BRENVIK_BOTH_FORMATS(HostWindow);

TEST_P(HostWindow, FollowsTheSizeHandleAndAnswersFromInsideTheRequest) {
  editor.plugin->onResize = [&](ZPoint size) {
    Host().Resize(size);
    editor.plugin->GetEditorSize();
    editor.plugin->ResizeEditor(size);
    editor.plugin->Idle();
    return true;
  };
  DragCorner({120, 60}, 10);
  ExpectSettled();
  EXPECT_NEAR(EditorSize().x, opened.x + 120, 4);
  EXPECT_NEAR(EditorSize().y, opened.y + 60, 4);
}

TEST_P(HostWindow, RefusesSizesBeyondItsLimit) {
  const int widest = opened.x + 50;
  editor.plugin->onResize = [&](ZPoint size) {
    if (size.x <= widest) Host().Resize(size);
    return size.x <= widest;
  };
  DragCorner({120, 60}, 6);
  ExpectSettled();
  EXPECT_GT(EditorSize().x, opened.x);
  EXPECT_LE(EditorSize().x, widest);
}

struct HostWindowVST3 : HostWindow {};
INSTANTIATE_TEST_SUITE_P(, HostWindowVST3, testing::Values(PluginFormat::VST3), [](const auto&) { return "VST3"; });

// Ardour does, when its window takes the focus at that moment.
TEST_P(HostWindowVST3, ForgetsASizeThatItHasAgreedTo) {
  int requests = 0;
  editor.plugin->onResize = [&](ZPoint size) {
    if (++requests > 1) Host().Resize(size);
    return true;
  };
  const NativePoint corner = editor.Inspect().at(0).At(1, 1);
  editor.Press(NativePoint{corner.x - 2, corner.y - 2});
  x.MoveBy({120, 60});
  ASSERT_TRUE(editor.WaitUntil([&] { return requests == 1; }));
  editor.plugin->ResizeEditor(opened);
  editor.Release();
  ExpectSettled();
  EXPECT_NEAR(EditorSize().x, opened.x + 120, 4);
}

// Through VST 3 as calls of the view. VST 2.4 has no such call, and hosts resize the editor's X window instead.
TEST_P(HostWindow, Sends200SizesInARow) {
  ZPoint size;
  for (int i = 1; i <= 200; i++) {
    size = opened + ZPoint{i * 37 % 500 - 100, i * 53 % 260 - 70};  // some are too small
    if (i == 200) size = opened + ZPoint{210, 90};
    Host().Resize(size);
    if (GetParam() == PluginFormat::VST3)
      editor.plugin->ResizeEditor(size);
    else
      ResizeWindow(x, Embedded(), {size.x, size.y});
  }
  ExpectSettled();
  EXPECT_EQ(EditorSize(), size);
}

TEST_P(HostWindow, HiddenEditorPaintsNothingAndComesBackUpToDate) {
  const XWindow embedded = Embedded();
  const auto picturesInASecond = [&] {
    const int before = CountPictures(embedded);
    const int64_t end = editor.session->player->GetPlayedFrames() + int64_t(editor.SampleRate);
    EXPECT_TRUE(editor.WaitUntil([&] { return editor.session->player->GetPlayedFrames() > end; }));
    return CountPictures(embedded) - before;
  };
  editor.Click("Graph/Analyzer");
  EXPECT_GT(picturesInASecond(), 2);

  x.SetMapped(Host().GetHandle(), false);
  picturesInASecond();  // the editor asks four times a second whether it can be seen
  editor.Automate("Output gain", "-6 dB");
  EXPECT_EQ(picturesInASecond(), 0);

  x.SetMapped(Host().GetHandle(), true);
  EXPECT_GT(picturesInASecond(), 2);
  const NativeBox knob = editor.Find("GainOut").box;
  const std::vector<uint32_t> shown = x.GetPixels(knob);
  editor.Close();
  editor.Open();
  EXPECT_TRUE(editor.WaitUntil([&] { return x.GetPixels(knob) == shown; }));
}

}  // namespace
