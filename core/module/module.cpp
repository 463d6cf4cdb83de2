#include "core/module/module.h"

#include <atomic>
#include <memory>
#include <mutex>

#include "core/base/exception.h"
#include "core/base/never_destroyed.h"
#include "core/base/string_compare.h"
#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/module/loaded_library.h"
#include "core/module/module_use.h"
#include "core/threads/thread.h"
#include "platform/clock.h"
#include "platform/limited_wait.h"

namespace {

struct Module {
  std::mutex lock;
  int users = 0;
  std::atomic<int> holds{0};  // the users, and those whose threads still end
  bool isShared = false;
  std::unique_ptr<ZModule> instance;
  std::span<const uint8_t> embeddedResources;
  ZModule::Factory factory = nullptr;
  std::mutex folderLock;
  std::weak_ptr<const ZString> hangingFolder;  // under folderLock; expires when the system answers at last

  void Create(const ZString& path, const ZString& displayName) {
    instance = factory ? factory(path, displayName) : std::make_unique<ZModule>(path, displayName);
    instance->documentationName = ZModule::ProductDocumentation;
  }
};

Module& TheModule() {
  static NeverDestroyed<Module> module;
  return *module;
}

/// False when the system doesn't answer, as for a network folder whose server is gone. It takes 8 seconds at most, time
/// for a disk to wake up, but less than a host waits for an editor, and none after that while the same call still
/// hangs. Each question takes a thread, and an editor has dozens, so an answer holds for a second. No longer: a server
/// may go at any time.
bool TryCreateFolder(const ZString& path, std::map<std::string, uint32_t>& answers) {
  constexpr int Patience = 8000, Trust = 1000;  // ms
  Module& all = TheModule();
  std::lock_guard guard(all.folderLock);
  if (!all.hangingFolder.expired()) return false;
  uint32_t& answered = answers[path.ToUTF8()];
  if (answered != 0 && GetMilliseconds() - answered < Trust) return true;
  const auto folder = std::make_shared<const ZString>(path);
  const auto create = [folder] {
    try {
      ZFile::CreatePath(*folder);
    } catch (const ZException&) {
    }
  };
  try {
    if (RunWithin(Patience, create)) {
      answered = GetMilliseconds();
      return true;
    }
  } catch (const std::system_error&) {  // there is no thread to be had
    create();
    return true;
  }
  all.hangingFolder = folder;
  return false;
}

}  // namespace

ZModule::ZModule(const ZString& path, const ZString& displayName)
    : path(NormalizePath(path)), displayName(displayName.IsEmpty() ? RemoveExtension(this->path) : displayName) {
  try {
    LoadResources();
  } catch (const ZException&) {
    // Whoever needs a resource reports that it is missing.
  }
}

void ZModule::LoadResources() {
  if (!TheModule().embeddedResources.empty()) {
    resources.LoadFromMemory(TheModule().embeddedResources);
    return;
  }
  const ZString file = ChangeFileExtension(path, "zrf");
  if (!ZFile::PathExists(file)) return;
  ZStdFileStream stream(file, ZStdFileStream::Mode::Read);
  resources.Load(stream);
}

void ZModule::SetFactory(Factory factory) {
  Module& all = TheModule();
  std::lock_guard guard(all.lock);
  all.factory = factory;
}

void ZModule::SetEmbeddedResources(std::span<const uint8_t> image) {
  TheModule().embeddedResources = image;
}

const ZModule& ZModule::Share(const ZString& path) {
  // Runs when the library is unloaded. The module of a process that ends with plug-ins open is never destroyed.
  static struct Unloading {
    ~Unloading() {
      Module& all = TheModule();
      std::lock_guard guard(all.lock);
      all.isShared = false;
      if (all.users == 0) all.instance.reset();
    }
  } unloading;
  Module& all = TheModule();
  std::lock_guard guard(all.lock);
  if (!all.instance) all.Create(path, ProductName);
  all.isShared = true;
  return *all.instance;
}

ZString ZModule::GetMakerDataPath() const {
  return GetDataPath({});
}
ZString ZModule::GetDataPath(const ZString& name) const {
  ZString path;
  try {
    path = ZFile::GetSpecialPath(ZFile::SpecialPath::UserData);
  } catch (const ZException&) {
    return {};
  }
  if (!name.IsEmpty()) path = CombinePaths(path, name);
  return TryCreateFolder(path, folderAnswers) ? path : ZString();
}
ZString ZModule::GetModuleDataPath() const {
  return GetDataPath(displayName);
}
ZString ZModule::GetGlobalDataPath() const {
  return GetDataPath("Data");
}

ZString ZModule::GetDocumentationPath(const ZString& fileName) const {
  return GetPathIn(GetGlobalDataPath(), documentationName + "/" + fileName);
}

ZString ZModule::LoadDocumentation(const ZString& name) const {
  const ZString fileName = EqualNoCase(GetFileExtension(name), "txt") ? name : name + ".txt";
  try {
    const ZString file = GetDocumentationPath(fileName);
    if (!ZFile::PathExists(file)) return {};
    return ZStdFileStream(file, ZStdFileStream::Mode::Read).ReadAllText();
  } catch (const ZException&) {
    return {};
  }
}

int64_t ZModule::CallService(const char* name, ArgumentRecord& arguments) const {
  if (EqualNoCase(name, "ZRegisterAllPlugins")) {
    const char* folder = arguments.slots[0].AsPointer<const char>();
    RegisterAllPlugins(PathFromSystem(folder ? folder : ""));
    return 0;
  }
  for (const auto& [known, service] : services)
    if (EqualNoCase(name, known)) return service(arguments);
  return -1;
}

void ZModule::DLLLoaded(ZLoadedLibrary& library) const {
  using Initialize = const ZModule* (*)(const ModuleHandOver*);
  const auto initialize = reinterpret_cast<Initialize>(library.library.Find("ZLibraryDLLInitialize"));
  if (!initialize) return;
  const ModuleHandOver handOver{&LibraryMemory, &GetLibraryLock(), library.path};
  library.module = initialize(&handOver);
}

bool IsModuleInUse() {
  return TheModule().holds > 0 || HasLateJobs();
}

ZModuleUser::Hold::Hold(const ZString& displayName) {
  Module& all = TheModule();
  std::lock_guard guard(all.lock);
  if (!all.instance) all.Create(PathFromSystem(GetModulePath()), displayName);
  all.users++;
  all.holds++;
  module = all.instance.get();
}

ZModuleUser::Hold::~Hold() {
  Module& all = TheModule();
  std::unique_lock guard(all.lock);
  if (--all.users == 0) {
    // Without the lock: those threads may use the module until they end.
    guard.unlock();
    ZThread::JoinAutoDeleted();
    ReleaseLateJobs();
    guard.lock();
    if (all.users == 0 && !all.isShared) all.instance.reset();
  }
  all.holds--;
}

ZModuleUser::ZModuleUser(const ZString& displayName) : hold(displayName) {}
