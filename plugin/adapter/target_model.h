// How editors read and change the targets of a modulator or multiparameter.
//
// A load may replace the list of targets at any moment, so editors never point into it. They name a target by its
// position and work on copies. Every call takes the plug-in's lock for itself. Not on the audio thread.
#pragma once

#include <array>
#include <optional>

#include "dsp/envelopes/shared_envelope.h"
#include "plugin/modulators/parameter_container.h"

class AutomationAdapter;
class ZMultiParameter;

/// A copy of a target's settings; see ZValueRangeParameters.
struct ZTargetValues {
  int ParameterID = 0;
  ZString ParameterName;
  double Value = 0.5, MaxValue = 0.5, Range = 1;
  ZRangeMode RangeMode = ZRangeMode::UpAndDown;
  bool Invert = false, UseFirstRange = false, ParameterEnabled = false, ShapeEnabled = false, Interpolate = true;
  std::array<float, ZValueRangeParameters::MaximumBanks> Banks{};

  bool operator==(const ZTargetValues&) const = default;
};

class ZTargetModel {
 public:
  explicit ZTargetModel(ZParameterToEditContainer& container) : Container(container) {}

  ZParameterToEditContainer& Container;

  int Count() const;
  /// Nothing when the target is gone.
  std::optional<ZTargetValues> Read(int entry) const;
  /// Writes only the settings in which `edited` differs from `before`, and tells the host of those that are its
  /// parameters. Does nothing when the target is gone. The parameter itself is changed with ChooseParameter.
  void Write(int entry, const ZTargetValues& before, const ZTargetValues& edited) const;
  /// What Value, MaxValue or Range returns to after a modulation; nothing while no modulator moves it.
  std::optional<double> FindUnmodulated(int entry, double ZTargetValues::*field) const;
  SharedEnvelope GetShape(int entry) const;
  /// After targets were added or removed: the host's range parameters belong to positions in the list.
  void SendRangesToHost() const;

 private:
  /// Under the lock. Null when the target is gone.
  ZValueRangeParameters* Find(int entry) const;
  ZTargetValues Copy(const ZValueRangeParameters& target) const;
  /// The host parameter of such a field. Null from the fifth target on.
  AutomationAdapter* FindRangeAdapter(int entry, int field) const;
};

/// A target's settings at a fixed address, for controls to bind to.
class ZTargetDraft {
 public:
  ZTargetDraft(const ZTargetModel& model, int entry) : model(model), entry(entry) { Sync(); }

  ZTargetValues Values;

  int GetEntry() const { return entry; }
  /// Writes the edits of Values to the target, then reads the target again. True when anything differs from the last
  /// call. Values stay as they are while the target is gone.
  bool Sync();
  /// Writes the edits, and goes on with another target.
  void Select(int next);

 private:
  const ZTargetModel model;
  int entry;
  ZTargetValues lastRead;
};

/// Replaces Name, Group or Info.
void SetText(ZMultiParameter& multiParameter, ZString ZMultiParameter::*field, ZString text);

/// After an editor has replaced all settings of a modulator or multiparameter: the host hears of what has changed in
/// its group of parameters.
void SendGroupToHost(const ZParameterToEditContainer& container);
