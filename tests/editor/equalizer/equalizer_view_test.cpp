// The equalizer's part of the whole editor: graph, band list and band windows, against the host and the sound.

#include "editor/equalizer/equalizer_view.h"

#include "core/io/clipboard.h"
#include "editor/equalizer/band_pictures.h"
#include "editor/equalizer/band_ranges.h"
#include "editor/modulation/midi_settings.h"
#include "editor/shapes/envelope_editor.h"
#include "editor/shell/channel_modes.h"
#include "gui/base/caption_button.h"
#include "gui/graphs/graph_editor.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/selector.h"
#include "plugin/equalizer/six_band.h"
#include "product/effect.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/gui/test_display.h"

namespace {

// The tests act on the real editor with simulated mouse and keys, then look at the result from
// three sides: the values and texts, the parameter names reported to the host, and the gain
// measured through the effect. Helpers turn band values into pixels and open band windows.
// TakeEditedNames empties the list of reported names, so each check covers what was edited since
// the last one. In the modulation tests, MeasureGain also runs the blocks in which modulators
// overwrite fields, and SwitchOff brings back the value the user has set. The last test builds the
// same view by hand on an equalizer without dynamics.
constexpr double Band4Hertz = 632.456;

// Finds the button by its own name among those in the carrier's caption. An unknown name throws,
// so the test stops there instead of clicking on nothing.
ZControl& CaptionButton(ZControl& carrier, const ZString& name) {
  for (const auto& button : carrier.CaptionButtons)
    if (button->Name == name) return *button->Button;
  throw std::runtime_error("No such caption button");
}

// Joins the buttons of all rows, row by row. The tests index the result with the integer of a band
// type, so the order of buttons in the window must stay that of the enumeration.
std::vector<ZControl*> GetTypeButtons(ZControl& window) {
  std::vector<ZControl*> buttons;
  for (ZControl* row : TestGui::Find(window, "bandtype").Children)
    buttons.insert(buttons.end(), row->Children.begin(), row->Children.end());
  return buttons;
}

// The pixel follows from the view and area of the graph at the time of the call, so a spot must be
// computed anew after zooming or resizing. Frequencies are base 10 logarithms of Hertz: 3 stands
// for 1000 Hz.
Spot At(ZGraphEditor& graph, double logFrequency, double gain) {
  return {graph, ZGraphMapping(BandRanges, graph.GetView(), graph.GetGraphArea()).ToNearestPixel({logFrequency, gain})};
}

class EqualizerEditor : public EditorTest {
 protected:
  // Looked up at each call, so it also finds the new graph after the editor was closed and opened
  // again.
  ZGraphEditor& Graph() const { return Get<ZGraphEditor>("Graph"); }
  // The index counts from 0 while names of controls count from 1: Marker(3) belongs to "gain4". It
  // reads the fields of the band, so it follows what a modulator has made of them.
  Spot Marker(int index) const { return At(Graph(), bands[index].Frequency, bands[index].Gain); }
  // The number counts from 1. The name of the window holds no number, so the same name finds it
  // for whichever band was opened.
  ZControl& OpenBandWindow(int number) {
    RightClick(Get("enable" + std::to_string(number)));
    return *FindWindow("EqBandSettingsDynamic");
  }

