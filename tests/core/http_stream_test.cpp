/*
 * Runs the HTTP client against a small Python server on the loopback address, whose paths select
 * good, redirecting, broken or endless replies. Unknown paths echo the request line and two
 * headers, and posts to unknown paths echo the body, so a test can see what was really sent. The
 * server starts once for the fixture and reports its port, which the helpers put into requests and
 * expectations. Later tests send notes through the same server and check how addresses are split,
 * encoded and resolved.
 */
#include "core/net/http_stream.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <chrono>
#include <cstdio>

#include "core/base/exception.h"
#include "core/io/url.h"
#include "core/net/contact_message.h"
#include "core/text/number_text.h"
#include "core/xml/xml_item.h"
#include "tests/support/failure_message.h"

namespace {

// A real server on the loopback address. It answers decently and indecently, and ends when asked to.
const char* const Server = R"py(python3 -c '
import http.server, os, threading, time

class Handler(http.server.BaseHTTPRequestHandler):
    def log_message(self, *arguments): pass

    def answer(self, status, body, **headers):
        self.send_response(status)
        for name, value in headers.items(): self.send_header(name, value)
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        path = self.path.split("?")[0]
        echo = (self.requestline + "|" + self.headers["Host"] + "|" + self.headers["Connection"]).encode()
        if path == "/quit": os._exit(0)
        elif path == "/missing": self.answer(404, b"not here")
        elif path == "/moved/a/b.php": self.answer(302, b"", Location="../c.php")
        elif path == "/moved/root": self.answer(301, b"", Location="/new?x=1#part")
        elif self.path == "/moved/here?old": self.answer(302, b"", Location="?new")
        elif path == "/moved/secure": self.answer(302, b"", Location="https://127.0.0.1:%d/far" % server.server_port)
        elif path == "/moved/away": self.answer(302, b"", Location="http://127.0.0.1:%d/far" % server.server_port)
        elif path == "/moved/twice": self.answer(302, b"", Location="/moved/root")
        elif path == "/moved/nowhere": self.answer(302, b"")
        elif path == "/hang": time.sleep(50)
        elif path == "/drip":
            self.answer(200, b"")
            while True: self.wfile.write(b"x"); time.sleep(0.02)
        elif path == "/cut": self.answer(200, b"only this", **{"content-LENGTH": "  100  "})
        elif path == "/cutheader": self.wfile.write(b"HTTP/1.0 200 OK\nA: b\n")
        elif path == "/silent": pass
        elif path == "/rubbish": self.wfile.write(b"\x00\xff\xfe\n\n")
        elif path == "/nocolon": self.wfile.write(b"HTTP/1.0 200 OK\nwhat\n\n")
        elif path == "/endless":
            while True: self.wfile.write(b"A: " + b"x" * 1000 + b"\n")
        else: self.answer(200, echo)

    def do_POST(self):
        body = self.rfile.read(int(self.headers["Content-Length"]))
        if self.path == "/moved": self.answer(302, b"", Location="/again")
        elif self.path == "/accept": self.answer(200, b"\r\n")
        elif self.path == "/broken": self.answer(500, b"")
        elif self.path == "/absurd": self.answer(200, b"Spam", **{"Content-Length": "18446744073709551615"})
        else: self.answer(200, body)

server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
server.handle_error = lambda *arguments: None    # clients hang up on the bad replies
threading.Timer(60, lambda: os._exit(1)).start()
print(server.server_port, flush=True)
server.serve_forever()
')py";

class HTTPStreamTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // The server binds port 0, which lets the system choose a free one, and prints the number as
    // its first line.
    server = popen(Server, "r");
    ASSERT_NE(server, nullptr);
    int number = 0;
    // Blocks until that line arrives. The server is listening by then, so no test can come too
    // early.
    ASSERT_EQ(fscanf(server, "%d", &number), 1);
    port = static_cast<uint16_t>(number);
  }
  static void TearDownTestSuite() {
    try {
      // The server exits without an answer, so an exception is expected here. Without this
      // request, pclose would wait until the server's own timer ends it after 60 seconds.
      Get("/quit");
    } catch (const ZException&) {
    }
    pclose(server);
  }

  // Returns the body, with the status in front if the request was not accepted, as in "404 not
  // here". One redirect is followed by default.
  static std::string Get(const ZString& path, const ZHTTPStream::Fields& fields = {}, int redirects = 1) {
    ZHTTPStream request;
    request.OpenGet({"127.0.0.1", path, port}, fields);
    const bool accepted = request.SendRequest(redirects);
    const std::string body = request.ReadAllText().ToUTF8();
    return accepted ? body : ZString::FromInteger(request.GetStatus()).ToUTF8() + " " + body;
  }
  static ZString Page(const char* path) { return "http://127.0.0.1:" + ZString::FromInteger(port) + path; }
  // The end of an echoed request: protocol, host with port, and connection header.
  static std::string End() { return " HTTP/1.0|127.0.0.1:" + std::to_string(port) + "|Close"; }

  static FILE* server;
  static uint16_t port;
};
FILE* HTTPStreamTest::server = nullptr;
uint16_t HTTPStreamTest::port = 0;

