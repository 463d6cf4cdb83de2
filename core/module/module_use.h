#pragma once

/// Whether any ZModuleUser lives, or a thread that the last one has left. Never waits, so that it can be asked while the
/// process ends.
bool IsModuleInUse();
