#pragma once

#include "core/base/byte_buffer.h"

class ZAudioEffectPluginToAudioPluginAdapter;

/// The plug-in's state without the values that move with automation, modulators and multiparameters, and without the
/// editor's folded panels. What is left changes only by the user, or by a load. Hosts hear of the values as edits of
/// parameters; of anything else they have to be told, or they close a project without asking whether to save it.
ZByteBuffer SaveUnautomatedState(ZAudioEffectPluginToAudioPluginAdapter& plugin);
