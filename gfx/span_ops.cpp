// Most operations treat the bytes of a pixel alike. Their rule is written once, for one byte in 16 bits, and runs over
// all bytes of a batch of pixels, which the compiler turns into vector instructions; the alphas are then put back. Rows
// shorter than a batch, and operations that look at a pixel as a whole, go pixel by pixel. The bytes are the same.

#include "gfx/span_ops.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

/// Weights that add up to 255 and a shift by 8: a full weight ends one below `x`, a weight of 0 one below `y`.
constexpr uint16_t Mix(uint16_t x, uint16_t y, uint16_t weight) {
  return static_cast<uint16_t>(x * weight + y * (255 - weight)) >> 8;
}

constexpr uint8_t ToByte(int value) {
  return static_cast<uint8_t>(std::clamp(value, 0, 255));
}

// Rules for one byte: `d` is the pixel's, `c` the colour's, `w` the weight.

struct Alphablend {
  static uint16_t Byte(uint16_t d, uint16_t c, uint16_t w) { return Mix(c, d, w); }
};
struct Modulate {
  static uint16_t Byte(uint16_t d, uint16_t c, uint16_t w) {
    return Mix(static_cast<uint16_t>((d + 1) * c) >> 8, d, w);
  }
};
struct Invert {
  static uint16_t Byte(uint16_t d, uint16_t, uint16_t w) { return Mix(255 - d, d, w); }
};
struct Add {
  static uint16_t Byte(uint16_t d, uint16_t c, uint16_t w) {
    return std::min<uint16_t>(d + (static_cast<uint16_t>((c + 1) * w) >> 8), 255);
  }
};
struct Subtract {
  static uint16_t Byte(uint16_t d, uint16_t c, uint16_t w) {
    return d - std::min<uint16_t>(d, static_cast<uint16_t>((c + 1) * w) >> 8);
  }
};
struct Difference {
  static uint16_t Byte(uint16_t d, uint16_t c, uint16_t w) { return Mix(std::max(c, d) - d, d, w); }
};
struct AddAndOverflow {
  static uint16_t Byte(uint16_t d, uint16_t c, uint16_t) { return d + c; }
};
/// What pictures do under Alphablend: exact, so that transparent pixels leave the ground as it is.
struct Over {
  static uint16_t Byte(uint16_t d, uint16_t c, uint16_t w) { return DivideBy255(c * w + d * (255 - w)); }
  /// To the nearest, for up to 255 x 255.
  static uint16_t DivideBy255(uint16_t value) {
    value += 128;
    return static_cast<uint16_t>(value + (value >> 8)) >> 8;
  }
};

// Rules for whole pixels.

template <class Channel>
ZColor EachChannel(ZColor d, ZColor c, Channel&& channel) {
  return ZColor(ToByte(channel(d.red, c.red)), ToByte(channel(d.green, c.green)), ToByte(channel(d.blue, c.blue)),
                d.alpha);
}

struct Copy {
  static ZColor Pixel(ZColor, ZColor c, int w) { return {c.red, c.green, c.blue, static_cast<uint8_t>(w)}; }
};
struct Overlay {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    if (d.alpha == 0) return Copy::Pixel(d, c, w);
    ZColor result = EachChannel(d, c, [w](int d, int c) { return Mix(c, d, w); });
    result.alpha = ToByte(d.alpha + w);
    return result;
  }
};
/// The hue of the colour, with the saturation and the value of the pixel.
struct Hue {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    ZColorHSV hsv = ToHSV(d);
    hsv.hue = ToHSV(c).hue;
    return EachChannel(d, FromHSV(hsv), [w](int d, int t) { return Mix(t, d, w); });
  }
};

int GetBrightness(ZColor color) {
  return std::max({color.red, color.green, color.blue});
}

/// Keeps the ratios between the channels. Black becomes grey.
ZColor WithBrightness(ZColor d, int brightness) {
  const int old = GetBrightness(d);
  return EachChannel(d, d, [=](int d, int) { return old ? d * brightness / old : brightness; });
}

