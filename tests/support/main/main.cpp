// The main function of every test program. It shows the message of a ZException that ends a test: GoogleTest itself
// only knows those of std::exception.

#include <gtest/gtest.h>

#include "core/base/exception.h"

namespace {

class ExceptionPrinter final : public testing::EmptyTestEventListener {
  // GoogleTest reports an escaped exception from within its catch block.
  void OnTestPartResult(const testing::TestPartResult& result) override {
    if (!result.failed() || !std::current_exception()) return;
    try {
      throw;
    } catch (const ZException& exception) {
      std::printf("ZException: %s\n", exception.message.ToUTF8().c_str());
    } catch (...) {
    }
  }
};

}  // namespace

// Fontconfig publishes its shared data with atomic instructions, which the thread sanitizer cannot see in a library
// that was built without it. Two copies of the plug-in, each with its own GUI thread, would be reported.
// Two tests stall a job by the analyzer's lock, which the editor's thread never holds while it takes others.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "race:libfontconfig.so\n"
         "deadlock:AnalyzerEditor_LongFile\n"
         "deadlock:AnalyzerEditor_ClosingTheEditor\n";
}

// Some tests ask for more memory than there is, which the sanitizers would end them for.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() {
  return "allocator_may_return_null=1";
}
// The thread sanitizer of GCC 12 takes the variables that a library keeps for each thread for those of an old C library
// when they begin 16 bytes into a page. It then reads their size from the memory before them, and ends the program with
// "failed to allocate".
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_options() {
  return "allocator_may_return_null=1:intercept_tls_get_addr=0";
}

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new ExceptionPrinter);
  return RUN_ALL_TESTS();
}
