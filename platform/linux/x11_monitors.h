#pragma once

#include "platform/linux/x11_connection.h"

/// The monitor nearest to `point`, or for null the primary one, without what the desktop's panels cover. The whole
/// screen where the server and the window manager tell nothing.
NativeBox FindWorkArea(X11Connection& x, const NativePoint* point);
