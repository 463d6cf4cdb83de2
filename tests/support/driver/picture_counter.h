#pragma once

#include "tests/support/x11/virtual_display.h"

/// How many pictures this process has sent to an X window so far. Parts that follow each other within 10 ms are one
/// picture. A program that calls this gets stand-ins for XPutImage and XShmPutImage, which the loaded plug-in calls.
int CountPictures(XWindow window);
