/*
 * Checks that settings survive a trip through the plug-in under the same keys. The test parses the
 * stored text, loads it into a new plug-in, saves that again, and hands both trees to
 * ExpectStored, which walks them side by side. The walk consumes the saved tree: each item is
 * deleted once it has been compared, so that items of the same name pair up in their order.
 */
#include <gtest/gtest.h>

#include "product/product.h"
#include "tests/support/settings.h"
#include "tests/support/xml_text.h"

namespace {

// Users' files hold the settings of a band, a modulator, a multiparameter and the controllers under these keys. Each
// has a value that no missing key loads as, so a key that the code spells in another way makes the test fail, which
// names it. Keys are only ever added here.
constexpr const char* StoredSettings = R"(<settings>
<Graph>
  <point enabled="0" x="2.5" y="-3" q="0.500000" type="BandPass" Order="3" L="0" R="0" Harmonics.Depth="0.5"
    Harmonics.Semitones="7" Harmonics.MaxCount="3" Harmonics.Linear="1" Dynamics.Enabled="0" Dynamics.Depth="-6"
    Dynamics.LevelGain="5" Dynamics.Attack="0.25" Dynamics.Release="0.75" Dynamics.Threshold="0.125"
    Dynamics.LinkChannels="0.5" Dynamics.Mode="Entire spectrum" Dynamics.Shape="Logarithmic" Dynamics.SideChain="1"
    Dynamics.BandPassEnabled="1" Dynamics.HighPass="2.25" Dynamics.HighPassQ="0.5" Dynamics.LowPass="3.25"
    Dynamics.LowPassQ="0.25" Dynamics.GainShapeEnabled="1" Dynamics.GainShapeShift="0.5" Dynamics.GainShapeScale="2">
    <Harmonics Item0="0" Item15="0"/>
    <DynamicGainShape><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></DynamicGainShape>
  </point>
</Graph>
<LFOs>
  <LFO0 Enabled="1" Frequency="0.25" HiSpeed="1" RestoreWhenDisabled="1" PhaseSyncGroup="2" Mode="Random" SideChain="1"
    AutomationR="1" AutomationW="1" CurrentPresetIndex="4">
    <Parameter ParameterEnabled="0" ParameterName="Output gain" Value="0.25" MaxValue="0.75" Range="0.5" FullRange="4"
      Invert="1" UseFirstRange="1" ShapeEnabled="1" ValueBackup="0.125">
      <Shape><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></Shape>
    </Parameter>
    <MIDIReset Enabled="1" NoteOn="0" NoteOnOnlyFirst="1" NoteOff="1" NoteOffOnlyLast="1" MinVelocity="0.25"
      MaxVelocity="0.75" Channel="3" MinNote="10" MaxNote="90" Phase="0.5"/>
    <Envelope LFOModulation="0.5" Attack="0.25" Release="0.5" Hold="0.75" RMSLength="0.05" Project="0" PhaseShift="0.25"
      IntervalSize="1.5" Maximize="1" FollowerMode="Squared" LevelMin="-40" LevelMax="-10" Threshold="0.5"
      BandPassMin="2" BandPassMax="3" BandPassQ="2">
      <Advanced Attack="0.5" Release="0.75" AutoReleaseSpeed="0.25" Threshold="0.125" RMSLength="0.05" PeakHold="0.375"
        TrueRMS="0" ReleaseTimeMode="Opto" AttackMode="Slow" ReleaseMode="Medium" EnabledSideChain="1"
        SideChainMinF="20" SideChainMaxF="20000" SideChainResonance="0.707" SideChainMaxQ="0.5"
        DynamicsPsychoAcousticPrefiltering="1" ThreePhaseFiltering="1" SideChainEqEnabled="1">
        <CustomAttackShape><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></CustomAttackShape>
        <CustomReleaseShape><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></CustomReleaseShape>
        <SideChainEq AutoListenEnabled="1"><Areas RowHeight="30" FromTop="1" InvertRows="1" MaximizeRows="1" Alpha="0.25"/></SideChainEq>
      </Advanced>
    </Envelope>
    <MIDIEnvelope Attack="1" Release="2" Delay="3" Hold="4" Decay="5" AttackShape="0.25" DecayShape="0.5"
      ReleaseShape="0.75" Sustain="0.125" Smoothing="0.375" CustomShape="1">
      <EnvelopeAttack><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></EnvelopeAttack>
      <EnvelopeRelease><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></EnvelopeRelease>
    </MIDIEnvelope>
    <AudioEnvelope LFOModulation="0.5" Threshold="MIDI" ThresholdOn="0.5" ThresholdOff="0.25" RMSLength="0.05" Project="0"
      PhaseShift="0.25" IntervalSize="1.5"/>
    <Random LFOModulation="0.5" Speed="3" Smoothness="0.5" Project="0" PhaseShift="0.25" IntervalSize="1.5"/>
    <Pitch LFOModulation="0.5" ShiftOctaves="2" ShiftSemitones="3" ShiftCents="4" MinFrequency="2" MaxFrequency="3"
      MinFrequencyRec="2.25" MaxFrequencyRec="2.75" Stabilization="0.25" Speed="0.375" Threshold="0.5" Accuracy="0.625"
      AutoTuneEnable="1" AutoTuneSpeed="0.75" AutoTuneDepth="0.875"/>
    <Signal Mode="Normal" value="7" Smoothness="0.25" EnvelopeDepth="0.5" CurrentPresetIndex="3">
      <Envelope><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></Envelope>
      <Step StepItemCount="2" StepDepth="0.5" StepBaseLowest="0" Item0="0.500000" Item1="-0.500000" Types1="3"/>
      <Operations Phase="0.125" Skew="0.25" FullSkew="0.375" Halve="0.5" Harmonic2="0.625" HarmonicPhase2="0.75"
        TransformEnable="1" AmplitudeTransformEnable="1">
        <Transform><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></Transform>
        <AmplitudeTransform><Point Flags="13" y="0.5"/><Point Flags="13" x="1" y="1"/></AmplitudeTransform>
      </Operations>
      <Harmonics Count="2" Harmonicity="0.125" Slope="0.25" Fullness="0.375" FundamentalMinimum="0.5" Seed="7"
        SampleRatio="0.625" SamplePosition="0.75" SampleFilePath="/song.wav" PostProcess.Sharpen="0.125"
        PostProcess.Noise="0.25" PostProcess.Clean="0.375" PostProcess.Compress="0.5" PostProcess.Harmonize="0.625"/>
    </Signal>
    <Sync Enabled="1" Length="-2" Type="1" Phase="0.5"/>
  </LFO0>
</LFOs>
<MultiParameters>
  <MultiParameter0 Name="Heat" Enabled="1" Group="Tone" Info="Warmer" Mode="Banks" ValueMode="By first parameter"
    SwitchTime="2" Value="0.25" DefaultValue="0.75" BankCount="2">
    <Parameter ParameterName="Output gain" FullRange="1" Interpolate="0">0000803E0000403F</Parameter>
  </MultiParameter0>
</MultiParameters>
<Controllers>
  <Controller0 ParameterName="Output gain" Value="0.25" MaxValue="0.75" Range="0.5" Channel="3" Controller="74"
    FullRange="1" Invert="1" Enabled="1"/>
</Controllers>
<NoteControllers>
  <NoteController0 ParameterName="Output gain" Mode="Switch" Channel="3" Note="60" Value="0.25" MaxValue="0.75" Enabled="1"/>
</NoteControllers>
</settings>)";

