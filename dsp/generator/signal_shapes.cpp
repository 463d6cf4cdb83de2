#include "dsp/generator/signal_shapes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

#include "core/base/never_destroyed.h"

namespace {

using std::numbers::pi;

constexpr int Size = std::tuple_size_v<ZSignalShape>, StepSize = std::tuple_size_v<ZStepShape>;

constexpr std::array<const char*, StepShapeCount> StepTypeNames = {
    "Default",         "Linear up",        "Linear down",       "Sqr up",          "Sqr down",        "4th up",
    "4th down",        "SqrRoot up",       "SqrRoot down",      "1/4th up",        "1/4th down",      "Sine up",
    "Sine down",       "Step left smooth", "Step right smooth", "Step left",       "Step right",      "Saw",
    "Saw down",        "Sine saw",         "Sine saw down",     "Wobble 1",        "Wobble 2",        "Wobble 3",
    "Wobble 4",        "Wobble 1",         "Wobble 2",          "Wobble 3",        "Wobble 4",        "Wobble 1 mirror",
    "Wobble 2 mirror", "Wobble 3 mirror",  "Wobble 4 mirror",   "Wobble 1 mirror", "Wobble 2 mirror", "Wobble 3 mirror",
    "Wobble 4 mirror"};

/// The first quarter of the period from 0 to 1; the others mirror it.
template <class Function>
void FillFromQuarter(ZSignalShape& shape, Function quarter) {
  for (int i = 0; i <= Size / 4; i++) {
    const auto value = static_cast<float>(quarter(i / (Size / 4.0)));
    shape[i] = shape[Size / 2 - i] = value;
    if (i > 0) shape[Size / 2 + i] = shape[Size - i] = -value;
  }
}

/// `function` is given the angle, 0 to 2 pi.
template <class Function>
void FillFromAngle(ZSignalShape& shape, Function function) {
  for (int n = 0; n < Size; n++) shape[n] = static_cast<float>(function(2 * pi * n / Size));
}

/// `function` is given the place in the step, 0 to 1.
template <class Function>
void FillStep(ZStepShape& shape, Function function) {
  for (int j = 0; j < StepSize; j++) shape[j] = static_cast<float>(function(j / (StepSize - 1.0)));
}

struct ShapeTables {
  std::array<ZSignalShape, SignalShapeCount> shapes;
  std::array<ZStepShape, StepShapeCount> steps;

  ShapeTables() {
    FillPureShapes();
    FillOtherShapes();
    FillSteps();
  }

  void FillPureShapes() {
    const auto sine = [](double x) { return std::sin(pi * x / 2); };
    FillFromQuarter(shapes[0], [](double x) { return std::pow(x, 4); });
    FillFromQuarter(shapes[1], [](double x) { return x; });
    FillFromQuarter(shapes[2], [&](double x) { return std::pow(sine(x), 8); });
    FillFromQuarter(shapes[3], [&](double x) { return std::pow(sine(x), 4); });
    FillFromQuarter(shapes[4], [&](double x) { return std::pow(sine(x), 2); });
    FillFromQuarter(shapes[5], sine);
    FillFromQuarter(shapes[9], [&](double x) { return std::sqrt(sine(x)); });
    FillFromQuarter(shapes[10], [&](double x) { return std::pow(sine(x), 0.2); });
  }

