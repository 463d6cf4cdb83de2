#pragma once

#include <span>

#include "tests/built/meeting/stage.h"

/// Something that a host or a user does. `which` is below `choices`, `value` from 0 to 1.
struct Action {
  enum Actor { Host, User };
  Actor actor;
  const char* name;
  int choices;
  void (*run)(Stage& stage, int which, double value);
};
std::span<const Action> GetActions();  // those of the user come last

struct Step {
  std::string action;
  int which = 0;
  double value = 0;
};
void Run(const Step& step, Stage& stage);