/// The items below `saved` hold the attributes of those below `expected`, and no others.
void ExpectStored(const ZXMLItem& expected, ZXMLItem& saved, const std::string& place) {
  // Only sub items are compared, so attributes of the outermost pair play no part. The walk
  // follows the expected tree, and a level without sub items ends the recursion.
  for (const auto& item : expected.GetSubItems()) {
    // The names on the way down, for the messages. A wrong Order of the band is reported as "Graph
    // point Order".
    const std::string below = place + item->name.ToUTF8() + " ";
    // Finds one item of that name. For the two Point items of a shape this relies on the deletion
    // below: after the first pair has been compared, the same search yields the second.
    ZXMLItem* const found = saved.FindSubItem(item->name);
    if (!found) {
      // A missing item is one failure, and its siblings are still compared, so a single run lists
      // every key that differs. Its own sub items are skipped, as there is nothing to hold them
      // against.
      ADD_FAILURE() << below << "is missing";
      continue;
    }
    // No stored value reads "missing", so an absent key can't pass as equal. Values are compared
    // as text, not as numbers: 0.5 and 0.500000 would differ, so the settings above must be
    // written just as the plug-in writes them, like q="0.500000" next to Harmonics.Depth="0.5".
    for (const auto& [key, value] : item->GetAttributes())
      EXPECT_EQ(found->GetAttribute(key, "missing").ToUTF8(), value.ToUTF8()) << below << key.ToUTF8();
    // The other direction. A key that is saved but not stored above fails as well, so whoever adds
    // a setting to one of these items has to add its key to the text. A key renamed on saving
    // shows up twice: the old one as missing, the new one as new.
    for (const auto& [key, value] : found->GetAttributes())
      EXPECT_TRUE(item->HasAttribute(key)) << below << key.ToUTF8() << " is new";
    // Has to come before the deletion, which takes the sub items of `found` with it.
    ExpectStored(*item, *found, below);
    found->Delete();  // the next one of that name is the next in the list
  }
}

// If loading looks for a key under another spelling, the setting keeps its default, and the saved
// value differs from the stored one. That is why the stored values have to differ from the
// defaults: with Order="3" a lost key shows, while with the default itself it would go unnoticed.
TEST(StoredKeys, AreThoseOfUsersFiles) {
  // A new plug-in, so that nothing but the stored text can have changed a setting from its
  // default.
  const auto plugin = CreatePluginObject();
  const ZXMLItem settings = ParseXml(StoredSettings);
  Load(*plugin, settings);
  // Not const, because ExpectStored takes this tree apart.
  ZXMLItem saved = Save(*plugin);
  ExpectStored(settings, saved, "");
}

}  // namespace
