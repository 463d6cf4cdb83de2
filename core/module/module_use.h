#pragma once

/// Whether any ZModuleUser lives. Never waits, so that it can be asked while the process ends.
bool IsModuleInUse();
