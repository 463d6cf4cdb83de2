#pragma once

#include "plugin/parameters/parameter_record.h"

/// Tempo sync: a modulator follows the host's tempo and song position in place of its own frequency. The modulator owns
/// the records and binds them before the first block.
class ZAudioPluginHostSync {
 public:
  /// The place of the whole note among the lengths, as many of which are longer as are shorter.
  static constexpr int WholeNote = 7;

  /// Cycles in a whole note, from the two records. Before each block.
  void UpdateRate();
  /// The phase at the block's start, 0 to 1, and its increment per frame. Each is left unchanged when sync is off or
  /// the host's tempo (negative) or position (NaN) is unknown.
  void ComputeSyncPhase(double tempo, double position, double sampleRate, double& phase, double& increment) const;

  ZRelaxed<bool> enabled{false};                   // the storage of the switch's record
  const ZParameterRecord* lengthRecord = nullptr;  // 15 note lengths, each half of the one before
  const ZParameterRecord* typeRecord = nullptr;    // straight, triplets, dotted, tuplets
  const ZParameterRecord* phaseRecord = nullptr;   // 0 to 1

 private:
  double rate = 4;
};
