/*
 * Tests how an effect's parameter records become numbered, normalized automation parameters, and
 * how an effect is created, driven and destroyed through a single function taking opcodes. The
 * fake effect and the fake host write each call they receive into a log, and the tests compare
 * that text, so both the calls and their order count. Taking a log also empties it, so each
 * expectation covers only what happened since the previous one. The count of destroyed effects is
 * static and shared by the tests, which reset it before relying on it.
 */
#include <gtest/gtest.h>

#include <string>

#include "core/base/exception.h"
#include "core/xml/xml_item.h"
#include "plugin/effect/effect.h"
#include "plugin/effect/effect_host.h"
#include "tests/plugin/test_plugin.h"

namespace {

constexpr const char* Shapes[] = {"Off", "Low", "High"};

/// Records "Advanced" (a group), "Gain", a text, "Mix" (hidden), "Bypass" (a boolean outside the group), "Shape".
class Effect : public ZPlugin {
 public:
  Effect() {
    records[0].kind = ZParameterKind::Group;
    records[0].name = "Advanced";
    records[1] = MakeNumberParameter("Gain", "Gain", "", -24, 24, 0, "{+0.2} dB");
    records[1].titlePart = "Amount";
    records[1].smoothed = true;
    records[2].kind = ZParameterKind::Text;
    records[3] = MakeNumberParameter("Mix", "Mix", "", 0, 1, 0);
    records[3].exposed = false;
    records[4].kind = ZParameterKind::Boolean;
    records[4].name = "Bypass";
    // Ends the group opened by record 0, so "Advanced" becomes part of Gain's title but not of the
    // titles of Bypass and Shape.
    records[4].endsGroup = true;
    records[5] = MakeEnumParameter("Shape", "Shape", "", Shapes);
    // Below the default key of the others, which moves this last record to the front of the
    // numbering.
    records[5].sortKey = -1;
    information.parameters = records;
    information.inputBuses = 2;
  }
  ~Effect() override { destroyed++; }

  void SetParameter(int index) override { log += std::to_string(index) + " "; }
  void Update() override { log += "update "; }
  void Store(ZStoreRecord& record) override {
    if (record.saving) return record.item.SetAttribute("Extra", extra);
    // Throwing on a missing attribute lets a test see what ReadParameters has already done when
    // Store fails.
    if (!record.item.HasAttribute("Extra")) throw ZException("No extra.");
    extra = static_cast<int>(record.item.GetInteger("Extra", 0, 0, 99));
  }
  void Process(const ZEffectHostData& data, const float* const* inputs, float* const* outputs, int frames) override {
    longest = std::max(longest, frames);
    // Channel 8 is the first channel of the second input bus, the side-chain. Copying it rather
    // than channel 0 shows whether that bus arrives; the caller must supply it.
    std::copy_n(inputs[8], frames, outputs[0]);
    position = data.position;
  }
  std::string Take() { return std::exchange(log, {}); }

  using ZPlugin::NotifyParameterChanged;

  // The adapters work on these very entries: a test may change one after creating the adapters,
  // and the change takes effect.
  ZParameterRecord records[6];
  std::string log;
  int extra = 0, longest = 0;
  double position = 0;
  static int destroyed;
};
int Effect::destroyed = 0;

int64_t CreateEffect(void* effect, int opcode, ZEffectArguments* arguments) {
  return ServeEffectInterface<Effect>(effect, opcode, arguments);
}

// Stands in for both the plugin's host and the listener of an effect host, with one log for the
// two roles.
struct Host : TestHost, ZEffectHost {
  std::string log;
  void SendAutomation(int identifier, double value) override {
    log += std::to_string(identifier) + "=" + std::to_string(value) + " ";
  }
  void ReportLatency(int samples) override { log += "latency " + std::to_string(samples) + " "; }
  void OnEffectParameterChanged(int record) override { log += "changed " + std::to_string(record) + " "; }
  void OnEffectParametersRead() override { log += "read "; }
  std::string Take() { return std::exchange(log, {}); }
};

}  // namespace

