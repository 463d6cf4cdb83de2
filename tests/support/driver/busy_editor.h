// The equalizer's editor with all that could disturb the sound going on at once.
#pragma once

#include "tests/support/driver/editor_driver.h"

/// The green marker of band 4, which must be the only band that is on.
std::optional<NativePoint> FindBandMarker(VirtualDisplay& x, NativeBox graph);
NativePoint FindBandMarker(EditorDriver& editor);

/// Lets a modulator move the width of band 4, switches the analyzer on, and stops the session's player. Then calls
/// `audioThread` on a thread of its own, and drags the band in circles until that has returned.
void DragBandWhile(EditorDriver& editor, const std::function<void()>& audioThread);
