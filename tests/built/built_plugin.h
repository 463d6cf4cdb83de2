/*
 * Finds the built plug-in beside the test program and gives the tests buffers in the form that
 * hosts use. Channels owns its samples and keeps a pointer to each channel, ready for a process
 * call. Tests fill it with noise, pass it on whole or from a later frame, then measure power or
 * look for NaN and infinity.
 */
#pragma once

#include <cmath>
#include <filesystem>
#include <random>

#include "platform/library.h"
#include "tests/support/own_folders.h"
#include "tools/host/vst2_plugin.h"
#include "tools/host/vst3_plugin.h"

/// The built plug-in lies beside the tests' program.
inline std::string BuiltPlugin(const char* name) {
  return std::filesystem::path(GetModulePath()).parent_path() / name;
}
inline std::string BuiltLibrary() {
  return BuiltPlugin("Brenvik.so");
}
inline std::string BuiltBundle() {
  return BuiltPlugin("Brenvik.vst3");
}

/// Channels of one length, with the pointers that hosts hand over.
struct Channels {
  Channels(int count, int frames, float value = 0) : samples(count, std::vector<float>(frames, value)) {
    for (auto& channel : samples) pointers.push_back(channel.data());
  }
  // The pointers of a copy would still lead into the samples of the original.
  Channels(const Channels&) = delete;

  // One generator runs through all channels, so they differ, but the same seed repeats the same
  // noise.
  void FillWithNoise(int seed = 1) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<float> noise(-0.5f, 0.5f);
    for (auto& channel : samples)
      for (float& sample : channel) sample = noise(random);
  }
  std::vector<float*> From(int frame) const {
    std::vector<float*> moved = pointers;
    for (float*& pointer : moved) pointer += frame;
    return moved;
  }
  // The mean square from frame `from` on, which has to lie before the end.
  double Power(int channel, int from = 0) const {
    double sum = 0;
    for (size_t i = from; i < samples[channel].size(); i++) sum += samples[channel][i] * samples[channel][i];
    return sum / (samples[channel].size() - from);
  }
  bool IsFinite() const {
    for (auto& channel : samples)
      for (float sample : channel)
        if (!std::isfinite(sample)) return false;
    return true;
  }

  std::vector<std::vector<float>> samples;
  std::vector<float*> pointers;
};
