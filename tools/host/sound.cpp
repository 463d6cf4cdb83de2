/*
 * Makes, reads, writes and measures sounds, each held whole in memory as one vector of floats per
 * channel, with full scale at 1. MakeSound and ReadWav deliver a sound, and WriteWav stores one as
 * 24-bit whole numbers. The two measurements answer in decibels, with a floor in place of the
 * minus infinity that silence would give.
 */
#include "tools/host/sound.h"

#include <numbers>
#include <random>

#include "audio/formats.h"
#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "dsp/math/real_fft.h"
#include "platform/error_text.h"
#include "platform/file.h"

namespace {

constexpr double Silence = -200;  // dB

[[noreturn]] void ThrowFileError(const std::string& path, const std::string& why) {
  throw ZException(ZString::FromUTF8(path + ": " + why));
}

// Lowest byte first, as WAV files want it: 44100 in two bytes is 0x44, 0xAC.
void AppendNumber(std::vector<uint8_t>& bytes, uint32_t number, int count) {
  for (int i = 0; i < count; i++) bytes.push_back(static_cast<uint8_t>(number >> 8 * i));
}

void AppendText(std::vector<uint8_t>& bytes, std::string_view text) {
  bytes.insert(bytes.end(), text.begin(), text.end());
}

}  // namespace

// The sound has to carry its sample rate already. An unknown name leaves it untouched and answers
// false, upon which Run takes the name as a path.
bool MakeSound(const std::string& name, double seconds, ZSound& sound) {
  constexpr double Amplitude = 0.125;
  constexpr double Tau = 2 * std::numbers::pi;
  std::vector<float> samples(static_cast<size_t>(seconds * sound.sampleRate));
  if (name == "noise") {
    // The fixed seed gives the same noise in every run, so results can be compared.
    std::mt19937 random(1);
    std::normal_distribution<float> noise(0, Amplitude);
    for (float& sample : samples) sample = noise(random);
  } else if (name == "impulse") {
    if (!samples.empty()) samples[0] = Amplitude;
  } else if (name == "sweep") {
    // 20 Hz to 20 kHz, equally long in each octave.
    double octaves = std::log2(1000), phase = 0;
    for (size_t i = 0; i < samples.size(); i++) {
      samples[i] = static_cast<float>(Amplitude * std::sin(phase));
      // Summing the phase keeps the wave unbroken while the frequency moves. Halfway through, the
      // frequency is 20 * sqrt(1000), about 632 Hz.
      phase += Tau * 20 * std::exp2(octaves * i / samples.size()) / sound.sampleRate;
    }
  } else if (name.starts_with("sine:")) {
    double frequency = std::atof(name.c_str() + 5);
    for (size_t i = 0; i < samples.size(); i++)
      samples[i] = static_cast<float>(Amplitude * std::sin(Tau * frequency * i / sound.sampleRate));
  } else {
    return false;
  }
  sound.channels.assign(2, samples);
  return true;
}

ZSound ReadWav(const std::string& path) {
  auto file = std::make_unique<ZStdFileStream>(ZString::FromUTF8(path), ZStdFileStream::Mode::Read);
  auto reader = OpenWav(std::move(file));
  const ZAudioFormat& format = reader->GetFormat();
  ZSound sound{format.sampleRate, {}};
  sound.channels.assign(format.channelCount, std::vector<float>(static_cast<size_t>(format.length)));
  std::vector<float*> channels;
  for (auto& channel : sound.channels) channels.push_back(channel.data());
  reader->Read(channels.data(), sound.Frames());
  return sound;
}

void WriteWav(const std::string& path, const ZSound& sound) {
  constexpr int Width = 3;
  auto channels = static_cast<uint32_t>(sound.channels.size());
  auto rate = static_cast<uint32_t>(sound.sampleRate);
  uint32_t dataSize = sound.Frames() * channels * Width;
  std::vector<uint8_t> file;
  file.reserve(44 + dataSize);
  AppendText(file, "RIFF");
  AppendNumber(file, 36 + dataSize, 4);
  AppendText(file, "WAVEfmt ");
  AppendNumber(file, 16, 4);
  AppendNumber(file, 1, 2);
  AppendNumber(file, channels, 2);
  AppendNumber(file, rate, 4);
  AppendNumber(file, rate * channels * Width, 4);
  AppendNumber(file, channels * Width, 2);
  AppendNumber(file, 8 * Width, 2);
  AppendText(file, "data");
  AppendNumber(file, dataSize, 4);
  for (int frame = 0; frame < sound.Frames(); frame++)
    for (const auto& channel : sound.channels) {
      // Full scale becomes 8388607 and its negative -8388607; louder samples are clipped to these.
      // The casts keep the two's complement, so a result of -1 is written as three bytes of 0xFF.
      double sample = std::clamp<double>(channel[frame], -1, 1) * 8388607;
      AppendNumber(file, static_cast<uint32_t>(static_cast<int32_t>(std::lround(sample))), Width);
    }
  File target;
  if (!target.Open(path, File::Mode::Create) || !target.Write(file.data(), static_cast<int64_t>(file.size())) ||
      !target.Close())
    ThrowFileError(path, LastErrorText());
}

std::vector<ZOctaveLevel> MeasureOctaves(const ZSound& sound) {
  constexpr int Size = 16384;
  vec::RealFFT transform(Size);
  std::vector<double> power(Size / 2);
  std::vector<float> block(Size);
  int blocks = 0;
  // Blocks overlap by half, which makes up for the window's fading ends, and zeros fill those that
  // reach past the end. The count runs over all channels, so the levels are a mean of them.
  for (const auto& channel : sound.channels)
    for (int start = 0; start < sound.Frames(); start += Size / 2, blocks++) {
      for (int i = 0; i < Size; i++) {
        double window = 0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / Size);
        block[i] = start + i < sound.Frames() ? static_cast<float>(window * channel[start + i]) : 0;
      }
      transform.forward(block.data());
      for (int i = 1; i < Size / 2; i++) power[i] += block[2 * i] * block[2 * i] + block[2 * i + 1] * block[2 * i + 1];
    }

  std::vector<ZOctaveLevel> octaves;
  // Stops before an octave whose upper edge passes half the sample rate, which also keeps the bins
  // inside `power`. At 48000 Hz the last centre is 16000 Hz, at 44100 Hz it is 8000 Hz.
  for (double centre = 31.25; centre * std::numbers::sqrt2 < sound.sampleRate / 2; centre *= 2) {
    double sum = 0;
    auto bin = [&](double frequency) { return static_cast<int>(std::lround(frequency * Size / sound.sampleRate)); };
    // The upper bin is left out, as the next octave starts with it. At 48000 Hz the octave around
    // 1000 Hz covers bins 241 to 482.
    for (int i = bin(centre / std::numbers::sqrt2); i < bin(centre * std::numbers::sqrt2); i++) sum += power[i];
    // The window leaves 3/8 of the power; each term stands for two.
    double mean = blocks ? 2 * sum / blocks / Size / Size / 0.375 : 0;
    octaves.push_back({centre, std::max(10 * std::log10(mean), Silence)});
  }
  return octaves;
}

double MeasurePeak(const ZSound& sound) {
  float peak = 0;
  for (const auto& channel : sound.channels)
    for (float sample : channel) peak = std::max(peak, std::abs(sample));
  // A peak of 0.125 gives -18.1 dB, and a sound without samples gives the floor.
  return std::max<double>(20 * std::log10(peak), Silence);
}
