/*
 * Turns one value from 0 to 1 into values for a set of parameters, and turns typed text back into
 * such a value. Bank edits, host changes and glide steps all end in ApplyValue, which drives the
 * targets from their banks or their ranges. In the modes with a switch, the value names the goal
 * while a separate position glides towards it: CheckSwitch starts the glide before a block,
 * AdvanceSwitch moves it. The target list and the switch state are guarded by the plug-in's
 * channelCountLock, which a thread may take again while holding it.
 */
#include "plugin/adapter/multiparameter.h"

#include "core/threads/assert_held.h"
#include "core/values/unit_text.h"
#include "plugin/base/audio_plugin.h"
#include "plugin/effect/parameter_adapters.h"
#include "plugin/modulators/text_guard.h"
#include "plugin/parameters/store_fields.h"

ZMultiParameter::ZMultiParameter(ZAudioPlugin& plugin, int index)
    : ZParameterToEditContainer(plugin, index, "MultiParameter"),
      Value(MakeNumberParameter("Value", "", "", 0, 1, 0.5)),
      SwitchTime(MakeNumberParameter("Switch time", "", "", 0, 60, 1, "", &TimeMSUnit)) {
  Enabled.kind = ZParameterKind::Boolean;
  Enabled.name = "Enabled";
  Value.texts = this;
  SwitchTime.curve = ZValueCurve::Square;
}

ZMultiParameter::Texts ZMultiParameter::GetTexts() const {
  const ZSynchronizerGuard hold(plugin.channelCountLock);
  return {Name, Group, Info};
}

void ZMultiParameter::Reset() {
  ResetParameters();
  // Declared before the guard, so destroyed after it: the old texts are swapped out under the lock
  // and freed once it is released.
  ZString name, group, info;
  ZSynchronizerGuard hold(plugin.channelCountLock);
  std::swap(Name, name);
  std::swap(Group, group);
  std::swap(Info, info);
  Enabled.value = 0;
  // Set without ApplyValue, so the parameters that were driven stay where they are.
  Value.value = Value.defaultValue = 0.5;
  SwitchTime.value = 1;
  Mode = ZMultiParameterMode::Normal;
  ValueMode = ZMultiParameterValueMode::Percents;
  BankCount = InitialBanks;
  CancelLearning();
  switching = false;
  position = 0;
}

// Value

double ZMultiParameter::GetBankValue(const ZValueRangeParameters& entry, double value) const {
  // Spreads 0 to 1 evenly over the banks. With four banks, 0.5 gives place 1.5: interpolation
  // mixes banks 1 and 2 half and half, and without it the fraction of 0.5 rounds up to bank 2. At
  // 1 the place is bank 3 with fraction 0, and the min below keeps the index of its neighbour
  // within the banks in use.
  const int last = BankCount - 1;
  const double place = std::clamp(value, 0.0, 1.0) * last;
  const int bank = static_cast<int>(place);
  const double fraction = place - bank;
  if (!entry.Interpolate) return entry.Banks[bank + (fraction >= 0.5)];
  return (1 - fraction) * entry.Banks[bank] + fraction * entry.Banks[std::min(bank + 1, last)];
}

// While learning, the targets stay put, but the value is still reported if asked for.
void ZMultiParameter::ApplyValue(bool notify) {
  if (!IsLearning()) {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    if (applying) return;  // this thread is here already: a parameter leads back
    struct Scope {
      explicit Scope(bool& flag) : flag(flag) { flag = true; }
      ~Scope() { flag = false; }
      bool& flag;
    } scope(applying);

    // In the modes with a switch, Value jumps to the goal at once, so the targets follow the
    // gliding position instead. A host that writes Value therefore causes no jump; the next
    // CheckSwitch starts the glide.
    const double value = IsSwitch() ? position : Value.value.Get();
    if (Mode == ZMultiParameterMode::Banks) {
      ForEachDriven([&](const ZValueRangeParameters& entry) {
        plugin.DriveParameter(entry.ParameterID, GetBankValue(entry, value));
      });
    } else {
      SyncHostParameterCopies();
      // Ranges work from -1 to 1 around their middle: 0.5 becomes 0, and 0.75 becomes 0.5.
      DriveParameters(2 * value - 1);
    }
  }
  // Stands outside the block above, so the lock taken there is released before the report goes
  // out.
  if (notify && valueAdapter) valueAdapter->SendAllAutomation();
}

