/*
 * Keeps the list of parameters that a modulator drives, with a range and a shape for each, and
 * lets blocks, editors, hosts and files work on it under the plug-in's lock. The list is never
 * empty, and its first entry stays the same object for good: settings are moved into it instead of
 * replacing it. Most changes run inside a ListChange, which brings the host copies up to date
 * before and relinks the entries after. Memory is made before the lock is taken and freed after it
 * is released, so many locals are declared ahead of the lock on purpose.
 */
#include "plugin/modulators/parameter_container.h"

#include <unordered_map>

#include "core/text/formatter.h"
#include "core/threads/assert_held.h"
#include "core/values/unit_text.h"
#include "core/xml/xml_item.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/modulators/text_guard.h"

ZParameterToEditContainer::ZParameterToEditContainer(ZAudioPlugin& plugin, int index, const char* kind)
    : plugin(plugin),
      index(index),
      hostGroup(Format("{0} {1}", kind, index + 1)),
      parameters([this] {
        ParameterList list;
        list.push_back(MakeEntry());
        return list;
      }()),
      first(*parameters.front()) {
  first.ParameterEnabled = false;
  // The order is shared with ForEachHostCopy, which pairs the three by place. The first entry has
  // no copies, so the names start at "Parameter 2".
  constexpr const char* Names[] = {"Value", "MaxValue", "Range"};
  constexpr double Defaults[] = {0.5, 0.5, 1};
  for (size_t entry = 0; entry < hostCopies.size(); entry++)
    for (size_t i = 0; i < 3; i++) {
      const ZString name = Format("Parameter {0} ", static_cast<int64_t>(entry) + 2) + Names[i];
      hostCopies[entry][i] = MakeNumberParameter(name, "", "", 0, 1, Defaults[i], "", &PercentsUnit);
      lastCopies[entry][i] = Defaults[i];
    }
}

std::unique_ptr<ZValueRangeParameters> ZParameterToEditContainer::MakeEntry() const {
  return std::make_unique<ZValueRangeParameters>(*this);
}

// Host copies

template <class Function>
void ZParameterToEditContainer::ForEachHostCopy(Function function) {
  // Copy i belongs to entry i + 1. The subtraction can't wrap, as the list holds at least one
  // entry. Entries beyond the last copy are left out.
  for (size_t i = 0; i < std::min(parameters.size() - 1, hostCopies.size()); i++) {
    ZValueRangeParameters& entry = *parameters[i + 1];
    function(hostCopies[i][0].value, entry.Value.value, lastCopies[i][0]);
    function(hostCopies[i][1].value, entry.MaxValue.value, lastCopies[i][1]);
    function(hostCopies[i][2].value, entry.Range.value, lastCopies[i][2]);
  }
}

void ZParameterToEditContainer::SyncHostParameterCopies() {
  AssertHeld(plugin.channelCountLock);
  // The last value is the one both sides agreed on, so whichever differs from it has been changed.
  // If both have, the edit wins: last 0.5, own 0.7 and copy 0.2 all become 0.7.
  ForEachHostCopy([](ZRelaxed<double>& copy, ZRelaxed<double>& own, double& last) {
    if (const double edited = own; edited != last)
      copy = last = edited;
    else if (const double automated = copy; automated != last)
      own = last = automated;
  });
}

// For when entries have changed places. A host may have moved a copy to 0.9 while no entry stood
// behind it; a new entry at the last value of 0.5 would otherwise take that for automation and
// jump to 0.9.
void ZParameterToEditContainer::OverwriteHostParameterCopies() {
  AssertHeld(plugin.channelCountLock);
  ForEachHostCopy([](ZRelaxed<double>& copy, ZRelaxed<double>& own, double& last) { copy = last = own; });
}

void ZParameterToEditContainer::OnRangeEdited() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  SyncHostParameterCopies();
}

