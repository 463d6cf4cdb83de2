#pragma once

#include "tests/support/x11/virtual_display.h"

/// How many pictures this process has sent to an X window so far. Parts that follow each other within 10 ms are one
/// picture. A program that calls this gets a stand-in for Xlib's XPutImage, which the loaded plug-in calls too.
int CountPictures(XWindow window);
