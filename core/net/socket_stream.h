#pragma once

#include "core/io/stream.h"
#include "platform/socket.h"

/// A stream over a TCP connection. One thread at a time, which waits while the network works: never the audio thread.
///
/// All that happens from Open on, up to the last byte read, has to be done within one time limit; what comes later
/// throws. So nobody waits longer than that, whatever the other side does.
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
  /// What has come, at least one byte; 0 when the other side has ended the connection.
  int64_t ReadSome(void* data, int64_t count);

 private:
  Socket socket;
  int timeout = DefaultTimeout;
  Deadline deadline{DefaultTimeout};
};