// Wraps a change of the list. The lock is a member and so outlives the body of the destructor: the
// copies, links and modulation are brought up to date before a block can run, also after an early
// return. Declare it after whatever should be freed without the lock.
class ZParameterToEditContainer::ListChange {
 public:
  explicit ListChange(ZParameterToEditContainer& owner) : owner(owner), hold(owner.plugin.channelCountLock) {
    owner.SyncHostParameterCopies();
  }
  ~ListChange() {
    owner.OverwriteHostParameterCopies();
    owner.LinkEntries();
    owner.plugin.FollowModulation();
  }

 private:
  ZParameterToEditContainer& owner;
  ZSynchronizerGuard hold;
};

// The list

void ZParameterToEditContainer::LinkEntries() {
  // Walking backwards, the map holds the nearest later entry of each parameter. With parameters 4,
  // 7, 4 the first entry points to the third, and the others get null. The links are raw pointers,
  // so they must be rebuilt whenever entries come, go or change their parameter.
  std::unordered_map<int, const ZValueRangeParameters*> later;
  for (auto entry = parameters.rbegin(); entry != parameters.rend(); ++entry)
    (*entry)->NextOfParameter = std::exchange(later[(*entry)->ParameterID], entry->get());
}

void ZParameterToEditContainer::AddParameter(int after, int identifier) {
  auto entry = MakeEntry();
  entry->Choose(plugin, identifier);
  const ListChange change(*this);
  // At least 1, so nothing gets ahead of the first entry. With three entries, -1 inserts at place
  // 1 and 10 appends at place 3.
  const auto place = static_cast<size_t>(std::max(after, 0)) + 1;
  parameters.insert(parameters.begin() + static_cast<std::ptrdiff_t>(std::min(place, parameters.size())),
                    std::move(entry));
}

void ZParameterToEditContainer::ChooseParameter(int entry, int identifier) {
  ZString name = plugin.GetParameterID(identifier);
  const ListChange change(*this);
  // Checked under the lock, since the list may have changed after the caller chose the index.
  if (entry < 0 || static_cast<size_t>(entry) >= parameters.size()) return;
  // The swap leaves the old text in a local declared before the lock, so it is freed after the
  // release.
  std::swap(parameters[entry]->ParameterName, name);
  parameters[entry]->ParameterID = identifier;
  parameters[entry]->TakeValueBackup(plugin);
}

// Needs at least two entries. The first object can't leave, so removing it moves the second
// entry's settings into it and takes the second object out: A, B, C becomes B, C either way. The
// caller owns the result and should free it after the lock.
std::unique_ptr<ZValueRangeParameters> ZParameterToEditContainer::TakeParameter(size_t entry) {
  AssertHeld(plugin.channelCountLock);
  if (entry == 0) {
    first.TakeSettings(*parameters[1]);
    entry = 1;
  }
  auto result = std::move(parameters[entry]);
  parameters.erase(parameters.begin() + static_cast<std::ptrdiff_t>(entry));
  return result;
}

bool ZParameterToEditContainer::RemoveParameter(int entry) {
  std::unique_ptr<ZValueRangeParameters> removed;
  const ListChange change(*this);
  // The last entry is refused. A modulator without a target keeps it, switched off.
  if (parameters.size() < 2 || entry < 0 || static_cast<size_t>(entry) >= parameters.size()) return false;
  removed = TakeParameter(static_cast<size_t>(entry));
  return true;
}

void ZParameterToEditContainer::SwitchParameter(ZValueRangeParameters& entry, bool on) {
  AssertHeld(plugin.channelCountLock);
  entry.ParameterEnabled = on;
  entry.TakeValueBackup(plugin);
  plugin.FollowModulation();
}

bool ZParameterToEditContainer::HasTarget(int identifier) const {
  AssertHeld(plugin.channelCountLock);
  // While learning, a placeholder only fills the first place in the list, so its parameter doesn't
  // count as driven.
  return std::ranges::any_of(parameters, [=, this](const auto& entry) {
    return entry->ParameterEnabled && entry->ParameterID == identifier && !(learning && entry->IsPlaceholder);
  });
}

