/*
 * Lets libraries work with the ZWindows of the program that loads them, and ask each other for
 * styles. The constructor registers the services that others call; DLLLoaded is the calling side
 * and passes our ZWindows to the service of the same name in the new library.
 */
#include "gui/base/windows_module.h"

#include "core/module/loaded_library.h"
#include "gui/base/style.h"
#include "gui/base/windows.h"

ZWindowsModule::ZWindowsModule(const ZString& path, const ZString& displayName) : ZModule(path, displayName) {
  AddService("ZWindowsConfiguration", [](ArgumentRecord& arguments) {
    ZWindows::Adopt(arguments.slots[0].AsPointer<ZWindows>());
    return 0;
  });
  AddService("ZWindowsCreateStyle", [this](ArgumentRecord& arguments) {
    const char* name = arguments.slots[0].AsPointer<const char>();
    // The caller receives the released pointer as an integer and has to delete the style; 0 means
    // that there is none.
    return reinterpret_cast<int64_t>(CreateStyle(ZString::FromNarrow(name ? name : "")).release());
  });
  AddService("ZWindowsRegisterStyle", [this](ArgumentRecord& arguments) {
    RegisterStyle(arguments.slots[0].value != 0);
    return 0;
  });
}

std::unique_ptr<ZModule> ZWindowsModule::Create(const ZString& path, const ZString& displayName) {
  return std::make_unique<ZWindowsModule>(path, displayName);
}

void ZWindowsModule::DLLLoaded(ZLoadedLibrary& library) const {
  ZModule::DLLLoaded(library);
  // Without a GUI there is nothing to adopt.
  if (!ZWindows::Get()) return;
  ArgumentRecord arguments{{ArgumentSlot::Borrowing(ZWindows::Get()), {1}, {1}, {1}}};
  try {
    library.CallService("ZWindowsConfiguration", arguments);
  } catch (...) {  // a library without services keeps its own windows
  }
}

std::unique_ptr<ZStyle> ZWindowsModule::CreateStyle(const ZString&) const {
  return nullptr;
}
