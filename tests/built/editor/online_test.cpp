// The commands that reach the maker's server, which is one of the test's own.

#include "tests/built/own_home.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/web_server.h"

namespace {

// Runs the settings menu's online commands against a local web server with three prepared answers,
// and checks both the messages the editor shows and the requests the server received. Command
// opens the menu and picks an entry by its text. The server's address is configured before the
// first command, and a message is closed before the test goes on.
struct Online : testing::TestWithParam<PluginFormat> {
  void Command(const std::string& text) {
    editor.Click("/CaptionPanel/settings");
    editor.Choose(text);
  }

  OwnHome home;
  VirtualDisplay x;
  EditorDriver editor{x, GetParam()};
};
BRENVIK_BOTH_FORMATS(Online);

TEST_P(Online, UpdatesAreFoundAndNotesAreSent) {
  // In order: the update check, a refusal of the first note, and an empty success for the second.
  WebServer server({HttpOk + "OK\n7.20\n", HttpOk + "Please write in English.", HttpOk});
  home.Configure("Server=\"" + server.GetAddress() + "\"");

  Command("Check for updates");
  EXPECT_NE(editor.Find("Info").text.find("newer version 7.20"), std::string::npos);
  editor.SaveScreenshot("online-update");
  editor.Click("nobutton");

  Command("Contact support");
  editor.Click("note/email");
  editor.Type("me");
  editor.Click("note/text");
  editor.Type("hello");
  // Return starts a new line in the note, hence hello\nthere below.
  editor.Key("Return");
  editor.Type("there");
  editor.SaveScreenshot("online-note");
  editor.Click("note/okbutton");
  EXPECT_TRUE(editor.Shows("Info", "Please write in English."));
  editor.Click("closebutton");
  EXPECT_EQ(editor.Find("note/text").text, "hello\nthere") << "the note is not lost";
  editor.Click("note/okbutton");
  EXPECT_TRUE(editor.Shows("Info", "Your note has successfully been posted."));
  editor.Click("okbutton");
  EXPECT_TRUE(editor.IsGone("note"));
  // The indices below would run past a shorter list.
  ASSERT_EQ(server.requests.size(), 3u);
  EXPECT_NE(server.requests[0].find("GET /updatecheck.php?cmd=check&product=Brenvik "), std::string::npos);
  EXPECT_NE(server.requests[2].find("email=me&text=hello\nthere&subject=BRENVIK"), std::string::npos)
      << server.requests[2];
}

}  // namespace
