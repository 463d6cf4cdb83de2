#pragma once

#include <optional>
#include <vector>

#include "core/io/url.h"
#include "core/net/socket_stream.h"

/// One HTTP request; its response is read from the same object.
///
///     ZHTTPStream request;
///     request.OpenGet(SplitURL("example.org/updatecheck.php"), {{"cmd", "check"}});
///     if (request.SendRequest()) text = request.ReadAllText();
class ZHTTPStream final : public ZSocketStream {
 public:
  struct Field {
    ZString name;
    ZString value;
  };
  using Fields = std::vector<Field>;

  /// Larger replies are refused.
  static constexpr int64_t MaximumHeader = 64 << 10;
  static constexpr int64_t MaximumBody = 64 << 20;

  /// Connect and prepare. Names of fields are sent as they are.
  void OpenGet(const ZURL& page, const Fields& fields = {});
  void OpenPost(const ZURL& page, const Fields& fields = {});

  /// Sends the request, reads the response header and follows up to `redirects` redirects. True for a status of 200 to
  /// 299; the body can be read in any case. Throws for a malformed response, and for a redirect to another scheme.
  bool SendRequest(int redirects = 1);

  /// -1 before a reply has come.
  int GetStatus() const { return status; }
  const ZString& GetReason() const { return reason; }
  /// Ignores case. Throws "Requested HTTP header not found.".
  ZString GetHeader(const ZString& name) const;

  /// The body. A connection that ends before the announced size throws.
  int64_t Read(void* data, int64_t count) override;
  /// The Content-Length, 0 when the server sent none.
  int64_t GetSize() override { return announcedSize.value_or(0); }

 private:
  void Start(const ZURL& page);
  void SetTarget(ZURL page);
  void WriteRequest();
  void ReadReplyHeader();
  bool ReadHeaderLine(ZString& line);
  /// Refills `received` when it is used up; false at the end of the connection.
  bool Fill();

  ZURL target;
  bool isPost = false;
  ZString query;     // of a GET
  std::string body;  // of a POST

  int status = -1;
  ZString reason;
  Fields headers;
  std::optional<int64_t> announcedSize;
  int64_t headerSize = 0;
  int64_t bodyRead = 0;

  std::string received;  // bytes that have come and were not read yet, from `next` on
  size_t next = 0;
};
