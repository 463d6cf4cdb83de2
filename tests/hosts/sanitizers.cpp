// Real hosts were built without a sanitizer, and so cannot load a plug-in that was built with one. With the runtime of
// the address sanitizer loaded first, Ardour's scanner hangs as it ends.

#include <gtest/gtest.h>

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
namespace {

struct HostsWithoutSanitizer : testing::Environment {
  void SetUp() override { GTEST_SKIP() << "Real hosts cannot load a plug-in that was built with a sanitizer."; }
};
[[maybe_unused]] const auto* const added = testing::AddGlobalTestEnvironment(new HostsWithoutSanitizer);

}  // namespace
#endif
