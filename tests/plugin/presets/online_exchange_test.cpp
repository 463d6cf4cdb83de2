/*
 * Runs the exchange of presets with a server against a local one that gives prepared answers, and
 * checks both the requests it got and the preset file afterwards. An exchange first asks for what
 * is new, then sends the user's own presets if there are some to send; so a test gives one answer
 * or two. The mark ExchangeIndex ties it together: on the file it tells from where to go on, and
 * on a preset whether it has still to be sent.
 */
#include "plugin/presets/online_exchange.h"

#include "core/base/exception.h"
#include "plugin/presets/preset_file.h"
#include "plugin/presets/preset_manager.h"
#include "tests/plugin/presets/presets_folder.h"
#include "tests/support/web_server.h"

namespace {

class OnlineExchange : public testing::Test {
 protected:
  OnlineExchange() {
    manager.Setup(folder.Path(), "Test", [](const ZStoreRecord&) {});
  }
  /// How many have come; -1 for a failure. Without answers there is no server.
  int Exchange(const std::vector<std::string>& answers) {
    WebServer server(answers);
    int result = -1;
    try {
      // With an empty host the address is only a path, so no connection can be made.
      const std::string host = answers.empty() ? "" : server.GetAddress();
      result = ExchangePresetsOnline(manager, ZString::FromUTF8(host + "/page.php"));
    } catch (const ZException& exception) {
      EXPECT_EQ(exception.message.ToUTF8(), "Could not access the preset exchange server.");
    }
    // The server ends with this function, so its requests are copied for the test to read.
    requests = server.requests;
    return result;
  }
  /// Each with its mark.
  std::string Presets() {
    // Gives the mark of the file, then each preset name directly followed by its mark. "9: Bright0
    // B9" is a file at 9 with Bright marked 0 and B marked 9; no digit means no mark.
    ZXMLItem root;
    root.LoadFromFile(manager.GetPresetRootDirectory());
    std::string text = root.GetAttribute("ExchangeIndex").ToUTF8() + ":";
    for (const ZXMLItem* preset : CollectPresetItems(root))
      text += " " + preset->GetAttribute("name").ToUTF8() + preset->GetAttribute("ExchangeIndex").ToUTF8();
    // After each exchange that a test looks at this way, the next one must not be due within the
    // seven days.
    EXPECT_FALSE(IsOnlineExchangeDue(root, 7));
    return text;
  }
  PresetsFolder folder;
  ZPresetManagerBase manager;
  std::vector<std::string> requests;
};

TEST_F(OnlineExchange, TakesWhatIsNewAndSendsWhatIsOwn) {
  folder.Write("Testpresets.xml",
               "<p ExchangeIndex='5'><preset name='Bright'/><preset name='My Preset 2'/>"
               "<Directory Name='D'><preset name='Old' ExchangeIndex='4'/></Directory><Directory/></p>");
  EXPECT_EQ(Exchange({Offer("<p><preset name='A' ExchangeIndex='3'/><preset name='B' ExchangeIndex='5'/>"
                            "<preset ExchangeIndex='6'/><preset name='bright' ExchangeIndex='7'/>"
                            "<Directory Name='d'><preset name='C' ExchangeIndex='8'/></Directory>"
                            "<Directory Name='E'><preset ExchangeIndex='8'/><preset name='F' ExchangeIndex='8'/>"
                            "</Directory></p>"),
                      HttpOk + " ok \n"}),
            3);
  // A lies below the file's mark of 5, nameless presets are refused, and "bright" is already there
  // in another case. B, C and F remain, and C goes into the folder "D" although the offer calls it
  // "d". The highest mark offered is 8, so these and the file get 9. Bright is marked 0 as sent;
  // "My Preset 2" gets a 0 too but isn't sent.
  EXPECT_EQ(Presets(), "9: Bright0 My Preset 20 B9 Old4 C9 F9");
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(requests[0].substr(0, 25), "POST /page.php HTTP/1.0\r\n");
  EXPECT_EQ(requests[0].substr(requests[0].find("\r\n\r\n") + 4), "id=Test&cmd=receive");
  const std::string sent = requests[1].substr(requests[1].find("\r\n\r\n") + 4), head = "id=Test&cmd=send&data=";
  ASSERT_EQ(sent.substr(0, head.size()), head);
  ZMemoryStream packed;
  DecodeHexToStream(ZString::FromUTF8(sent.substr(head.size())), packed, false);
  ZXMLItem own;
  own.LoadCompressed(packed);
  ASSERT_EQ(CollectPresetItems(own).size(), 1u);
  EXPECT_EQ(CollectPresetItems(own)[0]->GetAttribute("name"), "Bright");
  EXPECT_EQ(own.GetSubItems().Count(), 2) << "a folder without name and content is not sent";

  // Nothing new on either side. A folder that the user has deleted stays away.
  ZPresetDocument document = manager.OpenDocument();
  document.Delete(ZPresetPlace::Of(*FindPresetFolder(document.Root(), "E")));
  // One answer is enough: with nothing left to send there is no second request. F is offered at 3,
  // below the file's 9, and so doesn't bring its folder back.
  EXPECT_EQ(Exchange({Offer("<p><Directory Name='E'><preset name='F' ExchangeIndex='3'/></Directory></p>")}), 0);
  EXPECT_EQ(Presets(), "4: Bright0 My Preset 20 B9 Old4 C9");
  EXPECT_FALSE(FindPresetFolder(manager.OpenDocument().Root(), "E"));
}

TEST_F(OnlineExchange, PackingKeepsTheMarksAndReplacingMakesAPresetNew) {
  const std::string offer = Offer("<p><preset name='A' ExchangeIndex='3'/><preset name='B' ExchangeIndex='3'/></p>");
  EXPECT_EQ(Exchange({offer}), 2);
  manager.OpenDocument().CompressFile();
  EXPECT_EQ(Presets(), "4: A4 B4");
  // Replacing takes the mark off A, so the next exchange sends it and marks it 0. The result stays
  // 0 there, as it counts only what has come.
  ASSERT_TRUE(manager.ReplaceCurrentPreset());
  EXPECT_EQ(Presets(), "4: A B4");
  EXPECT_EQ(Exchange({offer, HttpOk + "OK\n"}), 0);
  EXPECT_EQ(Presets(), "4: A0 B4");
}

TEST_F(OnlineExchange, MarksOnlyWhatWasSent) {
  folder.Write("Testpresets.xml", "<p><preset name='A' x='1'/><preset name='B' x='2'/></p>");
  WebServer server({Offer("<p a='1'/>"), HttpOk + "OK\n"});
  int step = 0;
  ExchangePresetsOnline(manager, ZString::FromUTF8(server.GetAddress() + "/page.php"), [&] {
    // At the fourth call the presets are on their way to the server. A is replaced after that and
    // C is new, so neither may be marked as sent. B is marked although packing has changed its
    // stored form.
    if (++step != 4) return;
    // As another host does while the server answers. This packs B too.
    manager.ReplaceCurrentPreset();
    manager.AddPreset("C");
  });
  EXPECT_EQ(Presets(), "1: A B0 C");
}

TEST_F(OnlineExchange, TakesAFloodInPortionsUntilTheFileIsFull) {
  const auto offer = [](int count) {
    std::string presets = "<p>";
    // The offer counts down, so the test shows that the lowest marks are taken first and not
    // simply the first in the text. The first portion is 1 to 2000 and leaves the file at 2001,
    // where the next one begins.
    for (int i = count; i > 0; i--)
      presets += "<preset name='" + std::to_string(i) + "' ExchangeIndex='" + std::to_string(i) + "'/>";
    return Offer(presets + "</p>");
  };
  EXPECT_EQ(Exchange({offer(5000)}), 2000);
  EXPECT_EQ(manager.OpenDocument().Root().GetAttribute("ExchangeIndex"), "2001");
  EXPECT_EQ(Exchange({offer(5000)}), 2000);
  EXPECT_EQ(Exchange({offer(5000)}), 1000);
  EXPECT_EQ(manager.CountPresets(), 5000);

  std::string full = "<p ExchangeIndex='7'>";
  for (int i = 0; i < 20000; i++) full += "<preset name='a' ExchangeIndex='1'/>";
  folder.Write("Testpresets.xml", full + "</p>");
  EXPECT_EQ(Exchange({offer(50)}), 0);
  // The mark must not move on when the file has no room. Otherwise the presets refused now would
  // never be asked for again.
  EXPECT_EQ(manager.OpenDocument().Root().GetAttribute("ExchangeIndex"), "7");
}

TEST_F(OnlineExchange, EndsWhenAnotherHasJustBegunUnlessTheUserAskedForIt) {
  folder.Write("Testpresets.xml", "<p><preset name='Bright'/></p>");
  WebServer server({Offer("<p a='1'/>"), HttpOk + "OK\n", Offer("<p a='1'/>")});
  const ZString page = ZString::FromUTF8(server.GetAddress() + "/page.php");
  bool isFirst = true;
  const auto openAnother = [&] {
    // The callback comes several times during an exchange, but the second exchange is to start
    // just once.
    if (!std::exchange(isFirst, false)) return;
    EXPECT_EQ(ExchangePresetsOnline(manager, page, {}, 7), 0);
  };
  ExchangePresetsOnline(manager, page, openAnother, 7);
  // Two requests are what one exchange needs, so the two that overlap have not both gone through.
  // The call without a number of days then goes ahead at once and needs one request, as Bright has
  // been sent.
  EXPECT_EQ(server.requests.size(), 2u);
  ExchangePresetsOnline(manager, page);
  EXPECT_EQ(server.requests.size(), 3u);
}

TEST_F(OnlineExchange, SendsNoLocalPaths) {
  const std::string preset = "<preset name='Voice' x='1'><a SampleFilePath='/home/alice/voice.wav' y='2'/></preset>";
  // The path has to be removed from a packed preset too, where it can't be seen among the
  // attributes of the item.
  for (const bool isPacked : {false, true}) {
    folder.Write("Testpresets.xml", "<p>" + preset + "</p>");
    if (isPacked) manager.OpenDocument().CompressFile();
    EXPECT_EQ(Exchange({Offer("<p a='1'/>"), HttpOk + "OK\n"}), 0);
    ASSERT_EQ(requests.size(), 2u);
    ZMemoryStream packed;
    DecodeHexToStream(ZString::FromUTF8(requests[1].substr(requests[1].find("data=") + 5)), packed, false);
    ZXMLItem sent;
    sent.LoadCompressed(packed);
    const ZXMLItem voice = ExpandPresetItem(*CollectPresetItems(sent).at(0));
    EXPECT_EQ(voice.GetSubItems()[0].GetAttribute("y"), "2");
    EXPECT_FALSE(voice.GetSubItems()[0].HasAttribute("SampleFilePath"));
    // The path is taken out of what is sent only; the user's file still needs it to find the
    // sample.
    const ZXMLItem kept = ExpandPresetItem(*CollectPresetItems(manager.OpenDocument().Root()).at(0));
    EXPECT_TRUE(kept.GetSubItems()[0].HasAttribute("SampleFilePath"));
  }
}

TEST_F(OnlineExchange, ChangesNothingWhenTheServerFails) {
  // The answers run from no server at all through empty and malformed ones to a refusal. In the
  // last two cases the offer is good and the sending fails.
  const std::vector<std::string> cases[] = {
      {},
      {""},
      {HttpOk},
      {HttpOk + "no digits"},
      {Offer("<p/>")},
      {"HTTP/1.0 500 Sorry\n\n"},
      {Offer("<p><preset name='B' ExchangeIndex='5'/></p>"), HttpOk + "No.\n"},
      {Offer("<p><preset name='B' ExchangeIndex='5'/></p>"), ""},
  };
  for (const auto& answers : cases) {
    folder.Write("Testpresets.xml", "<p LastOnlineExchange='2026-01-01 00:00:00'><preset name='Bright'/></p>");
    EXPECT_EQ(Exchange(answers), -1);
    ZXMLItem root;
    root.LoadFromFile(manager.GetPresetRootDirectory());
    // Even where the offer held a good preset, B must not be in the file when the sending has
    // failed.
    ASSERT_EQ(root.GetSubItems().Count(), 1);
    EXPECT_FALSE(root.GetSubItems()[0].HasAttribute("ExchangeIndex"));
    // A server that can't be reached is left alone for some days; one that refuses is asked again.
    EXPECT_EQ(IsOnlineExchangeDue(root, 7), answers.size() == 2);
  }
  // A date that can't be read or lies in the future must not hold the exchange back, as a wrong
  // clock could otherwise stop it for years.
  for (const char* root : {"<p LastOnlineExchange='never'/>", "<p LastOnlineExchange='2999-01-01 00:00:00'/>"})
    EXPECT_TRUE(IsOnlineExchangeDue(Parse(root), 7)) << root;
}

}  // namespace
