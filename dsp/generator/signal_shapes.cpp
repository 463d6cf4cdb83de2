/*
 * Computes tables of single wave periods and of step curves, and hands them out by number. Two
 * constexpr tables pair each name with the function that makes its samples, and a row's position
 * is its number. The first request for a table runs all of these functions at once through
 * ShapeTables; later requests only clamp the number and return a reference into the same tables.
 * Names come straight from the constexpr rows, so asking for one computes nothing.
 */
#include "dsp/generator/signal_shapes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "core/base/never_destroyed.h"
#include "dsp/generator/shape_position.h"

namespace {

using std::numbers::pi;

constexpr int Size = std::tuple_size_v<ZSignalShape>, StepSize = std::tuple_size_v<ZStepShape>;

/// The first quarter of the period from 0 to 1; the others mirror it.
template <auto quarter>
void FromQuarter(ZSignalShape& shape) {
  // The loop includes Size / 4, so that the peak, sample 2048, gets quarter(1). With i = 1 it
  // writes samples 1 and 4095, and their negatives to 4097 and 8191.
  for (int i = 0; i <= Size / 4; i++) {
    const auto value = static_cast<float>(quarter(i / (Size / 4.0)));
    shape[i] = shape[Size / 2 - i] = value;
    // For i = 0 the last index would be Size, one past the end.
    if (i > 0) shape[Size / 2 + i] = shape[Size - i] = -value;
  }
}

/// `function` is given the angle, 0 to 2 pi.
template <auto function>
void FromAngle(ZSignalShape& shape) {
  // Sample Size would have the angle 2 pi, which is the first sample of the next period, so it is
  // left out.
  for (int n = 0; n < Size; n++) shape[n] = static_cast<float>(function(2 * pi * n / Size));
}

/// `function` is given the sample's number.
template <auto function>
void FromSample(ZSignalShape& shape) {
  for (int n = 0; n < Size; n++) shape[n] = static_cast<float>(function(n));
}

double QuarterSine(double x) {
  return std::sin(pi * x / 2);
}

// The amplitudes add up to 0.9, so the 0.07 that FillMoreHarmonics adds can't push the sum beyond
// 1.
constexpr auto FillHarmonics =
    FromAngle<[](double a) { return 0.5 * std::sin(a) + 0.3 * std::sin(2 * a) + 0.1 * std::sin(4 * a); }>;

void FillMoreHarmonics(ZSignalShape& shape) {
  ZSignalShape harmonics;
  FillHarmonics(harmonics);
  // This assigns every sample, so it has to come before the harmonics are added.
  FromAngle<[](double a) { return 0.05 * std::sin(8 * a) + 0.02 * std::sin(16 * a); }>(shape);
  for (int n = 0; n < Size; n++) shape[n] += harmonics[n];
}

/// Does not close by itself: the ends are faded.
void FillDisharmonics(ZSignalShape& shape) {
  // At 2 pi the term with 1.1 is already a tenth of a turn into its next period. The amplitudes
  // add up to 1.
  FromAngle<[](double a) {
    return 0.3 * std::sin(a) + 0.2 * (std::sin(1.1 * a) + std::sin(1.2 * a) + std::sin(1.3 * a)) +
           0.1 * std::sin(1.4 * a);
  }>(shape);
  // The factor is 0 at both ends, so the wave meets itself there, and exactly 1 at j = 1023, where
  // the unfaded middle begins.
  for (int j = 0; j < 1024; j++) {
    const auto fade = static_cast<float>(j / 1023.0);
    shape[j] *= fade;
    shape[Size - 1 - j] *= fade;
  }
}

void FillRectangle(ZSignalShape& shape) {
  std::fill_n(shape.begin(), Size / 2, 1.0f);
  std::fill_n(shape.begin() + Size / 2, Size / 2, -1.0f);
  // Overwrites the ends of both halves with ramps. The fall from 1 to -1 takes samples 4080 to
  // 4111.
  for (int j = 0; j < 16; j++) {
    const auto edge = static_cast<float>(j / 15.0);
    shape[j] = shape[Size / 2 - 1 - j] = edge;
    shape[Size / 2 + j] = shape[Size - 1 - j] = -edge;
  }
}

void FillNoise(ZSignalShape& shape) {
  // The fixed start gives the same noise in each process. The unsigned state wraps around by
  // design of the language.
  uint32_t state = 0;
  for (float& sample : shape) {
    state = state * 214013 + 2531011;
    // Fifteen bits, 0 to 32767, are spread over -1 to 1. The first state, 2531011, gives 38 and so
    // about -0.998.
    sample = static_cast<float>((state >> 16 & 0x7FFF) * (2 / 32767.0) - 1);
  }
}

double Mess(int n) {
  // Depends on the sample's number alone. For n = 0 the remainder is 39906, which becomes
  // -0.920188; the highest, 999999, becomes 0.999998.
  return (static_cast<uint32_t>(n) * 0x4246859Au ^ 0xCCDD1122u) % 1000000 * 0.000002 - 1;
}

using Shape = ZSignalGeneratorShape;
// Each fill has to write all samples, since it gets a table that was not initialized. Even powers
// still go below zero, because FromQuarter negates the second half.
constexpr struct {
  Shape shape;
  const char* name;  // in files and menus
  void (*fill)(ZSignalShape&);
} Shapes[] = {
    {Shape::Exponential, "Exponencial", FromQuarter<[](double x) { return std::pow(x, 4); }>},
    {Shape::Triangle, "Triangle", FromQuarter<[](double x) { return x; }>},
    {Shape::SinePower8, "Sine power 8", FromQuarter<[](double x) { return std::pow(QuarterSine(x), 8); }>},
    {Shape::SinePower4, "Sine power 4", FromQuarter<[](double x) { return std::pow(QuarterSine(x), 4); }>},
    {Shape::SineSquare, "Sine square", FromQuarter<[](double x) { return std::pow(QuarterSine(x), 2); }>},
    {Shape::Sine, "Sine", FromQuarter<QuarterSine>},
    {Shape::Harmonics, "Harmonics", FillHarmonics},
    {Shape::MoreHarmonics, "More harmonics", FillMoreHarmonics},
    {Shape::Disharmonics, "Disharmonics", FillDisharmonics},
    {Shape::SineSquareRoot, "Sine square root", FromQuarter<[](double x) { return std::sqrt(QuarterSine(x)); }>},
    {Shape::Sine4Root, "Sine 4-root", FromQuarter<[](double x) { return std::pow(QuarterSine(x), 0.2); }>},
    {Shape::Rectangle, "Rectangle", FillRectangle},
    {Shape::Saw, "Saw", FromSample<[](int n) { return 1 - n / 8192.0; }>},
    {Shape::FullSaw, "Full saw", FromSample<[](int n) { return 1 - n / 4096.0; }>},
    {Shape::Noise, "Noise", FillNoise},
    {Shape::Mess, "Mess", FromSample<Mess>},
};
static_assert(std::size(Shapes) == SignalShapeCount);
// GetSignalShape and NamesOf use the enum's value as the row number, so a row out of order must
// not compile.
static_assert([] {
  for (int i = 0; i < SignalShapeCount; i++)
    if (static_cast<int>(Shapes[i].shape) != i) return false;
  return true;
}());

/// One to four rises in a step, each higher than the last.
template <int rises, double exponent>
double Wobble(double u) {
  // A single rise does without the remainder, which would be 0 at u = 1 where the rise has to
  // reach 1. With two rises and Slow, u = 0.75 is halfway up the second: 0.5 to the power of 1.6,
  // times 0.95, is 0.313.
  return rises == 1 ? std::pow(u, exponent) : std::pow(std::fmod(rises * u, 1.0), exponent) * (0.8 + 0.2 * u);
}

// Each is the inverse of the other. At u = 0.1 Slow has reached 0.025 and Fast 0.24.
constexpr double Slow = 1.6, Fast = 0.625;  // exponents: how a rise begins

double SmoothStep(double u) {
  return std::pow(0.5 + 0.5 * std::sin(pi * u), 8);
}

/// `function` is given the place in the step, 0 to 1. A type that is mirrored runs through it backwards.
constexpr struct {
  const char* name;
  double (*function)(double u);
  bool mirrored = false;
} Steps[] = {
    {"Default", [](double) { return 1.0; }},
    {"Linear up", [](double u) { return u; }},
    {"Linear down", [](double u) { return u; }, true},
    {"Sqr up", [](double u) { return u * u; }},
    {"Sqr down", [](double u) { return u * u; }, true},
    {"4th up", [](double u) { return std::pow(u, 4); }},
    {"4th down", [](double u) { return std::pow(u, 4); }, true},
    {"SqrRoot up", [](double u) { return std::sqrt(u); }},
    {"SqrRoot down", [](double u) { return std::sqrt(u); }, true},
    {"1/4th up", [](double u) { return std::pow(u, 0.25); }},
    {"1/4th down", [](double u) { return std::pow(u, 0.25); }, true},
    {"Sine up", [](double u) { return 0.5 - 0.5 * std::cos(pi * u); }},
    {"Sine down", [](double u) { return 0.5 - 0.5 * std::cos(pi * u); }, true},
    {"Step left smooth", SmoothStep},
    {"Step right smooth", SmoothStep, true},
    {"Step left", [](double u) { return u < 0.5 ? 0.0 : 1.0; }},
    {"Step right", [](double u) { return u < 0.5 ? 0.0 : 1.0; }, true},
    {"Saw", [](double u) { return 1 - std::abs(2 * u - 1); }},
    {"Saw down", [](double u) { return std::abs(2 * u - 1); }},
    {"Sine saw", [](double u) { return 0.5 - 0.5 * std::cos(2 * pi * u); }},
    {"Sine saw down", [](double u) { return 0.5 + 0.5 * std::cos(2 * pi * u); }},
    {"Wobble 1", Wobble<1, Slow>},
    {"Wobble 2", Wobble<2, Slow>},
    {"Wobble 3", Wobble<3, Slow>},
    {"Wobble 4", Wobble<4, Slow>},
    {"Wobble 1", Wobble<1, Fast>},
    {"Wobble 2", Wobble<2, Fast>},
    {"Wobble 3", Wobble<3, Fast>},
    {"Wobble 4", Wobble<4, Fast>},
    {"Wobble 1 mirror", Wobble<1, Slow>, true},
    {"Wobble 2 mirror", Wobble<2, Slow>, true},
    {"Wobble 3 mirror", Wobble<3, Slow>, true},
    {"Wobble 4 mirror", Wobble<4, Slow>, true},
    {"Wobble 1 mirror", Wobble<1, Fast>, true},
    {"Wobble 2 mirror", Wobble<2, Fast>, true},
    {"Wobble 3 mirror", Wobble<3, Fast>, true},
    {"Wobble 4 mirror", Wobble<4, Fast>, true},
};
// Only the number of rows is checked here, so inserting one renumbers all that follow. The wobble
// names occur twice, for Slow and for Fast, and don't identify a type.
static_assert(std::size(Steps) == StepShapeCount);

struct ShapeTables {
  std::array<ZSignalShape, SignalShapeCount> shapes;
  std::array<ZStepShape, StepShapeCount> steps;

