/*
 * Carries target settings between a container's list and the copies that editors hold. A draft's
 * Sync passes the difference between its Values and what it read last to Write, then refreshes
 * both from Read. Targets are looked up by position under channelCountLock on each access, since
 * the list may have changed in between. Changed ranges go to the host as automation, after that
 * lock has been released.
 */
#include "plugin/adapter/target_model.h"

#include "plugin/adapter/multiparameter.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/parameter_adapters.h"

namespace {

// Index i means the same field in both arrays and in the container's host copies, so the order
// must agree in all three: 1 is MaxValue everywhere.
constexpr std::array RangeValues{&ZTargetValues::Value, &ZTargetValues::MaxValue, &ZTargetValues::Range};
constexpr std::array RangeRecords{&ZValueRangeParameters::Value, &ZValueRangeParameters::MaxValue,
                                  &ZValueRangeParameters::Range};
constexpr int RangeFields = RangeValues.size();

}  // namespace

// The pointer is good only while the caller holds the lock. An entry outside the list, negative
// ones included, gives null.
ZValueRangeParameters* ZTargetModel::Find(int entry) const {
  const auto& targets = Container.GetParameters();
  return entry >= 0 && entry < std::ssize(targets) ? targets[entry].get() : nullptr;
}

ZTargetValues ZTargetModel::Copy(const ZValueRangeParameters& target) const {
  const ZString& name = target.ParameterName;
  return {.ParameterID = target.ParameterID,
          .ParameterName = name.IsEmpty() ? Container.plugin.GetParameterID(target.ParameterID) : name,
          .Value = target.Value.value,
          .MaxValue = target.MaxValue.value,
          .Range = target.Range.value,
          .RangeMode = target.RangeMode,
          .Invert = target.Invert,
          .UseFirstRange = target.UseFirstRange,
          .ParameterEnabled = target.ParameterEnabled,
          .ShapeEnabled = target.ShapeEnabled,
          .Interpolate = target.Interpolate,
          .Banks = target.Banks};
}

int ZTargetModel::Count() const {
  const ZSynchronizerGuard hold(Container.plugin.channelCountLock);
  return static_cast<int>(Container.GetParameters().size());
}

std::optional<ZTargetValues> ZTargetModel::Read(int entry) const {
  const ZSynchronizerGuard hold(Container.plugin.channelCountLock);
  Container.OnRangeEdited();  // also takes over what the host has automated
  const ZValueRangeParameters* target = Find(entry);
  return target ? std::optional(Copy(*target)) : std::nullopt;
}

// Comparing with `before` protects what others changed since the read: if only Range was edited
// and the host has meanwhile moved Value from 0.5 to 0.7, Value stays at 0.7.
void ZTargetModel::Write(int entry, const ZTargetValues& before, const ZTargetValues& edited) const {
  {
    const ZSynchronizerGuard hold(Container.plugin.channelCountLock);
    ZValueRangeParameters* target = Find(entry);
    if (!target) return;
    const auto write = [&](auto& field, auto ZTargetValues::*value) {
      if (edited.*value != before.*value) field = edited.*value;
    };
    for (int i = 0; i < RangeFields; i++) write((target->*RangeRecords[i]).value, RangeValues[i]);
    write(target->RangeMode, &ZTargetValues::RangeMode);
    write(target->Invert, &ZTargetValues::Invert);
    write(target->UseFirstRange, &ZTargetValues::UseFirstRange);
    if (edited.ParameterEnabled != before.ParameterEnabled) Container.SwitchParameter(*target, edited.ParameterEnabled);
    write(target->ShapeEnabled, &ZTargetValues::ShapeEnabled);
    write(target->Interpolate, &ZTargetValues::Interpolate);
    for (size_t bank = 0; bank < edited.Banks.size(); bank++)
      if (edited.Banks[bank] != before.Banks[bank]) target->Banks[bank] = edited.Banks[bank];
    Container.OnRangeEdited();
  }
  // Works from the two copies alone, so the list's lock need not be held while the host is called.
  for (int i = 0; i < RangeFields; i++) {
    if (edited.*RangeValues[i] == before.*RangeValues[i]) continue;
    if (AutomationAdapter* adapter = FindRangeAdapter(entry, i))
      adapter->SendAutomationValue(0, edited.*RangeValues[i]);
  }
}