TEST(Automation, NumbersTheEffectsParameters) {
  TestPlugin plugin;
  Effect effect;
  CreateParameterAutomationAdapters(plugin, effect);
  plugin.UpdateAutomationAdapters();
  // Creating the adapters makes the effect use the plugin's own lock, so the two are guarded
  // together.
  EXPECT_EQ(&effect.GetLock(), &plugin.channelCountLock);

  // Only Shape, Gain and Bypass are numbered; the group, the text and the hidden Mix get no
  // identifier.
  ASSERT_EQ(plugin.GetParameterCount(), 3);  // "Shape" has the lowest key
  EXPECT_EQ(plugin.GetParameterID(0).ToUTF8(), "Shape");
  EXPECT_EQ(plugin.GetParameterID(1).ToUTF8(), "Amount - Advanced - Gain");
  EXPECT_EQ(plugin.GetParameterID(2).ToUTF8(), "Bypass");
  EXPECT_EQ(plugin.GetParameterType(0), ZParameterType::Enumeration);
  // Values are normalized over the record's range: the default 0 in -24 to 24 gives (0 + 24) / 48
  // = 0.5. In the other direction, 0.75 gives 0.75 * 48 - 24 = 12.
  EXPECT_EQ(plugin.GetParameterDefaultValue(1), 0.5);

  plugin.SetParameter(1, 0.75);
  EXPECT_EQ(effect.records[1].value, 12);
  EXPECT_EQ(plugin.GetParameterValueName(1).ToUTF8(), "+12.00 dB");
  EXPECT_EQ(plugin.ParseParameterValueName(1, "+12.00 dB"), 0.75);
  // A boolean is not rounded at one half: 0.3 already reads as "On".
  EXPECT_EQ(plugin.GetParameterValueNameFrom01(2, 0.3).ToUTF8(), "On");
  EXPECT_EQ(effect.Take(), "1 ");
  // The change only marks an update as pending. The first call runs it and clears the mark, so the
  // second does nothing.
  effect.ApplyPendingUpdate();
  effect.ApplyPendingUpdate();
  EXPECT_EQ(effect.Take(), "update ");
  plugin.SetParameter(1, 0.25, true);
  EXPECT_EQ(effect.Take(), "") << "quiet";

  // The quiet call above still stored 0.25 * 48 - 24 = -12, and NaN leaves that value alone.
  // Numbers beyond the range are clamped instead, so 5 counts as 1 and gives 24.
  plugin.SetParameter(1, NAN);
  EXPECT_EQ(effect.records[1].value, -12);
  plugin.SetParameter(1, 5);
  EXPECT_EQ(effect.records[1].value, 24);
  // Stored, this would give about 23.9999957. The value stays at 24 because so small a difference
  // counts as no change.
  plugin.SetParameterIfChanged(1, 1 - 0.9e-7);
  EXPECT_EQ(effect.records[1].value, 24);
  // The nearest identifiers outside 0 to 2 are harmless: setting does nothing, and reading gives
  // fixed fallbacks.
  for (int identifier : {-1, 3}) {
    plugin.SetParameter(identifier, 1);
    EXPECT_EQ(plugin.GetParameter(identifier), 0);
    EXPECT_EQ(plugin.GetParameterDefaultValue(identifier), 0.5);
    EXPECT_TRUE(plugin.GetParameterName(identifier).IsEmpty());
  }
}

TEST(Automation, RefusesUnknownKinds) {
  TestPlugin plugin;
  Effect effect;
  effect.records[1].kind = static_cast<ZParameterKind>(6);
  EXPECT_THROW(CreateParameterAutomationAdapters(plugin, effect), ZException);
  // The kind is checked only for exposed records, so hiding the record makes the same call
  // succeed.
  effect.records[1].exposed = false;
  CreateParameterAutomationAdapters(plugin, effect);
  EXPECT_THROW(CreateCustomParameter(plugin, effect.records[2], "", 0), ZException);
}

TEST(Automation, SharesIdentifiersAmongAdapters) {
  struct Adapter : AutomationAdapter {
    explicit Adapter(int size, int key = 0) {
      count = size;
      sortKey = key;
    }
    double values[3] = {};
    int editorUpdates = 0;
    void SetValue(int index, double value, bool) override { values[index] = value; }
    double GetValue(int index) const override { return values[index]; }
    void UpdateEditor() override { editorUpdates++; }
  };
  // Declared ahead of the plugin, which is given references to them, so that they outlive it.
  Adapter a(2), none(0), b(3), before(1, -5);
  TestPlugin plugin;
  for (Adapter* adapter : {&a, &none, &b, &before}) plugin.AddAutomationAdapter(*adapter);
  plugin.UpdateAutomationAdapters();
  // Adapters are ordered by key, and equal keys keep the order of adding. "before" takes
  // identifier 0, "a" takes 1 and 2, "b" takes 3 to 5, and "none", with no parameters, takes
  // nothing.
  AutomationAdapter* const owners[] = {&before, &a, &a, &b, &b, &b};
  const int indexes[] = {0, 0, 1, 0, 1, 2};
  ASSERT_EQ(plugin.GetParameterCount(), 6);
  for (int identifier = 0; identifier < 6; identifier++) {
    int index = -1;
    EXPECT_EQ(plugin.FindAutomationAdapter(identifier, &index), owners[identifier]);
    EXPECT_EQ(index, indexes[identifier]);
  }

  Host host;
  a.SendAutomation(1);  // no host yet
  plugin.SetHost(&host);
  a.values[1] = 0.5;
  a.SendAllAutomation();
  EXPECT_EQ(host.Take(), "1=0.000000 2=0.500000 ");
  // Index 2 of "b" is identifier 3 + 2 = 5.
  b.SendAutomationValue(2, 1);
  EXPECT_EQ(host.Take(), "5=1.000000 ");

  // Requests are merged until the next UpdateEditors, which also clears them, so two requests and
  // two passes make one update.
  plugin.NeedUpdateEditor(a);
  plugin.NeedUpdateEditor(a);
  plugin.UpdateEditors();
  plugin.UpdateEditors();
  EXPECT_EQ(a.editorUpdates, 1);
  EXPECT_EQ(b.editorUpdates, 0);
}