void ZMultiParameter::PlaceValue(double value) {
  AssertHeld(plugin.channelCountLock);
  Value.Set(value);
  // The position goes straight to the end on the value's side, 0.7 to 1 for example, and a glide
  // under way is dropped. Otherwise FollowSwitch would find a difference and start a glide.
  position = Value.value >= 0.5;
  switching = false;
  if (valueAdapter) plugin.NeedUpdateEditor(*valueAdapter);
}

// Is -1 until CreateHostParameters has run.
int ZMultiParameter::GetIdentifier() const {
  return valueAdapter ? valueAdapter->firstIdentifier : -1;
}

// Switch

void ZMultiParameter::SetMode(ZMultiParameterMode mode) {
  const ZSynchronizerGuard hold(plugin.channelCountLock);
  // Choosing the present mode again must not end a glide or switch it off.
  if (mode == Mode) return;
  Mode = mode;
  if (IsSwitch()) PlaceValue(0);
}

bool ZMultiParameter::IsSwitchedOn() const {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  if (Mode != ZMultiParameterMode::Switch) return false;
  // During a glide the goal counts, not the place: a switch at 0.2 on its way up is already on.
  return switching ? direction > 0 : position >= 0.5;
}

// At rest, a press heads for the farther end. During a glide, a Switch turns round; a Trigger
// turns only when it is falling, and a press while it rises changes nothing.
double ZMultiParameter::StartSwitch() {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  const bool isSwitch = Mode == ZMultiParameterMode::Switch;
  if (!switching)
    direction = position < 0.5 ? 1 : -1;
  else if (isSwitch || direction < 0)
    direction = -direction;
  switching = true;
  // Is 1 only for a Switch that rises. A Trigger gets 0 even on its way up: IsSwitchedOn is false
  // for it, so a value left at 1 would make FollowSwitch press it again at every block.
  const double next = isSwitch && direction > 0;
  Value.value = next;
  return next;
}

bool ZMultiParameter::FollowSwitch() {
  AssertHeld(plugin.channelCountLock);
  // Finds a value that was written from elsewhere. If a host sets 1 while the switch is off, the
  // sides differ and a glide starts; StartSwitch then sets Value so that both agree at the next
  // block.
  if (IsSwitchedOn() != (Value.value >= 0.5)) StartSwitch();
  return switching && !IsLearning();
}

void ZMultiParameter::AdvanceSwitch(int frames, double sampleRate) {
  AssertHeld(plugin.channelCountLock);
  if (!switching || IsLearning() || frames <= 0) return;
  const double way = SwitchTime.value * sampleRate;  // frames from end to end
  // With 1 s at 48000 Hz, 480 frames move the position by 0.01. A switch time of 0 would divide by
  // zero; a step of 2 passes the far end from wherever it starts, so the glide takes one block.
  position += way > 0 ? direction * frames / way : 2 * direction;
  // The direction is tested too, because a glide that has just begun may still stand at the end it
  // is leaving. At the top, a Switch rests, while a Trigger turns and keeps gliding until it is
  // back at 0.
  if (position <= 0 && direction < 0) {
    switching = false;
  } else if (position >= 1 && direction > 0) {
    if (Mode == ZMultiParameterMode::Switch)
      switching = false;
    else
      direction = -1;
  }
  // Cuts off what the last step went too far.
  position = std::clamp(position, 0.0, 1.0);
  ApplyValue(false);
}

// Texts

double ZMultiParameter::MapFirstTargetValue(double value) const {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  return Mode == ZMultiParameterMode::Banks ? GetBankValue(GetFirst(), value)
                                            : GetFirst().Map(2 * value - 1, GetFirst());
}

/// Halves the range until the mapping meets the target, whether it rises or falls.
std::optional<double> ZMultiParameter::InvertFirstTargetMapping(double target) const {
  // Keeps the target between the mapped ends. For a mapping from 0 to 100 and a target of 30, the
  // middle 0.5 gives 50 and becomes the upper end, then 0.25 gives 25 and becomes the lower one.
  // The search ends within 1e-10 or after 64 halvings. No value results when the target lies
  // outside the range or the mapping jumps over it.
  double low = 0, high = 1;
  double mappedLow = MapFirstTargetValue(low);
  for (int step = 0; step < 64 && std::abs(mappedLow - target) > 1e-10; step++) {
    const double middle = (low + high) / 2, mapped = MapFirstTargetValue(middle);
    if ((target > mappedLow) != (mapped > target)) {
      low = middle;
      mappedLow = mapped;
    } else {
      high = middle;
    }
  }
  if (std::abs(mappedLow - target) < 1e-8) return low;
  // The far end itself is never a middle.
  if (std::abs(MapFirstTargetValue(high) - target) < 1e-8) return high;
  return std::nullopt;
}

