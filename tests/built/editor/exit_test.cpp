// Hosts that end their process with a plug-in still open.

#include <cstdlib>
#include <thread>

#include "tests/built/built_plugin.h"
#include "tests/support/x11/virtual_display.h"
#include "tools/host/host_window.h"

namespace {

using std::chrono::milliseconds;

bool isExiting = false;

/// Has the editor open for that time, or be on its way. An exit handler that is older than the library keeps the
/// process, and with it the plug-in's threads, for a while after all that the library has to do at the end.
[[noreturn]] void ExitWithAnOpenEditor(const std::string& path, milliseconds time) {
  isExiting = true;
  std::atexit([] { std::this_thread::sleep_for(milliseconds(500)); });
  ZLoadedPlugin* const plugin = ZLoadedPlugin::Open(path).release();
  auto* const window = new ZHostWindow("Host");
  window->Resize(plugin->GetEditorSize().value());
  window->Show();
  std::thread([=] { plugin->OpenEditor(window->GetHandle()); }).detach();
  std::this_thread::sleep_for(time);
  std::exit(0);
}

TEST(HostExit, IsQuietWhileTheEditorOpens) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "The thread sanitizer allows no threads in a forked process.";
#endif
  const VirtualDisplay x;
  for (const std::string& path : {BuiltLibrary(), BuiltBundle()})
    for (const int time : {0, 20, 300})
      EXPECT_EXIT(ExitWithAnOpenEditor(path, milliseconds(time)), testing::ExitedWithCode(0), "") << time;
}

}  // namespace

// The address sanitizer's search for leaks fails in a forked process with threads, and what is open there is to stay.
extern "C" __attribute__((visibility("default"))) int __lsan_is_turned_off() {
  return isExiting;
}
