#include "core/xml/shared_document.h"

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "platform/directory.h"
#include "platform/file_lock.h"

ZXMLItem ChangeSharedDocument(const ZString& givenPath, const ZString& root,
                              const std::function<void(ZXMLItem&)>& change) {
  constexpr uint32_t LongestWait = 5000;  // ms, for others to finish their change
  // Through whatever links one comes: a file has one lock, also before it is made.
  const ZString path = PathFromSystem(FollowLink(PathToSystem(givenPath)));
  FileLock lock;
  if (path.IsEmpty() || !lock.Lock(PathToSystem(path + ".lock"), LongestWait)) {
    const ZFileReplacement attempt(path);  // throws what is wrong when nobody can write there
    throw ZException("Could not acquire mutex.");
  }

  ZXMLItem document(root);
  const bool existed = ZFile::PathExists(path);
  bool damaged = false;
  try {
    if (existed) document.LoadFromFile(path, &damaged);
  } catch (const ZException& exception) {
    // No fault of the file: the process is out of handles, or the network is away. A file of another user is replaced.
    if (exception.code == ZErrorCode::CannotOpen && MayRead(PathToSystem(path))) throw;
    damaged = true;
  }
  change(document);
  ZFileReplacement file(path, lock.IsExclusive());
  document.Save(file.Stream());
  file.Finish();
  // A file that was not there before may come from another writer where there are no locks, or the network was away.
  if ((damaged || !existed) && ZFile::PathExists(path)) KeepDamagedFile(path);
  file.Commit();
  return document;
}
