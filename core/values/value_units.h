#pragma once

#include "core/values/frequency_range.h"
#include "core/values/unit_text.h"
#include "core/values/value_number.h"

// Numbers that carry a unit. Each keeps its number in one fixed form, whatever users read and type.
// The ranges and increments given here are those of a value without further settings.

/// 1 is 100%.
class ZValuePercents : public ZValueNumber<double> {
 public:
  explicit ZValuePercents(ZValueStorage<double> storage = 0, double minimum = 0, double maximum = 1)
      : ZValueNumber(storage, minimum, maximum, &PercentsUnit) {}
};

/// The same, in files and in memory a float.
class ZValuePercentsF : public ZValueNumber<float> {
 public:
  explicit ZValuePercentsF(ZValueStorage<float> storage = 0, float minimum = 0, float maximum = 1)
      : ZValueNumber(storage, minimum, maximum, &PercentsUnit) {}
};

/// 1 is a full turn.
class ZValueDegreesFrom01 : public ZValueNumber<double> {
 public:
  explicit ZValueDegreesFrom01(ZValueStorage<double> storage = 0, double minimum = 0, double maximum = 1)
      : ZValueNumber(storage, minimum, maximum, &DegreesUnit) {}
};

/// Hertz, on a logarithmic scale. A range that begins at 0 or below is mapped as if it began at 0.001 Hz.
class ZValueFrequency : public ZValueNumber<double> {
 public:
  explicit ZValueFrequency(ZValueStorage<double> storage = 1000, double minimum = 20, double maximum = 20000);

  /// 1 when the range is empty.
  double GetNormalized() const override;
  bool Increment(int notches) override;

 protected:
  double NumberAt(double position) const override;
};

/// The decimal logarithm of hertz.
class ZValueFrequencyLog : public ZValueNumber<double> {
 public:
  explicit ZValueFrequencyLog(ZValueStorage<double> storage = 2, double minimum = LowestLogFrequency,
                              double maximum = HighestLogFrequency)
      : ZValueNumber(storage, minimum, maximum, &LogFrequencyUnit) {}
};

/// Hertz, on a linear scale.
class ZValueFrequencyLinear : public ZValueNumber<double> {
 public:
  explicit ZValueFrequencyLinear(ZValueStorage<double> storage = 1000, double minimum = 20, double maximum = 20000)
      : ZValueNumber(storage, minimum, maximum, &FrequencyUnit) {}

  /// The plain number.
  ZString GetTextOf(double position) const override { return FormatPlain(NumberAt(position)); }
};

/// A gain factor, shown in decibels.
class ZValueVolume : public ZValueNumber<double> {
 public:
  explicit ZValueVolume(ZValueStorage<double> storage = 1, double minimum = 0, double maximum = 1,
                        const ZUnit* unit = &VolumeUnit);
};

/// The square root of a gain factor.
class ZValueVolumeSqr : public ZValueVolume {
 public:
  explicit ZValueVolumeSqr(ZValueStorage<double> storage = 1, double minimum = 0, double maximum = 1)
      : ZValueVolume(storage, minimum, maximum, &VolumeSqrUnit) {}
};

/// Decibels, shown as its owner's format says.
using ZValueGain = ZValueNumber<double>;

/// Seconds, shown in milliseconds.
class ZValueTimeMS : public ZValueNumber<double> {
 public:
  explicit ZValueTimeMS(ZValueStorage<double> storage = 1, double minimum = 0, double maximum = 1);
};

/// A MIDI note within 0 to 127.
class ZValueMIDINote : public ZValueNumber<int> {
 public:
  explicit ZValueMIDINote(ZValueStorage<int> storage = 48, int minimum = 0, int maximum = 127)
      : ZValueNumber(storage, minimum, maximum, &NoteUnit) {}

  /// The plain number.
  ZString GetTextOf(double position) const override { return FormatPlain(NumberAt(position)); }
  /// Step and note are the same, whatever the range.
  ZString GetStepText(int step) const override { return step <= 127 ? FormatNote(step) : ZString(); }
};

/// An exponent, shown as its power of two.
class ZValue2Pow : public ZValueNumber<int> {
 public:
  using ZValueNumber::ZValueNumber;

 protected:
  ZString FormatNumber(int exponent) const override;
  /// The largest power that is not above the typed number.
  std::optional<int> ReadNumber(const ZString& text) const override;
};

/// From -1, all left, to 1, all right.
class ZValuePan : public ZValueNumber<double> {
 public:
  explicit ZValuePan(ZValueStorage<double> storage = 0, double minimum = -1, double maximum = 1);
};

/// A ratio of frequencies; 1 changes nothing.
class ZValuePitch : public ZValueNumber<double> {
 public:
  explicit ZValuePitch(ZValueStorage<double> storage = 1, double minimum = 0.25, double maximum = 4);
};

/// A number quantized to a grid; the ends of the range count as grid points.
class ZValueStepDouble : public ZValueNumber<double> {
 public:
  explicit ZValueStepDouble(ZValueStorage<double> storage = 0, double minimum = 0, double maximum = 100,
                            double stepSize = 0.01, const ZUnit* unit = nullptr);

  double stepSize;  // 0 and less: no grid

  /// Also reads "step".
  void LoadDefinition(const ZXMLItem& item) override;

  // Steps that are finer than the grid lead to its next point.

  bool Step(int count, int level = 0) override;
  bool Increment(int notches) override;

 protected:
  double Held(double value) const override;

 private:
  bool MoveToNextPoint(int direction);
};

/// A fraction on a grid, shown in percent.
class ZValueStepPercents : public ZValueStepDouble {
 public:
  ZValueStepPercents(ZValueStorage<double> storage, double minimum, double maximum, double stepSize);
};
