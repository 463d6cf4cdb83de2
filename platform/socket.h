#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

/// The point in time at which a network operation times out.
class Deadline {
 public:
  explicit Deadline(int milliseconds);
  /// Milliseconds, 0 when it has passed.
  int Left() const;

 private:
  int64_t end;
};

/// While it lives, all deadlines of the calling thread expire as soon as `isCancelled` returns true, even during a
/// wait. This is how another thread cancels a request that hangs.
class NetworkCancelScope {
 public:
  explicit NetworkCancelScope(std::function<bool()> isCancelled);
  ~NetworkCancelScope();
  NetworkCancelScope(const NetworkCancelScope&) = delete;
  NetworkCancelScope& operator=(const NetworkCancelScope&) = delete;

 private:
  const std::function<bool()> isCancelled;
  const std::function<bool()>* const outer;
};

/// DNS lookup: the IPv4 address of a host name or dotted address, first byte highest. nullopt on failure or timeout.
std::optional<uint32_t> ResolveHost(const std::string& host, const Deadline& deadline);

/// A TCP connection. No call outlasts its deadline; a time-out is a failure like others, and LastErrorText() names it.
/// One thread at a time.
class Socket {
 public:
  Socket() = default;
  ~Socket() { Close(); }
  Socket(const Socket&) = delete;
  Socket& operator=(const Socket&) = delete;

  /// Closes what was open before.
  [[nodiscard]] bool Create();
  /// After Create. A failure closes the socket.
  [[nodiscard]] bool Connect(uint32_t address, uint16_t port, const Deadline& deadline);
  bool IsOpen() const { return handle >= 0; }
  void Close();

  /// Waits until some bytes could be sent or received. Their number, -1 for a failure; receiving gives 0 when the
  /// other side has ended the connection.
  int64_t Send(const void* data, int64_t count, const Deadline& deadline);
  int64_t Receive(void* data, int64_t count, const Deadline& deadline);

 private:
  bool WaitFor(int event, const Deadline& deadline);

  int handle = -1;
};
