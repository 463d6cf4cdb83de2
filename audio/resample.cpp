/*
 * Changes the sample rate of a sound, in a stream or in memory, and renders sound into a buffer
 * with gain, balance and an envelope. The streaming reader and RenderAudioData both take their
 * counts from CountBeforeLast, so that they turn silent at the same sample. ZAudioData::Resample
 * goes through RenderAudioData or, for high quality, through a windowed sinc from a table.
 * Throughout, `step` is the distance in source samples between two written ones.
 */
#include "audio/resample.h"

#include <numbers>

#include "core/base/exception.h"
#include "dsp/envelopes/envelope_computer.h"
#include "dsp/math/resample.h"
#include "dsp/math/vector_ops.h"

namespace {

/// The length of a sound whose samples become `step` apart.
int ResampledLength(int64_t length, double step) {
  const double result = std::trunc(static_cast<double>(length) / step);
  // Written as a negated range so that NaN fails too. A length above INT32_MAX would not fit the
  // cast below.
  if (!(result >= 0 && result <= INT32_MAX)) throw ZException(Translate("Out of memory."));
  return static_cast<int>(result);
}

/// How many positions from `position` on lie before the last sample.
int64_t CountBeforeLast(int64_t length, double position, double step) {
  // A position counts only if one more step from it reaches no further than the last sample. Five
  // samples at a step of 2 give 4 / 2 = 2, the positions 0 and 2.
  return std::max<int64_t>(static_cast<int64_t>((static_cast<double>(length) - position - 1) * (1 / step)), 0);
}

/// A low-pass for interpolation: a sinc under a Kaiser window, at 128 points for each sample. One half of it.
const std::vector<double>& GetSincTable() {
  static const std::vector<double> table = [] {
    constexpr int Last = 2462;
    constexpr double Beta = 10.08, Cutoff = 0.8314706885, UnitArea = 1.0000020258;
    std::vector<double> values(Last + 2);
    for (int i = 0; i <= Last; i++) {
      const double x = std::numbers::pi * Cutoff * i / 128, from = double(i) / Last;
      values[i] = UnitArea * Cutoff * (i ? std::sin(x) / x : 1) *
                  std::cyl_bessel_i(0.0, Beta * std::sqrt(1 - from * from)) / std::cyl_bessel_i(0.0, Beta);
    }
    return values;
  }();
  return table;
}

constexpr int SincReach = 18;  // samples on each side

/// The value `fraction` of a sample behind `centre`.
float InterpolateSample(const float* centre, double fraction) {
  const double* table = GetSincTable().data();
  double sum = 0;
  // Walks away from the position, one sample and 128 table entries at a time. At a fraction of
  // 0.25 the left side starts at entry 32 and the right one at 96. The highest entry read is 127 +
  // 18 * 128 + 1 = 2432, within the table's 2464.
  auto add = [&](const float* sample, int direction, int count, double phase) {
    const int index = static_cast<int>(phase);
    const double part = phase - index;
    for (const double* h = table + index; count > 0; count--, sample += direction, h += 128)
      sum += *sample * (h[0] * (1 - part) + h[1] * part);
  };
  add(centre, -1, SincReach + 1, 128 * fraction);
  add(centre + 1, 1, SincReach, 128 - 128 * fraction);
  return static_cast<float>(sum);
}

void ResampleSinc(float* target, int targetLength, const float* source, int length, double step) {
  double x = 0;
  for (int i = 0; i < targetLength && x < length; i++, x += step) {
    const int index = static_cast<int>(x);
    const float* centre = source + index;
    float edge[2 * SincReach + 1] = {};
    // Near an end, the 37 samples that the interpolation reads would reach outside the source, so
    // they are copied between zeros. At index 3, source[0] goes to edge[15], which puts source[3]
    // in the centre at edge[18].
    if (index < SincReach || index + SincReach >= length) {
      const int from = std::max(index - SincReach, 0), to = std::min(index + SincReach, length - 1);
      vec::copy(edge + from - index + SincReach, source + from, to - from + 1);
      centre = edge + SincReach;
    }
    target[i] = InterpolateSample(centre, x - index);
  }
}

/// Holds the part of the source around the position, with the sample before it in front.
class ResamplingReader final : public ZAudioReader {
 public:
  ResamplingReader(std::unique_ptr<ZAudioReader> reader, double rate)
      : source(std::move(reader)), step(source->GetFormat().sampleRate / rate) {
    format = source->GetFormat();
    format.sampleRate = rate;
    format.length = ResampledLength(format.length, step);
    for (int c = 0; c < format.channelCount; c++) window[c].resize(size_t(step) * 2 + 8192);
  }

  int Read(float* const* channels, int count) override {
    int done = 0;
    while (done < count) {
      int part = static_cast<int>(std::clamp<double>(CountReady(), 0, count - done));
      if (part > 0) {
        // The window's second entry is position 0; counted from there, held - 4 is the last index
        // with two more held samples behind it.
        for (int c = 0; c < format.channelCount; c++)
          vec::resampleCubic(channels[c] + done, window[c].data() + 1, position, step, part, held - 4);
        position += part * step;
      } else if (!atEnd) {
        Refill();
      } else {
        // The curve ends before the full length does: 5 samples at a step of 0.5 give 8 on the
        // curve and 2 of silence, 10 in all.
        part = static_cast<int>(std::min<int64_t>(count - done, ResampledLength(sourceLength, step) - written));
        if (part < 1) break;
        for (int c = 0; c < format.channelCount; c++) vec::zero(channels[c] + done, part);
      }
      written += part;
      done += part;
    }
    return done;
  }

