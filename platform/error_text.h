#pragma once

#include <string>

/// What the system says about the calling thread's last failure in platform/. Empty when it has no words for it.
std::string LastErrorText();

/// For the services of platform/: keeps the system's error number as the thread's last failure, right where it
/// happened, before clean-up can overwrite it.
void KeepLastError();
void KeepLastError(int error);
