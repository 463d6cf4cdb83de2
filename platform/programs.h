#pragma once

#include <optional>
#include <string>
#include <vector>

// Child processes inherit the host's environment, but none of its file descriptors. Failures: LastErrorText().

/// Runs a program to its end and returns its exit code, 128 or more if a signal ended it. The first argument is its
/// name or path. An empty folder is the current one. nullopt when it can't be started.
std::optional<int> RunProgram(const std::vector<std::string>& arguments, const std::string& folder = "");

/// Starts a detached program, without the host's LD_LIBRARY_PATH. False when it can't be run.
[[nodiscard]] bool StartProgram(const std::vector<std::string>& arguments, const std::string& folder = "");

/// Opens a file, a folder or a URL with the desktop's default application.
[[nodiscard]] bool OpenExternally(const std::string& pathOrAddress);
