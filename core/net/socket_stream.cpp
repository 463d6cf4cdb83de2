/*
 * Moves bytes over one TCP connection and turns failures into network exceptions. Open starts the
 * deadline and hands over to Connect; a further Connect, sending and receiving draw on that same
 * deadline, so time spent in one step is missing in the next. Read is built on ReadSome, and both
 * need an open socket.
 */
#include "core/net/socket_stream.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"

namespace {

[[noreturn]] void Fail(const ZString& message) {
  throw ZException(message, ZErrorCode::Network);
}

void RequireOpen(const Socket& socket) {
  if (!socket.IsOpen()) Fail(Translate("The network socket stream has not been initialized."));
}

ZString DottedQuadToText(uint32_t address) {
  return Format("{0}.{1}.{2}.{3}", address >> 24, address >> 16 & 255, address >> 8 & 255, address & 255);
}

}  // namespace

void ZSocketStream::Open(const ZString& host, uint16_t port) {
  deadline = Deadline(timeout);
  Connect(host, port);
}

void ZSocketStream::Connect(const ZString& host, uint16_t port) {
  // The old connection goes first, so it is gone even when a later step throws.
  socket.Close();
  if (host.IsEmpty()) Fail(Translate("The server is not available."));
  const auto address = ResolveHost(host.ToUTF8(), deadline);
  if (!address) Fail(Format(Translate("Could not resolve network name \"{0}\"."), host));
  if (!socket.Create()) Fail(Translate("Could not create TCP socket."));
  if (!socket.Connect(*address, port, deadline))
    Fail(Format(Translate("Could not connect to a TCP server (host {0}, port {1}, code {2})."),
                DottedQuadToText(*address), static_cast<int>(port), -1));
}

void ZSocketStream::Write(const void* data, int64_t count) {
  if (!socket.IsOpen()) Fail(Translate("Could not write to socket stream."));
  for (int64_t done = 0; done < count;) {
    // One call may send only a part; the next goes on behind the bytes already sent.
    const int64_t sent = socket.Send(static_cast<const char*>(data) + done, count - done, deadline);
    if (sent < 0)
      Fail(
          Translate(done == 0 ? "All data were not sent before target disconnected." : "Not all data have been sent."));
    done += sent;
  }
}

int64_t ZSocketStream::Read(void* data, int64_t count) {
  RequireOpen(socket);
  int64_t done = 0;
  // Gathers pieces until the buffer is full: for a count of 10, pieces of 4 and 3 and then a 0
  // return 7. A result below count means that the peer has closed.
  while (done < count) {
    const int64_t received = ReadSome(static_cast<char*>(data) + done, count - done);
    if (received == 0) break;
    done += received;
  }
  return done;
}

int64_t ZSocketStream::ReadSome(void* data, int64_t count) {
  RequireOpen(socket);
  const int64_t received = socket.Receive(data, count, deadline);
  if (received < 0) Fail(Translate("The connection to the server was lost.") + " " + GetLastErrorText());
  return received;
}