  // These three belong to the effect and not to the editor, so they can still be read after
  // CloseEditor. Each is initialized from the one before it, so their order matters.
  ZDynamicEqProcessor& equalizer = Effect().GetEqualizer();
  const std::span<BandPoint> bands = equalizer.GetBands();
  BandPoint& band = bands[3];
};

TEST_F(EqualizerEditor, ThresholdArrowRunsAlongTheLevelMeter) {
  ZControl& window = OpenBandWindow(4);
  ZControl &arrow = Find(window, "meters/Threshold"), &bar = Find(window, "Level/Channel0");
  // The two controls lie in different parents, so their edges are compared in absolute
  // coordinates.
  EXPECT_EQ(arrow.AbsPos.x + arrow.ClientRect.left, bar.AbsPos.x + bar.BorderRect.left);
  EXPECT_EQ(arrow.ClientRect.Width(), bar.BorderRect.Width());
}

// The host or a MIDI program may load settings at any moment.
TEST_F(EqualizerEditor, ADragEndsWhenOtherSettingsCome) {
  band.Enabled = true;
  Tick();
  ZXMLItem settings("settings");
  // The saved state holds the band switched on with a gain of 0. Loading it undoes the first move
  // but leaves a marker that can be dragged again.
  plugin.SaveTo(settings);
  Press(Marker(3));
  MoveBy({0, -30});
  EXPECT_GT(band.Gain, 1);
  plugin.LoadFrom(settings);
  Tick();
  // The button is still down here. A drag that went on after the load would write its own gain
  // over the loaded 0.
  MoveBy({0, -30});
  EXPECT_EQ(band.Gain, 0);
  Release();
  // A new press starts a new drag, so the load must end the old one without blocking the next.
  Drag(Marker(3), {0, -30});
  EXPECT_GT(band.Gain, 1);
}

TEST_F(EqualizerEditor, PicturesOfTheTypesGrowInAnOpenWindow) {
  ZControl& button = *GetTypeButtons(OpenBandWindow(4))[1];
  // The reference is kept across the change of scale, and the width is read from it again at the
  // end. The picture must therefore be renewed in the same bitmap.
  const ZBitmap& picture = GetBandTypePicture(equalizer.types.GetInfo(1), button, true);
  const int width = picture.GetWidth();
  SetScale(2);
  Settle();
  // One pixel is left for rounding.
  EXPECT_NEAR(picture.GetWidth(), 2 * width, 1);
}

TEST_F(EqualizerEditor, EachSliderEditsItsOwnParameterInListAndWindow) {
  // The first text is typed in the list and read in the window, the second goes the other way.
  // Some second texts lie outside the range and must be limited: a Q of 30 becomes 20.00, a gain
  // of -99 becomes -24.00 dB. A time of 0 reads as Auto.
  const struct {
    const char *inList, *inWindow, *parameter, *typed, *shown, *typedNext, *shownNext;
  } cases[] = {
      {"freq4", "freq", "Frequency", "1000", "1000 Hz", "300", "300 Hz"},
      {"q4", "Q", "Q", "2", "2.00", "30", "20.00"},
      {"gain4", "settings/Gain", "Gain", "6", "+6.00 dB", "-99", "-24.00 dB"},
      {"dynamics4", "Dynamics/Dynamics", "Dynamics", "-3", "-3.00 dB", "4", "+4.00 dB"},
      {"attack4", "Attack", "Attack", "20", "20 ms", "0", "Auto"},
      {"release4", "Release", "Release", "150", "150 ms", "0", "Auto"},
      {"threshold4", "Threshold", "Threshold", "-24", "-24.0 dB", "-12", "-12.0 dB"},
  };
  ZControl& window = OpenBandWindow(4);
  for (const auto& c : cases) {
    // The expected list has a single name, so a slider that also touched another parameter would
    // fail.
    const Names parameter{std::string("Equalizer band 4 - ") + c.parameter + " 4"};
    TypeValue(Get(c.inList), c.typed);
    EXPECT_EQ(TextOf(Find(window, c.inWindow)), c.shown);
    EXPECT_EQ(TakeEditedNames(), parameter);
    TypeValue(Find(window, c.inWindow), c.typedNext);
    EXPECT_EQ(TextOf(c.inList), c.shownNext);
    EXPECT_EQ(TakeEditedNames(), parameter);
  }
}

TEST_F(EqualizerEditor, AutomatedValueIsNotEchoedAndAnEditBackIsReported) {
  // The gain comes from the host here. The wheel then changes Q, and only Q may be reported:
  // naming the gain as well would send the host its own value back.
  Automate("Equalizer band 4 - Gain 4", "6 dB");
  Wheel(Marker(3), 1);
  EXPECT_EQ(TakeEditedNames(), Names{"Equalizer band 4 - Q 4"});

  Automate("Equalizer band 4 - Dynamics 4", "6 dB");
  // Typing 0 undoes what the host has just set. A comparison with the last value the editor itself
  // knew of would find no difference and keep silent, so the automated 6 dB has to count as the
  // old value.
  TypeValue(Get("dynamics4"), "0");
  EXPECT_EQ(TakeEditedNames(), Names{"Equalizer band 4 - Dynamics 4"});
}

TEST_F(EqualizerEditor, TypeAndSwitchDecideWhichControlsAreEnabled) {
  // Where a type has no gain, dynamics and threshold are disabled with it. No case touches Q
  // itself, so its text changes from 87.5% to 0.71 by the type alone.
  const struct {
    DynamicBandType type;
    bool order, gain, q;
    const char* qText;
  } cases[] = {{DynamicBandType::BandShelfOrderHO, true, true, true, "87.5%"},
               {DynamicBandType::LowSlope, false, true, false, "0.71"},
               {DynamicBandType::Notch, false, false, true, "0.71"},
               {DynamicBandType::HighPass, true, false, true, "0.71"}};
  ZControl& window = OpenBandWindow(4);
  const std::vector<ZControl*> buttons = GetTypeButtons(window);
  ASSERT_EQ(buttons.size(), 14u);
  for (const auto& c : cases) {
    ZControl& button = *buttons[static_cast<int>(c.type)];
    Click(button);
    EXPECT_EQ(TakeEditedNames(), Names{"Equalizer band 4 - Type 4"});
    // Exactly one button may be on, so the previous type has to be switched off by the same click.
    for (ZControl* other : buttons) EXPECT_EQ(dynamic_cast<ZButton&>(*other).IsSwitched(), other == &button);
    EXPECT_EQ(Find(window, "Order").IsEnabled(), c.order);
    EXPECT_EQ(Find(window, "settings/Gain").IsEnabled(), c.gain);
    EXPECT_EQ(Find(window, "Q").IsEnabled(), c.q);
    for (const char* name : {"gain4", "dynamics4", "threshold4"}) EXPECT_EQ(Get(name).IsEnabled(), c.gain) << name;
    EXPECT_EQ(Get("q4").IsEnabled(), c.q);
    EXPECT_EQ(TextOf("q4"), c.qText);
  }
  // The last case has left the band at HighPass, a type whose order can be chosen. The order then
  // shows up in the text of a type button.
  Click(Find(window, "Order"));
  ChooseFromMenu("24 dB/oct");
  EXPECT_NE(TextOf(*buttons[12]).find("24 dB/oct"), std::string::npos);

  // A double click chooses the type and closes the window, so neither the window nor its buttons
  // are used after this line.
  DoubleClick(*buttons[0]);
  EXPECT_EQ(band.Type, 0);
  EXPECT_FALSE(FindWindow("EqBandSettingsDynamic"));
  // The band is on by now, so this click switches it off and its fields in the list are disabled.
  Click(Get("enable4"));
  for (const char* name : {"type4", "freq4", "gain4"}) EXPECT_FALSE(Get(name).IsEnabled()) << name;
}

TEST_F(EqualizerEditor, EnterClosesTheBandWindowAndChangesOnlyAChosenType) {
  // Written straight into the field. If Enter took some default button instead of leaving the type
  // alone, the band would no longer be a HighSlope.
  band.Type = static_cast<int>(DynamicBandType::HighSlope);
  OpenBandWindow(4);
  Key(ZKeyCode::Enter);
  EXPECT_FALSE(FindWindow("EqBandSettingsDynamic"));
  EXPECT_EQ(band.Type, static_cast<int>(DynamicBandType::HighSlope));

  // Focus is moved without a click, so it is Enter that chooses the type here.
  GetTypeButtons(OpenBandWindow(4))[static_cast<int>(DynamicBandType::Notch)]->SetFocus();
  Key(ZKeyCode::Enter);
  EXPECT_FALSE(FindWindow("EqBandSettingsDynamic"));
  EXPECT_EQ(band.Type, static_cast<int>(DynamicBandType::Notch));
}

TEST_F(EqualizerEditor, HostIsToldOfAllThatResetInvertAndPasteChange) {
  const std::string gain = "Equalizer band 4 - Gain 4", dynamics = "Equalizer band 4 - Dynamics 4";
  TypeValue(Get("gain4"), "6");
  TypeValue(Get("dynamics4"), "-12");
  // Drops the names of the two values just typed, which would otherwise show up in the next check.
  TakeEditedNames();
  ZControl& window = OpenBandWindow(4);

  // The button in the window turns both signs: the gain goes from 6 to -6 and dynamics from -12 to
  // +12.
  Click(CaptionButton(Find(window, "settings"), "InvertGain"));
  EXPECT_EQ(TextOf(Find(window, "settings/Gain")), "-6.00 dB");
  EXPECT_EQ(TextOf("dynamics4"), "+12.00 dB");
  EXPECT_EQ(TakeEditedNames(), (Names{gain, dynamics}));
  // The button over the list turns the gains alone: -6 becomes +6, while dynamics stays at +12.
  // Hence a single name is reported.
  Click(CaptionButton(Get("Bands"), "Invert"));
  EXPECT_EQ(TextOf("gain4"), "+6.00 dB");
  EXPECT_EQ(TextOf("dynamics4"), "+12.00 dB");
  // Negating 0.0 gives -0.0, which compares equal to 0, so only the sign bit can tell that a flat
  // band was left as it was.
  EXPECT_FALSE(std::signbit(bands[0].Gain));
  EXPECT_EQ(TakeEditedNames(), Names{gain});

  // Copied before the reset, so that the paste at the end has values to bring back.
  Click(CaptionButton(window, "copy"));
  // The check at the top of the second round shows that "no" has kept the gain. The second answer
  // then lets the reset happen.
  for (const char* answer : {"nobutton", "yesbutton"}) {
    EXPECT_EQ(TextOf("gain4"), "+6.00 dB");
    // The answer is prepared before the click, because the click that asks the question does not
    // return until it is answered.
    InModal([&](ZControl& question) { Click(Find(question, answer)); });
    Click(CaptionButton(Get("Bands"), "Reset"));
  }
  EXPECT_NEAR(MeasureGain(Band4Hertz), 0, 0.01);
  EXPECT_EQ(TakeEditedNames(), (Names{gain, dynamics}));
  Click(CaptionButton(window, "paste"));
  // Gain and dynamics are reported again, since the reset has changed just these two and the paste
  // restores them.
  EXPECT_EQ(TakeEditedNames(), (Names{gain, dynamics}));
}

TEST_F(EqualizerEditor, BandIsPastedIntoAnotherAndABrokenOneIsRefused) {
  TypeValue(Get("gain4"), "-9");
  Click(CaptionButton(OpenBandWindow(4), "copy"));
  ZControl& window = OpenBandWindow(2);
  Click(CaptionButton(window, "paste"));
  EXPECT_EQ(TextOf(Find(window, "freq")), "632 Hz");
  // Both bands now cut 9 dB at the same frequency, which adds up to -18 dB.
  EXPECT_NEAR(MeasureGain(Band4Hertz), -18, 0.05);

  // The element is never closed, so it cannot be parsed. The paste has to report one error and
  // leave band 2 with the -9 dB of the first paste.
  const std::string_view cut = R"(<EqBand x="2" y="3"><Harmonics/>)";
  ZClipboard::SetData(RegisterClipboardType("EqBand"), ZByteBuffer(std::vector<uint8_t>(cut.begin(), cut.end())));
  Click(CaptionButton(window, "paste"));
  EXPECT_EQ(TakeErrors().size(), 1u);
  EXPECT_EQ(TextOf("gain2"), "-9.00 dB");
}

// Modulators move the fields themselves, so what an edit finds there need not be what the user has set.
TEST_F(EqualizerEditor, EditsOfAModulatedBandStartFromWhatTheUserHasSet) {
  constexpr int Count = 3;
  const struct {
    std::string name;
    const char *typed, *shown;
  } parameters[Count] = {{"Equalizer band 4 - Gain 4", "-12", "-12.00 dB"},
                         {"Equalizer band 4 - Frequency 4", "200", "200 Hz"},
                         {"Equalizer band 4 - Q 4", "1", "1.000000"}};
  const auto press = [&](int number, const char* button) { Click(CaptionButton(OpenBandWindow(number), button)); };
  // A spot 30 pixels to the right of the marker, where the bar for the width can be grabbed. It is
  // computed when the edit runs, because the modulators have moved the marker by then.
  const auto widthBar = [&] {
    const Spot marker = Marker(3);
    return Spot{marker.control, marker.point + ZPoint{30, 0}};
  };
  // Each edit may change its own value only, and must start from the typed one. Inverting -12 dB
  // gives exactly +12.00 dB, whatever gain the modulator shows at that moment.
  const struct {
    const char* edit;
    std::function<void()> run;
    const char* expected[Count];  // null: anything
  } cases[] = {
      {"invert all", [&] { Click(CaptionButton(Get("Bands"), "Invert")); }, {"+12.00 dB", "200 Hz", "1.000000"}},
      {"invert one",
       [&] { Click(CaptionButton(Find(OpenBandWindow(4), "settings"), "InvertGain")); },
       {"+12.00 dB", "200 Hz", "1.000000"}},
      {"drag upwards",
       [&] {
         // With Shift an upward drag changes the gain alone.
         Drag(Marker(3), {0, -20}, ZKeys::Shift);
       },
       {nullptr, "200 Hz", "1.000000"}},
      {"drag sideways",
       [&] {
         // With Alt a sideways drag changes the frequency alone.
         Drag(Marker(3), {20, 0}, ZKeys::Alt);
       },
       {"-12.00 dB", nullptr, "1.000000"}},
      {"drag sideways without a key",
       [&] {
         // Both directions are free here, yet a gain in which the hand did not move must not be
         // written with its modulated value.
         Drag(Marker(3), {20, 0});
       },
       {"-12.00 dB", nullptr, "1.000000"}},
      {"fine drag upwards",
       [&] {
         // With Ctrl 20 pixels make 0.48 dB, from -12 to -11.52 dB. A start from the modulated
         // gain would end elsewhere.
         Drag(Marker(3), {0, -20}, ZKeys::Ctrl);
       },
       {"-11.52 dB", "200 Hz", "1.000000"}},
      {"turn the wheel", [&] { Wheel(Marker(3), 2); }, {"-12.00 dB", "200 Hz", "0.717673"}},
      {"drag the width",
       [&] {
         // 10 pixels on the bar narrow Q from 1 to 0.717673, the same as two steps of the wheel in
         // the case before.
         Drag(widthBar(), {10, 0});
       },
       {"-12.00 dB", "200 Hz", "0.717673"}},
      {"copy", [&] { press(4, "copy"), press(4, "paste"); }, {"-12.00 dB", "200 Hz", "1.000000"}},
  };
  for (const auto& c : cases) {
    for (int i = 0; i < Count; i++) {
      // The value is set first and then modulated, each parameter by a modulator of its own. Every
      // case thus begins with the same three values, whatever the previous one left behind.
      Automate(parameters[i].name, parameters[i].typed);
      Modulate(parameters[i].name, i);
    }
    // The result is not needed: the blocks let the modulators write into the fields. The next line
    // makes sure that they did, as the test would prove nothing otherwise.
    MeasureGain(1000);
    for (const auto& parameter : parameters) ASSERT_NE(ParameterText(parameter.name), parameter.shown);
    c.run();
    // More blocks let the modulators overwrite the fields after the edit, so the edit must have
    // reached the stored value and not just the field.
    MeasureGain(1000);
    for (int i = 0; i < Count; i++) plugin.Modulators[i].SwitchOff();
    for (int i = 0; i < Count; i++) {
      const std::string text = ParameterText(parameters[i].name);
      // The null has to be tested first, since a string must not be compared with a null pointer.
      EXPECT_TRUE(!c.expected[i] || text == c.expected[i]) << c.edit << ": " << text;
    }
  }
}

// The control shows what a modulator makes of the parameter, but the hand moves what the user has set.
TEST_F(EqualizerEditor, StepsOfAModulatedParameterStartFromWhatTheUserHasSet) {
  // Opens the window of the second modulator, which the table below looks into. The button counts
  // from 0 and the window from 1.
  Click(Get("lfo1"));
  // The last text is the value after two steps of 25. Gain 4 moves by 1.2 dB a step: 3.00, 4.20,
  // 5.40. The frequency is multiplied by about 1.1885 each time: 0.50, 0.594, 0.7063 Hz.
  const struct {
    std::string parameter;
    ZControlValue& control;
    const char *set, *stepped;
  } cases[] = {
      {"Equalizer band 4 - Gain 4", Get<ZControlValue>("gain4"), "+3.00 dB", "+5.40 dB"},
      {"Output gain", Get<ZControlValue>("GainOut"), "+3.00 dB", "+4.20 dB"},
      {"MultiParameter 1", Get<ZControlValue>("MultiParameters/value"), "30.0%", "35.0%"},
      {"LFO 2 - Frequency", Find<ZControlValue>(*FindWindow("ModulatorEditor2"), "Frequency/Frequency"), "0.50 Hz",
       "0.7063 Hz"},
  };
  ZLFO& modulator = plugin.Modulators[0];
  for (const auto& c : cases) {
    Automate(c.parameter, c.set);
    Modulate(c.parameter);
    // In the second round the modulator has written over the field again, so the step has to go on
    // from the result of the first one.
    for (int i = 0; i < 2; i++) {
      MeasureGain(1000);
      ASSERT_NE(ParameterText(c.parameter), c.set);
      c.control.StepValue(25);
    }
    MeasureGain(1000);
    modulator.SwitchOff();
    EXPECT_EQ(ParameterText(c.parameter), c.stepped) << c.parameter;
  }

  ZLFO& other = plugin.Modulators[1];
  const ZParameterRecord& length = other.SyncLength;
  other.HostSync.enabled = true;
  // The length is set to 2 and modulated to more than 3. One click on the arrow must give 2 + 1 =
  // 3, while a step from the modulated length would end higher.
  plugin.SetParameterFromHost(FindParameter("LFO 2 - Length"), length.ToNormalized(2));
  Modulate("LFO 2 - Length");
  MeasureGain(1000);
  ASSERT_GT(length.Get(), 3);
  Click(Find(*FindWindow("ModulatorEditor2"), "synclength/Up"));
  modulator.SwitchOff();
  EXPECT_EQ(length.Get(), 3) << "the arrow of a switcher";

  Modulate("Output gain");
  MeasureGain(1000);
  // The gain still is at the +4.20 dB that the table left. Escape has to bring back this value and
  // not the modulated one found at the press.
  Press(Get("GainOut"));
  MoveBy({0, -10});
  MeasureGain(1000);
  Key(ZKeyCode::Escape);
  Release();
  modulator.SwitchOff();
  EXPECT_EQ(ParameterText("Output gain"), "+4.20 dB") << "a drag that was given up";

  Automate("High-pass", "100 Hz");
  Modulate("High-pass");
  MeasureGain(1000);
  ASSERT_NE(ParameterText("High-pass"), "100 Hz");
  // The line is taken where the modulator has put it and moved straight down. As the pointer keeps
  // its x, the frequency must not be written, or the modulated one would become the user's.
  Drag(At(Graph(), Effect().GetControl(GlobalControl::HighPass).value, 0), {0, 9});
  modulator.SwitchOff();
  EXPECT_EQ(ParameterText("High-pass"), "100 Hz") << "a line in the graph that was not moved sideways";
}

// Controls notify a moment after they have written, and blocks do not wait for that.
TEST_F(EqualizerEditor, EditsOfModulatedParametersSurviveTheBlocksBeforeTheirReport) {
  Click(Get("lfo1"));
  Click(Get("multiparam0"));
  ZControl &modulatorWindow = *FindWindow("ModulatorEditor2"), &multiWindow = *FindWindow("MultiParameterEditor1");
  ControllerEditor& midiWindow = Editor().GetControllerEditor();
  midiWindow.Open();
  Editor().TopLevel.ActivateWindow();
  // These helpers act on the control directly and do not wait, unlike simulated input. The
  // notification is thus still to come when the blocks run.
  const auto type = [&](const char* control, const char* text) { Get<ZControlValue>(control).EnterValueText(text); };
  const auto turn = [](ZControl& window, const char* control) {
    Find<ZControlValue>(window, control).SetNormalizedValue(0.3);
  };
  struct {
    std::string parameter;
    std::function<void()> edit;
  } cases[] = {
      {"Equalizer band 4 - Gain 4", [&] { type("gain4", "5"); }},
      {"Equalizer band 4 - Frequency 4", [&] { type("freq4", "200"); }},
      {"Equalizer band 4 - Enable 4", [&] { Get<ZButton>("enable4").Click(); }},
      {"Output gain", [&] { type("GainOut", "-6"); }},
      {"MultiParameter 1", [&] { Get<ZControlValue>("MultiParameters/value").SetNormalizedValue(0.3); }},
      {"LFO 2 - Frequency", [&] { turn(modulatorWindow, "Frequency/Frequency"); }},
      {"LFO 2 - Phase", [&] { turn(modulatorWindow, "syncphase"); }},
      {"MultiParameter 1 - Switch time", [&] { turn(multiWindow, "SwitchTime"); }},
      {"MIDI controllers - Controller 1 Value", [&] { turn(midiWindow, "Controllers/Value"); }},
      {"MIDI controllers - Controller 1 Range", [&] { turn(midiWindow, "Controllers/Depth"); }},
      {"MIDI controllers - Controller 1 Invert", [&] { Find<ZCheckBox>(midiWindow, "Controllers/Invert").Toggle(); }},
      {"MIDI note controllers - Note controller 1 MaxValue", [&] { turn(midiWindow, "Notes/MaxValue"); }},
      {"High-pass",
       [&] {
         // The three events are handed to the graph directly, so that here, too, nothing is
         // settled between the edit and the blocks.
         const Spot line = At(Graph(), Effect().GetControl(GlobalControl::HighPass).value, 0);
         const ZPoint at = line.control.AbsPos + line.point;
         for (const auto& [type, x] : {std::pair{ZSystemEvent::LeftDown, at.x},
                                       {ZSystemEvent::MouseMove, at.x + 30},
                                       {ZSystemEvent::LeftUp, at.x + 30}})
           Graph().DispatchInput({.Type = type, .X = x, .Y = at.y});
       }},
  };
  // Silence will do, since the blocks serve to move the modulator. Both channels share one buffer
  // for input and output, and the other slots are null.
  float sound[480] = {};
  const float* inputs[ZAudioPlugin::SlotCount] = {sound, sound};
  float* outputs[ZAudioPlugin::SlotCount] = {sound, sound};
  ZLFO& modulator = plugin.Modulators[0];
  for (const auto& c : cases) {
    Modulate(c.parameter);
    MeasureGain(1000);
    TakeEditedNames();
    c.edit();
    // Taken before any block runs, so this is the text of the edit itself.
    const std::string edited = ParameterText(c.parameter);
    // Runs until the modulator has visibly replaced the edited value. The limit of 1000 blocks
    // makes a modulator that stands still fail at the check below instead of hanging the test.
    for (int block = 0; block < 1000 && ParameterText(c.parameter) == edited; block++)
      plugin.ProcessHostBlock(inputs, outputs, std::size(sound));
    ASSERT_NE(ParameterText(c.parameter), edited) << c.parameter;
    // Only now does the late notification arrive, when the field already holds the modulated
    // value. It must still name the parameter and keep the edited value as the one set.
    Settle();
    EXPECT_EQ(TakeEditedNames(), Names{c.parameter});
    modulator.SwitchOff();
    EXPECT_EQ(ParameterText(c.parameter), edited) << c.parameter;
  }
}

TEST_F(EqualizerEditor, AutomaticEqualizerKnowsItsBandsWhileAModulatorMovesThem) {
  FelquistCore& core = Effect().GetAutomaticEqualizer();
  // The first call starts the analysis and the second ends it. The measurement between them
  // supplies the sound to analyse.
  core.ToggleAnalysis(FelquistCore::Analysis::Target);
  MeasureGain(1000);
  core.ToggleAnalysis(FelquistCore::Analysis::Target);
  core.SwitchDrawing(true);
  core.SwitchDrawing(false);
  core.Equalize(false);
  // The calculation goes on after Equalize has returned, and a negative progress tells that it is
  // over.
  ASSERT_TRUE(WaitUntil([&] { return core.GetProgress() < 0; }));
  Settle();
  ASSERT_NE(bands[0].Gain, 0);
  // The bands are still those the automatic equalizer has made, so it would not overwrite work of
  // the user. A modulated gain must not change that, but a typed one must.
  ASSERT_FALSE(core.WouldReplaceBands());

  Modulate("Equalizer band 1 - Gain 1");
  MeasureGain(1000);
  EXPECT_FALSE(core.WouldReplaceBands());
  TypeValue(Get("gain1"), "7");
  EXPECT_TRUE(core.WouldReplaceBands());
}

TEST_F(EqualizerEditor, BandOnOneChannelGetsASecondCurve) {
  // Looks at one pixel at 5 dB, 0.1 decades above the centre of band 4, which is about 796 Hz.
  const auto hasGreenCurve = [&] {
    const ZColor pixel = GetPixel(At(Graph(), std::log10(Band4Hertz) + 0.1, 5));
    return pixel.green > pixel.blue + 20;
  };
  TypeValue(Get("gain4"), "12");
  EXPECT_FALSE(hasGreenCurve());
  auto& channels = Find<ZSelector>(OpenBandWindow(4), "Channels");
  // The third item takes the band away from the left channel. That is the one measured, so its
  // gain falls from 12 dB to 0.
  Click({channels, {channels.GetItemRect(2).left + 5, channels.GetItemRect(2).top + 5}});
  EXPECT_NEAR(MeasureGain(Band4Hertz), 0, 0.01) << "the left channel";
  EXPECT_TRUE(hasGreenCurve());
}

TEST_F(EqualizerEditor, AnOpenBandWindowFollowsTheChannelMode) {
  // A pointer, because the window is opened anew in each round and a reference could not be moved
  // to it.
  ZControl* window = &OpenBandWindow(4);
  for (const ZChannelMode mode : {ZChannelMode::MonoStereo, ZChannelMode::Left, ZChannelMode::LeftRight}) {
    SetChannelMode(plugin, mode);
    Settle();
    // The pictures of the window that was open during the change are copied first, then compared
    // with those of a freshly opened one.
    const ZBitmap channels = GetPixels(Find(*window, "settings")), meters = GetPixels(Find(*window, "meters"));
    window = &OpenBandWindow(4);
    // A plain comparison, since EXPECT_EQ would print all pixels on a failure.
    EXPECT_TRUE(GetPixels(Find(*window, "settings")).GetPixels() == channels.GetPixels()) << static_cast<int>(mode);
    EXPECT_TRUE(GetPixels(Find(*window, "meters")).GetPixels() == meters.GetPixels()) << static_cast<int>(mode);
  }
}

TEST_F(EqualizerEditor, ShiftListensAtThePointerUntilTheButtonIsReleasedOrTheCaptureLost) {
  const Spot spot = At(Graph(), 3.7, 12);  // 5 kHz
  // Without Shift a press must leave the sound alone.
  Press(spot);
  EXPECT_NEAR(MeasureGain(100), 0, 0.01);
  Release();
  for (const bool released : {true, false}) {
    Press(spot, ZKeys::Shift);
    // Under the pointer the sound passes unchanged, while 100 Hz, far below it, is cut.
    EXPECT_NEAR(MeasureGain(5012), 0, 0.5);
    EXPECT_LT(MeasureGain(100), -20);
    released ? Release() : ClickOutside();
    EXPECT_NEAR(MeasureGain(100), 0, 0.01);
  }
  Press(spot, ZKeys::Shift);
  // The host hides the editor with the button still down and no release arrives, so the editor has
  // to notice it in the course of time and end the listening.
  GetNative(Editor()).hiddenByHost = true;
  Advance(1000);
  EXPECT_NEAR(MeasureGain(100), 0, 0.01);
  GetNative(Editor()).hiddenByHost = false;
  Release();

  Press(spot, ZKeys::Shift);
  Release(ZKeys::Shift);
  // The system sends the second of two quick presses as a double click and not as a press, so it
  // is queued in this raw form.
  GetDisplay().QueueMouse({.type = RawInput::Type::DoubleClick,
                           .keys = RawInput::Left | RawInput::Shift,
                           .button = RawInput::Left});
  Settle();
  EXPECT_LT(MeasureGain(100), -20) << "a second quick press listens, too, and puts no band there";
  Release();
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_F(EqualizerEditor, AutoListenPlaysABandAloneFromThePressOn) {
  band.Gain = 12;
  // The gain was written past the controls, so the filters have to be updated by hand.
  equalizer.UpdateFilters();
  Click(Get("AutoListen"));
  for (const ZPoint part : {ZPoint{0, 0}, {30, 0}}) {  // the marker and its width bar
    // The flank of the band lifts 100 Hz a little. Once the band is heard alone, the same
    // frequency is cut, which tells the two states apart.
    EXPECT_GT(MeasureGain(100), 0);
    Press({Graph(), Marker(3).point + part});
    EXPECT_LT(MeasureGain(100), -5);
    Release();
  }
  EXPECT_EQ(TakeEditedNames(), Names{});
}

TEST_F(EqualizerEditor, PassLinesAndSlopesFilterTheSound) {
  // Takes the line at the lower edge of the range and pulls it to 1000 Hz. Both spots have the
  // same gain, so the movement is purely sideways.
  Drag(At(Graph(), BandRanges.MinX, 12), At(Graph(), 3, 12).point - At(Graph(), BandRanges.MinX, 12).point);
  EXPECT_EQ(TakeEditedNames(), Names{"High-pass"});
  // 250 Hz lies two octaves below 1000 Hz: 2 x 12 dB make 24, and after the change of type 2 x 24
  // dB make 48.
  EXPECT_NEAR(MeasureGain(250), -24, 0.5);
  Click(Get("HPType"));
  ChooseFromMenu("HP 24");
  EXPECT_NEAR(MeasureGain(250), -48, 1);

  Drag(At(Graph(), BandRanges.MaxX, 12), {-50, 0});
  EXPECT_EQ(TakeEditedNames(), Names{"Low-pass"});
}

TEST_F(EqualizerEditor, DetectorIsHeardOnlyWhileItsWindowIsOpen) {
  TypeValue(Get("dynamics4"), "-1");
  // Switches the monitor on and checks that 10 kHz is cut, as only the band of the detector is
  // heard now. It leaves the monitor on, for the caller to end in different ways.
  const auto monitor = [&](ZControl& window) {
    Click(CaptionButton(Find(window, "Bandpass"), "Monitor"));
    EXPECT_LT(MeasureGain(10000), -10);
  };
  Press(Marker(3), ZKeys::RightButton | ZKeys::Ctrl);
  Release(ZKeys::RightButton);  // Ctrl is let go before the button
  monitor(*FindWindow("Band 4 advanced settings"));
  ClickOutside();
  EXPECT_NEAR(MeasureGain(10000), 0, 0.1);

  // Prepared before the click on the Advanced button further down, which does not return until
  // this window is closed.
  InModal([&](ZControl& window) {
    monitor(window);
    Click(Find(window, "okbutton"));
  });
  Click(CaptionButton(Find(OpenBandWindow(4), "Dynamics"), "Advanced"));
  EXPECT_NEAR(MeasureGain(10000), 0, 0.1);

  RightClick(Get("type4"));
  ZControl& floating = *FindWindow("EqBandAdvancedDynamicSettings");
  const auto& button = dynamic_cast<ZButton&>(CaptionButton(Find(floating, "Bandpass"), "Monitor"));
  // The monitor is switched on in the floating window, while the window opened next is the one
  // that is closed. Closing it ends the monitor all the same, and the button here must follow.
  monitor(floating);
  InModal([&](ZControl& window) { Click(Find(window, "okbutton")); });
  Click(CaptionButton(Find(OpenBandWindow(4), "Dynamics"), "Advanced"));
  EXPECT_NEAR(MeasureGain(10000), 0, 0.1) << "every such window ends it";
  EXPECT_FALSE(button.IsSwitched()) << "the other window says so";
  monitor(floating);
  // Closing the whole editor with the monitor on must not leave the sound filtered.
  CloseEditor();
  EXPECT_NEAR(MeasureGain(10000), 0, 0.1);
  EXPECT_EQ(equalizer.meterBand, -1);
}

TEST_F(EqualizerEditor, LevelTransformationCurveChangesTheSound) {
  TypeValue(Get("dynamics4"), "-12");
  RightClick(Get("type4"));
  auto& curve = Find<ZEnvelopeEditorControl>(*FindWindow("EqBandAdvancedDynamicSettings"), "GainShapeGraph");
  Click(CaptionButton(curve, "Enable"));
  const double before = MeasureGain(Band4Hertz);

  const ZGraphMapping mapping = curve.GraphEditor.GetViewMapping();
  // Lifts the point at 0 from 0 to 1, so the full 12 dB of dynamics apply to the measured tone,
  // which before reached less than 10.
  Drag({curve.GraphEditor, mapping.ToNearestPixel({0, 0})},
       mapping.ToNearestPixel({0, 1}) - mapping.ToNearestPixel({}));
  EXPECT_GT(before, -10);
  EXPECT_NEAR(MeasureGain(Band4Hertz), -12, 0.2);
}

TEST_F(EqualizerEditor, CollapsedPanelsAreSettingsAndGiveTheirHeightToTheGraph) {
  EXPECT_TRUE(Get("AutoEqualizer").IsCollapsed());
  const ZPoint windowSize = Editor().GetSize();
  const int graphHeight = Graph().GetSize().y;
  Get("Bands").ToggleCollapsed();
  // The height of the folded panel goes to the graph, while the window keeps its size.
  EXPECT_GT(Graph().GetSize().y, graphHeight + 100);
  EXPECT_EQ(Editor().GetSize(), windowSize);
  CloseEditor();
  OpenEditor();
  EXPECT_TRUE(Get("Bands").IsCollapsed());

  // Written behind the back of the editor, which has to find the change at its next tick.
  Effect().bandsPanelCollapsed = false;  // as a load does
  Tick();
  EXPECT_FALSE(Get("Bands").IsCollapsed());

  // Zoomed in to a fifth of the height, so that a stray press on the graph would have a view to
  // change.
  Graph().SetView({0, 1, 0.8, 1});
  Click(Get("Bands/CaptionPanel/Collapse"));
  EXPECT_TRUE(Get("Bands").IsCollapsed());
  PressAgain();
  EXPECT_EQ(Graph().GetView().MinY, 0.8) << "a double click on the arrows also scrolled what came under the pointer";
}

TEST_F(EqualizerEditor, AreasButtonLeadsToTheAreasWindow) {
  InModal([&](ZControl& window) {  // without stored presets there is no menu before it
    EXPECT_EQ(TextOf(window), "Area settings");
    Click(Find(window, "okbutton"));
  });
  Click(Get("Areas"));
}

TEST_F(EqualizerEditor, ZoomSurvivesAutomationAndReopening) {
  Wheel(At(Graph(), 2, 10), 3);
  const ZGraphRanges view = Graph().GetView();
  ASSERT_LT(view.MaxX, 0.9);
  // A change by the host must not reset the view, and neither must closing the editor.
  Automate("Output gain", "3 dB");
  CloseEditor();
  OpenEditor();
  EXPECT_NEAR(Graph().GetView().MaxX, view.MaxX, 1e-6);
  EXPECT_NEAR(Graph().GetView().MinY, view.MinY, 1e-6);
}

TEST_F(GuiTest, SixBandEqualizerHasTheSameViewWithoutDynamics) {
  // There is no plugin or host here, so the test itself supplies the sample rate, the window and
  // the graph. The view is declared last and thus destroyed first, before the equalizer and the
  // graph that it refers to.
  ZEqualizerProcessor equalizer;
  equalizer.sampleRate = 48000;
  ZWindow owner;
  auto& graph = owner.Add<ZGraphEditor>("EqEditor");
  owner.SetClientControl(&graph);
  ZEqualizerView view(equalizer, graph, ZValueControlKind::Tracker);
  Show(owner, {600, 300});

  RightClick(At(graph, equalizer.GetDefaultFrequency(3), 0), ZKeys::Ctrl);
  ZControl* const window = FindWindow("EqBandSettings");
  ASSERT_TRUE(window);
  EXPECT_FALSE(window->FindControl("Dynamics"));
  EXPECT_FALSE(window->FindControl("Channels"));
  const std::vector<ZControl*> buttons = GetTypeButtons(*window);
  ASSERT_EQ(buttons.size(), 9u);
  // The buttons follow another enumeration here than in the windows with dynamics.
  Click(*buttons[static_cast<int>(ZAudioFilters::FilterType::LowPass6)]);
  EXPECT_TRUE(Find(*window, "Order").IsEnabled());
  EXPECT_FALSE(Find(*window, "Q").IsEnabled());
  ResponseCurve response;
  // The response is taken from the equalizer itself, as there is no effect to send a sound
  // through.
  response.Take(equalizer, 0);
  EXPECT_LT(response.GetLevel(4), -12);
}

}  // namespace
