#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "core/module/argument_record.h"
#include "core/module/memory_functions.h"
#include "core/module/resource_container.h"
#include "core/threads/event_thread.h"
#include "core/threads/lock.h"
#include "platform/library.h"

class ZLoadedLibrary;

/// Our library as a whole: its name, the user's folders for its files, and the resources that it brings along.
/// There is one while anybody holds a ZModuleUser, or once it was shared. Any thread.
class ZModule {
 public:
  /// The maker's and the product's name. The library's entry sets it before the first ZModuleUser; settings, window
  /// positions and style lie in a folder of this name.
  static inline const char* ProductName = "Tarnwell";
  static constexpr char ProductDocumentation[] = "DocEffects";

  /// An empty `displayName` stands for the name of the library's file.
  ZModule(const ZString& path, const ZString& displayName);
  virtual ~ZModule() = default;

  /// Makes the module, for libraries whose module is a subclass. Before the first ZModuleUser; null makes a ZModule.
  using Factory = std::unique_ptr<ZModule> (*)(const ZString& path, const ZString& displayName);
  static void SetFactory(Factory factory);

  /// Where the library's file lies.
  const ZString& GetPath() const { return path; }
  /// The maker's and the product's name. The folder of the product's settings has this name.
  const ZString& GetDisplayName() const { return displayName; }

  // Folders in the user's data. They are created on demand; a failure shows only when a file is written there.
  // Empty when the system has no place for user data, or doesn't answer for 8 seconds.

  /// What all products of the maker share.
  ZString GetMakerDataPath() const;
  /// The folder of that name among the maker's data, which an empty name stands for.
  ZString GetDataPath(const ZString& name) const;
  ZString GetModuleDataPath() const;
  /// Files that the maker installs for all products.
  ZString GetGlobalDataPath() const;

  /// Embedded in the library, or else in a file beside it: its name with the extension "zrf".
  const ZResourceContainer& GetResources() const { return resources; }
  /// The image of a container inside the library's code. Before the first ZModuleUser.
  static void SetEmbeddedResources(std::span<const uint8_t> image);

  /// For a host built on the same framework, which knows the library under `path`: the module, made now if there is
  /// none. From then on it stays until the library is unloaded.
  static const ZModule& Share(const ZString& path);

  /// The folder of installed help texts among the maker's data.
  ZString documentationName = "Doc";
  /// Where the help text of that file name is installed. Empty when the system has no place for user data.
  ZString GetDocumentationPath(const ZString& fileName) const;
  /// A help text that is installed as "{name}.txt"; empty when there is none.
  ZString LoadDocumentation(const ZString& name) const;

  /// Runs the service of that name, whatever its case; -1 when there is none. Every module knows
  /// "ZRegisterAllPlugins". Virtual, so that a caller in another library runs this library's code.
  virtual int64_t CallService(const char* name, ArgumentRecord& arguments) const;
  /// Hands our library lock to another library of this framework and binds its module. Never throws: without the
  /// export the library merely offers no services.
  virtual void DLLLoaded(ZLoadedLibrary& library) const;

 protected:
  using Service = std::function<int64_t(ArgumentRecord& arguments)>;
  /// Only in a constructor: the table has no lock. `name` is static text.
  void AddService(const char* name, Service service) { services.emplace_back(name, std::move(service)); }
  virtual void RegisterAllPlugins(const ZString& /*folder*/) const {}

 private:
  void LoadResources();

  ZString path;
  ZString displayName;
  ZResourceContainer resources;
  std::vector<std::pair<const char*, Service>> services;
  mutable std::map<std::string, uint32_t> folderAnswers;  // when each answered last, in ms; under folderLock
};

/// What a host built on the same framework hands to the library's export ZLibraryDLLInitialize. All of it stays the
/// host's.
struct ModuleHandOver {
  const MemoryFunctions* memory;  // unused by us: we free nothing of the host's, and it nothing of ours
  ZSynchronizer* lock;            // the host's LibraryLock
  ZString path;                   // under which the host knows the library
};

/// Every living plug-in instance holds one, through whichever interface a host made it. The first makes the module and
/// starts the event thread; the last ends both, so that the library can be unloaded.
///
///     ZModuleUser module;    // the instance's first member, so that it is destroyed after all others
class ZModuleUser {
 public:
  /// An empty name stands for that of the library's file. Only the first user's name counts.
  explicit ZModuleUser(const ZString& displayName = ZModule::ProductName);
  ~ZModuleUser() = default;
  ZModuleUser(const ZModuleUser&) = delete;
  ZModuleUser& operator=(const ZModuleUser&) = delete;

  const ZModule& operator*() const { return *hold.module; }
  const ZModule* operator->() const { return hold.module; }

 private:
  struct Hold {
    explicit Hold(const ZString& displayName);
    ~Hold();
    const ZModule* module;
  };

  Library self = Library::OpenSelf();  // our threads run on when a host unloads the library with an instance open
  Hold hold;
  ZEventThreadUser eventThread;  // ends first: its last events may still need the module
};
