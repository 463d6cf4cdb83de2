#pragma once

#include <memory>
#include <vector>

#include "core/threads/event.h"
#include "plugin/modulators/driven_parameter.h"

class ParameterBaseCustom;

/// The common base of modulators and multiparameters: a list of target parameters that one value drives, and the learn
/// mode that fills the list from the user's edits.
///
/// The list holds at least one entry, and the first is always the same object: its range is known to hosts. Entries 2
/// to 4 have copies of their ranges for hosts; each side follows the other.
///
/// Lock: `plugin.channelCountLock` guards the list with all texts and curves in it. The audio thread holds it for the
/// length of a block, so everyone else builds outside, swaps inside and frees outside.
class ZParameterToEditContainer : public ZEventTarget, public ZParameterTexts {
 public:
  /// Of a plug-in's modulators, and of its multiparameters. Projects rely on it: hosts number the parameters of all.
  static constexpr int Count = 4;
  /// Hosts see the ranges of the first entries.
  static constexpr int EntriesKnownToHosts = 4;

  /// `kind` is what hosts call it: "LFO" or "MultiParameter".
  ZParameterToEditContainer(ZAudioPlugin& plugin, int index, const char* kind);

  ZAudioPlugin& plugin;
  const int index;          // below Count
  const ZString hostGroup;  // in which hosts list its parameters: "LFO 1"

  using ParameterList = std::vector<std::unique_ptr<ZValueRangeParameters>>;
  const ParameterList& GetParameters() const { return parameters; }
  ZValueRangeParameters& GetFirst() const { return first; }

  // Editing the list. Not on the audio thread.

  /// Adds an entry behind the entry `after`.
  void AddParameter(int after, int identifier);
  void ChooseParameter(int entry, int identifier);
  /// False for the only one, which stays.
  bool RemoveParameter(int entry);
  /// Whether the entry drives its parameter. Under the lock.
  void SwitchParameter(ZValueRangeParameters& entry, bool on);
  /// Whether an enabled entry names the parameter. Under the lock.
  bool HasTarget(int identifier) const;
  /// Resets the list to a single disabled entry.
  void ResetParameters();
  void SetShape(int entry, const ZEnvelope& shape);
  /// After Value, MaxValue or Range of an entry were written directly, as an editor does: hosts read the new values.
  void OnRangeEdited();
  /// After the plug-in's parameters were numbered anew: finds each entry's parameter by its name. Entries whose
  /// parameter is gone leave the list; the only one is switched off instead.
  void ResolveTargets();

  // Learn mode. The container drives nothing meanwhile; each parameter that the user edits joins the list, with the
  // range that it was moved through. Entries that were not moved are removed at the end.

  bool IsLearning() const { return learning; }
  void StartLearning(bool clear);
  void StopLearning();
  /// Every change that is reported to the host.
  void LearnParameterChange(int identifier, double value);

  /// The two ends of a range, in the units of what the first entry moves.
  ZString FormatValue(const ZParameterRecord& record, double value) const override;
  double ReadValue(const ZParameterRecord& record, const ZString& text) const override;

  /// The records through which hosts see Value, MaxValue and Range of the entries 2 to 4; `entry` is 1 to 3. An editor
  /// finds their host parameters with FindParameterAdapter.
  const std::array<ZParameterRecord, 3>& GetHostCopies(int entry) const { return hostCopies.at(entry - 1); }

 protected:
  /// Carries what has changed on either side, entries or host copies, over to the other. Under the lock.
  void SyncHostParameterCopies();
  /// Calls `drive` with each enabled entry, in their order. Of several that move one parameter only the last: each may
  /// name a multiparameter, which again moves a list of its own. Under the lock; the audio thread may.
  template <class Function>
  void ForEachDriven(Function drive) const {
    for (const auto& entry : parameters)
      if (entry->ParameterEnabled && !entry->IsOverridden()) drive(*entry);
  }
  /// Moves all enabled parameters to where the control value, -1 to 1, puts them. Under the lock; the audio thread may.
  void DriveParameters(double value);

  /// Saves the list, or loads another one; `banks` and `withBackup` as in ZValueRangeParameters::Store. Items without a
  /// list hold a single entry themselves, as older versions wrote them.
  void SaveParameters(ZXMLItem& item, int banks, bool withBackup);
  ParameterList LoadParameters(ZXMLItem& item, int banks, bool withBackup) const;
  /// Puts the list, which is not empty, in place of the old one, which it then holds. Under the lock.
  void SwapParameters(ParameterList& next);

  /// Leaves the list as it is. After loading.
  void CancelLearning() { learning = false; }

  /// Value, MaxValue and Range of one entry.
  using RangeRecords = std::array<ZParameterRecord, 3>;
  /// Of the entries 2 to 4, for hosts.
  std::array<RangeRecords, EntriesKnownToHosts - 1> hostCopies;

 private:
  /// Holds the lock while entries move in the list, and keeps the host copies in step with them.
  class ListChange;

  /// Calls `function` with each host copy that has an entry, the entry's record, and their last common value.
  template <class Function>
  void ForEachHostCopy(Function function);
  void OverwriteHostParameterCopies();
  /// After a change of the list or of what its entries move. Under the lock.
  void LinkEntries();
  std::unique_ptr<ZValueRangeParameters> MakeEntry() const;
  /// Under the lock. The caller frees the result after releasing it.
  std::unique_ptr<ZValueRangeParameters> TakeParameter(size_t entry);

  ParameterList parameters;  // under channelCountLock
  ZValueRangeParameters& first;
  std::array<std::array<double, 3>, EntriesKnownToHosts - 1> lastCopies;  // what entry and copy last agreed on
  ZRelaxed<bool> learning{false};
};
