#include "platform/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/clock.h"
#include "platform/error_text.h"

FileLock::~FileLock() {
  if (handle < 0) return;
  flock(handle, LOCK_UN);  // closing is not enough: a process that the host has forked meanwhile has the file open, too
  close(handle);
}

bool FileLock::Lock(const std::string& path, uint32_t timeoutMilliseconds) {
  if (handle < 0) handle = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
  // A host that once ran as root has left a file that only root may write. Reading is enough to lock it, except on some
  // network shares.
  if (handle < 0 && errno == EACCES) handle = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  // The lock belongs to this opening of the file, so threads of one process exclude each other, too.
  for (uint32_t waited = 0; handle >= 0; waited += 10) {
    exclusive = flock(handle, LOCK_EX | LOCK_NB) == 0;
    if (exclusive || errno == ENOLCK || errno == EOPNOTSUPP) return true;
    if ((errno != EWOULDBLOCK && errno != EINTR) || waited >= timeoutMilliseconds) break;
    SleepMilliseconds(10);
  }
  KeepLastError();
  return false;
}