TEST_F(HTTPStreamTest, SendsPathsAndFields) {
  EXPECT_EQ(Get("/plain.php"), "GET /plain.php" + End());
  // The character U+00E9 goes out as the single byte %E9, not as UTF-8, and the query keeps its ?
  // and &.
  EXPECT_EQ(Get(ZString::FromUTF8("/a b\xC3\xA9.php?x&y")), "GET /a%20b%E9.php?x&y" + End());
  // In fields, even "-" and "." are encoded.
  EXPECT_EQ(Get("/q", {{"cmd", "a b&c"}, {"v", "1-2."}}), "GET /q?cmd=a%20b%26c&v=1%2D2%2E" + End());
  EXPECT_EQ(Get("/missing"), "404 not here");

  ZHTTPStream post;
  // The server redirects this to a path that echoes the body, so the form must be posted again and
  // not turned into a GET. Spaces and characters beyond ASCII stay as they are, while &, % and +
  // are encoded.
  post.OpenPost({"127.0.0.1", "/moved", port}, {{"a", ZString::FromUTF8("b c\xC4\x8D")}, {"d", "e&f=100%+"}});
  // There is no status before the request is sent.
  EXPECT_EQ(post.GetStatus(), -1);
  EXPECT_TRUE(post.SendRequest());  // and once more to where it was sent
  EXPECT_EQ(post.ReadAllText().ToUTF8(), "a=b c\xC4\x8D&d=e%26f=100%25%2B");
  // The server writes this name as "Server", so headers are found whatever their case.
  EXPECT_FALSE(post.GetHeader("SERVER").IsEmpty());
  EXPECT_EQ(post.GetSize(), 0);  // this server announces none
}

TEST_F(HTTPStreamTest, FollowsRedirectsWithinItsBudget) {
  // Relative to "/moved/a/", "../c.php" is "/moved/c.php".
  EXPECT_EQ(Get("/moved/a/b.php"), "GET /moved/c.php" + End());
  // The query of the new address replaces the fields of the old request, and "#part" is not sent.
  EXPECT_EQ(Get("/moved/root", {{"old", "1"}}), "GET /new?x=1" + End());
  EXPECT_EQ(Get("/moved/here?old"), "GET /moved/here?new" + End());
  EXPECT_EQ(Get("/moved/away"), "GET /far" + End());
  // The first redirect uses up the budget of one, so the second is returned as a refusal with its
  // status 301. With two it is followed.
  EXPECT_EQ(Get("/moved/twice"), "301 ");
  EXPECT_EQ(Get("/moved/twice", {}, 2), "GET /new?x=1" + End());
  EXPECT_EQ(Get("/moved/root", {}, 0), "301 ");
  EXPECT_EQ(MessageOf([] { Get("/moved/nowhere"); }), "Requested HTTP header not found.");
  const std::string refusal = "Only servers with http:// can be reached, not https://127.0.0.1.";
  // The refusal holds for an address reached by a redirect as well as for one opened directly.
  EXPECT_EQ(MessageOf([] { Get("/moved/secure"); }), refusal);
  EXPECT_EQ(MessageOf([] { ZHTTPStream().OpenGet(SplitURL("https://127.0.0.1/")); }), refusal);
  // The scheme may be written in capitals. No request follows, so this checks the opening alone.
  EXPECT_EQ(MessageOf([] { ZHTTPStream().OpenGet(SplitURL("HTTP://127.0.0.1:" + ZString::FromInteger(port))); }),
            "no exception");
}

