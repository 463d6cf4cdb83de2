#include "audio/audio_data.h"

#include "core/exception.h"

std::array<std::vector<float>, ZAudioData::MaxChannels> ZAudioData::MakeBuffers(int channels) {
  std::array<std::vector<float>, MaxChannels> buffers;
  for (int c = 0; c < channels; c++) buffers[c].resize(2);
  return buffers;
}

void ZAudioData::Clear() {
  buffers = MakeBuffers(channelCount);
  length = 0;
}

void ZAudioData::SetFormat(int channels, int newLength) {
  if (channels < 1 || channels > MaxChannels) throw ZException("Invalid channel count.");
  if (channels != channelCount) buffers = MakeBuffers(channels);
  channelCount = channels;
  SetLength(0);
  SetLength(newLength);
}

void ZAudioData::SetLength(int newLength) {
  newLength = std::max(newLength, 0);
  try {
    for (int c = 0; c < channelCount; c++) {
      buffers[c].resize(size_t(newLength) + 2);
      buffers[c].back() = 0;
    }
  } catch (const std::exception&) {
    Clear();
    throw ZException(Translate("Out of memory."));
  }
  length = newLength;
}

ZAudioData ReadWhole(ZAudioReader& reader) {
  constexpr int Block = 1 << 16;
  const ZAudioFormat& format = reader.GetFormat();
  ZAudioData data;
  data.sampleRate = format.sampleRate;
  data.bitsPerSample = format.bitsPerSample;
  data.wasFloat = format.isFloat;
  data.peakScale = format.peakScale;
  data.SetFormat(format.channelCount, 0);
  // The announced length may be wrong: memory is taken for samples that are there.
  for (int length = 0;;) {
    if (length > INT32_MAX - Block) throw ZException(Translate("Out of memory."));
    data.SetLength(length + Block);
    std::array<float*, ZAudioData::MaxChannels> channels;
    for (int c = 0; c < format.channelCount; c++) channels[c] = data.GetChannel(c) + length;
    const int count = reader.Read(channels.data(), Block);
    length += count;
    if (count == Block) continue;
    data.SetLength(length);
    return data;
  }
}
