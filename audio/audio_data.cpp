/*
 * Keeps samples in vectors of its own or through pointers to somebody else's floats or 16-bit
 * integers, and collects the whole sound of a reader. What sets a length or reserves memory calls
 * TakeOver first, so that borrowed samples are copied before the vectors change. Reset drops both
 * kinds of samples, and ChangeBuffers turns a failed allocation into an empty sound.
 */
#include "audio/audio_data.h"

#include "core/base/exception.h"
#include "dsp/math/resample.h"
#include "dsp/math/vector_ops.h"

std::array<std::vector<float>, ZAudioData::MaxChannels> ZAudioData::MakeBuffers(int channels) {
  std::array<std::vector<float>, MaxChannels> buffers;
  for (int c = 0; c < channels; c++) buffers[c].resize(2);
  return buffers;
}

void ZAudioData::Reset(int channels, int newLength) {
  // Checked before anything changes, so a bad count leaves the sound as it was.
  if (channels < 1 || channels > MaxChannels) throw ZException("Invalid channel count.");
  buffers = MakeBuffers(channels);
  borrowed = {};
  borrowed16 = {};
  channelCount = channels;
  length = newLength;
}

void ZAudioData::Clear() {
  Reset(channelCount, 0);
}

void ZAudioData::SetFormat(int channels, int newLength) {
  // Reset forgets the pointers, so that TakeOver, called by SetLength, finds nothing to copy;
  // otherwise the two would call each other without end.
  if (channels != channelCount || borrowed[0] || borrowed16[0]) Reset(channels, 0);
  // Shrinking to the two guard samples first makes the growth below fill with zeros; old samples
  // would stay otherwise.
  SetLength(0);
  SetLength(newLength);
}

void ZAudioData::Borrow(std::span<float* const> channels, int newLength) {
  Reset(static_cast<int>(channels.size()), newLength);
  std::ranges::copy(channels, borrowed.begin());
}

void ZAudioData::Borrow(std::span<const int16_t* const> channels, int newLength) {
  Reset(static_cast<int>(channels.size()), newLength);
  std::ranges::copy(channels, borrowed16.begin());
}

void ZAudioData::TakeOver() {
  if (!borrowed[0] && !borrowed16[0]) return;
  // This copy keeps the borrowed pointers, which SetFormat is about to forget.
  const ZAudioData source = *this;
  SetFormat(channelCount, length);
  for (int c = 0; c < channelCount; c++) {
    if (source.borrowed[c]) vec::copy(GetChannel(c), source.borrowed[c], length);
    for (int i = 0; source.borrowed16[c] && i < length; i++) GetChannel(c)[i] = source.borrowed16[c][i] / 32768.0f;
  }
}

void ZAudioData::ReadResampledChannel(float* target, int count, int channel, double position, double step) const {
  // GetChannel would give the two guard samples of the empty buffer here.
  if (borrowed16[channel])
    vec::resampleCubic(target, borrowed16[channel], position, step, count, length - 2);
  else
    vec::resampleCubic(target, GetChannel(channel), position, step, count, length - 2);
}

void ZAudioData::SetLength(int newLength) {
  TakeOver();
  newLength = std::max(newLength, 0);
  ChangeBuffers([&](std::vector<float>& buffer) {
    buffer.resize(size_t(newLength) + 2);
    // After shortening, this place still holds an old sample, but it is the guard now.
    buffer.back() = 0;
  });
  length = newLength;
}

void ZAudioData::Reserve(int newLength) {
  TakeOver();
  ChangeBuffers([&](std::vector<float>& buffer) { buffer.reserve(size_t(newLength) + 2); });
}

template <class Change>
void ZAudioData::ChangeBuffers(Change change) {
  try {
    for (int c = 0; c < channelCount; c++) change(buffers[c]);
  } catch (const std::exception&) {
    // Some channels may have changed already and others not; clearing makes their lengths equal
    // again.
    Clear();
    throw ZException(Translate("Out of memory."));
  }
}

ZAudioData ReadWhole(ZAudioReader& reader) {
  constexpr int64_t Block = 1 << 14, Longest = INT32_MAX - 2 * Block;
  const ZAudioFormat& format = reader.GetFormat();
  ZAudioData data;
  data.sampleRate = format.sampleRate;
  data.bitsPerSample = format.bitsPerSample;
  data.wasFloat = format.isFloat;
  data.peakScale = format.peakScale;
  data.SetFormat(format.channelCount, 0);
  for (int64_t length = 0, room = 0;;) {
    if (length + Block > room) {
      if (length > Longest) throw ZException(Translate("Out of memory."));
      // The announced length may be a lie: it gets room for at most 8 times what has come.
      const int64_t believed = std::min(format.length + Block, 8 * length + (1 << 20));
      // An announced length of 100000 gets room for 116384 at once, since the last, short read
      // also needs a whole block. When more comes than announced, the room about doubles, which
      // keeps copying rare.
      room = std::min(std::max(believed, 2 * length + Block), Longest + Block);
      data.Reserve(static_cast<int>(room));
    }
    data.SetLength(static_cast<int>(length + Block));
    std::array<float*, ZAudioData::MaxChannels> channels;
    // Fetched anew for each block, because growing may have moved the buffers.
    for (int c = 0; c < format.channelCount; c++) channels[c] = data.GetChannel(c) + length;
    const int count = reader.Read(channels.data(), Block);
    length += count;
    if (count == Block) continue;
    data.SetLength(static_cast<int>(length));
    return data;
  }
}
