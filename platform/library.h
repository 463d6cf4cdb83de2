#pragma once

#include <string>

/// Another shared library, loaded for as long as this object lives.
class Library {
 public:
  Library() = default;
  Library(Library&& other) noexcept;
  Library& operator=(Library&& other) noexcept;
  ~Library();

  /// False: `error` says why.
  [[nodiscard]] bool Open(const std::string& path, std::string* error = nullptr);
  /// One more reference to the library that holds this code. Empty when the code is linked into a program.
  static Library OpenSelf();
  /// Null when the library has no such symbol.
  void* Find(const char* symbol) const;
  /// The native handle (from dlopen).
  void* GetHandle() const { return handle; }

 private:
  void* handle = nullptr;
};

/// The path of the binary that holds this code: our library, or the program that it was linked into.
std::string GetModulePath();
