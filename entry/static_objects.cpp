// The end of the library's static objects. Many hosts end their process with plug-ins still open. The threads of those
// run on while the process's exit handlers do their work, so nothing may be destroyed that they use: it all goes with
// the process. A library that is unloaded has no plug-in left, and destroys everything.

#include <atomic>
#include <new>

#include "core/module/module_use.h"

namespace {

struct Ending {
  void (*destroy)(void*);
  void* object;
  Ending* next;  // its object is older
};

constinit std::atomic<Ending*> youngest{nullptr};

/// When the library is unloaded, and at the very end of the process.
[[gnu::destructor]] void DestroyStaticObjects() {
  if (IsModuleInUse()) return;
  while (Ending* const ending = youngest) {
    youngest = ending->next;  // first, since a destructor may make another static object
    ending->destroy(ending->object);
    delete ending;
  }
}

}  // namespace

/// The compiler calls it for each static object with a destructor. Inside this library it takes the place of the C
/// library's, which would destroy the objects as soon as the process begins to end.
extern "C" [[gnu::used, gnu::visibility("hidden")]] int __cxa_atexit(void (*destroy)(void*), void* object, void*) {
  auto* const ending = new (std::nothrow) Ending{destroy, object, youngest};
  if (!ending) return -1;
  while (!youngest.compare_exchange_weak(ending->next, ending)) {
  }
  return 0;
}
