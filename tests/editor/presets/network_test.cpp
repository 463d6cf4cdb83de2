// The online exchange and the submission, against servers on the loopback address.

#include "core/net/contact_message.h"
#include "editor/presets/exchange_progress.h"
#include "editor/presets/preset_submission.h"
#include "gui/base/control_content.h"
#include "gui/base/loop_stack.h"
#include "tests/editor/presets/presets_test.h"
#include "tests/support/web_server.h"

namespace {

ZString PageOf(const WebServer& server) {
  return ZString::FromUTF8(server.GetAddress() + "/page.php");
}

struct PresetsOnline : PresetsTest {
  // The script is queued before the call that opens the progress window, because that call returns
  // only once the window has closed. It keeps the loop running until the request itself sets a
  // ModalResult.
  void AwaitProgress() {
    InModal([this](ZControl& progress) {
      EXPECT_TRUE(WaitUntil([&] { return progress.TopLevel.ModalResult != ZResult::None; }));
    });
  }
  void ExpectInformation(const char* text) {
    InModal([=, this](ZControl& box) {
      EXPECT_TRUE(Find<ZControlContent>(box, "Info").GetContent()->GetText().ToUTF8().starts_with(text));
      Click(Find(box, "okbutton"));
    });
  }
  void FillSubmissionForm() {
    InModal([this](ZControl& form) {
      Find<ZEdit>(form, "name").SetText("Ann");
      Click(Find(form, "okbutton"));
    });
  }
};

TEST_F(PresetsOnline, OpeningTheWindowExchangesOncePerPeriod) {
  WebServer server({Offer("<p><preset name='Theirs' value='1' ExchangeIndex='3'/></p>"), HttpOk + "OK\n"});
  manager.AddPreset("Mine");
  manager.OnlineExchangeUrl = [page = PageOf(server)] { return page; };
  AwaitProgress();
  Open();
  EXPECT_EQ(List().Count(), 2);
  EXPECT_EQ(server.requests.size(), 2u);
  Click(Get("closebutton"));
  Open();  // a progress window would fail the test
}

TEST_F(PresetsOnline, RubbishIsReportedOnlyOnRequest) {
  // The answers are used up in this order, one for each exchange below: the opening of the window,
  // which stays silent, then three exchanges on request.
  WebServer server({"\x01\x02rubbish", HttpOk + "rubbish", Offer("<p a='1'/>"),
                    Offer("<p><preset name='A' ExchangeIndex='1'/></p>")});
  manager.OnlineExchangeUrl = [page = PageOf(server)] { return page; };
  AwaitProgress();
  Open();
  Click(Get("closebutton"));

  AwaitProgress();
  ExchangePresetsNow(manager, PageOf(server), *editor);
  EXPECT_EQ(TakeErrors(), std::vector<ZString>{"Could not access the preset exchange server."});
  for (const char* message : {"There are no new presets available.", "1 presets have been added."}) {
    // Modal scripts run in the order they are queued, so the one for the progress window has to
    // come before the one for the message.
    AwaitProgress();
    ExpectInformation(message);
    ExchangePresetsNow(manager, PageOf(server), *editor);
  }
}

TEST_F(PresetsOnline, ClosingTheEditorEndsARequestThatHangs) {
  const WebServer server({});  // takes connections and never answers
  const auto closeEditor = [this](ZControl&) {
    Advance(500);
    // Ending the editor's loops makes the blocked call below return, although the server never
    // answers.
    ZLoopStack::EndLoopsOf(editor.get());
  };
  manager.OnlineExchangeUrl = [page = PageOf(server)] { return page; };
  const auto start = std::chrono::steady_clock::now();
  InModal(closeEditor);
  Open();
  EXPECT_FALSE(FindWindow("Testpresets"));

  FillSubmissionForm();
  InModal(closeEditor);
  SubmitPreset(manager, {PageOf(server)}, *editor);
  Settle();
  // Both requests share this bound. If either ended only by its time limit, the total would be
  // over 9 s.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(9)) << "the shorter time limit is 10 s";
}

TEST_F(PresetsOnline, SubmissionSendsSettingsAndAuthorAndShowsARefusal) {
  // An empty body means that the preset was accepted. Text in the body is a refusal and is shown
  // to the user as it stands.
  WebServer server({HttpOk, HttpOk + "No, thanks."});
  ShowEditor();
  FillSubmissionForm();
  AwaitProgress();
  ExpectInformation("Your preset has successfully been submitted.");
  SubmitPreset(manager, {PageOf(server)}, *editor);
  Settle();

  const std::string request = server.requests.at(0), field = "attachementhex=";
  EXPECT_NE(request.find("attachementname=Testpresets2"), request.npos);
  EXPECT_NE(request.find("subject=TEST (PRESET)"), request.npos);
  ZXMLItem sent;
  // Everything behind the field's name is read as hex, so the attachment has to be the last field
  // of the request.
  sent.LoadFromHexText(ZString::FromUTF8(request.substr(request.find(field) + field.size())), false);
  EXPECT_EQ(sent.name, "TESTINGPRESET");
  // The author's name from the form becomes part of the preset's name, while "now" is the initial
  // text of the fixture's editor.
  EXPECT_TRUE(sent.FindSubItem("preset", "name", "TEST Ann"));
  EXPECT_TRUE(sent.FindSubItem("preset", "value", "now"));
  EXPECT_TRUE(sent.FindSubItem("AUTHOR", "Name", "Ann"));

  FillSubmissionForm();
  AwaitProgress();
  SubmitPreset(manager, {PageOf(server)}, *editor);
  Settle();
  EXPECT_EQ(TakeErrors(), std::vector<ZString>{"No, thanks."});
}

}  // namespace
