/*
 * Checks the requests and page addresses that are made from the configured server. A local
 * WebServer gives one prepared answer and keeps the request that it got; its address goes into the
 * configuration before each call. Failures arrive as ZException, which the update test turns into
 * a word of its own, so that they differ from the empty answer for "nothing new".
 */
#include "plugin/shell/server_address.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "tests/support/own_folders.h"
#include "tests/support/web_server.h"

namespace {

TEST(UpdateCheck, OffersAnyOtherVersion) {
  const std::string Failure = "failure";
  struct {
    // The first line has to say OK, in either case, and the second names the version. 7.09 is
    // offered to 7.10, since being different is enough. Another first line means no news, whereas
    // an OK without a version is a failure.
    std::string answer, newest;
  } cases[] = {{HttpOk + "ok\n7.10\n", ""},
               {HttpOk + "OK\r\n7.09\r\n", "7.09"},
               {HttpOk + "What?\n7.20\n", ""},
               {HttpOk + "OK\n", Failure},
               {HttpOk, Failure},
               {"HTTP/1.0 404 Not found\n\nsorry\n", Failure}};
  ZModuleUser module("Test");
  const ZConfiguration configuration(*module);
  const auto find = [&] {
    try {
      return FindNewVersion(configuration, "Brenvik", "7.10").value_or("").ToUTF8();
    } catch (const ZException&) {
      return Failure;
    }
  };
  EXPECT_EQ(find(), Failure);  // there is no server
  for (auto& c : cases) {
    WebServer server({c.answer});
    configuration.plugins.SetAttribute("Server", ZString::FromUTF8(server.GetAddress()));
    EXPECT_EQ(find(), c.newest) << c.answer;
    // The first 63 characters end right after "Host: "; what follows depends on the address of
    // this server.
    EXPECT_EQ(server.requests.at(0).substr(0, 63), "GET /updatecheck.php?cmd=check&product=Brenvik HTTP/1.0\r\nHost: ");
  }
}

TEST(ContactPage, SignsWithTheServersFactor) {
  ZModuleUser module("Test");
  const ZConfiguration configuration(*module);
  WebServer server({HttpOk});
  configuration.plugins.SetAttribute("Server", ZString::FromUTF8(server.GetAddress()));
  configuration.plugins.SetAttribute("CheckFactor", 0);
  // The hash is made of the factor followed by the first text, and "Hello" has no part in it. A
  // factor of 0 still counts as a digit.
  SubmitNote(GetContactPage(configuration), "S", "Hello", "");
  EXPECT_TRUE(server.requests.at(0).ends_with("&hash=7099AD311E32FB710AF7E3BE84502507"))
      << server.requests[0];  // of "0S"
}

TEST(DownloadPage, HasASchemeOrIsRefused) {
  ZModuleUser module("Test");
  const ZConfiguration configuration(*module);
  for (const auto& [server, begin] : {std::pair{"host:8080", "http://host:8080"},
                                      {"http://host:8080", "http://host:8080"},
                                      {"https://host", "https://host"}}) {
    configuration.plugins.SetAttribute("Server", server);
    EXPECT_EQ(GetDownloadPage(configuration, "A B"), ZString(begin) + "/updatecheck.php?cmd=redirect&product=A%20B");
  }
  configuration.plugins.SetAttribute("Server", "");
  // With no server there would be only a path left, so it throws instead.
  EXPECT_THROW(GetDownloadPage(configuration, "A"), ZException);
}

}  // namespace
