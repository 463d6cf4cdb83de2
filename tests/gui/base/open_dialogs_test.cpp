/*
 * Opens dialogs through ShowDialog on a simulated display and checks when their result arrives,
 * what they block and what becomes of them when their owner closes or is deleted. Dialog and
 * fixture share one log string, so an expected text fixes both the events and their order: "edit "
 * comes from the posted notification, the number from the close callback, "deleted " from the
 * destructor. TakeLog empties the log as it reads it, so each check sees just what came since the
 * last one.
 */
#include "gui/base/open_dialogs.h"

#include "gui/base/window_system.h"
#include "gui/widgets/button.h"
#include "tests/support/gui/gui_test.h"
#include "tests/support/gui/probe.h"
#include "tests/support/gui/test_display.h"

namespace {

struct Dialog : ZWindow {
  explicit Dialog(std::string& log) : log(log) {
    TopLevel.InitializeWindow(nullptr, "Dialog", false, {}, {200, 150});
    TopLevel.KeepWindowSize = true;
    SetClientControl(&ok);
    ok.ModalValue = ZResult::Ok;
    ok.OnClicked.AddHandler(this, [this](auto&) { PostNotify(); });
    // The parameter log hides the member in this constructor and is not captured, hence this->log.
    OnNotify.AddHandler(this, [this](auto&) { this->log += "edit "; });
  }
  ~Dialog() override { log += "deleted "; }

  // Refers to the fixture's string, which must outlive the dialog because the destructor still
  // writes to it.
  std::string& log;
  ZButton& ok = Add<ZButton>("ok");
};

class OpenDialogsTest : public GuiTest {
 protected:
  OpenDialogsTest() {
    window.TopLevel.KeepWindowSize = true;
    Show(window);
  }

  Dialog& Open(ZControl& owner) {
    auto dialog = std::make_unique<Dialog>(log);
    Dialog& opened = *dialog;
    // After Open returns, the callback holds the last strong reference, so held expires exactly
    // when the callback is destroyed.
    const auto data = std::make_shared<int>();
    held = data;
    ShowDialog(owner, std::move(dialog), [this, data](int result) { log += std::to_string(result) + " "; });
    Settle();
    return opened;
  }
  std::string TakeLog() { return std::exchange(log, {}); }

  // Declared before window and so destroyed after it: a dialog that goes down with the window can
  // still log.
  std::string log;
  std::weak_ptr<int> held;  // by what is called when the dialog has closed
  ZWindow window;
  Probe& probe = window.Add<Probe>();
};

TEST_F(OpenDialogsTest, ResultComesAfterTheLastEditsAndOnlyOnce) {
  // Cancelling in whatever way gives 2, the button gives 1, and of two Close calls the first one
  // counts.
  const struct {
    std::function<void(Dialog&)> close;
    const char* log;
  } cases[] = {
      {[this](Dialog& dialog) { Click(dialog.ok); }, "edit 1 deleted "},
      {[this](Dialog&) { Key(ZKeyCode::Escape); }, "2 deleted "},
      {[this](Dialog&) { ClickOutside(); }, "2 deleted "},
      {[this](Dialog& dialog) { GetNative(dialog).events.CloseRequest(); }, "2 deleted "},
      {[](Dialog& dialog) { dialog.TopLevel.Close(7), dialog.TopLevel.Close(8); }, "7 deleted "},
      {[this](Dialog&) { window.TopLevel.HideWindow(); }, "2 deleted "},
  };
  for (const auto& c : cases) {
    Show(window);
    Dialog& dialog = Open(probe);
    EXPECT_EQ(GetActiveWindow(), &dialog);
    EXPECT_EQ(TakeLog(), "");
    c.close(dialog);
    Settle();
    EXPECT_EQ(TakeLog(), c.log) << &c - cases;
  }
}

TEST_F(OpenDialogsTest, OlderDialogClosesBeforeANewerOne) {
  ZWindow other;
  Show(other);
  // By default a dialog closes when it loses activation, so opening the newer one would already
  // cancel the older.
  CloseOnDeactivateDefault = false;
  Dialog &older = Open(window), &newer = Open(other);
  Click(probe);
  EXPECT_EQ(probe.TakeLog(), "") << "the dialog blocks its owner";
  Click(older.ok);
  EXPECT_EQ(TakeLog(), "edit 1 deleted ");
  EXPECT_EQ(GetActiveWindow(), &window);
  Click(probe);
  EXPECT_EQ(probe.TakeLog(), "down up ");
  EXPECT_TRUE(newer.TopLevel.IsShown());
}

TEST_F(OpenDialogsTest, ClickOnAnotherWindowClosesTheDialogAndActivatesThatWindow) {
  ZWindow other;
  Show(other);
  Open(window);
  Click(other);
  EXPECT_EQ(TakeLog(), "2 deleted ");
  EXPECT_EQ(GetActiveWindow(), &other);
}

// A click on a title bar, or a key of the window manager: no press is seen.
TEST_F(OpenDialogsTest, FocusOnAnotherWindowStaysThereWhenAPopupCloses) {
  ZWindow other;
  Show(other);
  Dialog popup(log);
  popup.TopLevel.ShowModeless(&window);
  GetDisplay().events->FocusMoved(&GetNative(other).events);
  EXPECT_FALSE(popup.TopLevel.IsShown());
  EXPECT_EQ(GetActiveWindow(), &other);
}

TEST_F(OpenDialogsTest, DeletedOwnerTakesItsDialogAlong) {
  auto owner = std::make_unique<ZControl>(&window, "owner");
  Open(*owner);
  owner.reset();
  // No number: the result callback is not called once the owner is gone.
  EXPECT_EQ(TakeLog(), "deleted ");
  EXPECT_TRUE(window.TopLevel.GetOwnedWindows().empty());
}

TEST_F(OpenDialogsTest, FinishingCancelsTheDialogsOfOneWindow) {
  ZWindow other;
  Show(other);
  CloseOnDeactivateDefault = false;
  Open(other);
  // Stacks a second dialog on the first, so finishing the window has to cancel two and leave the
  // one of the other window.
  Open(Open(window));
  ZOpenDialogs::FinishAbove(window);
  EXPECT_EQ(TakeLog(), "2 deleted 2 deleted ");
  ZOpenDialogs::FinishAbove(other);
  EXPECT_EQ(TakeLog(), "2 deleted ");
}

TEST_F(OpenDialogsTest, DialogOutlivesItsHandlerThatRunsALoop) {
  for (const bool ownerDies : {false, true}) {
    auto owner = std::make_unique<ZControl>(&window, "owner");
    Dialog& dialog = Open(*owner);
    // Runs inside the loop of question below, while the posted job that uses dialog is still on
    // the stack.
    InModal([&](ZControl&) {
      ownerDies ? owner.reset() : dialog.TopLevel.CloseWithOwnedWindows();
      Advance(200);
      log += "back ";
    });
    GlobalEventProcessor.Post([&] {
      Dialog question(log);
      question.TopLevel.ShowModal(&dialog);
      EXPECT_FALSE(held.expired()) << "the handler may use it";
    });
    Advance(200);
    // The first "deleted " is question leaving its scope. Only then does dialog go, with result 2
    // if it was closed and with none if its owner died.
    EXPECT_EQ(TakeLog(), ownerDies ? "back deleted deleted " : "back deleted 2 deleted ");
  }
}

}  // namespace
