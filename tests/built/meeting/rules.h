#pragma once

#include <span>

#include "tests/built/meeting/stage.h"

/// What must hold after any sequence. Answers what is wrong, or nothing.
struct Rule {
  const char* name;
  std::string (*check)(Stage& stage);
};
/// In the order in which they are checked: later ones change the stage.
std::span<const Rule> GetRules();
