/*
 * Opens another library by path and passes service calls on to its module, which
 * ZModule::DLLLoaded must have bound first.
 */
#include "core/module/loaded_library.h"

#include "core/base/exception.h"
#include "core/io/path_text.h"
#include "core/module/module.h"

ZLoadedLibrary::ZLoadedLibrary(const ZString& path) : path(path) {
  if (!path.IsEmpty()) (void)library.Open(PathToSystem(path));
}

void ZLoadedLibrary::CheckLoaded() const {
  if (!library.GetHandle()) throw ZException(Translate("Dynamic link library has not been loaded."));
}

int64_t ZLoadedLibrary::CallService(const char* name, ArgumentRecord& arguments) const {
  CheckLoaded();
  if (!module) throw ZException(Translate("The library does not support Tarnwell service access."));
  return module->CallService(name, arguments);
}

void ZLoadedLibrary::UnloadModule() {
  // Goes first, since the module is the other library's object and must not be used once that
  // library is released.
  module = nullptr;
  library = Library();
  path.Clear();
}
