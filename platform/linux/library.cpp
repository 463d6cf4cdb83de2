/*
 * Owns a dlopen handle, with null for no library. Moving hands the handle on, so that one object
 * gives back each reference. OpenSelf takes a further reference to the module that contains this
 * code, which keeps it loaded as long as the result lives.
 */
#include "platform/library.h"

#include <dlfcn.h>

#include <cstdlib>
#include <memory>
#include <utility>

Library::Library(Library&& other) noexcept : handle(std::exchange(other.handle, nullptr)) {}

Library& Library::operator=(Library&& other) noexcept {
  // The old handle goes to `other` and is closed with it. In Open that is a temporary, so the
  // earlier library is closed before the next is loaded.
  std::swap(handle, other.handle);
  return *this;
}

Library::~Library() {
  if (handle) dlclose(handle);
}

bool Library::Open(const std::string& path, std::string* error) {
  *this = Library();
  handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!handle && error) *error = dlerror();
  return handle != nullptr;
}

Library Library::OpenSelf() {
  Library self;
  Dl_info info{};
  // RTLD_NOLOAD loads nothing new but still counts as a reference, which the destructor must give
  // back.
  if (dladdr(reinterpret_cast<void*>(&GetModulePath), &info) && info.dli_fname)
    self.handle = dlopen(info.dli_fname, RTLD_NOW | RTLD_NOLOAD);
  return self;
}

void* Library::Find(const char* symbol) const {
  return handle ? dlsym(handle, symbol) : nullptr;
}

std::string GetModulePath() {
  Dl_info info{};
  if (!dladdr(reinterpret_cast<void*>(&GetModulePath), &info) || !info.dli_fname) return {};
  // A program is named as it was started; the path may be relative.
  const std::unique_ptr<char, decltype(&std::free)> path(realpath(info.dli_fname, nullptr), std::free);
  return path ? path.get() : info.dli_fname;
}
