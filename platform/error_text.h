#pragma once

#include <string>

/// The description of the calling thread's last failure in platform/. Empty when the system has none.
std::string LastErrorText();

/// For the services of platform/: saves errno as the thread's last failure, before clean-up can overwrite it.
void KeepLastError();
void KeepLastError(int error);
