// The library as a file that hosts load and unload.

#include <dlfcn.h>
#include <link.h>

#include "core/io/path_text.h"
#include "core/module/loaded_library.h"
#include "core/module/module.h"
#include "plugin/effect/effect_protocol.h"
#include "tests/built/built_plugin.h"
#include "tests/support/failure_message.h"
#include "tests/support/process_use.h"

namespace {

bool IsMapped(const std::string& library) {
  return CountMappings(library) > 0;
}

TEST(BuiltLibrary, LeavesNothingBehind) {
  auto play = [](const std::string& path) {
    auto plugin = ZLoadedPlugin::Open(path);
    plugin->Prepare(48000, 64);
    Channels in(4, 64), out(2, 64);
    plugin->Process(in.pointers.data(), out.pointers.data(), 64);
    plugin->SaveState();
  };
  play(BuiltLibrary());  // what the system's own libraries keep, they keep from now on
  const size_t threads = CountThreads(), files = CountDescriptors();
  for (int i = 0; i < 100; i++) {
    // Even rounds load the bundle and odd ones the plain library, so each form is loaded 50 times
    // and follows the other.
    play(i % 2 ? BuiltLibrary() : BuiltBundle());
    ASSERT_FALSE(IsMapped("Brenvik.so")) << "after load " << i;
  }
  EXPECT_EQ(CountThreads(), threads);
  EXPECT_EQ(CountDescriptors(), files);
}

TEST(BuiltLibrary, ExportsItsEntryPointsAlone) {
  FILE* list = popen(("nm -D --defined-only '" + BuiltLibrary() + "'").c_str(), "r");
  ASSERT_NE(list, nullptr);
  std::vector<std::string> symbols;
  // Each width in the format below is one less than its array's size, which leaves room for the
  // terminating zero.
  char address[64], kind[8], name[256];
  while (std::fscanf(list, "%63s %7s %255s", address, kind, name) == 3) symbols.emplace_back(name);
  pclose(list);
  // The expected list is in byte order, where capitals come before small letters; that is why main
  // stands last.
  std::sort(symbols.begin(), symbols.end());
  EXPECT_EQ(symbols, (std::vector<std::string>{"ExitDll", "GetPluginFactory", "InitDll", "ModuleEntry", "ModuleExit",
                                               "VSTPluginMain", "ZDynamicEqAudioEffectPluginInterface",
                                               "ZInspectEditor", "ZLibraryDLLInitialize", "main"}));
}

// Hosts that load many plug-ins run out of the little thread-local memory that was set aside when they started.
TEST(BuiltLibrary, NeedsNoThreadLocalMemoryOfTheHost) {
  const Library library = LoadLibrary(BuiltLibrary());
  Dl_info file;
  link_map* map = nullptr;
  // dladdr1 answers 0 when it fails. With RTLD_DL_LINKMAP it fills map with the loader's record of
  // the library that holds the address, and l_ld in it points at the dynamic section.
  ASSERT_NE(dladdr1(library.Find(vst2::EntryName), &file, reinterpret_cast<void**>(&map), RTLD_DL_LINKMAP), 0);
  const ElfW(Dyn)* entry = map->l_ld;
  while (entry->d_tag != DT_FLAGS && entry->d_tag != DT_NULL) entry++;
  // DT_NULL ends the section, so a library without DT_FLAGS stops there and passes; only a set
  // DF_STATIC_TLS bit fails.
  EXPECT_FALSE(entry->d_tag == DT_FLAGS && entry->d_un.d_val & DF_STATIC_TLS);
}

TEST(BuiltLibrary, MakesEffectsForHostsOfTheFramework) {
  Library library = LoadLibrary(BuiltLibrary());
  auto call = reinterpret_cast<ZEffectInterface>(library.Find("ZDynamicEqAudioEffectPluginInterface"));
  ASSERT_NE(call, nullptr);
  auto opcode = [](ZEffectOpcode code) { return static_cast<int>(code); };
  ZEffectArguments arguments;
  // Without an object, GetObject makes a new one and returns its address as a number. Called on an
  // object, it returns that object's own address, as checked below.
  auto create = [&] { return reinterpret_cast<void*>(call(nullptr, opcode(ZEffectOpcode::GetObject), &arguments)); };
  void* one = create();
  void* other = create();
  ASSERT_NE(one, nullptr);
  EXPECT_NE(one, other);
  EXPECT_EQ(call(one, opcode(ZEffectOpcode::GetObject), &arguments), reinterpret_cast<int64_t>(one));
  EXPECT_EQ(call(one, 99, &arguments), -1);
  for (void* effect : {one, other}) call(effect, opcode(ZEffectOpcode::Destroy), &arguments);
}

TEST(BuiltLibrary, SharesTheLockOfHostsOfTheFramework) {
  // Counts a request before passing it on, and a release while the lock is still held. The two
  // match in the end only if each request got the lock and gave it back. The counters are atomic
  // because several threads may use the lock.
  struct CountingLock final : ZSynchronizer {
    uint32_t Lock(uint32_t timeout) override {
      taken++;
      return lock.Lock(timeout);
    }
    void Unlock() override {
      released++;
      lock.Unlock();
    }
    ZLock lock;
    std::atomic<int> taken{0}, released{0};
  };
  using Initialize = const ZModule* (*)(const ModuleHandOver*);
  // Declared outside the loop because the library may go on using a lock it was handed until it is
  // unloaded.
  CountingLock locks[2];
  for (int i = 0; i < 3; i++) {
    {
      auto early = i == 1 ? ZLoadedPlugin::Open(BuiltLibrary()) : nullptr;  // its event thread runs already
      Library library = LoadLibrary(BuiltLibrary());
      auto initialize = reinterpret_cast<Initialize>(library.Find("ZLibraryDLLInitialize"));
      ASSERT_NE(initialize, nullptr);
      EXPECT_EQ(initialize(nullptr), nullptr);
      auto share = [&](ZSynchronizer* lock) {
        const ModuleHandOver host{&LibraryMemory, lock, ZString::FromUTF8(BuiltLibrary())};
        return initialize(&host);
      };
      const ZModule* module = share(&locks[0]);
      EXPECT_NE(module, nullptr);
      // The early plug-in goes before the count is read, so it has no part in what the next one
      // adds.
      early.reset();
      const int before = locks[0].taken;
      ZLoadedPlugin::Open(BuiltLibrary())->SaveState();
      EXPECT_GT(locks[0].taken, before);
      EXPECT_EQ(share(&locks[1]), module);  // also when the last plug-in has gone
      ZLoadedPlugin::Open(BuiltLibrary())->SaveState();
    }
    for (CountingLock& lock : locks) {
      // Read only after the block has closed the library, so locking done while unloading is
      // counted too.
      EXPECT_GT(lock.taken, 0);
      EXPECT_EQ(lock.taken, lock.released);
    }
    ASSERT_FALSE(IsMapped("Brenvik.so"));
  }
}

TEST(BuiltLibrary, StaysLoadedWhileAnInstanceIsOpen) {
  Library library = LoadLibrary(BuiltLibrary());
  auto plugin = std::make_unique<ZLoadedVST2>(reinterpret_cast<vst2::Entry>(library.Find(vst2::EntryName)));
  // Assigning an empty Library gives up the test's own handle; from here on the open instance has
  // to keep the file mapped.
  library = Library();  // as some scanners do
  ASSERT_TRUE(IsMapped("Brenvik.so"));
  library = LoadLibrary(BuiltLibrary());
  plugin.reset();
  library = Library();
  EXPECT_FALSE(IsMapped("Brenvik.so"));
}

TEST(BuiltLibrary, OffersServicesToAnotherModule) {
  const ZModuleUser module;
  ArgumentRecord arguments{{ArgumentSlot::Borrowing("/plug-ins")}};
  ZLoadedLibrary library(PathFromSystem(BuiltLibrary()));
  const auto call = [&] { return library.CallService("ZRegisterAllPlugins", arguments); };
  // Until DLLLoaded has run, the call throws instead of returning a code, and MessageOf takes the
  // text of what is thrown.
  EXPECT_EQ(MessageOf(call), "The library does not support Tarnwell service access.");
  module->DLLLoaded(library);
  EXPECT_EQ(call(), 0);
  EXPECT_EQ(library.CallService("Unknown", arguments), -1);
  library.UnloadModule();
  EXPECT_FALSE(IsMapped("Brenvik.so"));
  EXPECT_EQ(MessageOf(call), "Dynamic link library has not been loaded.");
}

}  // namespace