ZString ZMultiParameter::FormatValue(const ZParameterRecord& record, double value) const {
  if (&record != &Value) return ZParameterToEditContainer::FormatValue(record, value);
  // The first parameter's text may lead back to this value. The guard marks that its text is being
  // made, and the inner call then falls through to the bank number or percents instead of
  // recursing without end.
  if (ValueMode == ZMultiParameterValueMode::ByFirstParameter && !ZTextGuard::IsSet(&Value)) {
    const ZTextGuard guard(&Value);
    return plugin.GetParameterValueNameFrom01(GetFirst().ParameterID, MapFirstTargetValue(value));
  }
  // Users count banks from 1: with four banks, 0.5 reads as 2.5.
  if (Mode == ZMultiParameterMode::Banks) return ZString::FromDouble((BankCount - 1) * value + 1, 2);
  return FormatPercents(value);
}

ZString ZMultiParameter::GetValueText() const {
  // Asks for the parameter's present text instead of mapping Value, so an edit made to that
  // parameter since shows here.
  if (ValueMode == ZMultiParameterValueMode::ByFirstParameter)
    return plugin.GetParameterValueName(GetFirst().ParameterID);
  return FormatValue(Value, Value.value);
}

std::optional<double> ZMultiParameter::ParseValue(const ZString& text) const {
  const int last = BankCount - 1;
  // Reads what FormatValue writes in the same cases, including the fallback under the guard. With
  // four banks, "3" becomes 2/3.
  if (ValueMode == ZMultiParameterValueMode::Percents || ZTextGuard::IsSet(&Value)) {
    if (Mode != ZMultiParameterMode::Banks) return ReadPercents(text);
    const std::optional<double> number = ReadNumber(text);
    return number ? std::optional((*number - 1) / last) : std::nullopt;
  }

  const ZTextGuard guard(&Value);
  const int parameter = GetFirst().ParameterID;
  const double target = plugin.ParseParameterValueName(parameter, text);
  // The texts of the ends are rounded, perhaps to beyond them, and without interpolation only those of banks are shown.
  const auto findShown = [&](int places) -> std::optional<double> {
    // Tries evenly spaced places, from 0 to 1, and reads their shown texts back: one step covers
    // both ends, `last` steps cover every bank. If an end maps to 0.996 but shows as 1.00, typing
    // 1.00 still finds it.
    for (int i = 0; i <= places; i++) {
      const double place = static_cast<double>(i) / places;
      const ZString shown = plugin.GetParameterValueNameFrom01(parameter, MapFirstTargetValue(place));
      if (std::abs(plugin.ParseParameterValueName(parameter, shown) - target) < 1e-9) return place;
    }
    return std::nullopt;
  };
  if (Mode != ZMultiParameterMode::Banks) {
    const std::optional<double> value = InvertFirstTargetMapping(target);
    // The exact inverse comes first; the texts of the two ends are compared only if it fails.
    return value ? value : findShown(1);
  }
  if (!GetFirst().Interpolate)
    if (const std::optional<double> value = findShown(last)) return value;
  {
    const ZSynchronizerGuard hold(plugin.channelCountLock);
    const auto& banks = GetFirst().Banks;
    // Takes the first pair of neighbours that encloses the target. With banks 0.2 and 0.6 first of
    // four, 0.3 lies a quarter of the way, so the result is 0.25 / 3, about 0.083. Equal
    // neighbours give the lower bank and avoid a division by zero.
    for (int i = 0; i < last; i++) {
      const double from = banks[i], to = banks[i + 1];
      // Banks are floats: their texts read back a little beside them.
      if (target < std::min(from, to) - 1e-7 || target > std::max(from, to) + 1e-7) continue;
      return (i + (from == to ? 0 : std::clamp((target - from) / (to - from), 0.0, 1.0))) / last;
    }
  }
  return findShown(last);
}

