// Another library of this framework, loaded by this one.
//
//     ZLoadedLibrary library(path);
//     module->DLLLoaded(library);
//     library.CallService("ZRegisterAllPlugins", arguments);
#pragma once

#include "core/base/string.h"
#include "core/module/argument_record.h"
#include "platform/library.h"

class ZModule;

class ZLoadedLibrary {
 public:
  /// A library that cannot be opened stays unloaded: CheckLoaded tells.
  explicit ZLoadedLibrary(const ZString& path);

  const ZString& GetPath() const { return path; }
  /// Throws "Dynamic link library has not been loaded.".
  void CheckLoaded() const;
  /// ZModule::CallService of the library's module. Throws as CheckLoaded does, and "The library does not support
  /// Tarnwell service access." when ZModule::DLLLoaded has bound no module.
  int64_t CallService(const char* name, ArgumentRecord& arguments) const;
  /// Releases the library and forgets its module and path.
  void UnloadModule();

 private:
  friend class ZModule;

  ZString path;
  Library library;
  const ZModule* module = nullptr;
};
