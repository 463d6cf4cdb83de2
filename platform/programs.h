#pragma once

#include <optional>
#include <string>
#include <vector>

// Programs get the host's environment, but none of its open files. Failures: LastErrorText().

/// Runs a program to its end and answers its exit code; 128 and more when a signal ended it. The first argument is
/// its name or path. An empty folder is the current one. Nothing when it can't be started.
std::optional<int> RunProgram(const std::vector<std::string>& arguments, const std::string& folder = "");

/// Starts a program that goes on by itself. False when there is none that can be run.
[[nodiscard]] bool StartProgram(const std::vector<std::string>& arguments, const std::string& folder = "");

/// Hands a file, a folder or an address to the program that the user's desktop has for it.
[[nodiscard]] bool OpenExternally(const std::string& pathOrAddress);