void ZParameterToEditContainer::ResetParameters() {
  ParameterList next;
  next.push_back(MakeEntry());
  next.front()->ParameterEnabled = false;
  ZSynchronizerGuard hold(plugin.channelCountLock);
  SwapParameters(next);
}

void ZParameterToEditContainer::SetShape(int entry, const ZEnvelope& shape) {
  ZEnvelope nextShape = shape;
  ZEnvelopeComputer nextComputer(shape);
  ZSynchronizerGuard hold(plugin.channelCountLock);
  if (entry < 0 || static_cast<size_t>(entry) >= parameters.size()) return;
  std::swap(parameters[entry]->Shape, nextShape);
  std::swap(parameters[entry]->ShapeComputer, nextComputer);
}

void ZParameterToEditContainer::SwapParameters(ParameterList& next) {
  AssertHeld(plugin.channelCountLock);
  // With F, B in the list and X, Y in next, F takes the settings of X, and the exchanges leave F,
  // Y here and X, B with the caller. The reference to the first entry stays valid, and the old
  // entries are freed outside the lock. The new list must not be empty.
  first.TakeSettings(*next.front());
  std::swap(next.front(), parameters.front());
  std::swap(next, parameters);
  OverwriteHostParameterCopies();
  LinkEntries();
}

void ZParameterToEditContainer::ResolveTargets() {
  ParameterList removed;
  const ListChange change(*this);
  for (size_t i = 0; i < parameters.size();) {
    // Numbers are looked up anew from the names. An entry whose name is unknown is removed without
    // moving on, because the next one has slid into its place. If it is the only one, it is
    // switched off on parameter 0 instead.
    if (const int identifier = plugin.FindParameterByIdentifier(parameters[i]->ParameterName); identifier >= 0) {
      parameters[i++]->ParameterID = identifier;
    } else if (parameters.size() > 1) {
      removed.push_back(TakeParameter(i));
    } else {
      first.Choose(plugin, 0);
      SwitchParameter(first, false);
      break;
    }
  }
}

// Driving

void ZParameterToEditContainer::DriveParameters(double value) {
  AssertHeld(plugin.channelCountLock);
  ForEachDriven(
      [&](ZValueRangeParameters& entry) { plugin.DriveParameter(entry.ParameterID, entry.Map(value, first)); });
}

// Learning

void ZParameterToEditContainer::StartLearning(bool clear) {
  ParameterList removed;
  const ListChange change(*this);
  learning = true;
  while (clear && parameters.size() > 1) {
    removed.push_back(std::move(parameters.back()));
    parameters.pop_back();
  }
  for (const auto& entry : parameters) {
    // Values run from 0 to 1, so -1 means that none has been seen yet; the tests against -0.5 ask
    // just that.
    entry->Low = entry->High = -1;
    entry->IsPlaceholder = clear;
  }
}

void ZParameterToEditContainer::LearnParameterChange(int identifier, double value) {
  // Spares the work and the lock for changes outside of learning. The answer may be outdated by
  // the time the lock is held, so it is asked again there.
  if (!learning) return;
  // Made before the lock is taken; dies unused when the parameter is known.
  auto added = MakeEntry();
  added->Choose(plugin, identifier);

  const ListChange change(*this);
  if (!learning) return;  // it has ended meanwhile: nothing would take the entry out again
  auto found = std::find_if(parameters.begin(), parameters.end(),
                            [&](const auto& entry) { return entry->ParameterID == identifier; });
  if (found == parameters.end()) found = parameters.insert(found, std::move(added));
  ZValueRangeParameters& entry = **found;
  // A first value only marks where the parameter stands; a range needs a second one that differs.
  // The values 0.4, 0.6 and 0.3 end with low 0.3, high 0.6 and a range of 0.3.
  if (entry.Low < -0.5) {
    entry.Low = entry.High = value;
  } else if (value != entry.Low || value != entry.High) {
    entry.Low = std::min(entry.Low, value);
    entry.High = std::max(entry.High, value);
    entry.Value.value = entry.Low;
    entry.MaxValue.value = entry.High;
    entry.Range.value = entry.High - entry.Low;
    entry.RangeMode = ZRangeMode::Interval;
  }
}

