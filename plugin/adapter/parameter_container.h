#pragma once

#include <memory>
#include <vector>

#include "core/event.h"
#include "plugin/adapter/driven_parameter.h"

class ParameterBaseCustom;

/// What modulators and multiparameters have in common: a list of parameters that one value moves, and how users teach
/// it by moving these parameters themselves.
///
/// The list holds at least one entry, and the first is always the same object: its range is known to hosts. Entries 2
/// to 4 have copies of their ranges for hosts, which they follow when a host changes these.
///
/// Lock: `plugin.channelCountLock` guards the list with all texts and curves in it. The audio thread holds it for the
/// length of a block, so everyone else builds outside, swaps inside and frees outside.
class ZParameterToEditContainer : public ZEventTarget, public ZParameterTexts {
 public:
  ZParameterToEditContainer(ZAudioPlugin& plugin, int index);

  ZAudioPlugin& plugin;
  const int index;  // 0 to 3

  using ParameterList = std::vector<std::unique_ptr<ZValueRangeParameters>>;
  const ParameterList& GetParameters() const { return parameters; }
  ZValueRangeParameters& GetFirst() const { return *parameters.front(); }
  /// Whether anything is moved: such a container is worth saving.
  bool HasTargets() const;

  // Editing the list. Not on the audio thread.

  /// Behind the entry `after`.
  void AddParameter(int after, int identifier);
  void ChooseParameter(int entry, int identifier);
  /// False for the only one, which stays.
  bool RemoveParameter(int entry);
  /// Only the first entry stays, disabled.
  void RemoveAllParameters();
  /// Builds the entry's curve anew after an edit of `Shape`.
  void SetShape(int entry, const ZEnvelope& shape);

  // Learning. Meanwhile the container moves nothing, and each parameter that the user moves joins the list with the
  // interval through which it went. What was not moved leaves it in the end.

  bool IsLearning() const { return learning; }
  void StartLearning(bool clear);
  void StopLearning();
  /// Every change that is reported to the host.
  void LearnParameterChange(int identifier, double value);

  /// Parameters in the texts of what the first entry moves.
  ZString FormatValue(const ZParameterRecord& record, double value) const override;
  double ReadValue(const ZParameterRecord& record, const ZString& text) const override;

 protected:
  /// What a host has changed in the copies goes into the entries. Under the lock.
  void SyncHostParameterCopies();
  /// Moves all enabled parameters to where the control value, -1 to 1, puts them. Under the lock; the audio thread may.
  void DriveParameters(double value);

  /// Saves the list, or replaces it; `banks` and `withBackup` as in ZValueRangeParameters::Store. Items without a list
  /// hold a single entry themselves, as older versions wrote them.
  void StoreParameters(const ZStoreRecord& record, int banks, bool withBackup);

  /// Value, MaxValue and Range of one entry.
  struct RangeRecords {
    ZParameterRecord Value, MaxValue, Range;
  };
  /// Of the entries 2 to 4, for hosts.
  std::array<RangeRecords, 3> hostCopies;

  /// True within the texts of a container: one that moves itself shows percents.
  class TextScope;

 private:
  std::unique_ptr<ZValueRangeParameters> MakeEntry() const;
  /// Puts the list in place of the old one, which it then holds. Under the lock.
  void SwapParameters(ParameterList& next);
  /// Under the lock; the entry that went is returned to die outside.
  std::unique_ptr<ZValueRangeParameters> TakeParameter(int entry);

  ParameterList parameters;                         // under channelCountLock
  std::array<std::array<double, 3>, 3> lastCopies;  // what SyncHostParameterCopies took last
  ZRelaxed<bool> learning{false};
};
