// Keeps a process that presses every button away from the machine. The file dialog deletes folders, other buttons start
// a browser or send mail, and tests often run as root; so the kernel enforces the limits (Landlock and seccomp).
#pragma once

#include <filesystem>

/// From now on, and for good, this thread and all threads and processes that it starts
///   - change files only below `home`, which becomes HOME and TMPDIR,
///   - read besides only the system's libraries and fonts, the process's own entry in /proc, and `programFolder`,
///   - start no program, and open no socket but a local one.
/// Call it before the code under test starts a thread. Throws std::system_error when the kernel cannot enforce this.
void Confine(const std::filesystem::path& home, const std::filesystem::path& programFolder);
