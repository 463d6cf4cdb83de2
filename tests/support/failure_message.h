#pragma once

#include "core/base/exception.h"

/// What the exception of an action says; "no exception" when it throws none.
template <class Action>
std::string MessageOf(Action&& action) {
  try {
    action();
  } catch (const ZException& exception) {
    return exception.message.ToUTF8();
  }
  return "no exception";
}
