// What a host sends for a moment reaches the sound of that moment, whatever the blocks and the up-sampling.

#include "plugin/host/block_runner.h"
#include "plugin/shell/effect_shell.h"
#include "product/product.h"
#include "tests/plugin/adapter/test_adapter.h"

namespace {

constexpr double Rate = 48000;
// Far enough in for the plug-in to settle first. FindRise plays about twice as long, so a late
// rise is still found.
constexpr int Place = 20000;  // where something happens

/// Plays a tone, and answers where its level first rises by a tenth, without the latency.
int FindRise(ZTarnwellAudioEffectPlugin& plugin, int frames, const std::function<void(ZHostInput&, int frame)>& act) {
  ZBlockRunner runner(plugin);
  double steady = 0;
  int rise = -1;
  for (int start = 0; start < 2 * Place; start += frames) {
    std::vector<float> block(frames), right(frames);
    for (int i = 0; i < frames; i++)
      block[i] = 0.01f * static_cast<float>(std::sin(2 * M_PI * 6000 * (start + i) / Rate));
    const float* inputs[ZAudioPlugin::SlotCount] = {block.data(), block.data()};
    // The left output overwrites the block that both inputs read, so the plug-in has to cope with
    // processing in place, and `block` holds the result afterwards.
    float* const outputs[ZAudioPlugin::BusStride] = {block.data(), right.data()};
    // Happens in the one block that contains Place. With 64 frames that block starts at 19968, and
    // the event gets frame 32.
    if (Place >= start && Place < start + frames) act(runner.input, Place - start);
    runner.Run({inputs, outputs, frames, true, {.known = true}});
    for (int i = 0; i < frames && rise < 0; i++) {
      const double level = std::abs(block[i]);
      // Samples 16000 to 16999 set the steady level, and the search starts at 17000. It begins
      // well before Place so that an effect that comes too early is found as well.
      if (start + i < Place - 4000) continue;
      if (start + i < Place - 3000)
        steady = std::max(steady, level);
      else if (level > 1.1 * steady)
        rise = start + i;
    }
  }
  // Without a rise this is negative, far from any place that the test accepts.
  return rise - plugin.GetLatencySamples();
}

TEST(Timing, NotesSwitchesAndControllersMeetTheirSound) {
  enum Source { Note, Switch, Controller };
  for (const int factor : {1, 2, 4})
    for (const int frames : {64, 1024, 4096})
      for (const Source source : {Note, Switch, Controller}) {
        const auto owned = CreatePluginObject();
        auto& plugin = static_cast<ZTarnwellAudioEffectPlugin&>(*owned);
        plugin.SetHostSampleRate(Rate);
        plugin.SetMaxBlockSize(frames);
        const int band = plugin.FindParameterByIdentifier("Equalizer band 4 - Enable 4");
        ASSERT_GE(band, 0);
        plugin.SetParameter(band, 0);
        plugin.SetParameter(plugin.FindParameterByIdentifier("Equalizer band 4 - Gain 4"), 1);
        // About 0.826. On a scale of three decades from 20 Hz that is 300 * 20 = 6000 Hz, the tone
        // of FindRise, so switching the band on lifts just this tone.
        plugin.SetParameter(plugin.FindParameterByIdentifier("Equalizer band 4 - Frequency 4"), std::log10(300) / 3);
        // A note acts by way of a modulator that raises the output gain, with an attack short
        // enough not to blur the place. The band stays off here.
        if (source == Note) {
          ZLFO& modulator = plugin.Modulators[0];
          modulator.Mode = ZLFOMode::Envelope;
          modulator.Envelope.Trigger = ZLFOEnvelopeMode::MIDI;
          Aim(modulator, plugin.FindParameterByIdentifier("Output gain"));
          modulator.MIDIEnvelope.Set(&ZADSRSettings::Attack, 0.001);
          modulator.SwitchOn();
        }
        plugin.MIDIControllers.AssignController("Equalizer band 4 - Enable 4");  // to the modulation wheel
        plugin.SetUpsamplingFactor(factor);
        plugin.InitProcessing();
        const int rise = FindRise(plugin, frames, [&](ZHostInput& input, int frame) {
          if (source == Note)
            input.AddNote({.frame = frame, .note = 60, .velocity = 1, .on = true});
          else
            input.AddParameter(source == Switch ? band : ZHostInput::FirstController + 1, 1, frame);
        });
        // 150 samples are about 3 ms. An event moved to the start of its block would be 544
        // samples early with 1024 frames, and 3616 with 4096.
        EXPECT_NEAR(rise, Place, 150) << source << ", " << factor << "x, blocks of " << frames;
      }
}

}  // namespace
