#pragma once

#include "core/io/stream.h"
#include "platform/socket.h"

/// A blocking stream over a TCP connection. One thread at a time, and never the audio thread.
///
/// One timeout covers everything from Open to the last byte read; after it, calls throw. So a slow peer can never block
/// a caller for longer than that.
class ZSocketStream : public ZStream {
 public:
  static constexpr int DefaultTimeout = 30000;

  /// Milliseconds, from the next Open on.
  void SetTimeout(int milliseconds) { timeout = milliseconds; }

  /// `host` is a name or a dotted address. An empty one throws at once: no server is set. Closes what was open before.
  void Open(const ZString& host, uint16_t port);
  void Close() { socket.Close(); }
  bool IsOpen() override { return socket.IsOpen(); }

  void Write(const void* data, int64_t count) override;
  int64_t Read(void* data, int64_t count) override;

 protected:
  /// Opens another connection within the time that is left.
  void Connect(const ZString& host, uint16_t port);
  /// Reads the available bytes, at least one; 0 when the peer has closed the connection.
  int64_t ReadSome(void* data, int64_t count);

 private:
  Socket socket;
  int timeout = DefaultTimeout;
  Deadline deadline{DefaultTimeout};
};