struct Lighten {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    return WithBrightness(d, std::min(GetBrightness(d) + ((GetBrightness(c) + 1) * w >> 8), 255));
  }
};
struct Darken {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    return WithBrightness(d, std::max(GetBrightness(d) - ((256 - GetBrightness(c)) * w >> 8), 0));
  }
};
struct IncContrast {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    return EachChannel(d, c, [w](int d, int c) { return Mix(ToByte((d - 127) * (4335 - 16 * c) / 255 + 127), d, w); });
  }
};
struct DecContrast {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    return EachChannel(d, c, [w](int d, int c) { return Mix(ToByte((d - 127) * c / 255 + 127), d, w); });
  }
};
struct LightenByContrast {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    return EachChannel(d, c, [w](int d, int c) {
      const int strength = (c + 1) * w >> 8;
      return strength < 255 ? d * 255 / (255 - strength) : 255;
    });
  }
};
struct DarkenByContrast {
  static ZColor Pixel(ZColor d, ZColor c, int w) {
    return EachChannel(d, c, [w](int d, int c) {
      const int strength = (256 - c) * w >> 8;
      return strength < 255 ? (d - strength) * 255 / (255 - strength) : 0;
    });
  }
};

template <class Rule>
concept ByteRule = requires {
  Rule::Byte(0, 0, 0);
};

constexpr int Batch = 16;
using BatchBytes = std::array<uint8_t, 4 * Batch>;

template <class Rule>
ZColor Blend(ZColor d, ZColor c, int w) {
  if constexpr (ByteRule<Rule>) {
    const auto byte = [w](int d, int c) { return static_cast<uint8_t>(Rule::Byte(d, c, w)); };
    return {byte(d.red, c.red), byte(d.green, c.green), byte(d.blue, c.blue), d.alpha};
  } else {
    return Rule::Pixel(d, c, w);
  }
}

/// One batch of pixels, with a colour for every byte. weigh(i) is the weight of byte `i`.
template <class Rule, bool keepAlpha, class Weigh>
void BlendBatch(ZColor* to, const BatchBytes& colors, Weigh&& weigh) {
  static constexpr auto Kept = [] {
    BatchBytes mask{};
    for (size_t i = 3; i < mask.size(); i += 4) mask[i] = keepAlpha ? 255 : 0;
    return mask;
  }();
  BatchBytes bytes;
  std::memcpy(bytes.data(), to, sizeof(bytes));
  for (size_t i = 0; i < bytes.size(); ++i) {
    const auto blended = static_cast<uint8_t>(Rule::Byte(bytes[i], colors[i], weigh(i)));
    bytes[i] = (blended & ~Kept[i]) | (bytes[i] & Kept[i]);
  }
  std::memcpy(static_cast<void*>(to), bytes.data(), sizeof(bytes));
}

template <class Rule>
void Fill(ZColor* to, int count, ZColor color, int weight) {
  if constexpr (ByteRule<Rule>) {
    if (count >= Batch) {
      BatchBytes colors;
      for (int i = 0; i < Batch; ++i) std::memcpy(&colors[4 * i], &color, 4);
      const auto weigh = [weight = static_cast<uint8_t>(weight)](size_t) { return weight; };
      for (; count >= Batch; count -= Batch, to += Batch) BlendBatch<Rule, true>(to, colors, weigh);
    }
  }
  for (; count > 0; --count, ++to) *to = Blend<Rule>(*to, color, weight);
}

template <class Rule>
void Cover(ZColor* to, const uint8_t* coverage, int count, ZColor color) {
  for (int i = 0; i < count; ++i)
    if (coverage[i]) to[i] = Blend<Rule>(to[i], color, GetWeight(color.alpha, coverage[i]));
}