double ZMultiParameter::ReadValue(const ZParameterRecord& record, const ZString& text) const {
  if (&record != &Value) return ZParameterToEditContainer::ReadValue(record, text);
  // Text that can't be read gives the present value.
  return ParseValue(text).value_or(Value.value);
}

void ZMultiParameter::SetValueFromText(const ZString& text) {
  const std::optional<double> value = ParseValue(text);
  if (value) Value.Set(*value);
  if (value || Mode == ZMultiParameterMode::Banks) ApplyValue(true);
}

// Banks

void ZMultiParameter::ChangeBanks(const std::function<void(std::span<float>)>& change) {
  {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    // Banks from BankCount upwards are left out and keep what they hold.
    for (const auto& entry : GetParameters())
      change(std::span(entry->Banks).first(static_cast<size_t>(BankCount.Get())));
  }
  ApplyValue(false);
}

double ZMultiParameter::LoadBank(int bank) {
  const double place = static_cast<double>(bank) / (BankCount - 1);
  Value.Set(place);
  // Is not reported to the host here; the caller gets the new value as the answer.
  ApplyValue(false);
  return place;
}

void ZMultiParameter::SaveBank(int bank) {
  if (bank < 0 || bank >= BankCount) return;
  ZSynchronizerGuard hold(plugin.channelCountLock);
  for (const auto& entry : GetParameters())
    entry->Banks[bank] = static_cast<float>(plugin.GetParameter(entry->ParameterID));
}

double ZMultiParameter::MoveBank(int from, int to) {
  from = std::clamp(from, 0, BankCount - 1);
  to = std::clamp(to, 0, BankCount - 1);
  const double place = static_cast<double>(to) / (BankCount - 1);
  // Must come before ChangeBanks, which ends by applying Value to the rearranged banks.
  Value.Set(place);
  ChangeBanks([=](std::span<float> banks) {
    // Banks between the two places shift by one. Moving 0 to 2 turns A B C D into B C A D; moving
    // 2 to 0 gives C A B D.
    const auto first = banks.begin();
    if (from < to)
      std::rotate(first + from, first + from + 1, first + to + 1);
    else
      std::rotate(first + to, first + from, first + from + 1);
  });
  return place;
}

// Value stays, so the parameters move to the bank that now stands at its place.
void ZMultiParameter::ReverseBanks() {
  ChangeBanks([](std::span<float> banks) { std::reverse(banks.begin(), banks.end()); });
}

void ZMultiParameter::SortBanks(int entry, bool descending) {
  std::vector<int> order(static_cast<size_t>(BankCount.Get()));
  for (size_t i = 0; i < order.size(); i++) order[i] = static_cast<int>(i);
  {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    if (entry < 0 || static_cast<size_t>(entry) >= GetParameters().size()) return;
    const auto& keys = GetParameters()[entry]->Banks;
    // Sorts bank numbers, not values, so that the order of one entry can be applied to all of them
    // and each bank stays together. Keys 0.9, 0.1, 0.5 give the ascending order 1, 2, 0. Banks
    // with equal keys keep their sequence.
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return descending ? keys[a] > keys[b] : keys[a] < keys[b]; });
  }
  ChangeBanks([&](std::span<float> banks) {
    // Reordering in place would overwrite values that are still to be read.
    std::array<float, ZValueRangeParameters::MaximumBanks> old;
    std::copy(banks.begin(), banks.end(), old.begin());
    for (size_t i = 0; i < std::min(banks.size(), order.size()); i++) banks[i] = old[order[i]];
  });
}

// Files

void ZMultiParameter::StoreValues(const ZStoreRecord& record) {
  // Serves both directions, so names, defaults and limits agree between saving and loading. Value
  // is written even at its default.
  ZXMLItem& item = record.item;
  StoreField(record, "Name", Name);
  StoreField(record, "Enabled", Enabled, 0);
  StoreField(record, "Group", Group);
  StoreField(record, "Info", Info);
  StoreEnum(record, "Mode", Mode, ZMultiParameterMode::Normal);
  StoreEnum(record, "ValueMode", ValueMode, ZMultiParameterValueMode::Percents);
  StoreField(record, "SwitchTime", SwitchTime, 1);
  if (record.saving)
    item.SetAttribute("Value", Value.value.Get());
  else
    Value.Set(item.GetDouble("Value", Value.value, 0, 1));
  StoreField(record, "DefaultValue", Value.defaultValue, 0.5, 0, 1);
  StoreField(record, "BankCount", BankCount, InitialBanks, FewestBanks, ZValueRangeParameters::MaximumBanks);
}