  void FillOtherShapes() {
    FillFromAngle(shapes[6],
                  [](double a) { return 0.5 * std::sin(a) + 0.3 * std::sin(2 * a) + 0.1 * std::sin(4 * a); });
    FillFromAngle(shapes[7], [](double a) { return 0.05 * std::sin(8 * a) + 0.02 * std::sin(16 * a); });
    for (int n = 0; n < Size; n++) shapes[7][n] += shapes[6][n];

    // Does not close by itself: the ends are faded.
    FillFromAngle(shapes[8], [](double a) {
      return 0.3 * std::sin(a) + 0.2 * (std::sin(1.1 * a) + std::sin(1.2 * a) + std::sin(1.3 * a)) +
             0.1 * std::sin(1.4 * a);
    });
    for (int j = 0; j < 1024; j++) {
      const auto fade = static_cast<float>(j / 1023.0);
      shapes[8][j] *= fade;
      shapes[8][Size - 1 - j] *= fade;
    }

    ZSignalShape& rectangle = shapes[11];
    std::fill_n(rectangle.begin(), Size / 2, 1.0f);
    std::fill_n(rectangle.begin() + Size / 2, Size / 2, -1.0f);
    for (int j = 0; j < 16; j++) {
      const auto edge = static_cast<float>(j / 15.0);
      rectangle[j] = rectangle[Size / 2 - 1 - j] = edge;
      rectangle[Size / 2 + j] = rectangle[Size - 1 - j] = -edge;
    }

    uint32_t state = 0;
    for (int n = 0; n < Size; n++) {
      shapes[12][n] = static_cast<float>(1 - n / 8192.0);
      shapes[13][n] = static_cast<float>(1 - n / 4096.0);
      state = state * 214013 + 2531011;
      shapes[14][n] = static_cast<float>((state >> 16 & 0x7FFF) * (2 / 32767.0) - 1);
      shapes[15][n] =
          static_cast<float>((static_cast<uint32_t>(n) * 0x4246859Au ^ 0xCCDD1122u) % 1000000 * 0.000002 - 1);
    }
  }

  void FillSteps() {
    steps[0].fill(1);
    FillStep(steps[1], [](double u) { return u; });
    FillStep(steps[3], [](double u) { return u * u; });
    FillStep(steps[5], [](double u) { return std::pow(u, 4); });
    FillStep(steps[7], [](double u) { return std::sqrt(u); });
    FillStep(steps[9], [](double u) { return std::pow(u, 0.25); });
    FillStep(steps[11], [](double u) { return 0.5 - 0.5 * std::cos(pi * u); });
    FillStep(steps[13], [](double u) { return std::pow(0.5 + 0.5 * std::sin(pi * u), 8); });
    FillStep(steps[15], [](double u) { return u < 0.5 ? 0 : 1; });
    for (int type = 1; type <= 15; type += 2) Mirror(type, type + 1);

    FillStep(steps[17], [](double u) { return 1 - std::abs(2 * u - 1); });
    FillStep(steps[18], [](double u) { return std::abs(2 * u - 1); });
    FillStep(steps[19], [](double u) { return 0.5 - 0.5 * std::cos(2 * pi * u); });
    FillStep(steps[20], [](double u) { return 0.5 + 0.5 * std::cos(2 * pi * u); });

    // One to four rises in a step, each higher than the last.
    for (int wobble = 0; wobble < 8; wobble++) {
      const int rises = wobble % 4 + 1;
      const double exponent = wobble < 4 ? 1.6 : 0.625;
      FillStep(steps[21 + wobble], [&](double u) {
        return rises == 1 ? std::pow(u, exponent) : std::pow(std::fmod(rises * u, 1.0), exponent) * (0.8 + 0.2 * u);
      });
      Mirror(21 + wobble, 29 + wobble);
    }
  }

  void Mirror(int from, int to) { std::reverse_copy(steps[from].begin(), steps[from].end(), steps[to].begin()); }
};

const ShapeTables& GetTables() {
  static NeverDestroyed<ShapeTables> tables;
  return *tables;
}

int HeldTo(int index, int count) {
  return std::clamp(index, 0, count - 1);
}

}  // namespace

const ZSignalShape& GetSignalShape(int index) {
  return GetTables().shapes[HeldTo(index, SignalShapeCount)];
}

const ZStepShape& GetStepShape(int type) {
  return GetTables().steps[HeldTo(type, StepShapeCount)];
}

const char* GetStepTypeName(int type) {
  return StepTypeNames[HeldTo(type, StepShapeCount)];
}
