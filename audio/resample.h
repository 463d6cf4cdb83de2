#pragma once

#include <memory>

#include "audio/audio_data.h"

class ZEnvelopeComputer;

/// Wraps a reader in a streaming sample-rate converter that gives the same samples as ZAudioData::Resample. `rate` is
/// in Hz. Returns the source itself when it already has that rate.
std::unique_ptr<ZAudioReader> ResampleReader(std::unique_ptr<ZAudioReader> source, double rate);

struct ZRenderSettings {
  float gain = 1;
  float balance = 0;                      // -1: the right input on the left alone, 1: the left input on the right alone
  ZEnvelopeComputer* envelope = nullptr;  // a gain for each sample written; x counts samples from the source position
};

/// Writes `count` samples from `offset` on into every channel of the target, which must have room for them. They are
/// read from the source at `position`, `position` + `step` and so on, with cubic interpolation. Before the source's
/// start and from its last sample on there is silence. Mono goes to both sides of a stereo target; otherwise missing
/// channels repeat the source's from the first on. Allocates nothing. Returns the position after the last sample taken
/// from the source.
double RenderAudioData(ZAudioData& target, int offset, int count, const ZAudioData& source, double position,
                       double step, const ZRenderSettings& settings = {});