// `field` must be one of the three in RangeValues; any other would give index 3, past the end of
// the arrays.
std::optional<double> ZTargetModel::FindUnmodulated(int entry, double ZTargetValues::*field) const {
  const auto index = static_cast<int>(std::ranges::find(RangeValues, field) - RangeValues.begin());
  const AutomationAdapter* const adapter = FindRangeAdapter(entry, index);
  return adapter ? adapter->FindUnmodulatedValue(0) : std::nullopt;
}

SharedEnvelope ZTargetModel::GetShape(int entry) const {
  // Both lambdas hold their own copy of the model and look the target up anew, so they may outlive
  // this model, but not the container.
  const auto find = [model = *this, entry] {
    ZValueRangeParameters* target = model.Find(entry);
    return target ? &target->Shape : nullptr;
  };
  const auto rebuild = [model = *this, entry] {
    if (ZValueRangeParameters* target = model.Find(entry)) target->ShapeComputer.Build(target->Shape);
  };
  return SharedEnvelope(find, &Container.plugin.channelCountLock, rebuild);
}

// The first entry's own records are host parameters, while later positions go through the host
// copies. Beyond those, null makes Write store a range without reporting it.
AutomationAdapter* ZTargetModel::FindRangeAdapter(int entry, int field) const {
  if (entry >= ZParameterToEditContainer::EntriesKnownToHosts) return nullptr;
  if (entry > 0) return FindParameterAdapter(Container.plugin, Container.GetHostCopies(entry)[field]);
  return FindParameterAdapter(Container.plugin, Container.GetFirst().*RangeRecords[field]);
}

void ZTargetModel::SendRangesToHost() const {
  // Also of entries that have left the list: while it was longer, their parameters have moved.
  std::vector<int> ranges;
  for (int entry = 0; entry < ZParameterToEditContainer::EntriesKnownToHosts; entry++)
    for (int i = 0; i < RangeFields; i++)
      if (const AutomationAdapter* adapter = FindRangeAdapter(entry, i)) ranges.push_back(adapter->firstIdentifier);
  // Removing entry 1 of three moves entry 2 into its place, so the ranges of both positions may
  // have changed.
  Container.plugin.SendChangedParametersToHost(
      [&](int identifier) { return std::ranges::find(ranges, identifier) != ranges.end(); });
}

bool ZTargetDraft::Sync() {
  const bool wasEdited = Values != lastRead;
  if (wasEdited) model.Write(entry, lastRead, Values);
  if (std::optional<ZTargetValues> now = model.Read(entry)) Values = std::move(*now);
  // An edit from 0.5 to 0.8 returns true even if reading gives 0.5 again, because wasEdited counts
  // by itself. With the target gone, lastRead still takes over Values, so the same edit is not
  // written again.
  return std::exchange(lastRead, Values) != Values || wasEdited;
}

void ZTargetDraft::Select(int next) {
  // Has to come before `entry` changes, or the pending edits would land on the next target.
  Sync();
  entry = next;
  Sync();
}

void SetText(ZMultiParameter& multiParameter, ZString ZMultiParameter::*field, ZString text) {
  const ZSynchronizerGuard hold(multiParameter.plugin.channelCountLock);
  // The old text leaves in the parameter, which outlives `hold`, so it is freed outside the lock.
  std::swap(multiParameter.*field, text);
}

void SendGroupToHost(const ZParameterToEditContainer& container) {
  ZAudioPlugin& plugin = container.plugin;
  // Matches the group's name anywhere in the identifier text, ignoring case; position 0 counts as
  // found.
  plugin.SendChangedParametersToHost(
      [&](int identifier) { return plugin.GetParameterID(identifier).FindNoCase(container.hostGroup) >= 0; });
}
