#pragma once

#include "core/module/module.h"

class ZStyle;

/// The module of a library with windows. It offers three more services to other libraries of this framework:
/// "ZWindowsConfiguration" (adopt the caller's ZWindows), "ZWindowsCreateStyle" and "ZWindowsRegisterStyle".
class ZWindowsModule : public ZModule {
 public:
  ZWindowsModule(const ZString& path, const ZString& displayName);
  /// For ZModule::SetFactory.
  static std::unique_ptr<ZModule> Create(const ZString& path, const ZString& displayName);

  /// Also hands our ZWindows, if there is one, to the library.
  void DLLLoaded(ZLoadedLibrary& library) const override;

 protected:
  /// For libraries that bring styles of their own. The style belongs to whoever called the service.
  virtual std::unique_ptr<ZStyle> CreateStyle(const ZString& name) const;
  virtual void RegisterStyle(bool /*registered*/) const {}
};
