/*
 * Changes an XML file that others change too: under a lock file it loads the document, applies the
 * change and commits the result as a whole.
 */
#include "plugin/shared_document.h"

#include "core/exception.h"
#include "core/file_stream.h"
#include "core/file_system.h"
#include "platform/file_lock.h"

ZXMLItem ChangeSharedDocument(const ZString& path, const ZString& root, const std::function<void(ZXMLItem&)>& change) {
  constexpr uint32_t LongestWait = 5000;  // ms, for others to finish their change
  ZFileReplacement file(path);
  FileLock lock;
  if (!lock.Lock((path + ".lock").ToUTF8(), LongestWait)) throw ZException("Could not acquire mutex.");

  ZXMLItem document(root);
  bool damaged = false;
  try {
    if (ZFile::PathExists(path)) document.LoadFromFile(path, &damaged);
  } catch (const ZException&) {
    damaged = true;
  }
  change(document);
  document.Save(file.Stream());
  file.Stream().Flush();
  // Has to come before the commit, which puts the new document in the place of the damaged one.
  if (damaged) KeepDamagedFile(path);
  file.Commit();
  return document;
}
