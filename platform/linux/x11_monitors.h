#pragma once

#include "platform/linux/x11_connection.h"

/// Of all monitors together.
NativePoint FindScreenSize(X11Connection& x);

/// The monitor nearest to `point`, or for null the primary one, without what the desktop's panels cover. The whole
/// screen where the server and the window manager tell nothing.
NativeBox FindWorkArea(X11Connection& x, const NativePoint* point);
