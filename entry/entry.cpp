// What hosts call in the library. Exported besides: the effect interface, product/product.h.

#include "core/module/module.h"
#include "editor/host/inspection.h"
#include "editor/product/brenvik_editor.h"
#include "gui/base/windows_module.h"
#include "gui/styles/built_in_resources.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/base/guarded.h"
#include "plugin/vst2/adapter.h"
#include "plugin/vst3/factory.h"
#include "product/product.h"

namespace {

constexpr ZProduct Brenvik{
    .name = BrenvikName,
    .maker = BrenvikMaker,
    .category = "Fx|EQ",
    .versionText = BrenvikVersion,
    .version = 1,
    .uniqueID = vst2::FourCharacters("Zbrv"),
    .create = &CreatePluginObject,
    .createEditor = &CreateBrenvikEditor,
};

constinit vst3::ZPluginFactory factory(Brenvik);

// When the library is loaded, since any of the entry points may be the first to need the module.
[[gnu::constructor]] void ChooseModule() {
  ZModule::ProductName = BrenvikFullName;
  ZModule::SetFactory(&ZWindowsModule::Create);
  ZModule::SetEmbeddedResources(GetBuiltInPackage());
}

}  // namespace

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT vst2::Effect* VSTPluginMain(vst2::Dispatch host) {
  return vst2::ZAudioPluginVSTAdapter::Create(host, Brenvik);
}

// The entry's older name, which no C++ function may have.
EXPORT vst2::Effect* OldPluginMain(vst2::Dispatch host) asm("main");
vst2::Effect* OldPluginMain(vst2::Dispatch host) {
  return vst2::ZAudioPluginVSTAdapter::Create(host, Brenvik);
}

EXPORT vst3::IPluginFactory* GetPluginFactory() {
  factory.addRef();
  return &factory;
}

// For hosts built on the same framework. Gives the module, or null when that fails.
EXPORT const ZModule* ZLibraryDLLInitialize(const ModuleHandOver* host) {
  return Guarded<const ZModule*>(nullptr, [&]() -> const ZModule* {
    if (!host) return nullptr;
    if (host->lock) ReplaceLibraryLock(*host->lock);
    return &ZModule::Share(ZString::FromWide(host->path.ToWide()));  // a text with memory of its own
  });
}

// For programs that work the editor from outside, such as the tests of the built library.
EXPORT void ZInspectEditor(uintptr_t parent, ZInspectionReceiver receiver, void* context) {
  InspectEditor(parent, receiver, context);
}

// Nothing to do here: the first plug-in prepares what all need, and the last one ends it.
EXPORT bool ModuleEntry(void*) {
  return true;
}
EXPORT bool ModuleExit() {
  return true;
}
EXPORT bool InitDll() {
  return true;
}
EXPORT bool ExitDll() {
  return true;
}
