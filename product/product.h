#pragma once

#include <memory>

#include "plugin/effect/effect_protocol.h"

class ZAudioPlugin;

// As users read them.
constexpr const char* BrenvikName = "Brenvik";
constexpr const char* BrenvikMaker = "Tarnwell";
constexpr const char* BrenvikFullName = "Tarnwell Brenvik";
constexpr const char* BrenvikVersion = "7.10";

/// The product's effect through the framework's own interface. The library exports it; our own plug-in object uses it
/// like any other host.
extern "C" __attribute__((visibility("default"))) int64_t ZDynamicEqAudioEffectPluginInterface(
    void* effect, int opcode, ZEffectArguments* arguments);

/// The plug-in object that the host interfaces present. Throws when it could not start.
std::unique_ptr<ZAudioPlugin> CreatePluginObject();
