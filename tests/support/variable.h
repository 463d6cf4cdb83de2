#pragma once

#include <cstdlib>

/// The length or the seed of a random run, from the environment.
inline double ReadVariable(const char* name, double fallback) {
  const char* text = getenv(name);
  return text ? std::strtod(text, nullptr) : fallback;
}
