// One HTML page that documents a window or a panel and everything in it.
#pragma once

class ZControl;
class ZString;

/// Writes the page to `path`, and its pictures into the folder "images" beside it. Throws ZException, after which an
/// older page is still there. GUI thread.
void WriteDocumentation(ZControl& control, const ZString& path);
/// As WriteDocumentation, but shows a failure in an error box and returns false.
bool GenerateDocumentation(ZControl& control, const ZString& path);