 private:
  /// Samples that can be written now. While the end isn't known, one more step must lie within the source, which is
  /// what tells those on the curve from the silence behind them.
  double CountReady() const {
    if (atEnd) return static_cast<double>(CountBeforeLast(sourceLength, 0, step) - written);
    // The last position written plus 2, or plus a longer step, must not pass held - 2, the index
    // of the newest sample. With 102 held, a step of 1 and position 0, that makes 99.
    return std::floor((held - 2 - std::max(step, 2.0) - position) / step) + 1;
  }

  void Refill() {
    // Keeps at least one sample. A long step may carry the position beyond the window; the rest of
    // the distance is then passed in later refills.
    const int passed = std::min(static_cast<int>(position), held - 1);
    held -= passed;
    position -= passed;
    // Leaves one place free for the zero that goes behind the last source sample.
    const int room = static_cast<int>(window[0].size()) - held - 1;
    std::array<float*, ZAudioFormat::MaxChannels> to;
    for (int c = 0; c < format.channelCount; c++) {
      vec::move(window[c].data(), window[c].data() + passed, held);
      to[c] = window[c].data() + held;
    }
    const int count = source->Read(to.data(), room);
    sourceLength += count;
    held += count;
    if (count == room) return;
    atEnd = true;
    for (int c = 0; c < format.channelCount; c++) window[c][held] = 0;
    held++;
  }

  std::unique_ptr<ZAudioReader> source;
  // Must stay declared after `source`, whose format the constructor reads to set it.
  double step;
  std::array<std::vector<float>, ZAudioFormat::MaxChannels> window;
  int held = 1;         // samples in the window; the first is the one before the source
  double position = 0;  // of the next sample, counted from the window's second one
  int64_t sourceLength = 0, written = 0;
  bool atEnd = false;
};

}  // namespace

std::unique_ptr<ZAudioReader> ResampleReader(std::unique_ptr<ZAudioReader> source, double rate) {
  if (source->GetFormat().sampleRate == rate) return source;
  return std::make_unique<ResamplingReader>(std::move(source), rate);
}

double RenderAudioData(ZAudioData& target, int offset, int count, const ZAudioData& source, double position,
                       double step, const ZRenderSettings& settings) {
  constexpr int Block = 256;
  const int targetChannels = target.GetChannelCount(), sourceChannels = source.GetChannelCount();
  auto silence = [&](int from, int length) {
    for (int c = 0; c < targetChannels; c++) vec::zero(target.GetChannel(c) + from, length);
  };
  if (position < 0) {
    // Compared as doubles, since a start far before the source could exceed an int. From -2.5 at a
    // step of 1, 3 samples are silent and reading starts at 0.5.
    const int lead = static_cast<int>(std::min<double>(std::ceil(-position * (1 / step)), count));
    silence(offset, lead);
    count -= lead;
    if (count < 1) return position;
    offset += lead;
    position = std::max(position + lead * step, 0.0);
  }
  const int ready = static_cast<int>(std::min<int64_t>(CountBeforeLast(source.GetLength(), position, step), count));
  silence(offset + ready, count - ready);

  const float gain = settings.gain, balance = settings.balance;
  const bool balanced = std::abs(balance) >= 1e-20f && targetChannels == 2;
  // Moves a share of one side to the other: at gain 1 and balance -0.25, the left gets a quarter
  // of the right, which keeps three quarters.
  const vec::Matrix2 matrix = balance < 0 ? vec::Matrix2{gain, -gain * balance, 0, gain * (1 + balance)}
                                          : vec::Matrix2{gain * (1 - balance), 0, gain * balance, gain};
  float envelope[Block];
  for (int done = 0; done < ready; done += Block) {
    const int n = std::min(ready - done, Block);
    if (settings.envelope) {
      settings.envelope->SeekBack(position);
      settings.envelope->Render(envelope, position, 1, n);
    }
    float* to[ZAudioData::MaxChannels];
    for (int c = 0; c < targetChannels; c++) {
      to[c] = target.GetChannel(c) + offset + done;
      source.ReadResampledChannel(to[c], n, c % sourceChannels, position, step);
      // The matrix below brings in gain and envelope itself, once both channels have been read.
      if (balanced) continue;
      if (gain != 1) vec::scale(to[c], gain, n);
      if (settings.envelope) vec::multiply(to[c], envelope, n);
    }
    if (balanced) vec::stereoMatrix(to[0], to[1], to[0], to[1], matrix, n, settings.envelope ? envelope : nullptr);
    position += n * step;
  }
  return position;
}

void ZAudioData::Resample(double rate, bool highQuality) {
  if (rate == sampleRate) return;
  const double step = sampleRate / rate;
  // Rendered into a separate object, because both paths read the old samples up to the end.
  ZAudioData result;
  result.SetFormat(channelCount, ResampledLength(length, step));
  if (highQuality) {
    TakeOver();
    for (int c = 0; c < channelCount; c++)
      ResampleSinc(result.GetChannel(c), result.length, GetChannel(c), length, step);
  } else {
    RenderAudioData(result, 0, result.length, *this, 0, step);
  }
  buffers = std::move(result.buffers);
  borrowed = {};
  borrowed16 = {};
  length = result.length;
  sampleRate = rate;
}
