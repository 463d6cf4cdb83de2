#include <gtest/gtest.h>

#include "core/base/random.h"
#include "plugin/automation/model_editors.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

using Window = ZSignalEditorSlot::Window;

// Writes the calls down as text, so that a comparison covers their order as well as their number.
struct SignalEditor final : ZSignalEditorSlot {
  void Actualise() override { calls += "shown "; }
  void UpdateWindowLayout(Window window) override { calls += window == Window::Advanced ? "advanced " : "steps "; }
  std::string calls;
};

struct EnvelopeEditor final : ZADSREditorSlot {
  void Actualise() override { shown++; }
  int shown = 0;
};

/// What an editor's timer does, and all that it posts.
void UpdateEditors(ZAudioPlugin& plugin) {
  plugin.UpdateEditors();
  // Without this wait the tests could look at the editors before the posted work has reached them.
  AwaitPosted(GlobalEventProcessor);
}

TEST(ModulatorParameters, ReachTheirSettingsAndReadTheirTexts) {
  TestAdapter adapter;
  // The array counts from 0 and the names from 1, so this one is "LFO 2".
  const ZSignalGenerator& signal = adapter.Modulators[1].Signal;
  const ZADSR& envelope = adapter.Modulators[1].MIDIEnvelope;
  // Times follow 10 s times the fourth power of the position: 0.5 gives 0.0625 * 10 = 0.625 s, and
  // 0.1 gives 1 ms. Settings with a sign follow 2 * position - 1, so 0.498 is -0.004. The shape
  // runs from 0 to 15, and 0.5 lands at 7.5, halfway between two named shapes. Rows without a
  // setting check only the position and its text.
  const struct {
    const char* name;
    double position;
    const char* text;
    const double* setting = nullptr;
    double value = 0;
  } cases[] = {
      {"Shape - Shape", 0.5, "50% More harmonics, 50% Disharmonics", &signal.ShapePosition, 7.5},
      {"Shape - Custom morph", 0.1, "10.0%", &signal.EnvelopeDepth, 0.1},
      {"Shape - Step sequencer", 0.2, "20.0%", &signal.StepDepth, 0.2},
      {"Shape - Smoothness", 0.3, "30.0%", &signal.Smoothness, 0.3},
      {"Shape - Step sequencer - Value 4", 0.75, "50.0%"},
      {"Shape - Transformations - Phase", 0, "-100.0%", &signal.Operations.Phase, -1},
      {"Shape - Transformations - Skew", 0.498, "-0.40%", &signal.Operations.Skew, -0.004},
      {"Shape - Transformations - Full skew", 0.6, "20.0%", &signal.Operations.FullSkew, 0.2},
      {"Shape - Transformations - Halve", 1, "100.0%", &signal.Operations.Halve, 1},
      {"Envelope - Delay", 1, "10000 ms", &envelope.Delay, 10},
      {"Envelope - Attack", 0.5, "625 ms", &envelope.Attack, 0.625},
      {"Envelope - Hold", 0.1, "1.0 ms", &envelope.Hold, 0.001},
      {"Envelope - Decay", 0.2, "16 ms", &envelope.Decay, 0.016},
      {"Envelope - Release", 0, "0 ms", &envelope.Release, 0},
      {"Envelope - Sustain", 0.4, "40.0%", &envelope.Sustain, 0.4},
      {"Envelope - Smoothing", 0.7, "70.0%", &envelope.Smoothing, 0.7},
      {"Envelope - Attack shape", 0.25, "-50.0%", &envelope.AttackShape, -0.5},
      {"Envelope - Decay shape", 0.75, "50.0%", &envelope.DecayShape, 0.5},
      {"Envelope - Release shape", 0.9, "80.0%", &envelope.ReleaseShape, 0.8},
      {"Envelope - Reserved", 0.3, "0.300000"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const int identifier = adapter.FindParameterByIdentifier(ZString("LFO 2 - ") + c.name);
    // The text of a position is asked for and read back before the parameter is set, so neither
    // may depend on where the parameter stands now.
    EXPECT_EQ(adapter.GetParameterValueNameFrom01(identifier, c.position).ToUTF8(), c.text);
    EXPECT_NEAR(adapter.ParseParameterValueName(identifier, c.text), c.position, 1e-12);
    adapter.SetParameter(identifier, c.position);
    EXPECT_NEAR(adapter.GetParameter(identifier), c.position, 1e-12);
    EXPECT_EQ(adapter.GetParameterValueName(identifier).ToUTF8(), c.text);
    if (!c.setting) continue;
    EXPECT_NEAR(*c.setting, c.value, 1e-12);
  }
  // Left by the row "Value 4" at 0.75: steps count from 0 here, and 2 * 0.75 - 1 is 0.5.
  EXPECT_EQ(signal.StepValues[3], 0.5f);
  EXPECT_TRUE(signal.IsRenderPending());

  // The types run from 0 to 37, so the position 0.5 means 0.5 * 37. What is read back is the
  // rounded type, 19 / 37, and no longer 0.5.
  adapter.Set("LFO 2 - Shape - Step sequencer - Shape 7", 0.5);  // 18.5 rounds up
  EXPECT_EQ(signal.StepTypes[6], 19);
  EXPECT_EQ(adapter.Get("LFO 2 - Shape - Step sequencer - Shape 7"), 19.0 / 37);

  // Some step types share their names.
  const int step = adapter.ID("LFO 2 - Shape - Step sequencer - Shape 7");
  for (int type = 0; type <= 37; type++) {
    // The parameter stands at the type while its text is read, and a shared name must lead back to
    // this very type and not to the first one of that name.
    adapter.SetParameter(step, type / 37.0);
    const ZString shown = adapter.GetParameterValueName(step);
    EXPECT_EQ(adapter.ParseParameterValueName(step, shown), type / 37.0) << shown.ToUTF8();
  }
}

// From 10 ms on times have no decimals; on its way to a position and back that time becomes a little less.
TEST(ModulatorParameters, ShowTheSettingItself) {
  // 10 ms lies at the fourth root of 0.001, about 0.178. Calculated back from there it can end
  // just below 10 ms, in the range where times are written with a decimal.
  TestAdapter adapter;
  for (const char* name : {"LFO 1 - Envelope - Attack", "LFO 1 - Envelope - Decay"})
    EXPECT_EQ(adapter.GetParameterValueName(adapter.ID(name)).ToUTF8(), "10 ms");
}

TEST(ModulatorParameters, TellTheHostWhatEditorsChange) {
  // Declared before the adapter that is given its address, so that it is destroyed after it.
  TestHost host;
  TestAdapter adapter;
  adapter.SetHost(&host);
  ZLFO& modulator = adapter.Modulators[1];
  adapter.ConnectEvents();  // no editor yet
  SignalEditor signal;
  EnvelopeEditor envelope;
  const ZViewLink signalLink = modulator.signalEditor.Attach(signal);
  const ZViewLink envelopeLink = modulator.envelopeEditor.Attach(envelope);
  adapter.ConnectEvents();
  // A repeated call must not connect the events twice. Otherwise each change would reach the host
  // twice, and the exact comparison in expectSent would fail.
  adapter.ConnectEvents();  // another window has opened

  // Compares with the values of count parameters in a row, in the order of their identifiers, and
  // empties the host's list for the next check. A count of 0 demands that nothing at all was sent.
  const auto expectSent = [&](const char* first, int count) {
    TestHost::Changes expected;
    for (int i = adapter.ID(first); i < adapter.ID(first) + count; i++)
      expected.emplace_back(i, adapter.GetParameter(i));
    EXPECT_EQ(std::exchange(host.changes, {}), expected) << first;
  };
  const auto edit = [&](const char* first, int count) {
    // Moves each value to the other side of 0.5, so that it is certain to change wherever it
    // stood. SetParameter itself tells the host nothing; the event that follows does.
    for (int i = adapter.ID(first); i < adapter.ID(first) + count; i++)
      adapter.SetParameter(i, adapter.GetParameter(i) > 0.5 ? 0.2 : 0.8);
  };
  edit("LFO 2 - Shape - Shape", 4);
  signal.ShapeParameterChanged.Fire(&signal);
  expectSent("LFO 2 - Shape - Shape", 4);
  edit("LFO 2 - Shape - Smoothness", 1);
  // The same event as before covers four parameters, but now just one of them differs from what
  // the host knows, and only that one is sent.
  signal.ShapeParameterChanged.Fire(&signal);
  expectSent("LFO 2 - Shape - Smoothness", 1);
  edit("LFO 2 - Shape - Transformations - Phase", 4);
  signal.ShapeModifierChanged.Fire(&signal);
  expectSent("LFO 2 - Shape - Transformations - Phase", 4);
  edit("LFO 2 - Shape - Transformations - Phase", 1);
  signal.PhaseChanged.Fire(&signal);
  expectSent("LFO 2 - Shape - Transformations - Phase", 1);
  // The event carries the index of the step, counted from 0, so 6 is "Value 7". It is sent
  // although its value has not changed here.
  signal.StepChanged.Fire({{}, 6});
  expectSent("LFO 2 - Shape - Step sequencer - Value 7", 1);
  edit("LFO 2 - Envelope - Delay", 11);
  envelope.EnvelopeChanged.Fire(&envelope);
  expectSent("LFO 2 - Envelope - Delay", 11);

  // A setting that a modulator moves is no edit, unless it was edited as well.
  const int shape = adapter.ID("LFO 2 - Shape - Shape");
  ZLFO& driver = adapter.Modulators[0];
  Aim(driver, shape);
  driver.SwitchOn();
  {
    // DriveParameter is called with this lock held. Here it plays the part of the driver's own run
    // and moves the shape without any audio.
    ZSynchronizerGuard hold(adapter.channelCountLock);
    adapter.DriveParameter(shape, 0.7);
  }
  signal.ShapeParameterChanged.Fire(&signal);
  expectSent("LFO 2 - Shape - Shape", 0);
  // Written directly, as an editor would. The modulator still drives the parameter, yet this
  // counts as the user's edit; when the driver is switched off, the parameter stands at 3 of 15
  // and not at the driven 0.7.
  modulator.Signal.ShapePosition = 3;
  signal.ShapeParameterChanged.Fire(&signal);
  expectSent("LFO 2 - Shape - Shape", 1);
  driver.SwitchOff();
  EXPECT_EQ(adapter.GetParameter(shape), 3 / 15.0);

  // Hosts record a type also when they know it already.
  modulator.Signal.StepTypes[31] = 37;
  signal.StepTypeChanged.Fire({{}, 31});
  const int last = adapter.ID("LFO 2 - Shape - Step sequencer - Shape 32");
  // A value just beside the real one goes first, so that a host which drops repeated values still
  // sees a change, and the exact value comes last.
  EXPECT_EQ(host.changes, (TestHost::Changes{{last, 1 - 1e-10}, {last, 1}}));
}

TEST(ModulatorParameters, HaveTheirWindowsShowWhatHostsChange) {
  TestAdapter adapter;
  SignalEditor signal;
  EnvelopeEditor envelope;
  const ZViewLink signalLink = adapter.Modulators[0].signalEditor.Attach(signal);
  const ZViewLink envelopeLink = adapter.Modulators[0].envelopeEditor.Attach(envelope);
  // A shape parameter brings its own window to the front, the advanced one or the steps. An
  // envelope parameter reaches just the envelope editor, and one of LFO 2 neither of them, since
  // both belong to LFO 1.
  const struct {
    const char* name;
    const char* signalCalls;
    int envelopeCalls;
  } cases[] = {
      {"LFO 1 - Shape - Smoothness", "shown advanced ", 0},
      {"LFO 1 - Shape - Transformations - Skew", "shown advanced ", 0},
      {"LFO 1 - Shape - Step sequencer - Value 2", "shown steps ", 0},
      {"LFO 1 - Shape - Step sequencer - Shape 2", "shown steps ", 0},
      {"LFO 1 - Envelope - Hold", "", 1},
      {"LFO 2 - Shape - Shape", "", 0},
  };
  for (const auto& c : cases) {
    adapter.Set(c.name, 0.3);
    UpdateEditors(adapter);
    // The exchange clears the notes, so that each case sees its own calls alone.
    EXPECT_EQ(std::exchange(signal.calls, {}), c.signalCalls) << c.name;
    EXPECT_EQ(std::exchange(envelope.shown, 0), c.envelopeCalls) << c.name;
  }
}

TEST(ModulatorParameters, ThatNoEditorShowsLeaveEditorsAlone) {
  TestView view;
  TestAdapter adapter;
  const ZViewLink link = adapter.view.Attach(view);
  // The number is how often the main view is asked to update: once for a frequency that it shows,
  // and not at all for the automated value and a target's range.
  for (const auto& [name, changes] :
       {std::pair{"LFO 1 - Frequency", 1}, {"LFO 1 - Automated value", 0}, {"LFO 1 - Parameter 3 Range", 0}}) {
    adapter.Set(name, 0.3);
    UpdateEditors(adapter);
    EXPECT_EQ(view.calls.exchange(0), changes) << name;
  }
}

TEST(ModulatorParameters, AreRandomizedInAFixedOrder) {
  TestAdapter adapter;
  const ZSignalGenerator& signal = adapter.Modulators[0].Signal;
  const ZADSR& envelope = adapter.Modulators[0].MIDIEnvelope;
  SetRandomState(1);  // 41, 18467, 6334, 26500, 19169, 15724, 11478, 29358, 26962, 24464, 5705, 28145, 23281
  // Delay takes no number. Attack gets the first, 41, and release the fourth, 26500. The attack
  // shape begins at the seventh and the release shape at the eleventh, two numbers for each shape.
  // That makes twelve, so the next one drawn must be 23281; a changed order or an extra draw would
  // shift all that follows.
  adapter.FindAutomationAdapter(adapter.ID("LFO 1 - Envelope - Delay"))->Randomize(0);
  const auto squared = [](int drawn) { return std::pow(drawn / 32767.0, 2); };
  EXPECT_EQ(envelope.Delay, 0);
  EXPECT_NEAR(envelope.Attack, squared(41) * 0.1, 1e-12);
  EXPECT_NEAR(envelope.Release, squared(26500) * 10, 1e-12);
  EXPECT_NEAR(envelope.AttackShape, squared(11478), 1e-12);
  EXPECT_NEAR(envelope.ReleaseShape, -squared(5705), 1e-12);
  EXPECT_EQ(NextRandom(), 23281);

  SetRandomState(1);
  adapter.FindAutomationAdapter(adapter.ID("LFO 1 - Shape - Shape"))->Randomize(0.1);
  // The first number gives (0.00125 - 0.5) * 3 = -1.496, so the shape moves from 5 to about 3.504:
  // with 0.1 it stays within 1.5 of where it was, a tenth of its range on either side.
  EXPECT_NEAR(signal.ShapePosition, 5 + (41 / 32767.0 - 0.5) * 3, 1e-12);
  EXPECT_NEAR(signal.EnvelopeDepth, 18467 / 32767.0, 1e-12);
  EXPECT_EQ(signal.StepDepth, 0);  // drawn below its range
}

}  // namespace
