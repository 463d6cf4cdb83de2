/*
 * A flag that poll can wait for: Set makes the descriptor readable, and one Clear takes back any
 * number of Sets without blocking.
 */
#include "platform/ready_signal.h"

#include <sys/eventfd.h>
#include <unistd.h>

ReadySignal::ReadySignal() : descriptor(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}

ReadySignal::~ReadySignal() {
  if (descriptor >= 0) close(descriptor);
}

void ReadySignal::Set() {
  eventfd_write(descriptor, 1);
}

void ReadySignal::Clear() {
  eventfd_t count;
  eventfd_read(descriptor, &count);
}