TEST_F(HTTPStreamTest, RefusesBrokenReplies) {
  // "/cut" announces 100 bytes and sends 9. Its header name has mixed case and its number is
  // surrounded by spaces, yet it has to be understood for the shortage to be noticed. "/endless"
  // never finishes its header, so there must be a limit to what is read.
  const struct {
    const char* path;
    const char* message;
  } cases[] = {
      {"/cut", "The server did not send its whole reply."},
      {"/cutheader", "ZHTTPStream reading HTTP reply header."},
      {"/silent", "Invalid HTTP reply header."},
      {"/rubbish", "Invalid HTTP reply header line."},
      {"/nocolon", "ZHTTPStream invalid HTTP reply header line."},
      {"/endless", "Invalid HTTP reply header."},
  };
  for (const auto& c : cases) EXPECT_EQ(MessageOf([&] { Get(c.path); }), c.message) << c.path;
}

TEST_F(HTTPStreamTest, HonoursItsTimeout) {
  // The first path sends nothing. The second sends a byte every 20 ms, so a limit that starts anew
  // with each byte would never run out: the time has to cover the whole exchange.
  for (const char* path : {"/hang", "/drip"}) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_THROW(
        {
          ZHTTPStream request;
          request.SetTimeout(200);
          request.OpenGet({"127.0.0.1", path, port});
          request.SendRequest();
          request.ReadAllText();
        },
        ZException);
    const auto took = std::chrono::steady_clock::now() - start;
    // Allows 10 ms for differences between clocks. The upper bound is generous, for slow machines.
    EXPECT_GE(took, std::chrono::milliseconds(190)) << path;
    EXPECT_LT(took, std::chrono::milliseconds(2000)) << path;
  }
}

TEST_F(HTTPStreamTest, DeliversNoDataAfterATimeout) {
  ZHTTPStream request;
  request.SetTimeout(200);
  request.OpenGet({"127.0.0.1", "/hang", port});
  EXPECT_THROW(request.SendRequest(), ZException);
  char byte;
  // The stream stays unusable after the timeout, so a late answer cannot be taken for a good one.
  EXPECT_THROW(request.Read(&byte, 1), ZException);
}

TEST_F(HTTPStreamTest, ReportsThatNoSocketCouldBeCreated) {
  rlimit usual;
  ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &usual), 0);
  const rlimit noDescriptors{0, usual.rlim_max};
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &noDescriptors), 0);
  const std::string message = MessageOf([] { ZHTTPStream().OpenGet({"127.0.0.1", "/", 1}); });
  // Restored before the message is checked, so that a failed check does not leave the process
  // without descriptors.
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &usual), 0);
  EXPECT_EQ(message, "Could not create TCP socket.");
}

TEST_F(HTTPStreamTest, TellsWhyThereIsNoConnection) {
  ZHTTPStream request;
  // One request object serves all three attempts, so a failed one must leave it fit to open again.
  auto open = [&](const char* host, uint16_t to) { return MessageOf([&] { request.OpenGet({host, "/", to}); }); };
  EXPECT_EQ(open("", 80), "The server is not available.");
  // Nothing is expected to listen on port 1, so the system refuses the connection.
  EXPECT_EQ(open("127.0.0.1", 1), "Could not connect to a TCP server (host 127.0.0.1, port 1, code -1).");
  EXPECT_EQ(open("no such host", 80), "Could not resolve network name \"no such host\".");
  // Even an empty write is refused once the attempts above have left no connection.
  EXPECT_EQ(MessageOf([&] { request.Write("", 0); }), "Could not write to socket stream.");
  char byte;
  EXPECT_EQ(MessageOf([&] { request.Read(&byte, 1); }), "The network socket stream has not been initialized.");
}

