/*
 * Resolves host names and drives non-blocking TCP sockets over IPv4, with a deadline for each
 * wait. A NetworkCancelScope gives its thread a test for cancellation; while one is active, waits
 * are cut into short pieces so that the test is asked again and again. Create must come before
 * Connect, and a failed Connect closes the socket. Addresses and ports are in host byte order up
 * to the system calls, and errors are left with KeepLastError.
 */
#include "platform/socket.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <memory>
#include <utility>

#include "platform/error_text.h"

namespace {

constexpr int CancelPollMilliseconds = 50;
// Points into the innermost scope of this thread. Scopes must end in the reverse order of their
// beginning, since each puts back the one before.
thread_local const std::function<bool()>* threadCancelled = nullptr;

bool IsCancelled() {
  return threadCancelled && (*threadCancelled)();
}

int NextWait(const Deadline& deadline) {
  // With 200 ms left and a scope active this gives 50, with 30 ms left it gives 30.
  return threadCancelled ? std::min(deadline.Left(), CancelPollMilliseconds) : deadline.Left();
}

int64_t Now() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec * 1000 + now.tv_nsec / 1000000;
}

bool Failed(int error) {
  KeepLastError(error);
  return false;
}

// A look-up by the system's own resolver threads, which may outlast us.
struct LookUp {
  std::string host;
  addrinfo hints{};
  gaicb request{};

  // The request points to `host` and `hints` of this object, so it must stay at its address until
  // the resolver is done.
  explicit LookUp(const std::string& name) : host(name) {
    hints.ai_family = AF_INET;
    hints.ai_socktype = SOCK_STREAM;
    request.ar_name = host.c_str();
    request.ar_request = &hints;
  }
  ~LookUp() {
    if (request.ar_result) freeaddrinfo(request.ar_result);
  }
};

uint32_t AddressOf(const addrinfo& found) {
  return ntohl(reinterpret_cast<const sockaddr_in*>(found.ai_addr)->sin_addr.s_addr);
}

}  // namespace

Deadline::Deadline(int milliseconds) : end(Now() + milliseconds) {}

// The address of the member is kept, not that of the parameter, which is gone after the
// constructor.
NetworkCancelScope::NetworkCancelScope(std::function<bool()> isCancelled)
    : isCancelled(std::move(isCancelled)), outer(std::exchange(threadCancelled, &this->isCancelled)) {}

NetworkCancelScope::~NetworkCancelScope() {
  threadCancelled = outer;
}

int Deadline::Left() const {
  if (IsCancelled()) return 0;
  // A passed deadline gives 0. A negative number would make poll wait without end.
  return static_cast<int>(std::clamp<int64_t>(end - Now(), 0, INT32_MAX));
}

std::optional<uint32_t> ResolveHost(const std::string& host, const Deadline& deadline) {
  in_addr dotted;
  if (inet_pton(AF_INET, host.c_str(), &dotted) == 1) return ntohl(dotted.s_addr);

  auto lookUp = std::make_unique<LookUp>(host);
  gaicb* request = &lookUp->request;
#ifdef __SANITIZE_THREAD__
  // The sanitizer does not survive threads that the C library makes for itself.
  if (getaddrinfo(host.c_str(), nullptr, &lookUp->hints, &request->ar_result) != 0) {
    KeepLastError(EHOSTUNREACH);
    return {};
  }
  return AddressOf(*request->ar_result);
#endif
  if (getaddrinfo_a(GAI_NOWAIT, &request, 1, nullptr) != 0) {
    KeepLastError(EAGAIN);
    return {};
  }
  while (gai_error(request) == EAI_INPROGRESS && deadline.Left() > 0) {
    const int left = NextWait(deadline);
    // 1250 ms become 1 s and 250000000 ns; the nanoseconds must stay below a second.
    const timespec wait{left / 1000, left % 1000 * 1000000L};
    gai_suspend(&request, 1, &wait);
  }
  // The record may be freed only when the resolver has let go of it. The last test catches a
  // look-up that ended while it was being cancelled: its result is used after all.
  if (gai_error(request) == EAI_INPROGRESS && gai_cancel(request) != EAI_CANCELED &&
      gai_error(request) == EAI_INPROGRESS) {
    // The resolver still writes into the record, so it stays.
    (void)lookUp.release();
    KeepLastError(ETIMEDOUT);
    return {};
  }
  if (gai_error(request) != 0 || !request->ar_result) {
    KeepLastError(gai_error(request) == EAI_CANCELED ? ETIMEDOUT : EHOSTUNREACH);
    return {};
  }
  return AddressOf(*request->ar_result);
}

void Socket::Close() {
  if (handle >= 0) close(std::exchange(handle, -1));
}

bool Socket::Create() {
  Close();
  handle = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, IPPROTO_TCP);
  return handle >= 0 || Failed(errno);
}

bool Socket::Connect(uint32_t address, uint16_t port, const Deadline& deadline) {
  sockaddr_in target{};
  target.sin_family = AF_INET;
  target.sin_port = htons(port);
  target.sin_addr.s_addr = htonl(address);
  int error = connect(handle, reinterpret_cast<const sockaddr*>(&target), sizeof target) == 0 ? 0 : errno;
  // Both mean that the connection is still being made in the background, so calling connect again
  // would be wrong.
  if (error == EINPROGRESS || error == EINTR) {
    socklen_t size = sizeof error;
    if (!WaitFor(POLLOUT, deadline))
      error = ETIMEDOUT;
    else if (getsockopt(handle, SOL_SOCKET, SO_ERROR, &error, &size) != 0)
      error = errno;
  }
  if (error == 0) return true;
  Close();
  return Failed(error);
}

bool Socket::WaitFor(int event, const Deadline& deadline) {
  pollfd wait{handle, static_cast<short>(event), 0};
  while (!IsCancelled()) {
    const int result = poll(&wait, 1, NextWait(deadline));
    // Also for a hang-up or an error on the socket: the caller's next call on it then reports
    // that.
    if (result > 0) return true;
    // When only a 50 ms piece has passed, the loop goes on.
    if (result == 0 && deadline.Left() == 0) return Failed(ETIMEDOUT);
    if (result < 0 && errno != EINTR) return Failed(errno);
  }
  return Failed(ECANCELED);
}

// May send less than `count`; the caller has to go on with the rest.
int64_t Socket::Send(const void* data, int64_t count, const Deadline& deadline) {
  while (WaitFor(POLLOUT, deadline)) {
    // Without a signal: a peer that is gone must not end the host.
    const int64_t sent = send(handle, data, static_cast<size_t>(count), MSG_NOSIGNAL);
    if (sent >= 0) return sent;
    if (errno != EINTR && errno != EAGAIN) {
      KeepLastError();
      break;
    }
  }
  return -1;
}

int64_t Socket::Receive(void* data, int64_t count, const Deadline& deadline) {
  while (WaitFor(POLLIN, deadline)) {
    const int64_t received = recv(handle, data, static_cast<size_t>(count), 0);
    // 0 means that the peer has ended its side, not that nothing has come yet.
    if (received >= 0) return received;
    if (errno != EINTR && errno != EAGAIN) {
      KeepLastError();
      break;
    }
  }
  return -1;
}
