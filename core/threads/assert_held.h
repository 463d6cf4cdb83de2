#pragma once

#include <source_location>

class ZLock;

/// States that the calling thread holds the lock, at the beginning of functions that need it of their caller:
///
///     void ZAudioPlugin::FollowModulation() {
///       AssertHeld(channelCountLock);
///
/// Where it isn't held, the program ends and names the place. Release builds check nothing.
#ifdef NDEBUG
inline void AssertHeld(const ZLock&) {}
#else
void AssertHeld(const ZLock& lock, std::source_location place = std::source_location::current());
#endif
