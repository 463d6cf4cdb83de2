#pragma once

#include <array>
#include <vector>

#include "core/xml/xml_item.h"

class ZTarnwellAudioEffectPlugin;

/// Blends the settings of the slots "A" to "D" into the plug-in's own, while the user moves a marker between the four
/// corners of a square:
///
///     A B
///     C D
///
/// Settings that are loaded meanwhile, by the host or by a MIDI program, are a new start. Not on the audio thread.
class ZSettingsMorph {
 public:
  /// The slots in the corners are the first ones.
  static constexpr int Corners = 4;

  /// Reads what the slots hold; the plug-in is silent for that moment and then as it was. Throws when a slot is
  /// damaged.
  explicit ZSettingsMorph(ZTarnwellAudioEffectPlugin& plugin);

  /// The corner of the active slot; the middle for "E" to "H".
  double GetStartX() const { return startX; }
  double GetStartY() const { return startY; }
  /// 0 to 1, from the left and from the top. Tells the host what has changed.
  void Apply(double x, double y);
  /// Puts the settings of the start back.
  void Cancel();
  /// The blend belongs to slot "E" from now on, so that "A" to "D" stay as they were.
  void MoveToSlotE();

 private:
  void ReadSlots();
  void SetDrivers(const std::vector<double>& blends);

  ZTarnwellAudioEffectPlugin& plugin;
  int loadCount = 0;  // of the plug-in, when the slots were read
  ZXMLItem backup;
  std::vector<std::array<double, Corners>> values;  // of each parameter in these slots
  double startX = 0.5, startY = 0.5;
};