void ZParameterToEditContainer::StopLearning() {
  // A placeholder has to have moved to stay. Other entries also stay if no value came for them, or
  // if they had a range before; one that saw a single value and has no range goes.
  const auto stays = [](const ZValueRangeParameters& entry) {
    const bool hasMoved = entry.High > entry.Low;
    if (entry.IsPlaceholder) return hasMoved;
    // What was there before and was left alone keeps its old range.
    return hasMoved || entry.Low < -0.5 || entry.Value.value != entry.MaxValue.value;
  };
  ParameterList removed;
  const ListChange change(*this);
  learning = false;
  for (size_t i = 0; i < parameters.size();) {
    if (stays(*parameters[i])) {
      ZValueRangeParameters& entry = *parameters[i++];
      // Entries that saw a value are switched on; those left alone keep their switch as it was.
      if (entry.Low > -0.5) {
        entry.ParameterEnabled = true;
        entry.TakeValueBackup(plugin);
      }
    } else if (parameters.size() > 1) {
      removed.push_back(TakeParameter(i));
    } else {
      // Nothing has moved, so the one remaining entry stays only as the list's first and drives
      // nothing.
      SwitchParameter(first, false);
      break;
    }
  }
}

// Texts

ZString ZParameterToEditContainer::FormatValue(const ZParameterRecord& record, double value) const {
  // The target may be a setting whose own text comes from this container again. The guard marks
  // the first call, and an inner one answers in percents instead of going round without end.
  // ReadValue does the same, with 0 for percents it can't read.
  if (ZTextGuard::IsSet(this)) return FormatPercents(value);
  const ZTextGuard guard(this);
  return plugin.GetParameterValueNameFrom01(first.ParameterID, value);
}

double ZParameterToEditContainer::ReadValue(const ZParameterRecord& record, const ZString& text) const {
  if (ZTextGuard::IsSet(this)) return ReadPercents(text).value_or(0);
  const ZTextGuard guard(this);
  return plugin.ParseParameterValueName(first.ParameterID, text);
}

// Files

void ZParameterToEditContainer::SaveParameters(ZXMLItem& item, int banks, bool withBackup) {
  // One hold for each entry: blocks wait for none of them long.
  for (size_t i = 0;; i++) {
    // Added before the lock is taken, so blocks don't wait for it. The item made for one entry too
    // many is deleted again, and the size is asked at each step, since the list may change between
    // two holds.
    ZXMLItem& saved = item.AddSubItem("Parameter");
    ZSynchronizerGuard hold(plugin.channelCountLock);
    if (i >= parameters.size()) return saved.Delete();
    SyncHostParameterCopies();  // they are not saved, and nothing may have run since a host moved them
    parameters[i]->Store({true, saved}, plugin, banks, withBackup);
  }
}

ZParameterToEditContainer::ParameterList ZParameterToEditContainer::LoadParameters(ZXMLItem& item, int banks,
                                                                                   bool withBackup) const {
  ParameterList list;
  const auto load = [&](ZXMLItem& source) {
    list.push_back(MakeEntry());
    list.back()->Store({false, source}, plugin, banks, withBackup);
  };
  for (ZXMLItem& source : ZXMLItemsNamed(item, "Parameter")) {
    load(source);
    // Nobody needs more targets than there are parameters, and a hostile file of a megabyte holds millions.
    if (std::ssize(list) >= plugin.GetIdentifierCount()) break;
  }
  // Without any "Parameter" items, the settings are read from the item itself as a single target.
  // The result thus has at least one entry, as SwapParameters requires.
  if (list.empty()) load(item);
  return list;
}
