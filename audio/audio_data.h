#pragma once

#include <array>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "audio/audio_reader.h"
#include "core/base/string.h"

/// Audio held in memory: up to 8 channels of equal length. To stream a file block by block, use a ZAudioReader instead.
class ZAudioData {
 public:
  static constexpr int MaxChannels = ZAudioFormat::MaxChannels;

  double sampleRate = 44100;  // Hz
  int bitsPerSample = 16;     // of the file it came from
  bool wasFloat = true;       // likewise
  float peakScale = 0;        // likewise: full scale of our own ZAF format, else 0
  ZString name;               // for whoever shows it; readers of files leave it empty

  /// What others keep with the sound, each under a tag of its own.
  std::map<int, std::shared_ptr<void>> attachments;

  int GetChannelCount() const { return channelCount; }
  /// Samples of each channel.
  int GetLength() const { return length; }
  /// Each channel has one guard sample of 0 before its first and after its last sample.
  float* GetChannel(int channel) { return borrowed[channel] ? borrowed[channel] : buffers[channel].data() + 1; }
  const float* GetChannel(int channel) const { return const_cast<ZAudioData*>(this)->GetChannel(channel); }

  /// Frees the samples.
  void Clear();
  /// All samples are 0 afterwards. Throws for more channels than there can be, and "Out of memory.", after which it is
  /// empty.
  void SetFormat(int channels, int length);
  /// Truncates or zero-pads the channels. Fails like SetFormat.
  void SetLength(int length);
  /// Reserves memory for channels of that length. Fails like SetFormat.
  void Reserve(int length);

  /// Uses samples of somebody else, who keeps them and the guard samples around them. They are never freed, and what
  /// sets a length or another format leaves them as they are. Copies borrow too.
  void Borrow(std::span<float* const> channels, int length);
  /// The same with samples of 16 bits. GetChannel has to wait for TakeOver; all that resamples can read them.
  void Borrow(std::span<const int16_t* const> channels, int length);
  /// Copies borrowed samples into memory of its own. Fails like SetFormat.
  void TakeOver();

  /// Writes the `count` samples of a channel at `position`, `position` + `step` and so on, with cubic interpolation.
  /// All of them must lie between the first sample and the last.
  void ReadResampledChannel(float* target, int count, int channel, double position, double step) const;

  /// Sample-rate conversion to `rate` in Hz; does nothing at that rate already. High quality takes much longer.
  /// Throws when the result would be too long; the sound is unchanged then.
  void Resample(double rate, bool highQuality = false);

 private:
  template <class Change>
  void ChangeBuffers(Change change);
  /// Forgets all samples.
  void Reset(int channels, int length);

  std::array<std::vector<float>, MaxChannels> buffers = MakeBuffers(1);
  std::array<float*, MaxChannels> borrowed{};
  std::array<const int16_t*, MaxChannels> borrowed16{};
  int channelCount = 1;
  int length = 0;

  static std::array<std::vector<float>, MaxChannels> MakeBuffers(int channels);
};

/// Reads all remaining audio of `reader` into memory. Throws the reader's errors.
ZAudioData ReadWhole(ZAudioReader& reader);
