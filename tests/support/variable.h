// The process's environment.
#pragma once

#include <cstdlib>
#include <optional>
#include <string>

/// The length or the seed of a random run, from the environment.
inline double ReadVariable(const char* name, double fallback) {
  const char* text = getenv(name);
  return text ? std::strtod(text, nullptr) : fallback;
}

/// Sets a variable, or with null removes it, until it is destroyed.
class ScopedVariable {
 public:
  ScopedVariable(const char* name, const char* value) : name(name) {
    if (const char* old = getenv(name)) before = old;
    value ? setenv(name, value, 1) : unsetenv(name);
  }
  ScopedVariable(const char* name, const std::string& value) : ScopedVariable(name, value.c_str()) {}
  ~ScopedVariable() { before ? setenv(name, before->c_str(), 1) : unsetenv(name); }
  ScopedVariable(const ScopedVariable&) = delete;
  ScopedVariable& operator=(const ScopedVariable&) = delete;

 private:
  const char* const name;
  std::optional<std::string> before;
};