/// Draws as many pixels as make whole batches and answers how many. `weigh` turns an alpha into a weight.
template <class Rule, bool keepAlpha, class Weigh>
int ImageBatches(ZColor* to, const ZColor* from, int count, Weigh&& weigh) {
  int done = 0;
  for (; done + Batch <= count; done += Batch) {
    std::array<uint32_t, Batch> pixels, repeated;
    std::memcpy(pixels.data(), from + done, sizeof(pixels));
    for (int i = 0; i < Batch; ++i) {
      repeated[i] = pixels[i] >> 24;
      repeated[i] |= repeated[i] << 8;
      repeated[i] |= repeated[i] << 16;
      if (!keepAlpha) pixels[i] |= 0xFF000000;  // the alphas are blended towards full
    }
    BatchBytes colors, alphas;
    std::memcpy(colors.data(), pixels.data(), sizeof(colors));
    std::memcpy(alphas.data(), repeated.data(), sizeof(alphas));
    BlendBatch<Rule, keepAlpha>(to + done, colors, [&](size_t i) { return weigh(alphas[i]); });
  }
  return done;
}

template <class Rule>
void Image(ZColor* to, const ZColor* from, int count, int drawingAlpha) {
  int i = 0;
  if constexpr (ByteRule<Rule>)
    i = ImageBatches<Rule, true>(to, from, count, [drawingAlpha](uint16_t alpha) {
      return static_cast<uint16_t>(static_cast<uint16_t>((alpha + 1) * drawingAlpha) >> 8);
    });
  for (; i < count; ++i) to[i] = Blend<Rule>(to[i], from[i], GetWeight(from[i].alpha, drawingAlpha));
}

bool HaveSameAlpha(const ZColor* pixels, int count) {
  if (pixels[0].alpha != pixels[count - 1].alpha) return false;
  uint32_t difference = 0;
  for (int i = 0; i < count; ++i) difference |= std::bit_cast<uint32_t>(pixels[i]) ^ std::bit_cast<uint32_t>(pixels[0]);
  return difference >> 24 == 0;
}

template <class Weigh>
void ImageOver(ZColor* to, const ZColor* from, int count, Weigh&& weigh) {
  constexpr int Piece = 4 * Batch;
  for (int length; count > 0; count -= length, to += length, from += length) {
    length = std::min(count, Piece);
    // Most pictures are empty or opaque in most places.
    const int first = weigh(from->alpha);
    if ((first == 0 || first == 255) && HaveSameAlpha(from, length)) {
      if (first) std::copy_n(from, length, to);
      continue;
    }
    for (int i = ImageBatches<Over, false>(to, from, length, weigh); i < length; ++i) {
      const int weight = weigh(from[i].alpha);
      to[i] = Blend<Over>(to[i], from[i], weight);
      to[i].alpha = static_cast<uint8_t>(Over::Byte(to[i].alpha, 255, weight));
    }
  }
}

void ImageOver(ZColor* to, const ZColor* from, int count, int drawingAlpha) {
  if (drawingAlpha == 255)
    ImageOver(to, from, count, [](uint16_t alpha) { return alpha; });
  else
    ImageOver(to, from, count, [drawingAlpha](uint16_t alpha) { return Over::DivideBy255(alpha * drawingAlpha); });
}

template <class Rule>
constexpr SpanOps OpsOf = {Fill<Rule>, Cover<Rule>, Image<Rule>};

/// In the order of ZColorOp, from Alphablend on.
constexpr SpanOps Ops[] = {
    {Fill<Alphablend>, Cover<Alphablend>, ImageOver},
    OpsOf<Modulate>,
    OpsOf<Copy>,
    OpsOf<Overlay>,
    OpsOf<Hue>,
    OpsOf<Invert>,
    OpsOf<Add>,
    OpsOf<Subtract>,
    OpsOf<Lighten>,
    OpsOf<Darken>,
    OpsOf<Difference>,
    OpsOf<IncContrast>,
    OpsOf<DecContrast>,
    OpsOf<LightenByContrast>,
    OpsOf<DarkenByContrast>,
    OpsOf<AddAndOverflow>,
};
static_assert(std::size(Ops) == static_cast<size_t>(ZColorOp::AddAndOverflow));

}  // namespace

const SpanOps* GetSpanOps(ZColorOp op) {
  const auto index = static_cast<unsigned>(op) - 1;  // None wraps around
  return index < std::size(Ops) ? &Ops[index] : nullptr;
}