TEST_F(HTTPStreamTest, NotesArriveOrTellTheRefusal) {
  // The reply is a bare line break, which counts as consent.
  SubmitNote({Page("/accept")}, "BRENVIK (PROG)", "Hello", "");
  // A server that sends the form back refuses it with that text.
  const std::string form = MessageOf([] {
    // This path echoes the body, and since a refusal carries the reply as its message, the whole
    // form can be examined.
    SubmitPresetNote({Page("/refuse")}, "S", {"Ann", "", "w", "n & m"}, ZXMLItem("p"), "preset");
  });
  const std::string start = "email=&text=TESTING PRESET\nName: Ann\nWWW: w\nNotes: n %26 m\n&subject=S&hash=";
  // Fatal on a mismatch, because the next check counts from the end of this text.
  ASSERT_EQ(form.substr(0, start.size()), start);
  const std::string attachment = "&attachementname=preset&attachementhex=3C3F786D6C";  // <?xml
  // Skips the 32 characters of the hash, whose value is not checked here, to reach the attachment
  // in hexadecimal.
  EXPECT_EQ(form.substr(start.size() + 32, attachment.size()), attachment);

  EXPECT_EQ(MessageOf([] { SubmitNote({Page("/broken")}, "S", "Hello", ""); }),
            "The server refused the note (500 Internal Server Error).");
  // The announced length is 2^64 - 1, too large for a signed 64-bit number. The text must still
  // arrive.
  EXPECT_EQ(MessageOf([] { SubmitNote({Page("/absurd")}, "S", "Hello", ""); }), "Spam");
  // This server would accept the note, so the refusal comes from the client itself.
  EXPECT_EQ(MessageOf([] { SubmitNote({Page("/accept")}, "S", "", "a@b"); }), "You did not specify any note.");
  // The address has no host, so there is nowhere to send the note.
  EXPECT_EQ(MessageOf([] { SubmitNote({"/submitnoteprog.php"}, "S", "Hello", ""); }), "The server is not available.");
}

TEST(SocketStream, RefusesToReadWithoutSocket) {
  // The missing socket must be noticed before the null buffer matters.
  EXPECT_EQ(MessageOf([] { ZSocketStream().Read(nullptr, 0); }), "The network socket stream has not been initialized.");
}

TEST(URLTest, SplitsHostPortAndPath) {
  const struct {
    const char *address, *host, *path;
    int port;
  } cases[] = {
      {"http://a.example:8080/x/y", "a.example", "/x/y", 8080},
      {"a.example", "a.example", "/", 80},
      {"a.example:0/x", "a.example", "/x", 80},
      {"a.example:99999", "a.example", "/", 80},
      {"a.example/go?to=http://b", "a.example", "/go?to=http://b", 80},
      {"/x", "", "/x", 80},
  };
  for (const auto& c : cases) {
    const ZURL url = SplitURL(c.address);
    EXPECT_EQ(url.host.ToUTF8() + " " + url.path.ToUTF8() + " " + std::to_string(url.port),
              std::string(c.host) + " " + c.path + " " + std::to_string(c.port))
        << c.address;
  }
  // U+00E9 fits in one byte and becomes %E9, while the other two characters are written as their
  // UTF-8 bytes.
  EXPECT_EQ(EncodeURL(ZString::FromUTF8("\xC3\xA9 \xC4\x8D \xF0\x9F\x8E\xB5")).ToUTF8(), "%E9%20%C4%8D%20%F0%9F%8E%B5");
}

TEST(URL, ResolvesDotSegmentsInEveryKindOfLocation) {
  // ".." at the root stays there, and a slash in the old query does not count as a folder. Empty
  // segments survive: "/p/./q/../../../r//s/" loses p and q and becomes "/r//s/". Names such as
  // "x..y" and ".z" are ordinary, and dots after the question mark are left alone.
  const struct {
    const char *from, *location, *path;
  } cases[] = {{"/a/b/c.php", "./d/../x.php", "/a/b/x.php"},
               {"/c.php", "../x.php", "/x.php"},
               {"/a/b/c.php?q=/z/", "..", "/a/"},
               {"/a/b/c.php", ".", "/a/b/"},
               {"/a/c.php", "/p/./q/../../../r//s/", "/r//s/"},
               {"/a/c.php", "x..y/.z?to=/../w", "/a/x..y/.z?to=/../w"},
               {"/a/c.php", "http://other/p/../q", "/q"},
               {"/a/c.php", "//other/../q", "/q"}};
  for (const auto& c : cases) EXPECT_EQ(ResolveURL({"host", c.from}, c.location).path.ToUTF8(), c.path) << c.location;
}

}  // namespace