  ShapeTables() {
    for (int i = 0; i < SignalShapeCount; i++) Shapes[i].fill(shapes[i]);
    for (int type = 0; type < StepShapeCount; type++) {
      const auto& row = Steps[type];
      ZStepShape& step = steps[type];
      // Unlike a period, a step includes its end: the divisor 1023 gives the last sample u = 1.
      for (int j = 0; j < StepSize; j++) step[j] = static_cast<float>(row.function(j / (StepSize - 1.0)));
      if (row.mirrored) std::ranges::reverse(step);
    }
  }
};

const ShapeTables& GetTables() {
  // The language lets one thread initialize a local static while others wait, so the tables need
  // no lock.
  static NeverDestroyed<ShapeTables> tables;
  return *tables;
}

int HeldTo(int index, int count) {
  return std::clamp(index, 0, count - 1);
}

}  // namespace

const ZEnumNames& NamesOf(ZSignalGeneratorShape) {
  // Static, because a template argument such as that of EnumTable can't refer to an automatic
  // variable.
  static constexpr auto names = [] {
    std::array<const char*, SignalShapeCount> result{};
    for (int i = 0; i < SignalShapeCount; i++) result[i] = Shapes[i].name;
    return result;
  }();
  return EnumTable<names>;
}

const ZSignalShape& GetSignalShape(int index) {
  return GetTables().shapes[HeldTo(index, SignalShapeCount)];
}

const ZStepShape& GetStepShape(int type) {
  return GetTables().steps[HeldTo(type, StepShapeCount)];
}

const char* GetStepTypeName(int type) {
  return Steps[HeldTo(type, StepShapeCount)].name;
}
