#pragma once

#include <atomic>

#include "plugin/vst3/abi.h"

struct ZProduct;

namespace vst3 {

/// The library's list of plug-ins: the one product. Lives as long as the library, whatever the references say.
class ZPluginFactory final : public IPluginFactory3 {
 public:
  constexpr explicit ZPluginFactory(const ZProduct& product) : product(product) {}

  Result queryInterface(const uint8_t* identifier, void** object) override;
  uint32_t addRef() override { return ++references; }
  uint32_t release() override { return --references; }

  Result getFactoryInfo(FactoryInfo* info) override;
  int32_t countClasses() override { return 1; }
  Result getClassInfo(int32_t index, ClassInfo* info) override;
  Result getClassInfo2(int32_t index, ClassInfo2* info) override;
  Result getClassInfoUnicode(int32_t index, ClassInfoW* info) override;
  Result createInstance(const uint8_t* classIdentifier, const uint8_t* interfaceIdentifier, void** object) override;
  Result setHostContext(FUnknown* context) override { return NotImplemented; }

 private:
  const ZProduct& product;
  std::atomic<uint32_t> references{0};
};

/// Whether the bytes name `identifier`, in this platform's order or in that of COM, which some hosts use everywhere.
bool IsSameIdentifier(const uint8_t* bytes, const Identifier& identifier);

/// Cuts the text to the field and zeroes the rest of it.
template <size_t Size>
void SetField(char (&field)[Size], std::string_view text) {
  std::fill_n(field, Size, 0);
  text.copy(field, Size - 1);
}
template <size_t Size>
void SetField(char16_t (&field)[Size], std::u16string_view text) {
  std::fill_n(field, Size, 0);
  text.copy(field, Size - 1);
}

}  // namespace vst3