TEST(Automation, PicksParametersAtRandom) {
  TestPlugin plugin;
  Effect effect;
  CreateParameterAutomationAdapters(plugin, effect);
  plugin.UpdateAutomationAdapters();
  ZStringList words;
  EXPECT_GE(plugin.PickRandomParameterID(words), 0);
  // The words exclude parameters whose title contains them, even in part: "Gai" rules out Gain,
  // which leaves only Bypass, number 2. Repeating the draw matters, since a single one could hit 2
  // by chance.
  words.Add("Gai");
  words.Add("Shape");
  for (int i = 0; i < 20; i++) EXPECT_EQ(plugin.PickRandomParameterID(words), 2);
  effect.records[4].randomizable = false;
  // With the last candidate barred from random choice, nothing is left and the result is -1.
  EXPECT_EQ(plugin.PickRandomParameterID(words), -1);
}

TEST(Automation, CustomParametersTellTheirOwner) {
  TestPlugin plugin;
  ZParameterRecord record = MakeNumberParameter("Range", "", "", 0, 2, 1);
  ParameterBaseCustom& adapter = CreateCustomParameter(plugin, record, "LFO 1", 300);
  plugin.UpdateAutomationAdapters();
  int changes = 0;
  // Counts only calls that pass this very adapter. Quiet changes reach these callbacks too, hence
  // 2 below.
  adapter.changeCallbacks.push_back([&](ParameterBaseCustom& a) { changes += &a == &adapter; });
  plugin.SetParameter(0, 1, true);
  plugin.SetParameter(0, 0.5);
  EXPECT_EQ(changes, 2);
  EXPECT_EQ(record.value, 1);
  EXPECT_EQ(plugin.GetParameterID(0).ToUTF8(), "LFO 1 - Range");
}

TEST(EffectHost, OwnsItsEffect) {
  Host listener;
  Effect::destroyed = 0;
  {
    ZAudioEffectPluginHost host("Effect", CreateEffect);
    const ZViewLink link = host.listener.Attach(listener);
    auto& effect = static_cast<Effect&>(host.GetPlugin());
    effect.extra = 7;
    ZXMLItem item("settings");
    effect.WriteParameters(item);
    effect.extra = 0;
    effect.records[1].value = 5;
    effect.ReadParameters(item);
    EXPECT_EQ(effect.extra, 7);
    EXPECT_EQ(effect.records[1].value, 0);
    // Reading the records causes one common update and no SetParameter call for each record.
    EXPECT_EQ(effect.Take(), "update ");
    // Store throws here because the item has no "Extra". The update was already pending by then,
    // so the effect can still catch up with the records.
    EXPECT_THROW(effect.ReadParameters(ZXMLItem("settings")), ZException);
    effect.ApplyPendingUpdate();
    EXPECT_EQ(effect.Take(), "update ") << "the records were read";

    effect.NotifyParameterChanged(3);
    effect.ReadParameterGroup(0, item);
    // Only reading a group is reported to the listener: the log has one "read", although
    // ReadParameters ran twice before.
    EXPECT_EQ(listener.Take(), "changed 3 read ");
    EXPECT_EQ(Effect::destroyed, 0);
  }
  EXPECT_EQ(Effect::destroyed, 1);
}

TEST(Automation, RemovedAdaptersAreDeletedOrKept) {
  TestPlugin plugin;
  Effect effect;
  CreateParameterAutomationAdapters(plugin, effect);
  plugin.UpdateAutomationAdapters();
  EXPECT_THROW(plugin.RemoveAutomationAdapter(3), ZException);
  // The caller now owns the adapter, which goes on working outside the plugin. The remaining
  // identifiers move down at once, so Gain becomes 0.
  const std::unique_ptr<AutomationAdapter> kept = plugin.RemoveAutomationAdapter(0);
  ASSERT_TRUE(kept);
  EXPECT_EQ(kept->GetTitle(0).ToUTF8(), "Shape");
  EXPECT_EQ(plugin.GetParameterCount(), 2);
  EXPECT_EQ(plugin.GetParameterID(0).ToUTF8(), "Amount - Advanced - Gain");
}

