/*
 * Describes the one product to the host in three forms of class information and builds instances
 * of it. All texts and the class identifier are derived from the ZProduct on each call, so the
 * factory's own state is no more than a reference count. createInstance compares the host's
 * identifier with the same computation that fills the descriptions, which keeps the two in step.
 */
#include "plugin/vst3/factory.h"

#include "plugin/base/audio_plugin.h"
#include "plugin/base/guarded.h"
#include "plugin/vst3/component.h"

namespace vst3 {
namespace {

constexpr const char* Category = "Audio Module Class";
constexpr const char* SDKVersion = "VST 3.5.2";

/// The maker's first eight characters and twice the identifier of the VST 2.4 plug-in: projects keep these bytes.
Identifier GetClassIdentifier(const ZProduct& product) {
  uint32_t maker[2] = {};
  // Four characters go into each word, the first in the highest byte: "ABCD" gives 0x41424344. A
  // shorter name leaves the other bytes zero. Without the cast to uint8_t, a negative char would
  // set the bits of its neighbours as well.
  for (int i = 0; i < 8 && product.maker[i]; i++)
    maker[i / 4] |= static_cast<uint32_t>(static_cast<uint8_t>(product.maker[i])) << (24 - i % 4 * 8);
  return MakeIdentifier(maker[0], maker[1], product.uniqueID, product.uniqueID);
}

std::u16string Widen(const char* text) {
  return ZString(text).ToWide();
}

}  // namespace

bool IsSameIdentifier(const uint8_t* bytes, const Identifier& identifier) {
  if (!bytes) return false;
  if (std::equal(identifier.begin(), identifier.end(), bytes)) return true;
  // The first four bytes are reversed and the next two pairs swapped: 01 02 03 04 05 06 07 08 also
  // matches 04 03 02 01 06 05 08 07. The last eight are alike in both orders.
  constexpr int COMOrder[] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
  for (int i = 0; i < 16; i++)
    if (bytes[i] != identifier[COMOrder[i]]) return false;
  return true;
}

Result ZPluginFactory::queryInterface(const uint8_t* identifier, void** object) {
  if (!object) return InvalidArgument;
  for (const Identifier& known : {FUnknown::ID, IPluginFactory::ID, IPluginFactory2::ID, IPluginFactory3::ID})
    if (IsSameIdentifier(identifier, known)) {
      addRef();
      *object = static_cast<IPluginFactory3*>(this);
      return Ok;
    }
  *object = nullptr;
  return NoInterface;
}

Result ZPluginFactory::getFactoryInfo(FactoryInfo* info) {
  if (!info) return InvalidArgument;
  *info = {};
  SetField(info->vendor, product.maker);
  info->flags = UnicodeFactory;
  return Ok;
}

Result ZPluginFactory::getClassInfo(int32_t index, ClassInfo* info) {
  if (index != 0 || !info) return InvalidArgument;
  info->identifier = GetClassIdentifier(product);
  info->cardinality = ManyInstances;
  SetField(info->category, Category);
  SetField(info->name, product.name);
  return Ok;
}

Result ZPluginFactory::getClassInfo2(int32_t index, ClassInfo2* info) {
  // getClassInfo checks the index and the pointer too, so `info` must not be touched before it
  // succeeds.
  if (Result result = getClassInfo(index, info); result != Ok) return result;
  info->flags = 0;
  SetField(info->subCategories, product.category);
  SetField(info->vendor, product.maker);
  SetField(info->version, product.versionText);
  SetField(info->sdkVersion, SDKVersion);
  return Ok;
}

Result ZPluginFactory::getClassInfoUnicode(int32_t index, ClassInfoW* info) {
  if (index != 0 || !info) return InvalidArgument;
  // The wide strings allocate and may throw.
  return Guarded(False, [&] {
    *info = {};
    info->identifier = GetClassIdentifier(product);
    info->cardinality = ManyInstances;
    SetField(info->category, Category);
    SetField(info->name, Widen(product.name));
    SetField(info->subCategories, product.category);
    SetField(info->vendor, Widen(product.maker));
    SetField(info->version, Widen(product.versionText));
    SetField(info->sdkVersion, Widen(SDKVersion));
    return Ok;
  });
}

Result ZPluginFactory::createInstance(const uint8_t* classIdentifier, const uint8_t* interfaceIdentifier,
                                      void** object) {
  if (!object) return InvalidArgument;
  *object = nullptr;
  if (!IsSameIdentifier(classIdentifier, GetClassIdentifier(product))) return NoInterface;
  return Guarded(False, [&] {
    ZModuleUser module;  // the plug-in needs it from the start
    std::unique_ptr<ZAudioPlugin> plugin = product.create();
    if (!plugin) return False;
    auto* adapter = new ZAudioPluginVST3Adapter(std::move(plugin), product.createEditor);
    Result result = adapter->queryInterface(interfaceIdentifier, object);
    // Gives up the creator's reference. After a successful query the host's own one keeps the
    // adapter; after a failed one nothing does.
    adapter->release();
    return result;
  });
}

}  // namespace vst3
