/*
 * Measures how fast a WAV in memory is read, with and without conversion to another rate, and how
 * fast a whole sound is resampled in high quality. Both use ten seconds of generated stereo and
 * report how many times faster than playback they run.
 */
#include <benchmark/benchmark.h>

#include "audio/formats.h"
#include "audio/resample.h"
#include "core/io/memory_stream.h"

namespace {

constexpr int Rate = 44100, Seconds = 10;

/// A stereo WAV of 16 bits.
ZByteBuffer MakeWav() {
  const int32_t rate = Rate, size = Rate * Seconds * 4;
  std::vector<uint8_t> bytes(44 + size);
  // The dashes stand in place of a size that OpenWav doesn't check. Bytes 28 to 33 stay zero, as
  // it doesn't use them either.
  std::memcpy(bytes.data(), "RIFF----WAVEfmt \x10\0\0\0\1\0\2\0", 24);
  std::memcpy(bytes.data() + 24, &rate, 4);
  std::memcpy(bytes.data() + 34, "\x10\0data", 6);
  std::memcpy(bytes.data() + 40, &size, 4);
  for (int i = 0; i < size; i++) bytes[44 + i] = static_cast<uint8_t>(i * i >> 5);
  return ZByteBuffer(std::move(bytes));
}

/// Seconds of sound read in a second, at a rate of choice.
void ReadWav(benchmark::State& state) {
  const ZByteBuffer file = MakeWav();
  std::vector<float> left(4096), right(4096);
  float* const channels[] = {left.data(), right.data()};
  for (auto _ : state) {
    // A reader only moves forward, so each pass opens a new one. At 44100 Hz ResampleReader hands
    // it back unchanged.
    auto reader = ResampleReader(OpenWav(std::make_unique<ZMemoryStream>(file)), static_cast<double>(state.range(0)));
    while (reader->Read(channels, 4096)) benchmark::DoNotOptimize(left.data());
  }
  state.counters["times real time"] =
      benchmark::Counter(double(Seconds) * state.iterations(), benchmark::Counter::kIsRate);
}
BENCHMARK(ReadWav)->Arg(44100)->Arg(48000)->Arg(192000);

void ResampleSinc(benchmark::State& state) {
  auto reader = OpenWav(std::make_unique<ZMemoryStream>(MakeWav()));
  const ZAudioData sound = ReadWhole(*reader);
  for (auto _ : state) {
    // Resample changes its object, and would return at once for one already at 48000 Hz.
    ZAudioData copy = sound;
    copy.Resample(48000, true);
    benchmark::DoNotOptimize(copy.GetChannel(0));
  }
  state.counters["times real time"] =
      benchmark::Counter(double(Seconds) * state.iterations(), benchmark::Counter::kIsRate);
}
BENCHMARK(ResampleSinc);

}  // namespace
