#include <gtest/gtest.h>

#include <sstream>

#include "plugin/base/audio_plugin.h"
#include "product/product.h"

namespace {

// Projects of hosts name a parameter by its place in this list, files by its text. Neither may ever change: a
// new parameter gets a higher sortKey than all others, and its name at the end of the list.
constexpr const char* Names =
#include "tests/product/parameter_names.inc"
    ;

TEST(ParameterNumbers, StayAsTheyAre) {
  const auto plugin = CreatePluginObject();
  std::istringstream names(Names + 1);
  int identifier = 0;
  for (std::string name; std::getline(names, name); identifier++) {
    ASSERT_EQ(plugin->GetParameterID(identifier).ToUTF8(), name) << identifier;
    EXPECT_EQ(plugin->FindParameterByIdentifier(ZString::FromUTF8(name)), identifier) << name;
  }
  EXPECT_EQ(plugin->GetParameterCount(), identifier);
  EXPECT_EQ(identifier, 958);
}

}  // namespace