/// Where the switch stands, unless it rests at the end that the value names.
void ZMultiParameter::StoreSwitch(const ZStoreRecord& record) {
  // Needs Mode and Value, so StoreValues has to come first. A Trigger caught rising at 0.4 saves
  // position 0.4 and direction 1, and glides on after loading. SwitchDirection also marks that a
  // glide is under way: without it, the switch rests.
  ZXMLItem& item = record.item;
  const double end = Value.value >= 0.5;
  if (record.saving) {
    if (IsSwitch() && (switching || position != end)) item.SetAttribute("SwitchPosition", position);
    if (IsSwitch() && switching) item.SetAttribute("SwitchDirection", direction > 0 ? 1 : -1);
    return;
  }
  // At an end it moves nothing: the user may have changed the parameters since.
  position = item.GetDouble("SwitchPosition", end, 0, 1);
  switching = IsSwitch() && item.HasAttribute("SwitchDirection");
  if (switching) direction = item.GetInteger("SwitchDirection", 1, -1, 1) < 0 ? -1 : 1;
}

void ZMultiParameter::SaveTo(ZXMLItem& item) {
  int banks;
  {
    ZSynchronizerGuard hold(plugin.channelCountLock);
    StoreValues({true, item});
    StoreSwitch({true, item});
    // Copied under the same lock as the stored BankCount, so the saved entries match that number
    // even if it changes afterwards.
    banks = BankCount;
  }
  SaveParameters(item, banks, false);
}

void ZMultiParameter::LoadFrom(ZXMLItem& item) {
  ParameterList targets = ReadTargets(item);
  LoadSettings(item, targets);
}

ZMultiParameter::ParameterList ZMultiParameter::ReadTargets(ZXMLItem& item) const {
  // Taken from the item, as the member still holds the old count at this point; the limits are
  // those of StoreValues.
  const int banks =
      static_cast<int>(item.GetInteger("BankCount", InitialBanks, FewestBanks, ZValueRangeParameters::MaximumBanks));
  return LoadParameters(item, banks, false);
}

void ZMultiParameter::LoadSettings(ZXMLItem& item, ParameterList& targets) {
  ZSynchronizerGuard hold(plugin.channelCountLock);
  StoreValues({false, item});
  SwapParameters(targets);
  CancelLearning();
  StoreSwitch({false, item});
}

// Host

void ZMultiParameter::CreateHostParameters(const std::function<void()>& onChange) {
  const auto add = [&](ZParameterRecord& record, const ZString& groupText, int sortKey) -> ParameterBaseCustom& {
    ParameterBaseCustom& adapter = CreateCustomParameter(plugin, record, groupText, sortKey);
    adapter.onChange.AddHandler(this, [onChange](ZOnNotifyParams&) { onChange(); });
    return adapter;
  };

  // Randomizing the plug-in leaves what moves its parameters alone.
  Value.name = hostGroup;
  ZValueRangeParameters& entry = GetFirst();
  for (ZParameterRecord* record : {&Value, &entry.Value, &entry.MaxValue, &entry.Range, &SwitchTime})
    record->randomizable = false;

  // Until this is set, ApplyValue reports nothing and GetIdentifier has no number to give.
  valueAdapter = &add(Value, ZString(), 0);
  valueAdapter->hasUserDefault = true;
  // A change through the adapter moves the targets without being reported again.
  valueAdapter->changeCallbacks.push_back([this](ParameterBaseCustom&) { ApplyValue(false); });
  for (ZParameterRecord* record : {&entry.Value, &entry.MaxValue, &entry.Range, &SwitchTime})
    add(*record, hostGroup, 3);
  for (RangeRecords& copies : hostCopies)
    for (ZParameterRecord& record : copies) add(record, hostGroup, 71);
}

const ZEnumNames& NamesOf(ZMultiParameterMode) {
  // The names stand in the order of the enumerators; a new mode needs its name at the same place.
  static constexpr const char* names[] = {"Normal", "Switch", "Trigger", "Banks"};
  return EnumTable<names>;
}

const ZEnumNames& NamesOf(ZMultiParameterValueMode) {
  static constexpr const char* names[] = {"Percents", "By first parameter"};
  return EnumTable<names>;
}