TEST(EffectHost, FailsWithoutAnEffect) {
  const ZEffectInterface none = [](void*, int, ZEffectArguments*) -> int64_t { return 0; };
  const ZEffectInterface refuses = [](void*, int, ZEffectArguments*) -> int64_t { return -1; };
  // Creates a real effect but returns 0 when asked for its information. The constructor of the
  // host must then destroy that effect before the exception leaves, as the count of 1 checks.
  const ZEffectInterface silent = [](void* effect, int opcode, ZEffectArguments* arguments) -> int64_t {
    return opcode == static_cast<int>(ZEffectOpcode::GetInformation) ? 0 : CreateEffect(effect, opcode, arguments);
  };
  Effect::destroyed = 0;
  for (ZEffectInterface function : {ZEffectInterface(nullptr), none, refuses, silent})
    EXPECT_THROW(ZAudioEffectPluginHost("Effect", function), ZException);
  EXPECT_EQ(Effect::destroyed, 1) << "the one that gave no information";
}

TEST(EffectProtocol, ServesItsOpcodes) {
  const auto call = [](void* effect, int opcode, uint64_t a = 0, uint64_t b = 0, uint64_t c = 0, uint64_t d = 0) {
    ZEffectArguments arguments{{{1, a}, {1, b}, {1, c}, {1, d}}};
    return CreateEffect(effect, opcode, &arguments);
  };
  const auto address = [](const void* p) { return reinterpret_cast<uint64_t>(p); };
  auto* effect = reinterpret_cast<Effect*>(call(nullptr, 7));
  // With an existing effect, opcode 7 returns that effect instead of creating another.
  EXPECT_EQ(call(effect, 7), static_cast<int64_t>(address(effect)));
  // An opcode that the effect does not handle gives -1, distinct from the 0 of a handled one.
  // Opcodes 14 and 20 are refused here but answered below, where Query and Command are overridden.
  for (int opcode : {-5, 8, 9, 10, 14, 16, 20, 21, 99, 108}) EXPECT_EQ(call(effect, opcode), -1) << opcode;
  for (int opcode : {3, 13, 102, 103, 106, 107}) EXPECT_EQ(call(effect, opcode), 0) << opcode;
  struct Delaying final : ZPlugin {
    void Process(const ZEffectHostData&, const float* const*, float* const*, int) override {}
    int GetLatency() const override { return 64; }
    int64_t Query(uint64_t value) override { return static_cast<int64_t>(value) + 1; }
    int64_t Command(uint64_t first, uint64_t second) override { return static_cast<int64_t>(first - second); }
    void Open() override { opened = true; }
    void Trigger() override { triggered = true; }
    // Opcodes 3 and 13 return 0 whether or not they are overridden, so these flags are needed to
    // show that the calls arrived.
    bool opened = false, triggered = false;
  } delaying;
  EXPECT_EQ(call(static_cast<ZPlugin*>(&delaying), 103), 64);
  EXPECT_EQ(call(static_cast<ZPlugin*>(&delaying), 14, 5), 6);
  EXPECT_EQ(call(static_cast<ZPlugin*>(&delaying), 20, 5, 3), 2);
  EXPECT_EQ(call(static_cast<ZPlugin*>(&delaying), 3), 0);
  EXPECT_EQ(call(static_cast<ZPlugin*>(&delaying), 13), 0);
  EXPECT_TRUE(delaying.opened && delaying.triggered);

  // Without this flag, setting the record calls SetParameter but no Update. Index -1 stands for no
  // single record and brings an update regardless.
  effect->records[1].updatesEffect = false;
  call(effect, 4, 1);
  EXPECT_EQ(effect->Take(), "1 ");
  call(effect, 4, static_cast<uint64_t>(-1));
  EXPECT_EQ(effect->Take(), "-1 update ");

  // A block of any length, with its side-chain.
  const double rate = 48000;
  call(effect, 100, 1, address(&rate));
  std::vector<float> silence(5000), sound(5000, 0.5f), out(5000);
  const float* inputs[16] = {silence.data()};
  inputs[8] = sound.data();
  float* outputs[8] = {out.data()};
  const ZEffectHostData data{.tempo = 60, .position = 1};
  call(effect, 101, address(&data), address(inputs), address(outputs), 5000);
  EXPECT_EQ(out, sound);
  EXPECT_LT(effect->longest, 5000);
  // The block is split, and position keeps what the last piece was given. That piece starts at
  // frame 4096 and has 904 frames left; at tempo 60 a beat lasts one second, so the position has
  // advanced by 4096 / 48000.
  EXPECT_NEAR(effect->position, 1 + 4096 / rate, 1e-9);
  Effect::destroyed = 0;
  // Opcode 1 destroys the effect, so the pointer must not be used after this.
  EXPECT_EQ(call(effect, 1), 0);
  EXPECT_EQ(Effect::destroyed, 1);
}
